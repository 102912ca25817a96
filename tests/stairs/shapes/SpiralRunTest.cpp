#include "Lumora/Pick.h"
#include "Orbisk/Face.h"
#include "Orbisk/GeomGenerator.h"
#include "Tarvek/DebugModes.h"
#include "Tarvek/TrfInfo.h"
#include "Velkin/Controls.h"
#include "Velkin/DBView.h"
#include "Velkin/Dimension.h"
#include "fixtures/House.h"
#include "fixtures/ShapedRuns.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "layout/SpiralLayout.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/editing/Handles.h"
#include "stairs/run/spiral/StairsSpiralRunCell.h"

namespace {

class SpiralRunTest : public ShapedRunsTest {
 protected:
  SpiralRunTest() { dropSupports(); }

  static constexpr double radius = 4;
  const double perTread = 2 * std::asin(0.5 / radius);

  Err drag(StairsRun& run, const Face* face, const Trf& trf) {
    Pick pick(run.getId());
    pick.pushTag(face->getTag());
    Err err = ErrCode::ok;
    edit([&] { err = run.getCommonRunCellFW()->genericTrfImpl(&pick, {}, TrfInfo(trf), nullptr); });
    EXPECT_EQ(findFaults(document), "");
    return err;
  }
  static Trf shift(const XYZ& by) { return {.origin = by}; }
  Trf turn(double numTreads) const {
    Trf trf;
    trf.setToRotation(zAxis, numTreads * perTread);
    return trf;
  }
  // Elevations, and the angles in treads.
  std::string placeOf(const StairsRun& run) const {
    const Interval angles = run.getSpiralRunCell()->getBaseHelix()->getEndParams();
    return show({run.getBottomElevation(), run.getTopElevation(), 0}) +
           show({angles.start / perTread, angles.end / perTread, 0});
  }
  static XYZ outwardsAtMiddle(const StairsRun& run) {
    return asUnitOrZero(atHeight(run.getSpiralRunCell()->getBaseHelix()->evaluate(0.5, true), 0));
  }
};

TEST(SpiralLayout, LongSpiralsAreSplitWithoutASliver) {
  const auto split = [](double angle, double perTread) {
    return splitSpiralIntoArcs(angle * pi / 180, perTread * pi / 180);
  };
  EXPECT_EQ(split(270, 20), (Arr<int>{14}));
  EXPECT_EQ(split(360, 20), (Arr<int>{9, 9}));
  EXPECT_EQ(split(380, 20), (Arr<int>{16, 3}));
  EXPECT_EQ(split(1000, 20), (Arr<int>{16, 16, 9, 9}));
  EXPECT_EQ(split(5, 20), (Arr<int>{1}));
  EXPECT_EQ(split(2000, 700), Arr<int>());
  EXPECT_EQ(split(1e9, 20), Arr<int>());
}

TEST_F(SpiralRunTest, RefusesWhatGivesNoSpiral) {
  const std::string before = storedForm(document);
  const auto create = [&](double at, double angle, Justification::Enum justification = Justification::Center) {
    Transaction transaction(&document, "spiral");
    StairsRun::createSpiralRun(&document, stairs->getId(), {}, at, 0, angle, false, justification);
  };
  EXPECT_THROW(create(0, 1), ArgumentOutOfRangeException);
  EXPECT_THROW(create(4, 0), ArgumentOutOfRangeException);
  EXPECT_THROW(create(2, 1, Justification::Right), ArgumentsInconsistentException);
  EXPECT_THROW(create(4, 0.4 * perTread), ArgumentException);
  EXPECT_THROW(create(1.4, 3), RegenerationFailedException);  // wider than its circle
  EXPECT_TRUE(storedForm(document) == before);

  StairsRun& run = addSpiral(2, pi);
  const std::string made = storedForm(document);
  EXPECT_EQ(refusalOf([&] { run.setActualRunWidth(4); }), AscendraFailures::ArcRunWidthTooLongFailure);
  EXPECT_EQ(refusalOf([&] {
              const std::size_t numRisers = riserEndsOf(run).size();
              stairs->setActualTreadDepth(4.1);
              document.regenerate();
              EXPECT_EQ(riserEndsOf(run).size(), numRisers);  // they stay with the path, which fits no such treads
            }),
            AscendraFailures::TreadDepthTooBigFailure);
  EXPECT_EQ(refusalOf([&] { stairs->setActualTreadDepth(1e-10); }),
            AscendraFailures::StairsCommonRunGenerateLayoutFailure);
  EXPECT_THROW(run.setActualRunWidthForAPI(4), ArgumentOutOfRangeException);
  for (const double noRadius : {0., -2.}) EXPECT_FALSE(run.getSpiralRunCellFW()->setRadius(noRadius));
  EXPECT_TRUE(storedForm(document) == made);
}

TEST_F(SpiralRunTest, TakesAnotherPathByItsSide) {
  StairsRun& run = addSpiral(radius, pi / 2, Justification::Right);
  edit([&] {
    EXPECT_TRUE(StairsRun::setLocationPathForSpiralRun(&run, {1, 2, 3}, 2.5, pi / 2, 10 * perTread, true,
                                                       Justification::Right));
  });
  EXPECT_EQ(findFaults(document), "");
  EXPECT_EQ(run.getNumberOfTreads(), 10);
  EXPECT_EQ(run.getBottomElevation(), 3);
  EXPECT_EQ(show(riserEndsOf(run)[0][0]) + show(riserEndsOf(run)[0][1]), "(1,7.5,0)(1,4.5,0)");
}

TEST_F(ShapedRunsTest, ASpiralBeginsAtItsAngleWhereverItsLocationPathLies) {
  constexpr double start = 0.4;
  StairsRun* run = nullptr;
  const auto expectFitting = [&] {
    const auto risers = riserEndsOf(*run);
    const XYZ first = risers.front()[0], last = (risers.back()[0] + risers.back()[1]) / 2;
    EXPECT_NEAR(std::atan2(first.y, first.x), start, 1e-9);
    EXPECT_LT(vecDist(atHeight(run->getStairsPath()->last()->getEnd(1), 0), last), 1e-9);
    EXPECT_EQ(findFaults(document), "");
  };
  for (const auto side :
       {Justification::LeftExterior, Justification::Left, Justification::Right, Justification::RightExterior}) {
    SCOPED_TRACE(side);
    edit([&] { run = StairsRun::createSpiralRun(&document, stairs->getId(), {}, 5, start, 1.5, false, side); });
    expectFitting();
    edit([&] { StairsRunAndLandingUtils::changeRunWidth(run, 4); });
    for (const int times : {1, 2}) {
      SCOPED_TRACE(times);
      edit([&] { StairsRun::setLocationPathForSpiralRun(run, {0, 0, 1}, 6, start, 1.5, false, side); });
      expectFitting();
    }
  }
}

// The path is set before its length turns out to hold no tread.
TEST_F(SpiralRunTest, ARefusedPathChangesNothing) {
  StairsRun& run = addSpiral(radius, pi / 2, Justification::Right);
  const std::string before = storedForm(document);
  edit([&] {
    EXPECT_FALSE(StairsRun::setLocationPathForSpiralRun(&run, {1, 2, 3}, 2.5, 1, 0.1, true, Justification::Right));
  });
  EXPECT_TRUE(storedForm(document) == before);
}

TEST_F(SpiralRunTest, APreviewKeepsItsPath) {
  Transaction transaction(&document, "preview");
  const Owner<GCylindricalHelix> path = StairsRun::createLocationPathForSpiralRun(
      stairs, stairs->getStairsType(), {}, 5, 0, 1, false, Justification::Center);
  StairsRun* run = StairsRun::createSpiralRun(&document, stairs->getId(), path, Justification::Center, true);
  const double length = path->approxLength();
  EXPECT_EQ(run->getCommonRunCellFW()->adjustBasePath(true, false, true), 0);
  EXPECT_EQ(run->getSpiralRunCell()->getBaseHelix()->approxLength(), length);
}

TEST_F(SpiralRunTest, ItsSupportPathsAreHelicesOverTheNosings) {
  const StairsRun& run = addSpiral(radius, -30 * perTread);
  const auto risers = riserEndsOf(run);
  for (int side : {0, 1})
    EXPECT_EQ(show(run.getAllSupportPathCurveLoops()[side].get()),
              show(atHeight(risers.front()[side], 0.5)) + "~" + show(atHeight(risers.back()[side], 15.5)));
  LocalGeomGenerator names;
  Owner<CurveLoop> first;
  ASSERT_EQ(run.getStairsRunCell()->generateMiddleSupportPathLoop(names, 2, 0, first), ErrCode::ok);
  EXPECT_EQ(show(first->first()->getEnd(0)), "(3.5,0,0.5)");
}

TEST_F(SpiralRunTest, DraggedAtItsEndsItGetsWholeTreads) {
  StairsRun& run = addSpiral(radius, 6 * perTread, Justification::Center, 1);
  EXPECT_EQ(drag(run, run.getTopRefFace(), shift({0, 0, 1.2})), ErrCode::ok);
  EXPECT_EQ(placeOf(run), "(1,5.5,0)(0,8,0)");
  EXPECT_EQ(drag(run, run.getFrontRefFace(), turn(1.6)), ErrCode::ok);
  EXPECT_EQ(placeOf(run), "(2,5.5,0)(2,8,0)");
  EXPECT_EQ(drag(run, run.getBottomRefFace(), shift({0, 0, 3})), ErrCode::failed);
  EXPECT_EQ(drag(run, run.getBackRefFace(), turn(15)), ErrCode::ok);  // more than half a turn
  EXPECT_EQ(placeOf(run), "(2,13,0)(2,23,0)");
  EXPECT_EQ(drag(run, run.getFronterRefFace(), turn(-0.3)), ErrCode::ok);
  EXPECT_EQ(placeOf(run), "(2,13,0)(1.7,22.7,0)");
}

TEST_F(SpiralRunTest, DraggedAtASideItKeepsTheOther) {
  StairsRun& run = addSpiral(radius, 6 * perTread);
  const auto radii = [&] { return show({vecLength(riserEndsOf(run)[0][0]), vecLength(riserEndsOf(run)[0][1]), 0}); };
  EXPECT_EQ(drag(run, run.getRightRefFace(0), shift(outwardsAtMiddle(run))), ErrCode::ok);
  EXPECT_EQ(radii(), "(2.5,6.5,0)");
  EXPECT_EQ(drag(run, run.getLeftRefFace(0), shift(outwardsAtMiddle(run) * 0.5)), ErrCode::ok);
  EXPECT_EQ(radii(), "(3,6.5,0)");
  EXPECT_EQ(drag(run, run.getLeftRefFace(0), shift(outwardsAtMiddle(run) * -3.5)), ErrCode::failed);
  EXPECT_EQ(drag(run, run.getCenterRefFace(), shift(outwardsAtMiddle(run) * -4.75)), ErrCode::failed);
  EXPECT_EQ(radii(), "(3,6.5,0)");
  EXPECT_EQ(run.getNumberOfTreads(), 6);
}

TEST_F(SpiralRunTest, WidenedItKeepsItsLocationLineAndItsTreads) {
  const std::tuple<Justification::Enum, double, const char*> cases[] = {{Justification::Left, 1, "(5,9,0)"},
                                                                        {Justification::Left, -1, "(5,1,0)"},
                                                                        {Justification::Center, 1, "(3,7,0)"},
                                                                        {Justification::Right, 1, "(1,5,0)"}};
  for (const auto& [justification, angle, radii] : cases) {
    SCOPED_TRACE(radii);
    StairsRun& run = addSpiral(5, angle, justification);
    const std::size_t numRisers = riserEndsOf(run).size();
    edit([&] { run.setParameterValue(ElementId(RunParameter::actualRunWidth), DoubleParameterValue(4)); });
    EXPECT_EQ(findFaults(document), "");
    const auto risers = riserEndsOf(run);
    ASSERT_EQ(risers.size(), numRisers);
    EXPECT_EQ(show({vecLength(risers[0][0]), vecLength(risers[0][1]), 0}), radii);
    EXPECT_NEAR(vecDist(risers[0][0] + risers[0][1], risers[1][0] + risers[1][1]) / 2, 1, 1e-9) << "the tread depth";
    EXPECT_NEAR(run.getStairsPath()->first()->getEnd(0).z, run.getBottomElevation(), 1e-9);
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

TEST_F(SpiralRunTest, ShowsHandlesAndDimensions) {
  const StairsRun& run = addSpiral(radius, 6 * perTread);
  const DBView plan(&document, DBViewKind::FloorPlan);
  const auto handles = [&](const DBView* view) {
    crs::Set<Pick> picks;
    run.getCommonRunCell()->getPicks4KnownShapeHandleCtrls(picks);
    std::map<int, ShapeHandleControlData> shown;
    for (const Pick& pick : picks)
      if (ShapeHandleControlData data;
          run.getCommonRunCell()->getShapeHandleControlDataImpl(&document, view, pick, &data))
        shown[pick.last()->getTags().back()] = data;
    return shown;
  };
  auto shown = handles(nullptr);
  EXPECT_EQ(shown.size(), 9u);
  EXPECT_EQ(
      show(shown[run.getFronterRefFace()->getTag()].position) + show(shown[run.getFronterRefFace()->getTag()].arrow),
      "(4,0,0.5)(0,-1,0)");
  EXPECT_EQ(show(shown[run.getRightRefFace(0)->getTag()].position), show(atHeight(outwardsAtMiddle(run) * 5.5, 1.75)));
  EXPECT_EQ(handles(&plan).size(), 7u);

  OwnerArr<Dimension> dimensions;
  ASSERT_EQ(run.createSelfDims(&document, Pick(run.getId()), {}, 1, &plan, &dimensions, nullptr), ErrCode::ok);
  ASSERT_EQ(dimensions.count(), 2);
  EXPECT_NEAR(dimensions[0]->getValue(), 3, 1e-9);
  EXPECT_NEAR(dimensions[1]->getValue(), 6 * perTread, 1e-9);

  const StairsRun& upper = addRunAfter(run, 3, 2);
  edit([&] { StairsLanding::createAutomaticLanding(&document, run.getId(), upper.getId()); });
  EXPECT_EQ(handles(nullptr).size(), 7u);
  const DebugModes::DebugModeScope dots("ECO_EnableRunHollowDotControl");
  EXPECT_EQ(handles(nullptr)[run.getBackRefFace()->getTag()].kind, static_cast<int>(HandleKind::HollowDot));
}

TEST_F(SpiralRunTest, DragsTakeWhatIsJoinedAlong) {
  StairsRun& run = addSpiral(radius, 6 * perTread);
  const StairsRun& upper = addRunAfter(run, 3, 8);
  edit([&] { StairsLanding::createAutomaticLanding(&document, run.getId(), upper.getId()); });
  const auto expectToFollow = [&](double top) {
    EXPECT_EQ(upper.getBottomElevation(), top);
    for (int side : {0, 1})
      EXPECT_NEAR(vecDist(riserEndsOf(run).back()[side], riserEndsOf(upper).front()[side]), 3, 1e-6);
  };
  EXPECT_EQ(drag(run, run.getBackRefFace(), turn(2)), ErrCode::ok);
  expectToFollow(4.5);
  EXPECT_EQ(drag(run, run.getFronterRefFace(), turn(-1)), ErrCode::ok);
  expectToFollow(5);
  EXPECT_EQ(drag(run, run.getCenterRefFace(), shift(outwardsAtMiddle(run) * 2)), ErrCode::ok);
  EXPECT_NEAR(run.getSpiralRunCell()->getBasePathRadius(), 6, 1e-9);
  expectToFollow(5);
}

}  // namespace
