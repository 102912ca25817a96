#include "Orbisk/CurveLoop.h"
#include "Tarvek/Checks.h"
#include "frame/AtomKinds.h"
#include "frame/PartSettings.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingUtils.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/symbol/BaseRailingSym.h"

// What the user changed at single curves of a railing and at its continuous rails.

namespace {

template <class Records, class Test>
int findRecord(const Records& records, const Test& test) {
  const auto found = std::ranges::find_if(records, test);
  return found == records.end() ? -1 : static_cast<int>(found - records.begin());
}

template <class Record>
void replaceOrAppend(Arr<Record>& records, int index, const Record& record) {
  if (index < 0)
    records.append(record);
  else
    records[index] = record;
}

void warnNotImplemented() { warn("Non-implemented method!"); }

}  // namespace

// -- By curve element

int BaseRailing::findRailCurveOverride(ElementId curve) const {
  if (!curve.isValid()) return -1;
  return findRecord(m_railCurveOverrides, [&](const auto& record) { return record.getCurveElemId() == curve; });
}

int BaseRailing::findRailCurveConnectionOverride(ElementId a, ElementId b) const {
  if (!a.isValid() || !b.isValid()) return -1;
  return findRecord(m_railCurveConnectionOverrides, [&](const auto& record) { return record.joins(a, b); });
}

Err BaseRailing::getRailCurveOverride(ElementId curve, RailingHeightCorrectionOption::Enum& heightType,
                                      RailingSlopeOption::Enum& slopeType, double& height) const {
  const int index = findRailCurveOverride(curve);
  const RailingCurveOverrides record = index < 0 ? RailingCurveOverrides() : m_railCurveOverrides[index];
  heightType = record.getHeightType();
  slopeType = record.getSlopeType();
  height = record.getHeight();
  return index < 0 ? ErrCode::missing : ErrCode::ok;
}

Err BaseRailing::getRailCurveConnectionOverride(ElementId a, ElementId b,
                                                RailingPathCurveJoinOption::Enum& option) const {
  const int index = findRailCurveConnectionOverride(a, b);
  option = index < 0 ? RailingPathCurveJoinOption::ByType : m_railCurveConnectionOverrides[index].getConnectionType();
  return index < 0 ? ErrCode::missing : ErrCode::ok;
}

// The setters of the records check their values, so a record is complete before the railing changes.
void BaseRailing::setRailCurveOverride(ElementId curve, RailingHeightCorrectionOption::Enum heightType,
                                       RailingSlopeOption::Enum slopeType, double height) {
  catchUpWithStoreys();
  RailingCurveOverrides record;
  record.setCurveElemId(curve);
  record.setHeight(height);
  record.setHeightType(heightType);
  record.setSlopeType(slopeType);
  preTouchElement();
  replaceOrAppend(m_railCurveOverrides, findRailCurveOverride(curve), record);
  markAtomTouched(RailingAtom::curveOverrides);
}

void BaseRailing::setRailCurveConnectionOverride(ElementId a, ElementId b, RailingPathCurveJoinOption::Enum option) {
  catchUpWithStoreys();
  const int index = findRailCurveConnectionOverride(a, b);
  RailingCurveConnectionOverrides record =
      index < 0 ? RailingCurveConnectionOverrides(RailingPathCurveJoinOption::ByType, a, b)
                : m_railCurveConnectionOverrides[index];
  record.setConnectionType(option);
  preTouchElement();
  replaceOrAppend(m_railCurveConnectionOverrides, index, record);
  markAtomTouched(RailingAtom::curveOverrides);
}

void BaseRailing::replaceOverriddenCurves(const std::function<bool(ElementId& curve, int& tagWhileGone)>& replace) {
  auto curves = m_railCurveOverrides;
  auto joints = m_railCurveConnectionOverrides;
  bool any = false;
  const auto replaceAndTell = [&](ElementId& curve, int& tagWhileGone) { any |= replace(curve, tagWhileGone); };
  for (auto& record : curves) record.forEachCurve(replaceAndTell);
  for (auto& record : joints) record.forEachCurve(replaceAndTell);
  if (!any) return;
  preTouchElement();
  m_railCurveOverrides = std::move(curves);
  m_railCurveConnectionOverrides = std::move(joints);
  markAtomTouched(RailingAtom::curveOverrides);
}

void BaseRailing::keepOverridesOfLostCurve(ElementId lost, int tag) {
  if (tag == -1) return;
  replaceOverriddenCurves([&](ElementId& curve, int& tagWhileGone) {
    return curve == lost && (curve = invalidElementId, tagWhileGone = tag, true);
  });
}

void BaseRailing::giveOverridesBack(ElementId found, int tag) {
  if (tag == -1) return;
  replaceOverriddenCurves([&](ElementId& curve, int& tagWhileGone) {
    return tagWhileGone == tag && (curve = found, tagWhileGone = -1, true);
  });
}

// -- By index

ElementId BaseRailing::getOverrideCurveElemId(int curveIndex) const {
  if (curveIndex < 0 || !getSketch()) return invalidElementId;
  validate_hasValidRailingSym_(FUNCTION_ID);
  const Owner<CurveLoop> path = getPathLoop(false, true);
  if (!path || curveIndex >= path->numCurves()) return invalidElementId;
  return getCurveElemIdOfPathCurve(*path->getCurve(curveIndex));
}

void BaseRailing::validate_isValidCurveIndex_(const FunctionId& operation, int index) const {
  validate_hasValidRailingSym_(operation);
  const char* const argument = "curveIndex";
  checks(operation).that<ArgumentOutOfRangeException>(index >= 0, argument,
                                                      "The curveIndex should be non-negative value.");
  const int count = getPath().count();
  checks(operation)
      .that<InvalidOperationException>(count > 0, "this Railing has internal data error.")
      .that<ArgumentOutOfRangeException>(
          index < count, argument,
          "The curveIndex is out of range, it should be in range [0-" + std::to_string(count - 1) + "]");
}

void BaseRailing::validate_isValidJoinIndex_(const FunctionId& operation, int index) const {
  checks(operation).that<ArgumentOutOfRangeException>(
      m_railCurveConnectionOverrides.isValidIndex(index), "joinIndex",
      "The " + std::to_string(index) + " is out of range, it should be in range [0-" +
          std::to_string(m_railCurveConnectionOverrides.count() - 1) + "]");
}

double BaseRailing::getCorrectionHeight(int curveIndex) const {
  validate_isValidCurveIndex_(FUNCTION_ID, curveIndex);
  warnNotImplemented();
  return 0;
}

void BaseRailing::setCorrectionHeight(int curveIndex, double height) {
  validate_isValidCurveIndex_(FUNCTION_ID, curveIndex);
  checks(FUNCTION_ID).length(height, "height");
  warnNotImplemented();
}

RailingHeightCorrectionOption::Enum BaseRailing::getHeightCorrectionOption(int curveIndex) const {
  validate_isValidCurveIndex_(FUNCTION_ID, curveIndex);
  warnNotImplemented();
  return RailingHeightCorrectionOption::ByType;
}

void BaseRailing::setHeightCorrectionOption(int curveIndex, RailingHeightCorrectionOption::Enum heightOption) {
  checks(FUNCTION_ID).inEnum<RailingHeightCorrectionOption>(heightOption, "heightOption");
  validate_isValidCurveIndex_(FUNCTION_ID, curveIndex);
  warnNotImplemented();
}

RailingSlopeOption::Enum BaseRailing::getSlopeOption(int curveIndex) const {
  validate_isValidCurveIndex_(FUNCTION_ID, curveIndex);
  warnNotImplemented();
  return RailingSlopeOption::ByHost;
}

void BaseRailing::setSlopeOption(int curveIndex, RailingSlopeOption::Enum heightOption) {
  checks(FUNCTION_ID).inEnum<RailingSlopeOption>(heightOption, "heightOption");
  validate_isValidCurveIndex_(FUNCTION_ID, curveIndex);
  warnNotImplemented();
}

RailingPathCurveJoinOption::Enum BaseRailing::getRailingPathCurveJoinOption(int joinIndex) const {
  validate_isValidJoinIndex_(FUNCTION_ID, joinIndex);
  warnNotImplemented();
  return RailingPathCurveJoinOption::ByType;
}

void BaseRailing::setRailingPathCurveJoinOption(int joinIndex, RailingPathCurveJoinOption::Enum joinOption) {
  checks(FUNCTION_ID).inEnum<RailingPathCurveJoinOption>(joinOption, "joinOption");
  validate_isValidJoinIndex_(FUNCTION_ID, joinIndex);
  warnNotImplemented();
}

// -- Continuous rails

ElementId BaseRailing::getContinuousRailId(RailIndex::Enum index) const {
  const ElementId* id = m_continuousRailIds.lookup(index);
  return id ? *id : invalidElementId;
}

void BaseRailing::setContinuousRailId(RailIndex::Enum index, ElementId id) {
  if (id == getContinuousRailId(index)) return;
  preTouchElement();
  if (id.isValid())
    m_continuousRailIds[index] = id;
  else
    m_continuousRailIds.erase(index);
  markAtomTouched(RailingAtom::continuousRailIds);
}

Arr<ContinuousRail*> BaseRailing::getContinuousRails() const {
  Arr<ContinuousRail*> rails;
  for (const auto& [index, id] : m_continuousRailIds)
    if (auto* rail = getOther<ContinuousRail>(id)) rails.append(rail);
  return rails;
}

Arr<ElementId> BaseRailing::getHandRails() const {
  Arr<ElementId> ids;
  for (const auto& [index, id] : m_continuousRailIds)
    if (RailingUtils::isHandRail(index)) ids.append(id);
  return ids;
}

std::optional<ContinuousRailOverride> BaseRailing::getContinuousRailOverride(RailIndex::Enum index) const {
  const ContinuousRailOverride* found = m_continuousRailOverrides.lookup(index);
  return found ? std::optional(*found) : std::nullopt;
}

void BaseRailing::updateContinuousRailOverride(RailIndex::Enum index, const ContinuousRailOverride& value) {
  if (getContinuousRailOverride(index) == value) return;
  preTouchElement();
  m_continuousRailOverrides[index] = value;
}

void BaseRailing::removeContinuousRailOverride(RailIndex::Enum index) {
  if (!hasContinuousRailOverride(index)) return;
  preTouchElement();
  m_continuousRailOverrides.erase(index);
}

void BaseRailing::clearContinuousRailOverrides() {
  preTouchElement();
  m_continuousRailOverrides.clear();
  markAtomTouched(RailingAtom::continuousRails);
}

bool BaseRailing::getLockedByRailing(RailIndex::Enum railPos) const {
  checks(FUNCTION_ID).inEnum<RailIndex>(railPos, "railPos");
  const auto found = getContinuousRailOverride(railPos);
  return !found || found->m_bLockToSystem;
}

void BaseRailing::setLockedByRailing(RailIndex::Enum railPos, bool locked) {
  catchUpWithStoreys();
  checks(FUNCTION_ID).inEnum<RailIndex>(railPos, "railPos");
  const auto before = getContinuousRailOverride(railPos);
  if (locked) {
    removeContinuousRailOverride(railPos);
    PartSettingsCell::take(*this, railPos);
  } else {
    updateContinuousRailOverride(railPos, ContinuousRailOverride(false, false));
  }
  if (getContinuousRailOverride(railPos) != before) markAtomTouched(RailingAtom::continuousRails);
}

void BaseRailing::reset() {
  catchUpWithStoreys();
  checks(FUNCTION_ID).that<InvalidOperationException>(canReset(), "Cannot reset the railing.");
  guarded(FUNCTION_ID, [&] {
    for (ContinuousRail* rail : getContinuousRails()) rail->reset();
    removeCell(PartSettingsCell::s_GetARunTimeClass());
    clearContinuousRailOverrides();
  });
}

void BaseRailing::resetSupportPosition() {
  for (ContinuousRail* rail : getContinuousRails()) rail->resetSupportPosition();
}
