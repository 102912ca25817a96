#include "Velkin/PasteToLevel.h"

#include "Tarvek/Trf.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/HeightHelper.h"
#include "Velkin/Level.h"

namespace {

const Level* findNearestLevel(const Arr<Level*>& levels, double elevation) {
  return std::ranges::min(levels, {}, [&](const Level* level) { return std::abs(level->getElevation() - elevation); });
}

// A level that a copy names, by its number there.
struct NamedLevel {
  HeightHelper* heights;
  int number;
  double elevation;
};

std::vector<NamedLevel> findNamedLevels(const ADocument& document, std::vector<Owner<HeightHelper>>& copies) {
  std::vector<NamedLevel> named;
  for (Owner<HeightHelper>& heights : copies)
    for (int i = 0; i < heights->getInstanceLevelCount(); ++i)
      if (const auto* level = document.get<Level>(heights->getInstanceLevelId(i)))
        named.push_back({heights.get(), i, level->getElevation()});
  return named;
}

bool raiseLevelsOf(std::vector<Owner<HeightHelper>>& copies, ADocument& document, double rise) {
  const Arr<Level*> levels = findAllLevels(document);
  std::vector<NamedLevel> named = findNamedLevels(document, copies);
  // Further levels are numbered by their elevation, and must not overtake each other on their way. Nor may a storey
  // come to a level that another one is still to leave.
  std::ranges::stable_sort(named, {},
                           [&](const NamedLevel& each) { return rise > 0 ? -each.elevation : each.elevation; });
  for (const auto& [heights, i, elevation] : named) {
    const Level* nearest = findNearestLevel(levels, elevation + rise);
    const double offset = elevation + rise - nearest->getElevation();
    if (!heights->allowLevelForPasteAndPossiblyWarn(&document, i, nearest->getId(), offset)) return false;
    heights->setInstanceLevelId(&document, i, nearest->getId());
    if (i < 2 && std::abs(offset) > almostZero && heights->setOffset(i == 0, heights->getOffset(i == 0) + offset))
      return false;
  }
  return true;
}

}  // namespace

Err pasteElementsToLevel(ADocument* document, const ElementIdSet& ids, ElementId fromLevel, ElementId toLevel,
                         crs::Map<ElementId, ElementId>& newIds, ResourceId* refusal) {
  const auto *from = document->get<Level>(fromLevel), *to = document->get<Level>(toLevel);
  if (!from || !to) return ErrCode::badArgument;
  const double rise = to->getElevation() - from->getElevation();
  return pasteElements(
      document, ids,
      [&](const crs::Map<ElementId, ElementId>& copies, crs::Map<ElementId, ElementId>& standIns) {
        std::vector<Owner<HeightHelper>> withLevels;
        for (const auto& [original, id] : copies) {
          Element* copy = document->getElement(id);
          if (auto heights = HeightHelper::createHelper(copy)) {
            withLevels.push_back(std::move(heights));
          } else if (copy->getAssocLevelId().isValid()) {
            if (const Err err = copy->move({0, 0, rise}, nullptr)) return err;
          }
        }
        if (!raiseLevelsOf(withLevels, *document, rise)) return ErrCode::failed;
        const Arr<Level*> levels = findAllLevels(*document);
        for (const Level* level : levels)
          standIns.emplace(level->getId(), findNearestLevel(levels, level->getElevation() + rise)->getId());
        return ErrCode::ok;
      },
      Trf(), newIds, refusal);
}
