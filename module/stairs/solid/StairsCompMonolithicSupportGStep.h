#pragma once
#include "TolvaneDB/GeomStep.h"
#include "stairs/solid/Cutter.h"
#include "stairs/solid/SolidDiagnosis.h"

class FailureDefinitionId;
class StairsLanding;
class StairsRun;
class StairsRunAndLanding;

// Builds the filler of a run or landing, the mass under its treads, and keeps it for the supports. Of a monolithic
// component it also makes the solid: the filler down to the underside, with tabs and notches. What goes wrong is
// posted; it always answers 0.
class StairsCompMonolithicSupportGStep : public GeomStep {
  RUNTIME_CLASS(StairsCompMonolithicSupportGStep, GeomStep)
 public:
  StairsCompMonolithicSupportGStep() { setReuseLevel(2); }

  // Without materials; null before the first build.
  const Geometry* getFillerGeom() const;
  // Tags the solid of a monolithic run by the run's place in its stairs.
  void setMonolithicGeometryTag(Element* element);

  GeomStepType getGStepType() const override { return GeomStepType::SolidBase; }
  void getParents(Arr<Atom>& parents) const override;
  Err regen(Element* element) override;
  void fieldsReplaced() override;

 private:
  // A more precise failure may replace the given one.
  Err regenMonolithicGeometry(StairsRunAndLanding& component, FailureDefinitionId& failure);
  Err createFillerGeom(StairsRunAndLanding& component, Geometry& filler, FailureDefinitionId& failure);
  void storeFiller(const Geometry& filler);

  // The blocks of a component without a body stay side by side until a support asks for them, which few do.
  Owner<Geometry> m_oFillerGeom;
  mutable Owner<Geometry> m_unitedFiller;
  KeptSolid<FillerRecord> m_kept;
  bool m_keptIsUnited = false;
  KeptBody m_keptBody;
  LostParts m_lost;
};
