#pragma once
#include "TolvaneDB/GeomStep.h"

class CurveLoop;
class StairsElement;
class StairsRun;

// Makes the outline of a stairs in plan and the paths of its railings, from its runs and landings. The stairs keeps
// them. While it is open in the edit mode they stay as they were.
class StairsElementRefGStep : public GeomStep {
  RUNTIME_CLASS(StairsElementRefGStep, GeomStep)
 public:
  void getParents(Arr<Atom>& parents) const override;
  Err regen(Element* element) override;
  void getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const override;

  StairsElement* getStairsElement() const;  // null after a debug warning
  // Before the run is flipped: what is its left side will be its right one and lead the other way, and keeps its ids in
  // the paths of railings.
  void exchangeSides(const StairsRun& run);

 private:
  bool assignComponentCurveIds(const StairsElement& stairs, int kind, OwnerArr<CurveLoop>& loops,
                               const Arr<Arr<ElementId>>& hosts);
};
