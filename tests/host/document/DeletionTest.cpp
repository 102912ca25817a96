/*
 * Checks the deletion of elements against a slow reference answer. A random graph of tents is
 * edited and committed, expectDeletion finds by repeated passes who must die and who must be told,
 * and the real deletion is compared with that. Both sides ask the same addDeletionParents, so the
 * test covers how a deletion spreads and not the rules of a tent.
 */
#include <gtest/gtest.h>

#include <random>

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/Transaction.h"

namespace {

// Dies with its pole, with the pole of its neighbour, and with the second of its ropes; the neighbour's death it is
// told.
class Tent : public Element {
  RUNTIME_CLASS(Tent, Element)
 public:
  ElementId m_pole, m_neighbour;
  ElementIdSet m_ropes;
  // Shared by all tents and filled by updateForDeletion, so it is cleared right before the
  // deletion that is measured.
  static inline std::set<ElementId> told;

  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override {
    strong->insert(m_pole);
    // This parent is read through another element: a new m_pole in the neighbour changes who this
    // tent dies with, though the tent itself is not edited.
    if (const auto* neighbour = getOther<Tent>(m_neighbour)) strong->insert(neighbour->m_pole);
    weak->insert(m_neighbour);
    // The 2 is how many of the ropes must be dead before the tent dies; expectDeletion repeats it
    // as its >= 2.
    sets->append({2, m_ropes});
    Element::addDeletionParents(args, strong, sets, weak);
  }
  // Leaves m_neighbour as it is, so tents go on holding ids of dead elements in later rounds.
  void updateForDeletion(UpdateForDeletionArgs*, const ElementIdPredicate&, ADocument*) override {
    told.insert(getId());
  }
};

struct Outcome {
  std::set<ElementId> dead, told;
  bool operator==(const Outcome&) const = default;
};

// What a deletion must do, found by asking all elements again and again.
Outcome expectDeletion(const ADocument& document, ElementId first) {
  std::set<ElementId> dead{first}, told;
  const auto numDead = [&](const ElementIdSet& ids) {
    return std::ranges::count_if(ids, [&](ElementId id) { return dead.contains(id); });
  };
  // Ends with a pass that finds no new dead. If 1 hangs on 2, 2 on 3, and 3 is deleted, passes in
  // the order 1, 2, 3 add first 2, then 1, then none. Since told is refilled in each pass, its
  // last filling saw the final dead set.
  for (std::size_t before = 0; before != dead.size();) {
    before = dead.size();
    told.clear();
    for (const auto& [id, element] : document.elements()) {
      ElementIdSet strong, weak;
      DependencySets sets;
      element->addDeletionParents(DeletionParentsArgs(), &strong, &sets, &weak);
      if (numDead(strong) > 0 || numDead(sets[0].ids) >= 2) dead.insert(id);
      if (numDead(weak) > 0) told.insert(id);
    }
  }
  std::erase_if(told, [&](ElementId id) { return dead.contains(id); });
  return {dead, told};
}

TEST(Deletion, ReachesTheSameElementsAsAskingAll) {
  ADocument document;
  std::mt19937 random(7);
  // Some of them are dead, and may come back.
  const auto anyId = [&] {
    // Picks from the 40 ids below the next one. With 31 as the next id the range is 30 down to -9,
    // and the maximum lifts what is below 1 to 1.
    return ElementId(std::max<std::int64_t>(1, document.getNextElementId().asInteger64() - 1 - random() % 40));
  };
  int numDependentDeaths = 0;
  for (int round = 0; round < 400; ++round) {
    {
      Transaction transaction(&document, "edit");
      while (document.elements().size() < 30) document.addElement(makeOwner<Tent>());
      for (Tent* tent : document.all<Tent>()) {
        if (random() % 5 == 0) tent->changeField(tent->m_pole, random() % 2 ? anyId() : invalidElementId);
        if (random() % 5 == 0) tent->changeField(tent->m_neighbour, anyId());
        if (random() % 5 == 0) tent->changeField(tent->m_ropes, ElementIdSet{anyId(), anyId(), anyId()});
      }
      transaction.commit();
    }
    const Arr<Tent*> tents = document.all<Tent>();
    const ElementId doomed = tents[random() % tents.size()]->getId();
    // Must be worked out before the deletion, while the elements can still be asked.
    const Outcome expected = expectDeletion(document, doomed);
    std::set<ElementId> before;
    for (const auto& [id, element] : document.elements()) before.insert(id);
    Tent::told.clear();
    Transaction transaction(&document, "delete");
    document.deleteElementAndChildren(doomed);
    // Leaves in `before` just the ids whose element is gone now.
    std::erase_if(before, [&](ElementId id) { return document.getElement(id) != nullptr; });
    ASSERT_EQ((Outcome{before, Tent::told}), expected) << "round " << round;
    // The doomed element itself is not a dependent death, hence the -1.
    numDependentDeaths += static_cast<int>(before.size()) - 1;
    if (random() % 2) transaction.commit();  // else all come back
  }
  // Keeps the comparison from passing merely because hardly anything hung on the deleted tents.
  EXPECT_GT(numDependentDeaths, 200);
}

}  // namespace

RUNTIME_CLASS_IMPL(Tent, 1, makeADDEntry("m_pole", &Self::m_pole), makeADDEntry("m_neighbour", &Self::m_neighbour),
                   makeADDEntry("m_ropes", &Self::m_ropes))
