/*
 * Decides when a run or landing may be moved or rotated, and carries out the transform. The
 * permission checks first ask whether its stairs is picked too or open for editing, then leave the
 * rest to MoveHelper. While the stairs is closed, a move of the whole component is widened to the
 * stairs. A transform goes first to the derived class if a part is picked, and to the component
 * itself if that class returns none.
 */
#include "stairs/component/StairsRunAndLandingMoveHelper.h"

#include "Lumora/Pick.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsEditModeMgr.h"

StairsRunAndLanding& StairsRunAndLandingMoveHelper::component() const {
  return static_cast<StairsRunAndLanding&>(*getElement());
}

bool StairsRunAndLandingMoveHelper::movesAloneOrWithStairs(const PickPredicate& selection) const {
  const ElementId stairsId = component().getStairsId();
  return selection.isPicked(stairsId) || isStairsInEditing(component().getDocument(), stairsId);
}

bool StairsRunAndLandingMoveHelper::canMovePickImpl(const Pick& pick, const PickPredicate& selection,
                                                    const DBView* view) const {
  return movesAloneOrWithStairs(selection) && MoveHelper::canMovePickImpl(pick, selection, view);
}

bool StairsRunAndLandingMoveHelper::canRotatePick(const Pick& pick, const PickPredicate& selection, AString* message,
                                                  const ADocument* document) const {
  return movesAloneOrWithStairs(selection) && MoveHelper::canRotatePick(pick, selection, message, document);
}

void StairsRunAndLandingMoveHelper::expandMovePick(const Pick* pick, ElementIdSet& ids) const {
  const ElementId stairsId = component().getStairsId();
  const bool isPart = pick && pick->isSubPick();
  // A null pick counts as the whole component. A picked part adds nothing, even while the stairs
  // is closed.
  if (!isPart && !isStairsInEditing(component().getDocument(), stairsId)) ids.insert(stairsId);
}

bool StairsRunAndLandingMoveHelper::shouldSuppressGenTrfImpl(const Pick* pick, const MovePickPredicate& moved) const {
  return component().suppressGenTrfCheck(moved) || MoveHelper::shouldSuppressGenTrfImpl(pick, moved);
}

Err StairsRunAndLandingMoveHelper::genericTrfImpl(const Pick* pick, const MovePickPredicate& moved, const TrfInfo& info,
                                                  Arr<Atom>* atoms) {
  if (!atoms && !info.getTrf()) return warnAnd("No Trf info!");
  // A suppressed move reports success and transforms nothing. A request for atoms skips this
  // check, so it is answered even then.
  if (!atoms && component().suppressGenTrfCheck(moved)) return ErrCode::ok;
  if (pick && pick->isSubPick() && pick->last())
    if (const std::optional<Err> ofPart = transformPart(*pick, moved, info, atoms)) return *ofPart;
  if (atoms) return component().transform_(nullptr, moved, atoms);
  // mayMove is asked before transform_, so a refusal returns failed with the component still in
  // place.
  return mayMove(*info.getTrf(), moved) ? component().transform_(info.getTrf(), moved, nullptr) : ErrCode::failed;
}
