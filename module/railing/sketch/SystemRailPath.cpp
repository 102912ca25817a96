#include "frame/NotBuiltYet.h"
#include "railing/element/BaseRailing.h"

Err BaseRailing::evaluateRailPathPerSystemPath(const ContinuousRailType*, Owner<RailingSweepPath>*, bool) const {
  return notBuiltYet("evaluateRailPathPerSystemPath");
}

Err BaseRailing::generateSystemRailPath(const ContinuousRailType*, bool, OwnerArr<CurveLoop>*) const {
  return notBuiltYet("generateSystemRailPath");
}
