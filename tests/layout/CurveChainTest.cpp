/*
 * Exercises CurveChain, an ordered row of segments whose records hold an element id and the index
 * of a curve kept in the chain's curve factory, together with BoundaryChain and RiserChain.
 * Segment order and curve order may differ, so a lookup goes from the segment through its index to
 * the curve. Many tests use straight chains along X, where a place on the chain can be read as an
 * x value.
 */
#include "layout/CurveChain.h"

#include <gtest/gtest.h>

#include "Orbisk/CurveLoop.h"
#include "fixtures/Records.h"

namespace {

// Along the X axis: segments of the lengths 1, 2, 3, ...
template <class Chain = CurveChain>
Chain straightChain(int segments) {
  // With three segments the points lie at x = 0, 1, 3 and 6, so a segment can be told by its
  // length alone.
  std::vector<XYZ> points{{0, 0, 0}};
  for (int i = 1; i <= segments; ++i) points.push_back(points.back() + XYZ(i, 0, 0));
  return chainOf<Chain>(points);
}

std::vector<std::int64_t> idsOf(const CurveChain& chain) {
  std::vector<std::int64_t> ids;
  for (const auto& [segment, data] : chain.curveElems) ids.push_back(data.curveElemId());
  return ids;
}

TEST(CurveChain, AnEmptyChainAnswersNeutrally) {
  const BoundaryChain empty;
  EXPECT_TRUE(empty.isLastSegment(-1));
  EXPECT_EQ(empty.getHeadEndOfSegment(0), -1);
  EXPECT_EQ(empty.getCurve(0), nullptr);
  EXPECT_TRUE(empty.asBdryCrvInfos().empty());
  takeWarnings();
  EXPECT_EQ(empty.getEndParam(nullptr, 0, true), 1e30);
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{"No segment data found."});
}

TEST(CurveChain, ParametersMayLeaveTheOpenEndsOnly) {
  const CurveChain chain = straightChain(3);
  const struct {
    int segment;
    double param;
    Err answer;
  } cases[] = {{0, -5, 0}, {0, 1.5, 1}, {1, -0.1, 1}, {1, 1, 0}, {1, 2.1, 1}, {2, 9, 0}, {2, -1, 1}, {3, 0, 1}};
  // Segment 1 is 2 long with a neighbour on both sides, so 1 is accepted but -0.1 and 2.1 are not.
  // Segment 0 may be left at its start (-5) and segment 2 at its end (9), while segment 3 does not
  // exist.
  for (const auto& [segment, param, answer] : cases)
    EXPECT_EQ(chain.validateParam(nullptr, segment, param), answer) << segment << " at " << param;
  EXPECT_EQ(straightChain(1).validateParam(nullptr, 0, 99), 0);
}

TEST(CurveChain, MeasuresBetweenPlacesInBothDirections) {
  const CurveChain chain = straightChain(3);  // joints at x = 0, 1, 3, 6
  const struct {
    ChainPosition from, to;
    double length;
    std::vector<double> joints;
  } cases[] = {
      {{0, 0.5}, {2, 1}, 3.5, {0.5, 1, 3, 4}},
      {{2, 1}, {0, 0.5}, 3.5, {4, 3, 1, 0.5}},
      {{1, 0.5}, {1, 1}, 0.5, {1.5, 2}},
      {{1, 1}, {1, 0.5}, 0.5, {2, 1.5}},
      {{0, 1}, {1, 1}, 1, {1, 2}},
      {{0, -1}, {2, 4}, 8, {-1, 1, 3, 7}},
  };
  // From 0.5 on segment 0 to 1 on segment 2 the way is 0.5 + 2 + 1 = 3.5 and is cut at the joints
  // x = 1 and 3. The last case starts 1 before the head and ends 1 past the tail: 2 + 2 + 4 = 8.
  for (const auto& [from, to, expected, joints] : cases) {
    double length = 0;
    bool reversed = false;
    OwnerArr<GCurve> pieces;
    ASSERT_EQ(chain.approxLength(nullptr, from.segId, from.param, to.segId, to.param, &length, &pieces, &reversed), 0);
    EXPECT_NEAR(length, expected, 1e-9);
    EXPECT_EQ(reversed, joints.front() > joints.back());
    ASSERT_EQ(pieces.size() + 1, joints.size());
    for (std::size_t i = 0; i < pieces.size(); ++i) {
      EXPECT_NEAR(pieces[i]->getEnd(0).x, joints[i], 1e-9);
      EXPECT_NEAR(pieces[i]->getEnd(1).x, joints[i + 1], 1e-9);
    }
  }
  EXPECT_EQ(chain.approxLength(nullptr, 0, 0, 7, 0, nullptr), 1);
}

TEST(CurveChain, AssignmentPutsTheCurvesInOrder) {
  CurveChain source;
  for (int i = 0; i < 3; ++i)  // inserted at the head: the curves lie in the order 2, 1, 0
    source.acquireAsHead(makeOwner<GLine>(XYZ(2 - i, 0, 0), XYZ(3 - i, 0, 0)), 12 - i, -1, false, true);
  const auto curveIdxes = [](const CurveChain& chain) {
    std::vector<int> indexes;
    for (const auto& [segment, data] : chain.curveElems) indexes.push_back(data.curveIdx());
    return indexes;
  };
  // Copy construction keeps the stored order of the curves; assignment renumbers them to follow
  // the segments.
  const CurveChain copy = source;
  EXPECT_EQ(curveIdxes(copy), (std::vector{2, 1, 0}));
  for (const int before : {0, 2, 5}) {
    CurveChain target = straightChain(before);
    target = source;
    EXPECT_EQ(curveIdxes(target), (std::vector{0, 1, 2}));
    EXPECT_EQ(idsOf(target), (std::vector<std::int64_t>{10, 11, 12}));
    for (int i = 0; i < 3; ++i) EXPECT_EQ(target.getCurve(i)->getEnd(0).x, i);
    target = *&target;
    EXPECT_EQ(target.numSegments(), 3);
  }
}

TEST(CurveChain, GivesUpSegmentsAtItsEndsOnly) {
  const std::vector<std::int64_t> all{10, 11, 12, 13, 14};
  const struct {
    Arr<int> listed;
    std::vector<std::int64_t> left;
  } cases[] = {
      {{3, 4}, {10, 11, 12}},
      {{0, 1, 4}, {12, 13}},
      {{4, 3, 3}, {10, 11, 12}},
      {{0, 1, 2, 3, 4}, {}},
      {{2}, all},
      {{}, all},
      {{1, 4}, all},
      {{0, 2}, all},
      {{4, 5}, all},
      {{-1, 0}, all},
  };
  // The list is taken as a whole or not at all: {1, 4} leaves segment 4 in place too, because 1
  // could not go without tearing the chain. A doubled index counts once, and one out of range
  // refuses the list.
  for (const auto& [listed, left] : cases) {
    CurveChain chain = straightChain(5);
    Arr<int> segments = listed;
    chain.give_up(segments);
    EXPECT_EQ(idsOf(chain), left) << testing::PrintToString(listed);
    EXPECT_TRUE(std::is_sorted(segments.begin(), segments.end()));
    // Segment i was built with id 10 + i and length i + 1, so length = id - 9 shows that curves
    // and ids still belong together.
    for (int i = 0; i < chain.numSegments(); ++i)
      EXPECT_EQ(chain.getCurve(i)->exactLengthSlowlyComputed(), left[static_cast<std::size_t>(i)] - 9);
  }
}

TEST(CurveChain, BecomesALoopThatIsOpenUnlessItsEndsMeet) {
  Owner<CurveLoop> loop;
  EXPECT_EQ(chainOf<CurveChain>({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 0, 0}}).convertToCurveLoop(loop), 0);
  ASSERT_TRUE(loop);
  EXPECT_FALSE(loop->isOpen());
  EXPECT_EQ(straightChain(2).convertToCurveLoop(loop), 0);
  ASSERT_TRUE(loop);
  EXPECT_TRUE(loop->isOpen());

  CurveChain torn = straightChain(2);
  // The second segment moves off the end of the first. That answers 0 with an empty loop, whereas
  // a curve that is gone answers 1.
  torn.getCurveFW(1)->move({0, 1, 0});
  EXPECT_EQ(torn.convertToCurveLoop(loop), 0);
  EXPECT_FALSE(loop);
  torn.curveElems.getCurveFactory().relinquishCurveByIdx(0);
  EXPECT_EQ(torn.convertToCurveLoop(loop), 1);
}

TEST(CurveChain, IndexesFromAFileMayPointNowhere) {
  CurveChain chain = straightChain(2);
  for (auto& [segment, data] : chain.curveElems) data = CurveData(10, segment == 0 ? 700 : -3, -1);
  EXPECT_EQ(chain.getCurve(0), nullptr);
  EXPECT_EQ(chain.getCurveFW(1), nullptr);
  EXPECT_EQ(chain.validateParam(nullptr, 0, 0), 1);
  EXPECT_EQ(CurveChain(chain).numSegments(), 2);
}

TEST(BoundaryChain, DescribesItsCurvesFromTheTail) {
  BoundaryChain chain = straightChain<BoundaryChain>(3);
  const Arr<BdryCurveInfo>& infos = chain.asBdryCrvInfos();
  ASSERT_EQ(infos.size(), 3u);
  // The records run against the segments: the head segment with id 10 comes last, and record 0 is
  // the tail segment of length 3.
  EXPECT_EQ(infos[2].m_id, ElementId(10));
  EXPECT_EQ(infos[0].m_bds[1], 3);

  BoundaryChain other;
  other = chain;
  EXPECT_EQ(other.asBdryCrvInfos().size(), 3u);
  // The three records were already built for the old contents, so the assignment has to replace
  // them too.
  chain = BoundaryChain(straightChain<BoundaryChain>(1));
  EXPECT_EQ(chain.asBdryCrvInfos().size(), 1u);
}

TEST(CurveData, ReadsTheShorterIdsOfOlderDocuments) {
  const StoredObject older{"", {{"CurveData", 0, {{"m_id", {std::int64_t(-5)}}, {"m_curveIdx", {std::int64_t(2)}}}}}};
  CurveData data;
  LoadContext context;
  engine::loadParts(CurveData::s_GetARunTimeClass(), &data, older, context);
  EXPECT_EQ(data.curveElemId(), -5);
  EXPECT_EQ(data.curveIdx(), 2);
}

TEST(RiserChain, TheLoopFlagIsCopiedButNotStored) {
  RiserChain chain = straightChain<RiserChain>(2);
  chain.setIsLoop(true);
  RiserChain assigned;
  assigned = chain;
  EXPECT_TRUE(assigned.isLoop());
  const CurveChain loaded = storedAndLoaded<CurveChain>(chain);
  EXPECT_EQ(idsOf(loaded), (std::vector<std::int64_t>{10, 11}));
  EXPECT_EQ(loaded.getCurve(1)->getEnd(1).x, 3);
}

TEST(ChainPosition, OrdersBySegmentThenParameter) {
  // The segment decides first, even against a parameter of 9. Parameters 2e-9 apart are ordered,
  // those 5e-10 apart count as equal.
  EXPECT_TRUE(lessByIndexThenParam({0, 9}, {1, 0}));
  EXPECT_TRUE(lessByIndexThenParam({1, 0}, {1, 2e-9}));
  EXPECT_FALSE(lessByIndexThenParam({1, 0}, {1, 5e-10}));
}

}  // namespace
