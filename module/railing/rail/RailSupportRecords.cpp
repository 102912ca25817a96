// What a rail keeps of its supports: their ids and their overrides, by position.
#include "Sorvik/FamilyInstance.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/CopyElements.h"
#include "frame/AtomKinds.h"
#include "frame/PartSettings.h"
#include "frame/Warn.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/support/RailSupportPath.h"
#include "railing/type/HandRailType.h"

Arr<ElementId>& ContinuousRail::getSupportIdsFW() {
  preTouchElement();
  return m_supportIds;
}

Arr<ElementId> ContinuousRail::getValidSupportIds(int first) const {
  Arr<ElementId> ids;
  for (int position = first; m_supportIds.isValidIndex(position); ++position)
    if (m_supportIds[position].isValid()) ids.append(m_supportIds[position]);
  return ids;
}

FamilyInstance* ContinuousRail::getSupportAtSubelementKey(int key) const {
  return m_supportIds.isValidIndex(key) ? getOther<FamilyInstance>(m_supportIds[key]) : nullptr;
}

// The type counts for an unlocked one that has another than the rail's type says.
PartSettings ContinuousRail::getSupportSettings(int position) const {
  const FamilyInstance* support = getSupportAtSubelementKey(position);
  if (!support) return {};
  const auto* type = as<HandRailType>(getType());
  const bool hasOwnType = type && !getSupportLockedByRail(position) && support->getTypeId() != type->getSupportTypeId();
  return {*support, hasOwnType ? support->getTypeId() : invalidElementId};
}

Err ContinuousRail::copySupportAtSubelementKey(int key) {
  if (!m_supportIds.isValidIndex(key)) return warnAnd("SubelementKey was not found");
  if (!getSupportAtSubelementKey(key)) return ErrCode::failed;
  const ElementId original = m_supportIds[key];
  crs::Map<ElementId, ElementId> newIds;
  if (copyElementsInPlace(getDocument(), {original}, newIds)) return warnAnd("Support was not copied");
  auto* copy = getOther<FamilyInstance>(newIds[original]);
  if (!copy) return warnAnd("New support was not created");
  copy->setInvisible(true);
  getSupportIdsFW().append(copy->getId());
  unlockSupportWhereItStands(m_supportIds.count() - 1);
  changeAppearance();
  return ErrCode::ok;
}

void ContinuousRail::removeSupportAtSubelementKey(int key) {
  if (!m_supportIds.isValidIndex(key)) return warn("SubelementKey was not found");
  getDocument()->deleteElementAndChildren(m_supportIds[key]);
  changeAppearance();
}

void ContinuousRail::clearRailSupportPositiondata() {
  if (m_supportIds.empty()) return;
  getSupportIdsFW().clear();
  changeAppearance();
}

void ContinuousRail::resetSupportPosition() {
  if (m_supportIds.empty() || !isRailVer9HostedOnMultistoryStairs()) return;
  ElementIdSet ids;
  for (ElementId id : getValidSupportIds()) ids.insert(id);
  clearRailSupportOverrides();  // else they would keep the places, or take the supports for deleted by the user
  for (int i = 0; i < m_supportIds.count(); ++i) PartSettingsCell::keep(*this, i, getSupportSettings(i));
  getDocument()->deleteElementsAndChildren(ids);
  clearRailSupportPositiondata();
  markAtomTouched(RailAtom::supportOverrides);
}

bool ContinuousRail::computeSupportRelativeOffset(const FamilyInstance* support, double* offset) const {
  checks(FUNCTION_ID).notNull(support, "Support").notNull(offset, "Offset").reset(offset);
  const std::optional<RailSupportPath> path = RailSupportPath::of(*this);
  const std::optional<double> share = path ? path->findShareOfSupport(support->getTrf()) : std::nullopt;
  *offset = share.value_or(0);
  return share.has_value();
}

// -- Overrides

std::optional<ContinuousRailSupportOverride> ContinuousRail::getRailSupportOverride(int position) const {
  const ContinuousRailSupportOverride* value = m_supportOverrides.lookup(position);
  return value ? std::optional(*value) : std::nullopt;
}

ContinuousRail::SupportOverrides& ContinuousRail::getSupportOverridesFW() {
  preTouchElement();
  return m_supportOverrides;
}

void ContinuousRail::updateRailSupportOverride(int position, const ContinuousRailSupportOverride& value) {
  if (getRailSupportOverride(position) != value) getSupportOverridesFW()[position] = value;
}

bool ContinuousRail::unlockSupportWhereItStands(int position) {
  const FamilyInstance* support = getSupportAtSubelementKey(position);
  double offset = 0;
  if (!support || !computeSupportRelativeOffset(support, &offset)) return false;
  updateRailSupportOverride(position, {.m_dOffset = offset, .m_bLockToSystem = false});
  return true;
}

void ContinuousRail::removeRailSupportOverride(int position) {
  if (hasRailSupportOverride(position)) getSupportOverridesFW().erase(position);
}

void ContinuousRail::clearRailSupportOverrides() {
  if (m_supportOverrides.empty()) return;
  getSupportOverridesFW().clear();
  markAtomTouched(RailAtom::supportOverrides);
}

bool ContinuousRail::getSupportLockedByRail(int position) const {
  return getRailSupportOverride(position).value_or(ContinuousRailSupportOverride()).m_bLockToSystem;
}

void ContinuousRail::setSupportLockedByRail(int position, bool locked) {
  if (locked && hasRailSupportOverride(position)) markAtomTouched(RailAtom::supportOverrides);
  if (locked) return removeRailSupportOverride(position);
  const ContinuousRailSupportOverride old = getRailSupportOverride(position).value_or(ContinuousRailSupportOverride());
  if (old.m_bLockToSystem)
    updateRailSupportOverride(position, {.m_bLockToSystem = false, .m_bDeleted = old.m_bDeleted});
}
