#include "stairs/multistory/MultistoryStairsMembership.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/ElementGroup.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/Warn.h"

RUNTIME_CLASS_IMPL(MultistoryStairsMembership, 0)

bool MultistoryStairsMembership::isAMember(const Element* element, ElementId* multistoryStairsId) {
  const auto* membership = element ? element->getCell<MultistoryStairsMembership>() : nullptr;
  if (membership && multistoryStairsId) *multistoryStairsId = membership->getGroupId();
  return membership != nullptr;
}

void MultistoryStairsMembership::addMember(const Element& element, ElementId multistoryStairsId, const char* refusal) {
  Element* multistoryStairs = element.getOtherElement(multistoryStairsId);
  if (!multistoryStairs) return warn("Where is the multistory stairs?");
  GroupHelper* members = multistoryStairs->getGroupHelperForWrite();
  if (!members) return warn("Where is the group helper?");
  ADocument* document = element.getDocument();
  if (!members->addMembers(document, {element.getId()}) || members->makeConsistent(document) != ErrCode::ok)
    warn(refusal);
}

void MultistoryStairsMembership::addAppearanceParents(Arr<Atom>& atoms) const {
  if (getGroupId().isValid()) atoms.append(Atom(AtomKind::appearance, getGroupId()));
}

// Also in a group of elements, runs and landings follow the height of their storey.
bool MultistoryStairsMembership::allowAtomToBeTouched(const Atom& atom) const {
  constexpr std::int64_t elevations[] = {RunParameter::topElevation, RunParameter::bottomElevation,
                                         LandingParameter::baseElevation};
  if (GroupMembership::allowAtomToBeTouched(atom)) return true;
  return DLLAccess_ElementGroupDB::getInstance().isHeldByGroup(*getElement_(), false) &&
         (atom.kind == StairsComponentAtom::runPath ||
          (atom.kind == AtomKind::parameter && std::ranges::count(elevations, atom.third)));
}

bool DLLAccess_AscendraDBImpl::isAMemberOfMultistoryStairs(const Element* element, ElementId* multistoryStairs) const {
  return MultistoryStairsMembership::isAMember(element, multistoryStairs);
}
