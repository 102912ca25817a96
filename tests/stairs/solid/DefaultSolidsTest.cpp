// The default types in all plans, against volumes computed by hand.
#include "TolvaneDB/PatternHelper.h"
#include "TolvaneDB/StyleSettings.h"
#include "curves/DrawnCurves.h"
#include "frame/Categories.h"
#include "stairs/solid/SolidHouse.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportType.h"

namespace {

using Method = StairsConstructionMethod;

double treadsAndRisersOfRun(const SolidHouse::Sizes& s, int numRisers, bool standsOnFloor) {
  return s.width * ((numRisers - 1) * (s.depth + s.nosing) * s.tread +
                    s.riserThickness * (numRisers * s.riser - (standsOnFloor ? s.tread : 0)));
}

// Steps on a waist, less the corner below what the run stands on.
double bodyOfRun(const SolidHouse::Sizes& s, int numRisers, double depthBelowBase) {
  const double cutOff = s.tread + s.uprightWaist() - depthBelowBase;
  return s.width * ((numRisers - 1) * s.depth * (s.riser / 2 + s.uprightWaist()) - cutOff * cutOff / (2 * s.slope()));
}

// A slab, and the wedge by which the underside of the run below rises to it.
double bodyOfLanding(const SolidHouse::Sizes& s, const StairsLanding& landing) {
  const double below = s.riser + s.tread + s.uprightWaist() - landing.getThickness();
  return areaOf(landing) * (landing.getThickness() - s.tread) + s.width * below * below / (2 * s.slope());
}

class DefaultSolids : public testing::TestWithParam<std::tuple<FlightPlan, Method::Enum>> {};

TEST_P(DefaultSolids, AgreeWithTheSizesOfTheType) {
  const auto& [plan, method] = GetParam();
  SolidHouse house(plan, method);
  const SolidHouse::Sizes s = house.sizes();
  for (int i = 0; i < house.runs.count(); ++i) {
    SCOPED_TRACE(i);
    const StairsRun& run = house.run(i);
    const int risers = run.getActualNumberOfRisers();
    EXPECT_NEAR(volumeOf(treadsOf(run)), treadsAndRisersOfRun(s, risers, i == 0), 1e-7);
    EXPECT_EQ(treadsOf(run).numSolids(), 2 * risers - 1);
    const Outline box = *treadsOf(run).computeBBox();
    EXPECT_NEAR(box.getMin().z, run.getBottomElevation() - (i ? s.tread : 0), 1e-7);
    EXPECT_NEAR(box.getMax().z, run.getTopElevation() - s.tread, 1e-7);
    if (method == Method::Assembled) {
      EXPECT_TRUE(bodyOf(run).geomIsEmpty());
      const double underLanding = i < house.landings.count() ? drawingTolerance : 0;
      EXPECT_NEAR(volumeOf(*run.getFillerGeom()), ((risers - 1) * s.depth + underLanding) * s.width * 5 * s.riser,
                  1e-7);
      EXPECT_EQ(run.getFillerGeom()->numSolids(), 1);
      continue;
    }
    const double below = i ? house.landing(i - 1).getThickness() : 0;
    EXPECT_NEAR(volumeOf(bodyOf(run)), bodyOfRun(s, risers, below), 1e-7);
    EXPECT_EQ(bodyOf(run).numSolids(), 1);
    EXPECT_NEAR(bodyOf(run).computeBBox()->getMin().z, run.getBottomElevation() - below, 1e-7);
  }
  for (int i = 0; i < house.landings.count(); ++i) {
    const StairsLanding& landing = house.landing(i);
    EXPECT_NEAR(volumeOf(treadsOf(landing)), (areaOf(landing) + s.nosing * s.width) * s.tread, 1e-7);
    EXPECT_NEAR(treadsOf(landing).computeBBox()->getMax().z, landing.getBaseElevation(), 1e-7);
    EXPECT_NEAR(volumeOf(bodyOf(landing)), method == Method::Assembled ? 0 : bodyOfLanding(s, landing), 1e-7);
  }
  EXPECT_EQ(findFaults(house.document), "");
}

INSTANTIATE_TEST_SUITE_P(
    Plans, DefaultSolids,
    testing::Combine(testing::Values(oneFlight, backOnTheLeft, FlightPlan{"Straight", {FlightPlan::Straight}, -2, 7},
                                     FlightPlan{"Left", {FlightPlan::Left}, 3, 7},
                                     FlightPlan{"Right", {FlightPlan::Right}, 3, 7, {5, 5, 0}, 2},
                                     FlightPlan{"BackOnTheRight", {FlightPlan::BackOnTheRight}, 3, 7}),
                     testing::Values(Method::Assembled, Method::CastInPlace, Method::Precast)));

TEST(SolidMaterials, ComeFromTheTypes) {
  SolidHouse house(backOnTheLeft, Method::CastInPlace);
  ElementId tread, riser, run, landing;
  house.change([&] {
    house.runType().setTreadMaterialId(tread = house.addMaterial());
    house.runType().setRiserMaterialId(riser = house.addMaterial());
    house.runType().setRunMaterialId(run = house.addMaterial());
    house.landingType().setLandingMaterialId(landing = house.addMaterial());
  });
  using Count = std::map<ElementId, int>;
  const auto count = [](const Geometry& solids) {
    Count result;
    for (const Owner<Geometry>& solid : splitGeometryComponents(solids)) {
      std::set<ElementId> materials;
      for (const Face* face : solid->getFaces()) materials.insert(face->getMaterialId());
      for (ElementId material : materials) ++result[material];
    }
    return result;
  };
  const int risers = house.run(0).getActualNumberOfRisers();
  EXPECT_EQ(count(treadsOf(house.run(0))), (Count{{tread, risers - 1}, {riser, risers}}));
  EXPECT_EQ(count(treadsOf(house.landing(0))), (Count{{tread, 1}}));
  EXPECT_EQ(count(bodyOf(house.run(1))), (Count{{run, 1}}));
  EXPECT_EQ(count(bodyOf(house.landing(0))), (Count{{landing, 1}}));
  EXPECT_EQ(count(*house.run(1).getFillerGeom()), (Count{{invalidElementId, 1}}));

  const PatternHelper& pattern = *house.run(1).getPatternHelper();
  EXPECT_EQ(pattern.getFaceMaterial(bodyOf(house.run(1)).getFaces().front()->getTag()).id, run);
  EXPECT_FALSE(pattern.elementUsesDefaultsForMaterials(nullptr));
}

TEST(SolidMaterials, OfASupportComeFromItsTypeOrElseItsCategory) {
  SolidHouse house(oneFlight, Method::Assembled);
  const StairsSupport& support = *house.document.all<StairsSupport>().front();
  const auto material = [&] {
    return support.getPatternHelper()->getFaceMaterial(support.getGeometry()->getFaces().front()->getTag()).id;
  };
  EXPECT_EQ(material(), invalidElementId);
  ElementId steel, oak;
  house.change([&] {
    steel = house.addMaterial();
    house.document.getStyleSettings().getCategoryTable().setMaterialId(StairsCategory::supports.below, steel);
  });
  EXPECT_EQ(material(), steel);
  house.change(
      [&] { house.document.get<StairsSupportType>(support.getTypeId())->setMaterialId(oak = house.addMaterial()); });
  EXPECT_EQ(material(), oak);
}

}  // namespace
