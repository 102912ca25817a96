#include "stairs/element/StairsElementMoveHelper.h"

#include "Lumora/Pick.h"
#include "Tarvek/DebugLog.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/element/StairsUtils.h"

MoveHelper* StairsElement::getMoveHelper() { return keepHelper<StairsElementMoveHelper>(); }

StairsElement& StairsElementMoveHelper::stairs() const { return static_cast<StairsElement&>(*getElement()); }

// The members of a multistory stairs stand above each other.
bool StairsElementMoveHelper::canBePositionallyLocked() const { return !stairs().getMultistoryStairsId().isValid(); }

void StairsElementMoveHelper::expandMovePick(const Pick*, ElementIdSet& ids) const {
  for (ElementId railing : RailingUtils::getHostedRailings(stairs())) ids.insert(railing);
}

Err StairsElementMoveHelper::genericTrfImpl(const Pick* pick, const MovePickPredicate& moved, const TrfInfo& info,
                                            Arr<Atom>* atoms) {
  if (pick && pick->isSubPick()) return ErrCode::notApplicable;  // only the whole stairs moves
  if (atoms) {
    atoms->append(Atom(AtomKind::groupMembers, stairs().getId()));
    return transformComponents(nullptr, moved, atoms);
  }
  if (!info.getTrf()) return dbgWarnAnd(ErrCode::failed, __FILE__, __LINE__, "Bad argument: No Trf info!");
  if (!StairsUtils::ValidateTrfAndPostFailure(&stairs(), info.getTrf())) return ErrCode::failed;
  Trf inPlan = *info.getTrf();
  inPlan.origin.z = 0;
  return transformComponents(&inPlan, moved, nullptr);
}

Err StairsElementMoveHelper::transformComponents(const Trf* trf, const MovePickPredicate& moved,
                                                 Arr<Atom>* atoms) const {
  for (const ElementId id : stairs().getStairsRunsAndLandings())
    if (auto* component = stairs().getOther<StairsRunAndLanding>(id))
      if (const Err err = component->transform_(trf, moved, atoms)) return err;
  return ErrCode::ok;
}
