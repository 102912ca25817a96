#pragma once
#include "TolvaneDB/GeomStep.h"

// Finds the risers of joined runs on the landing's boundary. Owns the tags of the split boundary's curves.
class StairsLandingRiserRecognitionGStep : public GeomStep {
  RUNTIME_CLASS(StairsLandingRiserRecognitionGStep, GeomStep)
 public:
  GeomStepType getGStepType() const override { return GeomStepType::SolidBase; }
  void getParents(Arr<Atom>& parents) const override;
  Err regen(Element* element) override;
};
