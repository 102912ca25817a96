#include "legacy/drawing/PlanCurveCutter.h"

#include <ranges>

#include "legacy/drawing/SketchCurvePlan.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "legacy/symbol/TreadLoops.h"
#include "railing/drawing/CurvesAtCutLines.h"
#include "railing/drawing/RailingCategories.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/reference/ReferenceGeometry.h"

PlanCurveCutter::PlanCurveCutter(const Stairs_Legacy& stairs, GGroup& target, const PlanCutLine& cut,
                                 const PlanLifts& lifts, bool tagsPieces)
    : m_stairs(stairs), m_target(target), m_cut(cut), m_lifts(lifts) {
  constexpr int firstPieceTag = 1789569709;
  if (tagsPieces) m_nextPieceTag = firstPieceTag;
}

void PlanCurveCutter::cutStairCurvesWithCutline(const OwnerArr<GCurve>& boundary) { cutChain(boundary, {}); }

void PlanCurveCutter::cutStringerCurvesWithCutline(const OwnerArr<GCurve>& chain) {
  cutChain(chain, {.isStringer = true});
}

void PlanCurveCutter::cutChain(const OwnerArr<GCurve>& chain, Pass pass) {
  for (const Owner<GCurve>& curve : chain) cutCurvesWithCutline({curve.get()}, false, pass);
}

void PlanCurveCutter::cutRisersWithCutline() {
  Pass pass;
  for (const IntStairInfo& riser : m_stairs.getStairsSym_Legacy()->getOrderedStairs()) {
    OwnerArr<GCurve> segments;
    std::vector<const GCurve*> curves;
    for (ElementId id : getRiserLineIds(riser))
      if (Owner<GCurve> curve = copySketchCurveWithTag(m_stairs, id)) {
        curves.push_back(curve.get());
        segments.append(std::move(curve));
      }
    const bool startsBefore = startsBeforeCutline(riser);
    // The line may pass between two risers and cross none.
    pass.isCrossed |= !startsBefore && m_cut.group;
    cutCurvesWithCutline(curves, curves.size() == 1 || !startsBefore, pass);
  }
}

std::optional<XYZ> PlanCurveCutter::cutRailCurvesWithCutline(const CurveLoop& side, const CurveLoop& path,
                                                             const Arr<HeightProfile>& heights, bool hasEndLines) {
  const double cutHeight = m_cut.cutElevation - getAdjustedElevationOffset(m_stairs, m_cut.cutElevation);
  std::optional<XYZ> crossing;
  Pass pass{.isRail = true};
  bool isWholeBelow = true;
  for (int i = 0; i < side.numCurves(); ++i) {
    const GCurve& curve = *side.getCurve(i);
    const int along = std::clamp(i - hasEndLines, 0, path.numCurves() - 1);
    const bool isEndLine = along != i - hasEndLines;
    if (!pass.isBeyond && m_cut.group) {
      const auto [low, high] = std::ranges::minmax(heights[along] | std::views::values);
      if (isCrossed(*path.getCurve(along), pass)) {
        isWholeBelow = false;
      } else {
        isWholeBelow |= cutHeight > high;
        pass.isBeyond = (isEndLine && i > 0 ? high : low) > cutHeight;
      }
    }
    if (pass.isBeyond || isWholeBelow) {
      addOnItsSide(curve.copy(), pass.isBeyond, pass);
      continue;
    }
    if (isCrossed(curve, pass) && (!isEndLine || m_stairs.getStairsVersion() < 3))
      crossing = curve.evaluate(findSplits(curve, pass)[1]);
    cutCurvesWithCutline({&curve}, false, pass);
    pass.isBeyond |= crossing.has_value();
  }
  return crossing;
}

// Boundaries are listed from the top.
bool PlanCurveCutter::startsBeforeCutline(const IntStairInfo& riser) const {
  return m_cut.left.index < riser.m_leftInt ||
         (m_cut.left.index == riser.m_leftInt && m_cut.left.param > riser.m_leftParam + almostZero);
}

std::vector<double> PlanCurveCutter::findSplits(const GCurve& curve, const Pass& pass) const {
  std::vector<double> params = StairsRailingGRepConstructionUtils::getCutlineSplitParams(
      pass.isBeyond ? nullptr : m_cut.group.get(), curve, false,
      {.styleA = m_stairs.getStyleIdByCategoryId(StairsCategory::supports.below),
       .styleB = getStyleOfCategory(m_stairs, categoryOfCutLineNormals),
       .wantStyleA = pass.isStringer,
       .allNodes = pass.isRail});
  std::ranges::sort(params);
  if (params.size() > 2)
    params.erase(std::unique(params.begin() + 1, params.end() - 1, doublesAlmostEqual), params.end() - 1);
  return params;
}

void PlanCurveCutter::cutCurvesWithCutline(const std::vector<const GCurve*>& curves, bool startsBeyond, Pass& pass) {
  if (std::ranges::none_of(curves, [&](const GCurve* curve) { return isCrossed(*curve, pass); })) {
    pass.isBeyond = pass.isCrossed;
    for (const GCurve* curve : curves) addOnItsSide(curve->copy(), pass.isBeyond, pass);
    return;
  }
  pass.isCrossed = true;
  bool isBeyond = startsBeyond;
  for (const GCurve* curve : curves) {
    if (m_nextPieceTag) {
      Owner<GCurve> whole = curve->copy();
      whole->setVisibleType(VisibleType::WhileHighlighted);
      add(std::move(whole), false, pass);
    }
    const std::vector<double> params = findSplits(*curve, pass);
    for (std::size_t i = 1; i < params.size(); ++i) {
      if (i > 1) isBeyond = !isBeyond;
      if (params[i] - params[i - 1] <= almostZero) continue;
      Owner<GCurve> piece = curve->copy();
      piece->boundCurve(params[i - 1], params[i]);
      if (m_nextPieceTag) piece->setTag((*m_nextPieceTag)++);
      addOnItsSide(std::move(piece), isBeyond, pass);
    }
  }
}

void PlanCurveCutter::addOnItsSide(Owner<GCurve> curve, bool isBeyond, const Pass& pass) {
  curve->move(isBeyond ? m_lifts.above : m_lifts.below);
  add(std::move(curve), isBeyond, pass);
}

// Beyond the line the flight below is seen, if there is one.
void PlanCurveCutter::add(Owner<GCurve> curve, bool isBeyond, const Pass& pass) {
  constexpr CategoryPair ofStairs{StairsCategory::stairs, StairsCategory::outlines.above};
  const CategoryPair categories = pass.isStringer ? StairsCategory::supports
                                  : pass.isRail   ? RailingCategory::rails
                                                  : ofStairs;
  const bool isHidden = isBeyond && m_cut.isCut && !m_cut.isBelowCut;
  const ElementId category = categories.of(m_cut.isFloorPlan && !isHidden);
  curve->setGStyleId(pass.isRail ? getStyleOfCategory(m_stairs, category) : m_stairs.getStyleIdByCategoryId(category));
  curve->setFlag(ReferenceFlag::reference | GNodeFlag::viewSpecific, true);
  m_target.attachSubNode(std::move(curve));
}
