#include "legacy/stairs/Stairs_Legacy.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "TolvaneDB/UndoStack.h"
#include "Velkin/Sketch.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/Warn.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/element/StairsUtils.h"

RUNTIME_CLASS_IMPL_AS(
    Stairs_Legacy, "Stairs", 24, makeADDEntry("m_topRiserSegIds", &Self::m_topRiserSegIds),
    makeADDEntry("m_botRiserSegIds", &Self::m_botRiserSegIds), makeADDEntry("m_riserHeight", &Self::m_riserHeight),
    makeADDEntry("m_treadDepth", &Self::m_treadDepth), makeADDEntry("m_savedHeight", &Self::m_savedHeight),
    makeADDEntry("m_downOffset", &Self::m_downOffset), makeADDEntry("m_upOffset", &Self::m_upOffset),
    makeADDEntry("m_sketchId", &Self::m_sketchId), makeADDEntry("m_bottomId", &Self::m_bottomId),
    makeADDEntry("m_topId", &Self::m_topId), makeADDEntry("m_multistoryTopId", &Self::m_multistoryTopId),
    makeADDEntry("m_stairsAttrId", &Self::m_stairsAttrId), makeADDEntry("m_stairsSymbolId", &Self::m_stairsSymbolId),
    makeADDEntry("m_version", &Self::m_version), makeADDEntry("m_leadBoundaryIsLeft", &Self::m_leadBoundaryIsLeft),
    makeADDEntry("m_railingsCreated", &Self::m_railingsCreated),
    makeADDEntry("m_createOldPlanGRep", &Self::m_createOldPlanGRep),
    makeADDEntry("m_useOldStringerHeightDef", &Self::m_useOldStringerHeightDef),
    makeADDEntry("m_flippedForPlan", &Self::m_flippedForPlan), makeADDEntry("m_mirror", &Self::m_mirror),
    makeADDEntry("m_stairsIncomplete", &Self::m_stairsIncomplete),
    makeADDEntry("m_tempGLinePos", &Self::m_tempGLinePos), makeADDEntry("m_runBdryMap", &Self::m_runBdryMap),
    makeADDEntry("m_tempGLines", &Self::m_tempGLines, Slots::MayBeEmpty),
    makeADDEntry("m_orderedRisers", &Self::m_orderedRisers), makeADDEntry("m_leftBdry", &Self::m_leftBdry),
    makeADDEntry("m_rightBdry", &Self::m_rightBdry), makeADDEntry("m_registeredRailings", &Self::m_registeredRailings),
    makeADDEntry("m_registeredRailingsLoc", &Self::m_registeredRailingsLoc),
    makeADDEntry("m_stringerCurveOverrides", &Self::m_stringerCurveOverrides), makeADDEntry("m_pADoc", &Self::m_pADoc),
    detached("m_topRiserId", &Self::upgrade_m_topRiserId_),
    detached("m_bottomRiserId", &Self::upgrade_m_bottomRiserId_),
    detached("m_orderedStairs", &Self::upgrade_m_orderedStairs_),
    detached("m_orderedStairsSet", &Self::upgrade_m_orderedStairs_), step(8, &Self::upgrade_8_),
    step(10, &Self::upgrade_10_), step(11, &Self::upgrade_11_), step(16, &Self::upgrade_16_),
    step(17, &Self::upgrade_17_), step(21, &Self::upgrade_21_))

// -- Creation

Stairs_Legacy::Stairs_Legacy(ADocument* document, ElementId typeId, ElementId sketchId, ElementId baseLevelId,
                             bool isRamp)
    : Element(document),
      m_riserHeight(0),
      m_sketchId(sketchId),
      m_bottomId(baseLevelId),
      m_version(currentVersion),
      m_pADoc(document) {
  if (!isRamp) setStairsAttrId(typeId);
  HeightHelper::createHelper(this)->addOffsetParams();
  setTreadWidth(document->getAUnits_().getUniversalUnits_(3.0, 1.0));
  addStairsUpDownParams(!isRamp);
  addParamInt(ElementId(LegacyStairsParameter::alwaysUseUp), 0);
}

Stairs_Legacy* addAsUserOfItsSketch(ADocument& document, Owner<Stairs_Legacy> stairs) {
  ElementId id;
  {
    const RegenStepRepository::NoSteps noSteps(document.getRegenStepRepository());
    id = document.addElement(std::move(stairs));
  }
  auto* added = document.get<Stairs_Legacy>(id);
  if (added && added->getSketch()) added->getSketch()->setUserId(id);
  return added;
}

Stairs_Legacy* createStairs(ADocument* document, ElementId typeId, ElementId sketchId, ElementId baseLevelId) {
  Stairs_Legacy* stairs =
      addAsUserOfItsSketch(*document, makeOwner<Stairs_Legacy>(document, typeId, sketchId, baseLevelId));
  if (stairs) createStairsSymbol(document, stairs->getId());
  return stairs;
}

void Stairs_Legacy::addDefaultStairsType(ADocument* document) {
  const AUnits& units = document->getAUnits_();
  auto type = makeOwner<StairsAttributes>(
      document, StairsAttributes::Values{.minTreadDepth = units.getUniversalUnits_(11.0 / 12, 0.28),
                                         .maxRiserHeight = units.getUniversalUnits_(7.0 / 12, 0.18),
                                         .stringerThickness = units.getUniversalUnits_(1.0 / 6, 0.05),
                                         .stringerHeight = units.getUniversalUnits_(1.25, 0.4),
                                         .stringerCarriage = units.getUniversalUnits_(0.5, 0.15)});
  type->setName(AString::formatRes({"String_Ascendra_StairsXxx", 6011}, 1));
  auto* added = document->get<StairsAttributes>(document->addSymbol(std::move(type)));
  if (!added) return;
  getSymbolIdMgrForWrite(document)->setDefaultElementTypeId(TypeKinds::legacyStairs.group, added->getId());
  added->postDocAdd();
}

void Stairs_Legacy::fieldsReplaced() {
  m_skipNextHeightUpdate = false;
  m_atRest = {};
  Element::fieldsReplaced();
}

void Stairs_Legacy::recordForUndo() {
  if (ADocument* document = getDocument()) document->undoStack().recordChange(*this);
}

void Stairs_Legacy::takeNotes(const RegenNotes& from) {
  const auto& other = static_cast<const Stairs_Legacy&>(from);
  m_skipNextHeightUpdate = other.m_skipNextHeightUpdate;
  m_atRest = other.m_atRest;
}

// -- Other elements

void Stairs_Legacy::setBottomId(ElementId levelId) {
  const ElementId before = m_bottomId;
  if (!setField(m_bottomId, levelId, AtomKind::parameter, StairsParameter::baseLevel)) return;
  StairsUtils::takeSketchToLevel(getSketch(), before, levelId);
  for (ElementId id : RailingUtils::getHostedRailings(*this))
    StairsUtils::takeSketchToLevel(getOther<Sketch>(getOther<BaseRailing>(id)->getSketchId()), before, levelId);
}

void Stairs_Legacy::setTopId(ElementId levelId) {
  setField(m_topId, levelId, AtomKind::parameter, StairsParameter::topLevel);
}

void Stairs_Legacy::setMultistoryTopId(ElementId levelId) {
  setField(m_multistoryTopId, levelId, AtomKind::parameter, StairsParameter::multistoryUpToLevel);
}

Sketch* Stairs_Legacy::getSketch() const { return getOther<Sketch>(m_sketchId); }

ElementId Stairs_Legacy::getSketchPlaneId() const {
  return getSketch() ? getSketch()->getSketchPlaneId() : invalidElementId;
}

bool Stairs_Legacy::isSketchBeingEdited() const { return getSketch() && getSketch()->isBeingEdited(); }

Arr<CurveElem*> Stairs_Legacy::getSketchLines() const {
  return findSketchLines(*this, getSketch() ? getSketch()->getAllElements() : Arr<ElementId>());
}

Arr<CurveElem*> Stairs_Legacy::getSketchLines(int curveType) const {
  Arr<CurveElem*> lines = getSketchLines();
  std::erase_if(lines, [=](const CurveElem* line) { return StairsCurveData::getStairsCurveType(*line) != curveType; });
  return lines;
}

const StairsSym_Legacy* Stairs_Legacy::getStairsSym_Legacy() const {
  return getOther<StairsSym_Legacy>(m_stairsSymbolId);
}

// -- The type

StairsAttributes* Stairs_Legacy::getStairsAttributes() const {
  if (isARamp()) return warnAnd("getStairsAttributes() should not be called for Ramps", nullptr);
  return getOther<StairsAttributes>(m_stairsAttrId);
}

const StairsAttributes* Stairs_Legacy::findType() const { return isARamp() ? nullptr : getStairsAttributes(); }

bool Stairs_Legacy::isValidTypeImpl(const ARuntimeClass* record) const { return stairsSymbolTest(record); }

Err Stairs_Legacy::changeTypeIdImpl(ElementId typeId, ElementId*, bool) {
  catchUp(*this);
  setStairsAttrId(typeId);
  return ErrCode::ok;
}

void Stairs_Legacy::setStairsAttrId(ElementId id) {
  if (!setField(m_stairsAttrId, id, AtomKind::type) || !findType()) return;
  setTreadDepth(findType()->getMinTreadDepth());
  setActualRiserHeightAndTreadDepth(getMaxRiserHeight(), false);
}

// -- Railings

void Stairs_Legacy::registerRailing(ElementId id) {
  if (!std::ranges::count(m_registeredRailings, id)) getRegisteredRailingsForWrite().append(id);
}

void Stairs_Legacy::unregisterRailing(ElementId id) {
  if (std::ranges::count(m_registeredRailings, id)) std::erase(getRegisteredRailingsForWrite(), id);
}

void Stairs_Legacy::warnIfOutOfDesignOption(const Element& bottomLevel) const {
  if (!canReferenceOneWayGivenDesignOptionRules(bottomLevel))
    warn(
        "Unexpectedly, the bottom level of a stair cannot be referenced by the stair due to design option "
        "restrictions.");
}

bool Stairs_Legacy::canRefViolateDesignOptionRules(const Element* referenced) const {
  return (referenced && std::ranges::count(m_registeredRailings, referenced->getId())) ||
         Element::canRefViolateDesignOptionRules(referenced);
}

// -- Deletion

void Stairs_Legacy::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                       ElementIdSet* weak) const {
  const auto add = [](ElementIdSet* parents, const Arr<ElementId>& ids) {
    for (ElementId id : ids)
      if (parents && id.isValid()) parents->insert(id);
  };
  add(strong, {m_sketchId, m_bottomId, getTypeId(), m_stairsSymbolId});
  add(args.getForCopy() ? strong : weak, {m_topId, m_multistoryTopId});
  add(weak, m_registeredRailings);
  for (const RunBoundaryInfo& run : m_runBdryMap) {
    add(weak, {run.m_runId, run.m_leftBdryId, run.m_rightBdryId});
    add(weak, run.m_orderedRiserIds);
    add(weak, run.m_landingCenterLineIds);
  }
  for (const StringerCurveOverrides& entry : m_stringerCurveOverrides) add(weak, {entry.m_curveElemId});
  Element::addDeletionParents(args, strong, sets, weak);
}

void Stairs_Legacy::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                      ADocument* document) {
  const ElementIdPredicate dies = [&](ElementId id) { return id.isValid() && isDeleted(id); };
  preTouchElement();
  if (dies(m_topId)) {
    // The stairs keeps its height; the top offset now counts from the base level.
    Owner<HeightHelper> offsets = HeightHelper::createHelper(this);
    setTopId(m_bottomId);
    const double savedHeight = Stairs_Legacy::getDefaultHeight();  // not the constant of a ramp
    offsets->setOffset(false, savedHeight + offsets->getOffset(true));
  }
  if (dies(m_multistoryTopId)) setMultistoryTopId(invalidElementId);
  std::erase_if(m_registeredRailings, dies);
  dropDeletedLinesOfRuns(dies);
  std::erase_if(m_stringerCurveOverrides, [&](const auto& entry) { return dies(entry.m_curveElemId); });
  changeAppearance();
  Element::updateForDeletion(args, isDeleted, document);
}

void Stairs_Legacy::dropDeletedLinesOfRuns(const ElementIdPredicate& isDeleted) {
  for (int i = 0; i < getNumRuns();) {
    RunBoundaryInfo& run = m_runBdryMap[i];
    std::erase_if(run.m_orderedRiserIds, isDeleted);
    if (isDeleted(run.m_runId) || run.m_orderedRiserIds.count() < 2) {
      removeRunGeomSteps(run.m_runId);
      m_runBdryMap.removeAt(i);
      if (i > 0) m_runBdryMap[i - 1].m_landingCenterLineIds.clear();
      continue;
    }
    for (ElementId* boundary : {&run.m_leftBdryId, &run.m_rightBdryId})
      if (isDeleted(*boundary)) *boundary = invalidElementId;
    std::erase_if(run.m_landingCenterLineIds, isDeleted);
    ++i;
  }
}

// -- Older versions of the class

void Stairs_Legacy::upgrade_m_orderedStairs_(const Arr<IntStairInfo>& risers, const ClassUpgradeContext&) {
  for (const IntStairInfo& riser : risers) m_orderedRisers.insert(riser);
}

void Stairs_Legacy::upgrade_8_() {
  if (const int count = getNumRisers(); count >= 2) setRiserHeight(getHeight() / (count - 1));
}

void Stairs_Legacy::upgrade_10_() {
  int count = 0;
  for (CurveElem* line : getSketchLines(StairsCurveData::Boundary)) {
    setCurveElemRunAndSide(*line, count, count % 2 == 1);
    ++count;
  }
  markAtomTouched(AtomKind::redoGeometry);
}

void Stairs_Legacy::upgrade_11_() { HeightHelper::createHelper(this)->addOffsetParams(); }

// -- The service

bool DLLAccess_AscendraDBImpl::isLegacyStairs(const Element* element) const { return as<Stairs_Legacy>(element); }

void DLLAccess_AscendraDBImpl::addDefaultStairsType(ADocument* document) {
  Stairs_Legacy::addDefaultStairsType(document);
}

void DLLAccess_AscendraDBImpl::convertLegacyStairsGLinesToCurveElems(ADocument* document) {
  for (Stairs_Legacy* stairs : document->all<Stairs_Legacy>())
    if (!stairs->isARamp()) stairs->convertStairsGLinesToCurveElems(document);
}
