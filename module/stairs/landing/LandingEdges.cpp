/*
 * Answers which edges and risers of a closed landing boundary lie next to each other, and on which
 * side of the walk. Ranges count modulo the number of curves, so they may cross from the last
 * curve to the first. The side queries rest on the counter-clockwise direction: right edges lead
 * from a run that ends here to one that starts here, left edges lead back.
 */
#include "stairs/landing/LandingEdges.h"

#include <algorithm>

BoundaryRange BoundaryRange::fromTo(int from, int to, int count) {
  const auto isIndex = [&](int index) { return index >= 0 && index < count; };
  if (!isIndex(from) || !isIndex(to)) return {0, 0, count};
  // With 8 curves, from 6 to 1 gives (1 - 6 + 8) % 8 + 1 = 4 curves: 6, 7, 0 and 1.
  return {from, (to - from + count) % count + 1, count};
}

BoundaryRange BoundaryRange::upTo(const BoundaryRange& other) const {
  if (isEmpty() || other.isEmpty()) return {0, 0, count};
  // Called with itself, a range yields the rest of the boundary: curves 2 and 3 of 8 give 6 curves
  // from 4 on. edgesBeside needs this for a lone riser.
  return {after(), (other.first - after() + count) % count, count};
}

const LandingRiser* LandingEdges::findRiser(ElementId run) const {
  const auto at = std::ranges::find(m_risers, run, &LandingRiser::run);
  return at != m_risers.end() && !at->curves.isEmpty() ? &*at : nullptr;
}

const LandingRiser* LandingEdges::riserAt(int index) const {
  const auto at = std::ranges::find_if(m_risers, [&](const auto& riser) { return riser.curves.contains(index); });
  return at != m_risers.end() ? &*at : nullptr;
}

const LandingRiser* LandingEdges::joinedRiserAt(int index) const {
  const LandingRiser* riser = riserAt(index);
  return riser && (riser->isJoined() || riser->isOfOtherStorey) ? riser : nullptr;
}

int LandingEdges::findIndex(int tag) const {
  for (int i = 0; i < numCurves(); ++i)
    if (tagAt(i) == tag) return i;
  return -1;
}

Owner<CurveLoop> LandingEdges::copy(const BoundaryRange& range) const {
  auto loop = makeOwner<CurveLoop>();
  for (int i = 0; i < range.length; ++i) loop->appendCopy(*m_boundary->getCurve(range.at(i)));
  return loop;
}

int LandingEdges::getSide(int index) const {
  // The boundary is counter-clockwise: the left edges lead from the start of the upper run to the end of the lower one.
  const int n = numCurves();
  const LandingRiser *before = nullptr, *behind = nullptr;
  int toBefore = n, toBehind = n;
  for (const LandingRiser& riser : m_risers) {
    if (!riser.isJoined() || riser.curves.isEmpty()) continue;
    // The steps are always below n, so the first joined riser sets both neighbours. Hence behind
    // is never null when before is set.
    if (const int steps = (index - riser.curves.last() + n) % n; steps < toBefore) toBefore = steps, before = &riser;
    if (const int steps = (riser.curves.first - index + n) % n; steps < toBehind) toBehind = steps, behind = &riser;
  }
  // With a run ending at curve 0 and another starting at curve 2 of 4, curve 1 is right and curve
  // 3 left.
  return !before || (!before->isRunStart() && behind->isRunStart());
}

Arr<const LandingRiser*> LandingEdges::getOrderedRisers() const {
  Arr<const LandingRiser*> ordered;
  // A riser that runs past the last curve comes first, since curve 0 is already its own. The
  // cyclic order stays the same.
  for (int i = 0; i < numCurves(); ++i)
    if (const LandingRiser* riser = riserAt(i); riser && std::ranges::find(ordered, riser) == ordered.end())
      ordered.append(riser);
  return ordered;
}

// Whether the side lies before the riser in the direction of the boundary.
static bool isBefore(const LandingRiser& riser, int side) { return riser.isRunStart() == (side == 1); }

BoundaryRange LandingEdges::edgesBeside(const LandingRiser& riser, int side) const {
  const Arr<const LandingRiser*> ordered = getOrderedRisers();
  // Compares addresses, so the riser must be one held by this object. A copy gives a range whose
  // count is 0, on which at() would divide by zero.
  const auto at = std::ranges::find(ordered, &riser);
  if (at == ordered.end()) return {};
  const auto place = static_cast<std::size_t>(at - ordered.begin()), n = ordered.size();
  const bool before = isBefore(riser, side);
  // Adding n - 1 steps back by one without going below zero in the unsigned type.
  const BoundaryRange& next = ordered[(place + (before ? n - 1 : 1)) % n]->curves;
  return before ? next.upTo(riser.curves) : riser.curves.upTo(next);
}

BoundaryCurveEnd LandingEdges::edgeBeside(const LandingRiser& riser, int side) const {
  // Where another riser touches this one, the index is that riser's curve, although edgesBeside is
  // empty there.
  return isBefore(riser, side) ? BoundaryCurveEnd{riser.curves.before(), 1} : BoundaryCurveEnd{riser.curves.after(), 0};
}

BoundaryCurveEnd LandingEdges::outermostRiserCurve(const LandingRiser& riser, int side) const {
  return isBefore(riser, side) ? BoundaryCurveEnd{riser.curves.first, 0} : BoundaryCurveEnd{riser.curves.last(), 1};
}
