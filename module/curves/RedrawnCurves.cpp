#include "curves/RedrawnCurves.h"

#include <map>

// How far the ends lie apart, by the lengths of both: 1 for lines that follow each other.
static double findDistance(const RedrawnCurve& a, const RedrawnCurve& b) {
  return (vecDist(a.start, b.start) + vecDist(a.end, b.end)) / (vecDist(a.start, a.end) + vecDist(b.start, b.end));
}

std::vector<std::pair<int, int>> matchRedrawnCurves(const std::vector<RedrawnCurve>& before,
                                                    const std::vector<RedrawnCurve>& after) {
  std::multimap<double, std::pair<int, int>> byDistance;
  for (const RedrawnCurve& old : before)
    for (const RedrawnCurve& now : after)
      if (const double distance = findDistance(old, now); distance < 0.5)
        byDistance.emplace(distance, std::pair(old.id, now.id));
  std::vector<std::pair<int, int>> pairs;
  for (const auto& [distance, match] : byDistance) {
    const auto isTaken = [&, &match = match](const auto& pair) {
      return pair.first == match.first || pair.second == match.second;
    };
    if (std::ranges::none_of(pairs, isTaken)) pairs.push_back(match);
  }
  return pairs;
}
