#pragma once
#include <array>
#include <functional>
#include <optional>

#include "Tarvek/ElementId.h"
#include "frame/RailingEnumerations.h"

class GCurve;

// What the user has chosen for the stringer along one line of a sketch.
struct StringerCurveOverride {
  SketchedCurveSlopeOption::Enum slopeOption = SketchedCurveSlopeOption::Auto;
  double heightOffset = 0;
};

// What the sweep of a stringer or carriage reads of its stairs, in feet. The functions stand for the element, which
// the record must not outlive.
struct SweepInfoData {
  double treadThickness = 0, riserHeight = 0;
  double stringerThickness = 0, stringerHeight = 0;
  double landingCarriageHeight = 0, stringerCarriageHeight = 0;  // the structural depths
  double landingTreadThickness = 0, treadRearOffset = 0;
  ElementId materialId, subcategoryId;

  std::function<std::optional<StringerCurveOverride>(ElementId curveElemId)> findCurveOverride;
  bool isRamp = false;
  // Only of ramps before version 6, which give the heights of a curve themselves.
  std::function<std::optional<std::array<double, 2>>(const GCurve&)> findHeightsOnOldRamp;

  // From the line over the noses, or from the top of a landing, up to the top of the stringer.
  double getLevelHeightShift() const { return stringerHeight - landingCarriageHeight - landingTreadThickness; }
  double getSlopedHeightShift(double slopeAngle) const;
};
