#include "stairs/support/StairsWinderRunSupportCell.h"

#include "Orbisk/Geometry.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/winder/StairsWinderRunCell.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportType.h"
#include "stairs/support/StairsSupportUtils.h"

RUNTIME_CLASS_IMPL(StairsWinderRunSupportCell, 1)

namespace {

enum class WinderSide { Inner, Outer, Neither };

WinderSide getWinderSide(const StairsSupport& support) {
  const auto* run = as<StairsRun>(support.getHostComponent());
  if (!run || !run->getWinderRunCell()) return warnAnd(run ? "No host run cell." : "No host run.", WinderSide::Neither);
  const int side = support.getSideIdxFromInternalPerspective();
  if (side != 0 && side != 1) return WinderSide::Neither;
  return side == run->getWinderRunCell()->whichSideIsWinderRunOuterSide() ? WinderSide::Outer : WinderSide::Inner;
}

// The line of the path whose slope stands for a support of that side along the curve; null between the sides.
const GLine* findWinderSupportReferenceLine(const StairsSupport& support, const GCurve* own, bool preferOwnSlopedLine) {
  const WinderSide side = getWinderSide(support);
  if (side == WinderSide::Neither || !own) return nullptr;
  const auto beside = [&](const GCurve* curve, int end) {
    return support.getHostComponent()->getAdjacentSupportPathCurve(static_cast<int>(curve->getId()), end);
  };
  const auto below = [&](const GCurve* curve) { return beside(curve, 0); };
  const auto isSloped = [](const GLine* line) {
    return line && StairsSupportUtils::getLineSlopeAngle(*line) >= almostZero;
  };
  const GLine* ownLine = as<GLine>(own);
  if (side == WinderSide::Outer) {
    for (const GLine* line = ownLine; line; line = as<GLine>(below(line)))
      if (isSloped(line)) return line;
    return ownLine;
  }
  if (preferOwnSlopedLine && isSloped(ownLine)) return ownLine;
  // A level stringer goes on where a sloped one ends, of two the gentler one, also round a corner where another level
  // one follows. A carriage reaches up to its tread.
  if (ownLine && !isSloped(ownLine) && !support.isOpenCarriage()) {
    const GLine* gentlest = nullptr;
    for (const int end : {0, 1}) {
      const auto* line = as<GLine>(beside(own, end));
      while (line && !isSloped(line)) line = as<GLine>(beside(line, end));
      if (line && (!gentlest ||
                   StairsSupportUtils::getLineSlope(*line) < StairsSupportUtils::getLineSlope(*gentlest) - almostZero))
        gentlest = line;
    }
    if (gentlest) return gentlest;
  }
  // The line before the helices that lead here.
  for (const GCurve* curve = own; curve; curve = below(curve))
    if (const auto* line = as<GLine>(curve); line && !as<GCylindricalHelix>(below(line))) return line;
  return ownLine;
}

// Supports that are set in lead from corner to corner there, and have their own slopes.
double getSlopeAngleAside(const StairsSupport& support, const GLine& line) {
  const Owner<GCurve> aside = StairsSupportUtils::copyHostCurveAside(support, static_cast<int>(line.getId()));
  return StairsSupportUtils::getSlopeAngle(aside.get()).value_or(0);
}

double computeProfileScale(const StairsSupport& support, const GCurve* own) {
  const GLine* reference = findWinderSupportReferenceLine(support, own, false);
  const auto cosineOf = [&](const GLine* line) { return line ? std::cos(getSlopeAngleAside(support, *line)) : 1; };
  if (!reference || cosineOf(reference) <= almostZero) return 1;
  const double cosine = cosineOf(as<GLine>(own));
  return (cosine > almostZero ? cosine : 1) / cosineOf(reference);
}

// A stringer lies as high as its slope wants it, but beyond a fillet it is as deep as the leg below. Where that is
// less, it may have to lie lower.
double computeDropBeyondFillet(const StairsSupport& support, const GLine* line) {
  const auto* run = as<StairsRun>(support.getHostComponent());
  const StairsSupportType* type = support.getStairsSupportType();
  if (!line || !run || !type || support.isOpenCarriage() || getWinderSide(support) != WinderSide::Inner) return 0;
  const double scale = computeProfileScale(support, line), angle = getSlopeAngleAside(support, *line);
  if (scale > 1 - almostZero) return 0;
  GLine top = *line;
  top.move(zAxis * StairsSupportUtils::computeSupportPathHeightShift(support, angle));
  return StairsSupportUtils::computeDropToTreads(*run, top, type->getTotalDepth() * scale / std::cos(angle));
}

// A short level piece beside a fillet.
bool hasNoRoomForMitres(const StairsSupport& support) {
  const auto neighbourAt = [&](int end) {
    const JoinedSupport joined = support.getLogicJoinedSupportAtEnd(end);
    return joined ? joined.support->getPathEnd(joined.end) : SupportCurveEnd();
  };
  return StairsSupportUtils::isSupportPathCurveTooShort(support.getPathEnd(0), neighbourAt(0), neighbourAt(1));
}

}  // namespace

double StairsWinderRunSupportCell::getHeightShiftForSupportPathLoop() const {
  const StairsSupport* support = getSupport();
  const GCurve* own = support ? support->getHostRefCrv() : nullptr;
  const GLine* line = support ? findWinderSupportReferenceLine(*support, own, true) : nullptr;
  return line ? StairsSupportUtils::computeSupportPathHeightShift(*support, getSlopeAngleAside(*support, *line)) -
                    computeDropBeyondFillet(*support, as<GLine>(own))
              : 0;
}

double StairsWinderRunSupportCell::getProfileLoopScaleFactor() const {
  return getSupport() ? computeProfileScale(*getSupport(), getSupport()->getHostRefCrv()) : 0;
}

bool StairsWinderRunSupportCell::suppressJoinAtEnd(int end) const {
  const StairsSupport* support = getSupport();
  if (!support) return true;
  const WinderSide side = getWinderSide(*support);
  const StairsSupport* other = support->getNonShortJoinedSupportAtEnd(end).support;
  if (side == WinderSide::Neither || !other || !other->isWinderRunSupport() || !support->getSupportPathCurve() ||
      !other->getSupportPathCurve())
    return false;
  const auto *a = as<GLine>(support->getSupportPathCurve()), *b = as<GLine>(other->getSupportPathCurve());
  const bool changesSlopeAlongLeg =
      a && b && findDrawnSense(atHeight(a->getDirVec(), 0), atHeight(b->getDirVec(), 0), a->approxLength());
  if (side == WinderSide::Outer) return changesSlopeAlongLeg;
  if (!a || !b) return true;
  // A post ends at its neighbours however short these are, else it would rise far above them.
  return changesSlopeAlongLeg && !StairsSupportUtils::isPost(*a) && !StairsSupportUtils::isPost(*b) &&
         (hasNoRoomForMitres(*support) || hasNoRoomForMitres(*other));
}

Err StairsWinderRunSupportCell::hideOverlapEdges_(Face& endFace) const {
  Geometry* solid = getElement() ? getElement()->getGeometryForWrite() : nullptr;
  if (!solid) return ErrCode::ok;
  for (Edge* edge : solid->getEdgesOfFace(endFace))
    if (edge->isActive() && vecsAreParallel(edge->getEnd(1) - edge->getEnd(0), zAxis))
      edge->setVisibleType(VisibleType::Hidden);
  return ErrCode::ok;
}

Err StairsWinderRunSupportCell::applySupportPathCrvSlopedOverride(CurveLoop& path) const {
  if (path.isEmpty()) return ErrCode::ok;
  const StairsSupport* support = getSupport();
  const auto* run = support ? as<StairsRun>(support->getHostComponent()) : nullptr;
  if (!run || !run->isWinderRun()) return warnAnd("No host run.");
  const int tag = support->getHostRefCrvTag();
  if (tag < 0) return warnAnd("Invalid host ref curve tag.");
  if (!as<GCylindricalHelix>(support->getSupportHostRefCrv())) return ErrCode::ok;

  std::optional<double> heights[2];
  for (int end : {0, 1}) {
    int neighbour = -1;
    run->getLogicJoinedSupportCrvInfo(tag, end, nullptr, &neighbour, nullptr, nullptr);
    if (neighbour < 0) return ErrCode::ok;
    const auto* line = as<GLine>(run->getSupportPathCurveFromTag(neighbour));
    if (!line) return warnAnd("Expected lines at end.", ErrCode::ok);
    heights[end] = StairsSupportUtils::computeHostRefCurveEndSupportHeight(*run, neighbour, 1 - end);
    if (heights[end]) *heights[end] -= computeDropBeyondFillet(*support, line);
  }
  return heights[0] && heights[1] ? StairsSupportUtils::setSupportPathHeights(path, *heights[0], *heights[1])
                                  : ErrCode::failed;
}
