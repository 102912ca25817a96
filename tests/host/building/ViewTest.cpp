/*
 * Checks what plans, sections and 3D views draw, hide and allow to be changed. The fixture builds
 * a wall, a floor, a baluster and a test element whose graphics depend on the view, and boxesIn()
 * reduces a drawn picture to one box per element. Tests set up views, compare these boxes and the
 * cut volumes, and then compare again after hiding, reloading or deleting. Edit modes are checked
 * on the same model, both for what is drawn and for what may be moved.
 */
#include "Drumvel/VWall.h"
#include "Lumora/SvgDrawing.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/EditModeMgr.h"
#include "TolvaneDB/ElemRecAccess.h"
#include "Velkin/DBView3d.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/DBViewSection.h"
#include "Velkin/Sketch.h"
#include "host/building/Building.h"

// Draws a line high above the cut in plans and nothing in sections; when tweaked it frames the graphics of another one.
class Framer : public Element {
  RUNTIME_CLASS(Framer, Element)
 public:
  using Element::Element;
  ElementId framed;

  // The line is built for each kind of view, but shown is set just for floor plans, so sections
  // and 3D views leave the element out.
  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override {
    *shown = view.getKind() == DBViewKind::FloorPlan;
    auto graphics = makeOwner<GRep>();
    graphics->attachSubNode(makeOwner<GLine>(XYZ(0, 0, 50), XYZ(1, 0, 50)));
    return graphics;
  }
  // Names the wall as the element whose graphics tweakGRepsInView reads.
  void addParentsToTweak(const DBView&, Arr<ElementId>& ids) const override { ids.append(framed); }
  Err tweakGRepsInView(const DBView& view, const Arr<ElementId>& ids) const override {
    // The framed element may have no graphics in this view; then nothing is added.
    if (const std::shared_ptr<GRep> other = view.getGRep_Impl(ids[0]))
      view.getGRep_Impl(getId())->attachSubNode(makeOwner<GLine>(other->getBBox().getMin(), other->getBBox().getMax()));
    return ErrCode::ok;
  }
};
RUNTIME_CLASS_IMPL(Framer, 1, makeADDEntry("framed", &Self::framed))

// Hides floors, and lets only walls be changed.
class WallsOnlyMode : public EditModeMgr {
  RUNTIME_CLASS(WallsOnlyMode, EditModeMgr)
 public:
  // The same number fetches the mode again through getForWrite in the edit test.
  int getInfoType() const override { return 900; }
  bool isElementModifiable(const ElemRecAccess& record, bool) const override {
    return record.isElementKindOf(VWall::s_GetARunTimeClass());
  }
  bool quickRejectElementVisibilityByEditMode(const ElemRecAccess& record) const override {
    return record.isElementKindOf(Floor::s_GetARunTimeClass());
  }
};
RUNTIME_CLASS_IMPL(WallsOnlyMode, 1)

namespace {
// A wall of 10 ft from the ground, a floor on the upper level, and a baluster on that.
class Views : public Building {
 protected:
  Views() {
    edit([&] {
      framer = add<Framer>();
      // The wall is 9 high and 1 thick around y = 0.5, so it ends at the floor's underside, z = 9.
      wall = add<VWall>(ground->getId(), GLine({0, 0.5, 0}, {20, 0.5, 0}), 9., 1.);
      floor = addFloor(*upper);
      baluster = addInstance(*addBalusterFamily(), {10, 5, 10});
      // Must come after the wall is added, since its id is needed.
      framer->framed = wall->getId();
      plan = DBViewPlan::createDeprecated(
          &document, DBViewType::getDefDBViewTypeId(&document, DBViewType::floorPlanFamily, true), ground->getId());
    });
  }
  // The box of each element of the picture.
  std::map<ElementId, std::string> boxesIn(const DBView& view) {
    // Drawing must not alter the document, so its bytes are compared before and after.
    const std::string before = document.toBytes();
    const Owner<GRep> picture = view.draw();
    EXPECT_EQ(document.toBytes(), before);
    EXPECT_NE(drawSvg(*picture, {view.getLookingDirection()}).find("<path"), std::string::npos);
    std::map<ElementId, std::string> boxes;
    for (int i = 0; i < picture->numSubNodes(); ++i)
      boxes[picture->getSubNode(i)->getElementId()] = boxIn(picture->getSubNode(i));
    return boxes;
  }
  using Boxes = std::map<ElementId, std::string>;

  Framer* framer = nullptr;
  VWall* wall = nullptr;
  Floor* floor = nullptr;
  FamilyInstance* baluster = nullptr;
  DBViewPlan* plan = nullptr;
};

TEST_F(Views, APlanCutsWhatItsRangeHoldsAndLetsElementsTweak) {
  // The wall is cut at 4. The framer's box joins its own line at z = 50 with the diagonal it drew
  // across the wall's graphics.
  EXPECT_EQ(boxesIn(*plan), (Boxes{{framer->getId(), "(0,0,0) (20,1,50)"}, {wall->getId(), "(0,0,0) (20,1,4)"}}));
  // The cut belongs to the view; the wall's own body keeps its full height of 9.
  EXPECT_EQ(boxOf(wall), "(0,0,0) (20,1,9)");
  EXPECT_EQ(plan->getViewCondition(*wall), ViewCondition::Cut);
  EXPECT_EQ(plan->getViewCondition(*floor), ViewCondition::NotShown);

  DBViewPlan* above = nullptr;
  edit([&] {
    above = add<DBViewPlan>(upper->getId());
    // The cut lies 2 above the level at 10, so at 12: the floor stays whole below it and the
    // baluster, which reaches 13, is cut.
    above->setViewRange({.cutPlane = 2});
    above->setElementHidden(framer->getId(), true);
  });
  EXPECT_EQ(above->getViewCondition(*wall), ViewCondition::BelowPrimaryRange);
  EXPECT_EQ(above->getViewCondition(*floor), ViewCondition::BelowCutPlane);
  edit([&] { above->setCategoryHidden(wall->getCategoryId(), true); });
  const Boxes expected{{floor->getId(), "(0,0,9) (20,10,10)"}, {baluster->getId(), "(9.9,4.9,10) (10.1,5.1,12)"}};
  EXPECT_EQ(boxesIn(*above), expected);
  // The floor gives 184 and the cut baluster 0.2 * 0.2 * 2 = 0.08. Drawing from a reloaded
  // document shows that range and hidden elements were stored.
  EXPECT_NEAR(volumeIn(reloaded()->get<DBView>(above->getId())->draw().get()), 184.08, 1e-6);

  EXPECT_EQ(getViewsForLevel(document, upper->getId()), ElementIdSet{above->getId()});
  // The plan on the upper level goes with its level; the ground plan stays.
  edit([&] { document.deleteElementAndChildren(upper->getId()); });
  EXPECT_EQ(getAllDBViews(document), ElementIdSet{plan->getId()});
}

TEST_F(Views, ASectionAndASectionBoxTakeAwayWhatLiesOutside) {
  DBViewSection* section = nullptr;
  DBView3d* model = nullptr;
  edit([&] {
    // The section stands at y = 5 and looks along +y, so the wall, between y = 0 and 1, falls
    // away.
    section = add<DBViewSection>(XYZ(0, 5, 0), XYZ(0, 1, 0));
    model = add<DBView3d>();
  });
  EXPECT_EQ(boxesIn(*section),
            (Boxes{{floor->getId(), "(0,5,9) (20,10,10)"}, {baluster->getId(), "(9.9,5,10) (10.1,5.1,13)"}}));
  // Half the slab would be 20 * 5 * 1 = 100, less 4 missing there; half the baluster is 0.2 * 0.1
  // * 3 = 0.06.
  EXPECT_NEAR(volumeIn(section->draw().get()), 100 - 4 + 0.06, 1e-6);
  EXPECT_TRUE(section->isElementVisible(floor->getId()));
  EXPECT_FALSE(section->isElementVisible(wall->getId()));
  XYZ right, up, towardsEye;
  section->getViewDirections(right, up, towardsEye);
  EXPECT_EQ(show(right) + show(up) + show(towardsEye), "(1,0,0)(0,0,1)(0,-1,0)");

  // The wall is 20 * 1 * 9 = 180, the floor 184 and the whole baluster 0.2 * 0.2 * 3 = 0.12.
  EXPECT_NEAR(volumeIn(model->draw().get()), 180 + 184 + 0.12, 1e-6);
  edit([&] { model->setSectionBox(Outline({1, -1, 5}, {3, 3, 20})); });
  // The baluster at x = 10 lies outside the section box and must be absent.
  EXPECT_EQ(boxesIn(*model), (Boxes{{wall->getId(), "(1,0,5) (3,1,9)"}, {floor->getId(), "(1,0,9) (3,3,10)"}}));
}

TEST_F(Views, EditsDecideWhatIsSeenAndWhatMayChange) {
  DBView3d* model = nullptr;
  edit([&] { model = add<DBView3d>(); });
  Transaction transaction(&document, "edit");
  floor->getSketch()->startEditing();
  // Wall, floor and baluster make three; the framer is not shown in 3D.
  EXPECT_EQ(model->draw()->numSubNodes(), 3 + 8) << "the curves of the sketch";
  floor->getSketch()->setEdited(false);

  document.addAppInfo(makeOwner<WallsOnlyMode>());
  // The mode rejects floors, so the view holds no graphics for this one.
  EXPECT_FALSE(model->getGRep_Impl(floor->getId()));
  AppInfo::getForWrite<EditModeMgr>(&document, 900)->setEditedElemId(wall->getId());
  // With an edited element set, the mode's isElementModifiable decides: the floor is refused, the
  // wall moves.
  EXPECT_NE(transformElements(document, {floor->getId()}, shiftBy({1, 0, 0})), 0);
  EXPECT_EQ(transformElements(document, {wall->getId()}, shiftBy({1, 0, 0})), 0);
}

TEST_F(Views, PlansOfALevelShareOneSketchPlane) {
  edit([&] {
    const ElementId plane = getCurSketchPlaneIdInEnv(&document, *plan);
    DBViewPlan* passing = add<DBViewPlan>(ground->getId());
    EXPECT_EQ(getCurSketchPlaneIdInEnv(&document, *passing), plane);
    // The plane must outlive a plan that used it, which the sketch created on it next confirms.
    document.deleteElementAndChildren(passing->getId());
    EXPECT_TRUE(createSketch(&document, plane));
    // A 3D view has no level to take a sketch plane from.
    EXPECT_FALSE(getCurSketchPlaneIdInEnv(&document, *add<DBView3d>()).isValid());
  });
}
}  // namespace
