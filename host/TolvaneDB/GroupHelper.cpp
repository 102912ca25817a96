#include "TolvaneDB/GroupHelper.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"

RUNTIME_CLASS_IMPL(GroupMembership, 1, makeADDEntry("m_groupId", &Self::m_groupId))
RUNTIME_CLASS_IMPL(GroupMember, 1, makeADDEntry("id", &Self::id), makeADDEntry("index", &Self::index))
RUNTIME_CLASS_IMPL(GroupHelper, 1, makeADDEntry("m_members", &Self::m_members),
                   makeADDEntry("m_nextIndex", &Self::m_nextIndex))

void GroupMembership::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets*,
                                         ElementIdSet*) const {
  if (strong && isTotalParent(args)) strong->insert(m_groupId);
}

int GroupHelper::getMemberIndex(ElementId id) const {
  for (const GroupMember& member : m_members)
    if (member.id == id) return member.index;
  return -1;
}

ElementId GroupHelper::getMemberIdFromIndex(int index) const {
  for (const GroupMember& member : m_members)
    if (member.index == index) return member.id;
  return invalidElementId;
}

void GroupHelper::appendMemberIds(Arr<ElementId>& ids) const {
  for (const GroupMember& member : m_members) ids.append(member.id);
}

Owner<GroupMembership> GroupHelper::createMembership(ElementId groupId) const {
  return makeOwner<GroupMembership>(groupId);
}

bool GroupHelper::addMembers(ADocument* document, const ElementIdSet& ids) {
  bool allThere = true;
  ElementIdSet added;
  for (ElementId id : ids) {
    if (isAMember(id)) continue;
    Element* element = document->getElement(id);
    if (!element) {
      allThere = false;
      continue;
    }
    preTouchElement();
    m_members.append(GroupMember{id, m_nextIndex++});
    element->addCell(createMembership(getElement_()->getId()));
    added.insert(id);
  }
  if (!added.empty()) onMembersAddition(document, added);
  return allThere;
}

crs::Map<ElementId, bool> GroupHelper::removeMembers(ADocument* document, const ElementIdSet& ids) {
  crs::Map<ElementId, bool> result;
  ElementIdSet removed;
  for (ElementId id : ids) {
    const bool isMember = isAMember(id);
    result[id] = isMember;
    if (!isMember) continue;
    preTouchElement();
    std::erase_if(m_members, [&](const GroupMember& member) { return member.id == id; });
    if (Element* element = document->getElement(id))
      element->removeCell(createMembership(getElement_()->getId())->getUniqueCellClassVirtual());
    removed.insert(id);
  }
  if (!removed.empty()) onMembersRemoval(document, removed);
  return result;
}

Err GroupHelper::makeConsistent(ADocument* document) {
  const auto isGone = [&](const GroupMember& member) { return !document->getElement(member.id); };
  if (std::any_of(m_members.begin(), m_members.end(), isGone)) {
    preTouchElement();
    std::erase_if(m_members, isGone);
  }
  return ErrCode::ok;
}
