#pragma once
#include "stairs/component/ComponentStep.h"
#include "stairs/run/StairsRun.h"

// Replaces the supports between the sides of a run when there are not as many as its type says.
class StairsRunUpdateIntermediateSuppportsRegenStep : public RunStep {
  RUNTIME_CLASS(StairsRunUpdateIntermediateSuppportsRegenStep, RegenStep)
 public:
  explicit StairsRunUpdateIntermediateSuppportsRegenStep(ElementId run);

 private:
  bool serves(const StairsRun& run) const override;
  void addParents(const StairsRun& run, Arr<Atom>& parents) const override;
  void work(StairsRun& run) override;
};
