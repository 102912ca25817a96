#include "railing/host/SketchOnStairs.h"

#include <ranges>

#include "Tarvek/Vectors.h"
#include "curves/CurveArrays.h"
#include "stairs/component/StairsComponentElevationData.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"

namespace {

// In riser heights: how far a rail may step from one component to the next.
constexpr double highestStep = 2;
// Railing paths go straight over the uneven treads of a winder, and so leave them by up to this much. Another flight
// lies farther away, or nearer to the path.
constexpr double mostFromGuide = 6;

double lengthOfLine(const HeightLine& line) { return line.back().param - line.front().param; }

// In the middle of the line; 0 where the guide does not reach.
double getDistanceFromGuide(const HeightLine& line, const HeightLine& guide) {
  const double middle = (line.front().param + line.back().param) / 2;
  const bool isGuided = !guide.empty() && guide.front().param < middle && middle < guide.back().param;
  return isGuided ? std::abs(getHeightAt(line, middle) - getHeightAt(guide, middle)) : 0;
}

// It climbs where the guide descends: another flight, however near.
bool runsAgainstGuide(const HeightLine& line, const HeightLine& guide) {
  if (guide.empty()) return false;
  const double rise = getHeightAt(guide, line.back().param) - getHeightAt(guide, line.front().param);
  return rise * (line.back().height - line.front().height) < -almostZero;
}

// A run may end with a tread, before which the path bends at the last nosing.
HeightLine straightenBetweenLevelEnds(const HeightLine& line, double tolerance) {
  const auto isLevel = [](const HeightKnot& a, const HeightKnot& b) {
    return std::abs(a.height - b.height) < almostZero;
  };
  const auto bend = std::ranges::adjacent_find(line, std::not_fn(isLevel));
  if (bend == line.end()) return {line.front(), line.back()};
  const auto lastBend = std::ranges::adjacent_find(line | std::views::reverse, std::not_fn(isLevel)).base();
  HeightLine straight = simplifyHeightLine({bend, lastBend}, tolerance);
  if (bend != line.begin()) straight.insert(straight.begin(), line.front());
  if (lastBend != line.end()) straight.push_back(line.back());
  return straight;
}

}  // namespace

SketchOnStairs::SketchOnStairs(const StairsElement& stairs)
    : m_stairs(stairs), m_riserHeight(stairs.getActualRiserHeight()) {}

void SketchOnStairs::follow(const CurveLoop& sketch, const Arr<const CurveLoop*>& railingPaths, ElementId host) {
  const std::vector<FollowedPath> ways = findPathsUnderSketch(sketch, railingPaths);
  const auto beginsOnHost = [&](const FollowedPath& way) {
    m_guides = way;
    const auto first =
        std::ranges::find_if(sketch.getCurveArray(), [&](const auto& curve) { return m_guides.contains(curve.get()); });
    return carries(host, **first);
  };
  if (ways.size() == 1 || std::ranges::none_of(ways, beginsOnHost)) m_guides = ways.empty() ? FollowedPath() : ways[0];
}

HeightLine SketchOnStairs::getGuide(const GCurve& curve) const {
  const auto guide = m_guides.find(&curve);
  return guide == m_guides.end() ? HeightLine() : guide->second.heights;
}

bool SketchOnStairs::carries(ElementId component, const GCurve& curve) {
  return findFirstStretch(getComponent(component), curve).has_value();
}

// A railing may end anywhere on a curve of its path, and has the heights there of one that goes on.
std::vector<HeightLine> SketchOnStairs::place(const Arr<const GCurve*>& curves, ElementId hostId,
                                              Arr<ElementId>* visited) {
  OwnerArr<GCurve> whole;
  for (const GCurve* curve : curves) {
    whole.append(copyOntoPath(*curve, m_guides));
    if (m_guides.contains(curve)) m_guides[whole.back().get()] = m_guides.at(curve);
  }
  const Component* host = getComponent(hostId);
  const Layout layout =
      host ? layOut(pointersTo(whole), *host) : Layout(curves.size(), {{}, m_stairs.getStairsBottomElevation()});
  std::vector<HeightLine> lines;
  for (std::size_t i = 0; i < curves.size(); ++i) {
    const auto& [way, level] = layout[i];
    const Interval range = curves[i]->getEndParams();
    lines.push_back(way.empty() ? HeightLine{{range.start, level}} : cutHeightLine(join(*whole[i], way), range));
    if (!visited) continue;
    if (way.empty()) visited->append(invalidElementId);
    const double tolerance = TreadWalk::getParamTolerance(*curves[i]);
    for (const Stretch& stretch : way)
      if (stretch.line.back().param > range.start + tolerance && stretch.line.front().param < range.end - tolerance)
        visited->append(stretch.component->element->getId());
  }
  for (const Owner<GCurve>& curve : whole) m_guides.erase(curve.get());
  return lines;
}

// From the first curve on the host or a component at the height of its ends. When that leaves a curve level that
// climbs a run, and another start does not, that one counts. But a curve on the floor may pass under a flight.
SketchOnStairs::Layout SketchOnStairs::layOut(const Arr<const GCurve*>& curves, const Component& host) {
  std::optional<Layout> found;
  const auto startOn = [&](const Arr<const Component*>& components, bool mustBeWhole) {
    for (std::size_t i = 0; i < curves.size(); ++i)
      for (const Component* component : components)
        if (const std::optional<Stretch> first = findFirstStretch(component, *curves[i])) {
          Layout layout = walkFrom(curves, i, *first);
          if (mustBeWhole && (missesRun(curves, layout) || leavesPath(curves, layout))) continue;
          found = std::move(layout);
          return true;
        }
    return false;
  };
  if (!startOn({&host}, false) && !startOn(getComponentsAtElevation(host.element->getMinHeight()), false) &&
      !startOn(getComponentsAtElevation(host.element->getTopElevation()), false))
    return Layout(curves.size(), {{}, m_stairs.getStairsBottomElevation()});
  if (missesRun(curves, *found)) startOn(getRuns(), true);
  return std::move(*found);
}

bool SketchOnStairs::missesRun(const Arr<const GCurve*>& curves, const Layout& layout) {
  for (std::size_t i = 0; i < curves.size(); ++i)
    for (const Component* run : layout[i].way.empty() ? getRuns() : Arr<const Component*>())
      if (const auto stretch = findFirstStretch(run, *curves[i]);
          stretch && std::abs(stretch->line.back().height - stretch->line.front().height) > almostZero)
        return true;
  return false;
}

bool SketchOnStairs::leavesPath(const Arr<const GCurve*>& curves, const Layout& layout) const {
  for (std::size_t i = 0; i < curves.size(); ++i)
    for (const Stretch& stretch : layout[i].way)
      if (runsAgainstGuide(stretch.line, getGuide(*curves[i]))) return true;
  return false;
}

SketchOnStairs::Layout SketchOnStairs::walkFrom(const Arr<const GCurve*>& curves, std::size_t start,
                                                const Stretch& first) {
  Layout layout(curves.size());
  Position behind = first.getPosition(0), ahead = first.getPosition(1);
  Stretches& way = layout[start].way;
  way = walkBackwards(*curves[start], first.line.front().param, behind);
  way.push_back(first);
  std::ranges::move(walkForwards(*curves[start], getGuide(*curves[start]), first.line.back().param, ahead),
                    std::back_inserter(way));

  // Beside the stairs a curve goes on at the height at which its neighbour ends.
  for (std::size_t i = start; i-- > 0;) {
    if (!layout[i + 1].way.empty()) behind.elevation = getHeightBeyond(*curves[i + 1], layout[i + 1].way, 0);
    layout[i].level = behind.elevation;
    layout[i].way = walkBackwards(*curves[i], curves[i]->getEndParam(1), behind);
  }
  for (std::size_t i = start + 1; i < curves.size(); ++i) {
    if (!layout[i - 1].way.empty()) ahead.elevation = getHeightBeyond(*curves[i - 1], layout[i - 1].way, 1);
    layout[i].level = ahead.elevation;
    layout[i].way = walkForwards(*curves[i], getGuide(*curves[i]), curves[i]->getEndParam(0), ahead);
  }
  return layout;
}

// Before the first riser line of a run lies what it rises from.
double SketchOnStairs::getHeightBeyond(const GCurve& curve, const Stretches& way, int end) {
  const Stretch& outer = end ? way.back() : way.front();
  if (outer.risers[end] == 0 && !outer.component->element->isLanding()) return outer.component->element->getMinHeight();
  const HeightLine line = join(curve, way);
  return (end ? line.back() : line.front()).height;
}

// -- Components

const SketchOnStairs::Component* SketchOnStairs::getComponent(ElementId id) {
  if (const auto known = m_components.find(id); known != m_components.end()) return &known->second;
  const auto* element = m_stairs.getOther<StairsRunAndLanding>(id);
  if (!element) return nullptr;
  std::vector<TreadOutline> outlines;
  if (const auto* landing = as<StairsLanding>(element)) {
    if (const Face* top = landing->getTopFace(); top && top->getFirstLoop())
      outlines.push_back({top->getFirstLoop()->copy(), {}});
  } else {
    StairsComponentElevationData(*element).computeTreadOutlines(outlines);
  }
  return &m_components.emplace(id, Component{element, TreadWalk(std::move(outlines))}).first->second;
}

Arr<const SketchOnStairs::Component*> SketchOnStairs::getComponentsAtElevation(double elevation) {
  const auto isNear = [&](double height) { return std::abs(height - elevation) < m_riserHeight + shortCurveTolerance; };
  Arr<const Component*> components;
  for (ElementId id : m_stairs.getStairsRunsAndLandings())
    if (const auto* element = m_stairs.getOther<StairsRunAndLanding>(id);
        element && (isNear(element->getMinHeight()) || isNear(element->getTopElevation())))
      components.append(getComponent(id));
  return components;
}

Arr<const SketchOnStairs::Component*> SketchOnStairs::getRuns() {
  Arr<const Component*> runs;
  for (ElementId id : m_stairs.getStairsRuns())
    if (const Component* run = getComponent(id)) runs.append(run);
  return runs;
}

// With itself. The search goes on through those that reach the point, as a landing does at the inner corner of a turn.
Arr<const SketchOnStairs::Component*> SketchOnStairs::getJoinedComponents(const Component& from, const XYZ& point) {
  Arr<const Component*> joined{&from};
  for (std::size_t i = 0; i < joined.size(); ++i) {
    if (i > 0 && joined[i]->treads.findTreadsAt(point).empty()) continue;
    for (const StairsLogicJoin& join : joined[i]->element->getLogicJoinInfo().getAllJoins())
      if (const Component* peer = getComponent(join.getPeerElementId()); peer && !std::ranges::count(joined, peer))
        joined.append(peer);
  }
  return joined;
}

// -- One curve on one component

double SketchOnStairs::getNosingHeight(const Component& component, int tread, int riser, const XYZ& point) const {
  const StairsRunAndLanding& element = *component.element;
  if (element.isLanding()) return element.getMinHeight();
  const auto heightOf = [&](int line) {
    return std::min(element.getHeightAtRiserNew(line), element.getTopElevation());
  };
  return riser >= 0 ? heightOf(riser)
                    : std::lerp(heightOf(tread), heightOf(tread + 1), component.treads.findProgress(tread, point));
}

// One from each place where the curve is on a tread, as far as it goes on from tread to tread.
SketchOnStairs::Stretches SketchOnStairs::findStretches(const Component& component, const GCurve& curve,
                                                        double from) const {
  const std::vector<TreadWalk::Stay> stays = component.treads.findStays(curve);
  const double tolerance = TreadWalk::getParamTolerance(curve);
  const auto goesOn = [&](const TreadWalk::Stay& a, const TreadWalk::Stay& b) {
    return a.params.end > from + tolerance &&
           component.treads.connects(curve, a.params.end, a.tread, b.params.start, b.tread);
  };
  Stretches stretches;
  for (const TreadWalk::Stay& start : stays) {
    if (start.params.end < from + tolerance ||
        std::ranges::any_of(stays, [&](const auto& a) { return goesOn(a, start); }))
      continue;
    std::vector<TreadWalk::Stay> chain =
        TreadWalk::follow(curve, stays, std::max(start.params.start, from), start.tread);
    if (const auto last = std::ranges::adjacent_find(chain, std::not_fn(goesOn)); last != chain.end())
      chain.erase(last + 1, chain.end());
    if (chain.empty()) continue;
    HeightLine line;
    for (const TreadWalk::Stay& stay : chain)
      for (const int end : {0, 1}) {
        const double param = end ? stay.params.end : stay.params.start;
        line.push_back({param, getNosingHeight(component, stay.tread, stay.risers[end], curve.evaluate(param))});
      }
    stretches.push_back({&component,
                         straightenBetweenLevelEnds(line, nosingSlack * m_riserHeight),
                         {chain.front().tread, chain.back().tread},
                         {chain.front().risers[0], chain.back().risers[1]}});
  }
  return stretches;
}

// The longest that agrees with the guide; of equal ones the nearest to it, then the lowest.
std::optional<SketchOnStairs::Stretch> SketchOnStairs::findFirstStretch(const Component* component,
                                                                        const GCurve& curve) {
  std::optional<Stretch> best;
  if (!component) return best;
  const HeightLine guide = getGuide(curve);
  const auto isBetter = [&](const Stretch& a, const Stretch& b) {
    const double lead = lengthOfLine(a.line) - lengthOfLine(b.line);
    return std::abs(lead) > TreadWalk::getParamTolerance(curve)
               ? lead > 0
               : getDistanceFromGuide(a.line, guide) < getDistanceFromGuide(b.line, guide) - almostZero;
  };
  for (Stretch& stretch : findStretches(*component, curve, curve.getEndParam(0)))
    if ((!best || isBetter(stretch, *best)) && agreesWithGuide(stretch, curve)) best = std::move(stretch);
  return best;
}

bool SketchOnStairs::agreesWithGuide(const Stretch& stretch, const GCurve& curve) {
  const HeightLine guide = getGuide(curve);
  if (runsAgainstGuide(stretch.line, guide)) return false;
  const double distance = getDistanceFromGuide(stretch.line, guide);
  if (distance < highestStep * m_riserHeight + shortCurveTolerance) return true;
  if (distance > mostFromGuide * m_riserHeight) return false;
  return std::ranges::none_of(m_stairs.getStairsRunsAndLandings(), [&](ElementId id) {
    const Component* other = getComponent(id);
    return other && std::ranges::any_of(findStretches(*other, curve, curve.getEndParam(0)), [&](const Stretch& rival) {
             return getDistanceFromGuide(rival.line, guide) < distance - almostZero;
           });
  });
}

// -- The walk

// Of those that the walk can step onto, the first along the curve, then the one on the flight of the guide, then the
// nearest in height.
std::optional<SketchOnStairs::Stretch> SketchOnStairs::findNextStretch(const GCurve& curve, const HeightLine& guide,
                                                                       double from, const Position& at) {
  const XYZ point = curve.evaluate(from);
  const double tolerance = TreadWalk::getParamTolerance(curve);
  const auto stepTo = [&](const Stretch& next) { return std::abs(next.line.front().height - at.elevation); };
  const auto canStepTo = [&](const Stretch& next) {
    return stepTo(next) < highestStep * m_riserHeight + shortCurveTolerance ||
           (next.component == at.component &&
            at.component->treads.connects(curve, from, at.tread, next.line.front().param, next.treads[0]));
  };
  const auto isBetter = [&](const Stretch& a, const Stretch& b) {
    const double lead = b.line.front().param - a.line.front().param;
    if (std::abs(lead) > tolerance) return lead > 0;
    if (const bool isAgainst = runsAgainstGuide(a.line, guide); isAgainst != runsAgainstGuide(b.line, guide))
      return !isAgainst;
    const double gain = getDistanceFromGuide(b.line, guide) - getDistanceFromGuide(a.line, guide);
    return std::abs(gain) > m_riserHeight / 2 ? gain > 0 : stepTo(a) < stepTo(b) - almostZero;
  };
  Arr<const Component*> candidates = at.component ? getJoinedComponents(*at.component, point) : Arr<const Component*>();
  for (const Component* level : getComponentsAtElevation(at.elevation))
    if (!std::ranges::count(candidates, level)) candidates.append(level);

  std::optional<Stretch> best;
  for (const Component* component : candidates)
    for (Stretch& next : findStretches(*component, curve, from))
      if (canStepTo(next) && (!best || isBetter(next, *best))) best = std::move(next);
  return best;
}

SketchOnStairs::Stretches SketchOnStairs::walkForwards(const GCurve& curve, const HeightLine& guide, double from,
                                                       Position& at) {
  Stretches stretches;
  while (from < curve.getEndParam(1) - TreadWalk::getParamTolerance(curve)) {
    std::optional<Stretch> next = findNextStretch(curve, guide, from, at);
    if (!next) break;
    from = next->line.back().param;
    at = next->getPosition(1);
    stretches.push_back(std::move(*next));
  }
  return stretches;
}

void SketchOnStairs::Stretch::flip() {
  flipHeightLine(line);
  std::ranges::reverse(treads);
  std::ranges::reverse(risers);
}

// They come in the order of the curve.
SketchOnStairs::Stretches SketchOnStairs::walkBackwards(const GCurve& curve, double from, Position& at) {
  Owner<GCurve> flipped = curve.copy();
  flipped->flip();
  HeightLine guide = getGuide(curve);
  flipHeightLine(guide);
  Stretches stretches = walkForwards(*flipped, guide, -from, at);
  flipAll(stretches);
  return stretches;
}

void SketchOnStairs::flipAll(Stretches& stretches) {
  std::ranges::reverse(stretches);
  for (Stretch& stretch : stretches) stretch.flip();
}

// The first nosing of a run lies a riser above its bottom. A curve that goes on beyond it keeps its slope down to
// there, as far as it has room before the next run.
void SketchOnStairs::leadSlopesOut(double curveEnd, Stretches& stretches) {
  for (std::size_t i = 0; i < stretches.size(); ++i) {
    HeightLine& line = stretches[i].line;
    const HeightKnot before = line[line.size() - 2], last = line.back();
    if (stretches[i].risers[1] != 0 || last.height > before.height - almostZero || last.param == before.param) continue;
    const double slope = (last.height - before.height) / (last.param - before.param);
    HeightLine* next = i + 1 < stretches.size() ? &stretches[i + 1].line : nullptr;
    const bool ontoLanding = next && stretches[i + 1].component->element->isLanding();
    const double room = !next ? curveEnd : (ontoLanding ? next->back() : next->front()).param;
    const double param =
        std::min(room, last.param + (stretches[i].component->element->getMinHeight() - last.height) / slope);
    line.back() = {param, last.height + (param - last.param) * slope};
    if (ontoLanding) next->front().param = std::max(next->front().param, param);
  }
}

HeightLine SketchOnStairs::join(const GCurve& curve, Stretches stretches) {
  for (const double end : {curve.getEndParam(1), -curve.getEndParam(0)}) {
    leadSlopesOut(end, stretches);
    flipAll(stretches);
  }
  HeightLine line;
  for (const Stretch& stretch : stretches) line.insert(line.end(), stretch.line.begin(), stretch.line.end());
  return line;
}
