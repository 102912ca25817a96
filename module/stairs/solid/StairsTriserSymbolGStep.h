#pragma once
#include "TolvaneDB/GeomStep.h"
#include "stairs/solid/SolidDiagnosis.h"
#include "sweep/tread/SolidBuild.h"

class StairsRunAndLanding;

// Builds the treads, risers and nosings of the symbol's run or landing. What goes wrong is posted; it always answers 0.
class StairsTriserSymbolGStep : public GeomStep {
  RUNTIME_CLASS(StairsTriserSymbolGStep, GeomStep)
 public:
  StairsTriserSymbolGStep() { setReuseLevel(2); }

  GeomStepType getGStepType() const override { return GeomStepType::SolidBase; }
  void getParents(Arr<Atom>& parents) const override;
  Err regen(Element* element) override;
  void fieldsReplaced() override { m_kept.forget(); }

 private:
  Err regenTriserSymbolGeometry(StairsRunAndLanding& component);

  KeptSolid<TreadRecord> m_kept;
  bool m_keptIsJoined = false;
  LostParts m_lost;
};
