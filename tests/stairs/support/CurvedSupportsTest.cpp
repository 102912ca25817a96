#include "Orbisk/Relations.h"
#include "Sorvik/FamilySymbol.h"
#include "Supports.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/MoveElements.h"
#include "curves/CurveArrays.h"
#include "fixtures/ShapedRuns.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "layout/SketchedStairsCurveData.h"
#include "railing/host/VerticalRay.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/run/sketched/StairsSketchedRunCell.h"
#include "stairs/run/winder/StairsWinderRunCell.h"

namespace {
class CurvedSupports : public ShapedRunsTest {
 protected:
  StairsSupport& supportOf(const StairsRun& run, int side) {
    return *document.get<StairsSupport>(run.getSupportsOfSide(side).front());
  }
  void useCarriages(bool left, bool right, bool inTheMiddle) {
    const auto styleOf = [](bool wanted) { return wanted ? StairsSupportStyle::Carriage : StairsSupportStyle::None; };
    edit([&] {
      type().setLeftSupportStyle(styleOf(left));
      type().setRightSupportStyle(styleOf(right));
      type().setHasIntermediateSupport(inTheMiddle);
      if (inTheMiddle) type().setNumberOfIntermediateSupports(1);
    });
  }
  // Lowest and highest at a point in plan; the other way round where there is none.
  std::array<double, 2> extentOfLeftStringer(const StairsRun& run, const XYZ& place) const {
    double low = HUGE_VAL, high = -HUGE_VAL;
    for (const ElementId id : run.getSupportsOfSide(0)) {
      const Geometry& stringer = *document.get<StairsSupport>(id)->getGeometry();
      if (const auto above = castVerticalRay(stringer, atHeight(place, 99), false))
        high = std::max(high, above->elevation);
      if (const auto below = castVerticalRay(stringer, atHeight(place, -99), true))
        low = std::min(low, below->elevation);
    }
    return {low, high};
  }
  // Each has one body. By user's side, 2 for the middle.
  std::vector<double> volumesOfBeams(const StairsRun& run, int side) {
    std::vector<double> volumes;
    for (const ElementId id : run.getSupportsOfSide(side)) {
      const auto& support = *document.get<StairsSupport>(id);
      volumes.push_back(volumeOf(support));
      if (!support.getIsShort()) EXPECT_EQ(support.getGeometry()->numSolids(), 1) << side << " " << volumes.size();
    }
    return volumes;
  }
  // Along +X, 3 wide, with three lines of one length on each side, the left ones first, and risers at these places.
  const StairsRun& addSketchedOf(double line, const std::vector<double>& risers,
                                 const std::array<SketchedCurveSlopeOption::Enum, 6>& slopes, double firstHeight = 0) {
    CurveLoop sides, steps;
    for (const double y : {1.5, -1.5})
      for (const int i : {0, 1, 2}) sides.append(makeOwner<GLine>(XYZ(i * line, y, 0), XYZ((i + 1) * line, y, 0)));
    for (const double x : risers) steps.append(makeOwner<GLine>(XYZ(x, 1.5, 0), XYZ(x, -1.5, 0)));
    const GLine path({0, 0, 0}, {3 * line, 0, 0});
    std::vector<SketchedStairsCurveData> data;
    for (int i = 0; i < 6; ++i) data.emplace_back(sides.getCurve(i), i == 0 ? firstHeight : 0, slopes[i]);
    StairsRun::CurveDataArr boundaries;
    for (const auto& item : data) boundaries.append(&item);
    const StairsRun* run = nullptr;
    edit([&] {
      run = StairsRun::createSketchedRunWithSlopeData(&document, stairs->getId(), 0, boundaries,
                                                      pointersTo(steps.getCurveArray()), {&path});
    });
    return *run;
  }
};
}  // namespace

TEST_F(CurvedSupports, AHelixKeepsTheDepthOfItsSection) {
  StairsRun& run = addSpiral(4, -pi / 2);
  edit([&] { run.setExtendBelowRiserBase(-3); });
  for (const int side : {0, 1}) {
    const StairsSupport& stringer = supportOf(run, side);
    const auto& helix = *as<GCylindricalHelix>(stringer.getSupportPathCurve());
    const double middle = helix.getRadius() + (side ? -0.1 : 0.1);
    EXPECT_NEAR(helix.getRadius(), side ? 2.5 : 5.5, 1e-9);
    EXPECT_NEAR(volumeOf(stringer), 0.2 * helix.approxLength() * middle / helix.getRadius(), 1e-4);
  }
  auto& section = *document.get<StairsSupportType>(type().getRightSideSupportTypeId());
  EXPECT_EQ(refusalOf([&] { section.setWidth(2.6); }), AscendraFailures::StairsStringerCannotBeCreated);
}

// The short one is cut in one piece, the long one step by step.
TEST_F(CurvedSupports, ACarriageOfTwoTurnsHasTheStepsOfAShortOne) {
  edit([&] {
    type().setLeftSupportStyle(StairsSupportStyle::None);
    type().setRightSupportStyle(StairsSupportStyle::Carriage);
  });
  const auto spiralOf = [&](int numTreads) -> const StairsRun& {
    return addSpiral(4, numTreads * 2 * std::asin(0.125));
  };
  const auto volumeWithLanding = [&](const StairsRun& run) {
    const StairsRun& upper = addRunAfter(run, 3, 2);
    edit([&] { StairsLanding::createAutomaticLanding(&document, run.getId(), upper.getId()); });
    return volumeOf(supportOf(run, 1));
  };
  const StairsRun &ofThree = spiralOf(3), &ofFour = spiralOf(4), &ofFifty = spiralOf(50);
  const double step = volumeOf(supportOf(ofFour, 1)) - volumeOf(supportOf(ofThree, 1));
  EXPECT_NEAR(volumeWithLanding(ofFifty), volumeWithLanding(ofThree) + 47 * step, 2e-3);
  EXPECT_EQ(supportOf(ofFifty, 1).getGeometry()->numSolids(), 1);
}

TEST_F(CurvedSupports, AHelixGoesStraightOnToTheLanding) {
  const StairsRun& spiral = addSpiral(4, pi / 2);
  const double alone = volumeOf(supportOf(spiral, 1));
  const StairsRun& straight = addRunAfter(spiral, 3, 3);
  for (const double aside : {0., 1e-5}) {  // as in a drawing
    SCOPED_TRACE(aside);
    edit([&] {
      for (const StairsLanding* landing : document.all<StairsLanding>())
        document.deleteElementAndChildren(landing->getId());
      transformElements(document, {straight.getId()}, {.origin = {aside, aside, 0}});
    });
    edit([&] { StairsLanding::createAutomaticLanding(&document, spiral.getId(), straight.getId()); });

    const StairsSupport& outer = supportOf(spiral, 1);
    const SupportCurveEnd top = outer.getPathEnd(1);
    const double level = outer.getNonShortJoinedSupportAtEnd(1).support->getSupportPathCurve()->getEnd(0).z;
    const double slope = std::asin(top.tangent().z), link = (level - top.point().z) / std::sin(slope);
    EXPECT_EQ(outer.getGeometry()->numSolids(), 1);
    EXPECT_NEAR(outer.getGeometry()->computeBBox()->getMax().z, level, 1e-6);
    EXPECT_NEAR(volumeOf(outer) - alone, 0.2 * (link + (std::tan(slope) - std::tan(slope / 2)) / 2), 1e-4);
  }
}

// Three treads, a deep one, and three more. On the left only the deep one slopes, on the right all do.
TEST_F(CurvedSupports, SlopedLinesOfASketchClimbEvenlyBetweenTheirNeighbours) {
  using enum SketchedCurveSlopeOption::Enum;
  const StairsRun& run = addSketchedOf(3, {0, 1, 2, 3, 6, 7, 8, 9}, {Auto, Sloped, Auto, Sloped, Sloped, Sloped});
  const auto pathOf = [&](int side) {
    CurveLoop path;
    for (const ElementId id : run.getSupportsOfSide(side))
      path.appendCopy(*document.get<StairsSupport>(id)->getSupportPathCurve());
    return show(path);
  };
  EXPECT_EQ(pathOf(0), "(0,1.5,0.5535)-(3,1.5,2.0535)-(6,1.5,2.5535)-(9,1.5,4.0535)");
  EXPECT_EQ(pathOf(1), "(0,-1.5,0.5535)-(3,-1.5,1.7627)-(6,-1.5,2.8442)-(9,-1.5,4.0535)");
  const UnitedSupports stringers(*stairs);
  EXPECT_EQ(stringers.pieces, 2);
  EXPECT_NEAR(stringers.overlap, 0, 1e-9);
}

TEST_F(CurvedSupports, HelicesAndTheArcsOfARoundLandingMeetAtItsHeight) {
  const double flight = 8 * std::asin(0.125);
  const StairsRun& lower = addSpiral(4, flight);
  edit([&] {
    const StairsRun* upper = StairsRun::createSpiralRun(&document, stairs->getId(), zAxis * lower.getTopElevation(), 4,
                                                        flight + 1, flight, false, Justification::Center);
    StairsLanding::createAutomaticLanding(&document, lower.getId(), upper->getId());
  });
  for (const StairsSupport* support : supportsOf(*stairs))
    for (const int end : {0, 1}) {
      const JoinedSupport joined = support->getNonShortJoinedSupportAtEnd(end);
      ASSERT_TRUE(joined || !support->isLandingSupport());
      if (!joined) continue;
      const auto middleOfEnd = [](const StairsSupport& of, int at) {
        return of.getBoundaryCurveLoop3d(at ? SupportBoundary::End : SupportBoundary::Front)
            ->first()
            ->evaluate(0.5, true);
      };
      EXPECT_LT(vecDist(middleOfEnd(*support, end), middleOfEnd(*joined.support, joined.end)), 0.01);
    }
  EXPECT_NEAR(UnitedSupports(*stairs).overlap, 0, 0.01);
}

TEST_F(CurvedSupports, AHelixHasItsOutlineWhereItTurnsIntoTheArcOfALanding) {
  const StairsRun& run = addSpiral(10, 0.8);
  const auto [inner, outer] = run.getEndRiser2D()->getEnds();
  const XYZ across = asUnitOrZero(outer - inner), ahead = vecCross(zAxis, across) * (across.x > 0 ? 1 : -1);
  const auto bulge = [&](const XYZ& from, const XYZ& to, const XYZ& aside) {
    return GArc::create3PntArc(from, (from + to) / 2 + aside, to);
  };
  CurveLoop outline;
  outline.append(makeOwner<GLine>(inner, outer));
  outline.append(bulge(outer, outer + ahead * 4, across));
  outline.append(makeOwner<GLine>(outer + ahead * 4, inner + ahead * 4));
  outline.append(bulge(inner + ahead * 4, inner, -across));
  outline.updateOpenStatus();
  edit([&] {
    StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, run.getRelativeTopElevation());
  });
  for (const int side : {0, 1}) {
    const StairsSupport& stringer = supportOf(run, side);
    ASSERT_TRUE(stringer.getNonShortJoinedSupportAtEnd(1)) << side;
    Outline drawn;
    for (const auto edge : {SupportBoundary::Left, SupportBoundary::Right})
      for (const int end : {0, 1}) drawn.grow(stringer.getBoundaryCurveLoop3d(edge)->first()->getEnd(end));
    const Outline body = *stringer.getGeometry()->computeBBox();
    EXPECT_NEAR(drawn.getMax().y, body.getMax().y, 0.01) << side;
  }
}

// Of its body and of its outline. In a narrower well it passes the round side, or touches it but for a hair, and ends
// where its flight does.
TEST_F(CurvedSupports, AStringerEndsAtTheRoundSideOfTheNextOne) {
  const struct {
    double innerRadius, hair, left, right;
  } cases[] = {{0.5, 0, 4.8, 4.724}, {0.4, 0, 5, 5}, {0.4, -3e-5, 5, 5}, {0.4, 3e-5, 5, 5}, {0.3, 0, 5, 5}};
  const StairsRun& lower = addRun({}, {5, 0, 0});
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.innerRadius << " " << c.hair);
    edit([&] {
      const XYZ centre{5 - c.innerRadius, -1.5 + c.hair, lower.getTopElevation()};
      const StairsRun* upper = StairsRun::createSpiralRun(&document, stairs->getId(), centre, c.innerRadius + 1.5, 0, 3,
                                                          true, Justification::Center);
      StairsLanding::createAutomaticLanding(&document, lower.getId(), upper->getId());
    });
    const StairsSupport& stringer = supportOf(lower, 1);
    const auto endOf = [&](int side) { return stringer.getBoundaryCurveLoop3d(side)->last()->getEnd(1).x; };
    EXPECT_NEAR(endOf(SupportBoundary::Left), c.left, 0.001);
    EXPECT_NEAR(endOf(SupportBoundary::Right), c.right, 0.02);
    EXPECT_NEAR(stringer.getGeometry()->computeBBox()->getMax().x, endOf(SupportBoundary::Left), 1e-6);
    edit([&] {
      document.deleteElementAndChildren(document.all<StairsLanding>().back()->getId());
      document.deleteElementAndChildren(document.all<StairsRun>().back()->getId());
    });
  }
}

TEST_F(CurvedSupports, ACarriageThatIsSetInFromASwellingSideReachesThatOfTheLanding) {
  useCarriages(true, true, false);
  edit([&] {
    type().setLeftSupportLateralOffset(0.4);
    type().setRightSupportLateralOffset(0.4);
  });
  for (const double swell : {-0.6, 0.3, 0.6, 0.9}) {
    SCOPED_TRACE(swell);
    RunSketch sketch{.path = polyline({{0, 0, 0}, {8, 0, 0}})};
    for (const double side : {1.5, -1.5})
      sketch.boundaries.append(
          GArc::create3PntArc({0, side, 0}, {4, std::copysign(1.5 + swell, side), 0}, {8, side, 0}));
    for (int i = 0; i <= 8; ++i) {
      const GLine across({i * 1., 3, 0}, {i * 1., -3, 0});
      const auto endOn = [&](int side) {
        return intersectCurvesNearPnt(*sketch.boundaries.getCurve(side), across, {i * 1., side ? -1.5 : 1.5, 0})->point;
      };
      sketch.risers.append(makeOwner<GLine>(endOn(0), endOn(1)));
    }
    const StairsRun& run = addSketched(sketch);
    edit([&] {
      const CurveLoop outline = closedPolyline({{8, 1.5, 0}, {8, -1.5, 0}, {11, -1.5, 0}, {11, 1.5, 0}});
      StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, run.getRelativeTopElevation());
    });
    for (const int side : {0, 1}) EXPECT_EQ(UnitedSupports(*stairs, side).pieces, 1) << side;
    edit([&] {
      document.deleteElementAndChildren(document.all<StairsLanding>()[0]->getId());
      document.deleteElementAndChildren(run.getId());
    });
  }
}

TEST_F(CurvedSupports, AWindersStringersShowTheirEdgesAtCornersOnly) {
  addWinder(12, 2, false);
  int corners = 0, kinks = 0;
  for (const StairsSupport* support : supportsOf(*stairs))
    for (const int end : {0, 1}) {
      const JoinedSupport joined = support->getNonShortJoinedSupportAtEnd(end);
      if (!joined) continue;
      const SupportCurveEnd at = support->getPathEnd(end);
      const bool isCorner =
          !vecsAreParallel(at.planDirection(), joined.support->getPathEnd(joined.end).planDirection());
      for (const Edge* edge : support->getGeometry()->getAllEdges())
        if (vecsAreParallel(edge->getEnd(1) - edge->getEnd(0), zAxis) &&
            vecLength2d(edge->getEnd(0) - at.point()) < 0.3) {
          EXPECT_EQ(edge->getVisibleType() == VisibleType::Shown, isCorner) << show(edge->getEnd(0));
          ++(isCorner ? corners : kinks);
        }
    }
  EXPECT_EQ(corners, 8);
  EXPECT_EQ(kinks, 8);
}

// The edge learns of the run only when the landing's risers are recognised.
TEST_F(CurvedSupports, TheEdgeOfASketchedLandingGetsItsSupportBackWhenItsRunGoes) {
  const StairsRun& lower = addRun({}, {3, 0, 0});
  const ElementId upper = addRunAfter(lower, 3, 3).getId();
  const CurveLoop outline = closedPolyline({{3, -1.5, 0}, {6, -1.5, 0}, {6, 1.5, 0}, {3, 1.5, 0}});
  edit([&] { StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, lower.getTopElevation()); });
  const auto onLanding = [&] { return std::ranges::count_if(supportsOf(*stairs), &StairsSupport::isLandingSupport); };
  EXPECT_EQ(onLanding(), 2);
  edit([&] { document.deleteElementAndChildren(upper); });
  EXPECT_EQ(onLanding(), 3);
}

TEST_F(CurvedSupports, ACornerOfAWinderGetsItsSupportBackWhenTheTreadsGetDeeper) {
  const StairsRun& run = addWinder(12, 2, true);
  const auto onTheRight = [&] { return run.getSupportsOfSide(1).size(); };
  const std::size_t all = onTheRight();
  const double treadDepth = stairs->getActualTreadDepth();
  edit([&] { stairs->setActualTreadDepth(0.8); });
  EXPECT_LT(onTheRight(), all);
  edit([&] { stairs->setActualTreadDepth(treadDepth); });
  EXPECT_EQ(onTheRight(), all);
}

TEST_F(CurvedSupports, ASpiralAndItsMirrorImageHaveTheSameCarriageInTheMiddle) {
  useCarriages(false, false, true);
  const std::vector<double> left = volumesOfBeams(addSpiral(2, pi / 2), 2),
                            right = volumesOfBeams(addSpiral(2, -pi / 2), 2);
  EXPECT_GT(left.at(0), 0.2);
  EXPECT_NEAR(right.at(0), left.at(0), 1e-3);
}

TEST_F(CurvedSupports, ACarriageStaysUnderTheTreadsBelowAnotherTurn) {
  useCarriages(false, true, false);
  const StairsRun& run = addSpiral(1.65, 8.5);
  const Geometry& carriage = *supportOf(run, 1).getGeometry();
  const std::vector<std::array<XYZ, 2>> risers = riserEndsOf(run);
  for (std::size_t i = 0; i < 8; ++i) {
    const auto [left, right] = risers[i + 1];
    const XYZ beforeRiser = right + asUnitOrZero(left - right) * 0.1 + asUnitOrZero(risers[i][1] - right) * 0.1;
    const double tread = run.getHeightAtRiserNew(static_cast<int>(i));
    const auto top = castVerticalRay(carriage, atHeight(beforeRiser, tread + 1.5), false);
    ASSERT_TRUE(top);
    EXPECT_LT(top->elevation, tread);
  }
}

// The backs of its risers lean over more than the tread below.
TEST_F(CurvedSupports, ACarriageAtANarrowWellIsOneBody) {
  useCarriages(false, true, false);
  edit([&] {
    auto& runType = *document.get<StairsRunType>(type().getRunTypeId());
    runType.setNosingLength(0.12);
    runType.setRiserIsSlanted(true);
    type().setRightSupportLateralOffset(0.2);
    auto& carriage = *document.get<StairsSupportType>(type().getRightSideSupportTypeId());
    carriage.setWidth(0.16);
    carriage.setTotalDepth(0.82);
  });
  StairsRun& run = addSpiral(3.5, -4);
  edit([&] { run.setActualRunWidthForAPI(6.3); });
  volumesOfBeams(run, 1);
}

// Its inner treads narrow towards the corners, and along fillets they are narrower still.
TEST_F(CurvedSupports, ACarriageOfAWinderIsOneBodyUnderAllItsTreads) {
  std::vector<double> inner[2];
  for (const bool turnsLeft : {false, true}) {
    useCarriages(turnsLeft, !turnsLeft, false);
    inner[turnsLeft] = volumesOfBeams(addWinder(19, 3, turnsLeft), !turnsLeft);
  }
  ASSERT_EQ(inner[0].size(), 5) << "the outer legs bend";
  for (std::size_t i = 0; i < 5; ++i) EXPECT_NEAR(inner[0][i], inner[1][i], 1e-3) << i;

  useCarriages(true, false, true);
  StairsRun& run = addWinder(17, 3, true);
  edit([&] {
    StairsWinderPattern& pattern = *run.getWinderRunCellFW()->getWinderPatternForWrite();
    pattern.setFilletRadiusAtInnerCorner(&run, 0.4);
    pattern.setHasFilletAtInnerCorner(&run, true);
    run.createWinderLocationPath(run.getRunHeight(), {}, false, true);
  });
  EXPECT_EQ(volumesOfBeams(run, 0).size(), 5);
  EXPECT_EQ(volumesOfBeams(run, 2).size(), 3) << "the leg between the fillets has no riser";
}

TEST_F(CurvedSupports, ACarriageReachesUnderTheUnevenTreadsOfASketch) {
  using enum SketchedCurveSlopeOption::Enum;
  useCarriages(true, true, false);
  for (const std::vector<double>& risers : {std::vector<double>{0, 0.5, 1, 1.5, 2, 4, 5, 6},
                                            {0, 1, 2, 4, 4.4, 4.8, 5.2, 6},
                                            {0, 1.7, 2.2, 2.7, 3.2, 5, 6}}) {
    SCOPED_TRACE(risers[1]);
    const StairsRun& run = addSketchedOf(2, risers, {Auto, Auto, Auto, Auto, Auto, Auto});
    for (const int side : {0, 1}) {
      const UnitedSupports carriage(*stairs, side);
      EXPECT_EQ(carriage.pieces, 1);
      EXPECT_NEAR(carriage.overlap, 0, 1e-6);
    }
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

// Along its corners one tread may lie over the end of one and the next one over the start of the other.
TEST_F(CurvedSupports, TheSupportsOfAWinderMeet) {
  edit([&] {
    for (StairsSupportType* each : document.all<StairsSupportType>()) each->setTotalDepth(0.8);
  });
  const std::optional<double> stringers, insets[] = {stringers, 0, 0.6};
  for (const auto inset : insets)
    for (const StairsWinderStyle::Enum style : {StairsWinderStyle::Balanced, StairsWinderStyle::SinglePoint})
      for (const int numRisers : {16, 18, 20, 24}) {
        SCOPED_TRACE(testing::Message() << numRisers << " risers, style " << style << ", carriages "
                                        << inset.value_or(-1));
        if (inset) {
          useCarriages(true, true, false);
          edit([&] { type().setLeftSupportLateralOffset(*inset), type().setRightSupportLateralOffset(*inset); });
        }
        const StairsRun& run = addWinder(numRisers, 3, true, style);
        for (const int side : {0, 1}) {
          const UnitedSupports support(*stairs, side);
          EXPECT_EQ(support.pieces, 1) << side;
          EXPECT_NEAR(support.overlap, 0, 1e-5) << side;
        }
        edit([&] { document.deleteElementAndChildren(run.getId()); });
      }
}

// The legs of the balanced winder leave one of its sides a lone riser then.
TEST_F(CurvedSupports, TheSupportsOfAWinderMeetWhenItsRisersAreDrawnToOnePoint) {
  StairsRun& run = addWinder(14, 3, true);
  edit([&] {
    run.setParameterValue(ElementId(WinderParameter::style), IntegerParameterValue(StairsWinderStyle::SinglePoint));
  });
  for (const int side : {0, 1}) EXPECT_EQ(UnitedSupports(*stairs, side).pieces, 1) << side;
}

TEST_F(CurvedSupports, ARoundStringerGoesRoundASpiral) {
  edit([&] {
    auto tube = makeOwner<FamilySymbol>(&document, FamilySymbol::profileCategory);
    auto circle = makeOwner<CurveLoop>();
    circle->append(GArc::create3PntArc({0.25, 0, 0}, {0, 0.25, 0}, {-0.25, 0, 0}));
    circle->append(GArc::create3PntArc({-0.25, 0, 0}, {0, -0.25, 0}, {0.25, 0, 0}));
    circle->setIsOpen(false);
    tube->addProfileLoop(std::move(circle));
    document.get<StairsSupportType>(type().getLeftSideSupportTypeId())
        ->setSectionProfileId(document.addElement(std::move(tube)));
  });
  StairsRun& run = addSpiral(4, pi / 2);
  edit([&] { run.setExtendBelowRiserBase(-3); });
  for (const int side : {0, 1}) {
    const StairsSupport& stringer = supportOf(run, side);
    const auto& helix = *as<GCylindricalHelix>(stringer.getSupportPathCurve());
    const double middle = helix.getRadius() + (side ? 0.25 : -0.25);
    EXPECT_NEAR(volumeOf(stringer) / (pi / 16 * helix.approxLength() * middle / helix.getRadius()), 1, 0.02);
  }
}

// Three lines a side; the stringer along the first one on the left is level and a foot higher.
TEST_F(CurvedSupports, AMirroredSketchedRunHasTheMirrorImageOfItsStringersWhichKnowTheirLines) {
  using enum SketchedCurveSlopeOption::Enum;
  const StairsRun& run = addSketchedOf(2, {0, 1, 2, 3, 4, 5, 6}, {Flat, Auto, Auto, Auto, Auto, Auto}, 1);
  const auto extents = [&] {
    std::multiset<std::string> all;
    for (const StairsSupport* support : supportsOf(*stairs)) {
      const Outline box = *support->getGeometry()->computeBBox();
      all.insert(show(XYZ(box.getMin().x, 0, box.getMin().z)) + show(XYZ(box.getMax().x, 0, box.getMax().z)));
    }
    return all;
  };
  const std::multiset<std::string> before = extents();
  Trf mirror;
  mirror.setToMirror({0, 10, 0}, {0, 1, 0});
  edit([&] { EXPECT_EQ(transformElements(document, {stairs->getId()}, mirror), ErrCode::ok); });
  EXPECT_EQ(extents(), before);

  const auto& overrides = run.getCell<StairsSketchedRunCell>()->getStringerCurveOverrides();
  const auto raised = std::ranges::find(overrides, 1, &StringerCurveOverrides::m_height);
  ASSERT_NE(raised, overrides.end());
  Transaction redrawing(&document, "redraw");
  document.deleteElementAndChildren(ElementId(raised->m_curveElemId));
  EXPECT_EQ(std::ranges::find(overrides, 1, &StringerCurveOverrides::m_height), overrides.end());
  redrawing.rollBack();
}

// The line up to the fillet goes level for less than a mitre needs.
TEST_F(CurvedSupports, AStringerOfAWinderHasNoGapBeforeItsFillet) {
  edit([&] {
    type().setMinTreadDepth(0.9);
    type().setRightSupportStyle(StairsSupportStyle::None);
    stairs->setActualTreadDepth(0.9);
  });
  StairsRun& run = addWinder(18, 2, true, StairsWinderStyle::SinglePoint);
  edit([&] {
    StairsWinderPattern& pattern = *run.getWinderRunCellFW()->getWinderPatternForWrite();
    pattern.setFilletRadiusAtInnerCorner(&run, 0.5);
    pattern.setHasFilletAtInnerCorner(&run, true);
    run.createWinderLocationPath(run.getRunHeight(), {}, true, true);
  });
  const UnitedSupports stringer(*stairs);
  EXPECT_EQ(stringer.pieces, 1);
  EXPECT_NEAR(stringer.overlap, 0, 1e-3);
}

// So little of the leg is left before it that this ends in front of the first step, however steep it is.
TEST_F(CurvedSupports, ACarriageOfAWinderMayBeginAtItsFillet) {
  constexpr double radius = 0.4;
  useCarriages(true, true, false);
  for (const auto& [style, share] :
       {std::pair(StairsWinderStyle::SinglePoint, 0.3), {StairsWinderStyle::Balanced, 0.95}}) {
    StairsRun& run = addWinder(18, 2, true, style);
    edit([&] {
      StairsWinderPattern& pattern = *run.getWinderRunCellFW()->getWinderPatternForWrite();
      pattern.setNumberOfStraightStepsAtBegin(&run, 0);
      OwnerArr<GCurve> legs = run.getWinderRunCell()->getLocationPath();
      GCurve& first = *legs.front();
      const double rest = share * run.computeTreadRearOffset();
      first.setEndParam(0, first.getEndParam(1) - run.getActualRunWidth() / 2 - radius - rest);
      EXPECT_EQ(run.resetWinderLocationPath(legs), ErrCode::ok);
      pattern.setFilletRadiusAtInnerCorner(&run, radius);
      pattern.setHasFilletAtInnerCorner(&run, true);
    });
    EXPECT_EQ(UnitedSupports(*stairs, 0).pieces, 1) << share;
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

TEST_F(CurvedSupports, TheCarriagesOfASpiralMayEndAboveTheirStart) {
  useCarriages(true, true, false);
  const StairsRun& run = addSpiral(2.6, twoPi - 0.05);
  for (const int side : {0, 1}) EXPECT_GT(volumesOfBeams(run, side).at(0), 1) << side;
}

// Where risers crowd towards the corners, the stringer bends with them. The legs of a balanced winder leave them one
// point on each side of the well, past which it rises as a post.
TEST_F(CurvedSupports, TheInnerTreadsOfAWinderEndInTheirStringer) {
  constexpr double within = 0.03, tolerance = 0.06;
  constexpr auto balanced = StairsWinderStyle::Balanced, singlePoint = StairsWinderStyle::SinglePoint;
  const struct {
    int numRisers;
    StairsWinderStyle::Enum style;
    bool isDrawnToOnePoint = false;
    double filletRadius = 0;
  } cases[] = {{14, balanced},    {20, balanced},       {27, balanced},           {16, singlePoint},
               {27, singlePoint}, {17, balanced, true}, {17, balanced, true, 0.3}};
  for (const auto& [numRisers, style, isDrawnToOnePoint, filletRadius] : cases) {
    SCOPED_TRACE(filletRadius);
    StairsRun& run = addWinder(numRisers, 3, true, style);
    if (isDrawnToOnePoint)
      edit([&, radius = filletRadius] {
        run.setParameterValue(ElementId(WinderParameter::style), IntegerParameterValue(singlePoint));
        StairsWinderPattern& pattern = *run.getWinderRunCellFW()->getWinderPatternForWrite();
        if (radius > 0) pattern.setFilletRadiusAtInnerCorner(&run, radius);
        pattern.setHasFilletAtInnerCorner(&run, radius > 0);
      });
    const auto risers = riserEndsOf(run);
    int numTreads = 0;
    for (std::size_t i = 0; i + 1 < risers.size(); ++i) {
      const XYZ place = (risers[i][0] + risers[i + 1][0]) / 2 + asUnitOrZero(risers[i][0] - risers[i][1]) * within;
      const auto [low, high] = extentOfLeftStringer(run, place);
      if (high < low) continue;  // astride a corner
      const double tread = run.getHeightAtRiserNew(static_cast<int>(i));
      EXPECT_GT(high, tread - tolerance) << numRisers << " risers, tread " << i;
      EXPECT_LT(low, tread - run.getTreadThickness() + tolerance) << numRisers << " risers, tread " << i;
      ++numTreads;
    }
    EXPECT_GE(numTreads, numRisers - 3);
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

// Without straight steps there, most treads end in one point at the foot or at the top of the run.
TEST_F(CurvedSupports, APostBesideTheEndOfAWinderIsMitredToItsNeighbours) {
  for (const int end : {0, 1}) {
    SCOPED_TRACE(end);
    StairsRun& run = addWinder(17, 3, true);
    edit([&] {
      run.setParameterValue(ElementId(WinderParameter::style), IntegerParameterValue(StairsWinderStyle::SinglePoint));
      StairsWinderPattern& pattern = *run.getWinderRunCellFW()->getWinderPatternForWrite();
      end ? pattern.setNumberOfStraightStepsAtEnd(&run, 0) : pattern.setNumberOfStraightStepsAtBegin(&run, 0);
    });
    const UnitedSupports stringer(*stairs, 0);
    EXPECT_EQ(stringer.pieces, 1);
    EXPECT_NEAR(stringer.overlap, 0, 1e-5);
    for (const ElementId id : run.getSupportsOfSide(0))
      for (const Edge* edge : document.get<StairsSupport>(id)->getGeometry()->getAllEdges())
        EXPECT_NE(edge->getVisibleType(), VisibleType::Hidden);

    // Six treads end there.
    const int first = end ? 10 : 1;
    const auto [low, high] = extentOfLeftStringer(run, riserEndsOf(run)[first][0] + XYZ(0, 0.6, 0));
    EXPECT_LT(low, run.getHeightAtRiserNew(first));
    EXPECT_GT(high, run.getHeightAtRiserNew(first + 5));
    EXPECT_LT(high, run.getHeightAtRiserNew(first + 5) + 1);
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}
