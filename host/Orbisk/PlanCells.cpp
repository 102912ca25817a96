/*
 * Divides a plan into the cells between its curves. divide drops copies, cuts the curves where
 * they meet and has the pieces added as edges between shared nodes; findLoops follows the edges
 * round, and addCells sorts the loops into outer bounds and holes and looks for a point inside
 * each cell. An edge has two sides, one for each direction, numbered 2 * edge and 2 * edge + 1.
 * There is no result when a cell has no room for its middle or an edge has the same cell on both
 * sides.
 */
#include "Orbisk/PlanCells.h"

#include "Orbisk/ShapeOperations.h"
#include "Tarvek/Vectors.h"

namespace {

using Side = PlanCells::Side;

double areaWithin(const std::vector<PlanCurve>& loop) {
  double area = 0;
  for (const PlanCurve& curve : loop) area += curve.areaFrom(loop[0].from);
  return area;
}

// A body has most curves of its plan at its top and at its bottom, and shares others with its neighbours.
std::vector<PlanCurve> withoutCopies(const std::vector<PlanCurve>& curves) {
  std::vector<PlanCurve> kept;
  for (const PlanCurve& curve : curves) {
    const auto isSame = [&](const PlanCurve& other) {
      const auto joins = [&](const XYZ& from, const XYZ& to) {
        return vecDist(other.from, from) < almostZero && vecDist(other.to, to) < almostZero;
      };
      // The middle tells an arc from its chord, or from an arc that bulges the other way, when
      // both ends agree.
      return (joins(curve.from, curve.to) || joins(curve.to, curve.from)) &&
             vecDist(other.at(0.5), curve.at(0.5)) < almostZero;
    };
    if (std::ranges::none_of(kept, isSame)) kept.push_back(curve);
  }
  return kept;
}

}  // namespace

// The first node that is near enough wins and stays where it was made, so nodes depend on the
// order of calls.
std::size_t PlanCells::nodeAt(const XYZ& point) {
  // Several curves may end here, each a little off.
  for (std::size_t i = 0; i < m_nodes.size(); ++i)
    if (std::abs(m_nodes[i].x - point.x) < PlanCurve::nearness && vecDist(m_nodes[i], point) < PlanCurve::nearness)
      return i;
  m_nodes.push_back(point);
  return m_nodes.size() - 1;
}

PlanCurve PlanCells::curveOf(const Side& side) const {
  const PlanCurve& curve = m_edges[side.edge].curve;
  return side.isReversed ? curve.reversed() : curve;
}

std::vector<PlanCurve> PlanCells::curvesOf(const std::vector<Side>& loop) const {
  std::vector<PlanCurve> curves;
  for (const Side& side : loop) curves.push_back(curveOf(side));
  return curves;
}

void PlanCells::addPieces(const PlanCurve& curve, std::vector<double> parts) {
  std::ranges::sort(parts);
  double start = 0;
  std::size_t from = nodeAt(curve.from);
  for (const double part : parts) {
    const std::size_t to = nodeAt(curve.at(part));
    // The part falls on the node where the piece began. The start stays as well, so the next piece
    // takes in the short stretch and no gap arises.
    if (to == from) continue;
    const PlanCurve piece = curve.between(start, part);
    const auto isSame = [&](const Edge& edge) {
      return std::minmax(edge.from, edge.to) == std::minmax(from, to) &&
             vecDist(edge.curve.at(0.5), piece.at(0.5)) < PlanCurve::nearness;
    };
    if (std::ranges::none_of(m_edges, isSame)) m_edges.push_back({piece, from, to});
    start = part;
    from = to;
  }
}

std::vector<std::vector<Side>> PlanCells::findLoops() const {
  std::vector<std::vector<std::size_t>> starts(m_nodes.size());  // of sides: twice the edge, and one for a reversed one
  for (std::size_t i = 0; i < 2 * m_edges.size(); ++i)
    starts[i % 2 ? m_edges[i / 2].to : m_edges[i / 2].from].push_back(i);
  std::vector<std::size_t> next(2 * m_edges.size());
  for (std::size_t node = 0; node < m_nodes.size(); ++node) {
    // Curves may leave a node in one direction. They are sorted where the shortest one ends, or midway to where two of
    // them meet again.
    std::vector<std::pair<double, std::size_t>> around;
    const auto endOf = [&](std::size_t side) { return side % 2 ? m_edges[side / 2].from : m_edges[side / 2].to; };
    double reach = 1e300;
    for (const std::size_t side : starts[node]) {
      const bool meetsAnother = std::ranges::count(starts[node], endOf(side), endOf) > 1;
      // With two sides of lengths 4 and 6 that end at the same node the reach is 2: their angles
      // are taken at 1/2 and 1/3 of the curves, before they close up again.
      reach = std::min(reach, m_edges[side / 2].curve.length() / (meetsAnother ? 2 : 1));
    }
    for (const std::size_t side : starts[node]) {
      const PlanCurve curve = curveOf({side / 2, side % 2 == 1});
      const XYZ chord = curve.at(reach / curve.length()) - m_nodes[node];
      around.emplace_back(std::atan2(chord.y, chord.x), side);
    }
    std::ranges::sort(around);
    // Flipping the last bit gives the side that arrives here. It goes on with the next one
    // clockwise from where it came, which keeps its cell on the left: among sides at -90, 0, 90
    // and 180 degrees, one that arrives heading east is the twin of that at 180 and turns left
    // into 90. At a dead end it goes back along its own edge.
    for (std::size_t i = 0; i < around.size(); ++i)
      next[around[i].second ^ 1] = around[(i + around.size() - 1) % around.size()].second;
  }
  std::vector<std::vector<Side>> loops;
  std::vector<bool> isUsed(next.size());
  for (std::size_t first = 0; first < next.size(); ++first) {
    if (isUsed[first]) continue;
    std::vector<Side>& loop = loops.emplace_back();
    for (std::size_t i = first; !isUsed[i]; i = next[i]) {
      isUsed[i] = true;
      loop.push_back({i / 2, i % 2 == 1});
    }
  }
  return loops;
}

// The widest free place beside the middle of an edge.
bool PlanCells::findMiddle(Cell& cell) const {
  std::vector<std::pair<std::size_t, PlanCurve>> bounds;  // with their edges
  for (const std::vector<Side>& loop : cell.loops)
    for (const Side& side : loop) bounds.emplace_back(side.edge, curveOf(side));
  double reach = 0, best = 0;
  // Farther than a ray can go within the cell, so one that meets nothing is known by its unchanged
  // length.
  for (const auto& [edge, bound] : bounds)
    reach = std::max(reach, 2 * bound.length() + vecDist(bound.from, bounds[0].second.from));
  for (const Side& side : cell.loops[0]) {
    const PlanCurve curve = curveOf(side);
    const XYZ foot = curve.at(0.5), inwards = vecCross(zAxis, curve.ahead(0.5));
    const PlanCurve ray = PlanCurve::line(foot, foot + inwards * reach);
    double free = reach;
    // The ray starts on its own edge, so that meeting is passed over, but a bent edge may still
    // stop it farther on.
    for (const auto& [edge, bound] : bounds)
      for (const XYZ& point : findMeetings(ray, bound))
        if (const double distance = vecDist(point, foot); edge != side.edge || distance > 2 * PlanCurve::tolerance)
          free = std::min(free, distance);
    // In a rectangle of 10 by 2 the long sides give 2 and the short ones 10, so the middle ends up
    // in the centre.
    if (free >= reach || free <= best) continue;
    best = free;
    cell.middle = foot + inwards * (free / 2);
  }
  return best > 2 * PlanCurve::tolerance;
}

bool PlanCells::addCells() {
  std::vector<std::pair<std::size_t, std::size_t>> links;
  for (const Edge& edge : m_edges) links.emplace_back(edge.from, edge.to);
  std::vector<std::size_t> groupOf(m_nodes.size());
  const auto groups = linkedGroups(m_nodes.size(), links);
  for (std::size_t group = 0; group < groups.size(); ++group)
    for (const std::size_t node : groups[group]) groupOf[node] = group;

  struct Outer {
    std::vector<PlanCurve> curves;
    double area;
    std::size_t group;
  };
  std::vector<Outer> outers;
  std::vector<std::vector<Side>> holes;
  for (std::vector<Side>& loop : findLoops()) {
    std::vector<PlanCurve> curves = curvesOf(loop);
    const double area = areaWithin(curves);
    // Seen from outside, a group of linked curves is run round clockwise, and a lone line there
    // and back has no area.
    if (area <= 0) {
      holes.push_back(std::move(loop));
      continue;
    }
    outers.push_back({std::move(curves), area, groupOf[m_edges[loop[0].edge].from]});
    m_cells.push_back({{std::move(loop)}, {}});
  }
  for (std::vector<Side>& hole : holes) {
    const std::size_t node = m_edges[hole[0].edge].from;
    std::size_t around = outside;
    // The smallest one around it takes the hole: of three nested squares the innermost lies in
    // both others and is a hole of the middle one. Cells of its own group are left out, since the
    // node may lie on their bounds.
    for (std::size_t i = 0; i < outers.size(); ++i)
      if (outers[i].group != groupOf[node] && (around == outside || outers[i].area < outers[around].area) &&
          encloses(outers[i].curves, m_nodes[node]))
        around = i;
    if (around != outside) m_cells[around].loops.push_back(std::move(hole));
  }
  for (std::size_t i = 0; i < m_cells.size(); ++i) {
    // A side has its cell on the left of its own direction, which for a reversed one is the right
    // of the edge.
    for (const std::vector<Side>& loop : m_cells[i].loops)
      for (const Side& side : loop) (side.isReversed ? m_edges[side.edge].right : m_edges[side.edge].left) = i;
    if (!findMiddle(m_cells[i])) return false;
  }
  // Curves that lie closer together than they can be told apart at a node lose the cell between them, or join the cells
  // on both sides.
  return std::ranges::none_of(m_edges, [](const Edge& edge) { return edge.left == edge.right; });
}

std::optional<PlanCells> PlanCells::divide(const std::vector<PlanCurve>& all) {
  const std::vector<PlanCurve> curves = withoutCopies(all);
  std::vector<Outline> boxes;
  for (const PlanCurve& curve : curves) boxes.push_back(curve.box());
  // The end of each curve counts as a cut from the outset, or addPieces would drop the stretch
  // after the last meeting.
  std::vector<std::vector<double>> parts(curves.size(), {1.});
  for (std::size_t i = 0; i < curves.size(); ++i)
    for (std::size_t j = 0; j < i; ++j) {
      if (!boxes[i].intersects(boxes[j], 0)) continue;
      for (const XYZ& point : findMeetings(curves[i], curves[j]))
        for (const std::size_t k : {i, j})
          if (const std::optional<double> part = curves[k].partAt(point)) parts[k].push_back(*part);
    }
  PlanCells cells;
  for (std::size_t i = 0; i < curves.size(); ++i) cells.addPieces(curves[i], std::move(parts[i]));
  if (!cells.addCells()) return {};
  return cells;
}
