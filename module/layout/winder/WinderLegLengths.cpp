/*
 * Lays treads of equal depth along a centre line that rounds each corner as a quarter circle of
 * radius runWidth / 2. Both functions derive the angle one tread takes, fit treads to the arc,
 * subtract these from the total and put the rest on the straight legs. Lengths run to the sharp
 * corner, hence the added half widths.
 */
#include "layout/winder/WinderLegLengths.h"

#include <algorithm>

#include "Tarvek/Numbers.h"

namespace {
// What a tread takes of the centre line's arc in a corner.
std::optional<double> findAnglePerTread(double treadDepth, double runWidth) {
  // The depth is a chord of that circle: half the run's width gives 2 * asin(0.5), or 60 degrees.
  const double sine = treadDepth / runWidth;
  // Without the clamp, a sine let through just above 1 would make asin return NaN.
  return sine > almostZero && sine <= 1 + almostZero ? std::optional(2 * std::asin(std::min(sine, 1.))) : std::nullopt;
}

// The treads that begin on an arc, and how far the last one reaches onto the leg after it.
struct ArcTreads {
  int count = 0;
  double overhang = 0;
};
ArcTreads fitTreadsToArc(double angle, double anglePerTread, double treadDepth, double runWidth) {
  const int count = static_cast<int>(std::ceil(angle / anglePerTread));
  // For 90 degrees at 60 each, count is 2 and 30 degrees remain after the last tread begins, so
  // half is 15.
  const double half = (angle - (count - 1) * anglePerTread) / 2, chord = runWidth * std::sin(half);
  const double across = chord * std::sin(half);
  return {count, std::sqrt(std::max(treadDepth * treadDepth - across * across, 0.)) - chord * std::cos(half)};
}
}  // namespace

Arr<double> computeEvenLegLengths(int numTreads, double treadDepth, double runWidth, bool isLShape) {
  const auto anglePerTread = findAnglePerTread(treadDepth, runWidth);
  if (!anglePerTread) return {};
  int perCorner = 1;
  double corner = std::cos(pi / 8) * treadDepth / 2;  // from the corner to the first straight tread
  if (*anglePerTread < pi / 2) {
    // The diagonal tread is centred on the arc, so each side gets half the remainder.
    const ArcTreads beside = fitTreadsToArc((pi / 2 - *anglePerTread) / 2, *anglePerTread, treadDepth, runWidth);
    perCorner += 2 * beside.count;
    corner = beside.overhang + runWidth / 2;
  }
  const int numStraight = numTreads - (isLShape ? 1 : 2) * perCorner;
  if (numStraight < (isLShape ? 2 : 3)) return {};
  if (isLShape) return {(numStraight - numStraight / 2) * treadDepth + corner, numStraight / 2 * treadDepth + corner};
  // Rounds to the nearest third: 4 gives 1, 2, 1 and 5 gives 2, 1, 2.
  const int outer = (numStraight + 1) / 3;
  return {outer * treadDepth + corner, (numStraight - 2 * outer) * treadDepth + 2 * corner,
          outer * treadDepth + corner};
}

std::optional<UShapeLegs> computeUShapeLegLengths(int numTreads, int numMiddleTreads, double treadDepth,
                                                  double runWidth) {
  const auto anglePerTread = findAnglePerTread(treadDepth, runWidth);
  if (!anglePerTread) return std::nullopt;
  const ArcTreads corner =
      *anglePerTread + almostZero < pi / 2 ? fitTreadsToArc(pi / 2, *anglePerTread, treadDepth, runWidth) : ArcTreads();
  const int numOuter = numTreads - 2 * corner.count - numMiddleTreads;
  // Corner treads count outwards from the middle leg, so the overhang lands here.
  const auto outerLeg = [&](int count) { return count * treadDepth + corner.overhang + runWidth / 2; };
  return UShapeLegs{
      {outerLeg(numOuter - numOuter / 2), numMiddleTreads * treadDepth + runWidth, outerLeg(numOuter / 2)}, numOuter};
}
