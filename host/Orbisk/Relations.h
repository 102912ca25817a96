#pragma once
#include "Lumora/GCurve.h"

// How two curves meet. The values are a list of their own, not those of Err.
enum class CurveRelation {
  Disjoint = 4,
  Points = 8,             // single common points
  TouchingCarriers = 16,  // one carrier, touching at ends only
  Overlap = 32,           // a shared stretch, without parameters
  Failure = 128,
};

// Meetings in rising parameter on the first curve; a joint stands once. A parameter within 1e-7 of an end is that
// end's.
struct CurveMeetings {
  CurveRelation relation = CurveRelation::Disjoint;
  std::vector<double> paramsA, paramsB;  // raw
  std::vector<XYZ> points;
  int count() const { return static_cast<int>(points.size()); }
};
// An unbounded curve counts whole when its flag is false.
CurveMeetings intersectCurves(const GCurve& a, const GCurve& b, bool boundedA = true, bool boundedB = true);

struct CurveMeeting {
  XYZ point;
  double paramA = 0, paramB = 0;  // raw
};
// On the unbounded carriers, the meeting nearest to the point. Skew lines do not meet.
std::optional<CurveMeeting> intersectCurvesNearPnt(const GCurve& a, const GCurve& b, const XYZ& point);
// The same for the plans of the two: their heights there may differ, the point lies on a.
std::optional<CurveMeeting> intersectCurvesInPlanNearPnt(const GCurve& a, const GCurve& b, const XYZ& point);
// Unbounded, in plan.
std::optional<CurveMeeting> lineXline(const GLine& a, const GLine& b);

// One carrier, whatever the spans and directions.
bool curvesAreCoincident(const GCurve& a, const GCurve& b);
bool linesAreCoincidentUnbounded(const GLine& a, const GLine& b);
bool arcsAreCoincidentUnbounded(const GArc& a, const GArc& b, double tolerance = almostZero);
// The same carrier and the same two ends, in either direction.
bool arcsOrLinesAreTheSame(const GCurve& a, const GCurve& b, double tolerance = almostZero);

struct CurveOverlap {
  Interval onA, onB;  // start < end, raw unless normalised ones are asked for
};
// The shared stretches that are longer than the tolerance, of carriers that lie no further apart than it, in rising
// order on a.
std::vector<CurveOverlap> findCurveOverlaps(const GCurve& a, const GCurve& b, double tolerance,
                                            bool normalised = false);
// A shared stretch, flat or in space. Curves that only touch do not overlap.
bool curvesOverlap(const GCurve& a, const GCurve& b, double tolerance = almostZero);

// The plan-nearest points of the curve and a vertical line.
struct NearestToVertical {
  double param = 0, height = 0, distance = 0;  // raw parameter on the curve, z of its point, distance in plan
};
std::optional<NearestToVertical> closestPointsOnCurves(const GCurve& curve, const GLine& verticalLine);

bool curveLiesInPlane(const GCurve& curve, const Plane& plane);
// Each lies in some plane of its own: level lines at different heights pass.
bool curvesAreCoplanar(const GCurve& a, const GCurve& b);
