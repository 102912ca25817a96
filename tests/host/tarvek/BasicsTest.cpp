#include <gtest/gtest.h>

#include "Tarvek/Arr.h"
#include "Tarvek/DebugLog.h"
#include "Tarvek/ElementIdIndexPairSet.h"
#include "Tarvek/Exceptions.h"
#include "Tarvek/Numbers.h"
#include "Tarvek/Set.h"

namespace {

TEST(Numbers, AlmostEqualIsRelativeAwayFromZero) {
  EXPECT_TRUE(doublesAlmostEqual(0, 9e-10));
  EXPECT_FALSE(doublesAlmostEqual(0, 2e-9));
  EXPECT_TRUE(doublesAlmostEqual(1e6, 1e6 + 1e-3));
  EXPECT_FALSE(doublesAlmostEqual(1, 1 + 1e-8));
}

TEST(Numbers, PutInRangeMovesByWholePeriodsOnly) {
  EXPECT_NEAR(putInRange(7, 0, twoPi), 0.716814692820414, 1e-14);
  EXPECT_EQ(putInRange(25, 5, 10), 5);
  EXPECT_EQ(putInRange(0, 5, 10), 0);
  EXPECT_EQ(putInRange(10, 5, 10), 10);
}

TEST(Texts, FormatKnowsTheCodesOfTheSystem) {
  debugWarnings().clear();
  EXPECT_EQ(AString::format("%I64d [%s] %hs", ElementId(5), L"a", "b"), "5 [a] b");
  EXPECT_EQ(AString::format("%2d|%x|%.3f|%.12g|%lf|100%%", 7, 255, 1.0 / 3, 0.1, 2.5), " 7|ff|0.333|0.1|2.500000|100%");
  EXPECT_TRUE(debugWarnings().empty());
  EXPECT_EQ(AString::format("%d %s", 1), "1 ");
  EXPECT_EQ(AString::format("%d", 1, 2), "1");
  EXPECT_EQ(debugWarnings().size(), 2u);
  EXPECT_NE(AString::formatRes({"IDS_TYPE", 1}, 1), AString::formatRes({"IDS_TYPE", 1}, 2));
}

TEST(Texts, CompareNoCaseFoldsAllScripts) {
  EXPECT_EQ(AString("Основа").compareNoCase("ОСНОВА"), 0);
  EXPECT_EQ(AString("SCHODIŠTĚ").compareNoCase("schodiště"), 0);
  EXPECT_NE(AString("a").compareNoCase("ä"), 0);
}

struct Counted {
  explicit Counted(int& destroyed) : destroyed(destroyed) {}
  ~Counted() { ++destroyed; }
  int& destroyed;
};

TEST(Owner, RefusesItsOwnObjectAndDestroysTheOldOne) {
  int first = 0, second = 0;
  Owner<Counted> owner = makeOwner<Counted>(first);
  EXPECT_THROW(owner.acquire(owner.get()), DualOwnership);
  EXPECT_EQ(first, 0);
  owner.acquire(new Counted(second));
  EXPECT_EQ(first, 1);
  owner = nullptr;
  EXPECT_EQ(second, 1);
}

TEST(Arr, BadIndexIsAnAssertion) {
  Arr<int> numbers{1, 2};
  EXPECT_THROW(numbers[2], AssertionFailure);
  EXPECT_THROW(numbers[static_cast<std::size_t>(-1)], AssertionFailure);
  EXPECT_THROW(numbers.removeAt(2), AssertionFailure);
}

// Compares by index only when both have one, so it is no strict order over all records.
struct Record {
  int index, height;
};
struct ByIndexOrHeight {
  bool operator()(const Record& a, const Record& b) const {
    return a.index >= 0 && b.index >= 0 ? a.index < b.index : a.height < b.height;
  }
};

TEST(Set, InsertionWithAnOwnOrderWalksFromTheFront) {
  crs::Set<Record, ByIndexOrHeight> records;
  EXPECT_EQ(records.insert({2, 1}), std::pair(0, true));
  EXPECT_EQ(records.insert({1, 9}), std::pair(0, true));
  EXPECT_EQ(records.insert({-1, 5}), std::pair(0, true));  // 5 is less than the first height, 9
  EXPECT_EQ(records.insert({2, 7}), std::pair(2, false));
  EXPECT_EQ(records.insert({3, 0}), std::pair(0, true));  // a binary search would put it last
  EXPECT_EQ(records.insert({-1, 5}), std::pair(1, false));
}

TEST(IdIndexPairs, KeepTheFirstIndexOfAnId) {
  ElementIdIndexPairSet pairs;
  EXPECT_TRUE(pairs.insert(ElementId(7), 2));
  EXPECT_FALSE(pairs.insert(ElementId(7), 3));
  EXPECT_EQ(pairs.getIndex(ElementId(7)), 2);
  EXPECT_EQ(pairs.getId(2), ElementId(7));
  EXPECT_EQ(pairs.getId(3), invalidElementId);
  EXPECT_EQ(pairs.getIndex(ElementId(8)), -1);
}

}  // namespace
