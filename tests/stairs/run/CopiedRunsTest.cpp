#include "TolvaneDB/CopyElements.h"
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
