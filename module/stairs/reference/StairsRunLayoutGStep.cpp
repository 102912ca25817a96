#include "stairs/reference/StairsRunLayoutGStep.h"

#include "Lumora/Annotations.h"
#include "Orbisk/Relations.h"
#include "Tarvek/ADDTable.h"
#include "curves/CurveLoopRange.h"
#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "curves/RunBoundaryElevation.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "layout/RiserIntersection.h"
#include "layout/RiserTrimming.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/reference/ReferenceGeometry.h"
#include "stairs/run/RunPath.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/run/winder/WinderLegs.h"

RUNTIME_CLASS_IMPL(StairsRunLayoutGStep, 0)

namespace {

using RefCurve = StairsRun::RefCurveType;

constexpr int reference = CurveHistType::reference;

// From the height of the first riser line to that of the last one.
Owner<CurveLoop> liftAlongRun(const StairsRun& run, const CurveLoop& loop) {
  const int last = std::max(run.getNumOfRisersLinesInLayoutInfo() - 1, 0);
  return StairsRunAndLandingUtils::elevateRunBoundaryCurves(&loop, run.getHeightAtRiserNew(0),
                                                            run.getHeightAtRiserNew(last));
}

// A drawn path may end a hair before the outer riser lines, or beyond them.
void endAtOuterRisers(const StairsRun& run, CurveLoop& path) {
  std::array<Owner<CurveLoop>, 2> risers;
  run.getFirstAndLastRiserCuves(&risers[0], &risers[1]);
  for (const int end : {0, 1}) {
    GCurve& curve = *(end ? path.last() : path.first());
    const XYZ point = curve.getEnd(end);
    const GCurve* riser = risers[end] ? StairsGRepUtils::findNearestCurveByPoint(*risers[end], point) : nullptr;
    if (!riser) continue;
    const CurveNearest foot = riser->closestPoint(atHeight(point, riser->getEnd(0).z), true);
    if (foot.distance < drawingTolerance) bendEnd(curve, end, atHeight(foot.point, point.z));
  }
}

// The riser itself lies behind its nosing line, and ends at the boundaries again.
Owner<CurveLoop> makeRiserBehindNosing(const StairsRun& run, const CurveLoop& nosing, double nosingLength) {
  auto loop = makeOwner<CurveLoop>();
  for (const Owner<GCurve>& curve : nosing.getCurveArray()) {
    Owner<GCurve> moved = curve ? curve->offset(-nosingLength) : nullptr;
    if (!moved) {
      warn(curve ? "Failed to create Curve" : "Curve is gone");
      continue;
    }
    moved->setId(curve->getId());
    loop->append(std::move(moved));
  }
  loop->trimCurvesToNbrs({}, nullptr, false);

  const Arr<BoundaryChain>& boundaries = run.getCompatibleCrvInfo().getBdries();
  if (!reachesBoundaries(loop->first(), loop->last(), boundaries)) return loop;
  Arr<RiserChain> risers(1);
  for (const Owner<GCurve>& curve : loop->getCurveArray()) risers[0].acquireToBack(curve->copy(), -1, -1, false, false);
  const ControlledDocAccess access = run.getDocAccess();
  Owner<CurveLoop> fitted;
  if (trimRisersWithBoundaries(&access, boundaries, risers, nullptr) == ErrCode::ok &&
      intersectRiserCurvesOnBoundaries(&access, risers, boundaries, nullptr, nullptr) == ErrCode::ok)
    risers[0].convertToCurveLoop(fitted);
  return fitted ? std::move(fitted) : std::move(loop);
}

}  // namespace

StairsRun* StairsRunLayoutGStep::getRun() const {
  auto* run = as<StairsRun>(getElement());
  return run ? run : warnAnd<StairsRun*>("no run?", nullptr);
}

void StairsRunLayoutGStep::getParents(Arr<Atom>& parents) const {
  const auto* run = as<StairsRun>(getElement());
  if (!run) return warn("missing run elem");
  const auto parameter = [&](ElementId element, std::int64_t which) {
    parents.append(Atom(AtomKind::parameter, element, which));
  };
  const ElementId id = run->getId();
  parents.append(Atom(StairsComponentAtom::runLayout, id));
  parameter(id, RunParameter::beginWithRiser);
  parameter(id, RunParameter::endWithRiser);
  parameter(id, RunParameter::locationPathJustification);
  parameter(run->getTypeId(), TreadParameter::nosingLength);
  parameter(id, RunParameter::actualRunWidth);
  parameter(id, RunParameter::bottomElevation);
  parameter(id, RunParameter::topElevation);
  parents.append(Atom(StairsAtom::editingFinished, run->getStairsId()));
  // In a multistory stairs the ends of its path lie elsewhere.
  if (run->isSpiralRun()) parents.append(Atom(AtomKind::groupMembers, run->getStairsId()));
}

Err StairsRunLayoutGStep::regen(Element* element) {
  auto* run = as<StairsRun>(element);
  if (!run) return warnAnd("Host of this gstep should be kbz_stairsRun", ErrCode::ok);
  if (!run->dataAreReady()) return ErrCode::ok;
  if (const StairsCommonRunCell* cell = run->getCommonRunCell(); cell && cell->getLocationPath().empty()) {
    postFailure(*run, AscendraFailures::InvalidLocationLineJustificationFailure);
    return ErrCode::ok;
  }
  run->preTouchElement();
  updateRunPath(*run);
  updateBoundaries(*run);
  updateSupportExteriorRefCurves();
  run->getOrderedNosingCurvesRefFW() = generateRiserOrNosingLoops(*run, Nosing);
  run->getOrderedRiserCurvesRefFW() = generateRiserOrNosingLoops(*run, Riser);
  for (const int side : {left, right}) updateQuarterLines(*run, side);

  if (updateWinderSnappingLine(*run) != ErrCode::ok) {
    warn(
        "Fail to update base line, The possible cause is that the push/pull operation for run is not valid. the "
        "Failuire ID is : AscendraFailures::StairsCommonRunGenerateLayoutFailure");
    postFailure(*run, AscendraFailures::StairsCommonRunGenerateLayoutFailure);
  }
  updateStartAndEndRisers2D(*run);
  updateLocationPathEndPoints(*run);
  return ErrCode::ok;
}

// -- Path and boundaries

void StairsRunLayoutGStep::updateRunPath(StairsRun& run) {
  auto path = makeOwner<CurveLoop>();
  for (Owner<GCurve>& curve : run.getStairsPath()->relinquishCurves()) {
    if (const auto* helix = as<GCylindricalHelix>(curve.get()))
      for (Owner<GArc>& arc : StairsRunAndLandingUtils::cylindricalHelixToArc(helix, getMaxHelixAngle_()))
        path->append(std::move(arc));
    else
      path->append(std::move(curve));
  }
  if (run.isWinderRun()) {
    Owner<CurveLoop> filleted;
    StairsRunAndLandingUtils::FilletStairsPath(path.get(), run.getActualRunWidth() / 2, &filleted);
    if (filleted) path = std::move(filleted);
  }
  if (run.isSketchedRun() && !path->isEmpty()) endAtOuterRisers(run, *path);
  Owner<CurveLoop> lifted = liftAlongRun(run, *path);
  assignCurveHistKeys(path.get(), this, {reference, RunPath2D}, CurveKey::Position);
  assignCurveHistKeys(lifted.get(), this, {reference, RunPath3D}, CurveKey::Position);
  run.acquireRunPath2D(path.relinquish());
  run.acquireRunPath3D(lifted.relinquish());
}

// Without a complete layout the old ones stay.
void StairsRunLayoutGStep::updateBoundaries(StairsRun& run) {
  Owner<CurveLoop> leftLoop, rightLoop;
  run.getLeftAndRightBndryCurves(leftLoop, rightLoop);
  if (!leftLoop || !rightLoop) return warn("getBdryCrvsBetweenRisers");
  Owner<CurveLoop> leftLifted = liftAlongRun(run, *leftLoop), rightLifted = liftAlongRun(run, *rightLoop);
  for (CurveLoop* loop : {leftLoop.get(), rightLoop.get()}) {
    StairsGRepUtils::moveCurveLoopToElevation(loop, run.getBottomElevation());
    assignCurveHistKeys(loop, this, {reference, Boundary2D}, CurveKey::OwnId);
  }
  for (CurveLoop* loop : {leftLifted.get(), rightLifted.get()})
    assignCurveHistKeys(loop, this, {reference, Boundary3D}, CurveKey::OwnId);
  run.acquireLeftBoundary2D(leftLoop.relinquish());
  run.acquireRightBoundary2D(rightLoop.relinquish());
  run.acquireLeftBoundary3D(leftLifted.relinquish());
  run.acquireRightBoundary3D(rightLifted.relinquish());
}

Owner<CurveLoop> StairsRunLayoutGStep::generateSupportExterior2D(const StairsRun& run, int side) {
  const CurveLoop* boundary = side == left ? run.getLeftBoundary2D() : run.getRightBoundary2D();
  if (!boundary) return nullptr;
  const double outwards = side == left ? -run.getLeftStringerWidth() : run.getRightStringerWidth();
  Owner<CurveLoop> line = StairsGRepUtils::offsetCurveLoop(*boundary, outwards, zAxis);
  // The id stays with the support when the run is mirrored.
  const bool isNamedLeft = (side == left) != run.getIsMirrored();
  assignCurveHistKeys(line.get(), this, {reference, isNamedLeft ? LeftSupport : RightSupport}, CurveKey::Position);
  return line;
}

void StairsRunLayoutGStep::updateSupportExteriorRefCurves() {
  StairsRun* run = getRun();
  if (!run) return;
  run->preTouchElement();
  run->acquireOneRefCurveLoop(generateSupportExterior2D(*run, left).relinquish(), RefCurve::LeftSupportExterior2D);
  run->acquireOneRefCurveLoop(generateSupportExterior2D(*run, right).relinquish(), RefCurve::RightSupportExterior2D);
}

// -- Risers

OwnerArr<CurveLoop> StairsRunLayoutGStep::generateRiserOrNosingLoops(const StairsRun& run, Kind kind) {
  OwnerArr<CurveLoop> loops;
  const auto* type = run.getOther<StairsRunType>(run.getTypeId());
  if (!type) return warnAnd("Run type does not exist.", std::move(loops));

  const bool isNosing = kind == Nosing;
  OwnerArr<CurveLoop> nosings = run.getOrderedRisers();
  const int last = nosings.count() - 1;
  for (int i = 0; i <= last; ++i) {
    Owner<CurveLoop>& nosing = nosings[static_cast<std::size_t>(i)];
    const bool isThere = isNosing || ((i != 0 || run.getBeginWithRiser()) && (i != last || run.getEndWithRiser()));
    if (!nosing || !isThere) continue;
    Owner<CurveLoop> loop = isNosing ? std::move(nosing) : makeRiserBehindNosing(run, *nosing, type->getNosingLength());
    assignCurveHistKeys(loop.get(), this, {reference, kind}, CurveKey::OwnId);
    StairsGRepUtils::moveCurveLoopToElevation(loop.get(), run.getHeightAtRiserNew(i));
    loops.append(std::move(loop));
  }
  return loops;
}

// From nosing to nosing, in plan and in space.
void StairsRunLayoutGStep::updateQuarterLines(StairsRun& run, int side) {
  const int boundaryTag = run.getComputedBdryCrvTag(side, 0);
  const double bottom = run.getBottomElevation();
  auto inPlan = makeOwner<CurveLoop>(), inSpace = makeOwner<CurveLoop>();
  std::optional<CurveLoopPosition> before;
  for (const CurveLoop* nosing : run.getOrderedNosingCurvesRef()) {
    if (!nosing || nosing->isEmpty()) continue;
    const CurveLoopPosition position = StairsGRepUtils::getPositionAtLengthRatio(*nosing, side == left ? 0.25 : 0.75);
    const std::optional<CurveLoopPosition> from = std::exchange(before, position);
    if (!from) continue;
    const GCurve* curve = from->getCurve();
    if (!curve || curve->getId() == noCurveId) {
      warn("no tag?");
      continue;
    }
    const auto append = [&](CurveLoop& line, Kind kind, const XYZ& start, const XYZ& end) {
      auto segment = makeOwner<GLine>(start, end);
      assignCurveHist(*segment, *this, {reference, kind, boundaryTag, static_cast<int>(curve->getId())});
      line.append(std::move(segment));
    };
    const XYZ start = from->getPoint(), end = position.getPoint();
    append(*inPlan, Quarter2D, atHeight(start, bottom), atHeight(end, bottom));
    append(*inSpace, Quarter3D, start, end);
  }
  run.acquireOneRefCurveLoop(inPlan.relinquish(), side == left ? RefCurve::LeftQuarter2D : RefCurve::RightQuarter2D);
  run.acquireOneRefCurveLoop(inSpace.relinquish(), side == left ? RefCurve::LeftQuarter3D : RefCurve::RightQuarter3D);
}

void StairsRunLayoutGStep::updateStartAndEndRisers2D(StairsRun& run) {
  Owner<CurveLoop> first, last;
  run.getFirstAndLastRiserCuves(&first, &last);
  const auto update = [&](Owner<CurveLoop>& riser, int key, Owner<GCurve>& stored) {
    if (!riser || riser->isEmpty()) return;
    StairsGRepUtils::moveCurveLoopToElevation(riser.get(), run.getBottomElevation());
    Owner<GCurve> curve = riser->first()->copy();
    assignCurveHist(*curve, *this, {reference, key});
    stored = std::move(curve);
  };
  update(first, StartRiser, run.getStartRiser2DFW());
  update(last, EndRiser, run.getEndRiser2DFW());
}

// -- Location path

// Along the middle leg of a winder with three legs, where its outer legs would be equally long. There is none when legs
// at right angles would have no room beside that middle leg.
Err StairsRunLayoutGStep::updateWinderSnappingLine(StairsRun& run) {
  bool isLShaped = false;
  if (!run.isWinderRun(&isLShaped) || isLShaped) return ErrCode::ok;
  const StairsCommonRunCell* cell = run.getCommonRunCell();
  if (!cell) return warnAnd("A winder run does not have a winder run cell?");
  if (cell->getBasePath().count() != 3) return ErrCode::failed;
  const OwnerArr<GCurve> path = cell->getLocationPath();
  if (path.count() < 2 || !path[1]) return warnAnd("Invalid size of location paths of winder run");

  double distance = 0;
  if (failed(computeLengthOfEqaulLegs(&run, path[1]->approxLength(), &distance))) {
    if (run.getCurveForSnapping()) run.getCurveForSnappingFW() = nullptr;
    return ErrCode::ok;
  }
  const auto *firstLeg = as<GLine>(path[0].get()), *middleLeg = as<GLine>(path[1].get());
  if (firstLeg && middleLeg && doublesAlmostEqual(vecCross(firstLeg->getDirVec(), middleLeg->getDirVec()).z, 1))
    distance = -distance;
  Owner<GCurve> line = path[1]->offset(distance, zAxis);
  if (!line) return ErrCode::failed;
  assignCurveHist(*line, *this, {reference, SnappingLine});
  run.getCurveForSnappingFW() = std::move(line);
  return ErrCode::ok;
}

void StairsRunLayoutGStep::updateLocationPathEndPoints(StairsRun& run) {
  OwnerArr<GPoint>& points = run.getPointsFW();
  points.clear();
  const StairsCommonRunCell* cell = run.getCommonRunCell();
  if (!cell) return;
  const OwnerArr<GCurve> path = cell->getLocationPath();
  const bool liesAtBottom = run.isSpiralRun() && MultistoryStairsMembership::isAMember(&run);
  for (const int end : {0, 1}) {
    const GCurve* curve = path.empty() ? nullptr : end ? path.back().get() : path.front().get();
    if (!curve) continue;
    const XYZ position = curve->getEnd(end);
    auto point = makeOwner<GPoint>(liesAtBottom ? atHeight(position, run.getBottomElevation()) : position);
    point->setId(static_cast<CurveId>(updateForPoint(point.get(), {reference, PathEnd, end})));
    point->setFlag(ReferenceFlag::handle | ReferenceFlag::reference, true);
    point->setFlag(ReferenceFlag::unreferenced, false);
    point->setVisibleType(VisibleType::ReferenceOnly);
    points.append(std::move(point));
  }
}

// -- For the host

void StairsRunLayoutGStep::getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const {
  nodes.clear();
  const auto* run = as<StairsRun>(getElement());
  if (!run) return;
  for (const CurveLoop* loop : run->getOrderedNosingCurvesRef()) appendCurves(nodes, loop);
  for (const CurveLoop* loop : run->getOrderedRiserCurvesRef()) appendCurves(nodes, loop);
  for (const RefCurve type :
       {RefCurve::RunPath2D, RefCurve::RunPath3D, RefCurve::LeftBoundary2D, RefCurve::LeftBoundary3D,
        RefCurve::RightBoundary2D, RefCurve::RightBoundary3D, RefCurve::LeftQuarter2D, RefCurve::LeftQuarter3D,
        RefCurve::RightQuarter2D, RefCurve::RightQuarter3D, RefCurve::LeftSupportExterior2D,
        RefCurve::RightSupportExterior2D})
    appendCurves(nodes, run->getRefCurveLoop(type));
  appendNode(nodes, run->getCurveForSnapping());
  appendNode(nodes, run->getStartRiser2D());
  appendNode(nodes, run->getEndRiser2D());
  for (const Owner<GPoint>& point : run->getPoints()) appendNode(nodes, point.get());
}
