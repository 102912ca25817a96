#pragma once
#include "TolvaneDB/Cell.h"

// Of the family instance that is a support of a hand rail. It keeps the support on the rail when the user moves it, and
// tells the rail of the new place.
class RailingSupportInstCell : public Cell {
  RUNTIME_CLASS(RailingSupportInstCell, Cell)
 public:
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void propagateStep(Element& support, const Atom& fired, RegenStepRepository& repository, bool flag,
                     int level) override;
  void addFinishParents(Arr<Atom>& parents) const override;
  int isParameterModifiable_(ElementId id) const override;
};
