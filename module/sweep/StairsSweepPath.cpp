/*
 * Holds the segments of a flat path with their heights and turns them into the solid of one swept
 * part. Segments are appended first, then get heights, which slope options, shifts and offsets may
 * change; connections and smoothing pieces can be inserted where heights still jump.
 * makeSweepGeometry comes last: it merges and trims the segments, gathers them into loops and
 * sweeps the profile. The sweep information takes the decisions on the way, and the joint
 * algorithms work on the same segment array, so insertions and removals shift the indexes that
 * later steps see.
 */
#include "sweep/StairsSweepPath.h"

#include "curves/DrawnCurves.h"
#include "sweep/SweepCurves.h"

// Missing information is replaced by the neutral one, so the methods can use m_info without a
// check.
StairsSweepPath::StairsSweepPath(Owner<StairsSweepInfo> info, const XYZ* normal)
    : m_info(info ? std::move(info) : makeOwner<StairsSweepInfo>()),
      m_normal(StairsRailingGeometryUtils::unitVectorOrZAxis(normal)) {}

Owner<StairsSweepPath> StairsSweepPath::clone() const {
  auto copy = makeOwner<StairsSweepPath>(m_info->clone(), &m_normal);
  for (const Owner<StairsSweepSegment>& segment : m_segments) copy->m_segments.append(segment->clone());
  copy->m_loopCount = m_loopCount;
  return copy;
}

// Binds the shared joint algorithms to this path's segments and to the "End" questions of the
// information. The path of a railing asks the "Start" ones.
PathJoints<StairsSweepSegment> StairsSweepPath::joints() {
  using Info = StairsSweepInfo;
  return {m_segments,
          *m_info,
          {&Info::canBoundEnd, &Info::onRemoveSegment, &Info::canTrimEnd, &Info::shouldTrimEnd, &Info::cloneSegment,
           &StairsSweepSegment::closeGap}};
}

StairsSweepSegment& StairsSweepPath::appendSegmentWithHeights(const GCurve& curve, const std::array<double, 2>& heights,
                                                              const XYZ* normal) {
  m_segments.append(makeOwner<StairsSweepSegment>(curve, heights[0], heights[1], normal ? normal : &m_normal));
  return *m_segments.back();
}

void StairsSweepPath::appendSegment(const GCurve& flatCurve, const XYZ* normal) {
  m_segments.append(makeOwner<StairsSweepSegment>(flatCurve, normal ? normal : &m_normal));
}

void StairsSweepPath::appendCurveLoop(const CurveLoop& loop, const XYZ* normal) {
  for (const Owner<GCurve>& curve : loop.getCurveArray())
    if (curve) appendSegment(*curve, normal);
}

// Gaps are filled after the information has set its heights, because that step decides which
// segments are unset. baseOffset goes in as a wish and comes back as the offset that the
// information reports.
void StairsSweepPath::initSegmentHeights(const StairsElevationData* source, double* baseOffset, bool useBaseOffset) {
  m_info->initSegmentHeights(*this, source, baseOffset, useBaseOffset);
  m_heightFlag = m_info->flagSlot55();
  fillUnsetHeights();
  if (baseOffset) *baseOffset = m_info->getBaseOffset();
}

void StairsSweepPath::fillUnsetHeights() {
  // An index past the end gives null like an unset segment, so the last segment simply has no next
  // one.
  const auto settled = [&](std::size_t i) {
    return i < m_segments.size() && !m_segments[i]->areHeightsUnset() ? m_segments[i].get() : nullptr;
  };
  // Passes repeat until one fills nothing. Take three unset segments between heights 1 and 2: the
  // first pass makes the outer two level at 1 and 2, the second lets the middle one climb from 1
  // to 2. If no segment has heights, all stay unset.
  for (bool filled = true; std::exchange(filled, false);)
    for (std::size_t i = 0; i < m_segments.size(); ++i) {
      const StairsSweepSegment *previous = i > 0 ? settled(i - 1) : nullptr, *next = settled(i + 1);
      if (settled(i) || (!previous && !next)) continue;
      m_segments[i]->setHeights(previous ? previous->getHeight(1) : next->getHeight(0),
                                next ? next->getHeight(0) : previous->getHeight(1));
      m_segments[i]->setHeightsUnset(false);
      filled = true;
      ++i;  // so that a gap fills from both sides
    }
}

// The slopes are collected for the whole path before anything is written, so the computation sees
// unchanged heights throughout.
void StairsSweepPath::applySlopeOption(std::vector<NewSegmentHeights> (*compute)(const std::vector<SegmentSlope>&)) {
  std::vector<SegmentSlope> slopes;
  for (const Owner<StairsSweepSegment>& segment : m_segments)
    slopes.push_back({m_info->getSegmentSlopeOption(*segment),
                      segment->getHeights(),
                      {segment->isLevel(), segment->isLevel()},
                      segment->getFlatCurve()->approxLength()});
  for (const auto& [index, start, end] : compute(slopes)) m_segments[index]->setHeights(start, end);
}

void StairsSweepPath::applyFlatSlopeOption() { applySlopeOption(computeFlatOptionHeights); }
void StairsSweepPath::applySlopedSlopeOption() { applySlopeOption(computeSlopedOptionHeights); }

void StairsSweepPath::applyHeightShifts() {
  int index = 0;
  // The index advances even where the shift is too small to apply, so it stays the segment's place
  // in the path.
  for (Owner<StairsSweepSegment>& segment : m_segments)
    if (const double shift = m_info->getSegmentHeightShift(*segment, index++); std::abs(shift) > almostZero)
      segment->setHeights(segment->getHeight(0) + shift, segment->getHeight(1) + shift);
}

void StairsSweepPath::offsetHeights(double offset) {
  for (Owner<StairsSweepSegment>& segment : m_segments)
    segment->setHeights(segment->getHeight(0) + offset, segment->getHeight(1) + offset);
}

// Stops at the first failure; the segments before it stay offset.
Err StairsSweepPath::offsetSegments(double distance) {
  for (Owner<StairsSweepSegment>& segment : m_segments)
    if (const Err err = segment->offset(distance)) return err;
  return ErrCode::ok;
}

void StairsSweepPath::boundSegments() { joints().removeConsumed(); }

// Extending in place skips the removal of consumed segments, which boundAndTrimSegments has done
// just before.
Err StairsSweepPath::trimSegments(bool extendInPlace) {
  if (!extendInPlace) boundSegments();
  return joints().trim(extendInPlace);
}

Err StairsSweepPath::connectSegments() {
  const PathJoints<StairsSweepSegment> ring = joints();
  // After a merge i stays, so that the grown segment is tested against its new neighbour. The
  // count of joints is asked anew each time because it shrinks.
  for (std::size_t i = 0; i < ring.numJoints();) {
    StairsSweepSegment &a = *m_segments[i], &b = *ring.next(i);
    const bool continues = a.canExtendTo(1, b);
    if (continues && m_info->canConnectSegments(a, b)) {
      if (const Err err = a.extendTo(1, b)) return err;
      // The remainder serves the joint that closes a ring, where the segment after the last is
      // number 0.
      m_segments.removeAt((i + 1) % m_segments.size());
    } else if (continues && m_info->canConnectSegments(b, a)) {
      if (const Err err = b.extendTo(0, a)) return err;
      // Here b swallows a. With a gone, b moves to place i and is tested next.
      m_segments.removeAt(i);
    } else {
      ++i;
    }
  }
  return ErrCode::ok;
}

Err StairsSweepPath::boundAndTrimSegments() {
  if (const Err err = connectSegments()) return err;
  boundSegments();
  return trimSegments(true);
}

// A null neighbour means no joint and hence no jump. A difference equal to the tolerance already
// counts as one.
bool StairsSweepPath::jumpsInHeight(const StairsSweepSegment& a, const StairsSweepSegment* b) const {
  return b && std::abs(a.getHeight(1) - b->getHeight(0)) >= m_info->getTessellationTolerance();
}

void StairsSweepPath::insertConnectionSegments() {
  const PathJoints<StairsSweepSegment> ring = joints();
  bool changed = true;
  // The limit on passes ends the loop even if the information asks for a connection again and
  // again.
  for (std::size_t passes = 2 * m_segments.size(); passes > 0 && std::exchange(changed, false); --passes)
    for (std::size_t i = 0, count = m_segments.size(); i < count; ++i) {
      StairsSweepSegment &a = *m_segments[i], *b = ring.next(i);
      if (!jumpsInHeight(a, b) || !m_info->needsConnection(a, *b)) continue;
      // Set even when no piece comes back, because makeConnectionSegment may have altered the two
      // segments instead.
      changed = true;
      if (Owner<StairsSweepSegment> piece = m_info->makeConnectionSegment(a, *b))
        m_segments.insertAt(++i, std::move(piece));
      ++i;  // the next joint waits for the next pass
    }
}

bool StairsSweepPath::needsSmoothing(std::size_t joint) {
  const StairsSweepSegment &a = *m_segments[joint], *b = joints().next(joint);
  // The height test comes first and is false for a null neighbour, which guards the dereference.
  return jumpsInHeight(a, b) && m_info->needsSmoothingAtJoint(a, *b);
}

// A rising arc with a jump at both ends, which starts below the segment before it and ends above the next one.
void StairsSweepPath::levelArcsBetweenJumps() {
  // The jumps are recorded before any arc changes, so levelling one arc does not hide the jump
  // that its neighbour is judged by.
  std::vector<bool> jumps;
  for (std::size_t i = 0; i < m_segments.size(); ++i) jumps.push_back(needsSmoothing(i));
  const double tolerance = m_info->getTessellationTolerance();
  for (std::size_t i = 1; i < m_segments.size(); ++i) {
    StairsSweepSegment& arc = *m_segments[i];
    if (!jumps[i - 1] || !jumps[i] || arc.getFlatCurve()->curveType() != CurveType::Arc) continue;
    const double before = m_segments[i - 1]->getHeight(1), after = joints().next(i)->getHeight(0);
    const auto [start, end] = arc.getHeights();
    // An arc from 0.8 to 1.5 between heights 1.0 and 1.2 overshoots on both sides and becomes 1.0
    // to 1.2.
    if (end - start > tolerance && end - after > tolerance && before - start > tolerance) arc.setHeights(before, after);
  }
}

void StairsSweepPath::insertSmoothingSegments(bool levelOvershootingArcs) {
  if (levelOvershootingArcs) levelArcsBetweenJumps();
  bool inserted = true;
  for (std::size_t passes = 4 * m_segments.size(); passes > 0 && std::exchange(inserted, false); --passes)
    for (std::size_t i = 0, count = m_segments.size(); i < count; ++i) {
      if (!needsSmoothing(i)) continue;
      // Both pieces are made before either is inserted, and then follow segment i in their order.
      for (Owner<StairsSweepSegment>& piece : m_info->makeSmoothingSegments(*m_segments[i], *joints().next(i)))
        if (piece) {
          m_segments.insertAt(++i, std::move(piece));
          inserted = true;
        }
      if (inserted) ++i;
    }
}

// Of a drawn corner the slopes before and behind it tell two heights. A body swept along both has faces too thin for a
// Boolean.
void StairsSweepPath::closeHairsInHeight() {
  // Differences up to the vertex tolerance are closed, and just where the ends meet in plan.
  // Larger ones are real jumps and stay.
  const PathJoints<StairsSweepSegment> ring = joints();
  for (std::size_t i = 0; i < ring.numJoints(); ++i) {
    StairsSweepSegment &a = *m_segments[i], &b = *ring.next(i);
    const double before = a.getHeight(1), after = b.getHeight(0);
    if (std::abs(after - before) > vertexTolerance ||
        !coincideInPlan(a.getFlatCurve()->getEnd(1), b.getFlatCurve()->getEnd(0)))
      continue;
    // A level segment must stay level. A sloped one before it therefore gives way at its end;
    // otherwise the later segment takes the earlier height, and moves as a whole if it is level.
    if (b.isLevel() && !a.isLevel())
      a.setHeight(1, after);
    else
      b.setHeights(before, b.isLevel() ? before : b.getHeight(1));
  }
}

SweepLoops StairsSweepPath::collectSweepCurveLoops(bool useCurveIds) {
  const PathJoints<StairsSweepSegment> ring = joints();
  const ProfileBounds bounds = m_info->getProfileBnds();
  const double tolerance = m_info->getTessellationTolerance();
  SweepLoops loops;
  SweepLoop current;
  // Does nothing on an empty loop, so it may be called before the first segment. A loop of one
  // curve counts as plain whatever its segment answered. The loop is closed if its ends lie nearer
  // than the tolerance, which has to be settled before it is moved out.
  const auto finishLoop = [&] {
    if (current.curves.isEmpty()) return;
    current.isPlain = current.isPlain || current.curves.numCurves() == 1;
    current.curves.setIsOpen(vecDist(current.curves.first()->getEnd(0), current.curves.last()->getEnd(1)) >= tolerance);
    loops.push_back(std::exchange(current, {}));
  };
  const auto addJoin = [&](CornerJoinPosition position, const StairsSweepSegment* a, const StairsSweepSegment* b) {
    CornerJoin join = m_info->getCornerJoinType(position, a, b, useCurveIds);
    if (!join.curve) return;
    // A join at the end of a loop may ask for a loop of its own. The current one is then finished
    // first, and the caller's finishLoop closes the one that holds the join.
    if (join.startNewLoop && position == CornerJoinPosition::EndOfLoop) finishLoop();
    current.curves.append(std::move(join.curve));
  };

  for (std::size_t i = 0; i < m_segments.size(); ++i) {
    StairsSweepSegment& segment = *m_segments[i];
    const StairsSweepSegment* previous = ring.previous(i);
    const int index = static_cast<int>(i);
    // This is the segment's place in the path, not the number of the loop it ends up in.
    segment.setLoopIndex(index);
    if (segment.continuesLoop(*m_info, previous, ring.next(i), bounds, tolerance)) {
      addJoin(CornerJoinPosition::InsideLoop, previous, &segment);
    } else {
      addJoin(CornerJoinPosition::EndOfLoop, previous, &segment);
      finishLoop();
      // Here the starting segment comes first and the one before it second, the reverse of the
      // other two calls.
      addJoin(CornerJoinPosition::StartOfLoop, &segment, previous);
    }
    const CurveId own = segment.getFlatCurve()->getId();
    const CurveId curveId = useCurveIds ? own : m_info->getSegmentStartTag(segment, index);
    const CurveId chordId = useCurveIds ? own : m_info->getSegmentEndTag(segment, index);
    current.isPlain = segment.appendSweepCurves(current.curves, curveId, chordId);
  }
  finishLoop();
  return loops;
}

Err StairsSweepPath::makeSweepGeometry(bool mayFallApart) {
  if (const Err err = boundAndTrimSegments()) return err;
  // Trimming may move, add or remove segments, so the hairs are closed after it, and before the
  // curves are gathered from the final heights.
  closeHairsInHeight();
  SweepLoops loops = collectSweepCurveLoops(false);
  m_loopCount = static_cast<int>(loops.size());
  return StairsRailingGeometryUtils::sweepProfileAlongPathV8X(
      {.info = *m_info, .referenceDirection = m_normal, .mayFallApart = mayFallApart}, loops,
      m_info->getTargetGeometry(), false);
}
