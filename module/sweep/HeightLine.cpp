#include "sweep/HeightLine.h"

#include <ranges>
#include <span>

#include "curves/DrawnCurves.h"
#include "sweep/SweepCurves.h"
#include "sweep/TreadWalk.h"

namespace {

// All but the first. Equally far ones are alike needed, so that the line is the same in either direction.
void appendNeededKnots(std::span<const HeightKnot> knots, double tolerance, HeightLine& kept) {
  const HeightKnot &from = knots.front(), &to = knots.back();
  const auto findDistance = [&](const HeightKnot& knot) {
    if (to.param <= from.param) return 0.;
    const double share = (knot.param - from.param) / (to.param - from.param);
    return std::abs(knot.height - std::lerp(from.height, to.height, share));
  };
  const double most = std::ranges::max(knots | std::views::transform(findDistance));
  if (knots.size() < 3 || !(most > tolerance)) return kept.push_back(to);
  // Of a drawn curve they are so but for a hair.
  const double equallyFar = most - std::clamp(tolerance, 0., vertexTolerance);
  std::size_t first = 0;
  for (std::size_t i = 1; i < knots.size(); ++i)
    if (i + 1 == knots.size() || findDistance(knots[i]) >= equallyFar) {
      appendNeededKnots(knots.subspan(first, i + 1 - first), tolerance, kept);
      first = i;
    }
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
  HeightLine kept{line.front()};
  appendNeededKnots(line, tolerance, kept);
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
