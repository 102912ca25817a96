#include "stairs/landing/UShapeIntersections.h"

#include "curves/DrawnCurves.h"

std::optional<UShapeIntersections> UShapeIntersections::create(const MiddleLines& middleLines,
                                                               const RunEndInfo& runEnds, bool adjustable) {
  UShapeIntersections result;
  result.m_middleLines = middleLines;
  const RunEndRecord &previous = runEnds.previousRunEnd, &current = runEnds.currentRunEnd;
  for (const std::size_t side : {0, 1}) {
    result.m_rays[0][side] = {previous.points[side], previous.directions[side]};
    result.m_rays[1][side] = {current.points[side], -current.directions[side]};
  }
  if (!result.computeIntersections()) return {};
  if (!result.areAhead(1, result.outerSide())) return {};
  if (!adjustable && !result.areAhead(0, result.innerSide())) return {};
  return result;
}

// A run that was drawn to pass the inner corner of the other one does so but for a hair. That would move where it meets
// the middle lines by as much more as it comes nearer to being parallel to them.
XYZ UShapeIntersections::findHairBesideCorner(std::size_t run) const {
  for (const std::size_t side : {0, 1}) {
    const PlanRay& ray = m_rays[run][side];
    const XYZ& corner = m_rays[1 - run][side].point;
    const XYZ hair = corner - ray.at(ray.paramOf(corner));
    if (vecLength(hair) < drawingTolerance) return hair;
  }
  return {};
}

bool UShapeIntersections::computeIntersections() {
  for (const std::size_t run : {0, 1}) {
    const XYZ hair = findHairBesideCorner(run);
    for (const std::size_t side : {0, 1}) {
      const PlanRay ray{m_rays[run][side].point + hair, m_rays[run][side].direction};
      for (const std::size_t line : {0, 1}) {
        const auto meeting = meetFromEnd(ray, m_middleLines[line]);
        if (!meeting) return false;
        m_intersections[line][run][side] = *meeting;
      }
      if (m_intersections[0][run][side].onFirst - m_intersections[1][run][side].onFirst > almostZero) return false;
    }
  }
  // The runs lie farther apart on the outer side.
  m_isLeftOuter = std::abs(findWayBetweenRuns(0)) - std::abs(findWayBetweenRuns(1)) >= almostZero;
  return true;
}

double UShapeIntersections::findWayBetweenRuns(std::size_t side) const {
  return m_intersections[0][1][side].onSecond - m_intersections[0][0][side].onSecond;
}

bool UShapeIntersections::areAhead(std::size_t line, std::size_t side) const {
  return m_intersections[line][0][side].onFirst >= 0 && m_intersections[line][1][side].onFirst >= 0;
}

double UShapeIntersections::findWell() const {
  return std::copysign(1, findWayBetweenRuns(outerSide())) * findWayBetweenRuns(innerSide());
}

bool UShapeIntersections::doesInnerLineFit() const {
  const std::size_t side = innerSide();
  if (!areAhead(0, side)) return false;
  const double beyondRuns = std::min(m_intersections[0][0][side].onFirst, m_intersections[0][1][side].onFirst);
  return findWell() > drawingTolerance || beyondRuns < drawingTolerance;
}

double UShapeIntersections::findRoomAhead(std::size_t run) const {
  const double sine = vecCross2d(m_rays[run][innerSide()].direction, m_middleLines[0].direction);
  return m_intersections[0][run][innerSide()].onFirst * std::abs(sine);
}

PlanRay UShapeIntersections::adjustInnerMiddleLine() const {
  const std::size_t side = innerSide(), run = findRoomAhead(0) <= findRoomAhead(1) ? 0 : 1;
  const PlanRay& inner = m_middleLines[0];
  return {inner.point - m_rays[run][side].direction * m_intersections[0][run][side].onFirst, inner.direction};
}

std::optional<PlanRay> UShapeIntersections::releaseInnerMiddleLine() const {
  const std::size_t side = innerSide();
  const double atPrevious = m_intersections[0][0][side].onFirst, atCurrent = m_intersections[0][1][side].onFirst;
  if (std::min(atPrevious, atCurrent) > drawingTolerance) return {};
  const std::size_t run = atPrevious > atCurrent ? 0 : 1;
  const PlanRay& inner = m_middleLines[0];
  return PlanRay{inner.point - m_rays[run][side].direction * std::max(atPrevious, atCurrent), inner.direction};
}

bool UShapeIntersections::endsBesideOther(std::size_t run) const {
  const std::size_t side = innerSide();
  const PlanRay& other = m_rays[1 - run][side];
  const double toTheLeft = vecCross2d(other.direction, m_rays[run][side].point - other.point);
  return (side == run ? toTheLeft : -toTheLeft) < drawingTolerance;
}

std::vector<XYZ> UShapeIntersections::getInnerPoints() const {
  const XYZ &previous = m_rays[0][innerSide()].point, &current = m_rays[1][innerSide()].point;
  if (findWell() < -drawingTolerance && (endsBesideOther(0) || endsBesideOther(1)))
    return {previous, previous, current, current};
  return getSidePoints(0, innerSide());
}

std::vector<XYZ> UShapeIntersections::getOuterPoints() const {
  const PlanRay &previous = m_rays[0][outerSide()], &current = m_rays[1][outerSide()];
  const auto corner = meet(previous, current);
  const bool isBeforeLine = corner && corner->onFirst >= 0 && corner->onSecond >= 0 &&
                            corner->onFirst < m_intersections[1][0][outerSide()].onFirst;
  const bool isInnerLineDragged = std::min(findRoomAhead(0), findRoomAhead(1)) > 0;
  if (!isBeforeLine || isInnerLineDragged) return getSidePoints(1, outerSide());
  const XYZ turn = previous.at(corner->onFirst);
  return {previous.point, turn, turn, current.point};
}

std::vector<XYZ> UShapeIntersections::getSidePoints(std::size_t line, std::size_t side) const {
  const PlanRay &previous = m_rays[0][side], &current = m_rays[1][side];
  return {previous.point, previous.at(m_intersections[line][0][side].onFirst),
          current.at(m_intersections[line][1][side].onFirst), current.point};
}
