#pragma once
#include "TolvaneDB/GeomStep.h"

// The steps that make the curves along which stringers and carriages run, and name them, so that a support finds its
// curve again. The component keeps the curves. A failure is posted with the component; the answer is always success.

// Along the left and the right side of a run.
class StairsRunSupportPathGStep : public GeomStep {
  RUNTIME_CLASS(StairsRunSupportPathGStep, GeomStep)
 public:
  // The run is about to be walked the other way: each curve keeps its place, and its id.
  void exchangeSides();
  void getParents(Arr<Atom>& parents) const override;
  Err regen(Element* element) override;
  void getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const override;
};

// Between the sides of a run, as many as the stairs type asks for. The run's cell makes them from the paths at the
// sides.
class StairsRunIntermediateSupportPathGStep : public GeomStep {
  RUNTIME_CLASS(StairsRunIntermediateSupportPathGStep, GeomStep)
 public:
  void exchangeSides();  // as above
  void getParents(Arr<Atom>& parents) const override;
  Err regen(Element* element) override;
  void getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const override;
};

// Along the edges of a landing where no run meets it.
class StairsLandingSupportPathGStep : public GeomStep {
  RUNTIME_CLASS(StairsLandingSupportPathGStep, GeomStep)
 public:
  void getParents(Arr<Atom>& parents) const override;
  Err regen(Element* element) override;
  void getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const override;
};
