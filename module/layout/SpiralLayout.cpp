/*
 * Lays out a spiral run as a sequence of arcs, since one arc may not reach all the way round. The
 * total angle is first split into tread counts, then each count gives an arc with its own
 * boundaries, risers and partial layout, and the parts are finally joined in order.
 */
#include "layout/SpiralLayout.h"

#include "frame/Warn.h"
#include "layout/StairsRunLayoutInfo.h"

Arr<int> splitSpiralIntoArcs(double angle, double anglePerTread) {
  constexpr double widest = getMaxHelixAngle_();
  const auto treadsIn = [&](double part) { return static_cast<int>(std::lround((part + almostZero) / anglePerTread)); };
  // Written as a negation so that NaN ends here too. The limits also keep the tread counts within
  // the range of an int.
  if (!(std::max(angle, widest) / anglePerTread < 1e9 && angle / anglePerTread < StairsRunLayoutInfo::mostRisers))
    return {};
  const int mostTreads = treadsIn(widest);
  if (mostTreads < 1) return {};
  Arr<int> counts;
  for (double rest = std::max(angle, anglePerTread); rest > anglePerTread - almostZero;
       rest -= counts.back() * anglePerTread) {
    // Two equal arcs are better than a full one and a sliver.
    const bool leavesSliver =
        widest + almostZero < rest && rest < 2 * widest - almostZero && treadsIn(rest) % mostTreads < 3;
    // With treads of 15 degrees, a full arc holds 21. For 345 degrees, 23 treads leave a remainder
    // of 2, so the arcs get 12 and 11; for 360 degrees the remainder is 3, and they get 21 and 3.
    counts.append(leavesSliver ? (treadsIn(rest) + 1) / 2 : treadsIn(std::min(widest, rest)));
  }
  return counts;
}

Err generateSpiralLayout(const GArc& centreLine, const Interval& angles, double anglePerTread, double width,
                         StairsRunLayoutInfo& layout) {
  const XYZ axis = centreLine.getPlaneNormal();
  Arr<StairsRunLayoutInfo> parts;
  double start = angles.start;
  for (const int numTreads : splitSpiralIntoArcs(angles.length(), anglePerTread)) {
    // One tread longer, so that the last riser surely crosses it.
    GArc arc(centreLine);
    arc.boundCurve(start, start + (numTreads + 1) * anglePerTread);
    // Advances without the extra tread, so neighbouring arcs overlap by one. For 12 and 11 treads
    // of 15 degrees from 0, the arcs span 0 to 195 and 180 to 360.
    start += numTreads * anglePerTread;
    OwnerArr<GCurve> boundaries, risers;
    if (layout.generateRunLayoutCrvs(&arc, axis, width, anglePerTread, numTreads + 1, boundaries, risers) !=
            ErrCode::ok ||
        boundaries.count() != 2)
      return warnAnd("Fail to generate spiral run layout");
    // About an axis that points down, left and right come out exchanged.
    const bool isClockwise = axis.z < 0;
    if (isClockwise)
      for (Owner<GCurve>& riser : risers) riser->flip();
    std::array<OwnerArr<GCurve>, 2> sides;
    for (int side : {0, 1}) sides[side].append(std::move(boundaries[isClockwise ? 1 - side : side]));
    if (parts.emplace_back().generateRunLayout(sides, risers) != ErrCode::ok)
      return warnAnd("fail to generate run layout");
  }
  // Reached without parts when the split gave no arcs, since an arc that fails has returned
  // already.
  if (parts.empty()) return warnAnd("fail to generate stairs run layout info. Maybe the height is too small.");
  layout.takeOverInSequence(std::move(parts));
  return ErrCode::ok;
}
