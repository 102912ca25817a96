#include "Editing.h"
#include "Velkin/DBView3d.h"

namespace {

// Two flights and the landing between them: the lower one goes along +X from the origin, and the way on is one of
// these. Spirals lie on a circle about the origin.
struct LandingShape {
  enum Way { On, Slanting, Left, Right, BackOnTheLeft, BackOnTheRight, LeftOnACircle, RightOnACircle };

  const char* name;
  Way way;
  double bend = 0;  // how far the middles of the end risers stand ahead
  bool isRound = false;
  bool isMirrored = false;
};
void PrintTo(const LandingShape& shape, std::ostream* out) { *out << shape.name; }

class EveryLandingHandle : public ShapedRunsTest, public testing::WithParamInterface<LandingShape> {
 protected:
  EveryLandingHandle() { dropSupports(); }

  static bool isOnCircle() { return GetParam().way >= LandingShape::LeftOnACircle; }
  StairsRun& addFlight(const XYZ& start, const XYZ& ahead);
  StairsRun& addSpiralFlight(double startAngle, double bottom);
  StairsLanding& addLanding();
};

StairsRun& EveryLandingHandle::addFlight(const XYZ& start, const XYZ& ahead) {
  constexpr int numTreads = 4;
  const LandingShape& shape = GetParam();
  if (!shape.bend) return addRun(start, start + ahead * numTreads);
  const XYZ from = atHeight(start, 0), toTheLeft = vecCross(zAxis, ahead) * 1.5;
  RunSketch sketch;
  for (const XYZ& edge : {from + toTheLeft, from - toTheLeft})
    sketch.boundaries.append(makeOwner<GLine>(edge, edge + ahead * numTreads));
  for (int i = 0; i <= numTreads; ++i) {
    const XYZ middle = from + ahead * i, left = middle + toTheLeft, right = middle - toTheLeft;
    if (i % numTreads)
      sketch.risers.append(makeOwner<GLine>(left, right));
    else if (const XYZ peak = middle + ahead * shape.bend; shape.isRound)
      sketch.risers.append(GArc::create3PntArc(left, peak, right));
    else
      for (const auto& [a, b] : {std::pair(left, peak), std::pair(peak, right)})
        sketch.risers.append(makeOwner<GLine>(a, b));
  }
  sketch.path = polyline({from + ahead * shape.bend, from + ahead * (numTreads + shape.bend)});
  return addSketched(sketch, start.z);
}

StairsRun& EveryLandingHandle::addSpiralFlight(double startAngle, double bottom) {
  const bool turnsRight = GetParam().way == LandingShape::RightOnACircle;
  StairsRun* run = nullptr;
  edit([&] {
    run = StairsRun::createSpiralRun(&document, stairs->getId(), {0, 0, bottom}, 5,
                                     turnsRight ? -startAngle : startAngle, 1, turnsRight, Justification::Center);
  });
  return *run;
}

StairsLanding& EveryLandingHandle::addLanding() {
  const LandingShape& shape = GetParam();
  const StairsRun& lower = isOnCircle() ? addSpiralFlight(0, 0) : addFlight({}, {1, 0, 0});
  const double top = lower.getTopElevation();
  const std::pair<XYZ, XYZ> ways[] = {{{7, 0, top}, {1, 0, 0}},  {{8, 1, top}, asUnitOrZero({1, -1, 0})},
                                      {{6, 2, top}, {0, 1, 0}},  {{6, -2, top}, {0, -1, 0}},
                                      {{4, 4, top}, {-1, 0, 0}}, {{4, -4, top}, {-1, 0, 0}}};
  const StairsRun& upper =
      isOnCircle() ? addSpiralFlight(5, top) : addFlight(ways[shape.way].first, ways[shape.way].second);
  // In either order.
  ElementId id;
  for (const auto& [first, second] : {std::pair(&lower, &upper), std::pair(&upper, &lower)}) {
    if (id.isValid()) document.undo();
    EXPECT_TRUE(StairsLanding::canCreateAutomaticLanding(&document, first->getId(), second->getId()));
    edit([&] { id = StairsLanding::createAutomaticLanding(&document, first->getId(), second->getId()).front(); });
  }
  Trf mirror;
  mirror.setToMirror({}, {0, 1, 0});
  if (shape.isMirrored) edit([&] { EXPECT_EQ(transformElements(document, {stairs->getId()}, mirror), 0); });
  return *document.get<StairsLanding>(id);
}

TEST_P(EveryLandingHandle, MovesWhatWasPickedByAsMuchAsItIsDragged) {
  StairsLanding& landing = addLanding();
  const DBViewPlan view(&document, stairs->getBaseLevelId());
  const DBView3d fromOutside(&document, XYZ(1, 1, -1));
  const auto cell = [&] { return landing.getAutomaticLandingCell(); };
  const auto read = [&](const Pick& handle) {
    ShapeHandleControlData data;
    EXPECT_TRUE(cell()->getShapeHandleData(handle, &data));
    return data;
  };
  const bool hasCorners = GetParam().way >= LandingShape::Left && !isOnCircle();
  crs::Set<Pick> handles;
  cell()->getPicks4KnownShapeHandleCtrls(handles);
  EXPECT_EQ(handles.count(), hasCorners ? 6 : 4);

  if (XYZ normal, point; isOnCircle() && landing.getMoveHelper()->getRotationPlane(nullptr, normal, point))
    EXPECT_AT(atHeight(point, 0), XYZ());
  const std::string before = storedForm(document);
  for (const Pick& handle : handles) {
    const auto [position, arrow, kind] = read(handle);
    SCOPED_TRACE(show(position));
    const XYZ way = asUnitOrZero(atHeight(arrow, 0));
    // Beside a straight run the run's own handle is shown.
    const bool isAtRun = cell()->isPrevOrNextDragHandleLine(getPickedTag(&handle));
    ShapeHandleControlData shown;
    EXPECT_EQ(landing.getMoveHelper()->getShapeHandleControlDataImpl(&document, &view, handle, shown),
              !isAtRun || isOnCircle());
    EXPECT_FALSE(landing.getMoveHelper()->getShapeHandleControlDataImpl(&document, &fromOutside, handle, shown));
    const Owner<GCurve> dragCurve = cell()->getDragCurveForShapeHandle(&view, getPickedTag(&handle));
    ASSERT_TRUE(dragCurve);
    if (XYZ allowed; !landing.getMoveHelper()->getActualMoveDir(&handle, allowed)) EXPECT_AT(allowed, arrow);
    if (isOnCircle() && isAtRun)
      EXPECT_NEAR(dragCurve->approxLength(), landing.getLandingPath()->first()->approxLength(), 1e-6);

    int numFollowed = 0;
    for (const double distance : {0.25, -0.25}) {
      if (drag(document, handle, way * distance)) {
        EXPECT_EQ(storedForm(document), before);
        continue;
      }
      ++numFollowed;
      EXPECT_NEAR(vecDot(read(handle).position - position, way), distance, 1e-6);
      EXPECT_EQ(findFaults(document), "");
      EXPECT_EQ(drag(document, handle, way * -distance), 0);
      // A slanting side turns a little, for each of its ends moves across its own run.
      EXPECT_LT(vecDist(read(handle).position, position), GetParam().way == LandingShape::Slanting ? 0.01 : 1e-6);
      document.undo();
      document.undo();
    }
    EXPECT_GT(numFollowed, 0);
  }
}

INSTANTIATE_TEST_SUITE_P(Shapes, EveryLandingHandle,
                         testing::Values(LandingShape{"straight on", LandingShape::On},
                                         LandingShape{"slanting sides", LandingShape::Slanting},
                                         LandingShape{"round risers", LandingShape::On, 0.3, true},
                                         LandingShape{"left", LandingShape::Left, -0.3},
                                         LandingShape{"right, mirrored", LandingShape::Right, 0, false, true},
                                         LandingShape{"back on the left", LandingShape::BackOnTheLeft},
                                         LandingShape{"back on the right", LandingShape::BackOnTheRight, 0.3},
                                         LandingShape{"back on the left, mirrored", LandingShape::BackOnTheLeft, 0.3,
                                                      false, true},
                                         LandingShape{"left on a circle", LandingShape::LeftOnACircle},
                                         LandingShape{"right on a circle", LandingShape::RightOnACircle}));

}  // namespace
