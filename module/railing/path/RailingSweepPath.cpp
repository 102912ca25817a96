/*
 * Lays the sketch curves of a railing over the faces of its host, adjusts the resulting segments
 * in height and plan, and sweeps the rail profile along them. Projection comes first: a curve is
 * split into stretches, and segments that met no face are bridged from their neighbours, for which
 * all curves must have been appended. Later steps change the segments in place and ask the sweep
 * information at the joints, so they need a path that has one. Making the sweep works on copied
 * curve loops and leaves the segments as they are.
 */
#include "railing/path/RailingSweepPath.h"

#include "Orbisk/Face.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "curves/CurveArrays.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "railing/railpath/RailPathLoops.h"
#include "sweep/ProfileSweep.h"

// Just the segments are listed here, so copying must cope with a path whose sweep information is
// null.
RUNTIME_CLASS_IMPL(RailingSweepPath, 1, makeADDEntry("m_segments", &Self::m_segments))

RailingSweepPath::RailingSweepPath(Owner<StairsSweepInfo> sweepInfo) : m_sweepInfo(std::move(sweepInfo)) {
  checks(FUNCTION_ID).notNull(m_sweepInfo.get(), "sweepInfo");
}

// Starts from the empty constructor because the other one refuses null. The segments are copied in
// depth, so a rail can trim or lift its copy without touching the stored path.
Owner<RailingSweepPath> RailingSweepPath::copyWith(Owner<StairsSweepInfo> sweepInfo) const {
  auto path = makeOwner<RailingSweepPath>();
  path->m_sweepInfo = std::move(sweepInfo);
  for (const Owner<RailingSweepSegment>& segment : m_segments) path->m_segments.append(segment->copy());
  return path;
}

Owner<RailingSweepPath> RailingSweepPath::copy() const {
  return copyWith(m_sweepInfo ? m_sweepInfo->clone() : nullptr);
}

// The source stays as it was, since all work is done on a copy. An empty path is reported before
// trimming and still returned, so the caller has to look at the error as well as the pointer.
Owner<RailingSweepPath> RailingSweepPath::createViaOffsetAndTrimToNeighbors(const RailingSweepPath* railingSweepPath,
                                                                            double offset, Err* err) {
  checks(FUNCTION_ID).notNull(railingSweepPath, "railingSweepPath");
  Owner<RailingSweepPath> path = railingSweepPath->copy();
  for (Owner<RailingSweepSegment>& segment : path->m_segments)
    if (const Err failure = segment->offset(offset)) {
      assignOutput(err, failure);
      return nullptr;
    }
  assignOutput(err, path->m_segments.empty() ? emptyPath : path->trimSegmentsToNeighbors(false));
  return path;
}

// Null at both sides of the range is relied on: interpolateProjections asks for index -1 and for
// the count when a gap reaches an end of the path.
const RailingSweepSegment* RailingSweepPath::getSegment(int index) const {
  return m_segments.isValidIndex(index) ? m_segments[static_cast<std::size_t>(index)].get() : nullptr;
}

RailingSweepSegment* RailingSweepPath::getSegment(int index) {
  return const_cast<RailingSweepSegment*>(std::as_const(*this).getSegment(index));
}

double RailingSweepPath::getLength() const {
  double length = 0;
  for (const Owner<RailingSweepSegment>& segment : m_segments) length += segment->getLength();
  return length;
}

// Compares the flat curves, so a path that closes in plan but ends at another height counts as
// closed. A single full circle is closed too.
bool RailingSweepPath::isOpenPath() const {
  return m_segments.empty() || vecDist(m_segments.front()->getFlatCurve()->getEnd(0),
                                       m_segments.back()->getFlatCurve()->getEnd(1)) >= vertexTolerance;
}

// -- Building

void RailingSweepPath::appendSweepSegment(Owner<RailingSweepSegment> segment) {
  checks(FUNCTION_ID).notNull(segment.get(), "segment");
  // Later steps read the outermost pieces without asking, so a segment without any is dropped here
  // with a warning.
  if (segment->getPieces().empty()) return warn("Lack of projection data in the segemnet");
  m_segments.append(std::move(segment));
}

// Neighbouring split parameters bound one stretch: 0, 2 and 5 give the stretches 0 to 2 and 2 to
// 5. Gaps inside the curve are filled before the segment is appended; a curve that met no face at
// all is left for fillMissingProjections.
Err RailingSweepPath::projectCurveOnHostFaces(const OwnerArr<CurveLoop>& loops, const Arr<const Face*>* faces,
                                              const GCurve* curve) {
  checks(FUNCTION_ID).notNull(faces, "faces").notNull(curve, "curve");
  CurveParams params;
  if (const Err err = RailingGeometryUtils::collectCurveSplitParams(params, loops, *curve)) return err;
  auto segment = makeOwner<RailingSweepSegment>(curve);
  Owner<GCurve> stretch = curve->copy();
  for (CurveId k = 1; k < params.values().size(); ++k) {
    stretch->boundCurve(params.values()[k - 1], params.values()[k]);
    // The number k is used up even when a stretch is skipped, so the ids of the others do not
    // depend on it.
    if (stretch->isTooShort()) continue;
    const Face* face = findBestFace(faces, stretch.get());
    segment->appendProjection(*stretch, face ? face->getSurface() : nullptr, makeIndexPairKey(curve->getId(), k));
  }
  segment->fillProjectionGaps();
  appendSweepSegment(std::move(segment));
  return ErrCode::ok;
}

// Judges a stretch by its middle alone, which is enough because it was split at the outlines. With
// faces at heights 3 and 5.5 over that point the one at 5.5 wins; of two equal heights the first
// stays. The points beside the curve count only when the middle meets nothing.
const Face* RailingSweepPath::findBestFace(const Arr<const Face*>* faces, const GCurve* curve) const {
  checks(FUNCTION_ID).notNull(faces, "faces").notNull(curve, "curve");
  const XYZ middle = curve->evaluate(0.5, true);
  const XYZ aside = vecCross(zAxis, curve->unitTangent(0.5, true)) * drawingTolerance;
  // A curve that was drawn along an edge may lie a hair beside its face.
  for (const XYZ& point : {middle, middle + aside, middle - aside}) {
    const GLine plumb = GLine::unbounded(point, zAxis);
    const Face* best = nullptr;
    double highest = 0;
    // The first hit is taken whatever its height, as faces below zero would otherwise lose against
    // the initial 0.
    for (const Face* face : *faces)
      if (const std::optional<double> height = intersectFaceWithLine(*face, plumb);
          height && (!best || *height > highest)) {
        best = face;
        highest = *height;
      }
    if (best) return best;
  }
  return nullptr;
}

// Each fully projected segment closes the gap since the previous one, and the last call closes the
// tail. With 1 and 4 projected out of six, the calls are (-1, 1), (1, 4) and (4, 6), which fill 0,
// then 2 and 3, then 5.
bool RailingSweepPath::fillMissingProjections() {
  int before = -1;
  for (int i = 0; i < getSegmentCount(); ++i)
    if (getSegment(i)->isFullyProjected()) interpolateProjections(std::exchange(before, i), i);
  return interpolateProjections(before, getSegmentCount());
}

// Both bounds are exclusive. The climb is spread by length: from 10 to 16 over lengths 4 and 8 the
// slope is 0.5, so the first segment runs from 10 to 12 and the second from 12 to 16. With a
// neighbour on one side alone, the segments run level at its height.
bool RailingSweepPath::interpolateProjections(int before, int after) {
  const RailingSweepSegment *previous = getSegment(before), *next = getSegment(after);
  const int first = std::max(before + 1, 0), behind = std::min(after, getSegmentCount());
  if (first >= behind) return true;
  if (!previous && !next) {
    // There is no height to take over, so the curves stay and the pieces just get the id of their
    // flat curve.
    for (Owner<RailingSweepSegment>& segment : m_segments)
      for (int i = 0; i < segment->getSegmentProjectionDataCount(); ++i)
        segment->getSegmentProjectionData(i)->setProjectionId(segment->getFlatCurveId());
    return false;
  }
  double length = 0;
  for (int k = first; k < behind; ++k) length += getSegment(k)->getLength();
  double height = previous ? previous->getEndElevation(1) : next->getEndElevation(0);
  // There is nothing to divide the climb by, so the segments are only lifted to the height of the
  // neighbour.
  if (length < almostZero) {
    for (int k = first; k < behind; ++k)
      getSegment(k)->elevateAllSegmentProjectionData(height - getSegment(k)->getEndElevation(0));
    return true;
  }
  const double slope = next ? (next->getEndElevation(0) - height) / length : 0;
  for (int k = first; k < behind; ++k) {
    // The length must be read before the projection below replaces the pieces, or it would no
    // longer fit the sum that gave the slope.
    const double start = std::exchange(height, height + slope * getSegment(k)->getLength());
    // A missing plane does not stop the loop: a flat curve whose ends coincide has none, and its
    // segment keeps its pieces.
    if (getSegment(k)->projectBetweenHeights(start, height, makeIndexPairKey(static_cast<CurveId>(k), 1)) ==
        RailingSweepSegment::Reprojection::Failed)
      return false;
  }
  return true;
}

// -- Heights

void RailingSweepPath::applySlopeOption(std::vector<NewSegmentHeights> (*compute)(const std::vector<SegmentSlope>&)) {
  // The heights of all segments are gathered before any is changed, so the computation sees the
  // path as it was. Afterwards each segment it names has one piece between its new heights.
  std::vector<SegmentSlope> slopes;
  for (const Owner<RailingSweepSegment>& segment : m_segments)
    slopes.push_back({m_sweepInfo->getRailingSegmentSlopeOption(*segment),
                      {segment->getEndElevation(0), segment->getEndElevation(1)},
                      {segment->isLevelAt(0), segment->isLevelAt(1)},
                      segment->getFlatCurve()->approxLength()});
  for (const auto& [index, start, end] : compute(slopes))
    m_segments[index]->projectBetweenHeights(start, end, makeIndexPairKey(static_cast<CurveId>(index), 1));
}

void RailingSweepPath::applyFlatSlopeOption() { applySlopeOption(computeFlatOptionHeights); }
void RailingSweepPath::applySlopedSlopeOption() { applySlopeOption(computeSlopedOptionHeights); }

void RailingSweepPath::applyHeightCorrections() {
  for (Owner<RailingSweepSegment>& segment : m_segments) {
    bool lifted = false;
    for (int i = 0; i < segment->getSegmentProjectionDataCount(); ++i)
      if (const double correction = m_sweepInfo->getHeightCorrection(*segment, i); std::abs(correction) > almostZero) {
        segment->elevateSegmentProjectionData(i, correction);
        lifted = true;
      }
    // Rebuilding waits until all pieces are lifted: it joins them anew and may change their
    // number, while the loop above counts on fixed indices.
    if (lifted) segment->rebuildProjectionData();
  }
}

void RailingSweepPath::elevate(double height) {
  if (std::abs(height) <= almostZero) return;
  for (Owner<RailingSweepSegment>& segment : m_segments) segment->elevateAllSegmentProjectionData(height);
}

// -- Plan shape

Owner<RailingSweepSegment> StairsSweepInfo::cloneRailingSegment(const RailingSweepSegment& segment) const {
  return segment.copy();
}

PathJoints<RailingSweepSegment> RailingSweepPath::joints() {
  using Info = StairsSweepInfo;
  // Binds the general joint passes to the rules for this kind of segment. The sweep information is
  // dereferenced, so it must not be null.
  return {m_segments,
          *m_sweepInfo,
          {&Info::canBoundStart, &Info::onBoundSegment, &Info::canTrimStart, &Info::shouldTrimStart,
           &Info::cloneRailingSegment}};
}

Err RailingSweepPath::offsetSegments(double distance) {
  // On an error the segments before the failing one have already moved and nothing is trimmed.
  for (Owner<RailingSweepSegment>& segment : m_segments)
    if (const Err err = segment->offset(distance)) return err;
  return trimSegmentsToNeighbors(false);
}

void RailingSweepPath::removeShortSegments() { joints().removeConsumed(); }

Err RailingSweepPath::trimSegmentsToNeighbors(bool extendInPlace) {
  // Segments used up by their joints go first, so that the trim pairs those that remain.
  removeShortSegments();
  return joints().trim(extendInPlace);
}

// -- Jumps in height

void RailingSweepPath::insertConnectionSegments() {
  // Repeats until a pass changes nothing, because mending one joint can open another. The limit
  // guards against joints that keep undoing each other: four segments get at most 17 passes.
  const PathJoints<RailingSweepSegment> ring = joints();
  bool changed = true;
  for (std::size_t passes = 4 * m_segments.size() + 1; passes > 0 && std::exchange(changed, false); --passes)
    for (std::size_t i = 0; i < ring.numJoints(); ++i) {
      if (!m_sweepInfo->needsRailingConnection(*m_segments[i], *ring.next(i))) continue;
      changed |= m_sweepInfo->fixProjectionGaps(*m_segments[i], *ring.next(i));
      // Two successive joints share a segment, and that one has just been changed.
      if (changed) ++i;  // the next joint waits for the next pass
    }
}

// Jumps are mended before tangent joints are smoothed. The lift moves all pieces by the same
// amount, so joints that meet by then still meet.
void RailingSweepPath::connectSegments(double height) {
  insertConnectionSegments();
  const PathJoints<RailingSweepSegment> ring = joints();
  for (std::size_t i = 0; i < ring.numJoints(); ++i)
    if (m_sweepInfo->shouldSmoothTangentConnection(*m_segments[i], *ring.next(i)))
      m_sweepInfo->connectRailingSegments(*m_segments[i], *ring.next(i));
  elevate(height);
}

// -- Geometry

void RailingSweepPath::collectProjectedCurveLoops(OwnerArr<CurveLoop>* loops, bool useSegmentIndexIds) const {
  checks(FUNCTION_ID).notNull(loops, "loops");
  for (int i = 0; i < getSegmentCount(); ++i) {
    Owner<CurveLoop> loop = getSegment(i)->getProjectedCurve();
    if (loop->isEmpty()) continue;
    // Merging comes before numbering, as it can lower the number of curves. The ids go to copies,
    // and a skipped empty segment still keeps its index: segment 2 with three curves gets the
    // pairs (2, 1), (2, 2) and (2, 3).
    loop->aggregateAdjacentCurves();
    const CurveId first = useSegmentIndexIds ? static_cast<CurveId>(i) : m_sweepInfo->getSegmentTag(*getSegment(i), i);
    CurveId number = 0;
    for (Owner<GCurve>& curve : loop->getCurveArray()) curve->setId(makeIndexPairKey(first, ++number));
    loops->append(std::move(loop));
  }
}

namespace {
// Where a line bends so close to its cut end that there is no room for the mitre, it bends earlier, and less.
void makeRoomForLastBend(OwnerArr<CurveLoop>& loops, int index, int end, StairsSweepInfo& info) {
  // The cut is tried on a copy of the loop, and only if it uses up the outermost curve is the real
  // loop changed. A single curve has no bend, and curves other than lines are left alone.
  OwnerArr<GCurve>& curves = loops[index]->getCurveArray();
  const int count = loops.count(), last = end ? curves.count() - 1 : 0;
  if (curves.count() < 2) return;
  auto *outer = as<GLine>(curves[last].get()), *inner = as<GLine>(curves[end ? last - 1 : 1].get());
  if (!outer || !inner) return;
  Owner<CurveLoop> cut = loops[index]->copy();
  // The index wraps round: of three loops, the neighbour before loop 0 is loop 2, and the one
  // after loop 2 is loop 0.
  const CurveLoop* neighbour = loops[(index + (end ? 1 : count - 1)) % count].get();
  info.getProperStartEndTrimPlane({end, *cut, true, neighbour, true, count, index});
  const ProfileBounds profile = info.getProfileBnds();
  const Arr<int> usedUp =
      StairsRailingGeometryUtils::findCurvesConsumedByJoins(pointersTo(cut->getCurveArray()), profile);
  if (!std::ranges::count(usedUp, last)) return;
  // The bend moves back by twice the profile size, but by no more than half of the inner line.
  // With size 0.2 and length 2 that is a fifth of the line; with length 0.5 it would be 0.8 and is
  // held at 0.5.
  const double earlier = std::min(2 * profile.size() / inner->approxLength(), 0.5);
  inner->setEnd(end, inner->evaluate(end ? 1 - earlier : earlier, true));
  // Must follow the change of the inner line, whose new end it takes over; the cut end of the
  // outer line stays in place.
  outer->setEnd(1 - end, inner->getEnd(end));
}
}  // namespace

Err RailingSweepPath::makeSweep() {
  OwnerArr<CurveLoop> loops;
  collectProjectedCurveLoops(&loops, false);
  // Where several risers meet in one point, the rail goes upright past all of them.
  for (Owner<CurveLoop>& loop : loops) {
    // The first id is kept because trimming may remove or add curves; those left are then numbered
    // on from it. Empty loops were not collected, so there is a first curve.
    CurveId id = loop->first()->getId();
    loop->trimCurvesToNbrs({.joinWhatCannotMeet = true}, nullptr, false);
    for (Owner<GCurve>& curve : loop->getCurveArray()) curve->setId(id++);
  }
  for (int i = 0; i < loops.count(); ++i)
    for (const int end : {0, 1}) makeRoomForLastBend(loops, i, end, *m_sweepInfo);
  return StairsRailingGeometryUtils::sweepProfileAlongPath({*m_sweepInfo}, loops, m_sweepInfo->getTargetGeometry());
}
