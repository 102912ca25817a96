#include "RailingPieces.h"

// Railings that were drawn on a stairs, or left its path, stay on their flight, landing or floor.

namespace {

class DrawnRailings : public RailingPieces {
 protected:
  void move(ElementId railing, const XYZ& by) {
    change([&] { EXPECT_EQ(transformElements(document, {railing}, Trf{.origin = by}), ErrCode::ok); });
  }
};

class DrawnRailingsOnPlans : public DrawnRailings, public testing::WithParamInterface<Plan> {};

// By little and by much, while a flight gets narrower and wide again.
TEST_P(DrawnRailingsOnPlans, ComeBackToTheirFlightsFromDetours) {
  build(GetParam());
  for (const BaseRailing* railing : document.all<BaseRailing>()) move(railing->getId(), {1e-4, 0, 0});
  for (const ElementId run : stairs->getStairsRuns())
    for (const ElementId host : {run, stairs->getId()}) {
      if (!document.get<StairsRun>(run)->isStraightRun()) continue;
      change([&] {
        const GLine line = lineOf(*document.get<StairsRun>(run));
        const CurveLoop drawn = polyline({atHeight(line.getEnd(0), 0), atHeight(line.getEnd(1), 0)});
        BaseRailing::create(&document, &drawn, defaultRailingType(document), stairs->getBaseLevelId())->setHostId(host);
      });
    }
  StairsRun& first = *document.get<StairsRun>(stairs->getStairsRuns()[0]);
  const std::vector<XYZ> detours[] = {{{0.3, 0.2, 0}},           {{3, 0, 0}},  {{0, 3, 0}, {0.3, 0, 0}},
                                      {{0, -1, 0}, {0, -30, 0}}, {{-2, 3, 0}}, {{0.3, 0, 0}, {0.3, 0, 0}, {4, 1, 0}}};
  for (const BaseRailing* railing : document.all<BaseRailing>())
    for (const std::vector<XYZ>& detour : detours) {
      const ElementId id = railing->getId();
      const std::string before = showRail(id);
      for (const XYZ& by : detour) move(id, by);
      change([&] { first.setActualRunWidth(2.8); });
      for (const XYZ& by : detour | std::views::reverse) move(id, -by);
      change([&] { first.setActualRunWidth(3); });
      EXPECT_EQ(showRail(id), before) << show(detour.front());
    }
}

// They left the path of the stairs in a sketch, too, and lie beside it since.
TEST_P(DrawnRailingsOnPlans, AreAsTheyWereAfterASketchEditThatChangesNothing) {
  build(GetParam());
  const auto editSketch = [&](ElementId railing, const std::function<void(Sketch&)>& work) {
    change([&] {
      Sketch& sketch = *document.get<BaseRailing>(railing)->getSketch();
      sketch.startEditing();
      work(sketch);
      EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
    });
  };
  for (const BaseRailing* railing : document.all<BaseRailing>())
    editSketch(railing->getId(), [](Sketch& sketch) {
      CurveElem& first = *sketch.getCurveElem(sketch.getAllElements().front());
      CDUtil::setCurveEndParam(first, 0, first.getGeomCurve()->getEndParam(0) + 0.1);
    });
  for (const double width : {2.8, 2.5}) {
    for (const ElementId run : stairs->getStairsRuns())
      change([&] { document.get<StairsRun>(run)->setActualRunWidth(width); });
    for (const BaseRailing* railing : document.all<BaseRailing>()) {
      const std::string before = showRail(railing->getId());
      editSketch(railing->getId(), [](Sketch&) {});
      EXPECT_EQ(showRail(railing->getId()), before) << width;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Plans, DrawnRailingsOnPlans, testing::Values(Plan::Stacked, Plan::SquareSpiral, Plan::Spiral));

// It lies along the first riser, and on a tread while those are deeper.
TEST_F(DrawnRailings, ComeBackWithALineThatWasAddedAcrossTheFootOfTheirFlight) {
  build(Plan::Stacked);
  BaseRailing* railing = nullptr;
  change([&] {
    const CurveLoop drawn = polyline({{5, 4, 0}, {1, 4, 0}});
    railing = BaseRailing::create(&document, &drawn, defaultRailingType(document), stairs->getBaseLevelId());
    railing->setHostId(stairs->getStairsRuns()[1]);
  });
  const auto editSketch = [&](const std::function<void(Sketch&)>& work) {
    change([&] {
      railing->getSketch()->startEditing();
      work(*railing->getSketch());
      EXPECT_EQ(railing->getSketch()->finishEditing(), ErrCode::ok);
    });
  };
  editSketch([](Sketch& sketch) { sketch.drawCurve(makeOwner<GLine>(XYZ(5, 2, 0), XYZ(5, 4, 0))); });
  const std::string before = showRail(railing->getId());
  const double depth = stairs->getActualTreadDepth();
  change([&] { stairs->setActualTreadDepth(depth * 1.1); });
  editSketch([](Sketch&) {});
  change([&] { stairs->setActualTreadDepth(depth); });
  EXPECT_EQ(showRail(railing->getId()), before);
}

// One climbs beside a flight that gets narrower, and goes on to the landing. The other stands on the floor.
TEST_F(DrawnRailings, StayAtTheirHeightsWhenTheyAreEditedBesideAFlight) {
  build(Plan::BackAgain);
  const ElementId climbing = draw(polyline({{-2, 1.4, 0}, {10, 1.4, 0}})),
                  standing = draw(polyline({{0, 5.6, 0}, {9, 5.6, 0}}));
  const std::vector<double> climb{3, 3, 3, 8, 8, 8}, floor{3, 3};
  for (const double width : {3.6, 2.7}) {
    change([&] {
      for (const ElementId run : stairs->getStairsRuns()) document.get<StairsRun>(run)->setActualRunWidth(width);
    });
    for (const ElementId id : {climbing, standing})
      change([&] {
        Sketch& sketch = *document.get<BaseRailing>(id)->getSketch();
        sketch.startEditing();
        EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
      });
    expectHeights(railOf(climbing), climb);
    expectHeights(railOf(standing), floor);
  }
  change([&] {
    const CurveLoop longer = polyline({{-2, 1.4, 0}, {10.4, 1.4, 0}});
    document.get<BaseRailing>(climbing)->setPath(&longer);
  });
  expectHeights(railOf(climbing), climb);
}

// As it climbed before the corner at the landing was dragged off the side of the flight.
TEST_F(DrawnRailings, ClimbBesideAFlightAlsoALittleAskew) {
  build(Plan::BackAgain);
  for (const double aside : {0.04, -0.04, 0.2, -0.2}) {
    const ElementId id = draw(polyline({{-2, 1.5, 0}, {10, 1.5, 0}}));
    change([&] {
      const CurveLoop dragged = polyline({{-2, 1.5, 0}, {10, 1.5 + aside, 0}});
      document.get<BaseRailing>(id)->setPath(&dragged);
    });
    expectHeights(railOf(id), {3, 3, 3, 8, 8, 8});
  }
}

// The other flight lies within reach.
TEST_F(DrawnRailings, GoWhereTheyAreDrawnAnew) {
  build(Plan::NarrowWell);
  const CurveLoop lines[] = {polyline({{0, -1.5, 0}, {0, 1.5, 0}}), polyline({{0, 1.5, 0}, {3, 1.5, 0}}),
                             polyline({{7, 1.5, 0}, {9, 1.5, 0}}), polyline({{9, 2, 0}, {0, 2, 0}})};
  for (const CurveLoop& to : lines) {
    const std::string expected = showRail(draw(to));
    for (const CurveLoop& from : lines) {
      const ElementId id = draw(from);
      change([&] { document.get<BaseRailing>(id)->setPath(&to); });
      EXPECT_EQ(showRail(id), expected) << "from " << show(from);
    }
  }
}

TEST_F(DrawnRailings, GoUpALongFlightWhereTheyAreDrawnAnew) {
  build(Plan::Straight);
  const CurveLoop atFoot = polyline({{0, -1.5, 0}, {0, 1.5, 0}}), above = polyline({{11, 1.5, 0}, {19, 1.5, 0}});
  const ElementId id = draw(atFoot);
  change([&] { document.get<BaseRailing>(id)->setPath(&above); });
  EXPECT_EQ(showRail(id), showRail(draw(above)));
}

// The upper one lies beside one of its lines, too.
TEST_F(DrawnRailings, GoUpAndBackDownOneFlight) {
  build(Plan::NarrowWell);
  const OwnerArr<GCurve> rail = railOf(draw(polyline({{0, -1.4, 0}, {9.5, -1.4, 0}, {9.5, 1.4, 0}, {0, 1.4, 0}})));
  for (const int end : {0, 1}) EXPECT_NEAR((end ? rail.back() : rail.front())->getEnd(end).z, 3.5, 0.01);
  for (const double height : findHeights(rail)) EXPECT_LT(height, 8.01);
}

// The lowest one lies there, too.
TEST_F(DrawnRailings, StayOnTheHighestFlightWhenTheyGetShorterFromBelow) {
  build(Plan::Stacked);
  const std::vector<XYZ> corners{{0, -1.4, 0},   {6.5, -1.4, 0},  {6.5, 4.4, 0}, {5, 4.4, 0},
                                 {-1.5, 4.4, 0}, {-1.5, -1.2, 0}, {0, -1.2, 0},  {5, -1.2, 0}};
  const ElementId id = draw(polyline(corners));
  for (const int first : {3, 6}) {
    const CurveLoop rest = polyline({corners.begin() + first, corners.end()});
    change([&] { document.get<BaseRailing>(id)->setPath(&rest); });
    EXPECT_NEAR(railOf(id).back()->getEnd(1).z, 12, 0.01) << first;
  }
}

// The lower landing reaches farther, and lies under more of the line then.
TEST_F(DrawnRailings, StayOnTheirStoreyWhenACornerIsDragged) {
  dropSupports();
  addFlights(
      {{{0, 0, 0}, {7, 0, 0}}, {{7, 6, 4}, {-1, 6, 4}}, {{-1, 0, 8.5}, {6, 0, 8.5}}, {{6, 6, 12.5}, {-1, 6, 12.5}}});
  scope->commit();
  const CurveLoop line = polyline({{6, 7.5, 0}, {9, 7.5, 0}, {9, -1.5, 0}, {6, -1.5, 0}}),
                  dragged = polyline({{6, 7.5, 0}, {9.3, 7.7, 0}, {9, -1.5, 0}, {6, -1.5, 0}});
  const ElementId id = draw(line, document.all<StairsLanding>()[2]->getId());
  for (const CurveLoop* path : {&dragged, &line}) {
    change([&] { document.get<BaseRailing>(id)->setPath(path); });
    for (const double height : findHeights(railOf(id))) EXPECT_NEAR(height, 15.5, 1e-6);
  }
}

TEST_F(DrawnRailings, StayBesideTheirLandingAboveALargerOne) {
  dropSupports();
  addFlights({{{0, 0, 0}, {5, 0, 0}}, {{5, 6, 3}, {0, 6, 3}}, {{0, 0, 6}, {3, 0, 6}}, {{3, 6, 8}, {0, 6, 8}}});
  scope->commit();
  const ElementId id = draw(polyline({{6, 7, 0}, {6, -1, 0}}), document.all<StairsLanding>()[2]->getId());
  move(id, {0.5, 0, 0});
  expectHeights(railOf(id), {11, 11});
}

TEST_F(DrawnRailings, LieOnTheLandingUnderThem) {
  dropSupports();
  addFlights({{{0, 0, 0}, {2, 0, 0}}, {{3.5, 1.5, 1.5}, {3.5, 11.5, 1.5}}, {{2, 13, 7}, {-3, 13, 7}}});
  scope->commit();
  const ElementId id = draw(polyline({{4.9, -1.4, 0}, {4.9, 1.4, 0}}));
  const XYZ toNextLanding{0, 13, 0};
  crs::Map<ElementId, ElementId> copies;
  change([&] { EXPECT_EQ(pasteElements(&document, {id}, Trf{.origin = toNextLanding}, copies), ErrCode::ok); });
  expectHeights(railOf(copies[id]), {10, 10});
  move(id, toNextLanding);
  expectHeights(railOf(id), {10, 10});
  document.undo();
  lengthenFirstFlight(7);
  expectHeights(railOf(id), {8, 8});
}

// A higher storey leaves its flights as they are.
TEST_F(DrawnRailings, StayOnTheirLandingInAHigherStorey) {
  build(Plan::SquareSpiral);
  const ElementId id =
      draw(polyline({{0, 2.5, 0}, {0, -1.4, 0}, {-3, -1.4, 0}, {-3, 1, 0}}), document.all<StairsLanding>()[2]->getId());
  const std::string before = showRail(id);
  change([&] { document.get<Level>(stairs->getTopLevelId())->setElevation(11.5); });
  EXPECT_EQ(showRail(id), before);
}

// The middle of the next flight lies at the former height of the landing then.
TEST_F(DrawnRailings, GoDownWithTheirLandingBesideAFlight) {
  dropSupports();
  addFlights({{{0, 0, 0}, {2, 0, 0}}, {{2, 4, 1.5}, {-14, 4, 1.5}}});
  scope->commit();
  const ElementId id = draw(polyline({{1, 1.9, 0}, {4.9, 1.9, 0}, {4.9, -1.5, 0}, {2.5, -1.5, 0}}));
  lengthenFirstFlight(-1);
  for (const double height : findHeights(railOf(id))) EXPECT_NEAR(height, 4, 1e-6);
}

// The first riser of the next flight lies at the former height of the landing then.
TEST_F(DrawnRailings, GoDownWithTheirLandingBeforeAFlight) {
  dropSupports();
  addFlights({{{0, 0, 0}, {8, 0, 0}}, {{9.5, 1.5, 4.5}, {9.5, 11.5, 4.5}}});
  scope->commit();
  const ElementId id = draw(polyline({{8, 1.2, 0}, {11, 1.2, 0}}));
  lengthenFirstFlight(-1);
  expectHeights(railOf(id), {7, 7});
}

TEST_F(DrawnRailings, LieOnTheFlightOnWhichTheyAreSetAfterAnother) {
  dropSupports();
  addFlights({{{0, 0, 0}, {4, 0, 0}}, {{4, 4, 2.5}, {0, 4, 2.5}}, {{0, 0, 5}, {4, 0, 5}}});
  scope->commit();
  const ElementIdSet runs = stairs->getStairsRuns();
  const CurveLoop line = polyline({{0, -1.5, 0}, {4, -1.5, 0}});
  const ElementId id = draw(line, runs[0]);
  for (const ElementId host : {invalidElementId, runs[2]})
    change([&] { document.get<BaseRailing>(id)->setHostId(host); });
  EXPECT_EQ(showRail(id), showRail(draw(line, runs[2])));
}

// The first flight comes to lie at their former heights, under the one line and beside the other.
TEST_F(DrawnRailings, GoUpWithTheirFlight) {
  build(Plan::Stacked);
  const std::pair<CurveLoop, ElementId> railings[] = {
      {polyline({{0, -1.5, 0}, {5, -1.5, 0}}), stairs->getStairsRuns()[2]},
      {polyline({{4.6, 1.65, 0}, {1.1, 1.65, 0}}), stairs->getId()}};
  for (const auto& [line, host] : railings) {
    const ElementId id = draw(line, host);
    std::vector<double> heights = findHeights(railOf(id));
    for (double& height : heights) height += 4;
    lengthenFirstFlight(8);
    expectHeights(railOf(id), heights);
    document.undo();
  }
}

// Above a flight that came to lie there, and with other risers.
TEST_F(DrawnRailings, StayOnTheUpperFloor) {
  build(Plan::BackAgain);
  const ElementId id = draw(polyline({{-0.5, 5.5, 0}, {-0.5, -1.5, 0}}), stairs->getStairsRuns()[1]);
  lengthenFirstFlight(3);
  expectHeights(railOf(id), {13, 13});
  change([&] { stairs->setDesiredNumberOfRisers(22); });
  const double top = document.get<StairsRun>(stairs->getStairsRuns()[1])->getTopElevation();
  expectHeights(railOf(id), {top + 3, top + 3});
}

// The flight above begins at the height at which theirs ends, and then lies under them or nearer to them.
TEST_F(DrawnRailings, StayOnTheirFlightWhenTheyAreMovedTowardsTheNextOne) {
  build(Plan::Stacked);
  const ElementId id = draw(polyline({{0, 1.4, 0}, {5, 1.4, 0}}), stairs->getStairsRuns()[0]);
  move(id, {0.3, 0.2, 0});
  const OwnerArr<GCurve> rail = railOf(id);
  EXPECT_NEAR(rail.front()->getEnd(0).z, 3.65, 0.01);
  EXPECT_NEAR(rail.back()->getEnd(1).z, 6, 0.01);
}

// Their former flight is still within reach.
TEST_F(DrawnRailings, ClimbTheNearerFlightWhenTheyAreDrawnAnewBetweenTwo) {
  build(Plan::NarrowWell);
  const ElementId id = draw(polyline({{0, 1.4, 0}, {9, 1.4, 0}}));
  const CurveLoop besideUpper = polyline({{0, 2, 0}, {9, 2, 0}});
  change([&] { document.get<BaseRailing>(id)->setPath(&besideUpper); });
  const OwnerArr<GCurve> rail = railOf(id);
  EXPECT_NEAR(rail.front()->getEnd(0).z, 8.5, 0.01);
  EXPECT_NEAR(rail.back()->getEnd(1).z, 13, 0.01);
}

// The line begins a hand's breadth above the lower landing.
TEST_F(DrawnRailings, NewOnesLieOnALongFlightWhereTheyOnlyTouchWhatIsUnderIt) {
  dropSupports();
  addFlights({{{0, 0, 0}, {5, 0, 0}}, {{5, 4, 3}, {0, 4, 3}}, {{0, 0, 6}, {13, 0, 6}}});
  scope->commit();
  const OwnerArr<GCurve> rail = railOf(draw(polyline({{7.7, 1.4, 0}, {13, 1.4, 0}})));
  EXPECT_GT(rail.front()->getEnd(0).z, 12);
}

// Nothing else lies under them. A host that is given again is no change.
TEST_F(DrawnRailings, StayOnTheirStoreyWhenTheirFlightGoes) {
  build(Plan::BackAgain);
  const ElementId upper = stairs->getStairsRuns()[1], id = draw(polyline({{9, 4, 0}, {0, 4, 0}}), upper);
  change([&] { document.get<BaseRailing>(id)->setHostId(upper); });
  StairsEditScope again(&document, "again");
  again.start(stairs->getId());
  change([&] { document.deleteElementAndChildren(upper); });
  EXPECT_EQ(again.commit(), ErrCode::ok);
  expectHeights(railOf(id), {8, 8});
}

class NudgedRailings : public RailingPieces, public testing::WithParamInterface<std::pair<Plan, double>> {};

// Then a landing or the next turn lies above the whole line, which is drawn at the foot of the lowest flight.
TEST_P(NudgedRailings, StayOnTheirStorey) {
  const auto& [plan, aside] = GetParam();
  build(plan);
  const auto& run = *document.get<StairsRun>(stairs->getStairsRuns()[0]);
  const auto risers = riserEndsOf(run);
  const XYZ foot = risers.front()[0], middle = risers[(risers.size() - 1) / 2][0];
  const ElementId id = draw(polyline({atHeight(foot, 0), atHeight(middle, 0)}), run.getId());
  change([&, aside = aside] {
    EXPECT_EQ(transformElements(document, {id}, Trf{.origin = {-aside, 0, 0}}), ErrCode::ok);
  });
  for (const XYZ& end : railOf(id).front()->getEnds()) EXPECT_NEAR(end.z, 3, 1e-6);
}

INSTANTIATE_TEST_SUITE_P(Plans, NudgedRailings,
                         testing::Values(std::pair(Plan::SquareSpiral, 1.), std::pair(Plan::Spiral, 0.3)));

// The path between flights without a well comes back along itself, where it fits either way.
TEST_F(DrawnRailings, StayOnTheirFlightWhenThatIsDrawnAgain) {
  build(Plan::Stacked);
  change([&] {
    for (BaseRailing* railing : document.all<BaseRailing>())
      railing->setRailCurveOverride(railing->getOverrideCurveElemId(0), RailingHeightCorrectionOption::Custom,
                                    RailingSlopeOption::ByHost, 0.5);
  });
  const ElementIdSet runs = stairs->getStairsRuns();
  for (const ElementId run : runs)
    change([&] {
      const GLine line = lineOf(*document.get<StairsRun>(run));
      const CurveLoop drawn = polyline({atHeight(line.getEnd(0), 0), atHeight(line.getEnd(1), 0)});
      BaseRailing::create(&document, &drawn, defaultRailingType(document), stairs->getBaseLevelId())->setHostId(run);
    });
  const auto showRails = [&] {
    std::multiset<std::string> rails;
    for (const Owner<GCurve>& curve : allRails()) rails.insert(show(curve->evaluate(0.5, true)));
    return rails;
  };
  const std::multiset<std::string> before = showRails();
  for (const ElementId run : runs) {
    drawAgain(run);
    EXPECT_EQ(showRails(), before);
    document.undo();
  }
}

TEST_F(DrawnRailings, BelongToTheFlightThatWasDrawnInPlaceOfTheirs) {
  build(Plan::Stacked);
  const ElementId lowest = stairs->getStairsRuns()[0], highest = stairs->getStairsRuns()[2];
  ElementId drawn;
  change([&] {
    const CurveLoop line = polyline({{0, 0, 0}, {5, 0, 0}});
    BaseRailing* railing =
        BaseRailing::create(&document, &line, defaultRailingType(document), stairs->getBaseLevelId());
    railing->setHostId(lowest);
    drawn = railing->getId();
  });
  const std::string before = showRail(drawn);
  drawAgain(lowest);
  const ElementId id = stairs->getId();
  StairsEditScope again(&document, "again");
  again.start(id);
  change([&] { document.get<StairsRun>(highest)->flip(); });
  EXPECT_EQ(again.commit(), ErrCode::ok);
  EXPECT_EQ(showRail(drawn), before);
}

// Also when it begins before the first riser, where the landing of the next storey carries more of it.
TEST_F(DrawnRailings, NewOnesLieOnTheLowestFlightUnderThem) {
  build(Plan::Stacked);
  for (const double from : {0., -0.5, -1.5, -2.5})
    for (const double to : {3., 5., 5.5, 7.5}) {
      const OwnerArr<GCurve> rail = railOf(draw(polyline({{from, -1.5, 0}, {to, -1.5, 0}})));
      EXPECT_LT(rail.front()->getEnd(0).z, 4) << from << " " << to;
      EXPECT_LT(rail.back()->getEnd(1).z, 7) << from << " " << to;
    }
}

}  // namespace
