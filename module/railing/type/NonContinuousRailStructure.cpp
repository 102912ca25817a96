/*
 * Keeps the rails of a railing type in order and hands out the ids by which balusters refer to
 * them. A change to the list pre-touches the element first and marks the rails atom afterwards. An
 * added rail gets the next number of the counter m_lastUsedRailId, while a list taken over whole
 * may bring ids of its own, so setNonContinuousRails() repairs them with makeConsistentRailIds().
 * Assignment needs no repair, because it copies the counter along with the rails.
 */
#include "railing/type/NonContinuousRailStructure.h"

#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "railing/type/BaseRailingAttr.h"

// The five detached entries lead to the upgrade_ methods, which put the parallel arrays into
// m_older and leave m_nonContinuousRails as it is.
RUNTIME_CLASS_IMPL_AS(
    NonContinuousRailStructure, "RailStructure", 4, makeADDEntry("m_nonContinuousRails", &Self::m_nonContinuousRails),
    makeADDEntry("m_lastUsedRailId", &Self::m_lastUsedRailId), detached("m_profileIds", &Self::upgrade_m_profileIds_),
    detached("m_materialIds", &Self::upgrade_m_materialIds_), detached("m_railHeights", &Self::upgrade_m_railHeights_),
    detached("m_railOffsets", &Self::upgrade_m_railOffsets_), detached("m_railNames", &Self::upgrade_m_railNames_))

NonContinuousRailStructure& NonContinuousRailStructure::operator=(const NonContinuousRailStructure& other) {
  if (this == &other) return *this;
  // Takes copies, since each structure owns its rails. The pre-touch inside also covers the
  // counter that is set next.
  replaceRails(other.copyNonContinuousRails());
  m_lastUsedRailId = other.m_lastUsedRailId;
  return *this;
}

bool NonContinuousRailStructure::operator==(const NonContinuousRailStructure& other) const {
  return m_lastUsedRailId == other.m_lastUsedRailId && hasSameRails(other.m_nonContinuousRails);
}

bool NonContinuousRailStructure::hasSameRails(const Rails& rails) const {
  // Compares the rails rather than the pointers, position by position, so the same rails in
  // another order differ. Neither list may hold a null.
  return std::ranges::equal(m_nonContinuousRails, rails, [](const auto& a, const auto& b) { return *a == *b; });
}

// -- Rails

const NonContinuousRailInfo* NonContinuousRailStructure::getNonContinuousRail(int index) const {
  checks(FUNCTION_ID).index(index, getNonContinuousRailCount(), "index");
  return m_nonContinuousRails[index].get();
}

NonContinuousRailInfo* NonContinuousRailStructure::getNonContinuousRail(int index) {
  return const_cast<NonContinuousRailInfo*>(std::as_const(*this).getNonContinuousRail(index));
}

NonContinuousRailStructure::Rails NonContinuousRailStructure::copyNonContinuousRails() const {
  Rails rails;
  for (const auto& rail : m_nonContinuousRails) rails.append(rail->copy());
  return rails;
}

bool NonContinuousRailStructure::isDistinctNonContinuousRailName(const AString& name) const {
  return std::ranges::none_of(m_nonContinuousRails,
                              [&](const auto& rail) { return rail->getName().compareNoCase(name) == 0; });
}

NonContinuousRailInfo* NonContinuousRailStructure::addNonContinuousRail(const AString& name, double height,
                                                                        double offset) {
  checks(FUNCTION_ID)
      .nonBlank(name, "name")
      .validName(name, "name")
      .that(isDistinctNonContinuousRailName(name), "name",
            "The name is a duplicate of an existing non-continuous rail.")
      .length(height, "height")
      .that(isValidNonContinuousRailHeight(height), "height",
            "The height height is not valid for the non-continuous rail because it is greater than the height of the "
            "RailingType to which it belongs.")
      .length(offset, "offset");
  auto rail = makeOwner<NonContinuousRailInfo>(name, height, offset, invalidElementId, invalidElementId);
  // Has to come before the append: getNextRailId() also pre-touches the element, which this method
  // does not do itself.
  rail->setRailId(getNextRailId());
  m_nonContinuousRails.append(adopted(std::move(rail)));
  token().markAtomTouched(RailingTypeAtom::rails);
  return m_nonContinuousRails.back().get();
}

void NonContinuousRailStructure::removeNonContinuousRail(int index) {
  checks(FUNCTION_ID).index(index, getNonContinuousRailCount(), "index");
  token().preTouchElement();
  m_nonContinuousRails.removeAt(index);
  token().markAtomTouched(RailingTypeAtom::rails);
  // Comes after the removal, so that the type works with the rails that are left.
  if (auto* type = getOwner<BaseRailingAttr>()) type->updateBalusterReferenceIds();
}

void NonContinuousRailStructure::setNonContinuousRails(Rails&& rails) {
  // Must be the first test, because hasSameRails() dereferences the rails.
  if (std::count(rails.begin(), rails.end(), nullptr)) return warn("Invalid NonContinuousRailInfo");
  // Equal rails stay with the caller, and the element is not touched.
  if (hasSameRails(rails)) return;
  replaceRails(std::exchange(rails, {}));
  makeConsistentRailIds();
}

void NonContinuousRailStructure::replaceRails(Rails rails) {
  token().preTouchElement();
  m_nonContinuousRails.clear();
  for (auto& rail : rails) m_nonContinuousRails.append(adopted(std::move(rail)));
  token().markAtomTouched(RailingTypeAtom::rails);
}

// -- Ids and names

int NonContinuousRailStructure::getNextRailId() {
  token().preTouchElement();
  return ++m_lastUsedRailId;
}

void NonContinuousRailStructure::makeConsistentRailIds() {
  // The counter is first raised to the highest id in use, so a new id cannot meet one further down
  // the list. With the counter at 2 and ids 3, 0, 3 it becomes 3; the first rail keeps 3, the
  // second gets 4 and the third 5.
  int highest = std::max(m_lastUsedRailId, 1);
  for (const auto& rail : m_nonContinuousRails) highest = std::max(highest, rail->getRailId());
  changeField(m_lastUsedRailId, highest);

  crs::Set<int> taken;
  for (auto& rail : m_nonContinuousRails)
    if (rail->getRailId() < 1 || !taken.insert(rail->getRailId()).second) rail->setRailId(getNextRailId());
}

Arr<AString> NonContinuousRailStructure::createDefaultNames(int count) {
  const AString word = AString::formatRes({"String_Ascendra_Rail"});
  Arr<AString> names;
  for (int i = 1; i <= count; ++i) names.append(AString::format("%s %d", word, i));
  return names;
}
