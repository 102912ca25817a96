/*
 * Keeps the records that tie runs and landings together, and reads from them which component lies
 * below. A join is stored twice, once in each component and mirrored in the second, so whatever
 * adds or removes one has to treat both sides. The end types carry the vertical order: a run's
 * start is its lower end, its end the upper one, and a landing has neither. Joins between two
 * landings therefore say nothing by themselves, and isJoinToPrevComponent walks on through the
 * neighbouring landings until a run decides.
 */
#include "stairs/component/StairJoinUtils.h"

#include "Tarvek/Trf.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

using EndTypes = StairsComponentLogicJoinEndType;

namespace {
void addJoin(StairsRunAndLanding& component, const StairsLogicJoin& join) {
  component.markAtomTouched(StairsComponentAtom::joins);
  // A join that is already recorded is not appended again, so joining the same two ends twice
  // leaves one record.
  if (std::ranges::find(component.getLogicJoinInfo().getAllJoins(), join) ==
      component.getLogicJoinInfo().getAllJoins().end())
    component.getLogicJoinInfoFW().appendOneJoin(join);
}

// One run end is enough to decide: whatever meets the start of a run is below it, and a peer that
// arrives with its upper end is below this component. Two landings give no answer.
std::optional<bool> isPeerBelow(const StairsLogicJoin& join) {
  const auto own = join.getThisJoinEndType(), peer = join.getPeerJoinEndType();
  if (own == EndTypes::ET_RunStart || peer == EndTypes::ET_RunEnd) return true;
  if (own == EndTypes::ET_RunEnd || peer == EndTypes::ET_RunStart) return false;
  return {};
}

// Whether the nearest run that is reached from the landing lies below; none without a run. Landings may form rings.
std::optional<bool> isNextRunBelow(const StairsRunAndLanding* landing, ElementIdSet& visited) {
  if (!landing) return {};
  for (const StairsLogicJoin& join : landing->getLogicJoinInfo().getAllJoins()) {
    // The set is shared by the whole recursion, so a ring of landings ends here instead of
    // recursing for ever.
    if (!visited.insert(join.getPeerElementId()).second) continue;
    // This tests whether there is an answer, not what it is: a run above gives false and ends the
    // search just as a run below does.
    if (const auto below = isPeerBelow(join)) return below;
    if (const auto below = isNextRunBelow(landing->getOther<StairsRunAndLanding>(join.getPeerElementId()), visited))
      return below;
  }
  return {};
}
}  // namespace

void StairJoinUtils::makeOneLogicJoin(StairsRunAndLanding* a, EndType aEnd, StairsRunAndLanding* b, EndType bEnd) {
  if (!a || !b || aEnd < 0 || bEnd < 0) return warn("Bad arguments");
  const StairsLogicJoin join(a->getId(), aEnd, b->getId(), bEnd);
  addJoin(*a, join);
  addJoin(*b, join.mirrored());
}

void StairJoinUtils::removeOneLogicJoin(StairsRunAndLanding* component, const StairsLogicJoin& join) {
  if (!component) return warn("Bad argument");
  const StairsLogicJoinArray& joins = component->getLogicJoinInfo().getAllJoins();
  // An unknown join returns before the atom is touched, so nothing is reported as changed.
  if (std::ranges::find(joins, join) == joins.end()) return;
  component->getLogicJoinInfoFW().removeOneJoin(join);
  component->markAtomTouched(StairsComponentAtom::joins);
}

void StairJoinUtils::alignLogicJoin(StairsRunAndLanding* a, StairsRunAndLanding* b) {
  if (!a || !b) return warn("Bad arguments");
  // Each side is looked up on its own, so a component without a record of the other is passed over
  // and the other one is still reset.
  for (const auto& [component, peer] : {std::pair(a, b), std::pair(b, a)})
    if (component->getLogicJoinInfo().findPeer(peer->getId()))
      component->getLogicJoinInfoFW().findPeer(peer->getId())->resetJoinLineRef();
}

bool StairJoinUtils::canMakeLogicJoin(const StairsRun* run, const StairsLanding* landing, EndType* runEnd,
                                      EndType* landingEnd) {
  constexpr double sameHeight = 0.001;  // feet
  if (runEnd) *runEnd = EndTypes::ET_Invalid;
  if (landingEnd) *landingEnd = EndTypes::ET_Invalid;
  if (!run || !landing) return warnAnd("Bad arguments", false);

  const double height = landing->getMinHeight();
  // The start is tried first and wins if both heights fit. For a run from 0 to 10, a landing at
  // 10.0005 gives ET_RunEnd, while one at 10.002 fits neither end.
  const EndType end = std::abs(height - run->getMinHeight()) < sameHeight      ? EndTypes::ET_RunStart
                      : std::abs(height - run->getTopElevation()) < sameHeight ? EndTypes::ET_RunEnd
                                                                               : EndTypes::ET_Invalid;
  // An end takes one join only. On refusal both outputs keep the ET_Invalid set above.
  if (end == EndTypes::ET_Invalid || run->getLogicJoinInfo().findAtEnd(end)) return false;
  if (runEnd) *runEnd = end;
  if (landingEnd) *landingEnd = EndTypes::ET_Landing;
  return true;
}

Err StairJoinUtils::computerLoigcalJoinLineRefTrf(const StairsRunAndLanding* a, const StairsRunAndLanding* b,
                                                  Trf* trf) {
  if (!a || !b || !trf) return warnAnd("bad argument", ErrCode::badArgument);
  const StairsLogicJoin* fromA = a->getLogicJoinInfo().findPeer(b->getId());
  const StairsLogicJoin* fromB = b->getLogicJoinInfo().findPeer(a->getId());
  if (!fromA || !fromB) return warnAnd("the tow component is not joined");
  const GLine &lineA = fromA->getJoinLineRef(), &lineB = fromB->getJoinLineRef();
  // A line alone would leave the turn about itself open; giving the vertical for both lines
  // settles it.
  if (!findRigidBodyTrf(lineA.getEnd(0), lineA.getDirVec(), zAxis, lineB.getEnd(0), lineB.getDirVec(), zAxis, *trf))
    return warnAnd("failed to get the transform");
  return ErrCode::ok;
}

void StairJoinUtils::autoJoinStairsComponents(const StairsElement* stairs, bool join, bool removeInvalid) {
  if (!stairs) return;
  // The loop runs over a copy of the ids, so joining may change the stairs' own set meanwhile.
  for (ElementId id : ElementIdSet(stairs->getStairsRunsAndLandings()))
    if (auto* component = stairs->getOther<StairsRunAndLanding>(id))
      autoJoinStairsComponent(component, join, removeInvalid);
}

bool isJoinToPrevComponent(const ADocument* document, const StairsLogicJoin& join) {
  if (const auto below = isPeerBelow(join)) return *below;
  const ElementId thisId = join.getThisElementId(), peerId = join.getPeerElementId();
  const auto* landing = document ? document->get<StairsRunAndLanding>(thisId) : nullptr;
  if (!landing) return false;
  // Both ids count as visited from the start, so the first walk cannot cross to the peer and the
  // second cannot come back. Each tells only about its own side of the join.
  ElementIdSet visited{thisId, peerId};
  // What lies below this landing makes the peer the next component; what lies below the peer makes it the previous one.
  if (const auto below = isNextRunBelow(landing, visited)) return !*below;
  // Reached when this landing's side has no run. A run below the peer makes the peer the previous
  // component, a run above it the next.
  if (const auto below = isNextRunBelow(document->get<StairsRunAndLanding>(peerId), visited)) return *below;
  return warnAnd("shoul not run to here", true);
}
