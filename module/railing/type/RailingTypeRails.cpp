// The top rail, the hand rails and the non-continuous rails of a railing type.
#include "Corvast/MaterialElem.h"
#include "Sorvik/FamilySymbolLists.h"
#include "frame/AtomKinds.h"
#include "frame/DocumentTypes.h"
#include "frame/Warn.h"
#include "railing/type/BalusterInfo.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/HandRailType.h"
#include "railing/type/NonContinuousRailStructure.h"
#include "railing/type/TopRailType.h"

// -- Top rail

bool BaseRailingAttr::isValidTopRailType(ElementId id) const {
  return id == invalidElementId || getOther<TopRailType>(id);
}

ElementId BaseRailingAttr::findOldestTopRailType() const {
  return findFirstType<TopRailType>(getDocAccess().getDocument(), TypeKinds::topRail, [](const auto&) { return true; });
}

void BaseRailingAttr::setHasTopRail(bool has) {
  if (has == getHasTopRail()) return;
  const ElementId former = m_formerTopRailTypeId.isValid() ? m_formerTopRailTypeId : findOldestTopRailType();
  const ElementId id = has ? former : invalidElementId;
  if (has && !id.isValid()) return warn("Shouldn't get here: no TopRailType");
  setTopRailTypeId(id);
  markAtomTouched(AtomKind::parameter, RailingTypeParameter::hasTopRail);
}

void BaseRailingAttr::setTopRailTypeId_(ElementId id) {
  if (id == m_topRailTypeId) return;
  const bool isFirst = !m_topRailTypeId.isValid();
  changeField(m_formerTopRailTypeId, id.isValid() ? invalidElementId : m_topRailTypeId);
  put(m_topRailTypeId, id);
  if (!id.isValid()) {
    followHighestRail();
    return updateBalustersAttachementForTopRail();
  }
  if (isFirst) forEachBaluster(Posts::Without, &BalusterInfo::returnToTopRail);
  setRailingHeight(m_topRailHeight);
}

void BaseRailingAttr::setTopRailHeight_(double height) {
  if (setField(m_topRailHeight, height, AtomKind::parameter, RailingTypeParameter::topRailHeight))
    setRailingHeight(height);
}

// -- Hand rails

bool BaseRailingAttr::hasPrimaryHandRail() const { return getOther<HandRailType>(m_primaryHandRailTypeId); }
bool BaseRailingAttr::hasSecondaryHandRail() const { return getOther<HandRailType>(m_secondaryHandRailTypeId); }
bool BaseRailingAttr::isValidHandRailType(ElementId id) const {
  return id == invalidElementId || getOther<HandRailType>(id);
}

const HandRailType& BaseRailingAttr::getHandRailType(const FunctionId& operation, ElementId id,
                                                     const char* refusal) const {
  const auto* type = getOther<HandRailType>(id);
  checks(operation).that<InvalidOperationException>(type, refusal);
  return *type;
}

double BaseRailingAttr::getPrimaryHandrailHeight() const {
  return getHandRailType(FUNCTION_ID, m_primaryHandRailTypeId, noPrimaryHandRail).getHeight();
}

double BaseRailingAttr::getSecondaryHandrailHeight() const {
  return getHandRailType(FUNCTION_ID, m_secondaryHandRailTypeId, noSecondaryHandRail).getHeight();
}

double BaseRailingAttr::getPrimaryHandrailLateralOffset() const {
  return getHandRailType(FUNCTION_ID, m_primaryHandRailTypeId, noPrimaryHandRail).getOffset();
}

double BaseRailingAttr::getSecondaryHandrailLateralOffset() const {
  return getHandRailType(FUNCTION_ID, m_secondaryHandRailTypeId, noSecondaryHandRail).getOffset();
}

void BaseRailingAttr::setHandRailTypeId(ElementId& typeId, HandRailPosition::Enum& position, ElementId id) {
  if (id == typeId) return;
  put(typeId, id);
  if (!id.isValid()) position = HandRailPosition::None;
}

// -- Continuous rails

ElementId BaseRailingAttr::getContinousRailTypeId(RailIndex::Enum index) const {
  switch (index) {
    case RailIndex::Top:
      return m_topRailTypeId;
    case RailIndex::LeftPrimary:
    case RailIndex::RightPrimary:
      return m_primaryHandRailTypeId;
    case RailIndex::LeftSecondary:
    case RailIndex::RightSecondary:
      return m_secondaryHandRailTypeId;
  }
  return warnAnd("Invalid rail position.", invalidElementId);
}

bool BaseRailingAttr::shouldContinousRailExistAt(RailIndex::Enum index) const {
  if (!getContinousRailTypeId(index).isValid()) return false;
  if (index == RailIndex::Top) return true;
  const bool isPrimary = index == RailIndex::LeftPrimary || index == RailIndex::RightPrimary;
  const bool isLeft = index == RailIndex::LeftPrimary || index == RailIndex::LeftSecondary;
  const HandRailPosition::Enum position = isPrimary ? m_primaryHandRailPos : m_secondaryHandRailPos;
  return position == HandRailPosition::LeftAndRight ||
         position == (isLeft ? HandRailPosition::Left : HandRailPosition::Right);
}

bool BaseRailingAttr::hasContinuousRails() const {
  return std::ranges::any_of(RailIndex::members, [&](const EnumMember& index) {
    return shouldContinousRailExistAt(static_cast<RailIndex::Enum>(index.value));
  });
}

// -- Non-continuous rails as a whole

void BaseRailingAttr::initNonContinuousRailStructure() {
  acquireRailStructure(makeOwner<NonContinuousRailStructure>());
}

void BaseRailingAttr::acquireRailStructure(Owner<NonContinuousRailStructure> railStructure) {
  checks(FUNCTION_ID).notNull(railStructure.get(), "railStructure");
  preTouchElement();
  m_pRailStructure = std::move(railStructure);
  m_pRailStructure->_setDataAccessToken(DataAccessToken(this));
  markAtomTouched(RailingTypeAtom::rails);
}

void BaseRailingAttr::setRails(const Arr<double>& heights, const Arr<double>& offsets, const Arr<ElementId>& profileIds,
                               const Arr<ElementId>& materialIds, const Arr<AString>& names, const Arr<int>* railIds) {
  const std::size_t count = heights.size();
  if (offsets.size() != count || profileIds.size() != count || materialIds.size() != count || names.size() != count ||
      (railIds && railIds->size() != count))
    return warn("Inconsistent numbers of rail heights, offsets, profiles, materials and names");
  OwnerArr<NonContinuousRailInfo> rails;
  for (std::size_t i = 0; i < count; ++i) {
    rails.append(makeOwner<NonContinuousRailInfo>(names[i], heights[i], offsets[i], profileIds[i], materialIds[i]));
    if (railIds) rails.back()->setRailId((*railIds)[i]);
  }
  replaceRails(std::move(rails));
}

void BaseRailingAttr::replaceRails(OwnerArr<NonContinuousRailInfo> rails) {
  initNonContinuousRailStructure();
  m_pRailStructure->setNonContinuousRails(std::move(rails));
  updateBalusterReferenceIds();
  if (!getHasTopRail()) followHighestRail();
}

// Of equal heights the last; none below the path.
const NonContinuousRailInfo* BaseRailingAttr::findHighestRail() const {
  const NonContinuousRailInfo* highest = nullptr;
  for (const auto& rail : m_pRailStructure->getNonContinuousRails())
    if (rail->getHeight() + almostZero > (highest ? highest->getHeight() : 0)) highest = rail.get();
  return highest;
}

void BaseRailingAttr::followHighestRail() {
  const NonContinuousRailInfo* highest = findHighestRail();
  setRailingHeight(highest ? highest->getHeight() : 0);
}

bool BaseRailingAttr::isValidNonContinuousRailMaterial(ElementId id) const {
  return id == invalidElementId || getOther<MaterialElem>(id);
}

bool BaseRailingAttr::isValidNonContinuousRailName(const AString& name) const {
  return m_pRailStructure->isDistinctNonContinuousRailName(name);
}

bool BaseRailingAttr::isValidNonContinuousRailProfile(ElementId id) const {
  return id == invalidElementId ||
         std::ranges::count(getProfileFamSymbolIds(getDocAccess().getDocument(), ParamDefProfileFamily::Rail), id) > 0;
}

// -- Non-continuous rails by index

int BaseRailingAttr::getNumRails() const { return m_pRailStructure->getNonContinuousRailCount(); }

const NonContinuousRailInfo* BaseRailingAttr::getNonContinuousRailInfo(int index) const {
  return m_pRailStructure->isValidNonContinuousRailIndex(index) ? m_pRailStructure->getNonContinuousRail(index)
                                                                : nullptr;
}

NonContinuousRailInfo* BaseRailingAttr::getNonContinuousRailInfoFW(int index) {
  return const_cast<NonContinuousRailInfo*>(getNonContinuousRailInfo(index));
}

// Calls an operation of a rail that may not be there.
template <class Rail, class Operation, class... Arguments>
static auto callOnRail(Rail* rail, Operation operation, const Arguments&... arguments) {
  if (rail) return (rail->*operation)(arguments...);
  warn("Invalid NonContinuousRailInfo");
  return decltype((rail->*operation)(arguments...))();
}

AString BaseRailingAttr::getRailName(int index) const {
  return callOnRail(getNonContinuousRailInfo(index), &NonContinuousRailInfo::getName);
}

double BaseRailingAttr::getRailHeight(int index) const {
  return callOnRail(getNonContinuousRailInfo(index), &NonContinuousRailInfo::getHeight);
}

double BaseRailingAttr::getRailOffset(int index) const {
  return callOnRail(getNonContinuousRailInfo(index), &NonContinuousRailInfo::getOffset);
}

ElementId BaseRailingAttr::getRailProfileId(int index) const {
  return callOnRail(getNonContinuousRailInfo(index), &NonContinuousRailInfo::getProfileId);
}

ElementId BaseRailingAttr::getRailMaterialId(int index) const {
  return callOnRail(getNonContinuousRailInfo(index), &NonContinuousRailInfo::getMaterialId);
}

int BaseRailingAttr::getRailId(int index) const {
  return callOnRail(getNonContinuousRailInfo(index), &NonContinuousRailInfo::getRailId);
}

void BaseRailingAttr::setRailName(int index, const AString& name) {
  callOnRail(getNonContinuousRailInfoFW(index), &NonContinuousRailInfo::setName, name);
}

void BaseRailingAttr::setRailOffset(int index, double offset) {
  callOnRail(getNonContinuousRailInfoFW(index), &NonContinuousRailInfo::setOffset, offset);
}

void BaseRailingAttr::setRailProfileId(int index, ElementId id) {
  callOnRail(getNonContinuousRailInfoFW(index), &NonContinuousRailInfo::setProfileId, id);
}

void BaseRailingAttr::setRailMaterialId(int index, ElementId id) {
  callOnRail(getNonContinuousRailInfoFW(index), &NonContinuousRailInfo::setMaterialId, id);
}

// -- What balusters refer to

int BaseRailingAttr::findRailIdxById(int id) const {
  for (int i = 0; i < getNumRails(); ++i)
    if (getRailId(i) == id) return i;
  return -1;
}

int BaseRailingAttr::getTopRailId() const {
  const NonContinuousRailInfo* highest = findHighestRail();
  return highest ? highest->getRailId() : BalusterInfo::getReferenceIdForHost();
}

int BaseRailingAttr::getTopBaseRefIdForBaluster() const {
  return getHasTopRail() ? BalusterInfo::getReferenceIdForTopRail() : getTopRailId();
}

// Without any rail it ends where the top rail would be.
BalusterInfo BaseRailingAttr::makeBalusterToTop(ElementId family, const AString& name, double space) const {
  const int host = BalusterInfo::getReferenceIdForHost(), top = getTopBaseRefIdForBaluster();
  return {family, name, host, top == host ? BalusterInfo::getReferenceIdForTopRail() : top, {space}, 0, 0, 0, false};
}

namespace {

struct NamedReference {
  int id;
  AString name;
};

std::vector<NamedReference> listBalusterReferences(const BaseRailingAttr& type) {
  std::vector<NamedReference> references{
      {BalusterInfo::getReferenceIdForHost(), BalusterInfo::getReferenceNameForHost()},
      {BalusterInfo::getReferenceIdForTopRail(), BalusterInfo::getReferenceNameForTopRail()}};
  for (int i = 0; i < type.getNumRails(); ++i) references.push_back({type.getRailId(i), type.getRailName(i)});
  return references;
}

}  // namespace

bool BaseRailingAttr::getRailIdFromName(const AString& name, int* id) const {
  checks(FUNCTION_ID).notNull(id, "id").reset(id);
  const std::vector<NamedReference> references = listBalusterReferences(*this);
  auto found = std::ranges::find(references, name, &NamedReference::name);
  if (found == references.end())
    found = std::ranges::find_if(references, [&](const auto& other) { return other.name.compareNoCase(name) == 0; });
  if (found == references.end()) return false;
  *id = found->id;
  return true;
}

bool BaseRailingAttr::getRailNameFromId(int id, AString* name) const {
  checks(FUNCTION_ID).notNull(name, "name");
  const std::vector<NamedReference> references = listBalusterReferences(*this);
  const auto found = std::ranges::find(references, id, &NamedReference::id);
  *name = found == references.end() ? AString() : found->name;
  return found != references.end();
}

// While a document loads, its rails may not be complete.
void BaseRailingAttr::updateBalusterReferenceIds() {
  if (const ADocument* document = getDocAccess().getDocument(); document && document->isLoading()) return;
  crs::Set<int> valid;
  for (const NamedReference& reference : listBalusterReferences(*this)) valid.insert(reference.id);
  const int top = getTopBaseRefIdForBaluster();
  forEachBaluster(Posts::With, [&](BalusterInfo& baluster) { baluster.updateBalusterReferenceIds(valid, top); });
}

void BaseRailingAttr::updateBalustersAttachementForTopRail() {
  const int standIn = getNumRails() >= 2 ? getRailId(0) : BalusterInfo::getReferenceIdForHost();
  forEachBaluster(Posts::Without,
                  [=](BalusterInfo& baluster) { baluster.updateBalustersAttachementForTopRail(standIn); });
}

void BaseRailingAttr::upgradeBalusterReferences(const crs::Set<AString>& hostNames,
                                                const crs::Set<AString>& topRailNames) {
  forEachBaluster(Posts::With,
                  [&](BalusterInfo& baluster) { baluster.upgradeBalusterReferences(this, hostNames, topRailNames); });
}
