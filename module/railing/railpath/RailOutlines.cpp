/*
 * Draws both edges of a rail in plan by offsetting a copy of its path, once for each side, and
 * gathering the flat curves into one loop. The curves first get their ids, which depend on the
 * neighbours they have at that moment; only then are corners closed and continuing pieces merged,
 * and for old railings neither happens. When both sides exist, an open rail gets lines across its
 * ends, added to the outer loop. The variant for StairsSweepPath also carries heights, two for
 * each curve, and the merging and capping steps keep that pairing.
 */
#include "railing/railpath/RailOutlines.h"

#include "curves/CurveHistTypes.h"
#include "curves/GeneratedIds.h"
#include "frame/Warn.h"
#include "railing/path/RailingSweepPath.h"
#include "sweep/StairsSweepPath.h"

using namespace StairsRailingGRepConstructionUtils;

namespace {

// Types of curve histories.
constexpr int outlineHist = 47, outlineOfTransitionHist = 73;

// Without sweep information the outline counts as open, and so it will get end caps.
Owner<RailingCurveLoopData> makeEmptyOutline(const StairsSweepInfo* info) {
  auto outline = makeOwner<RailingCurveLoopData>();
  outline->m_loop = makeOwner<CurveLoop>();
  outline->m_loop->setIsOpen(!info || !info->isClosed());
  return outline;
}

// A fillet bears the negated id of a history that names its two neighbours. One that is upright is not in the plan, so
// a neighbour is missed only when the offset has used up a segment.
void giveOutlineIds(GeomGenerator& generator, CurveLoop& loop, int side, bool oldRailing, bool hasLostSegments) {
  // Copied before the loop below overwrites them, as each curve is judged by the old ids of both
  // neighbours.
  Arr<int> ids;
  for (const Owner<GCurve>& curve : loop.getCurveArray()) ids.append(static_cast<int>(curve->getId()));
  const auto idAt = [&](int i) { return ids.isValidIndex(i) ? ids[i] : -1; };
  for (int i = 0; i < ids.count(); ++i) {
    CurveHist hist;
    // With ids 5, -12, 6 the middle curve is a transition if history 12 names 5 and 6. If the
    // offset has used up curve 6, it gets an ordinary outline id instead.
    const bool isTransition = !oldRailing && ids[i] < 0 &&
                              !generator.getCurveHistForIdAndType(-ids[i], CurveHistType::railFillet, hist) &&
                              hist.first == idAt(i - 1) && hist.second == idAt(i + 1);
    if (ids[i] < 0 && !isTransition && (oldRailing || hasLostSegments))
      warn(oldRailing ? "Curves without tag found in old railing." : "Is there any curve deleted by offset()?");
    // The side is part of the history, which tells the two edges of one path curve apart.
    loop.getCurve(i)->setId(getGeomGeneratorCurveId(&generator, isTransition ? outlineOfTransitionHist : outlineHist,
                                                    static_cast<unsigned>(ids[i]), static_cast<unsigned>(side)));
  }
}

// One curve for two lines of one direction and slope, or two arcs of one circle; else none.
Owner<GCurve> mergeOutlineCurves(const GCurve& a, const GCurve& b, double riseOfA, double riseOfB) {
  // Only pieces with the same id may merge. Degenerate ones are ruled out before the slopes below
  // divide by their lengths.
  if (a.getId() != b.getId() || a.isDegenerate() || b.isDegenerate()) return nullptr;
  const auto *lineA = as<GLine>(&a), *lineB = as<GLine>(&b);
  // The lines are flat, so their slopes have to be compared through the heights: a rise of 2 over
  // 4 continues as 3 over 6, but not as 2 over 6.
  if (lineA && lineB && vecAlmostEqual(lineA->getDirVec(), lineB->getDirVec()) &&
      doublesAlmostEqual(riseOfA / a.approxLength(), riseOfB / b.approxLength()))
    return makeOwner<GLine>(a.getEnd(0), b.getEnd(1));
  const auto *arcA = as<GArc>(&a), *arcB = as<GArc>(&b);
  if (arcA && arcB && vecAlmostEqual(arcA->getCenter(), arcB->getCenter()) &&
      doublesAlmostEqual(arcA->getRadius(), arcB->getRadius()))
    return GArc::create3PntArc(a.getEnd(0), a.getEnd(1), b.getEnd(1));
  return nullptr;
}

// Relies on two heights for each curve, start and end. It goes backwards so that a removal leaves
// the indices still to come valid, and a merged curve can merge again with the one before it.
void mergeContinuingCurves(RailingCurveLoopData& outline) {
  OwnerArr<GCurve>& curves = outline.m_loop->getCurveArray();
  Arr<double>& heights = outline.m_heights;
  const auto rise = [&](int i) { return heights[2 * i + 1] - heights[2 * i]; };
  for (int i = curves.count() - 1; i > 0; --i)
    if (Owner<GCurve> merged = mergeOutlineCurves(*curves[i - 1], *curves[i], rise(i - 1), rise(i))) {
      merged->setId(curves[i]->getId());
      curves[i - 1] = std::move(merged);
      curves.removeAt(i);
      // Drops the two heights at the vanished joint: for i = 1, heights 0, 2, 2, 5 become 0, 5.
      heights.erase(heights.begin() + 2 * i - 1, heights.begin() + 2 * i + 1);
    }
}

// The offset may use up a curve beside a corner and leave its two neighbours untrimmed.
void closeCornersInPlan(CurveLoop& loop) {
  for (int i = 1; i < loop.numCurves(); ++i) {
    auto *a = as<GLine>(loop.getCurve(i - 1)), *b = as<GLine>(loop.getCurve(i));
    if (!a || !b) continue;
    const XYZ gap = b->getEnd(0) - a->getEnd(1);
    const double turn = vecCross2d(a->getDirVec(), b->getDirVec());
    if (vecLength2d(gap) < vertexTolerance || std::abs(turn) <= almostZero) continue;
    // Where the two lines cross, measured from the end of a and from the start of b. If a ends at
    // (4, 0) going along x and b starts at (5, 1) going along y, this gives 1 and -1, and both
    // then meet at (5, 0).
    const double pastA = vecCross2d(gap, b->getDirVec()) / turn, intoB = vecCross2d(gap, a->getDirVec()) / turn;
    // Lines that are almost parallel cross far away; such a corner is left as it is rather than
    // drawn out into a spike.
    const double reach = 2 * vecLength2d(gap);
    if (std::abs(pastA) > reach || std::abs(intoB) > reach || -pastA >= a->approxLength() || intoB >= b->approxLength())
      continue;  // neither may turn round
    a->extendEnd(1, pastA);
    b->extendEnd(0, -intoB);
  }
}

// The start cap runs from inner to outer and the end cap from outer to inner, so that the outer
// loop stays connected head to tail. Both curve ids go into the history of a cap, so the sides
// need their final ids before this.
void addEndCaps(GeomGenerator& generator, const CurveLoop& inner, RailingCurveLoopData& outer) {
  const auto cap = [&](const GCurve& from, const GCurve& to, int end) {
    auto line = makeOwner<GLine>(from.getEnd(end), to.getEnd(end));
    line->setId(getGeomGeneratorCurveId(&generator, CurveHistType::railOutlineCap, from.getId(), to.getId()));
    return line;
  };
  CurveLoop& loop = *outer.m_loop;
  loop.append(cap(*loop.last(), *inner.last(), 1));
  loop.prepend(cap(*inner.first(), *loop.first(), 0));
  // The caps are level: heights 3, 5 become 3, 3, 3, 5, 5, 5. An outline without heights stays
  // without.
  if (Arr<double>& heights = outer.m_heights; !heights.empty()) {
    const double first = heights.front(), last = heights.back();
    heights.insert(heights.begin(), 2, first);
    heights.insert(heights.end(), 2, last);
  }
}

template <class MakeSide>
Err makeBothOutlines(GeomGenerator* generator, Owner<RailingCurveLoopData>& outer, Owner<RailingCurveLoopData>& inner,
                     const MakeSide& makeSide) {
  // Has to come first, as the callbacks dereference the generator.
  if (!generator) return warnAnd("Invalid argument : pGeomGen", ErrCode::badArgument);
  Owner<RailingCurveLoopData> newInner = makeSide(0), newOuter = makeSide(1);
  if (!newInner || !newOuter || newInner->m_loop->isEmpty() || newOuter->m_loop->isEmpty()) return ErrCode::failed;
  if (newInner->m_loop->isOpen()) addEndCaps(*generator, *newInner->m_loop, *newOuter);
  // Handed over only now that both sides are made, so that a failure leaves the caller's outlines
  // alone.
  inner = std::move(newInner);
  outer = std::move(newOuter);
  return ErrCode::ok;
}

}  // namespace

namespace StairsRailingGRepConstructionUtils {

Err makeInnerAndOuterLoops(GeomGenerator* generator, const RailingSweepPath& path, double outerOffset,
                           double innerOffset, Owner<RailingCurveLoopData>& outer, Owner<RailingCurveLoopData>& inner,
                           bool oldRailing) {
  return makeBothOutlines(generator, outer, inner, [&](int side) {
    return makeOffsetRailLoop(*generator, path, side ? outerOffset : innerOffset, side, oldRailing);
  });
}

Err makeInnerAndOuterLoopsV8X(GeomGenerator* generator, const StairsSweepPath& path, double outerOffset,
                              double innerOffset, Owner<RailingCurveLoopData>& outer,
                              Owner<RailingCurveLoopData>& inner, bool oldRailing) {
  return makeBothOutlines(generator, outer, inner, [&](int side) {
    return makeOffsetRailLoopV8X(*generator, path, side ? outerOffset : innerOffset, side, oldRailing);
  });
}

Owner<RailingCurveLoopData> makeOffsetRailLoop(GeomGenerator& generator, const RailingSweepPath& path, double offset,
                                               int side, bool oldRailing) {
  // The offset changes the segments, and the given path is still needed to tell whether any were
  // lost.
  Owner<RailingSweepPath> moved = path.copy();
  if (moved->offsetSegments(offset)) return nullptr;
  const StairsSweepInfo* info = path.getSweepInfo();
  Owner<RailingCurveLoopData> outline = makeEmptyOutline(info);
  for (const Owner<RailingSweepSegment>& segment : moved->getSegments()) {
    Owner<CurveLoop> pieces = segment->getProjectedCurve();
    if (!pieces || pieces->isEmpty())
      return warnAnd("3d path of Railing is not assigned. This situation should not happen", nullptr);
    for (Owner<GCurve>& curve : pieces->relinquishCurves()) {
      // The tag is looked up by the curve's present id, which this replaces.
      if (oldRailing) curve->setId(info->getSegmentTag(*segment, static_cast<int>(curve->getId())));
      outline->m_loop->append(std::move(curve));
    }
  }
  giveOutlineIds(generator, *outline->m_loop, side, oldRailing,
                 moved->getSegments().count() < path.getSegments().count());
  // Merging would lose curves that are known by their tags.
  if (oldRailing) return outline;
  closeCornersInPlan(*outline->m_loop);
  outline->m_loop->aggregateAdjacentCurves();
  return outline;
}

Owner<RailingCurveLoopData> makeOffsetRailLoopV8X(GeomGenerator& generator, const StairsSweepPath& path, double offset,
                                                  int side, bool oldRailing) {
  Owner<StairsSweepPath> moved = path.clone();
  // One side may lose a segment at a corner. The others keep the tags under which the rail is swept.
  for (int i = 0; Owner<StairsSweepSegment> & segment : moved->getSegments()) segment->setLoopIndex(i++);
  // Trimming follows a successful offset, and either one failing gives no outline.
  if (moved->offsetSegments(offset) || moved->trimSegments(false)) return nullptr;
  Owner<RailingCurveLoopData> outline = makeEmptyOutline(&moved->getSweepInfo());
  for (const Owner<StairsSweepSegment>& segment : moved->getSegments()) {
    Owner<GCurve> curve = segment->getFlatCurve()->copy();
    // The loop index is the position before the offset: if the second of three segments is lost,
    // the third still asks for its tag with 2.
    if (oldRailing) curve->setId(moved->getSweepInfo().getSegmentStartTag(*segment, segment->getLoopIndex()));
    outline->m_loop->append(std::move(curve));
    // Kept in step with the curves, since mergeContinuingCurves finds the heights of curve i at 2
    // * i and 2 * i + 1.
    for (double height : segment->getHeights()) outline->m_heights.append(height);
  }
  giveOutlineIds(generator, *outline->m_loop, side, oldRailing,
                 moved->getSegments().count() < path.getSegments().count());
  if (oldRailing) return outline;
  closeCornersInPlan(*outline->m_loop);
  // Comes after the ids are given, because it compares them.
  mergeContinuingCurves(*outline);
  return outline;
}

}  // namespace StairsRailingGRepConstructionUtils
