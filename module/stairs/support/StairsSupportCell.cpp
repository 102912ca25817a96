#include "stairs/support/StairsSupportCell.h"

#include "Tarvek/Checks.h"
#include "frame/Warn.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportUtils.h"
#include "stairs/support/StairsWinderRunSupportCell.h"

RUNTIME_CLASS_IMPL(StairsSupportCell, 1)
RUNTIME_CLASS_IMPL(StairsLandingSupportCell, 1)
RUNTIME_CLASS_IMPL(StairsStraightRunSupportCell, 1)
RUNTIME_CLASS_IMPL(StairsSpiralRunSupportCell, 1)
RUNTIME_CLASS_IMPL(StairsSketchedRunSupportCell, 1)

using namespace StairsSupportUtils;

namespace {

// A support path curve of a run or landing, and one of its ends.
struct HostCurveEnd {
  const StairsRunAndLanding* component = nullptr;
  int tag = -1, end = 0;

  HostCurveEnd opposite() const { return {component, tag, 1 - end}; }
  bool isOnCurveOf(const HostCurveEnd& other) const { return component == other.component && tag == other.tag; }
  std::optional<StringerCurveOverride> getOverride() const {
    return component && tag >= 0 ? getSupportPathCrvOverride(*component, tag) : std::nullopt;
  }
  bool isSloped() const {
    return getOverride().value_or(StringerCurveOverride()).slopeOption == SketchedCurveSlopeOption::Sloped;
  }
  // Without a component where nothing goes on; none after an error.
  std::optional<HostCurveEnd> findJoined() const {
    HostCurveEnd joined;
    if (component->getLogicJoinedSupportCrvInfo(tag, end, &joined.component, &joined.tag, &joined.end, nullptr))
      return {};
    return joined;
  }
  std::optional<double> getSupportHeight() const {
    return component && tag >= 0 ? computeHostRefCurveEndSupportHeight(*component, tag, end) : std::nullopt;
  }
};

HostCurveEnd hostCurveOf(const StairsSupport* support) {
  return support ? HostCurveEnd{support->getHostComponent(), support->getHostRefCrvTag()} : HostCurveEnd();
}

Err liftByOverride(const StairsSupport* support, CurveLoop& path, bool onlyWhenFlat) {
  const std::optional<StringerCurveOverride> chosen = hostCurveOf(support).getOverride();
  if (!chosen) return ErrCode::failed;
  if (!onlyWhenFlat || chosen->slopeOption == SketchedCurveSlopeOption::Flat) path.move(zAxis * chosen->heightOffset);
  return ErrCode::ok;
}

// A helix is less steep the farther it runs from its axis, and a support that is set in has its own slope.
std::optional<double> getHelixAngle(const StairsSupport& support) {
  const Owner<GCurve> path =
      as<GCylindricalHelix>(support.getSupportHostRefCrv()) ? copyHostCurveAside(support) : nullptr;
  const auto* helix = as<GCylindricalHelix>(path.get());
  return helix ? std::optional(getHelixSlopeAngle(*helix)) : std::nullopt;
}

double getHelixProfileScale(const StairsSupport* support) {
  if (!support) return 0;
  const double cosine = std::cos(getHelixAngle(*support).value_or(0));
  return cosine > almostZero ? 1 / cosine : 1;
}

// The sloped curves beyond one end of a curve: their length, and the height at which they end.
struct SlopedStretch {
  double length = 0, height = 0;
};
std::optional<SlopedStretch> followSlopedCurves(HostCurveEnd at, std::vector<HostCurveEnd>& seen) {
  for (double length = 0;;) {
    std::optional<HostCurveEnd> joined = at.findJoined();
    if (!joined) return {};
    if (std::ranges::any_of(seen, [&](const HostCurveEnd& old) { return old.isOnCurveOf(*joined); }))
      joined = HostCurveEnd();  // a ring
    if (!joined->isSloped()) {
      const std::optional<double> own = at.getSupportHeight();
      return own ? std::optional(SlopedStretch{length, joined->getSupportHeight().value_or(*own)}) : std::nullopt;
    }
    const GCurve* curve = joined->component->getSupportPathCurveFromTag(joined->tag);
    if (!curve) return warnAnd("No support ref crv.", std::nullopt);
    length += curve->approxLength();
    seen.push_back(*joined);
    at = joined->opposite();
  }
}

}  // namespace

Owner<StairsSupportCell> StairsSupportCell::createFor(const StairsRunAndLanding& host) {
  const auto* run = as<StairsRun>(&host);
  if (!run) return makeOwner<StairsLandingSupportCell>();
  if (run->isStraightRun()) return makeOwner<StairsStraightRunSupportCell>();
  if (run->isSpiralRun()) return makeOwner<StairsSpiralRunSupportCell>();
  if (run->isWinderRun()) return makeOwner<StairsWinderRunSupportCell>();
  if (run->isSketchedRun()) return makeOwner<StairsSketchedRunSupportCell>();
  return nullptr;
}

const StairsSupport* StairsSupportCell::getSupport() const {
  const auto* support = as<StairsSupport>(getElement());
  return support ? support : warnAnd("No support.", support);
}

Err StairsSupportCell::hideOverlapEdges(Face* endFace) const {
  checks(FUNCTION_ID).notNull(endFace, "endFace");
  return hideOverlapEdges_(*endFace);
}

// -- Landing

double StairsLandingSupportCell::getHeightShiftForSupportPathLoop() const {
  return getSupport() ? computeSupportPathHeightShift(*getSupport(), 0) : 0;
}

Err StairsLandingSupportCell::applySupportPathCrvSlopedOverride(CurveLoop& path) const {
  return liftByOverride(getSupport(), path, false);
}

// -- Straight run

double StairsStraightRunSupportCell::getHeightShiftForSupportPathLoop() const {
  const StairsSupport* support = getSupport();
  const auto* line = support ? as<GLine>(support->getSupportHostRefCrv()) : nullptr;
  return line ? computeSupportPathHeightShift(*support, getLineSlopeAngle(*line)) : 0;
}

Err StairsStraightRunSupportCell::applySupportPathCrvSlopedOverride(CurveLoop& path) const {
  return liftByOverride(getSupport(), path, true);
}

// -- Spiral run

double StairsSpiralRunSupportCell::getHeightShiftForSupportPathLoop() const {
  const StairsSupport* support = getSupport();
  const auto angle = support ? getHelixAngle(*support) : std::nullopt;
  return angle ? computeSupportPathHeightShift(*support, *angle) : 0;
}

double StairsSpiralRunSupportCell::getProfileLoopScaleFactor() const { return getHelixProfileScale(getSupport()); }

Err StairsSpiralRunSupportCell::applySupportPathCrvSlopedOverride(CurveLoop& path) const {
  return liftByOverride(getSupport(), path, true);
}

// -- Sketched run

double StairsSketchedRunSupportCell::getHeightShiftForSupportPathLoop() const {
  const StairsSupport* support = getSupport();
  const GCurve* curve = support ? support->getHostRefCrv() : nullptr;
  if (!curve) return 0;
  const std::optional<double> angle = as<GCylindricalHelix>(curve) ? getHelixAngle(*support) : getSlopeAngle(curve);
  if (!angle) return warnAnd("Unexpected curve type.", 0.);
  const double chosen =
      support->isSideSupport() ? hostCurveOf(support).getOverride().value_or(StringerCurveOverride()).heightOffset : 0;
  return computeSupportPathHeightShift(*support, *angle) + chosen;
}

double StairsSketchedRunSupportCell::getProfileLoopScaleFactor() const { return getHelixProfileScale(getSupport()); }

Err StairsSketchedRunSupportCell::applySupportPathCrvSlopedOverride(CurveLoop& path) const {
  const StairsSupport* support = getSupport();
  if (support && support->isMiddleSupport()) return ErrCode::ok;  // it has no line in the sketch
  const HostCurveEnd start = hostCurveOf(support);
  if (!start.getOverride() || !support->getHostRefCrv()) return ErrCode::failed;
  if (!start.isSloped()) return ErrCode::ok;

  std::vector<HostCurveEnd> seen{start};
  const std::optional<SlopedStretch> below = followSlopedCurves(start, seen),
                                     above = followSlopedCurves(start.opposite(), seen);
  if (!below || !above) return ErrCode::failed;
  const double own = support->getHostRefCrv()->approxLength();
  const double slope = (above->height - below->height) / (below->length + own + above->length);
  const double bottom = below->height + slope * below->length;
  return setSupportPathHeights(path, bottom, bottom + slope * own);
}
