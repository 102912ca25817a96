#include "curves/CurveArrays.h"
#include "fixtures/ShapedRuns.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/RunFixture.h"

namespace {

// Runs rise by 0.5 from tread to tread.
class AutomaticLandings : public RunTest {
 protected:
  StairsRun& run(const XYZ& from, const XYZ& to) {
    StairsRun* made = nullptr;
    const GLine path(from, to);
    edit([&] { made = StairsRun::createStraightRun(&document, stairs->getId(), &path, Justification::Center); });
    return *made;
  }
  // The heights of the new landings.
  Arr<double> connect(StairsRun& first, StairsRun& second) {
    Arr<double> heights;
    edit([&] {
      for (const ElementId id : StairsUtils::createAutomaticLanding(&document, &first, &second))
        heights.append(document.get<StairsLanding>(id)->getBaseElevation());
    });
    return heights;
  }
};

TEST_F(AutomaticLandings, WhereTwoRunsMeet) {
  struct Case {
    const char* name;
    XYZ from1, to1, from2, to2;
    bool possible;
    Arr<double> heights;
  };
  const Case cases[] = {
      {"flight to flight", {0, 0, 0}, {7, 0, 0}, {7, 5, 4}, {0, 5, 4}, true, {4}},
      {"the upper flight first", {7, 5, 4}, {0, 5, 4}, {0, 0, 0}, {7, 0, 0}, true, {}},
      {"side by side from the bottom", {0, 0, 0}, {7, 0, 0}, {0, 5, 0}, {7, 5, 0}, true, {4}},
      {"from one height above the bottom", {0, 0, 2}, {7, 0, 2}, {0, 5, 2}, {5, 5, 2}, true, {2}},
      {"between two heights", {0, 0, 2}, {7, 0, 2}, {0, 5, 2}, {7, 5, 2}, true, {6, 2}},
      {"no common height", {0, 0, 0}, {7, 0, 0}, {7, 5, 5}, {0, 5, 5}, false, {}},
      {"no room", {0, 0, 0}, {7, 0, 0}, {7, 1, 4}, {0, 1, 4}, false, {}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    StairsRun &first = run(c.from1, c.to1), &second = run(c.from2, c.to2);
    EXPECT_EQ(StairsUtils::canCreateAutomaticLanding(&first, &second), c.possible);
    EXPECT_EQ(connect(first, second), c.heights);
    EXPECT_FALSE(!c.heights.empty() && StairsUtils::canCreateAutomaticLanding(&first, &second)) << "joined already";
    edit([&] {
      ElementIdSet all;
      stairs->getStairsContentIds(&all);
      document.deleteElementsAndChildren(all);
    });
  }
}

TEST_F(AutomaticLandings, OnlyInOneStairsWithALandingType) {
  StairsRun &lower = run({0, 0, 0}, {7, 0, 0}), &upper = run({7, 5, 4}, {0, 5, 4});
  EXPECT_TRUE(StairsUtils::canCreateAutomaticLanding(&lower, &upper));
  EXPECT_FALSE(StairsUtils::canCreateAutomaticLanding(&lower, &lower));
  EXPECT_FALSE(StairsUtils::canCreateAutomaticLanding(&lower, nullptr));
  EXPECT_TRUE(StairsUtils::createAutomaticLanding(&document, nullptr, &upper).empty());
  {
    Transaction transaction(&document, "another stairs");
    upper.setStairsId(StairsElement::create(&document, stairs->getTypeId())->getId());
    EXPECT_FALSE(StairsUtils::canCreateAutomaticLanding(&lower, &upper));
    transaction.rollBack();
  }
  Transaction transaction(&document, "another type");
  type().setLandingTypeIdAllowNone_(invalidElementId);
  EXPECT_FALSE(StairsUtils::canCreateAutomaticLanding(&lower, &upper));
  transaction.rollBack();
}

// A flight from 0 to 4, a landing and a flight from 4 to 8.
class MovedComponents : public AutomaticLandings {
 protected:
  MovedComponents() {
    StairsRun &first = run({0, 0, 0}, {7, 0, 0}), &second = run({7, 5, 4}, {0, 5, 4});
    connect(first, second);
    lower = first.getId();
    upper = second.getId();
    landing = stairs->getStairsLandings()[0];
  }
  Err move(const ElementIdSet& ids, const XYZ& shift, bool keepBottom, bool keepTop) {
    Trf trf;
    trf.setToTranslation(atHeight(shift, 0));
    return StairsUtils::applyTrfAndElevationChangeToComponets(&document, ids, trf, shift.z, keepBottom, keepTop);
  }
  std::string heights() const {
    const auto &first = *document.get<StairsRun>(lower), &second = *document.get<StairsRun>(upper);
    char text[100];
    std::snprintf(text, sizeof text, "%g..%g %g %g..%g", first.getBottomElevation(), first.getTopElevation(),
                  document.get<StairsLanding>(landing)->getBaseElevation(), second.getBottomElevation(),
                  second.getTopElevation());
    return text;
  }
  ElementId lower, landing, upper;
};

TEST_F(MovedComponents, RiseTogetherOrStayAtOneEnd) {
  const ElementIdSet all{lower, landing, upper}, above{landing, upper};
  struct Case {
    const ElementIdSet& ids;
    double rise;
    bool keepBottom, keepTop;
    Err err;
    const char* heights;
    bool isRefused = false;
  };
  const Case cases[] = {
      {all, 1, false, false, ErrCode::ok, "1..5 5 5..9"},  {all, 1, true, false, ErrCode::ok, "0..5 5 5..9"},
      {all, 1, false, true, ErrCode::ok, "1..5 5 5..8"},   {all, 4, false, true, ErrCode::ok, "4..8 8 8..12", true},
      {all, 0, true, false, ErrCode::ok, "0..4 4 4..8"},   {above, 1, true, false, ErrCode::failed, "0..4 4 4..8"},
      {above, 1, false, true, ErrCode::ok, "0..4 5 5..8"},
  };
  for (const Case& c : cases) {
    Transaction transaction(&document, "move");
    EXPECT_EQ(move(c.ids, {0, 0, c.rise}, c.keepBottom, c.keepTop), c.err);
    EXPECT_EQ(heights(), c.heights);
    EXPECT_EQ(!FailuresAccessor(document).getFailureMessages().empty(), c.isRefused) << "a run gets too low";
    transaction.rollBack();
  }
}

TEST_F(MovedComponents, ShiftInPlan) {
  edit([&] { EXPECT_EQ(move({landing, upper}, {-1, 2, 0}, false, false), ErrCode::ok); });
  EXPECT_EQ(placeOf(*document.get<StairsRun>(upper)), "4..8 over 6..-1");
  EXPECT_EQ(placeOf(*document.get<StairsRun>(lower)), "0..4 over 0..7");
  const Owner<CurveLoop> outline = document.get<StairsLanding>(landing)->getBoundaryCurvesRaw();
  ASSERT_TRUE(outline);
  EXPECT_NEAR(outline->computeBBox()->getMax().y, 8.5, 1e-9) << "the landing follows its run";
}

// What is left when the flight below them, or above, is deleted.
TEST_F(MovedComponents, LandingsAtTheFarEndStayWithTheirRun) {
  StairsRun& third = run({0, 10, 8}, {7, 10, 8});
  connect(*document.get<StairsRun>(upper), third);
  const ElementId next = stairs->getStairsLandings()[1];
  edit([&] { document.deleteElementsAndChildren({lower, third.getId()}); });
  for (const bool keepBottom : {true, false}) {
    Transaction transaction(&document, "move");
    EXPECT_EQ(move({landing, upper, next}, {0, 0, 1}, keepBottom, !keepBottom), ErrCode::ok);
    const auto& between = *document.get<StairsRun>(upper);
    const Arr<double> heights{document.get<StairsLanding>(landing)->getBaseElevation(), between.getBottomElevation(),
                              between.getTopElevation(), document.get<StairsLanding>(next)->getBaseElevation()};
    EXPECT_EQ(heights, keepBottom ? (Arr<double>{4, 4, 9, 9}) : (Arr<double>{5, 5, 8, 8}));
    transaction.rollBack();
  }
}

TEST_F(MovedComponents, SketchedOnesMoveWithTheirSketch) {
  StairsLanding* landing = nullptr;
  StairsRun* run = nullptr;
  const CurveLoop square = closedPolyline({{20, 0, 0}, {24, 0, 0}, {24, 4, 0}, {20, 4, 0}});
  const RunSketch sketch = RunSketch::flared(4);
  edit([&] {
    landing = StairsLanding::createSketchedLanding(&document, stairs->getId(), &square, 2);
    run = StairsRun::createSketchedRun(&document, stairs->getId(), 0, pointersTo(sketch.boundaries.getCurveArray()),
                                       pointersTo(sketch.risers.getCurveArray()),
                                       pointersTo(sketch.path.getCurveArray()));
  });
  const std::vector<std::array<XYZ, 2>> risers = riserEndsOf(*run);
  edit([&] { EXPECT_EQ(move({landing->getId(), run->getId()}, {1, -2, 1}, false, false), ErrCode::ok); });
  EXPECT_EQ(landing->getBaseElevation(), 3);
  EXPECT_NEAR(landing->getBoundaryCurvesRaw()->computeBBox()->getMin().x, 21, 1e-9);
  EXPECT_EQ(run->getBottomElevation(), 1);
  ASSERT_EQ(riserEndsOf(*run).size(), risers.size());
  for (std::size_t i = 0; i < risers.size(); ++i)
    for (const int side : {0, 1})
      EXPECT_EQ(show(atHeight(riserEndsOf(*run)[i][side], 0)), show(atHeight(risers[i][side] + XYZ(1, -2, 0), 0)));
}

}  // namespace
