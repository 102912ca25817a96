/*
 * Answers geometric questions about risers: whether a point lies on one, where its middle is, how
 * its chord runs and whether supports fit beside each other on it. Curves are resolved through the
 * record's getters, so sketch lines, own curves and segments are treated alike.
 */
#include "layout/RiserCurves.h"

#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "frame/Warn.h"

bool isPointOnRiserCurve(const ControlledDocAccess& access, const XYZ& point, const IntStairInfo& riser) {
  const auto isOn = [&](const GCurve* curve) {
    // A missing curve has no foot and so counts as not hit. The foot must also lie within the
    // curve, not merely close to the point.
    const auto foot = curve ? curve->projectPoint(point) : std::nullopt;
    return foot && foot->within && foot->distance < almostZero;
  };
  if (!riser.m_pMultiSegRiser) return isOn(riser.getSingleRiserCurve(access));
  for (int segment = 0; segment < riser.m_pMultiSegRiser->m_segmentCurve.count(); ++segment)
    if (isOn(riser.getOneMultiSegmentCurve(access, segment))) return true;
  return false;
}

void getRiserMidPoint(const std::vector<const GCurve*>& segments, const XYZ& direction, XYZ& middle, XYZ* normal) {
  if (segments.empty() || std::count(segments.begin(), segments.end(), nullptr) > 0)
    return warn("The top or bottom riser has no curves.");
  const XYZ start = segments.front()->getEnd(0), end = segments.back()->getEnd(1);
  // A chord from (0,0,0) to (4,0,0) with direction (0,0,1) gives (0,-4,0), hence the normal
  // (0,-1,0). A chord without length or parallel to the direction gives zero; then the middle is
  // the riser's start.
  const XYZ across = asUnitOrZero(vecCross(end - start, direction));
  if (normal) *normal = across;
  middle = start;
  if (across == XYZ()) return;
  const GLine line = GLine::unbounded((start + end) / 2, across);
  // Segments are tried in riser order and the first one that is met decides, even if the normal
  // meets later ones too.
  for (const GCurve* segment : segments) {
    const CurveMeetings meetings = intersectCurves(line, *segment, false);
    if (meetings.points.empty()) continue;
    middle = meetings.points.front();
    return;
  }
  warn("Could not drop normal to top/bottom riser, OK to continue");
  middle = (start + end) / 2;
}

bool haveRoomSideBySide(const ControlledDocAccess& access, const IntStairInfo::RiserSet& risers, int count,
                        double width) {
  double room = 0;
  for (const IntStairInfo& riser : risers)
    if (const Owner<GLine> chord = StairsRailingGRepConstructionUtils::makeRiserChordLine(access, &riser))
      room = std::max(room, chord->approxLength());
  // Fewer than two supports, or no risers at all, always fit. Three supports of width 0.5 need a
  // chord of 1.5, and very small widths are raised to the vertex tolerance.
  return count < 2 || risers.empty() || count * std::max(width, vertexTolerance) <= room + almostZero;
}

// Of the first (0) or last segment the end that does not touch the next one: a sketch line may run against the riser.
static std::optional<XYZ> findEndOfSegments(const ControlledDocAccess& access, const IntStairInfo& riser, int end) {
  const int last = riser.m_pMultiSegRiser->m_segmentCurve.count() - 1, outer = end ? last : 0;
  const GCurve* curve = riser.getOneMultiSegmentCurve(access, outer);
  // A lone segment is compared with itself: both distances are 0, so the requested end is kept.
  const GCurve* next = last > 0 ? riser.getOneMultiSegmentCurve(access, end ? last - 1 : 1) : curve;
  if (!curve || !next) return {};
  const auto distance = [&](int at) {
    return std::min(vecDist(curve->getEnd(at), next->getEnd(0)), vecDist(curve->getEnd(at), next->getEnd(1)));
  };
  // For the first segment end 0 is asked for; if that end touches the next segment, its distance
  // is the smaller one and end 1 is returned instead.
  return curve->getEnd(distance(end) < distance(1 - end) ? 1 - end : end);
}

Owner<GLine> StairsRailingGRepConstructionUtils::makeRiserChordLine(const ControlledDocAccess& access,
                                                                    const IntStairInfo* riser) {
  if (!riser) return {};
  if (riser->m_pMultiSegRiser) {
    const auto start = findEndOfSegments(access, *riser, 0), end = findEndOfSegments(access, *riser, 1);
    return start && end ? makeOwner<GLine>(*start, *end) : nullptr;
  }
  const GCurve* curve = riser->getSingleRiserCurve(access);
  return curve ? makeOwner<GLine>(curve->getEnd(0), curve->getEnd(1)) : nullptr;
}
