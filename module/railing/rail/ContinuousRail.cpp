#include "railing/rail/ContinuousRail.h"

#include <span>

#include "Lumora/GRep.h"
#include "Lumora/InstanceQueries.h"
#include "Lumora/Pick.h"
#include "Sorvik/FamilyInstance.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/ADumpContext.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ElemRecAccess.h"
#include "TolvaneDB/PickPredicate.h"
#include "TolvaneDB/StyleSettings.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "Velkin/MultiSketchElemEditMgr.h"
#include "frame/AtomKinds.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/PartSettings.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingUtils.h"
#include "railing/rail/ContinuousRailJoinInfo.h"
#include "railing/rail/GivenRailJoins.h"
#include "railing/rail/RailPathProvider.h"
#include "railing/rail/symbol/ContinuousRailSymbol.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/ContinuousRailType.h"
#include "railing/type/HandRailType.h"

RUNTIME_CLASS_IMPL(ContinuousRail, 4, makeADDEntry("m_railPathIdxesMap", &Self::m_railPathIdxesMap),
                   makeADDEntry("m_supportOverrides", &Self::m_supportOverrides),
                   makeADDEntry("m_profileData", &Self::m_profileData),
                   makeADDEntry("m_supportIds", &Self::m_supportIds),
                   makeADDEntry("m_length", &Self::m_length, Measure::Place),
                   makeADDEntry("m_extensionSketchPlanes", &Self::m_extensionSketchPlanes),
                   makeADDEntry("m_extensionHorizentalSketchPlanes", &Self::m_extensionHorizentalSketchPlanes),
                   makeADDEntry("m_profileSymId", &Self::m_profileSymId),
                   makeADDEntry("m_railSystemId", &Self::m_railSystemId), makeADDEntry("m_typeId", &Self::m_typeId),
                   makeADDEntry("m_symbolId", &Self::m_symbolId), makeADDEntry("m_railNum", &Self::m_railNum),
                   makeADDEntry("m_systemGenerated", &Self::m_systemGenerated),
                   makeADDEntry("m_oPathProvider", &Self::m_oPathProvider))

ContinuousRail::ContinuousRail() = default;
ContinuousRail::~ContinuousRail() = default;

ContinuousRail::ContinuousRail(const ControlledDocAccess& access, ElementId railingId, ElementId typeId,
                               RailIndex::Enum railNum, bool systemGenerated)
    : Element(access),
      m_railSystemId(railingId),
      m_typeId(typeId),
      m_railNum(railNum),
      m_systemGenerated(systemGenerated) {
  checks(FUNCTION_ID).inEnum<RailIndex>(m_railNum, "railNum");
}

ContinuousRail* ContinuousRail::addToDocument(Owner<ContinuousRail> rail, bool dummy, bool transient) {
  const BaseRailing* railing = rail->getRailing();
  if (!railing) return warnAnd("Empty host railing.", nullptr);
  ADocument& document = *railing->getDocument();
  rail->setPhaseCreated_(railing->getPhaseCreated_());
  rail->setPhaseDemolished_(railing->getPhaseDemolished_());
  rail->setDummy(dummy);
  if (transient) rail->setTransientBeforeAddingToDocument();
  auto* added = document.get<ContinuousRail>(document.addElement(std::move(rail)));
  if (!added) return warnAnd("Should not happen", nullptr);
  if (const auto* symbol = ContinuousRailSymbol::create(&document, added->getId(), transient))
    added->setSymbolId(symbol->getId());
  return added;
}

ElementId ContinuousRail::getOrAddDefaultType(ADocument& document, const TypeKind& kind, void (*add)(ADocument*)) {
  const auto find = [&] { return getSymbolIdMgr(&document)->getDefaultElementTypeId(kind.group); };
  if (!find().isValid()) add(&document);
  return find().isValid() ? find() : warnAnd("cannot get the def rail type", invalidElementId);
}

// -- Railing and type

double ContinuousRail::getHeightAboveRailingPath() const {
  if (const auto* handRail = as<HandRailType>(getType())) return handRail->getHeight();
  const BaseRailingAttr* railingType = getRailing() ? getRailing()->getBaseRailingAttr() : nullptr;
  return railingType ? railingType->getRailingHeight() : 0;
}

ElementId ContinuousRail::getLineStyleId() const {
  return getDocument()->getStyleSettings().getCategoryTable().getGStyleId(getCategoryId(), GStyleKind::Projection);
}

void ContinuousRail::styleGraphics(GRep& graphics) const {
  constexpr int elementObjectType = 3;
  graphics.setObjectType(elementObjectType);
  graphics.setGStyleId(getLineStyleId());
}

RailIndex::Enum ContinuousRail::getRailPos() const {
  return RailingUtils::isValidRailIndex(m_railNum) ? RailIndex::Enum(m_railNum)
                                                   : warnAnd("Invalid rail position", RailIndex::Top);
}

BaseRailing* ContinuousRail::getRailing() const { return getOther<BaseRailing>(m_railSystemId); }
const ContinuousRailType* ContinuousRail::getType() const { return getOther<ContinuousRailType>(m_typeId); }
ContinuousRailType* ContinuousRail::getTypeFW() { return getOther<ContinuousRailType>(m_typeId); }

Err ContinuousRail::takeTypeFromRailing() {
  const BaseRailing* railing = getRailing();
  if (!railing) return warnAnd("Invalid Railing System");
  const BaseRailingAttr* railingType = railing->getBaseRailingAttr();
  if (!railingType) return warnAnd("Invalid Railing Attributes");
  if (const ElementId id = railingType->getContinousRailTypeId(getRailPos()); id.isValid()) setTypeId(id);
  return ErrCode::ok;
}

Err ContinuousRail::changeTypeIdImpl(ElementId id, ElementId*, bool) {
  if (isLocked()) return takeTypeFromRailing();
  setTypeId(id);
  return ErrCode::ok;
}

ElementId ContinuousRail::getMaterialId() const {
  const ContinuousRailType* type = getType();
  return type ? type->getMaterialId() : warnAnd("Cannot get valid rail type", invalidElementId);
}

Err ContinuousRail::getHeight(double* height) const {
  checks(FUNCTION_ID).notNull(height, "height").reset(height);
  const BaseRailing* railing = getRailing();
  if (!railing) return warnAnd("Could not find BaseRailing", ErrCode::badArgument);
  const BaseRailingAttr* type = railing->getBaseRailingAttr();
  if (!type) return warnAnd("Could not get BaseRailingAttr", ErrCode::badArgument);
  for (const auto& [index, id] : railing->getContinuousRailIds()) {
    if (id != getId()) continue;
    const bool isPrimary = index == RailIndex::LeftPrimary || index == RailIndex::RightPrimary;
    *height = index == RailIndex::Top ? type->getTopRailHeight()
              : isPrimary             ? type->getPrimaryHandrailHeight()
                                      : type->getSecondaryHandrailHeight();
    return ErrCode::ok;
  }
  return warnAnd("RailIndex::Enum updated without updating RailingUtils::getValues");
}

bool ContinuousRail::isRailVer9HostedOnMultistoryStairs() const {
  const BaseRailing* railing = getRailing();
  if (!railing) return warnAnd("Empty host railing.", false);
  return railing->is9XRailing() && railing->isHostedByStairsInMultistoryStairs();
}

bool ContinuousRail::getEquivalentPicksForAllStories(const Pick& pick, OwnerArr<Pick>* picks,
                                                     ElementId* symbolId) const {
  if (!isSymbolPick(pick) || !getOtherElement(m_symbolId)) return false;
  const BaseRailing* railing = getRailing();
  if (!railing) return warnAnd("Empty host railing.", false);
  if (!railing->repeatPickOnAllFlights(pick, picks)) return false;
  assignOutput(symbolId, m_symbolId);
  return true;
}

// -- Edits by the user

void ContinuousRail::setSystemGenerated(bool generated) {
  setField(m_systemGenerated, generated, RailAtom::systemGenerated);
}

bool ContinuousRail::isBeingSketched() const {
  const MultiSketchElemEditMgr* mode = getMultiSketchElemEditMgr(getDocument());
  return mode->inEditMode() && mode->getEditedElemId() == getId();
}

PartSettings ContinuousRail::getSettings() const {
  return {*this, getRailing()->getLockedByRailing(getRailPos()) ? invalidElementId : getTypeId()};
}

void ContinuousRail::reset() {
  ContinuousRailJoinInfoCell::resetCell(this);
  forgetGivenJoins(*this);
  clearRailSupportOverrides();
  setSystemGenerated(true);
}

// -- Parameters

void ContinuousRail::listParams(Arr<ElementId>& ids) const {
  Element::listParams(ids);
  ids.append(ElementId(RailParameter::length));
}

Owner<ParameterValue> ContinuousRail::getParameterValueImpl(ElementId id) const {
  if (id == ElementId(RailParameter::length)) return makeOwner<DoubleParameterValue>(m_length);
  return Element::getParameterValueImpl(id);
}

bool ContinuousRail::isParameterModifiableImpl(ElementId id) const {
  constexpr std::int64_t readOnly[] = {RailParameter::length,
                                       ElementParameter::phaseCreated,
                                       ElementParameter::phaseDemolished,
                                       -1002050,
                                       -1002051,
                                       -1002052};
  return !std::ranges::count(readOnly, id.asInteger64()) && Element::isParameterModifiableImpl(id);
}

// -- Deletion. Its path, with the planes, and its supports go with the rail because it owns them.

void ContinuousRail::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                        ElementIdSet* weak) const {
  const auto add = [](ElementIdSet* set, std::span<const ElementId> ids) {
    for (ElementId id : ids)
      if (set && id.isValid()) set->insert(id);
  };
  add(strong, std::array{m_railSystemId, m_symbolId, m_profileData.profileSketchId, m_profileData.profileFamSymId});
  add(weak, m_supportIds);
  add(weak, m_extensionSketchPlanes);
  add(weak, m_extensionHorizentalSketchPlanes);
  add(weak, std::array{m_profileData.profileRefPlaneId});
  if (m_oPathProvider) m_oPathProvider->addDeletionParents(strong, weak);
  Element::addDeletionParents(args, strong, sets, weak);
}

void ContinuousRail::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                       ADocument* document) {
  const auto forget = [&](ElementId& id) { return id.isValid() && isDeleted(id) && changeField(id, invalidElementId); };
  if (m_oPathProvider) {
    preTouchElement();  // the provider does not know its rail
    m_oPathProvider->updateForDeletion(isDeleted);
  }
  for (int position = 0; position < m_supportIds.count(); ++position) {
    if (!forget(m_supportIds[position])) continue;
    changeAppearance();
    if (args || !hasRailSupportOverride(position)) continue;
    ContinuousRailSupportOverride& value = m_supportOverrides.at(position);
    value.m_bLockToSystem = false;
    value.m_bDeleted = true;
    markAtomTouched(AtomKind::element);
  }
  std::ranges::for_each(m_extensionSketchPlanes, forget);
  std::ranges::for_each(m_extensionHorizentalSketchPlanes, forget);
  forget(m_profileData.profileRefPlaneId);
  Element::updateForDeletion(args, isDeleted, document);
}

bool ContinuousRail::canDeletePick(const Pick& pick, const PickPredicate& deleted, const PickPredicate& picked,
                                   AString* message) const {
  if (!Element::canDeletePick(pick, deleted, picked, message)) return false;
  return pick.getEntries().count() != 1 || pick.isSubPick() || deleted.isPicked(m_railSystemId) || !isLocked();
}

// -- What else the host asks

void ContinuousRail::getSelectionFilterPath_(Arr<AString>& path) const {
  if (const BaseRailing* railing = getRailing())
    return FamilyUtil::getStairsRailingSelectionFilterPath(railing->getCategoryId(), getCategoryId(), path);
  warn("Invalid Railing System");
  Element::getSelectionFilterPath_(path);
}

void ContinuousRail::dumpElem(ADumpContext& context) const {
  dumpSeparator(context);
  Element::dumpElem(context);
  context.print("Length: %f\n", m_length);
}

void ContinuousRail::dumpSeparator(ADumpContext& context) {
  context.print("\n-------------------------------------------------\n");
}

bool DLLAccess_AscendraDBImpl::isRailCategoryElement(const ElemRecAccess& record) const {
  const ElementId category = record.categoryId();
  return category == TypeKinds::topRail.category || category == TypeKinds::handRail.category ||
         category == TypeKinds::railSupport.category;
}

ElementId DLLAccess_AscendraDBImpl::getRailingIdOfRail(const Element* element) const {
  if (as<FamilyInstance>(element)) element = element->getOtherElement(element->getOwnerElemId());
  const auto* rail = as<ContinuousRail>(element);
  return rail ? rail->getRailSystemId() : invalidElementId;
}
