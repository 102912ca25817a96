#include "Orbisk/GeomGenerator.h"
#include "Orbisk/Geometry.h"
#include "Orbisk/Relations.h"
#include "Tarvek/JournalData.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"
#include "curves/CurveHistTypes.h"
#include "fixtures/House.h"
#include "fixtures/ShapedRuns.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/run/winder/StairsWinderRunCell.h"
#include "stairs/run/winder/WinderLegs.h"

namespace {

class WinderRunTest : public ShapedRunsTest {
 protected:
  static StairsWinderPattern& patternOf(StairsRun& run) {
    return *run.getWinderRunCellFW()->getWinderPatternForWrite();
  }
  static double valueOf(const StairsRun& run, std::int64_t parameter) {
    return run.getParameterValue(ElementId(parameter))->asDouble();
  }
  void set(StairsRun& run, std::int64_t parameter, const ParameterValue& value) {
    edit([&] { EXPECT_EQ(run.setParameterValue(ElementId(parameter), value), ErrCode::ok); });
    EXPECT_EQ(findFaults(document), "");
  }
  // At the left boundary.
  static double narrowestTread(const StairsRun& run) {
    const auto risers = riserEndsOf(run);
    double width = 1e9;
    for (std::size_t i = 1; i < risers.size(); ++i) width = std::min(width, vecDist(risers[i - 1][0], risers[i][0]));
    return width;
  }
};

TEST_F(WinderRunTest, ItsParametersShapeIt) {
  StairsRun& run = addWinder(15, 2, true);
  EXPECT_NEAR(narrowestTread(run), 72 / 304.8, 1e-9);
  set(run, WinderParameter::minTreadWidthAtCorner, DoubleParameterValue(0.4));
  EXPECT_NEAR(narrowestTread(run), 0.4, 1e-9);
  EXPECT_GT(valueOf(run, WinderParameter::minWidthOnWalkLine), 0.5);
  set(run, WinderParameter::stairsPathOffset, DoubleParameterValue(0));
  EXPECT_NEAR(valueOf(run, WinderParameter::minWidthOnWalkLine), 0.4, 1e-9);

  EXPECT_FALSE(run.isParameterModifiable(ElementId(WinderParameter::filletRadius)));
  set(run, WinderParameter::hasFillet, IntegerParameterValue(1));
  EXPECT_TRUE(run.isParameterModifiable(ElementId(WinderParameter::filletRadius)));
  set(run, WinderParameter::filletRadius, DoubleParameterValue(1));
  EXPECT_NEAR(as<GArc>(run.getLeftBoundary2D()->getCurve(1))->getRadius(), 1, 1e-9);

  set(run, WinderParameter::straightStepsAtBegin, IntegerParameterValue(3));
  EXPECT_EQ(show(riserEndsOf(run)[3][0]), "(-1.5,3,0)");
  XYZ origin(1, 1, 1);
  EXPECT_TRUE(DLLAccess_AscendraDB::getInstance()->getWinderRunPlacementOrigin(&run, &origin.x, &origin.y, &origin.z));
  EXPECT_EQ(show(origin), "(0,0,0)");
  XYZ ahead;
  EXPECT_EQ(run.getRefDir(ahead), ErrCode::ok);
  EXPECT_EQ(show(ahead), "(0,1,0)");
  OwnerArr<GCurve> right, left, risers;
  EXPECT_EQ(run.computeBoundariesAndRiserLines(&right, &left, &risers), ErrCode::ok);
  EXPECT_EQ(risers.count(), run.getActualNumberOfRisers());
  EXPECT_EQ(show(risers[0]->getEnd(0)) + show(risers[0]->getEnd(1)),
            show(riserEndsOf(run)[0][0]) + show(riserEndsOf(run)[0][1]));
  set(run, WinderParameter::style, IntegerParameterValue(StairsWinderStyle::SinglePoint));
  EXPECT_TRUE(as<StairsSinglePointPattern>(run.getWinderRunCell()->getWinderPattern()));
  EXPECT_EQ(valueOf(run, WinderParameter::filletRadius), 1);
  const Arr<ElementId> listed = run.listAllParams();
  EXPECT_EQ(std::ranges::count(listed, ElementId(WinderParameter::hasFillet)), 1);
  EXPECT_EQ(std::ranges::count(listed, ElementId(WinderParameter::minTreadWidthAtCorner)), 0);

  edit([&] { run.flip(); });
  EXPECT_EQ(valueOf(run, WinderParameter::straightStepsAtEnd), 3);
}

TEST_F(WinderRunTest, WhatCannotBeLaidOutIsRefusedByName) {
  using namespace AscendraFailures;
  StairsRun& run = addWinder(15, 2, false);
  const std::string before = storedForm(document);
  EXPECT_EQ(refusalOf([&] { patternOf(run).setNumberOfStraightStepsAtBegin(&run, 9); }),
            WinderTooManyParallelTreadsAtHeadFailure);
  EXPECT_EQ(refusalOf([&] { patternOf(run).setNumberOfStraightStepsAtEnd(&run, 6); }),
            WinderTooManyEndParallelTreadsOrRunWidthFailure);
  EXPECT_EQ(refusalOf([&] { patternOf(run).setMinTreadWidthAtCorner(&run, 1.5); }), StairsWinderInvalidParamsFailure);
  EXPECT_EQ(refusalOf([&] { stairs->setActualTreadDepth(0.5); }), WinderLegIsTooShortFailure);
  EXPECT_EQ(refusalOf([&] { run.setTopElevation(2); }), WinderLegIsTooShortFailure);

  const auto objectionTo = [&](std::int64_t parameter, double value) {
    Owner<FailureMessage> failure;
    return run.isValidParameterValue(ElementId(parameter), DoubleParameterValue(value), &failure)
               ? FailureDefinitionId()
               : failure->getFailureDefinitionId();
  };
  EXPECT_EQ(objectionTo(WinderParameter::stairsPathOffset, 1.5), FailureDefinitionId());
  EXPECT_EQ(objectionTo(WinderParameter::stairsPathOffset, 1.51), WinderRunInsideWalklineOffsetFailure);
  EXPECT_EQ(objectionTo(WinderParameter::filletRadius, 6), WinderFilletRadiusTooLargeFailure);
  EXPECT_FALSE(run.checksRunWidth(0.3));  // narrower than the offset of its walk line
  EXPECT_FALSE(run.checksRunWidth(20));
  EXPECT_TRUE(storedForm(document) == before);
}

// As when the values of another winder are taken over.
TEST_F(WinderRunTest, TheRadiusThatItHasCanBeGivenAgainWhereItHasNoRoomNow) {
  StairsRun& run = addWinder(15, 2, false);
  set(run, WinderParameter::hasFillet, IntegerParameterValue(1));
  set(run, WinderParameter::filletRadius, DoubleParameterValue(3));
  set(run, WinderParameter::hasFillet, IntegerParameterValue(0));
  set(run, WinderParameter::straightStepsAtBegin, IntegerParameterValue(4));
  EXPECT_FALSE(run.getWinderRunCell()->getWinderPattern()->isValidFilletRadius(&run, 3));
  EXPECT_EQ(refusalOf([&] { patternOf(run).setFilletRadiusAtInnerCorner(&run, 3); }), FailureDefinitionId());
}

static double atHeightDistance(const GCurve& curve, const XYZ& point) {
  return curve.closestPoint(atHeight(point, curve.getEnd(0).z), false).distance;
}

TEST_F(WinderRunTest, MeasuredByNosingLinesItKeepsANosingFreeAtBothEnds) {
  dropSupports();
  const auto freeAtEnds = [](const StairsRun& run) {
    const auto risers = riserEndsOf(run);
    const OwnerArr<GCurve>& legs = run.getWinderRunCell()->getBasePath();
    const auto from = [](const std::array<XYZ, 2>& riser, const XYZ& end) {
      return vecDist((riser[0] + riser[1]) / 2, atHeight(end, 0));
    };
    return std::array{from(risers.front(), legs.front()->getEnd(0)), from(risers.back(), legs.back()->getEnd(1))};
  };
  const auto setNosing = [&](double length) {
    edit([&] { document.get<StairsRunType>(type().getRunTypeId())->setNosingLength(length); });
  };
  StairsRun& older = addWinder(15, 2, true);
  edit([&] { type().setWinderStepFrontMeasurement(StairsWinderStepFrontMeasurement::ByNosingLines); });
  const double nosing = older.getNosingLength();
  EXPECT_GT(nosing, 0);
  EXPECT_EQ(riserEndsOf(older).size(), 15);
  EXPECT_NEAR(freeAtEnds(older)[0], nosing, 1e-9);

  struct Case {
    int numRisers, numLegs;
    StairsWinderStyle::Enum style;
  };
  for (const auto& [numRisers, numLegs, style] : {Case{12, 2, StairsWinderStyle::Balanced},
                                                  {18, 2, StairsWinderStyle::SinglePoint},
                                                  {15, 3, StairsWinderStyle::SinglePoint},
                                                  {18, 3, StairsWinderStyle::Balanced}}) {
    SCOPED_TRACE(testing::Message() << numRisers << " risers, " << numLegs << " legs");
    StairsRun& run = addWinder(numRisers, numLegs, true, style);
    EXPECT_EQ(riserEndsOf(run).size(), numRisers);
    EXPECT_NEAR(freeAtEnds(run)[0], nosing, 1e-9);
    edit([&] { run.setActualRunWidthForAPI(3.2); });
    EXPECT_EQ(riserEndsOf(run).size(), numRisers);
    EXPECT_NEAR(freeAtEnds(run)[1], nosing, 1e-9);
    setNosing(0.4);
    EXPECT_EQ(riserEndsOf(run).size(), numRisers);
    edit([&] { stairs->setActualTreadDepth(1.1); });
    EXPECT_EQ(riserEndsOf(run).size(), numRisers);
    EXPECT_NEAR(freeAtEnds(run)[0], 0.4, 1e-9);
    EXPECT_NEAR(freeAtEnds(run)[1], 0.4, 1e-9);
    edit([&] { stairs->setActualTreadDepth(1); });

    // A landing leaves no slit before the first riser or behind the last one.
    const XYZ top = run.getStairsPath()->last()->getEnd(1), along = run.getStairsPath()->last()->unitTangent(1, true);
    const XYZ start = atHeight(top + along * 4, run.getTopElevation());
    const StairsRun& upper = addRun(start, start + along * 5);
    const StairsLanding* landing = nullptr;
    edit([&] {
      landing = document.get<StairsLanding>(
          StairsLanding::createAutomaticLanding(&document, run.getId(), upper.getId()).front());
    });
    const XYZ riser = (riserEndsOf(run).back()[0] + riserEndsOf(run).back()[1]) / 2;
    const Owner<CurveLoop> outline = landing->getBoundaryCurves();
    double gap = 1e9;
    for (const auto& edge : outline->getCurveArray()) gap = std::min(gap, atHeightDistance(*edge, riser));
    EXPECT_LT(gap, 1e-6);
    edit([&] { document.deleteElementsAndChildren({landing->getId(), upper.getId()}); });
    setNosing(nosing);
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
  EXPECT_EQ(riserEndsOf(older).size(), 15);

  edit([&] { type().setWinderStepFrontMeasurement(StairsWinderStepFrontMeasurement::ByRiserLines); });
  EXPECT_NEAR(freeAtEnds(older)[0], 0, 1e-9);
  EXPECT_NEAR(freeAtEnds(older)[1], 0, 1e-9);
}

TEST_F(WinderRunTest, JoinedAtItsTopItGrowsAtItsStart) {
  StairsRun& run = addWinder(15, 2, false, StairsWinderStyle::Balanced, Justification::Center, 2);
  const StairsRun& upper = addRunAfter(run, 3, 3);
  edit([&] { StairsLanding::createAutomaticLanding(&document, run.getId(), upper.getId()); });
  const std::string top = show(riserEndsOf(run).back()[0]);
  edit([&] { run.setRelativeBottomElevationForAPI(1); });
  EXPECT_EQ(findFaults(document), "");
  EXPECT_EQ(show(riserEndsOf(run).front()[0]), "(-1.5,-2,0)");
  EXPECT_EQ(show(riserEndsOf(run).back()[0]), top);
}

TEST_F(WinderRunTest, AUShapeKnowsItsLegs) {
  const StairsRun& run = addWinder(20, 3, true, StairsWinderStyle::Balanced, Justification::Left);
  const StairsWinderRunCell& cell = *run.getWinderRunCell();
  EXPECT_TRUE(cell.isCCW());
  EXPECT_EQ(cell.whichSideIsWinderRunOuterSide(), 1);
  EXPECT_EQ(run.getWinderOffsetLocationPathToBasePath(), -1.5);
  EXPECT_EQ(cell.getTreadNumberByLocationPath(), 19);
  EXPECT_NEAR(getWinderTreadDepth(&run, 19), 1, 1e-8);
  Arr<int> counts;
  ASSERT_TRUE(cell.getTreadNumsByLocationPathSeg(counts));
  EXPECT_EQ(counts[0] + counts[1] + counts[2], 20);

  // Its outer legs are equal, so that the line where they would be lies across their ends.
  const OwnerArr<GCurve> legs = cell.getLocationPath();
  ASSERT_NEAR(legs[0]->approxLength(), legs[2]->approxLength(), 1e-9);
  EXPECT_NEAR(run.getCurveForSnapping()->getEnd(0).y, 0, 1e-6);
}

TEST_F(WinderRunTest, APreviewTellsWhetherItsHeightGivesAWinder) {
  Transaction transaction(&document, "preview");
  StairsRun& run = *StairsRun::CreateWinderRun(&document, stairs->getId(),
                                               polyline({{}, {0, 9, 0}, {9, 9, 0}, {9, 0, 0}}).relinquishCurves(),
                                               Justification::Center, StairsWinderStyle::Balanced, true, true);
  const auto middleLegFor = [&](double height) {
    run.setTopElevation(height);
    Owner<FailureMessage> failure;
    const bool isValid = StairsWinderRunUtils::canCreateValidWinderLayoutForDummy(&run, false, false, &failure);
    EXPECT_EQ(isValid, !failure);
    return isValid ? run.getWinderRunCell()->getBasePathSegment(1)->approxLength() : 0;
  };
  EXPECT_NEAR(middleLegFor(10), 4, 1e-9);
  EXPECT_EQ(middleLegFor(4), 0);
  JournalDataBool::play("UseOldUShapeWinderLegsLayout", true);
  EXPECT_GT(middleLegFor(10), 6);
  EXPECT_EQ(middleLegFor(2), 0);
  JournalDataBool::play("UseOldUShapeWinderLegsLayout", {});
}

TEST_F(WinderRunTest, MadePermanentItGetsItsTreadsAndSupports) {
  StairsRun* run = nullptr;
  edit([&] {
    run = StairsRun::CreateWinderRun(&document, stairs->getId(),
                                     polyline({{0, 0, 0}, {0, 6, 0}, {6, 6, 0}}).relinquishCurves(),
                                     Justification::Center, StairsWinderStyle::Balanced, false, true);
    run->setTopElevation(6.5);
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    EXPECT_TRUE(stairs->getStairsRuns().empty());
    run->makeRunPermanent(&document);
  });
  EXPECT_EQ(stairs->getActualNumberOfRisers(), 13);
  EXPECT_FALSE(run->getLeftSupports().empty() || run->getRightSupports().empty());
  const Geometry* treads = document.getElement(run->getTriserSymId())->getGeometry();
  double volume = 0;
  EXPECT_TRUE(treads && treads->computeVolume(volume) == ErrCode::ok && volume > 5) << volume;
}

// Its caller gives it a top alone.
TEST_F(WinderRunTest, BeginsWhereItsStairsDoes) {
  for (const double bottom : {0., 2., -1.5})
    for (const int numLegs : {2, 3}) {
      SCOPED_TRACE(testing::Message() << numLegs << " legs from " << bottom);
      StairsRun* run = nullptr;
      edit([&] { stairs->setBaseLevelOffset(bottom); });
      edit([&] {
        OwnerArr<GCurve> legs = polyline({{}, {0, 9, 0}, {9, 9, 0}, {9, 0, 0}}).relinquishCurves();
        legs.resize(numLegs);
        run = StairsRun::CreateWinderRun(&document, stairs->getId(), legs, Justification::Center,
                                         StairsWinderStyle::Balanced, false, false);
        run->setTopElevation(stairs->getStairsTopElevation());
        EXPECT_EQ(run->createWinderLocationPath(run->getRunHeight(), {0, 0, bottom}, numLegs == 2, true), ErrCode::ok);
      });
      const int numRisers = run->getActualNumberOfRisers();
      const std::string before = describe(*stairs);
      for (const int change : {2, -1, 0}) edit([&] { stairs->setDesiredNumberOfRisers(numRisers + change); });
      EXPECT_EQ(describe(*stairs), before);
      EXPECT_EQ(run->getBottomElevation(), bottom);
      EXPECT_EQ(findFaults(document), "");
      edit([&] { document.deleteElementAndChildren(run->getId()); });
    }
}

TEST_F(WinderRunTest, ItsSupportPathsRiseAlongTheBoundaries) {
  dropSupports();
  StairsRun& run = addWinder(20, 3, false, StairsWinderStyle::SinglePoint);
  set(run, WinderParameter::hasFillet, IntegerParameterValue(1));
  const auto risers = riserEndsOf(run);
  for (int side : {0, 1}) {
    const CurveLoop& path = *run.getAllSupportPathCurveLoops()[side];
    EXPECT_TRUE(path.isContinuousWithinTolerance()) << show(&path);
    EXPECT_EQ(show(atHeight(path.first()->getEnd(0), 0)), show(risers.front()[side]));
    EXPECT_EQ(show(atHeight(path.last()->getEnd(1), 0)), show(risers.back()[side]));
    for (int i = 0; i < 20; ++i) {
      double miss = 1e9;
      for (const auto& curve : path.getCurveArray())
        miss =
            std::min(miss, curve->closestPoint(atHeight(risers[i][side], run.getHeightAtRiserNew(i)), false).distance);
      EXPECT_LT(miss, 0.5) << side << " " << i;
    }
  }
  EXPECT_EQ(run.getAllSupportPathCurveLoops()[1]->getCurve(1)->curveType(), CurveType::CylindricalHelix);
  LocalGeomGenerator names;
  Owner<CurveLoop> nearInside;
  ASSERT_EQ(run.getStairsRunCell()->generateMiddleSupportPathLoop(names, 2, 0, nearInside), ErrCode::ok);
  ASSERT_EQ(nearInside->numCurves(), 3);
  EXPECT_NEAR(nearInside->first()->getEnd(0).x, 0.5, 1e-9);
  EXPECT_EQ(names.getCurveId({CurveHistType::middleSupportPath, 2, 1}),
            static_cast<int>(nearInside->getCurve(1)->getId()));
}

// However many risers end on a fillet. The corner lies in the middle of equal legs.
TEST_F(WinderRunTest, ASupportBetweenItsSidesHasNoStepAtItsCorner) {
  dropSupports();
  for (const auto style : {StairsWinderStyle::Balanced, StairsWinderStyle::SinglePoint})
    for (const double radius : {0., 0.3, 0.9, 1.3}) {
      SCOPED_TRACE(testing::Message() << "style " << style << ", radius " << radius);
      StairsRun& run = addWinder(16, 2, true, style);
      if (radius > 0) {
        set(run, WinderParameter::hasFillet, IntegerParameterValue(1));
        set(run, WinderParameter::filletRadius, DoubleParameterValue(radius));
      }
      LocalGeomGenerator names;
      Owner<CurveLoop> path;
      ASSERT_EQ(run.getStairsRunCell()->generateMiddleSupportPathLoop(names, 1, 0, path), ErrCode::ok);
      const double middle = (run.getHeightAtRiserNew(0) + run.getHeightAtRiserNew(15)) / 2;
      EXPECT_NEAR(path->first()->getEnd(1).z, middle, 1e-6);
      EXPECT_NEAR(path->last()->getEnd(0).z, middle, 1e-6);
      edit([&] { document.deleteElementAndChildren(run.getId()); });
    }
}

TEST_F(WinderRunTest, ItsSupportPathsStayWithTheTreadsWhereRisersCrowdOrLeaveOutALeg) {
  dropSupports();
  const struct {
    const char* name;
    std::vector<XYZ> corners;
    StairsWinderStyle::Enum style;
    Justification::Enum justification;
    double width;
    int straightAtBegin;
    bool hasFillet;
  } cases[] = {{"crowded",
                {{0, 0, 0}, {6, 0, 0}, {6, -6, 0}, {-2, -6, 0}},
                StairsWinderStyle::SinglePoint,
                Justification::Center,
                3,
                0,
                true},
               {"a short last leg",
                {{0, 0, 0}, {4, 0, 0}, {5.4, -1.4, 0}},
                StairsWinderStyle::SinglePoint,
                Justification::Center,
                4.5,
                1,
                false}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    StairsRun* run = nullptr;
    edit([&] {
      CurveLoop legs = polyline(each.corners);
      double length = 0;
      for (const auto& leg : legs.getCurveArray()) length += leg->approxLength();
      run = StairsRun::CreateWinderRun(&document, stairs->getId(), legs.relinquishCurves(), each.justification,
                                       each.style, false, false);
      ASSERT_TRUE(run);
      run->setTopElevation((length + 1) * run->getActualRiserHeight());
      run->setActualRunWidth(each.width);
      run->setParameterValue(ElementId(WinderParameter::hasFillet), IntegerParameterValue(each.hasFillet));
      run->setParameterValue(ElementId(WinderParameter::straightStepsAtBegin),
                             IntegerParameterValue(each.straightAtBegin));
      run->setParameterValue(ElementId(WinderParameter::straightStepsAtEnd), IntegerParameterValue(0));
      if (each.style == StairsWinderStyle::Balanced)
        run->setParameterValue(ElementId(WinderParameter::minTreadWidthAtCorner), DoubleParameterValue(0.1));
    });
    ASSERT_FALSE(HasFailure());
    ASSERT_EQ(run->getAllSupportPathCurveLoops().count(), 2);
    for (const auto& path : run->getAllSupportPathCurveLoops()) {
      ASSERT_TRUE(path);
      for (const auto& curve : path->getCurveArray()) {
        EXPECT_GT(curve->getEnd(1).z, curve->getEnd(0).z - run->getActualRiserHeight()) << show(*path);
        EXPECT_LT(curve->getEnd(1).z, run->getTopElevation() + run->getActualRiserHeight()) << show(*path);
      }
    }
    document.undo();
  }
}

// Whatever legs are drawn, they end with the treads.
TEST_F(WinderRunTest, ItsLegsHoldWholeTreads) {
  dropSupports();
  const auto describeEnds = [&](const StairsRun& run) {
    const OwnerArr<GCurve> path = run.getWinderRunCell()->getLocationPath();
    const auto risers = riserEndsOf(run);
    const auto distance = [](const std::array<XYZ, 2>& riser, const XYZ& end) {
      return GLine(atHeight(riser[0], 0), atHeight(riser[1], 0)).closestPoint(atHeight(end, 0), true).distance;
    };
    return std::max(distance(risers.front(), path.front()->getEnd(0)), distance(risers.back(), path.back()->getEnd(1)));
  };
  for (const double shortOf : {0., 1e-6, 1e-4, -1e-4, 0.3}) {
    for (const int numLegs : {2, 3}) {
      SCOPED_TRACE(std::to_string(numLegs) + " legs short of " + std::to_string(shortOf));
      StairsRun& run = addWinder(17, numLegs, true);
      EXPECT_LT(describeEnds(run), 1e-6);
      OwnerArr<GCurve> legs = run.getWinderRunCell()->getLocationPath();
      const XYZ foot = legs.front()->getEnd(0);
      static_cast<GLine&>(*legs.back()).extendEnd(1, -shortOf);
      edit([&] { EXPECT_EQ(run.resetWinderLocationPath(legs), ErrCode::ok); });
      EXPECT_LT(describeEnds(run), 1e-6);
      EXPECT_EQ(show(run.getWinderRunCell()->getLocationPath().front()->getEnd(0)), show(foot));
      EXPECT_EQ(run.getActualNumberOfRisers(), 17);
      edit([&] { document.deleteElementAndChildren(run.getId()); });
    }
  }
  StairsRun* run = nullptr;
  edit([&] {
    run = StairsRun::CreateWinderRun(&document, stairs->getId(),
                                     polyline({{0, 0, 0}, {0, 6, 0}, {6.3, 6, 0}}).relinquishCurves(),
                                     Justification::Center, StairsWinderStyle::Balanced, false, false);
    run->setTopElevation(13 * run->getActualRiserHeight());
  });
  EXPECT_LT(describeEnds(*run), 1e-6);
}

// The line to which a U-shaped one snaps is an aid, and may be missing.
TEST_F(WinderRunTest, ItsCornersMayTurnByLessThanARightAngle) {
  dropSupports();
  for (const double turn : {75, 60}) {
    SCOPED_TRACE(turn);
    std::vector<XYZ> corners{{}};
    double heading = 0;
    for (const double length : {7., 3., 7.}) {
      corners.push_back(corners.back() + XYZ(std::cos(heading), std::sin(heading), 0) * length);
      heading += turn * pi / 180;
    }
    StairsRun* run = nullptr;
    edit([&] {
      run = StairsRun::CreateWinderRun(&document, stairs->getId(), polyline(corners).relinquishCurves(),
                                       Justification::Center, StairsWinderStyle::Balanced, false, false);
      run->setTopElevation(17 * run->getActualRiserHeight());
      EXPECT_TRUE(run->getWinderRunCell()->hasValidLayout(nullptr));
    });
    ASSERT_FALSE(HasFailure()) << document.reportedFailures().back()->getDescriptionText().c_str();
    EXPECT_EQ(riserEndsOf(*run).size(), 17);
    edit([&] { document.deleteElementAndChildren(run->getId()); });
  }
}

// Else treads would hang free beside or below the stringer.
TEST_F(WinderRunTest, ItsInnerSupportPathFollowsTheRisers) {
  dropSupports();
  edit([&] { stairs->setActualTreadDepth(0.917); });
  const struct {
    int numLegs, numRisers;
    StairsWinderStyle::Enum style;
    double radius;
    double onLegs = 0.5;  // so many risers it may lie beside one there
  } cases[] = {{2, 20, StairsWinderStyle::SinglePoint, 0.59},
               {2, 17, StairsWinderStyle::SinglePoint, 0.59},
               {3, 20, StairsWinderStyle::SinglePoint, 0.59},
               {3, 17, StairsWinderStyle::Balanced, 0.3},
               {3, 27, StairsWinderStyle::Balanced, 0},
               {3, 15, StairsWinderStyle::SinglePoint, 0, 0.75}};  // three stand nearly in one place
  for (const auto& [numLegs, numRisers, style, radius, onLegs] : cases) {
    SCOPED_TRACE(testing::Message() << numLegs << " legs, " << numRisers << " risers, radius " << radius);
    StairsRun& run = addWinder(numRisers, numLegs, true, style);
    edit([&, radius = radius] {
      run.setParameterValue(ElementId(WinderParameter::hasFillet), IntegerParameterValue(radius > 0));
      if (radius > 0) run.setParameterValue(ElementId(WinderParameter::filletRadius), DoubleParameterValue(radius));
    });
    const CurveLoop& path = *run.getAllSupportPathCurveLoops()[0];
    const auto risers = riserEndsOf(run);
    int numOnFillets = 0, numOnLegs = 0;
    for (int i = 0; i < numRisers; ++i)
      for (const auto& curve : path.getCurveArray()) {
        const bool isOnFillet = curve->curveType() == CurveType::CylindricalHelix;
        const XYZ riser = atHeight(risers[static_cast<std::size_t>(i)][0], run.getHeightAtRiserNew(i));
        const auto nearest = closestPointsOnCurves(*curve, GLine(riser, riser + zAxis));
        if (!nearest || nearest->distance > 1e-6) continue;
        EXPECT_NEAR(nearest->height, riser.z, isOnFillet ? 0.12 : run.getActualRiserHeight() * onLegs) << i;
        ++(isOnFillet ? numOnFillets : numOnLegs);
      }
    EXPECT_EQ(numOnFillets > 0, radius > 0);
    EXPECT_GE(numOnFillets + numOnLegs, numRisers);
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

TEST_F(WinderRunTest, AFilletMayBeAsNarrowAsItsStringerIsThick) {
  const double width = document.get<StairsSupportType>(type().getLeftSideSupportTypeId())->getWidth();
  ASSERT_GT(width, 0.1);
  StairsRun& run = addWinder(15, 2, true);
  for (const double radius : {width / 2, width}) {
    SCOPED_TRACE(radius);
    edit([&] {
      run.setParameterValue(ElementId(WinderParameter::hasFillet), IntegerParameterValue(1));
      run.setParameterValue(ElementId(WinderParameter::filletRadius), DoubleParameterValue(radius));
    });
    ASSERT_FALSE(HasFailure()) << document.reportedFailures().back()->getDescriptionText().c_str();
  }
  edit([&] { EXPECT_EQ(run.convertToSketched(&document), ErrCode::ok); });
  EXPECT_FALSE(HasFailure()) << "drawn";
}

// Its middle leg is short, so that a riser between the turns begins in one of them.
TEST_F(WinderRunTest, MadeBalancedAndThenLedToOnePointItTakesOtherSizes) {
  dropSupports();
  for (const int numRisers : {15, 18}) {
    StairsRun& run = addWinder(numRisers, 3, true);
    set(run, WinderParameter::style, IntegerParameterValue(StairsWinderStyle::SinglePoint));
    for (const double depth : {1.03, 0.95, 1.}) {
      SCOPED_TRACE(testing::Message() << numRisers << " risers, tread depth " << depth);
      edit([&] { stairs->setActualTreadDepth(depth); });
      for (const double width : {3.3, 2.8, 3.}) {
        edit([&] { run.setActualRunWidthForAPI(width); });
        ASSERT_FALSE(HasFailure()) << width;
        EXPECT_EQ(riserEndsOf(run).size(), numRisers);
      }
    }
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

// As exactly as legs are drawn.
TEST_F(WinderRunTest, ItsLegsMayBeAHairTooShortForTheirParallelTreads) {
  dropSupports();
  constexpr double room = 2 + 1.5, millimetre = 1 / 304.8;
  for (const int numLegs : {2, 3})
    for (const double lacking : {0., 0.1, 1., 3.}) {
      SCOPED_TRACE(testing::Message() << numLegs << " legs, " << lacking << " mm too short");
      const double first = room - lacking * millimetre;
      std::vector<XYZ> corners{{}, {0, first, 0}, {5, first, 0}, {5, first - 7, 0}};
      corners.resize(static_cast<std::size_t>(numLegs) + 1);
      StairsRun* run = nullptr;
      const auto make = [&] {
        run = StairsRun::CreateWinderRun(&document, stairs->getId(), polyline(corners).relinquishCurves(),
                                         Justification::Center, StairsWinderStyle::SinglePoint, false, false);
        run->setTopElevation((numLegs == 2 ? 11 : 14) * run->getActualRiserHeight());
      };
      if (lacking > 2) {
        EXPECT_EQ(refusalOf(make), AscendraFailures::WinderTooManyStartParallelTreadsOrRunWidthFailure);
        continue;
      }
      edit(make);
      ASSERT_FALSE(HasFailure());
      edit([&] { run->flip(); });  // now it is the last leg
      ASSERT_FALSE(HasFailure());
      EXPECT_EQ(riserEndsOf(*run).size(), run->getActualNumberOfRisers());
      edit([&] { document.deleteElementAndChildren(run->getId()); });
    }
}

TEST_F(WinderRunTest, AFilletThatDoesNotFitCanBeLoweredBeforeItIsThere) {
  StairsRun& run = addWinder(18, 3, true);
  const ElementId radius(WinderParameter::filletRadius);
  const auto addFillet = [&] {
    run.setParameterValue(ElementId(WinderParameter::hasFillet), IntegerParameterValue(1));
  };
  EXPECT_EQ(refusalOf(addFillet), AscendraFailures::WinderFilletRadiusTooLargeFailure);
  EXPECT_TRUE(run.isParameterModifiable(radius));
  set(run, WinderParameter::filletRadius, DoubleParameterValue(0.2));
  EXPECT_FALSE(run.isParameterModifiable(radius));
  edit(addFillet);
  EXPECT_TRUE(run.isParameterModifiable(radius));
  EXPECT_NEAR(as<GArc>(run.getLeftBoundary2D()->getCurve(1))->getRadius(), 0.2, 1e-9);
}

// The square risers at the ends of its winding part cross a little before one of them leaves the run.
TEST_F(WinderRunTest, ItsRisersToOnePointDoNotCross) {
  dropSupports();
  const struct {
    double turn;
    int numTreads[2];  // on the legs
  } cases[] = {{95, {6, 3}}, {95, {4, 7}}, {100, {4, 5}}, {100, {7, 3}}, {110, {5, 6}}};
  for (const auto& [turn, numTreads] : cases) {
    SCOPED_TRACE(testing::Message() << turn << " degrees, " << numTreads[0] << " and " << numTreads[1] << " treads");
    const double angle = turn * pi / 180, depth = stairs->getActualTreadDepth();
    const XYZ corner(depth * numTreads[0], 0, 0);
    const XYZ end = corner + XYZ(std::cos(angle), std::sin(angle), 0) * (depth * numTreads[1]);
    StairsRun* run = nullptr;
    edit([&, numRisers = numTreads[0] + numTreads[1] + 1] {
      run = StairsRun::CreateWinderRun(&document, stairs->getId(), polyline({{}, corner, end}).relinquishCurves(),
                                       Justification::Center, StairsWinderStyle::SinglePoint, false, false);
      run->setTopElevation(numRisers * run->getActualRiserHeight());
    });
    ASSERT_FALSE(HasFailure()) << document.reportedFailures().back()->getDescriptionText().c_str();
    edit([&] { document.deleteElementAndChildren(run->getId()); });
  }
}

}  // namespace
