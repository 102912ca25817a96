#pragma once
#include "TolvaneDB/GeomStep.h"

// A step of an element that rests on one other element, and goes when that one does.
class PairBaseGStep : public GeomStep {
  RUNTIME_CLASS(PairBaseGStep, GeomStep)
 public:
  explicit PairBaseGStep(ElementId withId = invalidElementId) : m_withId(withId) {}
  ElementId getWithId() const { return m_withId; }

  void addDeletionParentsGStep(const DeletionParentsArgs&, ElementIdSet*, ElementIdSet* weak) const override;
  bool goesWith(const ElementIdPredicate& isDeleted) const override { return isDeleted(m_withId); }

 private:
  ElementId m_withId;
};

// Says that the faces which its element shares with the other one are not drawn. The solids stay as they are.
class CleanPairGStep : public PairBaseGStep {
  RUNTIME_CLASS(CleanPairGStep, PairBaseGStep)
 public:
  using PairBaseGStep::PairBaseGStep;
  GeomStepType getGStepType() const override { return GeomStepType::CleanPair; }

  // Of this element alone. Neither changes anything when the pair is already as asked.
  static void addCleanPairStep(Element* element, ElementId withId, bool = false, bool = false);
  static void removeCleanPairStep(Element* element, ElementId withId, bool = false, bool = false);
  static const CleanPairGStep* findCleanPairStep(const Element* element, ElementId withId);
  // Appends them in order of adding; false when there are none.
  static bool getAllCleanPairSteps(const Element* element, Arr<const CleanPairGStep*>& steps);
};
