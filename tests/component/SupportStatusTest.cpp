/*
 * Tests how a stairs run keeps a status for each tag of its support paths, and how it treats the
 * supports themselves. The fixture makes one run and reads its status map back as a short text, so
 * a test sets statuses or paths, lets an update or a regeneration step work, and compares the
 * text. Other tests cover deleted stringers, the graphics of the paths and the phases taken from
 * the stairs.
 */
#include "Lumora/GRep.h"
#include "component/ComponentFixture.h"
#include "component/ComponentRegenSteps.h"

namespace {
using Existence = StairsSupportExistenceType;

struct Supports : ComponentTest {
  TestRun& onRun = run({}, 4);

  // Writes each tag with the first letter of its status and a space after it: 4 with AutoCreating
  // and 5 with Deleted give "4A 5D ".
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
  // Setting the same status again reports no change and leaves no entry, hence two entries for
  // three calls.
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
  // AutoCreating and Deleted stay as they are without a path; only Existing falls back to
  // AutoCreating, as tag 6 shows.
  EXPECT_FALSE(detectOrphans());
  onRun.setSupportExistenceStatusMap(6, Existence::Existing);
  EXPECT_TRUE(detectOrphans());
  EXPECT_EQ(status(), "4A 5D 6A ");
}

TEST_F(Supports, EachPathGetsAStatus) {
  onRun.acquireOneSupportPathCurveLoop(owned(polyline({{0, 0, 0}, {0, 1, 0}, {0, 2, 0}})).relinquish());
  // Tag 2 claims a support although no stringer was added, so the update makes it Deleted; tag 1
  // had no entry and comes in as AutoCreating.
  onRun.setSupportExistenceStatusMap(2, Existence::Existing);
  onRun.updateSupportExistenceStatusMap();
  EXPECT_EQ(status(), "1A 2D ") << "nobody stands on path 2";
  EXPECT_THROW(onRun.acquireOneSupportPathCurveLoop(nullptr), ArgumentNullException);
}

TEST_F(Supports, ADeletedOneIsForgotten) {
  const ElementId support = landingAbove(onRun).getId(), kept = landingAbove(onRun).getId();
  // One id is handed in twice, so the result also shows that no second entry outlives the
  // deletion.
  for (ElementId id : {support, kept, support}) onRun.addStringer(id);
  document.deleteElementAndChildren(support);
  EXPECT_EQ(onRun.getStringerArr(), Arr<ElementId>{kept});
}

TEST_F(Supports, TheirPathsAreShownForPicking) {
  onRun.acquireOneSupportPathCurveLoop(owned(polyline({{0, 0, 0}, {0, 1, 0}})).relinquish());
  // The second round shows that regenerating again does not pile up a second node for the same
  // path.
  for (int i = 0; i < 2; ++i) {
    document.addDetermStepsToRegen(&onRun);
    document.regenerate();
    const GRep* graphics = onRun.getGRep();
    ASSERT_NE(graphics, nullptr);
    ASSERT_EQ(graphics->numSubNodes(), 1);
    EXPECT_EQ(graphics->getSubNode(0)->getVisibleType(), VisibleType::ReferenceOnly);
  }
}

TEST_F(Supports, ComponentsFollowThePhasesOfTheirStairs) {
  const ElementId created(41), demolished(42);
  // Set on the stairs alone; the run takes both over when the document regenerates.
  stairs->setPhaseCreated_(created);
  stairs->setPhaseDemolished_(demolished);
  document.regenerate();
  EXPECT_EQ(onRun.getPhaseCreated_(), created);
  EXPECT_EQ(onRun.getPhaseDemolished_(), demolished);
}

}  // namespace
