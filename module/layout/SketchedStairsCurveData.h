#pragma once
#include "Lumora/GCurve.h"
#include "Tarvek/AObject.h"
#include "frame/RailingEnumerations.h"

// One boundary curve of a sketched run or landing that a caller wants to create, with the height in feet and the slope
// of the railing and support along it.
class SketchedStairsCurveData : public ReferenceableClass {
 public:
  using Slope = SketchedCurveSlopeOption::Enum;

  SketchedStairsCurveData() = default;
  SketchedStairsCurveData(const GCurve* boundaryCurve, double height, Slope slopeType);  // keeps a copy of the curve

  Owner<GCurve> getCurve() const { return m_boundaryCurve ? m_boundaryCurve->copy() : nullptr; }
  const GCurve* getBoundaryCurve() const { return m_boundaryCurve.get(); }
  double getHeight() const { return m_height; }
  Slope getSlopeType() const { return m_slopeType; }

 private:
  double m_height = 0;
  Slope m_slopeType = SketchedCurveSlopeOption::Auto;
  Owner<GCurve> m_boundaryCurve;
};
