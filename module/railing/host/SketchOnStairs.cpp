#include "railing/host/SketchOnStairs.h"

#include <numbers>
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

// A railing has the heights of the run or landing that lies under its sketch, and goes on from there to what begins at
// the height to which it has come; beside the stairs it is level. One that follows a railing path of the stairs knows
// from that on which flight each curve lies, and a piece of one how high it lay.
//
// Of a drawn sketch several such walks may fit, where flights lie above each other: then the one counts that passes its
// host, of these the one that goes on past the most corners of the sketch, then the one that passes the host earliest
// along the sketch, and of equal ones the one that leads lowest. So neither a cut in a line nor the direction of the
// sketch moves it to another flight.
//
// It would be simpler to take the heights of the first component under each curve. But in plan the third flight lies
// over the first one, and beside a U-shaped stairs without a well both flights lie under each curve.

namespace {

constexpr double stepsToNextFlight = 4;  // it never lies so near above or below

bool isLevel(const HeightKnot& a, const HeightKnot& b) { return std::abs(a.height - b.height) < almostZero; }

// A run may end with a tread, before which the path bends at the last nosing.
HeightLine straightenBetweenLevelEnds(const HeightLine& line, double tolerance) {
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
  return &m_components.emplace(id, Component{element, TreadWalk(std::move(outlines), drawingTolerance)}).first->second;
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

HeightLine SketchOnStairs::findHeights(const Component& component, const GCurve& curve,
                                       const std::vector<TreadWalk::Stay>& stays, const Interval& range) const {
  HeightLine line;
  for (const TreadWalk::Stay& stay : stays)
    for (const int end : {0, 1}) {
      const double param = end ? stay.params.end : stay.params.start;
      line.push_back({param, getNosingHeight(component, stay.tread, stay.risers[end], curve.evaluate(param))});
    }
  line = straightenBetweenLevelEnds(line, nosingSlack * m_riserHeight);
  return simplifyHeightLine(cutHeightLine(line, range), almostZero);
}

// One from each place where the curve is on a tread, as far as it goes on from tread to tread.
std::vector<SketchOnStairs::Stretch> SketchOnStairs::findStretches(const Component& component, const GCurve& curve,
                                                                   const GCurve& whole, std::size_t index) const {
  using Stay = TreadWalk::Stay;
  const std::vector<Stay> stays = component.treads.findStays(whole);
  const double tolerance = TreadWalk::getParamTolerance(curve);
  const auto goesOn = [&](const Stay& a, const Stay& b) {
    return component.treads.connects(whole, a.params.end, a.tread, b.params.start, b.tread);
  };
  std::vector<Stretch> stretches;
  for (const Stay& first : stays) {
    if (std::ranges::any_of(stays, [&](const Stay& before) { return goesOn(before, first); })) continue;
    std::vector<Stay> chain = TreadWalk::follow(whole, stays, first.params.start, first.tread);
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
      if (last.risers[end] == 0 && !component.element->isLanding() &&
          std::abs((end ? last.params.end : last.params.start) - param) < tolerance)
        stretch.foot[end] = component.element->getMinHeight();
    }
  }
  return stretches;
}

bool SketchOnStairs::carries(ElementId id, const GCurve& curve) {
  const Component* component = getComponent(id);
  return component && !findStretches(*component, curve, curve, 0).empty();
}

// -- The walk

bool SketchOnStairs::Walk::isBetterThan(const Walk& other) const {
  const auto rank = [](const Walk& walk) { return std::tuple(walk.passesHost, walk.numSides, -walk.numRetraces); };
  if (rank(*this) != rank(other)) return rank(*this) > rank(other);
  if (curveAtHost != other.curveAtHost) return curveAtHost < other.curveAtHost;
  const bool isLonger = length > other.length + drawingTolerance, isShorter = other.length > length + drawingTolerance;
  if (first == other.first && (isLonger || isShorter)) return isLonger;
  if (std::abs(lowest - other.lowest) > vertexTolerance) return lowest < other.lowest;
  if (isLonger || isShorter) return isLonger;
  if (std::abs(steps - other.steps) > vertexTolerance) return steps < other.steps;
  return start < other.start - vertexTolerance;  // there and back
}

// In plan, of what lies beside the stairs between the two.
double SketchOnStairs::measureWayBeside(const Arr<const GCurve*>& curves, const Stretch& from, const Stretch& to) {
  const auto lengthOf = [](const GCurve& curve, double start, double end) {
    return start < end ? curve.exactLengthSlowlyComputed(start, end) : 0;
  };
  const double end = from.line.back().param, start = to.line.front().param;
  if (from.curve == to.curve) return lengthOf(*curves[to.curve], end, start);
  double way = lengthOf(*curves[from.curve], end, curves[from.curve]->getEndParam(1)) +
               lengthOf(*curves[to.curve], curves[to.curve]->getEndParam(0), start);
  for (std::size_t i = from.curve + 1; i < to.curve; ++i) way += curves[i]->approxLength();
  return way;
}

// It goes on at the height to which the walk has come, or over winders that are too narrow there for a stay. Where the
// sketch cuts the corner of a well the steps go on beside it, on the longer way along the sides.
bool SketchOnStairs::leadsTo(const Arr<const GCurve*>& curves, const Stretch& from, const Stretch& to) const {
  const GCurve& next = *curves[to.curve];
  const double tolerance = TreadWalk::getParamTolerance(next), start = to.line.front().param;
  if (from.curve > to.curve) return false;
  if (from.curve == to.curve) {
    const double end = from.line.back().param;
    if (start < from.line.front().param + tolerance || to.line.back().param < end + tolerance) return false;
  }
  // A joint may be drawn a hair before the riser or behind it, where the slope has left the height of the nosing.
  const double rise =
      std::abs(to.foot[0].value_or(to.line.front().height) - from.foot[1].value_or(from.line.back().height));
  const double stepsBeside = std::min(
      measureWayBeside(curves, from, to) * std::numbers::sqrt2 / m_stairs.getActualTreadDepth(), stepsToNextFlight);
  if (rise < (1 + nosingSlack + stepsBeside) * m_riserHeight) return true;
  const XYZ left = curves[from.curve]->evaluate(from.line.back().param);
  return from.component == to.component && coincideInPlan(left, next.evaluate(start)) &&
         to.component->treads.connects(next, start, from.treads[1], start, to.treads[0]);
}

// In the order of the sketch.
std::vector<SketchOnStairs::Stretch> SketchOnStairs::findAllStretches(const Arr<const GCurve*>& curves,
                                                                      const std::vector<HeightLine>& nearby) {
  OwnerArr<GCurve> sides;
  for (const Owner<CurveLoop>& path : m_stairs.getStairsRailingPaths())
    for (const Owner<GCurve>& curve : path->getCurveArray())
      if (as<GLine>(curve.get())) sides.append(projectCurveOnToPlane(*curve, Plane()));
  const OwnerArr<GCurve> wholes = prolongAlongSides(curves, pointersTo(sides));
  std::vector<Stretch> stretches;
  for (std::size_t i = 0; i < curves.size(); ++i)
    for (ElementId id : m_stairs.getStairsRunsAndLandings())
      if (const Component* component = getComponent(id))
        std::ranges::move(findStretches(*component, *curves[i], *wholes[i], i), std::back_inserter(stretches));
  // Where several flights pass the curve, the one counts that is nearest to the known heights.
  const auto isOnOtherFlight = [&](const Stretch& stretch) {
    const double middle = std::midpoint(stretch.line.front().param, stretch.line.back().param);
    const auto distanceOf = [&](const Stretch& each) {
      return std::abs(getHeightAt(each.line, middle) - getHeightAt(nearby[each.curve], middle));
    };
    return std::ranges::any_of(stretches, [&](const Stretch& other) {
      return other.curve == stretch.curve && other.line.front().param < middle && middle < other.line.back().param &&
             distanceOf(other) < distanceOf(stretch) - vertexTolerance;
    });
  };
  std::vector<Stretch> known;
  if (!nearby.empty()) {
    std::ranges::copy_if(stretches, std::back_inserter(known), std::not_fn(isOnOtherFlight));
    stretches = std::move(known);
  }
  std::ranges::stable_sort(stretches, {}, [](const Stretch& s) { return std::pair(s.curve, s.line.front().param); });
  return stretches;
}

// A joint in line is a corner where the outline of a landing has one of its own.
bool SketchOnStairs::isCornerBetween(const Arr<const GCurve*>& curves, const Stretch& from, const Stretch& to) {
  const auto isCorner = [](const Component& component, const XYZ& joint) {
    const auto* landing = as<StairsLanding>(component.element);
    return landing && std::ranges::any_of(landing->getTopFace()->getFirstLoop()->getCurveArray(),
                                          [&](const auto& edge) { return coincideInPlan(edge->getEnd(0), joint); });
  };
  for (std::size_t i = from.curve; i < to.curve; ++i) {
    const XYZ joint = curves[i]->getEnd(1);
    if (findDrawnSenseAtJoint(*curves[i], *curves[i + 1]) != 1 || isCorner(*from.component, joint) ||
        isCorner(*to.component, joint))
      return true;
  }
  return false;
}

std::vector<SketchOnStairs::Stretch> SketchOnStairs::findWalk(const Arr<const GCurve*>& curves, const Stand& stand) {
  const Component* host = getComponent(stand.host);
  std::vector<Stretch> stretches = findAllStretches(curves, stand.heightsNearby);
  std::vector<Walk> walks;  // the best to each stretch
  std::vector<bool> goesOn(stretches.size());
  const auto runsBack = [](const GCurve& a, const GCurve& b) {
    const double beside = b.closestPoint(a.evaluate(0.5, true), true).param;
    return vecDot(a.unitTangent(0.5, true), b.unitTangent(beside)) < 0;
  };
  const auto isRetrace = [&](int before, const Stretch& to) {
    for (int i = before; i >= 0 && !to.component->element->isLanding(); i = walks[i].before)
      if (const GCurve& known = *curves[stretches[i].curve], &curve = *curves[to.curve];
          stretches[i].component == to.component && lieOnOneDrawnCarrier(known, curve) && runsBack(known, curve))
        return true;
    return false;
  };
  for (const Stretch& to : stretches) {
    const HeightKnot &start = to.line.front(), &end = to.line.back();
    const Walk alone{.first = to.component,
                     .passesHost = !host || to.component == host,
                     .numSides = 1,
                     .curveAtHost = host ? to.curve : 0,
                     .start = start.height,
                     .lowest = std::min(start.height, end.height),
                     .length = end.param - start.param};
    std::optional<Walk> best;
    for (int i = 0; i < std::ssize(walks); ++i) {
      const Stretch& from = stretches[i];
      if (!leadsTo(curves, from, to)) continue;
      goesOn[i] = true;
      Walk walk = walks[i];
      walk.before = i;
      if (alone.passesHost && !walk.passesHost) {
        walk.passesHost = true;
        walk.curveAtHost = alone.curveAtHost;
      }
      walk.numSides += isCornerBetween(curves, from, to) && measureWayBeside(curves, from, to) < drawingTolerance;
      walk.numRetraces += isRetrace(i, to);
      walk.lowest = std::min(walk.lowest, alone.lowest);
      walk.length += alone.length;
      walk.steps += std::abs(start.height - from.line.back().height);
      if (!best || walk.isBetterThan(*best)) best = walk;
    }
    walks.push_back(best.value_or(alone));
  }

  const std::optional<double> lowest = findKnownHeight(stand);
  const auto isBetter = [&](const Walk& walk, const Walk& other) {
    const double nearer = lowest ? std::abs(other.lowest - *lowest) - std::abs(walk.lowest - *lowest) : 0;
    const bool isTold = walk.passesHost == other.passesHost && std::abs(nearer) > stepsToNextFlight / 2 * m_riserHeight;
    return isTold ? nearer > 0 : walk.isBetterThan(other);
  };
  int last = -1;
  for (int i = 0; i < std::ssize(walks); ++i)
    if (!goesOn[i] && (last < 0 || isBetter(walks[i], walks[last]))) last = i;
  std::vector<Stretch> way;
  for (; last >= 0; last = walks[last].before) way.push_back(std::move(stretches[last]));
  std::ranges::reverse(way);
  return way;
}

// -- Heights

// The first nosing of a run lies a riser above its bottom, and a curve may leave a run at its side. There it keeps its
// slope, down to the bottom of the run or up to its top, as far as it has room before the next component. On a landing
// it has room.
void SketchOnStairs::leadSlopesOut(std::span<Stretch> way, double curveEnd) {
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
    line.back() = {param, last.height + (param - last.param) * slope};
    if (ontoLanding) next->front().param = std::max(next->front().param, param);
  }
}

std::optional<double> SketchOnStairs::findKnownHeight(const Stand& stand) const {
  if (!stand.lastPlace) return {};
  return m_stairs.getStairsBottomElevation() + stand.lastPlace->risersBelow * m_riserHeight;
}

// Of a floor or landing at its host: the one on which the railing is known to lie, else the nearer end.
double SketchOnStairs::findLevelBeside(const Arr<const GCurve*>& curves, const Stand& stand) {
  const Component* host = getComponent(stand.host);
  const double bottom = host ? host->element->getMinHeight() : m_stairs.getStairsBottomElevation();
  const double top = host ? host->element->getTopElevation() : m_stairs.getStairsTopElevation();
  if (const auto known = findKnownHeight(stand)) {
    std::vector<double> levels{bottom, top};
    for (ElementId id : host ? ElementIdSet() : m_stairs.getStairsLandings())
      levels.push_back(m_stairs.getOther<StairsLanding>(id)->getMinHeight());
    return std::ranges::min(levels, {}, [&](double level) { return std::abs(level - *known); });
  }
  const Owner<CurveLoop> path = host && !host->element->isLanding() ? host->element->getStairsPath() : nullptr;
  if (!path || path->isEmpty()) return bottom;
  const auto distanceTo = [&](const XYZ& end) {
    double least = HUGE_VAL;
    for (const GCurve* curve : curves)
      least = std::min(least, curve->closestPoint(atHeight(end, curve->getEnd(0).z), false).distance);
    return least;
  };
  return distanceTo(path->last()->getEnd(1)) < distanceTo(path->first()->getEnd(0)) ? top : bottom;
}

PlaceOnStairs SketchOnStairs::findPlace(std::span<const Footing> curves) const {
  const Footing& lowest = std::ranges::min(
      curves, {}, [](const Footing& curve) { return std::pair(curve.components.empty(), curve.lowest); });
  return {(lowest.lowest - m_stairs.getStairsBottomElevation()) / m_riserHeight, lowest.components.empty()};
}

// What is highest now will be lowest.
PlaceOnStairs SketchOnStairs::findPlaceWhenFlipped(std::span<const Footing> curves, double elevation) const {
  PlaceOnStairs place = findPlace(curves);
  double highest = -HUGE_VAL;
  for (const Footing& curve : curves)
    for (const HeightKnot& knot : curve.heights)
      if (place.isBeside || !curve.components.empty()) highest = std::max(highest, knot.height);
  place.risersBelow = (2 * elevation - highest - m_stairs.getStairsBottomElevation()) / m_riserHeight;
  return place;
}

// A registered railing follows a railing path of the stairs, which has heights, but for its shortest curves.
SketchOnStairs::Stand SketchOnStairs::Stand::of(const BaseRailing& railing, const Arr<const GCurve*>& curves) {
  Stand stand{railing.getHostId(), railing.getPlaceOnStairs()};
  HostBoundary path;
  if (railing.isRegisteredRailing() && railing.getHostBdryCurves(path)) return stand;
  for (std::size_t i = path.curves.size(); i-- > 0 && stand.heightsNearby.size() < curves.size();) {
    const GCurve& curve = *curves[stand.heightsNearby.size()];
    if (vecLength2d(path.projectedCurves[i]->evaluate(0.5, true) - curve.evaluate(0.5, true)) < 3 * shortCurveTolerance)
      stand.heightsNearby.push_back(
          {{curve.getEndParam(0), path.curves[i]->getEnd(0).z}, {curve.getEndParam(1), path.curves[i]->getEnd(1).z}});
  }
  if (stand.heightsNearby.size() < curves.size()) stand.heightsNearby.clear();
  return stand;
}

// As a piece on the upper floor does that leads round the opening.
bool SketchOnStairs::isKnownToPassAbove(const std::vector<Stretch>& walk, const Stand& stand, double level) const {
  const std::optional<double> known = findKnownHeight(stand);
  if (!known || !stand.lastPlace->isBeside || walk.empty()) return false;
  double nearest = HUGE_VAL;
  for (const Stretch& stretch : walk)
    for (const HeightKnot& knot : stretch.line) nearest = std::min(nearest, std::abs(knot.height - *known));
  return nearest > std::abs(level - *known) + stepsToNextFlight * m_riserHeight;
}

std::vector<SketchOnStairs::Footing> SketchOnStairs::place(const Arr<const GCurve*>& curves, const Stand& stand) {
  std::vector<Stretch> walk = findWalk(curves, stand);
  const Component* host = getComponent(stand.host);
  double level = findLevelBeside(curves, stand);
  if ((host && std::ranges::find(walk, host, &Stretch::component) == walk.end()) ||
      isKnownToPassAbove(walk, stand, level))
    walk.clear();
  std::vector<Footing> footings(curves.size());
  for (std::size_t i = 0, first = 0; i < curves.size(); ++i) {
    auto& [heights, lowest, components] = footings[i];
    std::size_t behind = first;
    while (behind < walk.size() && walk[behind].curve == i) ++behind;
    const std::span<Stretch> way = std::span(walk).subspan(first, behind - first);
    lowest = level;
    for (int each = 0; const Stretch& stretch : way)
      lowest = std::min({each++ ? lowest : HUGE_VAL, stretch.line.front().height, stretch.line.back().height});
    for (const double end : {curves[i]->getEndParam(1), -curves[i]->getEndParam(0)}) {
      leadSlopesOut(way, end);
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
          footings[before].lowest = footings[before].heights.front().height =
              way.front().foot[0].value_or(heights.front().height);
      level = way.back().foot[1].value_or(heights.back().height);
    }
    first = behind;
  }
  return footings;
}
