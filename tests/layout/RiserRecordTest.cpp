/*
 * Builds small riser records by hand and checks how they are ordered, kept in a set, copied,
 * reloaded and asked for geometry. Several tests share one bent riser of two segments, mostly
 * wrapped in an IntStairInfo. The last ones cover the middle point of a row of curves and the ids
 * of landing curves.
 */
#include <gtest/gtest.h>

#include "Tarvek/Vectors.h"
#include "fixtures/Records.h"
#include "layout/IntStairInfo.h"
#include "layout/RiserCurves.h"
#include "layout/RunBoundaryInfo.h"

namespace {

const ControlledDocAccess noDocument;

IntStairInfo riserAt(int leftInt, double leftParam, int specifiedIdx = -1) {
  return {leftInt, 0, leftParam, 0, 0, 0, nullptr, invalidElementId, nullptr, specifiedIdx};
}

// The chord from (0, 0) to (2, 0) touches the segments at its ends alone. Segment i gets id 20 +
// i.
MultiSegmentCurve bentRiser() {
  const XYZ corners[] = {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}};
  MultiSegmentCurve riser;
  for (int i = 0; i < 2; ++i) {
    SegmentCurve& segment = riser.m_segmentCurve.emplace_back();
    segment.m_pCurve = makeOwner<GLine>(corners[i], corners[i + 1]);
    segment.m_segId = ElementId(20 + i);
    segment.m_segNumber = i;
  }
  riser.m_pChordCurve = makeOwner<GLine>(corners[0], corners[2]);
  return riser;
}

TEST(IntStairInfo, OrdersByGivenPositionsElseAlongTheBoundary) {
  const struct {
    IntStairInfo first, second;
    const char* why;
  } cases[] = {
      {riserAt(0, 0, 3), riserAt(9, 0, 5), "given positions"},
      {riserAt(2, 0, 7), riserAt(1, 0, -1), "only one has a position"},
      {riserAt(2, 0.9), riserAt(1, 0.1), "larger boundary index first"},
      {riserAt(1, 0.25), riserAt(1, 0.5), "smaller parameter first"},
  };
  // In the second case, reading -1 as a real position would put it before 7; the fallback puts
  // boundary 2 before boundary 1.
  for (const auto& [first, second, why] : cases) {
    EXPECT_TRUE(IntStairInfoLess()(first, second)) << why;
    EXPECT_FALSE(IntStairInfoLess()(second, first)) << why;
  }
  // Equal positions make two records equivalent even though boundary index and parameter differ.
  EXPECT_FALSE(IntStairInfoLess()(riserAt(1, 1, 4), riserAt(2, 2, 4)));
}

TEST(IntStairInfo, InsertionTreatsNearlyEqualPlacesAsEqual) {
  IntStairInfo::RiserSet risers;
  // The tolerance lies between 4e-10 and 6e-10, so the first offset is a duplicate and the second
  // goes in at place 1.
  EXPECT_TRUE(IntStairInfo::insertIntoSet(risers, riserAt(1, 0.5)).second);
  EXPECT_FALSE(IntStairInfo::insertIntoSet(risers, riserAt(1, 0.5 + 4e-10)).second);
  EXPECT_EQ(IntStairInfo::insertIntoSet(risers, riserAt(1, 0.5 + 6e-10)), std::pair(1, true));
}

TEST(IntStairInfo, CopiesOwnTheirCurves) {
  const MultiSegmentCurve bent = bentRiser();
  auto source = std::make_unique<IntStairInfo>(1, 2, 0, 0, 0, 0, bent.m_pChordCurve.get(), ElementId(20), &bent, -1);
  const IntStairInfo copy = *source;
  // With the source gone, a copy that shared its curves would read freed memory below.
  source.reset();
  EXPECT_EQ(copy.getSingleRiserCurve(noDocument), nullptr);
  // Index -1 asks for the chord; 0 and 1 are the segments, so 2 and -2 give null.
  EXPECT_EQ(copy.getOneMultiSegmentCurve(noDocument, -1)->getEnd(1), XYZ(2, 0, 0));
  EXPECT_EQ(copy.getOneMultiSegmentCurve(noDocument, 2), nullptr);
  EXPECT_EQ(copy.getOneMultiSegmentCurve(noDocument, -2), nullptr);
  EXPECT_EQ(copy.m_pRiserCurve->getEnd(1), XYZ(2, 0, 0));
}

TEST(IntStairInfo, StoresAllButTheCurvesOfSegments) {
  const MultiSegmentCurve bent = bentRiser();
  const IntStairInfo loaded =
      storedAndLoaded(IntStairInfo(1, 2, 0.1, 0.2, 0.3, 0.4, bent.m_pChordCurve.get(), ElementId(20), &bent, 5));
  EXPECT_EQ(std::tuple(loaded.m_leftInt, loaded.m_rightInt, loaded.m_specifiedIdx), std::tuple(1, 2, 5));
  EXPECT_EQ(std::tuple(loaded.m_leftParam, loaded.m_rightParam, loaded.m_leftAngle, loaded.m_rightAngle),
            std::tuple(0.1, 0.2, 0.3, 0.4));
  ASSERT_TRUE(loaded.m_pMultiSegRiser);
  EXPECT_EQ(loaded.m_pMultiSegRiser->m_segmentCurve[1].m_segId, ElementId(21));
  // The id of a segment survives, its curve does not, so after loading just the chord gives
  // geometry.
  EXPECT_EQ(loaded.m_pMultiSegRiser->m_segmentCurve[1].m_pCurve, nullptr);
  EXPECT_EQ(loaded.m_pMultiSegRiser->m_pChordCurve->getEnd(1), XYZ(2, 0, 0));
}

TEST(IntStairInfo, PointsAndChordOfARiser) {
  const MultiSegmentCurve bent = bentRiser(), empty;
  const IntStairInfo riser(0, 0, 0, 0, 0, 0, nullptr, invalidElementId, &bent, -1);
  EXPECT_TRUE(isPointOnRiserCurve(noDocument, {1.5, 0.5, 0}, riser));
  // (1, 0) is on the chord but on neither segment, so the chord must not decide.
  EXPECT_FALSE(isPointOnRiserCurve(noDocument, {1, 0, 0}, riser));
  EXPECT_FALSE(isPointOnRiserCurve(noDocument, {2.5, -0.5, 0}, riser)) << "beyond the end";
  const auto chord = StairsRailingGRepConstructionUtils::makeRiserChordLine(noDocument, &riser);
  EXPECT_EQ(chord->getEnds(), (std::array{XYZ(0, 0, 0), XYZ(2, 0, 0)}));

  const IntStairInfo hollow(0, 0, 0, 0, 0, 0, nullptr, invalidElementId, &empty, -1);
  EXPECT_FALSE(isPointOnRiserCurve(noDocument, {0, 0, 0}, hollow));
  EXPECT_FALSE(StairsRailingGRepConstructionUtils::makeRiserChordLine(noDocument, &hollow));
}

TEST(MultiSegmentCurve, NumbersOutOfRangeAreResetOnLoading) {
  MultiSegmentCurve riser = bentRiser();
  // Bad numbers fall back to different values, -1 for the riser and 0 for a segment; the valid 1
  // is kept.
  riser.m_riserNum = 1 << 30;
  riser.m_segmentCurve[0].m_segNumber = -(1 << 30);
  const MultiSegmentCurve loaded = storedAndLoaded(riser);
  EXPECT_EQ(loaded.m_riserNum, -1);
  EXPECT_EQ(loaded.m_segmentCurve[0].m_segNumber, 0);
  EXPECT_EQ(loaded.m_segmentCurve[1].m_segNumber, 1);
}

TEST(RiserMidPoint, LiesOnTheRiser) {
  const GLine rising({0, 0, 0}, {1, 1, 0}), level({1, 1, 0}, {3, 1, 0}), falling({3, 1, 0}, {4, 0, 0});
  const std::vector<const GCurve*> bent{&rising, &level, &falling};
  XYZ middle, normal;
  getRiserMidPoint(bent, {0, 0, 1}, middle, &normal);
  // Half of the length 2 + 2 * 1.414 is 2.414, which is 1 past the start of the level line. Its
  // direction (1, 0, 0) crossed with the up axis gives the normal (0, -1, 0).
  EXPECT_LT(vecDist(middle, {2, 1, 0}), 1e-9);
  EXPECT_EQ(normal, XYZ(0, -1, 0));
  getRiserMidPoint(bent, {1, 0, 0}, middle);
  EXPECT_EQ(middle, XYZ(0, 0, 0)) << "no normal: the start";

  middle = {7, 7, 7};
  // Clears earlier warnings, so the count below belongs to the call without curves.
  takeWarnings();
  getRiserMidPoint({}, {0, 0, 1}, middle, &normal);
  EXPECT_EQ(middle, XYZ(7, 7, 7));
  EXPECT_EQ(takeWarnings().size(), 1u);
}

TEST(RunBoundaryInfo, CopiesKeepTheIdsOfTheLandingCurves) {
  RunBoundaryInfo info;
  info.m_landingCenterLine.append(Owner<GCurve>(makeOwner<GLine>(XYZ(), XYZ(1, 0, 0))));
  info.m_landingCenterLine[0]->setId(77);
  const RunBoundaryInfo copy = info;
  // The clone is a new object, and the id has to be carried over to it.
  EXPECT_NE(copy.m_landingCenterLine[0].get(), info.m_landingCenterLine[0].get());
  EXPECT_EQ(copy.m_landingCenterLine[0]->getId(), 77u);
  EXPECT_EQ(storedAndLoaded(info).m_landingCenterLine[0]->getId(), 77u);
}

}  // namespace
