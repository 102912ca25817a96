#pragma once
#include "stairs/component/ComponentStep.h"

// Finds out which supports of a run or landing their neighbours leave no room.
class DetermineSupportShortnessRegenStep : public ComponentStep {
  RUNTIME_CLASS(DetermineSupportShortnessRegenStep, RegenStep)
 public:
  explicit DetermineSupportShortnessRegenStep(ElementId component);

 private:
  void addParents(const StairsRunAndLanding& component, Arr<Atom>& parents) const override;
  void work(StairsRunAndLanding& component) override;
};
