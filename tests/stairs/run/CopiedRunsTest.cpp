#include "TolvaneDB/CopyElements.h"
#include "fixtures/House.h"
#include "stairs/run/RunFixture.h"

namespace {

using CopiedRuns = JoinedRunsTest;

TEST_F(CopiedRuns, StandWhereTheyWereWithoutTheLanding) {
  crs::Map<ElementId, ElementId> newIds;
  const std::string before = places();
  edit([&] { EXPECT_EQ(copyElementsInPlace(&document, {lower.getId()}, newIds), ErrCode::ok); });
  const auto* copy = document.get<StairsRun>(newIds[lower.getId()]);
  ASSERT_TRUE(copy);
  EXPECT_EQ(placeOf(*copy), placeOf(lower));
  EXPECT_TRUE(copy->getLogicJoinInfo().getAllJoins().empty());
  EXPECT_EQ(stairs->getStairsRuns().count(), 3);
  EXPECT_EQ(places(), before);
}

TEST_F(CopiedRuns, TakeTheLandingAlongWhereTheyAreMoved) {
  const std::string before = places();
  const auto middleOf = [](const StairsLanding& component) {
    const auto box = component.getBoundaryCurves()->computeBBox();
    return (box->getMin() + box->getMax()) / 2;
  };
  Trf shift;
  shift.setToTranslation({0, 30, 0});
  for (const ElementIdSet& picked : {ElementIdSet{landing->getId()}, ElementIdSet{lower.getId(), landing->getId()},
                                     ElementIdSet{lower.getId(), landing->getId(), upper.getId()}}) {
    SCOPED_TRACE(picked.count());
    crs::Map<ElementId, ElementId> newIds;
    edit([&] { EXPECT_EQ(pasteElements(&document, picked, shift, newIds), ErrCode::ok); });
    const auto* copy = document.get<StairsLanding>(newIds[landing->getId()]);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getIsAutomatic(), picked.count() == 3);
    EXPECT_EQ(copy->getLogicJoinInfo().getNumOfJoins(), picked.count() - 1);
    EXPECT_LT(vecDist(middleOf(*copy), middleOf(*landing) + XYZ(0, 30, 0)), 1e-9);
    EXPECT_EQ(findFaults(document), "");
    EXPECT_EQ(places(), before);
    document.undo();
  }
}

TEST_F(CopiedRuns, AreJoinedAsBeforeInACopyOfTheStairs) {
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  crs::Map<ElementId, ElementId> newIds;
  edit([&] { EXPECT_EQ(copyElementsInPlace(&document, {stairs->getId()}, newIds), ErrCode::ok); });
  const auto* copy = document.get<StairsElement>(newIds[stairs->getId()]);
  ASSERT_TRUE(copy);
  EXPECT_TRUE(copy->allComponentsJoined());
  EXPECT_EQ(placeOf(*document.get<StairsRun>(newIds[upper.getId()])), placeOf(upper));
  edit([&] { document.deleteElementAndChildren(copy->getId()); });
  EXPECT_EQ(stairs->getStairsRunsAndLandings().count(), 3);
}

}  // namespace
