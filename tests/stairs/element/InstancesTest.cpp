// Instances of a member of a multistory stairs, storeys and their tags.
#include "stairs/element/StairsFixture.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsDataCell.h"

namespace {

using Ids = Arr<ElementId>;

// The only member of a multistory stairs.
class InstancesTest : public StairsTest {
 protected:
  InstancesTest() : stairs(stairsBetween(*ground, *upper)) {
    edit([&] {
      // With ground at 0 and upper at 10, the levels now lie 10 apart, and the stairs itself fills
      // the lowest storey.
      second = level(20).getId();
      third = level(30).getId();
      MultistoryStairs::create(&stairs);
    });
  }
  StairsElement& stairs;
  ElementId second, third;
};

}  // namespace

TEST_F(InstancesTest, IndexesAreNeverUsedAgain) {
  edit([&] {
    EXPECT_TRUE(stairs.addInstance(second));
    // The refused repeat still uses up an index: second holds 1, this call takes 2, and so third
    // gets 3. The stairs' own base level counts as 0.
    EXPECT_FALSE(stairs.addInstance(second));
    EXPECT_TRUE(stairs.addInstance(third));
    EXPECT_EQ(stairs.getGTagOfInstanceOnLevel(second), 1);
    EXPECT_EQ(stairs.getGTagOfInstanceOnLevel(third), 3);
    EXPECT_EQ(stairs.getGTagOfInstanceOnLevel(ground->getId()), 0);
    EXPECT_EQ(stairs.getLevelIdFromGTagOfInstance(3), third);
    EXPECT_EQ(stairs.getLevelIdFromGTagOfInstance(0), ground->getId());

    EXPECT_EQ(stairs.removeInstance(second), ErrCode::ok);
    EXPECT_EQ(stairs.removeInstance(second), ErrCode::failed);
    EXPECT_EQ(stairs.getIndexOfALevel(second), -1);
    // Clearing all instances starts the numbering afresh, so third gets 1 this time.
    stairs.clearLevelsOfInstances();
    stairs.addInstance(third);
    EXPECT_EQ(stairs.getIndexOfALevel(third), 1);
  });
}

TEST_F(InstancesTest, ReachUpToTheNextLevel) {
  edit([&] {
    const ElementIdSet levels{ground->getId(), upper->getId(), second, third};
    stairs.updateInstancesUpToLevel(levels);
    // Without instances there is no level to reach up to, and the sorted list leaves out even the
    // base level, which it includes once there are some.
    EXPECT_FALSE(stairs.getInstancesUpToLevelId().isValid());
    EXPECT_TRUE(stairs.getSortedLevelsOfInstances(true).empty());
    stairs.addInstance(second);
    stairs.addInstance(upper->getId());
    stairs.updateInstancesUpToLevel(levels);
    // The highest instance stands on second at 20, so it reaches up to the next level of the set,
    // third at 30.
    EXPECT_EQ(stairs.getInstancesUpToLevelId(), third);
    EXPECT_EQ(stairs.getSortedLevelsOfInstances(true), (Ids{ground->getId(), upper->getId(), second}));
    stairs.addInstance(third);
    stairs.updateInstancesUpToLevel(levels);
    // An instance on the topmost level has no next level above it, which gives an invalid id.
    EXPECT_FALSE(stairs.getInstancesUpToLevelId().isValid());
  });
}

TEST_F(InstancesTest, MoveAndDieWithTheirLevels) {
  edit([&] {
    auto& cell = *stairs.getCellForWrite<MultistoryStairsDataCell>();
    cell.addALevelOfInstance(upper->getId());
    // The instance moves to another level and keeps its index 1.
    EXPECT_EQ(cell.remapALevelOfInstance(upper->getId(), second, false), ErrCode::ok);
    EXPECT_EQ(cell.getIndexOfALevel(second), 1);
    cell.addALevelOfInstance(third);
    // Refused because third already has an instance, and a level can hold only one.
    EXPECT_EQ(cell.remapALevelOfInstance(second, third, true), ErrCode::failed);
    document.deleteElementAndChildren(second);
  });
  EXPECT_EQ(stairs.getLevelsOfInstances(), ElementIdSet{third});
}

TEST_F(InstancesTest, PinnedStateIsFixedByInstances) {
  EXPECT_TRUE(stairs.getIsPinned());
  edit([&] {
    stairs.addInstance(second);
    stairs.setIsPinned(false);
    // While there are instances, the call to unpin has no effect. It works as soon as they are
    // cleared.
    EXPECT_TRUE(stairs.getIsPinned());
    stairs.clearLevelsOfInstances();
    stairs.setIsPinned(false);
    EXPECT_FALSE(stairs.getIsPinned());
  });
}

TEST_F(InstancesTest, MemberKeepsItsRisersWhenItsHeightChanges) {
  edit([&] { stairs.setActualRiserHeight(0.625); });
  // A height of 10 with risers of 0.625 makes 16 risers. At 10.001 they would have to grow to
  // about 0.62506, so a 17th is added instead.
  edit([&] { stairs.setTopLevelOffset(0.001); });
  EXPECT_EQ(stairs.getDesiredNumberOfRisers(), 17);  // one more than before: none may grow
}

TEST_F(StairsTest, StoreysAreCountedFromTheBaseLevel) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  EXPECT_EQ(stairs.getNumberOfStories(), 1);
  edit([&] {
    const ElementId roof = level(30).getId(), cellar = level(-10).getId();
    stairs.setMultistoryUpToLevelId(roof);
    // Storeys of 10 from the base at 0 up to the roof at 30 make three, and the offset found below
    // for the roof is the full 30.
    EXPECT_EQ(stairs.getNumberOfStories(), 3);
    double offset = 0;
    EXPECT_EQ(stairs.getGTagOfInstanceOnLevel(roof, &offset, true), 3);
    EXPECT_NEAR(offset, 30, 1e-6);
    EXPECT_EQ(stairs.getGTagOfInstanceOnLevel(cellar, nullptr, true), -3);
    EXPECT_EQ(stairs.getGTagOfInstanceOnLevel(ground->getId(), nullptr, true), 0);
    stairs.setTopLevelId(invalidElementId);
    stairs.setTopLevelOffset(10);  // storeys without a height
    EXPECT_EQ(stairs.getGTagOfInstanceOnLevel(roof, nullptr, true), 0);
    stairs.setTopLevelOffset(0);
  });
  EXPECT_EQ(StairsElement::getStoryIdxByGInstanceTag(10002005), 2);
  EXPECT_EQ(StairsElement::getStoryIdxByGInstanceTag(9999000), -1);
  EXPECT_EQ(StairsElement::getStoryIdxByGInstanceTag(9999500), 0);
}
