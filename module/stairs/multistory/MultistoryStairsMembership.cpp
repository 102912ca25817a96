#include "stairs/multistory/MultistoryStairsMembership.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/Element.h"
#include "frame/DLLAccess_AscendraDBImpl.h"

RUNTIME_CLASS_IMPL(MultistoryStairsMembership, 0)

bool MultistoryStairsMembership::isAMember(const Element* element, ElementId* multistoryStairsId) {
  const auto* membership = element ? element->getCell<MultistoryStairsMembership>() : nullptr;
  if (membership && multistoryStairsId) *multistoryStairsId = membership->getGroupId();
  return membership != nullptr;
}

bool DLLAccess_AscendraDBImpl::isAMemberOfMultistoryStairs(const Element* element, ElementId* multistoryStairs) const {
  return MultistoryStairsMembership::isAMember(element, multistoryStairs);
}
