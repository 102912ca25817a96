#include "../../stairs/multistory/Tower.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/Subelement.h"
#include "TolvaneDB/SubelementHelper.h"
#include "Velkin/PasteToLevel.h"
#include "Velkin/SplitHelper.h"
#include "fixtures/Inspector.h"
#include "fixtures/Railings.h"
#include "frame/BuiltInParameters.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/HandRailType.h"

namespace {

// One member, which stands on 0, 3 and 6, without railings.
class RailingLevelsTest : public testing::Test, public Tower {
 protected:
  RailingLevelsTest() : Tower({6, 9}, {.height = 3}) {
    change([&] { other = document.addSymbol(document.get<BaseRailingAttr>(type)->createIdenticalSymbol()); });
  }
  ElementIdSet createOn(double elevation, ElementId typeId) {
    ElementIdSet ids;
    change([&] {
      ids = BaseRailing::create(&document, multistoryId, at(elevation), typeId, RailingPlacementPosition::Treads);
    });
    return ids;
  }
  // Each railing with the levels on which it stands, and the heights by which it is drawn above the first one.
  std::string showLevels() const {
    std::ostringstream text;
    for (const BaseRailing* railing : document.all<BaseRailing>()) {
      for (ElementId id : railing->getMultistoryStairsPlacementLevels()) text << level(id).getElevation();
      const Outline box = railing->getGRep()->getBBox();
      text << ":" << 3 * std::floor(box.getMin().z / 3 - 1) << "-" << 3 * std::round(box.getMax().z / 3 - 1) << " ";
    }
    return text.str();
  }
  BaseRailing& first() const { return *document.all<BaseRailing>().front(); }

  ElementId type = getSymbolIdMgr(&document)->getDefaultElementTypeId(TypeKinds::railing.group), other;
};

TEST_F(RailingLevelsTest, ALevelGetsRailingsOfItsOwnOnlyForAnotherType) {
  EXPECT_EQ(createOn(3, type).size(), 2u);
  EXPECT_EQ(showLevels(), "3:3-6 3:3-6 ");
  EXPECT_EQ(HeightHelper::createHelper(&first())->getSketchLevelId(), at(3));
  EXPECT_TRUE(createOn(3, other).empty());
  EXPECT_TRUE(createOn(6, type).empty());
  EXPECT_EQ(createOn(0, other).size(), 2u);
  EXPECT_EQ(showLevels(), "36:3-9 36:3-9 0:0-3 0:0-3 ");
  EXPECT_THROW(createOn(9, type), ArgumentException);
}

TEST_F(RailingLevelsTest, AStoreyOfItsOwnGetsTheRailingsThatItLacks) {
  change([&] { multistory().unpin(at(3)); });
  EXPECT_EQ(createOn(3, type).size(), 2u);
  EXPECT_TRUE(createOn(3, other).empty());
  change([&] { document.deleteElementAndChildren(first().getId()); });
  EXPECT_EQ(createOn(3, other).size(), 1u);
  EXPECT_EQ(showLevels(), "3:3-6 3:3-6 ");
}

TEST_F(RailingLevelsTest, PlacementLevelsAreThoseOfTheStairsUntilTheyAreSet) {
  change([&] { BaseRailing::create(&document, stairsId, type, RailingPlacementPosition::Treads); });
  EXPECT_EQ(showLevels(), "036:0-9 036:0-9 ");
  change([&] { first().setMultistoryStairsPlacementLevels({at(3), at(6)}); });
  EXPECT_EQ(showLevels(), "36:3-9 036:0-9 ");
  EXPECT_TRUE(first().getSubelementOnLevel(at(6)));
  EXPECT_FALSE(first().getSubelementOnLevel(at(0)));
  EXPECT_THROW(first().setMultistoryStairsPlacementLevels({at(9)}), ArgumentException);

  connect({12});
  EXPECT_EQ(showLevels(), "36:3-9 0369:0-12 ");
  const auto topLevelOf = [&](double elevation) {
    return SubelementHelper::createHelper(&stairs())
        ->getParameterValue(stairs().getGTagOfInstanceOnLevel(at(elevation)), ElementId(StairsParameter::topLevel))
        ->asElementId();
  };
  EXPECT_EQ(topLevelOf(6), at(9));
}

TEST_F(RailingLevelsTest, OneLevelGetsItsOwnTypeOrSketchOrLosesItsRailing) {
  change([&] { BaseRailing::create(&document, stairsId, type, RailingPlacementPosition::Treads); });
  const auto keyAt = [&](double elevation) { return stairs().getGTagOfInstanceOnLevel(at(elevation)); };
  auto parts = SubelementHelper::createHelper(&first());
  change([&] { parts->changeTypeId(keyAt(3), other); });
  EXPECT_EQ(showLevels(), "06:0-9 036:0-9 3:3-6 ");
  change([&] { multistory().setActualTreadDepth(1.25); });
  for (const BaseRailing* railing : document.all<BaseRailing>())
    EXPECT_NEAR(railing->getPath().front()->approxLength(), 5 * 1.25, 1e-6) << "it no longer follows the stairs";
  change([&] { EXPECT_NE(parts->getOrCreateSketchId(keyAt(0)), first().getSketchId()); });
  EXPECT_EQ(showLevels(), "6:6-9 036:0-9 3:3-6 0:0-3 ");
  change([&] { parts->deleteSubelement(keyAt(6)); });
  EXPECT_EQ(showLevels(), "036:0-9 3:3-6 0:0-3 ");
}

TEST_F(RailingLevelsTest, SeveralRailsGetTypesOfTheirOwnInOneEdit) {
  change([&] {
    auto& railingType = *document.get<BaseRailingAttr>(type);
    railingType.setPrimaryHandRailTypeId(HandRailType::create(&document, {}, 2, {})->getId());
    railingType.setPrimaryHandRailPosition(HandRailPosition::Left);
    BaseRailing::create(&document, stairsId, type, RailingPlacementPosition::Treads);
  });
  const Arr<ContinuousRail*> rails = document.all<ContinuousRail>();
  ASSERT_GE(rails.count(), 4);
  const auto unlockAndChange = [&](ContinuousRail& rail) {
    setPositionLocked(rail, false);
    const ElementId own = document.addSymbol(rail.getType()->createIdenticalSymbol());
    EXPECT_EQ(rail.changeTypeId(own), ErrCode::ok);
    return own;
  };
  std::vector<ElementId> own;
  change([&] {
    for (ContinuousRail* rail : rails) own.push_back(unlockAndChange(*rail));
  });
  for (std::size_t i = 0; i < own.size(); ++i) EXPECT_EQ(rails[i]->getTypeId(), own[i]);
}

TEST_F(RailingLevelsTest, ANewLevelGetsTheRailingsOfTheLowest) {
  change([&] { BaseRailing::create(&document, stairsId, type, RailingPlacementPosition::Treads); });
  change(
      [&] { SubelementHelper::createHelper(&first())->changeTypeId(stairs().getGTagOfInstanceOnLevel(at(3)), other); });
  connect({12});
  EXPECT_EQ(showLevels(), "069:0-12 0369:0-12 3:3-6 ");
}

TEST_F(RailingLevelsTest, ACopyStaysOnItsLevelOrGoesToAnotherOne) {
  createOn(0, type);
  crs::Map<ElementId, ElementId> copies;
  change([&] { EXPECT_EQ(pasteElements(&document, {first().getId()}, {.origin = {0, 0.5, 0}}, copies), ErrCode::ok); });
  EXPECT_EQ(showLevels(), "0:0-3 0:0-3 0:0-3 ");
  change([&] { EXPECT_EQ(pasteElementsToLevel(&document, {first().getId()}, at(0), at(3), copies), ErrCode::ok); });
  EXPECT_EQ(showLevels(), "0:0-3 0:0-3 0:0-3 3:3-6 ");
  change([&] { EXPECT_EQ(pasteElementsToLevel(&document, {first().getId()}, at(0), at(9), copies), ErrCode::ok); });
  EXPECT_FALSE(document.get<BaseRailing>(copies[first().getId()])->railingHasHost()) << "no storey begins there";
}

// It climbs with the stairs that stands there, or lies on the level.
TEST(RailingOfOneStorey, IsCopiedToAnotherOneWithoutItsStairs) {
  for (const bool isOnFlight : {false, true}) {
    HouseWithRailings house({.turns = {FlightPlan::Left}});
    ADocument& document = house.document;
    house.edit([&] { document.addElement(makeOwner<Level>(&document, 20.)); });
    const ElementId railing = house.railing(0).getId();
    if (isOnFlight) house.edit([&] { house.railing(0).setHostId(house.runs[0]); });
    const Outline box = house.railing(0).getGRep()->getBBox();
    crs::Map<ElementId, ElementId> copies, above;
    debugWarnings().clear();
    const auto copy = [&](ElementId id, crs::Map<ElementId, ElementId>& to) {
      house.edit([&] { EXPECT_EQ(pasteElementsToLevel(&document, {id}, house.ground, house.upper, to), ErrCode::ok); });
    };
    copy(railing, copies);
    EXPECT_FALSE(document.get<BaseRailing>(copies[railing])->railingHasHost());
    copy(house.stairsId, above);
    copy(railing, copies);
    const auto& climbing = *document.get<BaseRailing>(copies[railing]);
    EXPECT_EQ(climbing.getHostId(), above[isOnFlight ? house.runs[0] : house.stairsId]);
    EXPECT_EQ(show(climbing.getGRep()->getBBox().getMax()), show(box.getMax() + zAxis * 10));
    EXPECT_TRUE(debugWarnings().empty());
  }
}

// The two that are left stand at one path.
TEST_F(RailingLevelsTest, AnEditOfTheStairsBringsNoDeletedRailingBack) {
  change([&] { BaseRailing::create(&document, stairsId, type, RailingPlacementPosition::Treads); });
  change(
      [&] { SubelementHelper::createHelper(&first())->changeTypeId(stairs().getGTagOfInstanceOnLevel(at(3)), other); });
  change([&] { document.deleteElementAndChildren(document.all<BaseRailing>()[1]->getId()); });
  StairsEditScope again(&document, "again");
  again.start(stairsId);
  change([&] { run(0).setActualRunWidth(4); });
  again.commit();
  EXPECT_EQ(showLevels(), "06:0-9 3:3-6 ");
}

TEST_F(RailingLevelsTest, AStoreyThatIsRaisedTakesItsRailingAlongBeforeThatChanges) {
  change([&] { BaseRailing::create(&document, stairsId, type, RailingPlacementPosition::Treads); });
  const std::function<void()> changes[] = {[&] { first().flip(); }, [&] { first().changeTypeId(other); },
                                           [&] { first().setMultistoryStairsPlacementLevels({at(0)}); }};
  const bool isFlipped = first().isFlipped();
  for (const auto& changeFirst : changes) {
    change([&] {
      level(at(9)).setElevation(9.6);
      changeFirst();
    });
    int numAlongside = 0;
    for (const BaseRailing* railing : document.all<BaseRailing>())
      if (railing != &first() && railing->getRegisteredLocation() == first().getRegisteredLocation())
        numAlongside += railing->isFlipped() == isFlipped && railing->getTypeId() == type;
    EXPECT_EQ(numAlongside, 1);
    document.undo();
  }
}

// A sketched run stays as it was drawn, and so may never fill the storey of its member; nor does a lower one beside it,
// though it grows.
TEST(RailingOnMultistoryStairs, StandsOnAMemberThatDoesNotFillItsStorey) {
  House house({});
  ADocument& document = house.document;
  house.edit([&] {
    EXPECT_EQ(house.run(0).convertToSketched(&document), ErrCode::ok);
    const GLine path({0, 20, 0}, {3, 20, 0});
    StairsRun::createStraightRun(&document, house.stairsId, &path, StairsRunLocationPathJustification::Center);
  });
  house.scope->commit();
  ElementId multistory, railing;
  house.edit([&] { multistory = MultistoryStairs::create(&house.stairs())->getId(); });
  house.edit([&] {
    const ElementId level = document.addElement(makeOwner<Level>(&document, 24.));
    document.get<MultistoryStairs>(multistory)->connectLevels({level});
    const CurveLoop path = polyline({{1, 1, 0}, {5, 1, 0}});
    railing = BaseRailing::create(&document, &path, defaultRailingType(document), house.ground)->getId();
  });
  StairsElement& member = *document.get<MultistoryStairs>(multistory)->getStairsOnLevel(house.upper);
  ASSERT_FALSE(member.areComponentsExpandedBetweenElevationRange());
  house.edit([&] { document.get<BaseRailing>(railing)->setHostId(member.getId()); });
  EXPECT_NEAR(document.get<BaseRailing>(railing)->getOutline(true).getMin().z, 14, 0.5);
  Inspector().requireSameWhenLoaded(document);
}

// The third flight lies over the first one.
TEST(RailingOnMultistoryStairs, StaysOnTheFlightOnWhichItWasDrawn) {
  House house({.turns = {FlightPlan::BackOnTheLeft, FlightPlan::BackOnTheLeft}, .height = 9});
  ADocument& document = house.document;
  house.scope->commit();
  ElementId id, multistoryId;
  house.edit([&] {
    const CurveLoop path = polyline({{0, 1, 0}, {4, 1, 0}});
    id = BaseRailing::create(&document, &path, defaultRailingType(document), house.ground)->getId();
  });
  house.edit([&] { document.get<BaseRailing>(id)->setHostId(house.runs[2]); });
  house.edit([&] {
    multistoryId = MultistoryStairs::create(&house.stairs())->getId();
    document.get<MultistoryStairs>(multistoryId)
        ->connectLevels({document.addElement(makeOwner<Level>(&document, 18.))});
  });
  const auto railOf = [&](const BaseRailing& railing) {
    return document.get<ContinuousRail>(railing.getTopRail())->getPath();
  };
  const double before = railOf(*document.get<BaseRailing>(id)).front()->getEnd(0).z;
  crs::Map<ElementId, ElementId> copies;
  const struct {
    const char* name;
    std::function<void()> work;
    std::string levels;
  } cases[] = {
      {"split",
       [&] {
         BaseRailing& railing = *document.get<BaseRailing>(id);
         EXPECT_EQ(splitElement(railing, {railOf(railing).front()->evaluate(0.4, true)}), ErrCode::ok);
       },
       "0,9 0,9 "},
      {"another type",
       [&] {
         const ElementId other =
             document.addSymbol(document.get<BaseRailingAttr>(defaultRailingType(document))->createIdenticalSymbol());
         EXPECT_EQ(SubelementHelper::createHelper(document.get<BaseRailing>(id))->changeTypeId(1, other), ErrCode::ok);
       },
       "0 9 "},
      {"copy", [&] { EXPECT_EQ(pasteElements(&document, {id}, Trf(), copies), ErrCode::ok); }, "0,9 0,9 "},
      {"unpinned and pinned",
       [&] {
         auto& multistory = *document.get<MultistoryStairs>(multistoryId);
         multistory.unpin(house.upper);
         multistory.pin(house.upper);
       },
       "0 9 "},
  };
  for (const auto& [name, work, levels] : cases) {
    SCOPED_TRACE(name);
    EXPECT_EQ(house.edit(work), TransactionStatus::Committed);
    std::ostringstream shown;
    for (const BaseRailing* railing : document.all<BaseRailing>()) {
      const char* comma = "";
      for (ElementId level : railing->getMultistoryStairsPlacementLevels())
        shown << std::exchange(comma, ",") << house.level(level).getElevation();
      shown << " ";
      EXPECT_GE(railOf(*railing).front()->getEnd(0).z, before - 1e-6);
    }
    EXPECT_EQ(shown.str(), levels);
    document.undo();
  }
}

TEST(RailingLevels, StaysOnItsStairsWhenTheLevelGoesOnWhichItWasDrawn) {
  House house({});
  house.scope->commit();
  ADocument& document = house.document;
  ElementId drawnOn, id;
  house.edit([&] {
    drawnOn = document.addElement(makeOwner<Level>(&document, 5.));
    const CurveLoop path = polyline({{1, 1, 0}, {5, 1, 0}});
    id = BaseRailing::create(&document, &path, defaultRailingType(document), drawnOn)->getId();
  });
  const auto height = [&] { return document.get<BaseRailing>(id)->getOutline(true).getMin().z; };
  const double before = height();
  house.edit([&] { document.get<BaseRailing>(id)->setHostId(house.stairsId); });
  const double onStairs = height();
  house.edit([&] { document.get<BaseRailing>(id)->removeHost(); });
  EXPECT_DOUBLE_EQ(height(), before);
  document.undo();
  house.edit([&] { document.deleteElementAndChildren(drawnOn); });
  ASSERT_TRUE(document.get<BaseRailing>(id));
  EXPECT_DOUBLE_EQ(height(), onStairs);
  EXPECT_EQ(findFaults(document), "");
  Inspector().requireSameWhenLoaded(document);
}

TEST(RailingLevels, StaysInItsPlaceWhenItLeavesAStairsThatWasMoved) {
  for (const bool wasDrawn : {false, true}) {
    HouseWithRailings house({.turns = {FlightPlan::Left}});
    ADocument& document = house.document;
    ElementId id = house.railing(0).getId();
    if (wasDrawn)
      house.edit([&] {
        const CurveLoop path = polyline({{0, 1, 0}, {4, 1, 0}});
        id = BaseRailing::create(&document, &path, defaultRailingType(document), house.ground)->getId();
        document.get<BaseRailing>(id)->setHostId(house.stairsId);
      });
    const Trf turn{.x = {0, 1, 0}, .y = {-1, 0, 0}, .origin = {7, 3, 0}};
    house.edit([&] { EXPECT_EQ(transformElements(document, {house.stairsId}, turn), ErrCode::ok); });
    const std::string before = showPath(*document.get<BaseRailing>(id));
    house.edit([&] { document.get<BaseRailing>(id)->removeHost(); });
    EXPECT_EQ(showPath(*document.get<BaseRailing>(id)), before);
    house.edit([&] { document.get<BaseRailing>(id)->setHostId(house.stairsId); });
    EXPECT_EQ(showPath(*document.get<BaseRailing>(id)), before);
    EXPECT_EQ(findFaults(document), "");
  }
}

TEST(RailingLevels, TakesItsSketchToAnotherLevel) {
  ADocument document;
  Transaction transaction(&document, "railing");
  const ElementId old = document.addElement(makeOwner<Level>(&document, 0.)),
                  other = document.addElement(makeOwner<Level>(&document, 9.));
  const CurveLoop path = polyline({{1, 1, 0}, {5, 1, 0}});
  const ElementId id = BaseRailing::create(&document, &path, defaultRailingType(document), old)->getId();
  document.regenerate();
  document.get<BaseRailing>(id)->setParameterValue(ElementId(RailingParameter::baseLevel),
                                                   ElementIdParameterValue(other));
  document.regenerate();
  document.deleteElementAndChildren(old);
  document.regenerate();
  ASSERT_TRUE(document.get<BaseRailing>(id));
  EXPECT_GT(document.get<BaseRailing>(id)->getOutline(true).getMin().z, 9);
}

TEST(RailingLevels, OnAStairsWithoutRunsARailingLiesAtItsFoot) {
  House house({});
  house.scope->commit();
  ADocument& document = house.document;
  ElementId railing;
  house.edit([&] {
    const CurveLoop path = polyline({{1, 1, 0}, {5, 1, 0}});
    railing = BaseRailing::create(&document, &path, defaultRailingType(document), house.upper)->getId();
    document.deleteElementsAndChildren(house.stairs().getStairsRuns());
  });
  house.edit([&] { document.get<BaseRailing>(railing)->setHostId(house.stairs().getId()); });
  EXPECT_NEAR(document.get<BaseRailing>(railing)->getOutline(true).getMax().z, 3, 1e-6);
  Inspector().requireSameWhenLoaded(document);
}

}  // namespace
