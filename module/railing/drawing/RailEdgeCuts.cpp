#include "railing/drawing/RailEdgeCuts.h"

#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Vectors.h"
#include "curves/CurveLoopRange.h"
#include "frame/Warn.h"
#include "railing/drawing/RailCutting.h"
#include "railing/drawing/RailingCurveLoopData.h"
#include "sweep/SweepCurves.h"

namespace {

using CutInfo = RailEdgeCuts::RailCurveCutInfo;

// None for an upright curve.
Owner<CurveLoopPair> pairWithPlan(Owner<GCurve> curve) {
  Owner<GCurve> plan = curve ? projectCurveOnToPlane(*curve, Plane()) : nullptr;
  if (!plan) return nullptr;
  auto pair = makeOwner<CurveLoopPair>(makeOwner<CurveLoop>(), makeOwner<CurveLoop>());
  pair->first->append(std::move(plan));
  pair->second->append(std::move(curve));
  return pair;
}

std::array<double, 2> getCurveEndHeights(const RailingCurveLoopData& edge, int index, double railHeight) {
  if (!edge.hasNoHeights()) return {edge.m_heights[2 * index] + railHeight, edge.m_heights[2 * index + 1] + railHeight};
  const auto [start, end] = edge.m_loop->getCurve(index)->getEnds();
  return {start.z, end.z};
}

// At a mitre the edges of a steep rail end at heights that lie far apart.
std::array<double, 2> getMiddleHeights(const PlanRail::Edges& edges, int side, int index, double railHeight) {
  std::array<double, 2> heights = getCurveEndHeights(*edges[side], index, railHeight);
  if (const CurveLoop* other = edges[1 - side]->m_loop.get();
      other && other->numCurves() == edges[side]->m_loop->numCurves() && other->getCurve(index)) {
    const std::array<double, 2> beside = getCurveEndHeights(*edges[1 - side], index, railHeight);
    for (const int end : {0, 1}) heights[end] = (heights[end] + beside[end]) / 2;
  }
  return heights;
}

std::optional<RailEdgeCuts::RisingCurve> makeRisingCurve(const PlanRail::Edges& edges, int side, int index, int piece,
                                                         double railHeight) {
  const RailingCurveLoopData& edge = *edges[side];
  const GCurve* source = edge.m_loop->getCurve(index);
  if (!source) return warnAnd("Where is the requested curve?", std::nullopt);
  const auto [from, to] = getCurveEndHeights(edge, index, railHeight);
  Owner<GCurve> curve =
      edge.hasNoHeights() ? source->copy() : StairsStringerRailUtil::makeSlopedCurve(source, from, to);
  if (!curve) return warnAnd("Empty curve.", std::nullopt);
  const double start = curve->getEnd(0).z, end = curve->getEnd(1).z;
  const bool falls = end + almostZero < start;
  if (falls) curve->flip();
  Owner<CurveLoopPair> pair = pairWithPlan(std::move(curve));
  if (!pair) return {};
  return RailEdgeCuts::RisingCurve{source,
                                   piece,
                                   std::move(*pair),
                                   falls,
                                   std::abs(end - start) <= almostZero || doublesAlmostEqual(start, end),
                                   getMiddleHeights(edges, side, index, railHeight)};
}

}  // namespace

// The turns of a helix differ in height only, and so do flights above each other: the distance is that in space.
CurveNearest RailEdgeCuts::RisingCurve::findFootInPlan(const XYZ& point) const {
  const GCurve &plan = *pair.first->first(), &rising = *pair.second->first();
  CurveNearest foot = rising.closestPoint(point, false);
  if (!as<GCylindricalHelix>(&rising)) {
    const double at = plan.normalisedParam(plan.closestPoint(atHeight(point, plan.getEnd(0).z), false).param);
    foot.param = std::lerp(rising.getEndParam(0), rising.getEndParam(1), at);
    foot.point = rising.evaluate(foot.param);
  }
  foot.distance = vecDist(foot.point, point);
  return foot;
}

RailEdgeCuts::RailEdgeCuts(const PlanRail& rail, int side, std::optional<bool> startsBelow)
    : m_railHeight(rail.height), m_startsBelow(startsBelow) {
  for (int piece = 0; const auto& edges : rail.pieces) {
    for (int i = 0; edges[side]->m_loop && i < edges[side]->m_loop->numCurves(); ++i)
      if (auto curve = makeRisingCurve(edges, side, i, piece, rail.height)) m_curves.push_back(std::move(*curve));
    ++piece;
  }
}

void RailEdgeCuts::collectRailCurveCuts(const OwnerArr<StairsRunCutLines>& marks, double riserHeight) {
  if (riserHeight < almostZero || marks.empty()) return;
  constexpr double farthest = 2;  // risers by which a rail leaves the slope of its stairs
  const double reach = farthest * riserHeight + almostZero;
  Cuts cuts;
  for (int mark = 0; mark < marks.count(); ++mark)
    for (int i = 0; i < std::ssize(m_curves); ++i)
      if (std::optional<RailCurveCut> cut = cutCurve(m_curves[i], *marks[mark])) {
        cut->reversed |= m_curves[i].reversed;
        cuts.push_back({std::move(*cut), i, mark});
        if (!isNearRun(cuts.back(), *marks[mark], reach) || !isAtHeightOfMark(cuts.back(), *marks[mark], reach))
          cuts.pop_back();
      }

  Interval atMark{1e30, -1e30};
  for (const Owner<StairsRunCutLines>& run : marks) {
    const Interval heights = run->getHeightsAtMark();
    atMark = {std::min(atMark.start, heights.start), std::max(atMark.end, heights.end)};
  }
  const std::vector<Stretch> stretches = findStretches({atMark.start - reach, atMark.end + reach});
  for (const Stretch& stretch : stretches) {
    // What does not come from below may belong to the next flight.
    if (stretch.startsBelow.value_or(false) == stretch.endsBelow.value_or(false))
      std::erase_if(cuts, [&](const CutInfo& cut) {
        return stretch.contains(cut.curveIndex) && !runsAlongRun(cut, *marks[cut.cutMarkIndex]);
      });
    selectRailCurveCuts(stretch, cuts, marks);
  }
  if (stretches.empty()) return;
  const Stretch& first = stretches.front();
  m_startsBelow = first.startsBelow ? first.startsBelow : first.endsBelow;
  if (!m_startsBelow) m_startsBelow = liesBelowMark(first, marks);
}

// The heights of the stairs tell the turns of a helix apart.
std::optional<RailCurveCut> RailEdgeCuts::cutCurve(const RisingCurve& curve, const StairsRunCutLines& run) const {
  const XYZ lift = zAxis * m_railHeight;
  CurveLoopPair onStairs(curve.pair);
  onStairs.move({}, -lift);
  std::optional<RailCurveCut> cut = run.cutRailCurve(onStairs, curve.flat);
  for (const int line : {0, 1})
    if (cut && cut->getPart(line)) (line ? cut->parts.after : cut->parts.before)->move({}, lift);
  return cut;
}

// The rail may also pass the line over or under the run.
bool RailEdgeCuts::isNearRun(const CutInfo& cut, const StairsRunCutLines& run, double reach) const {
  const int line = cut.onLines[0].loop ? 0 : 1;
  const double height = cut.getCrossing(line).getPoint().z - m_railHeight;
  return height > run.getRunBottomElevation() - reach && height < run.getRunTopElevation() + reach;
}

// Or the heights there are not known.
bool RailEdgeCuts::isAtHeightOfMark(const CutInfo& cut, const StairsRunCutLines& run, double reach) const {
  const int line = cut.onLines[0].loop ? 0 : 1;
  const auto& side = run.getSidePoint(!cut.inSecondHalf, line);
  return !side || std::abs(cut.getCrossing(line).getPoint().z - m_railHeight - side->point.z) < reach;
}

bool RailEdgeCuts::runsAlongRun(const CutInfo& cut, const StairsRunCutLines& run) {
  constexpr double leastCosine = 0.7;
  const int line = cut.onLines[0].loop ? 0 : 1;
  const auto& side = run.getSidePoint(!cut.inSecondHalf, line);
  return !side || vecDot(asUnitOrZero(atHeight(cut.getCrossing(line).getTangent(), 0)),
                         asUnitOrZero(atHeight(side->upwards, 0))) > leastCosine;
}

std::vector<RailEdgeCuts::Stretch> RailEdgeCuts::findStretches(const Interval& heightsAtMark) const {
  std::vector<Stretch> stretches;
  int first = 0;
  std::optional<bool> side;
  const auto close = [&](int last, std::optional<bool> endsBelow) {
    if (first <= last) stretches.push_back({first, last, side, endsBelow});
    first = last + 1;
    side = endsBelow;
  };
  const int numCurves = static_cast<int>(m_curves.size());
  for (int i = 0; i < numCurves; ++i)
    for (const int end : {0, 1}) {
      const double height = m_curves[i].heights[end] - m_railHeight;
      if (height < heightsAtMark.start || height > heightsAtMark.end) close(i - 1 + end, height < heightsAtMark.start);
    }
  close(numCurves - 1, {});
  return stretches;
}

// Up, down, or one after the other, as it fits the sides on which the stretch begins and ends. Each time it passes both
// lines of a double mark.
void RailEdgeCuts::selectRailCurveCuts(const Stretch& stretch, Cuts& cuts, const OwnerArr<StairsRunCutLines>& marks) {
  const auto findBest = [&](bool reversed, int line) {
    CutInfo* best = nullptr;
    for (CutInfo& cut : cuts)
      if (stretch.contains(cut.curveIndex) && cut.reversed == reversed && cut.onLines[line].loop &&
          (!best || isBetter(cut, *best, line, *marks[cut.cutMarkIndex])))
        best = &cut;
    return best;
  };
  const auto findFirst = [&](bool reversed) {
    const CutInfo* atPrimary = findBest(reversed, 0);
    return atPrimary ? atPrimary : findBest(reversed, 1);
  };
  const CutInfo *up = findFirst(false), *down = findFirst(true);
  const auto fits = [&](bool startsBelow, bool endsBelow) {
    return stretch.startsBelow.value_or(startsBelow) == startsBelow &&
           stretch.endsBelow.value_or(endsBelow) == endsBelow;
  };
  const bool startsUp = up && (!down || up->curveIndex <= down->curveIndex);
  const bool isBoth = up && down && fits(startsUp, startsUp);
  const bool isUp = isBoth || (up && fits(true, false)), isDown = isBoth || (!isUp && down && fits(false, true));
  for (const bool reversed : {false, true}) {
    if (!(reversed ? isDown : isUp)) continue;
    CutInfo* first = findBest(reversed, 0);
    CutInfo* second = first && first->mask == RailCurveCut::both ? nullptr : findBest(reversed, 1);
    const CutInfo& chosen = first ? *first : *second;
    const int mark = chosen.cutMarkIndex, side = !chosen.inSecondHalf;
    int missing = RailCurveCut::both;
    for (CutInfo* cut : {first, second})
      if (cut) {
        missing &= ~cut->mask;
        m_cuts.insert_or_assign(cut->curveIndex, std::move(*cut));
      }
    for (const int line : {0, 1})
      if (const auto& known = marks[mark]->getSidePoint(side, line); known && missing & 1 << line)
        cutNearest(known->point + zAxis * m_railHeight, 1 << line, mark, reversed, stretch);
  }
  if (!isUp && !isDown) m_uncut.push_back(stretch);
}

// Along the run rather than beyond its corner, then nearer to its side.
bool RailEdgeCuts::isBetter(const CutInfo& a, const CutInfo& b, int line, const StairsRunCutLines& run) const {
  const auto cost = [&](const CutInfo& cut) {
    const auto& side = run.getSidePoint(!cut.inSecondHalf, line);
    const XYZ ofRail = cut.getCrossing(line).getPoint() - zAxis * m_railHeight;
    return std::pair(!runsAlongRun(cut, run), side ? vecDist(ofRail, side->point) : 0);
  };
  return cost(a) < cost(b);
}

RailEdgeCuts::PlaceAtMark RailEdgeCuts::findNearestMark(const Stretch& stretch,
                                                        const OwnerArr<StairsRunCutLines>& marks) const {
  PlaceAtMark nearest;
  double least = 1e30;
  for (int mark = 0; mark < marks.count(); ++mark)
    for (const int side : {0, 1})
      for (int i = stretch.first; i <= stretch.last; ++i)
        if (const auto& known = marks[mark]->getSidePoint(side, 0))
          if (const double distance =
                  m_curves[i].pair.second->first()->closestPoint(known->point + zAxis * m_railHeight, false).distance;
              distance < least) {
            least = distance;
            nearest = {mark, side};
          }
  return nearest;
}

// By its middle height, as the stairs rises all the way. At the height of the mark lies the landing to which it leads.
std::optional<bool> RailEdgeCuts::liesBelowMark(const Stretch& stretch,
                                                const OwnerArr<StairsRunCutLines>& marks) const {
  const PlaceAtMark nearest = findNearestMark(stretch, marks);
  const auto& known = marks[nearest.mark]->getSidePoint(nearest.side, 0);
  Interval heights{1e30, -1e30};
  for (int i = stretch.first; i <= stretch.last; ++i)
    for (const int end : {0, 1})
      heights = {std::min(heights.start, m_curves[i].heights[end]), std::max(heights.end, m_curves[i].heights[end])};
  if (!known || heights.start > heights.end) return {};
  return (heights.start + heights.end) / 2 - m_railHeight < known->point.z - vertexTolerance;
}

void RailEdgeCuts::cutBesideMarks(const OwnerArr<StairsRunCutLines>& marks) {
  for (const Stretch& stretch : std::exchange(m_uncut, {}))
    if (std::ranges::none_of(m_cuts, [&](const auto& cut) { return stretch.contains(cut.first); }))
      cutBesideMark(stretch, marks);
}

// A rail that begins or ends near the mark is held against the side of its run.
void RailEdgeCuts::cutBesideMark(Stretch stretch, const OwnerArr<StairsRunCutLines>& marks) {
  if (!stretch.startsBelow && !stretch.endsBelow) return;
  const PlaceAtMark nearest = findNearestMark(stretch, marks);
  const StairsRunCutLines& run = *marks[nearest.mark];
  const auto decide = [&](std::optional<bool>& isBelow, double height) {
    if (const auto& known = run.getSidePoint(nearest.side, 0); known && !isBelow)
      isBelow = height - m_railHeight < known->point.z - vertexTolerance;
  };
  decide(stretch.startsBelow, m_curves[stretch.first].heights[0]);
  decide(stretch.endsBelow, m_curves[stretch.last].heights[1]);
  if (!stretch.changesSide()) return;
  for (int line = 0; line <= int{run.isDouble()}; ++line)
    if (const auto& known = run.getSidePoint(nearest.side, line))
      cutNearest(known->point + zAxis * m_railHeight, run.isDouble() ? 1 << line : RailCurveCut::both, nearest.mark,
                 !*stretch.startsBelow, stretch);
}

void RailEdgeCuts::addMissingEdgeCuts(const RailEdgeCuts& other, const OwnerArr<StairsRunCutLines>& marks) {
  for (const auto& [index, model] : other.m_cuts) {
    const auto piece = std::ranges::equal_range(m_curves, other.m_curves[index].piece, {}, &RisingCurve::piece);
    const auto indexOf = [&](auto curve) { return static_cast<int>(curve - m_curves.begin()); };
    const Stretch beside{indexOf(piece.begin()), indexOf(piece.end()) - 1, {}, {}};
    int missing = model.mask;
    for (const auto& [ownIndex, own] : m_cuts)
      if (own.reversed == model.reversed) missing &= ~own.mask;
    const bool isDouble = marks[model.cutMarkIndex]->isDouble();
    for (int line = 0; line <= int{isDouble}; ++line)
      if (missing & 1 << line && model.getPart(line))
        cutNearest(model.getCrossing(line).getPoint(), isDouble ? 1 << line : RailCurveCut::both, model.cutMarkIndex,
                   model.reversed, beside);
  }
}

// A curve is cut by one mark at most.
void RailEdgeCuts::cutNearest(const XYZ& point, int mask, int mark, bool reversed, const Stretch& within) {
  int best = -1;
  CurveNearest nearest{.distance = 1e30};
  for (int i = within.first; i <= within.last; ++i) {
    const auto present = m_cuts.find(i);
    if (present != m_cuts.end() && present->second.mask & mask) continue;
    const CurveNearest foot = m_curves[i].findFootInPlan(point);
    if (foot.distance > nearest.distance - almostZero) continue;
    nearest = foot;
    best = i;
  }
  if (best < 0) return;
  const RisingCurve& rising = m_curves[best];
  const bool turns = rising.reversed != reversed;
  const auto partTowards = [&](int end) {
    Owner<GCurve> part = rising.pair.second->first()->copy();
    part->setEndParam(end == int{turns} ? 1 : 0, nearest.param);
    if (turns) part->flip();
    return pairWithPlan(std::move(part));
  };
  CutInfo cut{{{mask & RailCurveCut::primary ? partTowards(0) : nullptr,
                mask & RailCurveCut::secondary ? partTowards(1) : nullptr},
               mask,
               reversed},
              best,
              mark};
  const auto [at, isNew] = m_cuts.try_emplace(best, std::move(cut));
  if (isNew) return;
  CutInfo& present = at->second;
  (mask == RailCurveCut::primary ? present.parts.before : present.parts.after) =
      std::move(mask == RailCurveCut::primary ? cut.parts.before : cut.parts.after);
  present.mask = RailCurveCut::both;
}

std::optional<bool> RailEdgeCuts::startsBelow() const {
  return m_cuts.empty() ? m_startsBelow : std::optional(!m_cuts.begin()->second.reversed);
}
