#pragma once

#include "TolvaneDB/MoveHelper.h"

class Stairs_Legacy;

// Turns and mirrors the sketch of an older stairs or ramp, and the offsets of its labels with it.
class Stairs_LegacyMoveHelper : public MoveHelper {
 public:
  using MoveHelper::MoveHelper;

  bool classAndAllSubclassesConvertedToGenTrf() const override { return false; }
  void expandMovePick(const Pick* pick, ElementIdSet& ids) const override;  // its railings
  Err rotate(const GLine& axis, double angle, Arr<Atom>* atoms) override;
  Err rotatePick(const GLine& axis, double angle, const Pick& pick, Arr<Atom>* atoms) override;
  bool canRotatePick(const Pick& pick, const PickPredicate& selection, AString* message,
                     const ADocument* document) const override;
  Err mirror(const Plane& plane, const MovePickPredicate& moved, Arr<Atom>* atoms) override;

 protected:
  Stairs_Legacy& getStairs() const;
};
