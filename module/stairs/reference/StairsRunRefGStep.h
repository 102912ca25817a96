#pragma once
#include "Orbisk/Surface.h"
#include "TolvaneDB/GeomStep.h"

class StairsRun;

// Makes the faces of a run to which dimensions and alignments refer: the top of each tread, the outline in plan, and
// sheets through the ends, the sides, the middle, the bottom and the top of the run. The run keeps the faces.
class StairsRunRefGStep : public GeomStep {
  RUNTIME_CLASS(StairsRunRefGStep, GeomStep)
 public:
  void getParents(Arr<Atom>& parents) const override;
  // What cannot be made is left out, with a debug warning; the answer is always success.
  Err regen(Element* element) override;
  void getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const override;

 private:
  void generateTreadTopFaces(StairsRun& run);
  void generateRefFaces(StairsRun& run);
  bool addEndFaces(StairsRun& run);
  bool addSideFaces(StairsRun& run, const CurveLoop& boundary, bool left);
  void addCenterFaces(StairsRun& run);

  Owner<GCurve> m_oLineForSnapping;  // only stored
};
