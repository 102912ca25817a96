// The numbers of a number system in its view, and the lines that show while it is highlighted.
#include "Lumora/Annotations.h"
#include "Orbisk/Relations.h"
#include "Velkin/DBView.h"
#include "curves/CurveLoopRange.h"
#include "curves/CurveLoopUtils.h"
#include "stairs/annotation/AnnotationHelpers.h"
#include "stairs/annotation/NumberSystem.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/run/StairsRun.h"

using namespace StairsGRepUtils;

namespace {

// Lines and arcs go on past their ends: the first and the last number lie outside the run.
std::optional<XYZ> findPointAlong(const GCurve& curve, double from, double distance) {
  // A distance becomes a parameter step by division by the speed, the length of the derivative,
  // taken as the same all along such a curve. Where the speed is 2, a distance of 1 is a step of
  // 0.5. A negative distance steps backwards.
  if (as<GLine>(&curve) || as<GArc>(&curve))
    return curve.evaluate(from + distance / vecLength(curve.firstDerivative(from)));
  // Other curves are searched by length. The search takes a positive length and a direction, so
  // the sign of the distance is passed on its own, and a distance of nearly 0 stays at the start
  // without a search.
  const auto to = std::abs(distance) > almostZero
                      ? curve.findNextParamGivenDist(from, std::abs(distance), distance > 0, 1e-6)
                      : from;
  return to ? std::optional(curve.evaluate(*to)) : std::nullopt;
}

// Shown in plans where they show the test point.
Owner<GNode> makeNumberTag(Owner<GText> text, const XYZ& testPoint) {
  auto filter = makeOwner<GFilter>();
  filter->intConditions = {{3, 3, 1}, {3, 3, 2}};
  filter->attachSubNode(makeOwner<GPoint>(testPoint));
  auto tag = makeOwner<GGTag>();
  // The point is given twice, here and as the GPoint within the filter, so a change to one has to
  // be made to the other as well.
  tag->modelTestPoint = testPoint;
  tag->attachSubNode(std::move(filter));
  tag->attachSubNode(std::move(text));
  return tag;
}

// A run is hidden with its stairs. A plan shows all runs of a stairs that reaches into its range.
bool showsNumbered(const DBView& view, const HostOrLinkElementId& id) {
  const Element* numbered = getElementFromCorrectDocument(view.getDocAccess(), id);
  if (!numbered) return false;
  const auto* run = as<StairsRun>(numbered);
  // Only the element's own id is replaced, so a run in a link leads to its stairs in the same
  // link. A run without stairs, or an element that is no run, stands for itself.
  const HostOrLinkElementId whole = run && run->getStairs() ? id.withOwnId(run->getStairs()->getId()) : id;
  // This test comes before the one for membership, so a hidden stairs hides the numbers even for a
  // member of a multistory stairs, which needs no test of range.
  if (!view.isElementVisible(whole.id)) return false;
  return MultistoryStairsMembership::isAMember(numbered) ||
         (view.isElementVisible(id.id) && liesInRangeOf(view, whole));
}

}  // namespace

// The output is assigned before either return, so it also holds when the result is null. An
// element that is shown but yields no numbers still gets graphics, with an empty group in them.
Owner<GRep> NumberSystem::generateGRep(const DBView& view, bool* shown) const {
  const bool isShown = showsNumbered(view, m_numberedElementId);
  assignOutput(shown, isShown);
  if (!isShown) return nullptr;
  Owner<GRep> root = makeElementGraphics(getStyleOfCategory(*this, getCategoryId()));
  Owner<GGroup> numbers = makeGroup();
  addNumbersToGRep(view, *numbers);
  root->attachSubNode(std::move(numbers));
  addReferencePathAndLeader(view, *root);
  return root;
}

// Positions are worked out in the coordinates of the numbered element, with the view that belongs
// to its document. Lift and link transform are applied at the end, to the finished point. The
// directions and the scale of the text come from the host's view instead. Without a helper or a
// view for the element the group stays empty.
void NumberSystem::addNumbersToGRep(const DBView& view, GGroup& group) const {
  const Owner<NumberSystemHelper> helper = createHelper();
  const std::shared_ptr<const DBView> viewOfRun = getDBViewForElement(m_numberedElementId, view);
  if (!helper || !viewOfRun) return;
  const Trf placement = getLinkTransform(getDocAccess(), m_numberedElementId);
  const ElementId kind = getNumberParameterId();
  const XYZ lift = zAxis * getVerticalOffsetInMS();
  XYZ right, up, towardsEye;
  view.getViewDirections(right, up, towardsEye);
  // A quarter turn: the old up becomes right, and the negated old right becomes up. From right
  // (1,0,0) and up (0,1,0) come right (0,1,0) and up (-1,0,0), so the text reads upwards.
  if (m_numberSystemOrientation != TagOrientation::Horizontal) right = std::exchange(up, -right);

  for (const GeomRef& item : helper->getNosingCurves(kind)) {
    const std::optional<int> number =
        helper->isNumberVisible(item, kind) ? helper->getNumber(item, kind) : std::nullopt;
    if (!number || !satisfyDisplayRule(*number)) continue;
    const std::optional<XYZ> position = computeNumberPosition(*helper, item, *viewOfRun);
    if (!position) continue;
    const double scale = view.getViewScale_();
    auto text = makeOwner<GText>(AString::format("%d", *number), m_numberSize / scale, scale, right, up);
    text->position = placement.transformPoint(*position + lift);
    text->align = TextAlign::Centred;
    const bool isPlan = view.getKind() == DBViewKind::FloorPlan;
    // The test point gets the same lift and transform as the text, so the two keep their places
    // relative to each other. Without a test point the text is attached bare and no filter limits
    // it.
    if (const auto testPoint = isPlan ? helper->getTagTestPoint(item, kind, m_referenceOption) : std::nullopt)
      group.attachSubNode(makeNumberTag(std::move(text), placement.transformPoint(*testPoint + lift)));
    else
      group.attachSubNode(std::move(text));
  }
}

std::optional<XYZ> NumberSystem::computeNumberPosition(const NumberSystemHelper& helper, const GeomRef& item,
                                                       const DBView& view) const {
  const ElementId kind = getNumberParameterId();
  const auto placement = helper.computeNumberPlacement(item, kind, view, m_referenceOption);
  if (!placement) return std::nullopt;
  // The order of the arguments matters below: paramsA belongs to the reference path and paramsB to
  // the item.
  const CurveMeetings meetings = intersectCurves(*placement->onReferencePath, *placement->onItem);
  // Curves that overlap or miss each other give no position. Where they meet more than once, the
  // first meeting counts.
  if (meetings.relation != CurveRelation::Points || meetings.count() == 0) return std::nullopt;
  const double justification = helper.getNumberOffset(item, kind, view, m_justifyOption) + m_justifyOffset;
  // Offsets are on paper, and dividing by the scale takes them into the model: at a scale of
  // 1/100, 0.01 becomes 1.
  const auto along =
      findPointAlong(*placement->onReferencePath, meetings.paramsA[0], justification / view.getViewScale_());
  const auto across = findPointAlong(*placement->onItem, meetings.paramsB[0], m_referenceOffset / view.getViewScale_());
  // Both points contain the crossing, so it is taken off once. With the crossing at (5,5), along
  // at (7,5) and across at (5,6), the number goes to (7,6).
  return along && across ? std::optional(*along + *across - meetings.points[0]) : std::nullopt;
}

// -- The reference path

Owner<CurveLoop> NumberSystem::computeReferencePath(const ControlledConstDocAccess& access,
                                                    const HostOrLinkElementId& host, int referenceOption) {
  const Owner<NumberSystemHelper> helper = createHelper(access, host);
  Owner<CurveLoop> path = helper ? helper->getReferencePathCurve(referenceOption) : nullptr;
  if (path && host.isLinked()) path->transformLoop(getLinkTransform(access, host));
  return path;
}

// The normal for the offset points against the looking direction, towards the viewer. In a view
// that looks down it is (0,0,1), and this fixes the side to which a positive offset goes.
Owner<CurveLoop> NumberSystem::computeOffsetReferencePath(const ControlledConstDocAccess& access, const DBView& view,
                                                          const HostOrLinkElementId& host, int referenceOption,
                                                          double offset) {
  const Owner<CurveLoop> path = computeReferencePath(access, host, referenceOption);
  return path ? offsetCurveLoop(*path, offset / view.getViewScale_(), -view.getLookingDirection()) : nullptr;
}

void NumberSystem::addReferencePathAndLeader(const DBView& view, GGroup& root) const {
  Owner<GGroup> ofPath = makeGroup(-1, getStyleOfCategory(*this, SketchCategory::referenceLines)),
                ofLeader = makeGroup();
  if (Owner<CurveLoop> moved =
          computeOffsetReferencePath(getDocAccess(), view, m_numberedElementId, m_referenceOption, m_referenceOffset)) {
    const XYZ lift = zAxis * getVerticalOffsetInMS();
    moved->move(lift);
    addCurveLoopToGRep(moved.get(), *ofPath, VisibleType::Shown);
    const Owner<CurveLoop> path = computeReferencePath(getDocAccess(), m_numberedElementId, m_referenceOption);
    // The path is computed a second time because the leader starts on the line without offset.
    // Only that end needs the lift here, as the moved loop already has it.
    ofLeader->attachSubNode(makeOwner<GLine>(getMidPoint(*path) + lift, getMidPoint(*moved)));
  }
  // The curves went in as Shown, and it is the groups around them that limit them to highlighting.
  // Both groups are attached even when they are empty.
  for (Owner<GGroup>* group : {&ofPath, &ofLeader}) {
    (*group)->setVisibleType(VisibleType::WhileHighlighted);
    root.attachSubNode(std::move(*group));
  }
}
