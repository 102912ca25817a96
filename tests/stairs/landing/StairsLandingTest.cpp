#include <map>

#include "Lumora/GRep.h"
#include "Orbisk/Geometry.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/MoveElements.h"
#include "Velkin/DBView.h"
#include "curves/StairsGapTagHelper.h"
#include "fixtures/House.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "stairs/component/AscendraBasicWarning.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/DrivingRuns.h"
#include "stairs/landing/LandingFixture.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLandingRegenSteps.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/multistory/MultistoryStairsMembership.h"

namespace {
constexpr ElementId elevationParameter(-1151501), thicknessParameter(-1151507);

TEST_F(LandingTest, LiesBetweenTheRunsThatItJoins) {
  const StairsLanding& landing = straightLanding();
  EXPECT_EQ(landing.getBaseElevation(), 4);
  EXPECT_TRUE(landing.getIsAutomatic());
  ASSERT_EQ(landing.getLogicJoinInfo().getNumOfJoins(), 2);
  EXPECT_EQ(landing.getLogicJoinInfo().getAllJoins()[0].getPeerElementId(), lower->getId());
  EXPECT_TRUE(landing.isGeomJoinCompatibleWithLogicJoin());
  EXPECT_EQ(landing.getNumOfBndryCurves(), 4);

  Owner<CurveLoop> left, right;
  landing.getAdjacentBoundaryCurves(lower->getId(), left, right);
  EXPECT_EQ(show(left), "(10,1.5,0)-(7,1.5,0)");
  EXPECT_EQ(show(right), "(7,-1.5,0)-(10,-1.5,0)");
  EXPECT_EQ(show(landing.getRiserCurves(lower->getId())), "(7,1.5,0)-(7,-1.5,0)");
  EXPECT_EQ(show(landing.getRiserCurves(upper->getId())), "(10,-1.5,0)-(10,1.5,0)");
  EXPECT_EQ(show(landing.getStairsPath()), "(7,0,0)-(10,0,0)");
}

TEST_F(LandingTest, KnowsWhichRunMeetsWhichEdge) {
  const StairsLanding& landing = straightLanding();
  crs::Set<int> tags;
  ASSERT_EQ(landing.getRiserCrvTagsJoinedToRun(upper->getId(), tags), ErrCode::ok);
  ASSERT_EQ(tags.count(), 1);
  bool atRunStart = false;
  EXPECT_EQ(landing.getConnectedRun(tags[0], &atRunStart), upper->getId());
  EXPECT_TRUE(atRunStart);
  const int before = landing.getConnectedCurveTag(tags[0], 0), after = landing.getConnectedCurveTag(tags[0], 1);
  EXPECT_EQ(landing.getSideIdxFromBdryCrvTag(before), 1);
  EXPECT_EQ(landing.getSideIdxFromBdryCrvTag(after), 0);
  EXPECT_FALSE(landing.getConnectedRun(after).isValid());
  EXPECT_EQ(landing.getConnectedBdryCurveTag(upper->getId(), true), after);
}

// Supports, railings and dimensions hold on to them.
TEST_F(LandingTest, ItsEdgesKeepTheirIdsWhenItsInnerCornerOpensAndCloses) {
  lower = &addRun({0, 0, 0}, {7, 0, 0});
  upper = &addRun({8.5, 1.5, 4}, {8.5, 6.5, 4});
  const StairsLanding& landing = landingBetween(*lower, *upper);
  const auto idTowards = [&](const XYZ& direction) {
    const auto reach = [&](const auto& edge) { return vecDot(edge->evaluate(0.5, true), direction); };
    return (*std::ranges::max_element(landing.getSplitBdryCurve()->getCurveArray(), {}, reach))->getId();
  };
  const auto idsOfEdges = [&] {
    return std::array{idTowards({1, 0, 0}), idTowards({0, -1, 0}), idTowards({-1, 0, 0})};
  };
  const auto whenTouching = idsOfEdges();
  std::set<CurveId> atCorner;
  for (const double width : {2.6, 3., 2.6}) {
    edit([&] {
      lower->setActualRunWidth(width);
      upper->setActualRunWidth(width);
    });
    EXPECT_EQ(idsOfEdges(), whenTouching);
    if (width < 3) atCorner.insert(idTowards({-0.5, 1, 0}));
  }
  EXPECT_EQ(atCorner.size(), 1u);
}

TEST(LandingOfAStairs, KeepsTheIdsOfItsEdgesWhenThatIsFlippedOrMirrored) {
  Trf mirror;
  mirror.setToMirror({}, {0.6, 0.8, 0});
  for (const FlightPlan::Turn turn : {FlightPlan::Straight, FlightPlan::Left, FlightPlan::BackOnTheRight}) {
    House house({.turns = {turn}});
    const auto edges = [&](const Trf& trf) {
      std::map<CurveId, std::string> places;
      for (const auto& edge : house.landing(0).getSplitBdryCurve()->getCurveArray())
        places[edge->getId()] = show(trf.transformPoint(edge->evaluate(0.5, true)));
      return places;
    };
    const auto before = edges(Trf());
    house.edit([&] { house.stairs().flip(&house.document); });
    EXPECT_EQ(edges(Trf()), before) << turn;
    house.edit([&] { EXPECT_EQ(transformElements(house.document, {house.stairsId}, mirror), ErrCode::ok); });
    EXPECT_EQ(edges(mirror), before) << turn;
  }
}

TEST(LandingOfAStairs, GoesAlongWhenAllItsFlightsAreMovedTogether) {
  Trf turn, mirror;
  turn.setToRotationAtPoint({5, 0, 0}, zAxis, pi / 12);
  mirror.setToMirror({}, {0.6, 0.8, 0});
  for (const FlightPlan::Turn way : {FlightPlan::Straight, FlightPlan::Left, FlightPlan::BackOnTheRight})
    for (const Trf& trf : {Trf{.origin = {5, 3, 0}}, turn, mirror}) {
      House house({.turns = {way}});
      crs::Set<Pick> handles;
      house.landing(0).getLandingCell()->getPicks4KnownShapeHandleCtrls(handles);
      house.edit([&] {
        EXPECT_EQ(transformPick(house.document, handles[handles.count() - 1], {.origin = {0.5, 0.5, 0}}), ErrCode::ok);
      });
      const auto move = [&](ElementIdSet picked) {
        for (const ElementId run : house.runs) picked.insert(run);
        EXPECT_EQ(house.edit([&] { EXPECT_EQ(transformElements(house.document, picked, trf), ErrCode::ok); }),
                  TransactionStatus::Committed);
        return describe(house.stairs());
      };
      const std::string together = move({house.landings[0]});
      house.document.undo();
      EXPECT_EQ(move({}), together) << way;
    }
}

// As when somebody lets it turn to the other side.
TEST(LandingOfAStairs, IsMirroredWithTheFlightThatItLeadsTo) {
  for (const FlightPlan::Turn way : {FlightPlan::Left, FlightPlan::Right, FlightPlan::BackOnTheLeft}) {
    House house({.turns = {way}});
    crs::Set<Pick> handles;
    house.landing(0).getLandingCell()->getPicks4KnownShapeHandleCtrls(handles);
    house.edit([&] { transformPick(house.document, handles[handles.count() - 1], {.origin = {0.5, 0.5, 0}}); });
    const auto findCorners = [&](const Trf& trf) {
      crs::Set<std::string> corners;
      const Owner<CurveLoop> outline = house.landing(0).getBoundaryCurves();
      for (const auto& edge : outline->getCurveArray()) corners.insert(show(trf.transformPoint(edge->getEnd(0))));
      return corners;
    };
    Trf mirror;
    mirror.setToMirror({}, {0, 1, 0});
    const crs::Set<std::string> before = findCorners({}), mirrored = findCorners(mirror);
    for (const ElementIdSet& picked : {ElementIdSet{house.runs[1], house.landings[0]}, {house.runs[1]}})
      for (const auto& expected : {mirrored, before}) {
        house.edit([&] { EXPECT_EQ(transformElements(house.document, picked, mirror), ErrCode::ok); });
        EXPECT_EQ(findFaults(house.document), "");
        EXPECT_EQ(findCorners({}), expected) << way << " " << picked.size();
      }
  }
}

// Whether it leads straight on or round a corner: a run that is turned by a little gives it another kind of outline.
TEST_F(LandingTest, ItsEdgesKeepTheirIdsWhenARunIsTurned) {
  struct Case {
    XYZ start;
    double direction;
  };
  lower = &addRun({0, 0, 0}, {7, 0, 0});
  for (const auto& [start, direction] : {Case{{10, 0, 4}, 0}, {{9, 2, 4}, pi / 2}, {{9, -2, 4}, -pi / 2}}) {
    upper = &addRun(start, start + XYZ(std::cos(direction), std::sin(direction), 0) * 5);
    const StairsLanding& landing = landingBetween(*lower, *upper);
    const auto idAt = [&](const XYZ& place) {
      const auto distance = [&](const auto& edge) { return vecDist(edge->evaluate(0.5, true), place); };
      return (*std::ranges::min_element(landing.getSplitBdryCurve()->getCurveArray(), {}, distance))->getId();
    };
    const auto idsOfEdges = [&] {
      std::vector<CurveId> ids;
      for (const auto& edge : landing.getSplitBdryCurve()->getCurveArray()) ids.push_back(edge->getId());
      return ids;
    };
    const std::vector<CurveId> ids = idsOfEdges();
    std::vector<std::pair<XYZ, CurveId>> longEdges;
    for (const auto& edge : landing.getSplitBdryCurve()->getCurveArray())
      if (edge->approxLength() > 2) longEdges.emplace_back(edge->evaluate(0.5, true), edge->getId());
    for (const StairsRun* run : {lower, upper})
      for (const double angle : {0.05, -0.05, 0.15, -0.15}) {
        SCOPED_TRACE(testing::Message() << direction << " " << angle);
        const auto turn = [&](double by) {
          Trf trf;
          trf.setToRotationAtPoint(run == lower ? XYZ(7, 0, 0) : start, zAxis, by);
          edit([&] { EXPECT_EQ(transformElements(document, {run->getId()}, trf), ErrCode::ok); });
        };
        turn(angle);
        for (const auto& [place, id] : longEdges) EXPECT_EQ(idAt(place), id);
        turn(-angle);
        EXPECT_EQ(idsOfEdges(), ids);
      }
    edit([&] { document.deleteElementsAndChildren({landing.getId(), upper->getId()}); });
  }
}

// Between flights that turn by more than a right angle it may then have got another kind of outline.
TEST_F(LandingTest, IsTheSameAgainAfterARunWasWider) {
  lower = &addRun({0, 0, 0}, {7, 0, 0});
  for (const double degrees : {93, 105, 110}) {
    const double direction = degrees * pi / 180;
    const XYZ start(9.1, 4.07, 4), ahead(std::cos(direction), std::sin(direction), 0);
    upper = &addRun(start, start + ahead * 5);
    edit([&] { upper->setActualRunWidth(2.65); });
    const StairsLanding& landing = landingBetween(*lower, *upper);
    const std::string outline = show(landing.getBoundaryCurves());
    for (const double width : {2.85, 3.6, 2.65}) edit([&] { upper->setActualRunWidth(width); });
    EXPECT_EQ(show(landing.getBoundaryCurves()), outline) << degrees;
    edit([&] { document.deleteElementsAndChildren({landing.getId(), upper->getId()}); });
  }
}

// Between flights that turn by more than a right angle, too.
TEST_F(LandingTest, GoesAlongWhenTheTreadsOfItsRunsGetShallower) {
  edit([&] { stairs->setActualTreadDepth(1.3); });
  lower = &addRun({0, 0, 0}, {9.1, 0, 0});
  upper = &addRun({10.5489, 3.3882, 4}, {9.2548, 8.2178, 4});
  edit([&] { upper->setActualRunWidth(3.3); });
  const StairsLanding& landing = landingBetween(*lower, *upper);
  const auto findOutline = [&] {
    Owner<CurveLoop> outline = landing.getBoundaryCurves();
    outline->move(-atHeight(lower->getStairsPath()->last()->getEnd(1), 0));
    return show(outline);
  };
  const std::string before = findOutline();
  edit([&] { stairs->setActualTreadDepth(1); });
  EXPECT_EQ(findOutline(), before);
}

// Also where there would be no room for a landing of the usual depth.
TEST_F(LandingTest, ItsFarEdgeStaysWhereTheUserDraggedIt) {
  lower = &addRun({0, 0, 0}, {7, 0, 0});
  for (const double degrees : {112, 115, 118}) {
    const double direction = degrees * pi / 180;
    const XYZ ahead(std::cos(direction), std::sin(direction), 0), start = XYZ(7, 1.9, 4) + vecCross(ahead, zAxis) * 1.5;
    upper = &addRun(start, start + ahead * 5);
    StairsLanding& landing = landingBetween(*lower, *upper);
    ASSERT_TRUE(landing.isUShape()) << degrees;
    edit([&] { EXPECT_EQ(landing.getAutomaticLandingCellForWrite()->changeLandingDepth(3.2), ErrCode::ok); });
    edit([&] { EXPECT_EQ(landing.getAutomaticLandingCellForWrite()->changeLandingDepth(1), ErrCode::failed); });
    const GLine farEdge = *landing.getAutomaticLandingCell()->getUShapeOuterMiddleDragLine();
    for (const double width : {2.8, 2.6, 3.}) {
      edit([&] { upper->setActualRunWidth(width); });
      const GLine* line = landing.getAutomaticLandingCell()->getUShapeOuterMiddleDragLine();
      EXPECT_TRUE(areMiddleLinesEqual(line, &farEdge)) << degrees << " " << width;
    }
    edit([&] { document.deleteElementsAndChildren({landing.getId(), upper->getId()}); });
  }
}

TEST_F(LandingTest, ARiserMayCrossTheStartOfTheBoundary) {
  StairsLanding& landing = straightLanding();
  edit([&] { landing.getLandingRisersMapFW() = {{lower->getId(), {3, 0}}}; });
  crs::Set<int> tags;
  EXPECT_EQ(landing.getRiserCrvTagsJoinedToRun(lower->getId(), tags), ErrCode::ok);
  EXPECT_EQ(tags.count(), 2);
  EXPECT_EQ(landing.getRiserCrvTagsJoinedToRun(upper->getId(), tags), ErrCode::ok);
  EXPECT_EQ(tags.count(), 0) << "a run without a riser on the boundary";
  EXPECT_EQ(landing.getBoundaryCurvesExceptRisers()->numCurves(), 2);
}

TEST_F(LandingTest, HasNoFootprintBeforeItHasABoundary) {
  StairsLanding& landing = straightLanding();
  edit([&] { landing.getBoundaryCurvesRefFW() = nullptr; });
  EXPECT_FALSE(landing.getFootprintBoundary());
  edit([&] { landing.getBoundaryCurvesRefFW() = owned(closedPolyline({{0, 0, 4}, {4, 0, 4}, {4, 2, 4}})); });
  EXPECT_EQ(show(landing.getFootprintBoundary()), "(0,0,0)-(4,0,0)-(4,2,0)-(0,0,0)");
}

// -- Elevation

TEST_F(LandingTest, LiesOnARiserLineOfItsStairs) {
  StairsLanding& landing = sketchedLanding(2);
  const struct {
    double wanted, got;
    int index;
    bool warns;
  } cases[] = {{1.24, 1, 2, false}, {1.25, 1.5, 3, false}, {-0.1, 0, 0, false}, {-1, 0, 0, true}, {3, 3, 6, false}};
  for (const auto& [wanted, got, index, warns] : cases) {
    Transaction transaction(&document, "edit");
    takeWarnings();
    landing.setBaseElevation_(wanted);
    EXPECT_EQ(!takeWarnings().empty(), warns) << wanted;
    document.regenerate();
    EXPECT_DOUBLE_EQ(landing.getBaseElevation(), got);
    EXPECT_EQ(landing.getBaseRiserIndex(), index);
    EXPECT_EQ(transaction.commit() == TransactionStatus::Committed, index > 0)
        << "on the floor there is no room for it";
  }
}

TEST(LandingRisers, AreCountedToTheNearest) {
  const struct {
    double height, riserHeight;
    int count;
  } cases[] = {{1.5, 1, 2}, {-1.5, 1, -2}, {1.49, 1, 1}, {3, 0, 0}, {0, 0, 0}, {3, 1e-9, 0}};
  for (const auto& [height, riserHeight, count] : cases)
    EXPECT_EQ(StairsLanding::roundRiserNumber(height, riserHeight), count) << height << " / " << riserHeight;
}

TEST_F(LandingTest, RefusesElevationsBelowTheFirstRiser) {
  StairsLanding& landing = sketchedLanding(2);
  Owner<FailureMessage> failure;
  EXPECT_FALSE(landing.isValidParameterValue(elevationParameter, DoubleParameterValue(0.2), &failure));
  ASSERT_TRUE(failure);
  EXPECT_EQ(failure->getFailingElements(), ElementIdSet{landing.getId()});
  EXPECT_TRUE(landing.isValidParameterValue(elevationParameter, DoubleParameterValue(0.25)));
  EXPECT_FALSE(landing.isParameterModifiable(thicknessParameter));
  EXPECT_DOUBLE_EQ(landing.getParameterValue(thicknessParameter)->asDouble(), landing.getThickness());
  edit([&] {
    EXPECT_THROW(landing.setRelativeBaseElevation(0.2), ArgumentOutOfRangeException);
    landing.setParameterValue(elevationParameter, DoubleParameterValue(2.6));
  });
  EXPECT_DOUBLE_EQ(landing.getParameterValue(elevationParameter)->asDouble(), 2.5);
}

TEST_F(LandingTest, FollowsTheRiserLinesOfTheStairs) {
  const StairsLanding& landing = sketchedLanding(2);
  edit([&] { stairs->setDesiredNumberOfRisers(25); });
  EXPECT_EQ(landing.getBaseRiserIndex(), 4);
  EXPECT_DOUBLE_EQ(landing.getBaseElevation(), 4 * stairs->getActualRiserHeight());
}

TEST_F(LandingTest, MovesByRisersWithTheRunBelow) {
  const StairsLanding& landing = sketchedLanding(2);
  edit([&] {
    createAdjustLandingElevationByBeginEndWithRiser(landing, {invalidElementId, -1})->execute(&document, nullptr);
  });
  EXPECT_DOUBLE_EQ(landing.getBaseElevation(), 1.5);
}

// -- Moves

TEST_F(LandingTest, MovesUpwardsByWholeRisers) {
  StairsLanding& landing = sketchedLanding(2);
  const struct { double risers, moved; } cases[] = {{1.4, 1}, {0.5, 1}, {-0.5, 0}, {-1, -1}};
  for (const auto& [risers, moved] : cases) {
    const double before = landing.getBaseElevation();
    edit([&] {
      Trf trf;
      trf.setToTranslation({1, 0, risers * 0.5});
      EXPECT_EQ(landing.transform_(&trf, {}, nullptr), ErrCode::ok);
    });
    EXPECT_DOUBLE_EQ(landing.getBaseElevation() - before, moved * 0.5) << risers;
  }
  EXPECT_EQ(show(landing.getBoundaryCurves()), "(4,0,0)-(8,0,0)-(8,2,0)-(4,2,0)-(4,0,0)");
}

TEST_F(LandingTest, LiesOnTheBottomOfAStairsWithoutRisers) {
  StairsLanding& landing = sketchedLanding(2);
  Transaction transaction(&document, "try");
  stairs->setActualRiserHeight(0);
  Trf trf;
  trf.setToTranslation({0, 0, 0.7});
  EXPECT_EQ(landing.transform_(&trf, {}, nullptr), ErrCode::ok);
  EXPECT_EQ(landing.getBaseElevation(), 0);
  EXPECT_EQ(landing.getBaseRiserIndex(), 0);
  EXPECT_FALSE(StairsLanding::isValidBaseElevation(&document, stairs->getId(), 2));
  transaction.rollBack();
}

TEST_F(LandingTest, ChangesItsSidesWhenItIsMirroredOrFlipped) {
  StairsLanding& landing = straightLanding();
  const auto offsets = [&] {
    const StairsAutomaticLandingCell& cell = *landing.getAutomaticLandingCell();
    return std::pair(cell.getLeftOffsets(), cell.getRightOffsets());
  };
  Transaction transaction(&document, "try");
  landing.getAutomaticLandingCellForWrite()->getLeftOffsetsFW() = {1, 2, 3};
  landing.getAutomaticLandingCellForWrite()->getRightOffsetsFW() = {4, 5};
  landing.flip();
  EXPECT_EQ(offsets(), std::pair(Arr<double>{5, 4}, Arr<double>{3, 2, 1}));
  EXPECT_EQ(landing.getLogicJoinInfo().getAllJoins()[0].getPeerJoinEndType(),
            StairsComponentLogicJoinEndType::ET_RunStart);
  Trf mirror;
  mirror.setToMirror({}, {0, 1, 0});
  EXPECT_EQ(landing.transform_(&mirror, {}, nullptr), ErrCode::ok);
  EXPECT_EQ(offsets(), std::pair(Arr<double>{3, 2, 1}, Arr<double>{5, 4}));
  EXPECT_TRUE(landing.getIsMirrored());
  transaction.rollBack();
}

// -- Layout

TEST_F(LandingTest, ItsTreadReachesPastOrStopsBeforeTheRisers) {
  const StairsLanding& landing = straightLanding();
  LocalGeomGenerator generator;
  const StairsGapTagHelper gapTags(generator);
  const struct {
    double atLower, atUpper;
    const char* outline;
  } cases[] = {
      {0, 0, "(7,1.5,0)-(7,-1.5,0)-(10,-1.5,0)-(10,1.5,0)-(7,1.5,0)"},
      {0.1, -0.2, "(6.9,1.5,0)-(6.9,-1.5,0)-(9.8,-1.5,0)-(9.8,1.5,0)-(6.9,1.5,0)"},
      {0, 0.2, "(7,1.5,0)-(7,-1.5,0)-(10,-1.5,0)-(10.2,-1.5,0)-(10.2,1.5,0)-(10,1.5,0)-(7,1.5,0)"},
      // At least as long as the shortest curve, but a rounding error counts as nothing.
      {0.001, 5e-10, "(6.9974,1.5,0)-(6.9974,-1.5,0)-(10,-1.5,0)-(10,1.5,0)-(6.9974,1.5,0)"},
  };
  for (const auto& [atLower, atUpper, outline] : cases)
    EXPECT_EQ(
        show(StairsLanding::makeTreadLoopWithOffset(&document, landing.getId(), &generator, 25,
                                                    {{lower->getId(), atLower}, {upper->getId(), atUpper}}, &gapTags)),
        outline);
}

TEST_F(LandingTest, FollowsItsRuns) {
  const StairsLanding& landing = straightLanding();
  edit([&] { lower->setActualRunWidth(4); });
  EXPECT_EQ(show(landing.getRiserCurves(lower->getId())), "(7,2,0)-(7,-2,0)");
}

// An edge that is dragged outwards may get a corner.
TEST_F(LandingTest, KeepsItsOutlineWhenItIsLaidOutAgain) {
  lower = &addRun({-7, 0, 0}, {0, 0, 0});
  upper = &addRun({1.52, 2.53, 4}, {4.3365, 6.66, 4});
  StairsLanding& landing = landingBetween(*lower, *upper);
  Transaction transaction(&document, "try");
  StairsAutomaticLandingCell& cell = *landing.getAutomaticLandingCellForWrite();
  for (const double dragged : {0.2, 0.7, 1.123, 1.6})
    for (const Arr<double>& offsets : {Arr<double>{dragged}, Arr<double>{dragged, 0}, Arr<double>{0, dragged}})
      for (const bool onTheLeft : {false, true}) {
        cell.getLeftOffsetsFW() = onTheLeft ? offsets : Arr<double>{0};
        cell.getRightOffsetsFW() = onTheLeft ? Arr<double>{0} : offsets;
        ASSERT_EQ(cell.layOut(), ErrCode::ok);
        const std::string outline = show(cell.getLandingBoundaries().get());
        ASSERT_EQ(cell.layOut(), ErrCode::ok);
        EXPECT_EQ(show(cell.getLandingBoundaries().get()), outline) << dragged << onTheLeft;
      }
  transaction.rollBack();
}

// It stands off from one of the runs only: one edge with two offsets.
TEST_F(LandingTest, ASideMayLieInLineWithOneOfItsRuns) {
  lower = &addRun({0, 0, 0}, {7, 0, 0});
  upper = &addRun({10, 0.5, 4}, {15, 0.5, 4});
  StairsLanding& landing = landingBetween(*lower, *upper);
  edit([&] { landing.getAutomaticLandingCellForWrite()->getRightOffsetsFW() = {0, 0.5}; });
  const std::string outline = "(10,2,0)-(7,2,0)-(7,1.5,0)-(7,-1.5,0)-(10,-1.5,0)-(10,2,0)";
  EXPECT_EQ(show(landing.getBoundaryCurvesRaw()), outline);
  edit([&] { landing.getAutomaticLandingCellForWrite()->layOut(); });
  EXPECT_EQ(show(landing.getBoundaryCurvesRaw()), outline);
}

TEST_F(LandingTest, GoesAroundBetweenRunsSideBySide) {
  const StairsLanding& landing = uShapedLanding();
  ASSERT_TRUE(landing.isUShape());
  const StairsAutomaticLandingCell& cell = *landing.getAutomaticLandingCell();
  ASSERT_TRUE(cell.getUShapeInnerMiddleLine() && cell.getUShapeOuterMiddleLine());
  EXPECT_EQ(cell.getUShapeInnerMiddleLine()->getEnd(0).x, 7);
  EXPECT_EQ(cell.getUShapeOuterMiddleLine()->getEnd(0).x, 10);
  Owner<GLine> inner, outer;
  ASSERT_TRUE(cell.getUShapeMiddleLineCorresponingBoundaryCurves(inner, outer));
  EXPECT_EQ(inner->getEnd(0).x, 7);
  EXPECT_EQ(outer->getEnd(0).x, 10);

  XYZ position, direction;
  ASSERT_EQ(cell.computePrevNextDragCtrlPosAndDir(true, &position, &direction), ErrCode::ok);
  EXPECT_EQ(show(position) + show(direction), "(7,0,4)(-0.8944,0,-0.4472)");
  ASSERT_EQ(cell.computePrevNextDragCtrlPosAndDir(false, &position, &direction), ErrCode::ok);
  EXPECT_EQ(show(position) + show(direction), "(7,4,4.5)(-0.8944,0,0.4472)");
}

TEST_F(LandingTest, KnowsWhatIsDraggedWhere) {
  const StairsLanding& landing = uShapedLanding();
  const StairsAutomaticLandingCell& cell = *landing.getAutomaticLandingCell();
  const auto runAt = [&](const GLine* line) {
    ElementId run;
    StairsRunAndLandingUtils::getConnectedRun(&landing, int(line->getId()), &run, nullptr, nullptr);
    return run;
  };
  EXPECT_EQ(runAt(cell.getPrevDragHandleLine()), lower->getId());
  EXPECT_EQ(runAt(cell.getNextDragHandleLine()), upper->getId());
  EXPECT_EQ(runAt(cell.getUShapeInnerMiddleDragLine()), invalidElementId);
  EXPECT_TRUE(cell.isInnerMiddleDragLine(int(cell.getUShapeInnerMiddleDragLine()->getId())));
  EXPECT_FALSE(cell.isOuterMiddleDragLine(int(cell.getUShapeInnerMiddleDragLine()->getId())));

  std::multiset<std::string> faces;
  for (const auto& face : landing.getSideFaceArr())
    faces.insert(show(face->evaluateAtCenterOfEnvelope()->point) +
                 (cell.isMiddleFaceRef(face->getTag()) ? " moves with its line" : ""));
  EXPECT_EQ(faces, (std::multiset<std::string>{"(7,2,3.5) moves with its line", "(10,2,3.5) moves with its line",
                                               "(8.5,-1.5,3.5)", "(8.5,5.5,3.5)"}));
}

TEST_F(LandingTest, WarnsWhenItIsNotAsDeepAsItsRunsAreWide) {
  StairsLanding& landing = uShapedLanding();
  const auto hasWarning = [&] {
    const ADocWarnings* warnings = ADocWarnings::get(&document);
    return warnings && warnings->getKept().contains(
                           AscendraBasicWarning(landing.getId(), AscendraBasicWarning::LandingDepthIsLessThanRunWidth));
  };
  const auto setDepth = [&](double depth) {
    edit([&] {
      StairsAutomaticLandingCell& cell = *landing.getAutomaticLandingCellForWrite();
      cell.acquireUShapeInnerMiddleDragLine(new GLine({7, 0, 0}, {7, 1, 0}));
      cell.acquireUShapeOuterMiddleDragLine(new GLine({7 + depth, 0, 0}, {7 + depth, 1, 0}));
      StairsLanding::checkUShapeLandingDepth(&landing);
    });
  };
  EXPECT_FALSE(hasWarning());
  setDepth(2.9);
  EXPECT_TRUE(hasWarning());
  setDepth(2.996);  // a hair, as it is drawn
  EXPECT_FALSE(hasWarning());
}

TEST_F(LandingTest, JoinsRunsThatWereDrawnAHairApart) {
  double y = 0;
  for (const double well : {0., 0.0006, 0.0025}) {
    const StairsRun &below = addRun({0, y, 0}, {7, y, 0}), &above = addRun({7, y + 3 + well, 4}, {2, y + 3 + well, 4});
    const StairsLanding& landing = landingBetween(below, above);
    const auto riser = [&](const StairsRun& run) { return landing.getRiserCurves(run.getId()); };
    ASSERT_TRUE(riser(below) && riser(above)) << well;
    EXPECT_NEAR(riser(below)->first()->exactLengthSlowlyComputed() + riser(above)->first()->exactLengthSlowlyComputed(),
                6 + well, 1e-6)
        << well;
    y += 20;
  }
  EXPECT_EQ(findFaults(document), "");
}

TEST_F(LandingTest, TakesItsRunsAlong) {
  StairsLanding& landing = straightLanding();
  edit([&] { landing.setRelativeBaseElevation(4.5); });
  EXPECT_EQ(lower->getTopElevation(), 4.5);
  EXPECT_EQ(upper->getBottomElevation(), 4.5);
  EXPECT_EQ(upper->getTopElevation(), 7);
}

TEST(LandingOutline, IsAsBeforeWhenARunGrewIntoItAndIsShorterAgain) {
  House house({.turns = {FlightPlan::Left, FlightPlan::BackOnTheRight}});
  StairsLanding& landing = house.landing(1);
  const auto showOutline = [&] { return show(landing.getBoundaryCurvesRaw()); };
  const std::string outline = showOutline();
  const double height = landing.getRelativeBaseElevation(), riser = house.stairs().getActualRiserHeight();
  for (const int numRisers : {1, -1, 2}) {
    house.edit([&] { landing.setRelativeBaseElevation(height + numRisers * riser); });
    EXPECT_NE(showOutline(), outline);
    const auto loaded = ADocument::fromBytes(house.document.toBytes());
    const auto showEdge = [&](const ADocument& document) {
      const auto* cell = document.get<StairsLanding>(landing.getId())->getAutomaticLandingCell();
      return show(cell->getUShapeInnerMiddleLine()->getEnd(0));
    };
    EXPECT_EQ(showEdge(*loaded), showEdge(house.document));
    // Nor does it let the edge come nearer.
    const GLine &inner = *landing.getAutomaticLandingCell()->getUShapeInnerMiddleLine(),
                &outer = *landing.getAutomaticLandingCell()->getUShapeOuterMiddleLine();
    const Trf towardsRuns{.origin = asUnitOrZero(inner.getEnd(0) - outer.closestPoint(inner.getEnd(0), true).point)};
    const std::string pushed = showOutline();
    house.edit(
        [&] { EXPECT_NE(landing.getAutomaticLandingCellForWrite()->transformMiddleLine(0, towardsRuns, nullptr), 0); });
    EXPECT_EQ(showOutline(), pushed);
    for (const double way : {-0.5, 0.5})
      house.edit([&] {
        const Trf motion{.origin = towardsRuns.origin * way};
        EXPECT_EQ(landing.getAutomaticLandingCellForWrite()->transformMiddleLine(0, motion, nullptr), ErrCode::ok);
      });
    EXPECT_EQ(showOutline(), pushed);
    house.edit([&] { landing.setRelativeBaseElevation(height); });
    EXPECT_EQ(showOutline(), outline) << numRisers;
  }
}

TEST_F(LandingTest, MovesWithTheRunBelowWhenTreadsBecomeDeeper) {
  const StairsLanding& landing = uShapedLanding();
  edit([&] { stairs->setActualTreadDepth(1.2); });
  const double end = lower->getStairsPath()->last()->getEnd(1).x;
  EXPECT_NEAR(end, 8.4, 1e-9);
  EXPECT_NEAR(landing.getAutomaticLandingCell()->getUShapeInnerMiddleLine()->getEnd(0).x, end, 1e-9);
  EXPECT_NEAR(landing.getAutomaticLandingCell()->getUShapeOuterMiddleLine()->getEnd(0).x, end + 3, 1e-9);
  EXPECT_NEAR(landing.getRiserCurves(lower->getId())->first()->getEnd(0).x, end, 1e-9);
}

// A landing between two stairs, as on the levels of a multistory stairs.
class LevelLandingTest : public LandingTest {
 protected:
  void makeLevelLanding(StairsLanding& landing) {
    const ElementId other = StairsElement::create(&document, stairs->getTypeId())->getId();
    upper->setStairsId(other);
    landing.addCell(makeOwner<MultistoryStairsMembership>(stairs->getId()));
  }
};

TEST_F(LevelLandingTest, JoinsARunOfAnotherStairs) {
  StairsLanding& landing = straightLanding();
  Transaction transaction(&document, "try");
  ElementId run;
  int numOwnRuns = -1;
  EXPECT_FALSE(landing.isLevelLanding(&run, &numOwnRuns));
  EXPECT_EQ(numOwnRuns, 0);
  makeLevelLanding(landing);
  EXPECT_TRUE(landing.isLevelLanding(&run, &numOwnRuns));
  EXPECT_EQ(run, upper->getId());
  EXPECT_EQ(numOwnRuns, 1);
  transaction.rollBack();
}

TEST_F(LevelLandingTest, LosesItsOwnShapeWhenItIsTooShallowForItsRuns) {
  StairsLanding& landing = uShapedLanding();
  Transaction transaction(&document, "try");
  StairsAutomaticLandingCell& cell = *landing.getAutomaticLandingCellForWrite();
  const auto layOut = [&] {
    const GLine outer({9, 5.5, 0}, {9, -1.5, 0});
    cell.acquireUShapeOuterMiddleLineViaCopy(&outer);
    AutomaticLandingLayoutStep(landing.getId()).execute(&document, nullptr);
    return cell.getUShapeOuterMiddleLine()->getEnd(0).x;
  };
  EXPECT_EQ(layOut(), 9);
  makeLevelLanding(landing);
  EXPECT_EQ(layOut(), 10);
  transaction.rollBack();
}

TEST_F(LandingTest, OffersToDieWhenItCannotBeLaidOut) {
  StairsLanding& landing = straightLanding();
  Transaction transaction(&document, "try");
  const StairsLogicJoin join = landing.getLogicJoinInfo().getAllJoins()[1];
  landing.getLogicJoinInfoFW().removeOneJoin(join);
  landing.markAtomTouched(StairsComponentAtom::landingShape);
  document.regenerate();
  const FailureMessage* found = nullptr;
  for (const FailureMessage* failure : FailuresAccessor(document).getFailureMessages())
    if (failure->getFailureDefinitionId() == AscendraFailures::StairsAutomaticLandingLayoutFailure) found = failure;
  ASSERT_TRUE(found);
  EXPECT_EQ(found->getFailingElements(), ElementIdSet{landing.getId()});
  EXPECT_EQ(found->getResolutions().count(), 1);
  transaction.rollBack();
}

// -- Deletion

TEST_F(LandingTest, ForgetsTheRisersOfARunThatIsDeleted) {
  const StairsLanding& landing = straightLanding();
  const ElementId gone = lower->getId(), landingId = landing.getId();
  edit([&] { document.deleteElementAndChildren(gone); });
  ASSERT_TRUE(document.get<StairsLanding>(landingId));
  EXPECT_FALSE(landing.getLandingRisersMap().contains(gone));
  EXPECT_EQ(landing.getLogicJoinInfo().getNumOfJoins(), 1);
}

TEST_F(LandingTest, DiesWithItsStairsAlsoWithoutAType) {
  const StairsLanding& landing = sketchedLanding(2);
  edit([&] { document.get<StairsType>(stairs->getTypeId())->setLandingTypeIdAllowNone_(invalidElementId); });
  ElementIdSet strong, weak;
  DependencySets sets;
  landing.addDeletionParents(DeletionParentsArgs(), &strong, &sets, &weak);
  EXPECT_TRUE(strong.contains(stairs->getId()));
}

TEST_F(LandingTest, ShowsItsOutlineAndPathWhileTheStairsIsEdited) {
  StairsLanding& landing = straightLanding();
  edit([&] { landing.getBoundaryCurvesRefFW() = landing.getBoundaryCurves(); });
  const DBView plan(&document, DBViewKind::FloorPlan), section(&document, DBViewKind::Section);
  bool isShown = true;
  const Owner<GRep> graphics = landing.generateGRep(plan, &isShown);
  ASSERT_TRUE(graphics);
  ASSERT_EQ(graphics->numSubNodes(), 8) << "four edges, two support paths, the surface and the walking path";
  EXPECT_EQ(graphics->getSubNode(7)->numSubNodes(), 1) << "no arrow, as a run follows";
  EXPECT_FALSE(landing.generateGRep(section, &isShown));
  EXPECT_TRUE(isShown);
}

TEST_F(LandingTest, IsStoredWithItsShape) {
  const StairsLanding& landing = uShapedLanding();
  const auto loaded = ADocument::fromBytes(document.toBytes());
  const auto* same = loaded->get<StairsLanding>(landing.getId());
  ASSERT_TRUE(same);
  EXPECT_EQ(show(same->getBoundaryCurves()), show(landing.getBoundaryCurves()));
  EXPECT_EQ(same->getLandingRisersMap(), landing.getLandingRisersMap());
  EXPECT_TRUE(same->isUShape());
  EXPECT_EQ(same->getOriginCurveIdxInLoop(same->getConnectedBdryCurveTag(lower->getId(), true)),
            landing.getOriginCurveIdxInLoop(landing.getConnectedBdryCurveTag(lower->getId(), true)));
}

TEST_F(LandingTest, TheOtherArmOfABranchStaysAtItWhenTheLowerRunGetsAnotherWidth) {
  lower = &addRun({0, 0, 0}, {7, 0, 0});
  upper = &addRun({9, 2, 4}, {9, 7, 4});
  landingBetween(*lower, *upper);
  const StairsRun& arm = addRun({9, -1.5, 4}, {9, -6.5, 4});
  for (const double width : {4., 2.5, 3.}) {
    edit([&] { lower->setActualRunWidthForAPI(width); });
    EXPECT_EQ(arm.getConnections().count(), 1);
    EXPECT_LT(vecLength2d(arm.getStairsPath2D()->first()->getEnd(0) - XYZ(9, -width / 2, 0)), 1e-9) << width;
  }
  edit([&] {
    EXPECT_NE(transformElements(document, {arm.getId()}, {.origin = {0, -1, 0}}), ErrCode::ok)
        << "it leaves the landing";
  });
}

TEST_F(LandingTest, TheOtherArmOfABranchStaysAtItAlsoWhenItLeadsToAnotherLanding) {
  lower = &addRun({0, 0, 0}, {7, 0, 0});
  upper = &addRun({8.5, 1.5, 4}, {8.5, 6.5, 4});
  landingBetween(*lower, *upper);
  const StairsRun &arm = addRun({8.5, -1.5, 4}, {8.5, -6.5, 4}), &last = addRun({7, -8, 7}, {2, -8, 7});
  landingBetween(arm, last);
  for (const double width : {2.5, 3.}) {
    edit([&] { lower->setActualRunWidthForAPI(width); });
    EXPECT_EQ(arm.getConnections().count(), 2);
    EXPECT_LT(vecLength2d(arm.getStairsPath2D()->first()->getEnd(0) - XYZ(8.5, -width / 2, 0)), 1e-9) << width;
    EXPECT_LT(vecLength2d(last.getStairsPath2D()->first()->getEnd(0) - XYZ(7, -8, 0)), 1e-9) << width;
  }
}

// Where there is no room for it the move is refused.
TEST_F(LandingTest, ALandingThatIsMovedAndMovedBackLeavesNoRunBehind) {
  lower = &addRun({0, 0, 0}, {3, 0, 0});
  upper = &addRun({5.5, 4, 2}, {5.5, 10, 2});
  StairsRun& last = addRun({2.5, 12, 5.5}, {-1.5, 12, 5.5});
  edit([&] {
    lower->setActualRunWidthForAPI(8);
    upper->setActualRunWidthForAPI(5);
    last.setActualRunWidthForAPI(3);
  });
  const StairsLanding& landing = landingBetween(*lower, *upper);
  landingBetween(*upper, last);
  const std::string before = describe(*stairs);
  const auto move = [&](double way) {
    Err result;
    edit([&] { result = transformElements(document, {landing.getId()}, {.origin = {way, 0, 0}}); });
    return result == ErrCode::ok;
  };
  for (const double way : {1., -1.}) {
    if (move(way)) EXPECT_TRUE(move(-way));
    EXPECT_EQ(describe(*stairs), before) << way;
  }
}

TEST_F(LandingTest, ARunMayBeWiderThanItsEdgeBesideAnotherOne) {
  lower = &addRun({0, 0, 0}, {7, 0, 0});
  upper = &addRun({8.5, 1.5, 4}, {8.5, 6.5, 4});
  const StairsLanding& landing = landingBetween(*lower, *upper);
  addRun({8.5, -1.5, 4}, {8.5, -6.5, 4});
  StairsRun& ahead = addRun({10, 0, 4}, {15, 0, 4});
  ASSERT_EQ(landing.getLogicJoinInfo().getNumOfJoins(), 4);
  const double volume = landing.getMaterialVolume_(invalidElementId);
  for (const double width : {4., 5., 3.}) {
    edit([&] { ahead.setActualRunWidthForAPI(width); });
    EXPECT_EQ(ahead.getActualRunWidth(), width);
    EXPECT_NEAR(landing.getMaterialVolume_(invalidElementId), volume, 0.05 * volume) << width;
  }
}

class BranchTest : public LandingTest {
 protected:
  BranchTest() {
    lower = &addRun({0, 0, 0}, {7, 0, 0});
    upper = &addRun({9, 2, 4}, {9, 7, 4});
    landing = &landingBetween(*lower, *upper);
    arm = &addArm();
  }
  StairsRun& addArm() { return addRun({9, -1.5, 4}, {9, -6.5, 4}); }
  // The wall opposite the lower run.
  double findFarEdge() const {
    double farthest = 0;
    for (const auto& edge : landing->getSplitBdryCurve()->getCurveArray())
      farthest = std::max(farthest, edge->getEnd(0).x);
    return farthest;
  }

  const StairsLanding* landing = nullptr;
  StairsRun* arm = nullptr;
};

TEST_F(BranchTest, ReachesAsFarAsTheWiderArm) {
  const struct {
    double upper, arm, farEdge;
  } cases[] = {{2.6, 3, 10.5}, {2.6, 3.4, 10.7}, {3.2, 3.4, 10.7}, {3.2, 2, 10.6}, {2, 2, 10}, {3, 3, 10.5}};
  for (const auto& widths : cases) {
    edit([&] { upper->setActualRunWidthForAPI(widths.upper); });
    edit([&] { arm->setActualRunWidthForAPI(widths.arm); });
    EXPECT_NEAR(findFarEdge(), widths.farEdge, 1e-9) << widths.upper << " and " << widths.arm;
    EXPECT_TRUE(landing->isGeomJoinCompatibleWithLogicJoin());
  }
  for (const double way : {0.4, -0.4}) {
    edit([&] { EXPECT_EQ(transformElements(document, {arm->getId()}, {.origin = {way, 0, 0}}), ErrCode::ok); });
    EXPECT_NEAR(findFarEdge(), way > 0 ? 10.9 : 10.5, 1e-9);
  }
}

TEST_F(LandingTest, ReachesAsFarAsARunThatLeadsStraightOnWhereTheOthersTurnBack) {
  const StairsLanding& landing = uShapedLanding();
  StairsRun& ahead = addRun({10, 0, 4}, {15, 0, 4});
  ASSERT_EQ(ahead.getConnections().count(), 1);
  const auto findOuterEdge = [&] {
    double least = 0;
    for (const auto& edge : landing.getSplitBdryCurve()->getCurveArray()) least = std::min(least, edge->getEnd(0).y);
    return least;
  };
  for (const auto& [lowerWidth, aheadWidth] : {std::pair(2.6, 3.), {2.6, 3.4}, {3., 2.}, {3., 3.}}) {
    edit([&] { lower->setActualRunWidthForAPI(lowerWidth); });
    edit([&] { ahead.setActualRunWidthForAPI(aheadWidth); });
    EXPECT_NEAR(findOuterEdge(), -std::max(lowerWidth, aheadWidth) / 2, 1e-9) << lowerWidth << " " << aheadWidth;
  }
}

TEST_F(BranchTest, KeepsItsDistanceFromTheWiderArmWhenItsEdgeWasDragged) {
  edit([&] { upper->setActualRunWidthForAPI(2.6); });
  const auto drag = [&](double way) {
    const auto isFarEdge = [](const auto& face) { return face->evaluateAtCenterOfEnvelope()->normal.x > 0.9; };
    const auto& faces = landing->getSideFaceArr();
    Pick edge(landing->getId());
    edge.pushTag((*std::ranges::find_if(faces, isFarEdge))->getTag());
    edit([&] { EXPECT_EQ(transformPick(document, edge, {.origin = {way, 0, 0}}), ErrCode::ok); });
  };
  drag(0.5);
  EXPECT_NEAR(findFarEdge(), 11, 1e-9);
  edit([&] { upper->setActualRunWidthForAPI(3); });
  EXPECT_NEAR(findFarEdge(), 11, 1e-9);
  drag(-0.5);
  EXPECT_NEAR(findFarEdge(), 10.5, 1e-9);
}

struct ReleasingJoins : IFailuresPreprocessor {
  int preprocessFailures(FailuresAccessor& accessor) override {
    for (const FailureMessage* message : accessor.getFailureMessages())
      accessor.resolveFailure(message, FailureResolutionType::UnJoinRunAndLanding);
    return 0;
  }
};

TEST_F(BranchTest, GoesBackWhenTheWiderArmIsReleasedOrDeleted) {
  edit([&] { upper->setActualRunWidthForAPI(2.6); });
  {
    Transaction transaction(&document, "move away");
    transaction.getFailureHandlingOptions().setFailuresPreprocessor(makeOwner<ReleasingJoins>());
    EXPECT_EQ(transformElements(document, {arm->getId()}, {.origin = {0, -1, 0}}), ErrCode::ok);
    EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  }
  EXPECT_EQ(landing->getLogicJoinInfo().getNumOfJoins(), 2);
  EXPECT_NEAR(findFarEdge(), 10.3, 1e-9);
  document.undo();
  EXPECT_NEAR(findFarEdge(), 10.5, 1e-9);
  edit([&] { document.deleteElementAndChildren(arm->getId()); });
  EXPECT_NEAR(findFarEdge(), 10.3, 1e-9);
  addArm();
  EXPECT_NEAR(findFarEdge(), 10.5, 1e-9);
}
}  // namespace
