/*
 * Keeps copies of warnings in a sorted array, where equal ones are found by binary search, and an
 * index from elements to the warnings that name them. The index is made at the first search and
 * from then on follows keep() and erase(). It holds bare pointers to the warnings that the array
 * owns, so both must change together. The positions from findOutdated() are meant for removeAt()
 * and hold only while the array stays as it is.
 */
#include "TolvaneDB/KeptWarnings.h"

#include <cstring>

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/DeletionArgs.h"

RUNTIME_CLASS_IMPL(KeptWarnings, 1, makeADDEntry("m_warnings", &Self::m_warnings))

namespace {

int compare(const PostedWarning& a, const PostedWarning& b) {
  // The class decides first, so internalCompare() only meets a warning of the same class name.
  const int byClass = std::strcmp(a.getRuntimeClass_()->getClassName(), b.getRuntimeClass_()->getClassName());
  return byClass ? byClass : a.internalCompare(b);
}

ElementIdSet deletionParentsOf(const PostedWarning& warning) {
  ElementIdSet parents;
  warning.addDeletionParents(DeletionParentsArgs(), parents);
  return parents;
}

ElementIdSet elementsNamedBy(const PostedWarning& warning) {
  ElementIdSet ids = deletionParentsOf(warning);
  warning.elemsPosted(ids);
  return ids;
}

bool isOutdated(const PostedWarning& warning, const ControlledConstDocAccess& access) {
  // An invalid parent id stands for no element and so does not count as deleted.
  const auto isGone = [&](ElementId parent) { return parent.isValid() && !access.getElement(parent); };
  return std::ranges::any_of(deletionParentsOf(warning), isGone) || !warning.isStillValid(access);
}

}  // namespace

std::size_t KeptWarnings::lowerBound(const PostedWarning& warning) const {
  const auto at = std::partition_point(m_warnings.begin(), m_warnings.end(),
                                       [&](const Owner<PostedWarning>& kept) { return compare(*kept, warning) < 0; });
  return static_cast<std::size_t>(at - m_warnings.begin());
}

bool KeptWarnings::contains(const PostedWarning& warning) const {
  const std::size_t at = lowerBound(warning);
  return at < m_warnings.size() && compare(*m_warnings[at], warning) == 0;
}

void KeptWarnings::keep(const PostedWarning& warning) {
  Owner<PostedWarning> copy = warning.internalCopy();
  // The index needs the address of the copy, not of the argument; moving the owner into the array
  // does not change it.
  if (m_index) m_index->add(*copy);
  m_warnings.insertAt(lowerBound(warning), std::move(copy));
}

void KeptWarnings::withdraw(const PostedWarning& warning) {
  // Without an equal warning lowerBound() gives the place of another one or the end, hence the
  // test. Of several equal ones only the first goes.
  if (contains(warning)) erase(lowerBound(warning));
}

void KeptWarnings::removeAt(const Arr<int>& positions) {
  // From the back, since each removal shifts what follows: with positions 1 and 3, removing 1
  // first would make 3 hit the former 4.
  for (auto at = positions.rbegin(); at != positions.rend(); ++at) erase(static_cast<std::size_t>(*at));
}

void KeptWarnings::erase(std::size_t position) {
  // Must come first, as the index reads the warning, which the next step takes out of the array.
  if (m_index) m_index->remove(*m_warnings[position]);
  m_warnings.removeAt(position);
}

KeptWarnings::Index& KeptWarnings::getIndex() const {
  if (!m_index) {
    m_index.emplace();
    for (const Owner<PostedWarning>& warning : m_warnings) m_index->add(*warning);
  }
  return *m_index;
}

std::set<const PostedWarning*> KeptWarnings::findNaming(const std::set<ElementId>& elements) const {
  const auto& byElement = getIndex().byElement;
  std::set<const PostedWarning*> found;
  // The pair with a null pointer marks where the entries of this id begin; the walk ends at the
  // next id.
  for (ElementId id : elements)
    for (auto at = byElement.lower_bound({id, nullptr}); at != byElement.end() && at->first == id; ++at)
      found.insert(at->second);
  return found;
}

Arr<int> KeptWarnings::findOutdated(const std::set<ElementId>& changed, const ControlledConstDocAccess& access) const {
  std::set<const PostedWarning*> outdated = findNaming(changed);
  // Taking the set empties it, so these warnings are asked again only when an element that they
  // name changes.
  outdated.merge(std::exchange(getIndex().unasked, {}));
  std::erase_if(outdated, [&](const PostedWarning* warning) { return !isOutdated(*warning, access); });

  Arr<int> positions;
  // The loop has no bound but the number found, so each pointer in the index must belong to a
  // warning in the array. That is why forgetIndex() must follow a replacement.
  for (std::size_t i = 0; positions.size() < outdated.size(); ++i)
    if (outdated.contains(m_warnings[i].get())) positions.append(static_cast<int>(i));
  return positions;
}

void KeptWarnings::Index::add(const PostedWarning& warning) {
  for (ElementId id : elementsNamedBy(warning)) byElement.emplace(id, &warning);
  unasked.insert(&warning);
}

void KeptWarnings::Index::remove(const PostedWarning& warning) {
  // The ids are worked out anew, so a kept warning must still name the same elements as when it
  // was added, or entries with its address stay behind.
  for (ElementId id : elementsNamedBy(warning)) byElement.erase({id, &warning});
  unasked.erase(&warning);
}
