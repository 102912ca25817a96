/*
 * Works on the stored form of a run layout: boundary and riser chains, an array that gives the
 * risers their order, and the places where risers meet boundaries. Most tests start from a fixture
 * whose four risers are stored as 2, 0, 3, 1 in walking order, so a storage index and a position
 * cannot be mistaken for each other. Walking, bad indexes, replacing chains, copying, storing and
 * dumping are covered.
 */
#include <gtest/gtest.h>

#include "Tarvek/ADumpContext.h"
#include "layout/Layouts.h"

namespace {

TEST(StairsRunLayoutInfo, AnEmptyRecordHasNothingToWalk) {
  const StairsRunLayoutInfo layout;
  EXPECT_TRUE(layout.empty());
  EXPECT_FALSE(layout.hasSingleBdry());
  EXPECT_EQ(layout.getLeftBdryPtr(), nullptr);
  EXPECT_EQ(layout.getRightBdryPtr(), nullptr);
  EXPECT_TRUE(layout.begin().isDone());
  EXPECT_EQ(layout.last().position(), 0);
  EXPECT_EQ(layout.getRiserIntInfoPtr(layout.begin(), true), nullptr);
  ADumpContext context;
  layout.dump(context, false);
  EXPECT_EQ(context.getText(), "\n---StairsRunLayoutInfo---\n");
}

TEST(StairsRunLayoutInfo, KnowsTheSidesOfItsBoundaries) {
  OpenLayout layout = fourRisers();
  EXPECT_EQ(layout.getLeftBdryPtr(), &layout.getBdries()[0]);
  EXPECT_DOUBLE_EQ(layout.getRiserIntInfoPtr(layout.last(), true)->boundaryParam, 1);  // y = 6
  EXPECT_DOUBLE_EQ(layout.getRiserIntInfoPtr(layout.last(), false)->boundaryParam, 2.5);

  // The boundaries stay where they are; the flag changes which one counts as left, and the meeting
  // places follow it.
  layout.defineLeftBdry(false);
  EXPECT_EQ(layout.getLeftBdryPtr(), &layout.getBdries()[1]);
  EXPECT_DOUBLE_EQ(layout.getRiserIntInfoPtr(layout.last(), true)->boundaryParam, 2.5);

  // A lone boundary answers for both sides, whichever side is asked for.
  layout.getBdriesFW().resize(1);
  EXPECT_TRUE(layout.hasSingleBdry());
  EXPECT_EQ(layout.getLeftBdryPtr(), &layout.getBdries()[0]);
  EXPECT_EQ(layout.getRightBdryPtr(), &layout.getBdries()[0]);
}

TEST(StairsRunLayoutInfo, WalksItsRisersInOrder) {
  OpenLayout layout = fourRisers();
  std::vector<double> heights;
  for (auto riser = layout.begin(); !riser.isDone(); ++riser) heights.push_back(riser.get()->getCurve(0)->getEnd(0).y);
  EXPECT_EQ(heights, (std::vector<double>{1, 3, 4, 6}));

  auto riser = layout.last();
  // Storage index 1 stands at position 3, so four steps back end at -1, before the front, which
  // counts as done too.
  EXPECT_EQ(riser.getIndex(), 1);
  for (int i = 0; i < 4; ++i) --riser;
  EXPECT_TRUE(riser.isDone());
  takeWarnings();
  EXPECT_EQ(riser.getIndex(), -1);
  EXPECT_TRUE(riser == fourRisers().begin()) << "iterators over different layouts count as equal";
  EXPECT_EQ(takeWarnings().size(), 2u);
}

TEST(StairsRunLayoutInfo, IndexesFromAFileMayPointNowhere) {
  for (const int index : {-7, 4, 1 << 30}) {
    OpenLayout layout = fourRisers();
    layout.getRiserOrderFW()[1] = index;
    auto riser = layout.begin();
    ++riser;
    EXPECT_EQ(riser.get(), nullptr) << index;
    EXPECT_EQ(layout.getRiserIntInfoPtr(riser, true), nullptr) << index;
    ADumpContext context;
    layout.dump(context, false);

    RiserChain added = chainOf<RiserChain>({{0, 3, 0}, {4, 3, 0}});
    // The new chain is stored at index 4 and the bad entry at position 1 is pointed to it; the
    // other positions stay.
    layout.updateOrCreateRiser(added, 1);
    EXPECT_EQ(layout.getRiserOrder(), (Arr<int>{2, 4, 3, 1})) << "the place gets a new riser";
  }
  OpenLayout layout = fourRisers();
  // The first riser walked has index 2, which a list cut to two entries no longer holds.
  layout.getRiserIntInfosArrFW()[1].arr.resize(2);
  EXPECT_EQ(layout.getRiserIntInfoPtr(layout.begin(), false), nullptr);
  // The last riser has index 1 and would still be in the cut list, so null here comes from the
  // missing side.
  layout.getRiserIntInfosArrFW().resize(1);
  EXPECT_EQ(layout.getRiserIntInfoPtr(layout.last(), false), nullptr);
}

TEST(StairsRunLayoutInfo, ExchangesOrAddsChains) {
  OpenLayout layout = fourRisers();
  RiserChain added = chainOf<RiserChain>({{0, 9, 0}, {4, 9, 0}});
  // Position -1 appends: the chain becomes index 4 at the end of the order and the caller's chain
  // is emptied.
  layout.updateOrCreateRiser(added, -1);
  EXPECT_EQ(layout.getRiserOrder(), (Arr<int>{2, 0, 3, 1, 4}));
  EXPECT_EQ(added.numSegments(), 0);

  RiserChain replacing = chainOf<RiserChain>({{0, 3.5, 0}, {4, 3.5, 0}});
  // Position 1 holds index 0, so that chain is exchanged and the old one, at y = 3, is handed
  // back.
  layout.updateOrCreateRiser(replacing, 1);
  EXPECT_EQ(layout.getRisers()[0].getCurve(0)->getEnd(0).y, 3.5);
  EXPECT_EQ(replacing.getCurve(0)->getEnd(0).y, 3);
  EXPECT_EQ(layout.numRisers(), 5);

  StairsRunLayoutInfo empty;
  BoundaryChain boundary = chainOf<BoundaryChain>({{0, 0, 0}, {0, 1, 0}});
  // Setting boundary 1 first creates an empty boundary 0 before it.
  empty.updateOrCreateBoundary(boundary, 1);
  ASSERT_EQ(empty.getBdries().size(), 2u);
  EXPECT_EQ(empty.getBdries()[0].numSegments(), 0);
  EXPECT_EQ(empty.getBdries()[1].numSegments(), 1);
}

TEST(StairsRunLayoutInfo, CopiesAndStoredRecordsAreWhole) {
  OpenLayout layout = fourRisers();
  // The set and the failure id are gone after this statement, so a layout that kept pointers to
  // them would leave them dangling.
  layout.addToOrderedRisers(nullptr, nullptr, ElementId(5), std::make_unique<crs::Set<ElementId>>().get(),
                            std::make_unique<FailureDefinitionId>().get(), 1, 2, 0.5, 0.25, 0);
  const auto expectSame = [&](const StairsRunLayoutInfo& other, const char* what) {
    SCOPED_TRACE(what);
    EXPECT_EQ(other.getRiserOrder(), layout.getRiserOrder());
    EXPECT_TRUE(other.IsLeadingLeft());
    ASSERT_EQ(other.getOrderedRisers().size(), 1u);
    EXPECT_EQ(other.getOrderedRisers()[0].m_curveId, ElementId(5));
    ASSERT_EQ(other.getBdries().size(), 2u);
    EXPECT_EQ(other.getBdries()[1].getCurve(1)->getEnds(), layout.getBdries()[1].getCurve(1)->getEnds());
    EXPECT_NE(other.getBdries()[1].getCurve(1), layout.getBdries()[1].getCurve(1));
    const RiserIntersectionInfo* meeting = other.getRiserIntInfoPtr(other.last(), true);
    ASSERT_TRUE(meeting);
    EXPECT_EQ(std::tuple(meeting->riserIdx, meeting->boundarySegId, meeting->boundaryParam), std::tuple(1, 2, 1.));
  };
  expectSame(StairsRunLayoutInfo(layout), "copied");
  expectSame(storedAndLoaded<StairsRunLayoutInfo>(layout), "stored");
  OpenLayout assigned;
  assigned.getRisersFW().resize(9);
  assigned = layout;
  expectSame(assigned, "assigned");
}

TEST(StairsRunLayoutInfo, DumpsChainsWithTheirTags) {
  OpenLayout layout;
  layout.getBdriesFW().append(chainOf<BoundaryChain>({{0, 0, 0}, {0, 1, 0}}));
  layout.getBdriesFW()[0].getCurveFW(0)->setId(0x10002);
  layout.getRisersFW().append(chainOf<RiserChain>({{0, 0, 0}, {1, 0, 0}}));
  // The segment still counts without its curve, and its line ends after the colon. The tag 0x10002
  // above splits into 1 and 2, its upper and lower 16 bits.
  layout.getRisersFW()[0].curveElems.getCurveFactory().relinquishCurveByIdx(0);
  layout.getRiserOrderFW().append(0);
  ADumpContext context;
  layout.dump(context, true);
  EXPECT_EQ(context.getText(),
            "\n---StairsRunLayoutInfo---\n"
            "boundary 0 has 1 segment, right (leading)\n"
            "   segment 0: tag [  1 :  2 ]\n"
            "riser 0 has 1 segment, inner idx(0)\n"
            "   segment 0: ");
}

}  // namespace
