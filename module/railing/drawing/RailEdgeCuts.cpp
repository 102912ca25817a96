#include "railing/drawing/RailEdgeCuts.h"

#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Vectors.h"
#include "frame/Warn.h"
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

std::optional<RailEdgeCuts::RisingCurve> makeRisingCurve(const RailingCurveLoopData& edge, int index,
                                                         double railHeight) {
  const GCurve* source = edge.m_loop->getCurve(index);
  if (!source) return warnAnd("Where is the requested curve?", std::nullopt);
  Owner<GCurve> curve = edge.hasNoHeights()
                            ? source->copy()
                            : StairsStringerRailUtil::makeSlopedCurve(source, edge.m_heights[2 * index] + railHeight,
                                                                      edge.m_heights[2 * index + 1] + railHeight);
  if (!curve) return warnAnd("Empty curve.", std::nullopt);
  const double start = curve->getEnd(0).z, end = curve->getEnd(1).z;
  const bool falls = end + almostZero < start;
  if (falls) curve->flip();
  Owner<CurveLoopPair> pair = pairWithPlan(std::move(curve));
  if (!pair) return {};
  return RailEdgeCuts::RisingCurve{std::move(*pair), falls,
                                   std::abs(end - start) <= almostZero || doublesAlmostEqual(start, end)};
}

// The outermost on the line. Of several in one place: the slope that is nearest to the cut in height, or the level
// curve that turns outwards most.
CutInfo* chooseAtCutLine(std::vector<CutInfo*> candidates, int line, double cutHeight, bool earliest) {
  if (!std::ranges::all_of(candidates, &CutInfo::flat)) std::erase_if(candidates, std::mem_fn(&CutInfo::flat));
  const auto isBetter = [&](const CutInfo* a, const CutInfo* b) {
    const CurveLoopPosition &onA = a->onLines[line], &onB = b->onLines[line];
    if (onA.isBefore(onB) || onB.isBefore(onA)) return onA.isBefore(onB) == earliest;
    const CurveLoopPosition crossingA = a->getCrossing(line), crossingB = b->getCrossing(line);
    if (a->flat) return vecCross2d(crossingA.getTangent(), crossingB.getTangent()) * (earliest ? 1 : -1) > almostZero;
    return std::abs(crossingA.getPoint().z - cutHeight) + almostZero < std::abs(crossingB.getPoint().z - cutHeight);
  };
  return candidates.empty() ? nullptr : std::ranges::min(candidates, isBetter);
}

}  // namespace

RailEdgeCuts::RailEdgeCuts(const RailingCurveLoopData& edge, double railHeight)
    : m_edge(edge), m_railHeight(railHeight) {
  for (int i = 0; edge.m_loop && i < edge.m_loop->numCurves(); ++i)
    m_curves.push_back(makeRisingCurve(edge, i, railHeight));
}

void RailEdgeCuts::collectRailCurveCuts(const OwnerArr<StairsRunCutLines>& marks, double riserHeight,
                                        double cutHeight) {
  if (riserHeight < almostZero) return;
  for (int mark = 0; mark < marks.count(); ++mark) {
    const StairsRunCutLines& run = *marks[mark];
    std::array<Cuts, 2> halves;
    for (int i = 0; i < std::ssize(m_curves); ++i)
      if (std::optional<RailCurveCut> cut = m_curves[i] ? cutCurve(*m_curves[i], run) : std::nullopt) {
        cut->reversed |= m_curves[i]->reversed;
        halves[cut->inSecondHalf].push_back({std::move(*cut), i, mark, m_curves[i]->flat});
      }
    // The rail may also pass the line over or under the run.
    const double reach = 2 * riserHeight + almostZero;
    const Interval window{run.getRunBottomElevation() + m_railHeight - reach,
                          run.getRunTopElevation() + m_railHeight + reach};
    for (const bool secondHalf : {true, false}) selectRailCurveCuts(halves[secondHalf], window, cutHeight, secondHalf);
  }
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

void RailEdgeCuts::selectRailCurveCuts(Cuts& cuts, const Interval& window, double cutHeight, bool earliest) {
  std::array<CutInfo*, 2> chosen{};
  for (const int line : {0, 1}) {
    std::vector<CutInfo*> candidates;
    for (CutInfo& cut : cuts)
      if (cut.onLines[line].loop)
        if (const double z = cut.getCrossing(line).getPoint().z; z > window.start && z < window.end)
          candidates.push_back(&cut);
    chosen[line] = chooseAtCutLine(std::move(candidates), line, cutHeight, earliest);
    if (chosen[line] && chosen[line]->mask == RailCurveCut::both) break;
  }
  for (CutInfo* cut : chosen)
    if (cut) m_cuts.insert_or_assign(cut->curveIndex, std::move(*cut));
}

void RailEdgeCuts::addMissingEdgeCuts(const RailEdgeCuts& other, const OwnerArr<StairsRunCutLines>& marks) {
  for (const auto& [index, model] : other.m_cuts) {
    int missing = model.mask;
    for (const auto& [ownIndex, own] : m_cuts)
      if (own.cutMarkIndex == model.cutMarkIndex) missing &= ~own.mask;
    const bool isDouble = marks[model.cutMarkIndex]->isDouble();
    for (int line = 0; line <= int{isDouble}; ++line)
      if (missing & 1 << line)
        if (auto cut = cutNearest(model, line, isDouble ? 1 << line : RailCurveCut::both))
          mergeRailCurveCut(std::move(*cut));
  }
}

// Of equally near curves, that whose index is nearest to the model's.
std::optional<CutInfo> RailEdgeCuts::cutNearest(const CutInfo& model, int line, int mask) const {
  if (!model.getPart(line)) return {};
  const XYZ point = model.getCrossing(line).getPoint();
  int best = -1;
  CurveNearest nearest{.distance = 1e30};
  for (int i = 0; i < std::ssize(m_curves); ++i) {
    if (!m_curves[i] || (m_cuts.contains(i) && m_cuts.at(i).mask == mask)) continue;
    const CurveNearest foot = m_curves[i]->pair.second->first()->closestPoint(point, false);
    if (doublesAlmostEqual(foot.distance, nearest.distance)
            ? std::abs(i - model.curveIndex) < std::abs(best - model.curveIndex)
            : foot.distance < nearest.distance) {
      nearest = foot;
      best = i;
    }
  }
  if (best < 0) return {};
  const RisingCurve& rising = *m_curves[best];
  const bool turns = rising.flat && model.reversed;
  const auto partTowards = [&](int end) {
    Owner<GCurve> part = rising.pair.second->first()->copy();
    part->setEndParam(end == int{turns} ? 1 : 0, nearest.param);
    if (turns) part->flip();
    return pairWithPlan(std::move(part));
  };
  CutInfo cut{{{mask & RailCurveCut::primary ? partTowards(0) : nullptr,
                mask & RailCurveCut::secondary ? partTowards(1) : nullptr},
               mask,
               rising.reversed || turns,
               model.inSecondHalf,
               {}},
              best,
              model.cutMarkIndex,
              rising.flat};
  if (cut.reversed != model.reversed) dbgWarn(__FILE__, __LINE__, "The value of flipped is not equal.");
  return cut;
}

void RailEdgeCuts::mergeRailCurveCut(CutInfo cut) {
  const auto [at, isNew] = m_cuts.try_emplace(cut.curveIndex, std::move(cut));
  if (isNew) return;
  CutInfo& present = at->second;
  if (present.mask == RailCurveCut::primary)
    present.parts.after = std::move(cut.parts.after);
  else
    present.parts.before = std::move(cut.parts.before);
  present.mask = RailCurveCut::both;
}

bool RailEdgeCuts::isCurveBetweenCutCurves(int curveIndex) const {
  const auto next = m_cuts.upper_bound(curveIndex);
  if (next == m_cuts.end() || next == m_cuts.begin()) return false;
  const CutInfo &before = std::prev(next)->second, &behind = next->second;
  return before.cutMarkIndex == behind.cutMarkIndex && before.inSecondHalf == behind.inSecondHalf &&
         before.mask + behind.mask == RailCurveCut::both;
}
