/*
 * Finds how far the ends of a flat curve, which carries a height at each end, must move to join
 * its neighbours. For each end the neighbour is first shifted into the plane of the curve, then
 * the pair goes to a JointCutter, which writes into the result in place. Curves that run straight
 * on but differ in height or slope are cut where their height lines cross; others are cut at their
 * corner in plan. The result starts out as the untrimmed ends, so whatever gives up early leaves
 * them where they were.
 */
#include "sweep/TrimParams.h"

#include "curves/DrawnCurves.h"
#include "frame/Warn.h"

using namespace StairsStringerRailUtil;

// Per unit of parameter, which for an arc is an angle, while slope() is per length. An arc of
// radius 2 over 1.5 radians that climbs by 3 has 2 here and 1 there.
double FlatCurveWithHeights::slopePerParam() const {
  const double range = curve->getEndParams().length();
  return std::abs(range) < almostZero ? 0 : (heights[1] - heights[0]) / range;
}

double FlatCurveWithHeights::slope() const {
  const double length = curve->approxLength();
  return length < almostZero ? 0 : (heights[1] - heights[0]) / length;
}

bool FlatCurveWithHeights::isAsSteepAs(const FlatCurveWithHeights& other) const {
  return areEquallySteep(slope(), other.slope(), std::max(curve->approxLength(), other.curve->approxLength()));
}

double FlatCurveWithHeights::heightAtParam(double param) const {
  return heights[0] + slopePerParam() * (param - curve->getEndParam(0));
}

namespace {

// An angle within half a turn of that end.
double paramNearEnd(const GCurve& curve, int end, double param) {
  double period = 0;
  // The same point on a circle has many angles. Next to an end at 0, an angle of 6.2 becomes about
  // -0.08, a small extension instead of nearly a full turn.
  return curve.isParamCyclic(&period) ? putInRange(param, curve.getEndParam(end), period) : param;
}

// Two curves in one plane, and what is known of their joint.
class JointCutter {
 public:
  JointCutter(const FlatCurveWithHeights& self, int end, const FlatCurveWithHeights& other,
              const TrimSettings& settings, JointTrim& result)
      : m_self(self), m_other(other), m_end(end), m_settings(settings), m_result(result) {}

  void cut() {
    const double tolerance = m_settings.tolerance;
    // Two level curves at different heights count as sloped too. The last test finds them, as each
    // then has one height throughout.
    const bool isSloped = std::abs(m_self.heights[1] - m_self.heights[0]) >= tolerance ||
                          std::abs(m_other.heights[1] - m_other.heights[0]) >= tolerance ||
                          std::abs(m_self.heights[0] - m_other.heights[0]) >= tolerance;
    if (isSloped && goesStraightOn())
      checkSweepConnectionOneSideParallel();
    else
      cutInPlan(isSloped);
  }

 private:
  bool isValidHere(double param) const {
    return isValidNewEndParam(m_self.curve->getEndParams(), param, m_end, m_settings.tolerance);
  }
  bool isValidThere(double param) const {
    return isValidNewEndParam(m_other.curve->getEndParams(), param, 1 - m_end, m_settings.tolerance);
  }
  bool goesStraightOn() const {
    // In walking order: at end 1 the neighbour follows this curve, at end 0 it comes before it.
    const auto& [before, after] = m_end ? std::tie(m_self, m_other) : std::tie(m_other, m_self);
    return findDrawnSenseAtJoint(*before.curve, *after.curve) > 0;
  }
  // Where the neighbour begins on this curve, if it continues it.
  std::optional<double> findContinuation() const {
    // Reads the ends from the result, so it must run before setParams moves them.
    if (!isValidHere(m_result.thisParam) || !isValidThere(m_result.otherParam)) return {};
    return areCurvesContinuation(*m_self.curve, m_end, *m_other.curve, m_other.curve->getEnd(1 - m_end));
  }

  std::optional<std::pair<double, double>> meet(const GCurve& here, const GCurve& there) const {
    const std::optional<CurveMeeting> corner = findMitreCorner(here, m_end, there, m_settings.bounds.width());
    if (!corner) return {};
    return std::pair(paramNearEnd(here, m_end, corner->paramA), paramNearEnd(there, 1 - m_end, corner->paramB));
  }

  std::optional<double> meetOffsetCurves(double offset) const {
    // Both curves go to the same side by the same distance. The answer is used as a parameter of
    // the curve itself, so this relies on an offset curve keeping the parameters of its original.
    const Owner<GCurve> here = m_self.curve->offset(offset, m_settings.normal),
                        there = m_other.curve->offset(offset, m_settings.normal);
    if (!here || !there || here->isDegenerate() || there->isDegenerate()) return {};
    const auto meeting = meet(*here, *there);
    return meeting ? std::optional(meeting->first) : std::nullopt;
  }

  void setParams(double here, double there) {
    // Resets the outer parameters and the consumed flag as well, so it has to come before
    // setOuterParam, which only adds to them.
    m_result.thisParam = m_result.outerParam = m_result.secondOuterParam = here;
    m_result.otherParam = there;
    m_result.consumed = !isValidHere(here);
  }
  void setOuterParam(std::optional<double> param) {
    if (!param) return;
    m_result.outerParam = *param;
    m_result.consumed = m_result.consumed || !isValidHere(*param);
  }

  void cutInPlan(bool isSloped) {
    if (findContinuation()) {
      m_result.continuous = !isSloped;
      return;
    }
    const auto meeting = meet(*m_self.curve, *m_other.curve);
    if (!meeting) return;
    if (!isValidThere(meeting->second)) {
      m_result.consumed = !isValidHere(meeting->first);  // the corner lies beyond both
      return;
    }
    setParams(meeting->first, meeting->second);
    m_result.meetsLevel = !isSloped;

    const XYZ outwards = m_self.curve->unitTangent(m_result.thisParam) * (m_end ? 1 : -1);
    const double cosine = vecDot(outwards, m_other.curve->unitTangent(m_result.otherParam));
    constexpr double nearlyParallel = 0.85;
    if (isSloped && std::abs(cosine) > nearlyParallel) return;
    const double length = std::max(m_self.curve->approxLength(), m_other.curve->approxLength());
    const bool isBlunt = cosine * length > drawingTolerance;  // not what is drawn as a right angle
    double outer = m_settings.bounds.maxX, opposite = -m_settings.bounds.minX;
    if (isBlunt) std::swap(outer, opposite);
    if (outer > almostZero) setOuterParam(meetOffsetCurves(outer));
    if ((!isSloped || m_settings.keepsBothEdges) && opposite > almostZero)
      m_result.secondOuterParam = meetOffsetCurves(-opposite).value_or(m_result.thisParam);
    // The second edge uses up the curve only when both edges are kept. Otherwise its parameter is
    // stored, even if it lies past the other end.
    m_result.consumed |= m_settings.keepsBothEdges && !isValidHere(m_result.secondOuterParam);
  }

  // In the plane of parameter and height, with both height lines moved up by `offset`, square to themselves.
  std::optional<double> meetHeightLines(double jointParam, double offset) const {
    const double slope = m_self.slopePerParam(), otherSlope = m_other.slopePerParam();
    if (m_self.isAsSteepAs(m_other)) return {};
    // A line moved by `offset` square to itself rises by offset * hypot(1, slope): 2 at slope 0.75
    // gives 2.5. With heights 3 here and 2 there, and slopes 0.5 and 0, the crossing is at (2 - 3)
    // / 0.5 = -2 from the joint.
    const double here = m_self.heightAtParam(jointParam) + offset * std::hypot(1, slope);
    const double there = m_other.heights[m_end ? 0 : 1] + offset * std::hypot(1, otherSlope);
    return jointParam + (there - here) / (slope - otherSlope);
  }

  void checkSweepConnectionOneSideParallel() {
    if (m_self.curve->getEndParams().length() <= almostZero || m_other.curve->getEndParams().length() <= almostZero)
      return warn("zero-length curve is passed to checkSweepConnectionOneSideParallel");
    const std::optional<double> joint = findContinuation();
    if (!joint) return;
    // Has to come before the search for a crossing, since equally steep lines have none. If such
    // lines differ in height, there is no cut and both ends stay.
    if (haveContinuousHeights(m_self, *joint, m_other, m_result.otherParam)) {
      m_result.continuous = true;
      return;
    }
    const std::optional<double> crossing = meetHeightLines(*joint, 0);
    // Both curves run the same way on one carrier, as goesStraightOn and findContinuation have
    // found, so the step from the joint to the crossing applies to either parameter.
    if (!crossing || !isValidThere(m_result.otherParam + *crossing - *joint)) return;
    setParams(*crossing, m_result.otherParam + *crossing - *joint);

    // The square offset below holds only where the parameter is a length. Arcs keep the crossing
    // of the unshifted height lines, for which the offset is 0.
    if (m_self.curve->curveType() != CurveType::Line) return;
    const double slope = m_settings.negateOwnSlope ? -m_self.slopePerParam() : m_self.slopePerParam();
    const bool cutsBelow = m_end ? m_other.slopePerParam() <= slope : slope <= m_other.slopePerParam();
    const double reach = cutsBelow ? -m_settings.bounds.minY : m_settings.bounds.maxY;
    // With slopes 0.75 and 0 at end 1, equal heights at the joint and a reach of 1 below, the
    // lines drop by 1.25 and 1. They cross (1.25 - 1) / 0.75 = 0.33 beyond the joint.
    if (reach > almostZero) setOuterParam(meetHeightLines(*joint, cutsBelow ? -reach : reach));
  }

  const FlatCurveWithHeights &m_self, &m_other;
  int m_end;
  const TrimSettings& m_settings;
  JointTrim& m_result;
};

}  // namespace

namespace StairsStringerRailUtil {

JointTrim computeCurveTrimParams(const FlatCurveWithHeights& self, int end, const FlatCurveWithHeights& other,
                                 const TrimSettings& given) {
  JointTrim trim;
  if (!self.curve || (end != 0 && end != 1) || !self.curve->isBound()) return warnAnd("Invalid input.", trim);
  TrimSettings settings = given;
  settings.tolerance = StairsRailingGeometryUtils::positiveOrDefaultLength(given.tolerance);
  const auto isFlat = [&](const GCurve& curve) {
    return std::abs(vecDot(curve.getEnd(1) - curve.getEnd(0), settings.normal)) < settings.tolerance;
  };
  // Set ahead of the checks that follow, so that each early return below reports this end as
  // untrimmed. A missing neighbour is a free end and gives no warning.
  const double endParam = trim.thisParam = trim.outerParam = trim.secondOuterParam = self.curve->getEndParam(end);
  if (!isFlat(*self.curve)) return warnAnd("The curve must be planar.", trim);
  if (!other.curve) return trim;
  if (!other.curve->isBound()) return warnAnd("The other curve is not bounded.", trim);
  const double facingParam = trim.otherParam = other.curve->getEndParam(1 - end);
  if (!isFlat(*other.curve)) return warnAnd("The other curve must be planar.", trim);

  const Owner<GCurve> beside = copyIntoPlaneOf(*other.curve, *self.curve, settings.normal);
  // The neighbour passed here is a temporary and the cutter keeps references, so it must not
  // outlive this statement. Moving the copy leaves its parameters as they were, so they also fit
  // the original.
  JointCutter(self, end, {beside.get(), other.heights}, settings, trim).cut();

  const double here = trim.thisParam - endParam, there = trim.otherParam - facingParam;
  trim.moved = std::abs(here) > almostZero || std::abs(there) > almostZero;
  // Both ends moved the same way along their parameters, so the joint slid: at end 1, -0.2 on both
  // shortens this curve and lengthens the next.
  trim.shifted = (here < -almostZero && there < -almostZero) || (here > almostZero && there > almostZero);
  return trim;
}

SegmentTrim computeTrimmedCurves(const FlatCurveWithHeights& self, const FlatCurveWithHeights& previous,
                                 const FlatCurveWithHeights& next, const TrimSettings& settings) {
  if (!self.curve) return warnAnd("Null curve.", SegmentTrim());
  SegmentTrim trim{
      {computeCurveTrimParams(self, 0, previous, settings), computeCurveTrimParams(self, 1, next, settings)}};
  const Interval remains = settings.keepsBothEdges ? trim.commonRange() : trim.outerRange();
  // Each end is cut without regard to the other, so two valid cuts can still leave too little: on
  // 0..10, both may end up at 5.
  trim.degenerate = trim.ends[0].consumed || trim.ends[1].consumed ||
                    remains.length() < StairsRailingGeometryUtils::positiveOrDefaultLength(settings.tolerance);
  return trim;
}

std::optional<CurveMeeting> findMitreCorner(const GCurve& curve, int end, const GCurve& other, double width) {
  constexpr double longestMitre = 5;  // times the gap and the width
  const XYZ here = curve.getEnd(end);
  const double gap = vecDist(here, other.getEnd(1 - end));
  // Ends that touch are their own corner, even where the curves are parallel. Across a gap, the
  // corner may lie at most 5 * (gap + width) away: 6 for a gap of 0.2 and a width of 1.
  if (gap < almostZero) return CurveMeeting{here, curve.getEndParam(end), other.getEndParam(1 - end)};
  const std::optional<CurveMeeting> corner = findDrawnCorner(curve, other, here);
  return corner && vecDist(corner->point, here) <= longestMitre * (gap + width) ? corner : std::nullopt;
}

std::optional<double> areCurvesContinuation(const GCurve& curve, int end, const GCurve& other, const XYZ& otherPoint) {
  const std::optional<CurveProjection> foot =
      lieOnOneDrawnCarrier(curve, other) ? curve.projectPoint(otherPoint) : std::nullopt;
  return foot ? std::optional(paramNearEnd(curve, end, foot->param)) : std::nullopt;
}

bool haveContinuousHeights(const FlatCurveWithHeights& self, double param, const FlatCurveWithHeights& other,
                           double otherParam) {
  const double length = std::max(self.curve->getEndParams().length(), other.curve->getEndParams().length());
  // The difference in slope is weighed by the height it adds up to over the longer range: 0.001
  // over 10 makes 0.01.
  return std::abs(self.slopePerParam() - other.slopePerParam()) * length <= vertexTolerance &&
         std::abs(self.heightAtParam(param) - other.heightAtParam(otherParam)) <= vertexTolerance;
}

Owner<GCurve> copyIntoPlaneOf(const GCurve& curve, const GCurve& reference, const XYZ& normal) {
  Owner<GCurve> copy = curve.copy();
  // Moves along the normal only, so the position in plan stays. The normal must have length 1, as
  // it enters both the distance and the direction.
  copy->move(normal * vecDot(reference.getEnd(0) - curve.getEnd(0), normal));
  return copy;
}

}  // namespace StairsStringerRailUtil
