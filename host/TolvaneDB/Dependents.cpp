/*
 * Keeps who mentions whom in two maps that mirror each other, one by the element that was asked
 * and one by the mentioned id. Changes are only noted; the next search brings both maps up to date
 * before it answers.
 */
#include "TolvaneDB/Dependents.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/Islands.h"

void Dependents::onChanged(ElementId id) {
  // Before the first search nothing is noted, because that search asks every element anyway.
  if (!m_mentioned.empty()) m_changed.insert(id);
}

std::vector<ElementId> Dependents::findCandidates(ElementId id) {
  update();
  const auto found = m_mentions.find(id.asInteger64());
  return found == m_mentions.end() ? std::vector<ElementId>() : std::vector(found->second.begin(), found->second.end());
}

void Dependents::update() {
  const Islands::Pause pause(m_document);
  if (m_mentioned.empty()) {
    for (const auto& [id, element] : m_document.elements()) ask(id);
    return;
  }
  // Emptied before findCandidates is called below, which runs update again: the inner call then
  // finds nothing changed, and the recursion ends.
  const std::set<ElementId> changed = std::exchange(m_changed, {});
  std::set<ElementId> toAsk = changed;
  for (ElementId id : changed)
    for (ElementId other : findCandidates(id)) toAsk.insert(other);
  for (ElementId id : toAsk) ask(id);
}

void Dependents::ask(ElementId id) {
  if (const auto old = m_mentioned.find(id.asInteger64()); old != m_mentioned.end()) {
    for (ElementId mentioned : old->second) {
      const auto mentions = m_mentions.find(mentioned.asInteger64());
      mentions->second.erase(id);
      if (mentions->second.empty()) m_mentions.erase(mentions);
    }
    m_mentioned.erase(old);
  }
  const Element* element = m_document.getElement(id);
  if (!element) return;

  struct Lookups {
    ADocument& document;
    Arr<ElementId> ids;
    // Ids that the element looks up while it answers land in this list; the destructor detaches it
    // again even if the answer throws.
    explicit Lookups(ADocument& document) : document(document) { document.m_lookups = &ids; }
    ~Lookups() { document.m_lookups = nullptr; }
  };
  ElementIdSet strong, weak;
  DependencySets sets;
  std::vector<ElementId>& mentioned = m_mentioned[id.asInteger64()];
  {
    Lookups lookups(m_document);
    element->addDeletionParents(DeletionParentsArgs(), &strong, &sets, &weak);
    mentioned = std::move(lookups.ids);
  }
  mentioned.insert(mentioned.end(), strong.begin(), strong.end());
  mentioned.insert(mentioned.end(), weak.begin(), weak.end());
  for (const DependencySet& set : sets) mentioned.insert(mentioned.end(), set.ids.begin(), set.ids.end());
  std::ranges::sort(mentioned);
  mentioned.erase(std::ranges::unique(mentioned).begin(), mentioned.end());
  // After the sorting the negative ids stand in front.
  mentioned.erase(mentioned.begin(), std::ranges::lower_bound(mentioned, ElementId(0)));  // those that name nothing
  for (ElementId other : mentioned) m_mentions[other.asInteger64()].insert(id);
}
