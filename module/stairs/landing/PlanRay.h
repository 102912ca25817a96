#pragma once
#include "Lumora/GCurve.h"
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"

// A point and a unit direction in plan; parameters are feet from the point, also backwards.
struct PlanRay {
  XYZ point, direction;

  XYZ at(double t) const { return point + direction * t; }
  double paramOf(const XYZ& p) const { return vecDot(p - point, direction); }
};

struct RayMeeting {
  double onFirst = 0, onSecond = 0;
};
// None for parallel rays.
inline std::optional<RayMeeting> meet(const PlanRay& a, const PlanRay& b) {
  const double sine = vecCross2d(a.direction, b.direction);
  if (std::abs(sine) <= almostZero) return {};
  const XYZ between = b.point - a.point;
  return RayMeeting{vecCross2d(between, b.direction) / sine, vecCross2d(between, a.direction) / sine};
}

// The side of a run is met at its end when that lies on the line but for a hair, however small the angle between them.
inline std::optional<RayMeeting> meetFromEnd(const PlanRay& side, const PlanRay& line) {
  const auto meeting = meet(side, line);
  const bool endsThere = std::abs(vecCross2d(side.point - line.point, line.direction)) < drawingTolerance;
  return meeting && endsThere ? RayMeeting{0, line.paramOf(side.point)} : meeting;
}

// Lines between consecutive points, without those that would be too short for a curve, or shorter than the given
// length. The ends stay where they are; none when they are that near.
inline OwnerArr<GCurve> makePolyline(std::vector<XYZ> points, double shortest = shortCurveTolerance) {
  for (std::size_t i = 0; i + 1 < points.size();) {
    if (vecDist(points[i], points[i + 1]) >= shortest) {
      ++i;
    } else {
      if (points.size() == 2) return {};
      points.erase(points.begin() + static_cast<std::ptrdiff_t>(i == 0 ? 1 : i));
      i = 0;
    }
  }
  OwnerArr<GCurve> lines;
  for (std::size_t i = 1; i < points.size(); ++i) lines.append(makeOwner<GLine>(points[i - 1], points[i]));
  return lines;
}
