/*
 * Derives a rail's loops from its railing, in one of two ways depending on the railing's
 * generation. Both take a sweep path, apply slopes and height changes, shift it aside, connect its
 * segments and bring it to the rail's height. The loops are then read off, and curves consumed by
 * joins or too short are removed. The older way builds a sweep path from the railing's loop and
 * turns arcs on slopes into helixes; the newer one starts from a copy of the railing's sweep path.
 */
#include "railing/rail/RailPathOfRailing.h"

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
#include "sweep/StairsSweepPath.h"

// A continuous rail runs along the path of its railing, moved aside and lifted.

namespace {

// Posts a warning on the railing and also reports the error to its symbol.
void reportFailedRailOffset(const BaseRailing& railing, Err err) {
  constexpr int badOffsetWarning = 12;
  StairsRailsWarningsTable warnings(railing.getDocAccess(), railing.getId());
  warnings.setWarning(badOffsetWarning, true);
  warnings.postWarnings();
  railing.getBaseRailingSym()->reportError(err);
}

// A hand rail has its height on its own type; another rail takes the top rail height from the
// railing's attributes. Both callers have checked that these attributes are there.
double getHeightOfRail(const BaseRailing& railing, const ContinuousRailType& type) {
  const auto* handRail = as<HandRailType>(&type);
  return handRail ? handRail->getHeight() : railing.getBaseRailingAttr()->getTopRailHeight();
}

bool hasTransitions(const ContinuousRailType& type) { return type.getTransitionType() != RailTransitionOption::None; }

Owner<StairsSweepPath> makeRailSweepPathV8X(const BaseRailing& railing, const ContinuousRailType& type, bool side) {
  const BaseRailingSym* symbol = railing.getBaseRailingSym();
  if (!symbol || symbol->getBaseRailing() != &railing || !railing.getBaseRailingAttr())
    return warnAnd("Cannot get parent railing symbol", nullptr);
  OwnerArr<CurveLoop> loops;
  const Err err = railing.getRailingPath(&loops, railing.getUseCurveLoopsFromSketch(), true, true);
  // A railing without loops ends quietly here, before the error is looked at; an error with loops,
  // or more than one loop, brings a warning.
  if (loops.empty()) return nullptr;
  if (err || loops.count() > 1) return warnAnd("Invalid railing system path", nullptr);

  auto path = makeOwner<StairsSweepPath>(
      makeOwner<RailingSweepInfo>(*symbol, railing.isPathCurveLoopClosed(loops[0].get()), true));
  path->appendCurveLoop(*loops[0]);
  path->initSegmentHeights(nullptr);
  path->applyFlatSlopeOption();
  path->applyHeightShifts();
  path->applySlopedSlopeOption();
  if (const Err failure = path->offsetSegments(computeContinuousRailOffset(railing, *symbol, type, side))) {
    reportFailedRailOffset(railing, failure);
    return nullptr;
  }
  const Owner<CurveLoop> profile = type.getProfileLoop();
  if (!profile) return warnAnd("Cannot get profile for sweeping", nullptr);
  // Set before trimming, and read back by generateRailPathV8X for the removal of curves.
  RailingSweepInfo::of(*path).setProfileBnds(ProfileBounds::of(profile.get()));
  if (path->trimSegments(false)) return warnAnd("Cannot trim railing system path to get the rail path", nullptr);
  insertSmoothingSegmentsForRailing(*path, railing);
  path->insertConnectionSegments();
  path->offsetHeights(getHeightOfRail(railing, type));
  return path;
}

// The loop holds a flat arc, and last its rising chord.
void replaceSlopedArcLoopByHelix(CurveLoop& loop) {
  const auto found =
      std::ranges::find_if(loop.getCurveArray(), [](const auto& curve) { return as<GArc>(curve.get()); });
  if (found == loop.getCurveArray().end()) return;
  const GArc& arc = *as<GArc>(found->get());
  const auto [start, end] = loop.last()->getEnds();
  const XYZ base = atHeight(arc.getCenter(), start.z), axis = arc.getPlaneNormal();
  const double span = arc.getEndParams().length();
  // The slope is the rise per unit of the arc's parameter. With a span of 1.5 and a rise of 3
  // along an upward axis it is 2, which gives 2 * 1.5 = 3 at the end. With a downward axis, axis.z
  // = -1 turns the sign, so that the helix still ends at the chord's height.
  Owner<GCurve> helix = GCylindricalHelix::create(base, asUnitOrZero(start - base), axis, arc.getRadius(),
                                                  (end.z - start.z) * axis.z / span, 0, span);
  if (!helix) return;
  // The id goes over before the loop is emptied, because arc refers into the loop. It has to be
  // kept, as the curve's type and index are later read from it.
  helix->setId(arc.getId());
  loop = CurveLoop();
  loop.append(std::move(helix));
}

Err generateRailPathV8X(const BaseRailing& railing, const ContinuousRailType& type, bool side, RailPathLoops& path) {
  Owner<StairsSweepPath> sweepPath = makeRailSweepPathV8X(railing, type, side);
  if (!sweepPath) return ErrCode::noLoops;
  if (const Err err = sweepPath->boundAndTrimSegments()) return err;
  Arr<bool>& flags = path.slopedLoopFlags.emplace();
  // Flag i belongs to loop i, so both lists grow together and the removals below get both.
  for (SweepLoop& loop : sweepPath->collectSweepCurveLoops(true)) {
    if (!loop.isPlain) replaceSlopedArcLoopByHelix(loop.curves);
    flags.append(!loop.isPlain);
    path.loops.append(makeOwner<CurveLoop>(std::move(loop.curves)));
  }
  const ProfileBounds profile = sweepPath->getSweepInfo().getProfileBnds();
  StairsRailingGeometryUtils::removeCurvesConsumedByJoins(profile, path.loops, &flags, hasTransitions(type));
  // The smaller side of the profile is the limit: for a profile of 0.2 by 0.1 it is 0.1.
  StairsRailingGeometryUtils::removeShortCurvesFromLoops(std::min(profile.width(), profile.height()), profile,
                                                         path.loops, &flags);
  return ErrCode::ok;
}

}  // namespace

Err BaseRailing::evaluateRailPathPerSystemPath(const ContinuousRailType* railType, Owner<RailingSweepPath>* railPath,
                                               bool side) const {
  checks(FUNCTION_ID).notNull(railType, "railType").notNull(railPath, "railPath");
  const BaseRailingSym* symbol = getBaseRailingSym();
  if (!symbol || symbol->getBaseRailing() != this || !getBaseRailingAttr())
    return warnAnd("Cannot get parent railing symbol");
  if (!symbol->getRailingSweepPath()) return ErrCode::noLoops;
  // Needed only to tell whether the path is closed; the segments come from the copy below.
  const Owner<CurveLoop> flat = getPathLoop(false, true);
  if (!flat) return warnAnd("Something is wrong with the BaseRailing sketch path.");
  // A copy, so that the offset and the height changes made for the rail do not touch the railing's
  // own sweep path.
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
  // The height goes in with the connecting here, while the older way lifts the path by
  // offsetHeights at its end. The caller's railPath is set only after all steps have succeeded.
  path->connectSegments(getHeightOfRail(*this, *railType));
  *railPath = std::move(path);
  return ErrCode::ok;
}

Err BaseRailing::generateSystemRailPath(const ContinuousRailType* railType, bool side,
                                        OwnerArr<CurveLoop>* pathLoops) const {
  checks(FUNCTION_ID).notNull(railType, "railType").notNull(pathLoops, "pathLoops");
  Owner<RailingSweepPath> path;
  // Whatever fails there is answered as noLoops, and pathLoops is left untouched.
  if (evaluateRailPathPerSystemPath(railType, &path, side)) return ErrCode::noLoops;
  path->collectProjectedCurveLoops(pathLoops, true);
  // The profile loop is not tested again, as the call above fails without one.
  const ProfileBounds bounds = ProfileBounds::of(railType->getProfileLoop().get());
  StairsRailingGeometryUtils::removeCurvesConsumedByJoins(bounds, *pathLoops, nullptr, hasTransitions(*railType));
  StairsRailingGeometryUtils::removeShortCurvesFromLoops(std::min(bounds.width(), bounds.height()), bounds, *pathLoops,
                                                         nullptr);
  return ErrCode::ok;
}

// Only the older way fills slopedLoopFlags; for the other they stay as passed.
Err generateRailPath(const BaseRailing& railing, const ContinuousRailType& type, bool side, RailPathLoops& path) {
  return railing.is9XRailing() ? railing.generateSystemRailPath(&type, side, &path.loops)
                               : generateRailPathV8X(railing, type, side, path);
}
