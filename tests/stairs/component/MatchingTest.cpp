/*
 * Decides when a run and a landing meet, and follows that decision from the bare geometric match
 * to joins made and broken during regeneration. Matching asks whether a free run end lies on a
 * straight landing side at the same height; automatic joining turns such answers into joins and
 * drops those that no longer hold. When an edit pulls a joined pair apart, regeneration posts a
 * failure, and its resolution releases the join. The last test carries this through a transaction,
 * where a failure left unresolved rolls the edit back.
 */
#include "TolvaneDB/FailureResolution.h"
#include "fixtures/House.h"
#include "frame/AscendraFailures.h"
#include "stairs/component/ComponentFixture.h"
#include "stairs/component/ComponentMatching.h"

namespace {
using Ends = StairsComponentLogicJoinEndType;

using Matching = ComponentTest;

// In feet, 1/16 inch is 1/192, about 0.00521, which is still near enough; 0.0053 is just beyond.
// The arguments may come in either order: here the landing is first, elsewhere the run. Matching
// makes no join, so the run's end is still free for the next case.
TEST_F(Matching, ARunEndMeetsAStraightSideWithinASixteenthOfAnInch) {
  StairsRun& run = this->run({}, 4);
  const struct {
    const char* what;
    double gap;
    bool meets;
  } cases[] = {{"touching", 0, true}, {"just near enough", 1.0 / 192, true}, {"too far", 0.0053, false}};
  for (const auto& c : cases) {
    StairsLanding& landing = landingAbove(run, c.gap);
    const auto match = matchRunAndLanding(&landing, &run);
    ASSERT_EQ(match.has_value(), c.meets) << c.what;
    if (!match) continue;
    EXPECT_EQ(match->run, &run);
    EXPECT_EQ(match->runEnd, Ends::ET_RunEnd);
    // The side is named by the id of its boundary curve, not by its position in the loop.
    EXPECT_EQ(match->landingSide, static_cast<int>(landing.getSplitBdryCurve()->first()->getId()));
  }
  // A pair needs one run and one landing; two of a kind give no match.
  EXPECT_FALSE(matchRunAndLanding(&run, &this->run({}, 4)));
  EXPECT_FALSE(matchRunAndLanding(&landingAbove(run), &landingAbove(run)));
}

TEST_F(Matching, SomeEndsAndSidesNeverMeet) {
  StairsRun& run = this->run({}, 4);
  StairsLanding& landing = landingAbove(run);
  lift(landing, run.getTopElevation() + 0.01);
  EXPECT_FALSE(matchRunAndLanding(&run, &landing)) << "at another height";
  // Putting the landing back and matching again shows that the height was the reason above, since
  // nothing else has changed.
  lift(landing, run.getTopElevation());
  ASSERT_TRUE(matchRunAndLanding(&run, &landing));

  // The centre is at y = 5 and the radius is 2, so the circle touches y = 3, where the path of a
  // run with four risers and treads 1 deep ends. Distance is thus not what rules it out.
  CurveLoop circle;
  circle.append(levelArc({0, 5, 0}, 2, 0, pi));
  circle.append(levelArc({0, 5, 0}, 2, pi, twoPi));
  EXPECT_FALSE(matchRunAndLanding(&run, &this->landing(run.getTopElevation(), circle))) << "a curved side";

  // One join uses up the run's end, so a further landing in the same place finds it taken.
  StairsLanding& joined = landingAbove(run);
  StairJoinUtils::makeOneLogicJoin(&run, Ends::ET_RunEnd, &joined, Ends::ET_Landing);
  EXPECT_FALSE(matchRunAndLanding(&run, &landingAbove(run))) << "a joined end";
}

TEST_F(Matching, ARunWithoutAPathMeetsNothing) {
  // One side goes through zero at the height of the run's start. If a missing path were read as a
  // point at zero, this landing would match, although the run stands at (10, 10).
  StairsLanding& throughOrigin = landing(0, {{-2, 0, 0}, {2, 0, 0}, {2, 4, 0}, {-2, 4, 0}});
  StairsRun& run = this->run({10, 10, 0}, 4);  // not regenerated
  int side = 5;
  EXPECT_EQ(getRunEndToLandingDistance(&run, Ends::ET_RunStart, &throughOrigin, false, &side, true), noJoinDistance);
  EXPECT_FALSE(matchRunAndLanding(&run, &throughOrigin));
}

TEST_F(Matching, AutomaticJoinsFollowTheShape) {
  StairsRun& run = this->run({}, 4);
  StairsLanding& landing = landingAbove(run);
  StairJoinUtils::autoJoinStairsComponents(stairs, true, true);
  EXPECT_EQ(run.getConnections().count(), 1);
  EXPECT_EQ(landing.getConnections().count(), 1);
  displace(run);
  // After the run is moved away, this pass takes the outdated join off both components, unlike
  // removeOneLogicJoin, which works on one.
  StairJoinUtils::autoJoinStairsComponent(&run, false, true);
  EXPECT_EQ(run.getConnections().count(), 0);
  EXPECT_EQ(landing.getConnections().count(), 0);
}

TEST_F(Matching, ARegenerationJoinsWhatMeets) {
  StairsRun& run = this->run({}, 4);
  StairsLanding &near = landingAbove(run), &far = landingAbove(run, 1);
  {
    // While this mode is set, regeneration makes no joins. It ends with the block, before the
    // second regeneration.
    const DebugModes::DebugModeScope off("Stairs_DontSnapStairsComponent");
    ASSERT_EQ(document.regenerate(), ErrCode::ok);
    EXPECT_EQ(joinsOf(run), "");
  }
  // The run is up to date after the first pass, so its steps must be requested again for the
  // second to look at it.
  document.addDetermStepsToRegen(&run);
  ASSERT_EQ(document.regenerate(), ErrCode::ok);
  ASSERT_EQ(run.getConnections().count(), 1);
  EXPECT_EQ(run.getConnections()[0].getPeerElementId(), near.getId());
  EXPECT_EQ(far.getConnections().count(), 0);
  EXPECT_EQ(numFailures(), 0);
  EXPECT_TRUE(document.regeneration().findStaleElements().empty());
}

TEST_F(Matching, ComponentsOfOtherStairsStayLoose) {
  StairsRun& run = this->run({}, 4);
  StairsLanding& landing = landingAbove(run);
  // The landing keeps its place and changes only its stairs, so geometry alone would still allow a
  // join.
  landing.setStairsId(addStairs().getId());
  document.addDetermStepsToRegen(&run);
  ASSERT_EQ(document.regenerate(), ErrCode::ok);
  EXPECT_EQ(run.getConnections().count(), 0);
}

TEST_F(Matching, ABrokenJoinIsReportedUntilItIsUndone) {
  StairsRun& run = this->run({}, 4);
  StairsLanding& landing = automaticLanding(run, this->run({0, 7, 2}, 4));
  ASSERT_EQ(run.getConnections().count(), 1);

  // The run's top goes from 2 to 2.5 while the landing stays at 2, so the join can no longer hold.
  run.setTopElevation(2.5);
  document.regenerate();
  ASSERT_EQ(numFailures(), 1);
  const FailureMessage& failure = *failures()[0];
  EXPECT_EQ(failure.getFailureDefinitionId(), FailureDefinitionId(AscendraFailures::StairsComponentJoinFailure));
  EXPECT_EQ(failure.getFailingElements(), (ElementIdSet{run.getId(), landing.getId()}));
  ASSERT_EQ(failure.getResolutions().count(), 1);

  EXPECT_EQ(FailuresAccessor(document).resolveFailure(&failure, FailureResolutionType::UnJoinRunAndLanding),
            ErrCode::ok);
  EXPECT_EQ(run.getConnections().count(), 0);
  EXPECT_EQ(landing.getLogicJoinInfo().findPeer(run.getId()), nullptr);
  // The automatic landing counts as a sketched one from here on, and with the join gone the next
  // regeneration has nothing to report.
  document.addDetermStepsToRegen(&run);
  document.regenerate();
  EXPECT_TRUE(landing.isSketchedLanding());
  EXPECT_EQ(numFailures(), 0);
}

struct ReleasingJoins : IFailuresPreprocessor {
  // Asks for the unjoin resolution on one message after another. The first that cannot be resolved
  // that way ends the loop with 1; 0 means that every message was dealt with, or that there were
  // none.
  int preprocessFailures(FailuresAccessor& accessor) override {
    for (const FailureMessage* message : accessor.getFailureMessages())
      if (accessor.resolveFailure(message, FailureResolutionType::UnJoinRunAndLanding)) return 1;
    return 0;
  }
};

TEST(BrokenJoins, AreReleasedByAPreprocessorThatChoosesSo) {
  House house({.turns = {FlightPlan::Left}});
  StairsRun& upper = house.run(1);
  // Worked out once, before either attempt, so that both aim at the same height even though the
  // first is rolled back.
  const double bottom = upper.getRelativeBottomElevation() + 1.2;
  // Each call opens its own transaction and hands the preprocessor over to its options; with an
  // empty owner nothing resolves the failure.
  const auto raise = [&](Owner<IFailuresPreprocessor> preprocessor) {
    Transaction transaction(&house.document, "raise");
    transaction.getFailureHandlingOptions().setFailuresPreprocessor(std::move(preprocessor));
    upper.setRelativeBottomElevation(bottom);
    return transaction.commit();
  };
  EXPECT_EQ(raise({}), TransactionStatus::RolledBack);
  // The rollback brings the old state back, join included.
  EXPECT_EQ(upper.getConnections().count(), 1);
  EXPECT_EQ(raise(makeOwner<ReleasingJoins>()), TransactionStatus::Committed);
  EXPECT_EQ(upper.getConnections().count(), 0);
  EXPECT_NEAR(upper.getRelativeBottomElevation(), bottom, 0.3);  // on a riser line
  EXPECT_EQ(house.scope->commit(), ErrCode::ok);
}

}  // namespace
