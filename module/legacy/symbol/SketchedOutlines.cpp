/*
 * Builds the outlines of treads as curve loops, out of copies of riser lines and of stretches of
 * the two side chains. addRiserToLoop and addBndryToLoop each append one edge, and the two tread
 * functions call them in turn round the tread, so that an edge starts where the one before it
 * ended. The chains are stored from the top down while their curves point upwards, so a walk down
 * a side has to flip its pieces. An error stops the work and leaves the loop with the curves that
 * it already got.
 */
#include "legacy/symbol/SketchedOutlines.h"

#include "curves/DrawnCurves.h"
#include "curves/GeneratedIds.h"
#include "curves/MovedOutline.h"
#include "curves/StairsGapTagHelper.h"
#include "frame/Warn.h"
#include "stairs/component/RiserMeetings.h"
#include "sweep/SweepCurves.h"

Arr<ElementId> getRiserLineIds(const IntStairInfo& riser) {
  if (!riser.m_pMultiSegRiser) return {riser.m_curveId};
  Arr<ElementId> ids;
  for (const SegmentCurve& segment : riser.m_pMultiSegRiser->m_segmentCurve) ids.append(segment.m_segId);
  return ids;
}

namespace StairsRailingGRepConstructionUtils {
namespace {

// A number is used up as soon as it is asked for: a counter at 12 gives 12, 11 and 10 to three
// pieces, even if the second then proves too short to enter the loop.
CurveId nextLoopCurveId(int* tagCounter, ElementId line) {
  return static_cast<CurveId>(tagCounter ? (*tagCounter)-- : registerUniqueTagForElementId(line));
}

// A curve that vanishes by its offset is left out.
void appendToLoop(CurveLoop& loop, Owner<GCurve> curve, bool flip, double offset) {
  // The flip comes first because the offset goes to the right of the direction in which the loop
  // is walked. The other way round, a flipped curve would move to the wrong side.
  if (flip) curve->flip();
  if (std::abs(offset) > almostZero) StairsRailingGeometryUtils::offsetCurveKeepingTag(curve, offset);
  if (curve) loop.append(std::move(curve));
}

const GCurve* getCurveOfRiser(const ControlledDocAccess& access, const IntStairInfo& riser, int segment) {
  return riser.m_pMultiSegRiser ? riser.getOneMultiSegmentCurve(access, segment) : riser.getSingleRiserCurve(access);
}

// Where a riser ends that was moved up the run.
BoundaryPlace followRiser(const ControlledDocAccess& access, const IntStairInfo& riser, double shift, bool isLeft,
                          const Arr<BdryCurveInfo>& boundary) {
  const BoundaryPlace place = riser.getPlace(isLeft);
  const GCurve* curve = getCurveOfRiser(access, riser, isLeft ? 0 : -1);
  // Risers run from left to right, so up the run is on their left, which is a negative offset.
  const Owner<GCurve> moved = shift > almostZero && curve ? curve->offset(-shift) : nullptr;
  if (!moved || !boundary.isValidIndex(place.index)) return place;
  // The side may pass the line of the riser again further up, behind other flights.
  const XYZ end = moved->getEnd(isLeft ? 0 : 1);
  OwnerArr<GCurve> upwards;
  // Index 0 is the top, so counting down climbs. The piece that the riser ends on is taken in any
  // case; the climb stops at the first later piece whose foot is farther from the moved end, in
  // plan, than the riser is long.
  for (int i = place.index; i >= 0; --i) {
    if (i < place.index && vecLength2d(boundary[i].m_pCurve->getEnd(0) - end) > moved->approxLength()) break;
    upwards.append(boundary[i].m_pCurve->copy());
  }
  const SidePlace found = findMovedRiserUpTheSide(*moved, isLeft ? 0 : 1, std::move(upwards), place.param, 1);
  // The pieces were handed over upwards, against the indexes of the chain: from place.index 5, a
  // find on curve 2 is index 3.
  const int index = place.index - found.curve;
  return {index, takeParamOfEndBeside(*boundary[index].m_pCurve, found.param)};
}

}  // namespace

// The end must lie in the direction of the walk, or be the start itself. Otherwise the index runs
// off the chain and the call fails with a warning.
Err addBndryToLoop(CurveLoop& loop, const Arr<BdryCurveInfo>& boundary, int startIndex, double startParam, int endIndex,
                   double endParam, bool forward, int* tagCounter, double offset) {
  for (int i = startIndex;; i += forward ? 1 : -1) {
    if (!boundary.isValidIndex(i) || !boundary[static_cast<std::size_t>(i)].m_pCurve)
      return warnAnd("Improper call of addBndryToLoop");
    const BdryCurveInfo& record = boundary[static_cast<std::size_t>(i)];
    Owner<GCurve> piece = record.m_pCurve->copy();
    piece->setId(nextLoopCurveId(tagCounter, record.m_id));
    const auto [low, high] = piece->getEndParams();
    // Going down enters a piece at its high parameter, so `forward`, as 0 or 1, picks the bound
    // that the start trims. On one piece from 0 to 10, start 8 and end 3 give the bounds 3 and 8,
    // and the flip then makes it run from 8 to 3.
    std::array bounds{low, high};
    if (i == startIndex) bounds[forward] = std::clamp(startParam, low, high);
    if (i == endIndex) bounds[!forward] = std::clamp(endParam, low, high);
    // A riser that meets the side right at a joint leaves nothing of this piece. It is skipped,
    // but the walk goes on.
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
    // Backwards, the order turns round as well as each line: of three segments 2, 1, 0 are taken,
    // each flipped.
    const int segment = reversed ? lines.count() - 1 - k : k;
    const GCurve* curve = getCurveOfRiser(access, riser, segment);
    if (!curve) return ErrCode::failed;
    Owner<GCurve> copy = curve->copy();
    copy->setId(nextLoopCurveId(tagCounter, lines[static_cast<std::size_t>(segment)]));
    appendToLoop(loop, std::move(copy), reversed, offset);
  }
  return ErrCode::ok;
}

// `first` is the lower riser and `second` the upper one, since the right side is walked from first
// to second by falling indexes.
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

Err makeTrimmedTreadLoop(const ControlledDocAccess& access, GeomGenerator& generator, CurveLoop& loop,
                         const IntStairInfo& first, const IntStairInfo& second, const TreadLoopOffsets& offsets,
                         int curveType, int curveIndex, const Arr<BdryCurveInfo>& left,
                         const Arr<BdryCurveInfo>& right) {
  // The back riser moves by offsets.back, so the sides have to reach to where it ends then, not to
  // where it was drawn.
  const BoundaryPlace backLeft = followRiser(access, second, offsets.back, true, left),
                      backRight = followRiser(access, second, offsets.back, false, right);
  std::vector<bool> isRiser;
  // Only the entries added since the last call get the flag, so it must follow each edge at once.
  // Two side pieces and one riser give false, false, true; curves that were left out get no entry.
  // The loop has to be empty at the start.
  const auto mark = [&](bool ofRiser) { isRiser.resize(static_cast<std::size_t>(loop.numCurves()), ofRiser); };
  if (addBndryToLoop(loop, left, backLeft.index, backLeft.param, first.m_leftInt, first.m_leftParam, true, nullptr,
                     offsets.left))
    return ErrCode::failed;
  mark(false);
  if (addRiserToLoop(access, loop, first, false, nullptr, offsets.front)) return ErrCode::failed;
  mark(true);
  if (addBndryToLoop(loop, right, first.m_rightInt, first.m_rightParam, backRight.index, backRight.param, false,
                     nullptr, offsets.right))
    return ErrCode::failed;
  mark(false);
  if (addRiserToLoop(access, loop, second, true, nullptr, offsets.back)) return ErrCode::failed;
  mark(true);
  // Without a counter the curves still carry the tags of their sketch lines here, which tell them
  // apart within one curveType and curveIndex.
  assignGeomGeneratorCurveIds(&generator, &loop, curveType, static_cast<unsigned>(curveIndex));
  const StairsGapTagHelper gapTags(generator);
  return closeMovedOutline(loop, isRiser, &gapTags);
}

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
    if (!first || !second || findDrawnSense(*first, *second) != -1) continue;
    const double excess = first->approxLength() - second->approxLength();
    // The longer line survives, cut back to where the shorter one ends: 0 to 10 followed by 10 to
    // 7 becomes 0 to 7.
    if (excess > almostZero) {
      first->setEnd(1, second->getEnd(1));
      loop.remove(next);
    } else if (excess < -almostZero) {
      second->setEnd(0, first->getEnd(0));
      loop.remove(i);
    } else {
      // The higher index goes first, so that the lower one stays valid. At the seam of the loop
      // `next` is 0 and `i` the last.
      loop.remove(std::max(i, next));
      loop.remove(std::min(i, next));
    }
    // A removal makes new neighbours, which may double back in turn, so the search starts over. It
    // ends because each removal shortens the loop.
    i = -1;
  }
  return !loop.isEmpty();
}
