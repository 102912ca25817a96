/*
 * Copies the boundaries, stringers, risers and rails of a stairs into the target group, whole or
 * broken at the cut line. The cut methods work out a list of pieces per curve, and addPieces turns
 * these into copies, which addOnItsSide lifts and add styles and attaches. Without a cut group
 * m_sides stays empty and curves go in whole. The stairs, the target and the cut are held by
 * reference and must outlive the cutter; the running piece tag is shared by its methods.
 */
#include "legacy/drawing/PlanCurveCutter.h"

#include <ranges>

#include "Orbisk/Relations.h"
#include "frame/Categories.h"
#include "legacy/drawing/SketchCurvePlan.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/reference/ReferenceGeometry.h"

namespace {
constexpr CategoryPair stairsCurves{StairsCategory::stairs, StairsCategory::outlines.above};
}

PlanCurveCutter::PlanCurveCutter(const Stairs_Legacy& stairs, GGroup& target, const PlanCutLine& cut,
                                 const PlanLifts& lifts, bool tagsPieces)
    : m_stairs(stairs), m_target(target), m_cut(cut), m_lifts(lifts) {
  constexpr int firstPieceTag = 1789569709;
  if (tagsPieces) m_nextPieceTag = firstPieceTag;
  if (cut.group) m_sides.emplace(*stairs.getStairsSym_Legacy(), cut);
}

void PlanCurveCutter::cutStairCurvesWithCutline(bool left, const OwnerArr<GCurve>& boundary) {
  // Without sides each curve gets an empty list, which addPieces draws whole on the near side.
  const auto pieces = m_sides ? m_sides->splitSide(left, false, boundary) : std::vector<SidedPieces>(boundary.size());
  for (std::size_t i = 0; i < boundary.size(); ++i) addPieces(*boundary[i], pieces[i], stairsCurves);
}

void PlanCurveCutter::cutStringerCurvesWithCutline(bool left, bool isFarEdge, const OwnerArr<GCurve>& chain) {
  const auto pieces = m_sides ? m_sides->splitSide(left, isFarEdge, chain) : std::vector<SidedPieces>(chain.size());
  for (std::size_t i = 0; i < chain.size(); ++i) addPieces(*chain[i], pieces[i], StairsCategory::supports);
}

void PlanCurveCutter::cutRisersWithCutline() {
  for (int i = 0; const IntStairInfo* riser = m_stairs.getStairsSym_Legacy()->getRiserByNum(i); ++i) {
    CurveLoop segments;
    for (ElementId id : getRiserLineIds(*riser))
      if (Owner<GCurve> curve = copySketchCurveWithTag(m_stairs, id)) segments.append(std::move(curve));
    const auto pieces =
        m_sides ? m_sides->splitRiser(i, segments) : std::vector<SidedPieces>(std::size_t(segments.numCurves()));
    for (std::size_t k = 0; k < pieces.size(); ++k) addPieces(*segments.getCurveArray()[k], pieces[k], stairsCurves);
  }
}

std::optional<XYZ> PlanCurveCutter::cutRailCurvesWithCutline(const CurveLoop& side, const CurveLoop& path,
                                                             const Arr<HeightProfile>& heights, bool hasEndLines) {
  // Heights are compared within one flight, so the whole flights below the cut are taken off: a
  // cut at 14 over flights of 10 from 0 gives 4.
  const double cutHeight = m_cut.cutElevation - getAdjustedElevationOffset(m_stairs, m_cut.cutElevation);
  std::optional<XYZ> crossing;
  bool isBeyond = false, isWholeBelow = true;
  for (int i = 0; i < side.numCurves(); ++i) {
    const GCurve& curve = *side.getCurve(i);
    // End lines have no path curve of their own and borrow the nearest: with three path curves,
    // side curves 0 to 4 map to 0, 0, 1, 2, 2, and the first and last count as end lines.
    const int along = std::clamp(i - hasEndLines, 0, path.numCurves() - 1);
    const bool isEndLine = along != i - hasEndLines;
    if (!isBeyond && m_cut.group) {
      const auto [low, high] = std::ranges::minmax(heights[along] | std::views::values);
      if (findCrossings(*path.getCurve(along)).size() > 2) {
        isWholeBelow = false;
      } else {
        isWholeBelow |= cutHeight > high;
        isBeyond = (isEndLine && i > 0 ? high : low) > cutHeight;
      }
    }
    const std::vector<double> params = isBeyond || isWholeBelow ? std::vector<double>() : findCrossings(curve);
    SidedPieces pieces;
    // Stretches alternate, starting before the line: parameters 0, 4 and 10 give 0 to 4 before it
    // and 4 to 10 beyond.
    for (std::size_t k = 1; params.size() > 2 && k < params.size(); ++k)
      pieces.push_back({{params[k - 1], params[k]}, k % 2 == 0});
    if (pieces.empty()) pieces.push_back({curve.getEndParams(), isBeyond});
    addPieces(curve, pieces, RailingCategory::rails);
    if (pieces.size() < 2) continue;
    // What follows a broken curve is beyond the line and is no longer tested, so at most one curve
    // breaks and sets the crossing.
    isBeyond = true;
    if (!isEndLine || m_stairs.getStairsVersion() < 3) crossing = curve.evaluate(params[1]);
  }
  return crossing;
}

std::vector<double> PlanCurveCutter::findCrossings(const GCurve& curve) const {
  std::vector<double> params{curve.getEndParam(0), curve.getEndParam(1)};
  for (int i = 0; m_cut.group && i < m_cut.group->numSubNodes(); ++i)
    if (const auto* line = as<GCurve>(m_cut.group->getSubNode(i)))
      for (const double at : intersectCurves(curve, *line).paramsA) params.push_back(at);
  std::ranges::sort(params);
  // Two pieces of the line that meet on the curve both report that point. Merging them keeps the
  // stretches alternating: 0, 4, 4, 10 becomes 0, 4, 10. The curve's own ends are left out so that
  // they survive.
  if (params.size() > 2)
    params.erase(std::unique(params.begin() + 1, params.end() - 1, doublesAlmostEqual), params.end() - 1);
  return params;
}

void PlanCurveCutter::addPieces(const GCurve& curve, const SidedPieces& pieces, const CategoryPair& categories) {
  if (pieces.size() < 2) return addOnItsSide(curve.copy(), !pieces.empty() && pieces[0].isBeyond, categories);
  if (m_nextPieceTag) {
    // The unbroken copy gets no new tag and no lift, and shows only while highlighted.
    Owner<GCurve> whole = curve.copy();
    whole->setVisibleType(VisibleType::WhileHighlighted);
    add(std::move(whole), false, categories);
  }
  for (const SidedPiece& side : pieces) {
    // A crossing at an end of the curve leaves an empty stretch. It is dropped only here, after
    // the sides were dealt out, or the others would swap sides.
    if (side.params.length() <= almostZero) continue;
    Owner<GCurve> piece = curve.copy();
    piece->boundCurve(side.params.start, side.params.end);
    if (m_nextPieceTag) piece->setTag((*m_nextPieceTag)++);
    addOnItsSide(std::move(piece), side.isBeyond, categories);
  }
}

void PlanCurveCutter::addOnItsSide(Owner<GCurve> curve, bool isBeyond, const CategoryPair& categories) {
  curve->move(isBeyond ? m_lifts.above : m_lifts.below);
  add(std::move(curve), isBeyond, categories);
}

// Beyond the line the flight below is seen, if there is one.
void PlanCurveCutter::add(Owner<GCurve> curve, bool isBeyond, const CategoryPair& categories) {
  // Outside floor plans both sides get the same style, whatever this says.
  const bool isHidden = isBeyond && m_cut.isCut && !m_cut.isBelowCut;
  curve->setGStyleId(m_stairs.getStyleIdByCategoryId(categories.of(m_cut.isFloorPlan && !isHidden)));
  curve->setFlag(ReferenceFlag::reference | GNodeFlag::viewSpecific, true);
  m_target.attachSubNode(std::move(curve));
}
