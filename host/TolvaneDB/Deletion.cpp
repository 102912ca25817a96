#include "TolvaneDB/Deletion.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/GroupHelper.h"

namespace {

// Which elements name an id, read once for one deletion.
struct Dependents {
  std::multimap<ElementId, ElementId> strong, weak;             // named id -> element that names it
  std::multimap<ElementId, std::pair<ElementId, int>> grouped;  // named id -> element and number of its set
  std::map<std::pair<ElementId, int>, int> stillNeeded;         // losses until the element dies

  explicit Dependents(const ADocument& document) {
    const DeletionParentsArgs args;
    for (const auto& [id, element] : document.elements()) {
      ElementIdSet strongIds, weakIds;
      DependencySets sets;
      element->addDeletionParents(args, &strongIds, &sets, &weakIds);
      for (ElementId named : strongIds) strong.emplace(named, id);
      for (ElementId named : weakIds) weak.emplace(named, id);
      for (int i = 0; i < sets.count(); ++i) {
        const DependencySet& set = sets[static_cast<std::size_t>(i)];
        if (set.count <= 0) continue;
        stillNeeded[{id, i}] = set.count;
        for (ElementId named : set.ids) grouped.emplace(named, std::pair(id, i));
      }
    }
  }
};

std::set<ElementId> closure(const ADocument& document, Dependents& dependents, const ElementIdSet& ids) {
  std::set<ElementId> dying;
  std::vector<ElementId> open;
  const auto join = [&](ElementId id) {
    if (document.getElement(id) && dying.insert(id).second) open.push_back(id);
  };
  for (ElementId id : ids) join(id);
  while (!open.empty()) {
    const ElementId id = open.back();
    open.pop_back();
    for (auto [at, end] = dependents.strong.equal_range(id); at != end; ++at) join(at->second);
    for (auto [at, end] = dependents.grouped.equal_range(id); at != end; ++at)
      if (--dependents.stillNeeded[at->second] == 0) join(at->second.first);
  }
  return dying;
}

}  // namespace

void deleteElements(ADocument& document, const ElementIdSet& ids, const std::function<void(ElementId)>& remove) {
  if (std::none_of(ids.begin(), ids.end(), [&](ElementId id) { return document.getElement(id); })) return;
  Dependents dependents(document);
  const std::set<ElementId> dying = closure(document, dependents, ids);
  const ElementIdPredicate isDeleted = [&](ElementId id) { return dying.contains(id); };

  // Survivors are told before anything vanishes, so that they can still look at what dies.
  std::set<ElementId> told;
  for (ElementId id : dying)
    for (auto [at, end] = dependents.weak.equal_range(id); at != end; ++at)
      if (!dying.contains(at->second)) told.insert(at->second);
  for (ElementId id : told)
    if (Element* element = document.getElement(id)) element->updateForDeletion(nullptr, isDeleted, &document);

  std::set<ElementId> groups;
  for (ElementId id : dying)
    for (const auto& cell : document.getElement(id)->getCells())
      if (const auto* membership = as<GroupMembership>(cell.get()); membership && !isDeleted(membership->getGroupId()))
        groups.insert(membership->getGroupId());

  for (ElementId id : dying) remove(id);

  for (ElementId id : groups) {
    Element* group = document.getElement(id);
    if (!group) continue;
    if (GroupHelper* helper = group->getGroupHelperForWrite()) helper->makeConsistent(&document);
    document.markAtomTouched(AtomKind::groupMembers, id);
  }
}
