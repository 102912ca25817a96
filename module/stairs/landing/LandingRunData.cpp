#include "stairs/landing/LandingRunData.h"

#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "stairs/landing/LandingCurves.h"
#include "stairs/landing/LandingCurvesCreationParams.h"
#include "stairs/landing/PlanRay.h"

using JoinEnd = StairsComponentLogicJoinEndType;

namespace {
bool isCircular(const GCurve& curve) {
  return curve.curveType() == CurveType::Arc || curve.curveType() == CurveType::CylindricalHelix;
}

template <class Curves>
void flipAndExchange(CopyingOwner<Curves>& first, CopyingOwner<Curves>& second) {
  if (!first || !second) return;
  first->flip();
  second->flip();
  std::swap(first, second);
}

// A run that touches the landing with the other end than usual is walked backwards.
void turnRound(RunAtLanding& run) {
  run.centerLine->flip();
  flipAndExchange(run.leftBoundary, run.rightBoundary);
  flipAndExchange(run.firstRiser, run.lastRiser);
}

bool transformRun(RunAtLanding& run, const Trf& trf) {
  if (trf.isIdentity()) return true;
  for (GCurve* curve : {run.centerLine.get(), run.leftBoundary.get(), run.rightBoundary.get()})
    if (curve && curve->transform(trf)) return false;
  for (CurveLoop* riser : {run.firstRiser.get(), run.lastRiser.get()})
    if (riser && riser->transformLoop(trf)) return false;
  return true;
}

// The index and the end are those of a run at a landing.
bool isRunEnd(int runIndex, LandingRunData::EndType joinType) {
  return (runIndex == LandingRunData::previousRun || runIndex == LandingRunData::currentRun) &&
         (joinType == JoinEnd::ET_RunStart || joinType == JoinEnd::ET_RunEnd);
}
}  // namespace

std::optional<LandingRunData> LandingRunData::create(const LandingCurvesCreationParams& params, RunAtLanding run,
                                                     int runIndex, EndType joinType) {
  if (!isRunEnd(runIndex, joinType)) return warnAnd("Invalid parameters.", std::nullopt);
  if (!run.centerLine) return warnAnd("Cannot get center line.", std::nullopt);
  if ((runIndex == previousRun) == (joinType == JoinEnd::ET_RunStart)) turnRound(run);
  if (!transformRun(run, runIndex == currentRun ? params.getCurrentRunTrf() : params.getPreviousRunTrf())) return {};

  LandingRunData data;
  data.runIndex = runIndex;
  data.joinType = joinType;
  data.width = run.width;
  data.centerLine = std::move(run.centerLine);
  data.leftBoundary = std::move(run.leftBoundary);
  data.rightBoundary = std::move(run.rightBoundary);
  data.firstRiser = std::move(run.firstRiser);
  data.lastRiser = std::move(run.lastRiser);
  if (data.hasBoundaries())
    data.width =
        vecDist(data.leftBoundary->getEnd(data.endAtLanding()), data.rightBoundary->getEnd(data.endAtLanding()));
  if (!data.makeEndTangentLine()) return {};
  data.takeOffsets(params.getOffsets());
  return data;
}

std::optional<LandingRunData> LandingRunData::create(const LandingCurvesCreationParams& params, const GCurve& pathCurve,
                                                     double width, int runIndex, EndType joinType) {
  if (!isRunEnd(runIndex, joinType) || !(width > almostZero)) return warnAnd("Invalid parameters.", std::nullopt);
  LandingRunData data;
  data.runIndex = runIndex;
  data.joinType = joinType;
  data.width = width;
  data.centerLine = pathCurve.copy();
  if (!data.makeEndTangentLine()) return {};
  data.takeOffsets(params.getOffsets());
  return data;
}

bool LandingRunData::makeEndTangentLine() {
  if (centerLine->curveType() != CurveType::Line && !isCircular(*centerLine))
    return warnAnd("unsupport center line type", false);
  const int end = endAtLanding();
  const XYZ point = atHeight(centerLine->getEnd(end), 0), tangent = atHeight(centerLine->firstDerivative(end, true), 0);
  endTangentLine = end ? makeOwner<GLine>(point - tangent, point) : makeOwner<GLine>(point, point + tangent);
  return true;
}

void LandingRunData::takeOffsets(const LandingOffsets& offsets) {
  leftOffset = offsets.left[runIndex];
  rightOffset = offsets.right[runIndex];
}

std::optional<std::array<Owner<GCurve>, 2>> LandingRunData::getOffsetBoundaryCurves() const {
  const auto moved = [](const GCurve& curve, double toTheRight) {
    return std::abs(toTheRight) <= almostZero ? curve.copy() : curve.offset(toTheRight);
  };
  std::array<Owner<GCurve>, 2> curves;
  if (hasBoundaries()) {
    curves = {moved(*leftBoundary, -leftOffset), moved(*rightBoundary, rightOffset)};
  } else if (endTangentLine) {
    curves = {moved(*endTangentLine, -(width / 2 + leftOffset)), moved(*endTangentLine, width / 2 + rightOffset)};
  }
  if (!curves[0] || !curves[1]) return {};
  for (auto& curve : curves) flattenCurve(*curve, 0);
  return curves;
}

bool LandingRunData::isArcRun() const {
  return centerLine && isCircular(*centerLine) && (!leftBoundary || isCircular(*leftBoundary)) &&
         (!rightBoundary || isCircular(*rightBoundary));
}

OwnerArr<GCurve> LandingRunData::makeEndLine(const RunEndRecord& end) const {
  const auto [left, right] = end.points;
  const CurveLoop* riser = runIndex == previousRun ? lastRiser.get() : firstRiser.get();
  const auto* straight = riser && riser->numCurves() == 1 ? as<GLine>(riser->first()) : nullptr;
  if (!riser || (straight && findDrawnSense(*straight, GLine(left, right)))) return makePolyline({left, right});
  OwnerArr<GCurve> curves;
  const auto prolong = [&](int side, const XYZ& from, const XYZ& to) {
    if (vecDist(from, to) <= vertexTolerance) return;
    curves.append(makeOwner<GLine>(from, to));
    curves.back()->setId(static_cast<CurveId>(2 * runIndex + side));
  };
  prolong(0, left, atHeight(riser->first()->getEnd(0), 0));
  for (const auto& curve : riser->getCurveArray()) {
    curves.append(curve->copy());
    curves.back()->setId(noCurveId);
    flattenCurve(*curves.back(), 0);
  }
  prolong(1, atHeight(riser->last()->getEnd(1), 0), right);
  return curves;
}
