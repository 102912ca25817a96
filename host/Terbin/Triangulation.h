#pragma once
#include <array>
#include <vector>

#include "Tarvek/XYZ.h"

// The triangles of Delaunay over the points as seen from above: counter-clockwise, each beginning with its lowest
// number, in rising order. Together they cover the convex hull. Of points that coincide the first counts.
std::vector<std::array<int, 3>> triangulateInPlan(const std::vector<XYZ>& points);
