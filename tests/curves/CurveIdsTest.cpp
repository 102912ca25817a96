/*
 * Tests the two ways a number leads back to a curve or face: a table that pairs element ids with
 * tags, and a face tag that packs three indexes into one integer. Both are checked with input that
 * does not fit, which must give a fixed answer instead of a wrong match.
 */
#include <gtest/gtest.h>

#include "Lumora/GNode.h"
#include "curves/CurveElemIdTable.h"
#include "fixtures/Loops.h"
#include "sweep/RailFaceTag.h"

namespace {
TEST(CurveElemIdTable, FindsTheFirstMatch) {
  const ElementId a(101), b(102);
  const CurveElemIdTable table({a, b, a, b}, {1, 2, 3, 2});
  EXPECT_EQ(table.getElementIdFromTag(2), b);
  EXPECT_EQ(table.getElementIdFromTag(3), a);
  EXPECT_EQ(table.getElementIdFromTag(4), invalidElementId);
  // The first entry of `a` is at position 0, yet its index is 1, so the result is no zero-based
  // position; -1 means not found.
  EXPECT_EQ(table.getIndexOfElementId(a), 1);
  EXPECT_EQ(table.getIndexOfElementId(ElementId(7)), -1);
  EXPECT_EQ(table.getIndexFromGraphicsTag(static_cast<std::uint32_t>(GNode::uniqueTagFromElementId(b))), 2);
  EXPECT_EQ(table.getIndexFromGraphicsTag(7), -1);
}

TEST(CurveElemIdTable, StaysEmptyWhenTheListsDiffer) {
  takeWarnings();
  const CurveElemIdTable table({ElementId(101), ElementId(102)}, {1});
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{"Inconsistant return from appendCurveElemIds()"});
  EXPECT_EQ(table.getIndexOfElementId(ElementId(101)), -1);
  EXPECT_EQ(table.getElementIdFromTag(1), invalidElementId);
}

TEST(RailFaceTag, PacksThreeIndexes) {
  using enum StairsStringerRailUtil::RailFaceTagMode;
  // Narrow gives a * 1024 + b * 8 + c, so 1, 2, 3 make 1024 + 16 + 3 = 1043. Wide gives 0x20000 +
  // a * 65536 + b * 512 + c. The largest narrow tag, 131071, lies just below 0x20000, so the two
  // ranges never meet. An index too large for its bits gives the tag of all zeros in that mode.
  const struct {
    StairsStringerRailUtil::RailFaceTagMode mode;
    std::uint32_t a, b, c, expected;
  } cases[] = {
      {Narrow, 1, 2, 3, 1043},    {Narrow, 127, 127, 7, 131071}, {Narrow, 1, 2, 8, 0},
      {Narrow, 128, 0, 0, 0},     {Wide, 0, 0, 0, 0x20000},      {Wide, 1, 2, 3, 3 * 65536 + 2 * 512 + 3},
      {Wide, 1, 2, 512, 0x20000}, {Wide, 1, 128, 3, 0x20000},
  };
  for (const auto& c : cases) {
    // The argument of the other mode gets a value too large for its bits, which shows that it is
    // ignored.
    const std::uint32_t narrow = c.mode == Narrow ? c.c : 99, wide = c.mode == Wide ? c.c : 999;
    EXPECT_EQ(StairsStringerRailUtil::makeRailFaceTag(c.mode, c.b, narrow, c.a, wide), c.expected)
        << c.a << ", " << c.b << ", " << c.c;
  }
}
}  // namespace
