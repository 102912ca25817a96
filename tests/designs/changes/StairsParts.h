#pragma once
#include "designs/changes/ChangeTools.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/support/StairsSupport.h"

// The stairs that is edited, and its parts. Of a tower it is the lowest storey.

inline const StairsElement* theStairs(const ADocument& document) {
  const Arr<StairsElement*> all = document.all<StairsElement>();
  return all.count() ? all[0] : nullptr;
}
inline const StairsElement* theStairs(const Situation& situation) { return theStairs(situation.document); }

inline ElementId stairsOf(const StairsRunAndLanding& part) { return part.getStairsId(); }
inline ElementId stairsOf(const StairsSupport& support) { return support.getHostStairsId(); }

template <class T>
std::vector<const T*> findParts(const ADocument& document) {
  std::vector<const T*> parts;
  for (const T* part : document.all<T>())
    if (stairsOf(*part) == theStairs(document)->getId()) parts.push_back(part);
  return parts;
}

// One of them, and what is left of the choice.
template <class T>
std::pair<const T*, int> choosePart(const Situation& situation) {
  const std::vector<const T*> parts = findParts<T>(situation.document);
  if (parts.empty()) return {};
  const int count = static_cast<int>(parts.size());
  return {parts[static_cast<std::size_t>(situation.choice % count)], situation.choice / count};
}
