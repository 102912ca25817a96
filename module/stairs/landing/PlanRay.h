#pragma once
#include "Lumora/GCurve.h"
#include "Tarvek/Vectors.h"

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

// Lines between consecutive points.
inline OwnerArr<GCurve> makePolyline(const std::vector<XYZ>& points) {
  OwnerArr<GCurve> lines;
  for (std::size_t i = 1; i < points.size(); ++i) lines.append(makeOwner<GLine>(points[i - 1], points[i]));
  return lines;
}
