/*
 * Answers what a sweep path asks on its way to stringers: the heights it follows, the profile it
 * carries, and the planes and tags that finish its loops. initSegmentHeights has to come before
 * the height shifts and the connection test, which read slopes that result from the heights.
 * ClosedStringerSweepInfo and MiddleStringerSweepInfo fall back on StairsBoundarySweepInfo in the
 * ordinary cases, while StringerSweepInfo works out its own rectangle, ids and end planes.
 */
#include "sweep/StringerSweepInfos.h"

#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "curves/GeneratedIds.h"
#include "frame/StairsRailsWarningsTable.h"
#include "frame/Warn.h"
#include "sweep/StairsElevationEngine.h"
#include "sweep/StairsSweepPath.h"
#include "sweep/SupportPathJunctions.h"

namespace {

void warnOfStringer(StairsRailsWarningsTable* warnings) {
  constexpr int cannotCreateStringer = 3;
  if (warnings) warnings->setWarning(cannotCreateStringer, true);
}

Owner<CurveLoop> makeStringerRectangle(const ProfileBounds& b, CurveId firstId) {
  return makePolygonProfile({{b.maxX, b.maxY}, {b.minX, b.maxY}, {b.minX, b.minY}, {b.maxX, b.minY}}, firstId);
}

}  // namespace

// Dividing by the cosine turns what is measured across the slope into a vertical distance. With
// sine 0.6, cosine 0.8, stringer height 1, carriage height 0.3, rear offset 0.1, riser 0.5 and
// tread 0.1 the shift is 0.64 / 0.8 - 0.6 = 0.2. An upright slope has no such distance and gives
// 0.
double SweepInfoData::getSlopedHeightShift(double slopeAngle) const {
  const double cosine = std::cos(slopeAngle);
  if (cosine <= almostZero) return 0;
  return (stringerHeight - std::sin(slopeAngle) * treadRearOffset - stringerCarriageHeight) / cosine - riserHeight -
         treadThickness;
}

StairsBoundarySweepInfo::StairsBoundarySweepInfo(Geometry* target, SweepInfoData data, int side, bool isCarriage)
    : StairsBoundarySweepInfo(target, std::move(data)) {
  // Reads m_data, as `data` was moved from by the delegated constructor.
  m_bounds = getSupportBounds(side, isCarriage, m_data.stringerThickness, m_data.stringerHeight);
}

StairsBoundarySweepInfo::StairsBoundarySweepInfo(const StairsBoundarySweepInfo& other)
    : StairsSweepInfo(other),
      m_data(other.m_data),
      m_target(other.m_target),
      m_warnings(other.m_warnings),
      m_bounds(other.m_bounds),
      m_baseOffset(other.m_baseOffset) {}

void StairsBoundarySweepInfo::setProfileLoop(Owner<CurveLoop> loop) {
  // A refused null leaves the earlier loop in place.
  if (!loop) return warn("Invalid input: no profile loop.");
  m_profileLoop = std::move(loop);
}

Owner<CurveLoop> StairsBoundarySweepInfo::getProfileLoop(int loopIndex, Geometry*) const {
  if (!m_bounds) return nullptr;
  Owner<CurveLoop> profile = makeStringerRectangle(*m_bounds, 1);
  for (Owner<GCurve>& curve : profile->getCurveArray())
    curve->setId(getTagForCurve(getProfileTagKind(), curve->getId(), loopIndex, m_target));
  return profile;
}

// Riser 0.4 and thickness 0.3 give 1.5 * 0.5 / 0.3 = 2.5. Without a thickness there is nothing to
// divide by, and the factor is 1.
double StairsBoundarySweepInfo::getMaxExtensionFactor() const {
  const double thickness = m_data.treadThickness;
  return thickness < almostZero ? 1 : 1.5 * std::hypot(m_data.riserHeight, thickness) / thickness;
}

// Sloped length over plan length, capped: a rise of 3 over a length of 4 gives 1.25 while the
// maximum is higher.
double StairsBoundarySweepInfo::getSlopeFactor(double rise, double length) const {
  return length < almostZero ? 1 : std::min(std::hypot(rise, length) / length, getMaxExtensionFactor());
}

Owner<Surface> StairsBoundarySweepInfo::getProperStartEndTrimPlane(const SweepLoopEnd& at) {
  if (!at.isPlain) return nullptr;
  // The neighbour has a say only at a joint inside the path where both loops are plain.
  if (at.isEndOfPath() || !at.neighbour || !at.neighbourIsPlain)
    return StairsStringerRailUtil::getProperStartEndTrimPlane(&at.loop, at.end);
  const StairsStringerRailUtil::TrimNeighbour neighbour{*at.neighbour, getProfileBnds()};
  return StairsStringerRailUtil::getProperStartEndTrimPlane(&at.loop, at.end, &neighbour);
}

Owner<Surface> StairsBoundarySweepInfo::getHorizontalTrimPlane(const SweepLoopEnd& at) {
  if (at.end == 0 && at.isEndOfPath()) return nullptr;
  const ProfileBounds bounds = getProfileBnds();
  return StairsStringerRailUtil::getHorizontalTrimPlane(&at.loop, at.end, at.isPlain, {bounds.minY, bounds.maxY},
                                                        getMaxExtensionFactor(), zAxis,
                                                        at.isEndOfPath() ? nullptr : at.neighbour, at.neighbourIsPlain);
}

bool StairsBoundarySweepInfo::reportSweepFailure(int, int, Err) {
  warnOfStringer(m_warnings);
  return m_warnings != nullptr;  // else nobody would learn of it
}

CurveId StairsBoundarySweepInfo::getSourceCurveTag(CurveId curveId) const {
  constexpr int boundaryCurve = 1;
  // An id without an index, answered by -1, goes into the tag unchanged.
  const int index = StairsRailingGRepConstructionUtils::mapElementIdToIndex(curveId);
  return getTagForCurve(boundaryCurve, index == -1 ? curveId : static_cast<CurveId>(index), -1, m_target);
}

// The segment tag enters as well because pieces cut by makeConnection share the curve id of their
// source.
CurveId StairsBoundarySweepInfo::getSegmentStartTag(const Segment& segment, int) const {
  return getTagForCurve(getSegmentTagKind(), getSourceCurveTag(segment.getFlatCurve()->getId()),
                        static_cast<int>(segment.getSegmentTag()), m_target);
}

void StairsBoundarySweepInfo::initSegmentHeights(StairsSweepPath& path, const StairsElevationData* source,
                                                 const double*, bool) {
  std::optional<StairsElevationEngine> engine;
  // The ramp lookup wins over the elevation source: with both present no engine is made.
  if (source && !m_data.findHeightsOnOldRamp) engine.emplace(path, source);
  int index = 0;
  for (Owner<Segment>& segment : path.getSegments()) {
    if (engine) {
      engine->computeSegmentHeights(*segment, index++);
    } else if (m_data.findHeightsOnOldRamp) {
      // A curve without a ramp height runs level at m_baseOffset, which is the end height of the
      // segment before it, so the segments must be visited in path order.
      const auto [start, end] =
          m_data.findHeightsOnOldRamp(*segment->getFlatCurve()).value_or(std::array{m_baseOffset, m_baseOffset});
      segment->setHeights(start, end);
    }
    m_baseOffset = segment->getHeight(1);
  }
  m_splitNeeded = engine && engine->isSplitNeeded();
}

StringerCurveOverride StairsBoundarySweepInfo::getOverride(const Segment& segment) const {
  if (!m_data.findCurveOverride) return {};
  const ElementId curveElemId = getTagValue(segment.getFlatCurve()->getId()).value_or(invalidElementId);
  return m_data.findCurveOverride(curveElemId).value_or(StringerCurveOverride());
}

RailingSlopeOption::Enum StairsBoundarySweepInfo::getSegmentSlopeOption(const Segment& segment) const {
  if (!getTagValue(segment.getFlatCurve()->getId()))
    warn("GTag was not associated with an ElementId. You should have mapped it into SweepInfo when setting the tag.");
  return static_cast<RailingSlopeOption::Enum>(getOverride(segment).slopeOption);
}

double StairsBoundarySweepInfo::getSegmentHeightShift(const Segment& segment, int) const {
  // On a ramp even the offset of an override is left out.
  if (m_data.isRamp) return 0;
  return getOverride(segment).heightOffset +
         (segment.isLevel() ? m_data.getLevelHeightShift() : m_data.getSlopedHeightShift(segment.getSlopeAngle()));
}

bool StairsBoundarySweepInfo::needsConnection(const Segment& a, const Segment& b) const {
  // makeConnection needs two different slopes to close a gap, so level pairs and equally steep
  // ones are ruled out here.
  if ((a.isLevel() && b.isLevel()) || a.isAsSteepAs(b)) return false;
  return findDrawnSenseAtJoint(*a.getFlatCurve(), *b.getFlatCurve()) > 0;
}

Owner<CurveLoop> ClosedStringerSweepInfo::getProfileLoop(int loopIndex, Geometry* target) const {
  if (!getOwnProfileLoop()) return StairsBoundarySweepInfo::getProfileLoop(loopIndex, target);
  Owner<CurveLoop> profile = getOwnProfileLoop()->copy();
  // Mirroring comes before the box is measured, since it swaps the sides. The move then sets the
  // profile against x = 0: on the left a box from -1 to 3 shifts by -3 and spans -4 to 0.
  if (m_isLeft == m_flip) profile->transformLoop({{-1, 0, 0}, {0, 1, 0}, zAxis, {}});
  const ProfileBounds box = ProfileBounds::of(profile.get());
  profile->move({m_isLeft ? -box.maxX : -box.minX, getProfileBnds().minY - box.minY, 0});
  return profile;
}

Owner<Surface> MiddleStringerSweepInfo::getProperStartEndTrimPlane(const SweepLoopEnd& at) {
  if (!at.isPlain) return nullptr;
  const GCurve* next = at.neighbour ? StairsGRepUtils::getCurveLoopEndCurve(*at.neighbour, 1 - at.end) : nullptr;
  const GCurve& own = *StairsGRepUtils::getCurveLoopEndCurve(at.loop, at.end);
  // Where the next one goes straight on, both end on one plane.
  if (next && (at.end ? findDrawnSenseAtJoint(own, *next) : findDrawnSenseAtJoint(*next, own)) > 0)
    return StairsBoundarySweepInfo::getProperStartEndTrimPlane(at);
  return StairsStringerRailUtil::getProperStartEndTrimPlane(&at.loop, at.end);
}

bool MiddleStringerSweepInfo::touch(const Segment& a, const Segment& b) {
  // Measured in plan, so a jump in height does not part two segments.
  return vecLength2d(b.getFlatCurve()->getEnd(0) - a.getFlatCurve()->getEnd(1)) <= drawingTolerance;
}

CurveId MiddleStringerSweepInfo::getSourceCurveTag(CurveId curveId) const {
  constexpr int middleCurve = 2;
  return getTagForCurve(middleCurve, curveId, m_middleIndex, getTargetGeometry());
}

ProfileBounds StringerSweepInfo::getProfileBnds() const {
  const double carriage = m_data.stringerCarriageHeight;
  // The path runs at y = 0: with a height of 1 and a carriage height of 0.3 the profile spans -0.3
  // to 0.7, or -0.3 to 0 when closed.
  return {-m_data.stringerThickness, 0, -carriage, m_isClosed ? 0 : m_data.stringerHeight - carriage};
}

Owner<CurveLoop> StringerSweepInfo::getProfileLoop(int loopIndex, Geometry*) const {
  // Each loop has its own block of ids: with a base of 100 and 10 ids per segment, loop 2 starts
  // from 121.
  return makeStringerRectangle(getProfileBnds(),
                               static_cast<CurveId>(m_baseCurveId + getCurveIdsPerSegment() * loopIndex + 1));
}

// Only where a ring of several loops closes: the plane that halves the joint.
Owner<Surface> StringerSweepInfo::getProperStartEndTrimPlane(const SweepLoopEnd& at) {
  if (!m_isClosed || at.loopCount < 2 || !at.isEndOfPath() || !at.isPlain || !at.neighbourIsPlain || !at.neighbour)
    return nullptr;
  const GCurve *own = StairsGRepUtils::getCurveLoopEndCurve(at.loop, at.end),
               *other = StairsGRepUtils::getCurveLoopEndCurve(*at.neighbour, 1 - at.end);
  if (!own || !other) return nullptr;
  // Both tangents run along the path, so their sum is normal to the mitre: (1, 0) and (0, 1) give
  // (1, 1).
  const XYZ normal = own->unitTangent(at.end, true) + other->unitTangent(1 - at.end, true);
  const double tolerance = getTessellationTolerance();
  // Tangents that turn straight back cancel out and define no plane.
  if (vecDist(own->getEnd(at.end), other->getEnd(1 - at.end)) > tolerance || vecLength(normal) < tolerance)
    return nullptr;
  return makeOwner<Plane>(own->getEnd(at.end), normal);
}

void StringerSweepInfo::onRemoveSegment(const Segment&) { warnOfStringer(m_warnings); }
