#include "stairs/element/StairsElementGroupHelper.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "frame/AtomKinds.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElementMembership.h"
#include "stairs/support/StairsSupport.h"

RUNTIME_CLASS_IMPL(StairsElementGroupHelper, 1, makeADDEntry("m_runAndLandings", &Self::m_runAndLandings),
                   makeADDEntry("m_supports", &Self::m_supports))

Owner<GroupMembership> StairsElementGroupHelper::createMembership(ElementId groupId) const {
  return makeOwner<StairsElementMembership>(groupId);
}

ElementIdSet* StairsElementGroupHelper::setFor(const Element* member) {
  if (as<StairsRunAndLanding>(member)) return &m_runAndLandings;
  return as<StairsSupport>(member) ? &m_supports : nullptr;
}

bool StairsElementGroupHelper::holdsComponentsOnly() const {
  const auto hold = [&]<class Component>(const ElementIdSet& ids, const Component*) {
    return std::ranges::all_of(ids, [&](ElementId id) {
      const Element* member = getElement_()->getOtherElement(id);
      return !member || as<Component>(member);
    });
  };
  return hold(m_runAndLandings, static_cast<StairsRunAndLanding*>(nullptr)) &&
         hold(m_supports, static_cast<StairsSupport*>(nullptr));
}

void StairsElementGroupHelper::onMembersAddition(ADocument* document, const ElementIdSet& ids) {
  for (ElementId id : ids) {
    Element* member = document->getElement(id);
    ElementIdSet* components = setFor(member);
    if (!components || components->contains(id)) continue;
    preTouchElement();
    markAtomTouched(AtomKind::groupMembers);
    components->insert(id);
    member->markAtomTouched(StairsComponentAtom::phases);
  }
}

void StairsElementGroupHelper::onMembersRemoval(ADocument* document, const ElementIdSet& ids) {
  for (ElementId id : ids) {
    ElementIdSet* components = setFor(document->getElement(id));
    if (!components || !components->contains(id)) continue;
    preTouchElement();
    markAtomTouched(AtomKind::groupMembers);
    components->erase(id);
  }
}

void StairsElementGroupHelper::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong,
                                                  DependencySets* sets, ElementIdSet* weak) const {
  if (weak)
    for (const ElementIdSet* components : {&m_runAndLandings, &m_supports})
      for (ElementId id : *components) weak->insert(id);
  GroupHelper::addDeletionParents(args, strong, sets, weak);
}

void StairsElementGroupHelper::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                                 ADocument* document) {
  for (ElementIdSet* components : {&m_runAndLandings, &m_supports})
    for (int i = components->count(); i-- > 0;) {
      if (!isDeleted((*components)[i])) continue;
      preTouchElement();
      components->removeAt(i);
    }
  GroupHelper::updateForDeletion(args, isDeleted, document);
}
