/*
 * Works out the cross-section figures of treads, risers and nosings and compares them with numbers
 * that can be followed by hand. Measures are set on the run type and the landing type, and runs
 * and landings read them from there, so a change of type shows in the next call. Profiles lie in a
 * plane where x is horizontal and y is height, with 0 at the tread's top and negative values
 * below. The riser slant is tested twice, through a run and as a plain computation on its input.
 */
#include "Sorvik/FamilySymbol.h"
#include "stairs/component/ComponentFixture.h"

namespace {
using Ends = StairsComponentLogicJoinEndType;

using Profiles = ComponentTest;

TEST_F(Profiles, ALandingMayHaveTheTreadOfTheRuns) {
  runType->setTreadThickness(0.2);
  runType->setNosingLength(0.3);
  landingType->setTreadThickness(0.1);
  landingType->setNosingLength(0.4);
  StairsLanding& landing = landingAbove(run({}, 4));
  // The measures of the two types differ, so a value read from the wrong one shows. The flag
  // decides for thickness and nosing length together.
  for (const bool same : {true, false}) {
    landingType->setUseSameTriserAsRun(same);
    EXPECT_DOUBLE_EQ(landing.getTreadThickness(), same ? 0.2 : 0.1);
    EXPECT_DOUBLE_EQ(landing.getNosingLength(), same ? 0.3 : 0.4);
  }
  landingType->setUseSameTriserAsRun(true);
  // This type names a landing type but no run type. The flag is still true, yet there is nothing
  // to follow, so the landing falls back on its own 0.1.
  auto withoutRunType = makeOwner<StairsType>(&document);
  withoutRunType->setLandingTypeId(landingType->getId());
  const ElementId typeId = document.addElement(std::move(withoutRunType));
  stairs->setTypeId(typeId);
  EXPECT_DOUBLE_EQ(landing.getTreadThickness(), 0.1) << "its own when the stairs has no run type";
  EXPECT_FALSE(landing.hasRiser());
  EXPECT_EQ(landing.getRiserThickness(), 0);
}

// With a free start the offset is the run's own extension, -0.1. A join to a landing of the same
// stairs makes it 0. With a landing of other stairs the cut plane drops by the landing's
// thickness, 1, to -1, provided that the mode AllowLevelLandingCreation is on.
TEST_F(Profiles, TheCutPlaneReachesBelowALandingOfOtherStairs) {
  StairsRun& run = this->run({0, 0, 2}, 4);
  run.setExtendBelowRiserBase(-0.1);
  EXPECT_DOUBLE_EQ(run.getBottomCutPlaneOffset(), -0.1) << "while its start is free";
  StairsLanding& landing = this->landing(2, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}});
  runType->setTreadThickness(1);  // which is all of the landing
  StairJoinUtils::makeOneLogicJoin(&run, Ends::ET_RunStart, &landing, Ends::ET_Landing);
  const DebugModes::DebugModeScope allow("AllowLevelLandingCreation");
  EXPECT_DOUBLE_EQ(run.getBottomCutPlaneOffset(), 0);
  landing.setStairsId(addStairs().getId());
  EXPECT_DOUBLE_EQ(run.getBottomCutPlaneOffset(), -1);
  // Overrides the outer scope for the rest of the test, so the same join gives 0 again.
  const DebugModes::DebugModeScope forbid("AllowLevelLandingCreation", false);
  EXPECT_DOUBLE_EQ(run.getBottomCutPlaneOffset(), 0);
}

// In x the riser goes from the nosing length, 0.2, to 0.25, its thickness further on. Its top is
// at -0.1, under the tread. With a riser height of 0.5 the next tread lies at -0.5 and its
// underside at -0.6, where the riser ends.
TEST_F(Profiles, ARiserGoesDownToTheTreadBelowOrBehindIt) {
  runType->setTreadThickness(0.1);
  runType->setRiserThickness(0.05);
  runType->setNosingLength(0.2);
  StairsRun& run = this->run({}, 4);
  Owner<CurveLoop> profile;
  ASSERT_EQ(run.createRiserProfile(nullptr, 1, profile, false), ErrCode::ok);
  EXPECT_EQ(show(profile), "(0.2,-0.1,0)-(0.25,-0.1,0)-(0.25,-0.6,0)-(0.2,-0.6,0)-(0.2,-0.1,0)");
  // Now the riser stands on the tread below, so it stops at that tread's top, -0.5.
  runType->setRiserTreadConnection(StairsRiserToTreadConnection::TreadUnderRiser);
  run.createRiserProfile(nullptr, 1, profile, false);
  EXPECT_EQ(show(profile), "(0.2,-0.1,0)-(0.25,-0.1,0)-(0.25,-0.5,0)-(0.2,-0.5,0)-(0.2,-0.1,0)");
  // The top would be at -0.6, below the bottom at -0.5. That is no error: the call succeeds and
  // empties the profile, which still held the loop of the call before.
  runType->setTreadThickness(0.6);
  ASSERT_EQ(run.createRiserProfile(nullptr, 1, profile, false), ErrCode::ok);
  EXPECT_EQ(show(profile), "none") << "the tread fills the riser's height";
}

// The slant runs from (0, 0) to (0.2, -0.5), so tan is 0.2 / 0.5 = 0.4. The riser itself begins
// under the tread at depth -0.1, where the line has moved by 0.1 * 0.4 = 0.04.
TEST_F(Profiles, ASlantedRiserLeansUnderTheNosing) {
  runType->setTreadThickness(0.1);
  runType->setRiserThickness(0.05);
  runType->setNosingLength(0.2);
  runType->setRiserIsSlanted(true);
  StairsRun& run = this->run({}, 4);
  // None of the expected numbers is -1, so an output that was not written would show.
  double tan = -1, offset = -1, depth = -1;
  bool slanted = false;
  ASSERT_EQ(run.computeRiserTanAngle(nullptr, 1, &tan, &slanted, &offset, &depth), ErrCode::ok);
  EXPECT_TRUE(slanted);
  EXPECT_DOUBLE_EQ(tan, 0.4);
  EXPECT_DOUBLE_EQ(offset, 0.04);
  EXPECT_DOUBLE_EQ(depth, -0.1);
  // Without a nosing length there is nothing to lean under, and the riser is upright.
  runType->setNosingLength(0);
  run.computeRiserTanAngle(nullptr, 1, &tan, &slanted, &offset, &depth);
  EXPECT_FALSE(slanted);
}

TEST_F(Profiles, TheLastRiserKeepsItsSlantWhereTheNosingsEndAlike) {
  runType->setTreadThickness(0.1);
  runType->setNosingLength(0.2);
  runType->setRiserIsSlanted(true);
  landingType->setUseSameTriserAsRun(false);
  landingType->setTreadThickness(0.2);
  landingType->setNosingLength(0.1);
  StairsRun& run = this->run({}, 4);
  StairJoinUtils::makeOneLogicJoin(&run, Ends::ET_RunEnd, &landingAbove(run), Ends::ET_Landing);
  // Both calls get this same profile, though the landing's thickness and nosing length differ from
  // the run's. The joined riser must still begin at the same x as the one worked out alone.
  const CurveLoop nosing = closedPolyline({{0, 0, 0}, {-0.1, 0, 0}, {0, -0.1, 0}});
  Owner<CurveLoop> alone, joined;
  ASSERT_EQ(run.createRiserProfile(&nosing, 2, alone, false), ErrCode::ok);
  ASSERT_EQ(run.createRiserProfile(&nosing, 2, joined, true), ErrCode::ok);
  EXPECT_NEAR(joined->first()->getEnd(0).x, alone->first()->getEnd(0).x, 1e-9);
}

TEST(RiserSlant, StartsBehindANosingThatHangsLow) {
  // A nosing 0.1 deep that hangs down to -0.3, below a tread of 0.1.
  const CurveLoop nosing = closedPolyline({{0, 0, 0}, {-0.1, 0, 0}, {-0.1, -0.3, 0}, {0, -0.3, 0}});
  // Hangs to -0.5, the full riser height of the case that uses it. With no height and no nosing
  // length left, the answer is a tan of 0 rather than 0 / 0.
  const CurveLoop thick = closedPolyline({{0, 0, 0}, {-0.1, 0, 0}, {-0.1, -0.5, 0}, {0, -0.5, 0}});
  // A source gives tread thickness, riser height, nosing length and nosing profile. From the low
  // corner the line goes from (-0.1, -0.3) to (0.2, -0.5): tan 0.3 / 0.2. Under the thick tread it
  // starts behind the nosing at (0, -0.3), so tan is 0.2 / 0.2 = 1, and at the tread's underside,
  // -0.4, it has come to 0.1. A nosing that hangs 0.3 beside a riser of 0.2 leaves no slant at
  // all.
  const struct {
    const char* what;
    RiserSlantSource source;
    std::optional<RiserSlant> slant;
  } cases[] = {
      {"no nosing profile", {0.1, 0.5, 0.2, nullptr}, RiserSlant{0.4, 0.04, -0.1}},
      {"from the low corner", {0.1, 0.5, 0.2, &nosing}, RiserSlant{0.3 / 0.2, -0.1, -0.3}},
      {"thick tread", {0.4, 0.5, 0.2, &nosing}, RiserSlant{0.2 / 0.2, 0.1, -0.4}},
      {"nosing down to the next tread", {0.1, 0.2, 0.2, &nosing}, std::nullopt},
      {"no riser height", {0.1, 0, 0.2, nullptr}, std::nullopt},
      {"a tread as thick as the riser is high", {0.5, 0.5, 0, &thick}, RiserSlant{0, 0, -0.5}},
  };
  for (const auto& c : cases) {
    const auto slant = computeRiserSlant(c.source);
    // Once this has passed, both sides have a slant or neither has, so c.slant may be read below.
    ASSERT_EQ(slant.has_value(), c.slant.has_value()) << c.what;
    if (!slant) continue;
    EXPECT_NEAR(slant->tan, c.slant->tan, 1e-9) << c.what;
    EXPECT_NEAR(slant->offset, c.slant->offset, 1e-9) << c.what;
    EXPECT_NEAR(slant->depth, c.slant->depth, 1e-9) << c.what;
  }
}

TEST_F(Profiles, OnlyClosedLoopsOfASymbolCount) {
  auto owned = makeOwner<FamilySymbol>(&document, FamilySymbol::profileCategory);
  // The reference stays good after the owner is moved into the document, because only the
  // ownership changes hands.
  FamilySymbol& symbol = *owned;
  document.addSymbol(std::move(owned));
  runType->setNosingProfileTypeId(symbol.getId());
  StairsRun& run = this->run({}, 4);
  StairsLanding& landing = landingAbove(run);
  // The type already names the symbol, but a symbol without a loop counts as no nosing profile.
  EXPECT_EQ(show(run.getNosingProfileLoop()), "none");
  // The local variable owned hides the helper of that name, hence the leading colons.
  symbol.addProfileLoop(::owned(closedPolyline({{0, 0, 0}, {-0.1, 0, 0}, {0, -0.1, 0}})));
  EXPECT_DOUBLE_EQ(run.getNosingProfileWidth(), 0.1);
  EXPECT_DOUBLE_EQ(landing.getNosingProfileWidth(), 0.1) << "that of the runs";
  EXPECT_FALSE(landing.hasCustomizedProfile(true));
}

}  // namespace
