#pragma once
#include <optional>

#include "Tarvek/Arr.h"

// Strictly, whichever of the outer two is the larger.
constexpr bool isStrictlyBetween(double a, double b, double c) { return (b > a && c > b) || (a > b && b > c); }

// Heights along a curve: pairs of a parameter and the height there.
using HeightProfile = Arr<std::pair<double, double>>;

// The first two points and the last one, of those at different parameters.
struct DistinctPointValues {
  std::pair<double, double> first, second, last;

  // A profile that begins level counts as level.
  double getEndHeight() const;
};
// None with fewer than two. Neighbours in the wrong order are exchanged first, in one pass.
std::optional<DistinctPointValues> extractDistinctPointValues(HeightProfile profile);

// Leaves the ends and the points at which the slope changes.
void joinStretchesOfOneSlope(HeightProfile& profile);

// Moves the point at the index (-1: the third last; 0: none) to the height of the one before it: straight below
// `before`, or with `keepBefore` to where the slope from `before` to `after` reaches that height. The two default to
// the points that follow; `stairsSlope`, by the parameter, serves where they do not rise.
void adjustHeightProfilePoint(double stairsSlope, HeightProfile& profile, int index,
                              std::optional<std::pair<double, double>> before,
                              std::optional<std::pair<double, double>> after, bool keepBefore);
