/*
 * Fills the area of a rail in plan with faces between its two outlines, and closes the outlines
 * where they end apart. The curves of both outlines are first paired by the source that the
 * generator's history names for them. Each pair then bounds one face, and where one outline alone
 * goes on beyond the first or last pair, triangles fill the rest. Closing needs no pairs: it looks
 * at the ends of the outlines and prefers a stretch of a cut line to a straight line.
 */
#include "railing/drawing/RailPlanFaces.h"

#include "Lumora/GRep.h"
#include "Orbisk/Geometry.h"
#include "Tarvek/Vectors.h"
#include "curves/CurveHistTypes.h"
#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "railing/drawing/PlanCurves.h"
#include "railing/drawing/StairsRunCutLines.h"
#include "stairs/drawing/StairsGRepUtils.h"

namespace StairsGRepUtils {
namespace {

// None for a line across the rail.
std::optional<std::pair<int, int>> findSourceOfOutline(const GeomGenerator& generator, const GCurve* curve) {
  CurveHist history;
  if (!curve) return warnAnd("Empty curves.", std::nullopt);
  // getCurveHistForId returns true when it fails, so a true result leads to the warning.
  if (generator.getCurveHistForId(static_cast<int>(curve->getId()), history))
    return warnAnd("Unknown curve history in Railings plan GRep.", std::nullopt);
  return history.type == CurveHistType::railOutlineCap ? std::nullopt
                                                       : std::optional(std::pair{history.type, history.first});
}

// Where a cut line passes a corner or an end of the rail aslant, only one edge goes on beyond that. The other one ends
// on the line.
template <class AddFace>
void addRailFacesBeyondPairs(const CurveLoop& a, const CurveLoop& b, const std::vector<std::pair<int, int>>& pairs,
                             const AddFace& addFace) {
  // Curves before the first pair count for end 0, those after the last pair for end 1. With 5
  // curves in a and a last pair whose i is 3, one curve of a lies beyond.
  for (const int end : {0, 1}) {
    const auto& [i, j] = end ? pairs.back() : pairs.front();
    const int beyondA = end ? a.numCurves() - 1 - i : i, beyondB = end ? b.numCurves() - 1 - j : j;
    if ((beyondA > 0) == (beyondB > 0)) continue;
    const CurveLoop& longer = beyondA > 0 ? a : b;
    const XYZ onLine = getCurveLoopEndXYZ(beyondA > 0 ? b : a, end);
    for (int k = 0; k < std::max(beyondA, beyondB); ++k) {
      const GCurve& curve = *longer.getCurve(end ? longer.numCurves() - 1 - k : k);
      // The face lies between the curve and the end point of the shorter outline. A curve that
      // already touches that point would give a line of no length, or one that joins the curve's
      // own two ends.
      if (!coincideInPlan(curve.getEnd(0), onLine) && !coincideInPlan(curve.getEnd(1), onLine))
        addFace(curve, GLine(onLine, curve.getEnd(1)));
    }
  }
}

}  // namespace

bool addRailCutLineSegments(GGroup& group, const XYZ& p, const XYZ& q, const StairsCutParts& parts, ElementId style) {
  bool found = false;
  for (const StairsCutPart& part : parts)
    for (const StairsRunCutLines::Line& line : getCutLines(part)) {
      const auto onA = findCurveIndexContainingPoint(p, *line.extended),
                 onB = findCurveIndexContainingPoint(q, *line.extended);
      if (!onA || !onB) continue;
      addCurveLoopPartToGroup(group, p, q, *onA, *onB, style);
      found = true;
      // Ends the search in this part alone. The next parts are still tried, so more than one can
      // add its stretch.
      break;
    }
  return found;
}

void addRailPlanFaces(const GeomGenerator& generator, const CurveLoop& a, const CurveLoop& b, GGroup& group,
                      ElementId renderStyle, ElementId style) {
  const std::vector<std::pair<int, int>> pairs = pairRailCurvesByHistory(generator, a, b);
  if (pairs.empty()) return;
  const auto addFace = [&](const GCurve& one, const GCurve& other) {
    auto face = makeOwner<Geometry>();
    face->setGStyleId(style);
    addFaceBetweenCurves(*face, one, other, renderStyle);
    group.attachSubNode(std::move(face));
  };
  for (const auto& [i, j] : pairs) addFace(*a.getCurve(i), *b.getCurve(j));
  addRailFacesBeyondPairs(a, b, pairs, addFace);
}

void closeRailAtCut(const CurveLoop& a, const CurveLoop& b, GGroup& group, const StairsCutParts& parts,
                    ElementId lineStyle) {
  for (const int end : {0, 1})
    if (const XYZ p = getCurveLoopEndXYZ(a, end), q = getCurveLoopEndXYZ(b, end);
        !coincideInPlan(p, q) && !addRailCutLineSegments(group, p, q, parts, lineStyle))
      StairsRailingGRepConstructionUtils::addPlanCurveToGGroup(group, GLine(p, q), {}, {lineStyle});
}

std::vector<std::pair<int, int>> pairRailCurvesByHistory(const GeomGenerator& generator, const CurveLoop& a,
                                                         const CurveLoop& b) {
  std::vector<std::pair<int, int>> pairs;
  for (int i = 0; i < a.numCurves(); ++i) {
    const auto source = findSourceOfOutline(generator, a.getCurve(i));
    // Starting behind the last match keeps both indexes ascending: after the pair (1, 2) the
    // search goes on at 3. Without a source the loop does not run, so two curves that both lack
    // one are not paired.
    for (int j = pairs.empty() ? 0 : pairs.back().second + 1; source && j < b.numCurves(); ++j)
      if (findSourceOfOutline(generator, b.getCurve(j)) == source &&
          areCurvesSideBySide(*a.getCurve(i), *b.getCurve(j))) {
        pairs.emplace_back(i, j);
        break;
      }
  }
  return pairs;
}

bool areCurvesSideBySide(const GCurve& a, const GCurve& b) {
  if (const auto* p = as<GLine>(&a), *q = as<GLine>(&b); p && q) return findDrawnSense(*p, *q);
  if (a.curveType() == b.curveType() && a.isParamCyclic()) {  // an arc, which is an ellipse on a slope
    const auto normalOf = [](const GCurve& arc) { return vecCross(arc.formulaCosine(), arc.formulaSine()); };
    // Parallel normals are not enough: they must also point the same way, so arcs that turn in
    // opposite senses do not pair.
    return vecAlmostEqual(a.formulaOrigin(), b.formulaOrigin()) && vecsAreParallel(normalOf(a), normalOf(b)) > 0;
  }
  // A helix that was cut may begin anywhere on its axis.
  const auto *p = as<GCylindricalHelix>(&a), *q = as<GCylindricalHelix>(&b);
  // The cross product drops what lies along the axis, so base points that differ by (0, 0, 5) on
  // an upright axis give length 0.
  return p && q && vecsAreParallel(p->getAxis(), q->getAxis()) &&
         vecLength(vecCross(p->getBasePnt() - q->getBasePnt(), p->getAxis())) < vertexTolerance;
}

}  // namespace StairsGRepUtils
