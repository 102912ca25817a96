/*
 * Tests what sections and boxed 3D views show of a stairs by measuring the drawn graphics instead
 * of comparing pictures. The volume of the shown solids tells how much a cut leaves, and the
 * length of the cut edges tells whether a joint is drawn. Straight stairs are cut along their
 * middle, y = 0, so half of their volume is expected. Tests change the model or the view inside an
 * edit and then draw again.
 */
#include "Corvast/MaterialElem.h"
#include "Drumvel/CleanPairGStep.h"
#include "Drumvel/Floor.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Geometry.h"
#include "Plans.h"
#include "Velkin/DBView3d.h"
#include "Velkin/DBViewSection.h"
#include "stairs/multistory/Tower.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/solid/JoinedGeometry.h"

namespace {

const FlightPlan twoInLine{"TwoInLine", {FlightPlan::Straight}, 0, 7};

double shownVolume(const GNode& graphics) {
  double sum = 0;
  // The placement is ignored, since moving or turning a solid does not change its volume.
  visitPlacedNodes(graphics, [&](const GNode& node, const Trf&) {
    if (node.getVisibleType() != VisibleType::Shown) return false;
    const auto* solid = as<Geometry>(&node);
    // A solid whose volume can't be computed adds nothing, so a test sees it as missing volume.
    if (double volume = 0; solid && solid->numSolids() > 0 && solid->computeVolume(volume) == ErrCode::ok)
      sum += volume;
    return !solid;
  });
  return sum;
}

// Of the shown edges of the cut through the bodies, those whose ends both are wanted.
double cutEdgeLength(const GNode& graphics, const std::function<bool(const XYZ&)>& isWanted) {
  const ElementId cutStyle = CategoryTable().getGStyleId(Category::stairs, GStyleKind::Cut);
  double length = 0;
  visitPlacedNodes(graphics, [&](const GNode& node, const Trf&) {
    const auto* edge = as<Edge>(&node);
    // Shown stretches are fractions of the edge: one from 0.25 to 0.75 on an edge 4 long adds 2.
    // The distance between the ends is the true length only for a straight edge.
    if (edge && edge->getGStyleId() == cutStyle && isWanted(edge->getEnd(0)) && isWanted(edge->getEnd(1)))
      for (const Interval& shown : edge->getShownStretches())
        length += shown.length() * vecDist(edge->getEnd(0), edge->getEnd(1));
    return node.getVisibleType() == VisibleType::Shown;
  });
  return length;
}

}  // namespace

TEST(Section, AlongTheMiddleShowsHalfOfTheStairsOnce) {
  DrawnHouse house(twoInLine);
  const double volume = shownVolume(*house.stairs().getGRep());
  const auto& section = house.addView<DBViewSection>(XYZ(), XYZ(0, 1, 0));
  // The stored form is compared before and after drawing, because drawing a view must not change
  // the document.
  const std::string stored = storedForm(house.document);
  const Owner<GRep> graphics = section.draw();
  EXPECT_EQ(storedForm(house.document), stored);
  // Without this lower bound, a stairs with no solids would pass the comparison of halves as 0
  // against 0.
  EXPECT_GT(volume, 10);
  EXPECT_NEAR(shownVolume(*graphics), volume / 2, 1e-6);

  const Drawing drawing(*graphics);
  std::set<int> tags;
  for (const Drawing::Area& cut : drawing.areas) {
    EXPECT_EQ(cut.category, Category::treadsAndRisers);
    // The pattern id of a cut face carries the id of its material.
    EXPECT_EQ(cut.face->getFillPatternId(), cut.face->getMaterialId());
    tags.insert(cut.face->getTag());
  }
  ASSERT_FALSE(tags.empty());
  // The set is sorted, so its last tag is the greatest: every cut face has the tag -9999 or a
  // lower one.
  EXPECT_EQ(*tags.rbegin(), -9999);

  house.edit([&] {
    house.stairs().setMultistoryUpToLevelId(house.document.addElement(makeOwner<Level>(&house.document, 21.)));
  });
  // The stairs now repeats up to the level at 21 and has three times its volume; if one storey has
  // 12, the section shows 18 instead of 6. The section itself was not edited, so it must follow
  // the model.
  EXPECT_NEAR(shownVolume(*section.draw()), 3 * volume / 2, 1e-6);
  // The volume alone would also fit copies lying at a wrong height, so the top is compared too.
  EXPECT_NEAR(house.stairs().getGRep()->getBBox().getMax().z, section.draw()->getBBox().getMax().z, 0.5);
}

TEST(Section, FillsACutBodyWithThePatternOfItsMaterial) {
  DrawnHouse house(straightFlight, true);
  ElementId concrete;
  house.edit([&] {
    concrete = house.document.addElement(makeOwner<MaterialElem>(&house.document));
    house.document.get<StairsRunType>(house.run(0).getTypeId())->setRunMaterialId(concrete);
  });
  const Drawing drawing(house.addView<DBViewSection>(XYZ(), XYZ(0, 1, 0)));
  Arr<ElementId> filled;
  // Cut areas with another pattern are passed over. The expected array has one entry, so the run
  // must give a single concrete area, in the category of the stairs itself.
  for (const Drawing::Area& cut : drawing.areas)
    if (cut.face->getFillPatternId() == concrete) filled.append(cut.category);
  EXPECT_EQ(filled, Arr<ElementId>{Category::stairs});
}

TEST(Section, ShowsNoJointInAStairsThatIsCastInOnePiece) {
  DrawnHouse house(twoInLine, true);
  const Owner<GRep> graphics = house.addView<DBViewSection>(XYZ(), XYZ(0, 1, 0)).draw();
  const Outline landing = *house.landing(0).getGeometry()->computeBBox();
  // Only edges lying wholly in the plane where the landing begins are measured. A joint between
  // run and landing would add its length to that of the riser.
  EXPECT_NEAR(cutEdgeLength(*graphics, [&](const XYZ& end) { return std::abs(end.x - landing.getMin().x) < 1e-6; }),
              house.stairs().getActualRiserHeight(), 1e-6)
      << "the riser alone";
}

TEST(Section, ShowsNoJointWithAFloorThatTheStairsIsJoinedTo) {
  DrawnHouse house(straightFlight, true);
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({{-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0}})));
  ElementId floor;
  house.edit([&] { floor = Floor::create<Floor>(&house.document, house.ground, outline, 1)->getId(); });
  auto& section = house.addView<DBViewSection>(XYZ(), XYZ(0, 1, 0));
  // Measures the cut edges at z = 0, where the stairs meets the floor. It draws the section anew
  // on each call, so it sees the edits made in between.
  const auto footLength = [&] {
    return cutEdgeLength(*section.draw(), [](const XYZ& end) { return std::abs(end.z) < 1e-6; });
  };
  EXPECT_GT(footLength(), 0.5);
  house.edit([&] {
    CleanPairGStep::addCleanPairStep(&house.stairs(), floor);
    StairsCopyGeomGStep::addToStairs(&house.stairs());
  });
  // The comparison is exact, so not even a tiny stretch of the edge may remain.
  EXPECT_EQ(footLength(), 0);

  house.edit([&] { section.setViewDetailLevel(DetailLevel::Coarse); });
  EXPECT_GT(footLength(), 0.5);
  // Takes back the coarse detail level, which alone would show the edge again and hide the effect
  // of the phases.
  house.document.undo();
  house.edit([&] {
    section.setViewPhaseId(house.document.addElement(makeOwner<Element>()));
    section.setPhaseOverrides(PhaseStatus::New, {.cutPatternId = ElementId(77), .materialId = {}});
  });
  // The overrides are for new elements, and the stairs does not yet belong to the phase of the
  // view, so the joint stays hidden until the next edit puts it there.
  EXPECT_EQ(footLength(), 0);
  house.edit([&] { house.stairs().setPhaseCreated_(section.getViewPhaseId()); });
  EXPECT_GT(footLength(), 0.5) << "what is new looks different from the floor";
}

TEST(Section, ABoxCutsA3DViewAndWithoutOneTheModelShows) {
  DrawnHouse house(straightFlight);
  auto& view = house.addView<DBView3d>();
  const double volume = shownVolume(*house.stairs().getGRep());
  EXPECT_NEAR(shownVolume(*view.getGRep_Impl(house.stairsId)), volume, 1e-6);
  // The box ends at y = 0, the same plane that the sections use, so half of the stairs remains.
  house.edit([&] { view.setSectionBox({{-50, -50, -50}, {50, 0, 50}}); });
  EXPECT_NEAR(shownVolume(*view.draw()), volume / 2, 1e-6);

  const ElementId poche = house.ground;  // any element serves as a material
  house.edit([&] {
    const ElementId type = DBViewType::getDefDBViewTypeId(&house.document, 0, true);
    house.document.get<DBViewType>(type)->setPocheMatId(poche);
    view.changeTypeId(type);
  });
  const auto showsPoche = [&] {
    return std::ranges::any_of(Drawing(view).areas,
                               [&](const auto& area) { return area.face->getMaterialId() == poche; });
  };
  // The material of the view type appears on cut faces only at the coarse level, so setting it
  // changes nothing yet.
  EXPECT_FALSE(showsPoche());
  house.edit([&] { view.setViewDetailLevel(DetailLevel::Coarse); });
  EXPECT_TRUE(showsPoche());

  house.edit([&] { view.setElementHidden(house.stairsId, true); });
  EXPECT_EQ(view.draw()->numSubNodes(), 0) << "its components go with it";
}

TEST(Section, OfAStairsUnderEditComesFromItsComponents) {
  DrawnHouse house(straightFlight);
  const auto& section = house.addView<DBViewSection>(XYZ(), XYZ(0, 1, 0));
  const double volume = shownVolume(*section.draw());
  StairsEditScope scope(&house.document, "again");
  scope.start(house.stairsId);
  EXPECT_NEAR(shownVolume(*section.draw()), volume, 1e-6);
  scope.commit();
  // The section showed half, so twice its volume is the whole stairs, which must have its own
  // graphics again after the commit.
  EXPECT_NEAR(shownVolume(*house.stairs().getGRep()), 2 * volume, 1e-6);
}

TEST(Section, ABoxCutsTheSameOfAStairsUnderEdit) {
  DrawnHouse house({"Quarter", {FlightPlan::Left}, 0, 7});
  auto& view = house.addView<DBView3d>();
  const auto measure = [&] { return shownVolume(*view.draw()); };
  const double whole = measure();
  house.edit([&] { view.setSectionBox({{-50, -50, -50}, {50, 50, 2}}); });
  const double inBox = measure();
  // The top of the box at z = 2 does the cutting here. The bound proves that the box takes effect
  // before its result is compared under edit.
  EXPECT_LT(inBox, whole / 2);
  StairsEditScope scope(&house.document, "again");
  scope.start(house.stairsId);
  EXPECT_NEAR(measure(), inBox, 1e-6);
  // Taking the box away must bring back the whole stairs while the edit scope is still open.
  house.edit([&] { view.setSectionBox({}); });
  EXPECT_NEAR(measure(), whole, 1e-6);
  scope.commit();
}

TEST(Section, HiddenCategoriesAreHiddenInEveryView) {
  DrawnHouse house({"Quarter", {FlightPlan::Left}, 0, 7});
  auto& model = house.addView<DBView3d>();
  auto& boxed = house.addView<DBView3d>();
  house.edit([&] { boxed.setSectionBox({{-50, -50, -50}, {50, 50, 2}}); });
  auto& section = house.addView<DBViewSection>(XYZ(), XYZ(0, 1, 0));
  for (DBView* view : std::initializer_list<DBView*>{&model, &boxed, &section}) {
    SCOPED_TRACE(view->getId().asInteger64());
    const auto measure = [&] { return shownVolume(*view->draw()); };
    // Measured per view, before its own categories are hidden. If hiding carried over from the
    // view before, the treads would already be missing and nothing would be left without the
    // supports.
    const double whole = measure();
    hideCategories(*view, {Category::supports.below});
    const double withoutSupports = measure();
    EXPECT_LT(withoutSupports, 0.95 * whole);
    EXPECT_GT(withoutSupports, 0);
    hideCategories(*view, {Category::treadsAndRisers});
    EXPECT_EQ(measure(), 0);
    house.edit([&] { view->setCategoryHidden(Category::supports.below, false); });
    // Only the supports are back, so their share is left: with 10 in all and 7 without supports,
    // 3.
    EXPECT_NEAR(measure(), whole - withoutSupports, 1e-6);
  }
}

TEST(Section, ShowsAMemberOnEachOfItsLevels) {
  Tower tower({20, 30}, {});
  const double volume = shownVolume(*tower.stairs().getGRep());
  ElementId id;
  tower.change([&] { id = tower.document.addElement(makeOwner<DBViewSection>(&tower.document, XYZ(), XYZ(0, 1, 0))); });
  const Owner<GRep> graphics = tower.document.get<DBView>(id)->draw();
  EXPECT_NEAR(shownVolume(*graphics), volume / 2, 1e-6);
  // The volume can't tell where the stairs is drawn; the top near 30 shows that it reaches the
  // higher of the two levels.
  EXPECT_NEAR(graphics->getBBox().getMax().z, 30, 1);
}
