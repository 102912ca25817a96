#include "stairs/landing/StairsLandingMoveHelper.h"

#include "Tarvek/Trf.h"
#include "stairs/landing/StairsLanding.h"

MoveHelper* StairsLanding::getMoveHelper() { return keepHelper<StairsLandingMoveHelper>(); }

StairsLanding& StairsLandingMoveHelper::landing() const { return static_cast<StairsLanding&>(component()); }

// In plan an automatic landing lies where its runs are. Those that hang on it alone follow, but not when it is
// mirrored.
bool StairsLandingMoveHelper::mayMove(const Trf& trf, const MovePickPredicate& moved) const {
  if (!landing().getIsAutomatic() || trf.isIdentity()) return true;
  const auto isPicked = [&](const StairsLogicJoin& join) { return moved.isPicked(join.getPeerElementId()); };
  const auto follows = [&](const StairsLogicJoin& join) {
    const auto* run = landing().getOther<StairsRunAndLanding>(join.getPeerElementId());
    return isPicked(join) || (run && run->getLogicJoinInfo().getNumOfJoins() == 1);
  };
  const StairsLogicJoinArray& joins = landing().getLogicJoinInfo().getAllJoins();
  bool mirrors = false;
  trf.isConformal(&mirrors);
  if (mirrors) return std::ranges::all_of(joins, isPicked);
  const bool rises = std::abs(trf.origin.z) > almostZero;
  return rises || landing().isUShape() || std::ranges::any_of(joins, follows);
}
