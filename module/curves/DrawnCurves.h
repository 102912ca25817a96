#pragma once
#include "Lumora/GCurve.h"
#include "Orbisk/Relations.h"

// How lines lie to each other that people draw. Coordinates come from tables, imported drawings and hands, so lines
// that are meant to be parallel, in line or joined are so but for a hair, and where two nearly parallel lines cross
// says nothing. Whoever looks at something drawn, or made from it, asks here; almostZero is for numbers that were
// computed.

// Feet: a sixteenth of an inch. Runs and landings are joined across so much.
inline constexpr double drawingTolerance = 1.0 / 192;

// 1 same sense, -1 opposite, 0 not parallel. Directions are parallel when lines along them, the longer of which has
// this length, keep their distance as exactly as they can be drawn; of unbounded ones (HUGE_VAL) when they are so to
// 1e-9. Over a short line the angle is limited too, for a corner may be meant.
inline constexpr double greatestDrawnAngle = 0.1 * pi / 180;
int findDrawnSense(const XYZ& a, const XYZ& b, double length, double greatestAngle = greatestDrawnAngle);
// Of two lines, in space.
int findDrawnSense(const GLine& a, const GLine& b);
inline constexpr double slightestBend = pi / 180;  // that is meant, however short the curves are
// Where one curve ends and the next one starts: 1 goes straight on, -1 turns back, 0 turns. A line that was drawn in
// pieces goes straight on when their joint lies on it as exactly as it can be drawn; a bend of a degree is meant,
// however short the pieces are.
int findDrawnSenseAtJoint(const XYZ& arriving, double lengthBefore, const XYZ& leaving, double lengthAfter);
// In plan; 0 also when one is upright.
int findDrawnSenseAtJoint(const GCurve& before, const GCurve& after);

// Rises per foot. Where the plans of two lines are drawn, their slopes are equal but for a hair; the longer one has
// this length in plan. Only that of a short one counts: a rail that is cut off farther on keeps its joint.
bool areEquallySteep(double slopeA, double slopeB, double length);

// The piece between them stands upright.
bool coincideInPlan(const XYZ& a, const XYZ& b);
// By which the parameters of two places that coincide may differ there, or at the start of the curve.
double getParamTolerance(const GCurve& curve, double param);
inline double getParamTolerance(const GCurve& curve) { return getParamTolerance(curve, curve.getEndParam(0)); }
// Of a place on the curve: that of the end with which it coincides, so that no hair of the curve lies between them.
double takeParamOfEndBeside(const GCurve& curve, double param);
bool isArcOrLine(const GCurve& curve);
// Of an arc or a line, to a place next to where it ends. An arc stays when its middle would lie in line with its ends.
void bendEnd(GCurve& curve, int end, const XYZ& point);
bool isUprightLine(const GCurve& curve);

// On one line or circle but for the tolerance, whatever their spans and directions.
bool lieOnOneDrawnCarrier(const GCurve& a, const GCurve& b, double tolerance = drawingTolerance);

// The corner of two curves: where their carriers meet, the nearest to the point. Parallel lines have none, and neither
// have curves on one carrier.
std::optional<CurveMeeting> findDrawnCorner(const GCurve& a, const GCurve& b, const XYZ& point);
// The same for the plans of the two; the point lies on a.
std::optional<CurveMeeting> findDrawnCornerInPlan(const GCurve& a, const GCurve& b, const XYZ& point);

// Where one curve ends on the other one or crosses it. A curve that ends a hair beside the other one, or beyond its
// end, meets it there; the parameters are those of points on the curves. A flag that is false lets its curve go on for
// ever.
CurveMeetings findDrawnMeetings(const GCurve& a, const GCurve& b, bool boundedA = true, bool boundedB = true);

// The shared stretches that are longer than the tolerance and no further apart than it, in rising order on a.
std::vector<CurveOverlap> findDrawnOverlaps(const GCurve& a, const GCurve& b, double tolerance = drawingTolerance,
                                            bool normalised = false);
