#include "layout/RiserCurves.h"

#include "Orbisk/Relations.h"
#include "Tarvek/DebugLog.h"
#include "Tarvek/Vectors.h"

bool isPointOnRiserCurve(const ControlledDocAccess& access, const XYZ& point, const IntStairInfo& riser) {
  const auto isOn = [&](const GCurve* curve) {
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
    return dbgWarn(__FILE__, __LINE__, "The top or bottom riser has no curves.");
  const XYZ start = segments.front()->getEnd(0), end = segments.back()->getEnd(1);
  const XYZ across = asUnitOrZero(vecCross(end - start, direction));
  if (normal) *normal = across;
  middle = start;
  if (across == XYZ()) return;
  const GLine line = GLine::unbounded((start + end) / 2, across);
  for (const GCurve* segment : segments) {
    const CurveMeetings meetings = intersectCurves(line, *segment, false);
    if (meetings.points.empty()) continue;
    middle = meetings.points.front();
    return;
  }
  dbgWarn(__FILE__, __LINE__, "Could not drop normal to top/bottom riser, OK to continue");
  middle = (start + end) / 2;
}

bool haveRoomSideBySide(const ControlledDocAccess& access, const IntStairInfo::RiserSet& risers, int count,
                        double width) {
  double room = 0;
  for (const IntStairInfo& riser : risers)
    if (const Owner<GLine> chord = StairsRailingGRepConstructionUtils::makeRiserChordLine(access, &riser))
      room = std::max(room, chord->approxLength());
  return count < 2 || risers.empty() || count * std::max(width, vertexTolerance) <= room + almostZero;
}

Owner<GLine> StairsRailingGRepConstructionUtils::makeRiserChordLine(const ControlledDocAccess& access,
                                                                    const IntStairInfo* riser) {
  if (!riser) return {};
  const bool isSingle = !riser->m_pMultiSegRiser;
  const GCurve* first = isSingle ? riser->getSingleRiserCurve(access) : riser->getOneMultiSegmentCurve(access, 0);
  const GCurve* last = isSingle ? first : riser->getOneMultiSegmentCurve(access, -1);
  if (!first || !last) return {};
  return makeOwner<GLine>(first->getEnd(0), last->getEnd(1));
}
