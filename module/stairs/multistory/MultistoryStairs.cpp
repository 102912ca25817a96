#include "stairs/multistory/MultistoryStairs.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/ADumpContext.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/ParamTable.h"
#include "Velkin/Level.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/Members.h"
#include "stairs/multistory/MultistoryStairsDataCell.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/multistory/MultistoryStairsType.h"
#include "stairs/multistory/Storeys.h"
#include "stairs/run/StairsRun.h"

RUNTIME_CLASS_IMPL(MultistoryStairs, 2, makeADDEntry("m_excludedBaseLevelIds", &Self::m_excludedBaseLevelIds),
                   makeADDEntry("m_actualTreadDepth", &Self::m_actualTreadDepth),
                   makeADDEntry("m_refLevelId", &Self::m_refLevelId),
                   makeADDEntry("m_standardStairsId", &Self::m_standardStairsId),
                   makeADDEntry("m_typeId", &Self::m_typeId),
                   makeADDEntry("m_alignWithFirstRiser", &Self::m_alignWithFirstRiser))

// -- Creation

MultistoryStairs::MultistoryStairs(const ControlledDocAccess& access) : Element(access) { getOrCreateGroupHelper(); }

const char* MultistoryStairs::findRefusalOf(const StairsElement& stairs) {
  if (stairs.isElementGroupMember()) return "A stairs in a group cannot be repeated on other levels.";
  if (MultistoryStairsMembership::isAMember(&stairs)) return "The stairs belongs to a multistory stairs already.";
  if (stairs.getMultistoryUpToLevelId().isValid())
    return "The stairs repeats itself already, up to its multistory top level. Set that to \"None\" first.";
  const char* const noHeight = "Only a stairs with a top level above its base level can be repeated on other levels.";
  if (!stairs.getTopLevelId().isValid()) return noHeight;
  const auto *base = stairs.getOther<Level>(stairs.getBaseLevelId()),
             *top = stairs.getOther<Level>(stairs.getTopLevelId());
  if (!base || !top) return warnAnd("Where are the levels?", noHeight);
  return top->getElevation() - base->getElevation() < almostZero ? noHeight : nullptr;
}

bool MultistoryStairs::isAcceptableForMultistoryStairs(const StairsElement* stairs) {
  checks(FUNCTION_ID).notNull(stairs, "stairs");
  return !findRefusalOf(*stairs);
}

MultistoryStairs* MultistoryStairs::create(StairsElement* stairs) {
  if (stairs) catchUp(*stairs);
  checks(FUNCTION_ID).notNull(stairs, "stairs");
  ADocument* document = stairs->getDocument();
  const char* const refusal = findRefusalOf(*stairs);
  if (refusal && document) reportRefusal(*document, refusal);
  checks(FUNCTION_ID).that(!refusal, "stairs", "");
  MultistoryStairs* multistory = guarded(FUNCTION_ID, [&] { return create(document, stairs->getId(), false, 0); });
  if (!multistory) reportRefusal(*document);
  return multistory;
}

MultistoryStairs* MultistoryStairs::create(ADocument* pADoc, ElementId standardStairsId, bool useLevel,
                                           double elevation) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  auto* stairs = pADoc->get<StairsElement>(standardStairsId);
  if (!stairs || !stairs->getTopLevelId().isValid())
    return warnAnd("Not a stairs element or not valid top level.", nullptr);
  stairs->setLocked_(false);
  if (stairs->isLockedByElement()) return warnAnd("Cannot unpin the stairs!", nullptr);
  const bool hadCell = stairs->getCell<MultistoryStairsDataCell>();
  if (hadCell)
    warn("StairsElement already in a MS?");
  else if (!stairs->addCell(makeOwner<MultistoryStairsDataCell>()))
    return warnAnd("Failed to create MultistoryStairsDataCell!", nullptr);
  MultistoryStairsUtils::adjustStairsOffset2MeetStairsHeight(pADoc, stairs, useLevel, elevation);

  StairsUtils::ensureMultistoryStairsTypeExist(pADoc);
  auto owned = makeOwner<MultistoryStairs>(pADoc);
  owned->m_typeId = StairsUtils::getDefaultMultistoryStairsTypeId(pADoc);
  owned->m_standardStairTypeId = stairs->getTypeId();
  owned->m_refLevelId = stairs->getBaseLevelId();
  owned->m_standardStairsId = standardStairsId;
  owned->m_actualTreadDepth = stairs->getActualTreadDepth();
  owned->setDesignOptionId(stairs->getDesignOptionId());
  auto* multistory = pADoc->get<MultistoryStairs>(pADoc->addElement(std::move(owned)));
  // The stairs fits its storey as it is, whatever a later step of the transaction does to it.
  if (multistory && multistory->attachStairs(pADoc, standardStairsId) == ErrCode::ok &&
      pADoc->regenerate("MultistoryStairs::create") == ErrCode::ok)
    return multistory;

  if (multistory) {
    multistory->detachAllStairsElements();
    pADoc->deleteElementAndChildren(multistory->getId());
  }
  if (!hadCell) stairs->removeCell(MultistoryStairsDataCell::s_GetARunTimeClass());
  return nullptr;
}

// -- Stored data

void MultistoryStairs::setRefLevelId(ElementId id) {
  setField(m_refLevelId, id, AtomKind::parameter, MultistoryStairsParameter::refLevel);
}

void MultistoryStairs::setActualTreadDepth(double actualTreadDepth) {
  checks(FUNCTION_ID).positiveLength(actualTreadDepth, "actualTreadDepth");
  setField(m_actualTreadDepth, actualTreadDepth, AtomKind::parameter, MultistoryStairsParameter::actualTreadDepth);
}

ElementIdSet& MultistoryStairs::getExcludedBaseLevelIdsForWrite() {
  preTouchElement();
  return m_excludedBaseLevelIds;
}

bool MultistoryStairs::isValidTypeImpl(const ARuntimeClass* type) const {
  return type == MultistoryStairsType::s_GetARunTimeClass();
}

Err MultistoryStairs::changeTypeIdImpl(ElementId id, ElementId*, bool) {
  setTypeId(id);
  return ErrCode::ok;
}

// -- Members

Arr<ElementId> MultistoryStairs::getAllMemberIds() const {
  Arr<ElementId> ids;
  if (const GroupHelper* group = getGroupHelper())
    group->appendMemberIds(ids);
  else
    warn("Cannot get the group helper of multistory stairs!");
  return ids;
}

ElementIdSet MultistoryStairs::getAllStairsIds() const {
  ElementIdSet ids;
  for (ElementId id : getAllMemberIds())
    if (getOther<StairsElement>(id)) ids.insert(id);
  return ids;
}

Arr<StairsElement*> MultistoryStairs::getAllStairs() const {
  Arr<StairsElement*> members;
  for (ElementId id : getAllStairsIds()) members.append(getOther<StairsElement>(id));
  return members;
}

StairsElement* MultistoryStairs::getMember(ElementId stairsId) const {
  auto* stairs = getOther<StairsElement>(stairsId);
  return stairs && stairs->getMultistoryStairsId() == getId() ? stairs : nullptr;
}

bool MultistoryStairs::isMemberStairs(const StairsElement* stairs) const {
  checks(FUNCTION_ID).notNull(stairs, "stairs");
  return getMember(stairs->getId()) == stairs;
}

void MultistoryStairs::checkIsMember(const FunctionId& operation, const StairsElement* stairs) const {
  checks(operation)
      .notNull(stairs, "stairs")
      .that(isMemberStairs(stairs), "stairs", "The input stairs is not a member of this multistory stairs.");
}

static ElementIdSet withItsComponents(const StairsElement& stairs) {
  ElementIdSet ids{stairs.getId()};
  stairs.getStairsContentIds(&ids);
  return ids;
}

Err MultistoryStairs::attachStairs(ADocument* aDoc, ElementId stairsId) {
  checks(FUNCTION_ID).notNull(aDoc, "aDoc");
  const auto* stairs = aDoc->get<StairsElement>(stairsId);
  if (!stairs) return warnAnd("Where is the stair element?");
  GroupHelper* group = getGroupHelperForWrite();
  if (!group || !stairs->getGroupHelper()) return warnAnd("Where is the group helper?");
  if (ElementId other; MultistoryStairsMembership::isAMember(stairs, &other) && other != getId())
    return ErrCode::failed;
  markAtomTouched(AtomKind::groupMembers);
  aDoc->markAtomTouched(AtomKind::groupMembers, stairsId);  // the outline of a member starts elsewhere
  return group->addMembers(aDoc, withItsComponents(*stairs)) ? group->makeConsistent(aDoc) : ErrCode::failed;
}

Err MultistoryStairs::detachStairs(ADocument* aDoc, ElementId stairsId) {
  checks(FUNCTION_ID).notNull(aDoc, "aDoc");
  const auto* stairs = aDoc->get<StairsElement>(stairsId);
  if (!stairs) return warnAnd("Where is the stairs?");
  GroupHelper* group = getGroupHelperForWrite();
  if (!group || !stairs->getGroupHelper()) return warnAnd("Where is the group helper?");
  markAtomTouched(AtomKind::groupMembers);
  aDoc->markAtomTouched(AtomKind::groupMembers, stairsId);
  group->removeMembers(aDoc, withItsComponents(*stairs));
  return group->makeConsistent(aDoc);
}

void MultistoryStairs::detachAllStairsElements() {
  ElementIdSet ids;
  for (ElementId id : getAllMemberIds()) ids.insert(id);
  if (ids.empty()) return;
  markAtomTouched(AtomKind::groupMembers);
  getGroupHelperForWrite()->removeMembers(getDocument(), ids);
}

// -- Levels

ElementIdSet MultistoryStairs::getStairsPlacementLevels(const StairsElement* stairs) const {
  checkIsMember(FUNCTION_ID, stairs);
  return Members::placementLevels(*stairs);
}

StairsElement* MultistoryStairs::getStairsOnLevel(ElementId level) const {
  for (StairsElement* stairs : getAllStairs())
    if (Members::placementLevels(*stairs).contains(level)) return stairs;
  return nullptr;
}

ElementIdSet MultistoryStairs::getAllConnectedLevels() const {
  ElementIdSet levels;
  for (const StairsElement* stairs : getAllStairs()) {
    for (ElementId level : Members::placementLevels(*stairs)) levels.insert(level);
    levels.insert(stairs->getTopLevelId());
    if (stairs->getNumberOfInstances() > 0) levels.insert(stairs->getInstancesUpToLevelId());
  }
  levels.erase(invalidElementId);
  return levels;
}

Arr<ElementId> MultistoryStairs::getAllConnectedSortedLevels() const {
  return Storeys::sorted(*getDocument(), getAllConnectedLevels());
}

ElementIdSet MultistoryStairs::getConnectedAndExcludedLevels() const {
  ElementIdSet levels = getAllConnectedLevels();
  for (ElementId level : m_excludedBaseLevelIds) levels.insert(level);
  return levels;
}

ElementIdSet MultistoryStairs::findStairsOfSameLevelHeightInMultistoryStairs(ElementId level, bool onlyPinned,
                                                                             bool firstOnly) const {
  if (!level.isValid()) return warnAnd("Bad arguments!", ElementIdSet());
  const auto storeys = Storeys::between(*getDocument(), getAllConnectedSortedLevels());
  const double height = storeys.contains(level) ? storeys.at(level).height : 0;
  ElementIdSet found;
  for (const StairsElement* stairs : getAllStairs()) {
    const Storeys::Storey* storey = storeys.lookup(stairs->getBaseLevelId());
    if (!storey || stairs->getBaseLevelId() == level || !doublesAlmostEqual(storey->height, height)) continue;
    if (onlyPinned && !stairs->getIsPinned()) continue;
    found.insert(stairs->getId());
    if (firstOnly) break;
  }
  return found;
}

// -- Parameters

static const ParamTableInit multistoryParameters([](ParamTable& table) {
  auto level = makeOwner<ParamDefLevel>(ElementId(MultistoryStairsParameter::refLevel));
  level->setNoneChoice({"IDS_EXPLICIT", 10180});
  table.addParam(std::move(level));
  table.add<ParamDefValue>(MultistoryStairsParameter::actualTreadDepth, SpecTypeId::Length, AllowedValues::Positive);
});

void MultistoryStairs::listParams(Arr<ElementId>& ids) const {
  ids.append(ElementId(MultistoryStairsParameter::refLevel));
  ids.append(ElementId(MultistoryStairsParameter::actualTreadDepth));
  Element::listParams(ids);
}

Owner<ParameterValue> MultistoryStairs::getParameterValueImpl(ElementId id) const {
  if (id == ElementId(MultistoryStairsParameter::refLevel)) return makeOwner<ElementIdParameterValue>(m_refLevelId);
  if (id == ElementId(MultistoryStairsParameter::actualTreadDepth))
    return makeOwner<DoubleParameterValue>(m_actualTreadDepth);
  return Element::getParameterValueImpl(id);
}

Err MultistoryStairs::setParameterValueImpl(ElementId id, const ParameterValue& value) {
  if (id == ElementId(MultistoryStairsParameter::refLevel)) {
    if (!value.isElementId()) return ErrCode::failed;
    setRefLevelId(value.asElementId());
  } else if (id == ElementId(MultistoryStairsParameter::actualTreadDepth)) {
    if (!value.isDouble()) return ErrCode::failed;
    setActualTreadDepth(value.asDouble());
  } else {
    return Element::setParameterValueImpl(id, value);
  }
  return ErrCode::ok;
}

bool MultistoryStairs::isParameterModifiableImpl(ElementId id) const {
  return id != ElementId(MultistoryStairsParameter::refLevel) && Element::isParameterModifiableImpl(id);
}

// -- What the host asks

Err MultistoryStairs::getPreferredMoveNormVector(const Pick& pick, XYZ& normal, bool* isBinding) const {
  if (!isElemPick(pick)) return Element::getPreferredMoveNormVector(pick, normal, isBinding);
  normal = zAxis;
  assignOutput(isBinding, true);
  return ErrCode::ok;
}

static void printIds(ADumpContext& context, const char* format, const ElementIdSet& ids) {
  AString list;
  for (ElementId id : ids) list += AString::format("%I64d; ", id);
  context.print(format, ids.count(), list);
}

void MultistoryStairs::dump(ADumpContext& context) const {
  context.print("\n-------------------------------------------------\n");
  Element::dump(context);
  context.print("Standard Stairs: %I64d\n", m_standardStairsId);
  context.print("Reference level: %I64d\n", m_refLevelId);
  context.print("Actual thread depth: %f\n", m_actualTreadDepth);
  context.print("MS Stairs Type: %I64d\n", m_typeId);
  context.print("MS align with first riser: %s\n", m_alignWithFirstRiser ? "true" : "false");
  printIds(context, "The new Multistory Stairs have %d stairs: %s\n", getAllStairsIds());
  for (const StairsElement* stairs : getAllStairs()) stairs->dump(context);
  printIds(context, "There are %d levels that Multistory Stairs won't created on them: %s\n", m_excludedBaseLevelIds);
  ElementIdSet sketched;
  for (ElementId id : getAllMemberIds())
    if (const auto* run = getOther<StairsRun>(id); run && run->isSketchedRun()) sketched.insert(id);
  printIds(context, "There are %d sketched-based runs in Multistory Stairs: %s\n", sketched);
}

bool DLLAccess_AscendraDBImpl::isMultistoryStairs(const Element* element) const {
  return as<MultistoryStairs>(element);
}
