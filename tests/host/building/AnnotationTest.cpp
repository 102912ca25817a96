/*
 * Checks annotations against exact boxes, positions and values on the two-level document of the
 * fixture. Tests that need stored elements add them inside edit and mostly look at them after the
 * commit, while others build a style, a view or a dimension on the stack and never add it. Boxes
 * and points are compared as rounded text, so small numeric noise does not matter. Setters and
 * creators answer 0 for success, which is why refusals are tested as not equal to 0.
 */
#include "Lumora/Annotations.h"
#include "Pintal/TextElementAttributes.h"
#include "Velkin/CenterMark.h"
#include "Velkin/Controls.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/Dimension.h"
#include "Velkin/IndependentTag.h"
#include "Velkin/LeaderStyle.h"
#include "Velkin/ParamDefLeaderStyleCombo.h"
#include "host/building/Building.h"

namespace {
using Annotations = Building;

// The tip is at (5,0,1) and the arms run back towards (2,0,1). An arm of length sqrt(2) at 45
// degrees to the axis goes 1 back and 1 aside, hence the box from (4,-1) to (5,1). The dot has
// sqrt(2) as its diameter: 5 - 0.7071 = 4.2929.
TEST_F(Annotations, TickMarksLieAtTheirPointInTheSizeOfTheView) {
  LeaderStyle style(&document);
  // Size on paper: at a scale of 1/96 it becomes sqrt(2) ft in the model.
  style.setParameterValue(LeaderStyle::tickSizeParameter, DoubleParameterValue(std::sqrt(2) / 96));
  style.setParameterValue(LeaderStyle::arrowWidthAngleParameter, DoubleParameterValue(pi / 2));
  // Where the arms end when the full step is given. These points replace the size and angle of the
  // style, so the box reaches back to x = 3 and out to y = 2 on both sides.
  const std::array step{XYZ(3, 2, 1), XYZ(3, -2, 1)};
  const struct {
    int type;
    bool filled, closed;
    std::optional<std::array<XYZ, 2>> fullStep;
    // An open arrow has a node for each arm, closing it adds one, and filling it gives four even
    // when it is not closed.
    int nodes;
    const char* box;
  } cases[] = {{TickType::arrow, false, false, {}, 2, "(4,-1,1) (5,1,1)"},
               {TickType::arrow, false, true, {}, 3, "(4,-1,1) (5,1,1)"},
               {TickType::arrow, true, false, {}, 4, "(4,-1,1) (5,1,1)"},
               {TickType::arrow, false, false, step, 2, "(3,-2,1) (5,2,1)"},
               {TickType::dot, false, false, {}, 2, "(4.2929,-0.7071,1) (5.7071,0.7071,1)"},
               {TickType::none, true, false, {}, 0, "none"}};
  for (const auto& c : cases) {
    // One style serves all cases, so each case sets all three properties and nothing is left from
    // the case before.
    style.setTickType(c.type);
    style.setArrowFilled(c.filled);
    style.setArrowClosed(c.closed);
    GGroup group;
    createTickMark({5, 0, 1}, {2, 0, 1}, zAxis, style.getTickMarkOptions(1. / 96), group, c.fullStep);
    EXPECT_EQ(group.numSubNodes(), c.nodes);
    EXPECT_EQ(boxIn(&group), c.box);
  }
}

TEST_F(Annotations, EachTextTypeHasAFontOfItsOwn) {
  TextElementAttributes *first = nullptr, *second = nullptr;
  edit([&] {
    (first = add<TextElementAttributes>())->postDocAdd();
    EXPECT_EQ(first->setParameterValue(LineAndTextAttr::sizeParameter, DoubleParameterValue(0.02)), 0);
    // A size of zero is refused and must leave the 0.02 in place, which the twin then takes over.
    EXPECT_NE(first->setParameterValue(LineAndTextAttr::sizeParameter, DoubleParameterValue(0)), 0);
    // Copied after the size is set but before the font is, so the two types share the size and
    // differ in the font.
    Owner<ElementType> twin = first->createIdenticalSymbol();
    (second = document.get<TextElementAttributes>(document.addSymbol(std::move(twin))))->postDocAdd();
    second->setParameterValue(LineAndTextAttr::fontParameter, StringParameterValue("Plain"));
  });
  EXPECT_EQ(first->getFont()->getName(), AString(stockFontFaceName));
  edit([&] { document.deleteElementAndChildren(first->getId()); });
  // Deleting the first type takes its font along. The one font left is that of the second type,
  // which still has its size after a round trip through bytes.
  EXPECT_EQ(document.all<FontElem>().count(), 1);
  EXPECT_EQ(reloaded()->get<TextElementAttributes>(second->getId())->getFont()->getSize(), 0.02);
}

TEST_F(Annotations, ATagShowsInItsViewAloneAndDiesWithItsElement) {
  DBViewPlan *plan = nullptr, *other = nullptr;
  FamilyInstance *first = nullptr, *second = nullptr;
  ElementId tag;
  edit([&] {
    FamilySymbol* family = addBalusterFamily();
    family->setName("Square");
    first = addInstance(*family, {});
    second = addInstance(*family, {1, 0, 0});
    plan = add<DBViewPlan>(ground->getId());
    other = add<DBViewPlan>(ground->getId());
    tag = add<IndependentTag>(plan->getId(), first->getId(), -1, XYZ(3, 3, 0))->getId();
  });
  EXPECT_EQ(as<GText>(plan->getGRep_Impl(tag)->getSubNode(0))->text, AString("Square"));
  // The tag belongs to the first plan, so a second plan of the same level has no graphics for it.
  EXPECT_FALSE(other->getGRep_Impl(tag));
  // Moves the tagged element and then the view, each by (1,2,0), and gives the place of the head
  // after both.
  const auto headAfterMove = [&] {
    for (ElementId moved : {first->getId(), plan->getId()})
      EXPECT_EQ(transformElements(document, {moved}, shiftBy({1, 2, 0})), ErrCode::ok);
    return show(document.get<IndependentTag>(tag)->getHeadPosition());
  };
  edit([&] {
    // Two moves shift the head once: (3,3,0) becomes (4,5,0), not (5,7,0).
    EXPECT_EQ(headAfterMove(), "(4,5,0)");
    // With the relative position no longer valid, neither move shifts the head.
    document.get<IndependentTag>(tag)->setRelPosValid_(false);
    EXPECT_EQ(headAfterMove(), "(4,5,0)");
  });
  edit([&] {
    document.get<IndependentTag>(tag)->setNewHost_(second->getId(), 2);
    document.deleteElementAndChildren(first->getId());
    // Checked between the two deletions: the tag has left its first element and lives on with the
    // second.
    EXPECT_TRUE(document.getElement(tag));
    document.deleteElementAndChildren(second->getId());
  });
  EXPECT_FALSE(document.getElement(tag));
}

TEST_F(Annotations, TagsStayWhenALevelIsMovedSideways) {
  ElementId tag;
  edit([&] {
    const ElementId plan = add<DBViewPlan>(ground->getId())->getId();
    tag = add<IndependentTag>(plan, addFloor(*ground)->getId(), -1, XYZ(3, 3, 0))->getId();
  });
  // The plan and the tagged floor both stand on this level, yet its sideways move must not reach
  // the head.
  edit([&] { EXPECT_EQ(transformElements(document, {ground->getId()}, shiftBy({1, 2, 0})), ErrCode::ok); });
  EXPECT_EQ(show(document.get<IndependentTag>(tag)->getHeadPosition()), "(3,3,0)");
}

TEST_F(Annotations, SelfDimensionsMeasureAndPinsStandBesideTheBox) {
  OwnerArr<Dimension> dimensions;
  const SegInPlaneRef witness(GeomRef(ground->getId(), 4, 0));
  EXPECT_EQ(createLengthSelfDim(&document, {}, dimensions, *ground, GLine({}, {3, 4, 0}), witness, witness), 0);
  // An arc of radius 2 from 0.5 to 2 radians. The dimension measures the angle, 2 - 0.5 = 1.5, and
  // not the arc length of 3.
  EXPECT_EQ(createArcSelfDim(&document, {}, dimensions, *ground, *levelArc({}, 2, 0.5, 2), 3, 7), 0);
  // A line without length is refused and adds nothing to the array, so the count below stays at
  // two.
  EXPECT_NE(createLengthSelfDim(&document, {}, dimensions, *ground, GLine({}, {}), witness, witness), 0);
  ASSERT_EQ(dimensions.count(), 2);
  EXPECT_NEAR(dimensions[0]->getValue(), 5, 1e-9);
  EXPECT_NEAR(dimensions[1]->getValue(), 1.5, 1e-9);
  EXPECT_NEAR(vecLength(dimensions[1]->getCurve()->getEnd(0)), 5, 1e-9);
  // The pin stands 4/3 ft beyond the box in x and in y, at half its height: 2 + 1.3333, 4 + 1.3333
  // and 6 / 2.
  EXPECT_EQ(show(DimLockControl::computePosition(DBViewPlan(&document, ground->getId()), Outline({}, {2, 4, 6}))),
            "(3.3333,5.3333,3)");
}
TEST_F(Annotations, ATextTypeShowsItsFontAsParameters) {
  edit([&] {
    auto* type = add<TextElementAttributes>();
    type->postDocAdd();
    EXPECT_EQ(type->setParameterValue(LineAndTextAttr::sizeParameter, DoubleParameterValue(0.02)), ErrCode::ok);
    // A listed parameter must have a value; an id that is listed but not answered fails here.
    for (ElementId id : type->listAllParams()) EXPECT_TRUE(type->getParameterValue(id));
    EXPECT_EQ(type->getParameterValue(LineAndTextAttr::sizeParameter)->asDouble(), 0.02);
  });
}

TEST_F(Annotations, ADimensionKeepsItsEndOfACurveThatIsFlipped) {
  const ElementId line(7), other(8);
  Dimension dimension(&document, {}, makeOwner<GLine>(XYZ(), XYZ(1, 0, 0)),
                      {SegInPlaneRef(GeomRef(line, 1, 0)), SegInPlaneRef(GeomRef(other, 1, 0))});
  // Only references to the given curve change their end, here from 0 to 1. The second witness
  // names another curve and keeps its 0.
  dimension.switchCurveElemEndRefs(line);
  EXPECT_EQ(dimension.getWitnesses()[0].reference, GeomRef(line, 1, 1));
  EXPECT_EQ(dimension.getWitnesses()[1].reference, GeomRef(other, 1, 0));
}

TEST_F(Annotations, ACentreMarkKeepsItsSizeOnThePaper) {
  DBViewPlan plan(&document, ground->getId());
  plan.setViewScale(1. / 192);
  GGroup group;
  addCenterGroup(group, GArc({3, 4, 0}, zAxis, {1, 0, 0}, 9), plan, true);
  // The mark is 2 ft wide about the centre (3,4), which at 1/192 is 1/96 ft on paper. The radius
  // of 9 does not show in it.
  EXPECT_EQ(boxIn(&group), "(2,3,0) (4,5,0)");
}

TEST_F(Annotations, TheChoiceOfArrowheadsStartsWithNone) {
  ElementId arrow;
  edit([&] { arrow = add<LeaderStyle>()->getId(); });
  const ParamDefLeaderStyleCombo choice(ElementId(-1));
  ComboChoiceList list, expected;
  choice.getChoiceList(&document, nullptr, &list);
  // The order counts, as the ids are compared as a list: the invalid id, which stands for no
  // arrowhead, comes before the style.
  for (ElementId id : {invalidElementId, arrow}) {
    expected.add(id);
    EXPECT_TRUE(choice.getChoiceText(&document, id, nullptr));
  }
  EXPECT_EQ(list.getIds(), expected.getIds());
  // A level is no arrowhead, so it gets no text.
  EXPECT_FALSE(choice.getChoiceText(&document, ground->getId(), nullptr));
}

}  // namespace
