/*
 * Gives default answers for a sweep: a warning and an empty result where a part must bring its own
 * profile, the flat curve's id as the tag of swept curves, and ids or clones for new pieces.
 */
#include "sweep/StairsSweepInfo.h"

#include "Orbisk/Geometry.h"
#include "frame/Warn.h"

std::optional<ElementId> StairsSweepInfo::getTagValue(CurveId curveId) const {
  const auto found = m_tagValues.find(curveId);
  return found == m_tagValues.end() ? std::nullopt : std::optional(found->second);
}

ProfileBounds StairsSweepInfo::getProfileBnds() const {
  return warnAnd("StairsSweepInfo::getProfileBnds has to be overriden", ProfileBounds());
}

Owner<CurveLoop> StairsSweepInfo::getProfileLoop(int, Geometry*) const {
  return warnAnd("StairsSweepInfo::getProfileLoop has to be overriden", nullptr);
}

double StairsSweepInfo::getTessellationTolerance() const {
  // Checked on use, since getOptions hands out the options for writing.
  if (m_options.type < 0 || m_options.type > 2) fatalAssert(__LINE__, "Unexpected type for TessEpsCntrl.");
  return m_options.tolerance();
}

CurveId StairsSweepInfo::getSegmentStartTag(const Segment& segment, int) const {
  return segment.getFlatCurve()->getId();
}

CurveId StairsSweepInfo::getSegmentEndTag(const Segment& segment, int) const { return segment.getFlatCurve()->getId(); }

CurveId StairsSweepInfo::getTagForCurve(int a, CurveId b, int c, Geometry* target) const {
  GeomGenerator* generator = target ? target->getGeomGenerator() : nullptr;
  // The key (a, b, c) identifies the curve to the generator.
  return generator ? static_cast<CurveId>(generator->updateForCurve(nullptr, {a, static_cast<int>(b), c})) : noCurveId;
}

Owner<StairsSweepSegment> StairsSweepInfo::cloneSegment(const Segment& segment) const {
  Owner<Segment> copy = segment.clone();
  // Raised by one so that the copy does not share the tag of its source.
  copy->setSegmentTag(segment.getSegmentTag() + 1);
  return copy;
}
