#include "sweep/PathPasses.h"

#include <span>

namespace {

// Consecutive segments with one option, and the segments beside them.
struct SlopeRow {
  std::size_t first;
  std::span<const SegmentSlope> segments;
  const SegmentSlope *previous, *next;
};

std::vector<SlopeRow> findSlopeRows(const std::vector<SegmentSlope>& all, RailingSlopeOption::Enum option) {
  std::vector<SlopeRow> rows;
  for (std::size_t first = 0, behind; first < all.size(); first = behind + 1) {
    for (behind = first; behind < all.size() && all[behind].option == option;) ++behind;
    if (behind > first)
      rows.push_back({first, std::span(all).subspan(first, behind - first), first > 0 ? &all[first - 1] : nullptr,
                      behind < all.size() ? &all[behind] : nullptr});
  }
  return rows;
}

double heightOfFlatRow(const SlopeRow& row) {
  const auto usable = [](const SegmentSlope* s) { return s && s->option != RailingSlopeOption::Sloped ? s : nullptr; };
  const SegmentSlope *previous = usable(row.previous), *next = usable(row.next);
  if (!previous && !next) return (row.segments.front().heights[0] + row.segments.back().heights[1]) / 2;
  if (previous && next && previous->isLevelAt[1] == next->isLevelAt[0])
    return (previous->heights[1] + next->heights[0]) / 2;
  return previous && (!next || previous->isLevelAt[1]) ? previous->heights[1] : next->heights[0];
}

}  // namespace

std::vector<NewSegmentHeights> computeFlatOptionHeights(const std::vector<SegmentSlope>& segments) {
  std::vector<NewSegmentHeights> result;
  for (const SlopeRow& row : findSlopeRows(segments, RailingSlopeOption::Flat)) {
    const double height = heightOfFlatRow(row);
    for (std::size_t i = 0; i < row.segments.size(); ++i) result.push_back({row.first + i, height, height});
  }
  return result;
}

std::vector<NewSegmentHeights> computeSlopedOptionHeights(const std::vector<SegmentSlope>& segments) {
  std::vector<NewSegmentHeights> result;
  for (const SlopeRow& row : findSlopeRows(segments, RailingSlopeOption::Sloped)) {
    double length = 0;
    for (const SegmentSlope& segment : row.segments) length += segment.flatLength;
    if (length < almostZero) continue;
    double height = row.previous ? row.previous->heights[1] : row.segments.front().heights[0];
    const double slope = ((row.next ? row.next->heights[0] : row.segments.back().heights[1]) - height) / length;
    for (std::size_t i = 0; i < row.segments.size(); ++i) {
      result.push_back({row.first + i, height, height + slope * row.segments[i].flatLength});
      height = result.back().end;
    }
  }
  return result;
}
