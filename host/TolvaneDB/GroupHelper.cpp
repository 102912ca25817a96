/*
 * Keeps the members of a group on both sides: the helper lists ids with their indices, and each
 * member element carries a membership cell that names the group. Adding and removing change the
 * two together and then call a hook once for the whole batch. An index stays with its member while
 * it belongs to the group, and the list stays sorted by index, which the search for a free one
 * relies on.
 */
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
  // The group becomes a strong parent only where the caller asks for strong ones and isTotalParent
  // agrees.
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

void GroupHelper::append(ElementId id) {
  if (m_nextIndex <= maxSingleIndex) {
    m_members.append(GroupMember{id, m_nextIndex++});
    return;
  }
  // Once the counter has passed the limit, the smallest free index is used. With 1, 2, 4 taken,
  // the walk stops at 4 with index 3 and inserts before it, which keeps the order.
  int index = 1;
  auto at = m_members.begin();
  for (; at != m_members.end() && at->index == index; ++at) ++index;
  m_members.insert(at, GroupMember{id, index});
}

void GroupHelper::dropMembers(const ElementIdPredicate& isGone) {
  // Without a member to drop, the element is not touched at all.
  if (std::ranges::none_of(m_members, isGone, &GroupMember::id)) return;
  preTouchElement();
  std::erase_if(m_members, [&](const GroupMember& member) { return isGone(member.id); });
}

// Returns false when an id has no element, yet still adds the others. Ids that are members already
// are skipped and do not count as missing.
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
    // Touched before the list changes, and only once a member is certain to be added.
    preTouchElement();
    append(id);
    element->addCell(createMembership(getElement_()->getId()));
    added.insert(id);
  }
  // Called after the loop, when all new members have their index and cell.
  if (!added.empty()) onMembersAddition(document, added);
  return allThere;
}

crs::Map<ElementId, bool> GroupHelper::removeMembers(ADocument* document, const ElementIdSet& ids) {
  crs::Map<ElementId, bool> result;
  ElementIdSet removed;
  for (ElementId id : ids) {
    const bool isMember = isAMember(id);
    // Every requested id gets an entry, false for one that was no member.
    result[id] = isMember;
    if (!isMember) continue;
    preTouchElement();
    std::erase_if(m_members, [&](const GroupMember& member) { return member.id == id; });
    // The element may be gone already; then only the list entry goes. The membership made here is
    // temporary and serves to name the class of the cell to remove.
    if (Element* element = document->getElement(id))
      element->removeCell(createMembership(getElement_()->getId())->getUniqueCellClassVirtual());
    removed.insert(id);
  }
  if (!removed.empty()) onMembersRemoval(document, removed);
  return result;
}

// Drops members whose elements no longer exist, without calling the removal hook.
Err GroupHelper::makeConsistent(ADocument* document) {
  dropMembers([&](ElementId id) { return !document->getElement(id); });
  return ErrCode::ok;
}
