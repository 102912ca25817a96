#include "stairs/run/RunPath.h"

#include "Orbisk/CurveLoop.h"
#include "Tarvek/Checks.h"
#include "Tarvek/Validation.h"
#include "frame/Warn.h"
#include "stairs/run/StairsRun.h"

namespace {
Err offsetSpiral(GCylindricalHelix& spiral, double offset) {
  const double radius = spiral.getRadius() + (isSpiralRunCCW(&spiral) ? offset : -offset);
  if (radius <= almostZero) return ErrCode::failed;
  spiral.setRadius(radius);
  return ErrCode::ok;
}
}  // namespace

double getRunLocationLineOffsetFromCenterLine(double runWidth, double leftStringerWidth, double rightStringerWidth,
                                              StairsRunLocationPathJustification::Enum justification) {
  using Justification = StairsRunLocationPathJustification;
  checks(FUNCTION_ID).inEnum<Justification>(justification, "justification");
  if (!(runWidth > almostZero && leftStringerWidth > -almostZero && rightStringerWidth > -almostZero))
    return warnAnd("invalid run or stringer width", 0.);
  switch (justification) {
    case Justification::Left:
      return -runWidth / 2;
    case Justification::Center:
      return 0;
    case Justification::Right:
      return runWidth / 2;
    case Justification::LeftExterior:
      return -runWidth / 2 - leftStringerWidth;
    case Justification::RightExterior:
      return runWidth / 2 + rightStringerWidth;
  }
  return warnAnd("Unknown location path justification.", 0.);
}

double getRunLocationLineOffsetFromCenterLine(const StairsRun& run) {
  return getRunLocationLineOffsetFromCenterLine(run.getActualRunWidth(), run.getLeftStringerWidth(),
                                                run.getRightStringerWidth(), run.getLocationLineJustification_());
}

bool isSpiralRunCCW(const GCylindricalHelix* helix) {
  if (!helix) return warnAnd("Empty base helix?", false);
  const double upright = helix->getAxis().z;
  if (!doublesAlmostEqual(std::abs(upright), 1)) warn("Strange spiral run.");
  return upright > 0;
}

Err offsetRunPath(OwnerArr<GCurve>& path, double offset) {
  if (!DoubleValidation::isLength_(offset)) return warnAnd("Offset is out of range!");
  if (std::abs(offset) <= almostZero || path.empty()) return ErrCode::ok;
  if (path.count() == 1)
    if (auto* spiral = as<GCylindricalHelix>(path[0].get())) return offsetSpiral(*spiral, offset);

  CurveLoop moved;
  for (const auto& curve : path) {
    Owner<GCurve> copy = curve ? curve->offset(offset) : nullptr;
    if (!copy) return warnAnd("A curve of the run's path has no offset.");
    moved.append(std::move(copy));
  }
  if (path.count() > 1)
    if (const Err err = moved.trimCurvesToNbrs({}, nullptr, false)) return err;
  path = moved.relinquishCurves();
  return ErrCode::ok;
}

std::optional<Trf> findWayOnRunPath(const GCurve& before, const GCurve& after, double place) {
  const auto pointOf = [&](const GCurve& path) { return atHeight(path.evaluate(place, true), 0); };
  const auto headingOf = [&](const GCurve& path) { return asUnitOrZero(atHeight(path.unitTangent(place, true), 0)); };
  Trf way;
  if (findRigidBodyTrf(pointOf(before), headingOf(before), zAxis, pointOf(after), headingOf(after), zAxis, way))
    return way;
  return warnAnd("failed to compute the transform", std::nullopt);
}
