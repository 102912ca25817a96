#include "Drumvel/Floor.h"
#include "RailSolids.h"
#include "TolvaneDB/ADocWarnings.h"
#include "Velkin/SplitHelper.h"
#include "fixtures/OlderStairs.h"
#include "fixtures/ShapedRuns.h"
#include "frame/AscendraFailures.h"
#include "railing/rail/ContinuousRailJoinInfo.h"
#include "railing/rail/RailRayHits.h"
#include "railing/rail/symbol/ContinuousRailSweepInfo.h"
#include "sweep/ProfileSweep.h"

namespace {

using Extension = RailExtensionStyle;
constexpr auto rounded = RailTypeDefaultJoinOption::Fillet;
constexpr RailSection allSections[] = {RailSection::Round, RailSection::Square, RailSection::Flat};

void expectEnds(const ContinuousRail& rail, std::vector<XYZ> expected) {
  const std::vector<XYZ> ends = freeEndsOf(rail);
  ASSERT_EQ(ends.size(), expected.size());
  for (const XYZ& end : ends)
    EXPECT_TRUE(std::erase_if(expected, [&](const XYZ& point) { return vecDist(point, end) < 1e-5; }))
        << end.x << ", " << end.y << ", " << end.z;
}

// Pieces that cannot be mitred overlap, with the middles of their end faces less than a profile apart. The volume is
// nearly that of the profile along the path.
void expectUnbroken(const BaseRailing& railing, RailSection section) {
  const ContinuousRail& rail = topRailOf(railing);
  // On the helix of an older railing a flat profile stands upright, and so is thinner.
  const double leastShare = railing.is9XRailing() || section == RailSection::Round ? 0.95 : 0.85;
  EXPECT_EQ(freeEndsOf(rail, section == RailSection::Flat ? 0.2 : 0.1).size(), 2u);
  EXPECT_GT(volumeOf(rail), leastShare * areaOf(section) * rail.getLength());
  EXPECT_LT(volumeOf(rail), 1.03 * areaOf(section) * rail.getLength());
  EXPECT_GE(symbolOf(rail).getGRepLoops().count(), 2);
  for (const Owner<RailingCurveLoopData>& outline : symbolOf(rail).getGRepLoops())
    for (int i = 1; i < outline->m_loop->numCurves(); ++i)
      EXPECT_LT(vecLength2d(outline->m_loop->getCurve(i)->getEnd(0) - outline->m_loop->getCurve(i - 1)->getEnd(1)),
                1e-3)
          << show(*outline->m_loop);
  EXPECT_TRUE(rail.getDocument()->reportedFailures().empty());
}

CurveLoop pathOf(const ContinuousRail& rail) {
  CurveLoop path;
  for (Owner<GCurve>& curve : rail.getPath()) path.append(std::move(curve));
  return path;
}

using RailSolidTest = FreeRailingTest;

TEST_F(RailSolidTest, ARailWithoutAProfileIsASquareOfTwoInches) {
  useTopRail(document, RailSection::Flat).setProfileId(invalidElementId);
  EXPECT_NEAR(volumeOf(topRailOf(add(polyline({{0, 0, 0}, {10, 0, 0}})))), 10.0 / 36, 1e-9);
}

TEST_F(RailSolidTest, CornersAreMitredOrRoundedAsTheTypeAndTheOverridesSay) {
  for (RailSection section : allSections) {
    TopRailType& type = useTopRail(document, section, {.filletRadius = 1});
    BaseRailing& railing = add(polyline({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {8, 3, 0}}));
    auto& rail = *document.get<ContinuousRail>(railing.getTopRail());
    const auto expectFillets = [&](int count) {
      regenerate();
      EXPECT_NEAR(volumeOf(rail) / areaOf(section), 11 - count * (2 - pi / 2), 1e-5);
      expectEnds(rail, {{0, 0, 12.925}, {8, 3, 12.925}});
      EXPECT_EQ(symbolOf(rail).getGRepLoops()[0]->m_loop->numCurves(), 3 + count);
    };
    expectFillets(0);
    type.setDefaultContinuousRailJoinType(rounded);
    expectFillets(2);
    const OwnerArr<GCurve> path = rail.getPath();
    ContinuousRailJoinInfoCell::getCellFW(&rail)->updateJoinInfo(
        static_cast<int>(path[0]->getId()), static_cast<int>(path[1]->getId()), RailJoinOption::Miter, 0);
    expectFillets(1);
    document.deleteElementAndChildren(railing.getId());
  }
}

// They are half a metre long, with ends in whole millimetres.
TEST_F(RailSolidTest, ShortPiecesInLineHaveNoCornersToRound) {
  constexpr double millimetre = 1 / 304.8;
  useTopRail(document, RailSection::Square, {.filletRadius = 1, .defaultJoinType = rounded});
  const ContinuousRail& rail = topRailOf(add(polyline({{},
                                                       XYZ(400, 301, 0) * millimetre,
                                                       XYZ(800, 600, 0) * millimetre,
                                                       XYZ(1201, 900, 0) * millimetre,
                                                       XYZ(1600, 1200, 0) * millimetre})));
  EXPECT_EQ(freeEndsOf(rail).size(), 2u);
  for (const Owner<GCurve>& curve : symbolOf(rail).getGRepLoops()[0]->m_loop->getCurveArray())
    EXPECT_EQ(curve->curveType(), CurveType::Line);
}

TEST_F(RailSolidTest, EachPieceOfASplitKeepsTheFilletsOfItsCorners) {
  useTopRail(document, RailSection::Square);
  BaseRailing& railing = add(polyline({{0, 0, 0}, {9, 0, 0}, {9, 6, 0}, {0, 6, 0}}));
  const OwnerArr<GCurve> path = topRailOf(railing).getPath();
  for (int i : {1, 2})
    ContinuousRailJoinInfoCell::getCellFW(document.getElement(railing.getTopRail()))
        ->updateJoinInfo(static_cast<int>(path[i - 1]->getId()), static_cast<int>(path[i]->getId()),
                         RailJoinOption::Fillet, i);
  ElementId rest;
  ASSERT_EQ(splitElement(railing, {{9, 3, 13}}, &rest), ErrCode::ok);
  const double area = areaOf(RailSection::Square), savedByRadius = 2 - pi / 2;
  EXPECT_NEAR(volumeOf(topRailOf(railing)) / area, 12 - savedByRadius, 1e-5);
  EXPECT_NEAR(volumeOf(topRailOf(*document.get<BaseRailing>(rest))) / area, 12 - 2 * savedByRadius, 1e-5);
}

TEST_F(RailSolidTest, AClosedRailHasNoEnds) {
  useTopRail(document, RailSection::Round);
  const ContinuousRail& rail = topRailOf(add(closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 3, 0}})));
  EXPECT_NEAR(volumeOf(rail) / areaOf(RailSection::Round), 14, 1e-5);
  expectEnds(rail, {});
}

// Beside the path the two sides of a corner come to it at different heights.
TEST_F(RailSolidTest, AClosedRailOnASlopingFloorHasNoEnds) {
  TopRailType& type = useTopRail(document, RailSection::Round);
  type.setEndExtensionLength(1);
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({{-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0}})));
  Floor* floor = CeilingAndFloor::create<Floor>(&document, level, outline, 1);
  floor->setSlope({0.1, 0.05, 0}, {});
  BaseRailing& railing = add(closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 3, 0}}));
  railing.setHostId(floor->getId());
  for (const double offset : {0., 0.3, -0.3}) {
    type.setOffset(offset);
    regenerate();
    EXPECT_EQ(freeEndsOf(topRailOf(railing), 0.1).size(), 0u) << offset;
  }
}

TEST_F(RailSolidTest, ABendTighterThanTheRailIsAnErrorThatOffersDeletion) {
  useTopRail(document, RailSection::Flat);
  CurveLoop path;
  path.append(levelArc({}, 0.05, 0, pi / 2));
  BaseRailing::create(&document, &path, type, level);
  EXPECT_NE(transaction.commit(), TransactionStatus::Committed);
  ASSERT_FALSE(document.reportedFailures().empty());
  const FailureMessage& failure = *document.reportedFailures().front();
  EXPECT_EQ(failure.getFailureDefinitionId(), AscendraFailures::ContinuousRailGometryCreationFailure);
  ASSERT_EQ(failure.getResolutions().count(), 1);
  EXPECT_EQ(failure.getResolutions()[0].type, FailureResolutionType::DeleteElements);
}

TEST_F(RailSolidTest, EachStyleOfExtension) {
  // A rail of 4 feet, 0.5 beside its path, with extensions of 1. Along the middle of the profile; x at the start.
  const struct {
    Extension::Enum style;
    double length;
    XYZ tip;
    int outlines;
  } cases[] = {{Extension::None, 6, {-1, -0.5, 12.925}, 2},
               {Extension::Wall, 7, {-1, 0, 12.925}, 2},
               {Extension::Floor, 12 - 2 * 0.15, {-0.925, -0.5, 10}, 2},
               {Extension::Post, 11 - 4 * 0.15, {0, -0.5, 11.575}, 6}};
  for (RailSection section : {RailSection::Round, RailSection::Flat})
    for (const auto& [style, length, tip, outlines] : cases) {
      SCOPED_TRACE(style);
      useTopRail(
          document, section,
          {.startExtensionLength = 1, .endExtensionLength = 1, .beginningAttachment = style, .endAttachment = style})
          .setOffset(0.5);
      BaseRailing& railing = add(polyline({{0, 0, 0}, {4, 0, 0}}));
      const ContinuousRail& rail = topRailOf(railing);
      const double side = rail.getPath()[2]->getEnd(0).y < 0 ? 1 : -1;
      EXPECT_NEAR(volumeOf(rail) / areaOf(section), length, 1e-5);
      expectEnds(rail, {{tip.x, tip.y * side, tip.z}, {4 - tip.x, tip.y * side, tip.z}});
      EXPECT_EQ(symbolOf(rail).getGRepLoops().count(), outlines);
      document.deleteElementAndChildren(railing.getId());
    }
}

TEST_F(RailSolidTest, ARoundRailHasReferenceFacesThatKeepTheirIds) {
  TopRailType& type = useTopRail(document, RailSection::Round);
  BaseRailing& railing = add(polyline({{0, 0, 0}, {4, 0, 0}}));
  const ContinuousRailSymbol& symbol = symbolOf(topRailOf(railing));
  const auto faces = [&] {
    std::map<int, std::pair<double, double>> middles;
    for (const Owner<Face>& face : symbol.getGeomSteps().find<ContinuousRailRefsGStep>()->getRefFaces()) {
      const XYZ middle = face->evaluateAtCenterOfEnvelope()->point;
      middles[face->getTag()] = {std::round(middle.y * 1000), std::round(middle.z * 1000)};
    }
    return middles;
  };
  const auto before = faces();
  std::set<std::pair<double, double>> places;
  for (const auto& [tag, middle] : before) places.insert(middle);
  EXPECT_EQ(places, (decltype(places){{0, 13000}, {0, 12850}, {75, 12925}, {-75, 12925}}));

  type.setTransitionType(RailTransitionOption::Simple);
  type.setMaterialId(addMaterialNamed(document, "oak"));
  regenerate();
  EXPECT_EQ(faces(), before);
  type.setProfileId(addSection(document, RailSection::Flat));
  regenerate();
  EXPECT_TRUE(faces().empty());
}

// Also across a well that is narrower than the rail.
TEST_F(RailSolidTest, ALevelPieceFillsItsCornerWithASlopedOne) {
  useTopRail(document, RailSection::Flat);
  const ElementId railId = add(polyline({{0, 0, 0}, {4, 0, 0}})).getTopRail();
  for (const double well : {0., 0.02, 0.15, 0.3})
    for (double side : {1, -1})
      for (bool descends : {false, true}) {
        OwnerArr<CurveLoop> loops;
        loops.append(owned(well > 0 ? polyline({{4 - well, 4 * side, 0}, {4 - well, 0, 0}, {4, 0, 0}})
                                    : polyline({{0, 0, 0}, {4, 0, 0}})));
        loops.append(owned(polyline({{4, 0, 0}, {4, 4 * side, 3}})));
        if (descends) {
          std::ranges::reverse(loops);
          for (Owner<CurveLoop>& loop : loops) loop->flip();
        }
        ContinuousRailSweepInfo info(&document, railId, false);
        Geometry solid;
        ASSERT_EQ(StairsRailingGeometryUtils::sweepProfileAlongPath({info}, loops, &solid), ErrCode::ok);
        double volume = 0;
        solid.computeVolume(volume);
        EXPECT_NEAR(volume / areaOf(RailSection::Flat), 4.1 + well + 3.9 * 5 / 4, 1e-6) << well << side << descends;
      }
}

TEST_F(RailSolidTest, AZigzagHasTheRailOfItsMirrorImageAndFromEitherEnd) {
  useTopRail(document, RailSection::Flat);
  for (std::vector<XYZ> points : std::vector<std::vector<XYZ>>{
           {{0, 0, 0}, {1.2, 0, 0}, {1.2, -0.2, 0}, {1.4026, 0.0212, 0}},
           {{0, 0, 0}, {0.5181, 0, 0}, {0.3398, -0.2364, 0}, {1.1826, -0.8722, 0}},
           {{0, 0, 0}, {0.3912, 0, 0}, {0.3912, 0.595, 0}, {0.0851, 0.595, 0}, {0.6908, 0.9213, 0}}}) {
    const auto getVolume = [&] { return volumeOf(topRailOf(add(polyline(points)))); };
    const double volume = getVolume();
    std::ranges::reverse(points);
    EXPECT_NEAR(getVolume(), volume, 1e-6);
    for (XYZ& point : points) point.y = -point.y;
    EXPECT_NEAR(getVolume(), volume, 1e-6);
  }
}

// As a piece leaves it that is shorter than its mitres.
TEST_F(RailSolidTest, AShortGapAtACornerIsClosed) {
  useTopRail(document, RailSection::Flat);
  const ElementId railId = add(polyline({{0, 0, 0}, {4, 0, 0}})).getTopRail();
  for (const double side : {1, -1}) {
    OwnerArr<CurveLoop> loops;
    loops.append(owned(polyline({{0, 0, 0}, {3.94, 0, 0}})));
    loops.append(owned(polyline({{4, 0, 0}, {4, 4 * side, 0}})));
    ContinuousRailSweepInfo info(&document, railId, false);
    Geometry solid;
    ASSERT_EQ(StairsRailingGeometryUtils::sweepProfileAlongPath({info}, loops, &solid), ErrCode::ok);
    double volume = 0;
    solid.computeVolume(volume);
    EXPECT_NEAR(volume / areaOf(RailSection::Flat), 8, 1e-6);
  }
}

// As beside the risers of a winder.
TEST_F(RailSolidTest, OneMitreCutsSlopesThatReachTheirCornerAtTwoHeights) {
  useTopRail(document, RailSection::Flat);
  const ElementId railId = add(polyline({{0, 0, 0}, {4, 0, 0}})).getTopRail();
  for (const double step : {0.0, 0.07, -0.07}) {
    OwnerArr<CurveLoop> loops;
    loops.append(owned(polyline({{0, 0, 0}, {4, 0, 2}})));
    loops.append(owned(polyline({{4, 0, 2 + step}, {4, 4, 4 + step}})));
    ContinuousRailSweepInfo info(&document, railId, false);
    Geometry solid;
    ASSERT_EQ(StairsRailingGeometryUtils::sweepProfileAlongPath({info}, loops, &solid), ErrCode::ok);
    const XYZ across = asUnitOrZero({1, 1, 1});
    std::vector<double> cuts;
    for (const Face* face : solid.getFaces())
      if (const auto* plane = as<Plane>(face->getSurface()); plane && vecsAreParallel(plane->getNorm(), across))
        cuts.push_back(vecDot(plane->getOrigin(), across));
    ASSERT_EQ(cuts.size(), 2u);
    EXPECT_NEAR(cuts[0], cuts[1], 1e-6) << step;
  }
}

// No mitre closes a step that is higher than the rail, even where the rail is wider than that.
TEST_F(RailSolidTest, TheOutlinesInPlanPartAtACornerWhereTheSolidDoes) {
  useTopRail(document, RailSection::Flat, {.transitionType = RailTransitionOption::None});
  BaseRailing& railing = add(polyline({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}}));
  for (const auto& [step, numStretches] : {std::pair(0.1, 1), {0.14, 1}, {0.17, 2}, {0.5, 2}}) {
    railing.setRailCurveOverride(railing.getOverrideCurveElemId(1), RailingHeightCorrectionOption::Custom,
                                 RailingSlopeOption::ByHost, step);
    regenerate();
    EXPECT_EQ(symbolOf(topRailOf(railing)).getGRepLoops().count(), 2 * numStretches) << step;
  }
}

// The last pieces are too short for their mitres, so each is swept alone.
TEST_F(RailSolidTest, AnUprightPieceStandsSquareToItsRailInEveryDirection) {
  useTopRail(document, RailSection::Flat);
  const ElementId railId = add(polyline({{0, 0, 0}, {4, 0, 0}})).getTopRail();
  const auto boxOfPathTurnedBy = [&](double angle) {
    Trf turn;
    turn.setToRotation(zAxis, angle);
    OwnerArr<CurveLoop> loops;
    loops.append(owned(polyline({{0, 0, 0}, {4, 0, 0}, {4, 0, 1}, {4.1, 0, 1}, {0, 1, 1}})));
    loops[0]->transformLoop(turn);
    ContinuousRailSweepInfo info(&document, railId, false);
    Geometry solid;
    EXPECT_EQ(StairsRailingGeometryUtils::sweepProfileAlongPath({info}, loops, &solid), ErrCode::ok);
    turn.invert();
    const Outline box = solid.computeOwnOutline(turn);
    return show(box.getMin()) + show(box.getMax());
  };
  const std::string straight = boxOfPathTurnedBy(0);
  for (double angle : {0.3, 1.6, 2.5}) EXPECT_EQ(boxOfPathTurnedBy(angle), straight);
}

class RailsOverALanding : public testing::TestWithParam<FlightPlan::Turn> {};
INSTANTIATE_TEST_SUITE_P(, RailsOverALanding,
                         testing::Values(FlightPlan::Straight, FlightPlan::Left, FlightPlan::BackOnTheRight));

TEST_P(RailsOverALanding, RunUnbrokenWithEveryTransitionAndJoin) {
  const TopRailType::Values types[] = {{.startExtensionLength = 1,
                                        .endExtensionLength = 1,
                                        .beginningAttachment = Extension::Post,
                                        .endAttachment = Extension::Floor},
                                       {.transitionType = RailTransitionOption::Simple},
                                       {.filletRadius = 0.2, .defaultJoinType = rounded}};
  HouseWithRailings house({.turns = {GetParam()}, .height = 4});
  for (RailSection section : {RailSection::Round, RailSection::Flat})
    for (const TopRailType::Values& values : types) {
      SCOPED_TRACE(testing::Message() << static_cast<int>(section) << " " << &values - types);
      house.document.reportedFailures().clear();
      house.edit([&] { useTopRail(house.document, section, values); });
      for (const BaseRailing* railing : house.railings()) expectUnbroken(*railing, section);
    }
}

// One mitre there uses up the short piece that is left of the flight, or of the floor, and closes a small step.
TEST(RailsOverLandings, MayBeDrawnInPiecesThatMeetBesideTheLastRiser) {
  const struct {
    double beyond, raised = 0;
  } cases[] = {{-0.04}, {-0.03}, {-0.015}, {-0.003}, {0.015}, {0.03}, {0.04}, {0, -0.02}, {0, 0.02}, {0, 0.08}};
  for (const auto& [beyond, raised] : cases) {
    House house({.height = 3});
    house.scope->commit();
    house.edit([&] {
      useTopRail(house.document, RailSection::Flat);
      const double riser = house.run(0).getActualNumberOfTreads() * house.stairs().getActualTreadDepth();
      const CurveLoop path = polyline({{0, 1.4, 0}, {riser + beyond, 1.4, 0}, {riser + 3, 1.4, 0}});
      BaseRailing& railing =
          *BaseRailing::create(&house.document, &path, defaultRailingType(house.document), house.ground);
      railing.setHostId(house.stairsId);
      railing.setRailCurveOverride(railing.getOverrideCurveElemId(1), RailingHeightCorrectionOption::Custom,
                                   RailingSlopeOption::ByHost, raised);
    });
    SCOPED_TRACE(testing::Message() << beyond << " " << raised);
    expectUnbroken(*house.document.all<BaseRailing>()[0], RailSection::Flat);
    EXPECT_FALSE(ADocWarnings::get(&house.document));
  }
}

// Before a flight that is wider than the drawn landing it stands by itself.
TEST(RailsOverLandings, FilletsMayUseUpAnUprightPiece) {
  HouseWithRailings house({.turns = {FlightPlan::Straight}, .height = 4});
  TopRailType* type = nullptr;
  house.edit([&] { ASSERT_EQ(house.landing(0).convertToSketched(&house.document), ErrCode::ok); });
  house.edit([&] {
    house.run(1).setActualRunWidthForAPI(house.run(1).getActualRunWidth() + 0.4);
    type = &useTopRail(house.document, RailSection::Flat);
  });
  const OwnerArr<GCurve> path = topRailOf(*house.railings()[0]).getPath();
  const auto upright = std::ranges::find_if(path, [](const Owner<GCurve>& curve) { return isUprightLine(*curve); });
  ASSERT_NE(upright, path.end());
  house.edit([&] { type->setDefaultContinuousRailJoinType(rounded); });
  for (const double rest : {-2e-4, 0., 2e-4, 4e-4, 7e-4}) {
    SCOPED_TRACE(rest);
    house.edit([&] { type->setFilletRadius(((*upright)->approxLength() - rest) / 2); });
    for (const BaseRailing* railing : house.railings()) expectUnbroken(*railing, RailSection::Flat);
  }
}

TEST(RailsOverLandings, OutlinesCloseWhereAFilletIsHardlyLargerThanTheProfile) {
  HouseWithRailings house({.turns = {FlightPlan::BackOnTheRight}, .height = 4});
  house.edit(
      [&] { useTopRail(house.document, RailSection::Round, {.filletRadius = 0.16, .defaultJoinType = rounded}); });
  for (const BaseRailing* railing : house.railings()) expectUnbroken(*railing, RailSection::Round);
}

// The mitre there may use up the short level piece before it, or close a small step.
TEST(RailsOverLandings, OutlinesGoRoundTheCornerHoweverFarTheRailingIsMoved) {
  HouseWithRailings house({.turns = {FlightPlan::BackOnTheRight}, .height = 4});
  house.edit([&] { useTopRail(house.document, RailSection::Round); });
  for (const double inwards : {0., 0.05, 0.1, 0.2, 0.3, -0.05, -0.1}) {
    SCOPED_TRACE(inwards);
    for (BaseRailing* railing : house.railings()) {
      house.edit([&] {
        railing->setParameterValue(ElementId(RailingParameter::placementOffset), DoubleParameterValue(inwards));
      });
      expectUnbroken(*railing, RailSection::Round);
      EXPECT_EQ(symbolOf(topRailOf(*railing)).getGRepLoops().count(), 2);
    }
  }
}

TEST(RailsOverLandings, AFilletTooTightForTheProfileIsLeftOutWithAWarning) {
  HouseWithRailings house({.turns = {FlightPlan::Left}, .height = 4});
  const auto volumes = [&](double radius) {
    house.edit(
        [&] { useTopRail(house.document, RailSection::Flat, {.filletRadius = radius, .defaultJoinType = rounded}); });
    return std::pair(volumeOf(topRailOf(house.railing(0))), volumeOf(topRailOf(house.railing(1))));
  };
  const auto mitred = volumes(0);
  for (double radius : {0.03, 0.05, 0.1}) {
    house.document.reportedFailures().clear();
    EXPECT_EQ(volumes(radius), mitred);
    ASSERT_EQ(house.document.reportedFailures().size(), 2u);
    for (const auto& failure : house.document.reportedFailures())
      EXPECT_EQ(failure->getFailureDefinitionId(), AscendraFailures::RailProfileLowerThanFilletFailure);
  }
}

TEST(RailsOverLandings, AnExtensionDropsToTheFloorAndTheRailSurvivesSaving) {
  HouseWithRailings house({.turns = {FlightPlan::Left}, .height = 4});
  house.edit([&] {
    useTopRail(house.document, RailSection::Round, {.startExtensionLength = 1, .beginningAttachment = Extension::Floor})
        .setPlusOneTreadDepth(true);
  });
  const ContinuousRail& rail = topRailOf(house.railing(0));
  const XYZ foot = rail.getPath().front()->getEnd(0);
  EXPECT_NEAR(foot.x, -1 - house.stairs().getActualTreadDepth(), 1e-9);
  EXPECT_NEAR(foot.z, 0, 1e-9);
  const auto hit = StairsRailingGeometryUtils::hitHostGeometryByRay({0.4, 0, 9}, -zAxis, house.stairs());
  EXPECT_NEAR(hit.value_or(XYZ()).z, house.stairs().getActualRiserHeight(), 1e-9)
      << "over the stairs it would end on a tread";
  const auto loaded = ADocument::fromBytes(house.document.toBytes());
  EXPECT_NEAR(volumeOf(*loaded->get<ContinuousRail>(rail.getId())), volumeOf(rail), 1e-9);
}

// The upright piece of the inner gooseneck is as long as the middle radius.
TEST(OlderRailSolids, AFilletWithoutRoomInAGooseneckIsLeftOut) {
  for (double radius : {0.2, 0.25, 0.3, 0.5}) {
    OlderStairsSite site;
    useTopRail(site.document, RailSection::Square, {.filletRadius = radius, .defaultJoinType = rounded});
    site.sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
    site.sketch().run(GLine({3, 4, 0}, {0, 4, 0}));
    site.finish();
    ASSERT_EQ(site.document.all<BaseRailing>().count(), 2);
    for (const BaseRailing* railing : site.document.all<BaseRailing>()) expectUnbroken(*railing, RailSection::Square);
    EXPECT_EQ(site.transaction.commit(), TransactionStatus::Committed);
  }
}

TEST(OlderRailSolids, AreTheSameToEitherHandAndFromEitherEnd) {
  const auto findRails = [](double side, bool isReversed) {
    OlderStairsSite site;
    useTopRail(site.document, RailSection::Flat, {.transitionType = RailTransitionOption::None});
    site.sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
    site.sketch().run(GLine({3, 4 * side, 0}, {0, 4 * side, 0}));
    site.finish();
    std::set<std::string> rails;
    Trf mirror;
    mirror.y = mirror.y * side;
    for (BaseRailing* railing : site.document.all<BaseRailing>()) {
      if (isReversed) drawFromOtherEnd(*railing);
      site.regenerate();
      CurveLoop path = pathOf(topRailOf(*railing));
      path.transformLoop(mirror);
      rails.insert(show(path));
    }
    return rails;
  };
  const auto drawn = findRails(1, false);
  EXPECT_EQ(findRails(-1, false), drawn);
  EXPECT_EQ(findRails(1, true), drawn);
  EXPECT_EQ(findRails(-1, true), drawn);
}

TEST(OlderRailSolids, AnExtensionTooShortForItsMitresIsMadeInPiecesWithAWarning) {
  OlderStairsSite site;
  useTopRail(site.document, RailSection::Flat,
             {.startExtensionLength = 0.1,
              .endExtensionLength = 0.1,
              .beginningAttachment = Extension::Post,
              .endAttachment = Extension::Post});
  site.drawStraight();
  site.finish();
  EXPECT_EQ(site.transaction.commit(), TransactionStatus::Committed);
  ASSERT_EQ(site.document.all<BaseRailing>().count(), 2);
  for (const BaseRailing* railing : site.document.all<BaseRailing>())
    EXPECT_NEAR(volumeOf(topRailOf(*railing)) / areaOf(RailSection::Flat), topRailOf(*railing).getLength(), 0.1);
  const ADocWarnings* warnings = ADocWarnings::get(&site.document);
  ASSERT_TRUE(warnings);
  EXPECT_EQ(std::ranges::count_if(
                warnings->getKept().getAll(),
                [&](const Owner<PostedWarning>& warning) {
                  return warning->createBasicFailureMessage(&site.document, false)->getFailureDefinitionId() ==
                         AscendraFailures::ContinuousRailNotContinuous;
                }),
            2);
}

class ShapedRailTest : public ShapedRunsTest, public testing::WithParamInterface<RailSection> {
 protected:
  ShapedRailTest() { dropSupports(); }
  void expectUnbrokenRails(int version = 9) {
    const ElementId id = stairs->getId();
    scope->commit();
    document.reportedFailures().clear();
    edit([&] {
      useTopRail(document, GetParam(), {.startExtensionLength = 1, .endExtensionLength = 1});
      for (ElementId railing :
           BaseRailing::create(&document, id, defaultRailingType(document), RailingPlacementPosition::Treads))
        document.get<BaseRailing>(railing)->setBaseRailingVersion(version);
    });
    ASSERT_EQ(document.all<BaseRailing>().count(), 2);
    for (const BaseRailing* railing : document.all<BaseRailing>()) expectUnbroken(*railing, GetParam());
  }
};
INSTANTIATE_TEST_SUITE_P(, ShapedRailTest, testing::Values(RailSection::Round, RailSection::Flat));

TEST_P(ShapedRailTest, OnASpiral) {
  addSpiral(5, 2);
  expectUnbrokenRails();
}

TEST_P(ShapedRailTest, OnAClockwiseSpiralAndTheRunAfterIt) {
  const ElementId spiral = addSpiral(5, -1.5).getId(),
                  run = addRunAfter(*document.get<StairsRun>(spiral), 3, 3).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, spiral, run); });
  expectUnbrokenRails();
}

TEST_P(ShapedRailTest, OfAnOlderRailingOnAClockwiseSpiral) {
  const double rise = addSpiral(5, -1.5).getRunHeight();
  expectUnbrokenRails(8);
  const OwnerArr<GCurve> path = topRailOf(*document.all<BaseRailing>().front()).getPath();
  ASSERT_EQ(path.count(), 3);
  EXPECT_EQ(path[1]->curveType(), CurveType::CylindricalHelix);
  EXPECT_NEAR(path[1]->getEnd(1).z, rise + 3, 1e-6);
}

TEST_P(ShapedRailTest, OnAWinder) {
  addWinder(14, 2, true);
  expectUnbrokenRails();
}

// At its corners one slope passes straight into another.
TEST_P(ShapedRailTest, OnAWinderIsTheSameFromEitherEnd) {
  addWinder(14, 2, true);
  expectUnbrokenRails();
  for (const double offset : {0.08, -0.08, 0.05}) {
    edit([&] { document.get<TopRailType>(topRailOf(*document.all<BaseRailing>()[0]).getTypeId())->setOffset(offset); });
    for (BaseRailing* railing : document.all<BaseRailing>()) {
      const std::string drawn = show(pathOf(topRailOf(*railing)));
      edit([&] { drawFromOtherEnd(*railing); });
      EXPECT_EQ(show(pathOf(topRailOf(*railing))), drawn);
    }
  }
}

TEST_P(ShapedRailTest, OnASketchedRun) {
  addSketched(RunSketch::flared(5));
  expectUnbrokenRails();
}

}  // namespace
