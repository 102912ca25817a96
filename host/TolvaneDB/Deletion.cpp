#include "TolvaneDB/Deletion.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/Dependents.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/GroupHelper.h"

namespace {

// What an element named when it was asked, once for a deletion.
struct Dependence {
  ElementIdSet strong, weak;
  DependencySets sets;

  explicit Dependence(const Element& element) {
    element.addDeletionParents(DeletionParentsArgs(), &strong, &sets, &weak);
  }
  // Whether the element dies when this one does, after those that were told before.
  bool diesWith(ElementId id) {
    bool dies = strong.contains(id);
    for (DependencySet& set : sets)
      if (set.ids.contains(id) && --set.count == 0) dies = true;
    return dies;
  }
};

struct Deletion {
  std::set<ElementId> dying, told;

  Deletion(const ADocument& document, const ElementIdSet& ids) {
    std::map<ElementId, Dependence> asked;
    std::vector<ElementId> open;
    const auto join = [&](ElementId id) {
      if (document.getElement(id) && dying.insert(id).second) open.push_back(id);
    };
    for (ElementId id : ids) join(id);
    while (!open.empty()) {
      const ElementId id = open.back();
      open.pop_back();
      for (ElementId other : document.dependents().findCandidates(id)) {
        if (dying.contains(other)) continue;
        Dependence& dependence = asked.try_emplace(other, *document.getElement(other)).first->second;
        if (dependence.weak.contains(id)) told.insert(other);
        if (dependence.diesWith(id)) join(other);
      }
    }
    std::erase_if(told, [&](ElementId id) { return dying.contains(id); });
  }
};

}  // namespace

void deleteElements(ADocument& document, const ElementIdSet& ids, const std::function<void(ElementId)>& remove) {
  const auto [dying, told] = Deletion(document, ids);
  if (dying.empty()) return;
  const ElementIdPredicate isDeleted = [&dying = dying](ElementId id) { return dying.contains(id); };

  // Survivors are told before anything vanishes, so that they can still look at what dies.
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
