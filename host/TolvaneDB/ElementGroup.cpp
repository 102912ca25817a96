#include "TolvaneDB/ElementGroup.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/GroupHelper.h"

class ElementGroupMembership : public GroupMembership {
  RUNTIME_CLASS(ElementGroupMembership, GroupMembership)
 public:
  using GroupMembership::GroupMembership;
};

class ElementGroupHelper : public GroupHelper {
  RUNTIME_CLASS(ElementGroupHelper, GroupHelper)
 public:
  Owner<GroupMembership> createMembership(ElementId groupId) const override {
    return makeOwner<ElementGroupMembership>(groupId);
  }
  bool processMembersForMove(MoveType) const override { return true; }
};

RUNTIME_CLASS_IMPL(ElementGroupMembership, 1)
RUNTIME_CLASS_IMPL(ElementGroupHelper, 1)
RUNTIME_CLASS_IMPL(ElementGroup, 1, makeADDEntry("m_isPlaced", &Self::m_isPlaced))

ElementGroup::ElementGroup(const ControlledDocAccess& access, bool isPlaced)
    : ElementType(access), m_isPlaced(isPlaced) {
  addCell(makeOwner<ElementGroupHelper>());
}

ElementGroup* ElementGroup::create(ADocument* document, const ElementIdSet& memberIds, bool isPlaced) {
  checks(FUNCTION_ID).notNull(document, "document");
  const auto isFree = [&](ElementId id) {
    const Element* element = document->getElement(id);
    return element && !element->isElementGroupMember();
  };
  checks(FUNCTION_ID)
      .that(std::ranges::all_of(memberIds, isFree), "memberIds", "An element is missing or in a group already.");
  auto* group = document->get<ElementGroup>(document->addSymbol(makeOwner<ElementGroup>(document, isPlaced)));
  if (group) group->getGroupHelperForWrite()->addMembers(document, memberIds);
  return group;
}

bool ElementGroup::areAllPlaced(const ADocument& document) {
  return std::ranges::all_of(document.all<ElementGroup>(), &ElementGroup::isPlaced);
}

// -- What a member knows

ElementGroup* Element::getElementGroup() const {
  const auto* membership = getCell<ElementGroupMembership>();
  return membership ? getOther<ElementGroup>(membership->getGroupId()) : nullptr;
}

bool Element::isLockedByGroupMembership() const {
  const ElementGroup* group = getElementGroup();
  return group && !group->getIsEdited();
}

// What cannot live without a member, such as the rails of a railing, stands nowhere either.
ElementId Element::getUnplacedOwnerId() const {
  const ADocument* document = getDocument();
  if (!document || ElementGroup::areAllPlaced(*document)) return invalidElementId;
  ElementIdSet met{getId()};
  for (Arr<const Element*> open{this}; !open.empty();) {
    ElementIdSet parents;
    for (const Element* element : std::exchange(open, {})) {
      if (const ElementGroup* group = element->getElementGroup(); group && !group->isPlaced()) return group->getId();
      element->addDeletionParents(DeletionParentsArgs(), &parents, nullptr, nullptr);
    }
    for (ElementId id : parents)
      if (const Element* parent = document->getElement(id); parent && met.insert(id).second) open.append(parent);
  }
  return invalidElementId;
}

// -- The service

const DLLAccess_ElementGroupDB& DLLAccess_ElementGroupDB::getInstance() {
  static const DLLAccess_ElementGroupDB service;
  return service;
}

bool DLLAccess_ElementGroupDB::isGroupType(const Element& element) const { return as<ElementGroup>(&element); }

bool DLLAccess_ElementGroupDB::isHeldByGroup(const Element& element, bool unlessEdited) const {
  return unlessEdited ? element.isLockedByGroupMembership() : element.isElementGroupMember();
}
