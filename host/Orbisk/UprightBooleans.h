#pragma once
#include "Orbisk/ShapeOperations.h"

// Booleans of bodies whose faces stand upright, on lines and arcs, or have one height over each point of the plan, on
// planes and on level lines that wind about an axis: the blocks under treads, round flights and their undersides. At a
// small part of the kernel's cost, which is greatest for wound faces. Operands, result and refusals are those of
// `combinePolyhedra`; also refused are bodies that wind for more than a turn, and faces that meet in plan along neither
// a line nor an arc, as a leaning one and a wound one do.
std::optional<DerivedShape> combineUprightBodies(const std::vector<SolidShapePtr>& first,
                                                 const std::vector<SolidShapePtr>& second, BooleanKind kind,
                                                 bool withEdges);
