#pragma once
#include "TolvaneDB/GeomStep.h"

// Makes all that the symbol of a railing holds, by the generator of its version. Its table holds the ids of the rails'
// curves and faces, and of the balusters.
class BaseRailingSymBaseGStep : public GeomStep {
  RUNTIME_CLASS(BaseRailingSymBaseGStep, GeomStep)
 public:
  BaseRailingSymBaseGStep() { setReuseLevel(1); }

  GeomStepType getGStepType() const override { return GeomStepType::SolidBase; }
  void getParents(Arr<Atom>& parents) const override;
  void getOrderOnlyParents(Arr<Atom>& parents) const override;
  Err regen(Element* element) override;
  bool isAboutToDoNothing() const override;
  bool isNecessaryParentOfFinish(const Element*) const override;
};
