#pragma once
#include "Orbisk/ShapeOperations.h"

// Booleans of bodies whose faces stand upright, on lines and arcs, or have one height over each point of the plan, on
// planes and on level lines that wind about an axis: the blocks under treads, round flights and their undersides. At a
// small part of the kernel's cost, which is greatest for wound faces. Operands, result and refusals are those of
// `combinePolyhedra`.
std::optional<DerivedShape> combineUprightBodies(const std::vector<SolidShapePtr>& first,
                                                 const std::vector<SolidShapePtr>& second, BooleanKind kind,
                                                 bool withEdges);
