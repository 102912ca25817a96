#pragma once
#include "TolvaneDB/RegenStep.h"
#include "frame/Warn.h"
#include "railing/rail/ContinuousRail.h"

// A step whose atom names a continuous rail.
class RailStep : public RegenStep {
 public:
  RailStep(int atomKind, ElementId railId, ElementId third = {}) : RegenStep(Atom(atomKind, railId, third)) {}
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) final {
    ContinuousRail* rail = getRail(access);
    if (!rail) return warnAnd("invalid Rail", ErrCode::badArgument);
    return parents ? addParents(*rail, *parents) : work(*rail);
  }

 protected:
  ContinuousRail* getRail(const ControlledDocAccess& access) const {
    return as<ContinuousRail>(access.getElement(getAtom().id));
  }
  virtual Err addParents(const ContinuousRail&, Arr<Atom>&) const { return ErrCode::ok; }
  virtual Err work(ContinuousRail& rail) = 0;
};

// What shapes the path in the rail's type, and the rail's change to another type.
void addRailTypeParents(const ContinuousRail& rail, Arr<Atom>& parents);
