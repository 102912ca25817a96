/*
 * Turns the two runs that meet at a landing into the data from which its curves are computed. Both
 * runs are read into run data first and stored together, and the queries then work from that
 * stored pair. The offsets are held here and handed to both run data, so a change has to go
 * through setOffsets. End records and arc data are derived anew on each call, and a run that
 * cannot supply them makes the whole answer empty.
 */
#include "stairs/landing/LandingCurvesCreationParams.h"

#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"

namespace {
// The plan of an arc or of a helix.
struct Circle {
  XYZ center, xAxis, yAxis;
  double radius = 0;

  // Angles count from the curve's own cosine vector towards its sine vector, not from a world
  // axis. They only mean something together with these two axes.
  explicit Circle(const GCurve& curve)
      : center(atHeight(curve.formulaOrigin(), 0)),
        xAxis(asUnitOrZero(curve.formulaCosine())),
        yAxis(asUnitOrZero(curve.formulaSine())),
        radius(vecLength(curve.formulaCosine())) {}

  // None for the centre.
  std::optional<double> angleOf(const XYZ& point) const {
    // The centre lies at height 0, so the point is flattened too. Otherwise a point straight above
    // the centre would pass the length check and get a meaningless angle.
    const XYZ arm = atHeight(point, 0) - center;
    if (vecLength(arm) < almostZero) return warnAnd("project point failed", std::nullopt, 5);
    return std::atan2(vecDot(arm, yAxis), vecDot(arm, xAxis));
  }
};

// From the previous run's end to the current run's start on the circle of the latter, at most one turn; nothing when
// an end has no angle.
UV getArcRunAngleRange(const LandingRunData& previous, const LandingRunData& current) {
  const Circle circle(*current.centerLine);
  const auto from = circle.angleOf(previous.centerLine->getEnd(1)), to = circle.angleOf(current.centerLine->getEnd(0));
  if (!from || !to) return {};
  // atan2 jumps by a full turn at half a turn, so the end is shifted to follow the start: angles
  // 3.0 and -3.0 give the range 3.0 to about 3.283.
  const double start = putInRange(*from, 0, twoPi), end = putInRange(*to, start + pi, twoPi);
  // Where the previous run ends at the very angle at which the current one starts, rounding may
  // put the end a full turn later. That counts as no gap, not as a whole circle.
  return {start, doublesAlmostEqual(end - start, twoPi) ? start : end};
}

}  // namespace

bool LandingCurvesCreationParams::initializeLandingRunData(RunAtLanding previousRun, EndType previousJoinType,
                                                           RunAtLanding currentRun, EndType currentJoinType) {
  return takeRuns(LandingRunData::create(*this, std::move(previousRun), LandingRunData::previousRun, previousJoinType),
                  LandingRunData::create(*this, std::move(currentRun), LandingRunData::currentRun, currentJoinType));
}

bool LandingCurvesCreationParams::initializeLandingRunData(RunAtLanding previousRun, EndType previousJoinType,
                                                           const GCurve& currentPathCurve, double currentWidth,
                                                           EndType currentJoinType) {
  return takeRuns(
      LandingRunData::create(*this, std::move(previousRun), LandingRunData::previousRun, previousJoinType),
      LandingRunData::create(*this, currentPathCurve, currentWidth, LandingRunData::currentRun, currentJoinType));
}

bool LandingCurvesCreationParams::takeRuns(std::optional<LandingRunData> previous,
                                           std::optional<LandingRunData> current) {
  // Both runs are complete before either is stored, so a failure leaves the earlier pair in place,
  // never one new run beside an old one.
  if (!previous || !current) return false;
  m_previousRunData = std::move(*previous);
  m_currentRunData = std::move(*current);
  return true;
}

void LandingCurvesCreationParams::setOffsets(const LandingOffsets& offsets) {
  m_offsets = offsets;
  for (LandingRunData* run : {&m_previousRunData, &m_currentRunData}) run->takeOffsets(offsets);
}

OwnerArr<GCurve> LandingCurvesCreationParams::getOffsetBoundaryCurves() const {
  OwnerArr<GCurve> curves;
  for (const LandingRunData* run : {&m_previousRunData, &m_currentRunData}) {
    auto boundary = run->getOffsetBoundaryCurves();
    // One run without boundaries empties the whole result, also after the curves of the other were
    // added. Callers can thus rely on the position of each curve.
    if (!boundary) return {};
    for (auto& curve : *boundary) curves.append(std::move(curve));
  }
  return curves;
}

std::optional<LandingCurveOrder> LandingCurvesCreationParams::getCurveOrder(int numLeftCurves,
                                                                            int numRightCurves) const {
  // The records are needed only to build the end lines. What counts is how many curves each line
  // consists of.
  const auto previous = RunEndRecord::create(m_previousRunData), current = RunEndRecord::create(m_currentRunData);
  if (!previous || !current) return {};
  return LandingCurveOrder{
      {numLeftCurves, numRightCurves},
      {m_previousRunData.makeEndLine(*previous).count(), m_currentRunData.makeEndLine(*current).count()}};
}

bool LandingCurvesCreationParams::needRecalculatingLandingPath() const {
  const auto [left, right] = m_offsets;
  // A single offset is enough: 0, 0, 0.25 and 0 give 0.25, and the path is computed again.
  return std::max({left[0], left[1], right[0], right[1]}) > almostZero;
}

LandingCurvesCreationParams LandingCurvesCreationParams::createCreationParamsForRecalculatingLandingPath() const {
  LandingCurvesCreationParams params = *this;
  // Works on a copy, which keeps the runs, transforms and middle lines. Assigning m_offsets alone
  // would leave the old offsets in the run data.
  params.setOffsets({});
  return params;
}

std::optional<RunEndInfo> LandingCurvesCreationParams::prepareRunEndInfo() const {
  const auto previous = RunEndRecord::create(m_previousRunData), current = RunEndRecord::create(m_currentRunData);
  if (!previous || !current) return {};
  return RunEndInfo::create(*previous, *current, getDefaultLandingTreadWidth());
}

std::optional<ArcRunEndInfo> LandingCurvesCreationParams::prepareArcRunEndInfo() const {
  const LandingRunData &previous = m_previousRunData, &current = m_currentRunData;
  if (!previous.isArcRun() || !current.isArcRun()) return {};
  const Circle circle(*current.centerLine), before(*previous.centerLine);
  // The largest of three differences decides: width, radius and distance between the centres in
  // plan. Runs at different elevations can still share a circle, as Circle drops the heights.
  const double aside = std::max({std::abs(previous.width - current.width), std::abs(circle.radius - before.radius),
                                 vecDist(circle.center, before.center)});
  if (aside > drawingTolerance) return {};

  // These angles are measured on the current run's circle, so the axes stored beside them must be
  // of that circle too.
  const UV angles = getArcRunAngleRange(previous, current);
  ArcRunEndInfo info{circle.center, circle.xAxis,  circle.yAxis,       circle.radius,      angles.u,
                     angles.v,      current.width, current.leftOffset, current.rightOffset};
  // Drawn boundaries take precedence over the nominal width: radii of 5 and 8 give 3. Either side
  // may be the outer one, hence the absolute value.
  if (current.hasBoundaries())
    info.width = std::abs(Circle(*current.leftBoundary).radius - Circle(*current.rightBoundary).radius);
  return info;
}
