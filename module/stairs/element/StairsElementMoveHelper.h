#pragma once
#include "TolvaneDB/MoveHelper.h"

class StairsElement;

// A stairs moves by its runs and landings. Its height follows its levels, so that it only moves in plan.
class StairsElementMoveHelper : public MoveHelper {
 public:
  using MoveHelper::MoveHelper;

  bool canBePositionallyLocked() const override;
  void expandMovePick(const Pick*, ElementIdSet& ids) const override;  // its railings
  Err genericTrfImpl(const Pick* pick, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms) override;

 private:
  StairsElement& stairs() const;
  Err transformComponents(const Trf* trf, const MovePickPredicate& moved, Arr<Atom>* atoms) const;
};
