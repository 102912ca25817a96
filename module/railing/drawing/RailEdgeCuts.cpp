#include "railing/drawing/RailEdgeCuts.h"

#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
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

XYZ getRightAt(const GCurve& curve, double param) { return asUnitOrZero(vecCross(curve.unitTangent(param), zAxis)); }

// Of the rail, to the right of its edge.
double measureToMiddle(const GCurve& curve, const std::vector<RailEdgeCurve>& otherEdge) {
  const double middle = curve.rawParam(0.5);
  const XYZ point = curve.evaluate(middle);
  CurveNearest nearest{.point = point, .distance = 1e30};
  for (const RailEdgeCurve& beside : otherEdge)
    if (const CurveNearest foot = beside.spatial->closestPoint(point, false);
        !beside.isAcross && foot.distance < nearest.distance)
      nearest = foot;
  return vecDot(nearest.point - point, getRightAt(curve, middle)) / 2;
}

// Answers for each place on a curve whether it lies behind a line. The middle of the rail beside it tells on which
// flight that is.
class SidesOfMarks {
 public:
  SidesOfMarks(const RailEdgeCurve& curve, const std::vector<RailEdgeCurve>& otherEdge, const StairsCutParts& marks,
               double railHeight)
      : m_curve(*curve.spatial), m_marks(marks), m_railHeight(railHeight) {
    if (curve.isAcross)
      m_middle = getPlace(m_curve.rawParam(0.5));
    else
      m_toMiddle = measureToMiddle(m_curve, otherEdge);
    m_usual = findPart(m_curve.rawParam(0.5));
  }

  XYZ getPlace(double param) const { return m_curve.evaluate(param) - zAxis * m_railHeight; }
  bool isBehind(double param, int line) const { return liesBehindCutLine(*findPart(param), getPlace(param), line); }

  // Its ends lie on two sides.
  void findPassage(RailEdgeCurve::Passage& passage, int line) const {
    auto [start, end] = m_curve.getEndParams();
    for (const double accuracy = (end - start) * 1e-12; end - start > accuracy;) {
      const double middle = (start + end) / 2;
      (isBehind(middle, line) == passage.startsBehind ? start : end) = middle;
    }
    const XYZ place = getPlace((start + end) / 2);
    passage.isOnLine = std::ranges::any_of(m_marks, [&](const auto& part) { return liesOnCutLine(part, place, line); });
    passage.param = takeParamOfEndBeside(m_curve, (start + end) / 2);
  }

 private:
  const StairsCutPart* findPart(double param) const {
    const XYZ middle = m_middle ? *m_middle : getPlace(param) + getRightAt(m_curve, param) * m_toMiddle;
    return findCutPart(m_marks, middle, m_usual);
  }

  const GCurve& m_curve;
  const StairsCutParts& m_marks;
  const double m_railHeight;
  std::optional<XYZ> m_middle;
  double m_toMiddle = 0;
  const StairsCutPart* m_usual = nullptr;
};

// Where a line ends between the edges, this one is cut square to the place where the line crosses the other one.
void cutSquareTo(const std::vector<RailEdgeCurve>& other, std::vector<RailEdgeCurve>& edge) {
  for (RailEdgeCurve& curve : edge)
    for (const int line : {0, 1}) {
      RailEdgeCurve::Passage& passage = curve.passages[line];
      if (!passage.changesSides() || passage.isOnLine) continue;
      const XYZ place = curve.spatial->evaluate(passage.param);
      std::optional<XYZ> nearest;
      for (const RailEdgeCurve& beside : other)
        if (const RailEdgeCurve::Passage& its = beside.passages[line]; its.isOnLine)
          if (const XYZ crossing = beside.spatial->evaluate(its.param);
              !nearest || vecDist(crossing, place) < vecDist(*nearest, place))
            nearest = crossing;
      if (nearest)
        passage.param = takeParamOfEndBeside(*curve.spatial, curve.spatial->closestPoint(*nearest, false).param);
    }
}

// Nothing lies between an end of a curve and a line that passes it there.
void leaveOutPassagesAtEnds(std::vector<RailEdgeCurve>& edge) {
  for (RailEdgeCurve& curve : edge)
    for (RailEdgeCurve::Passage& passage : curve.passages)
      if (passage.param == curve.spatial->getEndParam(0))
        passage.startsBehind = passage.endsBehind;
      else if (passage.param == curve.spatial->getEndParam(1))
        passage.endsBehind = passage.startsBehind;
}

int countPassages(const std::vector<RailEdgeCurve>& edge) {
  int count = 0;
  for (const int line : {0, 1})
    for (bool isBehind = edge[0].passages[line].startsBehind; const RailEdgeCurve& curve : edge)
      for (const bool next : {curve.passages[line].startsBehind, curve.passages[line].endsBehind})
        count += std::exchange(isBehind, next) != next;
  return count;
}

// A mark that passes an end of the rail aslant crosses the line across it and one edge. That line goes on from the
// other edge then, so that the mark passes both.
void cutLineAcross(RailEdges& edges, int end, const StairsCutParts& marks) {
  const auto outermost = [end](std::vector<RailEdgeCurve>& edge) { return end ? edge.end() - 1 : edge.begin(); };
  if (edges[1].size() < 2 || !outermost(edges[1])->isAcross) return;
  RailEdgeCurve across = std::move(*outermost(edges[1]));
  edges[1].erase(outermost(edges[1]));
  for (const int line : {0, 1}) {
    const auto isBehind = [&](int side) {
      const RailEdgeCurve::Passage& passage = outermost(edges[side])->passages[line];
      return end ? passage.endsBehind : passage.startsBehind;
    };
    across.passages[line] = {isBehind(end), isBehind(1 - end)};
  }
  int side = 1;
  if (std::ranges::any_of(across.passages, &RailEdgeCurve::Passage::changesSides)) {
    if (countPassages(edges[1]) > countPassages(edges[0])) {
      side = 0;
      across.spatial->flip();
      for (RailEdgeCurve::Passage& passage : across.passages) std::swap(passage.startsBehind, passage.endsBehind);
    }
    for (const int line : {0, 1}) {
      const double share = findShareAtCutLine(marks, across.spatial->getEnd(0), across.spatial->getEnd(1), line);
      across.passages[line].param = across.spatial->rawParam(share);
    }
  }
  edges[side].insert(end ? edges[side].end() : edges[side].begin(), std::move(across));
}

}  // namespace

std::vector<RailEdgeCurve::Part> RailEdgeCurve::getParts() const {
  std::vector<Part> parts;
  for (const bool isBelow : {true, false}) {
    const Passage& passage = passages[!isBelow];
    Interval part = spatial->getEndParams();
    if (passage.changesSides())
      (passage.startsBehind == isBelow ? part.start : part.end) = passage.param;
    else if (passage.startsBehind == isBelow)
      continue;
    if (part.length() > 0) parts.push_back({part, isBelow});
  }
  std::ranges::sort(parts, {}, [](const Part& part) { return part.params.start; });
  return parts;
}

RailEdges liftRailEdges(const PlanRail::Edges& piece, double railHeight) {
  RailEdges edges;
  for (const int side : {0, 1})
    for (int i = 0; piece[side]->m_loop && i < piece[side]->m_loop->numCurves(); ++i)
      if (Owner<GCurve> curve = liftCurve(*piece[side], i, railHeight); curve && !isUprightLine(*curve))
        edges[side].push_back({piece[side]->m_loop->getCurve(i), std::move(curve), false});
  if (edges[0].empty() || edges[1].empty()) return edges;
  for (const int end : {0, 1}) {
    const auto& inner = end ? edges[0].back() : edges[0].front();
    auto& outer = end ? edges[1].back() : edges[1].front();
    outer.isAcross = coincideInPlan(inner.spatial->getEnd(end), outer.spatial->getEnd(end));
  }
  return edges;
}

RailEdges cutRailEdges(const PlanRail::Edges& piece, double railHeight, const StairsCutParts& marks) {
  RailEdges edges = liftRailEdges(piece, railHeight);
  if (marks.empty()) return edges;
  for (const int side : {0, 1})
    for (RailEdgeCurve& curve : edges[side]) {
      const SidesOfMarks sides(curve, edges[1 - side], marks, railHeight);
      const Interval params = curve.spatial->getEndParams();
      for (const int line : {0, 1}) {
        RailEdgeCurve::Passage& passage = curve.passages[line];
        if (line && !isDoubleMark(marks)) {
          passage = curve.passages[0];
          continue;
        }
        passage = {sides.isBehind(params.start, line), sides.isBehind(params.end, line)};
        if (passage.changesSides()) sides.findPassage(passage, line);
      }
    }
  for (const int side : {0, 1}) cutSquareTo(edges[1 - side], edges[side]);
  for (std::vector<RailEdgeCurve>& edge : edges) leaveOutPassagesAtEnds(edge);
  for (const int end : {0, 1}) cutLineAcross(edges, end, marks);
  return edges;
}
