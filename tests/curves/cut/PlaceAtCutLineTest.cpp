#include "curves/cut/PlaceAtCutLine.h"

#include <gtest/gtest.h>

#include "curves/HelixFromArc.h"
#include "fixtures/Loops.h"

namespace {

struct Place {
  const char* where;
  XYZ point;
  bool isBehind;
};

void expectPlaces(const std::vector<CurveLoopPair>& sides, const CurveLoop& line, const std::vector<Place>& places) {
  std::vector<SideAtCutLine> cut;
  for (const CurveLoopPair& side : sides) cut.push_back(SideAtCutLine::create(line, side).value());
  for (const Place& place : places)
    EXPECT_EQ(findPlaceAtCutLine(place.point, cut, line).isBehind, place.isBehind) << place.where;
}

CurveLoopPair pairOf(const std::vector<XYZ>& corners) {
  CurveLoopPair pair{makeOwner<CurveLoop>(), makeOwner<CurveLoop>()};
  for (std::size_t i = 1; i < corners.size(); ++i) {
    pair.first->append(makeOwner<GLine>(atHeight(corners[i - 1], 0), atHeight(corners[i], 0)));
    pair.second->append(makeOwner<GLine>(corners[i - 1], corners[i]));
  }
  return pair;
}

TEST(PlaceAtCutLine, IsToldAlsoBesideALineThatLiesAslant) {
  expectPlaces({pairOf({{0, 2, 0}, {10, 2, 5}}), pairOf({{0, -2, 0}, {10, -2, 5}})},
               polyline({{7, -3, 2.5}, {7, -2, 2.5}, {3, 2, 2.5}, {3, 3, 2.5}}),
               {{"outside", {2, 2.5, 1}, false},
                {"outside", {4, 2.5, 2}, true},
                {"on the treads", {5, -0.5, 2.5}, false},
                {"on the treads", {5, 0.5, 2.5}, true},
                {"across the line from its side", {4, 0.5, 2}, false},
                {"across the line from its side", {6, -0.5, 3}, true},
                {"beside the end of the line", {3, 1.5, 1.5}, false}});
}

TEST(PlaceAtCutLine, IsToldWhereTheLineEndsInACornerOfTheRun) {
  const std::vector<CurveLoopPair> sides{pairOf({{0, 2, 0}, {10, 2, 5}}), pairOf({{0, -2, 0}, {10, -2, 5}})};
  expectPlaces(sides, polyline({{7, -3, 4}, {7, -2, 4}, {10, 2, 4}, {10, 3, 4}}),
               {{"beside the end", {9.999, 2.5, 5}, false},
                {"beside the end", {10.001, 2.5, 5}, true},
                {"on the landing, in line with the side", {13.6, 1.98, 5}, true},
                {"on the landing, in line with the side", {13.6, 2.02, 5}, true},
                {"on the treads", {9.99, 1.9, 5}, true},
                {"on the treads", {9.9, 1.95, 5}, false}});
  expectPlaces(sides, polyline({{3, -3, 1}, {3, -2, 1}, {0, 2, 1}, {0, 3, 1}}),
               {{"on the treads", {0.001, 1.9, 0}, false}, {"on the treads", {0.1, 1.95, 0}, true}});
}

// Steps on an arc round a stage, one way up or the other. Halfway between the sides they lie before the start of both,
// or past their ends.
TEST(PlaceAtCutLine, IsToldInTheMiddleOfStepsThatBendFarBack) {
  const auto at = [](double radius, double angle, double height) {
    return XYZ(radius * std::cos(angle), radius * std::sin(angle), height);
  };
  expectPlaces({pairOf({at(8, 2.3, 0), at(10, 2.3, 2)}), pairOf({at(8, 0.7, 0), at(10, 0.7, 2)})},
               polyline({at(8.8, 0.7, 0.6), at(8.2, 2.3, 0.6)}),
               {{"on the first step", at(8.1, 0.72, 0), false}, {"on the last step", at(9.8, 1.5, 2), true}});
  expectPlaces({pairOf({at(10, 0.7, 0), at(8, 0.7, 2)}), pairOf({at(10, 2.3, 0), at(8, 2.3, 2)})},
               polyline({at(8.8, 2.3, 1.4), at(8.2, 0.7, 1.4)}),
               {{"on the first step", at(9.8, 1.5, 0), false}, {"on the last step", at(8.1, 2.28, 2), true}});
}

// The outline of a landing has it to its right.
TEST(PlaceAtCutLine, LiesOutsideBeyondASharpCornerAndInsideBehindOneThatTurnsBack) {
  const std::vector<XYZ> corners{{0, 0, 0}, {10, 4, 0}, {10, -4, 0}, {2, -1, 0}, {-4, -6, 0}};
  for (std::size_t first = 0; first < corners.size(); ++first) {
    std::vector<XYZ> outline;
    for (std::size_t i = 0; i <= corners.size(); ++i) outline.push_back(corners[(first + i) % corners.size()]);
    CurveLoopPair side = pairOf(outline);
    for (CurveLoop* loop : {side.first.get(), side.second.get()}) loop->setIsOpen(false);
    const std::vector<SideAtCutLine> sides{{std::move(side), 0, 0.}};
    const auto distanceOf = [&](const XYZ& point) { return findPlaceAtCutLine(point, sides, CurveLoop()).distance; };
    EXPECT_EQ(distanceOf({2, -0.9, 0}), 0);
    EXPECT_NEAR(distanceOf({11, 4, 0}), 1, 1e-9);
    EXPECT_NEAR(distanceOf({10, 5, 0}), 1, 1e-9);
    EXPECT_NEAR(distanceOf({-4, -7, 0}), 1, 1e-9);
    EXPECT_NEAR(distanceOf({-4.6, -6.8, 0}), 1, 1e-9);
  }
}

// A flight ends with a tread, and the next one turns back right beside it, with a tread as high.
TEST(PlaceAtCutLine, BelongsToTheRunOnWhoseLastTreadItLies) {
  const std::vector<SideAtCutLine> lower{{pairOf({{0, 0, 0}, {10, 0, 5}}), 0, 0., 4.5}},
      upper{{pairOf({{10, 0, 4.5}, {0, 0, 9.5}}), 0, 0., 9}};
  for (const double x : {9.1, 9.4, 9.6, 9.9}) {
    const XYZ point(x, 0, 4.5);
    EXPECT_TRUE(
        findPlaceAtCutLine(point, lower, CurveLoop()).isNearerThan(findPlaceAtCutLine(point, upper, CurveLoop())))
        << x;
  }
}

// There the side climbs from 2 to 4, and every riser begins.
TEST(PlaceAtCutLine, IsToldWhereStepsTurnAboutAPost) {
  CurveLoopPair side = pairOf({{0, 0, 0}, {4, 0, 2}});
  const CurveLoopPair behind = pairOf({{4, 0, 4}, {4, 4, 6}});
  side.first->appendCopy(*behind.first->first());
  side.second->appendCopy(*behind.second->first());
  expectPlaces({side}, polyline({{3.8, -2, 2.9}, {4, 0, 2.9}}),
               {{"before the first step", {3.8, -0.1, 2}, false}, {"on the steps", {4.1, -0.1, 4}, true}});
  expectPlaces({side}, polyline({{6, 0.2, 2.9}, {4, 0, 2.9}}),
               {{"on the steps", {4.1, -0.1, 4}, false}, {"behind the last step", {4.1, 0.1, 4}, true}});
}

// Though the line is longer than a turn is high.
TEST(PlaceAtCutLine, IsThatOnItsOwnTurnOfASpiral) {
  constexpr double radius = 4, risePerTurn = 3, at = 0.1;
  const Owner<GArc> arc = levelArc({}, radius, -pi, 5 * pi);
  CurveLoopPair side{makeOwner<CurveLoop>(), makeOwner<CurveLoop>()};
  side.second->append(generateHelixFromArc(*arc, 0, 3 * risePerTurn));
  side.first->append(arc->copy());
  const auto outside = [&](int turn) {
    return XYZ(4.9 * std::cos(at), 4.9 * std::sin(at), risePerTurn * (turn + 0.5 + at / twoPi));
  };
  const double height = 1.5 * risePerTurn;
  expectPlaces(
      {side}, polyline({{1, 0, height}, {4, 0, height}, {5, 0.8, height}}),
      {{"under it", outside(0), false}, {"before the line", outside(1), false}, {"over it", outside(2), true}});
}

// The landing at the top of three quarters of a turn reaches over to the first steps.
TEST(PlaceAtCutLine, IsNotThatOfStepsFarBelow) {
  const Owner<GArc> arc = levelArc({}, 3, 0, 1.5 * pi);
  CurveLoopPair side{makeOwner<CurveLoop>(), makeOwner<CurveLoop>()};
  side.second->append(generateHelixFromArc(*arc, 0, 8));
  side.first->append(arc->copy());
  expectPlaces({side}, polyline({{-1, 2, 4}, {-1, 5, 4}}),
               {{"on the landing", {3.2, -1, 8}, true}, {"before the steps", {3.2, -1, 0}, false}});
}

TEST(PlaceAtCutLine, IsThatOfTheLegAtItsHeight) {
  expectPlaces({pairOf({{0, 0, 0}, {6, 0, 3}, {6, 6, 6}, {0, 6, 9}, {0, 0, 12}, {6, 0, 15}})},
               polyline({{3, -1, 1.5}, {3, 2, 1.5}}),
               {{"before it", {2, -0.2, 1}, false}, {"over that", {2, -0.2, 13}, true}});
}

// Halfway between a side and the same one a turn higher.
TEST(PlaceAtCutLine, IsThatOfTheFirstOfTwoThatAreEquallyFar) {
  const PlaceAtCutLine first{.distance = 0.1, .climb = 1.06}, next{.distance = 0.1 - 1e-15, .climb = 1.055};
  EXPECT_FALSE(next.isNearerThan(first));
  EXPECT_FALSE(first.isNearerThan(next));
}

// It reaches over the well to the other leg.
TEST(PlaceAtCutLine, IsThatOnItsOwnLegAtANarrowWell) {
  expectPlaces({pairOf({{0, 0, 0}, {6, 0, 3}, {6, 0.4, 4}, {0, 0.4, 7}})},
               polyline({{3, -3, 1.5}, {3, 0, 1.5}, {3.2, 0.6, 1.5}}),
               {{"before it", {2.8, 0.1, 1.4}, false},
                {"behind it", {3.5, 0.1, 1.7}, true},
                {"on the other leg", {3.1, 0.25, 5.5}, true},
                {"on the other leg", {3.1, 0.6, 5.5}, true}});
}

}  // namespace
