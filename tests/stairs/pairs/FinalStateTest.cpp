#include <algorithm>

#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/ParamEditing.h"
#include "TolvaneDB/UndoStack.h"
#include "fixtures/Railings.h"
#include "fixtures/ShapedRuns.h"
#include "frame/BuiltInParameters.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/winder/StairsWinderRunCell.h"

namespace {

using enum FlightPlan::Turn;

// A finished stairs that is moved to other levels.
struct LevelMove {
  const char* name;
  std::vector<FlightPlan::Turn> turns;
  double base, baseOffset, top, topOffset;
};
void PrintTo(const LevelMove& move, std::ostream* out) { *out << move.name; }

class MovedToOtherLevels : public testing::TestWithParam<LevelMove> {};

// The order of the four parameters does not matter, nor does a change between them that lets the earlier ones take
// effect.
TEST_P(MovedToOtherLevels, AStairsEndsUpAlikeInEveryOrder) {
  const LevelMove& move = GetParam();
  House house({.turns = move.turns});
  ASSERT_EQ(house.scope->commit(), ErrCode::ok);
  ElementId base, top;
  house.edit([&] {
    base = house.document.addElement(makeOwner<Level>(&house.document, move.base));
    top = house.document.addElement(makeOwner<Level>(&house.document, move.top));
  });
  StairsElement& stairs = house.stairs();
  const double bottom = move.base + move.baseOffset;
  const std::string before = describe(stairs);
  const std::array<std::function<void()>, 4> calls{
      [&] { stairs.setBaseLevelId(base); }, [&] { stairs.setBaseLevelOffset(move.baseOffset); },
      [&] { stairs.setTopLevelId(top); }, [&] { stairs.setTopLevelOffset(move.topOffset); }};
  const auto enter = [&](std::int64_t parameter, const ParameterValue& value) {
    EXPECT_EQ(editParameter(stairs, ElementId(parameter), value), ErrCode::ok);
  };
  const std::array<std::function<void()>, 4> entries{
      [&] { enter(StairsParameter::baseLevel, ElementIdParameterValue(base)); },
      [&] { enter(StairsParameter::baseLevelOffset, DoubleParameterValue(move.baseOffset)); },
      [&] { enter(StairsParameter::topLevel, ElementIdParameterValue(top)); },
      [&] { enter(StairsParameter::topLevelOffset, DoubleParameterValue(move.topOffset)); }};
  std::array order{0, 1, 2, 3};
  do {
    for (const bool isEntered : {false, true}) {
      SCOPED_TRACE(testing::PrintToString(order));
      const auto change = [&] {
        for (int i : order) {
          if (!isEntered) {
            calls[i]();
            continue;
          }
          entries[i]();
          house.run(0).setActualRunWidthForAPI(house.run(0).getActualRunWidth() + 0.1);
        }
      };
      EXPECT_EQ(house.edit(change), TransactionStatus::Committed);
      EXPECT_NEAR(stairs.getStairsBottomElevation(), bottom, 1e-9);
      EXPECT_NEAR(stairs.getActualRiserHeight(), 10. / 18, 1e-9);
      EXPECT_NEAR(house.run(house.runs.count() - 1).getTopElevation(), bottom + 10, 1e-9);
      EXPECT_EQ(findFaults(house.document), "");
      house.document.undo();
      EXPECT_EQ(describe(stairs), before);
    }
  } while (std::ranges::next_permutation(order).found);
}

INSTANTIATE_TEST_SUITE_P(Moves, MovedToOtherLevels,
                         testing::Values(LevelMove{"two storeys up", {}, 20, 0, 30, 0},
                                         LevelMove{"two storeys down", {Left}, -20, 0, -10, 0},
                                         LevelMove{"by half a storey", {BackOnTheLeft}, 5, 0, 15, 0},
                                         LevelMove{"by offsets", {}, 0, 12, 10, 12},
                                         LevelMove{"with other offsets", {}, 20, -1, 28, 1}));

class FinalState : public ShapedRunsTest {
 protected:
  using ShapedRunsTest::ShapedRunsTest;
  StairsLanding& join(const StairsRun& lower, const StairsRun& upper) {
    ElementId id;
    edit([&] { id = StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId())[0]; });
    return *document.get<StairsLanding>(id);
  }
};

TEST_F(FinalState, NothingStaysOfATreadDepthThatIsTakenBack) {
  dropSupports();
  StairsRun& winder = addWinder(12, 2, true);
  join(winder, addRunAfter(winder, 4, 7));
  const std::string before = describe(*stairs);
  for (const double depth : {2., 30., 20000.}) {
    edit([&] {
      stairs->setActualTreadDepth(depth);
      stairs->setActualTreadDepth(1);
    });
    EXPECT_EQ(describe(*stairs), before) << depth;
  }
}

// The first legs only give the kind of the winder, and whatever is set meanwhile finds them too short.
TEST_F(FinalState, NewLegsMendWhatTheOldOnesCouldNotHold) {
  const OwnerArr<GCurve> legs = polyline({{0, 0, 0}, {0, 9, 0}, {9, 9, 0}, {9, 0, 0}}).relinquishCurves();
  StairsRun* winder = nullptr;
  edit([&] {
    winder = StairsRun::CreateWinderRun(&document, stairs->getId(), legs, Justification::Center,
                                        StairsWinderStyle::Balanced, false, false);
    winder->setTopElevation(10);
    winder->setActualRunWidthForAPI(3.1);
    EXPECT_EQ(winder->createWinderLocationPath(winder->getRunHeight(), {}, false, true), ErrCode::ok);
  });
  EXPECT_TRUE(winder->getWinderRunCell()->hasValidLayout(nullptr));
  EXPECT_EQ(winder->getActualNumberOfRisers(), 20);
}

// What is joined above a run follows the top that it is given, by a call or as a parameter, whatever comes in between.
TEST_F(FinalState, WhatIsAboveARunFollowsItsTop) {
  StairsRun &lower = addRun({0, 0, 0}, {5, 0, 0}), &upper = addRun({9, 0, 3}, {14, 0, 3});
  const StairsLanding& landing = join(lower, upper);
  const auto enter = [&](std::int64_t parameter, const ParameterValue& value) {
    EXPECT_EQ(editParameter(lower, ElementId(parameter), value), ErrCode::ok);
  };
  const std::function<void()> nothing = [] {}, endsWithTread = [&] { lower.setEndWithRiser(false); },
                              endEntered = [&] { enter(RunParameter::endWithRiser, IntegerParameterValue(0)); },
                              otherWidth = [&] { upper.setActualRunWidthForAPI(3.1); }, inVain = [&] {
                                lower.setEndWithRiser(false);
                                lower.setEndWithRiser(true);
                              };
  const std::size_t numEntries = document.undoStack().numEntries();
  for (const double top : {2.5, 3., 4.})
    for (const auto& first : {nothing, endsWithTread, endEntered, inVain})
      for (const auto& between : {nothing, otherWidth})
        for (const bool isEntered : {false, true}) {
          ASSERT_EQ(refusalOf([&] {
                      first();
                      between();
                      isEntered ? enter(RunParameter::topElevation, DoubleParameterValue(top))
                                : lower.setRelativeTopElevationForAPI(top);
                    }),
                    FailureDefinitionId());
          EXPECT_NEAR(lower.getTopElevation(), top, 1e-9);
          EXPECT_NEAR(landing.getBaseElevation(), top, 1e-9);
          EXPECT_NEAR(upper.getTopElevation(), top + 3, 1e-9);
          EXPECT_EQ(findFaults(document), "");
          while (document.undoStack().numEntries() > numEntries) document.undo();
        }
}

TEST_F(FinalState, AStairsThatReachesItsFloorStaysThere) {
  StairsRun &lower = addRun({0, 0, 0}, {9, 0, 0}), &upper = addRun({13, 0, 5}, {22, 0, 5});
  join(lower, upper);
  for (const double top : {6., 4., 5.}) {
    edit([&] { lower.setRelativeTopElevationForAPI(top); });
    EXPECT_NEAR(upper.getBottomElevation(), top, 1e-9);
    EXPECT_NEAR(upper.getTopElevation(), 10, 1e-9);
  }
}

// What its flights are short of or past its floor by is taken up by the next height; what was asked for waits.
TEST_F(FinalState, ANumberOfRisersThatIsAskedForOutlivesOtherHeights) {
  StairsRun &lower = addRun({0, 0, 0}, {9, 0, 0}), &upper = addRun({13, 0, 5}, {22, 0, 5});
  join(lower, upper);
  edit([&] { type().setMaxRiserHeight(0.6); });  // fewer would do
  const auto raise = [&](StairsRun& run, int risers) {
    run.setRelativeTopElevationForAPI(run.getRelativeTopElevation() + risers * run.getActualRiserHeight());
  };
  const struct {
    const char* what;
    std::function<void(bool on)> change;
    int numRisers, numDesired;
  } cases[] = {
      {"without the last riser", [&](bool on) { upper.setEndWithRiser(!on); }, 19, 19},
      {"without the first riser", [&](bool on) { lower.setBeginWithRiser(!on); }, 19, 19},
      {"one more", [&](bool on) { stairs->setDesiredNumberOfRisers(on ? 21 : 20); }, 20, 21},
      {"one less", [&](bool on) { stairs->setDesiredNumberOfRisers(on ? 19 : 20); }, 20, 19},
      {"past its floor", [&](bool on) { raise(upper, on ? 4 : -4); }, 24, 24},
      {"short of its floor", [&](bool on) { raise(upper, on ? -2 : 2); }, 18, 18},
  };
  const std::string before = describe(*stairs);
  for (const auto& [what, change, numRisers, numDesired] : cases) {
    SCOPED_TRACE(what);
    edit([&] { change(true); });
    // One of them takes as many risers as the flights have.
    for (const double offset : {-0.4, 6., 1.5, 0.}) edit([&] { stairs->setTopLevelOffset(offset); });
    EXPECT_EQ(stairs->getActualNumberOfRisers(), numRisers);
    EXPECT_EQ(stairs->getDesiredNumberOfRisers(), numDesired);
    edit([&] { stairs->setTopLevelOffset(0.4); });
    edit([&] { change(false); });
    edit([&] { stairs->setTopLevelOffset(0); });
    EXPECT_EQ(describe(*stairs), before);
  }
}

// Whatever the height of the storey was when they went, and whether fewer risers would have done.
TEST_F(FinalState, DeletedFlightsTakeTheirRisersAlong) {
  StairsRun &lower = addRun({0, 0, 0}, {9, 0, 0}), &upper = addRun({13, 0, 5}, {22, 0, 5});
  const ElementIdSet upperPart{join(lower, upper).getId(), upper.getId()};
  const std::size_t numEntries = document.undoStack().numEntries();
  for (const double greatest : {0.5, 0.6})
    for (const double offset : {0., -1., 2.})
      for (const bool isAsked : {true, false}) {
        edit([&] { type().setMaxRiserHeight(greatest); });
        edit([&] { stairs->setTopLevelOffset(offset); });
        if (isAsked) edit([&] { stairs->setDesiredNumberOfRisers(23); });
        edit([&] { document.deleteElementsAndChildren(upperPart); });
        for (const double height : {5., 4., 5.}) {
          edit([&] { stairs->setTopLevelOffset(height - 10); });
          EXPECT_EQ(stairs->getDesiredNumberOfRisers(), 10) << greatest << " " << offset << " " << height;
          EXPECT_NEAR(lower.getTopElevation(), height, 1e-9);
        }
        while (document.undoStack().numEntries() > numEntries) document.undo();
      }
}

// Whatever called for its number of risers.
TEST_F(FinalState, FlightsThatGotShorterFillAStoreyForWhichTheyDo) {
  StairsRun &lower = addRun({0, 0, 0}, {5, 0, 0}), &upper = addRun({9, 0, 3}, {22, 0, 3});
  join(lower, upper);
  const std::size_t numEntries = document.undoStack().numEntries();
  for (const double greatest : {0.5, 0.6})
    for (const double offset : {0., -1., 3.}) {
      SCOPED_TRACE(testing::Message() << greatest << " " << offset);
      edit([&] { type().setMaxRiserHeight(greatest); });
      edit([&] { stairs->setTopLevelOffset(offset); });
      edit([&] { upper.setRelativeTopElevationForAPI(10 * stairs->getActualRiserHeight()); });
      for (const double height : {5., 4.}) {
        edit([&] { stairs->setTopLevelOffset(height - 10); });
        EXPECT_NEAR(upper.getTopElevation(), height, 1e-9);
      }
      while (document.undoStack().numEntries() > numEntries) document.undo();
    }
}

// A higher storey needs one more, until it is as high as before. A number that was asked for waits for flights that
// fill the stairs; what is built then counts as if nobody had asked.
TEST_F(FinalState, AStairsTakesTheNumberOfRisersThatItsRunWasMadeWith) {
  StairsRun& run = addRun({0, 0, 0}, {19, 0, 0});
  const auto raise = [&](int risers) {
    edit([&] {
      run.setRelativeTopElevationForAPI(run.getRelativeTopElevation() + risers * stairs->getActualRiserHeight());
    });
  };
  const auto setOffset = [&](double offset) { edit([&] { stairs->setTopLevelOffset(offset); }); };
  const auto ask = [&](int count) { edit([&] { stairs->setDesiredNumberOfRisers(count); }); };
  const struct {
    const char* what;
    std::function<void()> change;
    int numRisers, numDesired;
  } cases[] = {
      {"past its floor", [&] { raise(1), setOffset(0.4), setOffset(0); }, 21, 21},
      {"tried out", [&] { setOffset(0.4), raise(1), raise(-1), setOffset(0); }, 20, 20},
      {"made for the higher storey", [&] { setOffset(0.4), raise(1), setOffset(0); }, 21, 21},
      {"asked for, then made for a higher storey", [&] { ask(21), setOffset(1), raise(2), setOffset(2), setOffset(0); },
       22, 22},
      {"asked for, made and shortened", [&] { ask(22), raise(2), raise(-1), setOffset(0.4), setOffset(0); }, 21, 21},
      {"shorter for a while", [&] { raise(-2), raise(2), edit([&] { type().setMaxRiserHeight(0.6); }); }, 20, 20},
  };
  const std::size_t numEntries = document.undoStack().numEntries();
  for (const auto& [what, change, numRisers, numDesired] : cases) {
    change();
    EXPECT_EQ(stairs->getActualNumberOfRisers(), numRisers) << what;
    EXPECT_EQ(stairs->getDesiredNumberOfRisers(), numDesired) << what;
    while (document.undoStack().numEntries() > numEntries) document.undo();
  }
}

TEST_F(FinalState, ARiserThatIsSwitchedOffKeepsItsPlaceWhileALandingMoves) {
  StairsRun &lower = addRun({0, 0, 0}, {9, 0, 0}), &upper = addRun({13, 0, 5}, {22, 0, 5});
  join(lower, upper);
  // A storey that got higher has been short of as many risers before.
  for (const double storey : {10., 10.5}) {
    edit([&] { stairs->setTopLevelOffset(storey - 10); });
    edit([&] { upper.setRelativeTopElevationForAPI(storey); });
    const std::string before = describe(*stairs);
    for (StairsRun* run : {&lower, &upper})
      for (const auto setRiser : {&StairsRun::setBeginWithRiser, &StairsRun::setEndWithRiser})
        for (const double way : {0.5, -1.}) {
          edit([&] { (run->*setRiser)(false); });
          const double top = lower.getRelativeTopElevation();
          for (const double height : {top + way, top}) edit([&] { lower.setRelativeTopElevationForAPI(height); });
          edit([&] { (run->*setRiser)(true); });
          EXPECT_EQ(describe(*stairs), before)
              << storey << (run == &lower) << (setRiser == &StairsRun::setBeginWithRiser) << " " << way;
        }
  }
}

// The last change is taken back first, whatever the heights and types in between asked for.
TEST_F(FinalState, EachNumberOfRisersComesBackInItsTurn) {
  StairsRun &lower = addRun({0, 0, 0}, {9, 0, 0}), &upper = addRun({13, 0, 5}, {22, 0, 5});
  join(lower, upper);
  const ElementId own = stairs->getTypeId();
  ElementId other;
  edit([&] {
    other = document.addSymbol(type().createIdenticalSymbol());
    document.get<StairsType>(other)->setMaxRiserHeight(0.4);
  });
  using Change = std::function<void(bool on)>;
  const auto askForMore = [&](bool on) {
    stairs->setDesiredNumberOfRisers(stairs->getDesiredNumberOfRisers() + (on ? 1 : -1));
  };
  const auto addLastRiser = [&](bool on) {
    upper.setRelativeTopElevationForAPI(upper.getRelativeTopElevation() + (on ? 1 : -1) * upper.getActualRiserHeight());
  };
  const auto makeHigher = [&](bool on) { stairs->setTopLevelOffset(stairs->getTopLevelOffset() + (on ? 0.4 : -0.4)); };
  const auto changeType = [&](bool on) { stairs->changeTypeId(on ? other : own); };
  const auto raiseLevel = [&](bool on) { document.get<Level>(stairs->getTopLevelId())->setElevation(on ? 11 : 10); };
  const std::pair<const char*, std::vector<Change>> cases[] = {
      {"asked for while it is higher", {makeHigher, askForMore, makeHigher}},
      {"asked for with another type", {changeType, askForMore, makeHigher}},
      {"added where it is needed", {makeHigher, addLastRiser, changeType}},
      {"a type while a level waits", {raiseLevel, changeType}},
  };
  for (const auto& [what, changes] : cases) {
    SCOPED_TRACE(what);
    std::vector<std::string> states;
    for (const Change& change : changes) {
      states.push_back(describe(*stairs) + std::to_string(stairs->getDesiredNumberOfRisers()));
      edit([&] { change(true); });
    }
    for (std::size_t i = changes.size(); i-- > 0;) {
      edit([&] { changes[i](false); });
      EXPECT_EQ(describe(*stairs) + std::to_string(stairs->getDesiredNumberOfRisers()), states[i]) << i;
    }
  }
}

TEST_F(FinalState, AFlightWithoutItsLastRiserKeepsTheOthersWhenTheLowerOneTakesMore) {
  StairsRun &lower = addRun({0, 0, 0}, {9, 0, 0}), &upper = addRun({13, 0, 5}, {22, 0, 5});
  join(lower, upper);
  edit([&] { upper.setEndWithRiser(false); });
  edit([&] { upper.setRelativeTopElevationForAPI(10); });
  const int numRisers = stairs->getDesiredNumberOfRisers(), ofUpper = upper.getActualNumberOfRisers();
  for (const int more : {1, 0, 2, 1}) {
    const int change = numRisers + more - stairs->getDesiredNumberOfRisers();
    edit([&] { stairs->setDesiredNumberOfRisers(numRisers + more); });
    const double top = lower.getRelativeTopElevation() + change * stairs->getActualRiserHeight();
    edit([&] { lower.setRelativeTopElevationForAPI(top); });
    EXPECT_EQ(stairs->getActualNumberOfRisers(), numRisers + more);
    EXPECT_EQ(upper.getActualNumberOfRisers(), ofUpper) << more;
  }
}

// The flight between landings that were drawn cannot get shorter, so the last one does.
TEST_F(FinalState, AStairsWithDrawnLandingsStaysOnItsFloorToo) {
  StairsRun &lower = addRun({0, 0, 0}, {6, 0, 0}), &middle = addRun({9, 0, 3.5}, {15, 0, 3.5}),
            &upper = addRun({18, 0, 7}, {23, 0, 7});
  for (StairsRun* run : {&lower, &middle})
    edit([&] {
      const ElementId landing =
          StairsLanding::createAutomaticLanding(&document, run->getId(), (run == &lower ? middle : upper).getId())[0];
      EXPECT_EQ(document.get<StairsLanding>(landing)->convertToSketched(&document), ErrCode::ok);
    });
  const std::string before = describe(*stairs);
  for (const double top : {4.5, 3., 3.5}) {
    edit([&] { lower.setRelativeTopElevationForAPI(top); });
    EXPECT_NEAR(middle.getTopElevation(), top + 3.5, 1e-9);
    EXPECT_NEAR(upper.getTopElevation(), 10, 1e-9);
  }
  EXPECT_EQ(describe(*stairs), before);
}

// Its flights overlap meanwhile, and no side is left for a railing.
TEST(FinalStateOfAHouse, RailingsOutliveAWidthThatIsTakenBack) {
  HouseWithRailings house({.turns = {BackOnTheLeft}});
  ASSERT_EQ(house.edit([&] { house.landing(0).convertToSketched(&house.document); }), TransactionStatus::Committed);
  const auto showPaths = [&] {
    std::string text;
    for (const BaseRailing* railing : house.railings()) text += showPath(*railing) + "\n";
    return text;
  };
  const std::string before = showPaths();
  const double width = house.run(0).getActualRunWidth();
  const auto widen = [&] { house.run(0).setActualRunWidthForAPI(10); };
  const auto moveAway = [&] {
    Trf away;
    away.setToTranslation({0, 0, 1});
    EXPECT_EQ(transformElements(house.document, {house.document.all<Level>()[0]->getId()}, away), ErrCode::ok);
  };
  for (const std::function<void()>& between : {std::function<void()>([] {}), std::function<void()>(moveAway)}) {
    EXPECT_EQ(house.edit([&] {
      widen();
      between();
      house.run(0).setActualRunWidthForAPI(width);
    }),
              TransactionStatus::Committed);
    EXPECT_EQ(showPaths(), before);
  }
  EXPECT_EQ(house.edit(widen), TransactionStatus::Committed);
  EXPECT_EQ(house.railings().count(), 0);
}

TEST_F(FinalState, ALandingLetsGoOfARunThatItMetByTheWay) {
  StairsRun &lower = addRun({0, 0, 0}, {5, 0, 0}), &upper = addRun({9, 0, 3}, {14, 0, 3});
  const StairsRun& beside = addRun({9, 10, 3}, {14, 10, 3});
  join(lower, upper);
  const std::string before = describe(*stairs);
  for (const double width : {8., 30.}) {
    edit([&] {
      lower.setActualRunWidthForAPI(width);
      catchUp(&document);
      EXPECT_EQ(beside.getConnections().empty(), width < 20);
      lower.setActualRunWidthForAPI(3);
    });
    EXPECT_EQ(describe(*stairs), before);
    EXPECT_TRUE(beside.getConnections().empty());
  }
}

}  // namespace
