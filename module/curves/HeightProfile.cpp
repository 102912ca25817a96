#include "curves/HeightProfile.h"

#include "Tarvek/Numbers.h"

double DistinctPointValues::getEndHeight() const {
  return std::abs(second.second - first.second) <= almostZero ? second.second : last.second;
}

std::optional<DistinctPointValues> extractDistinctPointValues(HeightProfile profile) {
  for (int i = 1; i < profile.count(); ++i)
    if (profile[i].first < profile[i - 1].first) std::swap(profile[i - 1], profile[i]);
  const auto repeated =
      std::ranges::unique(profile, [](const auto& a, const auto& b) { return doublesAlmostEqual(a.first, b.first); });
  profile.erase(repeated.begin(), repeated.end());
  if (profile.count() < 2) return {};
  return DistinctPointValues{profile[0], profile[1], profile.back()};
}
