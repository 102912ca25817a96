#include "sweep/HeightLine.h"

#include <limits>
#include <span>

#include "curves/DrawnCurves.h"
#include "sweep/SweepCurves.h"
#include "sweep/TreadWalk.h"

namespace {

double findDistance(const HeightKnot& knot, const HeightKnot& from, const HeightKnot& to) {
  if (to.param <= from.param) return 0;
  return knot.height - std::lerp(from.height, to.height, (knot.param - from.param) / (to.param - from.param));
}

// The line bends at the knots that lie farthest off it, and so on between those. Which they are, and whether they are
// far enough, may depend on a hair in a drawing. So there is no sharp limit: a knot that is hardly needed bends the
// line but a little.
HeightLine straighten(std::span<const HeightKnot> knots, double tolerance) {
  const double hair = std::clamp(tolerance, std::numeric_limits<double>::min(), drawingTolerance / 2);
  std::vector<double> distances;
  for (const HeightKnot& knot : knots) distances.push_back(findDistance(knot, knots.front(), knots.back()));
  const double most = std::abs(std::ranges::max(distances, {}, [](double d) { return std::abs(d); }));
  HeightLine line(knots.begin(), knots.end());
  for (std::size_t i = 1; i + 1 < line.size(); ++i) line[i].height -= distances[i];
  if (knots.size() < 3 || !(most > tolerance)) return line;

  const auto needOf = [&](std::size_t i) { return std::clamp(2 - (most - std::abs(distances[i])) / hair, 0., 1.); };
  std::vector<std::size_t> needed;
  for (std::size_t i = 1; i + 1 < knots.size(); ++i)
    if (needOf(i) > 0) needed.push_back(i);
  std::ranges::stable_sort(needed, std::greater(), needOf);
  const double share = std::min((most - tolerance) / hair, 1.);
  const HeightLine straight = line;
  for (std::size_t count = 1; count <= needed.size(); ++count) {
    const double weight = share * (needOf(needed[count - 1]) - (count < needed.size() ? needOf(needed[count]) : 0));
    if (weight <= 0) continue;
    std::vector<std::size_t> bends(needed.begin(), needed.begin() + static_cast<std::ptrdiff_t>(count));
    bends.push_back(knots.size() - 1);
    std::ranges::sort(bends);
    for (std::size_t first = 0; const std::size_t last : bends) {
      const HeightLine part = straighten(knots.subspan(first, last + 1 - first), tolerance);
      for (std::size_t i = first + 1; i <= last; ++i)
        line[i].height += weight * (part[i - first].height - straight[i].height);
      first = last;
    }
  }
  return line;
}

}  // namespace

double getHeightAt(const HeightLine& line, double param) {
  const auto after = std::ranges::lower_bound(line, param, {}, &HeightKnot::param);
  if (after == line.begin() || after == line.end()) return (after == line.end() ? line.back() : *after).height;
  const HeightKnot& before = *(after - 1);
  return std::lerp(before.height, after->height, (param - before.param) / (after->param - before.param));
}

void flipHeightLine(HeightLine& line) {
  std::ranges::reverse(line);
  for (HeightKnot& knot : line) knot.param = -knot.param;
}

HeightLine cutHeightLine(const HeightLine& line, const Interval& range) {
  HeightLine part{{range.start, getHeightAt(line, range.start)}};
  for (const HeightKnot& knot : line)
    if (knot.param >= range.start && knot.param <= range.end) part.push_back(knot);
  part.push_back({range.end, getHeightAt(line, range.end)});
  return part;
}

HeightLine simplifyHeightLine(const HeightLine& line, double tolerance) {
  if (line.size() < 3) return line;
  const HeightLine straight = straighten(line, tolerance);
  HeightLine kept{line.front()};
  for (std::size_t i = 1; i + 1 < straight.size(); ++i)
    if (std::abs(findDistance(straight[i], kept.back(), straight[i + 1])) > almostZero) kept.push_back(straight[i]);
  kept.push_back(line.back());
  return kept;
}

std::vector<LiftedPiece> liftCurve(const GCurve& flatCurve, HeightLine line) {
  if (line.empty()) return {};
  const Interval range = flatCurve.getEndParams();
  const double shortest = std::min(TreadWalk::getParamTolerance(flatCurve), range.length() / 4);
  line.insert(line.begin(), {range.start, line.front().height});
  line.push_back({range.end, line.back().height});
  line = simplifyHeightLine(line, 1e-7);

  std::vector<LiftedPiece> pieces;
  double from = range.start;
  for (std::size_t i = 1; i < line.size(); ++i) {
    const double to = line[i].param > range.end - shortest ? range.end : line[i].param;
    if (to - from < shortest) continue;
    Owner<GCurve> flat = flatCurve.copy();
    flat->boundCurve(std::exchange(from, to), to);
    Owner<GCurve> lifted = StairsStringerRailUtil::makeSlopedCurve(flat.get(), line[i - 1].height, line[i].height);
    if (!lifted) return {};
    pieces.push_back({std::move(flat), std::move(lifted)});
  }
  return pieces;
}
