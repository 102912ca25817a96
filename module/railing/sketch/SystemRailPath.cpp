#include "Tarvek/Checks.h"
#include "frame/StairsRailsWarningsTable.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/path/RailingSweepInfo.h"
#include "railing/path/RailingSweepPath.h"
#include "railing/rail/RailPathQueries.h"
#include "railing/railpath/RailPathLoops.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/HandRailType.h"

// A continuous rail runs along a copy of the symbol's path, moved aside and lifted.

namespace {
void reportFailedRailOffset(const BaseRailing& railing, Err err) {
  constexpr int badOffsetWarning = 12;
  StairsRailsWarningsTable warnings(railing.getDocAccess(), railing.getId());
  warnings.setWarning(badOffsetWarning, true);
  warnings.postWarnings();
  railing.getBaseRailingSym()->reportError(err);
}
}  // namespace

Err BaseRailing::evaluateRailPathPerSystemPath(const ContinuousRailType* railType, Owner<RailingSweepPath>* railPath,
                                               bool side) const {
  checks(FUNCTION_ID).notNull(railType, "railType").notNull(railPath, "railPath");
  const BaseRailingSym* symbol = getBaseRailingSym();
  if (!symbol || !getBaseRailingAttr()) return warnAnd("Cannot get parent railing symbol");
  if (!symbol->getRailingSweepPath()) return ErrCode::noLoops;
  const Owner<CurveLoop> flat = getPathLoop(false, true);
  if (!flat) return warnAnd("Something is wrong with the BaseRailing sketch path.");
  Owner<RailingSweepPath> path = RailingSweepPath::createAsCopyForContinuousRail(symbol, *symbol->getRailingSweepPath(),
                                                                                 isPathCurveLoopClosed(flat.get()));
  if (!path) return warnAnd("RailingSweepPath copying failed.");

  path->applyFlatSlopeOption();
  path->applyHeightCorrections();
  path->applySlopedSlopeOption();
  if (const Err err = path->offsetSegments(computeContinuousRailOffset(*this, *symbol, *railType, side))) {
    reportFailedRailOffset(*this, err);
    return err;
  }

  const Owner<CurveLoop> profile = railType->getProfileLoop();
  if (!profile) return warnAnd("Cannot get profile for sweeping");
  RailingSweepInfo::of(*path).setProfileBnds(ProfileBounds::of(profile.get()));
  const auto* handRail = as<HandRailType>(railType);
  path->connectSegments(handRail ? handRail->getHeight() : getBaseRailingAttr()->getTopRailHeight());
  *railPath = std::move(path);
  return ErrCode::ok;
}

Err BaseRailing::generateSystemRailPath(const ContinuousRailType* railType, bool side,
                                        OwnerArr<CurveLoop>* pathLoops) const {
  checks(FUNCTION_ID).notNull(railType, "railType").notNull(pathLoops, "pathLoops");
  Owner<RailingSweepPath> path;
  if (evaluateRailPathPerSystemPath(railType, &path, side)) return ErrCode::noLoops;
  path->collectProjectedCurveLoops(pathLoops, true);
  const ProfileBounds bounds = ProfileBounds::of(railType->getProfileLoop().get());
  StairsRailingGeometryUtils::removeCurvesConsumedByJoins(bounds, *pathLoops, nullptr, true);
  StairsRailingGeometryUtils::removeShortCurvesFromLoops(std::min(bounds.width(), bounds.height()), *pathLoops,
                                                         nullptr);
  return ErrCode::ok;
}
