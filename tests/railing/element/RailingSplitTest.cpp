#include "Velkin/SplitHelper.h"
#include "fixtures/OlderStairs.h"
#include "fixtures/Railings.h"
#include "fixtures/ShapedRuns.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/ContinuousRailType.h"
#include "stairs/multistory/MultistoryStairs.h"

namespace {

using RailingSplitTest = FreeRailingTest;

TEST_F(RailingSplitTest, CutsACurveOrAtAJoint) {
  struct Case {
    XYZ pick;
    const char *first, *second;
  };
  const Case cases[] = {
      {{4, 1, 13}, "(0,0,0)-(4,0,0)-(4,1,0)", "(4,1,0)-(4,3,0)-(0,3,0)"},
      {{1, 0.1, 13}, "(0,0,0)-(1,0,0)", "(1,0,0)-(4,0,0)-(4,3,0)-(0,3,0)"},
      {{4, 2.9, 13}, "(0,0,0)-(4,0,0)-(4,3,0)", "(4,3,0)-(0,3,0)"},
      {{4, 0.1, 13}, "(0,0,0)-(4,0,0)", "(4,0,0)-(4,3,0)-(0,3,0)"},
      {{4, 0.02, 13}, "(0,0,0)-(4,0,0)", "(4,0,0)-(4,3,0)-(0,3,0)"},
      {{4, 0, 13}, "(0,0,0)-(4,0,0)", "(4,0,0)-(4,3,0)-(0,3,0)"},
      {{4, 3, 10}, "(0,0,0)-(4,0,0)-(4,3,0)", "(4,3,0)-(0,3,0)"},
  };
  for (const Case& one : cases) {
    BaseRailing& railing = add(polyline({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 3, 0}}));
    ElementId rest;
    ASSERT_EQ(splitElement(railing, {one.pick, {}, 0.05}, &rest), ErrCode::ok);
    EXPECT_EQ(showPath(railing), one.first);
    EXPECT_EQ(showPath(*document.get<BaseRailing>(rest)), one.second);
  }
  BaseRailing& railing = add(polyline({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 3, 0}}));
  for (const XYZ& end : {XYZ(0, 0, 13), XYZ(0, 3, 13)}) EXPECT_EQ(splitElement(railing, {end}), ErrCode::badArgument);
}

TEST_F(RailingSplitTest, LeavesAGapUpToASecondPick) {
  const struct {
    XYZ from, to;
    const char *first, *second;
  } cases[] = {{{3, 0, 13}, {5, 0, 13}, "(0,0,0)-(3,0,0)", "(5,0,0)-(9,0,0)-(9,3,0)"},
               {{5, 0, 13}, {4.9, 0, 13}, "(0,0,0)-(4.9,0,0)", "(5,0,0)-(9,0,0)-(9,3,0)"},
               {{9, 2, 13}, {3, 0, 13}, "(0,0,0)-(3,0,0)", "(9,2,0)-(9,3,0)"},
               {{9, 0, 13}, {9, 2, 13}, "(0,0,0)-(9,0,0)", "(9,2,0)-(9,3,0)"},
               {{8, 0, 13}, {9, 0.1, 13}, "(0,0,0)-(8,0,0)", "(9,0,0)-(9,3,0)"}};
  for (const auto& [from, to, first, second] : cases) {
    BaseRailing& railing = add(polyline({{0, 0, 0}, {9, 0, 0}, {9, 3, 0}}));
    ElementId rest;
    ASSERT_EQ(splitElement(railing, {from, to}, &rest), ErrCode::ok);
    EXPECT_EQ(showPath(railing), first);
    EXPECT_EQ(showPath(*document.get<BaseRailing>(rest)), second);
  }
  BaseRailing& railing = add(polyline({{0, 0, 0}, {9, 0, 0}, {9, 3, 0}}));
  EXPECT_EQ(splitElement(railing, {{3, 0, 13}, XYZ(9, 2.9, 13)}), ErrCode::ok);
  EXPECT_EQ(splitElement(railing, {{2, 0, 13}, XYZ(3, 0, 13)}), ErrCode::badArgument) << "nothing is left behind it";
  BaseRailing& corner = add(polyline({{0, 0, 0}, {9, 0, 0}, {9, 3, 0}}));
  for (const auto& [inside, end] : {std::pair(XYZ(3, 0, 13), XYZ(9, 3, 13)), {XYZ(9, 2, 13), XYZ(0, 0, 13)}}) {
    EXPECT_EQ(splitElement(corner, {inside, end}), ErrCode::badArgument) << show(end);
    EXPECT_EQ(splitElement(corner, {end, inside}), ErrCode::badArgument) << show(end);
  }

  BaseRailing& ring = add(closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}}));
  EXPECT_EQ(splitElement(ring, {{0, 1, 13}, XYZ(1, 0, 13)}), ErrCode::badArgument) << "one piece would be left";
  ASSERT_EQ(splitElement(ring, {{4, 1, 13}, XYZ(3, 0, 13)}), ErrCode::ok);
  EXPECT_EQ(showPath(ring), "(0,0,0)-(3,0,0)");
}

TEST_F(RailingSplitTest, BothPiecesKeepTheirOverridesAndTheirSide) {
  BaseRailing& railing = add(polyline({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 3, 0}}));
  railing.flip();
  railing.setRailCurveOverride(railing.getOverrideCurveElemId(1), RailingHeightCorrectionOption::Custom,
                               RailingSlopeOption::Flat, 0.5);
  railing.setRailCurveConnectionOverride(railing.getOverrideCurveElemId(1), railing.getOverrideCurveElemId(2),
                                         RailingPathCurveJoinOption::NoConnector);
  ElementId id;
  ASSERT_EQ(splitElement(railing, {{4, 1, 13}}, &id), ErrCode::ok);
  const BaseRailing& rest = *document.get<BaseRailing>(id);
  const auto heightsOf = [](const BaseRailing& piece) {
    Arr<double> heights(2);
    RailingHeightCorrectionOption::Enum heightType;
    RailingSlopeOption::Enum slopeType;
    for (int i : {0, 1}) piece.getRailCurveOverride(piece.getOverrideCurveElemId(i), heightType, slopeType, heights[i]);
    return heights;
  };
  EXPECT_EQ(heightsOf(railing), (Arr<double>{0, 0.5}));
  EXPECT_EQ(heightsOf(rest), (Arr<double>{0.5, 0}));
  EXPECT_EQ(rest.findRailCurveConnectionOverride(rest.getOverrideCurveElemId(0), rest.getOverrideCurveElemId(1)), 0);
  EXPECT_TRUE(rest.isFlipped());
}

TEST_F(RailingSplitTest, ARefusalChangesNothing) {
  BaseRailing& railing = add(polyline({{0, 0, 0}, {4, 0, 0}}));
  const std::string before = storedForm(document);
  EXPECT_EQ(splitElement(railing, {{0.1, 0, 13}}), ErrCode::badArgument);
  EXPECT_EQ(storedForm(document), before);
  railing.setLocked_(true);
  EXPECT_EQ(splitElement(railing, {{2, 0, 13}}), ErrCode::badArgument);
}

TEST(RailingSplit, GoesThroughARailUnlessOneHasAnExtension) {
  HouseWithRailings house({.height = 3});
  const auto topRailOf = [&](int i) { return house.document.get<ContinuousRail>(house.railing(i).getTopRail()); };
  const auto splitTopRail = [&](int i) {
    return splitElement(*topRailOf(i), {topRailOf(i)->getPath()[0]->evaluate(0.5, true)});
  };
  const OwnerArr<GCurve> whole = topRailOf(0)->getPath();
  house.edit([&] { EXPECT_EQ(splitTopRail(0), ErrCode::ok); });
  ASSERT_EQ(house.railings().count(), 3);
  const XYZ middle = whole[0]->evaluate(0.5, true);
  EXPECT_EQ(show(topRailOf(0)->getPath()[0]->getEnd(0)), show(whole[0]->getEnd(0)));
  EXPECT_EQ(show(topRailOf(0)->getPath().back()->getEnd(1)), show(middle));
  EXPECT_EQ(show(topRailOf(2)->getPath()[0]->getEnd(0)), show(middle));
  EXPECT_EQ(show(topRailOf(2)->getPath().back()->getEnd(1)), show(whole[0]->getEnd(1)));
  EXPECT_EQ(findFaults(house.document), "");

  house.edit([&] { topRailOf(1)->getTypeFW()->setEndExtensionLength(1); });
  house.edit([&] { EXPECT_EQ(splitTopRail(1), ErrCode::failed); });
  EXPECT_EQ(house.railings().count(), 3);
}

TEST(RailingSplit, BothPiecesClimbAsTheWholeDid) {
  HouseWithRailings house;
  const auto topOf = [&](const BaseRailing& railing) { return railing.getOutline(true); };
  for (const int side : {0, 1}) {
    BaseRailing& railing = house.railing(side);
    const Outline whole = topOf(railing);
    const OwnerArr<GCurve> path = railing.getPath();
    ElementId id;
    house.edit(
        [&] { EXPECT_EQ(splitElement(railing, {atHeight(path[0]->evaluate(0.25, true), 9)}, &id), ErrCode::ok); });
    const Outline first = topOf(railing), second = topOf(*house.document.get<BaseRailing>(id));
    EXPECT_NEAR(std::max(first.getMax().z, second.getMax().z), whole.getMax().z, 1e-6);
    EXPECT_NEAR(std::min(first.getMin().z, second.getMin().z), whole.getMin().z, 1e-6);
    EXPECT_NEAR(std::min(first.getMax().z, second.getMax().z), std::max(first.getMin().z, second.getMin().z), 0.3);
  }
}

// Cuts the top rail there, and undoes it.
void expectPiecesWhereTheWholeWas(ADocument& document, BaseRailing& railing, int curve, double share) {
  const auto railOf = [&](const BaseRailing& piece) { return document.get<ContinuousRail>(piece.getTopRail()); };
  const OwnerArr<GCurve> whole = railOf(railing)->getPath();
  const XYZ pick = whole[curve]->evaluate(share, true);
  ElementId rest;
  Transaction cut(&document, "split");
  EXPECT_EQ(splitElement(*railOf(railing), {pick}, &rest), ErrCode::ok);
  ASSERT_EQ(cut.commit(), TransactionStatus::Committed);
  const OwnerArr<GCurve> lower = railOf(railing)->getPath(),
                         upper = railOf(*document.get<BaseRailing>(rest))->getPath();
  EXPECT_EQ(show(lower.front()->getEnd(0)), show(whole.front()->getEnd(0)));
  EXPECT_EQ(show(lower.back()->getEnd(1)), show(pick));
  EXPECT_EQ(show(upper.front()->getEnd(0)), show(pick));
  EXPECT_EQ(show(upper.back()->getEnd(1)), show(whole.back()->getEnd(1)));
  document.undo();
}

class RailingSplitOnSpiral : public ShapedRunsTest {};

TEST_F(RailingSplitOnSpiral, EachPieceStaysOnItsTurn) {
  addSpiral(2.5, -9.4);
  dropSupports();
  const ElementId id = stairs->getId();
  scope->commit();
  edit([&] { BaseRailing::create(&document, id, defaultRailingType(document), RailingPlacementPosition::Treads); });
  constexpr double besideRiser = 0.357;
  for (const int side : {0, 1})
    for (const auto& [curve, share] : {std::pair(0, 0.1), {0, besideRiser}, {1, 0.8}}) {
      BaseRailing& railing = *document.all<BaseRailing>()[side];
      ASSERT_EQ(document.get<ContinuousRail>(railing.getTopRail())->getPath().count(), 2);
      expectPiecesWhereTheWholeWas(document, railing, curve, share);
    }
}

TEST_F(RailingSplitOnSpiral, APickFromAboveIsMeantForTheUpperTurn) {
  addSpiral(2.5, 9.4);
  dropSupports();
  const ElementId id = stairs->getId();
  scope->commit();
  edit([&] { BaseRailing::create(&document, id, defaultRailingType(document), RailingPlacementPosition::Treads); });
  for (BaseRailing* railing : document.all<BaseRailing>())
    for (const double share : {0.1, 0.3, 0.5, 0.7, 0.9}) {
      SCOPED_TRACE(share);
      const OwnerArr<GCurve> whole = document.get<ContinuousRail>(railing->getTopRail())->getPath();
      const XYZ pick = whole.back()->evaluate(share, true);
      edit([&] { EXPECT_EQ(splitElement(*railing, {pick + zAxis * 100}), ErrCode::ok); });
      EXPECT_EQ(show(document.get<ContinuousRail>(railing->getTopRail())->getPath().back()->getEnd(1)), show(pick));
      document.undo();
    }
}

TEST_F(RailingSplitOnSpiral, APieceOfADrawnRailingStaysOnItsTurn) {
  addSpiral(2.5, 9.4);
  dropSupports();
  const std::array hosts{stairs->getId(), stairs->getStairsRuns()[0]};
  scope->commit();
  for (ElementId host : hosts)
    for (const double radius : {1.6, 3.3})
      for (const std::vector<double>& ends : {std::vector<double>{0.3, 4, 8.5}, {0.3, 8.5}}) {
        BaseRailing* railing = nullptr;
        edit([&] {
          CurveLoop path;
          for (std::size_t i = 1; i < ends.size(); ++i)
            path.append(makeOwner<GArc>(XYZ(), radius, XYZ(1, 0, 0), XYZ(0, 1, 0), ends[i - 1], ends[i]));
          railing = BaseRailing::create(&document, &path, defaultRailingType(document), stairs->getBaseLevelId());
          railing->setHostId(host);
        });
        const OwnerArr<GCurve> rail = document.get<ContinuousRail>(railing->getTopRail())->getPath();
        EXPECT_NEAR(rail.back()->getEnd(1).z - rail.front()->getEnd(0).z, 10.18, 0.01);
        expectPiecesWhereTheWholeWas(document, *railing, rail.count() - 1, 0.95);
      }
}

// The second piece goes round so far that it passes above the flight on which it begins.
TEST(RailingSplit, EachPieceStaysOnItsFlightAboveOthers) {
  using enum FlightPlan::Turn;
  HouseWithRailings house({.turns = {BackOnTheLeft, BackOnTheLeft, BackOnTheLeft, BackOnTheLeft}, .height = 26});
  for (const int side : {0, 1}) {
    BaseRailing& railing = house.railing(side);
    const OwnerArr<GCurve> whole = house.document.get<ContinuousRail>(railing.getTopRail())->getPath();
    for (int i = 0; i < whole.count(); ++i) {
      SCOPED_TRACE(show(whole[i]->getEnd(0)));
      if (vecLength2d(whole[i]->getEnd(1) - whole[i]->getEnd(0)) > 3)
        expectPiecesWhereTheWholeWas(house.document, railing, i, 0.4);
    }
  }
}

TEST(RailingSplit, ACornerAboveTheBeginningOfThePathIsNoFreeEnd) {
  using enum FlightPlan::Turn;
  HouseWithRailings house({.turns = {BackOnTheRight, BackOnTheRight}, .height = 10});
  auto& rail = *house.document.get<ContinuousRail>(house.railing(0).getTopRail());
  ElementId rest;
  house.edit([&] { EXPECT_EQ(splitElement(rail, {rail.getPath().back()->getEnd(0)}, &rest), ErrCode::ok); });
  EXPECT_EQ(house.document.get<BaseRailing>(rest)->getPath().count(), 1);
}

TEST(RailingSplit, APickFarAboveTheStairsIsMeantInPlan) {
  HouseWithRailings house({.turns = {FlightPlan::Left}, .height = 4});
  for (const int side : {0, 1}) {
    BaseRailing& railing = house.railing(side);
    const XYZ pick = atHeight(railing.getPath()[0]->evaluate(0.3, true), 12);
    house.edit([&] { EXPECT_EQ(splitElement(railing, {pick}), ErrCode::ok); });
    EXPECT_EQ(show(atHeight(railing.getPath().back()->getEnd(1), 12)), show(pick));
  }
}

class RailingSplitAtNarrowWell : public ShapedRunsTest {};

TEST_F(RailingSplitAtNarrowWell, APickFromAboveIsMeantForTheRailUnderIt) {
  const ElementId first = addRun({0, 0, 0}, {5, 0, 0}).getId(), second = addRun({5, 3.5, 3}, {0, 3.5, 3}).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, first, second); });
  const ElementId id = stairs->getId();
  scope->commit();
  edit([&] { BaseRailing::create(&document, id, defaultRailingType(document), RailingPlacementPosition::Treads); });
  for (BaseRailing* railing : document.all<BaseRailing>())
    for (const Owner<GCurve>& curve : railing->getPath()) {
      const XYZ pick = curve->evaluate(0.4, true);
      if (curve->approxLength() < 1) continue;
      edit([&] { EXPECT_EQ(splitElement(*railing, {atHeight(pick, 20)}), ErrCode::ok); });
      EXPECT_EQ(show(railing->getPath().back()->getEnd(1)), show(pick));
      document.undo();
    }
}

// Some of the pieces lie over a single riser, or between two. One riser line is moved by hand.
TEST_F(OlderStairsTest, PiecesOfARailingStayWhereItWas) {
  defaultRailingType(document);
  sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
  sketch().run(GLine({3, 6, 0}, {0, 6, 0}));
  finish();
  stairs().getSketch()->startEditing();
  moveRiser(2, {0.2, 0, 0});
  finish();
  transaction.commit();
  const auto railOf = [&](const BaseRailing& railing) {
    return document.get<ContinuousRail>(railing.getTopRail())->getPath();
  };
  for (const int side : {0, 1}) {
    BaseRailing& railing = *document.all<BaseRailing>()[side];
    const OwnerArr<GCurve> whole = railOf(railing), path = railing.getPath();
    const auto distanceFromWhole = [&](const XYZ& point) {
      double distance = 1e9;
      for (const Owner<GCurve>& curve : whole)
        distance = std::min(distance, curve->closestPoint(point, false).distance);
      return distance;
    };
    for (const Owner<GCurve>& curve : path)
      for (const double share : {0.2, 0.5, 0.8}) {
        const XYZ pick = curve->evaluate(share, true);
        ElementId rest;
        Transaction cut(&document, "split");
        ASSERT_EQ(splitElement(railing, {pick}, &rest), ErrCode::ok);
        ASSERT_EQ(cut.commit(), TransactionStatus::Committed);
        for (const XYZ& end :
             {railOf(railing).back()->getEnd(1), railOf(*document.get<BaseRailing>(rest))[0]->getEnd(0)})
          EXPECT_LT(distanceFromWhole(end), 1e-6) << show(end) << " beside " << show(pick);
        document.undo();
      }
  }
}

TEST_F(OlderStairsTest, ARailingDrawnAHairBesideTheStairsLiesOnIt) {
  defaultRailingType(document);
  sketch().run(GLine({0, 0, 0}, {5, 0, 0}));
  finish();
  transaction.commit();
  for (const int side : {0, 1}) {
    BaseRailing& railing = *document.all<BaseRailing>()[side];
    const auto showHeights = [&] {
      const OwnerArr<GCurve> rail = document.get<ContinuousRail>(railing.getTopRail())->getPath();
      return AString::format("%.2f %.2f", rail[0]->getEnd(0).z, rail.back()->getEnd(1).z);
    };
    const AString before = showHeights();
    for (const double aside : {-0.002, 0.002}) {
      CurveLoop path;
      for (const Owner<GCurve>& curve : railing.getPath()) path.appendCopy(*curve);
      path.move({0, aside, 0});
      Transaction edit(&document, "path");
      railing.setPath(&path);
      ASSERT_EQ(edit.commit(), TransactionStatus::Committed);
      EXPECT_EQ(showHeights(), before) << side << " " << aside;
      document.undo();
    }
  }
}

TEST(RailingSplit, ARailOverALandingIsNotTakenForTheNextFlight) {
  HouseWithRailings house({.turns = {FlightPlan::Left}, .height = 4});
  for (int side : {0, 1}) {
    auto& rail = *house.document.get<ContinuousRail>(house.railing(side).getTopRail());
    const Owner<GCurve> level = std::move(rail.getPath()[2]);
    const XYZ pick = level->getEnd(1) - level->unitTangent(1, true) * 0.3;
    house.edit([&] { EXPECT_EQ(splitElement(rail, {pick}), ErrCode::ok); });
    EXPECT_EQ(show(rail.getPath().back()->getEnd(1)), show(pick));
  }
}

TEST(RailingSplit, OnStairsEachPieceStandsOnTheComponentWhereItBegins) {
  HouseWithRailings house({.turns = {FlightPlan::Left}, .height = 4});
  BaseRailing& railing = house.railing(0);
  const OwnerArr<GCurve> path = railing.getPath();
  const double length = railing.getLength();
  ElementId id;
  takeWarnings();
  house.edit(
      [&] { EXPECT_EQ(splitElement(railing, {atHeight(path.back()->evaluate(0.5, true), 4)}, &id), ErrCode::ok); });
  EXPECT_EQ(takeWarnings(), std::vector<std::string>());
  const BaseRailing* rest = house.document.get<BaseRailing>(id);
  ASSERT_TRUE(rest);
  EXPECT_EQ(railing.getHostId(), house.runs[0]);
  EXPECT_EQ(rest->getHostId(), house.runs[1]);
  EXPECT_NEAR(railing.getLength() + rest->getLength(), length, 1e-6);
  EXPECT_EQ(house.stairs().getRegisteredRailings().count(), 1);

  house.document.undo();
  const GCurve& last = *path.back();
  house.edit([&] {
    EXPECT_EQ(splitElement(railing, {atHeight(last.evaluate(0.3, true), 4), atHeight(last.evaluate(0.6, true), 4)}),
              ErrCode::ok);
  });
  EXPECT_EQ(findFaults(house.document), "") << "with a gap";

  house.document.undo();
  StairsEditScope scope(&house.document, "again");
  scope.start(house.stairsId);
  house.edit([&] {
    const std::string before = storedForm(house.document);
    EXPECT_NE(SplitHelper::createHelper(&railing)->splitWithCurves({path.back()->evaluate(0.5, true)}, nullptr),
              ErrCode::ok);
    EXPECT_EQ(storedForm(house.document), before);
  });
}

// Cuts the last piece again and again, each time at a pick on the rail of the whole, or so far above it.
void expectPiecesOnWhole(House& house, BaseRailing& whole, const std::vector<std::pair<int, double>>& cuts,
                         double storey = 0) {
  const auto railOf = [&](const BaseRailing& piece) {
    return house.document.get<ContinuousRail>(piece.getTopRail())->getPath();
  };
  const OwnerArr<GCurve> rail = railOf(whole);
  ElementId last = whole.getId();
  for (const auto& [curve, share] : cuts) {
    SCOPED_TRACE(show(rail[curve]->evaluate(share, true)));
    const XYZ pick = rail[curve]->evaluate(share, true);
    BaseRailing& piece = *house.document.get<BaseRailing>(last);
    house.edit([&] { EXPECT_EQ(splitElement(piece, {pick + zAxis * storey}, &last), ErrCode::ok); });
    EXPECT_EQ(show(railOf(piece).back()->getEnd(1)), show(pick));
    EXPECT_EQ(show(railOf(*house.document.get<BaseRailing>(last)).front()->getEnd(0)), show(pick));
  }
  EXPECT_EQ(show(railOf(*house.document.get<BaseRailing>(last)).back()->getEnd(1)), show(rail.back()->getEnd(1)));
}

TEST(RailingSplit, PiecesStayOnTheirFlightInAMultistoryStairs) {
  using enum FlightPlan::Turn;
  HouseWithRailings house({.turns = {BackOnTheLeft, BackOnTheLeft}, .height = 18});
  house.edit([&] {
    const ElementId roof = house.document.addElement(makeOwner<Level>(&house.document, 36.));
    MultistoryStairs::create(&house.stairs())->connectLevels({roof});
  });
  for (const int side : {0, 1})
    expectPiecesOnWhole(house, house.railing(side), {{0, 0.4}, {5, 0.4}, {10, 0.2}, {10, 0.7}}, side * 18);
}

// Up both flights and round the opening above the lower one, or back.
TEST(RailingSplit, PiecesStayOnTheUpperFloorAboveTheirStairs) {
  House house({.turns = {FlightPlan::BackOnTheLeft}, .height = 9});
  house.scope->commit();
  Arr<XYZ> points{{2, 1.4, 0}, {8, 1.4, 0}, {8, 2.2, 0}, {-1, 2.2, 0}, {-1, -1.4, 0}, {8, -1.4, 0}};
  for (const bool isRepeated : {false, true}) {
    if (isRepeated)
      house.edit([&] {
        const ElementId roof = house.document.addElement(makeOwner<Level>(&house.document, 18.));
        MultistoryStairs::create(&house.stairs())->connectLevels({roof});
      });
    for (int direction = 0; direction < 2; ++direction, std::ranges::reverse(points)) {
      ElementId piece;
      house.edit([&] {
        const CurveLoop path = polyline(points);
        BaseRailing* railing =
            BaseRailing::create(&house.document, &path, defaultRailingType(house.document), house.ground);
        railing->setHostId(house.stairsId);
        piece = railing->getId();
      });
      // Each time the piece that reaches farther back above the lower flight.
      for (const double x : {1., 3., 6.}) {
        ElementId rest;
        house.edit([&] {
          EXPECT_EQ(splitElement(*house.document.get<BaseRailing>(piece), {{x, -1.4, 12}}, &rest), ErrCode::ok);
        });
        for (ElementId id : {piece, rest}) {
          const ElementId rail = house.document.get<BaseRailing>(id)->getTopRail();
          EXPECT_NEAR(house.document.get<ContinuousRail>(rail)->getPath().back()->getEnd(1).z, 12, 1e-9) << x;
        }
        if (direction == 0) piece = rest;
      }
    }
  }
}

TEST(RailingSplit, PiecesStayAtTheHeightOfALandingFarFromIt) {
  House house({.turns = {FlightPlan::BackOnTheLeft}, .height = 9});
  house.scope->commit();
  BaseRailing* railing = nullptr;
  house.edit([&] {
    const ElementId roof = house.document.addElement(makeOwner<Level>(&house.document, 18.));
    MultistoryStairs::create(&house.stairs())->connectLevels({roof});
    const CurveLoop path = polyline({{2, 1.4, 0}, {12, 1.4, 0}, {12, -9, 0}});
    railing = BaseRailing::create(&house.document, &path, defaultRailingType(house.document), house.ground);
    railing->setHostId(house.stairsId);
  });
  expectPiecesOnWhole(house, *railing, {{2, 0.3}, {2, 0.8}});
}

TEST(RailingSplit, PiecesStayOnTheFloorFarFromTheirRun) {
  House house({.turns = {}, .height = 9});
  house.scope->commit();
  for (ElementId host : {house.stairsId, house.runs[0]}) {
    BaseRailing* railing = nullptr;
    house.edit([&] {
      const CurveLoop path = polyline({{2, 1.5, 0}, {14, 1.5, 0}, {14, 5, 0}, {-3, 5, 0}});
      railing = BaseRailing::create(&house.document, &path, defaultRailingType(house.document), house.ground);
      railing->setHostId(host);
    });
    expectPiecesOnWhole(house, *railing, {{3, 0.2}, {3, 0.7}});
  }
}

}  // namespace
