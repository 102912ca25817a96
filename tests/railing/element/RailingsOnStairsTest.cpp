#include "Drumvel/Floor.h"
#include "Lumora/GVisitor.h"
#include "Lumora/Pick.h"
#include "Orbisk/Geometry.h"
#include "RailingsOnStairs.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/PasteHelper.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "Velkin/SplitHelper.h"
#include "fixtures/ShapedRuns.h"
#include "frame/AscendraFailures.h"
#include "railing/element/RailingSwitches.h"
#include "railing/element/RailingValidation.h"
#include "railing/host/KBZ_StairsRailingHostHelper.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BaseRailingAttr.h"
#include "stairs/element/StairsType.h"
#include "stairs/support/StairsSupportType.h"

namespace {

Trf shiftBy(const XYZ& vector) {
  Trf trf;
  trf.setToTranslation(vector);
  return trf;
}

TEST(RailingsOnStairs, AFinishedStairsGetsOneOnEachSide) {
  HouseWithRailings house({.height = 3});
  ASSERT_EQ(house.railings().count(), 2);
  expectRailingsFollow(house);
  const double y = house.run(0).getActualRunWidth() / 2, x = 5 * house.stairs().getActualTreadDepth();
  EXPECT_EQ((crs::Set<std::string>{showPath(house.railing(0)), showPath(house.railing(1))}),
            (crs::Set<std::string>{show(polyline({{0, y, 0}, {x, y, 0}})), show(polyline({{0, -y, 0}, {x, -y, 0}}))}));
  EXPECT_TRUE(house.railing(0).is9XRailing());
  EXPECT_DOUBLE_EQ(house.railing(0).getPlacementOffset(), 1.0 / 12);
}

TEST(RailingsOnStairs, FollowEditsOfTheStairsWithTheSameCurveElements) {
  HouseWithRailings house(lowTurn);
  const Arr<ElementId> curves = house.railing(0).getSketch()->getAllElements();
  const std::function<void()> edits[] = {
      [&] { house.stairs().setActualTreadDepth(1.25); },
      [&] { house.level(house.upper).setElevation(4.1); },
      [&] {
        transformElements(house.document, {house.stairsId}, rotationAbout(GLine({1, 2, 0}, {1, 2, 1}), 0.7));
      },
  };
  for (const auto& edit : edits) {
    ASSERT_EQ(house.edit(edit), TransactionStatus::Committed);
    expectRailingsFollow(house);
    EXPECT_EQ(house.railing(0).getSketch()->getAllElements(), curves);
  }
}

TEST(RailingsOnStairs, TopRailsFollowLevelsAndTypeAndEachEditGeneratesOnce) {
  HouseWithRailings house(lowTurn);
  auto& type = *house.document.get<BaseRailingAttr>(house.railing(0).getTypeId());
  const std::function<void()> edits[] = {
      [&] { house.level(house.upper).setElevation(4.1); },
      [&] { house.level(house.ground).setElevation(0.2); },
      [&] { house.stairs().setActualTreadDepth(1.25); },
      [&] { type.setTopRailHeight(3.5); },
  };
  for (const auto& edit : edits) {
    house.edit([&] {
      edit();
      house.document.regenerate();
      const std::string trace = house.document.regeneration().trace().toText();
      const std::string generation =
          "ran (310, " + std::to_string(house.railing(0).getBaseRailingSymbolId().asInteger64()) + ")";
      EXPECT_TRUE(trace.find(generation) != std::string::npos || &edit == &edits[3]);
      EXPECT_EQ(trace.find(generation), trace.rfind(generation));
      const std::string balusters =
          "ran (3, " + std::to_string(house.railing(0).getBaseRailingSymbolId().asInteger64()) + ",";
      EXPECT_NE(trace.find(balusters), std::string::npos);
      EXPECT_TRUE(trace.find(balusters) == trace.rfind(balusters) || &edit == &edits[3]);
    });
    for (const BaseRailing* railing : house.railings()) {
      const OwnerArr<GCurve> rail = house.document.get<ContinuousRail>(railing->getTopRail())->getPath();
      const StairsElement& stairs = house.stairs();
      EXPECT_NEAR(rail.front()->getEnd(0).z,
                  stairs.getStairsBottomElevation() + stairs.getActualRiserHeight() + type.getTopRailHeight(), 1e-6);
      EXPECT_NEAR(rail.back()->getEnd(1).z,
                  stairs.getStairsBottomElevation() + stairs.getActualNumberOfRisers() * stairs.getActualRiserHeight() +
                      type.getTopRailHeight(),
                  1e-6);
      EXPECT_NEAR(vecLength2d(rail.back()->getEnd(1) - railing->getPath().back()->getEnd(1)), 1.0 / 12, 1e-9);
    }
  }
}

TEST(RailingsOnStairs, EditingTheStairsAgainLeavesTwo) {
  HouseWithRailings house(lowTurn);
  const Arr<BaseRailing*> before = house.railings();
  house.editInMode([&] { house.run(0).setActualRunWidth(4); });
  expectRailingsFollow(house);
  house.editInMode([&] { house.document.deleteElementsAndChildren({house.runs[1], house.landings[0]}); });
  EXPECT_EQ(house.railings(), before);
  expectRailingsFollow(house);
  EXPECT_EQ(house.railing(0).getSketch()->getAllElements().count(), 1);
}

TEST(RailingsOnStairs, ACancelledEditLeavesThemAsTheyWere) {
  HouseWithRailings house(lowTurn);
  StairsEditScope scope(&house.document, "again");
  scope.start(house.stairsId);
  house.edit([&] { house.document.deleteElementAndChildren(house.landings[0]); });
  scope.cancel();
  expectRailingsFollow(house);
}

// Which of its paths lead downhill changes with each of these edits.
TEST(RailingsOnStairs, KeepFacingAStairsThatBranches) {
  HouseWithRailings house(lowTurn);
  house.editInMode([&] { addBranch(house); });
  ASSERT_EQ(house.railings().count(), 3);
  expectRailingsFollow(house);
  Trf mirror;
  mirror.setToMirror({0, 7, 0}, {0, 1, 0});
  for (int i = 0; i < 2; ++i) {
    house.edit([&] { house.stairs().flip(&house.document); });
    expectRailingsFollow(house);
    house.edit([&] { transformElements(house.document, {house.stairsId}, mirror); });
    expectRailingsFollow(house);
  }
}

// The edge of the well between them closes in itself, and neither climbs nor descends.
TEST(RailingsOnStairs, KeepFacingTwoFlightsThatJoinAgain) {
  HouseWithRailings house({.turns = {FlightPlan::Straight, FlightPlan::Straight}, .height = 6});
  house.editInMode([&] {
    const auto [start, end] = house.run(1).getStairsPath()->first()->getEnds();
    const XYZ aside(0, 2.5, 0), corner(0, 4, 0);
    const double foot = house.run(1).getBottomElevation();
    transformElements(house.document, {house.runs[1]}, shiftBy(aside));
    const GLine path(atHeight(start, foot) - aside, atHeight(end, foot) - aside);
    StairsRun::createStraightRun(&house.document, house.stairsId, &path, StairsRunLocationPathJustification::Center);
    for (const int i : {0, 1}) {
      const double from = house.run(i).getStairsPath()->last()->getEnd(1).x,
                   to = house.run(i + 1).getStairsPath()->first()->getEnd(0).x;
      const double height = house.run(i).getRelativeTopElevation();
      house.document.deleteElementAndChildren(house.landings[i]);
      const CurveLoop outline = closedPolyline(
          {XYZ(from, 0, 0) - corner, XYZ(to, 0, 0) - corner, XYZ(to, 0, 0) + corner, XYZ(from, 0, 0) + corner});
      StairsLanding::createSketchedLanding(&house.document, house.stairsId, &outline, height);
    }
  });
  ASSERT_EQ(house.railings().count(), 3);
  expectRailingsFollow(house);
  Trf mirror;
  mirror.setToMirror({0, 7, 0}, {0, 1, 0});
  for (int i = 0; i < 2; ++i) {
    house.edit([&] { transformElements(house.document, {house.stairsId}, mirror); });
    expectRailingsFollow(house);
    house.edit([&] { house.stairs().flip(&house.document); });
    expectRailingsFollow(house);
  }
  crs::Map<ElementId, ElementId> copies;
  house.edit([&] { pasteElements(&house.document, {house.stairsId}, mirror, copies); });
  expectRailingsFollow(house.document, *house.document.get<StairsElement>(copies[house.stairsId]));
}

TEST(RailingsOnStairs, BeginAtTheBottomOfFlightsThatLieAboveEachOther) {
  const FlightPlan::Turn back = FlightPlan::BackOnTheLeft;
  HouseWithRailings house({.turns = {back, back, back}, .height = 9});
  takeWarnings();
  house.edit([&] { house.stairs().flip(&house.document); });
  EXPECT_EQ(takeWarnings(), std::vector<std::string>());
  expectRailingsFollow(house);
  for (BaseRailing* railing : house.railings()) {
    const std::string path = showPath(*railing);
    house.edit([&] { railing->unregisterRailing(); });
    EXPECT_EQ(showPath(*railing), path);
  }
}

// The third flight, which lies over the first one, has railings of its own.
TEST(RailingsOnStairs, StayOnTheirFlightWhenTheyNoLongerFollowIt) {
  const FlightPlan::Turn back = FlightPlan::BackOnTheLeft;
  HouseWithRailings house({.turns = {back, back}, .height = 9});
  house.editInMode([&] { house.document.deleteElementAndChildren(house.landings[1]); });
  ASSERT_EQ(house.railings().count(), 4);
  for (const BaseRailing* railing : house.railings()) {
    const ElementId id = railing->getId();
    const auto heightOfRail = [&] {
      const ElementId rail = house.document.get<BaseRailing>(id)->getTopRail();
      return house.document.get<ContinuousRail>(rail)->getPath()[0]->getEnd(0).z;
    };
    const double before = heightOfRail();
    house.edit([&] { EXPECT_EQ(transformElements(house.document, {id}, shiftBy({1e-4, 0, 0})), ErrCode::ok); });
    EXPECT_FALSE(house.document.get<BaseRailing>(id)->isRegisteredRailing());
    EXPECT_NEAR(heightOfRail(), before, 1e-3);
  }
}

// So far that the first flight lies nearer to where the piece was.
TEST(RailingsOnStairs, APieceGoesAlongWithItsFlightWhenThatIsLifted) {
  const FlightPlan::Turn back = FlightPlan::BackOnTheLeft;
  HouseWithRailings house({.turns = {back, back}, .height = 9});
  const auto railOf = [&](const BaseRailing& railing) {
    return house.document.get<ContinuousRail>(railing.getTopRail())->getPath();
  };
  BaseRailing& whole = house.railing(0);
  const XYZ pick = railOf(whole).back()->evaluate(0.3, true);
  house.edit([&] { EXPECT_EQ(splitElement(whole, {pick}), ErrCode::ok); });
  const double lift = 14 * house.stairs().getActualRiserHeight();
  house.editInMode([&] {
    house.document.deleteElementAndChildren(house.landings[1]);
    StairsRun& run = house.run(2);
    const double bottom = run.getBottomElevation();
    run.setTopElevation(run.getTopElevation() + lift);
    run.setBottomElevation(bottom + lift);
  });
  EXPECT_EQ(show(railOf(*house.railings().back()).front()->getEnd(0)), show(pick + zAxis * lift));
}

// One railing belongs to a run, the other one to a landing.
class HouseWithRailingsOfComponents : public House {
 public:
  HouseWithRailingsOfComponents() : House(lowTurn) {
    scope->commit();
    edit([&] {
      Arr<bool> sides;
      KBZ_StairsRailingHostHelper(stairs()).getRailingPaths(&sides, false);
      for (int i : {0, 1})
        BaseRailing::createDefaultRailingFromStairs(&document, i ? landings[0] : runs[1], defaultRailingType(document),
                                                    sides[i], i, RailingPlacementPosition::Treads);
    });
  }
};

TEST(RailingsOnStairs, MadeOnARunOrLandingFollowTheirPathToo) {
  HouseWithRailingsOfComponents house;
  expectRailingsFollow(house);
  house.edit([&] { house.stairs().setActualTreadDepth(1.25); });
  expectRailingsFollow(house);
}

TEST(RailingsOnStairs, RepeatOnEachStoreyOfTheStairs) {
  HouseWithRailings house(lowStraight);
  const auto top = [&] {
    const double z = house.railing(0).getGRep()->getBBox().getMax().z;
    EXPECT_NEAR(house.document.getElement(house.railing(0).getTopRail())->getGRep()->getBBox().getMax().z, z, 0.1);
    return z;
  };
  const double before = top();
  house.edit([&] {
    house.stairs().setMultistoryUpToLevelId(house.document.addElement(makeOwner<Level>(&house.document, 9.)));
  });
  EXPECT_NEAR(top(), before + 6, 1e-6);
  house.edit([&] { house.stairs().setMultistoryUpToLevelId(invalidElementId); });
  EXPECT_NEAR(top(), before, 1e-6);
}

// The classic default type has its rail in the solid of the railing, which is painted on all storeys at once.
TEST(RailingsOnStairs, OfTheClassicTypeArePaintedOnEveryStorey) {
  HouseWithRailings house(lowStraight);
  ADocument& document = house.document;
  house.edit([&] {
    BaseRailing::addDefaultStairsRailingType(&document);
    house.railing(0).changeTypeId(getSymbolIdMgr(&document)->getDefaultElementTypeId(TypeKinds::railing.group));
    house.stairs().setMultistoryUpToLevelId(document.addElement(makeOwner<Level>(&document, 9.)));
  });
  const BaseRailing& railing = house.railing(0);
  const BaseRailingSym& symbol = *railing.getBaseRailingSym();
  ASSERT_TRUE(symbol.hasNonEmptyGeometry());
  Pick pick;
  pick.append(ElemPick(railing.getId(), {1}));
  pick.append(ElemPick(symbol.getId(), {symbol.getGeometry()->getFaces().front()->getTag()}));
  OwnerArr<Pick> picks;
  ElementId painted;
  EXPECT_TRUE(railing.getEquivalentPicksForAllStories(pick, &picks, &painted));
  EXPECT_EQ(picks.count(), 3);
  EXPECT_EQ(painted, symbol.getId());
}

TEST(RailingsOnStairs, MayStandOnWhatCarriesThem) {
  HouseWithRailings house(lowTurn);
  ADocument& document = house.document;
  ElementId floor, roof;
  house.edit([&] {
    OwnerArr<CurveLoop> outline;
    outline.append(owned(closedPolyline({{20, 0, 0}, {30, 0, 0}, {30, 9, 0}, {20, 9, 0}})));
    floor = CeilingAndFloor::create<Floor>(&document, house.ground, outline, 1)->getId();
    roof = CeilingAndFloor::create<RoofBase>(&document, house.ground, outline, 1)->getId();
  });
  const ControlledDocAccess access(&document);
  const struct {
    ElementId host;
    bool isValid, hasNoTreads;
  } cases[] = {{house.stairsId, true, false},
               {house.runs[0], true, false},
               {floor, true, false},
               {roof, true, true},
               {house.ground, false, false}};
  for (const auto& c : cases) {
    Pick pick;
    pick.append(ElemPick(c.host));
    EXPECT_EQ(RailingValidation::isValidNewHost(access, pick), c.isValid) << c.host.asInteger64();
    EXPECT_EQ(RailingValidation::hostHasNoTreadStringer(access, c.host), c.hasNoTreads) << c.host.asInteger64();
  }
  EXPECT_TRUE(RailingValidation::canSplitOverlappingRailingPath(&house.stairs()));
}

TEST(RailingsOnStairs, StayOnTheLevelOfTheStairsThatTheyLeave) {
  HouseWithRailings house({.ground = 20, .height = 3});
  house.edit([&] { house.railing(0).removeHost(); });
  EXPECT_DOUBLE_EQ(house.railing(0).getBaseHeight(), 20);
}

TEST(RailingsOnStairs, ComeAndGoWithPathsUnlessTheUserDeletedOne) {
  HouseWithRailings house(lowTurn);
  house.editInMode([&] { house.document.deleteElementAndChildren(house.landings[0]); });
  EXPECT_EQ(house.railings().count(), 4);
  expectRailingsFollow(house);
  house.editInMode([&] { StairsLanding::createAutomaticLanding(&house.document, house.runs[0], house.runs[1]); });
  EXPECT_EQ(house.railings().count(), 2);
  expectRailingsFollow(house);

  house.edit([&] { house.document.deleteElementAndChildren(house.railing(0).getId()); });
  house.editInMode([&] { house.run(0).setActualRunWidth(4); });
  EXPECT_EQ(house.railings().count(), 1);
}

TEST(RailingsOnStairs, DeletingAndUndoingLeaveNothingBehind) {
  House house(lowStraight);
  house.scope->commit();
  EXPECT_TRUE(house.stairs().getRailingsCreated());
  const std::string without = storedForm(house.document);
  const std::size_t numWithout = house.document.elements().size();

  ElementIdSet railings;
  house.edit([&] {
    railings = BaseRailing::create(&house.document, house.stairsId, defaultRailingType(house.document),
                                   RailingPlacementPosition::Treads);
  });
  expectRailingsFollow(house);
  const std::string with = storedForm(house.document);
  EXPECT_EQ(storedForm(*ADocument::fromBytes(house.document.toBytes())), with);

  house.edit([&] { house.document.deleteElementsAndChildren(railings); });
  EXPECT_EQ(house.document.elements().size(), numWithout);
  EXPECT_TRUE(house.stairs().getRegisteredRailings().empty());
  ASSERT_TRUE(house.document.undo());
  EXPECT_EQ(storedForm(house.document), with);
  ASSERT_TRUE(house.document.undo());
  EXPECT_EQ(storedForm(house.document), without);
}

TEST(RailingsOnStairs, StandInTheMiddleOfAStringerOrWarn) {
  HouseWithRailings house(lowStraight);
  const ElementId type = house.railing(0).getTypeId();
  const auto create = [&] {
    BaseRailing::create(&house.document, house.stairsId, type, RailingPlacementPosition::Stringer);
  };
  EXPECT_THROW(house.edit(create), InvalidOperationException);
  house.edit([&] {
    house.document.deleteElementsAndChildren(house.stairs().getAssociatedRailings());
    house.document.get<StairsType>(house.stairs().getTypeId())->setLeftSupportStyle(StairsSupportStyle::None);
    create();
  });
  for (const BaseRailing* railing : house.railings()) {
    const bool left = railing->getPath().front()->getEnd(0).y > 0;
    EXPECT_DOUBLE_EQ(railing->getPlacementOffset(),
                     left ? 1.0 / 12 : -getStairsSideSupportType(&house.stairs(), false)->getWidth() / 2);
  }
  EXPECT_EQ(std::ranges::count_if(house.document.reportedFailures(),
                                  [](const auto& failure) {
                                    return failure->getFailureDefinitionId() ==
                                           AscendraFailures::CannotPlaceRailingOnStringerWarning;
                                  }),
            1);

  const std::size_t numElements = house.document.elements().size();
  house.edit([&] {
    EXPECT_FALSE(BaseRailing::createDefaultRailingFromStairs(&house.document, house.stairsId, type, true, 2,
                                                             RailingPlacementPosition::Treads)
                     .isValid());
  });
  EXPECT_EQ(house.document.elements().size(), numElements);
}

TEST(RailingsOnStairs, KeepTheirPlaceThroughASketchEditThatChangesNothing) {
  HouseWithRailings house(lowTurn);
  BaseRailing& railing = house.railing(0);
  house.edit([&] {
    railing.getSketch()->startEditing();
    house.document.regenerate();
    EXPECT_FALSE(railing.isRegisteredRailing());
    EXPECT_EQ(railing.getSketch()->finishEditing(), ErrCode::ok);
  });
  expectRailingsFollow(house);
}

TEST(RailingsOnStairs, StopFollowingOnceTheyLeaveTheirPath) {
  const std::function<void(BaseRailing&)> departures[] = {
      [](BaseRailing& railing) {
        transformElements(*railing.getDocument(), {railing.getId()}, shiftBy({0, 0.1, 0}));
      },
      [](BaseRailing& railing) { railing.removeHost(); },
      [](BaseRailing& railing) {
        Sketch& sketch = *railing.getSketch();
        sketch.startEditing();
        CDUtil::setCurveEndParam(*sketch.getCurveElem(sketch.getAllElements().front()), 1, 2);
        sketch.finishEditing();
      },
  };
  HouseWithRailings house(lowStraight);
  BaseRailing& railing = house.railing(0);
  for (const auto& depart : departures) {
    ASSERT_EQ(house.edit([&] { depart(railing); }), TransactionStatus::Committed);
    EXPECT_EQ(house.stairs().getAssociatedRailings(), ElementIdSet{house.railing(1).getId()});
    EXPECT_EQ(railing.getParentTagForCurveElem(railing.getSketch()->getAllElements().front()), -1);
    const std::string path = showPath(railing);
    house.edit([&] { house.stairs().setActualTreadDepth(1.25); });
    EXPECT_EQ(showPath(railing), path);
    house.document.undo();
    house.document.undo();
  }
}

// A stairs drops the upright part of a move.
void expectRailingsGoAlong(House& house) {
  const Arr<BaseRailing*> railings = house.document.all<BaseRailing>();
  const double lengths[] = {railings[0]->getLength(), railings[1]->getLength()};
  ASSERT_GT(std::abs(lengths[0] - lengths[1]), 1);
  Trf trf;
  trf.setToMirror({0, 7, 0}, {0, 1, 0});
  trf.origin.z = 5;
  house.edit([&] { EXPECT_EQ(transformElements(house.document, {house.stairsId}, trf), ErrCode::ok); });
  expectRailingsFollow(house);
  for (int i : {0, 1}) {
    EXPECT_NEAR(railings[i]->getLength(), lengths[i], 1e-6);
    EXPECT_NEAR(railings[i]->getPath().front()->getEnd(0).z, 0, 1e-9);
  }
}

TEST(RailingsOnStairs, GoAlongWithAMirrorAndACopy) {
  HouseWithRailingsOfComponents ofComponents;
  expectRailingsGoAlong(ofComponents);
  HouseWithRailings house(lowTurn);
  expectRailingsGoAlong(house);

  crs::Map<ElementId, ElementId> copies;
  house.edit([&] {
    EXPECT_EQ(pasteElements(&house.document, {house.stairsId}, shiftBy({20, 0, 0}), copies), ErrCode::ok);
  });
  EXPECT_EQ(house.railings().count(), 4);
  expectRailingsFollow(house);
  expectRailingsFollow(house.document, *house.document.get<StairsElement>(copies[house.stairsId]));
}

// The side of the landing gets an edge more, or has one less.
TEST(RailingsOnStairs, KeepTheirHeightBesideALandingWhenAFlightIsWidened) {
  for (const FlightPlan::Turn turn : {FlightPlan::Straight, FlightPlan::Left, FlightPlan::BackOnTheRight}) {
    HouseWithRailings house({.turns = {turn}, .height = 4});
    const auto countRaised = [&] {
      int count = 0;
      for (const BaseRailing* railing : house.railings())
        for (const ElementId line : railing->getSketch()->getAllElements())
          count += railing->findRailCurveOverride(line) >= 0;
      return count;
    };
    house.edit([&] {
      for (BaseRailing* railing : house.railings())
        for (const ElementId line : railing->getSketch()->getAllElements())
          railing->setRailCurveOverride(line, RailingHeightCorrectionOption::Custom, RailingSlopeOption::Flat, 0.5);
    });
    const int count = countRaised();
    EXPECT_GT(count, 5);
    const double width = house.run(1).getActualRunWidth();
    for (const double other : {width + 0.2, width - 0.2, width}) {
      house.edit([&] { house.run(1).setActualRunWidth(other); });
      EXPECT_EQ(countRaised(), count) << turn << " " << other;
    }
  }
}

// A flight that is as wide as the one below, or reaches the corner, closes an edge of the landing.
TEST(RailingsOnStairs, HaveTheirHeightsAndJointsAgainWhenAnEdgeOfTheLandingOpensAgain) {
  const auto tellGiven = [](const ADocument& document) {
    std::ostringstream text;
    for (const BaseRailing* railing : document.all<BaseRailing>()) {
      Arr<DirectedCurveElem> chain;
      railing->gatherSketchCurves(chain, false);
      for (int i = 0; i < chain.count(); ++i) {
        auto height = RailingHeightCorrectionOption::ByType;
        auto slope = RailingSlopeOption::ByHost;
        auto joint = RailingPathCurveJoinOption::ByType;
        double by = 0;
        railing->getRailCurveOverride(chain[i].id, height, slope, by);
        if (i > 0) railing->getRailCurveConnectionOverride(chain[i - 1].id, chain[i].id, joint);
        text << joint << " " << height << " " << slope << " " << by << "; ";
      }
    }
    return text.str();
  };
  const struct {
    FlightPlan::Turn turn;
    double open, closed;
  } cases[] = {{FlightPlan::Straight, 2.7, 3}, {FlightPlan::Left, 3, 4}, {FlightPlan::Right, 3, 4}};
  for (const auto& [turn, open, closed] : cases) {
    SCOPED_TRACE(turn);
    HouseWithRailings house({.turns = {turn}, .height = 4});
    house.edit([&] { house.run(1).setActualRunWidth(open); });
    house.edit([&] {
      double by = 0;
      for (BaseRailing* railing : house.railings()) {
        Arr<DirectedCurveElem> chain;
        railing->gatherSketchCurves(chain, false);
        for (int i = 0; i < chain.count(); ++i) {
          railing->setRailCurveOverride(chain[i].id, RailingHeightCorrectionOption::Custom, RailingSlopeOption::Flat,
                                        by += 0.01);
          if (i > 0)
            railing->setRailCurveConnectionOverride(chain[i - 1].id, chain[i].id,
                                                    RailingPathCurveJoinOption::NoConnector);
        }
      }
    });
    const std::string given = tellGiven(house.document);
    house.edit([&] { house.run(1).setActualRunWidth(closed); });
    EXPECT_NE(tellGiven(house.document), given);
    house.edit([&] { house.stairs().flip(&house.document); });
    const auto loaded = ADocument::fromBytes(house.document.toBytes());
    Transaction transaction(loaded.get(), "back");
    loaded->get<StairsRun>(house.runs[1])->setActualRunWidth(open);
    loaded->get<StairsElement>(house.stairsId)->flip(loaded.get());
    EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
    EXPECT_EQ(tellGiven(*loaded), given);
  }
}

// Their paths have a piece there that is as short.
TEST(RailingsOnStairs, GoAlongWithAMirrorOfFlightsAHairAside) {
  HouseWithRailings house({.turns = {FlightPlan::Straight}, .height = 4});
  house.editInMode([&] { transformElements(house.document, {house.runs[1]}, shiftBy({0, 0.006, 0})); });
  ASSERT_GT(house.railing(0).getPath().count(), 3);
  Trf mirror;
  mirror.setToMirror({}, {0.6, 0.8, 0});
  house.edit([&] { transformElements(house.document, {house.stairsId}, mirror); });
  expectRailingsFollow(house);
}

// Where they have no well, sides of two of them lie on one line in plan.
TEST(RailingsOnStairs, StayOnTheirFlightsInAMirrorWhenTheLandingsAreGone) {
  using enum FlightPlan::Turn;
  for (const std::vector<FlightPlan::Turn>& turns : {std::vector{BackOnTheLeft}, {BackOnTheRight, BackOnTheRight}}) {
    HouseWithRailings house({.turns = turns, .height = 2.5 * static_cast<double>(turns.size() + 1)});
    house.editInMode([&] {
      const XYZ acrossTheWell(0, turns[0] == BackOnTheLeft ? -0.5 : 0.5, 0);
      transformElements(house.document, {house.runs[1]}, shiftBy(acrossTheWell));
      for (const ElementId landing : house.landings) house.document.deleteElementAndChildren(landing);
    });
    ASSERT_EQ(house.railings().count(), 2 * house.runs.count());
    expectRailingsFollow(house);
    Trf mirror;
    mirror.setToMirror({}, {0.6, 0.8, 0});
    house.edit([&] { transformElements(house.document, {house.stairsId}, mirror); });
    expectRailingsFollow(house);
    crs::Map<ElementId, ElementId> copies;
    house.edit([&] { pasteElements(&house.document, {house.stairsId}, mirror, copies); });
    expectRailingsFollow(house.document, *house.document.get<StairsElement>(copies[house.stairsId]));
  }
}

TEST(RailingsOnStairs, PassOverAHairBesideADrawnLanding) {
  HouseWithRailings house({.turns = {FlightPlan::Straight}, .height = 4});
  house.editInMode([&] {
    EXPECT_EQ(house.landing(0).convertToSketched(&house.document), ErrCode::ok);
    transformElements(house.document, {house.runs[1]}, shiftBy({0, 0.007, 0}));
  });
  for (const BaseRailing* railing : house.railings()) EXPECT_EQ(railing->getPath().count(), 3);
}

TEST(RailingsOnStairs, GoAlongAlsoWhenTheyKeepAPathOfTheirOwn) {
  HouseWithRailings house(lowStraight);
  BaseRailing& railing = house.railing(0);
  house.edit([&] { transformElements(house.document, {railing.getId()}, shiftBy({0, 0.25, 0})); });
  const XYZ start = railing.getPath().front()->getEnd(0);
  house.edit([&] { transformElements(house.document, {house.stairsId}, shiftBy({3, 4, 0})); });
  EXPECT_EQ(show(railing.getPath().front()->getEnd(0) - start), "(3,4,0)");
}

TEST(RailingsOnStairs, ComeToAStairsThatReplacesTheirs) {
  HouseWithRailings house(lowStraight);
  crs::Map<ElementId, ElementId> copies;
  house.edit([&] {
    pasteElements(&house.document, {house.stairsId}, shiftBy({20, 0, 0}), copies);
    auto& replacement = *house.document.get<StairsElement>(copies[house.stairsId]);
    for (const ElementId id : replacement.getAssociatedRailings()) replacement.unregisterRailing(id);
    replacement.getPasteHelper()->preserveDataOnReplace(&house.stairs(), {});
    EXPECT_EQ(replacement.getAssociatedRailings(), house.stairs().getAssociatedRailings());
  });
}

TEST(RailingsOnStairs, MoveBetweenAStairsAndItsRun) {
  HouseWithRailings house(lowStraight);
  BaseRailing& railing = house.railing(0);
  house.edit([&] {
    const BaseRailing* copy = railing.getBaseRailingCopy();
    EXPECT_EQ(copy->getHostId(), house.stairsId);
    EXPECT_FALSE(copy->isRegisteredRailing());
    EXPECT_NE(copy->getSketchId(), railing.getSketchId());
    EXPECT_TRUE(railing.isSketchUpToDate());

    railing.setHostId(house.runs[0]);
    EXPECT_EQ(railing.getHostId(), house.runs[0]);
    EXPECT_EQ(railing.getHostingStairsElement(), &house.stairs());
    railing.setHostId(house.stairsId);
    EXPECT_EQ(railing.getHostId(), house.stairsId);
    EXPECT_THROW(railing.setHostId(house.ground), ArgumentException);
  });

  StairsEditScope scope(&house.document, "again");
  scope.start(house.stairsId);
  const std::size_t numElements = house.document.elements().size();
  house.edit([&] { EXPECT_EQ(railing.getBaseRailingCopy(), nullptr); });
  EXPECT_EQ(house.document.elements().size(), numElements);
}

TEST(RailingsOnStairs, OfTheOlderGenerationFollowToo) {
  const DebugModes::DebugModeScope older("ForceVer8Railings");
  HouseWithRailings house(lowTurn);
  EXPECT_TRUE(house.railing(0).isNew2013Railing());
  house.edit([&] { house.stairs().setActualTreadDepth(1.25); });
  expectRailingsFollow(house);
}

TEST(RailingsOnStairs, MayMergeLinesThatContinueEachOther) {
  const DebugModes::DebugModeScope merging("ForceVer9RailingsSketchMerge");
  HouseWithRailings house({.turns = {FlightPlan::Straight}, .height = 4});
  EXPECT_EQ(house.railing(0).getPath().count(), 1);
  EXPECT_TRUE(house.railing(0).isSketchUpToDate());
}

// Flights that touch or almost do: the inner path has no piece across the well.
class RailingsAtAWell : public ShapedRunsTest, public testing::WithParamInterface<double> {};

TEST_P(RailingsAtAWell, ClimbBothFlights) {
  const double beyond = 3 + GetParam();
  addRun({0, 0, 0}, {5, 0, 0});
  addRun({5, beyond, 3}, {0, beyond, 3});
  const CurveLoop landing = closedPolyline({{5, -1.5, 0}, {8, -1.5, 0}, {8, beyond + 1.5, 0}, {5, beyond + 1.5, 0}});
  edit([&] { StairsLanding::createSketchedLanding(&document, stairs->getId(), &landing, 3); });
  const ElementId id = stairs->getId();
  scope->commit();
  edit([&] { BaseRailing::create(&document, id, defaultRailingType(document), RailingPlacementPosition::Treads); });
  const auto heightsOf = [&](const BaseRailing* railing) {
    const OwnerArr<GCurve> rail = document.get<ContinuousRail>(railing->getTopRail())->getPath();
    return AString::format("%.4f to %.4f", rail[0]->getEnd(0).z, rail.back()->getEnd(1).z);
  };
  const Arr<BaseRailing*> railings = document.all<BaseRailing>();
  EXPECT_EQ(heightsOf(railings[0]), heightsOf(railings[1]));
}

INSTANTIATE_TEST_SUITE_P(Widths, RailingsAtAWell, testing::Values(0, 0.0004, 0.001, 0.002, 0.003, 0.1));

// Without a well between two of them, the line of their railing also runs beside the others.
class RailingsOfThreeFlights : public ShapedRunsTest, public testing::WithParamInterface<std::array<XYZ, 6>> {};

TEST_P(RailingsOfThreeFlights, StandOnTheFlightsOfTheirPath) {
  Arr<ElementId> runs;
  for (const std::size_t i : {0, 2, 4}) runs.append(addRun(GetParam()[i], GetParam()[i + 1]).getId());
  for (const int i : {1, 2}) edit([&] { StairsLanding::createAutomaticLanding(&document, runs[i - 1], runs[i]); });
  const ElementId id = stairs->getId();
  scope->commit();
  edit([&] { BaseRailing::create(&document, id, defaultRailingType(document), RailingPlacementPosition::Treads); });
  for (const BaseRailing* railing : document.all<BaseRailing>()) {
    HostBoundary path;
    ASSERT_EQ(railing->getHostBdryCurves(path), ErrCode::ok);
    const OwnerArr<GCurve> rail = document.get<ContinuousRail>(railing->getTopRail())->getPath();
    for (const Owner<GCurve>& curve : path.curves) {
      const XYZ middle = curve->evaluate(0.5, true) + zAxis * 3.25;  // the path lies under the nosings
      double off = 1e9;
      for (const Owner<GCurve>& piece : rail) off = std::min(off, piece->closestPoint(middle, false).distance);
      EXPECT_LT(off, 0.6) << show(middle);
    }
  }
}

INSTANTIATE_TEST_SUITE_P(
    Plans, RailingsOfThreeFlights,
    testing::Values(
        std::array<XYZ, 6>{{{0, 0, 0}, {3, 0, 0}, {3, 3, 2}, {0, 3, 2}, {0, -0.2, 4}, {3, -0.2, 4}}},
        std::array<XYZ, 6>{{{0, 0, 0},
                            {6, 0, 0},
                            {8.092, -2.173, 3.5},
                            {8.092, -5.173, 3.5},
                            {11.087, -5.169, 5.5},
                            {11.087, -2.169, 5.5}}},
        std::array<XYZ, 6>{
            {{0, 0, 0}, {5, 0, 0}, {8.515, 0.002, 3}, {14.515, 0.002, 3}, {14.52, 3, 6.5}, {7.52, 3, 6.5}}}));

TEST(RailingsOnStairs, FollowARunThatFitsItsSketchedLandingBadly) {
  const auto widen = [](StairsRun& run) { run.setActualRunWidth(run.getActualRunWidth() + 0.4); };
  const auto turn = [](StairsRun& run) {
    const XYZ top = run.getStairsPath()->last()->getEnd(1);
    EXPECT_EQ(transformElements(*run.getDocument(), {run.getId()}, rotationAbout(GLine(top, top + zAxis), 0.02)),
              ErrCode::ok);
  };
  for (const std::function<void(StairsRun&)>& change : {std::function<void(StairsRun&)>(widen), {turn}}) {
    HouseWithRailings house({.turns = {FlightPlan::Left}, .height = 4});
    StairsEditScope again(&house.document, "again");
    again.start(house.stairsId);
    house.edit([&] { EXPECT_EQ(house.landing(0).convertToSketched_(&house.document), ErrCode::ok); });
    house.edit([&] { change(house.run(0)); });
    again.commit();
    EXPECT_FALSE(house.stairs().isInEditMode());
    EXPECT_EQ(house.railings().count(), 2);
    for (const BaseRailing* railing : house.railings()) {
      const OwnerArr<GCurve> path = railing->getPath();
      for (std::size_t i = 1; i < path.size(); ++i)
        EXPECT_LT(vecLength2d(path[i]->getEnd(0) - path[i - 1]->getEnd(1)), 1e-6) << showPath(*railing);
    }
    EXPECT_EQ(findFaults(house.document), "");
  }
}

}  // namespace
