#include <gtest/gtest.h>

#include "curves/cut/SplitAtCutLine.h"
#include "curves/cut/SubtractOutline.h"
#include "fixtures/Drawings.h"
#include "fixtures/Loops.h"

namespace {

std::string showPieces(const std::optional<CutPieces<CurveLoop>>& pieces) {
  if (!pieces) return "none";
  std::string text;
  for (const auto& loop : pieces->before) text += show(loop) + " ";
  text += "|";
  for (const auto& loop : pieces->after) text += " " + show(loop);
  return text;
}

std::vector<double> areasOf(const OwnerArr<Face>& faces) {
  std::vector<double> areas;
  for (const auto& face : faces) areas.push_back(std::round(areaOf(*face) * 1e6) / 1e6);
  std::ranges::sort(areas);
  return areas;
}

}  // namespace

TEST(SplitAtCutLine, SortsThePiecesOfALoopByTheirSide) {
  // Northwards, with a corner; the west is before the cut.
  const CurveLoop mark = polyline({{0, -2, 5}, {0, 0, 5}, {2, 2, 5}});
  const struct {
    const char* what;
    std::vector<XYZ> loop;
    const char* pieces;
  } cases[] = {
      {"across", {{1, -1, 0}, {-1, -1, 0}}, "(0,-1,0)-(-1,-1,0) | (1,-1,0)-(0,-1,0)"},
      {"through the corner", {{-1, 0, 0}, {1, 0, 0}}, "(-1,0,0)-(0,0,0) | (0,0,0)-(1,0,0)"},
      {"bent at the corner", {{-1, 1, 0}, {0, 0, 0}, {1, 0, 0}}, "(-1,1,0)-(0,0,0) | (0,0,0)-(1,0,0)"},
      {"bent at the last end", {{1, 2, 0}, {2, 2, 0}, {3, 1, 0}}, "(1,2,0)-(2,2,0) | (2,2,0)-(3,1,0)"},
      {"bent at the first end", {{1, -1, 0}, {0, -2, 0}, {-1, -1, 0}}, "(0,-2,0)-(-1,-1,0) | (1,-1,0)-(0,-2,0)"},
      {"touching", {{-1, -2, 0}, {0, -1, 0}, {-1, 0, 0}}, "(-1,-2,0)-(0,-1,0)-(-1,0,0) |"},
      {"untouched curves",
       {{-2, 0, 0}, {-1, -1, 0}, {1, -1, 0}, {2, 0, 0}},
       "(-2,0,0)-(-1,-1,0)-(0,-1,0) | (0,-1,0)-(1,-1,0)-(2,0,0)"},
      {"twice",
       {{0.5, -1, 0}, {0.5, 1, 0}, {3, 1, 0}},
       "(0.5,0.5,0)-(0.5,1,0)-(1,1,0) | (0.5,-1,0)-(0.5,0.5,0) (1,1,0)-(3,1,0)"},
      {"grazing the corner",
       {{0.0002, -1, 0}, {-0.0001, 0.0001, 0}, {1, 0.0001, 0}},
       "(0,-0.3333,0)-(-0.0001,0.0001,0)-(0.0001,0.0001,0) | (0.0002,-1,0)-(0,-0.3333,0) "
       "(0.0001,0.0001,0)-(1,0.0001,0)"},
      {"missing", {{3, 0, 0}, {4, 0, 0}}, "none"},
      {"along", {{0, -1, 0}, {0, -3, 0}}, "none"},
      {"round its end", {{-1, -1, 0}, {1, -1, 0}, {1, -3, 0}, {-2, -3, 0}, {-2, 1, 0}, {3, 1, 0}}, "none"},
  };
  for (const auto& c : cases) EXPECT_EQ(showPieces(splitLoopAtCutLine(mark, polyline(c.loop))), c.pieces) << c.what;
}

TEST(SplitAtCutLine, DividesFaces) {
  using Areas = std::vector<double>;
  const struct {
    const char* what;
    std::vector<XYZ> mark;
    Areas before, after;
  } cases[] = {
      {"from edge to edge", {{1, 0, 0}, {1, 2, 0}}, {2}, {6}},
      {"corner to corner", {{0, 0, 9}, {4, 2, 9}}, {4}, {4}},
      {"out and in again", {{1, 0, 0}, {1, 3, 0}, {2.5, 3, 0}, {2.5, 0, 0}}, {2, 3}, {3}},
      {"along an edge at first", {{0, 0, 0}, {0, 1, 0}, {2, 2, 0}}, {1}, {7}},
      {"touching a corner", {{3, -1, 0}, {5, 1, 0}}, {}, {}},
      {"missed", {{-1, 0, 9}, {-1, 2, 9}}, {}, {}},
      {"along an edge", {{0, 0, 9}, {0, 2, 9}}, {}, {}},
      {"round a corner", {{-1, 3, 0}, {-1, -1, 0}, {6, -1, 0}}, {}, {}},
  };
  Owner<Face> sloped = createFaceByCurveLoop(closedPolyline({{0, 0, 1}, {4, 0, 3}, {4, 2, 3}, {0, 2, 1}}));
  sloped->setTag(7);
  for (const auto& c : cases) {
    const auto parts = cutFaceByCutLine(polyline(c.mark), *sloped);
    ASSERT_EQ(parts.has_value(), !c.before.empty()) << c.what;
    if (!parts) continue;
    EXPECT_EQ(areasOf(parts->before), c.before) << c.what;
    EXPECT_EQ(areasOf(parts->after), c.after) << c.what;
    for (const auto* side : {&parts->before, &parts->after})
      for (const auto& part : *side) {
        EXPECT_EQ(part->getTag(), 7) << c.what;
        EXPECT_NEAR(part->evaluate({}).normal.z, 2 / std::sqrt(5), 1e-9) << c.what;
      }
  }
}

TEST(SubtractOutline, LeavesWhatIsNotCovered) {
  const auto box = [](double x0, double y0, double x1, double y1) {
    return closedPolyline({{x0, y0, 0}, {x1, y0, 0}, {x1, y1, 0}, {x0, y1, 0}});
  };
  const std::pair<CurveLoop, double> cases[] = {{box(3, 1, 5, 2), 15}, {box(3, 0, 6, 2), 14}, {box(3, 0, 6, 4), 12},
                                                {box(4, 1, 6, 3), 16}, {box(5, 0, 6, 4), 16}, {box(0, 0, 6, 4), 0}};
  for (const auto& [covered, area] : cases) {
    const Owner<CurveLoop> rest = subtractOutline(box(0, 0, 4, 4), covered);
    EXPECT_NEAR(rest ? areaOf(*createFaceByCurveLoop(*rest)) : 0, area, 1e-9) << show(covered);
  }
}
