#include <gtest/gtest.h>

#include "Orbisk/Face.h"
#include "Orbisk/Geometry.h"
#include "Orbisk/Plane.h"
#include "railing/path/RailingSweepPath.h"
#include "sweep/ProfileLoops.h"

namespace {

// A thin profile, and slope options by the id of the flat curve.
struct PlainInfo : StairsSweepInfo {
  std::map<CurveId, RailingSlopeOption::Enum> options;
  bool closed = false;

  Owner<StairsSweepInfo> clone() const override { return makeOwner<PlainInfo>(*this); }
  ProfileBounds getProfileBnds() const override { return {-0.05, 0.05, -0.1, 0}; }
  bool isClosed() const override { return closed; }
  bool shouldTrimStart(const RailingSegment&, int, bool) const override { return true; }
  RailingSlopeOption::Enum getRailingSegmentSlopeOption(const RailingSegment& segment) const override {
    const auto found = options.find(segment.getFlatCurveId());
    return found == options.end() ? RailingSlopeOption::ByHost : found->second;
  }
};

Owner<RailingSweepSegment> segmentThrough(const std::vector<XYZ>& points, CurveId id = 0) {
  GLine flat(atHeight(points.front(), 0), atHeight(points.back(), 0));
  flat.setId(id);
  auto segment = makeOwner<RailingSweepSegment>(&flat);
  for (CurveId i = 1; i < points.size(); ++i) {
    segment->acquireOneSegmentProjectionData(
        makeOwner<RailingSweepSegment::Piece>(makeOwner<GLine>(points[i - 1], points[i])));
    segment->getSegmentProjectionData(static_cast<int>(i) - 1)->setProjectionId(makeIndexPairKey(id, i));
  }
  return segment;
}

Owner<RailingSweepPath> pathThrough(const std::vector<XYZ>& corners, const PlainInfo& settings = {}) {
  auto path = makeOwner<RailingSweepPath>(settings.clone());
  for (CurveId i = 1; i < corners.size(); ++i)
    path->appendSweepSegment(segmentThrough({corners[i - 1], corners[i]}, i));
  return path;
}

void expectPieces(const RailingSweepSegment& segment, const std::vector<XYZ>& points) {
  ASSERT_EQ(segment.getPieces().size() + 1, points.size());
  for (std::size_t i = 0; i + 1 < points.size(); ++i)
    for (std::size_t end : {0u, 1u})
      EXPECT_LT(vecDist(segment.getPieces()[i]->getProjected3dCurve()->getEnd(static_cast<int>(end)), points[i + end]),
                1e-7)
          << "piece " << i << ", end " << end;
}

// Level slabs across y = 0, each from x to x at a height.
struct Slabs {
  OwnerArr<Face> owned;
  Arr<const Face*> faces;
  OwnerArr<CurveLoop> outlines;

  Slabs(std::initializer_list<std::array<double, 3>> slabs) {
    for (const auto& [from, to, z] : slabs) {
      outlines.append(createClosedLoopFromOutlineCorners({{from, -1, 0}, {to, 1, 0}}));
      owned.append(createFaceByCurveLoop(*createClosedLoopFromOutlineCorners({{from, -1, z}, {to, 1, z}})));
      faces.append(owned.back().get());
    }
  }
  Err project(RailingSweepPath& path, double from, double to, CurveId id) const {
    GLine line({from, 0, 0}, {to, 0, 0});
    line.setId(id);
    return path.projectCurveOnHostFaces(outlines, &faces, &line);
  }
};

TEST(CurveParams, MergesNearOnesAndKeepsOverlapsWhole) {
  CurveParams params;
  for (double param : {1.0, 1.002, 1.003, 2.4}) params.insert(param);
  EXPECT_TRUE(params.insertInterval({2, 3}));
  EXPECT_FALSE(params.insertInterval({2.5, 4}));
  EXPECT_FALSE(params.insert(2.5));
  EXPECT_EQ(params.values(), (std::vector{1.0, 1.003, 2.0, 3.0}));
}

TEST(RailingProjection, BridgesHolesAndLowerFacesAndContinuesBeyondTheHost) {
  RailingSweepPath path(makeOwner<PlainInfo>());
  const Slabs slabs{{0, 2, 5}, {2, 3, 1}, {4, 6, 7}};
  ASSERT_EQ(slabs.project(path, 1, 8, 7), 0);
  expectPieces(*path.getSegment(0), {{1, 0, 5}, {2, 0, 5}, {3, 0, 6}, {4, 0, 7}, {6, 0, 7}, {8, 0, 7}});
  EXPECT_EQ(path.getSegment(0)->getSegmentProjectionData(3)->getProjectionId(), 7004u);
  EXPECT_EQ(slabs.project(path, 8, 8.002, 8), ErrCode::failed);
}

TEST(RailingProjection, SegmentsWithoutAFaceClimbBetweenTheirNeighbours) {
  RailingSweepPath path(makeOwner<PlainInfo>()), astray(makeOwner<PlainInfo>());
  const Slabs slabs{{0, 2, 1}, {6, 8, 3}};
  for (const auto& [from, to] : {std::pair(0, 2), {2, 3}, {3, 6}, {6, 8}}) slabs.project(path, from, to, 1);
  EXPECT_TRUE(path.fillMissingProjections());
  expectPieces(*path.getSegment(1), {{2, 0, 1}, {3, 0, 1.5}});
  expectPieces(*path.getSegment(2), {{3, 0, 1.5}, {6, 0, 3}});

  slabs.project(astray, 3, 5, 4);
  EXPECT_FALSE(astray.fillMissingProjections());
  EXPECT_TRUE(astray.getSegment(0)->isFullyProjected());
}

TEST(RailingProjection, AStretchOfNoLengthTakesTheHeightBeforeIt) {
  auto path = pathThrough({{0, 0, 1}, {2, 0, 1}});
  path->appendSweepSegment(segmentThrough({{2, 0, 0}, {2, 0, 0}}, noCurveId));
  path->appendSweepSegment(segmentThrough({{2, 0, 3}, {4, 0, 3}}, 3));
  EXPECT_TRUE(path->fillMissingProjections());
  expectPieces(*path->getSegment(1), {{2, 0, 1}, {2, 0, 1}});
}

TEST(RailingSweepSegment, EndsMoveAlongTheSlopesOfThePieces) {
  auto segment = segmentThrough({{0, 0, 0}, {2, 0, 0}, {6, 0, 2}});
  segment->boundSegment(3, 8);
  expectPieces(*segment, {{3, 0, 0.5}, {8, 0, 3}});
  segment->boundSegment(8, 12);
  expectPieces(*segment, {{8, 0, 3}, {12, 0, 5}});
}

// Several risers meet next to the corner.
TEST(RailingSweepSegment, AShortSteepPieceKeepsItsHeightsWhereItGrowsManyTimesOver) {
  auto segment = segmentThrough({{0, 0, 0}, {0.01, 0, 1}, {4, 0, 3}, {4.01, 0, 4}});
  segment->boundSegment(-0.1, 4.1);
  expectPieces(*segment, {{-0.1, 0, 0}, {0.01, 0, 1}, {4, 0, 3}, {4.1, 0, 4}});
}

// As between two heights at a right corner.
TEST(RailingSweepSegment, APieceThatGrowsByItsOwnLengthKeepsItsHeightsWhateverTheRounding) {
  for (const double hair : {-1e-9, 0., 1e-9}) {
    auto segment = segmentThrough({{0, 0, 0}, {0.25, 0, 1}, {4, 0, 3}});
    segment->boundSegment(-0.25 + hair, 4);
    expectPieces(*segment, {{-0.25 + hair, 0, 0}, {0.25, 0, 1}, {4, 0, 3}});
  }
}

TEST(RailingSweepSegment, AcrossANarrowWellClimbsNothingByTheRoundingOfItsEnds) {
  auto across = segmentThrough({{0, 0, 1}, {0.01, 0, 1.0001}});
  EXPECT_TRUE(across->isLevelAt(0));
  ASSERT_EQ(across->offset(0.1), 0);
  across->boundSegment(-0.1, 0.1);
  EXPECT_NEAR(across->getEndElevation(1), across->getEndElevation(0), 1e-9);
}

TEST(RailingSweepSegment, AHelixOfMoreThanHalfATurnIsOffsetLengthenedAndCut) {
  const GArc flat({}, 4, {1, 0, 0}, {0, 1, 0}, 0, 6);
  RailingSweepSegment segment(&flat);
  segment.acquireOneSegmentProjectionData(
      makeOwner<RailingSweepSegment::Piece>(GCylindricalHelix::create({}, {1, 0, 0}, zAxis, 4, 2, 0, 6)));
  const auto findHeightAt = [&](double angle) {
    XYZ point = segment.getFlatCurve()->evaluate(angle), direction;
    const Plane across(point, segment.getFlatCurve()->unitTangent(angle));
    return segment.getCutPointEvaluatedParams(&across, point, direction) ? point.z : -1;
  };
  EXPECT_NEAR(findHeightAt(6.1), 12.2, 1e-7);  // beside a corner a baluster may stand past the end
  ASSERT_EQ(segment.offset(1), 0);
  segment.boundSegment(4, 6.5);
  EXPECT_LT(vecDist(segment.getEndPoint(0), {5 * std::cos(4), 5 * std::sin(4), 8}), 1e-7);
  EXPECT_NEAR(segment.getEndElevation(1), 13, 1e-7);
  EXPECT_NEAR(findHeightAt(5), 10, 1e-7);
}

// A piece of a path that the mitres of the rail use up has only its neighbours, which turn off there.
TEST(RailingSweepSegment, BalustersBesideItsRailAreNoHigherThanThat) {
  const GLine flat({4, 0, 0}, {4, 0.1, 0});
  for (const double aslant : {0., 1e-3, -1e-3}) {
    RailingSweepSegment segment(&flat);
    const XYZ far(8, 0.1 + 4 * aslant, 6);
    for (const GLine& rail : {GLine({-4, 0, 1}, {0, 0, 4}), GLine({0, 0, 4}, {4, 4 * aslant, 6}),
                              GLine({4, 0.1, 6}, far), GLine(far, far + zAxis)})
      segment.acquireOneSegmentProjectionData(makeOwner<RailingSweepSegment::Piece>(rail.copy()));
    XYZ point(4, 0.05, 0), direction;
    const Plane across(point, {0, 1, 0});
    ASSERT_TRUE(segment.getCutPointEvaluatedParams(&across, point, direction));
    EXPECT_NEAR(point.z, 6, 1e-9) << aslant;
  }
}

TEST(RailingSweepSegment, AConnectionCarriesOneSlopeIntoTheOther) {
  auto run = segmentThrough({{0, 0, 0}, {4, 0, 2}}, 1), lower = segmentThrough({{4, 0, 1.5}, {8, 0, 1.5}}, 2);
  EXPECT_TRUE(RailingSweepSegment::makeSweepConnectionSegment(run.get(), lower.get()));
  expectPieces(*run, {{0, 0, 0}, {3, 0, 1.5}, {4, 0, 1.5}});

  auto higher = segmentThrough({{4, 0, 2.5}, {8, 0, 2.5}}, 2);
  run = segmentThrough({{0, 0, 0}, {4, 0, 2}}, 1);
  EXPECT_TRUE(RailingSweepSegment::makeSweepConnectionSegment(run.get(), higher.get()));
  expectPieces(*higher, {{4, 0, 2}, {5, 0, 2.5}, {8, 0, 2.5}});
}

TEST(RailingSweepPath, SlopeOptionsReplaceTheHeightsOfTheHost) {
  PlainInfo settings;
  settings.options = {{2, RailingSlopeOption::Flat}, {3, RailingSlopeOption::Sloped}, {4, RailingSlopeOption::Sloped}};
  auto path = pathThrough({{0, 0, 1}, {1, 0, 1}, {2, 0, 5}, {4, 0, 9}, {7, 0, 2}, {8, 0, 2}}, settings);
  path->applyFlatSlopeOption();
  path->applySlopedSlopeOption();
  expectPieces(*path->getSegment(1), {{1, 0, 1}, {2, 0, 1}});
  expectPieces(*path->getSegment(2), {{2, 0, 1}, {4, 0, 1.4}});
}

TEST(RailingSweepPath, AnOffsetCopyOfARingMeetsAtAllCorners) {
  PlainInfo settings;
  settings.closed = true;
  const auto ring = pathThrough({{0, 0, 1}, {6, 0, 1}, {6, 4, 1}, {0, 4, 1}, {0, 0, 1}}, settings);
  for (double offset : {1.0, -1.0}) {
    Err err = 1;
    auto path = RailingSweepPath::createViaOffsetAndTrimToNeighbors(ring.get(), offset, &err);
    ASSERT_EQ(err, 0);
    path->connectSegments(3);
    EXPECT_FALSE(path->isOpenPath());
    EXPECT_NEAR(path->getLength(), 20 + 8 * offset, 1e-7);
    expectPieces(*path->getSegment(0), {{-offset, -offset, 4}, {6 + offset, -offset, 4}});
  }
}

// The length that a square rail along the segment has by its volume.
double measureRail(Owner<RailingSweepSegment> segment) {
  constexpr double size = 0.1;
  struct SquareRail : PlainInfo {
    Geometry& target;
    explicit SquareRail(Geometry& geometry) : target(geometry) {}
    Owner<StairsSweepInfo> clone() const override { return makeOwner<SquareRail>(*this); }
    Geometry* getTargetGeometry() const override { return &target; }
    void onSweepCreated(int, int, bool) override { ADD_FAILURE() << "swept curve by curve"; }
    Owner<CurveLoop> getProfileLoop(int, Geometry*) const override {
      return StairsRailingGeometryUtils::makeRectangularProfileLoop(size, size);
    }
  };
  Geometry solid;
  RailingSweepPath path(makeOwner<SquareRail>(solid));
  path.appendSweepSegment(std::move(segment));
  EXPECT_EQ(path.makeSweep(), ErrCode::ok);
  double volume = 0;
  solid.computeVolume(volume);
  return volume / (size * size);
}

// As in the point to which the treads of a winder taper.
TEST(RailingSweepPath, ARailGoesUprightWhereItsSegmentJumps) {
  for (const double jump : {3., -3.})
    for (const double slope : {0., 0.75}) {
      const XYZ start, foot(4, 0, 4 * slope), top = foot + zAxis * jump, end(8, 0, top.z + 4 * slope);
      auto segment = segmentThrough({start, foot}, 1);
      segment->acquireOneSegmentProjectionData(makeOwner<RailingSweepSegment::Piece>(makeOwner<GLine>(top, end)));
      EXPECT_NEAR(measureRail(std::move(segment)), 8 * std::hypot(1, slope) + std::abs(jump), 1e-6)
          << jump << ", " << slope;
    }
}

// Across the narrow well of a winder it is steep, and level for less than a mitre at the next rail.
TEST(RailingSweepPath, ARailStaysWholeWhereItBendsCloseToItsEnd) {
  EXPECT_GT(measureRail(segmentThrough({{0, 0, 0}, {1, 0, 2.5}, {1.05, 0, 2.5}})), 2.5);
  EXPECT_GT(measureRail(segmentThrough({{0, 0, 2.5}, {0.05, 0, 2.5}, {1.05, 0, 0}})), 2.5);
}

}  // namespace
