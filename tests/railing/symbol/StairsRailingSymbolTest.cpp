/*
 * Builds stairs with railings and checks, by casting vertical rays at the resulting solids, where
 * balusters and posts stand and how high they reach. A test lays out its flights through a house
 * or the shaped-runs fixture, commits the stairs edit scope, and only then calls addBarRailings,
 * which needs finished stairs. The ids it hands back tell bars from posts when balustersOf reads a
 * railing. findStairsBelow supplies the ground under a foot, and expectBarsReach joins both into
 * the check that many of the tests share. Later edits to types, levels or paths go through the
 * same measurements again, so they also cover regeneration of railings that already exist.
 */
#include "Balusters.h"
#include "Lumora/Pick.h"
#include "Sorvik/FamilyInstance.h"
#include "Tarvek/DebugModes.h"
#include "TolvaneDB/Deletion.h"
#include "fixtures/Inspector.h"
#include "fixtures/ShapedRuns.h"
#include "railing/host/VerticalRay.h"
#include "railing/path/RailingSweepPath.h"
#include "railing/rail/TopRail.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/solid/StairsTriserSymbol.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportType.h"

namespace {

using Position = RailingPlacementPosition;

// In one edit, on all sides of a finished stairs.
BarRailingType addBarRailings(ADocument& document, ElementId stairs, Position::Enum position) {
  // The type and the railings are made inside one transaction. The check on its commit does not
  // stop the caller, which gets the ids either way.
  Transaction transaction(&document, "railings");
  const BarRailingType bars(document);
  BaseRailing::create(&document, stairs, bars.id, position);
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  return bars;
}

// Casts a ray down from the point at each tread-and-riser symbol and each support, and keeps the
// hit with the shortest distance, which is the highest surface under the point. The result is
// empty when none of them lies below, so callers assert it before reading it.
std::optional<VerticalHit> findStairsBelow(const ADocument& document, const XYZ& point) {
  std::optional<VerticalHit> nearest;
  for (const Element* part : document.all<Element>()) {
    if (!as<StairsTriserSymbol>(part) && !as<StairsSupport>(part)) continue;
    const auto hit = castVerticalRay(*part->getGeometry(), point, false);
    if (hit && (!nearest || hit->distance < nearest->distance)) nearest = hit;
  }
  return nearest;
}

// Each bar stands on a solid of the stairs, and ends the depth of the rail below its top.
void expectBarsReach(const ADocument& document, ElementId bar, double tolerance = 1e-3) {
  // A failed assertion here leaves only this helper, and the calling test goes on. The document
  // must hold exactly two railings, so a test that wants a second pair needs a second house.
  ASSERT_EQ(document.all<BaseRailing>().count(), 2);
  for (const BaseRailing* railing : document.all<BaseRailing>()) {
    const std::vector<Baluster> balusters = balustersOf(*railing, bar);
    EXPECT_GT(balusters.size(), 20u);
    // Every third bar is enough: with the minimum of 21 bars, the indices 0, 3 and so on up to 18
    // give seven samples along the railing.
    for (std::size_t i = 0; i < balusters.size(); i += 3) {
      const Baluster& one = balusters[i];
      // The ray starts slightly above the foot, because one that began exactly on the surface
      // could miss it.
      const auto ground = findStairsBelow(document, one.foot + zAxis * 0.1);
      // This ray comes down from half a unit above the bar and so meets the upper face of the
      // rail, not its underside. That is why the depth of the rail is added to the top of the bar
      // below, and why that depth has to stay under 0.5.
      const auto rail =
          castVerticalRay(*railing->getBaseRailingSym()->getGeometry(), atHeight(one.foot, one.top + 0.5), false);
      ASSERT_TRUE(ground && rail) << show(one.foot);
      EXPECT_NEAR(one.foot.z, ground->elevation, tolerance) << show(one.foot);
      EXPECT_NEAR(one.top + BarRailingType::railDepth, rail->elevation, tolerance) << show(one.foot);
      // The lower end of the bar is cut to the slope of the ground in the direction of the
      // railing. This tolerance stays at 0.02 even when a caller loosens the one for heights.
      EXPECT_NEAR(one.bottomAngle, ground->along(one.along).angle, 0.02) << show(one.foot);
    }
  }
}

TEST(StairsRailingSymbol, BalustersReachFromTreadOrStringerToTheRail) {
  const std::pair<FlightPlan::Turn, Position::Enum> cases[] = {{FlightPlan::Straight, Position::Stringer},
                                                               {FlightPlan::Left, Position::Treads},
                                                               {FlightPlan::Right, Position::Stringer},
                                                               {FlightPlan::BackOnTheLeft, Position::Stringer},
                                                               {FlightPlan::BackOnTheRight, Position::Treads}};
  for (const auto& [turn, position] : cases) {
    SCOPED_TRACE(turn);
    // A new house for each case, since expectBarsReach counts the railings of the whole document.
    House house({.turns = {turn}, .ground = 4, .direction = 0.3});
    house.scope->commit();
    expectBarsReach(house.document, addBarRailings(house.document, house.stairsId, position).bar);
  }
}

// The path of the railing stays as it is then.
TEST(StairsRailingSymbol, BalustersFollowWhereAStringerIsTrimmed) {
  House house({});
  house.edit([&] { house.run(0).setEndWithRiser(false); });
  house.scope->commit();
  addBarRailings(house.document, house.stairsId, Position::Stringer);
  // The second trim is applied to stairs that already carry the first, with the same railings
  // still in place.
  for (const auto trim : {StairsSupportTrim::MatchLevel, StairsSupportTrim::MatchLandingSupport}) {
    house.edit([&] {
      for (StairsSupport* support : house.document.all<StairsSupport>()) support->setTrimSupportAtUpper(trim);
    });
    // Nothing is measured here: the inspector reports a difference by throwing, and that is what
    // fails the test.
    EXPECT_NO_THROW(Inspector().requireSameWhenLoaded(house.document)) << trim;
  }
}

// Whose upper edges lie more than a riser below the nosings.
TEST(StairsRailingSymbol, BalustersReachDownToSlimStringers) {
  House house({});
  house.edit([&] {
    // All support types are changed while the stairs are still being edited, so the railings are
    // created on stringers that are slim from the start.
    for (StairsSupportType* type : house.document.all<StairsSupportType>()) type->setTotalDepth(0.45);
  });
  house.scope->commit();
  expectBarsReach(house.document, addBarRailings(house.document, house.stairsId, Position::Stringer).bar);
}

// The stringers of two flights, each as wide as the well between these, lie over each other.
class SharedWellTest : public testing::Test {
 protected:
  House house{{.turns = {FlightPlan::BackOnTheLeft}}};
  ElementId bar;

  // The width has to be set before the scope is committed and the railings are added, so that
  // these meet the overlapping stringers when they are first built.
  void SetUp() override {
    constexpr double well = 0.5;
    house.edit([&] {
      for (StairsSupportType* type : house.document.all<StairsSupportType>()) type->setWidth(well);
    });
    house.scope->commit();
    bar = addBarRailings(house.document, house.stairsId, Position::Stringer).bar;
  }
};

// The accepted heights run from 2.2 to 3.0. With two stringers on top of each other, the nearest
// solid along a vertical line need not belong to the flight of the bar, so the length of the bar
// is checked instead of a ray.
TEST_F(SharedWellTest, BalustersStandOnTheStringerOfTheirOwnFlight) {
  for (const BaseRailing* railing : house.document.all<BaseRailing>())
    for (const Baluster& one : balustersOf(*railing, bar))
      EXPECT_NEAR(one.top - one.foot.z, 2.6, 0.4) << show(one.foot);
}

// The upper flight has lost its own.
TEST_F(SharedWellTest, BalustersDoNotReachDownToTheStringerOfAnotherFlight) {
  // The scope of the house was committed in SetUp, so taking stringers away needs a new one. The
  // railings exist by then and have to adapt when it is committed.
  StairsEditScope scope(&house.document, "stringers");
  scope.start(house.stairsId);
  house.edit([&] {
    for (const StairsSupport* support : house.document.all<StairsSupport>())
      if (support->getHostCompId() == house.runs[1]) deletePicks(house.document, {Pick(support->getId())});
  });
  ASSERT_EQ(scope.commit(), ErrCode::ok);
  // A bar that went on down to the lower flight would be longer by the height between the two
  // flights, which the limit of 4 rules out.
  for (const BaseRailing* railing : house.document.all<BaseRailing>())
    for (const Baluster& one : balustersOf(*railing, bar)) EXPECT_LT(one.top - one.foot.z, 4) << show(one.foot);
}

TEST(StairsRailingSymbol, TheOlderGeneratorReachesAsFar) {
  // The mode holds for as long as this object lives, so it is declared outside the loop and covers
  // both houses. The bars may be off by 0.03 here, thirty times the usual tolerance.
  const DebugModes::DebugModeScope older("ForceVer8Railings");
  for (Position::Enum position : {Position::Treads, Position::Stringer}) {
    House house({.turns = {FlightPlan::Left}, .ground = 4});
    house.scope->commit();
    expectBarsReach(house.document, addBarRailings(house.document, house.stairsId, position).bar, 0.03);
  }
}

TEST(StairsRailingSymbol, BalustersEndUnderTheTopRailWhereverItRuns) {
  House house({.turns = {FlightPlan::BackOnTheLeft}, .height = 6});
  house.scope->commit();
  ElementId type;
  house.edit([&] {
    type = defaultRailingType(house.document);
    // The first baluster of the pattern gets the bar symbol before the railings are created in the
    // same edit, so they are built with it at once.
    house.document.get<StairsRailingAttr>(type)->getBalusterPattern()->getBalusterForWrite(0)->setBalusterFamilyId(
        addBarSymbol(house.document, FamilySymbol::balusterCategory, "bar"));
    BaseRailing::create(&house.document, house.stairsId, type, Position::Treads);
  });
  // Run again after each change below. It looks up the top rail, its symbol and the solid anew
  // each time, so that it measures what the last edit has left.
  const auto expectUnderTopRail = [&] {
    for (const BaseRailing* railing : house.document.all<BaseRailing>()) {
      const TopRail& rail = *railing->getOther<TopRail>(railing->getTopRail());
      const Geometry& solid = *rail.getOtherElement(rail.getSymbolId())->getGeometry();
      EXPECT_GT(balustersOf(*railing).size(), 15u);
      int numInside = 0;
      for (const Baluster& one : balustersOf(*railing)) {
        // Cast upwards from the foot, so the first hit is the underside of the rail.
        const auto underside = castVerticalRay(solid, one.foot, true);
        ASSERT_TRUE(underside) << show(one.foot);
        // A bar may not end short of the underside, and one that ends more than 1e-3 above it
        // counts as inside the rail. With the underside at 3, a top at 3.0005 passes without being
        // counted, one at 3.002 is counted, and one at 2.99 fails.
        EXPECT_GT(one.top, underside->elevation - 1e-3) << show(one.foot);
        numInside += one.top > underside->elevation + 1e-3;
      }
      EXPECT_LE(numInside, 1);  // it stands in an upright transition, and ends under the level piece behind that
    }
  };
  expectUnderTopRail();
  house.edit([&] {
    house.document.get<StairsRailingAttr>(type)->setTopRailHeight(3.5);
    house.level(house.upper).setElevation(6.3);
  });
  expectUnderTopRail();
  house.edit([&] {
    for (BaseRailing* railing : house.document.all<BaseRailing>()) drawFromOtherEnd(*railing);
  });
  expectUnderTopRail();
  EXPECT_EQ(findFaults(house.document), "");
}

// The second flight begins one riser above the landing.
TEST(StairsRailingSymbol, TheTypeSaysHowARailPassesFromALandingToAFlight) {
  House house({.turns = {FlightPlan::Straight}});
  house.scope->commit();
  const BarRailingType bars = addBarRailings(house.document, house.stairsId, Position::Treads);
  auto& type = *house.document.get<StairsRailingAttr>(bars.id);
  // Gives the height of the rail over the landing, at a distance before the end of the second path
  // segment, which is the one along the landing. The y comes from a baluster, since that stands
  // under the rail. A miss yields a default hit, so the comparison is made against that rather
  // than an empty optional. Moving back along x only is right because this flight is straight and
  // runs that way.
  const auto railAboveLanding = [&](double beforeItsEnd) {
    const BaseRailingSym& symbol = *house.document.all<BaseRailingSym>().front();
    const XYZ end = symbol.getRailingSweepPath()->getSegment(1)->getEndPoint(1);
    const XYZ above(end.x - beforeItsEnd, symbol.getBalusterInsts()[0]->getTrf().origin.y, 100);
    return castVerticalRay(*symbol.getGeometry(), above, false).value_or(VerticalHit()).elevation - end.z;
  };
  const double riser = house.stairs().getActualRiserHeight(), tread = house.stairs().getActualTreadDepth();
  house.edit([&] { type.setTangentConnectionSmoothing(BaseRailingAttr::Gap); });
  EXPECT_NEAR(railAboveLanding(tread / 2), bars.railHeight, 1e-6);
  // The rail of the upper flight passes over the end of the landing one riser above the rail
  // height and falls by a riser per tread. Carried on over the landing, it still lies riser / 2
  // too high half a tread before the end.
  house.edit([&] { type.setTangentConnectionSmoothing(BaseRailingAttr::Smooth); });
  EXPECT_NEAR(railAboveLanding(tread / 2), bars.railHeight + riser / 2, 1e-6);
  // The piece over the landing is now level and takes the shift of its own, so it lies 0.25 lower
  // than with the gap. The bars must follow it, which the last check of the test measures.
  house.edit([&] {
    type.setTangentConnectionSmoothing(BaseRailingAttr::FlatVertical);
    type.setHeightAdjustmentType(1);
    type.setHeightShift(-0.25);
  });
  EXPECT_NEAR(railAboveLanding(tread / 2), bars.railHeight - 0.25, 1e-6);
  expectBarsReach(house.document, bars.bar);
}

// Adds railings to the runs of the base fixture. Both helpers commit the scope, so all runs and
// type changes that belong to the stairs edit have to come before them.
class ShapedRailingSymbolTest : public ShapedRunsTest {
 protected:
  void finishWithLanding(const CurveLoop& outline, double elevation) {
    edit([&] { StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, elevation); });
    scope->commit();
  }
  // The tolerance for heights is ten times the default one on these shapes.
  void expectBarsReachOn(Position::Enum position) {
    const ElementId id = stairs->getId();
    scope->commit();
    expectBarsReach(document, addBarRailings(document, id, position).bar, 0.01);
  }
};

TEST_F(ShapedRailingSymbolTest, OnTheTreadsOfASpiral) {
  addSpiral(5, 4.5);
  expectBarsReachOn(Position::Treads);
}

TEST_F(ShapedRailingSymbolTest, OnTheStringersOfAClockwiseSpiral) {
  // The negative angle makes the spiral turn clockwise; the size is that of the test before.
  addSpiral(5, -4.5);
  expectBarsReachOn(Position::Stringer);
}

// Where it begins and ends on a helix, as on a straight flight.
TEST_F(ShapedRailingSymbolTest, ARailEndsUprightOnASpiral) {
  addSpiral(5, 4.5);
  scope->commit();
  addBarRailings(document, stairs->getId(), Position::Treads);
  for (const BaseRailing* railing : document.all<BaseRailing>()) {
    std::vector<double> slants;  // of the flat faces, which are its ends
    for (const Face* face : railing->getBaseRailingSym()->getGeometry()->getFaces())
      if (const auto* plane = as<Plane>(face->getSurface())) slants.push_back(plane->getNorm().z);
    ASSERT_EQ(slants.size(), 2u);
    // An upright face has a level normal, so its z is 0. An end cut square to a rail that climbs
    // 0.6 per unit would show about 0.51 instead.
    for (const double slant : slants) EXPECT_NEAR(slant, 0, 1e-9);
  }
}

// Straight ahead of the first one on the inner side lies a tread.
TEST_F(ShapedRailingSymbolTest, PostsStandOnTheNarrowStringersOfASpiral) {
  edit([&] {
    for (StairsSupportType* type : document.all<StairsSupportType>()) type->setWidth(0.1);
  });
  addSpiral(5, 4.5);
  scope->commit();
  const ElementId post = addBarRailings(document, stairs->getId(), Position::Stringer).post;
  for (const BaseRailing* railing : document.all<BaseRailing>())
    for (const Baluster& one : balustersOf(*railing, post)) {
      // Starts higher above the foot than the ray for bars does, so a post that stood too low, up
      // to 0.3 under the top of its stringer, is still noticed.
      const auto ground = findStairsBelow(document, one.foot + zAxis * 0.3);
      ASSERT_TRUE(ground) << show(one.foot);
      EXPECT_NEAR(one.foot.z, ground->elevation, 1e-3) << show(one.foot);
    }
}

TEST_F(ShapedRailingSymbolTest, OnTheTreadsOfAWinder) {
  addWinder(20, 2, true);
  expectBarsReachOn(Position::Treads);
}

TEST_F(ShapedRailingSymbolTest, OnTheStringersOfAWinderThatTurnsRight) {
  addWinder(20, 3, false);
  expectBarsReachOn(Position::Stringer);
}

// The railing turns an inch beyond the first riser of the flight, which is wider than the edge at which it begins.
TEST_F(ShapedRailingSymbolTest, APostBesideTheEndOfALandingStandsOnTheFlightThere) {
  const double landing = addRun({0, 0, 0}, {4, 0, 0}).getTopElevation();
  addRun({5.5, 1.5, landing}, {5.5, 10.5, landing});
  finishWithLanding(closedPolyline({{4, -1.5, 0}, {6.6, -1.5, 0}, {6.6, 1.5, 0}, {4, 1.5, 0}}), landing);
  const BarRailingType bars = addBarRailings(document, stairs->getId(), Position::Treads);
  // The heights are collected as text, so that one comparison checks both number and height: a
  // second post near the corner would append another triple, and no post would leave the text
  // empty. The expected post stands 0.5 above the landing.
  std::string feet;
  for (const BaseRailing* railing : document.all<BaseRailing>())
    for (const Baluster& post : balustersOf(*railing, bars.post))
      if (vecLength2d(post.foot - XYZ(6.6, 1.5, 0)) < 0.2) feet += show({0, 0, post.foot.z - landing});
  EXPECT_EQ(feet, "(0,0,0.5)");
}

// Its sides have stringers, but not the short edges beside the flights.
TEST_F(ShapedRailingSymbolTest, PostsAtTheCornersOfAWideLandingStandAsHighAsItsStringers) {
  const double landing = addRun({0, 0, 0}, {4, 0, 0}).getTopElevation();
  addRun({8, 0, landing}, {14, 0, landing});
  finishWithLanding(closedPolyline({{4, -1.65, 0}, {8, -1.65, 0}, {8, 1.65, 0}, {4, 1.65, 0}}), landing);
  const BarRailingType bars = addBarRailings(document, stairs->getId(), Position::Stringer);
  int numPosts = 0;
  for (const BaseRailing* railing : document.all<BaseRailing>())
    for (const Baluster& post : balustersOf(*railing, bars.post)) {
      // The edges of the landing lie at 1.65 on either side, so this keeps the posts outside them
      // and passes over those along the flights.
      if (std::abs(post.foot.y) < 1.7) continue;
      // The ray goes down at the middle of the landing, which reaches from x = 4 to 8, and not at
      // the post. The height there is that of the side stringer, and the corner posts have to
      // match it. Two corners on each of two sides make the four posts.
      const auto stringer = findStairsBelow(document, {6, post.foot.y, 100});
      ASSERT_TRUE(stringer);
      EXPECT_NEAR(post.foot.z, stringer->elevation, 1e-3) << show(post.foot);
      ++numPosts;
    }
  EXPECT_EQ(numPosts, 4);
}

// Inside such a corner the stringer of the upper flight climbs against the path along the lower one.
TEST_F(ShapedRailingSymbolTest, PostsInASharpCornerStandOnTheStringerThere) {
  const double landing = addRun({0, 0, 0}, {4, 0, 0}).getTopElevation(), turn = 2 * pi / 3;
  // With a turn of 120 degrees, ahead is about (-0.5, 0.87) and across about (0.87, 0.5), to the
  // right of it. The flight starts 1.5 along across, at about (5.3, 2.25), and its far edge meets
  // the landing at 3, at about (6.6, 3). Its near edge therefore begins in the corner itself,
  // where it makes an angle of 60 degrees with the lower flight.
  const XYZ corner(4, 1.5, 0), ahead(std::cos(turn), std::sin(turn), 0), across(ahead.y, -ahead.x, 0);
  const XYZ start = atHeight(corner + across * 1.5, landing), end = corner + across * 3;
  addRun(start, start + ahead * 6);
  finishWithLanding(closedPolyline({{4, -1.5, 0}, {end.x, -1.5, 0}, end, corner}), landing);
  const BarRailingType bars = addBarRailings(document, stairs->getId(), Position::Stringer);
  int numPosts = 0;
  for (const BaseRailing* railing : document.all<BaseRailing>())
    for (const Baluster& post : balustersOf(*railing, bars.post)) {
      if (vecLength2d(post.foot - corner) > 0.5) continue;
      // From far above, the ray finds the highest surface at the post, whichever flight it belongs
      // to.
      const auto stringer = findStairsBelow(document, atHeight(post.foot, 100));
      ASSERT_TRUE(stringer);
      EXPECT_NEAR(post.foot.z, stringer->elevation, 1e-3) << show(post.foot);
      ++numPosts;
    }
  EXPECT_EQ(numPosts, 1);
}

// A kite winder lies on both sides of the corner in which the railing turns at the newel.
TEST_F(ShapedRailingSymbolTest, BarsBesideANewelStandOnItsWinders) {
  const CurveLoop inner = polyline({{0, 1.5, 0}, {4, 1.5, 0}, {4, 5.5, 0}});
  RunSketch sketch{.boundaries = polyline({{0, -1.5, 0}, {7, -1.5, 0}, {7, 5.5, 0}}),
                   .path = polyline({{0, 0, 0}, {5.5, 0, 0}, {5.5, 5.5, 0}})};
  for (const Owner<GCurve>& side : inner.getCurveArray()) sketch.boundaries.appendCopy(*side);
  const auto addRiser = [&](const XYZ& left, const XYZ& right) { sketch.risers.append(makeOwner<GLine>(left, right)); };
  // The newel is at (4, 1.5), and 3 * tan(30 degrees) is about 1.73. The two slanting risers
  // therefore end at about (5.73, -1.5) and (7, -0.23), which splits the quarter turn into three
  // winders of 30 degrees. The middle one contains the outer corner (7, -1.5) and is the kite.
  const double kite = 3 * std::tan(pi / 6);
  for (int i = 0; i <= 4; ++i) addRiser({1. * i, 1.5, 0}, {1. * i, -1.5, 0});
  for (const XYZ& outer : {XYZ(4 + kite, -1.5, 0), XYZ(7, 1.5 - kite, 0)}) addRiser({4, 1.5, 0}, outer);
  for (int i = 0; i <= 4; ++i) addRiser({4, 1.5 + i, 0}, {7, 1.5 + i, 0});
  addSketched(sketch);
  const ElementId id = stairs->getId();
  scope->commit();
  const BarRailingType bars = addBarRailings(document, id, Position::Treads);
  // The new spacing and the centring lay out the bars again so that some come close to the newel.
  // The count at the end makes sure of that, as the test would say nothing about the corner
  // otherwise.
  edit([&] {
    BalusterPattern& pattern = *document.get<StairsRailingAttr>(bars.id)->getBalusterPattern();
    pattern.getBalusterForWrite(0)->setDistanceFromPreviousOrSpace(0.507);
    pattern.setDistributionJustification(PatternJustification::Center);
  });
  int numBesideNewel = 0;
  for (const BaseRailing* railing : document.all<BaseRailing>())
    for (const Baluster& one : balustersOf(*railing, bars.bar)) {
      // The ray starts at the top of the bar, so a winder that lies higher than the foot is found
      // too.
      const auto ground = findStairsBelow(document, atHeight(one.foot, one.top));
      ASSERT_TRUE(ground) << show(one.foot);
      EXPECT_NEAR(one.foot.z, ground->elevation, 1e-3) << show(one.foot);
      numBesideNewel += vecLength2d(one.foot - XYZ(4, 1.5, 0)) < 0.2;
    }
  EXPECT_GE(numBesideNewel, 2);
}

// At a winder's newel the rail climbs three risers over a twentieth of an inch, and every second bar stands right
// there.
TEST_F(ShapedRailingSymbolTest, BarsUnderAnAllButUprightPieceStaySquare) {
  const ElementId id = stairs->getId();
  edit([&] {
    stairs->setActualTreadDepth(0.82021);
    type().setMinRunWidth(3.16601);
  });
  addWinder(15, 3, false, StairsWinderStyle::SinglePoint);
  scope->commit();
  const BarRailingType bars = addBarRailings(document, id, Position::Treads);
  Transaction transaction(&document, "spacing");
  document.get<StairsRailingAttr>(bars.id)
      ->getBalusterPattern()
      ->getBalusterForWrite(0)
      ->setDistanceFromPreviousOrSpace(0.821);
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  int numInPiece = 0;
  for (const BaseRailing* railing : document.all<BaseRailing>())
    for (const Baluster& one : balustersOf(*railing, bars.bar)) {
      // 1.642 is twice the spacing of 0.821, so this counts the bars that stand in the steep
      // piece. At least one is needed for the check on the angle to mean anything.
      numInPiece += std::abs(one.foot.y - 1.642) < 1e-3;
      // A tangent of 4 is about 76 degrees. A bar cut along the steep piece would exceed that, and
      // its upper end would be drawn out into a long spike.
      EXPECT_LT(std::abs(std::tan(one.topAngle)), 4) << show(one.foot);
    }
  EXPECT_GE(numInPiece, 1);
}

// One flight along x.
class StraightRailingSymbolTest : public testing::Test {
 protected:
  // At x = i * tread the nosing is i + 1 risers up, so the rail is expected 2 risers plus its own
  // height up for i = 1, and 8 for i = 7. Riser and tread are read on each call, because moving
  // the level changes them.
  void expectRailsAboveTheNosings() {
    const double riser = house.stairs().getActualRiserHeight(), tread = house.stairs().getActualTreadDepth();
    for (const BaseRailing* railing : house.document.all<BaseRailing>())
      for (int i : {1, 7}) {
        const XYZ above(i * tread, balustersOf(*railing).at(0).foot.y, 100);
        const auto rail = castVerticalRay(*railing->getBaseRailingSym()->getGeometry(), above, false);
        ASSERT_TRUE(rail);
        EXPECT_NEAR(rail->elevation, (i + 1) * riser + bars.railHeight, 1e-6);
      }
  }

  House house{{}};
  // Members are initialised in the order of their declaration, so the house has to stay above this
  // one. The comma commits the stairs before the railings are added to them.
  BarRailingType bars = (house.scope->commit(), addBarRailings(house.document, house.stairsId, Position::Treads));
};

TEST_F(StraightRailingSymbolTest, RailsKeepTheirHeightWhenTheLevelMoves) {
  expectRailsAboveTheNosings();
  house.edit([&] { house.level(house.upper).setElevation(9); });
  expectRailsAboveTheNosings();
  expectBarsReach(house.document, bars.bar);
  EXPECT_EQ(findFaults(house.document), "");
}

TEST_F(StraightRailingSymbolTest, TwoBalustersATreadShareTwoBodies) {
  house.edit([&] {
    BalusterPlacement& placement = *house.document.get<StairsRailingAttr>(bars.id)->getBalusterPlacement();
    placement.setUseBalusterPerTreadOnStairs(true);
    placement.setBalusterPerTreadNumber(2);
  });
  const double tread = house.stairs().getActualTreadDepth();
  for (const BaseRailing* railing : house.document.all<BaseRailing>()) {
    const std::vector<Baluster> balusters = balustersOf(*railing, bars.bar);
    EXPECT_EQ(std::ssize(balusters), 2 * house.run(0).getActualNumberOfTreads());
    // Two bars share a tread evenly when they stand at a quarter and three quarters of it. With a
    // tread of 1 that is 0.25 and 0.75, and both leave 0.25 when divided by 0.5.
    for (const Baluster& one : balusters) EXPECT_NEAR(std::fmod(one.foot.x, tread / 2), tread / 4, 1e-6);
    // The symbol lists one body for each of the two places on a tread, however many treads there
    // are; the balusters of the flight share these.
    EXPECT_EQ(
        std::ranges::count(railing->getBaseRailingSym()->getBalusterParamsAndIds(), bars.bar, &paramsAndId::m_famSymId),
        2);
  }
}

TEST_F(StraightRailingSymbolTest, BalustersAndPostsStandAsBeforeWhenTheirTypeLosesItsOnlyRail) {
  auto& type = *house.document.get<StairsRailingAttr>(bars.id);
  const auto loseAllRails = [&] {
    type.setRails({}, {}, {}, {}, {});
    type.setHasTopRail(false);
  };
  // The balusters are later compared by index, so this relies on railings and balusters keeping
  // their order from one edit to the next.
  const auto portray = [&] {
    std::vector<Baluster> all;
    for (const BaseRailing* railing : house.document.all<BaseRailing>())
      std::ranges::move(balustersOf(*railing), std::back_inserter(all));
    return all;
  };
  const auto expectSame = [&](const std::vector<Baluster>& before, double raised) {
    const std::vector<Baluster> now = portray();
    ASSERT_EQ(now.size(), before.size());
    for (std::size_t i = 0; i < now.size(); ++i) {
      EXPECT_LT(vecDist(now[i].foot, before[i].foot), 1e-6) << show(now[i].foot);
      EXPECT_NEAR(now[i].top, before[i].top + raised, 1e-6) << show(now[i].foot);
    }
  };
  const std::vector<Baluster> underRail = portray();
  house.edit(loseAllRails);
  // Under a rail the bars stop at its underside. Without one they reach to where its upper face
  // was, which is higher by the depth of the rail.
  expectSame(underRail, bars.railDepth);
  // Zero stands for bars by spacing, and 2 for that many on each tread.
  for (const int perTread : {0, 2}) {
    house.edit([&] {
      type.setBalusterSpacingType(perTread ? StairsRailingAttr::PerTread : StairsRailingAttr::BySpacing);
      type.setBalustersPerTread(perTread);
    });
    const std::vector<Baluster> withoutRail = portray();
    EXPECT_GT(withoutRail.size(), 20u);
    house.edit([&] {
      defaultRailingType(house.document);
      type.setHasTopRail(true);
    });
    house.edit(loseAllRails);
    // Both states are without a rail, so having had one in between may not move anything.
    expectSame(withoutRail, 0);
  }
}

// Steps without tread boards begin the length of a nosing behind their riser lines.
TEST_F(StraightRailingSymbolTest, BeforeTheFaceOfAStepBalustersStandOnTheOneBelow) {
  constexpr double behind = 0.2;
  house.edit([&] {
    auto& type = *house.document.get<StairsRunType>(house.run(0).getTypeId());
    type.setHasMonolithicSupport(true);
    type.setHasTread(false);
    type.setHasRiser(false);
    type.setNosingLength(behind);
  });
  const double riser = house.stairs().getActualRiserHeight(), tread = house.stairs().getActualTreadDepth();
  int numBeforeAFace = 0;
  for (const BaseRailing* railing : house.document.all<BaseRailing>())
    for (const Baluster& one : balustersOf(*railing, bars.bar)) {
      numBeforeAFace += std::fmod(one.foot.x, tread) < behind;
      // With a tread of 1 and the face 0.2 behind the riser line, a bar at x = 1.1 gives ceil(0.9)
      // = 1 and stands on the first step, while one at 1.3 gives ceil(1.1) = 2. At 0.1 the result
      // is 0, the floor before the flight.
      EXPECT_NEAR(one.foot.z, std::ceil((one.foot.x - behind) / tread) * riser, 1e-6) << show(one.foot);
    }
  // Bars that stand between a riser line and the face behind it are the case in question, so a few
  // must exist.
  EXPECT_GE(numBeforeAFace, 4);
}

// The railings turn at the last riser and go on along the edge of the floor, before or behind it.
TEST_F(StraightRailingSymbolTest, APostBehindTheLastRiserStandsOnTheFloor) {
  const double end = house.run(0).getActualNumberOfTreads() * house.stairs().getActualTreadDepth();
  int numBehind = 0;
  for (BaseRailing* railing : house.document.all<BaseRailing>()) {
    const double side = railing->getPath()[0]->getEnd(0).y;
    for (const double offset : {0.2, -0.2}) {
      house.edit([&] {
        // The side is the signed y of the railing, so 3 * side leads away from the flight on
        // either hand: from 1.5 to 4.5, or from -1.5 to -4.5.
        const CurveLoop path = polyline({{0, side, 0}, {end, side, 0}, {end, 3 * side, 0}});
        railing->setPath(&path);
        railing->setParameterValue(ElementId(RailingParameter::placementOffset), DoubleParameterValue(offset));
      });
      for (const Baluster& one : balustersOf(*railing, bars.post)) {
        // Only posts clearly past the last riser are to stand at the upper level. The final count
        // covers both railings and both offsets, so the test cannot pass by skipping all posts.
        if (one.foot.x < end + 0.1) continue;
        EXPECT_NEAR(one.foot.z, house.level(house.upper).getElevation(), 1e-6) << show(one.foot);
        ++numBehind;
      }
    }
  }
  EXPECT_EQ(numBehind, 4);
}

TEST_F(StraightRailingSymbolTest, LoadingAndUndoingChangeNothingAndDeletingLeavesNothing) {
  // Taken before any edit, as the reference for both the loaded document and the undone one.
  const std::string stored = storedForm(house.document);
  const auto loaded = ADocument::fromBytes(house.document.toBytes());
  EXPECT_EQ(storedForm(*loaded), stored);
  expectBarsReach(*loaded, bars.bar);

  // One edit is one step for undo, so a single call has to bring back the stairs, the railings and
  // their symbols along with the level.
  house.edit([&] { house.level(house.upper).setElevation(9); });
  house.document.undo();
  EXPECT_EQ(storedForm(house.document), stored);
  house.edit([&] { house.document.get<StairsRailingAttr>(bars.id)->setBalusterOffset(0.02); });
  expectBarsReach(house.document, bars.bar);

  // Only the stairs are named. The symbols of the railings and the instances of their balusters
  // have to go with them.
  house.edit([&] { house.document.deleteElementsAndChildren({house.stairsId}); });
  EXPECT_TRUE(house.document.all<BaseRailingSym>().empty());
  EXPECT_TRUE(house.document.all<FamilyInstance>().empty());
}

}  // namespace
