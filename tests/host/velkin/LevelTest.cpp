/*
 * Checks how levels are searched by height and how a level carries what is built on it. The first
 * two tests fill a bare document with levels at given elevations and refer to them by the order in
 * which they were added. The last one moves the level under a square sketch and regenerates.
 */
#include "Velkin/Level.h"

#include "host/velkin/SketchUser.h"

namespace {

struct House {
  ADocument document;
  // Declared after the document, so it exists before the constructor adds levels and is gone
  // before the document is destroyed.
  const UnrecordedWrites setUp{document};
  explicit House(std::initializer_list<double> elevations) {
    for (double elevation : elevations) document.addElement(makeOwner<Level>(&document, elevation));
  }
  Level& level(int i) const { return *findAllLevels(document)[static_cast<std::size_t>(i)]; }
  // Gives -1 when there is no next level, so no House may have a level at -1.
  double above(int i, std::optional<double> height = {}) const {
    const Level* next = Level::nextLevel(level(i), height);
    return next ? next->getElevation() : -1;
  }
};

TEST(Level, TheNextOneIsTheLowestThatIsHighEnough) {
  const House house{10, 0, 30, 20, 10};
  EXPECT_EQ(house.above(1), 10);
  EXPECT_EQ(house.above(0), 20);  // not the other level at 10
  EXPECT_EQ(house.above(2), -1);
  EXPECT_EQ(house.above(1, 10), 10);
  EXPECT_EQ(house.above(1, 10.5), 20);
  // A height of 0 still does not admit the other level at the same elevation.
  EXPECT_EQ(house.above(0, 0), 20);
  EXPECT_EQ(house.above(1, 31), -1);
}

TEST(Level, MatchesAnElevation) {
  const House house{10, 0, 30};
  // The match is the highest level at or below the elevation, not the nearest: 9.5 goes to the
  // level at 0 with offset 9.5, although 10 is closer. Below all levels the lowest one is taken,
  // with a negative offset, as for -3.
  const struct {
    double elevation;
    int level;
    double offset;
  } cases[] = {{10, 0, 0}, {12, 0, 2}, {-3, 1, -3}, {9.5, 1, 9.5}, {100, 2, 70}};
  for (const auto& c : cases) {
    const std::optional<LevelMatch> match = findBestMatchingLevel(house.document, c.elevation);
    ASSERT_TRUE(match);
    EXPECT_EQ(match->id, house.level(c.level).getId()) << c.elevation;
    EXPECT_DOUBLE_EQ(match->offset, c.offset);
  }
  EXPECT_FALSE(findBestMatchingLevel(House{}.document, 0));
}

TEST(Level, TakesItsPlanesAlong) {
  SquareOnLevel square;
  SketchPlane& fixed = *square.document.get<SketchPlane>(
      square.document.addElement(makeOwner<SketchPlane>(&square.document, DummyPlaneRef(Plane({1, 2, 3}, {0, 0, 1})))));
  // Only the vertical part counts for a level, so the sketch rises by 4 and does not shift by 5
  // sideways.
  square.level->move({5, 5, 4});
  EXPECT_EQ(square.regenerate(), 1);
  EXPECT_EQ(square.sketch->getTrf().origin, XYZ(0, 0, 4));
  EXPECT_EQ(fixed.getOrigin_(), XYZ(1, 2, 3));
  EXPECT_EQ(shapeOf(*square.sketch), "0,0,4 10,0,4\n10,0,4 10,10,4\n10,10,4 0,10,4\n0,10,4 0,0,4\n1 loops");
}

}  // namespace
