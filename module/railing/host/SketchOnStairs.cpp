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
// to which it has come; beside the stairs it is level. Where flights lie above or beside each other several such walks
// fit: then the one counts that passes the host and has most of the curves where they last lay, else the nearest to
// that. Of a new sketch that is not known; when it does not pass its host it lies near the height of that. It goes on
// past as many of its corners as it can, and lies on the lowest flights that fit. One that leaves its flights stays
// beside them, rather than go to another storey, until it is well away and lies on that with half of its length. Along
// the side of its flight it goes on climbing, as on a stringer or when the flight gets narrower.

namespace {

constexpr double storeyApart = 3;  // feet at least, from a flight to what passes over its neighbours

bool isLevel(const HeightKnot& a, const HeightKnot& b) { return std::abs(a.height - b.height) < almostZero; }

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
      if (last.risers[end] == 0 && std::abs((end ? last.params.end : last.params.start) - param) < tolerance)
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

// The floor or landing towards which the stretch goes on beyond its end.
double SketchOnStairs::Stretch::getLevelBeyond(int end) const {
  const double bottom = component->element->getMinHeight(), top = component->element->getTopElevation();
  return getHeight(end) - bottom < top - getHeight(end) ? bottom : top;
}

bool SketchOnStairs::Walk::isBetterThan(const Walk& other) const {
  if (std::abs(atHome - other.atHome) > drawingTolerance) return atHome > other.atHome;
  constexpr double graze = 0.1;  // of the length for which the other one lies on the host
  if (std::min(onHost, other.onHost) < graze * std::max(onHost, other.onHost)) return onHost > other.onHost;
  const auto rank = [&](const Walk& walk) {
    const double low = first == other.first ? 0 : walk.lowest;
    return std::array{
        1. * walk.numSides,      -1. * walk.numRetraces, -low, walk.length, -walk.getMiddle(), -walk.start,
        -1. * walk.numStretches, 1. * walk.numOnLandings};
  };
  const auto own = rank(*this), others = rank(other);
  const auto [a, b] =
      std::ranges::mismatch(own, others, [](double x, double y) { return std::abs(x - y) < drawingTolerance; });
  return a != own.end() && *a > *b;
}

bool SketchOnStairs::touch(const Arr<const GCurve*>& curves, const Stretch& from, const Stretch& to) {
  return coincideInPlan(curves[from.curve]->evaluate(from.line.back().param),
                        curves[to.curve]->evaluate(to.line.front().param));
}

// The steps at the corner of their flight lie between them.
bool SketchOnStairs::runBesideCorner(const Arr<const GCurve*>& curves, const Stretch& from, const Stretch& to) {
  return from.aside && to.aside && from.component == to.component && touch(curves, from, to);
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
    return !touches && !from.goesOn[1] && !to.goesOn[0] &&
           doublesAlmostEqual(to.getLevelBeyond(0), from.getLevelBeyond(1));
  return touches && (runBesideCorner(curves, from, to) ||
                     to.component->treads.connects(next, start, from.treads[1], start, to.treads[0]));
}

// In the order of the sketch.
std::vector<SketchOnStairs::Stretch> SketchOnStairs::findAllStretches(const Arr<const GCurve*>& curves,
                                                                      const Stand& stand) {
  OwnerArr<GCurve> sides;
  for (const Owner<CurveLoop>& path : m_stairs.getStairsRailingPaths())
    for (const Owner<GCurve>& curve : path->getCurveArray()) sides.append(projectCurveOnToPlane(*curve, Plane()));
  const OwnerArr<GCurve> wholes = prolongAlongSides(curves, pointersTo(sides));
  std::vector<Stretch> stretches;
  // Beside the stairs only where the curve last lay. Answers the length that lies there.
  const auto add = [&](std::size_t i, const GCurve& whole, std::optional<double> aside) {
    double atHome = 0;
    for (ElementId id : m_stairs.getStairsRunsAndLandings())
      if (const Component* component = getComponent(id))
        for (Stretch& stretch : findStretches(*component, *curves[i], whole, i)) {
          if (!stand.home.empty() && !stand.knowsMiddle) stretch.atHome = measureAt(stretch.line, stand.home[i]);
          atHome += stretch.atHome;
          stretch.aside = aside;
          if (!aside || stretch.atHome > 0) stretches.push_back(std::move(stretch));
        }
    return atHome;
  };
  for (std::size_t i = 0; i < curves.size(); ++i) {
    const double atHome = add(i, *wholes[i], {});
    if (stand.home.empty() || stand.home[i].length() < m_riserHeight ||
        atHome > curves[i]->getEndParams().length() - drawingTolerance)
      continue;
    // One that was drawn anew along a side belongs there, and not beside the flight across a narrow well.
    if (stand.isDrawnAnew && std::ranges::any_of(sides, [&](const Owner<GCurve>& side) {
          return putOnSide(*curves[i], *side, drawingTolerance) != nullptr;
        }))
      continue;
    for (const Owner<GCurve>& side : sides) {
      const Owner<GCurve> onSide = putOnSide(*curves[i], *side, besideFlight);
      if (!onSide) continue;
      Arr<const GCurve*> moved = curves;
      moved[i] = onSide.get();
      const double aside = vecDist(curves[i]->evaluate(0.5, true), onSide->evaluate(0.5, true));
      add(i, *prolongAlongSides(moved, pointersTo(sides))[i], aside);
    }
  }
  // The lower one comes first, whatever was drawn first: along a riser lie two.
  std::ranges::stable_sort(
      stretches, {}, [](const Stretch& s) { return std::tuple(s.curve, s.line.front().param, s.line.front().height); });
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
  const Component* host = getComponent(stand.host);
  std::vector<Stretch> stretches = findAllStretches(curves, stand);
  std::vector<Walk> walks;  // the best to each stretch from each component where one begins
  const auto isRetrace = [&](int before, const Stretch& to) {
    for (int i = before; i >= 0 && !to.component->element->isLanding(); i = walks[i].before) {
      const Stretch& from = stretches[walks[i].last];
      if (const GCurve& known = *curves[from.curve], &curve = *curves[to.curve];
          from.component == to.component && lieOnOneDrawnCarrier(known, curve) &&
          vecDot(known.unitTangent(0.5, true),
                 curve.unitTangent(curve.closestPoint(known.evaluate(0.5, true), true).param)) < 0)
        return true;
    }
    return false;
  };
  for (std::size_t last = 0; last < stretches.size(); ++last) {
    const Stretch& to = stretches[last];
    const HeightKnot &start = to.line.front(), &end = to.line.back();
    // More flights may lie at the heights of a former sketch than those that it followed. So it counts how little of
    // the new one lies elsewhere, not how much of it lies there. In a well it lies beside the nearer flight.
    const double atHome = !stand.isDrawnAnew ? to.atHome
                          : to.aside         ? -(end.param - start.param) * (1 + *to.aside / besideFlight)
                                             : to.atHome - (end.param - start.param);
    const Walk alone{.last = last,
                     .first = to.component,
                     .onHost = to.component == host ? end.param - start.param : !host,
                     .atHome = atHome,
                     .numSides = 1,
                     .start = start.height,
                     .lowest = std::min(start.height, end.height),
                     .highest = std::max(start.height, end.height),
                     .length = end.param - start.param,
                     .numOnLandings = to.component->element->isLanding()};
    const std::ptrdiff_t numKnown = std::ssize(walks);
    for (int i = 0; i < numKnown; ++i) {
      const Stretch& from = stretches[walks[i].last];
      if (!leadsTo(curves, from, to)) continue;
      walks[i].goesOn = true;
      Walk walk = walks[i];
      walk.before = i;
      walk.last = last;
      walk.goesOn = false;
      walk.onHost = std::max(walk.onHost, alone.onHost);
      walk.atHome += alone.atHome;
      walk.numSides += isCornerBetween(curves, from, to);
      walk.numRetraces += isRetrace(i, to);
      walk.lowest = std::min(walk.lowest, alone.lowest);
      walk.highest = std::max(walk.highest, alone.highest);
      walk.length += alone.length;
      ++walk.numStretches;
      walk.numOnLandings += alone.numOnLandings;
      const auto rival = std::find_if(walks.begin() + numKnown, walks.end(),
                                      [&](const Walk& other) { return other.first == walk.first; });
      if (rival == walks.end())
        walks.push_back(walk);
      else if (walk.isBetterThan(*rival))
        *rival = walk;
    }
    if (std::ssize(walks) == numKnown) walks.push_back(alone);
  }

  const std::optional<Interval> known =
      !stand.home.empty() ? std::optional(stand.findHomeOfAll())
      : host              ? std::optional(Interval{host->element->getMinHeight(), host->element->getTopElevation()})
                          : std::nullopt;
  const auto findDistance = [&](const Walk& walk) {
    return stand.knowsMiddle ? std::abs(walk.getMiddle() - known->start) : known ? walk.findGap(*known) : 0;
  };
  const double slack = stand.knowsMiddle ? 0 : m_riserHeight;
  const auto isBetter = [&](const Walk& walk, const Walk& other) {
    if ((walk.onHost > 0) != (other.onHost > 0)) return walk.onHost > 0;
    const double nearer = findDistance(other) - findDistance(walk);
    return std::abs(nearer) > slack + drawingTolerance ? nearer > 0 : walk.isBetterThan(other);
  };
  int best = -1;
  for (int i = 0; i < std::ssize(walks); ++i)
    if (!walks[i].goesOn && (best < 0 || !isBetter(walks[best], walks[i]))) best = i;
  if (best >= 0 && !stand.home.empty() && walks[best].findGap(*known) > storeyApart) {
    double length = 0;
    for (const GCurve* curve : curves) length += curve->getEndParams().length();
    if (walks[best].length < length / 2 || isNextTo(curves, *known, *stretches[walks[best].last].component)) best = -1;
  }
  std::vector<Stretch> way;
  for (; best >= 0; best = walks[best].before) way.push_back(std::move(stretches[walks[best].last]));
  std::ranges::reverse(way);
  for (std::size_t i = 1; i < way.size(); ++i)
    if (runBesideCorner(curves, way[i - 1], way[i])) {
      double &end = way[i - 1].line.back().height, &start = way[i].line.front().height;
      end = start = std::midpoint(end, start);
    }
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

// -- Where it last lay

// A middle of a curve lies beside a flight at those heights. Neither the one on which it lies counts, unless that winds
// above itself, nor one that only lies across a well from it.
bool SketchOnStairs::isNextTo(const Arr<const GCurve*>& curves, const Interval& heights, const Component& on) const {
  const auto findNearest = [](const CurveLoop& path, const XYZ& point) {
    const auto nearestOn = [&](const auto& line) {
      return line->closestPoint(atHeight(point, line->getEnd(0).z), false);
    };
    return std::ranges::min(path.getCurveArray() | std::views::transform(nearestOn), {}, &CurveNearest::distance);
  };
  const auto* own = as<StairsRun>(on.element);
  const Owner<CurveLoop> ownPath = own ? own->getStairsPath() : nullptr;
  return std::ranges::any_of(m_components, [&](const auto& each) {
    const auto* run = as<StairsRun>(each.second.element);
    if (!run || (run == own && !run->isSpiralRun()) || run->getMinHeight() > heights.end - m_riserHeight ||
        run->getTopElevation() < heights.start + m_riserHeight)
      return false;
    const Owner<CurveLoop> path = run->getStairsPath();
    const double half = run->getActualRunWidth() / 2;
    return path && std::ranges::any_of(curves, [&](const GCurve* curve) {
             const XYZ middle = curve->evaluate(0.5, true);
             if (findNearest(*path, middle).distance >= half + besideFlight) return false;
             return !ownPath || findNearest(*path, findNearest(*ownPath, middle).point).distance <
                                    half + own->getActualRunWidth() / 2 - drawingTolerance;
           });
  });
}

// The length of the line there, or a riser beside.
double SketchOnStairs::measureAt(const HeightLine& line, const Interval& heights) const {
  const double lowest = heights.start - m_riserHeight, highest = heights.end + m_riserHeight;
  double length = 0;
  for (std::size_t i = 1; i < line.size(); ++i) {
    const auto [low, high] = std::minmax(line[i - 1].height, line[i].height);
    const double common = std::min(high, highest) - std::max(low, lowest);
    if (common < 0) continue;
    length += (line[i].param - line[i - 1].param) * (high - low < almostZero ? 1 : common / (high - low));
  }
  return length;
}

// Of the floor or landing nearest to where the railing last lay, else of that at the nearer end of its host. The first
// nosing lies a riser above the foot of its flight.
double SketchOnStairs::findLevelBeside(const Arr<const GCurve*>& curves, const Stand& stand) {
  if (!stand.home.empty()) {
    const Interval home = stand.findHomeOfAll();
    const double middle = std::midpoint(home.start, home.end);
    std::vector<double> levels{m_stairs.getStairsBottomElevation()};
    for (const auto& [id, component] : m_components)
      levels.insert(levels.end(), {component.element->getMinHeight(), component.element->getTopElevation()});
    std::ranges::sort(levels);
    return std::ranges::min(levels, [&](double level, double lower) {
      return std::abs(level - middle) < std::abs(lower - middle) - m_riserHeight - drawingTolerance;
    });
  }
  const Component* host = getComponent(stand.host);
  const Owner<CurveLoop> path = host && !host->element->isLanding() ? host->element->getStairsPath() : nullptr;
  const auto distanceTo = [&](const XYZ& end) {
    return std::ranges::min(curves | std::views::transform([&](const GCurve* curve) {
                              return curve->closestPoint(atHeight(end, curve->getEnd(0).z), false).distance;
                            }));
  };
  if (path && !path->isEmpty() && distanceTo(path->last()->getEnd(1)) < distanceTo(path->first()->getEnd(0)))
    return host->element->getTopElevation();
  return host ? host->element->getMinHeight() : m_stairs.getStairsBottomElevation();
}

PlaceOnStairs SketchOnStairs::findPlace(std::span<const Footing> footings, const Arr<ElementId>& curves) {
  PlaceOnStairs place;
  for (std::size_t i = 0; i < footings.size(); ++i) {
    const auto& [heights, components] = footings[i];
    const auto [lowest, highest] = std::ranges::minmax(heights, {}, &HeightKnot::height);
    // Beside the stairs it follows the floor or landing at its height.
    const auto isAtEnd = [&](ElementId id) {
      const auto& element = *getComponent(id)->element;
      return doublesAlmostEqual(element.getMinHeight(), lowest.height) ||
             doublesAlmostEqual(element.getTopElevation(), lowest.height);
    };
    ElementId component = components.empty() ? invalidElementId : components.front();
    if (components.empty())
      for (ElementId id : m_stairs.getStairsRunsAndLandings())
        if (!component.isValid() && getComponent(id) && isAtEnd(id)) component = id;
    const auto* element = m_stairs.getOther<StairsRunAndLanding>(component);
    const double bottom = element ? element->getMinHeight() : m_stairs.getStairsBottomElevation();
    place.m_curves.append(CurveOnStairs(
        curves[i], component, {(lowest.height - bottom) / m_riserHeight, (highest.height - bottom) / m_riserHeight}));
  }
  place.m_isBeside = std::ranges::all_of(footings, &Arr<ElementId>::empty, &Footing::components);
  return place;
}

bool SketchOnStairs::goesOnFrom(const Interval& home, const GCurve& curve, const Footing& footing) const {
  const Interval whole = curve.getEndParams();
  const double atHome = measureAt(cutHeightLine(footing.heights, whole), home);
  return atHome > whole.length() / 2 && atHome < whole.length() - drawingTolerance;
}

static constexpr Interval nowhere{HUGE_VAL, -HUGE_VAL};

static Interval span(const Interval& a, const Interval& b) {
  return {std::min(a.start, b.start), std::max(a.end, b.end)};
}

Interval SketchOnStairs::Stand::findHomeOfAll() const {
  return std::accumulate(home.begin(), home.end(), nowhere, span);
}

// A curve that was drawn since has no home, but when all were, they have that of the former ones.
SketchOnStairs::Stand SketchOnStairs::Stand::of(const BaseRailing& railing, const Arr<ElementId>& curves) {
  Stand stand{railing.getHostId()};
  const StairsElement& stairs = *railing.getHostingStairsElement();
  crs::Map<ElementId, Interval> homes;
  Interval all = nowhere;
  const auto add = [&](ElementId curve, const Interval& heights) {
    all = span(all, heights);
    if (curve.isValid()) homes[curve] = homes.contains(curve) ? span(homes[curve], heights) : heights;
  };
  if (const auto& paths = stairs.getStairsRailingPaths(); paths.isValidIndex(railing.getRegisteredLocation())) {
    for (const Owner<GCurve>& edge : paths[railing.getRegisteredLocation()]->getCurveArray()) {
      const auto [low, high] = std::minmax({edge->getEnd(0).z, edge->getEnd(1).z});
      const auto follows = [&](ElementId curve) {
        return railing.getParentTagForCurveElem(curve) == static_cast<int>(edge->getId());
      };
      const auto curve = std::ranges::find_if(curves, follows);
      add(curve == curves.end() ? invalidElementId : *curve, {low, high});
    }
  } else if (const std::optional<PlaceOnStairs> place = railing.getPlaceOnStairs()) {
    for (const CurveOnStairs& curve : place->m_curves) add(curve.m_curve, curve.findElevations(stairs));
    stand.isBeside = place->m_isBeside;
    stand.knowsMiddle = !railing.getCell<PlaceOnStairsCell>();
  }
  if (all.start > all.end) return stand;
  const bool knowsAny = std::ranges::any_of(curves, [&](ElementId id) { return homes.contains(id); });
  stand.isDrawnAnew = !knowsAny && !stand.knowsMiddle;
  for (ElementId id : curves) stand.home.push_back(!knowsAny ? all : homes.contains(id) ? homes[id] : nowhere);
  return stand;
}

std::vector<SketchOnStairs::Footing> SketchOnStairs::place(const Arr<const GCurve*>& curves, const Stand& stand) {
  std::vector<Stretch> walk = findWalk(curves, stand);
  double level = findLevelBeside(curves, stand);
  // One on a floor goes on to what begins there, and may pass above other flights.
  const auto isAtLevel = [&](const Stretch& s) {
    return isOneStep(s.getHeight(0), level) || isOneStep(s.getHeight(1), level);
  };
  if (stand.isBeside && std::ranges::none_of(walk, isAtLevel)) walk.clear();
  std::vector<Footing> footings(curves.size());
  for (std::size_t i = 0, first = 0; i < curves.size(); ++i) {
    auto& [heights, components] = footings[i];
    std::size_t behind = first;
    while (behind < walk.size() && walk[behind].curve == i) ++behind;
    const std::span<Stretch> way = std::span(walk).subspan(first, behind - first);
    for (const int end : {1, 0}) {
      const std::size_t joint = i + static_cast<std::size_t>(end);
      const bool turns =
          joint > 0 && joint < curves.size() && findDrawnSenseAtJoint(*curves[joint - 1], *curves[joint]) != 1;
      leadSlopesOut(way, (end ? 1 : -1) * curves[i]->getEndParam(end), turns);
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
