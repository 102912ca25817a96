#include "TolvaneDB/Dependents.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/Islands.h"

void Dependents::onChanged(ElementId id) {
  if (!m_mentioned.empty()) m_changed.insert(id);
}

std::vector<ElementId> Dependents::findCandidates(ElementId id) {
  update();
  std::vector<ElementId> candidates;
  for (auto at = m_mentions.lower_bound({id, ElementId(0)}); at != m_mentions.end() && at->first == id; ++at)
    candidates.push_back(at->second);
  return candidates;
}

void Dependents::update() {
  const Islands::Pause pause(m_document);
  if (m_mentioned.empty()) {
    for (const auto& [id, element] : m_document.elements()) ask(id);
    return;
  }
  const std::set<ElementId> changed = std::exchange(m_changed, {});
  std::set<ElementId> toAsk = changed;
  for (ElementId id : changed)
    for (ElementId other : findCandidates(id)) toAsk.insert(other);
  for (ElementId id : toAsk) ask(id);
}

void Dependents::ask(ElementId id) {
  if (const auto old = m_mentioned.find(id); old != m_mentioned.end()) {
    for (ElementId mentioned : old->second) m_mentions.erase({mentioned, id});
    m_mentioned.erase(old);
  }
  const Element* element = m_document.getElement(id);
  if (!element) return;

  struct Lookups {
    ADocument& document;
    Arr<ElementId> ids;
    explicit Lookups(ADocument& document) : document(document) { document.m_lookups = &ids; }
    ~Lookups() { document.m_lookups = nullptr; }
  };
  ElementIdSet strong, weak;
  DependencySets sets;
  std::vector<ElementId>& mentioned = m_mentioned[id];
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
  mentioned.erase(mentioned.begin(), std::ranges::lower_bound(mentioned, ElementId(0)));  // those that name nothing
  for (ElementId other : mentioned) m_mentions.emplace(other, id);
}
