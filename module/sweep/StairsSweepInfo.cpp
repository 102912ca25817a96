#include "sweep/StairsSweepInfo.h"

#include "Orbisk/Geometry.h"
#include "Tarvek/DebugLog.h"

std::optional<ElementId> StairsSweepInfo::getTagValue(CurveId curveId) const {
  const auto found = m_tagValues.find(curveId);
  return found == m_tagValues.end() ? std::nullopt : std::optional(found->second);
}

ProfileBounds StairsSweepInfo::getProfileBnds() const {
  return dbgWarnAnd(ProfileBounds(), __FILE__, __LINE__, "StairsSweepInfo::getProfileBnds has to be overriden");
}

Owner<CurveLoop> StairsSweepInfo::getProfileLoop(int, Geometry*) const {
  return dbgWarnAnd(nullptr, __FILE__, __LINE__, "StairsSweepInfo::getProfileLoop has to be overriden");
}

double StairsSweepInfo::getTessellationTolerance() const {
  if (m_options.type < 0 || m_options.type > 2) fatalAssert(__LINE__, "Unexpected type for TessEpsCntrl.");
  return m_options.tolerance();
}

CurveId StairsSweepInfo::getSegmentStartTag(const Segment& segment, int) const {
  return segment.getFlatCurve()->getId();
}

CurveId StairsSweepInfo::getSegmentEndTag(const Segment& segment, int) const { return segment.getFlatCurve()->getId(); }

CurveId StairsSweepInfo::getTagForCurve(int a, CurveId b, int c, Geometry* target) const {
  GeomGenerator* generator = target ? target->getGeomGenerator() : nullptr;
  return generator ? static_cast<CurveId>(generator->updateForCurve(nullptr, {a, static_cast<int>(b), c})) : noCurveId;
}

Owner<StairsSweepSegment> StairsSweepInfo::cloneSegment(const Segment& segment) const {
  Owner<Segment> copy = segment.clone();
  copy->setSegmentTag(segment.getSegmentTag() + 1);
  return copy;
}
