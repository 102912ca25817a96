/*
 * Checks generateOrderedRisers, which turns the risers, the walking order and the stored meetings
 * of a layout into records in walking order. A test usually starts from fourRisers, changes or
 * spoils one part, runs it through order and looks at the error, the failure and the records.
 */
#include <gtest/gtest.h>

#include "frame/AscendraFailures.h"
#include "layout/Layouts.h"

namespace {

struct Outcome {
  Err err = 0;
  FailureDefinitionId failure;
  crs::Set<ElementId> failingElements;
};

// Check level 9 includes the test for closed boundaries, level 4 does not; allowClosed lets them
// pass at level 9 as well.
Outcome order(StairsRunLayoutInfo& layout, int checkLevel = 9, bool allowClosed = false) {
  Outcome outcome;
  outcome.err = layout.generateOrderedRisers({}, checkLevel, &outcome.failure, &outcome.failingElements, allowClosed);
  return outcome;
}

TEST(OrderedRisers, StandInWalkingOrderWithTheirBoundaryRecords) {
  OpenLayout layout = fourRisers();
  // The second pass has to replace the records of the first, or there would be eight.
  for (int pass = 0; pass < 2; ++pass) ASSERT_EQ(order(layout).err, 0);
  ASSERT_EQ(layout.getOrderedRisers().size(), 4u);
  // m_leftInt and m_rightInt index these records, which run from the tail: the riser at y = 1 on
  // segment 0 of the left boundary belongs to record 2.
  const Arr<BdryCurveInfo> sides[] = {layout.getLeftBdryPtr()->asBdryCrvInfos(),
                                      layout.getRightBdryPtr()->asBdryCrvInfos()};
  const double heights[] = {1, 3, 4, 6};
  for (int i = 0; i < 4; ++i) {
    const IntStairInfo& riser = layout.getOrderedRisers()[i];
    EXPECT_EQ(riser.m_specifiedIdx, i);
    EXPECT_EQ(riser.m_curveId, invalidElementId);
    EXPECT_EQ(riser.getSingleRiserCurve({})->getEnd(0).y, heights[i]);
    const GCurve& left = *sides[0][static_cast<std::size_t>(riser.m_leftInt)].m_pCurve;
    const GCurve& right = *sides[1][static_cast<std::size_t>(riser.m_rightInt)].m_pCurve;
    EXPECT_DOUBLE_EQ(left.evaluate(riser.m_leftParam).y, heights[i]);
    EXPECT_DOUBLE_EQ(right.evaluate(riser.m_rightParam).y, heights[i]);
  }
}

TEST(OrderedRisers, ABentRiserGetsAChord) {
  OpenLayout layout = fourRisers();
  // The ends stay at (0, 3, 0) and (4, 3, 0), so the meetings stored by fourRisers still fit.
  // Riser 0 is second in the walk and therefore record 1.
  layout.getRisersFW()[0] = chainOf<RiserChain>({{0, 3, 0}, {1, 3.5, 0}, {3, 3.5, 0}, {4, 3, 0}});
  ASSERT_EQ(order(layout).err, 0);
  const IntStairInfo& riser = layout.getOrderedRisers()[1];
  EXPECT_EQ(riser.m_curveId, ElementId(10));
  EXPECT_EQ(riser.m_pRiserCurve->getEnds(), (std::array{XYZ(0, 3, 0), XYZ(4, 3, 0)}));
  ASSERT_EQ(riser.m_pMultiSegRiser->m_segmentCurve.size(), 3u);
  EXPECT_EQ(riser.m_pMultiSegRiser->m_segmentCurve[2].m_segNumber, 2);
  EXPECT_EQ(riser.getOneMultiSegmentCurve({}, 1)->getEnd(0), XYZ(1, 3.5, 0));

  layout.getRisersFW()[0].curveElems.getCurveFactory().relinquishCurveByIdx(1);
  EXPECT_EQ(order(layout).err, 1);
}

TEST(OrderedRisers, ClosedBoundariesAreRefusedUnlessAllowed) {
  // With gap 0 the second boundary returns exactly to its start and counts as closed; ending 2e-9
  // beside it, it counts as open.
  for (const double gap : {0., 2e-9}) {
    OpenLayout layout = fourRisers();
    ASSERT_EQ(order(layout).err, 0);
    layout.getBdriesFW()[1] = chainOf<BoundaryChain>({{4, 0, 0}, {4, 7, 0}, {4 + gap, 0, 0}});
    const Outcome outcome = order(layout);
    EXPECT_EQ(outcome.err, gap == 0 ? 1 : 0);
    EXPECT_EQ(outcome.failure,
              gap == 0 ? FailureDefinitionId(SketchFailures::StairClosedBoundariesError) : FailureDefinitionId());
    EXPECT_EQ(layout.getOrderedRisers().size(), 4u) << "a refused layout keeps its records";
    EXPECT_EQ(order(layout, 4).err, 0);
    EXPECT_EQ(order(layout, 9, true).err, 0);
  }
}

TEST(OrderedRisers, DisorderedOrMissingRecordsFail) {
  // In turn: a record naming another riser, a side with too few records, an impossible segment
  // index, no sides at all, a riser index out of range, no boundaries.
  const std::function<void(OpenLayout&)> faults[] = {
      [](OpenLayout& layout) { layout.getRiserIntInfosArrFW()[0].arr[3].riserIdx = 1; },
      [](OpenLayout& layout) { layout.getRiserIntInfosArrFW()[1].arr.resize(3); },
      [](OpenLayout& layout) { layout.getRiserIntInfosArrFW()[1].arr[0].boundarySegId = INT_MIN; },
      [](OpenLayout& layout) { layout.getRiserIntInfosArrFW().clear(); },
      [](OpenLayout& layout) { layout.getRiserOrderFW()[2] = 4000; },
      [](OpenLayout& layout) { layout.getBdriesFW().clear(); },
  };
  for (const auto& fault : faults) {
    OpenLayout layout = fourRisers();
    fault(layout);
    takeWarnings();
    EXPECT_EQ(order(layout).err, 1) << &fault - faults;
    EXPECT_EQ(takeWarnings().back(), "The intersection infos are disordered.");
  }
  OpenLayout layout = fourRisers();
  EXPECT_EQ(layout.generateOrderedRisers({}, 9, nullptr, nullptr, false), 5);
}

TEST(OrderedRisers, TwoRisersAtOnePositionAreNamed) {
  OpenLayout layout;
  Outcome outcome;
  // The two risers differ only in their id and stand at the same places on both sides; the failing
  // set names the earlier one as well.
  const auto add = [&](int id) {
    return layout.addToOrderedRisers(nullptr, nullptr, ElementId(id), &outcome.failingElements, &outcome.failure, 0, 0,
                                     0, 0, 3);
  };
  EXPECT_EQ(add(5), 0);
  EXPECT_EQ(add(6), 1);
  EXPECT_EQ(outcome.failure, FailureDefinitionId(AscendraFailures::RisersAtSameLocation));
  EXPECT_EQ(outcome.failingElements, (crs::Set<ElementId>{ElementId(5), ElementId(6)}));
}

}  // namespace
