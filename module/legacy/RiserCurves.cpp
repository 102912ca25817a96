/*
 * Tests whether a point lies on a riser and draws the straight line between a riser's two ends.
 * Both work on curves fetched through the document access, and m_pMultiSegRiser decides whether
 * there is one curve or a row of segments.
 */
#include "legacy/RiserCurves.h"

#include "legacy/IntStairInfo.h"

bool isPointOnRiserCurve(const ControlledDocAccess& access, const XYZ& point, const IntStairInfo& riser) {
  const auto isOn = [&](const GCurve* curve) {
    // A null curve or a failed projection counts as a miss, so the search goes on to the next
    // segment.
    const auto foot = curve ? curve->projectPoint(point) : std::nullopt;
    return foot && foot->within && foot->distance < almostZero;
  };
  if (!riser.m_pMultiSegRiser) return isOn(riser.getSingleRiserCurve(access));
  for (int segment = 0; segment < riser.m_pMultiSegRiser->m_segmentCurve.count(); ++segment)
    if (isOn(riser.getOneMultiSegmentCurve(access, segment))) return true;
  return false;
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
