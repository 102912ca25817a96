#pragma once
#include "TolvaneDB/GeomStep.h"

class CurveLoop;
class GCurve;
class StairsRun;

// Makes the reference curves of a run from its layout: walking path, boundaries, quarter lines, nosings and risers, in
// plan (at the bottom of the run) and in space. Dimensions, snapping, supports and railings hold on to them. The run
// keeps the curves.
class StairsRunLayoutGStep : public GeomStep {
  RUNTIME_CLASS(StairsRunLayoutGStep, GeomStep)
 public:
  void getParents(Arr<Atom>& parents) const override;
  // Problems are posted or warned of; the answer is always success.
  Err regen(Element* element) override;
  void getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const override;

  // The outer edges of the side supports, from the boundaries in plan as the run has them.
  void updateSupportExteriorRefCurves();

 private:
  enum class Form { Plan, Space };
  enum class RiserLine { Nosing, Riser };
  static constexpr int left = 0, right = 1;

  StairsRun* getRun() const;  // null after a debug warning
  void updateBoundaries(StairsRun& run, Form form);
  Owner<CurveLoop> generateRunPath(const StairsRun& run, Form form);
  Owner<CurveLoop> generateSupportExterior2D(const StairsRun& run, int side);
  OwnerArr<CurveLoop> generateRiserOrNosingLoops(const StairsRun& run, RiserLine line);
  Owner<CurveLoop> generateQuarterLine(const StairsRun& run, Form form, int side);
  Err updateWinderSnappingLine(StairsRun& run);
  void updateStartAndEndRisers2D(StairsRun& run);
  void updateLocationPathEndPoints(StairsRun& run);
};
