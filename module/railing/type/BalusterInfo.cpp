#include "railing/type/BalusterInfo.h"

#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "railing/type/BalusterPlacement.h"
#include "railing/type/BaseRailingAttr.h"

RUNTIME_CLASS_IMPL(BalusterInfo, 3, makeADDEntry("m_balusterName", &Self::m_balusterName),
                   makeADDEntry("m_spaces", &Self::m_spaces), makeADDEntry("m_balusterTypeId", &Self::m_balusterTypeId),
                   makeADDEntry("m_botOffset", &Self::m_botOffset), makeADDEntry("m_normOffset", &Self::m_normOffset),
                   makeADDEntry("m_topOffset", &Self::m_topOffset),
                   makeADDEntry("m_baseReferenceId", &Self::m_baseReferenceId),
                   makeADDEntry("m_topReferenceId", &Self::m_topReferenceId), makeADDEntry("m_isPost", &Self::m_isPost),
                   makeADDEntry("m_baseAwaitsTopRail", &Self::m_baseAwaitsTopRail),
                   makeADDEntry("m_topAwaitsTopRail", &Self::m_topAwaitsTopRail),
                   makeADDEntry("m_offsetToLostTopRail", &Self::m_offsetToLostTopRail),
                   detached("m_botHeightBaseRef", &Self::upgrade_m_botHeightBaseRef_),
                   detached("m_topHeightBaseRef", &Self::upgrade_m_topHeightBaseRef_))

BalusterInfo::BalusterInfo(ElementId balusterFamilyId, const AString& name, int baseReferenceId, int topReferenceId,
                           const Arr<double>& spaces, double baseOffset, double topOffset, double offset, bool isPost)
    : m_balusterName(name),
      m_spaces(spaces),
      m_balusterTypeId(balusterFamilyId),
      m_botOffset(baseOffset),
      m_normOffset(offset),
      m_topOffset(topOffset),
      m_baseReferenceId(baseReferenceId),
      m_topReferenceId(topReferenceId),
      m_isPost(isPost) {}

void BalusterData::onEdited() const {
  token().markAtomTouched(RailingTypeAtom::balusters);
  if (auto* type = getOwner<BaseRailingAttr>()) type->onPatternEdited();
}

template <class T>
void BalusterInfo::put(T& field, std::type_identity_t<T> value) {
  setField(field, value, RailingTypeAtom::balusters);
}

BalusterInfo& BalusterInfo::operator=(const BalusterInfo& other) {
  setBalusterFamilyId(other.m_balusterTypeId);
  setName(other.m_balusterName);
  edit(m_baseReferenceId, other.m_baseReferenceId);
  edit(m_topReferenceId, other.m_topReferenceId);
  changeField(m_baseAwaitsTopRail, other.m_baseAwaitsTopRail);
  changeField(m_topAwaitsTopRail, other.m_topAwaitsTopRail);
  changeField(m_offsetToLostTopRail, other.m_offsetToLostTopRail);
  setBaseOffset(other.m_botOffset);
  setTopOffset(other.m_topOffset);
  setOffset(other.m_normOffset);
  edit(m_spaces, other.m_spaces);
  setIsPost(other.m_isPost);
  return *this;
}

bool BalusterInfo::operator==(const BalusterInfo& other) const {
  const auto values = [](const BalusterInfo& b) {
    return std::tie(b.m_balusterTypeId, b.m_balusterName, b.m_baseReferenceId, b.m_topReferenceId, b.m_botOffset,
                    b.m_topOffset, b.m_normOffset, b.m_spaces);
  };
  return values(*this) == values(other);
}

// -- Values

void BalusterInfo::setName(const AString& name) {
  checks(FUNCTION_ID).nonBlank(name, "name").validName(name, "name");
  changeField(m_balusterName, name);
}

bool BalusterInfo::isValidBalusterFamilyId(ElementId id) const {
  if (id == invalidElementId) return true;
  const ADocument* document = token().getDocument();
  if (!document) return warnAnd("Could not find owner of the BalusterInfo.", false);
  return BalusterPlacement::isValidBalusterFamilyId(document, id);
}

void BalusterInfo::setBalusterFamilyId(ElementId balusterFamilyId) {
  checks(FUNCTION_ID)
      .that(isValidBalusterFamilyId(balusterFamilyId), "balusterFamilyId",
            "The balusterFamilyId doesn't refer to a valid baluster family.");
  edit(m_balusterTypeId, balusterFamilyId);
}

void BalusterInfo::setBalusterFamilyId_(ElementId id) { put(m_balusterTypeId, id); }

bool BalusterInfo::hasOneSpace() const {
  return m_spaces.count() == 1 || warnAnd("Only one space is expected.", false);
}

double BalusterInfo::getDistanceFromPreviousOrSpace() const { return hasOneSpace() ? m_spaces[0] : 0; }

// A post may stand at its place or before it.
void BalusterInfo::setDistanceFromPreviousOrSpace(double distanceFromPreviousOrSpace) {
  constexpr const char* argument = "distanceFromPreviousOrSpace";
  checks(FUNCTION_ID).finite(distanceFromPreviousOrSpace, argument);
  if (!m_isPost) checks(FUNCTION_ID).positiveLength(distanceFromPreviousOrSpace, argument);
  if (hasOneSpace()) edit(m_spaces, {distanceFromPreviousOrSpace});
}

void BalusterInfo::setBaseOffset(double baseOffset) {
  checks(FUNCTION_ID).length(baseOffset, "baseOffset");
  edit(m_botOffset, baseOffset);
}

void BalusterInfo::setTopOffset(double topOffset) {
  checks(FUNCTION_ID).length(topOffset, "topOffset");
  edit(m_topOffset, topOffset);
  if (const auto* type = getOwner<const BaseRailingAttr>(); type && type->getHasTopRail()) returnToTopRail();
}

void BalusterInfo::setOffset(double offset) {
  checks(FUNCTION_ID).length(offset, "offset");
  edit(m_normOffset, offset);
}

void BalusterInfo::scale(double factor) {
  for (double& space : m_spaces) space *= factor;
}

// -- References

AString BalusterInfo::getReferenceNameForHost() { return AString::formatRes({"IDS_HOST_BASE", 40821}); }

AString BalusterInfo::getReferenceNameForTopRail() {
  return AString::formatRes({"String_Ascendra_BalusterAttachToTopRail", 6150});
}

AString BalusterInfo::getReferenceName(int id) const {
  const auto* type = getOwner<const BaseRailingAttr>();
  AString name;
  return type && type->getRailNameFromId(id, &name) ? name : getReferenceNameForHost();
}

bool BalusterInfo::isValidReferenceName(const AString& name) const {
  const auto* type = getOwner<const BaseRailingAttr>();
  int id = 0;
  return !type || type->getRailIdFromName(name, &id);
}

void BalusterInfo::setBaseReferenceName(const AString& name) {
  setReferenceName(FUNCTION_ID, m_baseReferenceId, m_baseAwaitsTopRail, name);
}
void BalusterInfo::setTopReferenceName(const AString& name) {
  setReferenceName(FUNCTION_ID, m_topReferenceId, m_topAwaitsTopRail, name);
}

void BalusterInfo::setReferenceName(const FunctionId& operation, int& referenceId, bool& awaitsTopRail,
                                    const AString& name) {
  checks(operation).that(isValidReferenceName(name), "name", "The name doesn't refer to a valid reference.");
  const auto* type = getOwner<const BaseRailingAttr>();
  int id = 0;
  if (!type || !type->getRailIdFromName(name, &id) || id == referenceId) return;
  changeField(awaitsTopRail, false);
  edit(referenceId, id);
}

void BalusterInfo::updateBalusterReferenceIds(const crs::Set<int>& validIds, int defaultTopId) {
  if (!validIds.contains(m_topReferenceId)) {
    const bool isLastRail = defaultTopId == getReferenceIdForHost();
    put(m_topReferenceId, isLastRail ? getReferenceIdForTopRail() : defaultTopId);
    if (isLastRail) updateBalustersAttachementForTopRail(defaultTopId);
  }
  if (!validIds.contains(m_baseReferenceId)) put(m_baseReferenceId, getReferenceIdForHost());
}

void BalusterInfo::updateBalustersAttachementForTopRail(int railId) {
  if (m_baseReferenceId == getReferenceIdForTopRail()) changeField(m_baseAwaitsTopRail, true);
  if (m_topReferenceId == getReferenceIdForTopRail()) {
    changeField(m_topAwaitsTopRail, true);
    changeField(m_offsetToLostTopRail, m_topOffset);
  }
  replaceReference(getReferenceIdForTopRail(), railId == 0 ? getReferenceIdForHost() : railId);
}

bool BalusterInfo::hasOwnHeightAboveHost() const {
  return m_topReferenceId == getReferenceIdForHost() && m_topOffset != m_offsetToLostTopRail &&
         m_topOffset > m_botOffset;
}

void BalusterInfo::returnToTopRail() {
  const auto returnEnd = [&](int& referenceId, bool& awaits) {
    put(referenceId, getReferenceIdForTopRail());
    changeField(awaits, false);
  };
  if (m_baseAwaitsTopRail) returnEnd(m_baseReferenceId, m_baseAwaitsTopRail);
  if (m_topAwaitsTopRail && !hasOwnHeightAboveHost()) returnEnd(m_topReferenceId, m_topAwaitsTopRail);
}

void BalusterInfo::replaceReference(int from, int to) {
  if (m_topReferenceId == from) put(m_topReferenceId, to);
  if (m_baseReferenceId == from) put(m_baseReferenceId, to);
}

void BalusterInfo::upgradeBalusterReferences(const BaseRailingAttr* baseRailingAttr, const crs::Set<AString>& hostNames,
                                             const crs::Set<AString>& topRailNames) {
  checks(FUNCTION_ID).notNull(baseRailingAttr, "baseRailingAttr");
  const auto idOf = [&](const AString& name, int ofUnknownName) {
    const auto isName = [&](const AString& word) { return word.compareNoCase(name) == 0; };
    if (int id = 0; baseRailingAttr->getRailIdFromName(name, &id)) return id;
    if (std::ranges::any_of(hostNames, isName)) return getReferenceIdForHost();
    return std::ranges::any_of(topRailNames, isName) ? getReferenceIdForTopRail() : ofUnknownName;
  };
  if (const auto name = std::exchange(m_olderTopName, {}))
    put(m_topReferenceId, idOf(*name, baseRailingAttr->getTopBaseRefIdForBaluster()));
  if (const auto name = std::exchange(m_olderBaseName, {}))
    put(m_baseReferenceId, idOf(*name, getReferenceIdForHost()));
}

// -- Heights

BalusterInfo::End BalusterInfo::resolve(const BaseRailingAttr& type, int referenceId, double offset,
                                        bool staysAtTopRail) {
  if (const int rail = type.findRailIdxById(referenceId); rail >= 0) return {false, type.getRailHeight(rail) + offset};
  if (staysAtTopRail || (referenceId == getReferenceIdForTopRail() && type.getHasTopRail()))
    return {false, type.getTopRailHeight() + offset};
  return {true, offset};
}

void BalusterInfo::refreshHeights(const BaseRailingAttr* baseRailingAttr) {
  checks(FUNCTION_ID).notNull(baseRailingAttr, "baseRailingAttr");
  m_top = resolve(*baseRailingAttr, m_topReferenceId, m_topOffset, m_topAwaitsTopRail && !hasOwnHeightAboveHost());
  m_bottom = resolve(*baseRailingAttr, m_baseReferenceId, m_botOffset, m_baseAwaitsTopRail);
}

bool BalusterInfo::looksLike(const BalusterInfo& other) const {
  const auto isNear = [](double a, double b) { return std::abs(a - b) < vertexTolerance; };
  const auto meets = [&](const End& a, const End& b) {
    return a.isFromHost == b.isFromHost && isNear(a.height, b.height);
  };
  return m_balusterTypeId == other.m_balusterTypeId && isNear(m_normOffset, other.m_normOffset) &&
         meets(m_bottom, other.m_bottom) && meets(m_top, other.m_top);
}
