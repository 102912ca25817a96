#pragma once
#include "TolvaneDB/GeomStep.h"

class StairsLanding;

// Makes the reference geometry of a landing: the ids of its edges and its path, the top face and, for an automatic
// landing, the faces along its free edges and the lines by which it is dragged. The landing and its cell keep them.
class StairsLandingRefGStep : public GeomStep {
  RUNTIME_CLASS(StairsLandingRefGStep, GeomStep)
 public:
  void getParents(Arr<Atom>& parents) const override;
  // What cannot be made is left out, with a debug warning; the answer is always success.
  Err regen(Element* element) override;
  void getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const override;

  // Short lines across the walking path, where the landing meets the run below and the run above. Success, with nothing
  // done, for a landing that has no such lines; likewise the other one.
  static Err addPrevNextDragHandleLines(StairsLanding* landing, GeomStep* step);
  // On the edge of a landing around three sides that lies towards the runs (0), or on the far edge (1).
  static Err addUShapeMiddleDragLine(StairsLanding* landing, int outer, GeomStep* step);

 private:
  void updateBoundary(StairsLanding& landing);
  bool updateSideFaces(StairsLanding& landing);
  bool updatePath(StairsLanding& landing);
};
