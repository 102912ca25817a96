#include "legacy/stairs/Stairs_LegacySketchHelper.h"

#include "Tarvek/JournalData.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "Velkin/Level.h"
#include "Velkin/Sketch.h"
#include "Velkin/SketchPlane.h"
#include "frame/AscendraFailures.h"
#include "frame/DefineFailure.h"
#include "frame/TypeKind.h"
#include "frame/Warn.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/SketchBoundaries.h"
#include "railing/element/BaseRailing.h"
#include "railing/type/StairsRailingAttr.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/element/StairsRailings.h"

RUNTIME_CLASS_TEST_ONLY(Stairs_LegacySketchHelper)

namespace {

FailureRegistration defineSketchError(const FailureDefinitionId& id, const char* message, int number) {
  return FailureDefining::define(id, FailureDefining::sketchError, message, number, FailureDefining::quitSketching());
}

const FailureRegistration failuresOfOpenSketch[] = {
    defineSketchError(SketchFailures::StairClosedBoundaries, "String_Ascendra_ClosedBdrys", 6116),
    defineSketchError(SketchFailures::StairNotEnoughRiserCurves, "String_Ascendra_NotEnoughRiserCurves", 6101),
    defineSketchError(SketchFailures::StairOnlyOneConnectedBoundary, "String_Ascendra_OnlyOneConnectedBdry", 6106),
    defineSketchError(SketchFailures::StairNotEnoughBoundaryCurves, "String_Ascendra_NotEnoughBdryCurves", 6099),
    defineSketchError(SketchFailures::StairRiserDoesntIntersectBoundary, "String_Ascendra_RiserDoesntIntersectBdry",
                      6089),
    defineSketchError(SketchFailures::StairTooManyConnectedBoundaries, "String_Ascendra_TooManyConnectedBdrys", 6118)};

JournalDataBool JournalDataDisableRailingPlaceOption("DisableRailingPlaceOption");

// Joins the line to the first of the others with which it shares an end.
void rejoinCurveEnds(CurveElem& line, int end, const Arr<CurveElem*>& others) {
  for (CurveElem* other : others)
    for (int otherEnd : {0, 1})
      if (vecAlmostEqual(line.getGeomCurve()->getEnd(end), other->getGeomCurve()->getEnd(otherEnd))) {
        if (!line.getCurveDriver()->isAttachedAtEndToOtherControl(end, other->getId(), otherEnd))
          line.attachToElem(end, *other, otherEnd);
        return;
      }
}

// The second attempt, for boundaries that touch without being joined.
SketchChains joinAndFindChains(Stairs_Legacy& stairs, const Arr<CurveElem*>& boundaries, bool rejoin) {
  SketchChainOptions options{.orient = true};
  if (rejoin) {
    options.beforeJoint = rejoinCurveEnds;
  } else {
    Arr<ElementId> ids;
    for (const CurveElem* line : boundaries) ids.append(line->getId());
    autoJoin(stairs.getDocument(), true, ids);
  }
  return findSketchChains(stairs, SketchFailureSet::whileSketching(), options);
}

struct ChainBesideRuns {
  bool isLeft, runsUp;
};
// Runs know their sides. None when the user has changed these, or drew without runs.
std::optional<ChainBesideRuns> findPlaceBesideRuns(const Stairs_Legacy& stairs, const Arr<BdryCurveInfo>& chain) {
  for (const RunBoundaryInfo& run : stairs.getRunArr())
    for (const BdryCurveInfo& piece : chain) {
      const GCurve* runCurve = findSketchCurve(stairs, run.m_runId);
      const StairsCurveData* data = getStairsCurveData(stairs.getOther<CurveElem>(piece.m_id));
      const bool isLeft = piece.m_id == run.m_leftBdryId;  // of a side in pieces the run knows one
      if (!runCurve || !data || !data->belongsToRun(run.m_runId) || !(isLeft || piece.m_id == run.m_rightBdryId))
        continue;
      const CurveNearest beside = runCurve->closestPoint(piece.m_pCurve->evaluate(0.5, true), true);
      const bool runsUp = vecDot(piece.m_pCurve->unitTangent(0.5, true), runCurve->unitTangent(beside.param)) > 0;
      return ChainBesideRuns{isLeft, runsUp};
    }
  return {};
}

bool isFirstChainLeft(const Stairs_Legacy& stairs, const SketchChains& sketch, bool simpleTestFirst) {
  const auto& [first, second] = sketch.chains;
  const int version = stairs.getStairsVersion();
  std::optional<bool> isLeft;
  if (const auto place = findPlaceBesideRuns(stairs, first)) isLeft = place->isLeft == place->runsUp;
  if (!isLeft && (simpleTestFirst || version < 4)) isLeft = isLeadBoundaryLeftSimple(sketch.risers, first, second);
  if (!isLeft && version >= 4) isLeft = determineIfLeadBoundaryIsLeftComplex(sketch.risers, first, second, true);
  return isLeft.value_or(true);
}

// For runs whose boundaries were drawn anew, the other way.
void reverseRunsIfOpposed(Stairs_Legacy& stairs) {
  const RunBoundaryInfo& first = stairs.getRunArr().front();
  const GCurve* runCurve = findSketchCurve(stairs, first.m_runId);
  const GCurve* riser = first.m_orderedRiserIds.empty() ? nullptr : findSketchCurve(stairs, first.m_orderedRiserIds[0]);
  if (!runCurve || !riser) return warn("Did not find run curve elem");
  const CurveMeetings meetings = intersectCurves(*riser, *runCurve);
  if (!meetings.count()) return;
  if (vecCross2d(riser->unitTangent(meetings.paramsA[0]), runCurve->unitTangent(meetings.paramsB[0])) >= 0) return;
  std::ranges::reverse(stairs.getRunArrForWrite());
  for (RunBoundaryInfo& run : stairs.getRunArrForWrite()) {
    std::ranges::reverse(run.m_orderedRiserIds);
    for (CurveElem* line : findSketchLines(stairs, {run.m_runId})) line->flipCurveWithJoins();
  }
}

// A line that is drawn later into a corner where flights were parted meets only one of them there.
void joinPartedCorners(const Stairs_Legacy& stairs) {
  const Arr<CurveElem*> boundaries = stairs.getSketchLines(StairsCurveData::Boundary);
  for (CurveElem* line : boundaries)
    for (CurveElem* other : boundaries)
      for (const int end : {0, 1})
        for (const int otherEnd : {0, 1})
          if (line != other) line->attachToElem(end, *other, otherEnd);
}

// Flights without a well end in each other's corners and on each other's sides, and lines are joined by their place
// alone. Here each keeps to those of its own flight, so that who moves one leaves the other where it is.
class FlightParting {
 public:
  FlightParting(const Stairs_Legacy& stairs, const SketchChains& sketch) : m_stairs(stairs), m_risers(sketch.risers) {
    // From the top; a piece begins in the corner in which the one below it ends.
    for (const Arr<BdryCurveInfo>& chain : sketch.chains)
      for (const BdryCurveInfo& piece : chain) {
        m_corners.push_back({{piece.m_id, 1}, m_numCorners++});
        m_corners.push_back({{piece.m_id, 0}, m_numCorners});
        if (&piece == &chain.back()) ++m_numCorners;
      }
  }

  void run() const {
    for (CurveElem* riser : m_risers)
      for (const int end : {0, 1}) restOnOwnSide(*riser, end);
    for (const auto& [at, corner] : m_corners) partCorner(jointAt(at));
  }

 private:
  CurveElem& line(const EndInfo& at) const { return *m_stairs.getOther<CurveElem>(at.id); }
  Arr<EndInfo> jointAt(const EndInfo& at) const { return line(at).getCurveDriver()->getElemsAtControlJoin(at.end); }

  // -1 for a line that the user drew between boundaries of any flight.
  int findCorner(const EndInfo& at, const Arr<EndInfo>& joint) const {
    const auto own = std::ranges::find(m_corners, at, &std::pair<EndInfo, int>::first);
    if (own != m_corners.end()) return own->second;
    if (const RunBoundaryInfo* run = m_stairs.findRunOfRiser(at.id))
      for (const EndInfo& other : joint)
        if ((other.id == run->m_leftBdryId || other.id == run->m_rightBdryId) && other.end != EndInfo::inside)
          return findCorner(other, {});
    return -1;
  }

  void partCorner(Arr<EndInfo> joint) const {
    std::erase_if(joint, [](const EndInfo& at) { return at.end == EndInfo::inside; });
    std::map<int, Arr<EndInfo>> groups;
    for (const EndInfo& at : joint) groups[findCorner(at, joint)].append(at);
    if (groups.size() < 2 || groups.contains(-1)) return;
    for (const EndInfo& at : joint)
      for (const EndInfo& other : joint)
        if (other != at) line(at).detachFrom(at.end, line(other), other.end);
    for (const auto& [corner, ends] : groups)
      for (const EndInfo& at : ends)
        if (at != ends.front()) line(at).attachToElem(at.end, line(ends.front()), ends.front().end);
  }

  // Where it met only lines of another flight, such as the corner in which that ends.
  void restOnOwnSide(CurveElem& riser, int end) const {
    const RunBoundaryInfo* run = m_stairs.findRunOfRiser(riser.getId());
    const Arr<EndInfo> joint = jointAt({riser.getId(), end});
    const auto other = std::ranges::find_if(joint, [&](const EndInfo& at) { return at.id != riser.getId(); });
    if (!run || other == joint.end() ||
        std::ranges::any_of(joint, [&](const EndInfo& at) { return m_stairs.isSideOfRun(*run, at.id); }))
      return;
    riser.detachFrom(end, line(*other), other->end);
    for (CurveElem* side : m_stairs.getSketchLines(StairsCurveData::Boundary))
      if (m_stairs.isSideOfRun(*run, side->getId()) && riser.attachToElem(end, *side, EndInfo::inside) == ErrCode::ok)
        return;
    riser.attachToElem(end, line(*other), other->end);
  }

  const Stairs_Legacy& m_stairs;
  const Arr<CurveElem*>& m_risers;
  std::vector<std::pair<EndInfo, int>> m_corners;  // of the ends of all boundaries
  int m_numCorners = 0;
};

// It gets its risers while the sketch is open.
bool hasRunOfOtherLength(const Stairs_Legacy& stairs) {
  return std::ranges::any_of(stairs.getRunArr(), [&](const RunBoundaryInfo& run) {
    const GCurve* curve = findSketchCurve(stairs, run.m_runId);
    return curve && !doublesAlmostEqual(curve->approxLength(), run.m_runLength);
  });
}

Err addFirstRailings(Stairs_Legacy& stairs) {
  ADocument* document = stairs.getDocument();
  ElementId typeId = getOrAssignRailingsTypeForStairs(document, stairs.isARamp());
  if (typeId == RailingsTypeChoice::byDefault)
    typeId = getSymbolIdMgr(document)->getDefaultElementTypeId(TypeKinds::railing.group);
  if (!document->get<BaseRailingAttr>(typeId)) return stairs.setRailingsCreated(true), ErrCode::ok;
  const auto placement = stairs.isARamp() || JournalDataDisableRailingPlaceOption.getValue().value_or(false)
                             ? RailingPlacementPosition::Undefined
                             : RailingPlacement::getDefaultPlacementPos();
  for (bool left : {false, true})
    if (!BaseRailing::createDefaultRailingFromStairs(document, stairs.getId(), typeId, left, left ? 0 : 1, placement)
             .isValid())
      return ErrCode::failed;
  return ErrCode::ok;
}

}  // namespace

SketchUpdate updateStairsFromSketch(Stairs_Legacy& stairs, const SketchUpdateOptions& options) {
  if (std::ranges::any_of(stairs.getSketchLines(), [](CurveElem* line) { return !line->getGeomCurve()->isBound(); }))
    return {SketchFailures::StairNotEnoughBoundaryCurves};
  if (stairs.getNumRuns() > 1 && !findSketchChains(stairs, SketchFailureSet::whileSketching()).followRuns)
    joinPartedCorners(stairs);
  SketchChains sketch = findSketchChains(stairs, SketchFailureSet::whileSketching(), {.orient = true});
  if (!sketch.failed && options.rejoin) return {};
  if (sketch.failed && sketch.boundaries.count() > 1 && sketch.risers.count() > 1)
    sketch = joinAndFindChains(stairs, sketch.boundaries, options.rejoin);
  if (sketch.failed) return {sketch.failure};

  const int version = stairs.getStairsVersion();
  const bool leadIsLeft = isFirstChainLeft(stairs, sketch, options.simpleLeadTestFirst) != options.flipLead;
  const Arr<BdryCurveInfo>&left = sketch.chains[!leadIsLeft], &right = sketch.chains[leadIsLeft];
  const RiserOrientation risers = orientRiserCurves(sketch.risers, stairs, left, right, version >= 3);
  if (risers.failingRiser.isValid())
    return {SketchFailures::StairRiserDoesntIntersectBoundary, {GeomRef(risers.failingRiser)}};
  const auto first = findPlaceBesideRuns(stairs, sketch.chains[0]),
             second = findPlaceBesideRuns(stairs, sketch.chains[1]);
  if (first && second ? first->runsUp != second->runsUp : risers.boundariesAreOpposed)
    for (const BdryCurveInfo& boundary : sketch.chains[1])
      stairs.getOther<CurveElem>(boundary.m_id)->flipCurveWithJoins();
  if (stairs.getNumRuns() > 0 && !sketch.startsAtRun) reverseRunsIfOpposed(stairs);
  stairs.setLeadBoundaryIsLeft(leadIsLeft);
  stairs.getSketch()->markAtomTouched(AtomKind::sketch);

  if (version >= 5 && !options.rejoin && sketch.hasClosedChain()) return {SketchFailures::StairClosedBoundaries};
  if (stairs.getNumRuns() > 1) FlightParting(stairs, sketch).run();
  return {.lastBoundaryIsOffLead = !std::ranges::count(left, sketch.boundaries.back()->getId(), &BdryCurveInfo::m_id)};
}

SketchHelper* Stairs_Legacy::getSketchHelper() { return keepHelper<Stairs_LegacySketchHelper>(); }

Stairs_Legacy& Stairs_LegacySketchHelper::getStairs_Legacy() const {
  return static_cast<Stairs_Legacy&>(*getElement());
}

ElementId Stairs_LegacySketchHelper::getSketchId(int) const { return getStairs_Legacy().getSketchId(); }

ResourceId Stairs_LegacySketchHelper::getSketchBasedElementNameIDS() const {
  return getStairs_Legacy().isARamp() ? ResourceId{"IDS_RAMP", 38655} : ResourceId{"IDS_STAIRS", 10235};
}

bool Stairs_LegacySketchHelper::allowSketchPlane(const Sketch&, PlaneValidator* validator) const {
  if (validator) *validator = newAnyLevelPlaneValidator();
  return true;
}

void Stairs_LegacySketchHelper::getSketchPlanePatchInfoImpl(int documentVersion, SketchPlanePatchInfo& info) const {
  if (documentVersion < 1357) info.patchesPlane = true;
}

void Stairs_LegacySketchHelper::updateCurveAuxData(const UserElemCurveDataAccess& access) const {
  const UserElemCurveData* data = access.getUserData();
  if (!data || !data->isAuxDataValidForUser(getElement(), &access.getSketch()))
    access.setUserData(makeOwner<StairsCurveData>(StairsCurveData::Riser, invalidElementId, invalidElementId));
}

TrueFalseMaybe::Enum Stairs_LegacySketchHelper::allowCurveType_SH_impl(ElementId, CurveType type, bool isBound,
                                                                       ResourceId* message) const {
  if (!isBound && message) *message = {"IDS_NO_FULL_CIRCLES", 40483};
  if (isBound && type == CurveType{}) return TrueFalseMaybe::Maybe;
  return isBound && (type == CurveType::Line || type == CurveType::Arc) ? TrueFalseMaybe::True : TrueFalseMaybe::False;
}

Err Stairs_LegacySketchHelper::updateForChangedSketch(ADocument*, Sketch*, Arr<GeomRef>* references,
                                                      FailureDefinitionId* failure) {
  Stairs_Legacy& stairs = getStairs_Legacy();
  if (hasRunOfOtherLength(stairs)) catchUp(stairs);
  stairs.bringBackRuns();
  stairs.tieLinesInPlace();  // a side of a run leads, whichever was drawn first
  const SketchUpdate update = updateStairsFromSketch(stairs);
  if (failure) *failure = update.failure;
  if (references) references->insert(references->end(), update.references.begin(), update.references.end());
  if (update.failure.isValid()) return ErrCode::failed;
  stairs.bringBackRuns();
  stairs.tieLinesInPlace();  // those that were drawn backwards, too
  return stairs.areRailingsCreated() ? ErrCode::ok : addFirstRailings(stairs);
}

void Stairs_LegacySketchHelper::updateForNewSketchPlane(ADocument* document, Sketch*, ElementId planeId) {
  const auto* plane = document->get<SketchPlane>(planeId);
  if (!plane) return;
  const auto* level = as<Level>(plane->getRefElem_());
  if (level)
    getStairs_Legacy().warnIfOutOfDesignOption(*level);
  else
    warn("Sketch plane is not on a level");
  if (level && level->getId() == getStairs_Legacy().getBottomId()) return;  // the sketch came after the stairs
  const Level* above = level ? Level::nextLevel(*level, {}, &getStairs_Legacy()) : nullptr;
  getStairs_Legacy().setBottomId(plane->getRefElemId_());
  getStairs_Legacy().setTopId(above ? above->getId() : invalidElementId);
}

Err Stairs_LegacySketchHelper::getUserParents(Arr<Atom>& parents) const {
  parents.append(getStairs_Legacy().getTreadWidthAtom());
  return ErrCode::ok;
}
