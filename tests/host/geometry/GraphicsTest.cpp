/*
 * Tests the tree of graphic nodes and the SVG drawings made from it. The first tests cover flags,
 * tags, outlines, copies, visitors, instances and picks; the later ones build small scenes, draw
 * them and search the resulting text for paths and classes. Since each path starts with a single
 * M, counting that letter counts the pieces drawn. SVG's y axis points down, so a height of 2 in
 * the model appears as -2 in the expected text. Most scenes come from the halfCircle and box
 * helpers.
 */
#include <gtest/gtest.h>

#include "Lumora/Annotations.h"
#include "Lumora/GInstance.h"
#include "Lumora/GVisitor.h"
#include "Lumora/Pick.h"
#include "Lumora/SvgDrawing.h"
#include "Orbisk/Geometry.h"
#include "Orbisk/HiddenLines.h"
#include "Tarvek/Engine.h"
#include "Tarvek/Vectors.h"

namespace {

// The assertion leaves only this helper, so a caller goes on after a missing box.
void expectBox(const std::optional<Outline>& box, const XYZ& minimum, const XYZ& maximum) {
  ASSERT_TRUE(box);
  EXPECT_LE(vecDist(box->getMin(), minimum), 1e-6) << box->getMin().x << ", " << box->getMin().y;
  EXPECT_LE(vecDist(box->getMax(), maximum), 1e-6) << box->getMax().x << ", " << box->getMax().y;
}

Owner<GCurve> halfCircle() {
  auto arc = makeOwner<GArc>(XYZ(0, 0, 0), zAxis, XYZ(1, 0, 0), 2);
  arc->boundCurve(0, pi);
  return arc;
}

// Builds the solid by extruding a closed rectangle upwards from the origin. The failure check is
// an EXPECT because ASSERT cannot be used in a function that returns a value.
Owner<Geometry> box(const XYZ& size) {
  CurveLoop loop;
  const XYZ corners[] = {{0, 0, 0}, {size.x, 0, 0}, {size.x, size.y, 0}, {0, size.y, 0}};
  for (int i = 0; i < 4; ++i) loop.append(makeOwner<GLine>(corners[i], corners[(i + 1) % 4]));
  loop.setIsOpen(false);
  auto geometry = makeOwner<Geometry>();
  EXPECT_EQ(geometry->extrudeCurveLoop(loop, zAxis, size.z, -1, -1, 0, 0, {}, {}), ErrCode::ok);
  return geometry;
}

TEST(Nodes, VisibleTypeIsPartOfTheFlagWord) {
  // The type fills the four bits of 0x1E0. Each row clears the bits that must be 0 and sets the
  // rest, as in 7 << 5 = 0xE0 with 0x100 cleared, so the result does not depend on the flags
  // before.
  const struct {
    std::uint32_t clear, set;
    int type;
  } cases[] = {{0x100, 0xE0, 7}, {0x140, 0xA0, 5}, {0x1A0, 0x40, 2}};
  for (const auto& c : cases)
    for (const std::uint32_t before : {0u, 0xFFFFFFFFu}) {
      GPoint node;
      node.setFlags(before);
      node.setFlag(c.clear, false);
      node.setFlag(c.set, true);
      EXPECT_EQ(static_cast<int>(node.getVisibleType()), c.type);
      node.setVisibleType(VisibleType::Shown);
      // Shown is stored as 0, and the bits outside the field keep their values.
      EXPECT_EQ(node.getFlags(), before & ~0x1E0u);
    }
}

TEST(Nodes, TagsOfElementIdsLeadBack) {
  // Tags are ints, so ids of 2^40 cannot be held in them directly; the values about 2^30 test the
  // edge of the smaller ones. Asking twice must give the same tag, and different ids different
  // tags.
  const ElementId ids[] = {ElementId(5),       ElementId(-1),        ElementId((1 << 30) - 1),
                           ElementId(1 << 30), ElementId(1LL << 40), ElementId(-(1LL << 40))};
  std::set<int> tags;
  for (const ElementId id : ids) {
    const int tag = GNode::uniqueTagFromElementId(id);
    EXPECT_EQ(GNode::uniqueTagFromElementId(id), tag);
    EXPECT_EQ(GNode::elementIdFromUniqueTag(tag), id);
    tags.insert(tag);
  }
  EXPECT_EQ(tags.size(), std::size(ids));
  EXPECT_EQ(GNode::uniqueTagFromElementId(ElementId(5)), 5);
}

TEST(Nodes, OutlineCountsWhatIsNotHidden) {
  GRep rep;
  EXPECT_FALSE(GOutliner::computeOutline(rep));
  rep.attachSubNode(halfCircle());
  // A null node is dropped without being counted, which is why two remain below.
  rep.attachSubNode(nullptr);
  auto far = makeOwner<GLine>(XYZ(0, 0, 0), XYZ(99, 0, 0));
  far->setVisibleType(VisibleType::Hidden);
  rep.attachSubNode(std::move(far), 0);
  EXPECT_EQ(rep.numSubNodes(), 2);
  GOutliner::computeAndSetBBox(rep);
  expectBox(rep.getBBox(), {-2, 0, 0}, {2, 2, 0});
}

TEST(Nodes, CopiesOfTreesMoveWithTheirSolids) {
  GRep rep;
  auto group = makeOwner<GGroup>();
  group->attachSubNode(box({1, 2, 3}));
  group->attachSubNode(makeOwner<GPoint>(XYZ(0, 0, 0)));
  rep.attachSubNode(std::move(group));
  rep.setObjectType(3);

  Trf turn;
  // The quarter turn takes (x, y) to (-y, x), so the 1 by 2 base comes to lie over x from -2 to 0
  // and y from 0 to 1. The source tree must keep its old box.
  turn.setToRotationAtPoint({0, 0, 0}, zAxis, pi / 2);
  const Owner<GRep> copy = GCopyTrfVisitor(turn).exec(rep);
  EXPECT_EQ(copy->getObjectType(), 3);
  expectBox(GOutliner::computeOutline(*copy), {-2, 0, 0}, {0, 1, 3});
  expectBox(GOutliner::computeOutline(rep), {0, 0, 0}, {1, 2, 3});
}

TEST(Nodes, VisitorActsByKindNumber) {
  GRep rep;
  auto group = makeOwner<GGroup>();
  group->attachSubNode(halfCircle());
  rep.attachSubNode(std::move(group));
  rep.attachSubNode(box({1, 1, 1}));
  int curves = 0, faces = 0;
  const GVisitorActionMap actions{{27, [&](GVisitor&, GNode&) { ++curves; }},
                                  {15, [&](GVisitor&, GNode&) { ++faces; }}};
  GVisitor(actions).visit(rep);
  // The solid's 12 edges hand their curves to the visitor too, in addition to the half circle
  // inside the group.
  EXPECT_EQ(curves, 1 + 12);
  EXPECT_EQ(faces, 6);
}

TEST(Instances, DrawWhatIsEmbeddedAtTheirPlace) {
  InstanceInfo info;
  info.trf.setToTranslation({10, 0, 0});
  GInstance instance(info);
  EXPECT_FALSE(instance.getSymbolGRep());
  EXPECT_FALSE(GOutliner::computeOutline(instance)) << "a missing symbol draws nothing";

  auto symbol = makeOwner<GRep>();
  symbol->attachSubNode(halfCircle());
  instance.embedViewSpecificSymbolGRep(std::move(symbol));
  // The turn applies after the placement: the half circle itself turns to x from -2 to 0 and y
  // from -2 to 2, and its origin goes from (10, 0) to (0, 10), giving y from 8 to 12.
  Trf turn;
  turn.setToRotation(zAxis, pi / 2);
  EXPECT_EQ(instance.transform(turn), ErrCode::ok);
  expectBox(GOutliner::computeOutline(*instance.copy()), {-2, 8, 0}, {0, 12, 0});
}

TEST(Picks, AreOrderedAndNameParts) {
  Pick pick(ElementId(7));
  EXPECT_FALSE(pick.isSubPick());
  Pick run = pick;
  // Number 0 is a real subelement, not a mark for none.
  run.setSubelement(0);
  EXPECT_TRUE(run.isSubPick());
  pick.pushTag(3);
  EXPECT_TRUE(pick.isSubPick());
  Owner<Pick> copy = pick.copy();
  // The copy compares equal to its source and merges with it in the set, while the subelement
  // keeps the other apart.
  EXPECT_EQ(std::set<Pick>({pick, *copy, run}).size(), 2u);
  copy->substituteTagForEquivalentPick(0, 0, 4);
  // Position 1 holds no tag, so nothing is replaced or added there and reading it gives -1.
  copy->substituteTagForEquivalentPick(1, 0, 9);
  EXPECT_EQ(copy->first()->getTag(), 4);
  EXPECT_EQ(copy->first()->getTag(1), -1);

  GeomRef ref(ElementId(7), 12), other = ref;
  EXPECT_EQ(ref.compare(other), 0);
  other.insertIntermediateTag(1);
  EXPECT_EQ(ref.compare(other), -other.compare(ref));
  EXPECT_NE(ref.compare(other), 0);
}

TEST(Drawing, KeepsTheKindOfCurves) {
  GRep rep;
  rep.attachSubNode(makeOwner<GLine>(XYZ(0, 0, 5), XYZ(3, 1, 0)));
  rep.attachSubNode(halfCircle());
  rep.attachSubNode(GCylindricalHelix::create({}, {1, 0, 0}, zAxis, 2, 1, 0, pi / 2));
  rep.attachSubNode(makeOwner<GLine>(XYZ(0, 0, 0), XYZ(0, 0, 3)));  // a point in plan
  auto hidden = makeOwner<GLine>(XYZ(0, 0, 0), XYZ(77, 0, 0));
  hidden->setVisibleType(VisibleType::Hidden);
  rep.attachSubNode(std::move(hidden));

  const std::string plan = drawSvg(rep);
  // Visible content spans x from -2 to 3 and y from -2 to 0, with a margin of 0.5 on each side.
  // The hidden line to x = 77 must not widen it.
  EXPECT_NE(plan.find("viewBox=\"-2.5 -2.5 6 3\""), std::string::npos) << plan;
  EXPECT_NE(plan.find("<path d=\"M0 0 L3 -1\"/>"), std::string::npos) << plan;
  EXPECT_NE(plan.find("<path d=\"M2 0 A2 2 0 0 0 0 -2 A2 2 0 0 0 -2 0\"/>"), std::string::npos) << plan;
  EXPECT_NE(plan.find("<path d=\"M2 0 A2 2 0 0 0 0 -2\"/>"), std::string::npos) << "the helix is round in plan";
  // The line, the half circle and the helix; the vertical and the hidden line add nothing.
  EXPECT_EQ(std::count(plan.begin(), plan.end(), 'M'), 3) << plan;

  // The view looks along +y and drops what lies before y = 0.5. The sloped line crosses that plane
  // halfway, at x = 1.5 and height 2.5, so it is drawn from there.
  const std::string section = drawSvg(rep, {{0, 1, 0}, XYZ(0, 0.5, 0)});
  EXPECT_NE(section.find("<path d=\"M1.5 -2.5 L3 0\"/>"), std::string::npos) << section;
  EXPECT_NE(section.find(" C"), std::string::npos) << "the helix is no ellipse from the side";
  EXPECT_NE(drawSvg(rep, axonometricView).find(" A"), std::string::npos);
}

TEST(Drawing, HasDecimalPointsInEveryLocale) {
  struct DecimalComma : std::numpunct<char> {
    char do_decimal_point() const override { return ','; }
  };
  const GLine line({0, 0, 0}, {0.5, 1.5, 0});
  const std::string usual = drawSvg(line);
  // The locale owns the facet and deletes it. The check that follows does not end the test on
  // failure, so the former global locale is restored either way.
  const std::locale before = std::locale::global(std::locale(std::locale::classic(), new DecimalComma));
  EXPECT_EQ(drawSvg(line), usual);
  std::locale::global(before);
}

TEST(Drawing, ShowsEachVisibleEdgeOfASolidOnce) {
  const std::string drawing = drawSvg(*box({1, 2, 3}), axonometricView);
  // Of the 12 edges, the three that meet at the corner farthest from the viewer are hidden.
  EXPECT_EQ(std::count(drawing.begin(), drawing.end(), 'M'), 9) << drawing;
}

TEST(Drawing, ARoundBodyHasOutlinesAndHidesWhatIsBehindIt) {
  CurveLoop circle;
  // The post stands in front of the box, and its circle starts at the side turned away from the
  // viewer, so the seam is not seen.
  circle.append(makeOwner<GArc>(XYZ(0, -3, 0), 1, XYZ(0, 1, 0), XYZ(-1, 0, 0), 0, twoPi));
  auto post = makeOwner<Geometry>();
  ASSERT_EQ(post->extrudeCurveLoop(circle, zAxis, 3, -1, -1, 0, 0, {}, {}), ErrCode::ok);
  hideEdgesBetweenTangentFaces(*post, nullptr, 0.01);
  GRep rep;
  rep.attachSubNode(std::move(post));
  rep.attachSubNode(box({2, 2, 2}));
  const std::string drawing = drawSvg(rep, {{0, 1, 0}});
  std::set<long> uprights;  // at height 1, in tenths of a foot
  std::istringstream lines(drawing);
  for (std::string line; std::getline(lines, line);)
    if (double x0, y0, x1, y1; std::sscanf(line.c_str(), "<path d=\"M%lf %lf L%lf %lf", &x0, &y0, &x1, &y1) == 4)
      if ((y0 < -1) != (y1 < -1)) uprights.insert(std::lround(10 * x0));
  EXPECT_EQ(uprights, (std::set<long>{-10, 10, 20})) << drawing;
}

TEST(Drawing, ALongThinBarHasBothOutlinesFromEverySide) {
  // The slope varies along with the direction, so the bar is seen from many sides.
  for (double turn = 0.1; turn < twoPi; turn += 0.2) {
    const XYZ along = asUnitOrZero(XYZ(std::cos(turn), std::sin(turn), std::sin(3 * turn)));
    const XYZ across = asUnitOrZero(vecCross(along, {0.3, 0.2, 1}));
    CurveLoop circle;
    for (const double start : {0., pi})
      circle.append(makeOwner<GArc>(XYZ(), 0.06, across, vecCross(along, across), start, start + pi));
    Geometry bar;
    ASSERT_EQ(bar.extrudeCurveLoop(circle, along, 10, -1, -1, 0, 0, {}, {}), ErrCode::ok);
    hideEdgesBetweenTangentFaces(bar, nullptr, 0.01);
    const auto lines = findVisibleParts({{&bar}}, 0.02);
    double length = 0;
    // Outlines of the round surface belong to no edge and carry a negative number. There should be
    // two, each as long as the bar, which makes 20.
    for (const VisibleLine& line : lines.value().edges) length += line.edge < 0 ? vecDist(line.from, line.to) : 0;
    EXPECT_NEAR(length, 20, 0.01) << turn;
  }
}

TEST(Drawing, FillsCutFacesAndTakesPensByStyle) {
  GRep rep;
  rep.setGStyleId(ElementId(5));
  rep.setElementId(ElementId(70));
  rep.attachSubNode(box({1, 2, 3}));
  auto text = makeOwner<GText>(AString("UP"), 0.5, 1, XYZ(1, 0, 0), XYZ(0, 1, 0));
  text->align = TextAlign::Centred;
  rep.attachSubNode(std::move(text));
  const auto penOf = [](ElementId style) { return SvgPen{.isDashed = style == ElementId(5)}; };
  // Looking down with the cut at height 1 goes through the box, which is 3 high, so its face is
  // drawn as cut. Style 5 and element 70 reappear in the group's class and data attribute.
  const std::string plan = drawSvg(rep, {-zAxis, XYZ(0, 0, 1), penOf});
  for (const char* part : {"<g class=\"s5 cut\" data-element=\"70\">\n<path class=\"face\"", ".s5 path{",
                           "stroke-dasharray", "text-anchor=\"middle\""})
    EXPECT_NE(plan.find(part), std::string::npos) << part << plan;
}

// A rail in plan: its face lies just below its own lines, and over the riser that crosses it.
TEST(Drawing, ALooseFaceHidesWhatLiesUnderIt) {
  GGroup plan;
  const Owner<Geometry> block = box({1, 2, 3});
  const auto isTop = [](const Face* face) { return face->evaluate({}).normal.z > 0.5; };
  const auto faces = block->getFaces();
  // The block owns its faces, so the plan gets a copy.
  plan.attachSubNode((*std::ranges::find_if(faces, isTop))->copy());
  as<Face>(plan.getSubNode(0))->setEdgesVisibleType(VisibleType::Hidden);
  // At height 1 this line passes beneath the face at height 3, which covers x from 0 to 1, so two
  // pieces remain. The next line lies 0.001 above the face and stays whole, and the arc runs clear
  // of the block.
  plan.attachSubNode(makeOwner<GLine>(XYZ(-1, 1, 1), XYZ(4, 1, 1)));
  plan.attachSubNode(makeOwner<GLine>(XYZ(0, 2, 3.001), XYZ(1, 2, 3.001)));
  plan.attachSubNode(makeOwner<GArc>(XYZ(), 3, XYZ(1, 0, 0), XYZ(0, 1, 0), 0, pi / 2));
  const std::string drawing = drawSvg(plan, {.thinLine = 0.02});
  for (const char* part :
       {"M-1 -1 L0 -1\"", "M1 -1 L4 -1\"", "M0 -2 L1 -2\"", "stroke-width:0.02", "A3 3 0 0 0 0 -3\""})
    EXPECT_NE(drawing.find(part), std::string::npos) << part << drawing;
  EXPECT_EQ(std::count(drawing.begin(), drawing.end(), 'M'), 4) << drawing;
}

TEST(Svg, WhatBeginsOnTheCutPlaneLiesBehindTheCut) {
  GGroup section;
  for (const double fall : {0, 1}) {  // seen from above
    CurveLoop loop;
    const XYZ corners[] = {{0, 0, 3}, {2, 0, 3}, {2, 2, 3 - fall}, {0, 2, 3 - fall}};
    for (int i = 0; i < 4; ++i) loop.append(makeOwner<GLine>(corners[i], corners[(i + 1) % 4]));
    loop.setIsOpen(false);
    Owner<Face> face = createFaceByCurveLoop(loop);
    ASSERT_TRUE(face);
    face->setGStyleId(ElementId(fall > 0 ? 6 : 5));
    section.attachSubNode(std::move(face));
  }
  const std::string drawing = drawSvg(section, {.penOf = [](ElementId) { return SvgPen{.fill = "#bbb"}; }});
  // SVG paints later groups over earlier ones, so the face sloping down has to come first although
  // it was attached last.
  EXPECT_LT(drawing.find("<g class=\"s6"), drawing.find("<g class=\"s5"));
}

TEST(Svg, ALooseFaceIsFilledByItsStyle) {
  GGroup picture;
  // The temporary box lives until the end of this statement, long enough to copy a face out of it.
  picture.attachSubNode(box({2, 1, 1})->getFaces().at(0)->copy());
  const SvgView red{.penOf = [](ElementId) { return SvgPen{.fill = "#f00"}; }};
  picture.setGStyleId(ElementId(5));
  EXPECT_NE(drawSvg(picture, red).find("#f00"), std::string::npos);
  EXPECT_NE(drawSvg(picture), drawSvg(GGroup())) << "its outline";
}

}  // namespace
