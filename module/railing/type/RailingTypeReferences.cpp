// What a railing type depends on, and what happens when that dies.
#include "TolvaneDB/DeletionArgs.h"
#include "frame/AtomKinds.h"
#include "railing/type/BalusterPlacement.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/HandRailType.h"

void BaseRailingAttr::forEachReference(const ReferenceVisitor& visit) {
  // The type's own id names its classic baluster or its pattern.
  const auto offer = [&](Role role, ElementId id, const std::function<void()>& clear) {
    if (id.isValid() && (id != getId() || role == Role::FamilyParameter)) visit(role, id, clear);
  };
  constexpr ElementId none = invalidElementId;
  for (int i = 0; i < getNumRails(); ++i) {
    offer(Role::RailProfile, getRailProfileId(i), [&] { setRailProfileId(i, none); });
    offer(Role::RailMaterial, getRailMaterialId(i), [&] { setRailMaterialId(i, none); });
  }
  offer(Role::FamilyParameter, getBalusterFamilySymbolId(), [&] { setBalusterFamilySymbolId(none); });
  forEachBaluster(Posts::With, [&](BalusterInfo& baluster) {
    offer(Role::Baluster, baluster.getBalusterFamilyId(), [&] { baluster.setBalusterFamilyId_(none); });
  });
  BalusterPattern& pattern = *m_oBalusterPlacement->getBalusterPattern();
  offer(Role::Baluster, pattern.getExcessLengthFillBalusterId(), [&] { pattern.setExcessLengthFillBalusterId(none); });
  offer(Role::ContinuousRailType, m_topRailTypeId, [&] { setTopRailTypeId(none); });
  offer(Role::ContinuousRailType, m_formerTopRailTypeId, [&] { changeField(m_formerTopRailTypeId, none); });
  offer(Role::ContinuousRailType, m_primaryHandRailTypeId, [&] { setPrimaryHandRailTypeId(none); });
  offer(Role::ContinuousRailType, m_secondaryHandRailTypeId, [&] { setSecondaryHandRailTypeId(none); });
}

void BaseRailingAttr::readReferences(const std::function<void(Role, ElementId)>& read) const {
  const_cast<BaseRailingAttr*>(this)->forEachReference([&](Role role, ElementId id, const auto&) { read(role, id); });
}

void BaseRailingAttr::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                         ElementIdSet* weak) const {
  readReferences([&](Role role, ElementId id) {
    const bool isCopiedAlong = args.getForCopy() && role != Role::RailProfile && role != Role::Baluster;
    if (ElementIdSet* parents = isCopiedAlong ? strong : weak; parents && id != getId()) parents->insert(id);
  });
  TypeWithProperties::addDeletionParents(args, strong, sets, weak);
}

void BaseRailingAttr::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                        ADocument* document) {
  forEachReference([&](Role, ElementId id, const auto& clear) {
    if (isDeleted(id)) clear();
  });
  TypeWithProperties::updateForDeletion(args, isDeleted, document);
}

void BaseRailingAttr::getAllPrimaryIds(ElementIdSet& ids) const {
  TypeWithProperties::getAllPrimaryIds(ids);
  readReferences([&](Role role, ElementId id) {
    if (role != Role::RailMaterial && role != Role::ContinuousRailType) ids.insert(id);
  });
}

void BaseRailingAttr::getAllAtoms(Arr<Atom>& atoms) const {
  for (int kind : {RailingTypeAtom::rails, RailingTypeAtom::balusters, RailingTypeAtom::posts})
    atoms.append({kind, getId()});
  using namespace RailingTypeParameter;
  appendParameterAtoms(atoms, {balusterFamily, balusterLength, balusterShape, balusterWidth, oneRailOffset,
                               railingThickness, railingWidth, railShape, heightAdjustmentType, heightShift,
                               tangentSmoothing, angledSmoothing, railsConnection});
  TypeWithProperties::getAllAtoms(atoms);
}

void BaseRailingAttr::addComputedDataParents_(Arr<Atom>& atoms) const {
  for (ElementId id : {m_primaryHandRailTypeId, m_secondaryHandRailTypeId}) {
    if (!getOther<HandRailType>(id)) continue;
    atoms.append({AtomKind::parameter, id, RailTypeParameter::height});
    atoms.append({RailTypeAtom::offset, id});
  }
}
