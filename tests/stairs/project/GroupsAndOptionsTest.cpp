/*
 * Tests how stairs and railings behave as members of groups, worksets and design options: what is
 * refused, what follows along and what new elements inherit. Some tests work on a live document
 * and compare it before and after a step, such as grouping, undoing or leaving the group. Others
 * save nothing of the new state by hand but load the document as an older one, so that an upgrade
 * runs, and then look up elements in the loaded copy by the ids of the first.
 */
#include "Lumora/GRep.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/ElementGroup.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/RegenHelper.h"
#include "TolvaneDB/Workset.h"
#include "Velkin/DBView3d.h"
#include "Velkin/SplitHelper.h"
#include "fixtures/Drawings.h"
#include "fixtures/OlderDocument.h"
#include "fixtures/OlderStairs.h"
#include "fixtures/Railings.h"
#include "legacy/stairs/Stairs_LegacySketchHelper.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/type/StairsRailingAttr.h"
#include "stairs/multistory/MultistoryStairs.h"

namespace {

// The group is the gate: while it is closed, starting the edit mode throws, and between the two
// calls of setIsEdited the same stairs can be changed.
TEST(GroupedStairs, IsEditedOnlyWhileItsGroupIsAndMovesAndDiesWithIt) {
  HouseWithRailings house;
  ElementGroup* group = nullptr;
  house.edit([&] { group = ElementGroup::create(&house.document, {house.stairsId}); });
  EXPECT_FALSE(MultistoryStairs::isAcceptableForMultistoryStairs(&house.stairs()));
  EXPECT_THROW(StairsEditScope(&house.document, "edit").start(house.stairsId), ArgumentException);
  house.edit([&] { group->setIsEdited(true); });
  house.editInMode([&] { house.run(0).setActualRunWidth(5); });
  house.edit([&] { group->setIsEdited(false); });

  // Measured anew at each call. The first measurement has to come after the run was widened, as
  // that may shift the corner of the box too.
  const auto start = [&] { return house.stairs().getGRep()->getBBox().getMin(); };
  const XYZ before = start();
  house.edit([&] {
    EXPECT_EQ(transformElements(house.document, {group->getId()}, {.origin = {3, 0, 0}}), ErrCode::ok);
  });
  EXPECT_LT(vecDist(start(), before + XYZ(3, 0, 0)), 1e-9);
  EXPECT_EQ(findFaults(house.document), "");
  house.edit([&] { house.document.deleteElementAndChildren(group->getId()); });
  EXPECT_TRUE(house.document.all<StairsElement>().empty());
}

// The last argument of create makes the group an unplaced one.
TEST(GroupedStairs, OfAnUnplacedOneNoRailingOrRailIsSeen) {
  HouseWithRailings house;
  const DBViewPlan& plan = addPlan(house.document, house.ground);
  house.edit([&] { ElementGroup::create(&house.document, {house.stairsId}, false); });
  EXPECT_EQ(plan.draw()->numSubNodes(), 0);
  Arr<Atom> parents;
  house.document.all<ContinuousRail>().at(0)->getRegenHelper()->addAppearanceParents(parents);
  EXPECT_TRUE(parents.empty());
  // Takes back the grouping alone. That the plan then shows something proves that it was empty
  // because of the group, and not for want of anything to draw.
  house.document.undo();
  EXPECT_GT(plan.draw()->numSubNodes(), 2);
}

TEST(GroupedStairs, WhatIsMadeOfARepeatedOneJoinsItsGroup) {
  for (const bool isPlaced : {true, false}) {
    House house({});
    house.scope->commit();
    ADocument& document = house.document;
    ElementId group, view;
    house.edit([&] {
      // Each call replaces the level set before, so the stairs ends up repeated as far as the
      // level at 50.
      for (double z : {30, 40, 50})
        house.stairs().setMultistoryUpToLevelId(document.addElement(makeOwner<Level>(&document, z)));
      group = ElementGroup::create(&document, {house.stairsId}, isPlaced)->getId();
      view = document.addElement(makeOwner<DBView3d>(&document));
    });
    // The upgrade turns the one repeated stairs into a MultistoryStairs with a stairs for each
    // storey: five levels leave four storeys between them.
    const auto loaded = OlderDocument(document).with("before StairsElementWithMultistroyUpToLevelUpgrade").load();
    EXPECT_EQ(findFaults(*loaded), "");
    ASSERT_EQ(loaded->all<StairsElement>().count(), 4);
    EXPECT_EQ(loaded->all<MultistoryStairs>().at(0)->getElementGroup(), loaded->getElement(group));
    for (const StairsElement* stairs : loaded->all<StairsElement>()) {
      EXPECT_EQ(stairs->getElementGroup(), loaded->getElement(group));
      EXPECT_EQ(loaded->getElement(stairs->getBaseLevelId())->isUnplaced_(), !isPlaced);
    }
    // A placed group uses the levels of the document and owns none. An unplaced one has five of
    // its own, on which its stairs stand, besides the five that remain in the document.
    EXPECT_EQ(findAllLevels(*loaded).count(), 5);
    EXPECT_EQ(findAllLevels(*loaded, group).count(), isPlaced ? 0 : 5);
    EXPECT_EQ(loaded->get<DBView>(view)->draw()->numSubNodes() > 0, isPlaced);
  }
}

// The symbol is not named when the group is made; the upgrade on loading has to bring it in.
TEST_F(OlderStairsTest, ItsSymbolFollowsItIntoItsGroup) {
  drawStraight();
  finish();
  const ElementId group = ElementGroup::create(&document, {stairsId})->getId();
  transaction.commit();
  const auto loaded = OlderDocument(document).with("before 813.0").load();
  EXPECT_EQ(loaded->getElement(symbol().getId())->getElementGroup(), loaded->getElement(group));
}

// Both worksets hold a railing type of the same kind, so the name alone decides: the old built-in
// one is replaced, and one that a user chose stays.
TEST(Worksets, ThatOfTheOldestRailingTypesGetsItsPresentName) {
  ADocument document;
  Transaction transaction(&document, "worksets");
  for (const char* name : {"Stair Railing Types", "Mine"}) {
    const ElementId type = document.addSymbol(makeOwner<StairsRailingAttr>(&document, 3., 0, 0.5, 2, 0., false));
    document.addElement(makeOwner<Workset>(&document, name, ElementIdSet{type}));
  }
  transaction.commit();
  const auto loaded = OlderDocument(document).with("before 895.0").load();
  EXPECT_EQ(loaded->all<Workset>()[0]->getName().utf8(), "Railing Types");
  EXPECT_EQ(loaded->all<Workset>()[1]->getName().utf8(), "Mine");
}

// A plain element serves as the option, since only its id is compared. It is set before the
// multistory stairs is made, which takes it over at creation.
TEST(DesignOptions, AMultistoryStairsTakesThatOfItsStairsAndGivesItToPastedRailings) {
  HouseWithRailings house;
  ElementId option;
  house.edit([&] {
    house.stairs().setDesignOptionId(option = house.document.addElement(makeOwner<Element>()));
    EXPECT_EQ(MultistoryStairs::create(&house.stairs())->getDesignOptionId(), option);
  });
  crs::Map<ElementId, ElementId> copies;
  const ElementId railing = house.railing(0).getId();
  house.edit([&] { EXPECT_EQ(copyElementsInPlace(&house.document, {railing}, copies), ErrCode::ok); });
  EXPECT_EQ(house.document.getElement(copies[railing])->getDesignOptionId(), option);
}

// Seen from upper, the level at 6 comes before the roof at 8, but it belongs to an option that the
// stairs is not in, so the top becomes the roof. Once the stairs is in that option too, the same
// call gives the level at 6.
TEST_F(OlderStairsTest, OnANewSketchPlaneItPassesOverLevelsOfOtherDesignOptions) {
  const ElementId option = document.addElement(makeOwner<Element>());
  const ElementId optional = document.addElement(makeOwner<Level>(&document, 6.));
  const ElementId roof = document.addElement(makeOwner<Level>(&document, 8.));
  document.getElement(optional)->setDesignOptionId(option);
  const auto topFrom = [&](ElementId level) {
    stairs().getSketchHelper()->updateForNewSketchPlane(&document, stairs().getSketch(),
                                                        document.get<Level>(level)->getOrCreateSketchPlaneId());
    return stairs().getTopId();
  };
  EXPECT_EQ(topFrom(upper), roof);
  EXPECT_EQ(countWarningsWith("design option restrictions"), 0);
  // Here the sketch plane itself lies on the level of the other option, which cannot be passed
  // over and brings the warning.
  topFrom(optional);
  EXPECT_EQ(countWarningsWith("design option restrictions"), 1);
  stairs().setDesignOptionId(option);
  EXPECT_EQ(topFrom(upper), optional);
}

// The same split is tried twice, in the middle of the path of 8. As it succeeds once the railing
// has left the group, membership was the reason for the refusal.
TEST_F(FreeRailingTest, InAGroupItIsNotSplit) {
  BaseRailing& railing = add(polyline({{0, 0, 10}, {8, 0, 10}}));
  ElementGroup::create(&document, {railing.getId()});
  EXPECT_NE(splitElement(railing, {{4, 0, 13}}), ErrCode::ok);
  railing.getElementGroup()->getGroupHelperForWrite()->removeMembers(&document, {railing.getId()});
  EXPECT_EQ(splitElement(railing, {{4, 0, 13}}), ErrCode::ok);
}

}  // namespace
