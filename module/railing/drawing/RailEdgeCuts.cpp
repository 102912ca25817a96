#include "railing/drawing/RailEdgeCuts.h"

#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "railing/drawing/RailingCurveLoopData.h"
#include "railing/path/RailingSweepPath.h"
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
    if (const CurveNearest foot = beside.spatial->closestPoint(point, false); foot.distance < nearest.distance)
      nearest = foot;
  return vecDot(nearest.point - point, getRightAt(curve, middle)) / 2;
}

// Answers for each place on a curve whether it lies behind a line. The path beside the middle of the rail tells on
// which flight that is.
class SidesOfMarks {
 public:
  SidesOfMarks(const RailEdgeCurve& curve, const std::vector<RailEdgeCurve>& otherEdge, const PlanRail& rail,
               const StairsCutParts& marks)
      : m_curve(*curve.spatial), m_marks(marks), m_rail(rail), m_toMiddle(measureToMiddle(m_curve, otherEdge)) {
    m_usual = findCutPart(m_marks, findPlaceOnPath(m_curve.rawParam(0.5)));
  }

  XYZ getPlace(double param) const { return m_curve.evaluate(param) - zAxis * m_rail.height; }
  // An extension that folds back lies lower than the path that it extends.
  bool isBehind(double param, int line) const {
    const XYZ onPath = findPlaceOnPath(param);
    return liesBehindCutLine(*findCutPart(m_marks, onPath, m_usual), atHeight(getPlace(param), onPath.z), line);
  }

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
  XYZ findPlaceOnPath(double param) const {
    const XYZ middle = getPlace(param) + getRightAt(m_curve, param) * m_toMiddle;
    return moveToRailingPath(m_rail.path, m_rail.offset, middle);
  }

  const GCurve& m_curve;
  const StairsCutParts& m_marks;
  const PlanRail& m_rail;
  const double m_toMiddle;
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

// A stretch of an edge on one side of a line.
struct SideStretch {
  std::vector<bool*> sides;  // those of the ends of its curves
  double length = 0;
};

std::vector<SideStretch> findStretches(std::vector<RailEdgeCurve>& edge, int line) {
  std::vector<SideStretch> stretches;
  const auto goOn = [&](bool& isBehind, double length) {
    if (stretches.empty() || *stretches.back().sides[0] != isBehind) stretches.emplace_back();
    stretches.back().sides.push_back(&isBehind);
    stretches.back().length += length;
  };
  for (RailEdgeCurve& curve : edge) {
    RailEdgeCurve::Passage& passage = curve.passages[line];
    const double whole = curve.spatial->approxLength(),
                 before = passage.changesSides() ? whole * curve.spatial->normalisedParam(passage.param) : whole;
    goOn(passage.startsBehind, before);
    goOn(passage.endsBehind, whole - before);
  }
  return stretches;
}

int countPassages(std::vector<RailEdgeCurve>& edge) {
  return static_cast<int>(findStretches(edge, 0).size() + findStretches(edge, 1).size()) - 2;
}

// A line that ends in a corner of the rail, as at the head of a narrow well, may pass one edge there and back. The
// other edge has no such stretch, and those beyond it would not find each other.
void leaveOutStretchesOfOneEdge(RailEdges& edges) {
  if (edges[0].empty() || edges[1].empty()) return;
  for (const int line : {0, 1})
    for (std::vector<RailEdgeCurve>& edge : edges) {
      const std::size_t wanted = findStretches(&edge == &edges[0] ? edges[1] : edges[0], line).size();
      for (auto stretches = findStretches(edge, line); stretches.size() >= wanted + 2;
           stretches = findStretches(edge, line)) {
        const auto shortest =
            std::ranges::min_element(stretches.begin() + 1, stretches.end() - 1, {}, &SideStretch::length);
        for (bool* side : shortest->sides) *side = !*side;
      }
    }
}

std::vector<RailEdgeCurve>::iterator findOutermost(std::vector<RailEdgeCurve>& edge, int end) {
  return end ? edge.end() - 1 : edge.begin();
}

// The second edge holds the lines across the ends of the rail, from one edge to the other.
std::optional<RailEdgeCurve> takeLineAcross(RailEdges& edges, int end) {
  if (edges[0].empty() || edges[1].size() < 2) return {};
  const auto line = findOutermost(edges[1], end);
  if (!coincideInPlan(findOutermost(edges[0], end)->spatial->getEnd(end), line->spatial->getEnd(end))) return {};
  std::optional<RailEdgeCurve> across = std::move(*line);
  edges[1].erase(line);
  return across;
}

// A mark that passes an end of the rail aslant crosses the line across it and one edge. That line goes on from the
// other edge then, so that the mark passes both.
void putBackLineAcross(RailEdges& edges, int end, RailEdgeCurve across, const StairsCutParts& marks) {
  for (const int line : {0, 1}) {
    const auto isBehind = [&](int side) {
      const RailEdgeCurve::Passage& passage = findOutermost(edges[side], end)->passages[line];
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
        edges[side].push_back({piece[side]->m_loop->getCurve(i), std::move(curve)});
  return edges;
}

XYZ moveToRailingPath(const RailingSweepPath* path, double offset, const XYZ& place) {
  XYZ moved = place;
  PlaceAtCutLine nearest;
  std::vector<const RailingSweepSegmentProjectionData*> pieces;
  for (int i = 0; path && i < path->getSegmentCount(); ++i)
    for (const auto& piece : path->getSegment(i)->getPieces())
      if (piece->getBoundedFlatCurve()) pieces.push_back(piece.get());
  for (const auto* piece : pieces) {
    const GCurve &plan = *piece->getBoundedFlatCurve(), &spatial = *piece->getProjected3dCurve();
    for (const double share : findFeetInPlan(plan, spatial, place)) {
      const XYZ foot = spatial.evaluate(share, true), away = place - foot,
                ahead = asUnitOrZero(plan.unitTangent(share, true)), aside = vecCross(ahead, zAxis) * offset;
      const PlaceAtCutLine found{.distance = vecLength2d(away - aside), .climb = std::abs(away.z)};
      if (!found.isNearerThan(nearest)) continue;
      nearest = found;
      // Outside a corner the places of a whole wedge belong to it.
      const bool isPastEnd =
          path->isOpenPath() && ((piece == pieces.front() && share <= 0) || (piece == pieces.back() && share >= 1));
      moved = isPastEnd ? foot + ahead * vecDot(away, ahead) : foot;
    }
  }
  return moved;
}

RailEdges cutRailEdges(const PlanRail& rail, const PlanRail::Edges& piece, const StairsCutParts& marks) {
  RailEdges edges = liftRailEdges(piece, rail.height);
  if (marks.empty()) return edges;
  std::array<std::optional<RailEdgeCurve>, 2> across;
  for (const int end : {0, 1}) across[end] = takeLineAcross(edges, end);
  for (const int side : {0, 1})
    for (RailEdgeCurve& curve : edges[side]) {
      const SidesOfMarks sides(curve, edges[1 - side], rail, marks);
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
  leaveOutStretchesOfOneEdge(edges);
  for (const int end : {0, 1})
    if (across[end]) putBackLineAcross(edges, end, *std::move(across[end]), marks);
  return edges;
}
