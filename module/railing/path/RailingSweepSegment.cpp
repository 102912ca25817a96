/*
 * Keeps one flat sketch curve together with the ordered pieces that follow it in space, and
 * changes both so that they stay over each other. Pieces arrive one stretch at a time through
 * appendProjection, after which fillProjectionGaps bridges those that found no usable face. From
 * then on the outermost pieces stand for the ends of the segment: slopes, joints, trims and
 * levelling all read or replace them. Much of the reshaping goes through getProjectionPlane, which
 * gives a plane that climbs in one direction and is level across it.
 */
#include "railing/path/RailingSweepSegment.h"

#include "Orbisk/Plane.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"

RUNTIME_CLASS_IMPL(RailingSweepSegment, 1, makeADDEntry("m_oFlatCurve", &Self::m_oFlatCurve, Slots::Filled),
                   makeADDEntry("m_segmentProjectionData", &Self::m_segmentProjectionData))

RailingSweepSegment::RailingSweepSegment(const GCurve* flatCurve) {
  checks(FUNCTION_ID).notNull(flatCurve, "flatCurve");
  m_oFlatCurve = flatCurve->copy();
}

// Flat curve and pieces are copied in depth, so neither segment sees later changes to the other.
Owner<RailingSweepSegment> RailingSweepSegment::copy() const {
  auto segment = makeOwner<RailingSweepSegment>(m_oFlatCurve.get());
  for (const Owner<Piece>& piece : m_segmentProjectionData) segment->m_segmentProjectionData.append(piece->copy());
  return segment;
}

// A null cut point leaves its end alone. Parameters are sought on the uncut curve, so the first
// cut does not affect the second, and they are clamped so that the copy can only get shorter: on a
// range of 0 to 10, a point over 12 leaves the end at 10.
Owner<GCurve> RailingSweepSegment::getBoundedFlatCurve(const XYZ* const cutPoints[2]) const {
  checks(FUNCTION_ID).notNull(cutPoints, "cutPoints");
  Owner<GCurve> curve = m_oFlatCurve->copy();
  for (int end : {0, 1}) {
    if (!cutPoints[end]) continue;
    const std::optional<double> param = RailingGeometryUtils::findParamOverPoint(*m_oFlatCurve, *cutPoints[end], end);
    if (param)
      curve->setEndParam(end, std::clamp(*param, m_oFlatCurve->getEndParam(0), m_oFlatCurve->getEndParam(1)));
    else
      warn("closestPointsOnCurves failed");
  }
  return curve;
}

// -- Pieces

const RailingSweepSegment::Piece* RailingSweepSegment::getSegmentProjectionData(int index) const {
  // An index out of range is an error here, unlike in the path, which answers with null; code that
  // may step past an end has to ask for validity first.
  checks(FUNCTION_ID)
      .that<ArgumentOutOfRangeException>(isValidSegmentProjectionDataIndex(index), "index", "index is not valid.");
  return m_segmentProjectionData[static_cast<std::size_t>(index)].get();
}

RailingSweepSegment::Piece* RailingSweepSegment::getSegmentProjectionData(int index) {
  return const_cast<Piece*>(std::as_const(*this).getSegmentProjectionData(index));
}

void RailingSweepSegment::acquireOneSegmentProjectionData(Owner<Piece> data, int index) {
  checks(FUNCTION_ID).notNull(data.get(), "data");
  // A negative index appends and 0 puts the piece in front. The order must follow the flat curve,
  // since the first and last pieces are taken as its ends.
  m_segmentProjectionData.insertAt(index < 0 ? m_segmentProjectionData.size() : static_cast<std::size_t>(index),
                                   std::move(data));
}

void RailingSweepSegment::removeSegmentProjectionData(int index) {
  // The getter is called for its range check, which has to come before the removal.
  if (getSegmentProjectionData(index)) m_segmentProjectionData.removeAt(static_cast<std::size_t>(index));
}

void RailingSweepSegment::updateSegmentProjectionDataCurves(int index, Owner<GCurve> projected3dCurve,
                                                            Owner<GCurve> boundedFlatCurve) {
  Piece& piece = *getSegmentProjectionData(index);
  piece.acquireProjected3dCurve(std::move(projected3dCurve));
  piece.acquireBoundedFlatCurve(std::move(boundedFlatCurve));
}

// The old pieces are destroyed before the new curves are copied, so the loop must own its curves,
// as the one from getProjectedCurve does.
void RailingSweepSegment::acquireProjectedCurveLoop(const CurveLoop* projectedCurveLoop) {
  checks(FUNCTION_ID).notNull(projectedCurveLoop, "projectedCurveLoop");
  clearSegmentProjectionData();
  for (const Owner<GCurve>& curve : projectedCurveLoop->getCurveArray())
    if (curve) m_segmentProjectionData.append(makeOwner<Piece>(curve->copy()));
}

// -- The shape in space

Owner<CurveLoop> RailingSweepSegment::getProjectedCurve() const {
  // The loop holds copies; whoever changes it has to hand it back through
  // acquireProjectedCurveLoop for the segment to follow.
  auto loop = makeOwner<CurveLoop>();
  for (const Owner<Piece>& piece : m_segmentProjectionData) loop->appendCopy(*piece->getProjected3dCurve());
  loop->updateOpenStatus();
  return loop;
}

double RailingSweepSegment::getLength() const {
  double length = 0;
  for (const Owner<Piece>& piece : m_segmentProjectionData)
    length += piece->getProjected3dCurve()->exactLengthSlowlyComputed();
  return length;
}

// End 0 means the first piece and end 1 the last. Null comes back, with a warning, when there are
// no pieces, so callers test the result.
const GCurve* RailingSweepSegment::getOuterCurve(int end) const {
  if (end != 0 && end != 1) return warnAnd("Invalid curve end index!", nullptr);
  if (m_segmentProjectionData.empty()) return warnAnd("Null Curve!", nullptr);
  return m_segmentProjectionData[outerIndex(end)]->getProjected3dCurve();
}

// The first argument picks the outermost piece, the second an end of that piece: (1, 0) is the
// inner end of the last piece, not the start of the segment.
XYZ RailingSweepSegment::getCurveEndPoint(int curveIndex, int end) const {
  const GCurve* curve = getOuterCurve(curveIndex);
  return curve ? curve->getEnd(end) : XYZ();
}

double RailingSweepSegment::getEndSlope(int end) const {
  const GCurve* curve = getOuterCurve(end);
  return curve ? getSlopeFactor(curve) : 0;
}

// The slope is weighed over the length of the flat curve, not of the outermost piece, which may be
// very short.
bool RailingSweepSegment::isLevelAt(int end) const {
  return areEquallySteep(getEndSlope(end), 0, m_oFlatCurve->approxLength());
}

// Rise over run between the ends, negative when going down: 3 up over 6 in plan is 0.5. An upright
// curve has no run and gives 0, so it passes for level wherever slopes are compared.
double RailingSweepSegment::getSlopeFactor(const GCurve* curve) {
  checks(FUNCTION_ID).notNull(curve, "curve");
  const XYZ chord = curve->getEnd(1) - curve->getEnd(0);
  return vecLength2d(chord) < almostZero ? 0 : chord.z / vecLength2d(chord);
}

// Pieces still waiting for a projection lie at the height of the sketch and would distort the box.
// If there are no others the box stays empty, which checkDiscontinuity takes for a first
// projection.
Outline RailingSweepSegment::computeProjectionData() const {
  Outline box;
  for (const Owner<Piece>& piece : m_segmentProjectionData)
    if (!piece->isUnprojected()) box.grow(piece->getProjected3dCurve()->computeBBox());
  return box;
}

// True also without any pieces; the path keeps such segments out.
bool RailingSweepSegment::isFullyProjected() const {
  return std::ranges::none_of(m_segmentProjectionData, [](const Owner<Piece>& p) { return p->isUnprojected(); });
}

// The point is both input and result: it guides the search and is then overwritten with the cut.
// The second search runs only if the first finds nothing.
bool RailingSweepSegment::getCutPointEvaluatedParams(const Plane* balusterPlane, XYZ& point, XYZ& direction) const {
  checks(FUNCTION_ID).notNull(balusterPlane, "balusterPlane");
  if (m_segmentProjectionData.empty()) return warnAnd("Segment projection data is not initialized.", false);
  std::vector<const GCurve*> curves;
  for (const Owner<Piece>& piece : m_segmentProjectionData) curves.push_back(piece->getProjected3dCurve());
  using RailingGeometryUtils::intersectPlaneWithCurveLoop;
  std::optional<PathCut> cut = intersectPlaneWithCurveLoop(*balusterPlane, curves, point, true);
  if (!cut) cut = intersectPlaneWithCurveLoop(*balusterPlane, curves, point, false);
  if (!cut) return false;
  point = cut->point;
  direction = cut->direction;
  return true;
}

// -- The joint with the next one

bool RailingSweepSegment::areCurveLoopsConnected(const CurveLoop* thisLoop, const CurveLoop* nextLoop) {
  checks(FUNCTION_ID).notNull(thisLoop, "thisLoop").notNull(nextLoop, "nextLoop");
  // A loop without curves counts as connected, so that no joint is mended where there is nothing
  // to join.
  if (!thisLoop->last() || !nextLoop->first()) return warnAnd("Null Curve!", true);
  return vecAlmostEqual(thisLoop->last()->getEnd(1), nextLoop->first()->getEnd(0));
}

// Compares heights alone; the two ends may still lie apart in plan.
bool RailingSweepSegment::areCurveLoopsOnTheSameLevel(const CurveLoop* thisLoop, const CurveLoop* nextLoop) {
  checks(FUNCTION_ID).notNull(thisLoop, "thisLoop").notNull(nextLoop, "nextLoop");
  if (!thisLoop->last() || !nextLoop->first()) return warnAnd("Null Curve!", true);
  return std::abs(thisLoop->last()->getEnd(1).z - nextLoop->first()->getEnd(0).z) < almostZero;
}

bool RailingSweepSegment::isCurveLoopConnectedTo(const RailingSweepSegment* next) const {
  checks(FUNCTION_ID).notNull(next, "next");
  return areCurveLoopsConnected(getProjectedCurve().get(), next->getProjectedCurve().get());
}

bool RailingSweepSegment::isCurveLoopOnTheSameLevelAs(const RailingSweepSegment* next) const {
  checks(FUNCTION_ID).notNull(next, "next");
  return areCurveLoopsOnTheSameLevel(getProjectedCurve().get(), next->getProjectedCurve().get());
}

// Only the slopes next to the joint count, weighed over the longer flat curve. Two segments that
// both climb at 0.5 are parallel in this sense even around a right corner.
bool RailingSweepSegment::isCurveLoopParallelTo(const RailingSweepSegment* next) const {
  checks(FUNCTION_ID).notNull(next, "next");
  return areEquallySteep(getEndSlope(1), next->getEndSlope(0),
                         std::max(m_oFlatCurve->approxLength(), next->m_oFlatCurve->approxLength()));
}

// -- Plan shape

Err RailingSweepSegment::offset(double distance) {
  // Across a narrow well it grows many times over, and with it what it climbs by the rounding of its ends.
  const double start = getEndElevation(0), rise = std::abs(getEndElevation(1) - start);
  // A segment that climbs by less than the vertex tolerance is made level at its start height, and
  // this has to happen before the offset can magnify the climb. A real rise, or one that is
  // practically zero, is left alone.
  if (rise > almostZero && rise < vertexTolerance)
    projectBetweenHeights(start, start, m_segmentProjectionData.front()->getProjectionId());
  // The flat curve is replaced last, once all pieces have moved. An error on the way leaves the
  // pieces before it offset, so the segment should then be dropped.
  for (Owner<Piece>& piece : m_segmentProjectionData)
    if (const Err err = piece->offset(distance)) return err;
  Owner<GCurve> moved = m_oFlatCurve->offset(distance);
  if (!moved) return ErrCode::curvesDoNotMeet;
  m_oFlatCurve = std::move(moved);
  return ErrCode::ok;
}

Err RailingSweepSegment::setEndParam(int end, double param) {
  if (end != 0 && end != 1) return warnAnd("Invalid curve end index.");
  if (m_segmentProjectionData.empty())
    return warnAnd("3d path of Railing is not assigned. This situation should not happen.");
  // The flat curve has to move first, because the pieces are then fitted to its new end.
  m_oFlatCurve->setEndParam(end, param);
  if (!reboundProjectedCurves(end)) return ErrCode::ok;
  // The surfaces and bounded flat curves belong to the extent before the move, so they go for all
  // pieces, not just for the outermost.
  for (Owner<Piece>& piece : m_segmentProjectionData) {
    piece->destroyBoundedFlatCurve();
    piece->destroyProjectionSurface();
  }
  return ErrCode::ok;
}

namespace {
// Along its slope. But next to the point in which winders meet, a short piece is nearly upright, and would lead far
// above or below the stairs: a line that grows by its own length or more keeps its heights. The piece between two
// heights at a right corner is half as long as the rail is wide, and grows by just its length.
void moveEndTo(GCurve& curve, int end, double param) {
  // The growth is positive beyond the old range and negative when the curve gets shorter. A line
  // from 0 to 0.5 whose end goes to 0.7 grows by 0.2 and follows its slope; at 1.2 it grows by
  // 0.7, more than its length, so its end moves in plan and keeps its height.
  const Interval range = curve.getEndParams();
  const double more = end ? param - range.end : range.start - param;
  if (auto* line = as<GLine>(&curve); line && !line->isDegenerate() && more > range.length() - drawingTolerance)
    line->setEnd(end, atHeight(line->evaluate(param), line->getEnd(end).z));
  else
    curve.setEndParam(end, param);
}
}  // namespace

// Pieces that lie wholly beyond the end of the flat curve go; the last one never does.
bool RailingSweepSegment::reboundProjectedCurves(int end) {
  // Works inwards from the end. With pieces over 0 to 4, 4 to 6 and 6 to 10 and a flat end now at
  // 3, the last two are removed and the first is cut at 3; with a flat end at 12 the last one is
  // prolonged.
  const XYZ flatEnd = m_oFlatCurve->getEnd(end);
  for (;; m_segmentProjectionData.removeAt(outerIndex(end))) {
    GCurve& curve = *m_segmentProjectionData[outerIndex(end)]->getProjected3dCurve();
    const std::optional<double> param = RailingGeometryUtils::findParamOverPoint(curve, flatEnd, end);
    if (!param) return warnAnd("Cannot intersect curve from 3d path with flat curve.", false);
    // Too great a distance in plan is only reported; the end is still fitted.
    if (vecLength2d(curve.evaluate(*param) - flatEnd) >= shortCurveTolerance)
      warn(
          "The distance between the point on the Sketch and its equivalent in space is too large. It should be "
          "checked.");
    // The last remaining piece is fitted even when the new end is not valid for it, so the segment
    // does not lose its shape in space.
    if (m_segmentProjectionData.size() == 1 ||
        StairsStringerRailUtil::isValidNewEndParam(curve.getEndParams(), *param, end, almostZero)) {
      moveEndTo(curve, end, *param);
      return true;
    }
  }
}

Err RailingSweepSegment::boundSegment(double t0, double t1) {
  // The parameters may come in either order: 7 and 2 bound the segment from 2 to 7. If they nearly
  // coincide, both ends are put on the same one, which leaves a segment without length.
  if (std::abs(t1 - t0) < shortCurveTolerance) {
    warn("The arguments of boundSegment method are the same. The segment will be removed.");
    t1 = t0;
  }
  const Err err = setEndParam(0, std::min(t0, t1));
  return err ? err : setEndParam(1, std::max(t0, t1));
}

// -- Heights

void RailingSweepSegment::elevateAllSegmentProjectionData(double height) {
  // The flat curve stays at the height of the sketch; only the pieces move.
  for (Owner<Piece>& piece : m_segmentProjectionData) piece->elevate(height);
}

void RailingSweepSegment::rebuildProjectionData() {
  Owner<CurveLoop> loop = getProjectedCurve();
  loop->trimCurvesToNbrs({}, nullptr, false);  // pieces that cannot meet keep their jump
  acquireProjectedCurveLoop(loop.get());
  // The flat curve keeps its parameters; the call is there to bring the outer ends of the new
  // pieces back over its ends.
  boundSegment(m_oFlatCurve->getEndParam(0), m_oFlatCurve->getEndParam(1));
}

// The outermost piece is split where it passes the plane, and its outer part laid onto that.
bool RailingSweepSegment::moveEndOntoPlane(int end, const Plane& plane) {
  // Everything is tried on copies, so each return of false leaves the segment unchanged. The plane
  // has to cross the outermost piece itself, not its prolongation.
  Owner<Piece> kept = m_segmentProjectionData[outerIndex(end)]->copy();
  const std::optional<double> cut = intersectSurfWithCurveNearEnd(plane, *kept->getProjected3dCurve(), end);
  if (!cut || !kept->getProjected3dCurve()->isParamWithin(*cut)) return false;
  const Owner<Piece> outer = kept->splitOff(end, *cut);
  if (outer->getProjected3dCurve()->isTooShort()) return false;
  // The new piece takes the id next to the kept one, in the direction of its end: beside 7 it
  // becomes 8 at the end and 6 at the start.
  Owner<Piece> moved = outer->projectedOn(plane, end ? kept->getProjectionId() + 1 : kept->getProjectionId() - 1);
  if (!moved || moved->getProjected3dCurve()->isTooShort()) return warnAnd("projectCurve failed", false);

  // When the plane crosses at the inner end of the piece, nothing of the kept part remains, and
  // the new piece takes its place.
  if (kept->getProjected3dCurve()->isDegenerate())
    m_segmentProjectionData.removeAt(outerIndex(end));
  else
    m_segmentProjectionData[outerIndex(end)] = std::move(kept);
  acquireOneSegmentProjectionData(std::move(moved), end ? -1 : 0);
  return true;
}

bool RailingSweepSegment::levelEnd(int end, double height) {
  // The test for an outer curve must come first, as the split indexes the pieces without asking. A
  // last piece that rises from 0 to 4, levelled at 3, climbs to 3 and then runs flat; it fails if
  // the piece does not pass that height.
  return getOuterCurve(end) && moveEndOntoPlane(end, Plane(zAxis * height, zAxis));
}

// This segment stays as it is; the facing end of the other one is laid onto a plane through the
// joint. Normally the plane prolongs the slope of this segment: from a joint at height 3 with
// slope 0.5, a far point 4 away is taken at 5 beyond the end, or at 1 before the start. With
// force, the far point keeps its own height, so the plane leads straight to it.
bool RailingSweepSegment::tryTrimSegment(RailingSweepSegment* seg, int end, bool force) const {
  checks(FUNCTION_ID).notNull(seg, "seg");
  if (!getOuterCurve(end) || !seg->getOuterCurve(1 - end)) return warnAnd("No projection data!", false);
  const XYZ joint = getEndPoint(end);
  XYZ far = seg->getCurveEndPoint(1 - end, end);
  if (!force) far.z = joint.z + (end ? 1 : -1) * getEndSlope(end) * vecLength2d(far - joint);
  const Owner<Plane> plane = getProjectionPlane(joint, far);
  return plane && seg->moveEndOntoPlane(1 - end, *plane);
}

bool RailingSweepSegment::makeSweepConnectionSegment(RailingSweepSegment* seg, RailingSweepSegment* nextSeg) {
  checks(FUNCTION_ID).notNull(seg, "seg").notNull(nextSeg, "nextSeg");
  // The flag also serves as an end index: it is 1 when the next segment is steeper, so the flatter
  // one meets the joint with its end, and 0 otherwise, also for equal slopes.
  const int endOfFlatter = std::abs(nextSeg->getEndSlope(0)) > std::abs(seg->getEndSlope(1));
  RailingSweepSegment *flatter = endOfFlatter ? seg : nextSeg, *steeper = endOfFlatter ? nextSeg : seg;
  // The first attempt that succeeds ends the chain, so at most one segment is changed. Prolonging
  // the flatter one into the steeper is preferred, then the reverse; the forced attempt comes last
  // because it gives the flatter one a slope that neither had.
  return flatter->tryTrimSegment(steeper, endOfFlatter, false) ||
         steeper->tryTrimSegment(flatter, 1 - endOfFlatter, false) ||
         steeper->tryTrimSegment(flatter, 1 - endOfFlatter, true);
}

// -- Projection

Owner<Plane> RailingSweepSegment::getProjectionPlane(const XYZ& first, const XYZ& second) {
  // The plane holds the line between the points and is level across it, so a curve beside that
  // line gets the height of the line next to it. From (0, 0, 0) to (4, 0, 3) the normal is (-0.6,
  // 0, 0.8). Points that coincide or lie above each other give null.
  const XYZ along = asUnitOrZero(second - first);
  XYZ normal;
  return vecCrossUnit(vecCross(along, zAxis), along, normal) ? makeOwner<Plane>(first, normal) : nullptr;
}

// A curve that starts where the last projected piece ends is continuous whatever its height.
// Otherwise its top is compared with the top of everything projected so far: after 3, a curve
// reaching 3.5 is higher and one reaching 2 is lower.
RailingSweepSegment::ContinuityType RailingSweepSegment::checkDiscontinuity(const GCurve* curve) const {
  checks(FUNCTION_ID).notNull(curve, "curve");
  const Outline box = computeProjectionData();
  if (box.isEmpty()) return Continuity_Present;
  if (!m_segmentProjectionData.back()->isUnprojected() &&
      vecDist(getEndPoint(1), curve->getEnd(0)) < shortCurveTolerance)
    return Continuity_Present;
  const double rise = curve->computeBBox().getMax().z - box.getMax().z;
  if (std::abs(rise) < shortCurveTolerance) return Continuity_Present;
  return rise > 0 ? Continuity_Higher_Level : Continuity_Lower_Level;
}

void RailingSweepSegment::appendProjection(const GCurve& stretch, const Surface* surface, CurveId id) {
  Owner<GCurve> projected = surface ? projectCurve(*surface, stretch) : nullptr;
  // Must be asked before the piece is appended, or the new curve would be compared with itself.
  const ContinuityType continuity = projected ? checkDiscontinuity(projected.get()) : Continuity_Lower_Level;
  auto piece = projected ? makeOwner<Piece>(std::move(projected), surface->copy(), stretch.copy())
                         : makeOwner<Piece>(stretch.copy(), nullptr, stretch.copy());
  // A stretch that met no face, or dropped to a lower one, gets no id, which marks it for bridging
  // by fillProjectionGaps. The lower one keeps its surface, which tells the two apart.
  piece->setProjectionId(continuity == Continuity_Lower_Level ? noCurveId : id);
  m_segmentProjectionData.append(std::move(piece));
  if (continuity == Continuity_Higher_Level) dropSupersededSurfaces();
}

void RailingSweepSegment::dropSupersededSurfaces() {
  // Walks back from the piece before the newest and stops at one that met no face. Projected
  // pieces lose their surface; one that dropped lower loses it only if it does not meet the piece
  // after it.
  for (std::size_t i = m_segmentProjectionData.size() - 1; i-- > 0;) {
    Piece& piece = *m_segmentProjectionData[i];
    if (piece.isUnprojected() && !piece.getProjectionSurface()) return;
    const double gap = vecDist(piece.getProjected3dCurve()->getEnd(1),
                               m_segmentProjectionData[i + 1]->getProjected3dCurve()->getEnd(0));
    if (!piece.isUnprojected() || gap >= shortCurveTolerance) piece.destroyProjectionSurface();
  }
}

void RailingSweepSegment::fillProjectionGaps() {
  const int count = getSegmentProjectionDataCount();
  // The step past the last piece closes a gap at the end. With pieces 0 and 3 projected out of
  // four, only the call (0, 3) finds anything to fill. Pieces are replaced in place, so the count
  // holds.
  for (int before = -1, i = 0; i <= count; ++i)
    if (i == count || !getSegmentProjectionData(i)->isUnprojected()) fillProjectionGap(std::exchange(before, i), i);
}

namespace {
// A point on the level or sloped prolongation of a curve beyond that end.
XYZ pointBeyondPiece(const GCurve& curve, int end) {
  // The point only has to give the line a direction. An upright tangent would lead to no plane, so
  // the chord from the other end is used instead.
  const XYZ tangent = curve.firstDerivative(end, true), point = curve.getEnd(end);
  return point + (vecsAreParallel(tangent, zAxis) ? point - curve.getEnd(1 - end) : tangent);
}
}  // namespace

bool RailingSweepSegment::fillProjectionGap(int before, int after) {
  if (after - before < 2) return true;
  const auto curveAt = [&](int i) {
    return isValidSegmentProjectionDataIndex(i) ? getSegmentProjectionData(i)->getProjected3dCurve() : nullptr;
  };
  const GCurve *a = curveAt(before), *b = curveAt(after);
  // Without a projected piece on either side nothing is changed; the path then bridges the whole
  // segment from its neighbours.
  if (!a && !b) return false;
  // Between two pieces the plane leads from the end of one to the start of the other, say from
  // height 3 up to 5. At an end of the segment it continues the slope of the only neighbour.
  const Owner<Plane> plane =
      getProjectionPlane(a ? a->getEnd(1) : pointBeyondPiece(*b, 0), b ? b->getEnd(0) : pointBeyondPiece(*a, 1));
  if (!plane) return warnAnd("Cannot find projection plane for a curve.", false);
  const CurveId id = a ? a->getId() + 1 : b->getId() - 1;
  // Only pieces strictly between the two are replaced, so the curves of the neighbours stay valid
  // throughout. One that cannot be projected keeps its flat curve.
  for (int i = before + 1; i < after; ++i)
    if (Owner<Piece> filled = getSegmentProjectionData(i)->projectedOn(*plane, id))
      m_segmentProjectionData[static_cast<std::size_t>(i)] = std::move(filled);
    else
      warn("Cannot project curve on face");
  return true;
}

// Replaces all pieces by a single one over the whole flat curve. The plane climbs along the chord:
// between 2 and 7 the height is 4.5 over the middle of the chord, and an arc climbs with its
// progress along the chord, not with its own length. A curve whose ends coincide in plan has no
// plane.
RailingSweepSegment::Reprojection RailingSweepSegment::projectBetweenHeights(double startHeight, double endHeight,
                                                                             CurveId id) {
  const Owner<Plane> plane =
      getProjectionPlane(atHeight(m_oFlatCurve->getEnd(0), startHeight), atHeight(m_oFlatCurve->getEnd(1), endHeight));
  if (!plane) return warnAnd("Lack of projection plane.", Reprojection::NoPlane);
  Owner<Piece> piece = Piece::project(*m_oFlatCurve, *plane, id);
  if (!piece) return warnAnd("Cannot project curve on face", Reprojection::Failed);
  // The old pieces go only after the projection has succeeded, so a failure leaves the segment as
  // it was.
  clearSegmentProjectionData();
  m_segmentProjectionData.append(std::move(piece));
  return Reprojection::Done;
}
