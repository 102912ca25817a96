#include "sweep/ProfileLoops.h"

#include "Orbisk/Relations.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/Vectors.h"
#include "Velkin/Sketch.h"
#include "curves/CurveLoopUtils.h"
#include "curves/GeneratedIds.h"
#include "frame/Warn.h"

ProfileBounds ProfileBounds::of(const CurveLoop* profile) {
  const std::optional<Outline> box = profile ? profile->computeBBox() : std::nullopt;
  if (!box) return {};
  return {box->getMin().x, box->getMax().x, box->getMin().y, box->getMax().y};
}

Owner<CurveLoop> makePolygonProfile(std::initializer_list<UV> corners, CurveId firstId) {
  auto loop = makeOwner<CurveLoop>();
  for (const UV* from = corners.begin(); from != corners.end(); ++from) {
    const UV* to = from + 1 == corners.end() ? corners.begin() : from + 1;
    loop->append(makeOwner<GLine>(XYZ(from->u, from->v, 0), XYZ(to->u, to->v, 0)));
    loop->last()->setId(firstId++);
  }
  loop->setIsOpen(false);
  return loop;
}

namespace StairsRailingGeometryUtils {

Owner<CurveLoop> makeRectangularProfileLoop(double width, double height) {
  return makePolygonProfile({{-width / 2, 0}, {width / 2, 0}, {width / 2, -height}, {-width / 2, -height}});
}

Owner<CurveLoop> getProfileLoopFromProfileFamily(const ControlledDocAccess& access, ElementId symbolId) {
  const auto* symbol = as<FamilySymbol>(access.getElement(symbolId));
  const CurveLoop* loop = symbol && symbol->numProfileLoops() > 0 ? symbol->getProfileLoop(0) : nullptr;
  if (!loop || loop->isOpen() || loop->numCurves() < 2 || !loop->isValid()) return nullptr;
  Owner<CurveLoop> profile = loop->copy();
  if (StairsGRepUtils::makeCounterClockwise(*profile, -zAxis)) return profile;
  return warnAnd("Cannot flip profile loop", nullptr);
}

Owner<CurveLoop> getProfileLoopFromSketch(const ControlledDocAccess& access, ElementId sketchId) {
  const auto* sketch = as<Sketch>(access.getElement(sketchId));
  OwnerArr<CurveLoop> loops;
  if (!sketch || sketch->isMoribund() || sketch->getCurveLoops(loops) != ErrCode::ok || loops.empty()) return nullptr;
  Trf intoPlane = sketch->getTrf();
  if (!intoPlane.invert()) return warnAnd("Inverting profile sketch trf failed!", nullptr);
  return loops[0]->transformLoop(intoPlane) == ErrCode::ok ? std::move(loops[0]) : nullptr;
}

Err getProfileLoopSize(const CurveLoop* loop, double* width, double* height) {
  if (!loop || !width || !height) return warnAnd("Bad arguments", ErrCode::badArgument);
  if (!loop->computeBBox()) return ErrCode::failed;
  const ProfileBounds bounds = ProfileBounds::of(loop);
  *width = bounds.width();
  *height = bounds.height();
  return ErrCode::ok;
}

bool isCircularProfileLoop(const CurveLoop* loop) {
  if (!loop) return warnAnd("Invalid Profile Loop", false);
  const GArc* first = as<GArc>(loop->first());
  return std::ranges::all_of(loop->getCurveArray(), [&](const Owner<GCurve>& curve) {
    const GArc* arc = as<GArc>(curve.get());
    return arc && first && arcsAreCoincidentUnbounded(*first, *arc);
  });
}

bool hasFlatSides(const CurveLoop& profile) {
  const ProfileBounds bounds = ProfileBounds::of(&profile);
  return std::ranges::all_of(std::array{bounds.minX, bounds.maxX}, [&](double x) {
    return std::ranges::any_of(profile.getCurveArray(), [&](const Owner<GCurve>& edge) {
      return as<GLine>(edge.get()) && doublesAlmostEqual(edge->getEnd(0).x, x) &&
             doublesAlmostEqual(edge->getEnd(1).x, x);
    });
  });
}

bool isSquareProfileLoop(const CurveLoop* loop) {
  if (loop && loop->numCurves() != 4) return false;
  if (!loop || !loop->first() || !loop->last()) return warnAnd("Invalid Profile Loop", false);
  if (std::abs(vecDot(loop->first()->firstDerivative(0, true), loop->last()->firstDerivative(1, true))) > almostZero)
    return false;
  return std::ranges::all_of(loop->getCurveArray(), [&](const Owner<GCurve>& curve) {
    return as<GLine>(curve.get()) && doublesAlmostEqual(curve->approxLength(), loop->first()->approxLength());
  });
}

void scaleProfileLoop(Owner<CurveLoop>& loop, int axis, double factor) {
  if (!loop) return;
  const auto scaled = [&](const XYZ& point) {
    return point + vecBasis(axis) * (vecDot(point, vecBasis(axis)) * (factor - 1));
  };
  for (Owner<GCurve>& curve : loop->getCurveArray()) {
    if (!curve) continue;
    auto chord = makeOwner<GLine>(scaled(curve->getEnd(0)), scaled(curve->getEnd(1)));
    chord->setId(curve->getId());
    curve = std::move(chord);
  }
}

}  // namespace StairsRailingGeometryUtils

namespace StairsRailingGRepConstructionUtils {

Owner<CurveLoop> makeFillerProfileLoop(double thickness, double previousThickness, double riserHeight, double slant) {
  const double leg = thickness - riserHeight - previousThickness;
  return makePolygonProfile({{0, 0}, {0, leg}, {leg * slant, 0}});
}

Owner<CurveLoop> makeSlantProfileLoop(double depth, double slant) {
  return makePolygonProfile({{0, 0}, {slant * depth, -depth}, {0, -depth}});
}

Owner<CurveLoop> makeSlantedTreadProfileLoop(const CurveLoop* treadLoop, const XYZ& point, double depth, double slant) {
  if (!treadLoop || point.y > -almostZero) return makeSlantProfileLoop(depth, slant);
  if (point.y < almostZero - depth) return nullptr;
  XYZ lowest;
  findRiserIntersectionsWithLoop(*treadLoop, {0, -depth, 0}, {}, {}, {}, lowest, false);
  if (lowest.y > -almostZero) return makeSlantProfileLoop(depth, slant);
  return makePolygonProfile({{0, lowest.y}, {(lowest.y + depth) * slant, -depth}, {0, -depth}});
}

Owner<CurveLoop> makeStringerProfileLoop(GeomGenerator* generator, double width, double depth, unsigned index) {
  constexpr int stringerProfileType = 41;
  Owner<CurveLoop> profile = makePolygonProfile({{-width, 0}, {0, 0}, {0, -depth}, {-width, -depth}}, 1);
  assignGeomGeneratorCurveIds(generator, profile.get(), stringerProfileType, index);
  return profile;
}

}  // namespace StairsRailingGRepConstructionUtils
