#include "Velkin/Level.h"
#include "designs/changes/ChangeTools.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairs.h"

// Levels, and a stairs that is repeated on them.

namespace {

MaybeChange raise(const Level* level, double way) {
  return add(level, &Level::getElevation, &Level::setElevation, way);
}

MaybeChange raiseUpperLevel(const Situation& situation) { return raise(situation.document.all<Level>()[1], 0.3); }
MaybeChange lowerGround(const Situation& situation) { return raise(situation.document.all<Level>()[0], -0.2); }
MaybeChange raiseRoof(const Situation& situation) {
  return situation.document.all<Level>().count() > 2 ? raise(lastOf<Level>(situation.document), 0.3) : MaybeChange();
}

MaybeChange moveAll(const Situation&) {
  return shift({2, -3, 0}, [](ADocument& document, const Trf& by) {
    ElementIdSet picked;
    for (const auto* tower : document.all<MultistoryStairs>()) picked.insert(tower->getId());
    for (const auto* stairs : document.all<StairsElement>())
      if (!stairs->getMultistoryStairsId().isValid()) picked.insert(stairs->getId());
    for (const auto* stairs : document.all<Stairs_Legacy>()) picked.insert(stairs->getId());
    for (const auto* railing : document.all<BaseRailing>())
      if (!railing->railingHasHost()) picked.insert(railing->getId());
    refuseOn(transformElements(document, picked, by));
  });
}

// -- A stairs that is repeated on the storeys above

MaybeChange disconnectRoof(const Situation& situation) {
  const ElementIdSet roof{lastOf<Level>(situation.document)->getId()};
  return change<MultistoryStairs>(lastOf<MultistoryStairs>(situation.document),
                                  [=](MultistoryStairs& tower) { tower.disconnectLevels(roof); });
}

MaybeChange pinStoreys(const Situation& situation) {
  const std::vector<ElementId> levels{situation.document.all<Level>()[0]->getId(),
                                      situation.document.all<Level>()[1]->getId()};
  return change<MultistoryStairs>(lastOf<MultistoryStairs>(situation.document), [=](MultistoryStairs& tower) {
    for (const ElementId level : levels) tower.pin(level);
  });
}

MaybeChange deleteLevel(const Situation& situation) {
  if (!lastOf<MultistoryStairs>(situation.document)) return {};
  return deleteLast<Level>(situation);
}

}  // namespace

std::vector<ChangeKind> storeyChanges() {
  using enum ChangeKind::Company;
  return {
      {"upper level", raiseUpperLevel},
      {"ground level", lowerGround},
      {"roof", raiseRoof},
      {"place", moveAll},
      {"connected levels", disconnectRoof, Alone},
      {"pinned storeys", pinStoreys, Alone},
      {"number of levels", deleteLevel, Alone},
  };
}
