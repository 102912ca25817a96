// What the choices of a run type do to treads, risers and bodies.
#include "TolvaneDB/FailureMessage.h"
#include "frame/AscendraFailures.h"
#include "stairs/solid/SolidHouse.h"

namespace {

using Connection = StairsRiserToTreadConnection;

// Along x from 0, centred on y = 0.
const FlightPlan alongX{"AlongX", {}, 3, 4};

class TreadShapes : public testing::Test, public SolidHouse {
 protected:
  explicit TreadShapes(StairsConstructionMethod::Enum method = StairsConstructionMethod::Assembled)
      : SolidHouse(alongX, method) {}
  CurveLoop rectangle(double x0, double x1, double bottom) {
    return closedPolyline({{x0, 0, 0}, {x1, 0, 0}, {x1, bottom, 0}, {x0, bottom, 0}});
  }
  double treads() { return volumeOf(treadsOf(run(0))); }
  double plainRisers() const { return s.width * s.riserThickness * (n * s.riser - s.tread); }

  const Sizes s = sizes();
  const int n = run(0).getActualNumberOfRisers();
};

TEST_F(TreadShapes, RisersStandBehindOrOnTreadsOrAreOneWithThem) {
  for (const bool slanted : {false, true})
    for (const auto connection : {Connection::RiserBehindTread, Connection::TreadUnderRiser, Connection::JoinAll}) {
      SCOPED_TRACE(testing::Message() << slanted << " " << connection);
      change([&] {
        runType().setRiserIsSlanted(slanted);
        runType().setRiserTreadConnection(connection);
      });
      const double across = s.riserThickness * std::hypot(1, slanted ? s.nosing / s.riser : 0);
      const bool under = connection == Connection::TreadUnderRiser;
      const double risers = across * (n * s.riser - (under ? n : 1) * s.tread);
      const double expected = s.width * ((n - 1) * (s.depth + s.nosing + (under ? across : 0)) * s.tread + risers);
      EXPECT_NEAR(treads(), expected, 1e-7);
      EXPECT_EQ(treadsOf(run(0)).numSolids(), connection == Connection::JoinAll ? 1 : 2 * n - 1);
      EXPECT_NEAR(treadsOf(run(0)).computeBBox()->getMin().x, 0, 1e-7);

      Geometry united;
      OwnerArr<Geometry> parts = splitGeometryComponents(treadsOf(run(0)));
      ASSERT_EQ(uniteSolids(united, parts), ErrCode::ok);
      EXPECT_NEAR(volumeOf(united), expected, 1e-7) << "parts overlap";
      EXPECT_EQ(united.numSolids(), 1) << "parts do not touch";
    }
}

TEST_F(TreadShapes, NosingsGoRoundTheChosenSides) {
  const double width = 0.05, height = 0.1, slab = s.depth + s.nosing - width;
  change([&] { runType().setNosingProfileTypeId(addProfile(rectangle(-width, 0, -height))); });
  using Placement = StairsNosingPlacement;
  for (const auto& [placement, left, right] : {std::tuple(Placement::FrontOnly, 0, 0),
                                               {Placement::FrontAndLeft, 1, 0},
                                               {Placement::FrontAndRight, 0, 1},
                                               {Placement::FrontLeftAndRight, 1, 1}}) {
    SCOPED_TRACE(placement);
    change([&, placement = placement] { runType().setNosingPlacement(placement); });
    const double length = s.width + (left + right) * (slab + width);
    EXPECT_NEAR(treads(), plainRisers() + (n - 1) * (slab * s.tread * s.width + width * height * length), 1e-7);
    EXPECT_EQ(treadsOf(run(0)).numSolids(), 2 * n - 1);
    const Outline box = *treadsOf(run(0)).computeBBox();
    EXPECT_EQ(show(XYZ(box.getMin().x, box.getMin().y, box.getMax().y)),
              show(XYZ(0, -s.width / 2 - right * width, s.width / 2 + left * width)));
  }
}

// It has the nosing of the riser below it.
TEST(LandingShapes, ANosingRunsAlongTheRiserOfTheRunBelow) {
  SolidHouse house({"Turn", {FlightPlan::Left}, 3, 4}, StairsConstructionMethod::Assembled);
  const SolidHouse::Sizes s = house.sizes();
  const auto volume = [&] { return volumeOf(treadsOf(house.landing(0))); };
  const double plain = volume();
  house.change([&] {
    house.runType().setNosingProfileTypeId(
        house.addProfile(closedPolyline({{-0.05, 0, 0}, {0, 0, 0}, {0, -0.1, 0}, {-0.05, -0.1, 0}})));
  });
  EXPECT_NEAR(volume(), plain - s.width * 0.05 * (s.tread - 0.1), 1e-7);
  house.change([&] { house.run(0).setEndWithRiser(false); });
  const double withoutRiser = volume();
  house.change([&] { house.runType().setNosingProfileTypeId(invalidElementId); });
  EXPECT_NEAR(volume(), withoutRiser, 1e-7);
}

TEST_F(TreadShapes, RoundNosingsOnThreeSides) {
  const double radius = s.tread / 2, slab = s.depth + s.nosing - radius;
  CurveLoop bullnose;
  bullnose.append(GArc::create3PntArc({0, 0, 0}, {-radius, -radius, 0}, {0, -s.tread, 0}));
  bullnose.append(makeOwner<GLine>(XYZ(0, -s.tread, 0), XYZ()));
  bullnose.updateOpenStatus();
  change([&] {
    runType().setNosingProfileTypeId(addProfile(std::move(bullnose)));
    runType().setNosingPlacement(StairsNosingPlacement::FrontLeftAndRight);
  });
  const double centroid = 4 * radius / (3 * pi), length = s.width + 2 * slab + 4 * centroid;
  EXPECT_NEAR(treads(), plainRisers() + (n - 1) * (slab * s.tread * s.width + pi * radius * radius / 2 * length), 1e-5);
}

TEST_F(TreadShapes, ProfilesReplaceTreadsAndRisers) {
  change([&] {
    runType().setTreadProfileTypeId(addProfile(closedPolyline({{0, 0, 0}, {0.8, 0, 0}, {0, -0.1, 0}})));
    runType().setRiserProfileTypeId(addProfile(closedPolyline({{0.1, -0.2, 0}, {0.2, -0.2, 0}, {0.1, -0.5, 0}})));
  });
  EXPECT_NEAR(treads(), s.width * ((n - 1) * 0.04 + n * 0.015), 1e-7);
  EXPECT_NEAR(treadsOf(run(0)).computeBBox()->getMax().x, (n - 1) * s.depth + 0.2, 1e-7);
}

TEST_F(TreadShapes, EndsWithoutRisers) {
  change([&] {
    run(0).setBeginWithRiser(false);
    run(0).setEndWithRiser(false);
  });
  EXPECT_NEAR(treads(),
              s.width * (((n - 1) * s.depth + (n - 2) * s.nosing) * s.tread + (n - 2) * s.riser * s.riserThickness),
              1e-7);
  change([&] { runType().setHasRiser(false); });
  EXPECT_EQ(treadsOf(run(0)).numSolids(), n - 1);
  change([&] { runType().setHasTread(false); });
  EXPECT_TRUE(treadsOf(run(0)).geomIsEmpty());
}

TEST_F(TreadShapes, TreadsWithoutThicknessAreRefused) {
  EXPECT_NE(edit([&] { runType().setTreadThickness(0); }), TransactionStatus::Committed);
  EXPECT_EQ(document.reportedFailures().back()->getFailureDefinitionId(), AscendraFailures::OnlyMonolithicStairs);
  EXPECT_NEAR(treads(), plainRisers() + (n - 1) * (s.depth + s.nosing) * s.tread * s.width, 1e-7);
}

class BodyShapes : public TreadShapes {
 protected:
  BodyShapes() : TreadShapes(StairsConstructionMethod::CastInPlace) {}
  double body() { return volumeOf(bodyOf(run(0))); }
};

TEST_F(BodyShapes, SteppedUnderside) {
  change([&] { runType().setUndersideSurfaceType(StairsUndersideSurfaceType::Stepped); });
  const double belowFloor = (s.waist + s.tread - s.riser) * (s.depth + s.waist);
  EXPECT_NEAR(body(), s.width * (s.waist * ((n - 1) * s.depth + (n - 2) * s.riser) - belowFloor), 1e-7);
  EXPECT_EQ(bodyOf(run(0)).numSolids(), 1);
}

TEST_F(BodyShapes, ExtendsBelowTheBase) {
  change([&] { run(0).setExtendBelowRiserBase(-2); });
  EXPECT_NEAR(body(), s.width * (n - 1) * s.depth * (s.riser / 2 + s.uprightWaist()), 1e-7);
}

TEST_F(BodyShapes, FillsUpToSlantedRisers) {
  change([&] { runType().setRiserIsSlanted(true); });
  Geometry all;
  OwnerArr<Geometry> parts = splitGeometryComponents(treadsOf(run(0)));
  parts.append(bodyOf(run(0)).copy());
  ASSERT_EQ(uniteSolids(all, parts), ErrCode::ok);
  EXPECT_NEAR(volumeOf(all), body() + treads(), 1e-7) << "they overlap";
  // Seen from the side there is no hole between them.
  for (const Face* face : all.getFaces()) EXPECT_EQ(face->getEdgeLoops().count(), 1);
}

TEST_F(BodyShapes, BearsTheNosingsWithoutTreadsAndRisers) {
  change([&] {
    runType().setHasTread(false);
    runType().setHasRiser(false);
    runType().setNosingLength(0.1);
  });
  const double bare = body();
  change([&] { runType().setNosingProfileTypeId(addProfile(rectangle(-0.1, 0, -0.15))); });
  EXPECT_NEAR(body() - bare, (n - 1) * 0.1 * 0.15 * s.width, 1e-7);
  EXPECT_EQ(bodyOf(run(0)).numSolids(), 1);
  EXPECT_TRUE(treadsOf(run(0)).geomIsEmpty());
}

TEST(SteppedBodies, MeetTheirLanding) {
  SolidHouse house(backOnTheLeft, StairsConstructionMethod::CastInPlace);
  house.change([&] { house.runType().setUndersideSurfaceType(StairsUndersideSurfaceType::Stepped); });
  const SolidHouse::Sizes s = house.sizes();
  const StairsLanding& landing = house.landing(0);
  // The last box of the run below goes on under the landing.
  const double step = s.riser + s.tread + s.waist - landing.getThickness();
  EXPECT_NEAR(volumeOf(bodyOf(landing)),
              areaOf(landing) * (landing.getThickness() - s.tread) + step * s.waist * s.width, 1e-7);
  EXPECT_NEAR(bodyOf(house.run(1)).computeBBox()->getMin().z, landing.getBaseElevation() - landing.getThickness(),
              1e-7);
}

}  // namespace
