#pragma once
#include "TolvaneDB/GeomStep.h"

class RegenStep;

// The runs and landings of a stairs as one object.

// Gives a stairs that asks for it the bodies of all its components as its own solid, by which it cuts floors.
class StairsCopyGeomGStep : public GeomStep {
  RUNTIME_CLASS(StairsCopyGeomGStep, GeomStep)
 public:
  static void addToStairs(Element* element);
  static const StairsCopyGeomGStep* findOnElement(const Element* element);  // null unless there is exactly one

  GeomStepType getGStepType() const override { return GeomStepType::SolidBase; }
  void getParents(Arr<Atom>& parents) const override;
  Err regen(Element* element) override;
};
inline bool hasStairsCopyGeomGStep(const Element* element) { return StairsCopyGeomGStep::findOnElement(element); }

// Keeps the clean pairs between the components of a stairs in line with its construction method: those of a stairs that
// is cast in place show no faces where they meet.
Owner<RegenStep> createStairsHideSharedRegenGStep(ElementId stairsId);

// The existing elements with which the element has clean pairs, the latest first.
Arr<ElementId> getStairsCleanPairPartners(const Element& element);
// Appends (i, j) for each clean pair that the run, landing or symbol at position i has with the element at position j.
void findCleanPairIndexPairs(const Element* any, const Arr<ElementId>& ids, Arr<std::pair<int, int>>* pairs);
// Lets the faces of two solids that lie on one surface be drawn as one. The generator, if any, becomes that of the
// first.
Err convertCoincidentFaceSegmentsToEdges(GeomGenerator* generator, Geometry& a, Geometry& b);
