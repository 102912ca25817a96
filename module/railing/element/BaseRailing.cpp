#include "railing/element/BaseRailing.h"

#include "Drumvel/PointOnFaceDriver.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "Tarvek/TrfIsometric.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/HeightHelper.h"
#include "Velkin/Level.h"
#include "Velkin/Sketch.h"
#include "frame/AtomKinds.h"
#include "frame/PartSettings.h"
#include "railing/element/RailingSwitches.h"
#include "railing/element/RailingUtils.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BaseRailingAttr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/MultistoryStairsMembership.h"

RUNTIME_CLASS_IMPL(BaseRailing, 15, makeADDEntry("m_continuousRailIds", &Self::m_continuousRailIds),
                   makeADDEntry("m_continuousRailOverrides", &Self::m_continuousRailOverrides),
                   makeADDEntry("m_oPointOnFaceDriver", &Self::m_oPointOnFaceDriver),
                   makeADDEntry("m_railCurveConnectionOverrides", &Self::m_railCurveConnectionOverrides),
                   makeADDEntry("m_railCurveOverrides", &Self::m_railCurveOverrides),
                   makeADDEntry("m_stairsSubelementKeys", &Self::m_stairsSubelementKeys),
                   makeADDEntry("m_baseRailingSymbolId", &Self::m_baseRailingSymbolId),
                   makeADDEntry("m_coordinateSystemTrf", &Self::m_coordinateSystemTrf),
                   makeADDEntry("m_stairsId", &Self::m_stairsId),
                   makeADDEntry("m_placementOffset", &Self::m_placementOffset),
                   makeADDEntry("m_sketchId", &Self::m_sketchId),
                   makeADDEntry("m_stairsComponentId", &Self::m_stairsComponentId),
                   makeADDEntry("m_stairsRailingAttrId", &Self::m_stairsRailingAttrId),
                   makeADDEntry("m_registeredLocation", &Self::m_registeredLocation),
                   makeADDEntry("m_registeredLocationBackup", &Self::m_registeredLocationBackup),
                   makeADDEntry("m_version", &Self::m_version), makeADDEntry("m_flipped", &Self::m_flipped),
                   makeADDEntry("m_useCurveLoopsFromSketch", &Self::m_useCurveLoopsFromSketch),
                   detached("m_ContinuousRailIds", &Self::upgrade_m_ContinuousRailIds_),
                   detached("m_coordinateSystem", &Self::upgrade_m_coordinateSystem_), step(3, &Self::upgrade_3_))

BaseRailing::BaseRailing() = default;
BaseRailing::~BaseRailing() = default;

BaseRailing::BaseRailing(const ControlledDocAccess& access, ElementId hostId, ElementId sketchId, ElementId levelId,
                         ElementId typeId)
    : Element(access),
      m_stairsId(hostId),
      m_sketchId(sketchId),
      m_stairsRailingAttrId(typeId),
      m_useCurveLoopsFromSketch(false) {
  takeVersionFromHost();
  setAssocLevelId_Internal(levelId);
  HeightHelper::createHelper(this)->addOffsetParams();
}

void BaseRailing::upgrade_m_ContinuousRailIds_(const Arr<ElementId>& ids, const ClassUpgradeContext&) {
  for (RailIndex::Enum index : RailingUtils::getAllRailIndices())
    if (ids.isValidIndex(index) && ids[index].isValid()) m_continuousRailIds[index] = ids[index];
}

void BaseRailing::upgrade_m_coordinateSystem_(const TrfIsometric& frame, const ClassUpgradeContext&) {
  m_coordinateSystemTrf = frame.convertToTrf();
}

void BaseRailing::upgrade_3_() { addParamDouble(ElementId(RailingParameter::length), 0); }

// -- Version

bool BaseRailing::is9XRailing() const { return m_version == 9 && !DebugModes::ForceVer8Railings.isOn(); }

bool BaseRailing::canUse9xRailing() const {
  const auto host = RailingHostHelper::create(this);
  if (!railingHasHost() || isOldStairsOrRampHost(*host)) return false;
  return host->getHostType().kind != HostKind::Stairs || !DebugModes::ForceVer8Railings.isOn();
}

bool BaseRailing::shouldUse51code() const {
  const BaseRailingSym* symbol = getBaseRailingSym();
  return symbol && symbol->shouldUse51code();
}

bool BaseRailing::canHaveContinuousRails() const {
  const BaseRailingAttr* type = getBaseRailingAttr();
  return isNew2013Railing() || is9XRailing() || (type && type->isNew2013RailingType());
}

// -- Type, symbol and sketch

const BaseRailingAttr* BaseRailing::getBaseRailingAttr() const {
  return getOther<BaseRailingAttr>(m_stairsRailingAttrId);
}
BaseRailingSym* BaseRailing::getBaseRailingSym() const { return getOther<BaseRailingSym>(m_baseRailingSymbolId); }
Sketch* BaseRailing::getSketch() const { return getOther<Sketch>(m_sketchId); }

bool BaseRailing::isSketchBeingEdited() const {
  const Sketch* sketch = getSketch();
  return sketch && sketch->isBeingEdited();
}

void BaseRailing::validate_hasValidRailingSym_(const FunctionId& operation) const {
  checks(operation).that<InapplicableDataException>(hasValidRailingSym(), "The railing has incorrect internal data.");
}

bool BaseRailing::isFlipped() const {
  validate_hasValidRailingSym_(FUNCTION_ID);
  return getBaseRailingSym()->isFlipped();
}

void BaseRailing::flip() {
  catchUpWithStoreys();
  validate_hasValidRailingSym_(FUNCTION_ID);
  getBaseRailingSym()->flipOrientation();
}

void BaseRailing::setAssocLevelId(ElementId id) {
  StairsUtils::takeSketchToLevel(getSketch(), getAssocLevelId(), id);
  setAssocLevelId_Internal(id);
}

double BaseRailing::getBaseHeight() const {
  const auto* level = getOther<Level>(getAssocLevelId());
  return level ? level->getElevation() + HeightHelper::FactorySlot::createHelper(this)->getOffset(true) : 0;
}

// -- Finish

void BaseRailing::getAllAtoms(Arr<Atom>& atoms) const {
  using namespace RailingAtom;
  for (int kind :
       {AtomKind::type, host, curveOverrides, sketch, registration, coordinateSystem, transform, onHostPosition})
    atoms.append(Atom(kind, getId()));
  if (canHaveContinuousRails())
    for (int kind : {continuousRails, continuousRailIds, locationInDoubt, locationUpdate})
      atoms.append(Atom(kind, getId()));
  Element::getAllAtoms(atoms);
}

void BaseRailing::appendFinishParents(Arr<Atom>& parents) const {
  if (const BaseRailingSym* symbol = getBaseRailingSym()) {
    parents.append(Atom(AtomKind::element, m_baseRailingSymbolId));
    parents.append(symbol->getBaseGStepAtom());
  }
  for (const ContinuousRail* rail : getContinuousRails()) {
    parents.append(Atom(AtomKind::element, rail->getId()));
    for (ElementId support : rail->getSupportIds())
      if (support.isValid()) parents.append(Atom(AtomKind::element, support));
  }
  // It says how often the railing is repeated, also when it is no member of a multistory stairs.
  if (getHostingStairsElement()) parents.append(Atom(AtomKind::element, m_stairsId));
}

// The levels of all the instances that it served have been deleted.
static bool hasLostItsStoreys(const BaseRailing& railing) {
  const Arr<int> keys = railing.getStairsSubelementKeys();
  return !keys.empty() && railing.isHostedByStairsInMultistoryStairs() && std::ranges::none_of(keys, [&](int key) {
    return railing.getHostingStairsElement()->getLevelIdFromGTagOfInstance(key).isValid();
  });
}

// Paths come and go while the stairs is edited; what counts is what it has at the end.
bool BaseRailing::hasLostItsPath() const {
  const auto host = RailingHostHelper::create(this);
  return isRegisteredRailing() && host->getHostType().kind == HostKind::Stairs && !host->isHostInEditMode() &&
         m_registeredLocation >= host->getNumRegisterLocations();
}

Err BaseRailing::finishOrGetParents(Arr<Atom>* parents) {
  if (parents) {
    appendFinishParents(*parents);
    return Element::finishOrGetParents(parents);
  }
  if (hasLostItsPath() || hasLostItsStoreys(*this))
    getDocument()->deleteUnlessMended(getId());
  else if (const Err err = regenBaseRailingGInsts())
    return err;
  return Element::finishOrGetParents(nullptr);
}

// -- Deletion

void BaseRailing::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                     ElementIdSet* weak) const {
  const auto add = [](ElementIdSet* set, ElementId id) {
    if (set && id.isValid()) set->insert(id);
  };
  for (ElementId id : {m_sketchId, m_stairsRailingAttrId, m_baseRailingSymbolId, m_stairsId}) add(strong, id);
  // One that was put on a stairs only remembers the level on which it was drawn.
  add(isStairsOrRampHost(*RailingHostHelper::create(this)) ? weak : strong, getAssocLevelId());
  for (const RailingCurveConnectionOverrides& joint : m_railCurveConnectionOverrides) {
    add(weak, joint.getCurveElemId1());
    add(weak, joint.getCurveElemId2());
  }
  for (const RailingCurveOverrides& curve : m_railCurveOverrides) add(weak, curve.getCurveElemId());
  for (const auto& [index, id] : m_continuousRailIds) add(weak, id);
  add(weak, m_stairsComponentId);
  Element::addDeletionParents(args, strong, sets, weak);
}

// Answers whether any was deleted. A rail that had an override stays away, as long as the type has one there; one that
// the type no longer has leaves its settings.
bool BaseRailing::forgetDeletedRails(const ElementIdPredicate& isDeleted, bool byUser) {
  const BaseRailingAttr* type = getBaseRailingAttr();
  bool any = false;
  for (const auto& [index, id] : ContinuousRailIds(m_continuousRailIds)) {
    if (!isDeleted(id)) continue;
    any = true;
    const bool isUnwanted = type && !type->shouldContinousRailExistAt(index);
    if (const auto* rail = getOther<ContinuousRail>(id); rail && byUser && isUnwanted)
      PartSettingsCell::keep(*this, index, rail->getSettings());
    setContinuousRailId(index, invalidElementId);
    if (!byUser || !hasContinuousRailOverride(index)) continue;
    if (isUnwanted)
      removeContinuousRailOverride(index);
    else
      updateContinuousRailOverride(index, ContinuousRailOverride(false, true));
  }
  return any;
}

void BaseRailing::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                    ADocument* document) {
  const auto eraseIf = [&](auto& records, const auto& goes) {
    if (std::ranges::none_of(records, goes)) return false;
    preTouchElement();
    std::erase_if(records, goes);
    return true;
  };
  const bool lostJoint = eraseIf(m_railCurveConnectionOverrides, [&](const RailingCurveConnectionOverrides& joint) {
    return isDeleted(joint.getCurveElemId1()) || isDeleted(joint.getCurveElemId2());
  });
  eraseIf(m_railCurveOverrides, [&](const RailingCurveOverrides& curve) { return isDeleted(curve.getCurveElemId()); });
  const bool lostRail = forgetDeletedRails(isDeleted, !args);
  if (isDeleted(getAssocLevelId())) setAssocLevelId_Internal(invalidElementId);
  if (isDeleted(m_stairsComponentId)) setField(m_stairsComponentId, invalidElementId, RailingAtom::host);
  Element::updateForDeletion(args, isDeleted, document);
  if (!lostJoint && !lostRail) return;
  markAtomTouched(AtomKind::appearance);
  markAtomTouched(RailingAtom::curveOverrides);
}
