#pragma once
#include "stairs/landing/PlanRay.h"
#include "stairs/landing/RunEndInfo.h"

// A landing around three sides lies between an inner middle line (0), where the runs end, and an outer one (1) at its
// far edge. Here they meet the edges of both runs, prolonged into the landing. Runs: 0 previous, 1 current; sides: 0
// left, 1 right.
class UShapeIntersections {
 public:
  using MiddleLines = std::array<PlanRay, 2>;

  // None when the lines do not lie in this order ahead of the runs. An inner line that cuts into a run passes when it
  // can be adjusted.
  static std::optional<UShapeIntersections> create(const MiddleLines& middleLines, const RunEndInfo& runEnds,
                                                   bool adjustable);

  std::size_t innerSide() const { return m_isLeftOuter ? 1 : 0; }
  std::size_t outerSide() const { return m_isLeftOuter ? 0 : 1; }
  // The line is met at or beyond the ends of both runs.
  bool areAhead(std::size_t line, std::size_t side) const;
  // The inner line cuts into no run. Where the runs touch, no well leads it farther into the landing than both.
  bool doesInnerLineFit() const;
  // The inner line, moved to the run that reaches farthest into the landing.
  PlanRay adjustInnerMiddleLine() const;
  // An inner line at the end of that run, moved back to where the other one ends, from where it is adjusted to the same
  // place; none for one that lies farther in the landing.
  std::optional<PlanRay> releaseInnerMiddleLine() const;
  // From the previous run's end to the line, along it and back to the current run's start. Where one run ends ahead of
  // the other, there is no way along the inner line: the edge leads straight from run to run.
  std::vector<XYZ> getInnerPoints() const;
  // Where a run has moved inwards at little more than a right angle, the sides meet before the outer line, and the edge
  // turns there. An inner line that was dragged into the landing needs an edge on both lines.
  std::vector<XYZ> getOuterPoints() const;

 private:
  std::vector<XYZ> getSidePoints(std::size_t line, std::size_t side) const;
  double findWell() const;  // between the runs on the inner line; negative where their sides have crossed before it
  double findRoomAhead(std::size_t run) const;  // from where the run ends on the inner side to the inner line
  bool endsBesideOther(std::size_t run) const;  // on the inner side, neither in the other run nor ahead of it
  XYZ findHairBesideCorner(std::size_t run) const;
  bool computeIntersections();
  double findWayBetweenRuns(std::size_t side) const;  // along the inner line, negative against it

  MiddleLines m_middleLines;
  std::array<std::array<PlanRay, 2>, 2> m_rays;                             // by run and side
  std::array<std::array<std::array<RayMeeting, 2>, 2>, 2> m_intersections;  // by line, run and side; the ray is first
  bool m_isLeftOuter = false;
};
