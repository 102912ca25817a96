#pragma once
#include "Orbisk/Geometry.h"

// On one plane or one cylinder, wherever their loops lie. `sameSense` gets whether their normals agree.
bool facesAreCoincident(const Face& a, const Face& b, bool* sameSense = nullptr);

// Hides the edges of each face as far as they lie on edges of the other one, so that the two are drawn as one surface.
// Faces that look at each other lie inside the two solids, and keep their edges.
Err convertOverlappingSegmentsToEdges(Geometry& a, const Face& ofA, Geometry& b, const Face& ofB, bool areOpposed);
