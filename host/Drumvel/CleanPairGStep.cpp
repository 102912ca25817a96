/*
 * Marks pairs of elements with geometry steps: the step sits in one element and names the other by
 * id. Adding and removing both look the pair up with findCleanPairStep first, so adding a pair
 * twice or removing one that is not there leaves the element untouched.
 */
#include "Drumvel/CleanPairGStep.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/Element.h"

RUNTIME_CLASS_IMPL(PairBaseGStep, 1, makeADDEntry("m_withId", &Self::m_withId))
RUNTIME_CLASS_IMPL(CleanPairGStep, 0)

void PairBaseGStep::addDeletionParentsGStep(const DeletionParentsArgs&, ElementIdSet*, ElementIdSet* weak) const {
  // Weak, because the loss of the other element costs this step, through goesWith, and not the
  // element that holds it.
  if (weak) weak->insert(m_withId);
}

bool CleanPairGStep::getAllCleanPairSteps(const Element* element, Arr<const CleanPairGStep*>& steps) {
  const std::size_t before = steps.size();
  if (element)
    for (const Owner<GeomStep>& step : element->getGeomSteps().all())
      if (const auto* pair = as<CleanPairGStep>(step.get())) steps.append(pair);
  // Measured against the size on entry, as the caller's array may already hold steps.
  return steps.size() > before;
}

const CleanPairGStep* CleanPairGStep::findCleanPairStep(const Element* element, ElementId withId) {
  Arr<const CleanPairGStep*> steps;
  getAllCleanPairSteps(element, steps);
  const auto found = std::ranges::find(steps, withId, &PairBaseGStep::getWithId);
  return found == steps.end() ? nullptr : *found;
}

void CleanPairGStep::addCleanPairStep(Element* element, ElementId withId, bool, bool) {
  if (element && withId.isValid() && !findCleanPairStep(element, withId))
    element->getGeomStepsForWrite().addGStep(makeOwner<CleanPairGStep>(withId));
}

void CleanPairGStep::removeCleanPairStep(Element* element, ElementId withId, bool, bool) {
  const CleanPairGStep* step = findCleanPairStep(element, withId);
  if (!step) return;
  const int number = step->getNumber();
  element->getGeomStepsForWrite().removeGStep(number);
}
