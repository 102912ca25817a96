#include "stairs/element/StairsBndryAccessor.h"

#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "curves/RunBoundaryElevation.h"
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/run/StairsRun.h"

using RunEnd = StairsComponentLogicJoinEndType;

static constexpr int leftSide = 0, rightSide = 1;

template <class T>
const T* StairsBndryAccessor::get(ElementId id) const {
  return m_stairsElem->getOther<T>(id);
}

OwnerArr<CurveLoop> StairsBndryAccessor::getBoundaryCurveLoops(bool flat, Arr<Arr<RiserRange>>* riserRanges) {
  if (!validateStairsConnectivity()) return {};
  std::optional<Arr<Nodes>> nodeLoops = sortBndryNodes(collectStairsBndryNodes());
  if (!nodeLoops) return {};
  return convertNodesToCurveLoop(flat, std::move(*nodeLoops), riserRanges);
}

// What the landings know of the risers on their edges must agree with the joins.
bool StairsBndryAccessor::validateStairsConnectivity() const {
  return m_stairsElem && std::ranges::all_of(m_stairsElem->getStairsRunsAndLandings(), [&](ElementId id) {
           const auto* landing = get<StairsLanding>(id);
           return !landing || landing->isGeomJoinCompatibleWithLogicJoin();
         });
}

// -- Nodes

static void appendLandingNodes(const StairsLanding& landing, Arr<BndryNode>& nodes) {
  const int numCurves = landing.getNumOfBndryCurves();
  const auto append = [&](int from, int to) {
    BndryNode node{landing.getId(), {}};
    for (int i = from; i <= to; ++i) node.m_crvIdxArr.append(i % numCurves);
    nodes.append(std::move(node));
  };
  Arr<ElementId> runs;
  landing.getOrderedRun(&runs);
  if (runs.empty()) append(0, numCurves - 1);
  for (std::size_t i = 0; i < runs.size(); ++i) {
    int from = -1, to = -1;
    landing.getBdryCrvIdxBetweenRuns(runs[i], runs[(i + 1) % runs.size()], from, to);
    if (from < 0 || to < 0) continue;
    landing.correctFromToIdx(from, to);
    append(from, to);
  }
}

// In a multistory stairs the loops start where its storeys do: at free runs, then at the landings between storeys.
StairsBndryAccessor::Nodes StairsBndryAccessor::collectStairsBndryNodes() const {
  const bool isMember = MultistoryStairsMembership::isAMember(m_stairsElem);
  Nodes front, level, rest;
  for (const ElementId id : m_stairsElem->getStairsRunsAndLandings()) {
    const auto* component = get<StairsRunAndLanding>(id);
    if (!component) {
      warn("should be a run or landing");
      continue;
    }
    if (!component->dataAreReady()) continue;
    if (component->isRun()) {
      const StairsRunAndLanding* below = isMember ? component->getJoinedStairsComponent(0) : nullptr;
      const bool isFree = isMember && (!below || below->getStairsId() != component->getStairsId());
      rest.append({id, {leftSide}});
      (isFree ? front : rest).append({id, {rightSide}});
    } else if (const auto* landing = as<StairsLanding>(component)) {
      Arr<ElementId> runs;
      landing->getOrderedRun(&runs);
      appendLandingNodes(*landing, isMember && !runs.empty() && landing->isLevelLanding() ? level : rest);
    }
  }
  Nodes nodes = std::move(front);
  for (Nodes* more : {&level, &rest}) std::ranges::move(*more, std::back_inserter(nodes));
  return nodes;
}

// -- The walk around the stairs

std::optional<Arr<StairsBndryAccessor::Nodes>> StairsBndryAccessor::sortBndryNodes(Nodes nodes) const {
  Arr<Nodes> loops;
  while (!nodes.empty()) {
    Nodes loop{nodes.front()};
    while (true) {
      std::optional<BndryNode> next = findNextBdryNode(loop.back(), nodes);
      if (!next) return {};
      if (std::ranges::find(loop, *next) != loop.end()) break;
      loop.append(std::move(*next));
    }
    for (const BndryNode& node : loop)
      if (const auto at = std::ranges::find(nodes, node); at != nodes.end()) nodes.erase(at);
    loops.append(std::move(loop));
  }
  return loops;
}

std::optional<BndryNode> StairsBndryAccessor::findNextBdryNode(const BndryNode& current, const Nodes& nodes) const {
  const auto* component = get<StairsRunAndLanding>(current.m_compId);
  if (!component) return warnAnd("component is gone?", std::nullopt);
  std::optional<Place> place;
  if (const auto* run = as<StairsRun>(component))
    place = findPlaceAfterRun(*run, current);
  else if (const auto* landing = as<StairsLanding>(component))
    place = findPlaceAfterLanding(*landing, current);
  else
    return current;
  if (!place) return {};
  const auto found = std::ranges::find_if(nodes, [&](const BndryNode& node) {
    return node.m_compId == place->component &&
           std::ranges::find(node.m_crvIdxArr, place->index) != node.m_crvIdxArr.end();
  });
  return found == nodes.end() ? current : *found;
}

// Up the right side, down the left one; across a free end, or on to what is joined there.
std::optional<StairsBndryAccessor::Place> StairsBndryAccessor::findPlaceAfterRun(const StairsRun& run,
                                                                                 const BndryNode& current) const {
  if (current.m_crvIdxArr.count() != 1) return warnAnd("invalid idx size for run", std::nullopt);
  const int side = current.m_crvIdxArr.front();
  Arr<ElementId> previous, next;
  run.getPrevAndNextComponentIds(&previous, &next);
  const Arr<ElementId>& joined = side == leftSide ? previous : next;
  if (joined.empty()) return Place{run.getId(), 1 - side};
  if (get<StairsRun>(joined.front())) return Place{joined.front(), side};

  const auto* landing = get<StairsLanding>(joined.front());
  if (!landing) return warnAnd("landing is gone", std::nullopt);
  Arr<ElementId> runs;
  landing->getOrderedRun(&runs);
  const auto at = std::ranges::find(runs, run.getId());
  if (at == runs.end()) return {};
  const ElementId following = at + 1 == runs.end() ? runs.front() : *(at + 1);
  int from = -1, to = -1;
  landing->getBdryCrvIdxBetweenRuns(run.getId(), following, from, to);
  if (from >= 0) return Place{landing->getId(), from};
  if (to >= 0) return warnAnd("invalid next boundary node", std::nullopt);
  const StairsLogicJoinInfo& joins = landing->getLogicJoinInfo();
  const bool atSameEnd = joins.getPeerJoinEndType(run.getId()) == joins.getPeerJoinEndType(following);
  return Place{following, atSameEnd ? 1 - side : side};
}

std::optional<StairsBndryAccessor::Place> StairsBndryAccessor::findPlaceAfterLanding(const StairsLanding& landing,
                                                                                     const BndryNode& current) const {
  const CurveLoop* boundary = landing.getSplitBdryCurve();
  if (!boundary || boundary->isEmpty() || current.m_crvIdxArr.empty())
    return warnAnd("data not ready and should not be here", std::nullopt);
  const GCurve* following = boundary->getCurve((current.m_crvIdxArr.back() + 1) % boundary->numCurves());
  ElementId run;
  bool atRunStart = false;
  if (!following || !landing.isRiserCrv(static_cast<int>(following->getId()), &run, &atRunStart)) return Place{};
  return Place{run, atRunStart ? rightSide : leftSide};
}

// -- Curves

void StairsBndryAccessor::startAtBottomRun(Nodes& loop) const {
  ElementId bottom;
  m_stairsElem->getTopAndBottomComponents(nullptr, &bottom, nullptr, nullptr);
  const auto* run = get<StairsRun>(bottom);
  if (!run) return;
  Arr<ElementId> previous;
  run->getPrevAndNextComponentIds(&previous, nullptr);
  const auto start = std::ranges::find(loop, BndryNode{bottom, {rightSide}});
  if (previous.empty() && start != loop.end()) std::ranges::rotate(loop, start);
}

StairsBndryAccessor::Unit StairsBndryAccessor::makeUnit(const BndryNode& node, const BndryNode& next, bool flat) const {
  const auto refuse = [](const char* text) { return warnAnd(text, Unit()); };
  Unit unit;
  if (const auto* landing = get<StairsLanding>(node.m_compId)) {
    unit.curves = landing->getBndryCurvesWithIndices(node.m_crvIdxArr);
    if (!flat && unit.curves) StairsGRepUtils::moveCurveLoopToElevation(unit.curves.get(), landing->getBaseElevation());
    return unit;
  }
  const auto* run = get<StairsRun>(node.m_compId);
  if (!run) return refuse("component is gone");
  Owner<CurveLoop> left, right, first, last;
  run->getLeftAndRightBndryCurves(left, right);
  if (!left || !right) return refuse("Failed to get left or right boundary curves from run");
  run->getFirstAndLastRiserCuves(&first, &last);
  if (!first || !last) return refuse("Failed to get first and last riser curveloop from run");

  const int side = node.m_crvIdxArr.front();
  const double bottom = run->getBottomElevation(), top = run->getTopElevation();
  unit.curves = std::move(side == leftSide ? left : right);
  if (!flat && std::abs(bottom - top) > almostZero)
    unit.curves = StairsRunAndLandingUtils::elevateRunBoundaryCurves(unit.curves.get(), bottom, top);
  if (side == leftSide) unit.curves->flip();
  // Risers run from left to right.
  if (unit.curves->isEmpty() || next != BndryNode{node.m_compId, {1 - side}}) return unit;
  CurveLoop& riser = side == leftSide ? *first : *last;
  if (!flat) StairsGRepUtils::moveCurveLoopToElevation(&riser, side == leftSide ? bottom : top);
  if (side == rightSide) riser.flip();
  unit.numRiserCurves = riser.numCurves();
  StairsGRepUtils::appendCurveLoop(unit.curves.get(), &riser);
  return unit;
}

// By a hair. A line that has a corner behind it keeps its direction, lest it turn a little into the next side.
static void moveEnd(CurveLoop& edges, int end, const XYZ& point) {
  const int count = edges.numCurves();
  GCurve& edge = *edges.getCurve(end ? count - 1 : 0);
  if (!isArcOrLine(edge)) return;
  if (GCurve* before = count > 1 ? edges.getCurve(end ? count - 2 : 1) : nullptr;
      before && as<GLine>(&edge) && isArcOrLine(*before)) {
    const XYZ gap = point - edge.getEnd(end), along = edge.unitTangent(0, true);
    edge.move(gap - along * vecDot(gap, along));
    bendEnd(*before, end, edge.getEnd(1 - end));
  }
  bendEnd(edge, end, point);
}

// Where a run is wider than the landing that it meets, or turned a little against it, a piece of its end riser leads on
// to the corner of that. Across a hair the edge of the landing ends at the side of the run, for each of the two is as
// exact as a drawing: a side that left the run by that hair would miss its steps.
void StairsBndryAccessor::bridgeAlongRiser(Unit& unit, Unit& next, ElementId runId, bool leadsToRun) const {
  const auto* run = get<StairsRun>(runId);
  if (!run || !unit.curves || unit.curves->isEmpty() || !next.curves || next.curves->isEmpty()) return;
  const XYZ from = unit.curves->last()->getEnd(1), to = next.curves->first()->getEnd(0);
  if (vecLength2d(to - from) < 2 * drawingTolerance) {
    if (coincideInPlan(from, to)) return;
    return leadsToRun ? moveEnd(*unit.curves, 1, atHeight(to, from.z)) : moveEnd(*next.curves, 0, atHeight(from, to.z));
  }
  Owner<CurveLoop> first, last;
  run->getFirstAndLastRiserCuves(&first, &last);
  for (const CurveLoop* riser : {first.get(), last.get()})
    for (int i = 0; riser && i < riser->numCurves(); ++i) {
      const auto* line = as<GLine>(riser->getCurve(i));
      const auto endsAt = [&](const XYZ& point) {
        return std::ranges::any_of(line->getEnds(),
                                   [&](const XYZ& end) { return vecLength2d(end - point) < shortCurveTolerance; });
      };
      if (!line || !(endsAt(from) || endsAt(to))) continue;
      auto bridge = makeOwner<GLine>(from, atHeight(to, from.z));
      bridge->setId(line->getId());
      return unit.curves->append(std::move(bridge));
    }
}

OwnerArr<CurveLoop> StairsBndryAccessor::convertNodesToCurveLoop(bool flat, Arr<Nodes> nodeLoops,
                                                                 Arr<Arr<RiserRange>>* riserRanges) {
  OwnerArr<CurveLoop> loops;
  for (Nodes& nodes : nodeLoops) {
    startAtBottomRun(nodes);
    auto loop = makeOwner<CurveLoop>();
    Arr<ElementId> hosts;
    Arr<RiserRange> risers;
    std::vector<Unit> units;
    for (std::size_t k = 0; k < nodes.size(); ++k)
      units.push_back(makeUnit(nodes[k], nodes[(k + 1) % nodes.size()], flat));
    for (std::size_t k = 0; k < nodes.size(); ++k)
      if (const std::size_t next = (k + 1) % nodes.size(); nodes[k].m_compId != nodes[next].m_compId)
        for (const std::size_t run : {k, next})
          bridgeAlongRiser(units[k], units[next], nodes[run].m_compId, run == next);
    for (std::size_t k = 0; k < nodes.size(); ++k) {
      Unit& unit = units[k];
      if (!unit.curves || unit.curves->isEmpty()) {
        warn("no curves in unitLoop");
        continue;
      }
      for (Owner<GCurve>& curve : unit.curves->relinquishCurves()) {
        loop->append(std::move(curve));
        hosts.append(nodes[k].m_compId);
      }
      const int last = loop->numCurves() - 1;
      if (unit.numRiserCurves > 0) risers.append({last - unit.numRiserCurves + 1, last});
    }
    loop->updateOpenStatus();
    loops.append(std::move(loop));
    m_crvHostIdArrArr.append(std::move(hosts));
    if (riserRanges) riserRanges->append(std::move(risers));
  }
  return loops;
}

// -- Railing paths

// Copies of these curves, which stay with their hosts.
static void appendPath(const CurveLoop& loop, const Arr<ElementId>& hosts, const Arr<int>& indexes,
                       OwnerArr<CurveLoop>& paths, Arr<Arr<ElementId>>& hostsOfPaths) {
  auto path = makeOwner<CurveLoop>();
  Arr<ElementId> hostsOfPath;
  for (const int index : indexes) {
    const GCurve* curve = loop.getCurve(index);
    if (!curve) continue;
    path->appendCopy(*curve);
    hostsOfPath.append(hosts[static_cast<std::size_t>(index)]);
  }
  if (!path->isEmpty()) path->updateOpenStatus();
  paths.append(std::move(path));
  hostsOfPaths.append(std::move(hostsOfPath));
}

OwnerArr<CurveLoop> StairsBndryAccessor::getBoundaryForRailingPath() {
  Arr<Arr<RiserRange>> ranges;
  const OwnerArr<CurveLoop> loops = getBoundaryCurveLoops(false, &ranges);
  const auto refuse = [](const char* text) { return warnAnd(text, OwnerArr<CurveLoop>()); };
  if (loops.size() != ranges.size()) return refuse("failed to get stairs boundary curve loops");
  if (loops.size() != m_crvHostIdArrArr.size()) return refuse("invalid size");

  OwnerArr<CurveLoop> paths;
  Arr<Arr<ElementId>> hostsOfPaths;
  for (std::size_t i = 0; i < loops.size(); ++i) {
    const CurveLoop& loop = *loops[i];
    const Arr<ElementId>& hosts = m_crvHostIdArrArr[i];
    if (hosts.count() != loop.numCurves()) {
      warn("invalid size");
      continue;
    }
    if (loop.isEmpty()) continue;
    for (const Arr<int>& indexes : findCurvesBetweenRisers(loop.numCurves(), ranges[i]))
      appendPath(loop, hosts, indexes, paths, hostsOfPaths);
  }
  m_crvHostIdArrArr = std::move(hostsOfPaths);
  return paths;
}

OwnerArr<CurveLoop> StairsBndryAccessor::getNonOverlapingBoundaryForRailingPath() {
  m_crvHostIdArrArr.clear();
  const OwnerArr<CurveLoop> paths = getBoundaryForRailingPath();
  OwnerArr<CurveLoop> pieces;
  Arr<Arr<ElementId>> hostsOfPieces;
  for (std::size_t i = 0; i < paths.size(); ++i) {
    Arr<const GCurve*> curves;
    for (const Owner<GCurve>& curve : paths[i]->getCurveArray()) curves.append(curve.get());
    for (const Arr<int>& indexes : splitPathAtBranches(curves))
      appendPath(*paths[i], m_crvHostIdArrArr[i], indexes, pieces, hostsOfPieces);
  }
  m_crvHostIdArrArr = std::move(hostsOfPieces);
  return pieces;
}
