// How a run takes part in regeneration and deletion.
#include "Lumora/Annotations.h"
#include "Orbisk/Geometry.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/StyleSettings.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/TypeKind.h"
#include "frame/Warn.h"
#include "layout/StairsCurveTagAllocator.h"
#include "stairs/component/ComponentRegenSteps.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunCellBase.h"
#include "stairs/run/StairsRunRegenSteps.h"
#include "stairs/support/IntermediateSupports.h"

using EndTypes = StairsComponentLogicJoinEndType;

// -- Steps that are always there

void StairsRun::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  const StairsElement* stairs = getStairs();
  if (!stairs) return warn("Where is the stairs?");
  const ElementId id = getId(), stairsId = stairs->getId();
  const auto parameter = [](ElementId element, std::int64_t which) {
    return Atom(AtomKind::parameter, element, which);
  };
  const auto passOn = [&](const Atom& atom, Arr<Atom> parents) {
    steps.append(makeOwner<DoNothingStep>(atom, std::move(parents)));
  };

  steps.append(createStairsRunUpdateLayoutRegenStep(id));
  steps.append(makeOwner<StairsComponentIntAndBdryInfoRegenStep>(id));
  steps.append(createMinWidhtAtWalkLineRegenStep(id));
  passOn(parameter(id, RunParameter::actualRiserHeight), {parameter(stairsId, StairsParameter::actualRiserHeight)});
  passOn(parameter(id, RunParameter::actualTreadDepth), {parameter(stairsId, StairsParameter::actualTreadDepth)});
  passOn(Atom(AtomKind::type, id),
         {Atom(AtomKind::type, stairsId), parameter(stairs->getTypeId(), StairsTypeParameter::runType)});
  steps.append(makeOwner<StairsRunUpdateIntermediateSuppportsRegenStep>(id));
  if (isCommonRun()) steps.append(createUpdateBaseLineWithLocationLineRegenStep(id));
  StairsRunAndLanding::getDetermRegenSteps(steps);
}

void StairsRun::appendElevationSteps(OwnerArr<RegenStep>& steps) const {
  steps.append(createAdjustRunBottomElevationByStairsElevationsStep(getId()));
  steps.append(createAdjustRunTopElevationByStairsElevationsStep(getId()));
}

void StairsRun::appendTreadDepthStep(ElementId neighbour, OwnerArr<RegenStep>& steps) const {
  steps.append(isSketchedRun() ? createAdjustSketchComponentByStairsTreadDepthStep(getId(), neighbour)
                               : createAdjustRunLocationPathByStairsTreadDepthStep(getId(), neighbour));
}

void StairsRun::appendRiserShiftSteps(const RiserShift& shift, OwnerArr<RegenStep>& steps) const {
  appendAdjustRunByBeginEndWithRiserSteps(*this, shift, steps);
}

// -- Steps that follow a change

void StairsRun::propagateStep(const Atom& fired, RegenStepRepository& repository, bool flag, int level) {
  StairsRunAndLanding::propagateStep(fired, repository, flag, level);
  if (flag) return;
  const auto isParameter = [&](std::int64_t which) {
    return fired.kind == AtomKind::parameter && fired.third == which;
  };
  if (isParameter(RunParameter::bottomElevation) || isParameter(RunParameter::topElevation)) {
    if (isSketchedRun()) return;
    repository.addStep(findMovingEnd(isParameter(RunParameter::topElevation)) == 1
                           ? createAdjustTopEndOfRunLocationPathStep(getId())
                           : createAdjustBaseEndOfRunLocationPathStep(getId()),
                       getDocAccess());
  } else if (fired.kind == StairsComponentAtom::riserIndex) {
    if (!isSketchedRun())
      repository.addStep(createAdjustRunLengthStep(getId(), findMovingEnd(fired.third == 1)), getDocAccess());
  } else if (fired.kind == StairsComponentAtom::locationPathEnd || fired.kind == StairsComponentAtom::runLength) {
    offerStepsBeyond(static_cast<int>(fired.third), repository);
  } else if (fired.kind == StairsComponentAtom::runCell || fired.kind == StairsComponentAtom::sketch) {
    offerStepsOfFollowers(repository);
  } else if (isParameter(RunParameter::beginWithRiser) || isParameter(RunParameter::endWithRiser)) {
    offerRiserShifts(repository, false);
  } else if (fired.kind == StairsComponentAtom::givenTop) {
    offerRiserShifts(repository, true);
  }
}

// A drawn landing at that end to which others lead, too. It keeps its shape, and does not move with this run alone.
const StairsLanding* StairsRun::findHeldLanding(int end) const {
  const auto* landing = as<StairsLanding>(getJoinedStairsComponent(end));
  return landing && landing->isSketchedLanding() && landing->getLogicJoinInfo().getAllJoins().count() > 1 ? landing
                                                                                                          : nullptr;
}

// The end at the changed elevation moves, unless the run is joined there and only there, or would leave a landing that
// others hold: what lies beyond the other end can follow.
int StairsRun::findMovingEnd(bool topChanged) const {
  const bool atStart = getLogicJoinInfo().findAtEnd(EndTypes::ET_RunStart),
             atEnd = getLogicJoinInfo().findAtEnd(EndTypes::ET_RunEnd);
  if (atStart != atEnd) return atStart;
  return findHeldLanding(topChanged) ? !topChanged : topChanged;
}

// Whatever lies beyond a landing that others hold comes along when the run gets longer or shorter there, unless the run
// leads round to itself.
void StairsRun::offerStepsBeyond(int end, RegenStepRepository& repository) const {
  const StairsLanding* landing = findHeldLanding(end);
  if (!landing || !getStairs()) return;
  ElementIdSet others = getStairs()->getStairsRunsAndLandings();
  others.erase(getId());
  OwnerArr<RegenStep> steps;
  getStairs()->appendStepsAlongJoins(landing->getId(), getId(), others, steps);
  const StairsLogicJoin* behind = getLogicJoinInfo().findAtEnd(end ? EndTypes::ET_RunStart : EndTypes::ET_RunEnd);
  if (behind && !others.contains(behind->getPeerElementId())) return;
  for (Owner<RegenStep>& step : steps) repository.addStep(std::move(step), getDocAccess());
}

// Components that hang on this run alone move with it.
void StairsRun::offerStepsOfFollowers(RegenStepRepository& repository) const {
  for (const StairsLogicJoin& join : getLogicJoinInfo().getAllJoins()) {
    const ElementId peerId = join.getPeerElementId();
    if (!StairsUtils::belongToTheSameStairs(getDocAccess(), getId(), peerId)) continue;
    const auto* peer = getOther<StairsRunAndLanding>(peerId);
    const StairsLogicJoinArray& joins = peer->getLogicJoinInfo().getAllJoins();
    if (joins.count() != 1 || joins[0].getPeerElementId() != getId()) continue;
    if (Owner<RegenStep> step = createMoveByJoinComponentStep(*peer, getId()))
      repository.addStep(std::move(step), getDocAccess());
  }
}

// The component, and what can be reached from it by walking upwards over runs for which the test holds.
static ElementIdSet findComponentsAbove(const ADocument& document, ElementId first,
                                        const std::function<bool(const StairsRun&)>& isWalked) {
  ElementIdSet found, pending{first};
  while (!pending.empty()) {
    const ElementId id = pending[0];
    pending.removeAt(0);
    const auto* component = document.get<StairsRunAndLanding>(id);
    const auto* run = as<StairsRun>(component);
    if (!component || (run && !isWalked(*run)) || !found.insert(id).second) continue;
    for (const StairsLogicJoin& join : component->getLogicJoinInfo().getAllJoins())
      if (run ? join.getThisJoinEndType() == EndTypes::ET_RunEnd : join.getPeerJoinEndType() == EndTypes::ET_RunStart)
        pending.insert(join.getPeerElementId());
  }
  return found;
}

static bool leadsTo(const StairsRun& run, const ElementIdSet& components) {
  return std::ranges::any_of(run.getLogicJoinInfo().getAllJoins(), [&](const StairsLogicJoin& join) {
    return join.getThisJoinEndType() == EndTypes::ET_RunEnd && components.contains(join.getPeerElementId());
  });
}

// Whether it can begin higher or lower without ending so: it gets shorter or longer at its free end, or at a landing
// below that takes any depth.
static bool canKeepItsTop(const StairsRun& run) {
  const StairsLanding* below = run.getLogicJoinedLanding(EndTypes::ET_RunStart);
  return !run.isSketchedRun() &&
         (!run.getLogicJoinInfo().findAtEnd(EndTypes::ET_RunEnd) || (below && below->getIsAutomatic()));
}

static int countRisersSwitchedOff(const StairsElement& stairs) {
  int count = 0;
  for (ElementId id : stairs.getStairsRuns()) {
    const auto* run = stairs.getOther<StairsRun>(id);
    count += !run->getBeginWithRiser() + !run->getEndWithRiser();
  }
  return count;
}

// Also without the risers that were switched off there, which may come back, unless the user asked for more.
static bool endOnTheirFloor(const StairsElement& stairs, const ElementIdSet& components) {
  const int mostMissing = stairs.getNumberOfRisersAsked() > 0 ? 0 : countRisersSwitchedOff(stairs);
  return std::ranges::any_of(components, [&](ElementId id) {
    const auto* component = stairs.getOther<StairsRunAndLanding>(id);
    for (int missing = 0; component && missing <= mostMissing; ++missing)
      if (doublesAlmostEqual(component->getTopElevation() + missing * stairs.getActualRiserHeight(),
                             stairs.getStairsTopElevation()))
        return true;
    return false;
  });
}

// Whether it gives and takes risers when that landing rises or sinks. It needs an end that can move: at an automatic
// landing, which is laid out anew, or a free one.
static bool givesRisersAt(const StairsLanding& landing, const StairsRun& run) {
  return !run.isSketchedRun() && (landing.getIsAutomatic() || run.getLogicJoinInfo().getAllJoins().count() == 1);
}

// Those that the run moves at one of its ends, and what can only rise and sink together with them while it changes.
static ElementIdSet findBody(const StairsRun& run, ElementIdSet moved) {
  ElementIdSet body;
  while (!moved.empty()) {
    const ElementId id = moved[0];
    moved.removeAt(0);
    const auto* component = run.getOther<StairsRunAndLanding>(id);
    if (!component || component->getStairsId() != run.getStairsId() || !body.insert(id).second) continue;
    const auto* landing = as<StairsLanding>(component);
    for (const StairsLogicJoin& join : component->getLogicJoinInfo().getAllJoins()) {
      const auto* flight = run.getOther<StairsRun>(join.getPeerElementId());
      if (flight != &run && !(landing && flight && givesRisersAt(*landing, *flight)))
        moved.insert(join.getPeerElementId());
    }
  }
  return body;
}

static bool standsFree(const StairsRun* run) {
  return run && !run->getLogicJoinInfo().findAtEnd(EndTypes::ET_RunStart);
}

namespace {
struct BodiesAtEnds {
  ElementIdSet above, below;
};
}  // namespace

// Those that can follow the risers that the run gets or loses.
static BodiesAtEnds findBodiesAtEnds(const StairsRun& run, const ElementIdSet& movedAbove) {
  BodiesAtEnds found{findBody(run, movedAbove), {}};
  const StairsLogicJoin* foot = run.getLogicJoinInfo().findAtEnd(EndTypes::ET_RunStart);
  if (run.isSketchedRun() && foot) found.below = findBody(run, {foot->getPeerElementId()});
  const auto standsOnFloor = [&](ElementId id) { return standsFree(run.getOther<StairsRun>(id)); };
  const auto isBelowToo = [&](ElementId id) { return found.below.contains(id); };
  // No drawn flight leaves its floor because another kind was given a top, nor moves at one end alone.
  const bool stays = run.isSketchedRun() ? std::ranges::any_of(found.above, isBelowToo)
                                         : std::ranges::any_of(found.above, standsOnFloor);
  return stays ? BodiesAtEnds() : found;
}

// By how many risers a drawn run rises itself when it gets or loses risers and lifts what is above it by so many: of
// drawn flights that lead up to one landing, the longest stands where the lowest one stood.
static int findRise(const StairsRun& run, const BodiesAtEnds& bodies, int lift) {
  std::optional<int> lowestBefore, lowestAfter;
  const auto look = [&](const StairsRun* flight, int flightLift) {
    if (!standsFree(flight)) return;
    const int foot = flight->getBaseRiserIndex();
    lowestBefore = std::min(lowestBefore.value_or(foot), foot);
    lowestAfter = std::min(lowestAfter.value_or(foot + flightLift), foot + flightLift);
  };
  look(&run, 0);
  for (const ElementId id : bodies.above) look(run.getOther<StairsRun>(id), lift);
  for (const ElementId id : bodies.below) look(run.getOther<StairsRun>(id), 0);
  return lowestBefore ? *lowestBefore - *lowestAfter : 0;
}

// The top of the run moved by whole risers: what is joined above it follows. Another run that leads up to there gets
// its top moved, and keeps its foot; but a drawn one moves as a whole with the landing of a drawn one.
void StairsRun::offerRiserShifts(RegenStepRepository& repository, bool keepsFloor) const {
  if (getCompatibleCrvInfo().numRisers() == 0) return;
  Arr<ElementId> nextIds;
  getPrevAndNextComponentIds(nullptr, &nextIds);
  if (nextIds.empty()) return;
  const auto* next = getOther<StairsRunAndLanding>(nextIds.front());
  if (!next) return warn("error happen");

  const StairsLogicJoin* join = getLogicJoinInfo().findAtEnd(EndTypes::ET_RunEnd);
  if (!join) return;
  ElementIdSet connected;
  const ElementId landing = join->getPeerElementId();
  const ElementIdSet above = findComponentsAbove(*getDocument(), landing, [](const StairsRun&) { return true; });
  // Where the stairs has reached its floor, the landing alone follows: the next flight that can gives and takes risers.
  if (keepsFloor && getStairs() && endOnTheirFloor(*getStairs(), above))
    connected = findComponentsAbove(*getDocument(), landing, std::not_fn(canKeepItsTop));
  else
    StairsUtils::getStairsComponetsConnectToLogicJoin(getDocAccess(), *join, connected);

  ElementIdSet movedAbove;
  for (const ElementId id : connected)
    if (above.contains(id)) movedAbove.insert(id);
  const BodiesAtEnds bodies = findBodiesAtEnds(*this, movedAbove);
  const int lift = m_topRiserIndex - next->getBaseRiserIndex(), rise = findRise(*this, bodies, lift);
  OwnerArr<RegenStep> steps;
  if (rise) {
    appendRiserShiftSteps({getId(), rise}, steps);
    for (const ElementId id : bodies.below)
      getOther<StairsRunAndLanding>(id)->appendRiserShiftSteps({getId(), rise}, steps);
  }
  const RiserShift shift{getId(), lift + rise};
  for (const ElementId id : bodies.above) connected.insert(id);
  for (ElementId id : connected) {
    const auto* component = getOther<StairsRunAndLanding>(id);
    if (!component || component->getStairsId() != getStairsId()) continue;
    if (above.contains(id) || bodies.above.contains(id))
      component->appendRiserShiftSteps(shift, steps);
    else if (const auto* run = as<StairsRun>(component); run && leadsTo(*run, above))
      steps.append(createAdjustRunTopByBeginEndWithRiserStep(*run, shift));
  }
  for (Owner<RegenStep>& step : steps) repository.addStep(std::move(step), getDocAccess());
}

// -- Layout

Err StairsRun::generateRunLayout() {
  StairsRunCellBase* cell = getStairsRunCellFW();
  if (!cell) return ErrCode::failed;
  if (const Err err = cell->generateLayoutOrGetParents(nullptr)) return err;
  StairsRunLayoutInfo& layout = getCompatibleCrvInfoForWrite();
  if (const Owner<StairsCurveTagAllocator> tags = layout.getTagAllocator()) tags->allocTags(&layout, getIsMirrored());
  return ErrCode::ok;
}

// -- Graphics

namespace {
// References snap to these nodes, though nobody sees them.
constexpr std::uint32_t snappingFlags = 0x8000204;

void addReference(GGroup& group, const GCurve* curve, std::uint32_t flags = 0) {
  if (!curve) return;
  Owner<GCurve> copy = curve->copy();
  copy->setVisibleType(VisibleType::ReferenceOnly);
  copy->setFlag(flags, true);
  group.attachSubNode(std::move(copy));
}
}  // namespace

void StairsRun::addReferencesToGRep(GRep& graphics) const {
  auto outline = makeOwner<GGroup>();
  outline->setVisibleType(VisibleType::ReferenceOnly);
  addReference(*outline, getStartRiser2D());
  addReference(*outline, getEndRiser2D());
  for (const CurveLoop* boundary : {getLeftBoundary2D(), getRightBoundary2D()})
    if (boundary)
      for (const auto& curve : boundary->getCurveArray()) addReference(*outline, curve.get());
  graphics.attachSubNode(std::move(outline));

  bool isLShaped = false;
  if (isWinderRun(&isLShaped) && !isLShaped) addReference(graphics, getCurveForSnapping(), snappingFlags);
  for (const auto& point : m_oPoints) {
    if (!point) continue;
    auto copy = makeOwner<GPoint>(*point);
    copy->setVisibleType(VisibleType::ReferenceOnly);
    copy->setFlag(snappingFlags, true);
    graphics.attachSubNode(std::move(copy));
  }
}

Err StairsRun::finishOrGetParents(Arr<Atom>* parents) {
  if (parents) {
    parents->append(Atom(AtomKind::parameter, getStairsId(), StairsParameter::triserNumberBaseIndex));
    if (isSketchedRun()) parents->append(Atom(AtomKind::element, getSketchId()));
    return StairsRunAndLanding::finishOrGetParents(parents);
  }
  if (isSketchBeingEdited()) return ErrCode::ok;

  GRep& graphics = *getOrCreateAndAddBaseGRep();
  graphics.setGStyleId(getDocument()->getStyleSettings().getCategoryTable().getGStyleId(TypeKinds::stairs.category,
                                                                                        GStyleKind::Projection));
  addTriserSymbolToGRep(&graphics);
  addReferencesToGRep(graphics);
  return StairsRunAndLanding::finishOrGetParents(nullptr);
}

// -- Deletion

void StairsRun::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                   ElementIdSet* weak) const {
  // Faces may bear the element from which they come.
  if (ElementIdSet* sources = args.getForCopy() ? strong : weak) {
    const auto addSource = [&](const Face* face) {
      if (face && face->getElementId().isValid()) sources->insert(face->getElementId());
    };
    for (const Face* face : getTreadTopFaces()) addSource(face);
    addSource(getOutlineFaceInPlan());
    for (const auto& geometry : m_oGeoms2CutFloor)
      if (geometry)
        for (const Face* face : std::as_const(*geometry).getFaces()) addSource(face);
  }
  StairsRunAndLanding::addDeletionParents(args, strong, sets, weak);
}

void StairsRun::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                  ADocument* document) {
  for (const StairsLogicJoin& join : getLogicJoinInfo().getAllJoins())
    if (join.getThisElementId() == getId() && join.getPeerElementId().isValid() && isDeleted(join.getPeerElementId()))
      markAtomTouched(StairsComponentAtom::runLayout);
  StairsRunAndLanding::updateForDeletion(args, isDeleted, document);
}
