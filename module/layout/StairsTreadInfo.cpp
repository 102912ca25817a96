#include "layout/StairsTreadInfo.h"

#include "Orbisk/Relations.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Trf.h"
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "layout/RiserCurves.h"

RUNTIME_CLASS_IMPL(StairsTreadInfo, 1, makeADDEntry("m_startRiser", &Self::m_startRiser),
                   makeADDEntry("m_endRiser", &Self::m_endRiser), makeADDEntry("m_startLine", &Self::m_startLine),
                   makeADDEntry("m_endLine", &Self::m_endLine), makeADDEntry("m_bndBox", &Self::m_bndBox),
                   makeADDEntry("m_actDepth", &Self::m_actDepth), makeADDEntry("m_origin", &Self::m_origin),
                   makeADDEntry("m_slope", &Self::m_slope, Measure::Quantity), makeADDEntry("m_norm", &Self::m_norm),
                   makeADDEntry("m_runDirProj", &Self::m_runDirProj), makeADDEntry("m_riserDir", &Self::m_riserDir),
                   makeADDEntry("m_zeroHeight", &Self::m_zeroHeight, Measure::Quantity),
                   makeADDEntry("m_treadType", &Self::m_treadType), makeADDEntry("m_runNum", &Self::m_runNum),
                   makeADDEntry("m_runType", &Self::m_runType), makeADDEntry("m_flipped", &Self::m_flipped))

namespace {

using StairsRailingGRepConstructionUtils::makeRiserChordLine;

const GCurve* boundaryCurveAt(const Arr<BdryCurveInfo>& boundary, int index) {
  return boundary.isValidIndex(index) ? boundary[static_cast<std::size_t>(index)].m_pCurve.get() : nullptr;
}

StairsTreadType typeOfDepth(double actual, double wanted) {
  return std::abs(wanted - actual) < almostZero ? StairsTreadType::Full : StairsTreadType::Other;
}

// Nothing turns about the point in which the lines of a U-shaped landing meet, which point against each other but for a
// hair: it lies anywhere along them, or far beyond.
bool leadAbout(const XYZ& centre, const GLine& start, const GLine& end) {
  const auto leadsAway = [&](const GLine& line) {
    return vecDot(line.evaluate(0.5, true) - centre, line.getDirVec()) > 0;
  };
  const XYZ from = start.getDirVec(), to = end.getDirVec();
  const bool turnBack = vecDot(from, to) < 0 && vecLength(vecCross(from, to)) < slightestBend;
  return !turnBack && leadsAway(start) == leadsAway(end);
}

Owner<GLine> copyOfLine(const GCurve* curve) { return CopyingOwner<GLine>::copyOf(as<GLine>(curve)); }

}  // namespace

Owner<GLine> moveRiserLineAlongRun(const GLine& line, const IntStairInfo& riser, const Arr<BdryCurveInfo>& leftBdry,
                                   const Arr<BdryCurveInfo>& rightBdry, double distance, XYZ& point) {
  if (!leftBdry.isValidIndex(riser.m_leftInt) || !rightBdry.isValidIndex(riser.m_rightInt)) return {};
  const GArc* left = as<GArc>(boundaryCurveAt(leftBdry, riser.m_leftInt));
  const GArc* right = as<GArc>(boundaryCurveAt(rightBdry, riser.m_rightInt));
  const XYZ middle = line.evaluate(0.5, true);
  const XYZ walking = vecCross(zAxis, line.unitTangent(0.5, true));
  point = middle;

  auto moved = CopyingOwner<GLine>::copyOf(&line);
  if (!left || !right || !coincideInPlan(left->getCenter(), right->getCenter())) {
    point += walking * distance;
    moved->move(walking * distance);
    return moved;
  }

  // Between concentric boundaries the line turns about their centre.
  const double radius = vecDist(middle, left->getCenter());
  if (radius < almostZero) return {};
  auto arc = CopyingOwner<GArc>::copyOf(left);
  arc->setRadius(radius);
  const auto foot = arc->projectPoint(middle);
  if (!foot || foot->distance > almostZero) return {};
  const double sense = vecDot(arc->unitTangent(foot->param), walking) < 0 ? -1 : 1;  // the boundary may run downstairs
  const double param = foot->param + sense * distance / radius;
  point = arc->evaluate(param);
  Trf turn;
  if (!findRigidBodyTrf(middle, zAxis, walking, point, zAxis, arc->unitTangent(param) * sense, turn)) return {};
  moved->transform(turn);
  return moved;
}

StairsTreadInfo::StairsTreadInfo(const ControlledDocAccess& access, const IntStairInfo& startRiser,
                                 const IntStairInfo& endRiser, double height, const Arr<BdryCurveInfo>& leftBdry,
                                 const Arr<BdryCurveInfo>& rightBdry, double treadDepth, double riserHeight,
                                 bool spiral, const GLine* previousEndLine)
    : m_startRiser(startRiser), m_endRiser(endRiser) {
  findLines(access, leftBdry, rightBdry, treadDepth, previousEndLine);
  if (!m_startLine || !m_endLine) return;  // a riser without curves
  placeAtStartLine(height);
  if (const auto centre = findDrawnCorner(*m_startLine, *m_endLine, m_origin);
      centre && leadAbout(centre->point, *m_startLine, *m_endLine))
    setWedge(centre->point, height, treadDepth, riserHeight, spiral);
  else
    setParallel(treadDepth, riserHeight);
}

void StairsTreadInfo::placeAtStartLine(double height) {
  m_riserDir = m_startLine->unitTangent(0);
  m_runDirProj = vecCross(zAxis, m_riserDir);
  m_origin = atHeight(m_startLine->evaluate(0.5, true), height);
}

void StairsTreadInfo::straighten(double height, double treadDepth, double riserHeight) {
  placeAtStartLine(height);
  m_bndBox = {};
  m_zeroHeight = 0;
  m_flipped = false;
  setParallel(treadDepth, riserHeight);
}

void StairsTreadInfo::findLines(const ControlledDocAccess& access, const Arr<BdryCurveInfo>& leftBdry,
                                const Arr<BdryCurveInfo>& rightBdry, double treadDepth, const GLine* previousEndLine) {
  XYZ middle;
  Owner<GLine> moved;
  m_startLine = previousEndLine ? copyOfLine(previousEndLine) : copyOfLine(m_startRiser.getSingleRiserCurve(access));
  if (m_startLine) moved = moveRiserLineAlongRun(*m_startLine, m_startRiser, leftBdry, rightBdry, treadDepth, middle);

  const GLine* endCurve = as<GLine>(m_endRiser.getSingleRiserCurve(access));
  const auto foot = moved && endCurve ? endCurve->projectPoint(middle) : std::nullopt;
  if (foot && foot->within && foot->distance < almostZero)
    m_endLine = copyOfLine(endCurve);
  else if (moved && isPointOnRiserCurve(access, middle, m_endRiser))
    m_endLine = std::move(moved);
  else
    m_endLine = makeRiserChordLine(access, &m_endRiser);

  if (m_startLine || !m_endLine) return;
  moved = moveRiserLineAlongRun(*m_endLine, m_endRiser, leftBdry, rightBdry, -treadDepth, middle);
  if (moved && isPointOnRiserCurve(access, middle, m_startRiser))
    m_startLine = std::move(moved);
  else
    m_startLine = makeRiserChordLine(access, &m_startRiser);
}

void StairsTreadInfo::setParallel(double treadDepth, double riserHeight) {
  const auto [start0, start1] = m_startLine->getEnds();
  const auto [end0, end1] = m_endLine->getEnds();
  m_actDepth = vecDot(end0 - start0, m_runDirProj);
  if (vecDot(m_riserDir, m_endLine->unitTangent(0)) < 0) return setFlat(StairsTreadType::Flat);
  if (std::abs(m_actDepth) < almostZero) {
    m_actDepth = (vecDist(end0, start0) + vecDist(end1, start1)) / 2;
    if (m_actDepth < almostZero) return setFlat(StairsTreadType::None);
  }
  m_runType = StairsRunInfoType::Straight;
  m_treadType = typeOfDepth(m_actDepth, treadDepth);
  m_slope = riserHeight / m_actDepth;
  m_norm = vecCross(m_riserDir, asUnitOrZero(atHeight(m_runDirProj, m_slope)));
}

void StairsTreadInfo::setFlat(StairsTreadType type) {
  m_treadType = type;
  m_runType = StairsRunInfoType::Flat;
  m_norm = zAxis;
  m_slope = 0;
}

void StairsTreadInfo::setWedge(const XYZ& centre, double height, double treadDepth, double riserHeight, bool spiral) {
  const auto radius = [&](const XYZ& p) { return vecLength2d(p - centre); };
  // The angle of a line is that of its outer end.
  const auto angle = [&](const GLine& line) {
    const auto [p, q] = line.getEnds();
    const XYZ outer = (radius(p) >= radius(q) ? p : q) - centre;
    return std::atan2(outer.y, outer.x);
  };
  const double angle0 = angle(*m_startLine);
  const double angle1 = putInRange(angle(*m_endLine), angle0, twoPi);
  const double turn = std::abs(angle1 - angle0);
  const auto [end0, end1] = m_endLine->getEnds();
  const double depth = (radius(end0) + radius(end1)) / 2 * turn;

  if (!spiral) {
    m_actDepth = depth;
    return setFlat(StairsTreadType::Flat);
  }
  m_flipped = !(angle1 > angle0);
  if (turn < almostZero) return setFlat(StairsTreadType::None);

  m_runType = StairsRunInfoType::Spiral;
  m_actDepth = depth;
  m_treadType = typeOfDepth(depth, treadDepth);
  m_slope = riserHeight / turn;
  m_zeroHeight = height - (m_flipped ? -1 : 1) * angle0 * m_slope;
  m_origin = atHeight(centre, height);
  m_norm = m_runDirProj = m_riserDir = XYZ();
  for (const XYZ& p : m_startLine->getEnds()) m_bndBox.grow({radius(p), angle0});
  for (const XYZ& p : m_endLine->getEnds()) m_bndBox.grow({radius(p), angle1});
}
