/*
 * Draws curves into a plan, broken wherever the cut lines of a group cross them, each piece in the
 * style of its side of the cut. The crossings of a curve are gathered as parameters between those
 * of its two ends, so a list of more than two means that it is crossed. Crossed curves become
 * pieces that alternate between below and above; others stay whole. The current side passes by
 * reference from curve to curve, so curves must come in their order along the run.
 */
#include "railing/drawing/CurvesAtCutLines.h"

#include "Lumora/GRep.h"
#include "Orbisk/Relations.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/StyleSettings.h"
#include "frame/TypeKind.h"

namespace StairsRailingGRepConstructionUtils {
namespace {

// The test for styleB comes first, so such a node counts only with allNodes and without
// excludeStyleB, even if styleA is the same style.
bool isCutLine(const GCurve& node, const CutLineFilter& filter) {
  const ElementId style = node.getGStyleId();
  if (style == filter.styleB) return filter.allNodes && !filter.excludeStyleB;
  return filter.allNodes || (style == filter.styleA) == filter.wantStyleA;
}

std::vector<double> findSplitsAtCutLines(const GCurve& curve, const CutLineDrawing& how) {
  const ElementId ofRailings = how.document->getStyleSettings().getCategoryTable().getGStyleId(
      TypeKinds::railing.category, GStyleKind::Projection);
  return getCutlineSplitParams(how.cutGroup, curve, false, {how.cutStyle, ofRailings, how.wantCutStyle});
}

PlanCurveStyle getStyleOfSide(const CutLineDrawing& how, bool isAbove) {
  PlanCurveStyle style = how.below;
  if (isAbove) style.style = how.aboveStyle;
  return style;
}

bool drawOnSide(GGroup& target, const GCurve& curve, std::array<double, 2> heights, const CutLineDrawing& how,
                bool isAbove) {
  // The two switches matter only while there is a cut group. False tells the caller that no id was
  // used up.
  if (how.cutGroup && !(isAbove ? how.drawAbove : how.drawBelow)) return false;
  // Equal heights make addPlanCurveToGGroup place the curve level and clamp it to the limits,
  // which it does not do for a slope.
  if (how.cutGroup && isAbove) heights[0] = heights[1];
  addPlanCurveToGGroup(target, curve, how.applyHeights ? std::optional(heights) : std::nullopt,
                       getStyleOfSide(how, isAbove));
  return true;
}

}  // namespace

std::vector<double> getCutlineSplitParams(const GGroup* cutGroup, const GCurve& curve, bool fromEnd,
                                          const CutLineFilter& filter) {
  std::vector<double> params;
  for (int i = 0; cutGroup && i < cutGroup->numSubNodes(); ++i) {
    const auto* line = as<GCurve>(cutGroup->getSubNode(i));
    if (!line || !isCutLine(*line, filter)) continue;
    std::vector<double> found = intersectCurves(curve, *line).paramsA;
    // Only the first meeting beyond the ends is taken, and clamped: on a curve from 0 to 10, one
    // at 12 becomes 10.
    if (found.empty() && filter.allNodes && filter.retryUnbounded)
      if (const CurveMeetings beyond = intersectCurves(curve, *line, true, false); !beyond.paramsA.empty())
        found = {std::clamp(beyond.paramsA.front(), curve.getEndParam(0), curve.getEndParam(1))};
    params.insert(params.end(), found.begin(), found.end());
  }
  // This drops only neighbours, and the list is unsorted, so repeats can remain. The ends are
  // added afterwards, so there are always at least two entries.
  params.erase(std::unique(params.begin(), params.end(), doublesAlmostEqual), params.end());
  params.insert(params.begin(), curve.getEndParam(fromEnd));
  params.push_back(curve.getEndParam(!fromEnd));
  return params;
}

bool addCurveToGGroupWithCutline(GGroup& target, const GCurve& curve, const std::array<double, 2>& heights,
                                 const CutLineDrawing& how, bool& isAbove) {
  const auto [low, high] = std::ranges::minmax(heights);
  const bool isInBand = high > how.band.start - almostZero && low < how.band.end + almostZero;
  std::vector<double> params = how.cutGroup && isInBand ? findSplitsAtCutLines(curve, how) : std::vector<double>();
  if (params.size() <= 2) {
    drawOnSide(target, curve, heights, how, isAbove);
    return false;
  }

  std::ranges::sort(params);
  // The removal below spares the first crossing and the far end. With heights 0 to 10, a band up
  // to 6 and crossings at shares 0.3 and 0.8, the second lies at 8 and goes.
  const auto heightAt = [&](double param) { return std::lerp(heights[0], heights[1], curve.normalisedParam(param)); };
  // A curve that winds on meets the line again above the band.
  if (heights[1] > how.band.end + almostZero)
    params.erase(std::remove_if(params.begin() + 2, params.end() - 1,
                                [&](double param) { return heightAt(param) > how.band.end + almostZero; }),
                 params.end() - 1);
  addPlainCopyToGGroup(target, curve, true);
  Owner<GGroup> pieces = makeGroupForPiecesOf(curve);
  CurveId nextId = 1;
  for (std::size_t i = 1; i < params.size(); ++i) {
    // An empty piece does not change the side. A corner that two successive curves both report as
    // a crossing thus counts once: at the end of the first, not at the start of the second.
    if (doublesAlmostEqual(params[i - 1], params[i])) continue;
    Owner<GCurve> piece = curve.copy();
    piece->boundCurve(params[i - 1], params[i]);
    piece->setId(nextId);
    nextId += drawOnSide(*pieces, *piece, {heightAt(params[i - 1]), heightAt(params[i])}, how, isAbove);
    if (i + 1 < params.size()) isAbove = !isAbove;
  }
  target.attachSubNode(std::move(pieces));
  return true;
}

// Entries 2i and 2i + 1 of the heights belong to curve i, so a null curve still uses up its pair.
// The side reached by one curve is where the next begins.
void addCurveCopyToGGroup(GGroup& target, const OwnerArr<GCurve>& curves, const Arr<double>* heights,
                          double heightOffset, const CutLineDrawing& how, bool startAbove) {
  const auto heightAt = [&](std::size_t i) { return heights ? (*heights)[i] + heightOffset : how.below.limits.start; };
  for (std::size_t i = 0; i < curves.size(); ++i)
    if (curves[i])
      addCurveToGGroupWithCutline(target, *curves[i], {heightAt(2 * i), heightAt(2 * i + 1)}, how, startAbove);
}

bool addCurveLoopsToGGroupWithCutline(GGroup& target, const CurveLoop& loop, double height, const CutLineDrawing& how,
                                      bool startAbove, bool startBelow) {
  if (loop.isEmpty()) return false;
  const auto isCrossed = [&](const Owner<GCurve>& curve) {
    return curve && findSplitsAtCutLines(*curve, how).size() > 2;
  };
  if (height > how.band.start - almostZero && height < how.band.end + almostZero &&
      std::ranges::any_of(loop.getCurveArray(), isCrossed)) {
    bool isAbove = startAbove && !startBelow, anySplit = false;
    // The |= does not short-circuit, so curves after the first split one are drawn too.
    for (const Owner<GCurve>& curve : loop.getCurveArray())
      if (curve) anySplit |= addCurveToGGroupWithCutline(target, *curve, {height, height}, how, isAbove);
    return anySplit;
  }
  // An uncrossed loop at the very end of the band counts as above.
  const bool liesAbove = height >= how.band.end - almostZero, isAbove = liesAbove || startAbove;
  if (isAbove ? how.drawAbove : how.drawBelow)
    addCurveLoopToGGroup(target, loop, how.applyHeights ? std::optional(height) : std::nullopt,
                         getStyleOfSide(how, isAbove));
  return liesAbove;
}

}  // namespace StairsRailingGRepConstructionUtils
