#include "stairs/landing/LandingRiserRecognition.h"

#include <set>

#include "Orbisk/CurveLoop.h"
#include "curves/SharedSides.h"
#include "frame/Warn.h"
#include "layout/CurveLoopOverlap.h"
#include "stairs/component/ComponentMatching.h"

namespace {
struct RiserInterval {
  LoopInterval interval;
  ElementId run;
};
struct RiserIntervalLess {
  bool operator()(const RiserInterval& a, const RiserInterval& b) const {
    return LoopIntervalLess()(a.interval, b.interval);
  }
};
using RiserIntervals = std::multiset<RiserInterval, RiserIntervalLess>;  // flights that overlap may begin at one place

// A run that was turned about its end, or dragged by hand, stays joined, and its way remains free: as wide as the run.
std::optional<LoopInterval> findTurnedRiser(const CurveLoop& riser, const CurveLoop& raw) {
  const auto* line = riser.numCurves() == 1 ? as<GLine>(riser.first()) : nullptr;
  for (int i = 0; line && i < raw.numCurves(); ++i) {
    const auto* edge = as<GLine>(raw.getCurve(i));
    const XYZ middle = line->evaluate(0.5, true);
    if (!edge || edge->closestPoint(middle, false).distance > joinDistance) continue;
    const double at = edge->invertPoint(middle), half = line->approxLength() / edge->approxLength() / 2;
    return LoopInterval{i, i, std::max(at - half, 0.), std::min(at + half, 1.)};
  }
  return {};
}

RiserIntervals findRiserIntervals(const CurveLoop& raw, const Arr<JoinedRiser>& risers) {
  RiserIntervals found;
  for (const JoinedRiser& riser : risers) {
    std::array<LoopIntervals, 2> overlaps;
    // A run may be joined across a hair.
    if (findCurveLoopsOverlap(riser.curves.get(), &raw, joinDistance + almostZero, overlaps, false) != ErrCode::ok)
      warn("Failed to findCurveLoopsOverlap");
    else if (!overlaps[1].empty())
      for (const LoopInterval& interval : overlaps[1]) found.insert({interval, riser.run});
    else if (const auto interval = findTurnedRiser(*riser.curves, raw))
      found.insert({*interval, riser.run});
  }
  return found;
}

// A piece of a raw curve between normalised parameters, and the run whose riser it is.
struct Piece {
  double start, end;
  ElementId run;
  int number = 0;  // among the pieces of its curve, the too short ones included
};

std::vector<Piece> cutCurve(int curve, const RiserIntervals& risers) {
  std::vector<Piece> pieces;
  double end = 0;
  for (const auto& [interval, run] : risers) {
    if (interval.startCurve != curve) continue;
    const double start = std::max(interval.startParam, end);
    if (interval.endParam <= start) continue;
    if (!doublesAlmostEqual(start, end)) pieces.push_back({end, start, invalidElementId});
    pieces.push_back({start, interval.endParam, run});
    end = interval.endParam;
  }
  if (!pieces.empty() && !doublesAlmostEqual(end, 1)) pieces.push_back({end, 1, invalidElementId});
  return pieces;
}

Owner<GCurve> copyPiece(const GCurve& curve, const Piece& piece) {
  Owner<GCurve> copy = curve.copy();
  copy->trim(piece.start, piece.end);
  return copy;
}

// What is too short for a curve of its own goes to the piece before it, at the start to the one after it.
std::vector<Piece> withoutShortPieces(const GCurve& curve, std::vector<Piece> pieces) {
  std::vector<Piece> kept;
  int number = 0;
  for (Piece& piece : pieces) {
    piece.number = number++;
    const Owner<GCurve> copy = copyPiece(curve, piece);
    // Beside a riser a hair may be left: the run and the landing are each as exact as a drawing.
    if (copy->isTooShort() || (!piece.run.isValid() && copy->approxLength() < 2 * drawingTolerance)) continue;
    if (kept.empty())
      piece.start = 0;
    else
      kept.back().end = piece.start;
    kept.push_back(piece);
  }
  if (!kept.empty()) kept.back().end = 1;
  return kept;
}

// Of ascending indexes on a boundary of n curves. They may lie around its start.
std::pair<int, int> getRange(const std::vector<int>& indexes, int n) {
  if (indexes.front() != 0 || indexes.back() != n - 1) return {indexes.front(), indexes.back()};
  for (std::size_t i = 1; i < indexes.size(); ++i)
    if (indexes[i] - indexes[i - 1] > 1) return {indexes[i], indexes[i - 1]};
  return {-1, -1};
}
}  // namespace

SplitLandingBoundary splitLandingBoundary(const CurveLoop& raw, const Arr<JoinedRiser>& risers, bool flip,
                                          const TagOfPiece& tagOf) {
  SplitLandingBoundary split{makeOwner<CurveLoop>(), {}};
  CurveLoop& boundary = *split.boundary;
  boundary.setIsOpen(false);
  const auto append = [&](const GCurve& curve, Owner<GCurve> piece, int number) {
    piece->setId(tagOf(curve, number));
    boundary.append(std::move(piece));
  };

  const RiserIntervals intervals = findRiserIntervals(raw, risers);
  crs::Map<ElementId, std::vector<CurveId>> curvesOfRun;
  for (int i = 0; i < raw.numCurves(); ++i) {
    const GCurve& curve = *raw.getCurve(i);
    const std::vector<Piece> pieces = withoutShortPieces(curve, cutCurve(i, intervals));
    if (pieces.empty()) append(curve, curve.copy(), -1);
    for (const Piece& piece : pieces) {
      append(curve, copyPiece(curve, piece), piece.number);
      if (piece.run.isValid()) curvesOfRun[piece.run].push_back(boundary.last()->getId());
    }
  }

  // The solids of the two share that side, so it must be one line.
  SharedSides sides;
  for (const JoinedRiser& riser : risers) sides.add(*riser.curves);
  sides.giveTo(boundary, joinDistance);

  const int n = boundary.numCurves();
  for (const auto& [run, ids] : curvesOfRun) {
    std::vector<int> indexes;
    for (int i = 0; i < n; ++i)
      if (std::ranges::count(ids, boundary.getCurve(i)->getId())) indexes.push_back(i);
    const auto [from, to] = indexes.empty() ? std::pair(-1, -1) : getRange(indexes, n);
    if (from < 0)
      warn("invalid index");
    else
      split.risers[run] = flip ? std::pair(n - 1 - to, n - 1 - from) : std::pair(from, to);
  }
  if (flip) boundary.flip();
  return split;
}
