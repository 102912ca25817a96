#pragma once
#include "Orbisk/CurveLoop.h"
#include "designs/Design.h"

// What somebody draws in plan for a flight, where its design says.
struct FlightLines {
  CurveLoop path, left, right;
  OwnerArr<GCurve> risers;  // from the left to the right
};
FlightLines drawFlight(const Flight& flight, const Trf& place);

CurveLoop drawOutline(const std::vector<Stretch>& outline, const Trf& place);
