/*
 * Puts a multistory stairs through random changes of its levels and checks that a storey keeps
 * what hangs on it as long as its two levels remain neighbours. Tower builds the stairs, hangs a
 * value, a tag, numbers and a path on new storeys, and describes a storey as text. In each step
 * the test furnishes, takes the descriptions, lets changeLevels work inside a transaction, and
 * compares the descriptions afterwards. The furnishing has to come first, since a storey is
 * compared with what it had just before the change.
 */
#include <gtest/gtest.h>

#include <set>

#include "Tarvek/DebugModes.h"
#include "TolvaneDB/Deletion.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/ParamBindings.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/IndependentTag.h"
#include "fixtures/Drawings.h"
#include "fixtures/House.h"
#include "fixtures/Settings.h"
#include "hard/Invariants.h"
#include "hard/User.h"
#include "railing/element/BaseRailing.h"
#include "stairs/annotation/NumberSystem.h"
#include "stairs/annotation/StairsPathElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/MultistoryStairs.h"

namespace {

// The parameter that Tower binds to the category of the stairs; furnish writes it, describeStorey
// reads it.
constexpr ElementId mark(-900001);

// A multistory stairs on which each storey has its own value, tag, numbers and path, and railings.
class Tower : public House {
 public:
  explicit Tower(const FlightPlan& plan) : House(plan) {
    // The edit scope of the house is finished first, as the multistory stairs is made from the
    // finished stairs in an ordinary edit.
    scope->commit();
    edit([&] {
      addParamBinding(document, stairs().getCategoryId(), mark);
      multistoryId = MultistoryStairs::create(&stairs())->getId();
      ElementIdSet levels;
      // Three more levels, with distances of 10 and 12 between them, so that the storeys are not
      // all of one height.
      for (double z : {20., 30., 42.}) levels.insert(document.addElement(makeOwner<Level>(&document, z)));
      multistory()->connectLevels(levels);
    });
  }
  // Looked up by id at every call, so it answers null once a change has deleted the multistory
  // stairs; storeys and the loop of the test rely on that.
  MultistoryStairs* multistory() const { return document.get<MultistoryStairs>(multistoryId); }

  // By the levels between which a storey lies.
  using Storeys = std::map<std::pair<ElementId, ElementId>, std::string>;
  // The key is a pair of neighbouring connected levels. If the level at 30 is disconnected from
  // 20, 30 and 42, the pairs (20, 30) and (30, 42) go and (20, 42) comes as a new storey. A pair
  // without stairs on its lower level is left out.
  Storeys storeys() const {
    Storeys storeys;
    if (!multistory()) return storeys;
    const Arr<ElementId> levels = multistory()->getAllConnectedSortedLevels();
    for (int i = 0; i + 1 < levels.count(); ++i)
      if (const StairsElement* stairs = multistory()->getStairsOnLevel(levels[i]))
        storeys[{levels[i], levels[i + 1]}] = describeStorey(*stairs, levels[i]);
    return storeys;
  }

  // Gives the storeys that have no value yet all that can hang on them.
  void furnish() {
    for (const auto& [levels, hung] : storeys()) {
      const ElementId level = levels.first;
      // Values count up from 1 in the order of furnishing. A level that is already in the map is
      // passed over, so repeated calls serve new storeys, and a level connected again after a
      // break is not furnished twice.
      if (!m_values.emplace(level, int(m_values.size()) + 1).second) continue;
      const ElementId plan = addPlan(document, level).getId();
      edit([&] {
        StairsElement& stairs = *multistory()->getStairsOnLevel(level);
        // One stairs element may serve several storeys as instances, and then the tag of the
        // instance tells them apart. Stairs with no instances stand for one storey, with -1 as the
        // key.
        const bool isShared = stairs.getNumberOfInstances() > 0;
        const int key = isShared ? stairs.getGTagOfInstanceOnLevel(level) : -1;
        const IntegerParameterValue value(m_values.at(level));
        // On shared stairs the value goes to the subelement of this storey, since one set on the
        // element would not belong to a single storey.
        if (isShared)
          stairs.setBoundParameterValueOfSubelement(key, mark, &value);
        else
          stairs.setParameterValue(mark, value);
        document.addElement(makeOwner<IndependentTag>(&document, plan, stairs.getId(), key, XYZ()));
        NumberSystem::create(&document, plan, HostOrLinkElementId(stairs.getStairsRuns()[0]),
                             StairsNumberSystemReferenceOption::Center, HostOrLinkElementId(level));
        StairsPathElement::createStairsPathElements(&document, HostOrLinkElementId(stairs.getId()),
                                                    StairsUtils::getDefaultStairsPathTypeId(&document));
      });
    }
  }

  ElementId multistoryId;

 private:
  // Describes by value and counts and leaves out ids, so the text can stay equal when another
  // element takes over the storey. An example is "value 2, 1 tags, 1 numbers, railings, 1 paths".
  // The key must be found in the same way as in furnish.
  std::string describeStorey(const StairsElement& stairs, ElementId level) const {
    const bool isShared = stairs.getNumberOfInstances() > 0;
    const int key = isShared ? stairs.getGTagOfInstanceOnLevel(level) : -1;
    const Owner<ParameterValue> value =
        isShared ? stairs.getBoundParameterValueOfSubelement(key, mark) : stairs.getParameterValue(mark);
    const HostOrLinkElementId id(stairs.getId());
    int numTags = 0, numNumbers = 0, numPaths = 0;
    bool hasRailings = false;  // a landing joins those of both sides
    for (const IndependentTag* tag : document.all<IndependentTag>())
      numTags += tag->getTaggedElementId() == stairs.getId() && tag->getSubelementKey() == key;
    // The runs of shared stairs belong to several storeys, so there the placement level has to
    // match too.
    for (const NumberSystem* numbers : document.all<NumberSystem>())
      numNumbers += stairs.getStairsRuns().contains(numbers->getNumberedElementId().id) &&
                    (numbers->getPlacementLevelId().id == level || !isShared);
    for (const BaseRailing* railing : document.all<BaseRailing>())
      hasRailings |= railing->getHost() == &stairs && railing->getMultistoryStairsPlacementLevels().contains(level);
    // Counts the plans of this level in which the stairs have a path; the function asks for the
    // absence, hence the negation.
    for (const DBViewPlan* plan : document.all<DBViewPlan>())
      numPaths += plan->getAssocLevelId() == level &&
                  !StairsPathElement::doesntExistStairPathOnStairsInView(&document, id, plan->getId());
    std::ostringstream text;
    // A missing value reads as 0, which furnish never gives out, so a lost value shows.
    text << "value " << (value && value->isInteger() ? value->asInteger() : 0) << ", " << numTags << " tags, "
         << numNumbers << " numbers, " << (hasRailings ? "" : "no ") << "railings, " << numPaths << " paths";
    return text.str();
  }

  // By the lower level of the storey. Entries are not removed, as they also record what has been
  // furnished.
  std::map<ElementId, int> m_values;
};

// Answers what it did.
std::string changeLevels(User& user, MultistoryStairs& multistory) {
  // Throws NothingToEdit if the dice hit something impossible, and the caller rolls again. The
  // answer must not be empty, because the caller takes an empty text for a failed attempt.
  ADocument& document = user.document;
  const auto aLevel = [&]() -> Level& { return *user.oneOf(document.all<Level>()); };
  const auto nameOfLevel = [](const Level& level) {
    std::ostringstream text;
    text << level.getElevation();
    return text.str();
  };
  // The level is named after the operation, so an operation passed here must not delete it.
  const auto onStorey = [&](const char* name, auto operation) {
    const Level& level = aLevel();
    if (!multistory.findStairsOnLevel(level.getId())) throw NothingToEdit();
    operation(level.getId());
    return name + nameOfLevel(level);
  };
  switch (user.pick(9)) {
    case 0: {
      Level& level = aLevel();
      // Both names are elevations, so the old one has to be taken before the move.
      const std::string from = nameOfLevel(level);
      level.setElevation(level.getElevation() + user.between(-2, 2));
      return "move " + from + " to " + nameOfLevel(level);
    }
    case 1: {
      const Level& level = aLevel();
      // Taken before the deletion, after which the level can no longer be asked.
      const std::string name = nameOfLevel(level);
      document.deleteElementAndChildren(level.getId());
      return "delete " + name;
    }
    case 2:
      return onStorey("unpin ", [&](ElementId id) { multistory.unpin(id); });
    case 3:
      return onStorey("pin ", [&](ElementId id) { multistory.pin(id); });
    case 4: {
      const Level& level = aLevel();
      if (!multistory.canDisconnectLevel(level.getId())) throw NothingToEdit();
      multistory.disconnectLevels({level.getId()});
      return "disconnect " + nameOfLevel(level);
    }
    case 5: {
      const Level& level = aLevel();
      if (!multistory.canConnectLevel(level.getId())) throw NothingToEdit();
      multistory.connectLevels({level.getId()});
      return "connect " + nameOfLevel(level);
    }
    case 6: {
      // A whole number at least 4 away from all levels: between 20 and 30 this leaves 24, 25 and
      // 26.
      const double z = std::round(user.between(-12, 60));
      for (const Level* level : document.all<Level>())
        if (std::abs(level->getElevation() - z) < 4) throw NothingToEdit();
      const ElementId level = document.addElement(makeOwner<Level>(&document, z));
      if (!multistory.canConnectLevel(level)) throw NothingToEdit();
      multistory.connectLevels({level});
      return "new level " + nameOfLevel(*document.get<Level>(level));
    }
    case 7:
      return onStorey("delete the stairs on ", [&](ElementId id) {
        const StairsElement& stairs = *multistory.getStairsOnLevel(id);
        // Spares the standard stairs, and shared stairs too, whose deletion would empty more than
        // this storey.
        if (stairs.getNumberOfInstances() > 0 || stairs.getId() == multistory.getStandardStairsId())
          throw NothingToEdit();
        document.deleteElementAndChildren(stairs.getId());
      });
    // Number 8 of the nine choices. Removing is tried first, so a landing is added where none can
    // be removed.
    default: {
      const ElementIdSet members = multistory.getAllStairsIds();
      const ElementId member = user.oneOf(members);
      if (multistory.canRemoveLevelLanding(member))
        multistory.removeLevelLanding(member);
      else if (multistory.canAddLevelLanding(member))
        multistory.addLevelLanding(member);
      else
        throw NothingToEdit();
      return "level landing of " + nameOf(*document.getElement(member));
    }
  }
}

// HARD_SEED, HARD_SEEDS and HARD_STEPS as in the other test.
TEST(HardUse, AStoreyKeepsWhatHangsOnIt) {
  const DebugModes::DebugModeScope allowed("AllowLevelLandingCreation");
  const int firstSeed = setting("HARD_SEED", 1), numSeeds = setting("HARD_SEEDS", 2);
  for (int seed = firstSeed; seed < firstSeed + numSeeds; ++seed) {
    // Odd and even seeds differ in the turn, and every third seed goes without railings: seed 1
    // turns back with railings, seed 2 turns left with them, seed 3 turns back without.
    Tower tower({.turns = {seed % 2 ? FlightPlan::BackOnTheLeft : FlightPlan::Left}, .getsRailings = seed % 3 > 0});
    Inspector inspector;
    // Declared outside the try block, so that the report of a fault can still print it. A fault
    // ends its own seed, and the next one goes on.
    std::string history;
    try {
      for (int step = 0; step < setting("HARD_STEPS", 10) && tower.multistory(); ++step) {
        tower.furnish();
        const Tower::Storeys before = tower.storeys();
        const Inspector::State whole = inspector.stateOf(tower.document);
        Transaction transaction(&tower.document, "edit");
        std::string what;
        // The attempt is part of the dice, as the same dice would run into the same NothingToEdit
        // again. Moving a level has no condition, so the loop finds something to do as long as a
        // level is left.
        for (unsigned attempt = 0; what.empty(); ++attempt) try {
            User user(tower.document, {unsigned(seed), unsigned(step), attempt}, false);
            what = changeLevels(user, *tower.multistory());
          } catch (const NothingToEdit&) {
          }
        const bool isKept = transaction.commit() == TransactionStatus::Committed;
        history += what + (isKept ? "\n" : " (refused)\n");
        // A refused commit must lead back to the furnished state, and there is no change whose
        // storeys could be compared.
        if (!isKept) {
          inspector.requireState(tower.document, whole, "a refused edit changes the document");
          continue;
        }
        inspector.requireSound(tower.document);
        inspector.requireSameWhenLoaded(tower.document);
        const Tower::Storeys after = tower.storeys();
        // Storeys whose pair of levels is gone are passed over, and new ones are not looked at. A
        // level that was merely moved keeps its id, so its storeys are still compared while the
        // order of the levels holds.
        for (const auto& [levels, hung] : before)
          if (const auto still = after.find(levels); still != after.end())
            require(still->second == hung, "the storey from " +
                                               std::to_string(tower.level(levels.first).getElevation()) + " had " +
                                               hung + " and has " + still->second);
      }
    } catch (const Fault& fault) {
      ADD_FAILURE() << "seed " << seed << ": " << fault.what() << "\n" << history;
    }
  }
}

}  // namespace
