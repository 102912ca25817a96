#pragma once
#include "Drumvel/VWall.h"
#include "TolvaneDB/GeomStep.h"
#include "railing/element/BaseRailing.h"

// Classes that only documents of old releases hold. None adds data.

class StairsRailing : public BaseRailing {
  RUNTIME_CLASS(StairsRailing, BaseRailing)
 public:
  StairsRailing() = default;
  StairsRailing(ADocument* document, ElementId hostId, ElementId sketchId, ElementId typeId)
      : BaseRailing(document, hostId, sketchId, invalidElementId, typeId) {}
};

class FloorRailing : public BaseRailing {
  RUNTIME_CLASS(FloorRailing, BaseRailing)
 public:
  FloorRailing() = default;
  FloorRailing(ADocument* document, ElementId hostId, ElementId sketchId, ElementId typeId)
      : BaseRailing(document, hostId, sketchId, invalidElementId, typeId) {}
};

// From the time when a railing was a kind of wall.
class Railing : public VWall {
  RUNTIME_CLASS(Railing, VWall)
 public:
  double getLength_() const override { return 0; }
};

// Of a railing that held its solids itself.
class BaseRailingBaseGStep : public GeomStep {
  RUNTIME_CLASS(BaseRailingBaseGStep, GeomStep)
 public:
  GeomStepType getGStepType() const override { return GeomStepType::SolidBase; }
  void getParents(Arr<Atom>& parents) const override;
  Err regen(Element*) override { return ErrCode::ok; }
};

// A class that documents name; nothing makes an object of it.
class StairsRailingBaseGStep : public BaseRailingBaseGStep {
  RUNTIME_CLASS(StairsRailingBaseGStep, BaseRailingBaseGStep)
 public:
  StairsRailingBaseGStep() = delete;
};
