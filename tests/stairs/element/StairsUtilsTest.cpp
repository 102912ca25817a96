#include "Tarvek/Exceptions.h"
#include "stairs/element/StairsFixture.h"
#include "stairs/element/StairsUtils.h"

namespace {

class StairsUtilities : public StairsTest {
 protected:
  StairsElement& stairs = stairsBetween(*ground, *upper);
  StairsElement& other = stairsBetween(*ground, *upper);
};

TEST_F(StairsUtilities, TellWhichComponentsBelongTogether) {
  const ElementId first = run(stairs, 0, 5).getId(), second = landing(stairs, 5).getId(),
                  foreign = run(other, 0, 5).getId();
  EXPECT_TRUE(StairsUtils::belongToTheSameStairs(&document, first, second));
  EXPECT_FALSE(StairsUtils::belongToTheSameStairs(&document, first, foreign));
  EXPECT_FALSE(StairsUtils::belongToTheSameStairs(&document, first, stairs.getId()));
}

TEST_F(StairsUtilities, OnlyRunsThatAreNotSketchedAreComponentRuns) {
  EXPECT_FALSE(StairsUtils::hasComponentRun(&stairs));
  TestComponent& sketched = run(stairs, 0, 5);
  edit([&] { sketched.makeSketched(); });
  landing(stairs, 5);
  EXPECT_FALSE(StairsUtils::hasComponentRun(&stairs));
  run(stairs, 5, 10);
  EXPECT_TRUE(StairsUtils::hasComponentRun(&stairs));
}

TEST_F(StairsUtilities, AnswerFromTheTypeOfTheStairs) {
  auto* type = document.get<StairsType>(stairs.getTypeId());
  EXPECT_EQ(StairsUtils::getStairsLandingTypeId(&document, stairs.getId()), type->getLandingTypeId());
  EXPECT_EQ(StairsUtils::getStairsLandingTypeId(&document, invalidElementId), invalidElementId);
  EXPECT_THROW(StairsUtils::getStairsLandingTypeId(&document, ground->getId()), ArgumentNullException);
  edit([&] { type->setConstructionMethod(StairsConstructionMethod::Precast); });
  EXPECT_FALSE(StairsUtils::isCastInPlaceStairs(&stairs));
  edit([&] { type->setConstructionMethod(StairsConstructionMethod::CastInPlace); });
  EXPECT_TRUE(StairsUtils::isCastInPlaceStairs(&stairs));
}

TEST_F(StairsUtilities, ComponentsFollowThePhasesOfTheirStairs) {
  const TestComponent& component = run(stairs, 0, 5);
  edit([&] {
    stairs.setPhaseCreated_(ElementId(11));
    stairs.setPhaseDemolished_(ElementId(12));
  });
  Arr<Atom> parents;
  EXPECT_EQ(StairsUtils::syncStairsComponentPhaseIdsWithStairs(&document, component.getId(), &parents), ErrCode::ok);
  EXPECT_EQ(parents, (Arr<Atom>{{AtomKind::parameter, stairs.getId(), std::int64_t(-1012100)},
                                {AtomKind::parameter, stairs.getId(), std::int64_t(-1012101)}}));
  EXPECT_EQ(component.getPhaseCreated_(), invalidElementId);
  edit([&] {
    EXPECT_EQ(StairsUtils::syncStairsComponentPhaseIdsWithStairs(&document, component.getId(), nullptr), ErrCode::ok);
  });
  EXPECT_EQ(component.getPhaseCreated_(), ElementId(11));
  EXPECT_EQ(component.getPhaseDemolished_(), ElementId(12));
  EXPECT_EQ(StairsUtils::syncStairsComponentPhaseIdsWithStairs(&document, ground->getId(), nullptr), ErrCode::failed);
}

}  // namespace
