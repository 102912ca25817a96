#include "sweep/SweepCurves.h"

#include "Lumora/GHermiteSpline.h"
#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "curves/CurvePlacement.h"
#include "curves/DrawnCurves.h"
#include "curves/HelixFromArc.h"
#include "frame/Warn.h"
#include "sweep/RailFaceTag.h"

namespace StairsStringerRailUtil {
namespace {

Owner<GCurve> makeLiftedChord(const GCurve& curve, double startHeight, double endHeight) {
  return makeOwner<GLine>(atHeight(curve.getEnd(0), startHeight), atHeight(curve.getEnd(1), endHeight));
}

// Whether the smoothed piece meets the one before it no later than at its own end.
bool meetsPreviousInTime(const RailPiece& piece, const GCurve& previous, double base) {
  const Owner<GCurve> curve =
      makeSweepCurve(*piece.curve, piece.startHeight - base, piece.endHeight - base, SweepCurveForm::Plain);
  if (vecDist(curve->getEnd(0), previous.getEnd(1)) < almostZero) return true;
  const std::optional<CurveMeeting> meeting = intersectCurvesNearPnt(*curve, previous, previous.getEnd(1));
  return meeting && meeting->paramA <= curve->getEndParam(1) + almostZero;
}

bool needsRailJoint(const RailPiece& piece, const RailPiece& previous, const RailJointOptions& options) {
  if (!previous.curve || options.force) return true;
  const GCurve &curve = *piece.curve, &before = *previous.curve;
  const double length = vecDist(curve.getEnd(0), curve.getEnd(1)),
               lengthBefore = vecDist(before.getEnd(0), before.getEnd(1)), longer = std::max(length, lengthBefore);
  if (findDrawnSense(curve.firstDerivative(0, true), before.firstDerivative(1, true), longer))
    return options.smooth && !meetsPreviousInTime(piece, before, options.base);

  const double z = curve.getEnd(0).z;
  if (options.smooth && std::abs(z - before.getEnd(1).z) <= almostZero &&
      std::abs(piece.startHeight - z - options.offset) > almostZero)
    return true;
  return length < almostZero || lengthBefore < almostZero ||
         !areEquallySteep(std::abs(piece.rise / length), std::abs(previous.rise / lengthBefore), longer);
}

}  // namespace

Owner<GCurve> makeSweepCurve(const GCurve& flatCurve, double startHeight, double endHeight, SweepCurveForm form) {
  if (form != SweepCurveForm::Plain) return flatCurve.copy();
  if (!doublesAlmostEqual(startHeight, endHeight)) return makeLiftedChord(flatCurve, startHeight, endHeight);
  Owner<GCurve> level = flatCurve.copy();
  moveCurveToElevation(*level, startHeight);
  return level;
}

void makeSweepCurve(CurveLoop& loop, const GCurve& flatCurve, double startHeight, double endHeight, SweepCurveForm form,
                    CurveId curveId, CurveId chordId) {
  loop.append(makeSweepCurve(flatCurve, startHeight, endHeight, form));
  loop.last()->setId(curveId);
  if (form != SweepCurveForm::ArcAndChord) return;
  loop.append(makeLiftedChord(flatCurve, startHeight, endHeight));
  loop.last()->setId(chordId);
}

void makeRailJoint(CurveLoop& loop, const GCurve& flatCurve, double startHeight, double endHeight, SweepCurveForm form,
                   std::uint32_t b, std::uint32_t c, std::uint32_t a) {
  const CurveId id = makeRailFaceTag(RailFaceTagMode::Narrow, b, c, a, 0);
  makeSweepCurve(loop, flatCurve, startHeight, endHeight, form, id, id);
}

Owner<GCurve> makeSlopedCurve(const GCurve* curve, double startHeight, double endHeight) {
  if (!curve) return warnAnd("Invalid argument : pCurve.", nullptr);
  const GArc* arc = as<GArc>(curve);
  Owner<GCurve> sloped;
  if (as<GLine>(curve))
    sloped = makeLiftedChord(*curve, startHeight, endHeight);
  else if (!arc)
    return warnAnd("Invalid stairs curve type.", nullptr);
  else if (doublesAlmostEqual(startHeight, endHeight) || std::abs(endHeight - startHeight) <= almostZero)
    sloped = makeSweepCurve(*curve, startHeight, startHeight, SweepCurveForm::Plain);
  else
    sloped = generateHelixFromArc(*arc, startHeight, endHeight);
  if (!sloped) return warnAnd("Cannot generate helix curve.", nullptr);
  sloped->setId(curve->getId());
  return sloped;
}

Owner<GCurve> makeHelixFromArc(const GCurve& curve, double startHeight, double endHeight) {
  const GArc* arc = as<GArc>(&curve);
  const double range = curve.getEndParams().length();
  if (!arc || range <= almostZero) return curve.copy();

  // A cubic spline with pieces of the angle a stays within 5/384 r a^4 of its curve.
  constexpr double tolerance = vertexTolerance / 2;
  const double widest = std::min(pi / 4, std::pow(tolerance * 384 / 5 / arc->getRadius(), 0.25));
  const int pieces = static_cast<int>(std::ceil(range / widest));
  const XYZ rise = zAxis * (endHeight - startHeight);
  std::vector<XYZ> points;
  for (int i = 0; i <= pieces; ++i) {
    const double part = static_cast<double>(i) / pieces;
    points.push_back(curve.evaluate(part, true) + rise * part);
  }
  auto spline =
      makeOwner<GHermiteSpline>(points, curve.firstDerivative(0, true) + rise, curve.firstDerivative(1, true) + rise);
  spline->setId(curve.getId());
  return spline;
}

NewSweep makeRailJointBetweenCurves(const RailPiece& piece, const RailPiece& previous,
                                    const RailJointOptions& options) {
  if (as<GArc>(piece.curve) && std::abs(piece.rise) > almostZero) return NewSweep::SlopedArc;
  return needsRailJoint(piece, previous, options) ? NewSweep::Needed : NewSweep::None;
}

bool isShortCurve(const GCurve& curve) {
  constexpr double shortestSweptCurve = 0.062500001;  // feet
  return curve.approxLength() < shortestSweptCurve;
}

}  // namespace StairsStringerRailUtil

namespace StairsRailingGeometryUtils {

XYZ unitVectorOrZAxis(const XYZ* direction) {
  XYZ unit = zAxis;
  if (direction) vecUnit(*direction, unit);
  return unit;
}

XYZ getUnitNormalAtParam(const GCurve& curve, double param, const XYZ& direction) {
  return asUnitOrZero(vecCross(direction, curve.firstDerivative(param)));
}

void offsetCurveKeepingTag(Owner<GCurve>& curve, double distance) {
  const CurveId id = curve->getId();
  curve = curve->offset(distance);
  if (curve) curve->setId(id);
}

Err getPathPlaneNormalAtCurve(const OwnerArr<CurveLoop>& loops, const GCurve* curve, double param, XYZ& normal) {
  if (!curve) return warnAnd("Bad arguments");
  const auto takeFrom = [&](const XYZ& tangent) {
    return !vecsAreParallel(tangent, zAxis) && vecCrossUnit(zAxis, tangent, normal);
  };
  if (takeFrom(curve->firstDerivative(param))) return ErrCode::ok;

  std::vector<const GCurve*> curves;
  for (const Owner<CurveLoop>& loop : loops)
    for (const Owner<GCurve>& one : loop->getCurveArray()) curves.push_back(one.get());
  const auto place = std::ranges::find(curves, curve);
  if (place == curves.end()) return warnAnd("Cannot get specified curve in path curves");
  // Each as it is at the end that it turns to this one.
  for (auto before = place; before != curves.begin();)
    if (takeFrom((*--before)->firstDerivative(1, true))) return ErrCode::ok;
  for (auto after = place; ++after != curves.end();)
    if (takeFrom((*after)->firstDerivative(0, true))) return ErrCode::ok;
  return ErrCode::missing;
}

}  // namespace StairsRailingGeometryUtils
