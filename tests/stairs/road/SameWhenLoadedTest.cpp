// What an edit leaves is what a load makes of the stored document: each step names all that it reads.
#include "TolvaneDB/CopyElements.h"
#include "curves/CurveArrays.h"
#include "fixtures/Inspector.h"
#include "fixtures/RailingFamilies.h"
#include "fixtures/Railings.h"
#include "fixtures/ShapedRuns.h"
#include "layout/SketchedStairsCurveData.h"
#include "railing/type/BalusterPattern.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/NonContinuousRailStructure.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/run/sketched/StairsSketchedRunCell.h"
#include "stairs/support/StairsSupportType.h"

namespace {

class EditedHouse : public House {
 public:
  explicit EditedHouse(const FlightPlan& plan) : House(plan) {}
  template <class Work>
  void change(const Work& work) {
    ASSERT_EQ(edit(work), TransactionStatus::Committed);
  }
  void finish() { ASSERT_EQ(scope->commit(), ErrCode::ok); }
  ElementId addLevel(double elevation) { return document.addElement(makeOwner<Level>(&document, elevation)); }

  void castInPlace() {
    for (const auto* type : document.all<StairsType>())
      if (type->getConstructionMethod() == StairsConstructionMethod::CastInPlace) stairs().changeTypeId(type->getId());
  }

  void useBalusters() {
    auto& type = *document.get<BaseRailingAttr>(defaultRailingType(document));
    const ElementId bar = addBarSymbol(document, FamilySymbol::balusterCategory, "bar");
    type.getBalusterPattern()->removeAllBalusters();
    type.getBalusterPattern()->appendBaluster(makeOwner<BalusterInfo>(bar, "", BalusterInfo::getReferenceIdForHost(),
                                                                      BalusterInfo::getReferenceIdForTopRail(),
                                                                      Arr<double>{2}, 0, 0, 0, false));
  }

  // Straight on from the top of the first run, behind room for a landing.
  StairsRun& addRunBeyondLanding(double length) {
    const XYZ end = run(0).getStairsPath()->last()->getEnd(1), start(end.x + 4, end.y, run(0).getTopElevation());
    const GLine path(start, start + XYZ(length, 0, 0));
    return *StairsRun::createStraightRun(&document, stairsId, &path, StairsRunLocationPathJustification::Center);
  }

  // Two straight treads of 3 x 1.5, whose left and right stringers slope as asked.
  StairsRun& addSketchedRun(const XYZ& start, double height, SketchedCurveSlopeOption::Enum slope) {
    const auto at = [&](double x, double y) { return start + XYZ(x, y, 0); };
    const GLine left(at(0, 1.5), at(3, 1.5)), right(at(0, -1.5), at(3, -1.5)), path(at(0, 0), at(3, 0));
    const SketchedStairsCurveData sides[] = {{&left, 0, slope}, {&right, 0, slope}};
    OwnerArr<GCurve> risers;
    for (const double x : {0, 1, 2, 3}) risers.append(makeOwner<GLine>(at(x, 1.5), at(x, -1.5)));
    return *StairsRun::createSketchedRunWithSlopeData(&document, stairsId, height, {&sides[0], &sides[1]},
                                                      pointersTo(risers), {&path});
  }
};

TEST(SameWhenLoaded, AfterEachEdit) {
  const FlightPlan oneFlight{.height = 10}, uShape{.turns = {FlightPlan::BackOnTheLeft}};
  const FlightPlan withRailings{.height = 10, .getsRailings = true};
  FlightPlan uWithRailings = uShape;
  uWithRailings.getsRailings = true;
  const struct {
    const char* name;
    FlightPlan plan;
    void (*work)(EditedHouse&);
  } cases[] = {
      {"a multistory stairs whose standard stairs falls short of its level", oneFlight,
       [](EditedHouse& house) {
         house.change([&] { house.run(0).setRelativeTopElevationForAPI(5); });
         house.finish();
         house.change([&] { MultistoryStairs::create(&house.stairs()); });
       }},
      {"the tread depth of a stairs with a run that was sketched", oneFlight,
       [](EditedHouse& house) {
         house.change([&] { house.run(0).convertToSketched(&house.document); });
         house.finish();
         house.change([&] { house.stairs().setActualTreadDepth(1.25); });
       }},
      {"a landing with the treads of another type of run", uShape,
       [](EditedHouse& house) {
         house.finish();
         house.change([&] {
           const auto* type = house.document.get<StairsRunType>(house.run(0).getTypeId());
           const ElementId thicker = house.document.addSymbol(type->createIdenticalSymbol());
           house.document.get<StairsRunType>(thicker)->setTreadThickness(0.5);
           house.document.get<StairsType>(house.stairs().getTypeId())->setRunTypeId(thicker);
         });
       }},
      {"a sketched run that is repeated on a higher storey", oneFlight,
       [](EditedHouse& house) {
         house.change([&] { house.run(0).convertToSketched(&house.document); });
         house.finish();
         house.change([&] {
           const ElementId top = house.addLevel(23);
           MultistoryStairs::create(&house.stairs())->connectLevels({top});
         });
       }},
      {"a cast landing that grows under an older railing beside it", withRailings,
       [](EditedHouse& house) {
         house.change([&] { house.castInPlace(); });
         house.change([&] { house.run(0).setRelativeTopElevationForAPI(5); });
         house.finish();
         const XYZ end = house.run(0).getStairsPath()->last()->getEnd(1);
         const CurveLoop path = polyline({{end.x + 1, 1.8, 0}, {end.x + 2, 1.8, 0}});
         BaseRailing& railing = *house.document.all<BaseRailing>().front();
         house.change([&] { railing.setPath(&path); });
         house.change([&] { railing.setHostId(house.stairsId); });
         StairsEditScope again(&house.document, "again");
         again.start(house.stairsId);
         StairsRun* upper = nullptr;
         house.change([&] { upper = &house.addRunBeyondLanding(5); });
         house.change([&] { StairsLanding::createAutomaticLanding(&house.document, house.runs[0], upper->getId()); });
         ASSERT_EQ(again.commit(), ErrCode::ok);
         house.change([&] { upper->setActualRunWidthForAPI(4); });
       }},
      {"a landing that is pasted higher up", uShape,
       [](EditedHouse& house) {
         house.change([&] {
           crs::Map<ElementId, ElementId> copies;
           EXPECT_EQ(pasteElements(&house.document, {house.landings[0]}, {.origin = {0, 9, 2}}, copies), ErrCode::ok);
         });
         house.finish();
       }},
      {"a cast member that loses its flight, and waits for another below its landings", oneFlight,
       [](EditedHouse& house) {
         house.change([&] {
           house.castInPlace();
           for (const double height : {4., 7.}) {
             const CurveLoop outline = closedPolyline({{0, 9, 0}, {3, 9, 0}, {3, 9 + height, 0}, {0, 9 + height, 0}});
             StairsLanding::createSketchedLanding(&house.document, house.stairsId, &outline, height);
           }
         });
         house.finish();
         house.change([&] { MultistoryStairs::create(&house.stairs()); });
         StairsEditScope again(&house.document, "again");
         again.start(house.stairsId);
         house.change([&] { house.document.deleteElementAndChildren(house.runs[0]); });
         EXPECT_EQ(again.commit(), ErrCode::ok);
       }},
      {"the level up to which a stairs is repeated", oneFlight,
       [](EditedHouse& house) {
         ElementId top;
         house.change([&] { house.stairs().setMultistoryUpToLevelId(top = house.addLevel(30)); });
         house.finish();
         house.change([&] { house.level(top).setElevation(40); });
       }},
      {"carriages that run aslant",
       {.turns = {FlightPlan::BackOnTheLeft}, .direction = 0.3},
       [](EditedHouse& house) {
         house.change([&] {
           auto& type = *house.document.get<StairsType>(house.stairs().getTypeId());
           type.setLeftSupportStyle(StairsSupportStyle::Carriage);
           type.setRightSupportStyle(StairsSupportStyle::Carriage);
         });
         house.finish();
       }},
      // Its run reaches down to the underside of the landing from then on.
      {"a multistory stairs with a carriage in the middle, beside a landing just above the ground",
       {.height = 10},
       [](EditedHouse& house) {
         StairsRun* upper = nullptr;
         house.change([&] {
           auto& type = *house.document.get<StairsType>(house.stairs().getTypeId());
           type.setHasIntermediateSupport(true);
           type.setNumberOfIntermediateSupports(1);
           for (auto* carriage : house.document.all<StairsSupportType>()) carriage->setStructuralDepthOnRun(1.5);
           house.run(0).setRelativeTopElevationForAPI(1.2);
         });
         house.change([&] { upper = &house.addRunBeyondLanding(8); });
         house.change([&] { StairsLanding::createAutomaticLanding(&house.document, house.runs[0], upper->getId()); });
         house.change([&] { upper->setBeginWithRiser(false); });
         house.change([&] { upper->setRelativeTopElevationForAPI(10); });
         house.finish();
         house.change([&] { MultistoryStairs::create(&house.stairs()); });
         EXPECT_NO_THROW(Inspector().requireSameWhenLoaded(house.document));
         house.change([&] { house.document.all<StairsLandingType>().front()->setThickness(0.4); });
       }},
      {"a landing with a nosing of its own behind a run of one tread",
       {.height = 10},
       [](EditedHouse& house) {
         StairsRun* last = nullptr;
         house.change([&] { house.run(0).setRelativeTopElevationForAPI(5); });
         house.change([&] {
           for (auto* type : house.document.all<StairsLandingType>()) type->setUseSameTriserAsRun(false);
           house.document.get<StairsRunType>(house.run(0).getTypeId())->setNosingLength(0.2);
           last = &house.addRunBeyondLanding(1);
         });
         house.change([&] { StairsLanding::createAutomaticLanding(&house.document, house.runs[0], last->getId()); });
         house.finish();
         StairsEditScope again(&house.document, "again");
         again.start(house.stairsId);
         house.change([&] {
           const XYZ end = last->getStairsPath()->last()->getEnd(1);
           const CurveLoop outline =
               closedPolyline({{end.x, -1.5, 0}, {end.x + 3, -1.5, 0}, {end.x + 3, 1.5, 0}, {end.x, 1.5, 0}});
           StairsLanding::createSketchedLanding(&house.document, house.stairsId, &outline,
                                                last->getRelativeTopElevation());
         });
         ASSERT_EQ(again.commit(), ErrCode::ok);
       }},
      {"a flat stringer beside a sketched run", oneFlight,
       [](EditedHouse& house) {
         StairsRun* run = nullptr;
         house.change([&] { run = &house.addSketchedRun({0, 9, 0}, 0, SketchedCurveSlopeOption::Auto); });
         house.change([&] {
           run->getSketchedRunCellFW()->setStringerCurveOverride(
               house.document.get<Sketch>(run->getSketchId())->getAllElements()[0], SketchedCurveSlopeOption::Flat, 0);
         });
         house.finish();
       }},
      {"a landing that a sloped stringer goes on in",
       {.height = 10},
       [](EditedHouse& house) {
         StairsRun* upper = nullptr;
         house.change([&] {
           house.run(0).setRelativeTopElevationForAPI(5);
           const double top = house.run(0).getRelativeTopElevation();
           const XYZ end = house.run(0).getStairsPath()->last()->getEnd(1);
           upper = &house.addSketchedRun({end.x + 4, end.y, 0}, top, SketchedCurveSlopeOption::Sloped);
         });
         house.change([&] { StairsLanding::createAutomaticLanding(&house.document, house.runs[0], upper->getId()); });
         house.finish();
       }},
      // Its stringer gives way to a new one of the landing and to that of the other flight.
      {"a flight that gets longer than the one beside its narrow well",
       {.turns = {FlightPlan::BackOnTheLeft, FlightPlan::BackOnTheRight}, .height = 15},
       [](EditedHouse& house) {
         house.change([&] {
           for (auto* stringer : house.document.all<StairsSupportType>()) stringer->setWidth(0.6);
         });
         house.finish();
         house.change([&] {
           StairsLanding& landing = house.landing(1);
           landing.setRelativeBaseElevation(landing.getRelativeBaseElevation() + house.stairs().getActualRiserHeight());
         });
       }},
      {"the loss of the only run below railings", withRailings,
       [](EditedHouse& house) {
         house.change([&] { house.useBalusters(); });
         house.finish();
         const CurveLoop path = polyline({{2, 0, 0}, {12, 0, 0}});
         house.change([&] { house.document.all<BaseRailing>().front()->setPath(&path); });
         house.change([&] { house.document.deleteElementAndChildren(house.runs[0]); });
       }},
      {"a free railing that gets a repeated stairs without runs", oneFlight,
       [](EditedHouse& house) {
         house.finish();
         BaseRailing* railing = nullptr;
         house.change([&] {
           house.document.deleteElementAndChildren(house.runs[0]);
           const CurveLoop path = polyline({{2, 0, 0}, {12, 0, 0}});
           const ElementId type = defaultRailingType(house.document);
           house.document.get<BaseRailingAttr>(type)->getRailStructure()->addNonContinuousRail("rail", 1, 0);
           railing = BaseRailing::create(&house.document, &path, type, house.ground);
         });
         house.change([&] { MultistoryStairs::create(&house.stairs()); });
         house.change([&] { railing->setHostId(house.stairsId); });
       }},
      {"a railing that waits for a stairs below its level", uWithRailings,
       [](EditedHouse& house) {
         house.change([&] { house.useBalusters(); });
         house.finish();
         house.change([&] { MultistoryStairs::create(&house.stairs()); });
         house.change([&] { house.run(1).setRelativeTopElevationForAPI(8.4); });
       }},
  };
  for (const auto& [name, plan, work] : cases) {
    SCOPED_TRACE(name);
    EditedHouse house(plan);
    work(house);
    EXPECT_NO_THROW(Inspector().requireSameWhenLoaded(house.document));
    EXPECT_NO_THROW(Inspector().requireSameLayouts(house.document));
  }
}

// The records of a layout name the lines of the sketch, which may run against the way in which it was read.
TEST(SameWhenLoaded, AndAfterAFurtherEdit) {
  EditedHouse house({.height = 10});
  house.change([&] {
    RunSketch sketch = RunSketch::flared(4);
    for (CurveLoop* lines : {&sketch.boundaries, &sketch.risers, &sketch.path}) lines->move({0, 9, 0});
    OwnerArr<GCurve> risers = sketch.risers.relinquishCurves();
    for (Owner<GCurve>& riser : risers) riser->flip();
    StairsRun::createSketchedRun(&house.document, house.stairsId, 0, pointersTo(sketch.boundaries.getCurveArray()),
                                 pointersTo(risers), pointersTo(sketch.path.getCurveArray()));
  });
  house.finish();
  const auto loaded = ADocument::fromBytes(house.document.toBytes());
  for (ADocument* document : {&house.document, loaded.get()}) {
    Transaction transaction(document, "edit");
    for (auto* type : document->all<StairsRunType>()) type->setHasRiser(false);
    ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  }
  Inspector inspector;
  EXPECT_NO_THROW(inspector.requireState(*loaded, inspector.stateOf(house.document), "another way: ", 1e-12));
}

}  // namespace
