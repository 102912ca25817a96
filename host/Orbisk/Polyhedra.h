#pragma once
#include "Orbisk/ShapeOperations.h"

// Booleans of bodies with plane faces and straight edges, at a small part of the kernel's cost. Each shape is one
// solid; the solids of a row count as their union. Faces and edges are numbered as by `combineShapes`. None for other
// bodies, and whenever the result is not plainly sound (slivers, cavities, parts that touch along an edge only): that
// is work for the kernel.
std::optional<DerivedShape> combinePolyhedra(const std::vector<SolidShapePtr>& first,
                                             const std::vector<SolidShapePtr>& second, BooleanKind kind,
                                             bool withEdges);
