// The landing between two runs that lie side by side.
#include <algorithm>

#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "stairs/landing/LandingCurves.h"
#include "stairs/landing/UShapeIntersections.h"

namespace {
constexpr double maxCornerTurn = 2 * pi / 3;  // nobody builds a sharper corner

using Points = std::array<XYZ, 2>;  // left and right

PlanRay rayAlong(const GLine& line) { return {line.getEnd(0), line.getDirVec()}; }
Owner<GLine> lineAlong(const PlanRay& ray) { return makeOwner<GLine>(ray.point, ray.at(1)); }

// The distances between the two runs' points; the runs lie farther apart on the outer side.
struct Gaps {
  double left, right;
  Gaps(const Points& previous, const Points& current)
      : left(vecDist(previous[0], current[0])), right(vecDist(previous[1], current[1])) {}
  std::size_t outerSide() const { return right - drawingTolerance > left ? 1 : 0; }
  bool touch() const { return std::min(left, right) < drawingTolerance; }
};

// How far ahead of the run's start on that side the ray is met; against the walking direction that is into the landing.
std::optional<double> paramOnRun(const PlanRay& run, const PlanRay& across) {
  const auto meeting = meetFromEnd(run, across);
  if (!meeting) return warnAnd("lineXline error.", std::nullopt);
  return meeting->onFirst;
}

// Each run's end line lies inside the other run.
bool shouldExtendCurrentRunEnds(const RunEndInfo& ends) {
  const RunEndRecord &previous = ends.previousRunEnd, &current = ends.currentRunEnd;
  const PlanRay previousEnd{previous.points[1], previous.riserDirection()};
  const PlanRay currentEnd{current.points[1], -current.riserDirection()};
  for (const std::size_t side : {0, 1}) {
    const auto onCurrent = paramOnRun({current.points[side], -current.directions[side]}, previousEnd);
    const auto onPrevious = paramOnRun({previous.points[side], previous.directions[side]}, currentEnd);
    if (!onCurrent || !onPrevious || *onCurrent >= 0 || *onPrevious >= 0) return false;
  }
  return true;
}

// Moves the current run's points back to where the previous run ends on the inner side.
Points extendCurrentRunEnds(const RunEndInfo& ends) {
  const RunEndRecord &previous = ends.previousRunEnd, &current = ends.currentRunEnd;
  const Gaps gaps(previous.points, current.points);
  const std::size_t inner = 1 - gaps.outerSide();
  const double t = PlanRay{current.points[inner], -current.directions[inner]}.paramOf(previous.points[inner]);
  return {current.points[0] - current.directions[0] * t, current.points[1] - current.directions[1] * t};
}

// The inner line passes through the run end that lies farther into the landing, seen on the outer side, where the two
// lie farther apart; the outer line a landing width beyond.
std::optional<UShapeIntersections::MiddleLines> createMiddleLines(const RunEndInfo& ends) {
  const RunEndRecord &previous = ends.previousRunEnd, &current = ends.currentRunEnd;
  const bool extends = shouldExtendCurrentRunEnds(ends);
  const Points currentPoints = extends ? extendCurrentRunEnds(ends) : current.points;
  const PlanRay previousEnd{previous.points[1], previous.riserDirection()};
  const PlanRay currentEnd{currentPoints[1], -current.riserDirection()};
  const Gaps gaps(previous.points, currentPoints);
  const std::size_t outer = gaps.outerSide();
  const auto previousOnCurrent = meet({currentPoints[outer], -current.directions[outer]}, previousEnd);
  const auto currentOnPrevious = meet({previous.points[outer], previous.directions[outer]}, currentEnd);
  if (!previousOnCurrent || !currentOnPrevious) return warnAnd("lineXline error.", std::nullopt);

  // People start a flight in line with the end of the one below, and not quite parallel to it. Then the previous run
  // counts when the two open and the current one when they close, whatever a hair of the drawing says; where they touch
  // there, both lie as far, and the current one counts. A flight that is off by a hair is so on both lines. The hair
  // may be no longer than the two lines differ over the landing, for of parallel ones the farther counts.
  constexpr double longest = 2 * drawingTolerance;
  const double sine = std::abs(vecCross2d(current.directions[outer], previousEnd.direction));
  const double hair = std::clamp((previousOnCurrent->onFirst + currentOnPrevious->onFirst) * sine, -longest, longest);
  const bool isCurrentFarther = extends || (previousOnCurrent->onFirst - currentOnPrevious->onFirst) * sine <=
                                               (gaps.touch() ? std::abs(hair) : hair);
  const PlanRay& inner = isCurrentFarther ? currentEnd : previousEnd;
  const XYZ outwards = isCurrentFarther ? -current.directions[outer] : previous.directions[outer];
  return UShapeIntersections::MiddleLines{inner, PlanRay{inner.point + outwards * ends.width, inner.direction}};
}

bool hasSharpCorner(const OwnerArr<GCurve>& side) {
  for (std::size_t i = 1; i < side.size(); ++i)
    if (vecAngle(side[i - 1]->unitTangent(1, true), side[i]->unitTangent(0, true)) > maxCornerTurn) return true;
  return false;
}
}  // namespace

bool LandingCurves::createOrCalcUShapeLanding(Owner<GLine>* correctedInnerMiddleLine) {
  if (!m_oInnerMiddleLine || !m_oOuterMiddleLine)
    if (const auto lines = createMiddleLines(m_runEndInfo)) {
      m_oInnerMiddleLine = lineAlong((*lines)[0]);
      m_oOuterMiddleLine = lineAlong((*lines)[1]);
    }
  const bool hasLanding = m_oInnerMiddleLine && createUShapeLanding(correctedInnerMiddleLine);
  if (vecAngle(m_runEndInfo.previousRunEnd.runDirection(), m_runEndInfo.currentRunEnd.runDirection()) > maxCornerTurn ||
      (hasLanding && std::ranges::none_of(m_boundaryCurves, hasSharpCorner)))
    return hasLanding;

  // Flights that turn by little more than a right angle may leave no room for the lines, as when their ends are a
  // little askew. Then there is a corner between them. The lines stay for when there is room again.
  if (correctedInnerMiddleLine) *correctedInnerMiddleLine = nullptr;
  m_type = LandingType::LShape;
  return createOrCalcLShapeLanding();
}

bool LandingCurves::createUShapeLanding(Owner<GLine>* correctedInnerMiddleLine) {
  UShapeIntersections::MiddleLines lines{rayAlong(*m_oInnerMiddleLine), rayAlong(*m_oOuterMiddleLine)};
  const bool adjustable = correctedInnerMiddleLine != nullptr;
  auto meetings = UShapeIntersections::create(lines, m_runEndInfo, adjustable);
  if (!meetings) return false;
  if (!meetings->doesInnerLineFit()) {
    lines[0] = meetings->adjustInnerMiddleLine();
    meetings = UShapeIntersections::create(lines, m_runEndInfo, adjustable);
    if (!meetings) return false;
    if (correctedInnerMiddleLine) *correctedInnerMiddleLine = lineAlong(lines[0]);
  }

  const std::vector<XYZ> inner = meetings->getInnerPoints();
  const std::vector<XYZ> outer = meetings->getOuterPoints();
  std::vector<XYZ> center;
  for (std::size_t i = 0; i < inner.size(); ++i) center.push_back((inner[i] + outer[i]) / 2);
  // Flights that are drawn to touch at their inner corner do so but for a hair.
  const std::vector places{EdgePlace::atPreviousRun, EdgePlace::between, EdgePlace::atCurrentRun};
  makeSide(meetings->innerSide(), inner, places, m_smallest.edge);
  makeSide(meetings->outerSide(), outer, places, m_smallest.edge);
  m_centerLines = makePolyline(center);
  return true;
}

Owner<GLine> LandingCurves::releaseInnerMiddleLine() const {
  if (!getInnerMiddleLine() || !getOuterMiddleLine()) return nullptr;
  const auto meetings =
      UShapeIntersections::create({rayAlong(*m_oInnerMiddleLine), rayAlong(*m_oOuterMiddleLine)}, m_runEndInfo, true);
  const auto released = meetings ? meetings->releaseInnerMiddleLine() : std::nullopt;
  return released ? lineAlong(*released) : nullptr;
}
