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

 protected:
  StairsRunAndLanding& component() const;
  // For the pick of a part; the transform is there unless atoms are asked for. None: the whole component moves.
  virtual std::optional<Err> transformPart(const Pick& pick, const MovePickPredicate& moved, const TrfInfo& info,
                                           Arr<Atom>* atoms) = 0;
  // Asked before the whole component moves by itself.
  virtual bool mayMove(const Trf&, const MovePickPredicate&) const { return true; }

 private:
  bool movesAloneOrWithStairs(const PickPredicate& selection) const;
};
