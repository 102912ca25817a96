#include "railing/drawing/RailEdgeCuts.h"

#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Vectors.h"
#include "frame/Warn.h"
#include "railing/drawing/RailCutting.h"
#include "railing/drawing/RailingCurveLoopData.h"
#include "sweep/SweepCurves.h"

// The place of an end on its run tells on which side of a mark it lies, and a curve is cut where its ends lie on two
// sides.
//
// It would be simpler to cut each edge wherever it crosses the lines of the mark. But those also cross the other turns
// of a spiral in plan, and may end between the two edges.

namespace {

// None for an upright curve.
std::optional<CurveLoopPair> pairWithPlan(Owner<GCurve> curve) {
  Owner<GCurve> plan = curve ? projectCurveOnToPlane(*curve, Plane()) : nullptr;
  if (!plan) return {};
  CurveLoopPair pair(makeOwner<CurveLoop>(), makeOwner<CurveLoop>());
  pair.first->append(std::move(plan));
  pair.second->append(std::move(curve));
  return pair;
}

Owner<GCurve> liftCurve(const RailingCurveLoopData& edge, int index, double railHeight) {
  const GCurve* source = edge.m_loop->getCurve(index);
  if (!source) return warnAnd("Where is the requested curve?", nullptr);
  return edge.hasNoHeights() ? source->copy()
                             : StairsStringerRailUtil::makeSlopedCurve(source, edge.m_heights[2 * index] + railHeight,
                                                                       edge.m_heights[2 * index + 1] + railHeight);
}

CurveLoopPair flipIf(bool reversed, const CurveLoopPair& curve) {
  CurveLoopPair pair(curve);
  if (reversed)
    for (CurveLoop* loop : {pair.first.get(), pair.second.get()}) loop->flip();
  return pair;
}

}  // namespace

RailEdgeCuts::RailEdgeCuts(const PlanRail& rail, int side) {
  for (int piece = 0; const auto& edges : rail.pieces) {
    const RailingCurveLoopData& edge = *edges[side];
    for (int i = 0; edge.m_loop && i < edge.m_loop->numCurves(); ++i)
      if (std::optional<CurveLoopPair> pair = pairWithPlan(liftCurve(edge, i, rail.height)))
        m_curves.push_back({edge.m_loop->getCurve(i), piece, std::move(*pair), true, {}});
    ++piece;
  }
}

RailEdgeCuts::RailEdgeCuts(const PlanRail& rail, int side, const OwnerArr<StairsRunCutLines>& marks, double cutHeight)
    : RailEdgeCuts(rail, side) {
  const XYZ lift = zAxis * rail.height;
  for (Curve& curve : m_curves) {
    if (marks.empty()) {
      curve.startsBelow = m_curves.front().pair.second->first()->getEnd(0).z - rail.height < cutHeight + almostZero;
      continue;
    }
    std::array<PlaceOnRun, 2> places;
    for (const int end : {0, 1})
      places[end] = StairsRunCutLines::findPlace(marks, curve.pair.second->first()->getEnd(end) - lift);
    const auto& [start, end] = places;
    if (start.isBehindLine[0]) curve.startsBelow = start.isBehindLine[1] ? std::optional(false) : std::nullopt;
    if (start.isBehindLine == end.isBehindLine) continue;
    const PlaceOnRun& nearest = start.place.isNearerThan(end.place) ? start : end;
    const bool reversed = start.isBehindLine > end.isBehindLine;
    CurveLoopPair upwards = flipIf(reversed, curve.pair);
    upwards.move({}, -lift);
    curve.cut = RailCurveCutInfo{reversed, nearest.run->cutRailCurve(upwards), {}};
    for (const int line : {0, 1}) {
      Owner<CurveLoopPair>& part = curve.cut->parts[line];
      if (start.isBehindLine[line] == end.isBehindLine[line])
        part = nullptr;
      else if (part)
        part->move({}, lift);
      else
        curve.cut->missed[line] = nearest.markOnSide[line] + lift;
    }
  }
}

void RailEdgeCuts::cutWhereMissed(const RailEdgeCuts& other) {
  for (Curve& curve : m_curves)
    for (const int line : {0, 1}) {
      if (!curve.cut || !curve.cut->missed[line]) continue;
      const XYZ& end = *curve.cut->missed[line];
      XYZ place = end;
      double least = 1e30;
      for (const Curve& beside : other.m_curves)
        if (beside.cut && !beside.cut->missed[line])
          if (const auto& part = beside.cut->parts[line]) {
            const XYZ crossing = CurveLoopPosition(*part->second, 1 - line).getPoint();
            if (const double distance = vecDist(crossing, end); distance < least) {
              least = distance;
              place = crossing;
            }
          }
      const CurveLoopPair upwards = flipIf(curve.cut->reversed, curve.pair);
      Owner<GCurve> part = upwards.second->first()->copy();
      part->setEndParam(1 - line, findFootInPlan(upwards, 0, place).param);
      if (std::optional<CurveLoopPair> pair = pairWithPlan(std::move(part)))
        curve.cut->parts[line] = makeOwner<CurveLoopPair>(std::move(*pair));
    }
}

bool RailEdgeCuts::isCut() const {
  return std::ranges::any_of(m_curves, [](const Curve& curve) { return curve.cut.has_value(); });
}
