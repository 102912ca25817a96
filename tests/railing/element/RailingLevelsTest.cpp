#include "../../stairs/multistory/Tower.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/Subelement.h"
#include "TolvaneDB/SubelementHelper.h"
#include "fixtures/Inspector.h"
#include "fixtures/Railings.h"
#include "frame/BuiltInParameters.h"
#include "railing/type/BaseRailingAttr.h"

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

TEST_F(RailingLevelsTest, ANewLevelGetsTheRailingsOfTheLowest) {
  change([&] { BaseRailing::create(&document, stairsId, type, RailingPlacementPosition::Treads); });
  change(
      [&] { SubelementHelper::createHelper(&first())->changeTypeId(stairs().getGTagOfInstanceOnLevel(at(3)), other); });
  connect({12});
  EXPECT_EQ(showLevels(), "069:0-12 0369:0-12 3:3-6 ");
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
