// Joining curves into loops: trimming neighbours to each other, merging them, and building loops from loose curves.
#include <algorithm>

#include "Orbisk/Carrier.h"
#include "Orbisk/CurveLoop.h"
#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"

namespace {
bool meet(const XYZ& p, const XYZ& q) { return vecDist(p, q) < vertexTolerance; }
bool meetInPlan(const XYZ& p, const XYZ& q) { return meet(p, atHeight(q, p.z)); }

// Nearly parallel neighbours meet too far away to be of use: the limit as a multiple of the gap between their ends.
constexpr double longestMitre = 1e4;

// Where a curve ends and the next one starts, as raw parameters.
struct Joint {
  double end = 0, start = 0;
};

// Neighbours on one plan carrier are pieces of one rail. They meet where their slopes cross, if that leaves something
// of both, else where they meet in plan, with a jump in height.
Joint joinOnOnePlanCarrier(const GCurve& before, const GCurve& after, const CarrierMap& planMap, const XYZ& middle) {
  const std::optional<CurveMeeting> crossing = intersectCurvesNearPnt(before, after, middle);
  if (crossing && crossing->paramA > before.getEndParam(0) && crossing->paramB < after.getEndParam(1))
    return {crossing->paramA, crossing->paramB};
  const double start = after.getEndParam(0);
  if (meetInPlan(before.getEnd(1), after.getEnd(0))) return {before.getEndParam(1), start};
  const double end = planMap.toA(start);
  return {planMap.period ? putInRange(end, before.getEndParam(1), planMap.period) : end, start};
}

std::optional<Joint> findJoint(const GCurve& before, const GCurve& after) {
  const XYZ end = before.getEnd(1), start = after.getEnd(0), middle = (end + start) / 2;
  if (meet(end, start)) return Joint{before.getEndParam(1), after.getEndParam(0)};
  if (const auto planMap = mapSameCarrier(Carrier(before).inPlan(), Carrier(after).inPlan()))
    return joinOnOnePlanCarrier(before, after, *planMap, middle);
  std::optional<CurveMeeting> meeting = intersectCurvesNearPnt(before, after, middle);
  if (!meeting) meeting = intersectCurvesInPlanNearPnt(before, after, middle);
  if (!meeting || vecDist(meeting->point, middle) > longestMitre * vecDist(end, start)) return {};
  return Joint{meeting->paramA, meeting->paramB};
}

// A curve of the loop under work: its position there and the range that it will have.
struct TrimmedCurve {
  int position;
  Interval range;
};

double lengthOf(const GCurve& curve, const Interval& range) {
  return range.length() * vecLength(curve.firstDerivative(curve.getEndParam(0)));
}

// The ranges of the curves that stay. Each round drops the curve that vanishes most and joins its neighbours.
std::optional<std::vector<TrimmedCurve>> trimAll(const CurveLoop& loop, bool ring, bool mayLeaveGaps) {
  std::vector<TrimmedCurve> curves;
  for (int i = 0; i < loop.numCurves(); ++i) curves.push_back({i, {}});
  const std::size_t originalCount = curves.size();
  while (!curves.empty()) {
    for (TrimmedCurve& c : curves) c.range = loop.getCurve(c.position)->getEndParams();
    const std::size_t count = curves.size(), numJoints = count == 1 ? 0 : ring ? count : count - 1;
    if (ring && count == 1 && originalCount > 1) return {};  // the whole loop vanishes
    for (std::size_t i = 0; i < numJoints; ++i) {
      TrimmedCurve &before = curves[i], &after = curves[(i + 1) % count];
      if (const auto joint = findJoint(*loop.getCurve(before.position), *loop.getCurve(after.position))) {
        before.range.end = joint->end;
        after.range.start = joint->start;
      } else if (!mayLeaveGaps || count < originalCount) {
        return {};
      }
    }
    const auto length = [&](const TrimmedCurve& c) { return lengthOf(*loop.getCurve(c.position), c.range); };
    const auto shortest =
        std::min_element(curves.begin(), curves.end(),
                         [&](const TrimmedCurve& a, const TrimmedCurve& b) { return length(a) < length(b); });
    if (length(*shortest) > almostZero) return curves;
    curves.erase(shortest);
  }
  return {};
}

// Appends the line over a gap, if there is one.
void closeGap(CurveLoop& loop, const GCurve& after, const GapTagHelper* tags) {
  const GCurve& before = *loop.last();
  const XYZ from = before.getEnd(1), to = after.getEnd(0);
  if (meet(from, to)) return;
  Owner<GCurve> line = makeOwner<GLine>(from, to);
  if (tags) line->setId(tags->getGapTag(before.getId(), after.getId()));
  loop.append(std::move(line));
}

// Lengthens the curve by the next one on its carrier; false when the next one does not continue it.
bool absorb(GCurve& curve, const GCurve& next) {
  const std::optional<CarrierMap> map = mapSameCarrier(Carrier(curve), Carrier(next));
  if (!map || map->factor < 0 || !meet(curve.getEnd(1), next.getEnd(0))) return false;
  double end = map->toA(next.getEndParam(1));
  if (map->period) end = putInRange(end, curve.getEndParam(1) + next.getEndParams().length(), map->period);
  const bool isCyclic = curve.isParamCyclic();
  if (isCyclic && end - curve.getEndParam(0) > twoPi + meetingTolerance) return false;
  curve.setEndParam(1, isCyclic ? std::min(end, curve.getEndParam(0) + twoPi) : end);
  return true;
}

// Which curves to reverse when the first one is taken as told; none when that does not join them.
std::optional<std::vector<bool>> findFlips(const CurveLoop& loop, bool flipFirst) {
  std::vector<bool> flips{flipFirst};
  XYZ end = loop.first()->getEnd(flipFirst ? 0 : 1);
  for (int i = 1; i < loop.numCurves(); ++i) {
    const auto [a, b] = loop.getCurve(i)->getEnds();
    if (!meet(end, a) && !meet(end, b)) return {};
    flips.push_back(!meet(end, a));
    end = flips.back() ? a : b;
  }
  return flips;
}

// Loose curves by their ends. A curve is taken once.
class LooseCurves {
 public:
  explicit LooseCurves(const OwnerArr<GCurve>& curves) : m_curves(curves), m_taken(curves.size(), false) {
    for (const auto& curve : curves) m_ends.push_back(curve->getEnds());
  }

  bool isTaken(std::size_t i) const { return m_taken[i]; }
  Owner<GCurve> take(std::size_t i) {
    m_taken[i] = true;
    return m_curves[i]->copy();
  }
  // The free curve with an end nearest to the point, so directed that its `end` lies there; none within tolerance.
  Owner<GCurve> takeNext(const XYZ& point, int end) {
    std::size_t best = m_ends.size();
    int bestEnd = 0;
    double bestSqr = vertexTolerance * vertexTolerance;
    for (std::size_t i = 0; i < m_ends.size(); ++i) {
      if (m_taken[i]) continue;
      for (const int e : {end, 1 - end}) {
        const double sqr = vecDistSqr(m_ends[i][static_cast<std::size_t>(e)], point);
        if (sqr >= bestSqr) continue;
        best = i;
        bestEnd = e;
        bestSqr = sqr;
      }
    }
    if (best == m_ends.size()) return nullptr;
    Owner<GCurve> curve = take(best);
    if (bestEnd != end) curve->flip();
    return curve;
  }

 private:
  const OwnerArr<GCurve>& m_curves;
  std::vector<std::array<XYZ, 2>> m_ends;
  std::vector<bool> m_taken;
};
}  // namespace

Err CurveLoop::trimCurvesToNbrs(const TrimCurvesOptions& options, OwnerArr<GCurve>* removed, bool ring) {
  if (std::any_of(m_curves.begin(), m_curves.end(), [](const auto& curve) { return !curve; })) return ErrCode::failed;
  if (isEmpty()) return ErrCode::ok;
  const auto trimmed = trimAll(*this, ring, options.joinWhatCannotMeet);
  if (!trimmed) return ErrCode::curvesDoNotMeet;

  OwnerArr<GCurve> stay;
  for (const TrimmedCurve& c : *trimmed) {
    Owner<GCurve>& curve = m_curves[static_cast<std::size_t>(c.position)];
    const Interval old = curve->getEndParams();
    if (c.range.start != old.start || c.range.end != old.end) curve->boundCurve(c.range.start, c.range.end);
    stay.append(std::move(curve));
  }
  for (auto& curve : m_curves)
    if (curve && removed) removed->append(std::move(curve));

  m_curves.clear();
  for (auto& curve : stay) {
    if (options.joinWhatCannotMeet && !isEmpty()) closeGap(*this, *curve, options.gapTags);
    append(std::move(curve));
  }
  if (options.joinWhatCannotMeet && ring) closeGap(*this, *first(), options.gapTags);
  return ErrCode::ok;
}

void CurveLoop::aggregateAdjacentCurves() {
  for (int i = 0; i + 1 < numCurves();) {
    if (getCurve(i) && getCurve(i + 1) && absorb(*getCurve(i), *getCurve(i + 1)))
      remove(i + 1);
    else
      ++i;
  }
  if (!m_isOpen && numCurves() > 1 && first() && last() && absorb(*last(), *first())) remove(0);
}

bool CurveLoop::flipCurvesToMakeContinuous() {
  if (isEmpty() || std::any_of(m_curves.begin(), m_curves.end(), [](const auto& curve) { return !curve; }))
    return false;
  auto flips = findFlips(*this, false);
  if (!flips) flips = findFlips(*this, true);
  if (!flips) return false;
  for (int i = 0; i < numCurves(); ++i)
    if ((*flips)[static_cast<std::size_t>(i)]) getCurve(i)->flip();
  return true;
}

Err getCurveLoopsFromCurves(const OwnerArr<GCurve>& curves, OwnerArr<CurveLoop>& loops) {
  loops.clear();
  if (std::any_of(curves.begin(), curves.end(), [](const auto& curve) { return !curve || curve->isTooShort(); }))
    return ErrCode::failed;
  LooseCurves loose(curves);
  for (std::size_t i = 0; i < curves.size(); ++i) {
    if (loose.isTaken(i)) continue;
    Owner<CurveLoop> loop = makeOwner<CurveLoop>();
    loop->append(loose.take(i));
    for (const int end : {1, 0}) {
      for (loop->updateOpenStatus(); loop->isOpen(); loop->updateOpenStatus()) {
        Owner<GCurve> next = loose.takeNext(end ? loop->last()->getEnd(1) : loop->first()->getEnd(0), 1 - end);
        if (!next) break;
        end ? loop->append(std::move(next)) : loop->prepend(std::move(next));
      }
    }
    loops.append(std::move(loop));
  }
  return ErrCode::ok;
}
