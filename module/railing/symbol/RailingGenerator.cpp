/*
 * Projects the sketched loop onto the host and keeps the result in the symbol, then derives rails
 * and balusters from copies, so the kept path can serve again. createRailingSweepPathFromSketch
 * has to have succeeded once before generateRailingAndBalustersSym, which otherwise warns and
 * builds nothing. Rails are made before balusters, because the baluster maker takes the underside
 * and top side of the rails. Failures along the way are marked on the symbol and posted at the
 * end, while the generating step itself answers ok.
 */
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/PostedWarning.h"
#include "frame/Warn.h"
#include "railing/baluster/BalustersOnSweepPaths.h"
#include "railing/element/BaseRailing.h"
#include "railing/path/RailingSweepInfo.h"
#include "railing/rail/RailPathBuilding.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/symbol/TopRailFollowing.h"
#include "railing/symbol/TopRailShape.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/TopRailType.h"

// The generator of railings from version 9: one step lays the path on the host, another builds on copies of it.

Err BaseRailingSym::createRailingSweepPathFromSketch() {
  auto* railing = getOther<BaseRailing>(m_baseRailingId);
  if (!railing) return warnAnd("Where is the railing element?");
  if (!railing->getSketch()) return warnAnd("BaseRailingSym has no sketch!");
  const bool report = shouldRailingSymReportError();
  OwnerArr<CurveLoop> loops;
  Err err = railing->getRailingPath(&loops, railing->getUseCurveLoopsFromSketch(), false, true);
  // An empty sketch fails here just like one with several loops. The error goes back to the caller
  // even when reporting is off.
  if (!err && loops.count() != 1) err = ErrCode::notOneLoop;
  if (err && report) reportError(err);
  if (err) return err;

  if (!railing->isRegisteredRailing() && railing->getHeightsOnStairs().empty() &&
      !getDocument()->regeneration().isQuietPassRunning())
    railing->findHeightsOnStairs();

  const CurveLoop& loop = *loops.front();
  auto path = makeOwner<RailingSweepPath>(makeOwner<RailingSweepInfo>(*this, railing->isPathCurveLoopClosed(&loop)));
  const auto host = RailingHostHelper::create(railing);
  err = host->projectCurveLoopOnHost(loop, *path);
  // Missing the host is no failure: the path is laid at the host's level elevation and the railing
  // goes on. updateWarning is called in both cases, with false when the path does meet the host.
  const bool missesHost = err == ErrCode::noElevations;
  if (missesHost) path->elevate(host->getHostLevelElevation());
  BasicWarning(m_baseRailingId, BasicWarningType::RailingOffHost).updateWarning(getDocAccess(), missesHost && report);
  if (err && !missesHost) return warnAnd("Cannot elevate rail to host", err);

  setRailYDir(loop, -getSideSign());
  updateRailingSweepPathClosureData(*path);
  if (!isStairsOrRampHost(*host)) path->elevate(HeightHelper::createHelper(railing)->getOffset(true));
  // Needs the old path and the new one side by side, so it has to come before
  // acquireRailingSweepPath replaces the old one.
  if (m_oRailingSweepPath) postRenumberingOfRailPaths(*railing, *m_oRailingSweepPath, *path);
  acquireRailingSweepPath(std::move(path));
  return ErrCode::ok;
}

void BaseRailingSym::updateRailingSweepPathClosureData(RailingSweepPath& path) const {
  const OwnerArr<RailingSweepSegment>& segments = path.getSegments();
  if (segments.empty()) return warn("The railing sweep path has to have at least one segment.");
  if (!path.getSweepInfo()->isClosed()) return;
  // Compares the end of the last segment with the start of the first. A loop that starts at 0.5
  // and ends at 3.0 has a gap of 2.5 feet, and stays closed only if the host's tolerance plus
  // almostZero is larger. Open paths have returned above, so this can open a path but not close
  // one.
  const double gap = std::abs(segments.back()->getEndElevation(1) - segments.front()->getEndElevation(0));
  RailingSweepInfo::of(path).setClosed(gap <
                                       RailingHostHelper::create(getBaseRailing())->getClosureTolerance() + almostZero);
}

namespace {

// The paths of its underside and top side; none when it fails.
RailPathPair generateRail(BaseRailingSym& symbol, int index, const RailingSweepPath& railingPath) {
  const double offset = symbol.getRailOffset(index);
  Err err = ErrCode::ok;
  Owner<RailingSweepPath> path = RailingSweepPath::createViaOffsetAndTrimToNeighbors(&railingPath, offset, &err);
  if (!path || err) {
    symbol.setWarning(RailingWarning::railOffset, true);
    return {};
  }
  RailingSweepInfo& info = RailingSweepInfo::of(*path);
  info.setRailIndex(index);
  const ProfileBounds bounds = info.getProfileBnds();
  // The reach is the offset plus the wider side of the profile: an offset of -0.25 with a profile
  // from -0.1 to 0.15 gives 0.25 + 0.15 = 0.4. A later, nearer rail doesn't shrink the maximum.
  symbol.growMaxOffset(std::abs(offset) + std::max(std::abs(bounds.minX), std::abs(bounds.maxX)));
  path->connectSegments(symbol.getBaseRailingAttr()->getRailHeight(index));
  // Added before the sweep is tried, so a rail whose sweep fails still keeps its outlines in plan.
  symbol.addGrepLoopsForSketchedLoop(*path, bounds.minX, bounds.maxX);
  if (path->makeSweep() || info.hasSweepFailed()) {
    symbol.setWarning(RailingWarning::railSweep, true);
    return {};
  }
  // The braces matter: they evaluate from left to right, so the copy is taken before the path is
  // moved away.
  RailPathPair sides{path->copy(), std::move(path)};
  sides.underside->elevate(bounds.minY);
  sides.topSide->elevate(bounds.maxY);
  return sides;
}

// A new railing gets its top rail in the next round. Until then the type's profile stands in, so that the variants of
// the balusters are made once.
double getTopRailDepth(const BaseRailingSym& symbol, const std::optional<TopRailShape>& topRail) {
  if (topRail) return -ProfileBounds::of(topRail->profile.get()).minY;
  const auto* railType = symbol.getOther<TopRailType>(symbol.getBaseRailingAttr()->getTopRailTypeId());
  // Depth 0 means that no profile stands in, either because the type names no top rail type or
  // because this railing overrides its top rail.
  if (!railType || symbol.getBaseRailing()->hasContinuousRailOverride(RailIndex::Top)) return 0;
  return -ProfileBounds::of(railType->getProfileLoop().get()).minY;
}

Err generateBalusters(BaseRailingSym& symbol, RailingSweepPath& bottom, RailingSweepPath& upper,
                      const std::vector<RailPathPair>& rails) {
  for (RailingSweepPath* path : {&upper, &bottom})
    if (const Err err = path->offsetSegments(symbol.getBalusterOffset())) {
      symbol.setWarning(RailingWarning::balusterOffset, true);
      return err;
    }
  upper.connectSegments(symbol.getBaseRailingAttr()->getTopRailHeight());
  // Measured on the offset and connected path, before it is fitted to the top rail.
  symbol.setApproxLength(upper.getLength());
  const std::optional<TopRailShape> topRail = TopRailShape::of(*symbol.getBaseRailing());
  if (topRail) updateTopSweetPathAccordingToTopRail(*topRail, upper);
  // Connecting and following the top rail change the upper path alone. If that leaves it with
  // another number of segments than the bottom one, no balusters are laid out.
  if (bottom.getSegmentCount() != upper.getSegmentCount())
    return warnAnd("Bootom and Upper SweepPath have different segments number", ErrCode::noLoops);

  BalustersOnSweepPaths maker(symbol, bottom, upper, rails, getTopRailDepth(symbol, topRail));
  maker.layOut(upper.getSegments(), !upper.isOpenPath());
  return ErrCode::ok;
}

Err generateRailsAndBalusters(BaseRailingSym& symbol, const RailingSweepPath& path) {
  Owner<RailingSweepPath> bottom = RailingSweepPath::createAsCopyForBaseRailing(&symbol, path);
  if (!bottom) return warnAnd("RailingSweepPath copying failed.");
  // Copied before the slope options and height corrections, which are meant for the upper path.
  // The bottom path keeps the heights it came with, and the rails are built from the upper one.
  Owner<RailingSweepPath> upper = bottom->copy();
  upper->applyFlatSlopeOption();
  upper->applyHeightCorrections();
  upper->applySlopedSlopeOption();

  const BaseRailingAttr& type = *symbol.getBaseRailingAttr();
  std::vector<RailPathPair> rails;
  // A failed rail still adds its empty pair, so the place in the list stays the rail index: if
  // rail 1 of three fails, rails[2] is still rail 2.
  for (int i = 0; i < type.getNumRails(); ++i) rails.push_back(generateRail(symbol, i, *upper));
  if (const Err err = generateBalusters(symbol, *bottom, *upper, rails)) return err;
  // One finished rail is enough. Without one, the result counts as failed only if there are no
  // balusters either and the type has no top or continuous rails.
  const bool railMade = std::ranges::any_of(rails, [](const RailPathPair& rail) { return bool(rail.underside); });
  return railMade || symbol.showsMoreThanRails() ? ErrCode::ok : ErrCode::failed;
}

}  // namespace

bool BaseRailingSym::showsMoreThanRails() const {
  const BaseRailingAttr& type = *getBaseRailingAttr();
  return !m_balusterInstances.empty() || type.getHasTopRail() || type.hasContinuousRails();
}

Err BaseRailingSym::generateRailingAndBalustersSym() {
  // This is the error reported when the path or the type is missing. In that case beginGeneration
  // isn't reached, so what the last generation left stays.
  Err err = ErrCode::notOneLoop;
  if (m_oRailingSweepPath && getBaseRailingAttr()) {
    beginGeneration();
    err = generateRailsAndBalusters(*this, *m_oRailingSweepPath);
    deleteUnusedBalusters();
  } else {
    warn("RailingSweepPath is not assigned. Railings and balusters cannot be generated.");
  }
  changeField(m_displayBalustersInGRep, true);
  reportGeneration(err);
  return ErrCode::ok;
}

void BaseRailingSym::reportGeneration(Err err) const {
  if (!shouldRailingSymReportError()) return;
  // Errors and warnings are separate: a generation that answered ok can still have marked a
  // warning, such as one rail that couldn't be swept.
  if (err) reportError(err);
  processWarnings();
}
