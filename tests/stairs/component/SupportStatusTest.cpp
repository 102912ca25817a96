#include "Lumora/GRep.h"
#include "stairs/component/ComponentFixture.h"
#include "stairs/component/ComponentRegenSteps.h"

namespace {
using Existence = StairsSupportExistenceType;
using Ends = StairsComponentLogicJoinEndType;

struct Supports : ComponentTest {
  StairsRun& onRun = run({}, 4);

  std::string status() const {
    std::string text;
    for (const auto& [tag, status] : onRun.getSupportExistenceStatusMap())
      text += std::to_string(tag) + Enum::getNameAsConstChar<Existence>(status)[0] + " ";
    return text;
  }
  // Whether the step changed anything.
  bool detectOrphans() {
    DetectOrphanedSupportRegenStep step(onRun.getId());
    EXPECT_EQ(step.execute(&document, nullptr), ErrCode::ok);
    return !step.didNothing();
  }
};

TEST_F(Supports, ChangesOfTheirStatusMayBeJournaled) {
  const DebugModes::DebugModeScope journal("Stairs_JournalSupportStatusChange");
  FYI::journal().clear();
  EXPECT_TRUE(onRun.setSupportExistenceStatusMap(7, Existence::AutoCreating));
  EXPECT_FALSE(onRun.setSupportExistenceStatusMap(7, Existence::AutoCreating));
  EXPECT_TRUE(onRun.setSupportExistenceStatusMap(7, Existence::Existing));
  ASSERT_EQ(FYI::journal().size(), 2u);
  EXPECT_EQ(FYI::journal()[0], "Support Status change: add <7, AutoCreating>");
  EXPECT_EQ(FYI::journal()[1], "Support Status change: from <7, AutoCreating> to <7, Existing>");
  EXPECT_THROW(onRun.setSupportExistenceStatusMap(7, static_cast<Existence::Enum>(3)), ArgumentOutOfRangeException);
}

TEST_F(Supports, WithoutTheirPathTheyMayBeMadeAgain) {
  onRun.setSupportExistenceStatusMap(4, Existence::AutoCreating);
  onRun.setSupportExistenceStatusMap(5, Existence::Deleted);
  EXPECT_FALSE(detectOrphans());
  onRun.setSupportExistenceStatusMap(6, Existence::Existing);
  EXPECT_TRUE(detectOrphans());
  EXPECT_EQ(status(), "4A 5D 6A ");
}

TEST_F(Supports, WithoutAStairsNothingIsFoundOrphaned) {
  onRun.setSupportExistenceStatusMap(6, Existence::Existing);
  onRun.setStairsId(invalidElementId);
  detectOrphans();
  EXPECT_EQ(status(), "6E ");
}

TEST_F(Supports, EachPathGetsAStatus) {
  onRun.acquireOneSupportPathCurveLoop(owned(polyline({{0, 0, 0}, {0, 1, 0}, {0, 2, 0}})).relinquish());
  onRun.setSupportExistenceStatusMap(2, Existence::Existing);
  onRun.updateSupportExistenceStatusMap();
  EXPECT_EQ(status(), "1A 2D ") << "nobody stands on path 2";
  EXPECT_THROW(onRun.acquireOneSupportPathCurveLoop(nullptr), ArgumentNullException);
  CurveLoop withGap = polyline({{0, 0, 0}, {0, 1, 0}}), withoutId = polyline({{0, 0, 0}, {0, 1, 0}});
  withGap.getCurveArray()[0] = nullptr;
  withoutId.getCurveArray()[0]->setId(noCurveId);
  for (CurveLoop* unfit : {&withGap, &withoutId}) {
    onRun.deleteAllSupportPathCurveLoops();
    onRun.acquireOneSupportPathCurveLoop(owned(std::move(*unfit)).relinquish());
    onRun.updateSupportExistenceStatusMap();
  }
  EXPECT_EQ(status(), "1A 2D ");
}

// The tag of the path whose middle lies there in plan.
int pathAt(const StairsRunAndLanding& component, double x, double y) {
  for (const auto& loop : component.getAllSupportPathCurveLoops())
    for (const auto& curve : loop->getCurveArray())
      if (vecAlmostEqual(atHeight(curve->evaluate(0.5, true), 0), {x, y, 0})) return static_cast<int>(curve->getId());
  return ADD_FAILURE() << "no path at " << x << ", " << y, -1;
}

Arr<int> sidesOf(const StairsRun& run, double y) { return {pathAt(run, -2, y), pathAt(run, 2, y)}; }

// "component:tag at end"
std::string next(const StairsRunAndLanding& component, int tag, int end) {
  const StairsRunAndLanding* other = nullptr;
  int otherTag = 0, otherEnd = 0;
  EXPECT_EQ(component.getLogicJoinedSupportCrvInfo(tag, end, &other, &otherTag, &otherEnd, nullptr), ErrCode::ok);
  return (other ? std::to_string(other->getId().asInteger64()) : "none") + ":" + std::to_string(otherTag) + " at " +
         std::to_string(otherEnd);
}
std::string at(const StairsRunAndLanding& component, int tag, int end) {
  return std::to_string(component.getId().asInteger64()) + ":" + std::to_string(tag) + " at " + std::to_string(end);
}

TEST_F(Supports, TheirPathsGoOnUpTheNextRun) {
  StairsRun& above = run({0, 3, 2}, 4);
  StairJoinUtils::makeOneLogicJoin(&onRun, Ends::ET_RunEnd, &above, Ends::ET_RunStart);
  shape();
  const Arr<int> lower = sidesOf(onRun, 1.5), upper = sidesOf(above, 4.5);
  for (std::size_t side : {0, 1}) {
    EXPECT_EQ(next(onRun, lower[side], 1), at(above, upper[side], 0));
    EXPECT_EQ(next(above, upper[side], 0), at(onRun, lower[side], 1));
    EXPECT_EQ(next(onRun, lower[side], 0), "none:-1 at -1");
  }
  EXPECT_EQ(onRun.getLogicJoinedSupportCrvInfo(lower[0], 2, nullptr, nullptr, nullptr, nullptr), ErrCode::badArgument);
}

TEST_F(Supports, TheirPathsGoOnAlongTheLanding) {
  StairsLanding& landing = landingAbove(onRun);
  StairJoinUtils::makeOneLogicJoin(&onRun, Ends::ET_RunEnd, &landing, Ends::ET_Landing);
  shape();
  const Arr<int> run = sidesOf(onRun, 1.5);
  const int right = pathAt(landing, 2, 5), back = pathAt(landing, 0, 7), left = pathAt(landing, -2, 5);
  EXPECT_EQ(next(onRun, run[0], 1), at(landing, left, 1));
  EXPECT_EQ(next(onRun, run[1], 1), at(landing, right, 0));
  EXPECT_EQ(next(landing, left, 1), at(onRun, run[0], 1));
  EXPECT_EQ(next(landing, right, 0), at(onRun, run[1], 1));
  EXPECT_EQ(next(landing, right, 1), at(landing, back, 0));
}

TEST_F(Supports, ADeletedOneIsForgotten) {
  const ElementId support = landingAbove(onRun).getId(), kept = landingAbove(onRun).getId();
  for (ElementId id : {support, kept, support}) onRun.addStringer(id);
  document.deleteElementAndChildren(support);
  EXPECT_EQ(onRun.getStringerArr(), Arr<ElementId>{kept});
}

TEST_F(Supports, TheirPathsAreShownForPicking) {
  for (int i = 0; i < 2; ++i) {
    document.addDetermStepsToRegen(&onRun);
    document.regenerate();
    const GRep* graphics = onRun.getGRep();
    ASSERT_NE(graphics, nullptr);
    Arr<int> shown;
    for (int node = 0; node < graphics->numSubNodes(); ++node)
      if (const auto* curve = as<GCurve>(graphics->getSubNode(node))) {
        shown.append(static_cast<int>(curve->getId()));
        EXPECT_EQ(curve->getVisibleType(), VisibleType::ReferenceOnly);
      }
    EXPECT_EQ(shown, sidesOf(onRun, 1.5));
    EXPECT_EQ(graphics->getBBox().getMin().z, stairs->getStairsBottomElevation());
    EXPECT_EQ(graphics->getBBox().getMax().z, stairs->getStairsTopElevation());
  }
}

TEST_F(Supports, ComponentsFollowThePhasesOfTheirStairs) {
  const ElementId created(41), demolished(42);
  stairs->setPhaseCreated_(created);
  stairs->setPhaseDemolished_(demolished);
  document.regenerate();
  EXPECT_EQ(onRun.getPhaseCreated_(), created);
  EXPECT_EQ(onRun.getPhaseDemolished_(), demolished);
}

}  // namespace
