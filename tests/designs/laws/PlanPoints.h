#pragma once
#include <vector>

#include "Orbisk/CurveLoop.h"

using Polygon = std::vector<XYZ>;

// In plan; missing loops are left out.
Polygon outlineOf(std::initializer_list<const CurveLoop*> loops);

// Positive inside.
double distanceInside(const Polygon& outline, const XYZ& point);

// Points near its corners and the middles of its edges, and spread over it, all at least so far from its edge.
std::vector<XYZ> pointsWithin(const Polygon& outline, double clearance);
