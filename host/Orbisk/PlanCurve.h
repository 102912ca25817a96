#pragma once
#include <optional>
#include <vector>

#include "Tarvek/Outline.h"

// A line in plan, or an arc of less than half a turn. All points have height 0.
struct PlanCurve {
  static constexpr double tolerance = 1e-6;          // of points that fall together
  static constexpr double nearness = 3 * tolerance;  // of ends and curves that the cells of a plan take for one

  XYZ from, to;
  XYZ centre = {};
  double radius = 0;           // 0 for a line
  double start = 0, span = 0;  // of an arc: the angle of its first point, and on to the last; negative when clockwise

  static PlanCurve line(const XYZ& from, const XYZ& to) { return {from, to}; }
  // In pieces when it is long.
  static std::vector<PlanCurve> arc(const XYZ& centre, double radius, double start, double span);

  bool isArc() const { return radius > 0; }
  double length() const;
  XYZ at(double part) const;                                                        // 0 at the start, 1 at the end
  XYZ ahead(double part) const;                                                     // a unit vector
  std::optional<double> partAt(const XYZ& point, double within = tolerance) const;  // of a point on it
  PlanCurve between(double part, double later) const;
  PlanCurve reversed() const { return between(1, 0); }
  double turnAbout(const XYZ& point) const;  // the angle over which the point sees it pass
  double areaFrom(const XYZ& origin) const;  // that a line from the origin sweeps over along it
  Outline box() const;                       // with a small margin
  // On its line or circle, also a short arc on a line.
  bool isBeside(const PlanCurve& other, double within = tolerance) const;
  bool isOnCarrierOf(const PlanCurve& other) const;  // the line or circle
};

// Where they meet; of curves that lie on each other the ends of both.
std::vector<XYZ> findMeetings(const PlanCurve& a, const PlanCurve& b);

// For a closed row of curves in any order, the interior always on the same side, and a point off them.
bool encloses(const std::vector<PlanCurve>& bounds, const XYZ& point);
