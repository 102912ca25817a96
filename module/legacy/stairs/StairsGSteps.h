#pragma once

#include "TolvaneDB/GeomStep.h"

class GCurve;
class RunBoundaryInfo;
class Stairs_Legacy;

// The geometry steps of older stairs and ramps. They make no geometry, but keep the records of runs up to date.

// Builds nothing, as the solids lie in the symbol; it fires when they change.
class SymbolFollowingGStep : public GeomStep {
 public:
  GeomStepType getGStepType() const override { return GeomStepType::SolidBase; }
  void getParents(Arr<Atom>& parents) const override;
  Err regen(Element*) override { return ErrCode::ok; }
};

// Only stairs of older documents have one.
class StairsBaseGStep : public SymbolFollowingGStep {
  RUNTIME_CLASS(StairsBaseGStep, GeomStep)
};

class RampBaseGStep : public SymbolFollowingGStep {
  RUNTIME_CLASS(RampBaseGStep, GeomStep)
};

// A step for one run line. Each class stores the id as its own field.
class RunLineGStep : public GeomStep {
 public:
  explicit RunLineGStep(ElementId runLine = invalidElementId) : m_runId(runLine) {}
  ElementId getRunId() const { return m_runId; }
  Err regen(Element*) override { return ErrCode::ok; }

 protected:
  Stairs_Legacy& getStairs() const;
  const GCurve* findRunCurve() const;  // null without the line or without its run

  ElementId m_runId;
};

// Fits the treads, and the number of risers, to the length of the run line.
class StairsRunGStep : public RunLineGStep {
  RUNTIME_CLASS(StairsRunGStep, GeomStep)
 public:
  using RunLineGStep::RunLineGStep;
  void getParents(Arr<Atom>& parents) const override;
  Err regen(Element* element) override;

 private:
  void addRisers(RunBoundaryInfo& run, const GCurve& runCurve, int count) const;
  void removeRisers(RunBoundaryInfo& run, int count) const;
};

// Passes on that the riser height or the tread depth changed.
class StairsRunLengthGStep : public RunLineGStep {
  RUNTIME_CLASS(StairsRunLengthGStep, GeomStep)
 public:
  using RunLineGStep::RunLineGStep;
  void getParents(Arr<Atom>& parents) const override;
};

class RampRunLengthGStep : public RunLineGStep {
  RUNTIME_CLASS(RampRunLengthGStep, GeomStep)
 public:
  using RunLineGStep::RunLineGStep;
  void getParents(Arr<Atom>& parents) const override;
  Err regen(Element* element) override;
};

// The first step of the class for that run line, or null.
template <class Step>
const Step* findRunLineGStep(const GeomStepList& steps, ElementId runLine) {
  for (const Owner<GeomStep>& step : steps.all())
    if (const auto* found = as<Step>(step.get()); found && found->getRunId() == runLine) return found;
  return nullptr;
}

// The curve of a sketch line and its two ends.
void appendCurveAtoms(ElementId line, Arr<Atom>& atoms);
