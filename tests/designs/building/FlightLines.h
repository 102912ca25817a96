#pragma once
#include "Orbisk/CurveLoop.h"
#include "designs/building/Design.h"

// What somebody draws in plan for a flight, where its design says.
struct FlightLines {
  CurveLoop path, left, right;
  OwnerArr<GCurve> risers;  // from the left to the right
};
FlightLines drawFlight(const Flight& flight, const Place& place);

CurveLoop drawOutline(const std::vector<OutlinePiece>& outline, const Place& place);
CurveLoop drawPath(const std::vector<OutlinePiece>& path, const Place& place);  // from its first point to its last one

// A line or an arc of the design.
Owner<GCurve> drawCurve(const GCurve& curve, const Place& place);
