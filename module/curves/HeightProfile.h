#pragma once
#include <optional>

#include "Tarvek/Arr.h"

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
