/*
 * Places the cut mark of a run for one plan and cuts curves with it. The factory first decides
 * whether the cut height passes through the run; the constructor then turns the sheet sizes of the
 * mark type into model sizes, finds the cut nosing and lays the lines along it. From these lines
 * come the straight versions, and last the elevations on both sides. The cutting functions work on
 * the finished lines and change nothing in the mark.
 */
#include "stairs/annotation/CutMark.h"

#include "TolvaneDB/ADocument.h"
#include "Velkin/DBView.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"
#include "stairs/annotation/CutMarkType.h"
#include "stairs/drawing/geometry/StairsGeomAccessor.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"

static const CutMarkType* findCutMarkTypeOf(const StairsElement& stairs) {
  // The type named by the stairs type comes first, and the default of the document stands in when
  // there is none.
  ElementId id = stairs.getStairsType() ? stairs.getStairsType()->getCutMarkTypeId() : invalidElementId;
  if (!id.isValid()) id = StairsUtils::getDefaultStairsCutMarkTypeId(stairs.getDocument());
  const auto* type = stairs.getOther<CutMarkType>(id);
  if (!type) warn(id.isValid() ? "No cut mark type?" : "Can't get a valid current cut mark type id!", 5);
  return type;
}

Owner<CutMark> CutMark::create(const DBView& view, double cutHeight, const RunGeomInfo& run,
                               const StairsGeomAccessor& stairs) {
  if (!run.hasValidBoundaries()) return warnAnd("Invalid run boundary for cut mark.", nullptr);
  // The bottom is excluded and the top included. For a run from 0 to 10, a cut at 0 makes no mark
  // and one at 10 does, so where one run ends at the height at which the next begins, only the
  // lower one is marked.
  const bool isCut =
      cutHeight > run.getBottomElevation() + almostZero && cutHeight < run.getTopElevation() + almostZero;
  return isCut ? makeOwner<CutMark>(view, cutHeight, run, stairs) : nullptr;
}

CutMark::CutMark(const DBView& view, double cutHeight, const RunGeomInfo& run, const StairsGeomAccessor& stairs)
    : m_type(findCutMarkTypeOf(stairs.getStairsElement())) {
  // Without a type the mark is still made, from a null shape, the default look and no extension.
  const Owner<CurveLoop> shape = m_type ? m_type->getCutMarkBaseShape() : nullptr;
  CutLineLook look{shape.get()};
  if (m_type) {
    constexpr double longestExtension = 10000;
    // Dividing by the scale turns sheet lengths into model lengths: at a scale of 0.01, an
    // extension of 0.02 becomes 2.
    const double scale = view.getViewScale_();
    look.symbolSize = m_type->getCutMarkSymbolSize() / scale;
    look.rotation = m_type->getRotationAngle();
    if (m_type->isDoubleCutLineType()) look.gap = m_type->getDistanceBetweenTwoLines() / scale;
    m_extension = std::min(m_type->getExtensionDistanceToBoundary() / scale, longestExtension);
  }

  const auto nosings = run.getOrderedNosingCurves();
  const CurveLoop* nosing = findCutNosing(nosings, cutHeight, run.beginsWithRiser());
  if (nosing && !nosing->isEmpty())
    m_lines =
        placeCutLines(*nosing, cutHeight,
                      {run.getLeftOuterBoundary(), run.getRightOuterBoundary(), nosings.front(), nosings.back()}, look);
  else
    warn("No cut nosing found!");
  for (const CutLine::Enum which : {CutLine::Primary, CutLine::Secondary})
    if (const CurveLoop* line = getCutLine(which); line && m_lines.isPlain) {
      m_straightLines[which] = line->copy();
    } else if (line) {
      // A line with a symbol is reduced to its two end points, while a plain one is copied above
      // with its bends.
      const auto [start, end] = StairsGRepUtils::getCurveLoopEndXYZs(*line);
      m_straightLines[which] = makeOwner<CurveLoop>();
      m_straightLines[which]->append(makeOwner<GLine>(start, end));
    }
  // The lines must be in place by now, because both searches start from them.
  m_bottomElevation = findCutElevation(run, cutHeight, false);
  m_topElevation = findCutElevation(run, cutHeight, true);
}

double CutMark::findCutElevation(const RunGeomInfo& run, double cutHeight, bool top) const {
  // With a single line, both elevations are sought from the primary one.
  const CurveLoop* line = getCutLine(top && m_lines.secondary ? CutLine::Secondary : CutLine::Primary);
  // A failure answers the cut height itself, unlike the huge values below, which stand for a side
  // without a nosing.
  if (!line) return warnAnd("Invalid cut lines!", cutHeight);
  if (!run.getLeftBoundary().isValid()) return warnAnd("Cannot get valid run boundary for the cut mark!", cutHeight);
  return findNosingElevationAtCut(*line, run.getOrderedNosingCurves(), run.getLeftBoundary(), top)
      .value_or(top ? 1e30 : -1e30);
}

bool CutMark::isDoubleCutLine() const { return m_type && m_type->isDoubleCutLineType(); }

PlacedCutLines CutMark::getTransformedCutLines() const {
  const auto extended = [&](const Owner<CurveLoop>& line) {
    return line ? extendCutLine(*line, m_lines.isPlain ? 0 : m_extension) : nullptr;
  };
  return {extended(m_lines.primary), extended(m_lines.secondary), m_lines.isPlain};
}

std::optional<CutLinePair> CutMark::cutCurveLoop(const CurveLoopPair& curves) const {
  return cutCurveLoopByCutLines(m_lines.primary.get(), m_lines.secondary.get(), curves);
}

std::optional<CutLinePair> cutStairsPathAtCutMark(const CutMark& mark, const CurveLoopPair& path, double offset) {
  if (!path.isValid() || offset <= -almostZero) return warnAnd("invalid cut curves.", std::nullopt);
  if (!mark.getStraightCutLine(CutLine::Primary)) return warnAnd("Invalid cut mark!", std::nullopt);
  // The secondary line is asked for only if the mark has one, and the constructor made a straight
  // version of each line, so the pointer is not null here.
  return mark.cutAtBothLines(
      [&](CutLine::Enum which) { return cutPathAtCutLine(*mark.getStraightCutLine(which), path, offset); });
}
