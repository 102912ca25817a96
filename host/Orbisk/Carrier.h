#pragma once
#include "Lumora/GCurve.h"

// The unbounded shape behind a curve, P(t) = origin + t*linear + cos(t)*cosine + sin(t)*sine with the curve's own
// parameter. Dropping the heights gives its plan with the same parameter; `linear` of a line is then shorter than 1.
struct Carrier {
  CurveType type;
  XYZ origin, linear, cosine, sine;
  Interval range;  // of the curve: says which turns of a helix count
  bool bound;

  explicit Carrier(const GCurve& curve);
  Carrier across(const XYZ& axis) const;  // projected along the unit axis; a helix about it becomes an arc
  Carrier inPlan() const { return across({0, 0, 1}); }

  bool isStraight() const { return type == CurveType::Line; }
  bool isConic() const { return type == CurveType::Arc || type == CurveType::EllipticalArc; }
  bool isCircle() const;  // also a plan arc that was lifted onto a slope and dropped again
  XYZ at(double t) const;
  double paramOf(const XYZ& point) const;  // of a point on the carrier, or next to it
  XYZ normal() const;                      // unit; of a helix its axis
};

struct ParamPair {
  double a = 0, b = 0;
};

// Points of different carriers meet when they are no farther apart.
inline constexpr double meetingTolerance = 1e-7;

// All meetings of two different carriers, in no order; none for a pair of kinds that cannot be met.
std::optional<std::vector<ParamPair>> meetCarriers(const Carrier& a, const Carrier& b);

// How the parameters of two curves on one carrier belong together: a = factor * b + shift, up to whole periods.
struct CarrierMap {
  double factor = 1, shift = 0, period = 0;
  double toA(double b) const { return factor * b + shift; }
  double toB(double a) const { return (a - shift) / factor; }
};
std::optional<CarrierMap> mapSameCarrier(const Carrier& a, const Carrier& b, double tolerance = meetingTolerance);
