#include "stairs/element/StairsElement.h"

#include "Orbisk/CurveLoop.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/ADumpContext.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/DocumentValidation.h"
#include "TolvaneDB/PostedWarning.h"
#include "TolvaneDB/SymbolIdMgrTable.h"
#include "Velkin/Level.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/TypeKind.h"
#include "frame/Warn.h"
#include "stairs/component/FacePatternHelper.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsElementGroupHelper.h"
#include "stairs/element/StairsType.h"
#include "stairs/multistory/MultistoryStairsDataCell.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/reference/StairsElementRefGStep.h"

RUNTIME_CLASS_IMPL(StairsElement, 6, makeADDEntry("m_registeredRailings", &Self::m_registeredRailings),
                   makeADDEntry("m_runsAndLandings", &Self::m_runsAndLandings),
                   makeADDEntry("m_stairsBndryCurves2d", &Self::m_stairsBndryCurves2d),
                   makeADDEntry("m_stairsRailingPaths", &Self::m_stairsRailingPaths),
                   makeADDEntry("m_supports", &Self::m_supports),
                   makeADDEntry("m_actualRiserHeight", &Self::m_actualRiserHeight),
                   makeADDEntry("m_actualTreadDepth", &Self::m_actualTreadDepth),
                   makeADDEntry("m_baseLevelId", &Self::m_baseLevelId),
                   makeADDEntry("m_baseLevelOffset", &Self::m_baseLevelOffset),
                   makeADDEntry("m_multistoryUpToLevelId", &Self::m_multistoryUpToLevelId),
                   makeADDEntry("m_stairsHeight", &Self::m_stairsHeight),
                   makeADDEntry("m_topLevelId", &Self::m_topLevelId),
                   makeADDEntry("m_topLevelOffset", &Self::m_topLevelOffset), makeADDEntry("m_typeId", &Self::m_typeId),
                   makeADDEntry("m_actualNumberOfRisers", &Self::m_actualNumberOfRisers, Measure::Count),
                   makeADDEntry("m_numberOfRisersAsked", &Self::m_numberOfRisersAsked, Measure::Count),
                   makeADDEntry("m_heightOfRisers", &Self::m_heightOfRisers),
                   makeADDEntry("m_triserNumberBaseIndex", &Self::m_triserNumberBaseIndex),
                   makeADDEntry("m_isEdited", &Self::m_isEdited), makeADDEntry("m_isPinned", &Self::m_isPinned),
                   makeADDEntry("m_railingsCreated", &Self::m_railingsCreated),
                   makeADDEntry("m_userChangedRiserHeight", &Self::m_userChangedRiserHeight),
                   detached("m_levelsOfInstances", &Self::upgrade_m_levelsOfInstances_),
                   detached("m_instancesUpToLevelId", &Self::upgrade_m_instancesUpToLevelId_))

static constexpr double heightOfNewStairs = 10;

namespace {
// The cell of every stairs that answers the materials of its faces.
class StairsElementPatternHelper : public FacePatternHelper {
  RUNTIME_CLASS(StairsElementPatternHelper, PatternHelper)
};
RUNTIME_CLASS_IMPL(StairsElementPatternHelper, 0)
}  // namespace

// -- Creation

StairsElement::StairsElement() = default;
StairsElement::StairsElement(const ControlledDocAccess& access) : Element(access) {
  getOrCreateGroupHelper();
  getGeomStepsForWrite().addGStep(makeOwner<StairsElementRefGStep>());
  getOrCreatePatternHelper();
}
StairsElement::~StairsElement() = default;

StairsElement* StairsElement::create(ADocument* pADoc, ElementId stairsTypeId, ElementId, bool dummy, bool transient) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  return create_(pADoc, stairsTypeId, dummy, transient);
}

StairsElement* StairsElement::create_(ADocument* document, ElementId stairsTypeId, bool dummy, bool transient) {
  if (!document->get<StairsType>(stairsTypeId)) return warnAnd<StairsElement*>("No stairs type.", nullptr);
  auto owned = makeOwner<StairsElement>(document);
  StairsElement* stairs = owned.get();
  stairs->m_stairsHeight = heightOfNewStairs;
  stairs->m_typeId = stairsTypeId;
  if (dummy) stairs->setDummy(true);
  if (transient) stairs->setTransientBeforeAddingToDocument();
  if (!document->addElement_impl(std::move(owned))) return warnAnd<StairsElement*>("Should not happen", nullptr);
  return stairs;
}

bool StairsElement::fitsLoadedElements() const {
  const auto* helper = as<StairsElementGroupHelper>(getGroupHelper());
  return !helper || helper->holdsComponentsOnly();
}

GroupHelper* StairsElement::getOrCreateGroupHelper() {
  if (!getGroupHelper()) addCell(makeOwner<StairsElementGroupHelper>());
  return getGroupHelperForWrite();
}

PatternHelper* StairsElement::getOrCreatePatternHelper() {
  if (!getCell<StairsElementPatternHelper>()) addCell(makeOwner<StairsElementPatternHelper>());
  return getCellForWrite<StairsElementPatternHelper>();
}

bool StairsElement::IsByComponent(ADocument* document, ElementId stairsId) {
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .by(DocumentValidation::validate_isElementValid_, document, "document", stairsId, "stairsId");
  return document->get<StairsElement>(stairsId) != nullptr;
}

AString StairsElement::getName() const {
  AString name;
  name.loadString({"IDS_STAIR", 11099});
  return name;
}

static void dumpWithIds(ADumpContext& context, const StairsElement& stairs, const ElementIdSet& ids, const char* what) {
  AString list;
  for (ElementId id : ids) list += AString::format("%I64d; ", id);
  context.print("The new Stairs have %d %s: %s\n", ids.count(), what, list);
  for (ElementId id : ids)
    if (const Element* element = stairs.getOtherElement(id)) element->dump(context);
}

void StairsElement::dump(ADumpContext& context) const {
  context.print("\n-------------------------------------------------\n");
  Element::dump(context);
  context.print("Base level: %I64d\n", m_baseLevelId);
  context.print("Base level offset: %f\n", m_baseLevelOffset);
  context.print("Top level: %I64d\n", m_topLevelId);
  context.print("Top level offset: %f\n", m_topLevelOffset);
  context.print("Stairs height: %f\n", m_stairsHeight);
  context.print("Actual riser height: %f\n", m_actualRiserHeight);
  context.print("Actual thread depth: %f\n", m_actualTreadDepth);
  context.print("Actual risers number: %d\n", m_actualNumberOfRisers);
  context.print("Stairs Type: %I64d\n", m_typeId);
  if (instances()) instances()->dump(context);
  dumpWithIds(context, *this, getStairsRunsAndLandings(), "runs/landings");
  dumpWithIds(context, *this, getStairsSupports(), "supports");
}

// -- Type

static const SymbolIdMgrTableInit stairsTypes(TypeKinds::stairs.group, "KBZ_StairsType",
                                              {"String_Tolvane_StairsType", 13760}, StairsType::s_GetARunTimeClass());

const StairsType* StairsElement::getStairsType() const {
  if (const auto* type = getOther<StairsType>(m_typeId)) return type;
  return warnAnd<const StairsType*>("No stairs type.", nullptr);
}

bool StairsElement::isValidTypeImpl(const ARuntimeClass* type) const {
  return type->isKindOf(StairsType::s_GetARunTimeClass());
}

Err StairsElement::changeTypeIdImpl(ElementId id, ElementId*, bool) {
  catchUp(*this);
  if (id != m_typeId) setTypeId(id);
  return ErrCode::ok;
}

void StairsElement::setTypeId(ElementId id) {
  setField(m_typeId, id, AtomKind::type);
  if (!MultistoryStairsMembership::isAMember(this)) updateForTypeChange();
}

void StairsElement::updateForTypeChange() {
  const StairsType* type = getStairsType();
  if (!type) return;
  followHeight();
  if (isInEditMode() && getStairsRunsAndLandings().empty()) setActualTreadDepth_(type->getMinTreadDepth());
}

// -- Setters

// The levels and offsets of a stairs are set together, and between two calls the height may be wrong. A member of a
// multistory stairs is compared with its storey by the height before, so there each of them counts.
template <class V, class Set>
static void giveLevels(StairsElement& stairs, const V& old, const V& value, const Set& set) {
  if (detail::sameValue(old, value)) return;
  if (MultistoryStairsMembership::isAMember(&stairs)) catchUp(stairs);
  const GivenValue together(stairs);
  set();
}

void StairsElement::checkLevel(const FunctionId& operation, ElementId id, const char* argument) const {
  checks(operation).ofKind(!getDocument() || getOther<Level>(id), argument, "level");
}

void StairsElement::setBaseLevelId(ElementId id) {
  checkLevel(FUNCTION_ID, id, "baseLevelId");
  giveLevels(*this, m_baseLevelId, id, [&] {
    takeNumbersTo(id);
    setBaseLevelId_(id);
  });
}
void StairsElement::setBaseLevelId_(ElementId id) {
  if (id != m_baseLevelId) takeSketchesTo(id);
  setField(m_baseLevelId, id, AtomKind::parameter, StairsParameter::baseLevel);
}
void StairsElement::setBaseLevelOffset(double offset) {
  checks(FUNCTION_ID).finite(offset, "offset");
  giveLevels(*this, m_baseLevelOffset, offset, [&] { setBaseLevelOffset_(offset); });
}
void StairsElement::setBaseLevelOffset_(double offset) {
  setField(m_baseLevelOffset, offset, AtomKind::parameter, StairsParameter::baseLevelOffset);
}
void StairsElement::setTopLevelId(ElementId id) {
  if (id.isValid()) checkLevel(FUNCTION_ID, id, "topLevelId");
  giveLevels(*this, m_topLevelId, id, [&] { setTopLevelId_(id); });
}
void StairsElement::setTopLevelId_(ElementId id) {
  setField(m_topLevelId, id, AtomKind::parameter, StairsParameter::topLevel);
}
void StairsElement::setTopLevelOffset(double offset) {
  checks(FUNCTION_ID).finite(offset, "offset");
  giveLevels(*this, m_topLevelOffset, offset, [&] { setTopLevelOffset_(offset); });
}
void StairsElement::setTopLevelOffset_(double offset) {
  setField(m_topLevelOffset, offset, AtomKind::parameter, StairsParameter::topLevelOffset);
}
void StairsElement::setMultistoryUpToLevelId(ElementId id) {
  if (id.isValid()) checkLevel(FUNCTION_ID, id, "multistoryUpToLevelId");
  setMultistoryUpToLevelId_(id);
}
void StairsElement::setMultistoryUpToLevelId_(ElementId id) {
  if (setField(m_multistoryUpToLevelId, id, AtomKind::parameter, StairsParameter::multistoryUpToLevel) &&
      !id.isValid() && getDocument())
    BasicWarning(getId(), BasicWarningType::FlightsMissMultistoryTop).updateWarning(getDocAccess(), false);
}
void StairsElement::setTriserNumberBaseIndex(int index) {
  setField(m_triserNumberBaseIndex, index, AtomKind::parameter, StairsParameter::triserNumberBaseIndex);
}

// -- Editing

bool StairsElement::isInEditMode() const { return isStairsInEditing(getDocument(), getId()); }

void StairsElement::setIsEditedImpl_(bool edited) { setField(m_isEdited, edited, AtomKind::appearance); }

// -- Service of the module

bool DLLAccess_AscendraDBImpl::isStairsElement(const Element* element) const { return as<StairsElement>(element); }

ElementId DLLAccess_AscendraDBImpl::getStairsIdForEdit(const ControlledDocAccess& access, ElementId groupMember,
                                                       ElementId id) const {
  const Element* element = access.getElement(id);
  const ElementId stairsId = isStairsElement(element) ? id : getStairsIdOfComponent(element);
  const auto* stairs = as<StairsElement>(access.getElement(stairsId));
  if (!stairs || stairs->isInEditMode()) return invalidElementId;
  const GroupHelper* group = stairs->getGroupHelper();
  return group && group->isAMember(groupMember) ? invalidElementId : stairsId;
}
