#include <map>

#include "stairs/run/RunFixture.h"

// Which steps an edit of a stairs reaches, and in which order they run.
namespace {

using Names = std::map<ElementId, const char*>;

// The steps of those kinds and elements that ran in the first round: "976 lower, 990 landing".
std::string stepsThatRan(const ADocument& document, const Names& names, const std::set<int>& kinds) {
  std::string steps;
  for (const RegenTrace::Entry& entry : document.regeneration().trace().entries)
    if (entry.event == RegenTrace::Event::Ran && entry.round == 1 && kinds.contains(entry.atom.kind) &&
        names.contains(entry.atom.id))
      steps += (steps.empty() ? "" : ", ") + std::to_string(entry.atom.kind) + " " + names.at(entry.atom.id);
  return steps;
}

class FirstRun : public RunTest {
 protected:
  FirstRun() : RunTest(0.6) {}
};

TEST_F(FirstRun, PathThenLayoutThenStairs) {
  EXPECT_EQ(stairs->getDesiredNumberOfRisers(), 17);
  EXPECT_DOUBLE_EQ(stairs->getActualRiserHeight(), 0.5882352941176471);
  Transaction transaction(&document, "run");
  const GLine path({}, {7, 0, 0});
  const StairsRun* run = StairsRun::createStraightRun(&document, stairs->getId(), &path, Justification::Center);
  EXPECT_EQ(stepsThatRan(document, {{stairs->getId(), "stairs"}, {run->getId(), "run"}},
                         {1, 4, 18, 83, 970, 971, 976, 982, 983, 1005, 1025, 1049, 1054, 1083}),
            "1049 stairs, 4 run, 4 run, 18 run, 983 run, 983 run, 982 run, 1083 run, 976 run, 970 run, 1054 run, "
            "971 run, 83 run, 1025 run, 1005 run, 1 run, 4 stairs, 1 stairs");
  EXPECT_EQ(run->getActualNumberOfRisers(), 8);
  EXPECT_EQ(run->getBottomElevation(), 0);
  EXPECT_DOUBLE_EQ(run->getTopElevation(), 4.705882352941177);
  EXPECT_EQ(stairs->getActualNumberOfRisers(), 8);
}

TEST_F(JoinedRunsTest, EachEditIsOneRoundWithOneLayoutOfEach) {
  Level &ground = *document.all<Level>()[0], &upperLevel = *document.all<Level>()[1];
  const struct {
    const char* name;
    std::function<void()> edit;
    const char* steps;
  } cases[] = {
      {"deeper treads move the upper run along", [&] { stairs->setActualTreadDepth(1.1); },
       "984 lower, 991 landing, 984 upper, 984 upper, 1049 stairs, 976 lower, 976 upper, 990 landing"},
      {"a higher storey leaves an edited stairs alone", [&] { upperLevel.setElevation(11); }, ""},
      {"a lifted storey takes it along",
       [&] {
         ground.setElevation(1);
         upperLevel.setElevation(11);
       },
       "1049 stairs, 1049 stairs, 976 lower, 976 upper, 990 landing"},
  };
  const Names names{
      {stairs->getId(), "stairs"}, {lower.getId(), "lower"}, {landing->getId(), "landing"}, {upper.getId(), "upper"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Transaction transaction(&document, "edit");
    c.edit();
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    EXPECT_EQ(document.regeneration().trace().rounds, 1);
    EXPECT_EQ(stepsThatRan(document, names, {976, 984, 990, 991, 1049}), c.steps);
    transaction.rollBack();
  }
}

}  // namespace
