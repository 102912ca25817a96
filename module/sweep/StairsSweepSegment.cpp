/*
 * Keeps a flat curve and the heights over its two ends in step while a sweep path is offset,
 * trimmed, extended and split. boundSegment and setEndParam read new heights off the old slope
 * before they touch the curve, so a moved end slides along the same incline. The joint tests hand
 * both neighbours to the trim functions and change neither; extendTo, closeGap and makeConnection
 * act on the segments. Finally curve and heights together yield the curves in space.
 */
#include "sweep/StairsSweepSegment.h"

#include "frame/Warn.h"
#include "sweep/StairsSweepInfo.h"
#include "sweep/SweepCurves.h"

using namespace StairsStringerRailUtil;

namespace {
bool isCurveEnd(int end) { return end == 0 || end == 1 || warnAnd("invalid curve end index", false); }
// Noise within almostZero counts as 0, so a nearly level slope or a nearly closed gap has no
// direction.
int signBeyondZero(double value) { return (value > almostZero) - (value < -almostZero); }
}  // namespace

StairsSweepSegment::StairsSweepSegment(const GCurve& curve, double startHeight, double endHeight, const XYZ* normal)
    : m_flatCurve(curve.copy()),
      m_normal(StairsRailingGeometryUtils::unitVectorOrZAxis(normal)),
      m_heights{startHeight, endHeight} {}

// Delegates with heights of 0 because the real ones are measured along m_normal, which has to be a
// unit vector first. A curve that is not flat keeps its two different heights.
StairsSweepSegment::StairsSweepSegment(const GCurve& flatCurve, const XYZ* normal)
    : StairsSweepSegment(flatCurve, 0, 0, normal) {
  m_heights = {vecDot(flatCurve.getEnd(0), m_normal), vecDot(flatCurve.getEnd(1), m_normal)};
  if (!doublesAlmostEqual(m_heights[0], m_heights[1])) warn("Curve is not flat in StairsSweepSegment");
}

StairsSweepSegment::StairsSweepSegment(const StairsSweepSegment& other)
    : m_flatCurve(other.m_flatCurve->copy()),
      m_normal(other.m_normal),
      m_heights(other.m_heights),
      m_loopIndex(other.m_loopIndex),
      m_segmentTag(other.m_segmentTag),
      m_heightsUnset(other.m_heightsUnset) {}

double StairsSweepSegment::getHeight(int end) const { return isCurveEnd(end) ? m_heights[end != 0] : 0; }

void StairsSweepSegment::setHeight(int end, double height) {
  if (isCurveEnd(end)) m_heights[end != 0] = height;
}

double StairsSweepSegment::getHeightAtParam(double param, bool normalised) const {
  return getFlatCurveWithHeights().heightAtParam(normalised ? m_flatCurve->rawParam(param) : param);
}

void StairsSweepSegment::evaluate(double param, XYZ* point, XYZ* direction, bool normalised) const {
  if (direction) *direction = asUnitOrZero(m_flatCurve->unitTangent(param, normalised) + m_normal * getSlope());
  if (!point) return;
  // The flat curve may lie at a height of its own, which is taken off first: with the curve at 2
  // and a path height of 5 the point moves by 3.
  const XYZ flat = m_flatCurve->evaluate(param, normalised);
  *point = flat + m_normal * (getHeightAtParam(param, normalised) - vecDot(flat, m_normal));
}

int StairsSweepSegment::compare(const StairsSweepSegment& other) const {
  if (!vecAlmostEqual(m_normal, other.m_normal)) return 3;
  if (!doublesAlmostEqual(m_heights[0], other.m_heights[0])) return 4;
  if (!doublesAlmostEqual(m_heights[1], other.m_heights[1])) return 5;
  if (m_loopIndex != other.m_loopIndex) return 6;
  if (m_heightsUnset != other.m_heightsUnset) return 7;
  return m_segmentTag != other.m_segmentTag ? 8 : 0;
}

Err StairsSweepSegment::offset(double distance) {
  Owner<GCurve> moved = m_flatCurve->offset(distance, m_normal);
  if (!moved) return ErrCode::curvesDoNotMeet;
  // The id leads back to the source curve, so the moved copy must carry it on. The end heights
  // stay as they are.
  moved->setId(m_flatCurve->getId());
  m_flatCurve = std::move(moved);
  return ErrCode::ok;
}

Err StairsSweepSegment::boundSegment(double startParam, double endParam) {
  if (endParam - startParam < almostZero) return warnAnd("invalid parameters in StairsSweepSegment::boundSegment");
  // Both heights are read before m_heights or the curve changes. Heights of 0 and 4 over
  // parameters 0 to 8, bounded to 2 and 10, become 1 and 5. An empty range has no slope to follow.
  if (m_flatCurve->getEndParams().length() > almostZero)
    m_heights = {getHeightAtParam(startParam), getHeightAtParam(endParam)};
  m_flatCurve->boundCurve(startParam, endParam);
  return ErrCode::ok;
}

Err StairsSweepSegment::setEndParam(int end, double param) {
  if (!isCurveEnd(end) || !isValidNewEndParam(m_flatCurve->getEndParams(), param, end, almostZero))
    return ErrCode::failed;
  // The height must be read before the curve moves, or the old heights would be spread over the
  // new range.
  if (m_flatCurve->getEndParams().length() > almostZero) setHeight(end, getHeightAtParam(param));
  m_flatCurve->setEndParam(end, param);
  return ErrCode::ok;
}

JointTrim StairsSweepSegment::shouldTrim(int end, const StairsSweepSegment& other, const ProfileBounds& bounds,
                                         double tolerance) const {
  return computeCurveTrimParams(getFlatCurveWithHeights(), end, other.getFlatCurveWithHeights(),
                                {bounds, m_normal, tolerance});
}

SegmentTrim StairsSweepSegment::computeTrim(const StairsSweepSegment* previous, const StairsSweepSegment* next,
                                            const ProfileBounds& bounds, double tolerance, bool option) const {
  const auto curveOf = [](const StairsSweepSegment* segment) {
    return segment ? segment->getFlatCurveWithHeights() : FlatCurveWithHeights();
  };
  return computeTrimmedCurves(curveOf(this), curveOf(previous), curveOf(next), {bounds, m_normal, tolerance, option});
}

// The other segment lies beyond `end`, so its end of the same number is the far one: past end 1 it
// begins with its end 0 and leaves by its end 1.
std::optional<double> StairsSweepSegment::findParamOfFarEnd(int end, const StairsSweepSegment& other) const {
  const std::optional<CurveProjection> foot =
      m_flatCurve->projectPoint(copyIntoPlaneOf(*other.m_flatCurve, *m_flatCurve, m_normal)->getEnd(end));
  if (!foot || !isValidNewEndParam(m_flatCurve->getEndParams(), foot->param, end, almostZero)) return {};
  return foot->param;
}

bool StairsSweepSegment::canExtendTo(int end, const StairsSweepSegment& other) const {
  if (!isCurveEnd(end)) return false;
  const Owner<GCurve> beside = copyIntoPlaneOf(*other.m_flatCurve, *m_flatCurve, m_normal);
  const std::optional<double> joint = areCurvesContinuation(*m_flatCurve, end, *beside, beside->getEnd(1 - end));
  if (!joint || !haveContinuousHeights(getFlatCurveWithHeights(), *joint, other.getFlatCurveWithHeights(),
                                       beside->getEndParam(1 - end)))
    return false;
  const std::optional<double> far = findParamOfFarEnd(end, other);
  if (!far) return false;
  // The far end must not fall short of the present one, or extending would shorten this segment.
  return end ? *far >= m_flatCurve->getEndParam(1) : *far <= m_flatCurve->getEndParam(0);
}

// Does not repeat the tests of canExtendTo: the new height follows this segment's own slope,
// whatever the other one has.
Err StairsSweepSegment::extendTo(int end, const StairsSweepSegment& other) {
  const std::optional<double> far = isCurveEnd(end) ? findParamOfFarEnd(end, other) : std::nullopt;
  if (!far || setEndParam(end, *far)) return ErrCode::failed;
  // The other one may lie a hair beside it, and the next one begins at its end.
  if (auto* line = as<GLine>(m_flatCurve.get()))
    line->setEnd(end, copyIntoPlaneOf(*other.m_flatCurve, *line, m_normal)->getEnd(end));
  return ErrCode::ok;
}

void StairsSweepSegment::closeGap(StairsSweepSegment& next, const ProfileBounds& bounds) {
  if (&next == this || shouldTrim(1, next, bounds, vertexTolerance).moved) return;
  // growsThis also serves as an end index: 1 is the end of this segment, 0 the start of the next.
  // With equal lengths the next one grows.
  const bool growsThis = m_flatCurve->approxLength() < next.m_flatCurve->approxLength();
  StairsSweepSegment &heir = growsThis ? *this : next, &other = growsThis ? next : *this;
  const Owner<GCurve> beside = copyIntoPlaneOf(*other.m_flatCurve, *heir.m_flatCurve, m_normal);
  const auto joint = areCurvesContinuation(*heir.m_flatCurve, growsThis, *beside, beside->getEnd(!growsThis));
  // An Err is true on failure, so the height is taken over only once the end has moved. It
  // replaces the extrapolated one and leaves no step.
  if (joint && !heir.setEndParam(growsThis, *joint)) heir.setHeight(growsThis, other.m_heights[!growsThis]);
}

bool StairsSweepSegment::continuesLoop(const StairsSweepInfo& info, const StairsSweepSegment* previous,
                                       const StairsSweepSegment* next, const ProfileBounds& bounds,
                                       double tolerance) const {
  if (!previous || isSlopedCurve() || previous->isSlopedCurve()) return false;
  const bool mayTrim = info.allowTrim(*previous, *this);
  if (!mayTrim && std::abs(previous->m_heights[1] - m_heights[0]) > tolerance)
    return info.shouldBreakAtCorner(*previous, *this);
  const SegmentTrim trim = computeTrim(previous, next, bounds, tolerance, info.flagSlot57());
  // Who forbids trimming closes corners with end planes; all others get a mitre.
  return !trim.joins() && (trim.ends[0].continuous || (mayTrim && trim.ends[0].meetsLevel));
}

bool StairsSweepSegment::appendSweepCurves(CurveLoop& loop, CurveId curveId, CurveId chordId) const {
  makeSweepCurve(loop, *m_flatCurve, m_heights[0], m_heights[1],
                 isSlopedCurve() ? SweepCurveForm::ArcAndChord : SweepCurveForm::Plain, curveId, chordId);
  return !isSlopedCurve();
}

Owner<StairsSweepSegment> StairsSweepSegment::makeConnection(StairsSweepSegment& next, const ProfileBounds& bounds) {
  const double from = m_heights[1], to = next.m_heights[0];
  const int climb = signBeyondZero(getSlope()) ? signBeyondZero(getSlope()) : signBeyondZero(next.getSlope());
  if (!climb) return warnAnd(" Can't make connection - both flat", nullptr);
  if (!signBeyondZero(to - from)) return warnAnd(" Can't make connection - ends coincide", nullptr);

  StairsSweepSegment* steeper = std::abs(getSlope()) > std::abs(next.getSlope()) ? this : &next;
  StairsSweepSegment* flatter = std::abs(getSlope()) < std::abs(next.getSlope()) ? this : &next;
  // A gap that runs with the climb is bridged at the steeper slope on a piece of the flatter
  // segment; one that runs against it, at the flatter slope on a piece of the steeper. A climb of
  // 0.5 ending at 5 before a level run at 6 thus cuts the level run.
  const bool gapRunsWithSlope = signBeyondZero(to - from) == climb;
  StairsSweepSegment& split = *(gapRunsWithSlope ? flatter : steeper);
  const double slope = (gapRunsWithSlope ? steeper : flatter)->getSlope();
  if (isAsSteepAs(next)) return warnAnd(" Can't make connection - same slope", nullptr);

  const bool splitsThis = &split == this;
  // A piece cut from this segment has to end at `to`, one cut from the next has to begin at
  // `from`.
  const auto takeSlope = [&](StairsSweepSegment& segment, double length) {
    splitsThis ? segment.setHeights(to - slope * length, to) : segment.setHeights(from, from + slope * length);
  };
  // The gap closes by the difference of the slopes: a gap of 1 between 0.5 and 0 needs a length of
  // 2, which on a next segment 8 long puts the cut at 0.25.
  const double length = std::abs((to - from) / (slope - split.getSlope())), whole = split.m_flatCurve->approxLength();
  if (length > whole - almostZero) {
    takeSlope(split, whole);
    return nullptr;
  }

  constexpr std::uint32_t cutFromNext = 3001, cutFromThis = 3002;
  const Interval range = split.m_flatCurve->getEndParams();
  const double cut = split.m_flatCurve->rawParam(splitsThis ? 1 - length / whole : length / whole);
  Owner<StairsSweepSegment> piece = split.clone();
  // Both parts keep the curve id, so the tag has to set them apart.
  piece->m_segmentTag += splitsThis ? cutFromThis : cutFromNext;
  // The split segment is touched only after the piece has been cut, and a failed end changes
  // nothing, so there is nothing to undo.
  if (piece->setEndParam(splitsThis ? 0 : 1, cut) || split.setEndParam(splitsThis ? 1 : 0, cut)) return nullptr;
  takeSlope(*piece, length);
  if (!piece->isConsumedByNeighbours(this, &next, bounds, vertexTolerance, true)) return piece;
  // A piece that trimming would consume is dropped. The old range brings the old heights back,
  // since the cut kept the slope, and the jump stays.
  split.boundSegment(range.start, range.end);
  return nullptr;
}

Owner<GCurve> StairsRailingGRepConstructionUtils::makeSweepSegment3DCurve(const StairsSweepSegment& segment) {
  const auto [start, end] = segment.getHeights();
  Owner<GCurve> curve = segment.isLevel() ? makeSweepCurve(*segment.getFlatCurve(), start, start, SweepCurveForm::Plain)
                                          : makeSlopedCurve(segment.getFlatCurve(), start, end);
  if (!curve) warn("No segment 3d curve.");
  return curve;
}
