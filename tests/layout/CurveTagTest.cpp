/*
 * Checks the numbers that StairsCurveTagAllocator gives the curves of a run layout. A tag joins a
 * group, one for a boundary or riser, with the index of the segment; allocTags writes the tags and
 * the layout decodes them again. The layout from fourRisers has two boundaries and four risers.
 */
#include <gtest/gtest.h>

#include "layout/Layouts.h"
#include "layout/StairsCurveTagAllocator.h"

namespace {

constexpr auto join = StairsCurveTagAllocator::join;

// The groups of all chains; every segment must have its own number.
std::vector<CurveId> groupsOf(const StairsRunLayoutInfo& layout) {
  std::vector<CurveId> groups;
  const auto add = [&](const CurveChain& chain) {
    // The group is read from the first curve; the segments must then share it and count up from 0.
    groups.push_back(StairsCurveTagAllocator::high(chain.getCurve(0)->getId()));
    for (int segment = 0; segment < chain.numSegments(); ++segment)
      EXPECT_EQ(chain.getCurve(segment)->getId(), join(groups.back(), static_cast<CurveId>(segment)));
  };
  for (const BoundaryChain& boundary : layout.getBdries()) add(boundary);
  for (const RiserChain& riser : layout.getRisers()) add(riser);
  return groups;
}

TEST(StairsCurveTagAllocator, NumbersBoundariesThenTheLastRiserThenTheOthers) {
  const struct {
    const char* what;
    bool mirrored, leadingIsLeft;
    std::size_t boundaries;
    std::vector<CurveId> groups;  // boundaries, then risers 0 to 3; they are walked 2, 0, 3, 1
  } cases[] = {
      {"plain", false, true, 2, {0, 1, 4, 2, 3, 5}},        {"mirrored", true, true, 2, {1, 0, 4, 2, 3, 5}},
      {"right leads", false, false, 2, {1, 0, 4, 2, 3, 5}}, {"single boundary", true, true, 1, {1, 4, 2, 3, 5}},
      {"no boundary", false, true, 0, {2, 0, 1, 3}},
  };
  // In the plain case the boundaries take 0 and 1, riser 1, walked last, takes 2, and risers 2, 0
  // and 3 take 3, 4 and 5. Risers start at 2 even with a single boundary, but at 0 without one.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    OpenLayout layout = fourRisers();
    layout.defineLeftBdry(c.leadingIsLeft);
    layout.getBdriesFW().resize(c.boundaries);
    EXPECT_EQ(layout.getTagAllocator()->allocTags(&layout, c.mirrored), 0);
    EXPECT_EQ(groupsOf(layout), c.groups);
    if (c.boundaries < 2) continue;
    EXPECT_EQ(static_cast<CurveId>(layout.getComputedBdryCrvTag(0, 1, c.mirrored)),
              layout.getLeftBdryPtr()->getCurve(1)->getId());
    EXPECT_TRUE(layout.isLeftBdryCrv(layout.getLeftBdryPtr()->getCurve(1)->getId(), c.mirrored));
  }
}

TEST(StairsCurveTagAllocator, StopsAtAMissingCurve) {
  OpenLayout layout = fourRisers();
  layout.getBdriesFW()[0].curveElems.getCurveFactory().relinquishCurveByIdx(1);
  EXPECT_EQ(layout.getTagAllocator()->allocTags(&layout, false), 1);
  EXPECT_EQ(layout.getBdries()[0].getCurve(0)->getId(), join(0, 0));
  // Numbering stops at the gap and keeps what it has written: segment 0 has its tag, segment 2
  // behind the gap has none.
  EXPECT_EQ(layout.getBdries()[0].getCurve(2)->getId(), noCurveId);
  EXPECT_EQ(layout.getTagAllocator()->allocTags(nullptr, false), 5);
}

TEST(StairsCurveTagAllocator, DecodesOtherTagsWithAWarning) {
  const OpenLayout layout = fourRisers();
  takeWarnings();
  EXPECT_EQ(layout.getBdryCrvSegIdx(join(1, 2)), 2);
  EXPECT_TRUE(takeWarnings().empty());
  EXPECT_EQ(layout.getBdryCrvSegIdx(join(2, 5)), 5);
  EXPECT_TRUE(layout.isLeftBdryCrv(join(3, 0), true));
  EXPECT_EQ(takeWarnings(), std::vector<std::string>(2, "the tag is not a boundary curve tag"));
  // Neither boundary has a segment 5, there is no side 2, and a segment cannot be negative.
  for (const auto& [side, segment] : {std::pair(1, 5), std::pair(2, 0), std::pair(0, -1)})
    EXPECT_EQ(layout.getComputedBdryCrvTag(side, segment, false), -1);
  EXPECT_EQ(takeWarnings(), std::vector<std::string>(3, "Bad argument"));
}

}  // namespace
