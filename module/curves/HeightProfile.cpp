/*
 * Reads and edits height profiles. One function reduces its own copy to three telling points; the
 * other two change the caller's profile in place, dropping points that lie on the line between
 * their neighbours or shifting one point so that a level stretch ends where the slope begins.
 */
#include "curves/HeightProfile.h"

#include "Tarvek/Numbers.h"

// Heights 0, 0, 5 give 0, while 0, 1, 5 give 5.
double DistinctPointValues::getEndHeight() const {
  return std::abs(second.second - first.second) <= almostZero ? second.second : last.second;
}

std::optional<DistinctPointValues> extractDistinctPointValues(HeightProfile profile) {
  // Parameters 3, 1, 2 come out sorted, but 3, 2, 1 become 2, 1, 3.
  for (int i = 1; i < profile.count(); ++i)
    if (profile[i].first < profile[i - 1].first) std::swap(profile[i - 1], profile[i]);
  const auto repeated =
      std::ranges::unique(profile, [](const auto& a, const auto& b) { return doublesAlmostEqual(a.first, b.first); });
  profile.erase(repeated.begin(), repeated.end());
  if (profile.count() < 2) return {};
  return DistinctPointValues{profile[0], profile[1], profile.back()};
}

void joinStretchesOfOneSlope(HeightProfile& profile) {
  // After a removal the index stays, because the next point has moved into its place and has new
  // neighbours.
  for (int i = 1; i + 1 < profile.count();) {
    const auto [from, low] = profile[i - 1];
    const auto [at, height] = profile[i];
    const auto [to, high] = profile[i + 1];
    const bool isBetween = isStrictlyBetween(from, at, to);
    // Testing isBetween first also keeps the divisor from being zero.
    if (isBetween && std::abs(low + (high - low) * (at - from) / (to - from) - height) <= vertexTolerance)
      profile.removeAt(i);
    else
      ++i;
  }
}

void adjustHeightProfilePoint(double stairsSlope, HeightProfile& profile, int index,
                              std::optional<std::pair<double, double>> before,
                              std::optional<std::pair<double, double>> after, bool keepBefore) {
  if (index == -1) index = profile.count() - 3;
  // Without `before` the following point stands in for it, so the last point can't be moved then.
  if (index < 1 || index >= profile.count() - (before ? 0 : 1)) return;
  if (!after && index < profile.count() - 2) after = profile[index + (before ? 1 : 2)];
  const auto [param, height] = before ? *before : profile[index + 1];
  const bool hasSpan = after && !doublesAlmostEqual(after->first, param);
  double slope = hasSpan ? (after->second - height) / (after->first - param) : 0;
  if (slope < almostZero) slope = stairsSlope;

  const auto [previousParam, level] = profile[index - 1];
  if (std::abs(slope) <= almostZero) {
    profile[index] = {param, height};
  } else if (!keepBefore) {
    profile[index] = {param, level};
  } else {
    // With `before` at (10, 5), level 3 and slope 0.5 the knee lies at 10 - 2 / 0.5 = 6; if the
    // previous point is at 7, the knee falls back to 7.
    const double knee = param + (param > previousParam ? -1 : 1) * (height - level) / slope;
    const bool isBeyondPrevious =
        std::abs(knee - previousParam) > vertexTolerance && isStrictlyBetween(previousParam, knee, param);
    profile[index] = {isBeyondPrevious ? knee : previousParam, level};
  }
}
