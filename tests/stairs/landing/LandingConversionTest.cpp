#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/UndoStack.h"
#include "Velkin/Sketch.h"
#include "frame/AscendraFailures.h"
#include "stairs/component/UnJoinStairsRunAndLanding.h"
#include "stairs/landing/LandingFixture.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"

namespace {
using RunEnd = StairsComponentLogicJoinEndType;

// A landing that the system laid out between two runs, of which one is deleted.
class LandingWithoutRun : public LandingTest {
 protected:
  // Whatever else happens to the other run meanwhile.
  void lose(
      StairsLanding& landing, ElementId run, const std::function<void()>& change = [] {}) {
    Transaction transaction(&document, "delete");
    document.deleteElementAndChildren(run);
    change();
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    failures.clear();
    for (const FailureMessage* failure : FailuresAccessor(document).getFailureMessages())
      failures.push_back({failure->getFailureDefinitionId(), failure->getFailingElements()});
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    EXPECT_EQ(document.regeneration().trace().rounds, 0) << "something was left to do";
    EXPECT_TRUE(document.regeneration().findStaleElements().empty());
    EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
    ASSERT_EQ(failures.size(), 1u);
    EXPECT_EQ(failures[0].first, AscendraFailures::AutomaticLandingConvertedToSketchedLandingWarning);
    EXPECT_EQ(failures[0].second, (ElementIdSet{landing.getId(), stairs->getId()}));
  }
  static std::string extentOf(const StairsLanding& landing) {
    const auto box = landing.getBoundaryCurves()->computeBBox();
    return show(box->getMin()) + show(box->getMax());
  }
  // By their ids, which dimensions, railings and supports hold on to.
  static std::map<CurveId, std::string> edgesOf(const CurveLoop& boundary) {
    std::map<CurveId, std::string> edges;
    for (const auto& edge : boundary.getCurveArray())
      edges[edge->getId()] = show(edge->getEnd(0)) + show(edge->getEnd(1));
    return edges;
  }
  std::vector<std::pair<FailureDefinitionId, ElementIdSet>> failures;
};

TEST_F(LandingWithoutRun, BecomesADrawnOneOfTheSameShape) {
  for (const bool losesLower : {true, false}) {
    StairsLanding& landing = losesLower ? straightLanding() : uShapedLanding();
    const std::string outline = extentOf(landing), path = show(*landing.getLandingPath());
    const auto edges = edgesOf(*landing.getBoundaryCurvesExceptRisers());
    StairsRun& left = losesLower ? *upper : *lower;
    lose(landing, (losesLower ? lower : upper)->getId());

    ASSERT_TRUE(landing.isSketchedLanding());
    EXPECT_EQ(extentOf(landing), outline);
    EXPECT_TRUE(std::ranges::includes(edgesOf(*landing.getBoundaryCurves()), edges));
    EXPECT_EQ(show(*landing.getLandingPath()), path);
    const auto& sketch = *landing.getOther<Sketch>(landing.getSketchId());
    EXPECT_FALSE(sketch.isBeingEdited());
    EXPECT_EQ(sketch.getUserId(), landing.getId());
    EXPECT_TRUE(landing.isGeomJoinCompatibleWithLogicJoin()) << "the run that is left has its riser there";

    // The two stay together.
    const double elevation = landing.getBaseElevation();
    edit([&] { landing.setBaseElevation_(elevation + 0.5); });
    EXPECT_EQ(losesLower ? left.getBottomElevation() : left.getTopElevation(), elevation + 0.5);
    edit([&] { stairs->setActualTreadDepth(1.1); });
    EXPECT_TRUE(landing.isGeomJoinCompatibleWithLogicJoin());
    edit([&] {
      stairs->setActualTreadDepth(1);
      document.deleteElementsAndChildren({landing.getId(), left.getId()});
    });
  }
}

TEST_F(LandingWithoutRun, KeepsItsShapeWhenTheOtherRunChangesAtTheSameTime) {
  StairsLanding& landing = straightLanding();
  const std::string outline = extentOf(landing);
  lose(landing, lower->getId(), [&] { upper->setActualRunWidth(3.5); });
  EXPECT_TRUE(landing.isSketchedLanding());
  EXPECT_EQ(extentOf(landing), outline);
  document.undo();
  EXPECT_TRUE(landing.getIsAutomatic());
  edit([&] { upper->setActualRunWidth(3.5); });
  EXPECT_NE(extentOf(landing), outline) << "it is laid out again";
}

TEST_F(LandingWithoutRun, BecomesADrawnOneAlsoWhenTheUserTakesThemApart) {
  StairsLanding& landing = straightLanding();
  edit([&] {
    UnJoinStairsRunAndLanding(lower->getLogicJoinInfo().getAllJoins()[0]).execute(&document);
    Trf away;
    away.setToTranslation({-2, 0, 0});
    lower->transform_(&away, {}, nullptr);
  });
  EXPECT_TRUE(landing.isSketchedLanding());
  EXPECT_EQ(landing.getLogicJoinInfo().getNumOfJoins(), 1);
  EXPECT_EQ(lower->getLogicJoinInfo().getNumOfJoins(), 0);
}

TEST_F(LandingWithoutRun, DependsOnItsFirstTwoJoins) {
  StairsLanding& landing = straightLanding();
  const ElementId third(5000);
  const auto converts = [&](const ElementIdSet& gone) {
    return landing.shouldConvertAutoToSketch([&](ElementId id) { return gone.contains(id); });
  };
  EXPECT_FALSE(converts({}));
  EXPECT_FALSE(sketchedLanding(2).shouldConvertAutoToSketch([](ElementId) { return true; }));
  Transaction transaction(&document, "try");
  landing.getLogicJoinInfoFW().appendOneJoin({landing.getId(), RunEnd::ET_Landing, third, RunEnd::ET_RunStart});
  EXPECT_FALSE(converts({third}));
  EXPECT_TRUE(converts({upper->getId()}));
  transaction.rollBack();
}

TEST_F(LandingWithoutRun, DiesWhenItHasNoShapeYet) {
  lower = &addRun({0, 0, 0}, {7, 0, 0});
  upper = &addRun({10, 0, 4}, {15, 0, 4});
  document.reportedFailures().clear();
  edit([&] {
    StairsLanding::createAutomaticLanding(&document, lower, upper, RunEnd::ET_RunEnd, RunEnd::ET_RunStart);
    document.deleteElementAndChildren(lower->getId());
  });
  ASSERT_EQ(document.reportedFailures().size(), 1u);
  EXPECT_TRUE(document.reportedFailures()[0]->isSameFailure(
      {AscendraFailures::StairsAutomaticLandingLayoutWarn, stairs->getId()}));
  EXPECT_TRUE(stairs->getStairsLandings().empty());
  EXPECT_EQ(upper->getLogicJoinInfo().getNumOfJoins(), 0);
}
}  // namespace
