#include "../railing/symbol/Balusters.h"
#include "TolvaneDB/AUnits.h"
#include "designs/building/Building.h"
#include "designs/laws/RailingLaw.h"
#include "fixtures/ShapedRuns.h"
#include "stairs/element/StairsType.h"
#include "stairs/run/winder/StairsWinderRunCell.h"

namespace {

struct HouseWithBars : HouseWithRailings {
  explicit HouseWithBars(const FlightPlan& plan) : HouseWithRailings(plan) {
    edit([&] {
      const BarRailingType bars(document);
      for (BaseRailing* railing : railings()) railing->changeTypeId(bars.id);
    });
  }
};

TEST(RailingLaw, HoldsOnFlights) {
  for (const FlightPlan::Turn turn : {FlightPlan::Straight, FlightPlan::Left, FlightPlan::BackOnTheRight}) {
    const FlightPlan plan{.turns = {turn}, .ground = 1, .height = 9, .direction = 0.3};
    EXPECT_EQ(findRailingFaults(HouseWithRailings(plan).document), "");
    EXPECT_EQ(findRailingFaults(HouseWithBars(plan).document), "");
  }
}

Design shapeOf(unsigned seed, std::string_view name) {
  return designOf(seed, *std::ranges::find(allShapes(), name, &Shape::name));
}

// Two narrow winders under a steep piece, the steps of the next flight beside the foot of a rail, a rail that goes
// upright, one that cuts a corner of 30 degrees, treads that run to one point, the inner side of a narrow spiral, up to
// five winders about a post, and a landing whose sides miss each other by a hair.
TEST(RailingLaw, HoldsWhereRailsAreSteepOrCutCorners) {
  for (const auto& [seed, name, roundedTo] : {std::tuple(800001880u, "U winder", 0.),
                                              {800000885u, "U", 0.},
                                              {323000712u, "three flights", 0.},
                                              {800001390u, "turn", 0.},
                                              {2064001919u, "angled winder", 0.},
                                              {1710014146u, "angled winder", 0.},
                                              {2146001951u, "spiral", 0.},
                                              {713u, "winders at post", 0.},
                                              {715u, "winders at post", 0.},
                                              {1000000571u, "winders at post", 0.},
                                              {702u, "older post", 0.},
                                              {310000004u, "older walk", 1e-4}}) {
    SCOPED_TRACE(name);
    Design design = shapeOf(seed, name);
    design.place.roundedTo = roundedTo / metresPerFoot;
    EXPECT_EQ(findRailingFaults(*build(design)), "");
  }
}

// The treads of its middle side are even, but not the ones in the corners, past which the rail is as straight as it
// can.
TEST(RailingLaw, HoldsOnAWinderWithAnEvenSide) {
  ADocument document;
  ElementId ground, upper;
  edit(document, "house", [&] {
    addRailingTypes(document, {.railing = {.exists = true, .height = 3, .balusterSpacing = 1}});
    StairsUtils::ensureStairsRelatedTypesExist(&document);
    for (const StairsType* type : document.all<StairsType>())
      if (type->getConstructionMethod() == StairsConstructionMethod::CastInPlace)
        getSymbolIdMgrForWrite(&document)->setDefaultElementTypeId(TypeKinds::stairs.group, type->getId());
    ground = document.addElement(makeOwner<Level>(&document, 0.));
    upper = document.addElement(makeOwner<Level>(&document, 9.));
  });
  StairsEditScope scope(&document, "stairs");
  const StairsElement& stairs = *document.get<StairsElement>(scope.start(ground, upper));
  edit(document, "winder", [&] {
    StairsRun* run = createWinder(stairs, {}, 18, 3, true, StairsWinderStyle::SinglePoint,
                                  StairsRunLocationPathJustification::Center);
    document.regenerate();
    run->setParameterValue(ElementId(WinderParameter::straightStepsAtEnd), IntegerParameterValue(0));
  });
  ASSERT_EQ(scope.commit(), ErrCode::ok);
  ASSERT_EQ(document.all<BaseRailing>().count(), 2);
  EXPECT_EQ(findRailingFaults(document), "");
}

// Winders about a post leave the law some room.
TEST(RailingLaw, SeesLevelRailsOverWindersAtAPost) {
  for (const auto& [seed, name] : {std::pair(713u, "winders at post"), {702u, "older post"}}) {
    const std::unique_ptr<ADocument> document = build(shapeOf(seed, name));
    edit(*document, "on the floor", [&] {
      for (BaseRailing* railing : document->all<BaseRailing>()) railing->removeHost();
    });
    EXPECT_NE(findRailingFaults(*document).find("TopRail"), std::string::npos) << name;
  }
}

TEST(RailingLaw, SeesARailingInsideTheSteps) {
  HouseWithBars house({.height = 3});
  house.edit([&] { house.railing(0).removeHost(); });
  const std::string faults = findRailingFaults(house.document);
  const auto numBalusters = std::ssize(balustersOf(house.railing(0)));
  EXPECT_EQ(std::ranges::count(faults, '\n'), numBalusters + 1) << faults;
}

}  // namespace
