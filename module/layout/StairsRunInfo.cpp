#include "layout/StairsRunInfo.h"

#include "Orbisk/Relations.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"

RUNTIME_CLASS_IMPL(
    StairsRunInfo, 1, makeADDEntry("m_bndBox", &Self::m_bndBox), makeADDEntry("m_origin", &Self::m_origin),
    makeADDEntry("m_slope", &Self::m_slope, Measure::Quantity), makeADDEntry("m_cutElev", &Self::m_cutElev),
    makeADDEntry("m_norm", &Self::m_norm), makeADDEntry("m_runDirProj", &Self::m_runDirProj),
    makeADDEntry("m_riserDir", &Self::m_riserDir), makeADDEntry("m_zeroHeight", &Self::m_zeroHeight, Measure::Quantity),
    makeADDEntry("m_startLineEnds", &Self::m_startLineEnds), makeADDEntry("m_endLineEnds", &Self::m_endLineEnds),
    makeADDEntry("m_runType", &Self::m_runType), makeADDEntry("m_firstRiser", &Self::m_firstRiser, Measure::Count),
    makeADDEntry("m_lastRiser", &Self::m_lastRiser, Measure::Count), makeADDEntry("m_flipped", &Self::m_flipped))

namespace {

std::array<XYZ, 2> endsOf(const CopyingOwner<GLine>& line) { return line ? line->getEnds() : std::array<XYZ, 2>{}; }

}  // namespace

// A spiral run that one more tread has joined.
struct StairsRunInfo::Spiral {
  XYZ centre;  // in plan
  Envelope box;
  double slope = 0, zeroHeight = 0;
  double deviation = -1;  // how far the run's old risers leave their heights
};

StairsRunInfo::StairsRunInfo(const StairsTreadInfo& tread, int riser)
    : m_bndBox(tread.m_bndBox),
      m_origin(tread.m_origin),
      m_slope(tread.m_slope),
      m_norm(tread.m_norm),
      m_runDirProj(tread.m_runDirProj),
      m_riserDir(tread.m_riserDir),
      m_zeroHeight(tread.m_zeroHeight),
      m_startLineEnds(endsOf(tread.m_startLine)),
      m_endLineEnds(endsOf(tread.m_endLine)),
      m_runType(tread.m_runType),
      m_firstRiser(riser),
      m_lastRiser(riser + 1),
      m_flipped(tread.m_flipped) {}

Err StairsRunInfo::addTreadInfo(const StairsTreadInfo& tread, int riser, double riserHeight, int stairsVersion,
                                double* deviation) {
  std::optional<Spiral> joined;
  if (m_runType == StairsRunInfoType::Spiral)
    joined = joinSpiral(tread, riser, riserHeight);
  else if (m_runType != StairsRunInfoType::Straight && m_runType != StairsRunInfoType::Flat)
    return ErrCode::failed;
  if (m_runType == StairsRunInfoType::Spiral && !joined) return ErrCode::failed;
  if (deviation) {
    if (joined) *deviation = joined->deviation;
    return ErrCode::ok;
  }

  const double lowest = std::min(m_origin.z, tread.m_origin.z);
  const LineEnds start = riser < m_firstRiser ? endsOf(tread.m_startLine) : m_startLineEnds;
  const LineEnds end = riser + 1 > m_lastRiser ? endsOf(tread.m_endLine) : m_endLineEnds;
  m_firstRiser = std::min(m_firstRiser, riser);
  m_lastRiser = std::max(m_lastRiser, riser + 1);
  if (joined) {
    m_bndBox = joined->box;
    m_zeroHeight = joined->zeroHeight;
    m_origin = atHeight(joined->centre, lowest);
    m_slope = joined->slope;
  } else if (m_runType == StairsRunInfoType::Straight && stairsVersion < 7) {
    growStraightBox(tread);
  } else if (m_runType == StairsRunInfoType::Straight) {
    alignStraight(start, end, lowest, riserHeight);
  }
  return ErrCode::ok;
}

void StairsRunInfo::growStraightBox(const StairsTreadInfo& tread) {
  if (tread.m_bndBox.isEmpty()) return;
  const XYZ offset = tread.m_origin - m_origin;
  const double along = vecDot(offset, m_riserDir), up = vecDot(offset, m_runDirProj);
  for (const UV& corner : {tread.m_bndBox.getMin(), tread.m_bndBox.getMax()})
    m_bndBox.grow({corner.u - along, corner.v - up});
}

void StairsRunInfo::alignStraight(const LineEnds& start, const LineEnds& end, double lowest, double riserHeight) {
  m_origin = atHeight((start[0] + start[1]) / 2, lowest);
  if (!vecUnit(start[1] - start[0], m_riserDir)) return;
  m_runDirProj = vecCross(zAxis, m_riserDir);
  const double length = vecDot(end[0] - start[0], m_runDirProj);
  if (std::abs(length) < almostZero) return;  // no pitch can be told
  m_slope = riserHeight * (m_lastRiser - m_firstRiser) / length;
  m_norm = vecCross(m_riserDir, asUnitOrZero(atHeight(m_runDirProj, m_slope)));
}

std::optional<StairsRunInfo::Spiral> StairsRunInfo::joinSpiral(const StairsTreadInfo& tread, int riser,
                                                               double riserHeight) const {
  const double sense = m_flipped ? -1 : 1;
  const auto startAngle = [&](const Envelope& box) { return m_flipped ? box.getMax().v : box.getMin().v; };
  const auto endAngle = [&](const Envelope& box) { return m_flipped ? box.getMin().v : box.getMax().v; };
  const double angle0 = startAngle(m_bndBox), angle1 = endAngle(m_bndBox);

  // The new centre lies where a radius of the run meets the far line of the tread.
  const bool isAbove = riser >= m_firstRiser;
  const CopyingOwner<GLine>& line = isAbove ? tread.m_endLine : tread.m_startLine;
  Spiral joined;
  joined.centre = m_origin;
  if (!line || intersectRadialLineWithRiser(m_origin, isAbove ? angle0 : angle1, *line, joined.centre)) return {};

  // Polar points about an old centre, seen from the new one on the same turn: a spiral may go round more than once.
  const auto seenAnew = [&](const XYZ& centre, double radius, double angle) {
    const XYZ p = centre + XYZ(std::cos(angle), std::sin(angle), 0) * radius - joined.centre;
    // A tread that tapers to a point has no direction there.
    const double seen = coincideInPlan(p, {}) ? angle : std::atan2(p.y, p.x);
    return UV{vecLength2d(p), putInRange(seen, angle, twoPi)};
  };
  const auto addBox = [&](const XYZ& centre, const Envelope& box, double turned) {
    for (const double radius : {box.getMin().u, box.getMax().u})
      for (const double angle : {box.getMin().v, box.getMax().v})
        joined.box.grow(seenAnew(centre, radius, angle + turned));
  };
  const double joint = isAbove ? startAngle(tread.m_bndBox) : endAngle(tread.m_bndBox);
  addBox(tread.m_origin, tread.m_bndBox, putInRange(joint, isAbove ? angle1 : angle0, twoPi) - joint);
  addBox(m_origin, m_bndBox, 0);

  const double turn = joined.box.getMax().v - joined.box.getMin().v;
  if (!(turn > almostZero)) return {};
  const int risers = std::max(m_lastRiser, riser + 1) - std::min(m_firstRiser, riser);
  const double startHeight = m_zeroHeight + sense * angle0 * m_slope;
  joined.slope = risers * riserHeight / turn;
  joined.zeroHeight = startHeight - sense * startAngle(joined.box) * joined.slope;

  const int oldRisers = m_lastRiser - m_firstRiser;
  for (int k = 0; oldRisers > 0 && k <= oldRisers; ++k) {
    const double angle = ((oldRisers - k) * angle0 + k * angle1) / oldRisers;
    const double height = sense * seenAnew(m_origin, m_bndBox.getMin().u, angle).v * joined.slope + joined.zeroHeight;
    joined.deviation = std::max(joined.deviation, std::abs(height - (m_origin.z + k * riserHeight)));
  }
  return joined;
}

Err intersectRadialLineWithRiser(const XYZ& centre, double angle, const GLine& line, XYZ& point) {
  const GLine radial = GLine::unbounded(centre, {std::cos(angle), std::sin(angle), 0});
  const auto meeting = lineXline(radial, line);
  if (!meeting) return ErrCode::ok;
  int end = -1;
  if (line.isParamWithin(meeting->paramB, &end) && end < 0) return ErrCode::failed;
  point = meeting->point;
  return ErrCode::ok;
}

bool StairsRunInfo::tryAddTreadInfo(const StairsTreadInfo* tread, int riser, double treadDepth, double riserHeight,
                                    int stairsVersion, double tolerance) const {
  if (!tread || tread->m_runType != m_runType) return false;
  switch (m_runType) {
    case StairsRunInfoType::Flat:
      return doublesAlmostEqual(m_origin.z, tread->m_origin.z);
    case StairsRunInfoType::Spiral:
      return continuesSpiral(*tread, riser, treadDepth, riserHeight, stairsVersion);
    case StairsRunInfoType::Straight:
      return continuesStraight(*tread, riserHeight, stairsVersion, tolerance);
  }
  return false;
}

bool StairsRunInfo::continuesSpiral(const StairsTreadInfo& tread, int riser, double treadDepth, double riserHeight,
                                    int stairsVersion) const {
  if (tread.m_flipped != m_flipped) return false;
  double heightTolerance = almostZero, centreTolerance = almostZero;
  if (stairsVersion >= 7) {
    heightTolerance = riserHeight / 2;
    centreTolerance = treadDepth / 2;
    const auto joined = joinSpiral(tread, riser, riserHeight);
    if (joined && joined->deviation < heightTolerance) return true;
  }
  if (vecLength2d(m_origin - tread.m_origin) > centreTolerance) return false;
  if (std::abs(tread.m_slope - m_slope) > almostZero) return false;
  // The heights at angle 0 may be a full turn apart.
  const double difference = std::abs(m_zeroHeight - tread.m_zeroHeight);
  return difference < heightTolerance || std::abs(m_slope * twoPi - difference) < heightTolerance;
}

bool StairsRunInfo::continuesStraight(const StairsTreadInfo& tread, double riserHeight, int stairsVersion,
                                      double tolerance) const {
  const bool bothClimb =
      std::abs(m_slope) > almostZero && std::abs(tread.m_slope) > almostZero && riserHeight > almostZero;
  if (stairsVersion >= 8 && tread.m_endLine && bothClimb) {
    const double depth = riserHeight / m_slope;
    if (depth > almostZero && std::abs(depth - riserHeight / tread.m_slope) < tolerance) return true;
  } else if (stairsVersion >= 7 && tread.m_endLine) {
    const XYZ middle = tread.m_endLine->evaluate(0.5, true);
    const double fromRun = vecDot(middle - m_origin, m_norm);
    const double fromTread = vecDot(middle - tread.m_origin, tread.m_norm);
    if (std::abs(fromRun - fromTread) < riserHeight / 4) return true;
  }
  return vecsAreParallel(m_norm, tread.m_norm) && std::abs(vecDot(m_origin - tread.m_origin, m_norm)) < almostZero;
}

void setRunInfoElevationAndType(StairsRunInfo& run, double height) {
  run.m_origin.z = height;
  run.m_runType = StairsRunInfoType::Flat;
}

double StairsRailingGRepConstructionUtils::getMaxEnvelopeRatio(const OwnerArr<StairsRunInfo>& runs, int stairsVersion) {
  double steepest = -1;
  if (stairsVersion <= 6) return steepest;
  for (const Owner<StairsRunInfo>& run : runs) {
    if (!run || run->m_runType != StairsRunInfoType::Spiral) continue;
    const double radius = (run->m_bndBox.getMin().u + run->m_bndBox.getMax().u) / 2;
    if (std::abs(radius) > almostZero) steepest = std::max(steepest, std::abs(run->m_slope / radius));
  }
  return steepest;
}
