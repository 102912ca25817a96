#pragma once
#include "Lumora/GCurve.h"

// Heights over a flat curve, by ascending parameters. They change evenly between two knots, jump between two at one
// parameter, and stay before the first and behind the last.
struct HeightKnot {
  double param, height;
};
using HeightLine = std::vector<HeightKnot>;

double getHeightAt(const HeightLine& line, double param);  // of a line with knots
// As the curve does when it is flipped.
void flipHeightLine(HeightLine& line);

// The heights over the range, with a knot at each of its ends.
HeightLine cutHeightLine(const HeightLine& line, const Interval& range);

// Leaves out the knots that lie within the tolerance of the line without them.
HeightLine simplifyHeightLine(const HeightLine& line, double tolerance);

// A stretch of a flat line or arc, and the line, arc or helix over it.
struct LiftedPiece {
  Owner<GCurve> flat, lifted;
};
// They cover the whole curve; none is too short to be swept. Empty for an empty line.
std::vector<LiftedPiece> liftCurve(const GCurve& flatCurve, HeightLine line);
