#include "stairs/element/StairsElementMembership.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/Element.h"

RUNTIME_CLASS_IMPL(StairsElementMembership, 0)

bool StairsElementMembership::isAMember(const Element* element, ElementId* stairsId) {
  const auto* membership = element ? element->getCell<StairsElementMembership>() : nullptr;
  if (membership && stairsId) *stairsId = membership->getGroupId();
  return membership != nullptr;
}
