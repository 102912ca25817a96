/*
 * Compares plan drawings, as text or by the height of the cut bodies, to show where a plan region
 * replaces the cut height of its view. The region tests first draw at a high and a low cut, then
 * add regions and expect one of these two results again. The sketched stairs share a fixture that
 * finishes the stairs before it makes the plan; their last test counts labels by phase.
 */
#include "Lumora/InstanceQueries.h"
#include "Orbisk/Geometry.h"
#include "TolvaneDB/CopyElements.h"
#include "fixtures/Drawings.h"
#include "fixtures/OlderStairs.h"
#include "fixtures/Railings.h"
#include "railing/rail/ContinuousRail.h"

namespace {

const Outline wholeSite({-50, -50, 0}, {50, 50, 0});

TEST(PlanRegions, OneRegionCutsAStairsAndItsRailingsAtItsOwnHeight) {
  HouseWithRailings house({.turns = {FlightPlan::BackOnTheLeft}});
  ElementId freeRailing;
  house.edit([&] {
    const CurveLoop path = polyline({{0, -9, 0}, {8, -9, 0}});
    freeRailing =
        BaseRailing::create(&house.document, &path, defaultRailingType(house.document), house.ground)->getId();
    house.document.get<BaseRailing>(freeRailing)->setParameterValue(ElementId(-1008621), DoubleParameterValue(2));
  });
  DBViewPlan& plan = addPlan(house.document, house.ground);
  const auto picture = [&] { return Drawing(plan).describe(); };
  setCutHeight(plan, 7);
  const std::string high = picture();
  setCutHeight(plan, 4);
  const std::string low = picture();
  // Without a difference between the two cuts the comparisons below would prove nothing.
  ASSERT_NE(high, low);

  house.edit([&] { plan.addPlanRegion(Outline({60, 0, 0}, {70, 9, 0}), {.cutPlane = 1}); });
  EXPECT_EQ(picture(), low) << "that one lies elsewhere";
  // The plan itself is still cut at 4, so the high picture can come only from the region.
  house.edit([&] { plan.addPlanRegion(wholeSite, {.cutPlane = 7}); });
  EXPECT_EQ(picture(), high);
  EXPECT_EQ(Drawing(*ADocument::fromBytes(house.document.toBytes())->get<DBView>(plan.getId())).describe(), high);
  // Both regions cover the whole site, at 7 and at 2; the plan falls back to its own 4.
  house.edit([&] { plan.addPlanRegion(wholeSite, {.cutPlane = 2}); });
  EXPECT_EQ(picture(), low) << "two regions change nothing";
  house.document.undo();
  EXPECT_EQ(picture(), high);

  // Counts on all() listing regions in the order they were added: back() is then the one at 7, not
  // the one far off.
  const ElementId region = house.document.all<PlanRegion>().back()->getId();
  crs::Map<ElementId, ElementId> copies;
  house.edit([&] { EXPECT_EQ(copyElementsInPlace(&house.document, {region}, copies), ErrCode::ok); });
  house.edit([&] { house.document.deleteElementAndChildren(region); });
  EXPECT_EQ(picture(), high) << "its copy holds";
  // The copied plan keeps the cut height of 4 but gets no region, hence the low picture.
  house.edit([&] { EXPECT_EQ(copyElementsInPlace(&house.document, {plan.getId()}, copies), ErrCode::ok); });
  EXPECT_EQ(Drawing(*house.document.get<DBView>(copies[plan.getId()])).describe(), low)
      << "regions stay with their plan";
}

TEST(PlanRegions, OneUnderHalfAStairsCutsTheRailingBesideItToo) {
  HouseWithRailings house;
  DBViewPlan& plan = addPlan(house.document, house.ground);
  const auto topOfBodies = [&] {
    // Starts at 0, so bodies wholly below that height would not count.
    double top = 0;
    for (const BaseRailing* railing : house.railings())
      for (const ContinuousRail* rail : railing->getContinuousRails()) {
        const auto graphics = plan.getGRep_Impl(rail->getId());
        for (const PlacedGeometry& body : collectGeometries(*graphics))
          top = std::max(top, body.geometry->computeOwnOutline(body.placement).getMax().z);
      }
    return top;
  };
  setCutHeight(plan, 2);
  const double low = topOfBodies();
  setCutHeight(plan, 8);
  EXPECT_GT(topOfBodies(), low + 2);
  // The region reaches only up to y = 0, yet the maximum over all railings falls to the low value;
  // one railing still cut at 8 would keep it up.
  house.edit([&] { plan.addPlanRegion(Outline({-50, -50, 0}, {50, 0, 0}), {.cutPlane = 2}); });
  EXPECT_NEAR(topOfBodies(), low, 1e-6);
}

class SketchedStairsInPlan : public OlderStairsTest {
 protected:
  SketchedStairsInPlan() {
    drawStraight();
    finish();
    plan = DBViewPlan::createDeprecated(&document, invalidElementId, ground);
    plan->setViewRange({.cutPlane = 1.2});
  }
  DBViewPlan* plan = nullptr;
};

TEST_F(SketchedStairsInPlan, IsCutByItsPlanRegion) {
  const std::string low = Drawing(*plan).describe();
  plan->setViewRange({.cutPlane = 2.7});
  ASSERT_NE(Drawing(*plan).describe(), low);
  plan->addPlanRegion(wholeSite, {.cutPlane = 1.2});
  EXPECT_EQ(Drawing(*plan).describe(), low);
}

TEST_F(SketchedStairsInPlan, HasNoLabelInThePhaseInWhichItIsDemolished) {
  const ElementId first = document.addElement(makeOwner<Element>()), second = document.addElement(makeOwner<Element>());
  // An empty demolished id means still standing, an empty shown id a view without a phase; both
  // keep the label. A stairs created and demolished in the same phase has none there either.
  const struct {
    ElementId created, demolished, shown;
    std::size_t numLabels;
  } cases[] = {{first, {}, second, 1},
               {first, second, first, 1},
               {first, second, second, 0},
               {second, second, second, 0},
               {first, second, {}, 1}};
  for (const auto& [created, demolished, shown, numLabels] : cases) {
    stairs().setPhaseCreated_(created);
    stairs().setPhaseDemolished_(demolished);
    plan->setViewPhaseId(shown);
    EXPECT_EQ(Drawing(*plan).texts.size(), numLabels);
  }
}

}  // namespace
