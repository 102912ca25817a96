#pragma once
#include "TolvaneDB/MoveHelper.h"

class StairsElement;

// A stairs moves by its runs and landings. Its height follows its levels, so that it only moves in plan.
class StairsElementMoveHelper : public MoveHelper {
 public:
  using MoveHelper::MoveHelper;

  bool canBePositionallyLocked() const override;
  void expandMovePick(const Pick*, ElementIdSet& ids) const override;  // its railings
  bool canRotatePick(const Pick& pick, const PickPredicate& selection, AString* message,
                     const ADocument* document) const override;
  Err genericTrfImpl(const Pick* pick, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms) override;

 private:
  StairsElement& stairs() const;
  Err transformComponents(const Trf* trf, const MovePickPredicate& moved, Arr<Atom>* atoms) const;
  Err transformFreeRailings(const TrfInfo& info, const MovePickPredicate& moved, Arr<Atom>* atoms) const;
};
