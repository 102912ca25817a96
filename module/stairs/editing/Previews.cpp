#include "stairs/editing/Previews.h"

#include "Tarvek/Vectors.h"
#include "Velkin/Controls.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"
#include "stairs/element/RiserCount.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/DrivingRuns.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

// -- Runs

// To the right of the run line for a positive offset; none where that leaves nothing of an arc.
static Owner<GCurve> makePreviewSide(const GCurve& runLine, double offset, double length) {
  Owner<GCurve> side = runLine.offset(offset);
  if (!side) return nullptr;
  side->setId(noCurveId);
  side->setEndParam(1, side->getEndParam(0) + length);
  return side;
}

Err StairsRunAndLandingUtils::computeRunPreviewBoundariesAndRiserLines(const GCurve* runLine, const StairsRun* run,
                                                                       double length, OwnerArr<GCurve>* boundaries,
                                                                       OwnerArr<GCurve>* riserLines) {
  if (!runLine || !run || !boundaries || !riserLines || !(length >= 0) || run->getActualTreadDepth() <= almostZero)
    return warnAnd("Bad arguments.");
  const double halfWidth = run->getActualRunWidth() / 2, treadDepth = run->getActualTreadDepth();
  length = std::min(length, runLine->approxLength());
  Owner<GCurve> left = makePreviewSide(*runLine, -halfWidth, length);
  Owner<GCurve> right = makePreviewSide(*runLine, halfWidth, length);
  if (!left || !right) return ErrCode::failed;

  const GLine start(left->getEnd(0), right->getEnd(0));
  for (int i = 0; i <= RiserCount::whole(length, treadDepth); ++i) riserLines->append(start.offset(-i * treadDepth));
  boundaries->append(std::move(left));
  boundaries->append(std::move(right));
  return ErrCode::ok;
}

Err StairsRunAndLandingUtils::computeRunPreviewOutline(const GCurve* runLine, const StairsRun* run, double length,
                                                       OwnerArr<GCurve>* outline) {
  if (!runLine || !run || !outline || !(length >= 0)) return warnAnd("bad arguments");
  const double halfWidth = run->getActualRunWidth() / 2;
  OwnerArr<GCurve> sides, ends;
  const auto closeEnds = [&](const GCurve& from, const GCurve& to) {
    for (int end : {0, 1}) ends.append(makeOwner<GLine>(from.getEnd(end), to.getEnd(end)));
  };
  for (double offset : {-halfWidth, halfWidth}) sides.append(makePreviewSide(*runLine, offset, length));
  if (!sides[0] || !sides[1]) return ErrCode::ok;
  closeEnds(*sides[0], *sides[1]);

  for (int side : {0, 1}) {
    const double width = side == 0 ? run->getLeftStringerWidth() : run->getRightStringerWidth();
    if (width <= almostZero) continue;
    Owner<GCurve> stringer = makePreviewSide(*runLine, (side == 0 ? -1 : 1) * (halfWidth + width), length);
    if (!stringer) continue;
    closeEnds(*stringer, *sides[side]);
    sides.append(std::move(stringer));
  }
  for (OwnerArr<GCurve>* lines : {&sides, &ends})
    for (Owner<GCurve>& line : *lines) outline->append(std::move(line));
  return ErrCode::ok;
}

void StairsRunAndLandingUtils::getTreadDepthSnapsBesideRun(const GCurve* runLine, double distance, double treadDepth,
                                                           bool backwards, OwnerArr<RawSnap>* snaps) {
  if (!snaps) return warn("Bad arguments");
  const auto* line = as<GLine>(runLine);
  if (!line) return;
  const XYZ tread = line->getDirVec() * (backwards ? treadDepth : -treadDepth);
  const XYZ aside = vecCross(zAxis, line->getDirVec()) * (distance + treadDepth);
  for (const XYZ& beside : {line->getEnd(1) - aside, line->getEnd(1) + aside})
    snaps->append(makeOwner<RawSnap>(makeOwner<GLine>(beside + tread, beside + tread * 3)));
}

// -- Landings

Err LandingCurvesUtils::createLandingPreview(const LandingCurvesCreationParams& params, Owner<CurveLoop>* preview) {
  if (!preview || !*preview) return warnAnd("invalid parameters");
  Owner<CurveLoop> boundary, path;
  const Err err = StairsLanding::calculateLandingBoundary(params, &boundary, &path, nullptr, nullptr, nullptr, nullptr);
  if (err || !boundary || !path) return err;
  StairsGRepUtils::appendCurveLoop(preview->get(), boundary.get());
  StairsGRepUtils::appendCurveLoop(preview->get(), path.get());
  return ErrCode::ok;
}

Err LandingCurvesUtils::createLandingPreview(const StairsElement* stairs, const GCurve* pathCurve, const StairsRun* run,
                                             Owner<CurveLoop>* preview) {
  using End = StairsComponentLogicJoinEndType;
  if (!stairs || !pathCurve || !run || !preview || !*preview) return ErrCode::failed;
  ElementId topId;
  stairs->getTopAndBottomComp(&topId, nullptr, nullptr, nullptr);
  const auto* top = stairs->getOther<StairsRun>(topId);
  if (!top || top == run || !doublesAlmostEqual(top->getTopElevation(), run->getBottomElevation()) ||
      (top->getStairsId() != run->getStairsId() && !StairsUtils::allowLevelLandingCreation()))
    return ErrCode::failed;
  const auto params =
      LandingCurvesCreationParams::create(top, End::ET_RunEnd, pathCurve, run->getActualRunWidth(), End::ET_RunStart);
  return params ? createLandingPreview(*params, preview) : ErrCode::failed;
}

Err LandingCurvesUtils::createLandingPreview(const StairsLanding* landing, const StairsRun* run,
                                             const GCurve* pathCurve, Owner<CurveLoop>* preview) {
  if (!landing || !run || !pathCurve || !preview || !*preview || !landing->getIsAutomatic()) return ErrCode::failed;
  auto runs = LandingCurvesCreationParams::calculateDrivingRuns(*landing);
  if (runs && runs->previous.run == run) std::swap(runs->previous, runs->current);
  if (!runs || runs->current.run != run || !runs->previous.run) return ErrCode::failed;
  const auto params = LandingCurvesCreationParams::create(*landing, runs->previous.run, runs->previous.end, pathCurve,
                                                          run->getActualRunWidth(), runs->current.end);
  return params ? createLandingPreview(*params, preview) : ErrCode::failed;
}
