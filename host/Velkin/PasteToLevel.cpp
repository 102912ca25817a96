#include "Velkin/PasteToLevel.h"

#include "Tarvek/Trf.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/HeightHelper.h"
#include "Velkin/Level.h"

namespace {

const Level* findNearestLevel(const Arr<Level*>& levels, double elevation) {
  return std::ranges::min(levels, {}, [&](const Level* level) { return std::abs(level->getElevation() - elevation); });
}

bool raiseLevelsOf(HeightHelper& heights, ADocument& document, double rise) {
  Arr<const Level*> named;
  for (int i = 0; i < heights.getInstanceLevelCount(); ++i)
    named.append(document.get<Level>(heights.getInstanceLevelId(i)));
  const Arr<Level*> levels = findAllLevels(document);
  if (levels.empty()) return false;
  // Further levels are numbered by their elevation, and must not overtake each other on their way.
  for (int step = 0; step < named.count(); ++step) {
    const int i = rise > 0 ? named.count() - 1 - step : step;
    if (!named[i]) continue;
    const double wanted = named[i]->getElevation() + rise;
    const Level* nearest = findNearestLevel(levels, wanted);
    const double offset = wanted - nearest->getElevation();
    if (!heights.allowLevelForPasteAndPossiblyWarn(&document, i, nearest->getId(), offset)) return false;
    heights.setInstanceLevelId(&document, i, nearest->getId());
    if (i < 2 && std::abs(offset) > almostZero && heights.setOffset(i == 0, heights.getOffset(i == 0) + offset))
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
        for (const auto& [original, id] : copies) {
          Element* copy = document->getElement(id);
          if (auto heights = HeightHelper::createHelper(copy)) {
            if (!raiseLevelsOf(*heights, *document, rise)) return ErrCode::failed;
          } else if (copy->getAssocLevelId().isValid()) {
            if (const Err err = copy->move({0, 0, rise}, nullptr)) return err;
          }
        }
        const Arr<Level*> levels = findAllLevels(*document);
        for (const Level* level : levels)
          standIns.emplace(level->getId(), findNearestLevel(levels, level->getElevation() + rise)->getId());
        return ErrCode::ok;
      },
      Trf(), newIds, refusal);
}
