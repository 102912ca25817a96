/*
 * Treats a stairs as one thing together with its runs, landings, supports and railings: it is
 * moved, flipped, pasted, displaced, measured and given controls, and the results are compared by
 * outlines, railing paths, ids and the stored form of the document. A house starts with its stairs
 * in edit mode, and committing house.scope ends that mode. Tests about the finished stairs
 * therefore commit first, while some check the same thing on both sides of the commit.
 */
#include "Corvast/MaterialElem.h"
#include "Editing.h"
#include "Lumora/Annotations.h"
#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "TolvaneDB/CommandHelpers.h"
#include "TolvaneDB/Deletion.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/RegenHelper.h"
#include "Velkin/PasteToLevel.h"
#include "fixtures/Railings.h"
#include "stairs/editing/StairsControls.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsElementMembership.h"
#include "stairs/run/StairsRunType.h"

namespace {

// Around the stairs with its supports, and around the sketches of its railings in plan.
struct Extents {
  // Taken from the graphics of the stairs, which must exist because the result is dereferenced.
  Outline stairs;
  // Paths as text, sorted in the constructor, so that two stairs compare equal whatever the order
  // of their railings' ids.
  std::vector<std::string> railings;
  explicit Extents(const StairsElement& element) : stairs(*GOutliner::computeOutline(*element.getGRep())) {
    for (ElementId id : element.getAssociatedRailings())
      railings.push_back(showPath(*element.getOther<BaseRailing>(id)));
    std::ranges::sort(railings);
  }
};

// The way out picks a single run and the way back picks the stairs; both must carry the whole,
// railings included.
TEST(WholeStairs, IsMovedTurnedAndMirroredAndBack) {
  HouseWithRailings house({.turns = {FlightPlan::Left}});
  const Extents before(house.stairs());
  Trf mirror;
  // The mirror plane is y = 20, so y = 5 goes to 35 and a second mirroring brings it back to 5.
  mirror.setToMirror({0, 20, 0}, {0, 1, 0});
  // Half a turn about the vertical line through (1, 2) sends the origin to (2, 4, 0), and the same
  // turn sends it back. That is why this and the mirror serve as their own way back.
  const Trf turn = rotationAbout(GLine({1, 2, 0}, {1, 2, 1}), pi);
  for (const auto& [there, back] :
       {std::pair(shiftBy({5, 6, 0}), shiftBy({-5, -6, 0})), {turn, turn}, {mirror, mirror}}) {
    house.edit([&] { EXPECT_EQ(transformElements(house.document, {house.runs[0]}, there), 0); });
    const Extents moved(house.stairs());
    // Centers are compared because a turn or a mirror swaps the low and high sides of a box, so
    // its minimum would not map to the new minimum.
    EXPECT_AT((moved.stairs.getMin() + moved.stairs.getMax()) / 2,
              there.transformPoint((before.stairs.getMin() + before.stairs.getMax()) / 2));
    EXPECT_EQ(moved.railings.size(), 2u);
    EXPECT_NE(moved.railings, before.railings);
    EXPECT_EQ(findFaults(house.document), "");
    house.edit([&] { EXPECT_EQ(transformElements(house.document, {house.stairsId}, back), 0); });
    // The next pass starts from this state and compares with the same extents, so the way back has
    // to restore it.
    EXPECT_EQ(Extents(house.stairs()).railings, before.railings);
  }
}

TEST(WholeStairs, ARunFlippedAloneStaysOnItsLanding) {
  for (const bool isSketched : {false, true}) {
    House house({.turns = {FlightPlan::BackOnTheLeft}});
    // The second pass repeats the flip with a landing that is defined by a sketch.
    if (isSketched) house.edit([&] { house.landing(0).convertToSketched_(&house.document); });
    EXPECT_EQ(house.edit([&] { house.run(0).flip(); }), TransactionStatus::Committed);
    EXPECT_EQ(findFaults(house.document), "");
    // After the flip the run starts from the landing, at 5 of the 10 feet, and its end 0 is joined
    // there.
    EXPECT_NEAR(house.run(0).getBottomElevation(), 5, 1e-9);
    EXPECT_EQ(house.run(0).getJoinedStairsComponent(0), &house.landing(0));
  }
}

TEST(WholeStairs, ARefusedMoveChangesNothingAndSaysWhy) {
  House house({});
  house.scope->commit();
  const std::string before = storedForm(house.document);
  // Emptied so that the single failure counted below is known to come from the move.
  house.document.reportedFailures().clear();
  const Trf tilt = rotationAbout(GLine({}, {1, 0, 0}), 0.3);
  // The transaction itself commits, so a refused move must leave nothing half done in it that
  // would be stored.
  EXPECT_EQ(house.edit([&] { EXPECT_NE(transformElements(house.document, {house.stairsId}, tilt), 0); }),
            TransactionStatus::Committed);
  EXPECT_EQ(house.document.reportedFailures().size(), 1u);
  EXPECT_EQ(storedForm(house.document), before);
}

TEST(WholeStairs, IsPastedOntoAnotherLevelWithSupportsAndRailings) {
  HouseWithRailings house({.turns = {FlightPlan::BackOnTheLeft}});
  ADocument& document = house.document;
  ElementId roof;
  // Both map the id of an original to the id of its copy, for dependent elements such as runs and
  // railings too.
  crs::Map<ElementId, ElementId> above, inPlace;
  EXPECT_EQ(house.edit([&] {
    // Placed 11 feet above the upper level at 10, so the copy can reach it only with an offset: 21
    // - 1 = 20 keeps the height of 10 feet.
    roof = document.addElement(makeOwner<Level>(&document, 21.));
    EXPECT_EQ(pasteElementsToLevel(&document, {house.stairsId}, house.ground, house.upper, above), 0);
    // The identity transform puts this copy on the very spot of the original, for the comparison
    // of hosts at the end.
    EXPECT_EQ(pasteElements(&document, {house.stairsId}, Trf(), inPlace), 0);
  }),
            TransactionStatus::Committed);
  const StairsElement& copy = *document.get<StairsElement>(above[house.stairsId]);
  EXPECT_EQ(copy.getBaseLevelId(), house.upper);
  EXPECT_EQ(copy.getTopLevelId(), roof);
  EXPECT_EQ(copy.getTopLevelOffset(), -1);
  EXPECT_EQ(copy.getStairsSupports().count(), house.stairs().getStairsSupports().count());
  const Extents original(house.stairs()), pasted(copy);
  EXPECT_AT(pasted.stairs.getMin(), original.stairs.getMin() + XYZ(0, 0, 10));
  EXPECT_AT(pasted.stairs.getMax(), original.stairs.getMax() + XYZ(0, 0, 10));
  // The paths are in plan, so lifting the copy does not alter them; the boxes below show that the
  // railings did rise.
  EXPECT_EQ(pasted.railings, original.railings);
  for (ElementId id : house.stairs().getAssociatedRailings()) {
    const auto boxOf = [&](ElementId railing) {
      return *GOutliner::computeOutline(*document.getElement(railing)->getGRep());
    };
    EXPECT_AT(boxOf(above[id]).getMax(), boxOf(id).getMax() + XYZ(0, 0, 10));
  }
  EXPECT_EQ(findFaults(document), "");

  const auto heights = HeightHelper::createHelper(&house.stairs());
  // A copy one storey up is not the same host for railings, but the run of the copy in place is.
  EXPECT_FALSE(heights->isSameHostForRailings(&copy));
  EXPECT_TRUE(heights->isSameHostForRailings(document.getElement(inPlace[house.runs[0]])));
}

TEST(WholeStairs, TheEditModeTakesDrawingAidsAndGuardsTheRest) {
  House house({.turns = {FlightPlan::Left}});
  ADocument& document = house.document;
  ElementId view, dimension;
  house.edit([&] {
    view = document.addElement(makeOwner<DBViewPlan>(&document, house.ground));
    dimension = document.addElement(makeOwner<Dimension>(&document, view, makeOwner<GLine>(), Arr<SegInPlaneRef>()));
    // While the stairs is being edited, the level it ends at cannot be deleted.
    EXPECT_FALSE(deletePicks(document, {Pick(house.upper)}));
  });
  // An element added during the edit becomes a member of it, and the view draws the dimension
  // until the commit below.
  EXPECT_TRUE(StairsElementMembership::isAMember(document.getElement(dimension)));
  EXPECT_TRUE(document.get<DBView>(view)->getGRep_Impl(dimension));
  EXPECT_TRUE(DisplacementHelper::createHelper(&house.stairs())->isDisplacementBlocked());
  house.scope->commit();
  EXPECT_FALSE(document.get<DBView>(view)->getGRep_Impl(dimension));
  house.edit([&] { EXPECT_FALSE(deletePicks(document, {Pick(house.runs[0])})) << "only with its stairs"; });
  // The reference graphics hold one node for each element of the content.
  EXPECT_EQ(DimRefRecoveryHelper::createHelper(&house.stairs())->generateReferenceGRep()->numSubNodes(),
            house.stairs().getContent().count());
}

TEST(WholeStairs, ItsPartsAreDisplacedAndShownWithIt) {
  House house({.turns = {FlightPlan::Left}});
  const struct {
    // A run and a landing take their appearance from the stairs, but a stringer takes it from its
    // run. For displacement all three refer to the stairs.
    ElementId part, looksAs;
  } cases[] = {{house.runs[0], house.stairsId},
               {house.landings[0], house.stairsId},
               {house.run(0).getStringerArr()[0], house.runs[0]}};
  // The edited state must come first, since the commit ends it and nothing here opens it again.
  for (const bool isEdited : {true, false}) {
    if (!isEdited) house.scope->commit();
    for (const auto& c : cases) {
      Element& part = *house.document.getElement(c.part);
      const Owner<DisplacementHelper> displacement = DisplacementHelper::createHelper(&part);
      EXPECT_EQ(displacement->isDisplacementBlocked(), isEdited);
      EXPECT_EQ(displacement->getReferringElements(), ElementIdSet{house.stairsId});
      Arr<Atom> parents;
      part.getRegenHelper()->addAppearanceParents(parents);
      EXPECT_EQ(parents, Arr<Atom>{Atom(AtomKind::appearance, c.looksAs)});
    }
  }
}

TEST(WholeStairs, ItsQuantitiesAreThoseOfItsContentOnEachStorey) {
  House house({});
  house.scope->commit();
  const double once = house.stairs().getMaterialVolume_(invalidElementId);
  EXPECT_GT(once, house.run(0).getMaterialVolume_(invalidElementId)) << "with the stringers";
  house.edit([&] {
    // Storeys of 10 feet up to a level at 30 make three, hence three times the volume.
    house.stairs().setMultistoryUpToLevelId(house.document.addElement(makeOwner<Level>(&house.document, 30.)));
  });
  EXPECT_NEAR(house.stairs().getMaterialVolume_(invalidElementId), 3 * once, 1e-9);
}

TEST(WholeStairs, ItsMaterialsHaveTheAreaOfTheirBodies) {
  House house({});
  house.scope->commit();
  auto& type = *house.document.get<StairsRunType>(house.run(0).getTypeId());
  ElementId oak;
  house.edit([&] {
    oak = house.document.addElement(makeOwner<MaterialElem>(&house.document));
    // No other material is set, so oak must be the sole one reported.
    type.setTreadMaterialId(oak);
    house.stairs().setMultistoryUpToLevelId(house.document.addElement(makeOwner<Level>(&house.document, 20.)));
  });
  ElementIdSet materials;
  house.stairs().getMaterials_(materials, false);
  EXPECT_EQ(materials, ElementIdSet{oak});
  const double width = house.run(0).getActualRunWidth(), thickness = type.getTreadThickness();
  // A tread reaches under the next one by its nosing, so its body is deeper than the tread depth.
  const double depth = house.stairs().getActualTreadDepth() + type.getNosingLengthForAPI();
  // All six faces of a box: a width of 3, a depth of 1 and a thickness of 0.1 would give 2 * (3 +
  // 4 * 0.1) = 6.8. The expected total has this for each tread on two storeys.
  const double ofTread = 2 * (width * depth + (width + depth) * thickness);
  EXPECT_NEAR(house.stairs().getMaterialArea_(oak, false), 2 * house.run(0).getActualNumberOfTreads() * ofTread, 1e-6);
}

TEST(WholeStairs, ControlsShowBesideWhatTheyServe) {
  House house({.turns = {FlightPlan::Left}});
  ADocument& document = house.document;
  const Face& side = *house.landing(0).getSideFaceArr().front();
  ElementId view, pin, handle;
  house.edit([&] {
    view = document.addElement(makeOwner<DBViewPlan>(&document, house.ground));
    pin = document.addElement(makeOwner<StairsLockControl>(&document, house.stairsId, house.upper,
                                                           document.get<DBView>(view), 77, XYZ(), true));
    handle = document.addElement(StairsLandingDragControl::create(&document, house.landings[0], side.getTag()));
  });
  // Generates the graphics afresh for the view at each call, so it shows the present state; the
  // control is expected as the first node.
  const auto controlOf = [&](ElementId id) {
    return *as<GControl>(document.getElement(id)->generateGRep(*document.get<DBView>(view), nullptr)->getSubNode(0));
  };
  EXPECT_AT(controlOf(handle).position, side.evaluateAtCenterOfEnvelope()->point);
  EXPECT_FALSE(getStairsEditModeMgr(&document)->isOutOfModeElement(*document.getElement(handle)));
  house.scope->commit();
  EXPECT_EQ(controlOf(pin).command, 77);
  // Half a storey above the upper level: 10 + 10 / 2.
  EXPECT_NEAR(controlOf(pin).position.z, 15, 1e-9);
  // The lock control was made for this level and must go with it.
  house.edit([&] { document.deleteElementAndChildren(house.upper); });
  EXPECT_FALSE(document.getElement(pin));
}

}  // namespace
