#include <gtest/gtest.h>

#include "Orbisk/Relations.h"
#include "curves/CurveArrays.h"
#include "fixtures/Loops.h"
#include "frame/AscendraFailures.h"
#include "layout/winder/StairsBRLinesGenerator.h"
#include "layout/winder/WinderLegLengths.h"

namespace {
using enum WinderAlgorithmResult;

constexpr StairsWinderData usual{.runWidth = 3,
                                 .treadDepth = 1,
                                 .minTreadWidthAtCorner = 0.25,
                                 .straightTreadsAtBegin = 2,
                                 .straightTreadsAtEnd = 1};
const std::vector<XYZ> lShape{{}, {0, 7.2, 0}, {7, 7.2, 0}}, uShape{{}, {0, 7.2, 0}, {7, 7.2, 0}, {7, 0, 0}};

struct WinderLines {
  WinderAlgorithmResult result;
  CurveLoop right, left, risers;
};
template <class Generator>
WinderLines linesFor(std::vector<XYZ> corners, const StairsWinderData& data = usual, bool turnsLeft = false) {
  for (XYZ& corner : corners) corner.x *= turnsLeft ? -1 : 1;
  WinderLines lines;
  lines.result = Generator(data, polyline(corners).relinquishCurves())
                     .Execute(&lines.right.getCurveArray(), &lines.left.getCurveArray(), &lines.risers.getCurveArray());
  return lines;
}

// Of a right turn.
std::vector<double> innerWidths(const WinderLines& lines) {
  std::vector<double> widths;
  for (int i = 1; i < lines.risers.numCurves(); ++i)
    widths.push_back(vecDist(lines.risers.getCurve(i - 1)->getEnd(1), lines.risers.getCurve(i)->getEnd(1)));
  return widths;
}

// Neighbours may end in one point of the inner side.
void expectNoCrossings(const WinderLines& lines) {
  ASSERT_EQ(lines.result, Success);
  for (int i = 1; i < lines.risers.numCurves(); ++i) {
    const GCurve &riser = *lines.risers.getCurve(i), &before = *lines.risers.getCurve(i - 1);
    for (const XYZ& crossing : intersectCurves(before, riser, true, true).points)
      EXPECT_NEAR(vecDist(crossing, riser.getEnd(1)), 0, 1e-9) << i;
  }
}

// Of the exact drawing and of others that are a hair off.
void expectAlike(const std::function<std::vector<double>(double)>& findInnerWidths, int numTreads) {
  const std::vector<double> widths = findInnerWidths(0);
  ASSERT_EQ(widths.size(), numTreads);
  for (const double hair : {-1e-4, -1e-6, 1e-6, 1e-4}) {
    const std::vector<double> found = findInnerWidths(hair);
    ASSERT_EQ(found.size(), numTreads) << hair;
    for (std::size_t i = 0; i < found.size(); ++i) {
      EXPECT_NEAR(found[i], widths[i], 1e-3) << "tread " << i << " by " << hair;
      EXPECT_EQ(found[i] < 1e-9, widths[i] < 1e-9) << "tread " << i << " by " << hair;  // risers end in one point
    }
  }
}

template <class Generator>
class EveryWinderStyle : public testing::Test {};
using Generators = testing::Types<BalancedBRGenerator, MathematicBRLinesGenerator, SinglePtBRGenerator>;
TYPED_TEST_SUITE(EveryWinderStyle, Generators);

TYPED_TEST(EveryWinderStyle, HasRisersFromLeftToRightATreadApartOnTheBaseLine) {
  for (const auto& shape : {lShape, uShape})
    for (const bool turnsLeft : {false, true})
      for (const double fillet : {0., 0.6}) {
        SCOPED_TRACE(testing::Message() << shape.size() << " points, left " << turnsLeft << ", fillet " << fillet);
        StairsWinderData data = usual;
        data.filletRadius = fillet;
        const WinderLines lines = linesFor<TypeParam>(shape, data, turnsLeft);
        ASSERT_EQ(lines.result, Success);
        EXPECT_EQ(lines.risers.numCurves(), shape.size() == 3 ? 14 : 21);
        EXPECT_EQ(show(lines.left.first()->getEnd(0)) + show(lines.right.first()->getEnd(0)), "(-1.5,0,0)(1.5,0,0)");
        EXPECT_EQ((turnsLeft ? lines.left : lines.right).getCurve(1)->curveType(),
                  fillet > 0 ? CurveType::Arc : CurveType::Line);

        OwnerArr<GCurve> baseLine;
        offsetWinderPath(polyline(shape).relinquishCurves(), 0, false, baseLine, 1.5, true);
        std::optional<XYZ> before;
        double alongLeft = -1, alongRight = -1;
        for (const auto& riser : lines.risers.getCurveArray()) {
          const auto left = locatePointOnChain(lines.left.getCurveArray(), riser->getEnd(0));
          const auto right = locatePointOnChain(lines.right.getCurveArray(), riser->getEnd(1));
          ASSERT_TRUE(left && right);
          EXPECT_GT(left->length, std::exchange(alongLeft, left->length));
          EXPECT_GT(right->length, std::exchange(alongRight, right->length));
          const auto unmirrored = [&](XYZ point) { return point.x *= turnsLeft ? -1 : 1, point; };
          const XYZ crossing =
              intersectRiserWithChain(GLine(unmirrored(riser->getEnd(0)), unmirrored(riser->getEnd(1))), baseLine)
                  ->point;
          if (before) EXPECT_NEAR(vecDist(*before, crossing), 1, 1e-9);
          before = crossing;
        }
        EXPECT_NEAR(alongLeft, lengthOfChain(lines.left.getCurveArray()), 1e-9);
      }
}

TEST(WinderLines, BalancedTreadsAreNarrowestInTheCornerAndStraightAtTheEnds) {
  for (const auto& shape : {lShape, uShape, {{}, {0, 8.5, 0}, {4, 8.5, 0}, {4, 0, 0}}}) {
    const WinderLines lines = linesFor<BalancedBRGenerator>(shape);
    ASSERT_EQ(lines.result, Success);
    const std::vector<double> widths = innerWidths(lines);
    EXPECT_NEAR(std::ranges::min(widths), 0.25, 1e-9);
    for (const double straight : {widths[0], widths[1], widths.back()}) EXPECT_NEAR(straight, 1, 1e-9);
    EXPECT_LT(widths[2], 1);
  }
}

TEST(WinderLines, MathematicalTreadsNarrowByEqualAmounts) {
  const std::vector<double> widths = innerWidths(linesFor<MathematicBRLinesGenerator>(lShape));
  const double narrowing = 1 - widths[2];
  EXPECT_GT(narrowing, 0.01);
  for (int i = 3; i < 6; ++i) EXPECT_NEAR(widths[i - 1] - widths[i], narrowing, 1e-9);
}

TEST(WinderLines, SinglePointRisersAimAtOnePoint) {
  const WinderLines lines = linesFor<SinglePtBRGenerator>(lShape);
  const XYZ aim(lines.risers.getCurve(12)->getEnd(0).x, 2, 0);
  for (int i = 2; i <= 12; ++i)
    EXPECT_NEAR(pntLineDist(aim, static_cast<const GLine&>(*lines.risers.getCurve(i))), 0, 1e-9);
}

TEST(WinderLines, SinglePointRisersOfUnevenLegsDoNotCrossInASharpTurn) {
  for (const double degrees : {95., 110., 120., 130., 135.})
    for (const double first : {7.6, 9.6, 12.6}) {
      const double turn = degrees * pi / 180;
      const WinderLines lines =
          linesFor<SinglePtBRGenerator>({{}, {0, first, 0}, {9 * std::sin(turn), first + 9 * std::cos(turn), 0}});
      SCOPED_TRACE(testing::Message() << degrees << " degrees after " << first);
      expectNoCrossings(lines);
    }
}

// One goes on along an outer leg, and the one before it begins in the turn.
TEST(WinderLines, SinglePointRisersDoNotCrossBesideAFillet) {
  StairsWinderData data = usual;
  data.runWidth = 8. / 3, data.treadDepth = 1.02, data.filletRadius = 0.4;
  const Arr<double> legs = computeUShapeLegLengths(15, 1, data.treadDepth, data.runWidth)->lengths;
  expectNoCrossings(linesFor<SinglePtBRGenerator>(
      {{}, {0, legs[0], 0}, {legs[1], legs[0], 0}, {legs[1], legs[0] - legs[2], 0}}, data));
  // After a gentler turn the inner side of the last leg begins farther from the middle one.
  data = {.runWidth = 3, .treadDepth = 1, .minTreadWidthAtCorner = 0.25, .filletRadius = 0.3};
  expectNoCrossings(linesFor<SinglePtBRGenerator>({{}, {0, 7.2, 0}, {3.7, 7.2, 0}, {8, 2.9, 0}}, data));
}

// Legs of equal length do so that hold an even number of treads: at the corner, or in the middle of the leg between
// two.
TYPED_TEST(EveryWinderStyle, IsAlikeInEachDrawingWhereTheMiddleRiserMeetsTheCorner) {
  StairsWinderData data = usual;
  data.straightTreadsAtBegin = data.straightTreadsAtEnd = 0;
  for (const double between : {0., 7.}) {
    const auto drawLegs = [&](double first, double last) {
      return between > 0 ? std::vector<XYZ>{{}, {0, first, 0}, {between, first, 0}, {between, first - last, 0}}
                         : std::vector<XYZ>{{}, {0, first, 0}, {last, first, 0}};
    };
    const auto drawPath = [&] { return polyline(drawLegs(12, 12)).relinquishCurves(); };
    double leg = 0;
    ASSERT_EQ(TypeParam(data, drawPath()).findEqualLegLength(drawPath(), 17, leg), Success);
    SCOPED_TRACE(between);
    expectAlike([&](double hair) { return innerWidths(linesFor<TypeParam>(drawLegs(leg + hair, leg), data)); }, 16);
  }
}

// One between two turns, or the last one of a turn.
TEST(WinderLines, SinglePointRisersAreAlikeInEachDrawingWhereOneGoesOnAlongALeg) {
  const Arr<double> legs = computeUShapeLegLengths(17, 1, usual.treadDepth, usual.runWidth)->lengths;
  OwnerArr<GCurve> endsWithTurn = polyline({{}, {0, 9, 0}, {2.5, 9, 0}}).relinquishCurves();
  ASSERT_FALSE(failed(roundBaseLinesEnd(endsWithTurn, 10, usual.treadDepth, usual.runWidth, false)));
  const struct {
    std::vector<XYZ> corners;
    double fillet;
    int numTreads;
  } cases[] = {{{{}, {0, legs[0], 0}, {legs[1], legs[0], 0}, {legs[1], legs[0] - legs[2], 0}}, 0.4, 17},
               {{endsWithTurn.front()->getEnd(0), {0, 9, 0}, {2.5, 9, 0}}, 0, 10}};
  for (const auto& [corners, fillet, numTreads] : cases) {
    SCOPED_TRACE(numTreads);
    StairsWinderData data = usual;
    data.filletRadius = fillet;
    const auto findInnerWidths = [&](double hair) {
      std::vector<XYZ> drawn = corners;
      drawn.front() += XYZ(hair, hair, 0), drawn.back().x += hair;
      return innerWidths(linesFor<SinglePtBRGenerator>(drawn, data));
    };
    expectAlike(findInnerWidths, numTreads);
    const auto areNear = [](double a, double b) { return std::abs(a - b) < 0.05; };
    for (const double most : {-3e-3, 3e-3})  // that still counts as in line
      EXPECT_TRUE(std::ranges::equal(findInnerWidths(0), findInnerWidths(most), areNear)) << most;
  }
}

TEST(WinderLines, WhatCannotBeLaidOutNamesItsCause) {
  using Data = StairsWinderData;
  const auto noStraight = [](Data& data) { data.straightTreadsAtBegin = data.straightTreadsAtEnd = 0; };
  const struct {
    std::vector<XYZ> corners;
    void (*change)(Data&);
    WinderAlgorithmResult result;
  } cases[] = {
      {lShape, [](Data& data) { data.runWidth = 0; }, ZeroRunWidth},
      {lShape, [](Data& data) { data.minTreadWidthAtCorner = 1.1; }, MinTreadWidthGreaterThanTreadDepth},
      {lShape, [](Data& data) { data.treadDepth = data.minTreadWidthAtCorner = 0; }, Failed},
      {lShape, [](Data& data) { data.straightTreadsAtBegin = 8; }, TooManyParallelTreadsAtHead},
      {lShape, [](Data& data) { data.straightTreadsAtEnd = 8; }, TooManyParallelTreadsAtEnd},
      {lShape, [](Data& data) { data.straightTreadsAtBegin = 6; }, TooManyStartParallelTreadsOrRunWidth},
      {lShape, [](Data& data) { data.straightTreadsAtEnd = 6; }, TooManyEndParallelTreadsOrRunWidth},
      {uShape, [](Data& data) { data.straightTreadsAtEnd = 6; }, TooManyEndParallelTreadsOrRunWidth},
      {lShape, [](Data& data) { data.filletRadius = 5; }, GenericError},
      {{{}, {0, 9, 0}, {5, 9, 0}, {5, 0, 0}}, [](Data& data) { data.filletRadius = 1; }, GenericError},
      {{{}, {0, 9, 0}, {5, 9, 0}, {5, 0, 0}}, [](Data& data) { data.filletRadius = 0.99; }, Success},
      {lShape, [](Data& data) { data.nosingLength = 7; }, Success},
      {lShape, [](Data& data) { data.nosingLength = 7, data.measuredByRiserLines = false; }, NosingLongerThanLastLeg},
      {lShape, [](Data& data) { data.minTreadWidthAtCorner = 0.9; }, RunWidthOrMinWidthOrTooGreatParallelTreads},
      {{{}, {0, 9, 0}}, noStraight, InvalidInput},
      {{{}, {0, 4, 0}, {0, 9, 0}}, noStraight, ParallelLegs},
      {{{}, {0, 1, 0}, {9, 1, 0}}, noStraight, FirstLegTooShortOrRunWidthTooGreat},
      {{{}, {0, 9, 0}, {1, 9, 0}}, noStraight, SecondLegTooShortOrRunWidthTooGreat},
      {{{}, {0, 9, 0}, {2, 9, 0}, {2, 0, 0}}, noStraight, SecondLegTooShortOrRunWidthTooGreat},
      {{{}, {0, 9, 0}, {6, 9, 0}, {6, 8, 0}}, noStraight, ThirdLegTooShortOrRunWidthTooGreat},
      {{{}, {0, 9, 0}, {6, 9, 0}, {6, 18, 0}}, noStraight, InvalidParameters},
  };
  for (const auto& [corners, change, result] : cases) {
    Data data = usual;
    change(data);
    const WinderLines lines = linesFor<BalancedBRGenerator>(corners, data);
    EXPECT_EQ(lines.result, result) << &corners - &cases[0].corners;
    EXPECT_EQ(lines.left.isEmpty(), failed(result));
  }
  EXPECT_EQ(getStairsWinderFailure(ParallelLegs), AscendraFailures::WinderParallelLegsFailure);
  EXPECT_EQ(getStairsWinderFailure(NosingLongerThanLastLeg), AscendraFailures::StairsWinderInvalidParamsFailure);
}

TEST(WinderLines, TheNumberOfRisersCanBeCapped) {
  for (const auto& [most, count] : {std::pair{12, 12}, {14, 14}, {15, 0}, {3, 0}}) {
    OwnerArr<GCurve> right, left, risers;
    EXPECT_EQ(BalancedBRGenerator(usual, polyline(lShape).relinquishCurves()).Execute(&right, &left, &risers, most),
              Success);
    EXPECT_EQ(risers.count(), count);
    if (count > 0) EXPECT_EQ(show(left.back()->getEnd(1)), show(risers.back()->getEnd(0)));
  }
}

}  // namespace
