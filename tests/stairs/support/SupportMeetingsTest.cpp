// Supports of one side meet without gap or overlap, and are the same in a mirrored stairs.
#include "Sorvik/FamilySymbol.h"
#include "Supports.h"
#include "fixtures/ShapedRuns.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRunType.h"

namespace {

class SupportMeetings : public ShapedRunsTest {
 public:
  using ShapedRunsTest::addRun;
  using ShapedRunsTest::addRunAfter;
  using ShapedRunsTest::addSketched;
  using ShapedRunsTest::addSpiral;
  using ShapedRunsTest::addWinder;
  using ShapedRunsTest::document;
  using ShapedRunsTest::edit;
  using ShapedRunsTest::stairs;
  using ShapedRunsTest::type;

  void useCarriages() {
    edit([&] {
      type().setLeftSupportStyle(StairsSupportStyle::Carriage);
      type().setRightSupportStyle(StairsSupportStyle::Carriage);
    });
  }

  void useLeaningRisers() {
    edit([&] {
      auto& runType = *document.get<StairsRunType>(type().getRunTypeId());
      runType.setNosingLength(0.12);
      runType.setRiserIsSlanted(true);
    });
  }

  void setLateralOffset(double offset) {
    edit([&] { type().setLeftSupportLateralOffset(offset), type().setRightSupportLateralOffset(offset); });
  }

  void setSupportWidth(double width) {
    edit([&] {
      for (StairsSupportType* support : document.all<StairsSupportType>()) support->setWidth(width);
    });
  }

  void useTubes(double radius) {
    edit([&] {
      auto tube = makeOwner<FamilySymbol>(&document, FamilySymbol::profileCategory);
      auto circle = makeOwner<CurveLoop>();
      circle->append(GArc::create3PntArc({radius, 0, 0}, {0, radius, 0}, {-radius, 0, 0}));
      circle->append(GArc::create3PntArc({-radius, 0, 0}, {0, -radius, 0}, {radius, 0, 0}));
      circle->setIsOpen(false);
      tube->addProfileLoop(std::move(circle));
      const ElementId id = document.addElement(std::move(tube));
      for (StairsSupportType* support : document.all<StairsSupportType>()) support->setSectionProfileId(id);
    });
  }

  void useMiddleSupport() {
    edit([&] { type().setHasIntermediateSupport(true), type().setNumberOfIntermediateSupports(1); });
  }
  ElementId addLanding(const CurveLoop& outline, double height) {
    ElementId id;
    edit([&] { id = StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, height)->getId(); });
    return id;
  }

  // Along +X, a landing, and a flight that turns by that angle. The inner edges of the landing are as long as given.
  void addTurn(double angle, double along, double beyond, bool beginsWithRiser = true) {
    const double sense = angle < 0 ? -1 : 1;
    const StairsRun& lower = addRun({}, {9, 0, 0});
    const XYZ ahead(std::cos(angle), std::sin(angle), 0), outwards = vecCross(ahead, zAxis) * sense;
    const XYZ start = XYZ(9 + along, 1.5 * sense, lower.getTopElevation()) + ahead * beyond + outwards * 1.5;
    StairsRun& upper = addRun(start, start + ahead * 9);
    edit([&] { upper.setBeginWithRiser(beginsWithRiser); });
    edit([&] { StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()); });
  }

  // Along +X, and a flight that winds back from there round the left side, or the right one, of the first. It may begin
  // farther round by that angle.
  StairsRun& addNarrowSpiral(double innerRadius, int sense, double fartherOn = 0, double fartherAside = 0,
                             double fartherRound = 0) {
    StairsRun &lower = addRun({}, {5, 0, 0}), *upper = nullptr;
    edit([&] {
      upper = StairsRun::createSpiralRun(
          &document, stairs->getId(),
          {5 - innerRadius + fartherOn, sense * (1.5 + fartherAside), lower.getTopElevation()}, innerRadius + 1.5,
          sense * fartherRound, 4, sense < 0, StairsRunLocationPathJustification::Center);
    });
    edit([&] { StairsLanding::createAutomaticLanding(&document, lower.getId(), upper->getId()); });
    return *upper;
  }

  // A spiral, and a flight that goes over its core. The inner edges of the landing are as long as given.
  std::array<const StairsRun*, 2> addFlightOverCore(double innerRadius, double turn, double along, double beyond) {
    const StairsRun& lower = addSpiral(innerRadius + 1.5, turn);
    const int side = turn < 0;
    const std::array<XYZ, 2> riser = riserEndsOf(lower).back();
    const XYZ inwards = asUnitOrZero(riser[side] - riser[1 - side]), ahead = vecCross(inwards, zAxis) * (side ? -1 : 1),
              start = atHeight(riser[side] + ahead * (along + 1.5) + inwards * beyond, lower.getTopElevation());
    const StairsRun& upper = addRun(start, start + inwards * 5);
    edit([&] { StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()); });
    return {&lower, &upper};
  }

 private:
  void TestBody() override {}
};

double outlineLength(const StairsElement& stairs, int side) {
  double length = 0;
  for (const StairsSupport* support : supportsOf(stairs))
    if (!support->getIsShort() && support->getSideIdxFromUserPerspective() == side)
      for (int edge = 0; edge < SupportBoundary::Total; ++edge)
        length += support->getBoundaryCurveLoop3d(edge)->first()->approxLength();
  return length;
}

// Edges that drawings show though the faces beside them go on in each other.
int countLinesOnSmoothFaces(const StairsElement& stairs) {
  int count = 0;
  for (const StairsSupport* support : supportsOf(stairs))
    if (!support->getIsShort())
      count += static_cast<int>(std::ranges::count_if(support->getGeometry()->getAllEdges(), [](const Edge* edge) {
        return edge->getVisibleType() == VisibleType::Shown &&
               vecDist(edge->getFaceNormal(0), edge->getFaceNormal(1)) < 1e-6;
      }));
  return count;
}

// The work builds a stairs that turns left, sense 1, and its mirror image, sense -1. The left side of one is the right
// one of the other; supports between the sides have number 2.
void expectMirrored(std::initializer_list<int> sides, const std::function<void(SupportMeetings&, int sense)>& work) {
  SupportMeetings left, right;
  work(left, 1);
  work(right, -1);
  for (const int side : sides) {
    const UnitedSupports own(*left.stairs, side), mirrored(*right.stairs, side < 2 ? 1 - side : side);
    EXPECT_EQ(own.pieces, 1) << side;
    EXPECT_EQ(mirrored.pieces, 1) << side;
    EXPECT_NEAR(own.overlap, 0, 1e-6) << side;
    EXPECT_NEAR(mirrored.overlap, 0, 1e-6) << side;
    EXPECT_NEAR(own.volume, mirrored.volume, 1e-6) << side;
    if (side < 2) EXPECT_NEAR(outlineLength(*left.stairs, side), outlineLength(*right.stairs, 1 - side), 1e-6) << side;
  }
}

}  // namespace

TEST(SupportsMeet, WhateverTheTurnAndTheLanding) {
  const struct {
    double degrees, along, beyond;
    bool areCarriages;
  } cases[] = {{20, 0.5, 0.5, false},  {25, 1, 1, false},      {90, 1, 0, false}, {90, 0.5, 0.5, false},
               {135, 0.1, 0.5, false}, {150, 0.5, 0.5, false}, {25, 2, 0, true},  {90, 0, 0, true},
               {90, 1, 1, true},       {120, 0.85, 0.85, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.degrees << " degrees, edges " << c.along << " and " << c.beyond);
    expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) {
      if (c.areCarriages) stairs.useCarriages();
      stairs.addTurn(sense * c.degrees * pi / 180, c.along, c.beyond);
    });
  }
}

// They share their room, and far from the corner one lies under the other.
TEST(SupportsMeet, WhereFlightsTurnBackAtAPoint) {
  for (const double degrees : {150, 165}) {
    SCOPED_TRACE(degrees);
    expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) {
      stairs.setSupportWidth(0.3);
      stairs.addTurn(sense * degrees * pi / 180, 0, 0);
    });
  }
}

// The treads of the landing begin behind them, where a narrow carriage would not reach.
TEST(SupportsMeet, BehindLeaningRisers) {
  for (const double width : {0.2, 0.1})
    for (const double degrees : {30, 60, 90}) {
      SCOPED_TRACE(testing::Message() << degrees << " degrees, carriages " << width << " wide");
      expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) {
        stairs.useCarriages();
        stairs.useLeaningRisers();
        stairs.setSupportWidth(width);
        stairs.addTurn(sense * degrees * pi / 180, 0, 1.5);
      });
    }
}

// Where the two flights share a point, the upper carriage comes down just under the last tread of the lower flight.
TEST(SupportsMeet, WithoutCrumbsUnderTheTreadsBelow) {
  SupportMeetings stairs;
  stairs.useCarriages();
  stairs.edit([&] {
    stairs.type().setRightSupportLateralOffset(0.33);
    stairs.type().setMinTreadDepth(0.9);
    stairs.stairs->setActualTreadDepth(0.9);
    auto& runType = *stairs.document.get<StairsRunType>(stairs.type().getRunTypeId());
    runType.setNosingLength(0.1137);
    runType.setRiserThickness(0.0888);
    runType.setTreadThickness(0.17);
    for (StairsSupportType* support : stairs.document.all<StairsSupportType>()) {
      support->setWidth(0.164);
      support->setStructuralDepthOnRun(0.284);
    }
  });
  stairs.addTurn(-pi / 4, 0, 0);
  for (const StairsSupport* support : supportsOf(*stairs.stairs)) EXPECT_EQ(support->getGeometry()->numSolids(), 1);
}

// Far from the edges of the landing, the upper flight has come down below its carriage, or the lower one has climbed
// into its tread.
TEST(SupportsMeet, WhereAFlightHasLeftTheHeightOfTheLanding) {
  const struct {
    double degrees, along, beyond;
    bool beginsWithRiser;
  } cases[] = {{90, 1.5, 0, false}, {150, 1.5, 0, false}, {150, 0, 1.5, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.degrees << " degrees, riser " << c.beginsWithRiser);
    expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) {
      stairs.useCarriages();
      stairs.setLateralOffset(0.5);
      stairs.addTurn(sense * c.degrees * pi / 180, c.along, c.beyond, c.beginsWithRiser);
    });
  }
}

// The outer edge of the landing leads aslant from a wide flight to a narrow one, so that the paths of carriages that
// are set in cross before the riser, and lie apart behind it.
TEST(SupportsMeet, WhereTheWayNarrowsInABend) {
  const struct {
    double degrees, width, offset;
  } cases[] = {{36, 3.5, 0.35}, {20, 3.5, 0.5}, {30, 5, 0.5}, {10, 5.8, 0.5}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.degrees << " degrees, " << c.width << " wide, set in by " << c.offset);
    expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) {
      stairs.useCarriages();
      stairs.setLateralOffset(c.offset);
      const double angle = c.degrees * pi / 180;
      const XYZ ahead(std::cos(angle), sense * std::sin(angle), 0), outwards = vecCross(ahead, zAxis) * sense;
      StairsRun& lower = stairs.addRun({}, {9, 0, 0});
      const XYZ start = XYZ(9, 3. * sense, lower.getTopElevation()) + outwards * (c.width / 2);
      StairsRun& upper = stairs.addRun(start, start + ahead * 9);
      stairs.edit([&] { lower.setActualRunWidth(6), upper.setActualRunWidth(c.width); });
      stairs.edit([&] { StairsLanding::createAutomaticLanding(&stairs.document, lower.getId(), upper.getId()); });
    });
  }
}

// On each side by just as much as a carriage is thick, so that those along the ways lie side by side.
TEST(SupportsMeet, WhereTheWayNarrowsByTheirThickness) {
  constexpr double thickness = 0.2;
  for (const bool isLowerWide : {true, false})
    for (const double hair : {-1e-4, 0., 1e-4}) {
      SCOPED_TRACE(testing::Message() << isLowerWide << " " << hair);
      expectMirrored({0, 1}, [&](SupportMeetings& stairs, int) {
        stairs.useCarriages();
        stairs.setSupportWidth(thickness);
        StairsRun& lower = stairs.addRun({}, {6, 0, 0});
        StairsRun& upper = stairs.addRun({10, 0, lower.getTopElevation()}, {16, 0, lower.getTopElevation()});
        stairs.edit([&] { (isLowerWide ? upper : lower).setActualRunWidthForAPI(3 - 2 * (thickness + hair)); });
        stairs.edit([&] { StairsLanding::createAutomaticLanding(&stairs.document, lower.getId(), upper.getId()); });
      });
    }
}

// The flight's carriage ends under the landing beyond the end of the landing's own edge.
TEST(SupportsMeet, AtAShortEdgeBehindLeaningRisers) {
  expectMirrored({0, 1}, [](SupportMeetings& stairs, int sense) {
    stairs.useCarriages();
    stairs.useLeaningRisers();
    stairs.setLateralOffset(0.45);
    stairs.addTurn(sense * 2.3, 0.29, 0);
  });
}

// There the run's carriage leaves the landing before it has passed the riser.
TEST(SupportsMeet, WhereALandingTurnsInwardsAtTheRun) {
  expectMirrored({0, 1}, [](SupportMeetings& stairs, int sense) {
    stairs.useCarriages();
    stairs.useLeaningRisers();
    const XYZ ahead(0.6, 0.8 * sense, 0), across(-0.8 * sense, 0.6, 0);
    const XYZ outer = XYZ(9, -1.5 * sense, 0) + ahead * 4, inner = outer + across * (3 * sense);
    const StairsRun& lower = stairs.addRun({}, {9, 0, 0});
    const XYZ start = atHeight((outer + inner) / 2, lower.getTopElevation());
    stairs.addRun(start, start + ahead * 9);
    stairs.addLanding(closedPolyline({{9, 1.5 * sense, 0}, {9, -1.5 * sense, 0}, outer, inner}),
                      lower.getRelativeTopElevation());
  });
}

// There is room for its support only before the riser, where the run's has gone on.
TEST(SupportsMeet, WhereALandingTurnsInwardsByAShortEdge) {
  const struct {
    double degrees, length, offset, aside;
  } cases[] = {{26, 0.12, 0, 0}, {24, 0.13, 0.5, 0}, {36, 0.16, 0.5, 0.7}, {54, 0.08, 0.5, 0.7}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.degrees << " degrees, " << c.length << " long, set in by " << c.offset
                                    << ", aside " << c.aside);
    expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) {
      stairs.useCarriages();
      stairs.useLeaningRisers();
      stairs.setSupportWidth(0.1);
      stairs.edit([&] {
        stairs.type().setLeftSupportLateralOffset(c.offset), stairs.type().setRightSupportLateralOffset(c.offset);
      });
      const double angle = c.degrees * pi / 180;
      const XYZ corner(9 + c.length * std::cos(angle), (1.5 - c.length * std::sin(angle)) * sense, 0);
      const StairsRun& lower = stairs.addRun({}, {9, 0, 0});
      stairs.addRun({13, c.aside * sense, lower.getTopElevation()}, {18, c.aside * sense, lower.getTopElevation()});
      stairs.addLanding(closedPolyline({{9, -1.5 * sense, 0},
                                        {13, (c.aside - 1.5) * sense, 0},
                                        {13, (c.aside + 1.5) * sense, 0},
                                        corner,
                                        {9, 1.5 * sense, 0}}),
                        lower.getRelativeTopElevation());
    });
  }
}

TEST(SupportsMeet, BesideAWellWithoutRoomForBoth) {
  for (const double well : {0.16, 0.3}) {
    SCOPED_TRACE(well);
    expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) {
      const double y = sense * (3 + well);
      stairs.addRun({}, {9, 0, 0});
      stairs.addRun({9, y, 5}, {0, y, 5});
      stairs.addLanding(closedPolyline({{9, std::min(0., y) - 1.5, 0},
                                        {12, std::min(0., y) - 1.5, 0},
                                        {12, std::max(0., y) + 1.5, 0},
                                        {9, std::max(0., y) + 1.5, 0}}),
                        5);
    });
  }
}

// There they share the narrow well.
TEST(SupportsMeet, AtASharpCornerFromWhichOneEndsApart) {
  for (const double apart : {0.05, 0.2})
    expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) { stairs.addTurn(sense * 2.85, apart, 0); });
}

// At the sharp corner their ends would else run far into the landing.
TEST(SupportsMeet, BesideAWellThatNarrowsTowardsItsLanding) {
  for (const double wider : {0.2, 0.5, 0.9}) {
    SCOPED_TRACE(wider);
    expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) {
      const auto addFlight = [&](bool isUpper) {
        const auto at = [&](double x, double y) { return XYZ(x, isUpper ? sense * (3.3 - y) : sense * y, 0); };
        const auto inner = [&](double x) { return 1.5 - wider * (7 - x) / 7; };
        RunSketch sketch;
        sketch.boundaries = polyline({at(0, inner(0)), at(7, 1.5)});
        sketch.boundaries.append(makeOwner<GLine>(at(0, -1.5), at(7, -1.5)));
        for (int x = 0; x < 8; ++x) sketch.risers.append(makeOwner<GLine>(at(x, inner(x)), at(x, -1.5)));
        sketch.path = polyline({at(0, -0.5), at(7, -0.5)});
        if (isUpper)
          for (CurveLoop* loop : {&sketch.boundaries, &sketch.path})
            for (int i = 0; i < loop->numCurves(); ++i) loop->getCurve(i)->flip();
        return stairs.addSketched(sketch, isUpper ? 4 : 0).getId();
      };
      addFlight(false);
      stairs.addLanding(
          closedPolyline({{7, sense * -1.5, 0}, {10, sense * -1.5, 0}, {10, sense * 4.8, 0}, {7, sense * 4.8, 0}}), 4);
      addFlight(true);
      for (const StairsSupport* support : supportsOf(*stairs.stairs))
        if (support->getSideIdxFromUserPerspective() == (sense < 0) && !support->getIsShort())
          EXPECT_LT(support->getGeometry()->computeBBox()->getMax().x, 7.3);
    });
  }
}

// The landing's own support runs beside one of the flights. A well of 0.2 is as wide as a stringer.
TEST(SupportsMeet, BesideAWellWhereOneFlightIsLonger) {
  for (const double well : {0.2, 0.22, 0.38})
    for (const double longer : {1.5, -1.})
      for (const bool beginsWithRiser : {true, false}) {
        SCOPED_TRACE(testing::Message() << "well " << well << ", " << longer << " longer, riser " << beginsWithRiser);
        expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) {
          const double y = sense * (3 + well);
          const StairsRun& lower = stairs.addRun({}, {9, 0, 0});
          StairsRun& upper = stairs.addRun({9 + longer, y, 5}, {longer, y, 5});
          stairs.edit([&] { upper.setBeginWithRiser(beginsWithRiser); });
          stairs.edit([&] { StairsLanding::createAutomaticLanding(&stairs.document, lower.getId(), upper.getId()); });
          EXPECT_EQ(countLinesOnSmoothFaces(*stairs.stairs), 0);
        });
      }
}

// While the landing comes, its supports have no paths yet.
TEST(SupportsMeet, BesideAWellUnderANewLanding) {
  SupportMeetings stairs;
  const StairsRun& lower = stairs.addRun({}, {9, 0, 0});
  const StairsRun& upper = stairs.addRun({8, 3.22, 5}, {-1, 3.22, 5});
  stairs.edit([&] { StairsLanding::createAutomaticLanding(&stairs.document, lower.getId(), upper.getId()); });
  stairs.addLanding(closedPolyline({{-1, 1.72, 0}, {-1, 4.72, 0}, {-2, 4.72, 0}, {-2, 1.72, 0}}),
                    upper.getRelativeTopElevation());
  EXPECT_NEAR(UnitedSupports(*stairs.stairs).overlap, 0, 1e-6);
}

TEST(SupportsMeet, RoundOnesAtACorner) {
  expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) {
    stairs.useTubes(0.15);
    stairs.addTurn(sense * pi / 2, 1, 1);
  });
}

TEST(SupportsMeet, BetweenTheSidesOfAWinder) {
  for (const int numLegs : {2, 3}) {
    SCOPED_TRACE(numLegs);
    expectMirrored({2}, [&](SupportMeetings& stairs, int sense) {
      stairs.useMiddleSupport();
      stairs.addWinder(14, numLegs, sense > 0);
    });
  }
}

// Its inner risers crowd together in the middle of the second leg, and one stands just at the corner before.
TEST(SupportsMeet, OnAWinderToOnePoint) {
  for (const bool areCarriages : {false, true}) {
    SCOPED_TRACE(areCarriages);
    expectMirrored({0, 1, 2}, [&](SupportMeetings& stairs, int sense) {
      stairs.edit([&] {
        stairs.type().setMinRunWidth(3.08);
        stairs.type().setMinTreadDepth(0.8);
        stairs.stairs->setActualTreadDepth(0.8);
      });
      if (areCarriages) stairs.useCarriages();
      stairs.useMiddleSupport();
      stairs.addWinder(14, 3, sense > 0, StairsWinderStyle::SinglePoint);
    });
  }
}

TEST(SupportsMeet, WhereALevelOneBendsAway) {
  SupportMeetings stairs;
  stairs.useCarriages();
  stairs.addRun({}, {9, 0, 0});
  stairs.addRun({9, 4, 5}, {0, 4, 5});
  CurveLoop outline = polyline({{9, 5.5, 0}, {9, -1.5, 0}});
  outline.append(makeOwner<GArc>(XYZ(9, 2, 0), 3.5, XYZ(0, -1, 0), XYZ(1, 0, 0), 0, pi));
  outline.setIsOpen(false);
  stairs.addLanding(outline, 5);
  const UnitedSupports outer(*stairs.stairs, 1);
  EXPECT_EQ(outer.pieces, 1);
  EXPECT_NEAR(outer.overlap, 0, 1e-6);
}

// Such a landing ends right at the riser, and of its step the carriages of the flight have a part too.
TEST(SupportsMeet, WhereTheSideOfAFlightGoesOnBehindACastLanding) {
  SupportMeetings stairs;
  stairs.useCarriages();
  const double height = stairs.addRun({}, {3, 0, 0}).getTopElevation();
  RunSketch sketch{.path = polyline({{6, 0, 0}, {12, 0, 0}})};
  for (const double y : {1.5, -1.5})
    for (const double x : {6, 9}) sketch.boundaries.append(makeOwner<GLine>(XYZ(x, y, 0), XYZ(x + 3, y, 0)));
  for (const double x : {6., 6.7, 7.9, 9., 10., 11., 12.})
    sketch.risers.append(makeOwner<GLine>(XYZ(x, 1.5, 0), XYZ(x, -1.5, 0)));
  stairs.addSketched(sketch, height);
  stairs.addLanding(closedPolyline({{3, -1.5, 0}, {6, -1.5, 0}, {6, 1.5, 0}, {3, 1.5, 0}}), height);
  stairs.edit(
      [&] { stairs.document.get<StairsLandingType>(stairs.type().getLandingTypeId())->setHasMonolithicSupport(true); });
  EXPECT_EQ(supportsOf(*stairs.stairs).size(), 8u);
  for (const StairsSupport* support : supportsOf(*stairs.stairs)) EXPECT_EQ(support->getGeometry()->numSolids(), 1);
}

// A sixteenth of an inch is no distance between components.
TEST(SupportsMeet, AcrossAHair) {
  for (const double hair : {0.004, 3e-5})
    for (const bool areCarriages : {false, true})
      for (const double flare : {0., 0.8, 2.}) {
        SCOPED_TRACE(testing::Message() << hair << (areCarriages ? ", carriages" : "") << ", widening by " << flare);
        SupportMeetings stairs;
        if (areCarriages) stairs.useCarriages();
        const StairsRun& run = stairs.addRun({}, {3, 0, 0});
        const double start = 3 + hair, wide = 1.5 + flare, z = run.getTopElevation();
        stairs.addRun({6, 0, z}, {9, 0, z});
        stairs.addLanding(closedPolyline({{start, -1.5, 0},
                                          {4.5, -wide, 0},
                                          {6 - hair, -1.5, 0},
                                          {6 - hair, 1.5, 0},
                                          {4.5, wide, 0},
                                          {start, 1.5, 0}}),
                          z);
        EXPECT_EQ(supportsOf(*stairs.stairs).size(), 8u);
        for (const int side : {0, 1}) {
          const UnitedSupports all(*stairs.stairs, side);
          EXPECT_EQ(all.pieces, 1);
          EXPECT_NEAR(all.overlap, 0, 1e-6);
        }
      }
}

// The landing's inner path runs the other way than those of the flights.
TEST(SupportsMeet, WhereAHelixGoesOnInARoundLanding) {
  for (const bool areCarriages : {false, true})
    for (const double radius : {2.5, 4.}) {
      SCOPED_TRACE(testing::Message() << "carriages " << areCarriages << ", radius " << radius);
      expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) {
        if (areCarriages) stairs.useCarriages();
        const double turn = 8 / radius;
        StairsRun &lower = stairs.addSpiral(radius, sense * turn), *upper = nullptr;
        stairs.edit([&] {
          const double start = sense * (turn + 1);
          upper =
              StairsRun::createSpiralRun(&stairs.document, stairs.stairs->getId(), {0, 0, lower.getTopElevation()},
                                         radius, start, turn, sense < 0, StairsRunLocationPathJustification::Center);
        });
        stairs.edit([&] { StairsLanding::createAutomaticLanding(&stairs.document, lower.getId(), upper->getId()); });
      });
    }
}

// Its carriages begin a little above those of the landing.
TEST(SupportsMeet, WhereAFlightWindsUpFromALevelLanding) {
  for (const double radius : {3., 5., 6., 7., 8.}) {
    SCOPED_TRACE(radius);
    SupportMeetings stairs;
    stairs.useCarriages();
    StairsRun &lower = stairs.addRun({}, {5, 0, 0}), *upper = nullptr;
    stairs.edit([&] {
      upper =
          StairsRun::createSpiralRun(&stairs.document, stairs.stairs->getId(), {8, radius, lower.getTopElevation()},
                                     radius, -pi / 2, 6 / radius, false, StairsRunLocationPathJustification::Center);
    });
    stairs.edit([&] { StairsLanding::createAutomaticLanding(&stairs.document, lower.getId(), upper->getId()); });
    for (const int side : {0, 1}) {
      const UnitedSupports carriage(*stairs.stairs, side);
      EXPECT_EQ(carriage.pieces, 1) << side;
      EXPECT_NEAR(carriage.overlap, 0, 1e-5) << side;
    }
  }
}

// The inner support comes back to the other flight before it has climbed over it.
TEST(SupportsMeet, WhereAFlightWindsUpInANarrowCircle) {
  for (const double innerRadius : {0.26, 0.35, 0.6}) {
    SCOPED_TRACE(innerRadius);
    expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) {
      stairs.setSupportWidth(0.25);
      stairs.addNarrowSpiral(innerRadius, sense);
    });
  }
}

// The support of the landing's edge between them lies beside the circle, and that of the first flight in it.
TEST(SupportsMeet, WhereAFlightWindsUpBehindAShortEdge) {
  for (const double aside : {0., 0.02}) {
    SCOPED_TRACE(aside);
    expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) {
      stairs.setSupportWidth(0.1);
      stairs.addNarrowSpiral(0.25, sense, 0.04, aside, 1);
    });
  }
}

// Then the end of the support that it passes does not reach its outer side.
TEST(SupportsMeet, WithoutAFinWhereAFlightWindsUpAHairFartherOn) {
  const auto findBottom = [](double hair) {
    SupportMeetings stairs;
    stairs.setSupportWidth(0.25);
    const StairsRun& upper = stairs.addNarrowSpiral(0.4, 1, hair);
    const auto* inner = stairs.document.get<StairsSupport>(upper.getSupportsOfSide(0).front());
    EXPECT_EQ(inner->getGeometry()->numSolids(), 1);
    return inner->getGeometry()->computeBBox()->getMin().z;
  };
  for (const double hair : {1.3e-4, 1e-3, 4e-3, -1.3e-4, -4e-3})
    EXPECT_NEAR(findBottom(hair), findBottom(0), 1e-3) << hair;
}

// The round side lies as far behind the end of the other flight as before it.
TEST(SupportsMeet, WhereAFlightEndsBesideTheCentreOfTheNext) {
  for (const double hair : {0., 1e-4, 4e-3, -1e-4}) {
    SCOPED_TRACE(hair);
    expectMirrored({0, 1},
                   [&](SupportMeetings& stairs, int sense) { stairs.addNarrowSpiral(0.4, sense, 0.4 + hair, 0.1); });
  }
}

// The other flight has not come there yet, and one side of its support is a tangent of the inner side of the next.
TEST(SupportsMeet, WhereAFlightEndsBeforeTheCoreThatItTouches) {
  for (const double hair : {0., 1e-4, -1e-4}) {
    SCOPED_TRACE(hair);
    for (const double before : {0.3, 1.})
      expectMirrored(
          {0, 1}, [&](SupportMeetings& stairs, int sense) { stairs.addNarrowSpiral(0.4, sense, before, 0.2 + hair); });
  }
}

// The next flight turns back over the core, whose inner side its support passes by.
TEST(SupportsMeet, WhereANarrowSpiralEndsUnderTheNextFlight) {
  const struct {
    double angle, along, beyond;
  } cases[] = {{1, 0.1, 0}, {1, 0.1, 0.1}, {2, 0, 0.02}, {2, 0.12, 0.12}, {3, 0, 0.02}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.angle << ", edges " << c.along << " and " << c.beyond);
    expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) {
      const auto [lower, upper] = stairs.addFlightOverCore(0.25, sense * c.angle, c.along, c.beyond);
      const auto innerOf = [&](const StairsRun* run) {
        return stairs.document.get<StairsSupport>(run->getSupportsOfSide(sense < 0).front());
      };
      EXPECT_LT(innerOf(lower)->getGeometry()->computeBBox()->getMax().z,
                innerOf(upper)->getSupportPathCurve()->getEnd(0).z + 1e-3);
    });
  }
}

// Under its last tread the carriage of a spiral lies lower than all that is under the landing.
TEST(SupportsMeet, WhereTheCarriageOfASpiralClimbsOnUnderALanding) {
  const struct {
    double innerRadius, along, offset;
  } cases[] = {{0.4, 0, 0}, {0.8, 0, 0.3}, {1.5, 0, 0}, {1.5, 0.4, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.innerRadius << ", edge " << c.along << ", set in by " << c.offset);
    expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) {
      stairs.useCarriages();
      stairs.setLateralOffset(c.offset);
      stairs.addFlightOverCore(c.innerRadius, sense * 2., c.along, 0);
      for (const StairsSupport* support : supportsOf(*stairs.stairs))
        if (!support->getIsShort()) EXPECT_EQ(support->getGeometry()->numSolids(), 1);
    });
  }
}

// The landing's carriage across the way lies behind the first riser, where the spiral would wind past it.
TEST(SupportsMeet, WhereANarrowSpiralBeginsBesideTheWayOfItsLanding) {
  const struct { double innerRadius, offset, aside; } cases[] = {{0.33, 0.47, 0.47}, {0.68, 0.3, 0.25}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.innerRadius);
    expectMirrored({0, 1}, [&](SupportMeetings& stairs, int sense) {
      stairs.useCarriages();
      stairs.setLateralOffset(c.offset);
      const StairsRun &lower = stairs.addRun({}, {5, 0, 0}), *upper = nullptr;
      stairs.edit([&] {
        upper = StairsRun::createSpiralRun(&stairs.document, stairs.stairs->getId(),
                                           {8.5, sense * (1.5 - c.aside + c.innerRadius), lower.getTopElevation()},
                                           c.innerRadius + 1.5, sense * -pi / 2, 3, sense < 0,
                                           StairsRunLocationPathJustification::Center);
      });
      stairs.edit([&] { StairsLanding::createAutomaticLanding(&stairs.document, lower.getId(), upper->getId()); });
    });
  }
}

// Their supports are as long as if both flights lay on one circle.
TEST(SupportsMeet, WhereTheSecondSpiralWasDrawnAHairBesideTheCircle) {
  const auto volumeWhenMovedBy = [](const XYZ& hair, double wider) {
    SupportMeetings stairs;
    StairsRun &lower = stairs.addSpiral(5, 1.8), *upper = nullptr;
    stairs.edit([&] {
      upper = StairsRun::createSpiralRun(&stairs.document, stairs.stairs->getId(),
                                         XYZ(0, 0, lower.getTopElevation()) + hair, 5 + wider, 2.4, 1.8, false,
                                         StairsRunLocationPathJustification::Center);
    });
    stairs.edit([&] { StairsLanding::createAutomaticLanding(&stairs.document, lower.getId(), upper->getId()); });
    const UnitedSupports left(*stairs.stairs, 0), right(*stairs.stairs, 1);
    EXPECT_EQ(left.pieces + right.pieces, 2);
    return left.volume + right.volume;
  };
  const double exact = volumeWhenMovedBy({}, 0);
  EXPECT_NEAR(volumeWhenMovedBy({2e-5, -1e-5, 0}, 0), exact, 1e-3);
  EXPECT_NEAR(volumeWhenMovedBy({}, -3e-5), exact, 1e-3);
}

// In rounded points the steps of the two flights have no sound union before that of the landing joins them.
TEST(SupportsMeet, UnderFlightsThatShareAPoint) {
  for (const double turn : {0., 2., 6.2}) {
    SCOPED_TRACE(turn);
    SupportMeetings stairs;
    stairs.useCarriages();
    stairs.edit([&] {
      stairs.type().setLeftSupportLateralOffset(0.3280839895);
      stairs.type().setRightSupportStyle(StairsSupportStyle::None);
      stairs.type().setMaxRiserHeight(10.66272966 / 20 * (1 + 1e-9));
      stairs.type().setMinTreadDepth(0.984);
      stairs.stairs->setActualTreadDepth(0.9842519685);
      auto& runType = *stairs.document.get<StairsRunType>(stairs.type().getRunTypeId());
      runType.setNosingLength(0);
      runType.setTreadThickness(0.1640419948);
      runType.setHasRiser(false);
      for (StairsSupportType* support : stairs.document.all<StairsSupportType>()) {
        support->setWidth(0.2368510243);
        support->setTotalDepth(0.8579774);
      }
    });
    Trf place;
    place.setToRotation(zAxis, turn);
    const auto draw = [&](double x, double y, double z) {
      constexpr double grid = 1e-5 / 0.3048;
      const XYZ point = place.transformPoint({x, y, 0}) + XYZ(-1.476377953, 90.7152231, 0);
      return XYZ(std::round(point.x / grid) * grid, std::round(point.y / grid) * grid, z);
    };
    StairsRun& lower = stairs.addRun(draw(0, 0, 0), draw(4.921259843, 0, 0));
    const double top = lower.getTopElevation();
    StairsRun& upper = stairs.addRun(draw(6.667100171, 2.811538573, top), draw(6.667100171, 7.732798416, top));
    stairs.edit([&] { lower.setActualRunWidth(5.623077145), upper.setActualRunWidth(3.491680657); });
    stairs.edit([&] { StairsLanding::createAutomaticLanding(&stairs.document, lower.getId(), upper.getId()); });
    EXPECT_NEAR(volumeOf(*supportsOf(*stairs.stairs).front()), 0.7427, 1e-3);
  }
}

// The supports of the winder ask it for its edges before it has any.
TEST(SupportsMeet, WithoutAWordAtANewLanding) {
  SupportMeetings stairs;
  const StairsRun& winder = stairs.addWinder(12, 2, true);
  const StairsRun& upper = stairs.addRunAfter(winder, 3, 3);
  takeWarnings();
  stairs.edit([&] { StairsLanding::createAutomaticLanding(&stairs.document, winder.getId(), upper.getId()); });
  EXPECT_EQ(testing::PrintToString(takeWarnings()), "{}");
}

// Its neighbours leave no room for the support of a short edge.
TEST(SupportsMeet, WithoutAWordAtAShortEdge) {
  SupportMeetings stairs;
  stairs.useCarriages();
  takeWarnings();
  stairs.addTurn(0.7, 0.06, 0.05);
  EXPECT_EQ(testing::PrintToString(takeWarnings()), "{}");
}

// Dragging the free end of a run turns it by a hair more than a drawing allows.
TEST(SupportsMeet, NoneClosesTheWayToARunThatWasTurned) {
  for (const double angle : {0.001, 0.02, -0.2}) {
    SCOPED_TRACE(angle);
    SupportMeetings stairs;
    const XYZ start = XYZ(5, 0, 0) - XYZ(std::cos(angle), std::sin(angle), 0) * 5;
    stairs.addRun(start, {5, 0, 0});
    stairs.addRun({9, 0, 3}, {14, 0, 3});
    stairs.addLanding(closedPolyline({{5, -1.5, 0}, {9, -1.5, 0}, {9, 1.5, 0}, {5, 1.5, 0}}), 3);
    EXPECT_EQ(supportsOf(*stairs.stairs).size(), 6u);
  }
}

// With narrower flights the landing has edges where it had only risers before.
TEST(SupportsMeet, AgainWhenAFlightIsAsWideAsBefore) {
  for (const bool areCarriages : {false, true})
    for (const double turn : {1.5, -1.5}) {
      SCOPED_TRACE(testing::Message() << "carriages " << areCarriages << ", turn " << turn);
      SupportMeetings stairs;
      if (areCarriages) stairs.useCarriages();
      std::vector<StairsRun*> runs{&stairs.addRun({}, {9, 0, 0}), &stairs.addRun({10.5, turn, 5}, {10.5, turn * 7, 5})};
      stairs.addLanding(closedPolyline({{9, -1.5, 0}, {12, -1.5, 0}, {12, 1.5, 0}, {9, 1.5, 0}}), 5);
      const auto describeSupports = [&] {
        std::ostringstream text;
        for (const StairsSupport* support : supportsOf(*stairs.stairs))
          text << support->getId().asInteger64() << ": " << volumeOf(*support) << "\n";
        return text.str();
      };
      const std::string before = describeSupports();
      for (const std::vector<StairsRun*>& changed : {std::vector{runs[0]}, std::vector{runs[1]}, runs}) {
        for (const double width : {2.6, 3.})
          stairs.edit([&] {
            for (StairsRun* run : changed) run->setActualRunWidth(width);
          });
        EXPECT_EQ(describeSupports(), before);
      }
    }
}
