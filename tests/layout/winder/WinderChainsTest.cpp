#include <gtest/gtest.h>

#include "fixtures/Loops.h"
#include "layout/winder/WinderChains.h"
#include "layout/winder/WinderLegLengths.h"

namespace {

OwnerArr<GCurve> roundedChain(const std::vector<XYZ>& corners, double radius) {
  OwnerArr<GCurve> chain;
  EXPECT_FALSE(failed(offsetWinderPath(polyline(corners).relinquishCurves(), 0, false, chain, radius, true)));
  return chain;
}

TEST(WinderChains, ACornerIsRoundedOrNamesTheLineThatIsTooShort) {
  using Code = WinderInternalResult;
  const struct {
    XYZ from, to;  // of the second line; the first leads from the origin to (0,4)
    double radius;
    Code code;
  } cases[] = {{{1, 5, 0}, {6, 5, 0}, 2, Code::Ok},
               {{1, 0, 0}, {1, 4, 0}, 0, Code::NoSingleIntersection},
               {{0, -1, 0}, {4, -1, 0}, 0, Code::CornerBeforeFirstLine},
               {{-4, 4, 0}, {-1, 4, 0}, 0, Code::CornerAfterSecondLine},
               {{0, 4, 0}, {9, 4, 0}, 5, Code::FilletLongerThanFirstLine},
               {{0, 4, 0}, {2, 4, 0}, 3, Code::FilletLongerThanSecondLine}};
  for (const auto& [from, to, radius, code] : cases) {
    CorneredChain chain;
    chain.append(GLine({}, {0, 4, 0}), radius);
    EXPECT_EQ(chain.append(GLine(from, to), radius), code) << show(from);
    if (code != Code::Ok) continue;
    CurveLoop loop;
    loop.getCurveArray() = std::move(chain.curves);
    EXPECT_EQ(show(&loop), "(0,0,0)-(0,3,0)~(2,5,0)-(6,5,0)");
    EXPECT_EQ(show(chain.corners[0].cornerPoint), "(0,5,0)");
  }
}

TEST(WinderChains, ALineIsDividedUpToItsEndButNotBeyond) {
  for (const auto& [length, chord, count] :
       {std::tuple{10., 3., 4}, {9, 3, 4}, {9 - 2e-9, 3, 4}, {8.99, 3, 3}, {9, 0, 0}, {9, 1e-8, 0}}) {
    Arr<XYZ> points;
    const auto result =
        divideChainByChord(polyline({{}, {length, 0, 0}}).relinquishCurves(), chord, {}, {length, 0, 0}, points);
    EXPECT_EQ(points.count(), count) << length;
    EXPECT_EQ(failed(result), count == 0);
  }
}

TEST(WinderChains, PointsStayAChordApartRoundCornersInBothDirections) {
  for (const double radius : {1.5, 0.3})
    for (const bool backwards : {false, true}) {
      const OwnerArr<GCurve> chain = roundedChain({{}, {0, 4.2, 0}, {3.3, 4.2, 0}, {3.3, -1, 0}}, radius);
      const XYZ from = backwards ? XYZ(3.3, -1, 0) : XYZ(), to = backwards ? XYZ() : XYZ(3.3, -1, 0);
      Arr<XYZ> points;
      ASSERT_FALSE(failed(divideChainByChord(chain, 0.9, from, to, points)));
      EXPECT_EQ(show(points.front()), show(from));
      EXPECT_LT(vecDist(points.back(), to), 0.9);
      for (int i = 1; i < points.count(); ++i) {
        EXPECT_NEAR(vecDist(points[i - 1], points[i]), 0.9, 1e-12);
        EXPECT_EQ(locatePointOnChain(chain, points[i])->length > locatePointOnChain(chain, points[i - 1])->length,
                  !backwards);
      }
    }
}

TEST(WinderChains, ARoundedEndLeavesWholeTreadsAndTheOtherEndAlone) {
  for (const bool atEnd : {false, true}) {
    OwnerArr<GCurve> legs = polyline({{}, {0, 6, 0}, {-6, 6, 0}}).relinquishCurves();
    XYZ before, after;
    ASSERT_FALSE(failed(roundBaseLinesEnd(legs, 14, 0.9, 3, atEnd, &before, &after)));
    EXPECT_EQ(show(before), atEnd ? "(-6,6,0)" : "(0,0,0)");
    EXPECT_EQ(show(legs[!atEnd]->getEnd(!atEnd)), atEnd ? "(0,0,0)" : "(-6,6,0)");
    EXPECT_NEAR(findChordDividing(roundedChain({legs[0]->getEnd(0), {0, 6, 0}, legs[1]->getEnd(1)}, 1.5), 14), 0.9,
                1e-8);

    // So few treads end before the corner does.
    EXPECT_TRUE(failed(roundBaseLinesEnd(legs, 6, 0.9, 3, atEnd)));
    EXPECT_EQ(show(legs[atEnd]->getEnd(atEnd)), show(after));
  }
}

TEST(WinderChains, LegsThatHoldTheirTreadsStayWhicheverEndIsFitted) {
  // Two treads round each corner and one between them: a riser lies next to each joint of the walking line.
  const double width = 3, depth = width * std::sin(pi / 8);
  for (const double hair : {-5e-8, 0., 5e-8}) {
    const double across = width + depth, ahead = 4 * depth + width / 2 + hair;
    OwnerArr<GCurve> legs = polyline({{}, {0, ahead, 0}, {across, ahead, 0}, {across, 0, 0}}).relinquishCurves();
    ASSERT_FALSE(failed(roundBaseLinesEnd(legs, 13, depth, width, true)));
    XYZ before, after;
    ASSERT_FALSE(failed(roundBaseLinesEnd(legs, 13, depth, width, false, &before, &after)));
    EXPECT_LT(vecDist(before, after), 1e-12) << hair;
  }
}

TEST(WinderChains, NewLegsHoldExactlyTheirTreads) {
  const auto depthOn = [](const Arr<double>& legs, double width, int numTreads) {
    std::vector<XYZ> corners{{}, {0, legs[0], 0}, {legs[1], legs[0], 0}};
    if (legs.count() == 3) corners.push_back({legs[1], legs[0] - legs[2], 0});
    return findChordDividing(roundedChain(corners, width / 2), numTreads);
  };
  for (const double width : {2., 3., 4.5})
    for (const int numTreads : {16, 17, 18}) {
      EXPECT_NEAR(depthOn(computeEvenLegLengths(numTreads, 0.9, width, true), width, numTreads), 0.9, 1e-8);
      EXPECT_NEAR(depthOn(computeEvenLegLengths(numTreads, 0.9, width, false), width, numTreads), 0.9, 1e-8);
      EXPECT_NEAR(depthOn(computeUShapeLegLengths(numTreads, 2, 0.9, width)->lengths, width, numTreads), 0.9, 1e-8);
    }
  EXPECT_TRUE(computeEvenLegLengths(16, 5, 4, true).empty());
  EXPECT_TRUE(computeEvenLegLengths(4, 1, 3, true).empty());
  EXPECT_FALSE(computeUShapeLegLengths(16, 1, 5, 4));
}

}  // namespace
