// Two changes in one edit.
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <random>

#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/MoveElements.h"
#include "fixtures/House.h"
#include "frame/AscendraFailures.h"
#include "stairs/element/StairsType.h"

namespace {

// What it sets is fixed when it is made, so that it means the same whatever came before.
struct Change {
  // Also serves as the kind of change: two changes with the same name are not treated as
  // independent.
  std::string name;
  std::function<void()> apply;
};

// A house whose stairs has three flights unless told otherwise, with functions that make changes
// and one that tries them out and takes them back. The edit mode is already closed when the
// constructor returns, so the changes act on a finished stairs.
class ThreeFlights : public House {
 public:
  explicit ThreeFlights(bool withRule, std::vector<FlightPlan::Turn> turns = {FlightPlan::Straight, FlightPlan::Left})
      : House({.turns = std::move(turns)}) {
    edit([&] {
      StairsType& type = *document.get<StairsType>(stairs().getTypeId());
      type.setMinTreadDepth(0.5);
      // Taken from the stairs as it stands, twice the riser height plus the tread depth, so the
      // rule is already met when it is switched on.
      type.setCalcRuleTargetResult(2 * stairs().getActualRiserHeight() + stairs().getActualTreadDepth());
      type.setUseStairsCalculator(withRule);
    });
    scope->commit();
  }

  // The target height is worked out in the capture, when the change is made. Applying it after
  // another change of the level sets that same height and does not add to it.
  Change topLevel(double by) {
    return {"top level", [this, to = level(upper).getElevation() + by] { level(upper).setElevation(to); }};
  }
  Change riserCount(int count) {
    return {"riser count", [=, this] { stairs().setDesiredNumberOfRisers(count); }};
  }
  Change treadDepth(double depth) {
    return {"tread depth", [=, this] { stairs().setActualTreadDepth(depth); }};
  }
  Change endWithTread(int i) {
    return {"last riser " + std::to_string(i), [=, this] { run(i).setEndWithRiser(false); }};
  }
  Change beginWithTread(int i) {
    return {"first riser " + std::to_string(i), [=, this] { run(i).setBeginWithRiser(false); }};
  }
  // The top riser index and the height of the riser line are read when the change is applied, so
  // byRisers counts from the top that the run has at that moment. In landingHeight the base of the
  // landing is treated alike.
  Change runTop(int i, int byRisers) {
    return {"top of run " + std::to_string(i), [=, this] {
              run(i).setTopElevation(run(i).getElevationOfRiserLine(run(i).getTopRiserIndex() + byRisers));
            }};
  }
  Change landingHeight(int i, int byRisers) {
    return {"landing height", [=, this] {
              StairsLanding& moved = landing(i);
              moved.setBaseElevation_(moved.getElevationOfRiserLine(moved.getBaseRiserIndex() + byRisers));
            }};
  }

  Change someChange(std::mt19937& random) {
    const auto pick = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    const int sign = pick(2) * 2 - 1, i = pick(3);
    // Lies between 0.02 and 0.02 + 99 / 700, about 0.16, in either direction. It is never zero, so
    // an offset made from it always asks for something new.
    const double amount = sign * (0.02 + pick(100) / 700.);
    // All candidates are made from the one draw above and a single one is returned. There are
    // three runs but two landings, hence i % 2 for the landing.
    const Change changes[] = {
        topLevel(amount),
        riserCount(stairs().getDesiredNumberOfRisers() + sign * (i + 1)),
        treadDepth(stairs().getActualTreadDepth() + amount),
        endWithTread(i),
        beginWithTread(i),
        runTop(i, sign),
        landingHeight(i % 2, sign),
        {"base offset", [=, this] { stairs().setBaseLevelOffset(amount); }},
        {"run width", [=, this] { run(i).setActualRunWidthForAPI(3.2 + amount); }},
        {"move stairs",
         [=, this] {
           Trf trf;
           trf.setToRotationAtPoint({3, 4, 0}, zAxis, 9 * amount);
           transformElements(document, {stairsId}, trf);
         }},
    };
    return changes[pick(std::size(changes))];
  }

  // The stairs after these edits, each a list of changes; empty when one is refused. All is undone again.
  std::string after(const std::vector<std::vector<Change>>& edits) {
    // Kept apart because an edit can be accepted without altering anything: the first tells
    // whether all went through, the second how many steps to take back.
    std::size_t numCommitted = 0, numToUndo = 0;
    for (const std::vector<Change>& changes : edits) {
      const std::string before = storedForm(document);
      const auto applyAll = [&] {
        for (const Change& change : changes) change.apply();
      };
      // A refused edit ends the sequence. The count then falls short of the number of edits, and
      // the result is empty.
      if (edit(applyAll) != TransactionStatus::Committed) break;
      ++numCommitted;
      // Counts only edits that altered the stored form, so that an edit without effect does not
      // lead to one undo too many.
      numToUndo += storedForm(document) != before;
      EXPECT_EQ(findFaults(document), "");
    }
    // Has to be described before the loop below undoes the edits.
    const std::string result = numCommitted == edits.size() ? describe(stairs()) : "";
    while (numToUndo--) document.undo();
    return result;
  }
};

// Changes of two things are independent when their order does not matter.
// --gtest_random_seed=1 and so on try others.
TEST(CombinedEdits, IndependentChangesGiveWhatTheyGiveOneAfterTheOther) {
  std::mt19937 random(static_cast<unsigned>(GTEST_FLAG_GET(random_seed)));
  int numIndependent = 0;
  for (const bool withRule : {false, true}) {
    ThreeFlights house(withRule, {FlightPlan::Straight, static_cast<FlightPlan::Turn>(random() % 5)});
    for (int i = 0; i < 4; ++i) {
      const Change a = house.someChange(random), b = house.someChange(random);
      SCOPED_TRACE(a.name + " and " + b.name + (withRule ? " with the rule" : ""));
      // Each call to after puts the house back, so every sequence starts from the same stairs.
      const std::string together = house.after({{a, b}}), apart = house.after({{a}, {b}});
      // Passes over pairs that change the same thing, are refused, or give another result in the
      // other order. The reverse order is only tried when the first two conditions let the pair
      // through.
      if (a.name == b.name || apart.empty() || apart != house.after({{b}, {a}})) continue;
      ++numIndependent;
      EXPECT_EQ(together, apart);
    }
  }
  // Without this the test would pass even if every pair had been passed over.
  EXPECT_GT(numIndependent, 0);
}

TEST(CombinedEdits, RiserHeightAndTreadDepthLeaveTheFootWhereItIs) {
  ThreeFlights house(false);
  const Change risers = house.riserCount(25), depth = house.treadDepth(1.1);
  EXPECT_EQ(house.after({{risers, depth}}), house.after({{risers}, {depth}}));
}

TEST(CombinedEdits, UnderTheRuleAStairsComesBackWithItsLevel) {
  ThreeFlights house(true);
  const std::string before = describe(house.stairs());
  // Both are made before either is applied, so the second holds the original height and leads back
  // to it.
  const Change down = house.topLevel(-1.3), back = house.topLevel(0);
  house.edit(down.apply);
  EXPECT_TRUE(vecAlmostEqual(house.run(0).getStairsPath()->first()->getEnd(0), {}));
  house.edit(back.apply);
  EXPECT_EQ(describe(house.stairs()), before);
}

TEST(CombinedEdits, RiserShiftsAddUp) {
  ThreeFlights house(false);
  for (const Change& second : {house.endWithTread(1), house.beginWithTread(0)}) {
    const Change first = house.endWithTread(0);
    const std::string apart = house.after({{first}, {second}});
    // A refused edit gives an empty text, and two empty texts would compare equal below.
    EXPECT_NE(apart, "");
    EXPECT_EQ(house.after({{first, second}}), apart) << second.name;
  }
}

TEST(CombinedEdits, TheEndThatGainsRisersMovesAlsoWhenALevelDoes) {
  ThreeFlights house(false);
  const Change level = house.topLevel(-0.15), landing = house.landingHeight(1, 1);
  const std::string apart = house.after({{level}, {landing}});
  EXPECT_NE(apart, "");
  EXPECT_EQ(house.after({{level, landing}}), apart);
}

std::string hashAfterCombinedEdits() {
  std::string stored;
  for (const bool withRule : {false, true}) {
    ThreeFlights house(withRule);
    // Both edits act on the same house without undo, so the second one builds on the first.
    for (const Change& other : {house.runTop(1, 1), house.landingHeight(0, 1)})
      house.edit([&] {
        house.topLevel(0.15).apply();
        other.apply();
      });
    stored += storedForm(house.document);
  }
  // A hash in digits is short enough to be handed on in an environment variable.
  return std::to_string(std::hash<std::string>()(stored));
}

// Leaves free blocks in no order, or both processes would hand out their addresses alike.
void scrambleHeap() {
  std::mt19937 random;
  std::vector<std::vector<char>> blocks(200'000);
  for (auto& block : blocks) block.resize(1 + random() % 600);
  // The blocks are freed when the vector goes out of scope, in an order that no longer matches the
  // one in which they were allocated.
  std::ranges::shuffle(blocks, random);
}

TEST(CombinedEdits, GiveTheSameBytesInAnotherProcess) {
  constexpr const char* variable = "ASCENDRA_EXPECTED_HASH";
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // starts the program anew, and runs this test up to there
  // The first process finds no variable, works out the hash and stores it. The child inherits the
  // environment and runs this test from the top, so it finds the variable and scrambles its heap
  // before it comes to its own calculation.
  if (std::getenv(variable))
    scrambleHeap();
  else
    setenv(variable, hashAfterCombinedEdits().c_str(), 1);
  // Only the child carries out this statement; it ends with code 0 when its hash equals the
  // inherited one.
  EXPECT_EXIT(_exit(hashAfterCombinedEdits() != std::getenv(variable)), testing::ExitedWithCode(0), "");
  // Otherwise a repeated run in this process would take itself for the child.
  unsetenv(variable);
}

TEST(CombinedEdits, ACopyFollowsWhatItsOriginalHasYetToFollow) {
  ThreeFlights house(false);
  crs::Map<ElementId, ElementId> copies;
  house.edit([&] {
    house.stairs().setActualTreadDepth(1.2);
    // Copied within the same edit, while the new tread depth has yet to reach the runs. After the
    // edit the copy and the original must have ended up alike.
    ASSERT_EQ(copyElementsInPlace(&house.document, {house.stairsId}, copies), ErrCode::ok);
  });
  EXPECT_EQ(findFaults(house.document), "");
  EXPECT_EQ(describe(*house.document.get<StairsElement>(copies[house.stairsId])), describe(house.stairs()));
}

TEST(FailingLayout, RefusesTheEdit) {
  House house({});
  const GLine endless({0, 0, 0}, {12000, 0, 0});
  const std::function<void()> changes[] = {[&] { StairsRun::setLocationPathForStraightRun(&house.run(0), &endless); },
                                           [&] { house.stairs().setActualTreadDepth(1e-7); }};
  for (const auto& change : changes) {
    Transaction transaction(&house.document, "edit");
    change();
    // Called by hand, so that the failure is there to be found before the commit.
    house.document.regenerate();
    EXPECT_TRUE(std::ranges::any_of(FailuresAccessor(house.document).getFailureMessages(), [](const auto* failure) {
      return failure->getFailureDefinitionId() == AscendraFailures::StairsCommonRunGenerateLayoutFailure;
    }));
    // As nothing is committed, the second change meets the same house as the first.
    EXPECT_NE(transaction.commit(), TransactionStatus::Committed);
  }
}

}  // namespace
