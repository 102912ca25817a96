#pragma once
#include "TolvaneDB/MoveHelper.h"

class StairsRunAndLanding;

// Runs and landings move by themselves only while their stairs is open in its edit mode, otherwise with the stairs.
class StairsRunAndLandingMoveHelper : public MoveHelper {
 public:
  using MoveHelper::MoveHelper;

  bool canMovePickImpl(const Pick& pick, const PickPredicate& selection, const DBView* view) const override;
  bool canRotatePick(const Pick& pick, const PickPredicate& selection, AString* message,
                     const ADocument* document) const override;
  void expandMovePick(const Pick* pick, ElementIdSet& ids) const override;
  bool shouldSuppressGenTrfImpl(const Pick* pick, const MovePickPredicate& moved) const override;
  Err genericTrfImpl(const Pick* pick, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms) override;

 private:
  StairsRunAndLanding& component() const;
  bool movesAloneOrWithStairs(const PickPredicate& selection) const;
  bool isHeldByItsRuns(const Trf& trf, const MovePickPredicate& moved) const;
};
