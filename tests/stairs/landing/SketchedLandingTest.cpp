#include <map>

#include "Orbisk/Geometry.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/RegenStep.h"
#include "TolvaneDB/SketchHelper.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "frame/AscendraFailures.h"
#include "layout/SketchedStairsCurveData.h"
#include "stairs/component/StairJoinUtils.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/LandingFixture.h"
#include "stairs/landing/StairsSketchedLandingCell.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportType.h"

namespace {
using Slope = SketchedCurveSlopeOption;

CurveLoop sketchedRectangle() { return closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}}); }

// A triangle through the points, whose sides have the heights 1, 2 and 3.
struct Triangle {
  std::vector<SketchedStairsCurveData> sides;

  explicit Triangle(const std::array<XYZ, 3>& points) {
    for (std::size_t i = 0; i < 3; ++i) {
      const GLine line(points[i], points[(i + 1) % 3]);
      sides.emplace_back(&line, double(i + 1), Slope::Flat);
    }
  }
  Arr<const SketchedStairsCurveData*> data() const { return {&sides[0], &sides[1], &sides[2]}; }
};

// The height that the support gets along each line of the sketch: "(0,0,0)-(4,0,0): 1".
std::set<std::string> heightsOf(const StairsLanding& landing) {
  std::set<std::string> heights;
  const auto& sketch = *landing.getOther<Sketch>(landing.getSketchId());
  for (const auto& stringer : landing.getSketchedLandingCell()->getStringerCurveOverrides()) {
    const GCurve& line = *sketch.getCurveElem(stringer.m_curveElemId)->getGeomCurve();
    std::array<std::string, 2> ends{show(line.getEnd(0)), show(line.getEnd(1))};
    std::ranges::sort(ends);
    heights.insert(ends[0] + "-" + ends[1] + ": " + std::to_string(int(stringer.m_height)));
  }
  return heights;
}

TEST_F(LandingTest, ItsSketchHoldsOneClosedBoundary) {
  StairsLanding& landing = sketchedLanding(2);
  Sketch& sketch = *document.get<Sketch>(landing.getSketchId());
  const auto objection = [&] {
    FailureDefinitionId failure;
    const Err err = landing.getSketchHelper()->validateSketch(sketch, nullptr, &failure);
    EXPECT_EQ(err != ErrCode::ok, failure.isValid());
    return failure;
  };
  const auto draw = [&](int type) {
    StairsRunAndLandingUtils::createCurveElemsFromGCurves(closedPolyline({{9, 0, 0}, {12, 0, 0}, {9, 2, 0}}), &document,
                                                          &sketch, type);
  };
  Transaction transaction(&document, "sketch");
  draw(StairsCurveData::StairsPath);
  EXPECT_EQ(objection(), FailureDefinitionId());
  draw(StairsCurveData::Boundary);
  EXPECT_EQ(objection(), SketchFailures::LandingTwoManyLoops);
  sketch.removeCurveElem(sketch.getAllElements().front());
  EXPECT_EQ(objection(), SketchFailures::LandingNotEnoughBdryCurves);
}

TEST_F(LandingTest, IsDrawnAsALoop) {
  const StairsLanding& landing = sketchedLanding(2);
  EXPECT_TRUE(landing.isSketchedLanding());
  EXPECT_EQ(landing.getBaseElevation(), 2);
  EXPECT_EQ(show(landing.getBoundaryCurves()), show(sketchedRectangle()));
  EXPECT_EQ(landing.getOther<Sketch>(landing.getSketchId())->getUserId(), landing.getId());
  EXPECT_TRUE(stairs->getStairsLandings().contains(landing.getId()));
}

TEST_F(LandingTest, GivesEachSupportTheHeightOfItsSide) {
  const std::set<std::string> expected{"(0,0,0)-(4,0,0): 1", "(4,0,0)-(4,2,0): 2", "(0,0,0)-(4,2,0): 3"};
  const Triangle sides({XYZ(0, 0, 0), {4, 0, 0}, {4, 2, 0}});
  const std::set<std::string> expectedClockwise{"(0,0,0)-(4,2,0): 1", "(4,0,0)-(4,2,0): 2", "(0,0,0)-(4,0,0): 3"};
  const Triangle clockwise({XYZ(0, 0, 0), {4, 2, 0}, {4, 0, 0}});
  edit([&] {
    const auto create = [&](const Triangle& triangle) {
      return StairsLanding::createSketchedLandingWithSlopeData(&document, stairs->getId(), triangle.data(), 2);
    };
    EXPECT_EQ(heightsOf(*create(sides)), expected);
    EXPECT_EQ(heightsOf(*create(clockwise)), expectedClockwise);
  });
}

TEST_F(LandingTest, FindsTheHeightOfASupportByItsEdge) {
  StairsLanding* landing = nullptr;
  edit([&] {
    const Triangle sides({XYZ(0, 0, 0), {4, 0, 0}, {4, 2, 0}});
    landing = StairsLanding::createSketchedLandingWithSlopeData(&document, stairs->getId(), sides.data(), 2);
  });
  for (int i = 0; i < 3; ++i) {
    const GCurve& edge = *landing->getSplitBdryCurve()->getCurve(i);
    int slope = -1;
    double height = 0;
    EXPECT_EQ(landing->getSketchedLandingCell()->getLandingPathCrvOverride(int(edge.getId()), &slope, &height), 0);
    EXPECT_EQ(slope, Slope::Flat);
    EXPECT_EQ(height, i + 1);
  }
  EXPECT_EQ(landing->getSketchedLandingCell()->getLandingPathCrvOverride(12345, nullptr, nullptr),
            ErrCode::notApplicable);

  int slope = -1;
  double height = 0;
  const auto& firstLine = landing->getSketchedLandingCell()->getStringerCurveOverrides()[0];
  EXPECT_EQ(landing->getStringerCurveOverride(firstLine.m_curveElemId, &slope, &height), ErrCode::ok);
  EXPECT_EQ(height, firstLine.m_height);
  EXPECT_EQ(landing->getStringerCurveOverride(landing->getId(), &slope, &height), ErrCode::missing);
}

// Else the cost of an outline that was traced from a drawing grows with the square of its edges, or worse.
TEST_F(LandingTest, EachOfItsSupportsRestsOnThoseBesideItAlone) {
  const auto countParents = [&](int numEdges) {
    std::vector<XYZ> star;
    for (int i = 0; i < numEdges; ++i)
      star.push_back(XYZ(std::cos(2 * pi * i / numEdges), std::sin(2 * pi * i / numEdges), 0) * numEdges *
                     (i % 2 ? 0.2 : 0.3));
    const CurveLoop outline = closedPolyline(star);
    StairsLanding* landing = nullptr;
    edit([&] { landing = StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, 2); });
    EXPECT_EQ(landing->getAllSupports().count(), numEdges);
    std::size_t most = 0;
    for (const ElementId id : landing->getAllSupports()) {
      Arr<Atom> parents;
      for (const Owner<GeomStep>& step : document.getElement(id)->getGeomSteps().all()) step->getParents(parents);
      OwnerArr<RegenStep> steps;
      document.getElement(id)->getDetermRegenSteps(steps);
      for (Owner<RegenStep>& step : steps) step->execute(&document, &parents);
      most = std::max(most, parents.size());
    }
    return most;
  };
  EXPECT_EQ(countParents(12), countParents(40));
}

TEST_F(LandingTest, ItsSupportsInANarrowCornerAreJudgedTogetherWhateverWasStored) {
  const CurveLoop outline = closedPolyline({{0, 0, 0},
                                            {6, 0, 0},
                                            {6, 3, 0},
                                            {3.12, 3, 0},
                                            {3.06, 3.01, 0},
                                            {3.02, 3.04, 0},
                                            {3, 3.1, 0},
                                            {3, 6, 0},
                                            {0, 6, 0}});
  StairsLanding* landing = nullptr;
  edit([&] { landing = StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, 2); });
  const Arr<ElementId> ids = landing->getAllSupports();
  const auto showShort = [&] {
    std::string found;
    for (const ElementId id : ids) found += document.get<StairsSupport>(id)->getIsShort() ? "-" : "x";
    return found;
  };
  const std::string expected = showShort();
  EXPECT_EQ(expected, "xxx---xxx");
  for (int stored = 0; stored < 512; stored += 31) {
    edit([&] {
      for (int i = 0; i < ids.count(); ++i) document.get<StairsSupport>(ids[i])->setIsShort(stored >> i & 1);
    });
    EXPECT_EQ(showShort(), expected) << stored;
  }
}

TEST_F(LandingTest, ItsSupportsMeetInASharpEdgeWhereAFilletIsNarrowerThanTheyAreThick) {
  const auto measureSupports = [&](double radius) {
    CurveLoop outline =
        closedPolyline({{3 + radius, 3, 0}, {3, 3 + radius, 0}, {3, 6, 0}, {0, 6, 0}, {0, 0, 0}, {6, 0, 0}, {6, 3, 0}});
    const XYZ middle = XYZ(3, 3, 0) + XYZ(1, 1, 0) * radius * (1 - std::sqrt(0.5));
    outline.getCurveArray()[0] = GArc::create3PntArc({3 + radius, 3, 0}, middle, {3, 3 + radius, 0});
    StairsLanding* landing = nullptr;
    edit([&] { landing = StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, 2); });
    double whole = 0, volume = 0;
    for (const ElementId id : landing->getAllSupports())
      if (document.getElement(id)->getGeometry()->computeVolume(volume) == ErrCode::ok) whole += volume;
    return whole;
  };
  const double width =
      document.get<StairsSupportType>(stairs->getStairsType()->getRightSideSupportTypeId())->getWidth();
  const double sharp = measureSupports(width / 4);
  EXPECT_GT(sharp, 1);
  EXPECT_NEAR(measureSupports(width), sharp, 1e-9);
  EXPECT_LT(measureSupports(width * 1.5), sharp - 1e-3);
}

// One line of the sketch passes both flights and what lies between and beside them, which comes and goes.
TEST_F(LandingTest, EachPieceBesideItsFlightsIsTheSameWhateverTheirWidths) {
  StairsRun* flights[] = {&addRun({0, 0, 0}, {5, 0, 0}), &addRun({5, 4, 3}, {0, 4, 3})};
  const StairsLanding* landing = nullptr;
  edit([&] {
    const CurveLoop boundary = closedPolyline({{5, -1.5, 0}, {8, -1.5, 0}, {8, 5.5, 0}, {5, 5.5, 0}});
    landing = StairsLanding::createSketchedLanding(&document, stairs->getId(), &boundary, 3);
  });
  std::map<std::ptrdiff_t, CurveId> ids;  // by the number of flights' sides before them
  const auto requireSameIds = [&](double lower, double upper) {
    const std::array sides{-lower / 2, lower / 2, 4 - upper / 2, 4 + upper / 2};
    for (const auto& edge : landing->getSplitBdryCurve()->getCurveArray()) {
      const XYZ middle = edge->evaluate(0.5, true);
      if (middle.x > 5.001) continue;
      const auto place = std::ranges::count_if(sides, [&](double side) { return side < middle.y; });
      EXPECT_EQ(ids.try_emplace(place, edge->getId()).first->second, edge->getId()) << lower << " " << upper;
    }
  };
  for (const auto& [lower, upper] : std::vector<std::pair<double, double>>{
           {3, 3}, {2.6, 3}, {2.6, 2.6}, {3, 2.6}, {3, 3}, {5, 3}, {3, 2.8}, {2.8, 5.2}, {2.8, 2.8}}) {
    edit([&] { flights[0]->setActualRunWidth(lower), flights[1]->setActualRunWidth(upper); });
    requireSameIds(lower, upper);
  }
  EXPECT_EQ(ids.size(), 5u);

  for (const bool isUpper : {false, true, false}) {
    SCOPED_TRACE(isUpper ? "the upper flight is drawn again" : "the lower flight is drawn again");
    std::erase_if(ids, [&](const auto& piece) { return isUpper ? piece.first >= 2 : piece.first <= 2; });
    edit([&] { document.deleteElementAndChildren(flights[isUpper]->getId()); });
    flights[isUpper] = isUpper ? &addRun({5, 4, 3}, {0, 4, 3}) : &addRun({0, 0, 0}, {5, 0, 0});
    edit([&] { flights[isUpper]->setActualRunWidth(2.8); });
    requireSameIds(2.8, 2.8);
  }
}

TEST_F(LandingTest, IsWalkedFromTheLowerToTheUpperRun) {
  StairsLanding& landing = sketchedLanding(2);
  lower = &addRun({0, 1, 0}, {-3, 1, 0});  // its last riser lies at x = -3
  const CurveLoop boundary = closedPolyline({{-7, -1, 0}, {-3, -1, 0}, {-3, 3, 0}, {-7, 3, 0}});
  const CurveLoop upwards = polyline({{-3, 1, 0}, {-7, 1, 0}}), downwards = polyline({{-7, 1, 0}, {-3, 1, 0}});
  edit([&] {
    StairJoinUtils::makeOneLogicJoin(&landing, StairsComponentLogicJoinEndType::ET_Landing, lower,
                                     StairsComponentLogicJoinEndType::ET_RunEnd);
    for (const CurveLoop* path : {&upwards, &downwards}) {
      landing.setSketchedLandingBoundaryAndPath(&document, &boundary, path);
      EXPECT_EQ(show(landing.getSketchedLandingCell()->getLandingSkechedPath()), show(upwards));
    }
  });
}

TEST_F(LandingTest, RefusesWhatIsNoLanding) {
  const CurveLoop good = sketchedRectangle(), open = polyline({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}}),
                  crossing = closedPolyline({{0, 0, 0}, {4, 2, 0}, {4, 0, 0}, {0, 2, 0}});
  const std::size_t numElements = document.elements().size();
  const auto messageOf = [&](ElementId stairsId, const CurveLoop& loop, double elevation) -> std::string {
    try {
      StairsLanding::createSketchedLanding(&document, stairsId, &loop, elevation);
    } catch (const ApplicationException& caught) {
      return caught.what();
    }
    return "created";
  };
  edit([&] {
    EXPECT_EQ(messageOf(ElementId(1), good, 2), "The stairsId is not a valid stairs element.");
    EXPECT_EQ(messageOf(stairs->getId(), open, 2), "The curveLoop is not closed.");
    EXPECT_EQ(messageOf(stairs->getId(), crossing, 2), "The curveLoop is not closed.");
    EXPECT_EQ(messageOf(stairs->getId(), good, 0.2),
              "The baseElevation is less than half of the riser height of the stairs.");
    EXPECT_THROW(StairsLanding::createSketchedLandingWithSlopeData(&document, stairs->getId(), {}, 2),
                 ArgumentException);
  });
  EXPECT_EQ(document.elements().size(), numElements);
}

TEST_F(LandingTest, TakesAnotherShape) {
  StairsLanding& landing = sketchedLanding(2);
  const CurveLoop triangle = closedPolyline({{0, 0, 0}, {6, 0, 0}, {6, 6, 0}}), path = polyline({{0, 0, 0}, {6, 3, 0}});
  edit([&] { landing.setSketchedLandingBoundaryAndPath(&document, &triangle, &path); });
  EXPECT_EQ(show(landing.getBoundaryCurves()), show(triangle));
  EXPECT_EQ(show(landing.getSketchedLandingCell()->getLandingSkechedPath()), show(path));
  edit([&] { landing.setSketchedLandingBoundaryAndPath(&document, &triangle, nullptr); });
  EXPECT_FALSE(landing.getSketchedLandingCell()->hasSketchedLandingPath());

  const Arr<ElementId> lines = document.get<Sketch>(landing.getSketchId())->getAllElements();
  const CurveLoop withShortEdge = closedPolyline({{0, 0, 0}, {6, 0, 0}, {6, 6, 0}, {5.999, 6, 0}}),
                  tooLarge = closedPolyline({{0, 0, 0}, {1e6, 0, 0}, {6, 6, 0}}),
                  shortPath = polyline({{0, 0, 0}, {6, 3, 0}, {6, 3.001, 0}});
  CurveLoop withGap = closedPolyline({{0, 0, 0}, {6, 0, 0}, {6, 6, 0}});
  withGap.getCurveArray()[1] = nullptr;
  edit([&] {
    for (const CurveLoop* unfit : {&withShortEdge, &tooLarge, static_cast<const CurveLoop*>(&withGap)})
      EXPECT_THROW(landing.setSketchedLandingBoundaryAndPath(&document, unfit, nullptr), ArgumentException);
    EXPECT_THROW(landing.setSketchedLandingBoundaryAndPath(&document, &triangle, &shortPath), ArgumentException);
  });
  EXPECT_EQ(document.get<Sketch>(landing.getSketchId())->getAllElements(), lines);

  StairsLanding& automatic = straightLanding();
  EXPECT_THROW(automatic.setSketchedLandingBoundaryAndPath(&document, &triangle, &path), InvalidOperationException);
}

TEST_F(LandingTest, KeepsItsPathWhileItJoinsTwoRuns) {
  StairsLanding& landing = sketchedLanding(2);
  Transaction transaction(&document, "try");
  const auto hasPath = [&](int numJoins) {
    landing.getLogicJoinInfoFW() = {};
    for (int i = 0; i < numJoins; ++i)
      landing.getLogicJoinInfoFW().appendOneJoin({landing.getId(), StairsComponentLogicJoinEndType::ET_Landing,
                                                  ElementId(1000 + i), StairsComponentLogicJoinEndType::ET_RunEnd});
    landing.getSketchedLandingCellForWrite()->getLandingPathFW() = owned(polyline({{0, 0, 0}, {1, 0, 0}}));
    landing.createOrUpdatePathForSkechedLanding();
    return landing.getLandingPath() != nullptr;
  };
  EXPECT_TRUE(hasPath(2));
  EXPECT_FALSE(hasPath(1));
  transaction.rollBack();
}

TEST_F(LandingTest, NeedsTwoRunsThatMeet) {
  StairsRun &first = addRun({0, 0, 0}, {7, 0, 0}), &high = addRun({10, 0, 4.5}, {13, 0, 4.5});
  const auto can = [&](ElementId a, ElementId b) { return StairsLanding::canCreateAutomaticLanding(&document, a, b); };
  EXPECT_FALSE(can(first.getId(), first.getId()));
  EXPECT_FALSE(can(first.getId(), invalidElementId));
  EXPECT_FALSE(can(first.getId(), high.getId())) << "their ends lie at different heights";
  edit([&] {
    EXPECT_THROW(StairsLanding::createAutomaticLanding(&document, first.getId(), high.getId()),
                 InvalidOperationException);
  });
  EXPECT_TRUE(stairs->getStairsLandings().empty());
}

TEST_F(LandingTest, TakesItsSketchToAnotherBaseLevel) {
  const ElementId id = sketchedLanding(2).getId(), old = stairs->getBaseLevelId();
  scope->commit();
  edit([&] {
    stairs->setBaseLevelId(document.addElement(makeOwner<Level>(&document, -1.)));
    document.deleteElementAndChildren(old);
  });
  const auto* landing = document.get<StairsLanding>(id);
  ASSERT_NE(landing, nullptr);
  EXPECT_EQ(show(landing->getBoundaryCurvesRaw()), "(0,0,-1)-(4,0,-1)-(4,2,-1)-(0,2,-1)-(0,0,-1)");
}

TEST_F(LandingTest, TheOtherEdgesFollowOneThatIsMovedInTheSketch) {
  const StairsLanding& landing = sketchedLanding(2);
  Sketch& sketch = *document.get<Sketch>(landing.getSketchId());
  for (const double way : {0.5, -0.5}) {
    edit([&] {
      sketch.startEditing();
      Trf outwards;
      outwards.setToTranslation({way, 0, 0});
      EXPECT_EQ(transformElements(document, {sketch.getAllElements()[1]}, outwards), ErrCode::ok);
      EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
    });
    EXPECT_EQ(show(landing.getBoundaryCurves()),
              way > 0 ? "(0,0,0)-(4.5,0,0)-(4.5,2,0)-(0,2,0)-(0,0,0)" : show(sketchedRectangle()));
  }
}

TEST_F(LandingTest, ForgetsTheOverridesOfLinesThatAreGone) {
  StairsLanding* landing = nullptr;
  const Triangle sides({XYZ(0, 0, 0), {4, 0, 0}, {4, 2, 0}});
  edit([&] {
    landing = StairsLanding::createSketchedLandingWithSlopeData(&document, stairs->getId(), sides.data(), 2);
  });
  const CurveLoop boundary = sketchedRectangle();
  edit([&] { landing->setSketchedLandingBoundaryAndPath(&document, &boundary, nullptr); });
  EXPECT_TRUE(landing->getSketchedLandingCell()->getStringerCurveOverrides().empty());
}

TEST_F(LandingTest, KeepsNothingOfTheAutomaticLandingThatItWas) {
  StairsLanding& landing = straightLanding();
  ASSERT_FALSE(landing.getSideFaceArr().empty());
  edit([&] { landing.convertToSketched(&document); });
  EXPECT_TRUE(landing.getSideFaceArr().empty());
  EXPECT_EQ(
      landing.calculateLandingBoundary(nullptr, nullptr, {}, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr),
      ErrCode::failed);
}

}  // namespace
