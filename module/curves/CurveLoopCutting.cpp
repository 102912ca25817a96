/*
 * Cuts pairs of plan and 3D loops at the places where a cut line crosses them. The plan form is
 * copied to the height of the cut line and intersected there; findPlanPositionNearestElevation
 * chooses among the crossings with the help of the 3D form, and both forms are then split, each at
 * its own position. Rails add a check of their rise, alternative cut lines and a note of where the
 * cut was made. Paths use the first and the last crossing and are shortened by a distance at each.
 */
#include "curves/CurveLoopCutting.h"

#include "Tarvek/Vectors.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopUtils.h"
#include "curves/CutLineCrossings.h"
#include "frame/Warn.h"

using namespace StairsGRepUtils;

namespace {
// Rails should rise curve by curve; one that does not is cut all the same.
void warnOfFallingCurves(const CurveLoop& rail) {
  // Lower than any real height, so the first curve is compared only with itself.
  double previous = -1e30;
  for (const auto& curve : rail.getCurveArray()) {
    const double start = curve->getEnd(0).z, end = curve->getEnd(1).z;
    // Level curves pass, and so does a start at the height of the previous end.
    if (start <= previous - almostZero || end <= start - almostZero) warn("The rail curves should not be downwards.");
    previous = end;
  }
}

// Height of the last point that the cut leaves before it; none when that part is missing.
std::optional<double> endHeightBeforeCut(const RailCut& cut) {
  // cutCurveLoopPair makes both pairs in any case, so the pair can be read here; the loop inside
  // it may still be missing.
  const CurveLoop* before = cut.parts.before->second.get();
  if (!before || before->isEmpty()) return std::nullopt;
  return getCurveLoopEndXYZ(*before, 1).z;
}

// Of crossings at one spot in plan (turns of a spiral) only the one nearest to the elevation stays. In order along the
// loop.
Arr<CurveLoopPosition> keepNearestOfEachSpot(const Arr<CurveLoopPosition>& onPlanLoop, const CurveLoop& loop3D,
                                             double elevation) {
  Arr<Arr<CurveLoopPosition>> spots;
  // Goes backwards, so each group begins with its latest crossing, and the others are compared
  // with that one.
  for (auto position = onPlanLoop.rbegin(); position != onPlanLoop.rend(); ++position) {
    const auto spot = std::find_if(spots.begin(), spots.end(), [&](const auto& members) {
      return vecAlmostEqual(members.front().getPoint(), position->getPoint());
    });
    if (spot == spots.end())
      spots.append({*position});
    else
      spot->append(*position);
  }

  Arr<CurveLoopPosition> kept;
  for (const auto& members : spots) {
    // A lone crossing stays whatever its height; the elevation decides only between several at one
    // spot.
    if (members.count() == 1) {
      kept.append(members.front());
    } else if (const auto nearest = findPlanPositionNearestElevation(members, loop3D, elevation)) {
      // The index counts within the members passed in, not within all crossings.
      kept.append(members[static_cast<std::size_t>(nearest->planIndex)]);
    }
  }
  // The groups were made from the end backwards. The caller takes the first and the last element
  // as the outermost cuts, so the order along the loop must be restored.
  std::sort(kept.begin(), kept.end(), [](const CurveLoopPosition& a, const CurveLoopPosition& b) {
    return std::pair(a.curveIndex, a.param) < std::pair(b.curveIndex, b.param);
  });
  return kept;
}
}  // namespace

CutLinePair cutCurveLoopPair(const CurveLoopPosition& onPlanLoop, const CurveLoopPosition& on3DLoop) {
  SplitCurveLoop plan = splitCurveLoopAtPosition(onPlanLoop);
  SplitCurveLoop spatial = splitCurveLoopAtPosition(on3DLoop);
  return {makeOwner<CurveLoopPair>(std::move(plan.before), std::move(spatial.before)),
          makeOwner<CurveLoopPair>(std::move(plan.after), std::move(spatial.after))};
}

std::optional<CutLinePair> cutCurveLoopByCutLine(const CurveLoop& cutLine, const CurveLoopPair& curves) {
  if (!curves.isValid()) return warnAnd("invalid cut curves.", std::nullopt);
  const double height = getCurveLoopHeight(cutLine);
  const Owner<CurveLoop> plan = copyCurveLoopAtElevation(*curves.first, height);
  const auto records = intersectCurveLoops(*plan, cutLine, true, true, false);

  // A symbol in the middle of the cut line does not cut.
  const int lastCurve = cutLine.numCurves() - 1;
  // Positions are collected along the cut line, and their counterparts on the curves are kept.
  // With a single curve in the cut line the second collection is skipped, else each crossing would
  // be listed twice.
  Arr<CurveLoopPosition> onPlan = collectIntersectionsOnCurve(records, cutLine, 0).onOther;
  if (lastCurve > 0)
    for (const CurveLoopPosition& position : collectIntersectionsOnCurve(records, cutLine, lastCurve).onOther)
      onPlan.append(position);
  const auto chosen = findPlanPositionNearestElevation(onPlan, *curves.second, height);
  if (!chosen) return std::nullopt;
  return cutCurveLoopPair(onPlan[static_cast<std::size_t>(chosen->planIndex)], chosen->on3DLoop);
}

std::optional<CutLinePair> cutCurveLoopByCutLines(const CurveLoop* primary, const CurveLoop* secondary,
                                                  const CurveLoopPair& curves) {
  if (!primary) return warnAnd("Invalid cut mark!", std::nullopt);
  auto parts = cutCurveLoopByCutLine(*primary, curves);
  if (!parts || !secondary) return parts;
  auto beyond = cutCurveLoopByCutLine(*secondary, curves);
  if (!beyond) return std::nullopt;
  // Each line cuts the whole curves by itself. With the first cut at 4 and the second at 6 on a
  // path from 0 to 10, the parts are 0 to 4 and 6 to 10.
  parts->after = std::move(beyond->after);
  return parts;
}

std::optional<RailCut> cutRailCurvesBySingleCutLine(const CurveLoop& cutLine, const CurveLoopPair& rail) {
  if (!rail.isValid()) return warnAnd("invalid cut curves.", std::nullopt);
  warnOfFallingCurves(*rail.second);
  const double height = getCurveLoopHeight(cutLine);
  const Owner<CurveLoop> plan = copyCurveLoopAtElevation(*rail.first, height);
  // Here all curves of the cut line count, the middle ones too. Collecting by the cut line makes
  // the index of a crossing its ordinal along that line, which goes into the result.
  const CollectedCrossings crossings =
      collectIntersectionsOnCurveLoop(intersectCurveLoops(*plan, cutLine, true, true, false), cutLine);
  const auto chosen = findPlanPositionNearestElevation(crossings.onOther, *rail.second, height);
  if (!chosen) return std::nullopt;
  const auto index = static_cast<std::size_t>(chosen->planIndex);
  const CurveLoopPosition& onRail = crossings.onOther[index];
  // The position on the cut line points into the caller's loop, so that loop must outlive the
  // result.
  return RailCut{
      cutCurveLoopPair(onRail, chosen->on3DLoop), crossings.onLoop[index], {chosen->planIndex, onRail.param}};
}

std::optional<RailCut> cutRailCurvesByCutLine(const CurveLoop& cutLine, const CurveLoopPair& rail,
                                              const CurveLoop* alternative1, const CurveLoop* alternative2) {
  if (!rail.isValid() || rail.second->isEmpty()) return warnAnd("invalid cut curves.", std::nullopt);
  const auto [start, end] = getCurveLoopEndXYZs(*rail.second);
  // Compares only the two ends of the whole rail: a level rail passes, and a single falling curve
  // merely causes a warning later.
  if (end.z <= start.z - almostZero) return warnAnd("The rail curves should not be downwards.", std::nullopt);

  if (auto cut = cutRailCurvesBySingleCutLine(cutLine, rail)) return cut;
  auto cut1 = alternative1 ? cutRailCurvesBySingleCutLine(*alternative1, rail) : std::nullopt;
  auto cut2 = alternative2 ? cutRailCurvesBySingleCutLine(*alternative2, rail) : std::nullopt;
  // At most one alternative hit: that one is returned, or none.
  if (!cut1 || !cut2) return cut1 ? std::move(cut1) : std::move(cut2);
  const auto height1 = endHeightBeforeCut(*cut1), height2 = endHeightBeforeCut(*cut2);
  if (!height1 || !height2) return warnAnd("Invalid cut results.", std::nullopt);
  // With ends at 2.5 and 3.0 the second cut is returned, and also when both are equal.
  return *height1 > *height2 ? std::move(cut1) : std::move(cut2);
}

std::optional<CutLinePair> cutPathAtCutLine(const CurveLoop& straightCutLine, const CurveLoopPair& path,
                                            double offset) {
  CurveLoopPair moved(path);
  // The copy of an invalid pair has neither loop, so this test covers the 3D form as well.
  if (!moved.first) return warnAnd("Invalid stair path.", std::nullopt);
  const double height = getCurveLoopHeight(straightCutLine);
  moveCurveLoopToElevation(moved.first.get(), height);

  // Overlaps count here, so a path that runs along the cut line has a crossing at both ends of the
  // shared stretch, and the stretch is left out.
  const CollectedCrossings crossings = collectIntersectionsOnCurveLoop(
      intersectCurveLoops(*moved.first, straightCutLine, true, true, true), *moved.first);
  const Arr<CurveLoopPosition> cuts = keepNearestOfEachSpot(crossings.onLoop, *moved.second, height);
  if (cuts.empty()) return warnAnd("no intersection", std::nullopt);

  CutLinePair parts;
  CurveLoopRange before{{*moved.first, 0}, cuts.front(), true};
  if (shortenRangeAtEnd(before, 1, offset)) parts.before = makeCurveLoopPair(before, moved);
  // With a single crossing, first and last are the same. On a straight path cut at 5 with an
  // offset of 0.5, the parts end at 4.5 and begin at 5.5.
  CurveLoopRange after{cuts.back(), {*moved.first, 1}, true};
  if (shortenRangeAtEnd(after, 0, offset)) parts.after = makeCurveLoopPair(after, moved);
  return parts;
}
