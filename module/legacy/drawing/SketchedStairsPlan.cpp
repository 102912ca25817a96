/*
 * Builds what a plan shows of a sketched stairs or ramp. While its sketch is open, that is only a
 * text on the number of risers; otherwise the cut is computed and a short-lived drawing object
 * fills the root. That object first works out the elevations of the flights and the lifts from the
 * sketch plane, then adds curves, arrows, faces, the cut line, labels and the flip control. Curves
 * and control gather in one main group, which is handed to the root last, while faces and labels
 * go to the root directly.
 */
#include "legacy/drawing/SketchedStairsPlan.h"

#include "Lumora/Annotations.h"
#include "Lumora/GVisitor.h"
#include "Pintal/TextElementAttributes.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/CurveElem.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/Sketch.h"
#include "frame/Categories.h"
#include "layout/RiserCurves.h"
#include "legacy/drawing/PlanTreadFaces.h"
#include "legacy/drawing/SketchCurvePlan.h"
#include "legacy/drawing/SymbolCurves.h"
#include "legacy/drawing/WalkingArrow.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/reference/ReferenceGeometry.h"

namespace {

namespace PlanTag {
constexpr int root = 1073741822, mainGroup = 1, text = 1789569705, dragHandle = 1789569706, flipControl = INT_MAX;
}

double getUsualTextSize(const DBView& view) {
  return annotationSetting(AnnotationSetting::olderStairsText, view.getDocAccess().getDocument()->getAUnits_());
}

// Lays the text along the right and up directions of the view. The size is divided by the view
// scale: 0.02 at a scale of 0.01 gives 2 in the model.
Owner<GText> makePlanText(const AString& words, double sizeOnPaper, const DBView& view, const XYZ& position) {
  XYZ right, up, toEye;
  view.getViewDirections(right, up, toEye);
  auto text = makeOwner<GText>(words, sizeOnPaper / view.getViewScale_(), view.getViewScale_(), right, up);
  text->position = position;
  return text;
}

Owner<GGTag> wrapInTag(Owner<GText> text) {
  auto tag = makeOwner<GGTag>();
  // Must be read before the text is moved into the tag.
  tag->modelTestPoint = text->position;
  tag->attachSubNode(std::move(text));
  return tag;
}

// Below the open sketch: how many risers it has and lacks. False while it is empty.
bool generateSketchPlanGRep(const Stairs_Legacy& stairs, const DBView& view, GRep& root) {
  Outline box;
  for (const CurveElem* line : stairs.getSketchLines())
    if (line->getGeomCurve()) box.grow(line->getGeomCurve()->computeBBox());
  // Without any curve there is no place for the text, and the caller then returns no graphics.
  if (box.isEmpty()) return false;
  const double size = getUsualTextSize(view);
  Owner<GText> text = makePlanText(stairs.getSketchGRepText(), size, view, box.getMin() - XYZ(0, 10 * size, 0));
  text->hasFixedScreenSize = true;
  root.attachSubNode(wrapInTag(std::move(text)));
  return true;
}

// One drawing of a stairs that the plan shows.
class SketchedStairsPlan {
 public:
  // The order of the members matters: the base reads the cut already stored, and the lower base
  // reads the base. With a height of 10, a lowest point of 0 and a riser height of 0.5, a base of
  // 10 has the flight below at 0. A base of 0 would give -10, which is under -0.5, so the lowest
  // flight stands for itself.
  SketchedStairsPlan(const Stairs_Legacy& stairs, const DBViewPlan& view, PlanCutLine cut)
      : m_stairs(stairs),
        m_symbol(*stairs.getStairsSym_Legacy()),
        m_view(view),
        m_cut(std::move(cut)),
        m_sketchElevation(stairs.getSketch()->getTrf().origin.z),
        m_base(getAdjustedElevation(stairs, m_cut.cutElevation)),
        m_baseBelow(m_base - stairs.getHeight() < stairs.getMinHeight() - stairs.getRiserHeight()
                        ? m_base
                        : m_base - stairs.getHeight()) {
    constexpr double outOfSight = 100;
    // Lifts are measured from the sketch plane, where the sketch curves lie. With the sketch at 0,
    // the base at 10 and the cut at 14, they are 13.95 to the cut and 9.95 to the base.
    const double toCut = m_cut.cutElevation - m_sketchElevation - clearance;
    const double toBase = m_base - m_sketchElevation - clearance;
    m_lifts.below = zAxis * (m_cut.isCut ? toCut : toBase);
    // Curves beyond the line belong to the lower drawing, so they are lifted to the base and not
    // to the cut. Without a flight below the cut, both sides share one lift.
    m_lifts.above = m_cut.isBelowCut ? zAxis * toBase : m_lifts.below;
    // A cut plane more than 100 above the base would carry labels and the control far from the
    // stairs, so they stay at the base.
    m_markerLift = toCut - toBase > outOfSight ? toBase : toCut;
  }

  void drawInto(GRep& root) {
    const bool isOldest = m_symbol.shouldUse51code();
    if (isOldest)
      addSketchCurvesToPlan(m_stairs, *m_main, m_cut, m_lifts);
    else if (m_cut.isFloorPlan)
      addFloorCurves();
    else
      addCeilingCurves();
    if (m_cut.isFloorPlan && !m_stairs.isARamp()) forEachDirection([&](bool isDown) { addArrow(isDown); });
    // Must come before the group of the cut line is given away below, because the faces are
    // trimmed by it.
    if (m_cut.isFloorPlan) generatePlanGRepFaces(m_stairs, m_cut, root);
    if (m_cut.isCut && m_cut.group) {
      // Brings the cut line to the height of the curves that it ends.
      for (int i = 0; i < m_cut.group->numSubNodes(); ++i)
        static_cast<GCurve*>(m_cut.group->getSubNode(i))->move(m_lifts.below);
      // From here on the cut has no group, so nothing that needs the line may follow.
      m_main->attachSubNode(std::move(m_cut.group));
    }
    if (m_cut.isFloorPlan && m_symbol.getRiserByNum(0)) {
      // The labels hang on the root, so they do not enlarge the box of the main group by which the
      // flip control is oriented.
      forEachDirection([&](bool isDown) { root.attachSubNode(makeLabel(isDown)); });
      generateUpArrow();
    }
    // Comes last, since the control is still added to the main group. This empties the member, so
    // one object can draw only once.
    root.attachSubNode(std::move(m_main));
  }

 private:
  static constexpr double clearance = 0.05, belowClip = 0.001;

  CategoryPair getStyles(const CategoryPair& categories) const {
    return {m_stairs.getStyleIdByCategoryId(categories.below), m_stairs.getStyleIdByCategoryId(categories.above)};
  }

  // Down the flight below the cut, and up the one that is cut.
  template <class Draw>
  void forEachDirection(const Draw& draw) const {
    // With a flight below and one that is cut, this draws down and then up. With only one of them
    // it draws once, down for the flight below and up for the cut one. A stairs set to use up
    // draws up once in each case.
    draw(m_cut.isBelowCut && !m_stairs.alwaysUseUp());
    if (m_cut.isBelowCut && m_cut.isCut && !m_stairs.alwaysUseUp()) draw(false);
  }

  void addFloorCurves() {
    // A ramp's lines start 0.1 above the base; its stringers below still take the plain base.
    const double overRamp = m_stairs.isARamp() ? 0.1 : 0;
    const auto drawFlight = [&](double base, double top, const PlanCutLine* cut) {
      const SymbolCurveDrawing drawing{.baseElevation = base + overRamp,
                                       .limits = {base + overRamp, top},
                                       .lines = getStyles({StairsCategory::stairs, StairsCategory::outlines.above}),
                                       .stringers = getStyles(StairsCategory::supports),
                                       .cut = cut};
      addCurvesToGRep(m_symbol, *m_main, drawing);
      generateStringerGRep(m_symbol, *m_main, base, cut, drawing.stringers.below);
    };
    // The cut flight ends just under the cut plane and is split by the line. The flight below is
    // drawn whole, up to just under the top clip, and so gets no cut.
    if (m_cut.isCut) drawFlight(m_base, m_cut.cutElevation - clearance, &m_cut);
    if (m_cut.isBelowCut) drawFlight(m_baseBelow, m_cut.topClip - belowClip, nullptr);
  }

  void addCeilingCurves() {
    // This pair is not used as below and above: its first style is for the lines and its second
    // for the stringers. Each is then given twice, so that both sides of the cut look alike.
    const CategoryPair styles = getStyles({StairsCategory::outlines.above, StairsCategory::supports.above});
    addCurvesToGRep(m_symbol, *m_main,
                    {.isFull = false,
                     .baseElevation = m_base,
                     .limits = {m_base, m_cut.topClip - belowClip},
                     .lines = {styles.below, styles.below},
                     .stringers = {styles.above, styles.above}});
  }

  void addArrow(bool isDown) {
    if (!(isDown ? m_stairs.showDownArrow() : m_stairs.showUpArrow())) return;
    // Turned up means that the arrow points up although it also runs over the flight below the
    // cut. It then starts at the lower base and does not stop at the line, except on the oldest
    // stairs, whose arrows get the line in any case.
    const bool isOldest = m_symbol.shouldUse51code(), isTurnedUp = m_cut.isBelowCut && m_stairs.alwaysUseUp();
    const bool stopsAtCut = isOldest || !isTurnedUp;
    addWalkingArrow(m_stairs, *m_main,
                    {isDown, stopsAtCut ? m_cut.line.get() : nullptr,
                     isOldest ? std::nullopt : std::optional(isDown || isTurnedUp ? m_baseBelow : m_base),
                     isDown ? m_lifts.above : m_lifts.below});
  }

  double getLabelLift(bool isDown) const {
    if (m_symbol.shouldUse51code()) return m_markerLift;
    // One riser above the top of a flight, measured from the sketch plane. With height 10, riser
    // height 0.5 and sketch at 0 this is 10.5. A lower base of 0 puts the down label at 10.5, and
    // a base of 10 limits the up label to 20.5, so a marker lift of 13.95 stands.
    const double overFlight = m_stairs.getHeight() + m_stairs.getRiserHeight() - m_sketchElevation;
    if (isDown) return m_baseBelow + overFlight;
    return m_cut.isCut ? std::min(m_markerLift, m_base + overFlight) : m_markerLift;
  }

  // Null when the stairs does not show this label.
  Owner<GGTag> makeLabel(bool isDown) const {
    constexpr int dragBitmap = 26, dragCommand = -2;
    if (!(isDown ? m_stairs.showDownLabel() : m_stairs.showUpLabel())) return nullptr;
    XYZ position;
    // The down label stands at the top riser and the up label at the bottom one, where a person
    // would start to walk.
    m_stairs.getRiserMidPoint(isDown, -m_view.getLookingDirection(), position);
    position = position + (isDown ? m_stairs.getDownOffset() : m_stairs.getUpOffset()) + zAxis * getLabelLift(isDown);
    const auto* font = m_stairs.getOther<FontElem>(m_stairs.getTextFontId());
    Owner<GText> text = makePlanText(isDown ? m_stairs.getDownText() : m_stairs.getUpText(),
                                     font ? font->getSize() : getUsualTextSize(m_view), m_view, position);
    const ElementId style =
        m_stairs.getStyleIdByCategoryId(isDown ? StairsCategory::downTexts : StairsCategory::upTexts);
    text->fontId = m_stairs.getTextFontId();
    text->setGStyleId(style);
    text->setTag(PlanTag::text);
    text->setFlag(ReferenceFlag::unreferenced, true);
    // Taken while the text is still at hand, since the tag becomes its owner on the next line.
    const std::optional<Outline> box = GOutliner::computeOutline(*text);
    Owner<GGTag> tag = wrapInTag(std::move(text));
    tag->setTag(isDown ? Stairs_Legacy::downLabelTag : Stairs_Legacy::upLabelTag);
    // On a demolished or temporary stairs the label is kept but hidden.
    const PhaseStatus status = m_stairs.getElementPhaseStatus(m_view.getViewPhaseId());
    if (status == PhaseStatus::Demolished || status == PhaseStatus::Temporary) tag->setVisibleType(VisibleType::Hidden);
    // A text without an outline gets no handle, because the handle is placed at a corner of that
    // box.
    if (!box) return tag;
    auto handle = makeOwner<GBitmap>(dragBitmap, box->getCorner(3));
    handle->command = dragCommand;
    handle->setTag(PlanTag::dragHandle);
    handle->setGStyleId(style);
    handle->setVisibleType(VisibleType::WhileHighlighted);
    tag->attachSubNode(std::move(handle));
    return tag;
  }

  // The control that turns the stairs round.
  void generateUpArrow() {
    constexpr int flipCommand = 33137;
    constexpr double pixels = 16;
    // Covers what the main group holds so far, so the curves must be in it by now. An empty
    // drawing gets no control.
    const std::optional<Outline> box = GOutliner::computeOutline(*m_main);
    if (!box) return;
    XYZ position, direction;
    m_stairs.getRiserMidPoint(m_cut.isCut, -m_view.getLookingDirection(), position, &direction);
    position.z += m_markerLift;
    const double a = vecDot(box->getMin() - position, direction), b = vecDot(box->getMax() - position, direction);
    // Turns the control towards the side where the drawing reaches less far, so that it points
    // away from the stairs. If the box runs from -1 to 9 along the direction, both comparisons are
    // false and the direction is reversed; from -9 to 1 they differ and it stays.
    if ((a > b) == (std::abs(a) > std::abs(b))) direction = -direction;
    auto control =
        makeOwner<GFlipControl>(position, asUnitOrZero(direction),
                                getStyleOfCategory(m_stairs, SketchCategory::arrowControls), flipCommand, 0, pixels, 0);
    control->setVisibleType(whileSelected);
    control->setTag(PlanTag::flipControl);
    m_main->attachSubNode(std::move(control));
  }

  const Stairs_Legacy& m_stairs;
  const StairsSym_Legacy& m_symbol;
  const DBViewPlan& m_view;
  // Owned, because drawing moves the curves of its group and then gives the group away.
  PlanCutLine m_cut;
  double m_sketchElevation;
  double m_base, m_baseBelow;  // of the flight at the cut, and of the one that is seen whole
  PlanLifts m_lifts;
  // For the flip control and for labels that are not bound to the top of a flight.
  double m_markerLift = 0;
  Owner<GGroup> m_main = StairsGRepUtils::makeGroup(PlanTag::mainGroup);
};

}  // namespace

// Null means that the plan shows nothing: there is no symbol or sketch, the open sketch has no
// curves, or no cut could be computed.
Owner<GRep> generatePlanGRep(const Stairs_Legacy& stairs, const DBViewPlan& view) {
  if (!stairs.getStairsSym_Legacy() || !stairs.getSketch()) return nullptr;
  Owner<GRep> root = StairsGRepUtils::makeElementGraphics(stairs.getStyleIdByCategoryId(StairsCategory::stairs));
  root->setTag(PlanTag::root);
  if (stairs.isSketchBeingEdited()) return generateSketchPlanGRep(stairs, view, *root) ? std::move(root) : nullptr;
  std::optional<PlanCutLine> cut = computeSharedCutline(stairs, view);
  if (!cut) return nullptr;
  SketchedStairsPlan(stairs, view, std::move(*cut)).drawInto(*root);
  return root;
}

AString Stairs_Legacy::getSketchGRepText() const {
  // Risers of a run that is being drawn count too, once it has a length.
  const int count = getNumRisers() + (m_currentRunLength > almostZero ? getNumDesiredRisers(m_currentRunLength) : 0);
  // One less than the risers, and 0 rather than -1 for none. With 11 risers out of 18 wanted, the
  // text reports 10 made and 18 - 1 - 10 = 7 to go.
  const int created = std::max(count - 1, 0);
  return AString::formatRes({"String_Ascendra_NumRemainingRisers", 6012}, created,
                            getNumDesiredRisers(-1) - 1 - created);
}

// Gathers the curves of the top or bottom riser and leaves the choice of the point to the free
// function of the same name. That call needs its leading colons, or the name would find this
// method. Without a symbol it is given an empty list.
void Stairs_Legacy::getRiserMidPoint(bool top, const XYZ& direction, XYZ& middle, XYZ* normal) const {
  std::vector<const GCurve*> segments;
  if (const StairsSym_Legacy* symbol = getStairsSym_Legacy())
    for (const CurveElem* line : findSketchLines(*this, symbol->getTopBottomRiserSegIdArr(top)))
      segments.push_back(line->getGeomCurve());
  ::getRiserMidPoint(segments, direction, middle, normal);
}
