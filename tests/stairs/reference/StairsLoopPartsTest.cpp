/*
 * Cuts a closed tread outline into the stretches a caller wants and checks the curves of each
 * stretch as well as the upright surfaces on which it starts and ends. The cutting tests share one
 * loop of five curves, and the generator passed along decides whether an end surface is a face
 * already registered or one put up over the neighbouring curve. The other tests register curve
 * histories with a generator and read back the side or the gap id that follows from them.
 */
#include "sweep/tread/StairsLoopParts.h"

#include <gtest/gtest.h>

#include "Orbisk/Face.h"
#include "Orbisk/GeomGenerator.h"
#include "curves/StairsGapTagHelper.h"
#include "fixtures/Loops.h"

namespace {
// The outline of a tread with a broken right side: front 1, right 2 and 3, back 4, left 5.
CurveLoop treadLoop() { return closedPolyline({{0, 0, 0}, {4, 0, 0}, {5, 1, 0}, {4, 2, 0}, {0, 2, 0}}); }

// Knows one face, over a curve of the loop.
class GeneratorWithFace : public LocalGeomGenerator {
 public:
  GeneratorWithFace(CurveId curve, int riserIndex, Owner<Surface> surface)
      : m_face(std::move(surface)),
        m_faceId(updateForFace(&m_face, {FaceHistType::side, static_cast<int>(curve), riserIndex})) {}
  // Gives null for any id but the registered one, so a lookup with another curve or riser index
  // finds no face.
  const GNode* getGeomFromId(int id) const override { return id == m_faceId ? &m_face : nullptr; }

 private:
  // Must stay declared before m_faceId: members are initialised in this order, and the face is
  // handed to updateForFace while m_faceId is being set.
  Face m_face;
  int m_faceId;
};

// The loop curve over which an upright surface stands.
int curveUnder(const CurveLoop& loop, const Surface& surface) {
  for (int i = 0; i < loop.numCurves(); ++i) {
    // The ends are lifted before they are projected, so a level surface at the height of the loop
    // does not match. Both must lie on the surface, since one end alone is shared with the
    // neighbouring curve.
    const XYZ up(0, 0, 7);
    const GCurve* curve = loop.getCurve(i);
    if (surface.projectPntToSurf(curve->getEnd(0) + up).distance < 1e-9 &&
        surface.projectPntToSurf(curve->getEnd(1) + up).distance < 1e-9)
      return i;
  }
  return -1;
}

TEST(StairsLoopParts, StretchesOfWantedCurves) {
  const CurveLoop loop = treadLoop();
  const LocalGeomGenerator generator;
  struct Part {
    const char* corners;
    // Indices of the curve before the stretch and the one after it, counted round the loop. Curves
    // 1 and 2 give 0 and 3; with all five wanted the loop is cut at (0,0,0), which gives 4 and 0.
    int startsOver, endsOver;
  };
  const struct {
    Arr<bool> wanted;
    std::vector<Part> parts;
  } cases[] = {
      {{false, false, false, false, false}, {}},
      {{true, true, true, true, true}, {{"(0,0,0)-(4,0,0)-(5,1,0)-(4,2,0)-(0,2,0)-(0,0,0)", 4, 0}}},
      {{false, true, true, false, false}, {{"(4,0,0)-(5,1,0)-(4,2,0)", 0, 3}}},
      {{true, false, false, true, true}, {{"(4,2,0)-(0,2,0)-(0,0,0)-(4,0,0)", 2, 1}}},  // over the seam
      {{true, false, false, true, false}, {{"(0,0,0)-(4,0,0)", 4, 1}, {"(4,2,0)-(0,2,0)", 2, 4}}},
  };
  for (const auto& c : cases) {
    const StairsLoopParts found = extractStairsLoopParts(loop, generator, c.wanted, 3);
    ASSERT_EQ(found.parts.size(), c.parts.size());
    ASSERT_EQ(found.startSurfaces.size(), c.parts.size());
    ASSERT_EQ(found.endSurfaces.size(), c.parts.size());
    for (std::size_t i = 0; i < c.parts.size(); ++i) {
      EXPECT_EQ(show(found.parts[i]), c.parts[i].corners);
      EXPECT_EQ(curveUnder(loop, *found.startSurfaces[i]), c.parts[i].startsOver) << c.parts[i].corners;
      EXPECT_EQ(curveUnder(loop, *found.endSurfaces[i]), c.parts[i].endsOver) << c.parts[i].corners;
      EXPECT_EQ(found.parts[i]->first()->getId(), loop.getCurve(found.firstCurves[i])->getId());
    }
  }
}

TEST(StairsLoopParts, EndOnTheFacesThatWereGenerated) {
  const CurveLoop loop = treadLoop();
  // The loop curve at index 3 has the id 4, and that is where the stretch of curves 1 and 2 ends.
  // A cylinder is used because its type, 5, differs from the type 1 of a surface put up afresh;
  // asking for riser 4 misses the face and falls back to type 1.
  const GeneratorWithFace generator(4, 3, makeOwner<CylSurf>(XYZ(), 1.0));
  const Arr<bool> right{false, true, true, false, false};
  const StairsLoopParts sameRiser = extractStairsLoopParts(loop, generator, right, 3);
  EXPECT_EQ(sameRiser.startSurfaces[0]->surfaceType(), 1);
  EXPECT_EQ(sameRiser.endSurfaces[0]->surfaceType(), 5);
  EXPECT_EQ(extractStairsLoopParts(loop, generator, right, 4).endSurfaces[0]->surfaceType(), 1);
}

TEST(StairsLoopParts, SideIsReadFromTheHistory) {
  LocalGeomGenerator generator;
  const auto typeOf = [&](const CurveHist& hist) {
    return static_cast<int>(
        getStairsLoopCurveType(&generator, static_cast<CurveId>(generator.updateForCurve(nullptr, hist))));
  };
  takeWarnings();
  EXPECT_EQ(typeOf({16, 1, 5, 7}), 1);
  EXPECT_EQ(typeOf({23, 3, 5, 7}), 3);
  EXPECT_EQ(typeOf({0, 2, 5, 7}), 2);
  EXPECT_TRUE(takeWarnings().empty());
  // Histories that begin with 17 or 18 give no side, and each adds its own warning, in this order.
  EXPECT_EQ(typeOf({17, 1, 5}), -1);
  EXPECT_EQ(typeOf({18, 1, 5}), -1);
  EXPECT_EQ(takeWarnings(),
            (std::vector<std::string>{"We observe that a gap curve here.", "Invalid curve history type."}));
  EXPECT_EQ(getStairsLoopCurveType(&generator, 999), StairsLoopCurveType::None);
  EXPECT_EQ(getStairsLoopCurveType(nullptr, 1), StairsLoopCurveType::None);
}

TEST(StairsGapTagHelper, GapKeepsItsId) {
  LocalGeomGenerator generator;
  const StairsGapTagHelper helper(generator);
  const CurveId tag = helper.getGapTag(4, 9);
  EXPECT_EQ(helper.getGapTag(4, 9), tag);
  EXPECT_NE(helper.getGapTag(9, 4), tag);
  // The history holds the two arguments the other way round: getGapTag(4, 9) is stored as 17, 9,
  // 4.
  EXPECT_EQ(static_cast<CurveId>(generator.getCurveId({17, 9, 4})), tag);
}
}  // namespace
