#include "railing/host/SketchOnStairs.h"

#include <ranges>

#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Vectors.h"
#include "curves/CurveArrays.h"
#include "curves/DrawnCurves.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/SketchOnSides.h"
#include "stairs/component/StairsComponentElevationData.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

// A railing has the heights of the run or landing under its sketch, and goes on from there to what begins at the height
// to which it has come; beside the stairs it is level. A curve that was drawn on a run or landing also stays at that
// within a foot beside it. Several such walks may fit. For a new railing of the whole stairs the one counts that goes
// round most corners of the sketch, and then the lowest flight. Any other one takes the walk nearest to the heights at
// which it was drawn, or else to its host, but what stands on a floor stays there while other storeys pass over it. Of
// equal walks that counts with most of the sketch on it or close beside, without coming back down a flight that it
// climbed, and then the lowest. When a sketch changes, its heights are found on the storey on which it was, without
// looking beside flights.

namespace {

constexpr double graze = 0.1;      // of the longest way: what carries less of a sketch only touches it
constexpr double storeyApart = 3;  // feet at least, from a flight to what passes over it

constexpr Interval nowhere{HUGE_VAL, -HUGE_VAL};

Interval span(const Interval& a, const Interval& b) { return {std::min(a.start, b.start), std::max(a.end, b.end)}; }

bool isLevel(const HeightKnot& a, const HeightKnot& b) { return std::abs(a.height - b.height) < almostZero; }

bool turnsAt(const Arr<const GCurve*>& curves, std::size_t joint) {
  return joint > 0 && joint < curves.size() && findDrawnSenseAtJoint(*curves[joint - 1], *curves[joint]) != 1;
}

// A run may end with a tread, before which the path bends at the last nosing.
HeightLine straightenBetweenLevelEnds(const HeightLine& line, double tolerance) {
  const auto bend = std::ranges::adjacent_find(line, std::not_fn(isLevel));
  if (bend == line.end()) return {line.front(), line.back()};
  const auto lastBend = std::ranges::adjacent_find(line | std::views::reverse, std::not_fn(isLevel)).base();
  HeightLine straight = simplifyHeightLine({bend, lastBend}, tolerance);
  straight.insert(straight.begin(), line.front());
  straight.push_back(line.back());
  return straight;
}

}  // namespace

SketchOnStairs::SketchOnStairs(const StairsElement& stairs)
    : m_stairs(stairs), m_riserHeight(stairs.getActualRiserHeight()) {}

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

// -- One curve on one component

HeightLine SketchOnStairs::findHeights(const Component& component, const GCurve& curve,
                                       const std::vector<TreadWalk::Stay>& stays, const Interval& range) const {
  const StairsRunAndLanding& element = *component.element;
  const auto heightOf = [&](int i) { return std::min(element.getHeightAtRiserNew(i), element.getTopElevation()); };
  HeightLine line;
  for (const TreadWalk::Stay& stay : stays) {
    std::array<double, 2> heights{element.getMinHeight(), element.getMinHeight()};
    if (!element.isLanding()) {
      const auto progress = component.treads.findProgress(curve, stay);
      for (const int end : {0, 1})
        heights[end] = std::lerp(heightOf(stay.tread), heightOf(stay.tread + 1), progress[end]);
    }
    line.push_back({stay.params.start, heights[0]});
    line.push_back({stay.params.end, heights[1]});
  }
  line = straightenBetweenLevelEnds(line, nosingSlack * m_riserHeight);
  return simplifyHeightLine(cutHeightLine(line, range), almostZero);
}

// The treads with which a run begins or ends may run to a point of its side. A curve that ends there climbs past all
// their risers within the length. Answers whether it comes to the first riser.
bool SketchOnStairs::Stretch::climbInPoint(int end, const GCurve& curve, double length) {
  const HeightKnot last = end ? line.back() : line.front(), before = end ? line[line.size() - 2] : line[1];
  if (isLevel(before, last)) return false;  // along a riser
  const bool isUpper = last.height > before.height;
  const StairsRunAndLanding& run = *component->element;
  const int tread = component->treads.findLastTreadTo(curve.evaluate(last.param), treads[end], isUpper ? 1 : -1);
  const double height = std::min(run.getHeightAtRiserNew(tread + isUpper), run.getTopElevation());
  const bool endsRun = isUpper ? height > run.getTopElevation() - almostZero : tread == 0;
  if (tread == treads[end] || !endsRun) return false;
  Interval rest{line.front().param, line.back().param};
  const double way = std::min(TreadWalk::getParamTolerance(curve, length), rest.length());
  end ? rest.end -= way : rest.start += way;
  line = simplifyHeightLine(cutHeightLine(line, rest), almostZero);
  line.insert(end ? line.end() : line.begin(), {last.param, height});
  return !isUpper;
}

// One from each place where the curve is on a tread, as far as it goes on from tread to tread.
std::vector<SketchOnStairs::Stretch> SketchOnStairs::findStretches(const Component& component,
                                                                   const Arr<const GCurve*>& curves,
                                                                   const GCurve& whole, std::size_t index) const {
  using Stay = TreadWalk::Stay;
  const GCurve& curve = *curves[index];
  const std::vector<Stay> stays = component.treads.findStays(whole);
  const double tolerance = TreadWalk::getParamTolerance(curve);
  const auto goesOn = [&](const Stay& a, const Stay& b) {
    return component.treads.connects(whole, a.params.end, a.tread, b.params.start, b.tread);
  };
  std::vector<Stretch> stretches;
  for (const Stay& first : stays) {
    if (std::ranges::any_of(stays, [&](const Stay& before) { return goesOn(before, first); })) continue;
    std::vector<Stay> chain = TreadWalk::follow(whole, stays, first.params.start, {first.tread});
    if (const auto last = std::ranges::adjacent_find(chain, std::not_fn(goesOn)); last != chain.end())
      chain.erase(last + 1, chain.end());
    const Interval on{std::max(chain.front().params.start, curve.getEndParam(0)),
                      std::min(chain.back().params.end, curve.getEndParam(1))};
    if (on.length() < tolerance) continue;
    Stretch& stretch = stretches.emplace_back(index, &component, findHeights(component, whole, chain, on));
    for (const int end : {0, 1}) {
      const double param = end ? on.end : on.start, inside = param + (end ? -tolerance : tolerance) / 2;
      const Stay& last = *std::ranges::find_if(chain, [&](const Stay& stay) { return stay.params.end >= inside; });
      stretch.treads[end] = last.tread;
      if (std::abs((end ? last.params.end : last.params.start) - param) >= tolerance) continue;
      // In a corner the rails join two heights. Elsewhere the path itself climbs, on a piece that is more than a hair.
      const bool isInCorner = std::abs(param - curve.getEndParam(end)) < tolerance && turnsAt(curves, index + end);
      if (last.risers[end] == 0 || stretch.climbInPoint(end, whole, isInCorner ? almostZero : 2 * drawingTolerance))
        stretch.foot[end] = component.element->getMinHeight();
    }
  }
  return stretches;
}

bool SketchOnStairs::carries(ElementId id, const GCurve& curve) {
  const Component* component = getComponent(id);
  return component && !findStretches(*component, {&curve}, curve, 0).empty();
}

// -- The walk

// The floor or landing towards which the stretch goes on beyond its end.
double SketchOnStairs::Stretch::getLevelBeyond(int end) const {
  const double bottom = component->element->getMinHeight(), top = component->element->getTopElevation();
  return getHeight(end) - bottom < top - getHeight(end) ? bottom : top;
}

Interval SketchOnStairs::Stretch::getRange() const {
  const auto [low, high] = std::minmax({getHeight(0), getHeight(1)});
  return {low, high};
}

bool SketchOnStairs::touch(const Arr<const GCurve*>& curves, const Stretch& from, const Stretch& to) {
  return coincideInPlan(curves[from.curve]->evaluate(from.line.back().param),
                        curves[to.curve]->evaluate(to.line.front().param));
}

// It goes on at the height to which the walk has come, or over winders that are too narrow there for a stay. Where the
// sketch cuts the corner of a well, it leaves the one flight on the way and goes on beyond the landing there.
bool SketchOnStairs::leadsTo(const Arr<const GCurve*>& curves, const Stretch& from, const Stretch& to) const {
  const GCurve& next = *curves[to.curve];
  const double tolerance = TreadWalk::getParamTolerance(next), start = to.line.front().param;
  if (from.curve > to.curve || (from.curve == to.curve && (start < from.line.front().param + tolerance ||
                                                           to.line.back().param < from.line.back().param + tolerance)))
    return false;
  // A joint may be drawn a hair before the riser or behind it, where the slope has left the height of the nosing.
  if (isOneStep(to.getHeight(0), from.getHeight(1))) return true;
  const bool touches = touch(curves, from, to);
  if (from.component != to.component)
    return (!touches || from.aside > 0 || to.aside > 0) && !from.goesOn[1] && !to.goesOn[0] &&
           doublesAlmostEqual(to.getLevelBeyond(0), from.getLevelBeyond(1));
  return touches && to.component->treads.connects(next, start, from.treads[1], start, to.treads[0]);
}

// In the order of the sketch.
std::vector<SketchOnStairs::Stretch> SketchOnStairs::findAllStretches(const Arr<const GCurve*>& curves,
                                                                      const Stand& stand) {
  OwnerArr<GCurve> sides;
  for (const Owner<CurveLoop>& path : m_stairs.getStairsRailingPaths())
    for (const Owner<GCurve>& curve : path->getCurveArray()) sides.append(projectCurveOnToPlane(*curve, Plane()));
  const OwnerArr<GCurve> wholes = prolongAlongSides(curves, pointersTo(sides));
  std::vector<Stretch> stretches;
  for (std::size_t i = 0; i < curves.size(); ++i) {
    const Interval drawn = stand.heights ? stand.getHeightsOf(i, curves.size()) : Interval();
    const auto add = [&](const GCurve& whole, double aside) {
      for (ElementId id : m_stairs.getStairsRunsAndLandings())
        if (const Component* component = getComponent(id))
          for (Stretch& stretch : findStretches(*component, curves, whole, i)) {
            // Beside a landing at its height, or a run with more than half of whose heights it was drawn.
            const Interval own = stretch.getRange();
            const double least =
                component->element->isLanding() ? -drawingTolerance : own.length() / 2 + drawingTolerance;
            if (aside > 0 && !intersectTwoIntervals(own, drawn, least)) continue;
            stretch.aside = aside;
            stretches.push_back(std::move(stretch));
          }
    };
    add(*wholes[i], 0);
    if (stand.heightsAre != Stand::OfRailing) continue;
    const Owner<GCurve> inPlan = projectCurveOnToPlane(*curves[i], Plane());
    for (const Owner<GCurve>& side : sides) {
      const bool isAside = inPlan && !lieOnOneDrawnCarrier(*inPlan, *side);
      const Owner<GCurve> onSide = isAside ? putOnSide(*curves[i], *side, besideFlight) : nullptr;
      if (!onSide) continue;
      const double aside = vecDist(curves[i]->evaluate(0.5, true), onSide->evaluate(0.5, true));
      Arr<const GCurve*> moved = curves;
      moved[i] = onSide.get();
      add(*prolongAlongSides(moved, pointersTo(sides))[i], aside);
    }
  }
  std::ranges::stable_sort(stretches, {}, [](const Stretch& s) { return std::pair(s.curve, s.line.front().param); });
  for (Stretch& from : stretches)
    for (Stretch& to : stretches)
      if (from.component == to.component && from.curve + 1 == to.curve &&
          isOneStep(from.line.back().height, to.line.front().height) && touch(curves, from, to))
        from.goesOn[1] = to.goesOn[0] = true;
  return stretches;
}

// A joint in line is a corner where the outline of a landing has one of its own.
bool SketchOnStairs::isCornerBetween(const Arr<const GCurve*>& curves, const Stretch& from, const Stretch& to) {
  const GCurve &before = *curves[from.curve], &after = *curves[to.curve];
  const XYZ joint = after.getEnd(0);
  const auto isCorner = [&](const Component& component) {
    const auto* landing = as<StairsLanding>(component.element);
    return landing && std::ranges::any_of(landing->getTopFace()->getFirstLoop()->getCurveArray(),
                                          [&](const auto& edge) { return coincideInPlan(edge->getEnd(0), joint); });
  };
  return from.curve + 1 == to.curve && coincideInPlan(before.evaluate(from.line.back().param), joint) &&
         coincideInPlan(after.evaluate(to.line.front().param), joint) &&
         (findDrawnSenseAtJoint(before, after) != 1 || isCorner(*from.component) || isCorner(*to.component));
}

std::vector<SketchOnStairs::Stretch> SketchOnStairs::findWalk(const Arr<const GCurve*>& curves, const Stand& stand) {
  std::vector<Stretch> stretches = findAllStretches(curves, stand);
  std::vector<Walk> walks;  // the best to each stretch from each component where one begins
  const auto comesBack = [&](int before, const Stretch& to) {
    for (int i = before; i >= 0 && !to.component->element->isLanding(); i = walks[i].before) {
      const Stretch& from = stretches[walks[i].last];
      if (from.component != to.component) continue;
      const bool turnsBack =
          from.curve + 1 == to.curve && findDrawnSenseAtJoint(*curves[from.curve], *curves[to.curve]) < 0;
      if (turnsBack || intersectTwoIntervals(from.getRange(), to.getRange(), drawingTolerance)) return true;
    }
    return false;
  };
  const double foot = stand.heights ? stand.heights->start : m_stairs.getStairsBottomElevation();
  const auto isBetter = [&](const Walk& walk, const Walk& other) {
    // A new one goes past as many of its corners as it can, and lies on the lowest flights that fit; on one that winds
    // above itself in the longest way.
    const bool areApart = !stand.heights && walk.first != other.first;
    const auto rank = [&](const Walk& each) {
      return std::array{areApart ? 1. * each.numSides : 0,
                        areApart ? -each.heights.start : -findDistance(stand, each.heights),
                        each.length,
                        -std::abs(each.heights.start - foot),
                        -each.start,
                        1. * each.numOnLandings};
    };
    const auto own = rank(walk), others = rank(other);
    const auto [a, b] =
        std::ranges::mismatch(own, others, [](double x, double y) { return std::abs(x - y) < drawingTolerance; });
    return a != own.end() && *a > *b;
  };
  for (std::size_t last = 0; last < stretches.size(); ++last) {
    const Stretch& to = stretches[last];
    const HeightKnot &start = to.line.front(), &end = to.line.back();
    const Walk alone{.last = last,
                     .first = to.component,
                     .start = start.height,
                     .heights = {std::min(start.height, end.height), std::max(start.height, end.height)},
                     .length = (end.param - start.param) * (1 - to.aside / besideFlight),
                     .numOnLandings = to.component->element->isLanding()};
    const std::ptrdiff_t numKnown = std::ssize(walks);
    for (int i = 0; i < numKnown; ++i) {
      if (!leadsTo(curves, stretches[walks[i].last], to)) continue;
      walks[i].goesOn = true;
      Walk walk = walks[i];
      walk.before = i;
      walk.last = last;
      walk.goesOn = false;
      walk.heights = span(walk.heights, alone.heights);
      walk.numSides += isCornerBetween(curves, stretches[walks[i].last], to);
      if (!comesBack(i, to)) walk.length += alone.length;
      walk.numOnLandings += alone.numOnLandings;
      const auto rival = std::find_if(walks.begin() + numKnown, walks.end(),
                                      [&](const Walk& other) { return other.first == walk.first; });
      if (rival == walks.end())
        walks.push_back(walk);
      else if (isBetter(walk, *rival))
        *rival = walk;
    }
    if (std::ssize(walks) == numKnown) walks.push_back(alone);
  }
  double least = 0;
  if (stand.heightsAre == Stand::OfFormerSketch || !stand.heights)
    for (const Walk& walk : walks) least = std::max(least, graze * walk.length);
  int best = -1;
  for (int i = 0; i < std::ssize(walks); ++i)
    if (!walks[i].goesOn && walks[i].length >= least && (best < 0 || isBetter(walks[i], walks[best]))) best = i;
  // Other storeys pass over it while it stands on a floor, or near the end of a flight at its heights.
  if (best >= 0 && stand.heightsAre == Stand::OfRailing && findDistance(stand, walks[best].heights) > storeyApart &&
      (areOnFloor(*stand.heights) || findLevelBeside(curves, stand).distance < besideFlight))
    best = -1;
  std::vector<Stretch> way;
  for (; best >= 0; best = walks[best].before) way.push_back(std::move(stretches[walks[best].last]));
  std::ranges::reverse(way);
  return way;
}

// -- Heights

// The first nosing of a run lies a riser above its bottom, and a curve may leave a run at its side. There it keeps its
// slope, down to the bottom of the run or up to its top, as far as it has room before the next component. On a landing
// it has room. Where it is hardly above the landing at a corner, a rail has no room for a transition round that, and
// climbs at the first riser instead.
void SketchOnStairs::leadSlopesOut(std::span<Stretch> way, double curveEnd, bool turnsThere) const {
  for (std::size_t i = 0; i < way.size(); ++i) {
    HeightLine& line = way[i].line;
    const HeightKnot before = line[line.size() - 2], last = line.back();
    if (isLevel(before, last)) continue;
    const double slope = (last.height - before.height) / (last.param - before.param);
    const auto& element = *way[i].component->element;
    const double level = slope > 0 ? element.getTopElevation() : element.getMinHeight();
    HeightLine* next = i + 1 < way.size() ? &way[i + 1].line : nullptr;
    const bool ontoLanding = next && way[i + 1].component->element->isLanding();
    const double room = !next ? curveEnd : (ontoLanding ? next->back() : next->front()).param;
    const double param = std::min(room, last.param + (level - last.height) / slope);
    if (param <= last.param) continue;
    const double height = last.height + (param - last.param) * slope, above = height - level;
    const bool endsAtCorner = turnsThere && ontoLanding && i + 2 == way.size();
    if (endsAtCorner && above > drawingTolerance && above < m_riserHeight / 2) continue;
    line.back() = {param, std::abs(above) < drawingTolerance ? level : height};
    if (ontoLanding) next->front().param = std::max(next->front().param, param);
  }
}

// -- Where it belongs

// For a railing it is not enough to touch its heights at a landing.
double SketchOnStairs::findDistance(const Stand& stand, const Interval& heights) const {
  if (!stand.heights) return 0;
  const auto [lowest, highest] = *stand.heights;
  const double inside = stand.heightsAre == Stand::OfHost ? 0 : std::min(m_riserHeight, stand.heights->length() / 2);
  return std::max({0., heights.start - highest + inside, lowest + inside - heights.end});
}

bool SketchOnStairs::areOnFloor(const Interval& heights) const {
  Interval flights = nowhere;
  for (const ElementId id : m_stairs.getStairsRuns())
    if (const auto* run = m_stairs.getOther<StairsRun>(id))
      flights = span(flights, {run->getMinHeight(), run->getTopElevation()});
  return heights.end < flights.start + m_riserHeight / 2 || heights.start > flights.end - m_riserHeight / 2;
}

// Of the floors and landings at the ends of flights the one at its heights, or nearest to them; of two, the one whose
// flight ends nearer to its sketch.
SketchOnStairs::Level SketchOnStairs::findLevelBeside(const Arr<const GCurve*>& curves, const Stand& stand) const {
  std::vector<Level> levels;
  for (ElementId id : stand.heights ? m_stairs.getStairsRuns() : ElementIdSet()) {
    const auto* run = m_stairs.getOther<StairsRun>(id);
    const Owner<CurveLoop> path = run ? run->getStairsPath() : nullptr;
    if (!path || path->isEmpty()) continue;
    for (const int end : {0, 1}) {
      const XYZ place = end ? path->last()->getEnd(1) : path->first()->getEnd(0);
      const auto distanceTo = [&](const GCurve* curve) {
        return curve->closestPoint(atHeight(place, curve->getEnd(0).z), false).distance;
      };
      levels.push_back({end ? run->getTopElevation() : run->getMinHeight(),
                        std::ranges::min(curves | std::views::transform(distanceTo)) - run->getActualRunWidth() / 2});
    }
  }
  if (levels.empty()) return {m_stairs.getStairsBottomElevation()};
  const auto fromStand = [&](const Level& level) { return findDistance(stand, {level.height, level.height}); };
  const double reach = std::ranges::min(levels | std::views::transform(fromStand)) + drawingTolerance;
  std::erase_if(levels, [&](const Level& level) { return fromStand(level) > reach + std::max(m_riserHeight, 0.); });
  const auto isNearer = [](const Level& a, const Level& b) { return a.distance < b.distance - drawingTolerance; };
  return std::ranges::min(levels, isNearer);
}

std::vector<Interval> SketchOnStairs::findRanges(std::span<const Footing> footings) {
  std::vector<Interval> ranges;
  for (const Footing& footing : footings) {
    const auto [lowest, highest] = std::ranges::minmax(footing.heights, {}, &HeightKnot::height);
    ranges.push_back({lowest.height, highest.height});
  }
  return ranges;
}

// Where a flight has left a curve beside it, the curve keeps the heights of that, also when it is dragged a little.
std::vector<Interval> SketchOnStairs::findHeightsOf(const BaseRailing& railing, const Arr<const GCurve*>& curves) {
  Stand stand = Stand::of(railing);
  const bool isDrawnAnew = !railing.getHeightsOnStairs().empty();
  if (isDrawnAnew) stand.heightsAre = Stand::OfFormerSketch;
  const std::vector<Footing> footings = place(curves, stand);
  std::vector<Interval> heights = findRanges(footings);
  for (std::size_t i = 0; i < heights.size() && isDrawnAnew; ++i) {
    const Interval former = stand.getHeightsOf(i, curves.size());
    if (footings[i].components.empty())
      heights[i] = former;
    else if (stand.ofCurves.size() == curves.size() &&
             intersectTwoIntervals(former, heights[i], -(1 + nosingSlack) * m_riserHeight))
      heights[i] = span(former, heights[i]);
  }
  return heights;
}

// The first step from a landing lies a riser above it.
SketchOnStairs::Stand SketchOnStairs::Stand::of(const Element& host) {
  const auto* component = as<StairsRunAndLanding>(&host);
  if (!component) return {};
  const double middle = std::midpoint(component->getMinHeight(), component->getTopElevation());
  return {Interval{middle, middle + (component->isLanding() ? component->getStairs()->getActualRiserHeight() : 0)}};
}

// One whose run was lifted goes along.
SketchOnStairs::Stand SketchOnStairs::Stand::of(const BaseRailing& railing) {
  const StairsElement& stairs = *railing.getHostingStairsElement();
  if (const auto& paths = stairs.getStairsRailingPaths(); paths.isValidIndex(railing.getRegisteredLocation())) {
    Interval all = nowhere;
    for (const Owner<GCurve>& edge : paths[railing.getRegisteredLocation()]->getCurveArray())
      for (const XYZ& end : edge->getEnds()) all = span(all, {end.z, end.z});
    return {all, OfRailing};
  }
  const std::vector<Interval> known = railing.getHeightsOnStairs();
  const Interval all = std::accumulate(known.begin(), known.end(), nowhere, span);
  const auto* run = as<StairsRun>(railing.getHost());
  if (known.empty() ||
      (run && !intersectTwoIntervals({run->getMinHeight(), run->getTopElevation()}, all, -drawingTolerance)))
    return of(*railing.getHost());
  return {all, OfRailing, known};
}

std::vector<SketchOnStairs::Footing> SketchOnStairs::place(const Arr<const GCurve*>& curves, const Stand& stand) {
  std::vector<Stretch> walk = findWalk(curves, stand);
  double level = findLevelBeside(curves, stand).height;
  std::vector<Footing> footings(curves.size());
  for (std::size_t i = 0, first = 0; i < curves.size(); ++i) {
    auto& [heights, components] = footings[i];
    std::size_t behind = first;
    while (behind < walk.size() && walk[behind].curve == i) ++behind;
    const std::span<Stretch> way = std::span(walk).subspan(first, behind - first);
    for (const int end : {1, 0}) {
      leadSlopesOut(way, (end ? 1 : -1) * curves[i]->getEndParam(end), turnsAt(curves, i + end));
      std::ranges::reverse(way);
      for (Stretch& stretch : way) flipHeightLine(stretch.line);
    }
    for (const Stretch& stretch : way) {
      std::ranges::copy(stretch.line, std::back_inserter(heights));
      components.append(stretch.component->element->getId());
    }
    if (way.empty()) {
      heights = {{curves[i]->getEndParam(0), level}};
    } else {
      // Beside the stairs a curve goes on at the height at which its neighbour ends.
      if (first == 0)
        for (std::size_t before = 0; before < i; ++before)
          footings[before].heights.front().height = way.front().foot[0].value_or(heights.front().height);
      level = way.back().foot[1].value_or(heights.back().height);
    }
    first = behind;
  }
  return footings;
}
