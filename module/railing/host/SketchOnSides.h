#pragma once
#include "Lumora/GCurve.h"

inline constexpr double besideFlight = 1;  // feet; what lies farther from the side of a flight does not climb with it

// Copies of the curves of a sketch. What runs along one of the flat sides lies on it, and an open sketch that ends on a
// side goes on to the end of that: so a part of a railing gets the heights of the whole. Where two flights share a
// line, it follows the side that the rest of the sketch leaves free; of two such it goes to the nearer end, and so does
// not leave its own flight.
OwnerArr<GCurve> prolongAlongSides(const Arr<const GCurve*>& sketch, const Arr<const GCurve*>& sides);

// The copy of a curve that runs beside the side, no farther away than that, on the line of the side; null for others.
Owner<GCurve> putOnSide(const GCurve& curve, const GCurve& side, double reach);
