#pragma once
#include "Orbisk/ShapeOperations.h"

class Element;

// Questions to solids, asked of their shape alone.

SolidShapePtr shapeOf(const Element* element);  // null without a body
std::vector<SolidShapePtr> solidsOf(const SolidShapePtr& shape);
double commonVolume(const SolidShapePtr& a, const SolidShapePtr& b);
// Also along a line or at a point, as two carriages at an inner corner do.
bool touch(const SolidShapePtr& a, const SolidShapePtr& b);
// The numbers of those that hang together, each group in rising order.
std::vector<std::vector<std::size_t>> findTouchingGroups(const std::vector<SolidShapePtr>& shapes);
// How far under a point the shape begins; far for none.
double depthBelow(const SolidShapePtr& shape, const XYZ& point);
// How far under it the shapes end that, one touching the other, begin in that depth. The point is in none of them.
double thicknessBelow(const std::vector<SolidShapePtr>& shapes, const XYZ& point, double depth);
