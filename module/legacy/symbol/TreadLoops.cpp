/*
 * Builds the closed outline of a tread from two neighbouring riser lines and the stretches of the
 * left and right boundary between them. Both loop makers walk around the tread by joining the same
 * two helpers, one for a boundary and one for a riser, so each piece must start where the one
 * before it ended. The plain loop relies on the stored intersections alone, while the trimmed one
 * also offsets its sides and then brings the curves together again. Separate helpers find a riser
 * by its line and clear a loop of lines that run back on themselves.
 */
#include "legacy/symbol/TreadLoops.h"

#include "Orbisk/Relations.h"
#include "curves/GeneratedIds.h"
#include "curves/StairsGapTagHelper.h"
#include "frame/Warn.h"
#include "sweep/SweepCurves.h"

// The order of the ids is that of the segments, and addRiserToLoop relies on it to pair each id
// with its curve.
Arr<ElementId> getRiserLineIds(const IntStairInfo& riser) {
  if (!riser.m_pMultiSegRiser) return {riser.m_curveId};
  Arr<ElementId> ids;
  for (const SegmentCurve& segment : riser.m_pMultiSegRiser->m_segmentCurve) ids.append(segment.m_segId);
  return ids;
}

namespace StairsRailingGRepConstructionUtils {
namespace {

// A given counter hands out its value and then falls by one, so 5 is followed by 4 across all
// pieces of a loop. Without one, the id comes from the line's element.
CurveId nextLoopCurveId(int* tagCounter, ElementId line) {
  return static_cast<CurveId>(tagCounter ? (*tagCounter)-- : registerUniqueTagForElementId(line));
}

// A curve that vanishes by its offset is left out.
void appendToLoop(CurveLoop& loop, Owner<GCurve> curve, bool flip, double offset) {
  // The flip must come before the offset, as the side to which a curve moves depends on its
  // direction.
  if (flip) curve->flip();
  if (std::abs(offset) > almostZero) StairsRailingGeometryUtils::offsetCurveKeepingTag(curve, offset);
  if (curve) loop.append(std::move(curve));
}

const GCurve* getCurveOfRiser(const ControlledDocAccess& access, const IntStairInfo& riser, int segment) {
  return riser.m_pMultiSegRiser ? riser.getOneMultiSegmentCurve(access, segment) : riser.getSingleRiserCurve(access);
}

// A riser at an end of a boundary curve may meet another place, or the next curve, once it is moved up the run. At an
// inner corner it falls short of that curve.
void findShiftedLegacyRiserIntersection(const ControlledDocAccess& access, const IntStairInfo& riser, int& index,
                                        double& param, double shift, bool left, const Arr<BdryCurveInfo>& boundary) {
  const GCurve* curve = getCurveOfRiser(access, riser, left ? 0 : -1);
  const Owner<GCurve> moved = curve ? curve->offset(shift) : nullptr;
  if (!moved || !boundary.isValidIndex(index)) return;
  const Interval ends = boundary[static_cast<std::size_t>(index)].m_pCurve->getEndParams();
  const bool isAtEnd = std::abs(param - ends.end) <= almostZero;
  // The boundary curves are listed from the top of the run down, but each runs upwards. At the end
  // of curve 3 the next one up is therefore curve 2, while at its start the riser stays on curve
  // 3. A riser that meets neither end keeps its place.
  const int met = index - isAtEnd;
  if (met < 0 || (!isAtEnd && std::abs(param - ends.start) > almostZero)) return;
  const CurveMeetings meetings = intersectCurves(*moved, *boundary[static_cast<std::size_t>(met)].m_pCurve, false);
  // Index and parameter change together, and only for a single clear meeting point. Otherwise the
  // caller keeps the unshifted values.
  if (meetings.relation != CurveRelation::Points || meetings.count() != 1) return;
  index = met;
  param = meetings.paramsB.front();
}

}  // namespace

// Walks from the start to the end index, where forward means rising indices and flipped curves.
// Going forward from 1 to 3, curve 1 runs from startParam down to its low end, curve 2 in full,
// and curve 3 from its high end to endParam. An end index that lies the other way is never met, so
// the walk leaves the array and fails.
Err addBndryToLoop(CurveLoop& loop, const Arr<BdryCurveInfo>& boundary, int startIndex, double startParam, int endIndex,
                   double endParam, bool forward, int* tagCounter, double offset) {
  for (int i = startIndex;; i += forward ? 1 : -1) {
    if (!boundary.isValidIndex(i) || !boundary[static_cast<std::size_t>(i)].m_pCurve)
      return warnAnd("Improper call of addBndryToLoop");
    const BdryCurveInfo& record = boundary[static_cast<std::size_t>(i)];
    Owner<GCurve> piece = record.m_pCurve->copy();
    piece->setId(nextLoopCurveId(tagCounter, record.m_id));
    const auto [low, high] = piece->getEndParams();
    std::array bounds{low, high};
    if (i == startIndex) bounds[forward] = std::clamp(startParam, low, high);
    if (i == endIndex) bounds[!forward] = std::clamp(endParam, low, high);
    // The start or end may fall on a joint of two curves, which leaves a piece without length that
    // must not enter the loop.
    if (std::abs(bounds[1] - bounds[0]) >= almostZero) {
      piece->boundCurve(bounds[0], bounds[1]);
      appendToLoop(loop, std::move(piece), forward, offset);
    }
    if (i == endIndex) return ErrCode::ok;
  }
}

Err addRiserToLoop(const ControlledDocAccess& access, CurveLoop& loop, const IntStairInfo& riser, bool reversed,
                   int* tagCounter, double offset) {
  const Arr<ElementId> lines = getRiserLineIds(riser);
  for (int k = 0; k < lines.count(); ++k) {
    // Walking backwards needs both the reverse order of segments and a flip of each: three
    // segments are added as 2, 1, 0.
    const int segment = reversed ? lines.count() - 1 - k : k;
    const GCurve* curve = getCurveOfRiser(access, riser, segment);
    if (!curve) return ErrCode::failed;
    Owner<GCurve> copy = curve->copy();
    copy->setId(nextLoopCurveId(tagCounter, lines[static_cast<std::size_t>(segment)]));
    appendToLoop(loop, std::move(copy), reversed, offset);
  }
  return ErrCode::ok;
}

Err makeTreadLoop(const ControlledDocAccess& access, CurveLoop& loop, const Arr<BdryCurveInfo>& left,
                  const Arr<BdryCurveInfo>& right, const IntStairInfo& first, const IntStairInfo& second,
                  int* tagCounter) {
  if (addRiserToLoop(access, loop, first, false, tagCounter) ||
      addBndryToLoop(loop, right, first.m_rightInt, first.m_rightParam, second.m_rightInt, second.m_rightParam, false,
                     tagCounter) ||
      addRiserToLoop(access, loop, second, true, tagCounter) ||
      addBndryToLoop(loop, left, second.m_leftInt, second.m_leftParam, first.m_leftInt, first.m_leftParam, true,
                     tagCounter))
    return ErrCode::failed;
  loop.setIsOpen(false);
  return ErrCode::ok;
}

// Only the upper riser has its meeting points with the boundaries corrected, and only when it is
// moved up the run. The shift is negative because that riser is flipped in the loop, which turns
// the side of its offset around.
Err makeTrimmedTreadLoop(const ControlledDocAccess& access, GeomGenerator& generator, CurveLoop& loop,
                         const IntStairInfo& first, const IntStairInfo& second, const TreadLoopOffsets& offsets,
                         int curveType, int curveIndex, const Arr<BdryCurveInfo>& left,
                         const Arr<BdryCurveInfo>& right) {
  int leftIndex = second.m_leftInt, rightIndex = second.m_rightInt;
  double leftParam = second.m_leftParam, rightParam = second.m_rightParam;
  if (offsets.back > almostZero) {
    findShiftedLegacyRiserIntersection(access, second, leftIndex, leftParam, -offsets.back, true, left);
    findShiftedLegacyRiserIntersection(access, second, rightIndex, rightParam, -offsets.back, false, right);
  }
  if (addBndryToLoop(loop, left, leftIndex, leftParam, first.m_leftInt, first.m_leftParam, true, nullptr,
                     offsets.left) ||
      addRiserToLoop(access, loop, first, false, nullptr, offsets.front) ||
      addBndryToLoop(loop, right, first.m_rightInt, first.m_rightParam, rightIndex, rightParam, false, nullptr,
                     offsets.right) ||
      addRiserToLoop(access, loop, second, true, nullptr, offsets.back))
    return ErrCode::failed;
  assignGeomGeneratorCurveIds(&generator, &loop, curveType, static_cast<unsigned>(curveIndex));
  const StairsGapTagHelper gapTags(generator);
  loop.setIsOpen(false);
  // Offset curves no longer end on their neighbours, so they are trimmed to them. The loop has to
  // be marked as closed first, so that its last curve and its first count as neighbours too.
  loop.trimCurvesToNbrs({true, &gapTags}, nullptr, true);
  return ErrCode::ok;
}

// Answers the lowest index whose riser holds the line, in any of its segments, or -1.
int getRiserIndexByCurveId(const IntStairInfo::RiserSet& risers, ElementId line) {
  for (int i = 0; i < risers.count(); ++i)
    if (std::ranges::count(getRiserLineIds(risers[i]), line) > 0) return i;
  return -1;
}

}  // namespace StairsRailingGRepConstructionUtils

bool removeBacktrackingLines(CurveLoop& loop) {
  for (int i = 0; i < loop.numCurves(); ++i) {
    const int next = (i + 1) % loop.numCurves();
    GLine *first = as<GLine>(loop.getCurve(i)), *second = as<GLine>(loop.getCurve(next));
    if (!first || !second || vecsAreParallel(first->getDirVec(), second->getDirVec()) != -1) continue;
    // Two successive lines in opposite directions are reduced to their difference. If the first
    // runs from 0 to 5 and the second back to 2, one line from 0 to 2 remains. If the second is
    // longer, it starts where the first did, and if they are equal, both go.
    const double excess = first->approxLength() - second->approxLength();
    if (excess > almostZero) {
      first->setEnd(1, second->getEnd(1));
      loop.remove(next);
    } else if (excess < -almostZero) {
      second->setEnd(0, first->getEnd(0));
      loop.remove(i);
    } else {
      // The higher index goes first, so that the lower one still points at its curve.
      loop.remove(std::max(i, next));
      loop.remove(std::min(i, next));
    }
    // A removal creates new neighbours, which may backtrack in turn, so the search starts over. It
    // ends because each round takes away at least one curve.
    i = -1;
  }
  return !loop.isEmpty();
}
