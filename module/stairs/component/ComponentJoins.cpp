// How runs and landings find their neighbours over joins, and what a deletion does to them.
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "stairs/component/StairJoinUtils.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/support/StairsSupport.h"

using EndTypes = StairsComponentLogicJoinEndType;

Err StairsRunAndLanding::getLogicJoinedElems(StairsLogicJoinArray* pJoinElems) const {
  checks(FUNCTION_ID).notNull(pJoinElems, "pJoinElems");
  const StairsLogicJoinArray& joins = m_logicJoinInfo.getAllJoins();
  pJoinElems->insert(pJoinElems->end(), joins.begin(), joins.end());
  return ErrCode::ok;
}

// Adds to what the array already holds. ET_Invalid passes the enum check but is then refused, so a
// caller must look at the result.
Err StairsRunAndLanding::getLogicJoinedElemsAtEnd(StairsLogicJoinArray* pJoinElems, EndType end) const {
  checks(FUNCTION_ID).notNull(pJoinElems, "pJoinElems").inEnum<EndTypes>(end, "end");
  if (end == EndTypes::ET_Invalid) return ErrCode::failed;
  std::ranges::copy_if(m_logicJoinInfo.getAllJoins(), std::back_inserter(*pJoinElems),
                       [&](const StairsLogicJoin& join) { return join.getThisJoinEndType() == end; });
  return ErrCode::ok;
}

// Walks the joins outwards from this component, which is itself in the result. An id enters seen
// when it is queued, not when it is visited, so a ring ends: with A joined to B and C, and B to C,
// the three come out once each. An id that is no run or landing is warned of and skipped, and the
// walk goes on.
void StairsRunAndLanding::getAllLogicJoinedComponents(Arr<ElementId>* pIds) const {
  checks(FUNCTION_ID).notNull(pIds, "pIds");
  ElementIdSet pending{getId()}, seen = pending;
  while (!pending.empty()) {
    const ElementId id = pending[0];
    pending.removeAt(0);
    const auto* component = getOther<StairsRunAndLanding>(id);
    if (!component) {
      warn("Not a Stairs Component?");
      continue;
    }
    pIds->append(id);
    for (const StairsLogicJoin& join : component->m_logicJoinInfo.getAllJoins())
      if (seen.insert(join.getPeerElementId()).second) pending.insert(join.getPeerElementId());
  }
}

const StairsRunAndLanding* StairsRunAndLanding::getJoinedStairsComponent(int end) const {
  if (end != 0 && end != 1) return warnAnd("Invalid input.", nullptr);
  const EndType ownEnd = end == 0 ? EndTypes::ET_RunStart : EndTypes::ET_RunEnd;
  const EndType peerEnd = end == 0 ? EndTypes::ET_RunEnd : EndTypes::ET_RunStart;
  for (const StairsLogicJoin& join : m_logicJoinInfo.getAllJoins()) {
    // A run is asked by its own end. A landing has no start or end, so the end of the run that
    // meets it decides: for end 0 a landing looks for a run that arrives with ET_RunEnd, for end 1
    // for one that leaves with ET_RunStart.
    if (isLanding() ? join.getPeerJoinEndType() != peerEnd : join.getThisJoinEndType() != ownEnd) continue;
    const auto* component = getOther<StairsRunAndLanding>(join.getPeerElementId());
    // The first join that fits settles the answer, even if its component cannot be found and the
    // result is null.
    if (!component) warn("Invalid joined component.");
    return component;
  }
  return nullptr;
}

// Either array may be null if the caller wants one direction, but not both. The ids are added to
// what is there.
void StairsRunAndLanding::getPrevAndNextComponentIds(Arr<ElementId>* previous, Arr<ElementId>* next) const {
  if (!previous && !next) return warn("Bad Arguments");
  for (const StairsLogicJoin& join : m_logicJoinInfo.getAllJoins()) {
    Arr<ElementId>* ids = isJoinToPrevComponent(getDocument(), join) ? previous : next;
    if (ids) ids->append(join.getPeerElementId());
  }
}

// -- Deletion

void StairsRunAndLanding::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong,
                                             DependencySets* sets, ElementIdSet* weak) const {
  if (strong)
    for (ElementId id : {m_stairsId, getSketchId(), m_triserSymId}) strong->insert(id);
  // The weak parents are elements that the component can outlast: updateForDeletion takes lost
  // neighbours and supports out of its lists.
  if (weak) {
    for (const StairsLogicJoin& join : m_logicJoinInfo.getAllJoins()) weak->insert(join.getPeerElementId());
    const auto add = [&](ElementId id) {
      if (id.isValid()) weak->insert(id);
    };
    std::ranges::for_each(m_stringerArr, add);
    // The sketch lines of the risers.
    const auto addRiser = [&](const IntStairInfo& riser) {
      // A riser of several segments has a sketch line for each of them, and its own m_curveId is
      // then left out.
      if (!riser.m_pMultiSegRiser) return add(riser.m_curveId);
      for (const SegmentCurve& segment : riser.m_pMultiSegRiser->m_segmentCurve) add(segment.m_segId);
    };
    // The risers of the treads may repeat those of the layout, which does no harm in a set.
    std::ranges::for_each(getOrderedStairs(), addRiser);
    for (const auto& tread : m_stairsTreadInfoArr) {
      addRiser(tread->m_startRiser);
      addRiser(tread->m_endRiser);
    }
  }
  Element::addDeletionParents(args, strong, sets, weak);
}

void StairsRunAndLanding::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                            ADocument* document) {
  for (const StairsLogicJoin& join : getConnections()) {
    if (join.getThisElementId() != getId()) {
      // A copy is asked before it has its id.
      if (!args) warn("A join names another component as its own.");
    } else if (join.getPeerElementId().isValid() && isDeleted(join.getPeerElementId())) {
      getLogicJoinInfoFW().removeOneJoin(join);
      markAtomTouched(StairsComponentAtom::lostPeer);
    }
  }
  const auto isGone = [&](ElementId id) { return id.isValid() && isDeleted(id); };
  // The order matters: preTouchElement precedes the change, keepWhatComesBack needs the supports
  // while their ids are still listed, and the status map is updated once the list is shortened.
  if (std::ranges::any_of(m_stringerArr, isGone)) {
    preTouchElement();
    for (const ElementId id : m_stringerArr)
      if (const auto* support = isGone(id) ? getOther<StairsSupport>(id) : nullptr) keepWhatComesBack(*support);
    std::erase_if(m_stringerArr, isGone);
    updateSupportExistenceStatusMap();
  }
  Element::updateForDeletion(args, isDeleted, document);
}
