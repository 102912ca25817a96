#include "stairs/multistory/Storeys.h"

#include "TolvaneDB/ADocument.h"
#include "Velkin/Level.h"
#include "stairs/element/StairsUtils.h"

Arr<ElementId> Storeys::sorted(const ADocument& document, const ElementIdSet& levels) {
  Arr<ElementId> list(levels.begin(), levels.end());
  StairsUtils::sortLevelsByElevation(&document, list);
  return list;
}

crs::Map<ElementId, Storeys::Storey> Storeys::between(const ADocument& document, const Arr<ElementId>& sortedLevels) {
  crs::Map<ElementId, Storey> storeys;
  for (int i = 1; i < sortedLevels.count(); ++i) {
    const auto *lower = document.get<Level>(sortedLevels[i - 1]), *upper = document.get<Level>(sortedLevels[i]);
    if (lower && upper)
      storeys.emplace(lower->getId(), Storey{upper->getId(), upper->getElevation() - lower->getElevation()});
  }
  return storeys;
}

ElementId Storeys::findLevelAbove(const ADocument& document, const ElementIdSet& levels, ElementId level) {
  const Arr<ElementId> list = sorted(document, levels);
  const auto next = std::ranges::find(list, level) - list.begin() + 1;
  return list.isValidIndex(next) ? list[next] : invalidElementId;
}
