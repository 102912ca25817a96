#include "TolvaneDB/KeptWarnings.h"

#include <cstring>

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/DeletionArgs.h"

RUNTIME_CLASS_IMPL(KeptWarnings, 1, makeADDEntry("m_warnings", &Self::m_warnings))

namespace {

int compare(const PostedWarning& a, const PostedWarning& b) {
  const int byClass = std::strcmp(a.getRuntimeClass_()->getClassName(), b.getRuntimeClass_()->getClassName());
  return byClass ? byClass : a.internalCompare(b);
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
  m_warnings.insertAt(lowerBound(warning), warning.internalCopy());
}

void KeptWarnings::withdraw(const PostedWarning& warning) {
  if (contains(warning)) m_warnings.removeAt(lowerBound(warning));
}

Arr<int> KeptWarnings::findOutdated(const ElementIdSet& deleted, const ControlledConstDocAccess& access) const {
  Arr<int> outdated;
  for (int i = 0; i < m_warnings.count(); ++i) {
    const PostedWarning& warning = *m_warnings[static_cast<std::size_t>(i)];
    ElementIdSet parents;
    warning.addDeletionParents(DeletionParentsArgs(), parents);
    const bool died =
        std::any_of(parents.begin(), parents.end(), [&](ElementId parent) { return deleted.contains(parent); });
    if (died || !warning.isStillValid(access)) outdated.append(i);
  }
  return outdated;
}

void KeptWarnings::removeAt(const Arr<int>& positions) {
  for (auto at = positions.rbegin(); at != positions.rend(); ++at) m_warnings.removeAt(static_cast<std::size_t>(*at));
}
