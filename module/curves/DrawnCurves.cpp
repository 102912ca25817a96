#include "curves/DrawnCurves.h"

#include <algorithm>

#include "Tarvek/Numbers.h"
#include "Tarvek/Vectors.h"

// One limit for the distance would not do: over a long line a sixteenth of an inch is exact, over a short one it is a
// corner that was meant. So the angle has a limit too, below which only the rounding of the ends is forgiven.

namespace {

// Of those that are bounded.
double longerLengthOf(const GCurve& a, const GCurve& b) {
  if (!a.isBound() && !b.isBound()) return HUGE_VAL;
  return std::max(a.isBound() ? a.approxLength() : 0, b.isBound() ? b.approxLength() : 0);
}

XYZ inPlan(const XYZ& vector) { return atHeight(vector, 0); }

// A short arc tells its circle far less exactly than its points. So these have to lie on one circle, which leads
// through the two that lie farthest apart and the one that is farthest from both.
bool areOnOneCircle(const GCurve& a, const GCurve& b, double tolerance = drawingTolerance) {
  if (!as<GArc>(&a) || !as<GArc>(&b)) return false;
  std::vector<XYZ> points;
  for (const GCurve* arc : {&a, &b})
    for (const double at : {0., 1. / 3, 2. / 3, 1.}) points.push_back(arc->evaluate(at, true));
  XYZ first = points[0], last = first;
  for (const XYZ& p : points)
    for (const XYZ& q : points)
      if (vecDistSqr(p, q) > vecDistSqr(first, last)) first = p, last = q;
  const XYZ between = std::ranges::max(
      points, {}, [&](const XYZ& point) { return std::min(vecDistSqr(point, first), vecDistSqr(point, last)); });
  const auto circle = GArc::create3PntArc(first, between, last);
  return circle && std::ranges::all_of(points, [&](const XYZ& point) {
           return circle->closestPoint(point, true).distance <= tolerance;
         });
}

// Where the other line runs along this one; ends that nearly coincide are one.
Interval findStretchBeside(const GLine& line, const GLine& other) {
  const auto paramOf = [&](int end) {
    const double param = line.invertPoint(other.getEnd(end), false);
    const auto [start, stop] = line.getEndParams();
    return param < start + vertexTolerance ? start : param > stop - vertexTolerance ? stop : param;
  };
  const double first = paramOf(0), second = paramOf(1);
  return {std::min(first, second), std::max(first, second)};
}

// Longer at both ends by what a drawing may miss.
Owner<GCurve> lengthen(const GCurve& curve) {
  Owner<GCurve> longer = curve.copy();
  const Interval ends = curve.getEndParams();
  const double more = drawingTolerance / vecLength(curve.firstDerivative(ends.start));
  longer->setEndParam(0, ends.start - more);
  longer->setEndParam(1, ends.end + more);
  return longer;
}

CurveMeetings relateInLine(const GLine& a, const GLine& b, bool boundedA, bool boundedB) {
  const double first = a.invertPoint(b.getEnd(0), false), second = a.invertPoint(b.getEnd(1), false);
  const Interval onA = boundedA ? a.getEndParams() : Interval{-HUGE_VAL, HUGE_VAL};
  const Interval ofB = boundedB ? Interval{std::min(first, second), std::max(first, second)} : onA;
  const Interval shared{std::max(onA.start, ofB.start), std::min(onA.end, ofB.end)};
  if (shared.length() > drawingTolerance) return {CurveRelation::Overlap};
  if (shared.length() < -drawingTolerance) return {};
  const double param = onA.start > ofB.start ? onA.start : onA.end;
  const XYZ point = a.evaluate(param);
  return {CurveRelation::TouchingCarriers, {param}, {b.closestPoint(point, false).param}, {point}};
}

}  // namespace

int findDrawnSense(const XYZ& a, const XYZ& b, double length, double greatestAngle) {
  XYZ unitA, unitB;
  if (!vecUnit(a, unitA) || !vecUnit(b, unitB)) return 0;
  // Both ends of a short line may lie a vertex aside.
  const double drift = std::isinf(length)
                           ? almostZero
                           : std::max(2 * vertexTolerance / length, std::min(drawingTolerance / length, greatestAngle));
  // Below the length of a vertex a line has no direction of its own; still it leads to one side.
  if (vecLength(vecCross(unitA, unitB)) > std::min(drift, 0.5)) return 0;
  return vecDot(unitA, unitB) > 0 ? 1 : -1;
}

int findDrawnSense(const GLine& a, const GLine& b) {
  return findDrawnSense(a.getDirVec(), b.getDirVec(), longerLengthOf(a, b));
}

int findDrawnSenseAtJoint(const XYZ& arriving, double lengthBefore, const XYZ& leaving, double lengthAfter) {
  // A joint lies so far off the line without it as an end of this length does off its own direction.
  const double length = 1 / (1 / lengthBefore + 1 / lengthAfter);
  return findDrawnSense(arriving, leaving, length, slightestBend);
}

int findDrawnSenseAtJoint(const GCurve& before, const GCurve& after) {
  return findDrawnSenseAtJoint(inPlan(before.unitTangent(1, true)), before.approxLength(),
                               inPlan(after.unitTangent(0, true)), after.approxLength());
}

bool areEquallySteep(double slopeA, double slopeB, double length) {
  constexpr double longest = drawingTolerance / greatestDrawnAngle;
  return findDrawnSense(XYZ(1, 0, slopeA), XYZ(1, 0, slopeB), std::min(length, longest)) > 0;
}

bool coincideInPlan(const XYZ& a, const XYZ& b) { return vecLength2d(b - a) < vertexTolerance; }

bool lieOnOneDrawnCarrier(const GCurve& a, const GCurve& b, double tolerance) {
  const auto *lineA = as<GLine>(&a), *lineB = as<GLine>(&b);
  if (!lineA || !lineB) return areOnOneCircle(a, b, tolerance);
  const auto& [shorter, longer] = a.approxLength() < b.approxLength() ? std::tie(a, b) : std::tie(b, a);
  return findDrawnSense(*lineA, *lineB) && longer.closestPoint(shorter.evaluate(0.5, true), true).distance <= tolerance;
}

double getParamTolerance(const GCurve& curve, double param) {
  return vertexTolerance / std::max(vecLength(curve.firstDerivative(param)), almostZero);
}

double takeParamOfEndBeside(const GCurve& curve, double param) {
  for (const int end : {0, 1})
    if (coincideInPlan(curve.getEnd(end), curve.evaluate(param))) return curve.getEndParam(end);
  return param;
}

bool isArcOrLine(const GCurve& curve) {
  return curve.curveType() == CurveType::Line || curve.curveType() == CurveType::Arc;
}

void bendEnd(GCurve& curve, int end, const XYZ& point) {
  if (curve.curveType() == CurveType::Line) return static_cast<GLine&>(curve).setEnd(end, point);
  const CurveId id = curve.getId();
  const XYZ other = curve.getEnd(1 - end), middle = curve.evaluate(0.5, true);
  const auto bent = GArc::create3PntArc(end ? other : point, middle, end ? point : other);
  if (!bent) return;
  static_cast<GArc&>(curve) = *bent;
  curve.setId(id);
}

bool isUprightLine(const GCurve& curve) {
  return as<GLine>(&curve) && coincideInPlan(curve.getEnd(0), curve.getEnd(1));
}

std::optional<CurveMeeting> findDrawnCorner(const GCurve& a, const GCurve& b, const XYZ& point) {
  const auto *lineA = as<GLine>(&a), *lineB = as<GLine>(&b);
  if ((lineA && lineB && findDrawnSense(*lineA, *lineB)) || areOnOneCircle(a, b)) return {};
  return intersectCurvesNearPnt(a, b, point);
}

std::optional<CurveMeeting> findDrawnCornerInPlan(const GCurve& a, const GCurve& b, const XYZ& point) {
  const auto *lineA = as<GLine>(&a), *lineB = as<GLine>(&b);
  if (lineA && lineB && findDrawnSense(inPlan(lineA->getDirVec()), inPlan(lineB->getDirVec()), longerLengthOf(a, b)))
    return {};
  return intersectCurvesInPlanNearPnt(a, b, point);
}

CurveMeetings findDrawnMeetings(const GCurve& a, const GCurve& b, bool boundedA, bool boundedB) {
  const auto *lineA = as<GLine>(&a), *lineB = as<GLine>(&b);
  if (lineA && lineB && findDrawnSense(*lineA, *lineB))
    return lieOnOneDrawnCarrier(a, b) ? relateInLine(*lineA, *lineB, boundedA, boundedB) : CurveMeetings();
  if (areOnOneCircle(a, b)) return intersectCurves(a, b, boundedA, boundedB);
  CurveMeetings meetings =
      intersectCurves(boundedA ? *lengthen(a) : a, boundedB ? *lengthen(b) : b, boundedA, boundedB);
  const auto keepWithin = [](const GCurve& curve, std::vector<double>& params) {
    for (double& param : params) param = std::clamp(param, curve.getEndParam(0), curve.getEndParam(1));
  };
  if (boundedA) keepWithin(a, meetings.paramsA);
  if (boundedB) keepWithin(b, meetings.paramsB);
  for (std::size_t i = 0; i < meetings.points.size(); ++i) meetings.points[i] = a.evaluate(meetings.paramsA[i]);
  return meetings;
}

std::vector<CurveOverlap> findDrawnOverlaps(const GCurve& a, const GCurve& b, double tolerance, bool normalised) {
  const auto *lineA = as<GLine>(&a), *lineB = as<GLine>(&b);
  if (!lineA || !lineB) return findCurveOverlaps(a, b, tolerance, normalised);
  // A short one tells its direction no better, however long the other one is; the ends of what they share are looked
  // at.
  constexpr double lengthAtGreatestAngle = drawingTolerance / greatestDrawnAngle;
  if (!findDrawnSense(lineA->getDirVec(), lineB->getDirVec(), std::min(longerLengthOf(a, b), lengthAtGreatestAngle)))
    return {};
  CurveOverlap shared{findStretchBeside(*lineA, *lineB), findStretchBeside(*lineB, *lineA)};
  if (shared.onA.length() <= tolerance) return {};
  for (const double param : {shared.onA.start, shared.onA.end})
    if (b.closestPoint(a.evaluate(param), true).distance > tolerance) return {};
  if (normalised) {
    const auto normalise = [](const GCurve& curve, Interval& range) {
      range = {curve.normalisedParam(range.start), curve.normalisedParam(range.end)};
    };
    normalise(a, shared.onA);
    normalise(b, shared.onB);
  }
  return {shared};
}
