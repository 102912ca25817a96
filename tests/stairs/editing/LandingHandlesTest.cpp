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

class LandingSides : public ShapedRunsTest {
 protected:
  LandingSides() { dropSupports(); }

  const StairsLanding* addLanding(const StairsRun& lower, const StairsRun& upper) {
    ElementId id;
    edit([&] { id = StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()).front(); });
    return document.get<StairsLanding>(id);
  }

  using Points = std::vector<XYZ>;
  static Points cornersOf(const StairsLanding& landing) {
    Points corners;
    const auto outline = landing.getBoundaryCurves();
    for (const auto& curve : outline->getCurveArray()) corners.push_back(curve->getEnd(0));
    return corners;
  }
  static double findGreatestShift(const Points& before, const Points& after) {
    if (before.size() != after.size()) return HUGE_VAL;
    double greatest = 0;
    for (std::size_t i = 0; i < before.size(); ++i) greatest = std::max(greatest, vecDist(before[i], after[i]));
    return greatest;
  }
  static XYZ handleNormal(const StairsLanding& landing, const Pick& handle) {
    ShapeHandleControlData data;
    EXPECT_TRUE(landing.getAutomaticLandingCell()->getShapeHandleData(handle, &data));
    return asUnitOrZero(atHeight(data.arrow, 0));
  }
};

// Also when the number of its edges changes on the way.
TEST_F(LandingSides, AWidenedSideIsDraggedBackInto) {
  const StairsRun& lower = addRun({0, 0, 0}, {7, 0, 0});
  StairsRun& upper = addRun({10, 0.5, 4}, {15, 0.5, 4});
  const StairsLanding* landing = addLanding(lower, upper);
  const std::string outline = show(landing->getBoundaryCurves().get());
  const auto dragRightSide = [&](double distance) {
    for (const Owner<Face>& face : landing->getSideFaceArr()) {
      const auto centre = face->evaluateAtCenterOfEnvelope();
      if (!centre || centre->normal.y > -0.9) continue;
      Pick handle(landing->getId());
      handle.pushTag(face->getTag());
      return drag(document, handle, XYZ(0, -distance, 0));
    }
    return Err(ErrCode::missing);
  };
  const double right = -1.5;
  EXPECT_EQ(dragRightSide(0.5), 0);
  const Trf aside{.origin = {0, -0.5, 0}};
  edit([&] { EXPECT_EQ(transformElements(document, {upper.getId()}, aside), 0); });
  EXPECT_NEAR(landing->getBoundaryCurves()->computeBBox()->getMin().y, right - 0.5, 1e-6);
  for (int i = 0; i < 3; ++i) dragRightSide(-0.5);
  EXPECT_NEAR(landing->getBoundaryCurves()->computeBBox()->getMin().y, right, 1e-6)
      << outline << " " << show(landing->getBoundaryCurves().get());
}

// Wherever the runs lie, a side comes out about as far as it is dragged, or not at all, and goes back.
TEST_F(LandingSides, NoneFliesOffOrStaysOut) {
  const struct {
    double turn;
    XYZ start, moved;
  } cases[] = {{0, {8, 0.4, 3}, {0.5, 0.5, 0}},
               {-0.3, {9, 0, 3}, {-0.5, -0.5, 0}},
               {0.3, {8, 0, 3}, {-0.25, 0.25, 0}},
               {pi / 2, {8.5, 1.5, 3}, {}},
               {-pi / 2, {7.5, -3.5, 3}, {0.25, -0.25, 0}}};
  for (const auto& [turn, start, moved] : cases) {
    SCOPED_TRACE(turn);
    const StairsRun &lower = addRun({0, 0, 0}, {5, 0, 0}),
                    &upper = addRun(start, start + XYZ(std::cos(turn), std::sin(turn), 0) * 5);
    const StairsLanding* landing = addLanding(lower, upper);
    const Trf shift{.origin = moved};
    if (vecLength(moved) > 0) edit([&] { EXPECT_EQ(transformElements(document, {upper.getId()}, shift), 0); });
    const auto dragSide = [&](int i, double distance) {
      const Face& face = *landing->getSideFaceArr()[i];
      Pick handle(landing->getId());
      handle.pushTag(face.getTag());
      return drag(document, handle, face.evaluateAtCenterOfEnvelope()->normal * distance) == 0;
    };
    const std::string outline = show(landing->getBoundaryCurves().get());
    const Outline before = *landing->getBoundaryCurves()->computeBBox();
    int numDragged = 0;
    for (const double distance : {0.25, 0.75})
      for (int i = 0; i < landing->getSideFaceArr().count(); ++i) {
        numDragged += dragSide(i, distance);
        const Outline after = *landing->getBoundaryCurves()->computeBBox();
        EXPECT_LT(vecDist(after.getMin(), before.getMin()) + vecDist(after.getMax(), before.getMax()), 3) << i;
        for (int round = 0; round < 2; ++round)
          for (int k = 0; k < landing->getSideFaceArr().count(); ++k) dragSide(k, -3);
        EXPECT_EQ(show(landing->getBoundaryCurves().get()), outline) << i;
      }
    EXPECT_GT(numDragged, 0);
    edit([&] { document.deleteElementsAndChildren({landing->getId(), lower.getId(), upper.getId()}); });
  }
}

TEST_F(LandingSides, WhatCameOutBeforeARunGotWiderGoesBackAtBothRuns) {
  StairsRun &lower = addRun({0, 0, 0}, {7, 0, 0}), &upper = addRun({10, 0, 4}, {15, 0, 4});
  const StairsLanding* landing = addLanding(lower, upper);
  const std::string outline = show(landing->getBoundaryCurves().get());
  const auto dragSide = [&](const XYZ& way) {
    const auto& sides = landing->getSideFaceArr();
    const auto side = std::ranges::find_if(sides, [&](const auto& face) {
      return std::abs(vecDot(face->evaluateAtCenterOfEnvelope()->normal, asUnitOrZero(way))) > 0.9;
    });
    return side != sides.end() ? drag(document, handleOf(*landing, side->get()), way) : Err(ErrCode::missing);
  };
  for (StairsRun* run : {&lower, &upper})
    for (const double way : {0.06, 0.5}) {
      const double width = run->getActualRunWidth();
      EXPECT_EQ(dragSide({0, way, 0}), 0);
      edit([&] { run->setActualRunWidthForAPI(width + 0.3); });
      EXPECT_EQ(dragSide({0, -way, 0}), 0);
      edit([&] { run->setActualRunWidthForAPI(width); });
      EXPECT_EQ(show(landing->getBoundaryCurves().get()), outline) << run->getId().asInteger64() << " " << way;
    }
}

// An edge in the inner corner comes out as far as the other run ends, one in line with a riser not at all.
TEST_F(LandingSides, WhatIsDraggedOutAtACornerGoesBackByAsMuch) {
  const struct {
    double degrees;
    XYZ start;
  } cases[] = {
      {90, {6.75, 1.75, 3}},   {90, {6.9, 1.5, 3}},     {90, {6.5, 1.9, 3}},
      {90, {7.5, 1.75, 3}},    {30, {7.714, 1.799, 3}},  // the right side lies in line with that of the upper run
      {30, {5.9, 0.85, 3}},                              // it slants
      {-45, {5.55, -1.45, 3}},                           // the left one does
      {30, {7.75, 1.25, 3}},                             // the left one has next to no edge at the lower run
  };
  for (const auto& [degrees, start] : cases) {
    const StairsRun& lower = addRun({0, 0, 0}, {5, 0, 0});
    const double turn = degrees * pi / 180;
    const StairsLanding* landing = addLanding(lower, addRun(start, start + XYZ(std::cos(turn), std::sin(turn), 0) * 5));
    const std::string outline = show(landing->getBoundaryCurves().get());
    int numDragged = 0;
    for (const double distance : {0.2, 0.25, 0.3})
      for (int i = 0; i < landing->getSideFaceArr().count(); ++i) {
        SCOPED_TRACE(show(start) + " " + std::to_string(distance) + " " + std::to_string(i));
        const Face& face = *landing->getSideFaceArr()[i];
        const Pick handle = handleOf(*landing, &face);
        const XYZ normal = face.evaluateAtCenterOfEnvelope()->normal,
                  way = normal * distance + vecCross(zAxis, normal) * 0.1;
        if (drag(document, handle, way)) continue;
        ++numDragged;
        EXPECT_EQ(drag(document, handle, -way), 0);
        EXPECT_EQ(show(landing->getBoundaryCurves().get()), outline);
      }
    EXPECT_GE(numDragged, degrees == 90 ? 6 : 3);
    edit([&] { document.deleteElementsAndChildren({landing->getId()}); });
  }
}

// Here the edge at the lower run is dragged as far as the upper one ends, beside which the landing stands out already.
TEST_F(LandingSides, AnEdgeThatReachedTheOtherRunGoesBackAlone) {
  const StairsLanding* landing = addLanding(addRun({0, 0, 0}, {5, 0, 0}), addRun({7.5, 1.75, 3}, {7.5, 6.75, 3}));
  const auto dragEdge = [&](const XYZ& way) {
    const auto& sides = landing->getSideFaceArr();
    const auto faces = [&](const auto& face) {
      const auto centre = face->evaluateAtCenterOfEnvelope();
      return centre->point.x < 6.1 && std::abs(vecDot(centre->normal, asUnitOrZero(way))) > 0.9;
    };
    const auto found = std::ranges::find_if(sides, faces);
    return found != sides.end() ? drag(document, handleOf(*landing, found->get()), way) : Err(ErrCode::missing);
  };
  const std::string before = show(landing->getBoundaryCurves().get());
  EXPECT_EQ(dragEdge({-0.1, 0, 0}), 0);
  const std::string widened = show(landing->getBoundaryCurves().get());
  EXPECT_EQ(dragEdge({0, 0.25, 0}), 0);
  const std::string reached = show(landing->getBoundaryCurves().get());
  EXPECT_NE(reached, widened);
  EXPECT_NE(dragEdge({0, 0.1, 0}), 0);  // not past its end
  EXPECT_EQ(show(landing->getBoundaryCurves().get()), reached);
  EXPECT_EQ(dragEdge({0, -0.25, 0}), 0);
  EXPECT_EQ(show(landing->getBoundaryCurves().get()), widened);
  EXPECT_EQ(dragEdge({0.1, 0, 0}), 0);
  EXPECT_EQ(show(landing->getBoundaryCurves().get()), before);
}

// It lies in line with one run, and its ends move across both. So it turns as it comes out.
TEST_F(LandingSides, AnEdgeThatTurnedAsItCameOutGoesInAndOutByAsMuch) {
  const double turn = 88.5 * pi / 180;
  const XYZ ahead(std::cos(turn), std::sin(turn), 0), start = XYZ(8, 1.5, 3) + XYZ(ahead.y, -ahead.x, 0) * 1.5;
  const StairsLanding* landing = addLanding(addRun({0, 0, 0}, {5, 0, 0}), addRun(start, start + ahead * 5));
  const auto& sides = landing->getSideFaceArr();
  const auto inner =
      std::ranges::find_if(sides, [](const auto& face) { return face->evaluateAtCenterOfEnvelope()->normal.y > 0.9; });
  ASSERT_NE(inner, sides.end());
  const Pick handle = handleOf(*landing, inner->get());
  EXPECT_EQ(drag(document, handle, {0, 0.5, 0}), 0);
  const Points out = cornersOf(*landing);
  for (const double distance : {0.1, 0.3}) {
    const XYZ in = handleNormal(*landing, handle) * -distance;
    EXPECT_EQ(drag(document, handle, in), 0);
    EXPECT_GT(findGreatestShift(out, cornersOf(*landing)), distance / 2);
    EXPECT_EQ(drag(document, handle, -in), 0);
    EXPECT_LT(findGreatestShift(out, cornersOf(*landing)), 1e-9);
  }
}

// Not past the end of a run, where it would lose its handle.
TEST_F(LandingSides, TheFarEdgeIsDraggedInOnlyAsFarAsItCanBeDraggedBack) {
  const double turn = 2 * pi / 3;
  const XYZ ahead(std::cos(turn), std::sin(turn), 0);
  for (const double aside : {1.8, 2.5}) {
    const XYZ start = XYZ(5, 1.5, 3) + XYZ(ahead.y, -ahead.x, 0) * aside;
    const StairsLanding* landing = addLanding(addRun({0, 0, 0}, {5, 0, 0}), addRun(start, start + ahead * 5));
    const Points before = cornersOf(*landing);
    int numDragged = 0, numRefused = 0;
    for (double distance = 0.25; distance < 4; distance += 0.25) {
      SCOPED_TRACE(distance);
      const GLine* farEdge = landing->getAutomaticLandingCell()->getUShapeOuterMiddleDragLine();
      ASSERT_TRUE(farEdge);
      const Pick handle = handleOf(*landing, farEdge);
      const XYZ in = handleNormal(*landing, handle) * -distance;
      if (drag(document, handle, in)) {
        ++numRefused;
        continue;
      }
      ++numDragged;
      EXPECT_EQ(drag(document, handle, -in), 0);
      EXPECT_LT(findGreatestShift(before, cornersOf(*landing)), 1e-9) << distance;
    }
    EXPECT_GT(std::min(numDragged, numRefused), 0);
    edit([&] { document.deleteElementsAndChildren({landing->getId()}); });
  }
}

// Such as in rounded points: then the far edge is not quite parallel to its line.
TEST_F(LandingSides, ADepthIsTakenBackBetweenRunsThatWereDrawnAHairApart) {
  const double turn = 2 * pi / 3;
  const XYZ ahead(std::cos(turn), std::sin(turn), 0);
  for (const double hair : {1e-4, -1e-3}) {
    const XYZ start = XYZ(5, 1.5, 3) + XYZ(ahead.y, -ahead.x, 0) * (1.5 + hair);
    const StairsLanding* landing = addLanding(addRun({0, 0, 0}, {5, 0, 0}), addRun(start, start + ahead * 5));
    const Points before = cornersOf(*landing);
    const double depth = landing->getAutomaticLandingCell()->getLandingDepth();
    for (const double each : {depth + 0.4, depth})
      edit([&] {
        auto* cell = document.get<StairsLanding>(landing->getId())->getAutomaticLandingCellForWrite();
        EXPECT_EQ(cell->changeLandingDepth(each), 0);
      });
    EXPECT_NEAR(landing->getAutomaticLandingCell()->getLandingDepth(), depth, 1e-9);
    EXPECT_LT(findGreatestShift(before, cornersOf(*landing)), 1e-9) << hair;
    edit([&] { document.deleteElementsAndChildren({landing->getId()}); });
  }
}

TEST_F(LandingSides, TheEdgeInAWellMovesWithItsLineAlone) {
  const StairsRun &lower = addRun({0, 0, 0}, {5, 0, 0}), &upper = addRun({5, 4, 3}, {0, 4, 3});
  const StairsLanding* landing = addLanding(lower, upper);
  const std::string outline = show(landing->getBoundaryCurves().get());
  for (int i = 0; i < landing->getSideFaceArr().count(); ++i) {
    const Face& face = *landing->getSideFaceArr()[i];
    if (!landing->getAutomaticLandingCell()->isMiddleFaceRef(face.getTag())) continue;
    EXPECT_NE(drag(document, handleOf(*landing, &face), face.evaluateAtCenterOfEnvelope()->normal * 0.5), 0);
    EXPECT_EQ(show(landing->getBoundaryCurves().get()), outline);
  }
}

// Else what went there by a hair would not come back.
TEST_F(LandingSides, AnInnerLineThatLiesAHairFromTheRunsGoesNoNearer) {
  const StairsLanding* landing = addLanding(addRun({0, 0, 0}, {5, 0, 0}), addRun({5, 4, 3}, {0, 4, 3}));
  Pick handle(landing->getId());
  handle.pushTag(static_cast<int>(landing->getAutomaticLandingCell()->getUShapeInnerMiddleDragLine()->getId()));
  EXPECT_EQ(drag(document, handle, {0.001, 0, 0}), 0);
  const std::string outline = show(landing->getBoundaryCurves().get());
  EXPECT_NE(drag(document, handle, {-0.3, 0, 0}), 0);
  EXPECT_EQ(show(landing->getBoundaryCurves().get()), outline);
  for (const double way : {0.3, -0.3}) EXPECT_EQ(drag(document, handle, {way, 0, 0}), 0);
  EXPECT_EQ(show(landing->getBoundaryCurves().get()), outline);
}

// The path of a spiral of nearly a turn has two arcs; the way of the handle goes on from the second one.
TEST_F(LandingSides, TheWayOfAHandleBeginsAtTheLandingAlsoAfterALongSpiral) {
  const StairsRun& lower = addSpiral(5, 5.8);
  const StairsRun* upper = nullptr;
  const StairsLanding* landing = nullptr;
  edit([&] {
    upper = StairsRun::createSpiralRun(&document, stairs->getId(), {0, 0, lower.getTopElevation()}, 5, 6.6, 0.6, false,
                                       Justification::Center);
  });
  edit([&] {
    landing = document.get<StairsLanding>(
        StairsLanding::createAutomaticLanding(&document, lower.getId(), upper->getId()).front());
  });
  const DBViewPlan view(&document, stairs->getBaseLevelId());
  const auto* cell = landing->getAutomaticLandingCell();
  for (const GLine* line : {cell->getPrevDragHandleLine(), cell->getNextDragHandleLine()}) {
    const auto way = cell->getDragCurveForShapeHandle(&view, static_cast<int>(line->getId()));
    ASSERT_TRUE(way);
    EXPECT_NEAR(way->approxLength(), landing->getLandingPath()->first()->approxLength(), 1e-6);
  }
}

// The run between them moves, and the landing beyond it stays where its runs are.
TEST_F(LandingSides, OfARunBetweenTwoLandingsMoveItThereAndBack) {
  const StairsRun &lower = addRun({0, 0, 0}, {5, 0, 0}), &middle = addRun({8, 0, 3}, {13, 0, 3}),
                  &upper = addRun({16, 0, 6}, {21, 0, 6});
  const StairsLanding *landing = addLanding(lower, middle), *beyond = addLanding(middle, upper);
  const std::string outline = show(beyond->getBoundaryCurves().get());
  crs::Set<Pick> handles;
  landing->getAutomaticLandingCell()->getPicks4KnownShapeHandleCtrls(handles);
  int numMoved = 0;
  for (const Pick& handle : handles)
    for (const double distance : {0.25, -0.25}) {
      const XYZ way{distance, 0, 0};
      if (!landing->getAutomaticLandingCell()->isPrevOrNextDragHandleLine(getPickedTag(&handle))) continue;
      EXPECT_EQ(drag(document, handle, way), 0);
      numMoved += show(beyond->getBoundaryCurves().get()) != outline;
      EXPECT_EQ(drag(document, handle, -way), 0);
      EXPECT_EQ(show(beyond->getBoundaryCurves().get()), outline);
      document.undo();
      document.undo();
    }
  EXPECT_EQ(numMoved, 2);
}

}  // namespace
