#pragma once
#include "stairs/component/StairsRunAndLandingMoveHelper.h"

class StairsLanding;

// What may be moved or turned of a landing, and how a transform reaches it.
class StairsLandingMoveHelper : public StairsRunAndLandingMoveHelper {
 public:
  using StairsRunAndLandingMoveHelper::StairsRunAndLandingMoveHelper;

 protected:
  bool mayMove(const Trf& trf, const MovePickPredicate& moved) const override;

 private:
  StairsLanding& landing() const;
};
