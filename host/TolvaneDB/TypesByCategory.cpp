/*
 * Keeps a lazily filled index from category to element types: change notices only queue ids, and
 * the next search asks those again before it answers.
 */
#include "TolvaneDB/TypesByCategory.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ElementType.h"
#include "TolvaneDB/Islands.h"

void TypesByCategory::onChanged(ElementId id) {
  if (m_isFilled && (m_categoryOf.contains(id) || m_document.get<ElementType>(id))) m_changed.insert(id);
}

std::vector<ElementId> TypesByCategory::find(ElementId category) {
  const Islands::Pause pause(m_document);
  if (!std::exchange(m_isFilled, true))
    for (ElementId id : m_document.idsOf(ElementType::s_GetARunTimeClass())) ask(id);
  for (ElementId id : std::exchange(m_changed, {})) ask(id);
  const std::set<ElementId>& types = m_typesOf[category];
  return {types.begin(), types.end()};
}

void TypesByCategory::ask(ElementId id) {
  // The old entry goes first, so a type that was deleted or changed its category does not stay
  // under the former one.
  if (const auto old = m_categoryOf.extract(id)) m_typesOf[old.mapped()].erase(id);
  if (const auto* type = m_document.get<ElementType>(id))
    m_typesOf[m_categoryOf[id] = type->getCategoryId()].insert(id);
}
