#pragma once
#include "Lumora/GCurve.h"

// A cubic through given points with a continuous second derivative. The parameter starts at 0 and grows by the distance
// between the points; past its ends the curve goes on along its last cubic.
class GHermiteSpline : public GCurve {
  RUNTIME_CLASS(GHermiteSpline, GCurve)
 public:
  GHermiteSpline() : GCurve(CurveType::HermiteSpline) {}
  // Equal neighbours count once. An end without a tangent is free of bending; only the direction of a tangent counts.
  explicit GHermiteSpline(const std::vector<XYZ>& points, const std::optional<XYZ>& startTangent = {},
                          const std::optional<XYZ>& endTangent = {});

  void flip() override;
  Err transform(const Trf& trf) override;
  Outline computeSegmentBBox(double t0, double t1) const override;

 protected:
  XYZ derivative(double t, int order) const override;
  std::vector<double> smoothPieces(double t0, double t1) const override;

 private:
  void computeTangents(const std::optional<XYZ>& startTangent, const std::optional<XYZ>& endTangent);

  // Rising parameters; the points are relative to the curve's origin, so that moving is cheap.
  Arr<double> m_params;
  Arr<XYZ> m_points, m_tangents;
};
