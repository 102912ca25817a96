// What sits on a stairs path: start symbols, arrowheads, texts and the control that flips the stairs.
#include "Lumora/Annotations.h"
#include "Lumora/GVisitor.h"
#include "Pintal/TextElementAttributes.h"
#include "Tarvek/Vectors.h"
#include "Velkin/DBView.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopRange.h"
#include "curves/CurveLoopUtils.h"
#include "curves/WalkingLine.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "stairs/annotation/StairsPathElement.h"
#include "stairs/annotation/StairsPathGRepGenerator.h"
#include "stairs/annotation/StairsPathType.h"
#include "stairs/drawing/StairsGRepGenerator.h"
#include "stairs/drawing/StairsGRepUtils.h"

using namespace StairsGRepUtils;

namespace {

// Flat in the view, in the font of its type. Without a type it has the usual size.
Owner<GText> makeAnnotationText(const AString& text, const TextElementAttributes* type, const DBView& view,
                                const XYZ& position) {
  const FontElem* font = type ? type->getFont() : nullptr;
  // The size is the one on paper; it is divided by the view's scale below to get the height in the
  // model.
  const double onPaper =
      font ? font->getSize()
           : annotationSetting(AnnotationSetting::text, view.getDocAccess().getDocument()->getAUnits_());
  XYZ right, up, towardsEye;
  view.getViewDirections(right, up, towardsEye);
  auto node = makeOwner<GText>(text, onPaper / view.getViewScale_(), view.getViewScale_(), right, up);
  node->position = position;
  if (font) node->fontId = font->getId();
  if (type) node->widthFactor = type->getWidthFactor();
  return node;
}

}  // namespace

// -- Start symbols and arrowheads

Owner<GGroup> StairsPathGRepGenerator::generateTickMark(const RunPath& path, const CutLinePair& parts,
                                                        int instance) const {
  // Without a part on either side of the cut there is no line to carry symbols.
  if (!parts.before && !parts.after) return nullptr;
  const RunGeomInfo& run = path.run;
  // isDown also serves as the index of the end for the start symbol: 0 is the foot, where an
  // upward path starts, and 1 the head, where a downward one does.
  const bool isDown = isReadDownwards(instance), standsAlone = m_type.getDrawForEachRun();
  Owner<GGroup> result = makeGroup(m_stairs.getComponentGInstanceTag(instance, run.getElementId()));
  if (standsAlone || (isDown ? run.isLastRun() : run.isFirstRun())) addStartSymbol(path, isDown, instance, *result);
  // The arrowhead goes to the end opposite the start: the foot of the first run going down, the
  // head of the last going up. A run that begins within the left-out foot also gets one, because
  // the line stops there and no lower run carries it on.
  if (standsAlone || (isDown ? run.isFirstRun() : run.isLastRun()) || isLeftOutAtFoot(run.getBottomElevation())) {
    const int end = isDown ? 0 : 1;
    // The height comes from the spatial curve, while the arrowhead takes its place and direction
    // from the plan curve.
    const double elevation = getCurveLoopEndXYZ(*path.curves.second, end).z;
    if (const std::optional<ElementId> style = findStyleAt(elevation, instance))
      result->attachSubNode(makeArrowhead(path, *path.curves.first, end, elevation, *style));
  }
  if (m_type.getShowArrowheadToCutMark() && m_generator.findCutMark(run.getElementId()))
    addArrowheadAtCut(path, parts, instance, *result);
  return result;
}

void StairsPathGRepGenerator::addStartSymbol(const RunPath& path, int end, int instance, GGroup& result) const {
  const XYZ point = getCurveLoopEndXYZ(*path.curves.second, end);
  const std::optional<ElementId> style = findStyleAt(point.z, instance);
  if (!style) return;
  // The direction is taken with the size of the symbol in mind, so it may depend on more than the
  // tangent at the very end.
  const XYZ direction = WalkingLine::getSymbolDirection(*path.curves.first, end, m_startSymbol.tickSize);
  Owner<GGroup> symbol = makeSymbol(m_startSymbol, point, direction, *style);
  // A line of no length, by which a start without a symbol can be picked.
  auto mark = makeOwner<GLine>(GLine::unbounded(point, direction));
  mark->boundCurve(0, 0);
  symbol->attachSubNode(std::move(mark));
  result.attachSubNode(std::move(symbol));
}

// Where nothing of the run's line leads to the mark, the arrow ends the line of the landing before it.
void StairsPathGRepGenerator::addArrowheadAtCut(const RunPath& path, const CutLinePair& parts, int instance,
                                                GGroup& result) const {
  // The last instance shows the part that climbs to the mark, so its arrow sits at end 1 of that
  // part. Lower instances show the part past the mark, read down towards it, so theirs sits at end
  // 0; this is meant only for paths of automatic direction.
  const bool leadsUp = instance == m_lastInstance;
  if (!leadsUp && !m_type.isAutomaticUpOrDownDirection()) return;
  const ElementId style = m_generator.getCategoryGraphicsStyle(getCategoryBelowCut(instance));
  const int end = leadsUp ? 1 : 0;
  if (const CurveLoopPair* part = leadsUp ? parts.before.get() : parts.after.get()) {
    // Going up, the part's own end gives the height. Going down, the foot of the whole run's line
    // is only a first value, replaced below by the height of the lowest listed nosing that crosses
    // the part.
    double elevation = getCurveLoopEndXYZ(leadsUp ? *part->second : *path.curves.second, end).z;
    const auto crossesPart = [&](const CurveLoop* nosing) {
      return findOutermostCrossing(*part->first, *nosing, 0).has_value();
    };
    if (const auto nosing = std::ranges::find_if(path.nosings, crossesPart); !leadsUp && nosing != path.nosings.end())
      elevation = getCurveLoopHeight(**nosing);
    return result.attachSubNode(makeArrowhead(path, *part->first, end, elevation, style));
  }
  const auto joinedAt =
      leadsUp ? StairsComponentLogicJoinEndType::ET_RunStart : StairsComponentLogicJoinEndType::ET_RunEnd;
  // The arrow may stand in for the landing's line only if such a line exists: landings are not
  // drawn when runs stand alone, and something must be joined at this end of the run. Full step
  // arrows are left out here as well.
  if (m_type.getDrawForEachRun() || m_type.getFullStepArrow() || path.run.getLogicJoinedElemAtEnd(joinedAt).empty())
    return;
  // Uses the end of the run that touches the landing: the foot going up, the head going down. The
  // sense of -1 turns the arrow into the run, which is the way the path is read.
  const double elevation = getCurveLoopEndXYZ(*path.curves.second, 1 - end).z;
  result.attachSubNode(makeArrowhead(path, *path.curves.first, 1 - end, elevation, style, -1));
}

Owner<GGroup> StairsPathGRepGenerator::makeArrowhead(const RunPath& path, const CurveLoop& loop, int end,
                                                     double elevation, ElementId style, double sense) const {
  // The loop may be a plan curve without the right height, so only its position in plan is used
  // and the elevation is set apart.
  const XYZ tip = atHeight(getCurveLoopEndXYZ(loop, end), elevation);
  return makeSymbol(
      m_arrowhead, tip, WalkingLine::getSymbolDirection(loop, end, m_arrowhead.tickSize) * sense, style,
      m_type.getFullStepArrow() ? WalkingLine::getFullStepArrowEnd(path.nosings, loop, tip, end) : std::nullopt);
}

Owner<GGroup> StairsPathGRepGenerator::makeSymbol(TickMarkOptions options, const XYZ& point, const XYZ& direction,
                                                  ElementId style,
                                                  const std::optional<std::array<XYZ, 2>>& fullStepEnd) const {
  // The options come by value, so the style set here does not reach m_startSymbol or m_arrowhead,
  // which serve other instances and runs with other styles.
  Owner<GGroup> group = makeGroup(-1, style);
  options.styleOverride = style;
  createTickMark(point, direction, -m_generator.getView().getLookingDirection(), options, *group, fullStepEnd);
  return group;
}

// -- Texts

Owner<GGroup> StairsPathGRepGenerator::generateTextGRep(const RunGeomInfo& run) const {
  // Only the outer runs carry texts. A stairs of one run is both first and last, so both tests
  // below apply to it.
  const bool isFirst = run.isFirstRun(), isLast = run.isLastRun();
  if (!isFirst && !isLast) return nullptr;
  // Takes the nosings as the run lists them, without the trimming of getNosingCurves, so riser
  // settings and the left-out foot do not shift the texts. This list may hold nulls, hence the
  // check of both ends.
  const Nosings nosings = run.getOrderedNosingCurves();
  if (nosings.empty() || !nosings.front() || !nosings.back())
    return warnAnd("Not enough nosing for generating the Text of the stair path.", Owner<GGroup>());

  Owner<GGroup> result = makeGroup();
  // The user's offset is added to the anchor before the height is set, so a vertical share of it
  // has no effect.
  const auto addText = [&](bool isUp, const CurveLoop& nosing, const XYZ& offset, double elevation) {
    const XYZ anchor = WalkingLine::getTextAnchorOnNosing(nosing, -m_generator.getView().getLookingDirection());
    result->attachSubNode(createUpDownTextGRep(isUp, atHeight(anchor + offset, elevation)));
  };
  // The up text stands at the foot of the first run and is dropped when the path is read from the
  // top.
  if (isFirst && m_element.getShowUpText() && !isReadDownwards(m_lastInstance))
    addText(true, *nosings.front(), m_element.getUpTextOffset(), m_generator.getCutHeight());
  // The down text stands at the head of the last run, at its height in the lowest drawn instance:
  // with a height of 10, a run top of 10 and first instance 2, that is 30.
  if (isLast && m_element.getShowDownText() && m_type.isAutomaticUpOrDownDirection() &&
      m_generator.getCutCondition() != CutCondition::Cut)
    addText(false, *nosings.back(), m_element.getDownTextOffset(),
            run.getTopElevation() + m_stairs.getComponentsHeight() * m_firstInstance);
  return result;
}

Owner<GGroup> StairsPathGRepGenerator::createUpDownTextGRep(bool isUp, const XYZ& position) const {
  constexpr int dragBitmap = 26, dragCommand = -2;
  constexpr std::uint32_t keepsReadable = 0x400;
  const DBView& view = m_generator.getView();
  const auto* textType = m_element.getOther<TextElementAttributes>(m_type.getTextTypeId());
  Owner<GText> text =
      makeAnnotationText(isUp ? m_element.getUpText() : m_element.getDownText(), textType, view, position);
  text->align = TextAlign::Leading;
  text->setFlag(keepsReadable, true);
  // A quarter turn: exchange stores the negated right as the new up and hands back the old up as
  // the new right. From right (1,0) and up (0,1) come right (0,1) and up (-1,0).
  if (m_element.getTextOrientation() == TextOrientation::Vertical) text->right = std::exchange(text->up, -text->right);
  // Measured after alignment and turn, which change the extent, and before the text is moved into
  // the tag, after which the pointer is null.
  const std::optional<Outline> outline = GOutliner::computeOutline(*text);

  Owner<GGroup> result =
      makeGroup(-1, m_generator.getCategoryGraphicsStyle(isUp ? StairsCategory::upTexts : StairsCategory::downTexts));
  auto tag = makeOwner<GGTag>();
  tag->modelTestPoint = position;
  // Text and drag control carry separate tags for up and down, so that a pick tells which of the
  // two texts is meant.
  tag->setTag(isUp ? StairsTags::StairsUpText : StairsTags::StairsDownText);
  tag->attachSubNode(std::move(text));
  if (outline) {
    auto control = makeOwner<GBitmap>(dragBitmap, outline->getCorner(3));
    control->command = dragCommand;
    control->setTag(isUp ? StairsTags::StairsUpTextDragControl : StairsTags::StairsDownTextDragControl);
    control->setVisibleType(VisibleType::WhileHighlighted);
    tag->attachSubNode(std::move(control));
  }
  if (outline && textType && textType->getTextBoxVisibility()) {
    const double margin = textType->getTextBoxOffset() / view.getViewScale_() + 1;
    const Outline box(outline->getMin() - XYZ(margin, margin, 0), outline->getMax() + XYZ(margin, margin, 0));
    // The box goes beside the tag, not into it, so it does not share the text's tag.
    addCurveLoopToGRep(createClosedLoopFromOutlineCorners(box).get(), *result, VisibleType::Shown);
  }
  result->attachSubNode(std::move(tag));
  return result;
}

// -- The control, on the second tread of the way

Owner<GFlipControl> StairsPathGRepGenerator::generateFlipControl(const RunPath& path) const {
  constexpr int flipCommand = 35796, arrowStyle = 3;
  constexpr double pixels = 16;
  const int count = path.nosings.count();
  // A tread needs a nosing on either side.
  if (count < 2) return nullptr;
  // Counts nosings from where reading starts. Of five nosings, going up, 1 and 2 bound the second
  // tread; going down these are indices 3 and 2.
  const auto nosingOfWay = [&](int i) { return path.nosings[isReadDownwards(m_lastInstance) ? count - 1 - i : i]; };
  // With only two nosings, far becomes 1 and the control falls on the single tread between them.
  const int far = std::min(2, count - 1);
  const auto ahead = findOutermostCrossing(*path.curves.first, *nosingOfWay(far), 0);
  const auto behind = findOutermostCrossing(*path.curves.first, *nosingOfWay(far - 1), 0);
  if (!ahead || !behind) return warnAnd("no intersection", Owner<GFlipControl>());

  const Owner<CurveLoop> tread = extractCurveLoopBetween(*behind, *ahead);
  // If no piece can be taken out between the crossings, the control sits on the farther nosing
  // instead of mid-tread.
  const CurveLoopPosition middle = tread ? getMidPosition(*tread) : *ahead;
  // The cross product with the vertical makes the control point sideways in plan: a tangent of
  // (0,1,0) gives (1,0,0). The height is that of the farther nosing.
  auto control = makeOwner<GFlipControl>(atHeight(middle.getPoint(), getCurveLoopHeight(*nosingOfWay(far))),
                                         asUnitOrZero(vecCross(middle.getTangent(), zAxis)),
                                         m_generator.getCategoryGraphicsStyle(SketchCategory::controls), flipCommand,
                                         arrowStyle, pixels, 0.0);
  control->setTag(StairsTags::StairsPathDragControl);
  control->setVisibleType(whileSelected);
  return control;
}
