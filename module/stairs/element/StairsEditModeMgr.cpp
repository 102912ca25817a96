#include "stairs/element/StairsEditModeMgr.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/EditModeEvents.h"
#include "TolvaneDB/ElemRecAccess.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "Velkin/Controls.h"
#include "Velkin/Dimension.h"
#include "Velkin/Level.h"
#include "Velkin/RefPlane.h"
#include "Velkin/Sketch.h"
#include "Velkin/SketchPlane.h"
#include "frame/AtomKinds.h"
#include "frame/EditModeSession.h"
#include "frame/TypeKind.h"
#include "frame/Warn.h"
#include "stairs/annotation/StairsPathElement.h"
#include "stairs/component/AscendraBasicWarning.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/editing/StairsControls.h"
#include "stairs/element/RiserCount.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsElementMembership.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsEditModeMgrs.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/support/StairsSupport.h"

RUNTIME_CLASS_IMPL(StairsEditModeMgr, 4, makeADDEntry("m_transactionGroupName", &Self::m_transactionGroupName),
                   makeADDEntry("m_overhangBefore", &Self::m_overhangBefore),
                   makeADDEntry("m_isCreatingStairs", &Self::m_isCreatingStairs),
                   makeADDEntry("m_numOfBdriesNoRailing", &Self::m_numOfBdriesNoRailing))

namespace {

const char* const finishTransaction = "Finish stairs";  // for the list of what can be undone
constexpr int startedByUser = 50080, startedPlainly = 32776;

template <class T>
void setInfoField(AppInfo& info, T& field, const T& value) {
  if (field == value) return;
  info.preTouchAppInfo();
  field = value;
}

void touchStairsAndComponents(ADocument& document, const StairsElement& stairs) {
  document.markAtomTouched(AtomKind::element, stairs.getId());
  for (ElementId id : stairs.getStairsRunsAndLandings()) {
    const auto* component = document.get<StairsRunAndLanding>(id);
    if (!component) continue;
    document.markAtomTouched(AtomKind::appearance, id);
    for (ElementId support : component->getStringerArr()) document.markAtomTouched(AtomKind::appearance, support);
    document.markAtomTouched(AtomKind::appearance, component->getTriserSymId());
  }
}

// The default type of new stairs, made with the types that it needs when there is none.
ElementId ensureDefaultStairsTypes(ADocument& document) {
  RailingUtils::addDefaultNewRailingSystemType(&document);
  if (!StairsUtils::doesStairsRelatedTypesExist(&document)) {
    StairsUtils::ensureStairsRelatedTypesExist(&document);
    SymbolIdMgr* defaults = getSymbolIdMgrForWrite(&document);
    defaults->setDefaultElementTypeId(TypeKinds::run.group, StairsUtils::getDefaultStairsRunTypeId(&document));
    defaults->setDefaultElementTypeId(TypeKinds::landing.group, StairsUtils::getDefaultStairsLandingTypeId(&document));
    defaults->setDefaultElementTypeId(TypeKinds::support.group, StairsUtils::getDefaultStairsSupportTypeId(&document));
  }
  StairsUtils::ensureMultistoryStairsTypeExist(&document);
  return StairsUtils::getDefaultStairsTypeId(&document);
}

// Where a new stairs stands and how it ends: at a top level or after a height.
struct StairsSite {
  ElementId baseLevelId, topLevelId;
  double height = 0;
};

// Null when no risers fit into the height; what was made must then be rolled back.
StairsElement* createStairs(ADocument& document, ElementId typeId, const StairsSite& site) {
  const auto* type = document.get<StairsType>(typeId);
  if (!type) throw ArgumentException(FUNCTION_ID, "stairsTypeId", "The specified element id is is not a StairsType.");
  StairsElement* stairs = StairsElement::create(&document, typeId);
  if (!stairs) return nullptr;
  stairs->setBaseLevelId_(site.baseLevelId);
  stairs->setTopLevelId_(site.topLevelId);
  stairs->setStairsHeight_(
      site.topLevelId.isValid() ? stairs->getStairsTopElevation() - stairs->getStairsBottomElevation() : site.height);
  if (type->getMaxRiserHeight() <= almostZero) return warnAnd<StairsElement*>("Max riser height is invalid.", nullptr);
  const double height = stairs->getStairsHeight();
  const int count = RiserCount::needed(height, type->getMaxRiserHeight());
  if (count <= 0 || height / count < RiserCount::leastRiserHeight) return nullptr;
  stairs->setActualRiserHeight(height / count);
  stairs->setActualTreadDepth_(std::max(stairs->getActualTreadDepth(), type->getMinTreadDepth()));
  return stairs;
}

// Runs the work, which answers the stairs of the mode, in one transaction.
ElementId startInTransaction(ADocument* document, const AString& name, bool strict,
                             const std::function<ElementId()>& work) {
  Transaction transaction(document);
  if (transaction.start(name) != TransactionStatus::Started) return invalidElementId;
  const ElementId stairsId = work();
  if (!stairsId.isValid()) return invalidElementId;
  if (transaction.commit() != TransactionStatus::Committed && strict)
    throw InvalidOperationException(FUNCTION_ID, "Cannot commit StairsEditModeScope due to unresolved errors.");
  return isStairsInEditing(document, stairsId) ? stairsId : invalidElementId;
}

}  // namespace

// -- Access

const StairsEditModeMgr* getStairsEditModeMgr(const ADocument* document) {
  return AppInfo::get<StairsEditModeMgr>(document, AppInfoType::stairsEditMode);
}

StairsEditModeMgr* getStairsEditModeMgrForWrite(ADocument* document) {
  return EditModeSession::getOrAddMode<StairsEditModeMgr>(document, AppInfoType::stairsEditMode);
}

bool isStairsInEditing(const ADocument* document, ElementId stairsId) {
  const StairsEditModeMgr* mode = getStairsEditModeMgr(document);
  if (!stairsId.isValid() || !mode || mode->getEditedElemId() != stairsId) return false;
  const Element* stairs = document->getElement(stairsId);
  return (stairs && stairs->getIsEdited()) ||
         warnAnd("Something is wrong: current stairs status is not consistent with StairsEditModeMgr", false);
}

void StairsEditModeMgr::setTransactionGroupName(const AString& name) {
  setInfoField(*this, m_transactionGroupName, name);
}
void StairsEditModeMgr::setNumOfBdriesNoRailing(int count) { setInfoField(*this, m_numOfBdriesNoRailing, count); }

void StairsEditModeMgr::leaveAfterLoad() {
  if (Element* stairs = getEditedElem()) stairs->markAtomTouched(StairsAtom::editingFinished);
  setConnectedLevels({});
  ConnectLevelsEditModeMgr::leaveAfterLoad();
}

// -- Start

ElementId StairsEditModeMgr::startEditing(ADocument* document, ElementId stairsTypeId, ElementId baseLevelId,
                                          ElementId topLevelId, const AString& transactionName, bool strict,
                                          bool plainStart) {
  return startInTransaction(document, transactionName, strict, [&] {
    return startCreating(*document, stairsTypeId, baseLevelId, topLevelId, 0, transactionName, plainStart);
  });
}

ElementId StairsEditModeMgr::startEditing(ADocument* document, ElementId baseLevelId, ElementId topLevelId,
                                          const AString& transactionName, bool strict, bool plainStart) {
  return startInTransaction(document, transactionName, strict, [&] {
    return startCreating(*document, ensureDefaultStairsTypes(*document), baseLevelId, topLevelId, 0, transactionName,
                         plainStart);
  });
}

ElementId StairsEditModeMgr::startEditing(ADocument* document, ElementId baseLevelId, double height,
                                          const AString& transactionName, bool strict, bool plainStart) {
  return startInTransaction(document, transactionName, strict, [&] {
    setConnectedLevels({});
    return startCreating(*document, ensureDefaultStairsTypes(*document), baseLevelId, invalidElementId, height,
                         transactionName, plainStart);
  });
}

ElementId StairsEditModeMgr::startEditing(ADocument* document, ElementId stairsId, const AString& transactionName,
                                          bool strict, bool plainStart) {
  return startInTransaction(document, transactionName, strict, [&] {
    return startEditing(document, stairsId, false, transactionName, plainStart) ? invalidElementId : stairsId;
  });
}

ElementId StairsEditModeMgr::startCreating(ADocument& document, ElementId stairsTypeId, ElementId baseLevelId,
                                           ElementId topLevelId, double height, const AString& transactionName,
                                           bool plainStart) {
  const StairsElement* stairs = createStairs(document, stairsTypeId, {baseLevelId, topLevelId, height});
  if (!stairs) return invalidElementId;
  const ElementId id = stairs->getId();  // a failure destroys the stairs
  return startEditing(&document, id, true, transactionName, plainStart) ? invalidElementId : id;
}

Err StairsEditModeMgr::startEditing(ADocument* document, ElementId stairsId, bool isCreating,
                                    const AString& transactionName, bool plainStart) {
  if (!document || document->getOpenEditMode() || getStairsEditModeMgr(document) != this) return ErrCode::failed;
  auto* stairs = document->get<StairsElement>(stairsId);
  if (!stairs) return warnAnd("Where is stairs?");
  if (!stairs->getStairsType()) return warnAnd("Where is stairs type?");

  return EditModeSession::enter(*document, [&]() -> Err {
    setTransactionGroupName(transactionName);
    setInfoField(*this, m_isCreatingStairs, isCreating);
    m_isPickingLevels = false;
    const int numRailings = isCreating ? 0 : RailingUtils::getTakenRailingLocations(*stairs).count();
    setNumOfBdriesNoRailing(numRailings > 0 ? stairs->getStairsRailingPaths().count() - numRailings : -1);

    setEditedElemId(stairsId);
    if (isCreating)
      stairs->updateForTypeChange();
    else if (stairs->getStairsType()->isTreadTooShallow(stairs->getActualTreadDepth()))
      AscendraBasicWarning(stairsId, AscendraBasicWarning::ActualTreadDepthLessThanMinimum)
          .updateWarning(document, StairsUtils::hasComponentRun(stairs));
    touchStairsAndComponents(*document, *stairs);
    if (const Err err = document->regenerate("StairsEditModeMgr::startEditing")) return err;
    stairs = document->get<StairsElement>(stairsId);
    if (!stairs) return warnAnd("Where is stairs?");
    setInfoField(*this, m_overhangBefore, findOverhang(*stairs));
    OnStartEditingEvent(this, document, isCreating && !plainStart ? startedByUser : startedPlainly).raise();
    return ErrCode::ok;
  });
}

StairsEditModeMgr::Overhang StairsEditModeMgr::findOverhang(const StairsElement& stairs) {
  if (stairs.getStairsRunsAndLandings().empty()) return {};
  double top = 0, bottom = 0;
  stairs.getTopAndBottomComponents(nullptr, nullptr, &top, &bottom);
  return {stairs.getStairsBottomElevation() - bottom, top - stairs.getStairsTopElevation()};
}

// -- Finish

Err StairsEditModeMgr::finish(ADocument* document, FinishEditingOptions& options) {
  StairsEditModeMgr* mode = getStairsEditModeMgrForWrite(document);
  if (!mode) return warnAnd("Where is the stairs edit mode mgr?");
  if (!mode->inEditMode())
    return warnAnd("This method is supposed to be called only when StairsEditModeMgr is active.");
  // It is gone when it was the member of a storey whose level was moved above all others.
  const auto* stairs = as<StairsElement>(mode->getEditedElem());
  if (stairs && !stairs->getStairsRunsAndLandings().empty())
    return EditModeSession::leave(*document, *mode, finishTransaction, options,
                                  [&] { return mode->postEndEditing(*document); });
  return mode->m_isCreatingStairs ? mode->cancel(document) : mode->deleteEditingStairsAndFinish(*document, options);
}

Err StairsEditModeMgr::deleteEditingStairsAndFinish(ADocument& document, FinishEditingOptions& options) {
  return EditModeSession::leave(document, *this, finishTransaction, options, [&] {
    const ElementId stairsId = getEditedElemId();
    setEditedElemId(invalidElementId);
    setConnectedLevels({});
    document.deleteElementAndChildren(stairsId);
    return document.regenerate("StairsEditModeMgr::deleteEditingStairsAndFinish");
  });
}

// The closing work on the stairs. Each step may end its life, so it is looked up again after a regeneration.
Err StairsEditModeMgr::postEndEditing(ADocument& document) {
  const char* const regenerationName = "StairsEditModeMgr::postEndEditing";
  const ElementId stairsId = getEditedElemId();
  auto* stairs = document.get<StairsElement>(stairsId);
  if (!stairs) return warnAnd("Where is the stairs element?");
  const bool hasStoreyChanged =
      getMovedLevelIds().contains(stairs->getBaseLevelId()) || getMovedLevelIds().contains(stairs->getTopLevelId());
  setEditedElemId(invalidElementId);

  if (!StairsUtils::hasComponentRun(stairs))
    AscendraBasicWarning(stairsId, AscendraBasicWarning::ActualTreadDepthLessThanMinimum)
        .updateWarning(&document, false);
  const ElementId pathTypeId =
      m_isCreatingStairs ? StairsUtils::getDefaultStairsPathTypeId(&document) : invalidElementId;
  if (pathTypeId.isValid())
    StairsPathElement::createStairsPathElements(&document, HostOrLinkElementId(stairsId), pathTypeId);
  ElementId multistoryStairsId;
  // A member that was made shorter than its storey stays so, but it follows levels that have moved meanwhile. One that
  // could not fit its storey before goes on waiting for another height.
  const Overhang overhang = findOverhang(*stairs);
  const bool endsElsewhere = std::abs(overhang.atBottom - m_overhangBefore.atBottom) > almostZero ||
                             std::abs(overhang.atTop - m_overhangBefore.atTop) > almostZero;
  if (MultistoryStairsMembership::isAMember(stairs, &multistoryStairsId) && !hasStoreyChanged && endsElsewhere)
    MultistoryStairsUtils::adjustStairsOffset2MeetStairsHeight(&document, stairs, false, 0);
  getSymbolIdMgrForWrite(&document)->setDefaultElementTypeId(TypeKinds::stairs.group, stairs->getTypeId());

  touchStairsAndComponents(document, *stairs);
  stairs->markAtomTouched(StairsAtom::editingFinished);
  if (const Err err = document.regenerate(regenerationName)) return err;
  if (multistoryStairsId.isValid() && (hasStoreyChanged || endsElsewhere))
    document.markAtomTouched(MultistoryStairsAtom::integrity, multistoryStairsId);

  stairs = document.get<StairsElement>(stairsId);
  // Of a stairs that had railings only when each path had one, for then new paths want theirs too.
  if (stairs && (!stairs->getRailingsCreated() || m_numOfBdriesNoRailing == 0)) {
    Arr<ElementId> created;
    const Arr<int> taken = RailingUtils::getTakenRailingLocations(*stairs);
    StairsUtils::createRailingsForStairs(&document, stairs, -1, &created, &taken);
    if (!created.empty())
      if (const Err err = document.regenerate(regenerationName)) return err;
  }

  const ElementIdSet levels = getConnectedLevels();
  setConnectedLevels({});
  if (levels.empty() || !document.get<StairsElement>(stairsId)) return ErrCode::ok;
  MultistoryStairs* multistoryStairs = MultistoryStairs::create(&document, stairsId, false, 0);
  if (!multistoryStairs) return ErrCode::ok;
  const bool alignsRisers = getMultistoryStairsConnectedLevelsEditModeMgr(&document) &&
                            MultistoryStairsConnectedLevelsEditModeMgr::getAlignWithFirstRiser();
  if (const Err err = multistoryStairs->alignStairsToLevels(levels, alignsRisers)) return err;
  return document.regenerate(regenerationName);
}

// -- Members

void addElementToStairsGroup(ADocument* document, StairsElement* stairs, const Element* element) {
  ElementId current;
  if (!document || !stairs || !element) return;
  if (StairsElementMembership::isAMember(element, &current) && current == stairs->getId()) return;
  GroupHelper* group = stairs->getGroupHelperForWrite();
  if (!group) return;
  group->addMembers(document, {element->getId()});
  group->makeConsistent(document);
}

static bool isComponentOrSupport(const Element& element) {
  return as<StairsRunAndLanding>(&element) || as<StairsSupport>(&element);
}

void StairsEditModeMgr::onElementSetTransient(ElementId id, ADocument* document) {
  auto* stairs = document->get<StairsElement>(getEditedElemId());
  const Element* element = document->getElement(id);
  if (!stairs || !element) return;
  if (!element->isTransient() && isComponentOrSupport(*element)) {
    addElementToStairsGroup(document, stairs, element);
  } else if (ElementId current; StairsElementMembership::isAMember(element, &current) && current == stairs->getId()) {
    GroupHelper* group = stairs->getGroupHelperForWrite();
    group->removeMembers(document, {id});
    group->makeConsistent(document);
  }
  onElementAddition(id, document);
}

// The planes that the system makes for the path of a rail are none, though they may come while a stairs is edited.
static bool isDrawingAid(const Element* element) {
  const auto* plane = as<RefPlane>(element);
  return as<Dimension>(element) || (plane && plane->isDeletionByUserAllowed() && !as<ProfileRefPlane>(plane));
}

void StairsEditModeMgr::onElementAddition(ElementId id, ADocument* document) {
  const Element* element = document->getElement(id);
  if (isDrawingAid(element) && !element->isTransient() && !element->isProvisional())
    addElementToStairsGroup(document, document->get<StairsElement>(getEditedElemId()), element);
}

bool StairsEditModeMgr::quickRejectElementVisibilityByEditMode(const ElemRecAccess& record) const {
  const Element* element = record.getElement();
  ElementId stairsId;
  if (!isDrawingAid(element) || !StairsElementMembership::isAMember(element, &stairsId)) return false;
  const auto* stairs = element->getOther<StairsElement>(stairsId);
  return stairs && !stairs->isInEditMode();
}

// Also those of a stairs that does not stand in the building yet.
static bool isStairsMemberModifiable(ElementId editedId, const Element* element) {
  ElementId stairsId;
  if (!StairsElementMembership::isAMember(element, &stairsId)) return false;
  const Element* stairs = element->getOtherElement(stairsId);
  return stairsId == editedId ||
         (stairs && (stairs->isProvisional() || stairs->isTransient() || stairs->isUnplaced_() ||
                     ElementCutting::isDummyParent(element->getDocument(), stairsId)));
}

static const Sketch* findSketchOf(const Element& element) {
  if (const auto* membership = element.getCell<SketchMembership>())
    return element.getOther<Sketch>(membership->getGroupId());
  if (const auto* plane = as<SketchPlane>(&element)) return element.getOther<Sketch>(plane->getSketchId_());
  return as<Sketch>(&element);
}

bool StairsEditModeMgr::isElementModifiable(const ElemRecAccess& record, bool check) const {
  if (!inEditMode() || !check || isElementModifiableGeneric(record, check)) return true;
  const Element* element = record.getElement();
  if (!element) return warnAnd("No element for checking?", true);
  if (element->getId() == getEditedElemId() || StairsUtils::allowLevelLandingCreation()) return true;
  if (isComponentOrSupport(*element) && !StairsElementMembership::isAMember(element)) return true;
  const Sketch* sketch = findSketchOf(*element);
  return isStairsMemberModifiable(getEditedElemId(), element) ||
         (sketch && isStairsMemberModifiable(getEditedElemId(), sketch->getUser()));
}

// A control stands for what it serves; null when that is gone.
static const Element* findServedElement(const Element& element) {
  if (const auto* control = as<ControlElem>(&element)) return control->getElement();
  if (const auto* handle = as<StairsLandingDragControl>(&element))
    return element.getOtherElement(handle->getLandingId());
  return &element;
}

bool StairsEditModeMgr::isOutOfModeElement(const Element& element) const {
  if (m_isPickingLevels)
    return StairsUtils::improvedMultiSelection() ? ConnectLevelsEditModeMgr::isOutOfModeElement(element)
                                                 : !canAddConnectedLevel(&element);
  const Element* target = findServedElement(element);
  ElementId stairsId;
  if (const auto* component = as<StairsRunAndLanding>(target))
    stairsId = component->getStairsId();
  else if (const auto* support = as<StairsSupport>(target))
    stairsId = support->getHostStairsId();
  else
    StairsElementMembership::isAMember(target, &stairsId);
  if (inEditMode() && stairsId == getEditedElemId()) return false;
  return !as<Dimension>(target) || !target->isTransient();
}

// -- Connected levels

// The stairs serves its own levels anyhow and crosses those between them.
bool StairsEditModeMgr::canAddConnectedLevel(const Element* element) const {
  const auto* level = as<Level>(element);
  if (!level || (StairsUtils::improvedMultiSelection() && getConnectedLevels().contains(level->getId()))) return false;
  const auto* stairs = as<StairsElement>(getEditedElem());
  return !stairs || level->getElevation() >= stairs->getStairsTopElevation() + almostZero ||
         level->getElevation() <= stairs->getStairsBottomElevation() - almostZero;
}

bool StairsEditModeMgr::canRemoveConnectedLevel(const Element* element) const {
  return element && getConnectedLevels().contains(element->getId());
}
