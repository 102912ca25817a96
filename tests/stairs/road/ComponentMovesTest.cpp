/*
 * Moves stairs runs and landings one at a time and checks what follows them, what stays, and which
 * moves are refused. The accepted moves go mostly through one helper that transforms, regenerates,
 * commits, looks for faults, runs the test's own check and then undoes. Because the undo restores
 * the stored document, a test can capture its places once and try several transforms on the same
 * house. Raising a sketched landing has no transform: those tests set its height directly and
 * return it to the start, then compare descriptions. The last test adds a failure preprocessor
 * that answers whether a join may be released.
 */
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/MoveElements.h"
#include "fixtures/House.h"
#include "fixtures/Loops.h"

namespace {

// Runs and landings that the user moves one by one while he edits their stairs.
class MovedComponent : public testing::Test {
 protected:
  // The three transforms keep heights as they are. The mirror plane stands at y = 20, so a point
  // at y = 3 lands at y = 37, well away from where it was.
  MovedComponent() {
    shift.setToTranslation({1, 0.5, 0});
    turn.setToRotationAtPoint({0, 0, 0}, zAxis, 0.2);
    mirror.setToMirror({0, 20, 0}, {0, 1, 0});
  }
  // In one regeneration, and undo takes it back.
  template <class Check>
  void expectSoundMove(House& house, const ElementIdSet& picked, const Trf& trf, const Check& check) {
    ADocument& document = house.document;
    // The stored form is taken before the transaction opens, so that the comparison after the undo
    // covers the whole document and not just the moved elements.
    const std::string before = storedForm(document);
    EXPECT_EQ(house.edit([&] {
      EXPECT_EQ(transformElements(document, picked, trf), ErrCode::ok);
      document.regenerate();
      // Zero rounds mean that the regeneration called here found nothing left to do, so the move
      // itself has to bring the dependent elements up to date.
      EXPECT_EQ(document.regeneration().trace().rounds, 0) << document.regeneration().trace().toText();
    }),
              TransactionStatus::Committed);
    EXPECT_EQ(findFaults(document), "");
    check();
    // The check must run before this line, since the undo takes away the positions it looks at.
    document.undo();
    EXPECT_TRUE(storedForm(document) == before);
  }
  static void expectRefusal(House& house, const ElementIdSet& picked, const Trf& trf) {
    const std::string before = storedForm(house.document);
    // The transaction's status is ignored on purpose of the helper's contract: what counts is the
    // error code inside it and an unchanged document after it.
    house.edit([&] { EXPECT_NE(transformElements(house.document, picked, trf), ErrCode::ok); });
    EXPECT_TRUE(storedForm(house.document) == before);
  }
  static ElementId addSketchedLanding(House& house, const std::vector<XYZ>& corners, double height) {
    // The boundary is a local whose address goes into the creation call, so it has to live until
    // the edit has run.
    const CurveLoop boundary = closedPolyline(corners);
    ElementId id;
    house.edit([&] {
      id = StairsLanding::createSketchedLanding(&house.document, house.stairsId, &boundary, height)->getId();
    });
    return id;
  }
  static std::string pathOf(const StairsRun& run) { return show(run.getStairsPath()); }
  static std::string boundaryOf(const StairsLanding& landing) { return show(landing.getBoundaryCurves()); }

  Trf shift, turn, mirror;
};

TEST_F(MovedComponent, ARunTakesItsAutomaticLandingAlong) {
  House house({"", {FlightPlan::Left}});
  const std::string lower = pathOf(house.run(0)), landing = boundaryOf(house.landing(0));
  // The foot of the upper run is read once, because the undo in the helper brings it back before
  // the next transform is tried.
  const XYZ start = house.run(1).getStairsPath()->first()->getEnd(0);
  for (const Trf& trf : {shift, turn}) {
    expectSoundMove(house, {house.runs[1]}, trf, [&] {
      EXPECT_LT(vecDist(house.run(1).getStairsPath()->first()->getEnd(0), trf.transformPoint(start)), 1e-6);
      EXPECT_EQ(pathOf(house.run(0)), lower);
      // The landing must differ while the lower run stays, which shows that it was rebuilt between
      // the two runs and not carried along rigidly with the moved one.
      EXPECT_NE(boundaryOf(house.landing(0)), landing);
    });
  }
}

TEST_F(MovedComponent, AnAutomaticLandingTakesItsRunsAlong) {
  for (const FlightPlan::Turn plan : {FlightPlan::Left, FlightPlan::BackOnTheRight, FlightPlan::Straight}) {
    House house({"", {plan}});
    // Foot of the lower run, top of the upper run and first corner of the landing: if these three
    // follow a transform, the flight has moved as one piece. The lambda reads them afresh at each
    // call.
    const auto places = [&] {
      return std::vector{house.run(0).getStairsPath()->first()->getEnd(0),
                         house.run(1).getStairsPath()->last()->getEnd(1),
                         house.landing(0).getBoundaryCurves()->first()->getEnd(0)};
    };
    const std::vector<XYZ> before = places();
    const auto expectToMove = [&](const ElementIdSet& picked, const Trf& trf) {
      expectSoundMove(house, picked, trf, [&] {
        for (std::size_t i = 0; i < before.size(); ++i)
          EXPECT_LT(vecDist(places()[i], trf.transformPoint(before[i])), 1e-6) << plan << i;
      });
    };
    expectToMove({house.landings[0]}, shift);
    expectToMove({house.landings[0]}, turn);
    // Mirroring works for the landing together with both of its runs. The landing alone, or with
    // just one run, is refused.
    expectRefusal(house, {house.landings[0]}, mirror);
    expectRefusal(house, {house.landings[0], house.runs[0]}, mirror);
    expectSoundMove(house, {house.landings[0], house.runs[0], house.runs[1]}, mirror, [&] {
      // Under the mirror the two run ends are compared, and the landing's first corner, index 2,
      // is left out.
      for (const int i : {0, 1}) EXPECT_LT(vecDist(places()[i], mirror.transformPoint(before[i])), 1e-6) << plan << i;
    });
  }
}

TEST_F(MovedComponent, AnAutomaticLandingStaysBetweenRunsThatStay) {
  House house({"", {FlightPlan::Left, FlightPlan::Left, FlightPlan::Right}});
  // The middle landing of three lies between runs that are held by the neighbouring landings, so
  // here the runs cannot come along as they do with a single landing.
  expectRefusal(house, {house.landings[1]}, shift);
}

TEST_F(MovedComponent, ASketchedLandingMovesByWholeRisers) {
  House house({});
  // Heights in this test are multiples of the actual riser height, so that the cases do not depend
  // on its value.
  const double riser = house.stairs().getActualRiserHeight();
  const ElementId id = addSketchedLanding(house, {{20, 0, 0}, {24, 0, 0}, {24, 4, 0}, {20, 4, 0}}, 2 * riser);
  const auto& landing = *house.document.get<StairsLanding>(id);
  const double height = landing.getBaseElevation();
  // The rise is given in risers and rounds to the nearest whole one, with halves going up, like
  // floor(rise + 0.5): 0.5 gives 1, -0.5 gives 0, and -0.6 gives floor(-0.1) = -1.
  const struct {
    double rise;
    int risers;
  } cases[] = {{1.4, 1}, {0.5, 1}, {-0.5, 0}, {-0.6, -1}};
  for (const auto& [rise, risers] : cases) {
    Trf trf;
    trf.setToTranslation({1, 0, rise * riser});
    // The expected height counts from the original elevation in each case, because the helper has
    // undone the previous move.
    expectSoundMove(house, {id}, trf,
                    [&, risers = risers] { EXPECT_NEAR(landing.getBaseElevation(), height + risers * riser, 1e-9); });
  }
}

TEST_F(MovedComponent, ASketchedLandingAtTheTopFollowsARunThatGetsAnotherRiser) {
  for (const FlightPlan::Turn plan : {FlightPlan::Left, FlightPlan::BackOnTheRight, FlightPlan::Straight}) {
    House house({"", {plan}});
    // The two ends of the last riser become one edge of the landing, so that it touches the run
    // exactly where the run ends.
    const auto [left, right] = house.run(1).getEndRiser2D()->getEnds();
    // The tangent at the end of the path is flattened to height 0 and made a unit vector again, so
    // that the landing reaches 4 forward in plan, whatever the slope.
    const XYZ ahead = asUnitOrZero(atHeight(house.run(1).getStairsPath()->last()->unitTangent(1, true), 0));
    const ElementId id = addSketchedLanding(house, {left, right, right + ahead * 4, left + ahead * 4},
                                            house.run(1).getRelativeTopElevation());
    const auto landing = [&]() -> StairsLanding& { return *house.document.get<StairsLanding>(id); };
    const std::string before = describe(house.stairs());
    const XYZ corner = landing().getBoundaryCurves()->first()->getEnd(0);
    // Up one riser and down again. The height is computed from the present elevation, so the
    // second step returns to the start.
    for (const int way : {1, -1}) {
      const double height = landing().getRelativeBaseElevation() + way * house.stairs().getActualRiserHeight();
      EXPECT_EQ(house.edit([&] { landing().setRelativeBaseElevation(height); }), TransactionStatus::Committed);
      EXPECT_EQ(findFaults(house.document), "");
      const double moved = vecLength2d(landing().getBoundaryCurves()->first()->getEnd(0) - corner);
      // The distance is measured in plan from the first corner before both steps: one more riser
      // pushes the landing out by one tread depth, and taking it away brings the distance back to
      // 0.
      EXPECT_NEAR(moved, way > 0 ? house.stairs().getActualTreadDepth() : 0, 1e-9);
    }
    EXPECT_EQ(describe(house.stairs()), before);
  }
}

TEST_F(MovedComponent, ASketchedLandingBetweenRunsIsRaisedBelowOneAtTheTop) {
  for (const FlightPlan::Turn plan : {FlightPlan::Left, FlightPlan::BackOnTheRight, FlightPlan::Straight}) {
    House house({"", {plan}});
    // An automatic landing is converted first, since the height of a sketched one is what this
    // test sets.
    house.edit([&] { house.landing(0).convertToSketched(&house.document); });
    const auto [left, right] = house.run(1).getEndRiser2D()->getEnds();
    const XYZ ahead = asUnitOrZero(atHeight(house.run(1).getStairsPath()->last()->unitTangent(1, true), 0));
    addSketchedLanding(house, {left, right, right + ahead * 4, left + ahead * 4},
                       house.run(1).getRelativeTopElevation());
    const std::string before = describe(house.stairs());
    // The steps add up to offsets of 1, 0, -1 and 0 risers, so the landing is tried above and
    // below its first height and ends where it began.
    for (const int way : {1, -1, -1, 1}) {
      const double height = house.landing(0).getRelativeBaseElevation() + way * house.stairs().getActualRiserHeight();
      EXPECT_EQ(house.edit([&] { house.landing(0).setRelativeBaseElevation(height); }), TransactionStatus::Committed);
      EXPECT_EQ(findFaults(house.document), "");
    }
    EXPECT_EQ(describe(house.stairs()), before);
  }
}

// It stays where it is in plan, and what lies beyond its flights goes along with their other ends.
TEST_F(MovedComponent, ASketchedLandingIsRaisedInAChainOfThem) {
  using enum FlightPlan::Turn;
  // The plans mix quarter turns, straight passages and U-turns, with two or three landings, so
  // that the raised landing has neighbours of different shapes.
  for (const std::vector<FlightPlan::Turn>& turns :
       {std::vector{Left, Left}, {Straight, Right, Straight}, {BackOnTheLeft, BackOnTheRight, Left}}) {
    House house({"", turns});
    house.edit([&] {
      for (int i = 0; i < house.landings.count(); ++i) house.landing(i).convertToSketched(&house.document);
    });
    const std::string before = describe(house.stairs());
    const double riser = house.stairs().getActualRiserHeight();
    for (int i = 0; i < house.landings.count(); ++i)
      for (const int way : {1, -2, 1}) {
        const std::string boundary = boundaryOf(house.landing(i));
        const int numRisers = house.run(i).getActualNumberOfRisers();
        const double height = house.landing(i).getRelativeBaseElevation() + way * riser;
        EXPECT_EQ(house.edit([&] { house.landing(i).setRelativeBaseElevation(height); }), TransactionStatus::Committed);
        EXPECT_EQ(findFaults(house.document), "");
        EXPECT_EQ(boundaryOf(house.landing(i)), boundary);
        // Run i leads up to landing i, so it gains or loses exactly the risers by which the
        // landing moved, while the boundary stays the same.
        EXPECT_EQ(house.run(i).getActualNumberOfRisers(), numRisers + way);
      }
    EXPECT_EQ(describe(house.stairs()), before);
  }
}

TEST_F(MovedComponent, ARunTurnsRoundAboutItsFootOverASketchedLanding) {
  for (const FlightPlan::Turn plan : {FlightPlan::Left, FlightPlan::BackOnTheRight, FlightPlan::Straight}) {
    House house({"", {plan}});
    house.edit([&] { house.landing(0).convertToSketched(&house.document); });
    const std::string landing = boundaryOf(house.landing(0));
    const XYZ foot = house.run(1).getStairsPath()->first()->getEnd(0);
    Trf round;
    // Half a turn about the foot leaves the foot in place and points the flight back over the
    // landing. A sketched landing keeps its boundary even then.
    round.setToRotationAtPoint(foot, zAxis, pi);
    expectSoundMove(house, {house.runs[1]}, round, [&] {
      EXPECT_LT(vecDist(house.run(1).getStairsPath()->first()->getEnd(0), foot), 1e-6);
      EXPECT_EQ(boundaryOf(house.landing(0)), landing) << plan;
    });
  }
}

// A landing that hangs on a run alone follows its shifts and turns, but joins carry no mirroring.
TEST_F(MovedComponent, AMirroredRunDoesNotThrowItsLandingAway) {
  House house({});
  const XYZ top = house.run(0).getStairsPath()->last()->getEnd(1);
  const ElementId id =
      addSketchedLanding(house, {top + XYZ(0, -3, 0), top + XYZ(4, -3, 0), top + XYZ(4, 3, 0), top + XYZ(0, 3, 0)},
                         house.run(0).getRelativeTopElevation());
  const auto cornerOfLanding = [&] {
    return house.document.get<StairsLanding>(id)->getBoundaryCurvesRaw()->first()->getEnd(0);
  };
  // The rest of the test rests on this join, which came from placing the landing's edge across the
  // top of the run. Without it a landing left behind would prove nothing.
  ASSERT_EQ(house.document.get<StairsLanding>(id)->getLogicJoinInfo().getNumOfJoins(), 1);
  const XYZ corner = cornerOfLanding();
  for (const Trf& trf : {shift, turn})
    expectSoundMove(house, {house.runs[0]}, trf,
                    [&] { EXPECT_LT(vecDist(cornerOfLanding(), trf.transformPoint(corner)), 1e-6); });

  expectRefusal(house, {house.runs[0]}, mirror);
  // With run and landing both picked, no join has to carry the mirroring, so the same transform
  // succeeds.
  expectSoundMove(house, {house.runs[0], id}, mirror, [&] {
    EXPECT_LT(vecDist(house.run(0).getStairsPath()->last()->getEnd(1), mirror.transformPoint(top)), 1e-6);
    // The landing lay below the mirror plane, so a corner beyond y = 20 shows that it was mirrored
    // too.
    EXPECT_GT(cornerOfLanding().y, 20);
  });
}

// Answers as the user does who is asked what to do about the errors of a command.
struct Answer : IFailuresPreprocessor {
  explicit Answer(bool releasesJoins) : releasesJoins(releasesJoins) {}
  int preprocessFailures(FailuresAccessor& accessor) override {
    // Without a release the failures stay unresolved, and the move is expected to be refused just
    // as it is with no preprocessor.
    if (!releasesJoins) return accessor.isActive();
    // Each reported failure gets the same answer, which is to separate the run from its landing.
    for (const FailureMessage* message : accessor.getFailureMessages())
      accessor.resolveFailure(message, FailureResolutionType::UnJoinRunAndLanding);
    return 0;
  }
  bool releasesJoins;
};

TEST_F(MovedComponent, ARunLeavesItsLandingWhenTheUserReleasesTheJoin) {
  Trf across;  // there is no room for the automatic landing of a U then
  across.setToRotationAtPoint({0, 0, 0}, zAxis, pi / 2);
  for (const FlightPlan::Turn plan : {FlightPlan::Left, FlightPlan::BackOnTheRight, FlightPlan::Straight})
    for (const int which : {0, 1})
      for (const bool isDrawn : {true, false}) {
        // The automatic landing is tried for the U-shaped plan alone, with the quarter turn.
        // Together with the sketched ones, 3 plans by 2 runs by 3 transforms, that makes 18 + 2 =
        // 20 cases.
        if (!isDrawn && plan != FlightPlan::BackOnTheRight) continue;
        House house({"", {plan}});
        ADocument& document = house.document;
        if (isDrawn) house.edit([&] { house.landing(0).convertToSketched(&document); });
        const std::string before = storedForm(document), landing = boundaryOf(house.landing(0)),
                          other = pathOf(house.run(1 - which));
        const XYZ start = house.run(which).getStairsPath()->first()->getEnd(0);
        for (const Trf& trf : isDrawn ? std::vector{shift, turn, mirror} : std::vector{across}) {
          // The answer is installed before the transform, so that it is in place when failures
          // arise. The commit succeeds either way, so the refusal shows in the returned error
          // code.
          const auto move = [&](bool releasesJoins) {
            Transaction transaction(&document, "move");
            transaction.getFailureHandlingOptions().setFailuresPreprocessor(makeOwner<Answer>(releasesJoins));
            const Err err = transformElements(document, {house.runs[which]}, trf);
            EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
            return err;
          };
          expectRefusal(house, {house.runs[which]}, trf);
          EXPECT_NE(move(false), ErrCode::ok);
          // This must hold before the next move, which compares its result with places captured
          // from the untouched document.
          EXPECT_TRUE(storedForm(document) == before);

          EXPECT_EQ(move(true), ErrCode::ok) << plan << which;
          EXPECT_LT(vecDist(house.run(which).getStairsPath()->first()->getEnd(0), trf.transformPoint(start)), 1e-6);
          EXPECT_EQ(house.run(which).getConnections().count(), 0);
          // Just the join of the moved run goes. The other run stays connected to the landing.
          EXPECT_EQ(house.run(1 - which).getConnections().count(), 1);
          EXPECT_EQ(boundaryOf(house.landing(0)) + pathOf(house.run(1 - which)), landing + other);
          // This also holds where the landing began as automatic: once one of its runs has left,
          // it stays behind as a sketched one with its old boundary.
          EXPECT_TRUE(house.landing(0).isSketchedLanding());
          EXPECT_EQ(findFaults(document), "");
          document.undo();
          EXPECT_TRUE(storedForm(document) == before);
        }
      }
}

}  // namespace
