/*
 * Keeps the geometry steps of an element in order of adding and finds them by number, type or
 * class. The list gives each step its number, its element and the shared id counter, and tells the
 * document's regeneration when steps come or go. A list without an owner, or whose owner is in no
 * document, changes silently. The solid steps among them can be asked for their first and last.
 */
#include "TolvaneDB/GeomStep.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/DebugLog.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"

RUNTIME_CLASS_IMPL(GeomStep, 1, makeADDEntry("m_number", &Self::m_number))
RUNTIME_CLASS_IMPL(GeomStepList, 1, makeADDEntry("m_steps", &Self::m_steps),
                   makeADDEntry("m_nextNumber", &Self::m_nextNumber), makeADDEntry("m_idCounter", &Self::m_idCounter),
                   afterLoad(+[](Self& list) {
                     // Numbers must rise strictly from 1 and the next one must lie above them all,
                     // or addGStep could give a number twice. Steps 1 and 3 with next number 4
                     // load; with next number 3 they throw.
                     int last = 0;
                     for (const Owner<GeomStep>& step : list.m_steps) {
                       if (step->getNumber() <= last) throwCorruptData("wrong numbers of geometry steps");
                       last = step->getNumber();
                     }
                     if (list.m_nextNumber <= last) throwCorruptData("a wrong next number of a geometry step");
                   }))

Element* GeomStep::getOtherElement(ElementId id) const { return m_element ? m_element->getOtherElement(id) : nullptr; }

Err GeomStep::regen(Element*) { return ErrCode::ok; }

bool GeomStep::isSolidStep() const {
  const GeomStepType type = getGStepType();
  return type == GeomStepType::SolidBase || type == GeomStepType::CutByFiller || type == GeomStepType::TrimByPlane;
}

int GeomStepList::addGStep(Owner<GeomStep> step) {
  // Number, element and counter are set before the step is announced, so regeneration sees it
  // complete.
  step->m_number = m_nextNumber++;
  step->m_element = m_owner;
  step->setIdCounter(&m_idCounter);
  m_steps.append(std::move(step));
  if (ADocument* document = m_owner ? m_owner->getDocument() : nullptr)
    document->regeneration().onGeomStepAdded(*m_steps.back());
  return m_steps.back()->m_number;
}

bool GeomStepList::removeGStep(int number) {
  // The counter stays as it is, so the number is not given out again. The step is destroyed here,
  // which is why the notice below names only the element.
  if (std::erase_if(m_steps, [&](const Owner<GeomStep>& step) { return step->m_number == number; }) == 0) return false;
  if (ADocument* document = m_owner ? m_owner->getDocument() : nullptr)
    document->regeneration().onGeomStepRemoved(*m_owner);
  return true;
}

const GeomStep* GeomStepList::findGStep(int number) const {
  for (const auto& step : m_steps)
    if (step->m_number == number) return step.get();
  return nullptr;
}
GeomStep* GeomStepList::findGStep(int number) { return const_cast<GeomStep*>(std::as_const(*this).findGStep(number)); }

Arr<const GeomStep*> GeomStepList::getGList(GeomStepType type) const {
  Arr<const GeomStep*> found;
  for (const auto& step : m_steps)
    if (step->getGStepType() == type) found.append(step.get());
  return found;
}
Arr<GeomStep*> GeomStepList::getGList(GeomStepType type) {
  Arr<GeomStep*> found;
  for (auto& step : m_steps)
    if (step->getGStepType() == type) found.append(step.get());
  return found;
}

GeomStep* GeomStepList::findByClass(const ARuntimeClass* record) {
  GeomStep* found = nullptr;
  for (auto& step : m_steps) {
    if (!step->isKindOf(record)) continue;
    // The search goes on after the first hit only to notice a second one; the first is still the
    // answer.
    if (found) {
      dbgWarn(__FILE__, __LINE__,
              AString::format("Unexpected: More than one GeomStep of Type %s", record->getClassName()));
      break;
    }
    found = step.get();
  }
  return found;
}

int GeomStepList::firstBRepGStep() const {
  // A solid base wins even when another solid step stands before it in the list.
  for (const auto& step : m_steps)
    if (step->getGStepType() == GeomStepType::SolidBase) return step->m_number;
  for (const auto& step : m_steps)
    if (step->isSolidStep()) return step->m_number;
  return -1;
}

// Takes the last step of the highest solid type up to the given one; a step of a lower type than
// the one already found is skipped. With steps 1, 2, 3 of the types SolidBase, TrimByPlane,
// CutByFiller, the limit TrimByPlane gives 2 and the limit CutByFiller gives 3.
int GeomStepList::lastBRepGStepFromType(GeomStepType type) const {
  int last = -1;
  GeomStepType lastType = GeomStepType::SolidBase;
  for (const auto& step : m_steps) {
    if (!step->isSolidStep() || step->getGStepType() > type || step->getGStepType() < lastType) continue;
    last = step->m_number;
    lastType = step->getGStepType();
  }
  return last;
}
// TrimByPlane is the highest solid type, so this limit shuts none out.
int GeomStepList::lastBRepGStep() const { return lastBRepGStepFromType(GeomStepType::TrimByPlane); }
