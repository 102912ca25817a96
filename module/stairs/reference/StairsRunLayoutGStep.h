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
  // The kinds of its curves and points, as their histories tell them.
  enum Kind {
    RunPath2D,
    RunPath3D,
    Boundary2D,
    Boundary3D,
    Riser,
    Nosing,
    StartRiser,
    EndRiser,
    PathEnd,
    SnappingLine,
    Quarter2D = 13,
    Quarter3D,
    LeftSupport,
    RightSupport
  };

  void getParents(Arr<Atom>& parents) const override;
  // Problems are posted or warned of; the answer is always success.
  Err regen(Element* element) override;
  void getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const override;

  // The outer edges of the side supports, from the boundaries in plan as the run has them.
  void updateSupportExteriorRefCurves();

 private:
  static constexpr int left = 0, right = 1;

  StairsRun* getRun() const;  // null after a debug warning
  void updateRunPath(StairsRun& run);
  void updateBoundaries(StairsRun& run);
  Owner<CurveLoop> generateSupportExterior2D(const StairsRun& run, int side);
  OwnerArr<CurveLoop> generateRiserOrNosingLoops(const StairsRun& run, Kind kind);
  void updateQuarterLines(StairsRun& run, int side);
  Err updateWinderSnappingLine(StairsRun& run);
  void updateStartAndEndRisers2D(StairsRun& run);
  void updateLocationPathEndPoints(StairsRun& run);
};
