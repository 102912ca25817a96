#include <functional>

#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/MoveElements.h"
#include "fixtures/House.h"
#include "fixtures/Loops.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"

namespace {

using Turn = FlightPlan;
constexpr double metre = 1 / metresPerFoot;
constexpr auto metric = DisplayUnitSystem::Metric;

const FlightPlan plans[] = {
    {"OneFlightFromACellar", {}, -2.6 * metre, 2.6 * metre, {}, pi / 2, metric},
    {"StraightAndFarAway", {Turn::Straight}, 0, 3 * metre, {5000, -3000, 0}, 0.7, metric},
    {"LToTheLeft", {Turn::Left}, 3, 9.5},
    {"LToTheRight", {Turn::Right}, 0, 12, {-100, 40, 0}, 2.5},
    {"UToTheLeft", {Turn::BackOnTheLeft}, 0, 3 * metre, {}, 0, metric},
    {"UToTheRightInATower", {Turn::BackOnTheRight}, 300, 10, {1000, 2000, 0}, -1.1},
    {"AroundAWell", {Turn::Left, Turn::Left}, 0, 14},
    {"StraightThenBack", {Turn::Straight, Turn::BackOnTheLeft}, 1, 5 * metre, {7, 7, 0}, 0.3, metric},
};

class Road : public testing::TestWithParam<FlightPlan> {
 protected:
  // Along the first flight.
  Trf shiftBy(double length) const {
    const double direction = GetParam().direction;
    Trf trf;
    trf.setToTranslation(XYZ(std::cos(direction), std::sin(direction), 0) * length);
    return trf;
  }
  void deepenFirstLanding(double by) {
    const Trf trf = shiftBy(by);
    if (house.landing(0).isUShape())
      house.landing(0).getAutomaticLandingCellForWrite()->transformUShapeMiddleLines(trf);
    else
      house.run(1).transform_(&trf, {}, nullptr);
  }
  // In one regeneration; and undo brings everything back.
  void expectToFollow(const char* what, const std::function<void()>& change) {
    SCOPED_TRACE(what);
    const std::string before = storedForm(document), shape = describe(stairs);
    Transaction transaction(&document, what);
    change();
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    EXPECT_EQ(findFaults(document), "");
    EXPECT_NE(describe(stairs), shape);
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    EXPECT_EQ(document.regeneration().trace().rounds, 0) << document.regeneration().trace().toText();
    EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
    document.undo();
    EXPECT_TRUE(storedForm(document) == before);
  }
  // The paths of the runs and the boundaries of the landings lie where the transform takes them.
  void expectToMove(const char* what, ElementId picked, const Trf& trf) {
    std::vector<XYZ> images;
    for (const XYZ& corner : corners()) images.push_back(trf.transformPoint(corner));
    expectToFollow(what, [&] {
      EXPECT_EQ(transformElements(document, {picked}, trf), ErrCode::ok);
      EXPECT_EQ(document.regenerate(), ErrCode::ok);
      EXPECT_EQ(document.regeneration().trace().rounds, 0) << document.regeneration().trace().toText();
      const std::vector<XYZ> moved = corners();
      EXPECT_EQ(moved.size(), images.size());
      for (const XYZ& image : images)
        EXPECT_TRUE(std::ranges::any_of(moved, [&](const XYZ& corner) { return vecDist(corner, image) < 1e-6; }))
            << show(image);
    });
  }
  std::vector<XYZ> corners() const {
    std::vector<XYZ> found;
    for (ElementId id : stairs.getStairsRunsAndLandings()) {
      const auto* component = document.get<StairsRunAndLanding>(id);
      const Owner<CurveLoop> loop =
          component->isRun() ? component->getStairsPath() : as<StairsLanding>(component)->getBoundaryCurves();
      for (const auto& curve : loop->getCurveArray())
        for (const int end : {0, 1}) found.push_back(curve->getEnd(end));
    }
    return found;
  }
  void raise(ElementId level, double by) { house.level(level).setElevation(house.level(level).getElevation() + by); }

  House house{GetParam()};
  ADocument& document = house.document;
  StairsElement& stairs = house.stairs();
};
INSTANTIATE_TEST_SUITE_P(Plans, Road, testing::ValuesIn(plans), [](const auto& info) { return info.param.name; });

TEST_P(Road, LeadsFromLevelToLevelAndIntoAFile) {
  EXPECT_EQ(findFaults(document), "");
  EXPECT_EQ(stairs.getTotalNumberOfRisers(), stairs.getDesiredNumberOfRisers());
  EXPECT_NEAR(stairs.getTotalNumberOfRisers() * stairs.getActualRiserHeight(), GetParam().height, 1e-9);
  EXPECT_EQ(house.scope->commit(), ErrCode::ok);
  EXPECT_TRUE(document.reportedFailures().empty()) << "it reaches both levels and hangs together";

  const auto loaded = ADocument::fromBytes(document.toBytes());
  EXPECT_TRUE(storedForm(*loaded) == storedForm(document));
  EXPECT_EQ(findFaults(*loaded), "");
  // The loaded stairs is as alive as the old one.
  for (ADocument* each : {&document, loaded.get()}) {
    Transaction transaction(each, "edit");
    each->get<StairsElement>(house.stairsId)->setActualTreadDepth(1);
    each->get<Level>(house.upper)->setElevation(GetParam().ground + GetParam().height - 0.3);
    EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
    EXPECT_EQ(findFaults(*each), "");
  }
  EXPECT_EQ(describe(*loaded->get<StairsElement>(house.stairsId)), describe(stairs));
}

TEST_P(Road, FollowsEachChangeWhileItIsEdited) {
  expectToFollow("tread depth", [&] { stairs.setActualTreadDepth(1); });
  expectToFollow("riser height", [&] { stairs.setDesiredNumberOfRisers(stairs.getDesiredNumberOfRisers() + 2); });
  expectToFollow("run width", [&] { house.run(0).setActualRunWidthForAPI(3.4); });
  if (!house.landings.empty()) expectToFollow("landing depth", [&] { deepenFirstLanding(0.4); });
}

TEST_P(Road, FollowsItsLevels) {
  house.scope->commit();
  const auto expectToReachThem = [&](const char* what, const std::function<void()>& change) {
    expectToFollow(what, [&] {
      change();
      document.regenerate();
      EXPECT_TRUE(stairs.areComponentsExpandedBetweenElevationRange()) << what;
    });
  };
  expectToReachThem("upper level", [&] { raise(house.upper, -0.25); });
  expectToReachThem("lower level", [&] { raise(house.ground, 0.2); });
  expectToReachThem("both levels", [&] { raise(house.ground, 7), raise(house.upper, 7); });
}

TEST_P(Road, MovesAsAWhole) {
  Trf shift, turn, mirror;
  shift.setToTranslation({3, -20, 0});
  turn.setToRotationAtPoint({10, 5, 0}, zAxis, 0.8);
  mirror.setToMirror({4, 0, 0}, {0.6, 0.8, 0});
  const auto expectToMoveBy = [&](const Trf& trf, const char* what) {
    expectToMove(what, house.stairsId, trf);
    if (!stairs.isInEditMode()) expectToMove(what, house.runs[0], trf);
    if (!stairs.isInEditMode() && !house.landings.empty()) expectToMove(what, house.landings[0], trf);
  };
  for (const bool isFinished : {false, true}) {
    if (isFinished) house.scope->commit();
    expectToMoveBy(shift, "shift");
    expectToMoveBy(turn, "turn");
    expectToMoveBy(mirror, "mirror");
  }
}

TEST(FinishedStairs, ForgetsTheOutlineOfADeletedRun) {
  House house({});
  house.scope->commit();
  EXPECT_FALSE(house.stairs().getStairsBndryCurves2d().empty());
  house.edit([&] { house.document.deleteElementAndChildren(house.runs[0]); });
  EXPECT_TRUE(house.stairs().getStairsBndryCurves2d().empty());
}

}  // namespace
