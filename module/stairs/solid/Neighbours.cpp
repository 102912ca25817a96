#include "stairs/solid/Neighbours.h"

#include "TolvaneDB/ADocument.h"
#include "frame/Warn.h"
#include "stairs/run/StairsRun.h"

ComponentNeighbours::ComponentNeighbours(const StairsRunAndLanding& component) {
  Arr<ElementId> below, above;
  component.getPrevAndNextComponentIds(&below, &above);
  for (const auto& [ids, found] : {std::pair(&below, &previous), std::pair(&above, &next)})
    for (ElementId id : *ids) {
      if (const auto* other = component.getOther<StairsRunAndLanding>(id))
        found->append(other);
      else
        warn("component is gone");
    }
}

Arr<const StairsRunAndLanding*> ComponentNeighbours::all() const {
  Arr<const StairsRunAndLanding*> both = previous;
  both.insert(both.end(), next.begin(), next.end());
  return both;
}

bool checkAdjacentRunTreadEnds(const ADocument* document, ElementId componentId) {
  const auto* run = document ? document->get<StairsRun>(componentId) : nullptr;
  if (!run) return true;
  const auto fit = [](const StairsRunAndLanding* below, const StairsRunAndLanding* above) {
    const auto *lower = as<StairsRun>(below), *upper = as<StairsRun>(above);
    return !lower || !upper || lower->getEndWithRiser() != upper->getBeginWithRiser();
  };
  const ComponentNeighbours neighbours(*run);
  return std::ranges::all_of(neighbours.previous, [&](const auto* other) { return fit(other, run); }) &&
         std::ranges::all_of(neighbours.next, [&](const auto* other) { return fit(run, other); });
}
