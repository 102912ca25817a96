/*
 * Builds the solids of a short row of treads with their risers and checks their number, volume and
 * extent, also when a part is absent, cannot be made or differs from the others. Each test changes
 * the records in the fixture first and then builds them into one geometry.
 */
#include "sweep/tread/TreadSolids.h"

#include <gtest/gtest.h>

#include "fixtures/OpenSheet.h"
#include "frame/StairsRailsWarningsTable.h"

namespace {

// 1 deep along x, 3 wide, 0.1 thick, 0.5 above the one before, with a riser of 0.05 by 0.4.
TreadRecord plainTread(int index) {
  // z is the underside of the tread, on which the outline lies: 0.4 for the first, whose top is at
  // 0.5. A tread has the volume 0.3 and its riser 0.06.
  const double x = index, z = 0.5 * (index + 1) - 0.1;
  return {.index = index,
          .height = z + 0.1,
          .thickness = 0.1,
          .outline = {owned(closedPolyline({{x, 3, z}, {x, 0, z}, {x + 1, 0, z}, {x + 1, 3, z}})),
                      {{.isFront = true}, {}, {.isBack = true}, {}}},
          .riserProfile =
              shareProfile(owned(closedPolyline({{0, -0.1, 0}, {0.05, -0.1, 0}, {0.05, -0.5, 0}, {0, -0.5, 0}})))};
}

struct RowOfTreads : testing::Test {
  RowOfTreads() {
    generator.setReuseLevel(1);
    for (int i = 0; i < 4; ++i) treads.append(plainTread(i));
  }
  Err build() { return buildTreadsAndRisers(treads, {generator, &warnings}, false, solids); }
  double volume() const {
    double result = 0;
    solids.computeVolume(result);
    return result;
  }

  LocalGeomGenerator generator;
  StairsRailsWarningsTable warnings{nullptr, invalidElementId};
  Arr<TreadRecord> treads;
  Geometry solids;
};

TEST_F(RowOfTreads, HasNoSolidOfAnEarlierTreadTwice) {
  treads[1].riserProfile = nullptr;
  // Three treads and three risers remain, which makes six solids.
  treads[3].hasTread = false;
  EXPECT_EQ(build(), ErrCode::ok);
  EXPECT_EQ(solids.numSolids(), 6);
  EXPECT_NEAR(volume(), 3 * 0.3 + 3 * 0.06, 1e-9);
}

TEST_F(RowOfTreads, KeepsWhatWasMadeBeforeAnError) {
  // The corners are ordered so that the outline crosses itself. The two treads before it have to
  // remain.
  treads[2].outline.loop = owned(closedPolyline({{2, 3, 1.4}, {3, 0, 1.4}, {2, 0, 1.4}, {3, 3, 1.4}}));
  EXPECT_NE(build(), ErrCode::ok);
  EXPECT_TRUE(warnings.getWarning(SolidWarning::tread));
  EXPECT_NEAR(volume(), 2 * 0.36, 1e-9);
}

TEST_F(RowOfTreads, PlacesCopiesOnlyOfWhatIsAlike) {
  // The slanted back edge adds a wedge 0.1 high and 0.1 deep over the width of 3, which is 0.015.
  treads[3].outline.edges[2].slant = 1;
  EXPECT_EQ(build(), ErrCode::ok);
  EXPECT_EQ(MatchingFaceHistTableIter(generator, {StairsFaceKind::treadTop}).size(), 2u);
  EXPECT_NEAR(volume(), 4 * 0.36 + 3 * 0.005, 1e-9);
  EXPECT_EQ(show(solids.computeBBox()->getMax()), "(4.1,3,2)");
}

TEST_F(RowOfTreads, ABlockThatCannotBeUnitedCostsNoOther) {
  OwnerArr<Geometry> blocks;
  for (const TreadRecord& tread : treads) {
    blocks.append(makeOwner<Geometry>());
    blocks.back()->extrudeCurveLoop(*tread.outline.loop, -zAxis, 2, -1, -1, 0, 0, {}, {});
  }
  blocks.insertAt(2, openSheet());
  EXPECT_FALSE(uniteOrCollect(solids, std::move(blocks)));
  // The box reaches from the first block to the last, so those on both sides of the sheet were
  // kept.
  EXPECT_EQ(show(solids.computeBBox()->getMin()) + show(solids.computeBBox()->getMax()), "(0,0,-1.6)(4,3,1.9)");
}

}  // namespace
