#include "railing/drawing/RailEdgeCuts.h"

#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "railing/drawing/RailCutting.h"
#include "railing/drawing/RailingCurveLoopData.h"
#include "sweep/SweepCurves.h"

// Only the place on its run tells on which side of a mark a point lies: the lines of the mark also cross the other
// turns of a spiral in plan, and may end between the two edges. So a curve whose ends lie on two sides is halved until
// the place is found where it passes from the one to the other.

namespace {

Owner<GCurve> liftCurve(const RailingCurveLoopData& edge, int index, double railHeight) {
  const GCurve* source = edge.m_loop->getCurve(index);
  if (!source) return warnAnd("Where is the requested curve?", nullptr);
  return edge.hasNoHeights() ? source->copy()
                             : StairsStringerRailUtil::makeSlopedCurve(source, edge.m_heights[2 * index] + railHeight,
                                                                       edge.m_heights[2 * index + 1] + railHeight);
}

// Of the rail, to the right of its edge.
double measureToMiddle(const GCurve& curve, const CurveLoop& otherEdge) {
  const XYZ point = curve.evaluate(0.5, true);
  const GCurve* beside = StairsGRepUtils::findNearestCurveByPoint(otherEdge, point);
  if (!beside) return 0;
  const XYZ across = beside->closestPoint(atHeight(point, beside->getEnd(0).z), false).point - point;
  return vecDot(atHeight(across, 0), vecCross(curve.unitTangent(0.5, true), zAxis)) / 2;
}

template <class IsBehind>
double findPassage(const GCurve& curve, bool startsBehind, const IsBehind& isBehind) {
  auto [start, end] = curve.getEndParams();
  for (const double accuracy = (end - start) * 1e-12; end - start > accuracy;) {
    const double middle = (start + end) / 2;
    (isBehind(middle) == startsBehind ? start : end) = middle;
  }
  return (start + end) / 2;
}

}  // namespace

std::vector<RailEdgeCuts::Part> RailEdgeCuts::Curve::getParts() const {
  std::vector<Part> parts;
  for (const bool isBelow : {true, false}) {
    const auto& [startsBehind, endsBehind, param, isOnLine] = passages[!isBelow];
    Interval part = spatial->getEndParams();
    if (startsBehind != endsBehind)
      (startsBehind == isBelow ? part.start : part.end) = param;
    else if (startsBehind == isBelow)
      continue;
    if (part.length() > 0) parts.push_back({part, isBelow});
  }
  std::ranges::sort(parts, {}, [](const Part& part) { return part.params.start; });
  return parts;
}

RailEdgeCuts::RailEdgeCuts(const PlanRail& rail, int side) {
  for (int piece = 0; const auto& edges : rail.pieces) {
    const RailingCurveLoopData& edge = *edges[side];
    for (int i = 0; edge.m_loop && i < edge.m_loop->numCurves(); ++i)
      if (Owner<GCurve> curve = liftCurve(edge, i, rail.height); curve && !isUprightLine(*curve))
        m_curves.push_back({edge.m_loop->getCurve(i), piece, std::move(curve)});
    ++piece;
  }
}

RailEdgeCuts::RailEdgeCuts(const PlanRail& rail, int side, const OwnerArr<StairsRunCutLines>& marks, double cutHeight)
    : RailEdgeCuts(rail, side) {
  const bool isAbove =
      marks.empty() && !m_curves.empty() && m_curves[0].spatial->getEnd(0).z - rail.height > cutHeight - almostZero;
  for (Curve& curve : m_curves) {
    curve.passages.fill({isAbove, isAbove});
    if (marks.empty()) continue;
    const double toMiddle = measureToMiddle(*curve.spatial, *rail.pieces[curve.piece][1 - side]->m_loop);
    const auto getPlace = [&](double param) { return curve.spatial->evaluate(param) - zAxis * rail.height; };
    const auto findPart = [&](double param, const StairsRunCutLines* usual) {
      const XYZ inwards = vecCross(curve.spatial->unitTangent(param), zAxis) * toMiddle;
      return StairsRunCutLines::findPart(marks, getPlace(param) + inwards, usual);
    };
    const StairsRunCutLines* itsPart = findPart(curve.spatial->rawParam(0.5), nullptr);
    for (const int line : {0, 1}) {
      if (line && !isDoubleMark(marks)) {
        curve.passages[1] = curve.passages[0];
        continue;
      }
      const auto isBehind = [&](double param) { return findPart(param, itsPart)->hasBehind(getPlace(param), line); };
      Passage& passage = curve.passages[line];
      passage = {isBehind(curve.spatial->getEndParam(0)), isBehind(curve.spatial->getEndParam(1))};
      if (passage.startsBehind == passage.endsBehind) continue;
      const double param = findPassage(*curve.spatial, passage.startsBehind, isBehind);
      passage.isOnLine =
          std::ranges::any_of(marks, [&](const auto& part) { return part->hasOnLine(getPlace(param), line); });
      passage.param = takeParamOfEndBeside(*curve.spatial, param);
    }
  }
}

void RailEdgeCuts::cutSquareTo(const RailEdgeCuts& other) {
  for (Curve& curve : m_curves)
    for (const int line : {0, 1}) {
      Passage& passage = curve.passages[line];
      if (passage.startsBehind == passage.endsBehind || passage.isOnLine) continue;
      const XYZ place = curve.spatial->evaluate(passage.param);
      std::optional<XYZ> nearest;
      for (const Curve& beside : other.m_curves)
        if (const Passage& its = beside.passages[line]; its.isOnLine)
          if (const XYZ crossing = beside.spatial->evaluate(its.param);
              !nearest || vecDist(crossing, place) < vecDist(*nearest, place))
            nearest = crossing;
      if (nearest)
        passage.param = takeParamOfEndBeside(*curve.spatial, curve.spatial->closestPoint(*nearest, false).param);
    }
}
