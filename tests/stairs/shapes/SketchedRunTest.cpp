#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/MoveElements.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "curves/CurveArrays.h"
#include "fixtures/House.h"
#include "fixtures/ShapedRuns.h"
#include "layout/SketchedStairsCurveData.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/run/sketched/StairsSketchedRunCell.h"

namespace {

class SketchedRunTest : public ShapedRunsTest {
 protected:
  // Why the sketch gives no run.
  std::string objectionTo(const RunSketch& sketch, double bottom = 0) {
    const std::string before = storedForm(document);
    try {
      addSketched(sketch, bottom);
    } catch (const ArgumentException& refusal) {
      EXPECT_TRUE(storedForm(document) == before);
      return refusal.getArgument().c_str();
    }
    return "none";
  }
  // Two treads along +X, a level stretch of 2 and two more; each side has three lines.
  static RunSketch withLanding() {
    RunSketch sketch;
    for (const double y : {1.5, -1.5})
      for (Owner<GCurve>& line : polyline({{0, y, 0}, {2, y, 0}, {4, y, 0}, {6, y, 0}}).relinquishCurves())
        sketch.boundaries.append(std::move(line));
    for (const double x : {0, 1, 2, 4, 5, 6}) sketch.risers.append(makeOwner<GLine>(XYZ(x, 1.5, 0), XYZ(x, -1.5, 0)));
    sketch.path = polyline({{0, 0, 0}, {6, 0, 0}});
    return sketch;
  }
  // Two treads along +X, two winders about the corner of the left side, and one along +Y.
  static RunSketch aboutCorner() {
    RunSketch sketch;
    for (const CurveLoop& side :
         {polyline({{0, 1.5, 0}, {2, 1.5, 0}, {2, 3, 0}}), polyline({{0, -1.5, 0}, {5, -1.5, 0}, {5, 3, 0}})})
      for (const Owner<GCurve>& line : side.getCurveArray()) sketch.boundaries.appendCopy(*line);
    for (const auto& [left, right] : std::initializer_list<std::pair<XYZ, XYZ>>{{{0, 1.5, 0}, {0, -1.5, 0}},
                                                                                {{1, 1.5, 0}, {1, -1.5, 0}},
                                                                                {{2, 1.5, 0}, {2, -1.5, 0}},
                                                                                {{2, 1.5, 0}, {5, -1.5, 0}},
                                                                                {{2, 1.5, 0}, {5, 1.5, 0}},
                                                                                {{2, 3, 0}, {5, 3, 0}}})
      sketch.risers.append(makeOwner<GLine>(left, right));
    sketch.path = polyline({{0, 0, 0}, {3.5, 0, 0}, {3.5, 3, 0}});
    return sketch;
  }
};

TEST_F(SketchedRunTest, FlipsAtTheLandingFromWhichItRises) {
  const StairsRun& lower = addRun({-9, 0, 0}, {-2, 0, 0});
  StairsRun& upper = addSketched(RunSketch::flared(5), lower.getTopElevation());
  edit([&] { StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()); });
  edit([&] { upper.flip(); });
  EXPECT_EQ(upper.getTopElevation(), lower.getTopElevation());
  EXPECT_EQ(upper.getRunHeight(), 3);
  EXPECT_EQ(findFaults(document), "");
}

TEST_F(SketchedRunTest, CurvesThatMakeNoRunAreRefusedByName) {
  const auto changed = [](const auto& change) {
    RunSketch sketch = RunSketch::flared(4);
    change(sketch);
    return sketch;
  };
  EXPECT_EQ(objectionTo({}), "boundaryCurves");
  EXPECT_EQ(objectionTo(RunSketch::flared(4), -1), "baseElevation");
  EXPECT_EQ(objectionTo(changed([](RunSketch& sketch) { sketch.risers = {}; })), "riserCurves");
  EXPECT_EQ(objectionTo(changed([](RunSketch& sketch) { sketch.risers.append(nullptr); })), "riserCurves");
  EXPECT_EQ(objectionTo(changed([](RunSketch& sketch) {
              sketch.path = polyline({{0, 0, 0}, {2, 0, 0}});
            })),
            "stairsPath");

  // Unchecked, it is the regeneration that refuses them.
  const std::string before = storedForm(document);
  const RunSketch sketch = RunSketch::flared(4);
  Transaction transaction(&document, "run");
  EXPECT_THROW(
      StairsRun::createSketchedRun(&document, stairs->getId(), 0, pointersTo(sketch.boundaries.getCurveArray()), {},
                                   {sketch.risers.first()}, {}),
      RegenerationFailedException);
  EXPECT_TRUE(storedForm(document) == before);
}

TEST_F(SketchedRunTest, ItsSidesMayEndAHairBeforeTheRisersThatPassThem) {
  const double hair = 0.001;
  RunSketch sketch;
  for (const double y : {1.5, -1.5}) sketch.boundaries.append(makeOwner<GLine>(XYZ(hair, y, 0), XYZ(4 - hair, y, 0)));
  for (const double x : {0, 1, 2, 3, 4}) sketch.risers.append(makeOwner<GLine>(XYZ(x, 2, 0), XYZ(x, -1.5, 0)));
  sketch.path = polyline({{0, 0, 0}, {4, 0, 0}});
  const StairsRun& run = addSketched(sketch);
  EXPECT_EQ(run.getActualNumberOfRisers(), 5);
  EXPECT_EQ(show(riserEndsOf(run)[0][0]) + show(riserEndsOf(run)[4][1]), "(0,1.5,0)(4,-1.5,0)");
}

TEST_F(SketchedRunTest, APathDrawnDownwardsIsWalkedUpwards) {
  RunSketch sketch = withLanding();
  sketch.path = polyline({{6, 0, 0}, {3, 1, 0}, {0, 0, 0}});
  EXPECT_EQ(show(addSketched(sketch).getStairsPath().get()), "(0,0,0)-(3,1,0)-(6,0,0)");
}

// Numbers stand where it crosses the nosings.
TEST_F(SketchedRunTest, ThePathReachesTheOuterNosingsThoughItIsDrawnAHairAside) {
  RunSketch sketch = withLanding();
  sketch.path = polyline({{0.0005, 0, 0}, {6.0005, 0, 0}});
  const StairsRun& run = addSketched(sketch);
  EXPECT_NEAR(run.getRunPath2D()->first()->getEnd(0).x, 0, 1e-9);
  EXPECT_NEAR(run.getRunPath3D()->last()->getEnd(1).x, 6, 1e-9);
  EXPECT_EQ(run.getStairsPath()->first()->getEnd(0).x, 0.0005);
}

TEST_F(SketchedRunTest, FollowsItsSketchAndTakesItAlongWhenDeleted) {
  StairsRun& run = addSketched(withLanding(), 2);
  EXPECT_EQ(run.getTopElevation(), 5);
  edit([&] {
    Sketch& sketch = *document.get<Sketch>(run.getSketchId());
    sketch.startEditing();
    sketch.drawCurve(makeOwner<GLine>(XYZ(3, -2, 0), XYZ(3, 2, 0)));
    EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
  });
  EXPECT_EQ(run.getTopRiserIndex(), 11);
  EXPECT_EQ(show(riserEndsOf(run)[3][0]), "(3,1.5,0)");
  edit([&] { document.deleteElementAndChildren(run.getId()); });
  EXPECT_TRUE(document.all<CurveElem>().empty());
  EXPECT_EQ(findFaults(document), "");
}

TEST_F(SketchedRunTest, ClimbsAsBeforeWhenItsSidesAreDrawnAgainFromTheirOtherEnds) {
  StairsRun& run = addSketched(withLanding());
  for (int i = 0; i < 2; ++i) {
    const std::string foot = show(riserEndsOf(run)[0][0]);
    edit([&] {
      Sketch& sketch = *document.get<Sketch>(run.getSketchId());
      sketch.startEditing();
      for (const ElementId id : sketch.getAllElements()) {
        const CurveElem& line = *document.get<CurveElem>(id);
        if (StairsCurveData::getStairsCurveType(line) != StairsCurveData::Boundary) continue;
        Owner<GCurve> curve = line.getGeomCurve()->copy();
        curve->flip();
        document.deleteElementAndChildren(id);
        StairsCurveData::setStairsCurveType(*sketch.drawCurve(std::move(curve)), StairsCurveData::Boundary);
      }
      EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
    });
    EXPECT_EQ(show(riserEndsOf(run)[0][0]), foot);
    for (const Owner<CurveLoop>& side : run.getAllSupportPathCurveLoops())
      for (const Owner<GCurve>& path : side->getCurveArray()) {
        const ElementId line = run.findSketchLine(static_cast<int>(path->getId()));
        const XYZ middle = document.get<CurveElem>(line)->getGeomCurve()->evaluate(0.5, true);
        EXPECT_EQ(show(atHeight(path->evaluate(0.5, true), 0)), show(middle));
      }
    edit([&] { run.flip(); });
    EXPECT_NE(show(riserEndsOf(run)[0][0]), foot);
  }
}

// In between they do not meet.
TEST_F(SketchedRunTest, ItsLinesAreMovedOneAfterAnother) {
  const StairsRun& run = addSketched(withLanding());
  edit([&] {
    Sketch& sketch = *document.get<Sketch>(run.getSketchId());
    sketch.startEditing();
    const Arr<ElementId> lines = sketch.getAllElements();
    Trf ahead;
    ahead.setToTranslation({0.5, 0, 0});
    EXPECT_EQ(transformElements(document, {lines[11]}, ahead), ErrCode::ok) << "the last riser";
    for (const int i : {2, 5, 12}) {
      const XYZ start = document.get<CurveElem>(lines[i])->getGeomCurve()->getEnd(0);
      CDUtil::setLineEnds(*document.get<CurveElem>(lines[i]), start, {6.5, start.y, 0});
    }
    EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
  });
  EXPECT_EQ(show(riserEndsOf(run).back()[0]), "(6.5,1.5,0)");
}

// A caller drew them, so that they only touch.
TEST_F(SketchedRunTest, TheOtherLinesFollowOneThatIsMovedInItsSketch) {
  StairsRun &straight = addSketched(withLanding()), &flared = addSketched(RunSketch::flared(4)),
            &winding = addSketched(aboutCorner());
  const struct {
    const char* name;
    StairsRun& run;
    int line;
    XYZ way;
    int riser;
    const char* itsEnds;
  } cases[] = {{"the middle of a side", straight, 1, {0, 0.2, 0}, 2, "(2,1.7,0)(2,-1.5,0)"},
               {"the end of a side", straight, 0, {-0.1, 0.2, 0}, 0, "(0,1.7,0)(0,-1.5,0)"},
               {"an outer riser", straight, 11, {0.2, 0, 0}, 5, "(6.2,1.5,0)(6.2,-1.5,0)"},
               {"a piece of a bent riser", flared, 4, {0.2, 0, 0}, 1, "(1,2.0156,0)(1.2,-1.5,0)"},
               {"a side that ends at an inner corner", winding, 0, {0, 0.1, 0}, 3, "(2,1.6,0)(5,-1.5,0)"},
               {"the one that goes on from there", winding, 1, {-0.1, 0, 0}, 4, "(1.9,1.5,0)(5,1.5,0)"},
               {"a side that ends at an outer corner", winding, 3, {0.1, 0, 0}, 3, "(2,1.5,0)(5.1,-1.5,0)"},
               {"a winder, without the next one", winding, 8, {0, 0.3, 0}, 3, "(2,1.5,0)(5,-1.5,0)"},
               {"a whole side", flared, 1, {0, -0.2, 0}, 4, "(4,1.5,0)(4,-1.7,0)"}};
  for (const auto& c : cases) {
    const auto tellEnds = [&] {
      const auto ends = riserEndsOf(c.run);
      return show(ends[static_cast<std::size_t>(c.riser)][0]) + show(ends[static_cast<std::size_t>(c.riser)][1]);
    };
    const std::string before = tellEnds();
    const std::size_t numRisers = riserEndsOf(c.run).size();
    for (const XYZ& way : {c.way, -c.way}) {
      edit([&] {
        Sketch& sketch = *document.get<Sketch>(c.run.getSketchId());
        sketch.startEditing();
        EXPECT_EQ(transformElements(document, {sketch.getAllElements()[c.line]}, {.origin = way}), ErrCode::ok);
        EXPECT_EQ(sketch.finishEditing(), ErrCode::ok) << c.name;
      });
      EXPECT_EQ(tellEnds(), way == c.way ? c.itsEnds : before) << c.name;
      EXPECT_EQ(riserEndsOf(c.run).size(), numRisers) << c.name;
      EXPECT_EQ(findFaults(document), "") << c.name;
    }
  }
}

// Wherever it may be drawn beside them.
TEST_F(SketchedRunTest, ItsPathStaysOnTheOuterRisersThatAreMoved) {
  for (const double aside : {0., 0.001, 0.0035, 0.005, -0.0035}) {
    SCOPED_TRACE(aside);
    RunSketch sketch = withLanding();
    sketch.path = polyline({{aside, 0, 0}, {6 + aside, 0, 0}});
    const StairsRun& run = addSketched(sketch);
    for (const double inwards : {0.1, -0.1})
      for (const int riser : {6, 11}) {
        edit([&] {
          Sketch& lines = *document.get<Sketch>(run.getSketchId());
          lines.startEditing();
          const Trf move{.origin = {riser == 6 ? inwards : -inwards, 0, 0}};
          EXPECT_EQ(transformElements(document, {lines.getAllElements()[riser]}, move), ErrCode::ok);
          EXPECT_EQ(lines.finishEditing(), ErrCode::ok);
        });
        const auto ends = riserEndsOf(run);
        EXPECT_EQ(show(run.getStairsPath().get()),
                  show(polyline({(ends.front()[0] + ends.front()[1]) / 2, (ends.back()[0] + ends.back()[1]) / 2})));
      }
    EXPECT_EQ(show(run.getStairsPath().get()), "(0,0,0)-(6,0,0)");
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

TEST_F(SketchedRunTest, WhatIsJoinedAboveFollowsTheRisersThatAreDrawn) {
  const StairsRun &lower = addSketched(withLanding()), &upper = addRunAfter(lower, 3, 4);
  edit([&] { StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()); });
  const double height = upper.getTopElevation();
  Sketch& sketch = *document.get<Sketch>(lower.getSketchId());
  ElementId riser;
  edit([&] {
    sketch.startEditing();
    riser = sketch.drawCurve(makeOwner<GLine>(XYZ(3, -1.5, 0), XYZ(3, 1.5, 0)))->getId();
    EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
  });
  EXPECT_EQ(upper.getTopElevation(), height + 0.5);
  EXPECT_EQ(findFaults(document), "");
  edit([&] {
    sketch.startEditing();
    document.deleteElementAndChildren(riser);
    EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
  });
  EXPECT_EQ(upper.getTopElevation(), height);
  EXPECT_EQ(findFaults(document), "");
}

// A drawn flight keeps its risers, so it moves as a whole where another one lifts their landing. The way on the left
// has a landing of its own, between which and the common one no flight can get a riser either.
TEST_F(SketchedRunTest, OfThoseThatLeadToOneLandingTheLongestStandsOnTheFloor) {
  const auto addLanding = [&](double from, double right, double left, double height) {
    const CurveLoop outline =
        closedPolyline({{from, right, 0}, {from + 3, right, 0}, {from + 3, left, 0}, {from, left, 0}});
    edit([&] { StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, height); });
  };
  RunSketch beside = withLanding();
  for (CurveLoop* lines : {&beside.boundaries, &beside.risers, &beside.path}) lines->move({0, 4, 0});
  const StairsRun* drawn[] = {&addSketched(withLanding()), &addSketched(beside)};
  const StairsRun &first = addRun({-1, 8, 0}, {1, 8, 0}), &second = addRun({4, 8, 1.5}, {6, 8, 1.5});
  addLanding(1, 6.5, 9.5, 1.5);
  addLanding(6, -1.5, 9.5, 3);
  const auto describe = [&] {
    std::string text;
    for (const StairsRun* run : {drawn[0], drawn[1], &first, &second})
      text += show({run->getBottomElevation(), run->getTopElevation(), 0});
    return text;
  };
  const std::string before = describe();
  EXPECT_EQ(before, "(0,3,0)(0,3,0)(0,1.5,0)(1.5,3,0)");

  ElementId risers[2];
  const auto changeRiser = [&](int i) {
    edit([&] {
      Sketch& sketch = *document.get<Sketch>(drawn[i]->getSketchId());
      sketch.startEditing();
      if (risers[i].isValid())
        document.deleteElementAndChildren(std::exchange(risers[i], invalidElementId));
      else
        risers[i] = sketch.drawCurve(makeOwner<GLine>(XYZ(3, 4 * i - 1.5, 0), XYZ(3, 4 * i + 1.5, 0)))->getId();
      EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
    });
    EXPECT_EQ(findFaults(document), "");
  };
  for (const int firstBack : {0, 1}) {
    changeRiser(0);
    EXPECT_EQ(describe(), "(0,3.5,0)(0.5,3.5,0)(0,2,0)(2,3.5,0)");
    changeRiser(1);
    EXPECT_EQ(describe(), "(0,3.5,0)(0,3.5,0)(0,2,0)(2,3.5,0)");
    changeRiser(firstBack);
    EXPECT_EQ(drawn[firstBack]->getBottomElevation(), 0.5);
    changeRiser(1 - firstBack);
    EXPECT_EQ(describe(), before);
  }
}

TEST_F(SketchedRunTest, ItsSupportPathsFollowTheTreadsOrTheSlopeData) {
  using Slope = SketchedCurveSlopeOption;
  edit([&] {
    type().setHasIntermediateSupport(true);
    type().setNumberOfIntermediateSupports(2);
  });
  const RunSketch sketch = withLanding();
  std::vector<SketchedStairsCurveData> data;
  StairsRun::CurveDataArr boundaries;
  for (int i = 0; i < 6; ++i) data.emplace_back(sketch.boundaries.getCurve(i), i, i == 0 ? Slope::Flat : Slope::Auto);
  for (const auto& item : data) boundaries.append(&item);
  const StairsRun* run = nullptr;
  edit([&] {
    run = StairsRun::createSketchedRunWithSlopeData(&document, stairs->getId(), 0, boundaries,
                                                    pointersTo(sketch.risers.getCurveArray()), {sketch.path.first()});
  });
  const CurveLoop &left = *run->getAllSupportPathCurveLoops()[0], &right = *run->getAllSupportPathCurveLoops()[1];
  EXPECT_EQ(left.first()->getEnd(0).z, left.first()->getEnd(1).z);
  EXPECT_EQ(show(right.first()->getEnd(0)) + show(right.first()->getEnd(1)), "(0,-1.5,0.5)(2,-1.5,1.5)");
  EXPECT_EQ(show(right.last()->getEnd(1)), "(6,-1.5,3)");
  int slope = 0;
  double height = 0;
  EXPECT_EQ(run->getSupportPathCrvOverride(static_cast<int>(right.last()->getId()), &slope, &height), ErrCode::ok);
  EXPECT_EQ(height, 5);

  const CurveLoop& middle = *run->getAllIntermediateSupportPathCurveLoops()[0];
  ASSERT_GT(middle.numCurves(), 1);
  EXPECT_NEAR(middle.last()->getEnd(1).y, 0.5, 1e-9);
  EXPECT_EQ(run->getAdjacentSupportGeomRefTag(middle.getCurve(0)->getId(), 1),
            static_cast<int>(middle.getCurve(1)->getId()));
}

// Of a sketch with a line for each tread. The middle one is deeper than the others, and at last a landing.
TEST_F(SketchedRunTest, ItsSupportPathsClimbOverEachStep) {
  for (const double depth : {1., 1.4, 2.}) {
    SCOPED_TRACE(depth);
    const double places[] = {0, 1, 2, 2 + depth, 3 + depth, 4 + depth};
    RunSketch sketch{.path = polyline({{0, 0, 0}, {4 + depth, 0, 0}})};
    for (const double x : places) sketch.risers.append(makeOwner<GLine>(XYZ(x, 1.5, 0), XYZ(x, -1.5, 0)));
    for (const double y : {1.5, -1.5})
      for (const int i : {0, 1, 2, 3, 4})
        sketch.boundaries.append(makeOwner<GLine>(XYZ(places[i], y, 0), XYZ(places[i + 1], y, 0)));
    for (const Owner<CurveLoop>& side : addSketched(sketch).getAllSupportPathCurveLoops())
      for (const int i : {0, 1, 2, 3, 4}) {
        const double foot = 0.5 * (i + 1);
        EXPECT_NEAR(side->getCurve(i)->getEnd(0).z, foot, 1e-9) << i;
        EXPECT_NEAR(side->getCurve(i)->getEnd(1).z, i == 2 && depth == 2 ? foot : foot + 0.5, 1e-9) << i;
      }
  }
}

TEST_F(SketchedRunTest, ItsSupportPathsClimbEvenlyOverCornersBetweenRisers) {
  const auto heightsOf = [](const CurveLoop& side) {
    std::vector<double> heights{side.first()->getEnd(0).z};
    for (const Owner<GCurve>& curve : side.getCurveArray()) {
      EXPECT_NEAR(curve->getEnd(0).z, heights.back(), 1e-9);
      heights.push_back(curve->getEnd(1).z);
    }
    return heights;
  };
  // A quarter of a ring, with three lines a tread.
  RunSketch ring;
  const auto at = [](double radius, int corner) {
    return rotatePtAboutAxis({radius, 0, 0}, {}, zAxis, corner * pi / 24);
  };
  for (const double radius : {2., 5.})
    for (int i = 0; i < 12; ++i) ring.boundaries.append(makeOwner<GLine>(at(radius, i), at(radius, i + 1)));
  for (int i = 0; i <= 12; i += 3) ring.risers.append(makeOwner<GLine>(at(2, i), at(5, i)));
  ring.path.append(levelArc({}, 3.5, 0, pi / 2));
  StairsRun& round = addSketched(ring);
  for (const bool isFlipped : {false, true}) {
    if (isFlipped) edit([&] { round.flip(); });
    for (const Owner<CurveLoop>& side : round.getAllSupportPathCurveLoops())
      for (int i = 0; const double height : heightsOf(*side)) EXPECT_NEAR(height, 0.5 + i++ / 6., 1e-9) << isFlipped;
  }

  // A side that goes aside between two risers: aslant, and at a right angle, where it is level.
  for (const double end : {2.7, 2.3}) {
    RunSketch sketch{.path = polyline({{0, 0, 0}, {6, 0, 0}})};
    for (const CurveLoop& side :
         {polyline({{0, 1.5, 0}, {2.3, 1.5, 0}, {end, 2, 0}, {6, 2, 0}}), polyline({{0, -1.5, 0}, {6, -1.5, 0}})})
      for (const Owner<GCurve>& line : side.getCurveArray()) sketch.boundaries.appendCopy(*line);
    for (const int x : {0, 1, 2, 3, 4, 5, 6})
      sketch.risers.append(makeOwner<GLine>(XYZ(x, x < 3 ? 1.5 : 2, 0), XYZ(x, -1.5, 0)));
    const std::vector<double> heights = heightsOf(*addSketched(sketch).getAllSupportPathCurveLoops()[0]);
    ASSERT_EQ(heights.size(), 4);
    EXPECT_NEAR(heights[1], 1.65, 1e-9);
    EXPECT_NEAR(heights[2], 0.5 + end / 2, 1e-9);
  }
}

TEST_F(SketchedRunTest, ItsSupportPathsTakeACornerBesideARiserForOneOnIt) {
  for (const double corner : {0.997, 1.003, 4.997, 5.003}) {
    SCOPED_TRACE(corner);
    RunSketch sketch{.path = polyline({{0, 0, 0}, {6, 0, 0}})};
    for (const CurveLoop& side : {polyline({{0, 1.5, 0}, {corner, 1.5, 0}, {6, 1.5, 0}}),
                                  polyline({{0, -1.5, 0}, {corner, -1.5, 0}, {6, -1.5, 0}})})
      for (const Owner<GCurve>& line : side.getCurveArray()) sketch.boundaries.appendCopy(*line);
    for (const int x : {0, 1, 2, 3, 4, 5, 6}) sketch.risers.append(makeOwner<GLine>(XYZ(x, 1.5, 0), XYZ(x, -1.5, 0)));
    for (const Owner<CurveLoop>& side : addSketched(sketch).getAllSupportPathCurveLoops())
      for (const Owner<GCurve>& line : side->getCurveArray())
        for (const XYZ& end : {line->getEnd(0), line->getEnd(1)}) EXPECT_NEAR(end.z, 0.5 + end.x / 2, 2e-3);
  }
}

TEST_F(SketchedRunTest, TheSidesOfACopyAreAsLevelAsThoseOfItsOriginal) {
  StairsRun& run = addSketched(withLanding());
  const ElementId side = document.get<Sketch>(run.getSketchId())->getAllElements()[0];
  edit([&] { run.getSketchedRunCellFW()->setStringerCurveOverride(side, SketchedCurveSlopeOption::Flat, 0.1); });
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  crs::Map<ElementId, ElementId> newIds;
  edit([&] { EXPECT_EQ(copyElementsInPlace(&document, {stairs->getId()}, newIds), ErrCode::ok); });
  const auto findRaised = [&](const StairsRun& of) {
    std::vector<std::string> raised;
    for (const Owner<CurveLoop>& path : of.getAllSupportPathCurveLoops())
      for (const Owner<GCurve>& curve : path->getCurveArray()) {
        int slope = 0;
        double height = 0;
        of.getSupportPathCrvOverride(static_cast<int>(curve->getId()), &slope, &height);
        if (slope == SketchedCurveSlopeOption::Flat && height == 0.1) raised.push_back(show(curve->getEnd(0)));
      }
    return raised;
  };
  EXPECT_EQ(findRaised(run).size(), 1U);
  EXPECT_EQ(findRaised(*document.get<StairsRun>(newIds[run.getId()])), findRaised(run));
}

TEST_F(SketchedRunTest, ALandingGoesOnAlongRoundBoundaries) {
  dropSupports();
  for (const double angle : {pi / 2, -pi / 2}) {
    StairsRun& run = addSpiral(4, angle);
    edit([&] { run.convertToSketched(&document); });
    Owner<GCurve> path, left, right;
    run.getStairsRunCell()->getCurvesForAutomaticLanding(StairsComponentLogicJoinEndType::ET_RunStart, path, left,
                                                         right);
    ASSERT_TRUE(as<GArc>(path.get()));
    EXPECT_EQ(show(path->getEnd(0)), "(4,0,0)");
    EXPECT_NEAR(path->getEnd(1).y, std::copysign(4 * std::sin(std::atan(0.25)), angle), 1e-9);
  }
}

}  // namespace
