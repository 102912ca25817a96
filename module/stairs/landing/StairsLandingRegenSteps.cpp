/*
 * Keeps landings in step with their stairs and runs. Two steps derive the base elevation from a
 * riser index, one moves a landing's join line references along with the component that drives it,
 * and the layout step rebuilds the shape of an automatic landing. The steps are ordered through
 * atoms: the tread depth step stands for landingShape, which the layout step names as a parent
 * when the landing has stairs, so the references have moved before the layout reads them.
 */
#include "stairs/landing/StairsLandingRegenSteps.h"

#include <ranges>

#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "curves/DrawnCurves.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "stairs/component/ComponentStep.h"
#include "stairs/component/StairJoinUtils.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/DrivingRuns.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

namespace {
using RunEnd = StairsComponentLogicJoinEndType;

constexpr StepRefusal noLanding{ErrCode::failed, "Where is the stairs landing?"};

// Both elevation steps stand for this one atom, the base elevation parameter of the landing.
Atom elevationOf(ElementId landing) { return Atom(AtomKind::parameter, landing, LandingParameter::baseElevation); }

class AdjustLandingElevationByStairsElevationsStep : public LandingStep {
  RUNTIME_CLASS(AdjustLandingElevationByStairsElevationsStep, RegenStep)
 public:
  explicit AdjustLandingElevationByStairsElevationsStep(ElementId landing)
      : LandingStep(elevationOf(landing), noLanding) {}

  // It waits as its runs do, else they would be asked to follow a landing that is ahead of them.
  void getOrderOnlyParents(const ControlledDocAccess& access, Arr<Atom>& parents) const override {
    const auto* landing = as<StairsLanding>(access.getElement(getAtom().id));
    const StairsElement* stairs = landing ? landing->getStairs() : nullptr;
    if (stairs && stairs->getMultistoryStairsId().isValid())
      parents.append(Atom(MultistoryStairsAtom::memberElevations, stairs->getMultistoryStairsId()));
  }

 protected:
  void addParents(const StairsLanding& landing, Arr<Atom>& parents) const override {
    const StairsElement* stairs = landing.getStairs();
    if (!stairs) return warn("failed get stairs");
    stairs->appendRiserElevationAtoms(parents);
  }

  void work(StairsLanding& landing) override {
    // The riser index leads and the elevation is derived from it. With a negative index there is
    // no riser to ask, so the present elevation is written back.
    const int index = landing.getBaseRiserIndex();
    const double elevation = index < 0 ? landing.getBaseElevation()  // never set
                                       : landing.getElevationOfRiserLine(index);
    traced(landing, [&] { landing.setBaseElevation_(elevation); });
  }
};
RUNTIME_CLASS_TEST_ONLY(AdjustLandingElevationByStairsElevationsStep)

class AdjustLandingElevationByBeginEndWithRiser : public RiserShiftStepOf<StairsLanding> {
  RUNTIME_CLASS(AdjustLandingElevationByBeginEndWithRiser, RegenStep)
 public:
  using RiserShiftStepOf::RiserShiftStepOf;

 protected:
  void work(StairsLanding& landing) override {
    traced(landing, [&] { landing.setBaseElevation_(landing.getElevationOfRiserLine(getShiftedIndex())); });
  }
};
RUNTIME_CLASS_TEST_ONLY(AdjustLandingElevationByBeginEndWithRiser)

class AdjustAtomaticLandingByStairsTreadDepthStep : public LandingStep {
  RUNTIME_CLASS(AdjustAtomaticLandingByStairsTreadDepthStep, RegenStep)
 public:
  AdjustAtomaticLandingByStairsTreadDepthStep(ElementId landing, ElementId driver)
      : LandingStep(Atom(StairsComponentAtom::landingShape, landing), noLanding), m_driver(driver) {}

 protected:
  void addParents(const StairsLanding& landing, Arr<Atom>& parents) const override {
    // The lookup asks for a run, so a driver that is a landing yields null here and adds no
    // parent, though work accepts it as a StairsRunAndLanding.
    const auto* driver = landing.getOther<StairsRun>(m_driver);
    if (!driver) return;
    parents.append(
        Atom(driver->isSketchedRun() ? StairsComponentAtom::sketch : StairsComponentAtom::runCell, m_driver));
  }

  void work(StairsLanding& landing) override {
    // Not worth a warning, unlike a valid id below that no longer leads to a component.
    if (!m_driver.isValid()) return;
    const auto* driver = landing.getOther<StairsRunAndLanding>(m_driver);
    if (!driver) return warn("should not happen");
    Trf trf;
    if (StairJoinUtils::computerLoigcalJoinLineRefTrf(&landing, driver, &trf) != ErrCode::ok)
      return warn("failed to get the transform between joining component");
    // The join line references and the middle lines of a U shape take the same transform. Moving
    // only one of them would leave the layout with lines that no longer fit each other.
    traced(landing, [&] { landing.transformLogicalJoinLineRef(trf); });
    if (auto* cell = landing.getAutomaticLandingCellForWrite()) cell->transformUShapeMiddleLines(trf);
  }

 private:
  ElementId m_driver;
};
RUNTIME_CLASS_TEST_ONLY(AdjustAtomaticLandingByStairsTreadDepthStep)
}  // namespace

Owner<RegenStep> createAdjustLandingElevationByStairsElevationsStep(ElementId landing) {
  return makeOwner<AdjustLandingElevationByStairsElevationsStep>(landing);
}
Owner<RegenStep> createAdjustLandingElevationByBeginEndWithRiser(const StairsLanding& landing,
                                                                 const RiserShift& shift) {
  // The riser index is read here, when the step is created, and not when it runs.
  return makeOwner<AdjustLandingElevationByBeginEndWithRiser>(elevationOf(landing.getId()), landing.getBaseRiserIndex(),
                                                              shift);
}
Owner<RegenStep> createAdjustAtomaticLandingByStairsTreadDepthStep(ElementId landing, ElementId driver) {
  return makeOwner<AdjustAtomaticLandingByStairsTreadDepthStep>(landing, driver);
}

// -- Layout of an automatic landing

RUNTIME_CLASS_TEST_ONLY(AutomaticLandingLayoutStep)

AutomaticLandingLayoutStep::AutomaticLandingLayoutStep(ElementId landing)
    : LandingStep(Atom(StairsComponentAtom::automaticLanding, landing), {ErrCode::ok, "lost landing?"}) {}

void AutomaticLandingLayoutStep::getOrderOnlyParents(const ControlledDocAccess& access, Arr<Atom>& parents) const {
  const auto* landing = as<StairsLanding>(access.getElement(getAtom().id));
  if (!landing) return warn("invalid landing");
  if (landing->getStairs()) parents.append(Atom(StairsAtom::fittedToTreadDepth, landing->getStairsId()));
}

bool AutomaticLandingLayoutStep::serves(const StairsLanding& landing) const { return landing.getIsAutomatic(); }

void AutomaticLandingLayoutStep::addParents(const StairsLanding& landing, Arr<Atom>& parents) const {
  if (landing.getStairs()) {
    parents.append(Atom(AtomKind::type, landing.getStairsId()));
    if (const StairsType* type = landing.getStairsType())
      parents.append(Atom(AtomKind::parameter, type->getId(), StairsTypeParameter::landingType));
    parents.append(Atom(StairsComponentAtom::landingShape, landing.getId()));
  }
  for (const int kind : {StairsComponentAtom::joins, StairsComponentAtom::lostPeer})
    parents.append(Atom(kind, landing.getId()));
  // The order of the joins matters: those past the first numRunsRead add no runCell or runLayout
  // parent. With fewer joins than that, all of them are looked at.
  const StairsLogicJoinArray& joins = landing.getLogicJoinInfo().getAllJoins();
  for (int i = 0; i < std::min(joins.count(), numRunsRead); ++i) {
    const StairsLogicJoin& join = joins[static_cast<std::size_t>(i)];
    // Only a join at the start or the end of a run counts; one of another kind is passed over but
    // still uses up a place among the first numRunsRead.
    if (join.getPeerJoinEndType() != RunEnd::ET_RunStart && join.getPeerJoinEndType() != RunEnd::ET_RunEnd) continue;
    parents.append(Atom(StairsComponentAtom::runCell, join.getPeerElementId()));
    parents.append(Atom(StairsComponentAtom::runLayout, join.getPeerElementId()));
  }
}

// A landing between stairs cannot be reshaped where the runs have become wider than it is deep.
static bool isTooShallowLevelLanding(const StairsLanding& landing, const StairsAutomaticLandingCell& cell) {
  const GLine *inner = cell.getUShapeInnerMiddleLine(), *outer = cell.getUShapeOuterMiddleLine();
  return inner && outer &&
         landing.getMinimalJoinedRunWidthForUShape() - almostZero > pntLineDist(inner->getEnd(0), *outer);
}

// From where the run ends to the nearest edge across its way.
static XYZ findWayToEdge(const DrivingRun& joined, const CurveLoop& outline) {
  // An infinite way means that no edge was found. Every real way is shorter, so the first suitable
  // edge replaces it, and callers can tell the case by the length.
  XYZ nearest(HUGE_VAL, 0, 0);
  const auto run = joined.read();
  if (!run) return nearest;
  // The comparison becomes a number: 1 for the end of the run, 0 for its start.
  const double param = joined.end == RunEnd::ET_RunEnd;
  // The point is brought to the height of the outline, else the difference in height would count
  // as part of the distance.
  const XYZ end = atHeight(run->centerLine->evaluate(param, true), outline.first()->getEnd(0).z);
  const XYZ ahead = run->centerLine->unitTangent(param, true);
  for (const auto& edge : outline.getCurveArray()) {
    const auto* line = as<GLine>(edge.get());
    // Only straight edges square to the run can stop it. The dot product is near 0 for such an
    // edge and near 1 or -1 for one that lies along the run, which is skipped.
    if (!line || std::abs(vecDot(line->getDirVec(), ahead)) > greatestDrawnAngle) continue;
    const XYZ way = line->closestPoint(end, true).point - end;
    if (vecLength(way) < vecLength(nearest)) nearest = way;
  }
  return nearest;
}

// A landing lies between its first two runs. Any further one that ended at its old outline comes along with the edge.
static void takeFurtherRunsAlong(StairsLanding& landing, const CurveLoop& before, const CurveLoop& after) {
  // The driving runs at the front of the array are left out, because the layout itself is made
  // from them.
  for (StairsLogicJoin& join : landing.getLogicJoinInfoFW().getAllJoinsFW() | std::views::drop(numDrivingRuns)) {
    const DrivingRun further = DrivingRun::of(landing, join);
    // A run that ended away from the old outline is not attached to it and stays. The infinite way
    // of a run without a matching edge is also above the tolerance and leaves here.
    if (!further.run || vecLength(findWayToEdge(further, before)) > drawingTolerance) continue;
    // If the edge moved from y = 10 to y = 12 and the run still ends at 10, the way is (0, 2, 0)
    // and the join line moves by 2. A way within the tolerance needs no move, and an infinite one
    // cannot be used as a shift.
    const XYZ way = findWayToEdge(further, after);
    if (vecLength(way) > drawingTolerance && vecLength(way) < HUGE_VAL)
      join.getJoinLineRefFW().transform({.origin = way});
  }
}

void AutomaticLandingLayoutStep::work(StairsLanding& landing) {
  if (landing.isBeingConvertedToSketched()) return;  // with the shape that it has

  StairsAutomaticLandingCell& cell = *landing.getAutomaticLandingCellForWrite();
  // Has to be fetched before layOut replaces the shape, as it is later compared with the new
  // outline. It is null for a landing without a shape, and then no further run is taken along.
  const Owner<CurveLoop> before = cell.getLandingBoundaries();
  Err result = cell.layOut();
  const bool hasMiddleLines = cell.isUShape() && cell.getUShapeInnerMiddleLine() && cell.getUShapeOuterMiddleLine();
  // A second try for level U shapes whose layout failed or came out too shallow: the old shape is
  // dropped, so that its middle lines no longer bind the result. This happens once, and the second
  // result decides what follows.
  if (hasMiddleLines && landing.isLevelLanding() &&
      (result != ErrCode::ok || isTooShallowLevelLanding(landing, cell))) {
    cell.resetShape();
    result = cell.layOut();
  }
  if (result == ErrCode::ok) {
    // All references are reset before takeFurtherRunsAlong shifts those of the further runs, so
    // each shift starts from the reset state. In the other order the reset would come after the
    // shift.
    for (StairsLogicJoin& join : landing.getLogicJoinInfoFW().getAllJoinsFW()) join.resetJoinLineRef();
    if (const Owner<CurveLoop> after = cell.getLandingBoundaries(); before && after)
      takeFurtherRunsAlong(landing, *before, *after);
  } else if (ADocument* document = landing.getDocument()) {
    auto failure = makeOwner<FailureMessage>(AscendraFailures::StairsAutomaticLandingLayoutFailure, landing.getId());
    failure->addResolution(FailureResolutionType::DeleteElements, makeOwner<DeleteElements>(landing.getId()));
    document->postFailure(std::move(failure));
  }
}
