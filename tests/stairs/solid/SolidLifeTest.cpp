// Solids through edits, files and copies.
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/PatternHelper.h"
#include "curves/CurveHistTypes.h"
#include "frame/AtomKinds.h"
#include "stairs/component/TreadLoops.h"
#include "stairs/solid/SolidHouse.h"
#include "stairs/solid/StairsTriserSymbol.h"

namespace {

// Makes the steps build everything anew.
std::string describeLoadedSolids(const SolidHouse& house) {
  // Stairs ids survive the trip through bytes, so the same id finds the stairs in the loaded
  // document. If the text differs from that of the edited document, its solids depend on the
  // history of edits.
  const auto loaded = ADocument::fromBytes(house.document.toBytes());
  return describeSolids(*loaded->get<StairsElement>(house.stairsId));
}

TEST(SolidLife, FacesKeepTheirIds) {
  SolidHouse house(backOnTheLeft, StairsConstructionMethod::CastInPlace);
  house.scope->commit();
  // Keeps two texts: one with places, to notice that something moved, and one with ids only, which
  // has to survive a change of size.
  const std::string before = describeSolids(house.stairs()), ids = describeSolids(house.stairs(), false);
  EXPECT_EQ(describeLoadedSolids(house), before);

  crs::Map<ElementId, ElementId> copies;
  // The map leads from an original element to its copy and is used below to find the copied stairs
  // and run.
  house.change([&] { copyElementsInPlace(&house.document, {house.stairsId}, copies); });
  const auto& copy = *house.document.get<StairsElement>(copies[house.stairsId]);
  EXPECT_EQ(describeSolids(copy), before);
  // The symbol of the copied run has to point at the copy, not at the run it was copied from.
  EXPECT_EQ(house.document.get<StairsRun>(copies[house.runs[0]])->getTriserSym()->getHostId(), copies[house.runs[0]]);

  // Moves faces without adding or removing any, so the places differ while the ids stay.
  house.change([&] { house.stairs().setActualTreadDepth(1.05); });
  EXPECT_NE(describeSolids(house.stairs()), before);
  EXPECT_EQ(describeSolids(house.stairs(), false), ids);
  house.document.undo();
  EXPECT_EQ(describeSolids(house.stairs()), before);

  std::set<int> tags;
  // The insertion reports false for a tag that is already in the set, so this checks that tags are
  // positive and unique within the treads of one run.
  for (const Face* face : treadsOf(house.run(0)).getFaces())
    EXPECT_TRUE(face->getTag() > 0 && tags.insert(face->getTag()).second);
}

TEST(SolidLife, FacesHaveTheIdsThatALoadGivesThemAfterAnEarlierRunIsDeleted) {
  SolidHouse house({"", {FlightPlan::Left, FlightPlan::Left}}, StairsConstructionMethod::CastInPlace);
  house.change([&] { house.document.deleteElementAndChildren(house.landings[0]); });
  house.scope->commit();
  // The first run goes only after the commit, when the others already have their faces. Ids that
  // depended on the deleted run would differ from those that a load gives.
  house.change([&] { house.document.deleteElementAndChildren(house.runs[0]); });
  EXPECT_EQ(describeSolids(house.stairs()), describeLoadedSolids(house));
}

TEST(SolidLife, ALandingWithoutRunsTakesTheTreadOfAnotherRunType) {
  SolidHouse house({}, StairsConstructionMethod::Assembled);
  const CurveLoop outline = closedPolyline({{0, 9, 0}, {4, 9, 0}, {4, 13, 0}, {0, 13, 0}});
  StairsLanding* landing = nullptr;
  // The landing is sketched away from any run and takes its tread from the run type of the stairs
  // type.
  house.change([&] {
    landing = StairsLanding::createSketchedLanding(&house.document, house.stairsId, &outline, 3);
    house.landingType().setUseSameTriserAsRun(true);
  });
  const double before = volumeOf(treadsOf(*landing));
  house.change([&] {
    // A copy of the run type with twice the tread thickness. The original stays as it was.
    const ElementId other = house.document.addSymbol(house.runType().createIdenticalSymbol());
    house.document.get<StairsRunType>(other)->setTreadThickness(2 * house.runType().getTreadThickness());
    // Settles the new type before it is put to use, so the change of run type below is what has to
    // reach the landing.
    house.document.regenerate();
    house.type().setRunTypeId(other);
  });
  // Twice the thickness should give about twice the volume; 1.5 leaves room for the rest of the
  // solid.
  EXPECT_GT(volumeOf(treadsOf(*landing)), 1.5 * before);
}

TEST(SolidLife, FollowEverySizeOfTheTypes) {
  SolidHouse house({"Left", {FlightPlan::Left}, 3, 4.5}, StairsConstructionMethod::CastInPlace);
  // The edits are not undone, so each builds on those before it. The landing has to stop sharing
  // the tread of the run before its own thickness and nosing can show.
  const std::function<void()> edits[] = {
      [&] { house.runType().setRiserTreadConnection(StairsRiserToTreadConnection::TreadUnderRiser); },
      [&] { house.runType().setRiserThickness(0.07); },
      [&] { house.runType().setRiserIsSlanted(true); },
      [&] { house.runType().setNosingLength(0.12); },
      [&] { house.landingType().setUseSameTriserAsRun(false); },
      [&] { house.landingType().setTreadThickness(0.1); },
      [&] { house.landingType().setNosingLength(0.05); },
      [&] { house.landingType().setThickness(0.8); },
      [&] { house.runType().setStructuralDepth(0.7); },
      [&] { house.run(1).setActualRunWidth(4); },
      [&] { house.landingType().setHasMonolithicSupport(false); },
  };
  for (const auto& edit : edits) {
    // The distance from the start of the array is the index of the edit, which names it in a
    // failure.
    SCOPED_TRACE(&edit - edits);
    const std::string before = describeSolids(house.stairs());
    house.change(edit);
    const std::string after = describeSolids(house.stairs());
    // Both checks are needed: the first catches an edit that changes nothing, the second one that
    // leaves part of the stairs out of date.
    EXPECT_NE(after, before);
    EXPECT_EQ(after, describeLoadedSolids(house));
  }
}

TEST(SolidLife, TreadsAreBuiltOnceAndPlaced) {
  SolidHouse house(backOnTheLeft, StairsConstructionMethod::CastInPlace);
  const GeomStep& step = *house.run(0).getTriserSym()->getGeomSteps().all()[0];
  constexpr int treadTop = 53;
  // Only three tread tops are found in the step, although the run has more treads. Those between
  // the first and the last are placed copies of one.
  EXPECT_EQ(MatchingFaceHistTableIter(step, {treadTop}).size(), 3u) << "the first tread, the last one, and one between";

  // Compares pointers to the shape and not its contents, so even an identical shape would count as
  // built anew.
  const auto shape = [&] { return treadsOf(house.run(0)).getSolidBody().getShape(); };
  const SolidShapePtr before = shape();
  // None of these three edits concerns the treads of the first run: they change its body, the
  // landing and the other run.
  house.change([&] { house.runType().setStructuralDepth(0.7); });
  house.change([&] { house.landingType().setThickness(0.7); });
  house.change([&] { house.run(1).setActualRunWidth(4); });
  EXPECT_EQ(shape(), before);

  house.scope->commit();
  Trf turn;
  turn.setToRotationAtPoint({1, 2, 0}, zAxis, 1);
  house.change([&] { EXPECT_EQ(transformElements(house.document, {house.stairsId}, turn), ErrCode::ok); });
  // Moving takes the finished solids along, while a load builds them at the new place. Both ways
  // have to agree.
  EXPECT_EQ(describeSolids(house.stairs()), describeLoadedSolids(house));
}

TEST(SolidLife, TheSymbolBelongsToItsHost) {
  SolidHouse house(backOnTheLeft, StairsConstructionMethod::Assembled);
  const StairsTriserSymbol& symbol = *house.run(1).getTriserSym();
  EXPECT_EQ(symbol.getName(), AString("Run Symbol"));
  EXPECT_EQ(house.landing(0).getTriserSym()->getName(), AString("Landing Symbol"));
  Arr<ElementId> categories;
  // While no material is set on the type, the symbol falls back on the category of its host, the
  // run, and not on one of its own.
  EXPECT_TRUE(symbol.getPatternHelper()->elementUsesDefaultsForMaterials(&categories));
  EXPECT_EQ(categories, Arr<ElementId>{house.run(1).getCategoryId()});
  house.change([&] { house.runType().setRiserMaterialId(house.addMaterial()); });
  EXPECT_FALSE(symbol.getPatternHelper()->elementUsesDefaultsForMaterials(nullptr));

  // The id is kept because the symbol goes with its run, after which the reference must not be
  // used.
  const ElementId id = symbol.getId();
  house.change([&] { house.document.deleteElementAndChildren(house.runs[1]); });
  EXPECT_FALSE(house.document.getElement(id));
}

TEST(SolidLife, OneTreadForCallersFromOutside) {
  SolidHouse house(oneFlight, StairsConstructionMethod::Assembled);
  const SolidHouse::Sizes s = house.sizes();
  StairsRun& run = house.run(0);
  const StairsRunLayoutInfo& layout = run.getCompatibleCrvInfo();
  LocalGeomGenerator generator;
  CurveLoop outline;
  StairsRailingGRepConstructionUtils::makeComponentTreadLoopFromLayout(
      &generator, CurveHistType::treadOutline, &outline, layout, layout.getRiserItorAtIdx(1),
      layout.getRiserItorAtIdx(2), 0, 0, nullptr, &run, 0, 0, true);
  // Shifts the outline to the underside of the tread: the height at the riser less the tread
  // thickness, less the height at which the outline was made.
  outline.move(zAxis * (run.getHeightAtRiserNew(1) - s.tread - outline.first()->getEnd(0).z));
  // A triangle of 0.1 by 0.4, so its area is 0.02. The volume of the riser below is that times the
  // width.
  const CurveLoop profile = closedPolyline({{0, 0, 0}, {0.1, 0, 0}, {0, -0.4, 0}});

  Owner<Geometry> solid;
  ASSERT_EQ(run.generateTreadGeom(&generator, nullptr, &outline, 1, solid), ErrCode::ok);
  ASSERT_EQ(run.addFrontAndRearSlantToTreadGeom(*solid, &outline, nullptr, false, true, 1, 0.5), ErrCode::ok);
  // The slant of 0.5 adds a wedge as high as the tread and half as long, with the area tread *
  // tread / 4.
  EXPECT_NEAR(volumeOf(*solid), s.width * s.tread * (s.depth + s.tread / 4), 1e-7);
  bool hasPosted = false;
  // Puts a new geometry in place of the tread: the volume checked next is that of the riser alone.
  ASSERT_EQ(run.generateRiserGeom(&generator, &profile, &outline, 1, true, hasPosted, solid), ErrCode::ok);
  EXPECT_NEAR(volumeOf(*solid), s.width * 0.02, 1e-7);
  ASSERT_EQ(run.generateRearRiserGeom(&generator, &profile, &outline, 1, 0.1, 0, 0, s.riser, 9, solid), ErrCode::ok);
  // The height of 9 is handed in and does not come from the run, so the top lies a riser above it,
  // less the tread.
  EXPECT_NEAR(solid->computeBBox()->getMax().z, 9 + s.riser - s.tread, 1e-7);
  ASSERT_EQ(run.generateFillerGeom(&generator, 1, 0.2, 0.1, 0, solid), ErrCode::ok);
  EXPECT_NEAR(volumeOf(*solid), s.width * (s.depth - 0.1) * 5 * s.riser, 1e-7);
  house.change([&] {
    house.runType().setNosingProfileTypeId(
        house.addProfile(closedPolyline({{0, 0, 0}, {-0.1, 0, 0}, {-0.1, -0.1, 0}, {0, -0.1, 0}})));
  });
  // The tread is made again because a nosing is added to the solid it is given, and the one at
  // hand is the filler.
  ASSERT_EQ(run.generateTreadGeom(&generator, nullptr, &outline, 1, solid), ErrCode::ok);
  ASSERT_EQ(run.addNosingGeom(&outline, 1, nullptr, solid.get()), ErrCode::ok);
  // The profile is a square of 0.1, which adds 0.01 to the section of the tread.
  EXPECT_NEAR(volumeOf(*solid), s.width * (s.tread * s.depth + 0.01), 1e-7);
  EXPECT_THROW(run.generateTreadGeom(nullptr, nullptr, &outline, 1, solid), ArgumentNullException);
}

TEST(SolidLife, ABodyIsNotCutAnewForWhatLeavesItAsItIs) {
  SolidHouse house(backOnTheLeft, StairsConstructionMethod::CastInPlace);
  // The pointer tells whether the body was cut again; an equal volume would not.
  const auto shape = [&] { return bodyOf(house.run(0)).getSolidBody().getShape(); };
  const SolidShapePtr before = shape();
  house.change([&] { house.runType().setTreadMaterialId(house.addMaterial()); });
  house.change([&] { house.runType().setRiserMaterialId(house.addMaterial()); });
  EXPECT_EQ(shape(), before);
  EXPECT_EQ(describeSolids(house.stairs()), describeLoadedSolids(house));

  const double whole = volumeOf(bodyOf(house.run(0)));
  // The counterpart: a change that does concern the body must not be met with the kept shape.
  house.change([&] { house.run(0).setExtendBelowRiserBase(-1); });
  EXPECT_GT(volumeOf(bodyOf(house.run(0))), whole + 0.1);

  const ElementId concrete = house.runType().getTreadMaterialId();
  house.change([&] { house.runType().setRunMaterialId(concrete); });
  // A run material has to arrive on the faces of the body, which the materials of tread and riser
  // left alone.
  for (const Face* face : bodyOf(house.run(0)).getFaces()) EXPECT_EQ(face->getMaterialId(), concrete);
}

}  // namespace
