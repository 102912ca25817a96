#include "layout/winder/StairsBRLinesGenerator.h"

#include <algorithm>

#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "curves/CurveArrays.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"

using enum WinderAlgorithmResult;

StairsBRLinesGenerator::StairsBRLinesGenerator(const StairsWinderData& data, const OwnerArr<GCurve>& basePath)
    : m_winderData(data) {
  if (basePath.count() > 3) warn("base line has more than two curves");
  setBasePath(basePath);
}

void StairsBRLinesGenerator::setBasePath(const OwnerArr<GCurve>& basePath) { m_base = {copyCurves(basePath)}; }

WinderAlgorithmResult StairsBRLinesGenerator::Execute(OwnerArr<GCurve>* rightBoundary, OwnerArr<GCurve>* leftBoundary,
                                                      OwnerArr<GCurve>* risers) {
  if (!rightBoundary || !leftBoundary || !risers) return warnAnd("Bad input argument.", InvalidInput);
  if (const Result result = layOutRiserPoints(); failed(result)) return result;
  return finish(*rightBoundary, *leftBoundary, *risers);
}

WinderAlgorithmResult StairsBRLinesGenerator::Execute(OwnerArr<GCurve>* rightBoundary, OwnerArr<GCurve>* leftBoundary,
                                                      OwnerArr<GCurve>* risers, int maxRisers) {
  if (!rightBoundary || !leftBoundary || !risers) return warnAnd("Bad input argument.", InvalidInput);
  const std::int64_t numWinding =
      std::int64_t{maxRisers} - m_winderData.straightTreadsAtBegin - m_winderData.straightTreadsAtEnd;
  if (numWinding <= 0) return warnAnd("Number of maxRisers is negative", Success);
  if (const Result result = layOutRiserPoints(); failed(result)) return result;
  if (getRiserNum() < numWinding) return Success;
  m_baseLinePoints.resize(numWinding);
  return finish(*rightBoundary, *leftBoundary, *risers);
}

// -- From the legs to the riser points of the winding part

WinderAlgorithmResult StairsBRLinesGenerator::layOutRiserPoints() {
  if (std::abs(m_winderData.runWidth) <= almostZero) return ZeroRunWidth;
  if (m_winderData.minTreadWidthAtCorner > m_winderData.treadDepth) return MinTreadWidthGreaterThanTreadDepth;
  Result result = trimAllByTreadsOffset();
  if (!failed(result) && !m_winderData.measuredByRiserLines) result = adjustBaseLineByNosingLen();
  if (!failed(result)) makeRoomForTurns();
  if (!failed(result)) result = generateBoundaries();
  if (failed(result)) return result;
  extendAll(1, drawingTolerance);  // the last riser may lie a hair beyond the legs; later all lines are trimmed to it
  return computeBaseLinePoints();
}

void StairsBRLinesGenerator::extendAll(int end, double length) {
  for (CorneredChain* chain : {&m_base, &m_interior, &m_exterior}) chain->extend(end, length);
}

WinderAlgorithmResult StairsBRLinesGenerator::trimAllByTreadsOffset() {
  const OwnerArr<GCurve>& legs = m_base.curves;
  if (legs.empty() || legs.count() > 3 || !legs.front() || !legs.back()) return warnAnd("should not happen", Failed);
  const auto cut = [&](int end, int numTreads) {
    m_base.extend(end, -m_winderData.treadDepth * numTreads);
    return m_base.end(end).getEndParam(0) - almostZero <= m_base.end(end).getEndParam(1);
  };
  if (!cut(0, m_winderData.straightTreadsAtBegin)) return TooManyParallelTreadsAtHead;
  return cut(1, m_winderData.straightTreadsAtEnd) ? Success : TooManyParallelTreadsAtEnd;
}

WinderAlgorithmResult StairsBRLinesGenerator::adjustBaseLineByNosingLen() {
  if (m_winderData.nosingLength > m_base.end(1).approxLength()) return NosingLongerThanLastLeg;
  for (int end : {0, 1}) m_base.extend(end, -m_winderData.nosingLength);
  return Success;
}

// Legs are as exact as a drawing: one whose parallel treads leave a hair too little for the turn is longer by that.
void StairsBRLinesGenerator::makeRoomForTurns() {
  constexpr double leastPiece = 1e-6;  // of the inner boundary before the corner; meetings nearer to an end lie on it
  const auto legs = linesOf(m_base.curves);
  if (!legs || legs->count() < 2) return;
  for (const int end : {0, 1}) {
    if ((end == 0 ? m_winderData.straightTreadsAtBegin : m_winderData.straightTreadsAtEnd) == 0) continue;
    const GLine &leg = end == 0 ? legs->front() : legs->back(), &next = (*legs)[end == 0 ? 1 : legs->count() - 2];
    const auto corner = findDrawnCorner(leg, next, leg.getEnd(1 - end));
    if (!corner) continue;
    const double turn = vecAngle(leg.getDirVec(), next.getDirVec()),
                 needed = m_winderData.runWidth / 2 * std::tan(turn / 2) + leastPiece,
                 lacking = needed - std::abs(corner->paramA - leg.getEndParam(end));
    if (lacking > 0 && lacking <= drawingTolerance) m_base.extend(end, lacking);
  }
}

WinderAlgorithmResult StairsBRLinesGenerator::generateBoundaries() {
  const int numCorners = m_base.curves.count() - 1;
  if (numCorners != 1 && numCorners != 2) return warnAnd("BaseLines should have 2 or 3 curves.", InvalidInput);
  for (const auto& curve : m_base.curves)
    if (!curve) return warnAnd("Base Line Curve is not valid.", Failed);
  const auto legs = linesOf(m_base.curves);
  if (!legs) return warnAnd("All input baselines should be lines.", BaseLineNotLines);
  const auto axis = getTurnAxis((*legs)[0], (*legs)[1]);
  if (!axis) return ParallelLegs;
  m_zAxis = *axis;
  m_cornerNum = numCorners;
  // Legs that turn left and then right have no interior side.
  if (numCorners == 2 && vecDot(getTurnAxis((*legs)[1], (*legs)[2]).value_or(*axis), *axis) < 0)
    return InvalidParameters;

  m_base = {}, m_interior = {}, m_exterior = {};
  const double half = m_winderData.runWidth / 2;
  const struct {
    CorneredChain& chain;
    double offset, radius;
  } chains[] = {{m_interior, half, m_winderData.filletRadius}, {m_exterior, -half, 0}, {m_base, 0, half}};
  for (int i = 0; i < legs->count(); ++i) {
    for (const auto& [chain, offset, radius] : chains)
      if (const auto code = chain.append(offsetInwards((*legs)[i], offset, m_zAxis), radius);
          code != WinderInternalResult::Ok)
        return classifyWinderInternalResult(code, {numCorners, i - 1, &chain == &m_interior}, m_winderData);
    if (i > 0 && !m_base.corners.back().hasArc) return warnAnd("Failed to get a base corner arc", InvalidParameters);
  }
  // Two fillets must leave a piece of the leg between them.
  const Corner& last = m_interior.corners.back();
  return last.hasArc && numCorners == 2 && m_interior.curves[last.firstCurveIndex]->isTooShort() ? GenericError
                                                                                                 : Success;
}

WinderAlgorithmResult StairsBRLinesGenerator::computeBaseLinePoints() {
  const OwnerArr<GCurve>& curves = m_base.curves;
  if (curves.empty() || !curves.front() || !curves.back()) return warnAnd("Invalid curve", Failed);
  m_baseLinePoints.clear();
  return divideChainByChord(curves, m_winderData.treadDepth, curves.front()->getEnd(0), curves.back()->getEnd(1),
                            m_baseLinePoints);
}

// -- From the riser points to the lines of the run

WinderAlgorithmResult StairsBRLinesGenerator::finish(OwnerArr<GCurve>& rightBoundary, OwnerArr<GCurve>& leftBoundary,
                                                     OwnerArr<GCurve>& risers) {
  for (int end : {1, 0})
    if (const Result result = trimBoundaryandBaseLine(end); failed(result)) return result;
  risers.clear();
  Arr<GLine> lines;
  if (const Result result = generateRisers(lines); failed(result)) return result;
  extendAllByTreadsOffset(lines);
  if (const Result result = trimRisers(lines); failed(result)) return result;

  const bool turnsLeft = m_zAxis.z > 0;
  for (GLine& line : lines) {
    if (turnsLeft) line.flip();
    risers.append(makeOwner<GLine>(line));
  }
  for (const auto& curve : m_exterior.curves) (turnsLeft ? rightBoundary : leftBoundary).append(curve->copy());
  for (const auto& curve : m_interior.curves) (turnsLeft ? leftBoundary : rightBoundary).append(curve->copy());
  return Success;
}

// To the first (0) or the last (1) riser point, which must lie on the outer leg.
WinderAlgorithmResult StairsBRLinesGenerator::trimBoundaryandBaseLine(int end) {
  if (m_baseLinePoints.empty()) return warnAnd("Wrong curve size or baseline points size", Failed);
  XYZ& point = end == 0 ? m_baseLinePoints.front() : m_baseLinePoints.back();
  const CurveNearest nearest = m_base.end(end).closestPoint(point, false);
  if (nearest.distance > drawingTolerance) return Failed;
  point = nearest.point;
  const double cut = std::abs(m_base.end(end).getEndParam(end) - nearest.param);
  if (cut > std::min(m_interior.end(end).approxLength(), m_exterior.end(end).approxLength()) + almostZero)
    return Failed;
  extendAll(end, -cut);
  return Success;
}

void StairsBRLinesGenerator::extendAllByTreadsOffset(Arr<GLine>& risers) {
  const auto addTread = [&](int end) {
    extendAll(end, m_winderData.treadDepth);
    risers.insertAt(end == 0 ? 0 : risers.size(),
                    GLine(m_exterior.end(end).getEnd(end), m_interior.end(end).getEnd(end)));
  };
  for (int i = 0; i < m_winderData.straightTreadsAtBegin; ++i) addTread(0);
  for (int i = 0; i < m_winderData.straightTreadsAtEnd; ++i) addTread(1);
}

WinderAlgorithmResult StairsBRLinesGenerator::trimRisers(Arr<GLine>& risers) const {
  for (GLine& riser : risers) {
    const auto inner = intersectRiserWithChain(riser, m_interior.curves);
    const auto outer = intersectRiserWithChain(riser, m_exterior.curves);
    if (!inner || !outer || inner->param <= outer->param) return Failed;
    riser.boundCurve(outer->param, inner->param);
  }
  return Success;
}

// -- What the ways to spread risers share

WinderAlgorithmResult StairsBRLinesGenerator::computeCornerTurnPoints() {
  for (int corner = 0; corner < getCornerNum(); ++corner)
    if (failed(computeTurnPntsOnBaseLine(corner, corner == 0 ? 0 : m_base.corners[corner - 1].turnAfter)))
      return warnAnd("Failed to get turn points of the corner", Failed);
  return Success;
}

WinderAlgorithmResult StairsBRLinesGenerator::computeTurnPntsOnBaseLine(int corner, int start) {
  const GLine diagonal(m_exterior.corners[corner].cornerPoint, m_interior.corners[corner].cornerPoint);
  const auto after = findFirstPointAcross(diagonal, m_baseLinePoints, start);
  if (!after) return Failed;
  m_base.corners[corner].turnBefore = *after - 1;
  m_base.corners[corner].turnAfter = *after;
  return Success;
}

WinderAlgorithmResult StairsBRLinesGenerator::findCornerTreadEnds(int corner, std::array<XYZ, 2>& ends) const {
  const GLine diagonal(m_exterior.corners[corner].cornerPoint, m_interior.corners[corner].cornerPoint);
  const GLine tread(m_baseLinePoints[m_base.corners[corner].turnBefore],
                    m_baseLinePoints[m_base.corners[corner].turnAfter]);
  const auto meeting = lineXline(tread, diagonal);
  if (!meeting) return warnAnd("The bisectLine doesn't intersect with the cutLine", Failed);
  // A riser that meets the corner may end the tread a hair before it.
  const double share = std::clamp(tread.normalisedParam(meeting->paramA), 0., 1.),
               width = m_winderData.minTreadWidthAtCorner;
  const auto before = computePntOnRunLineByDistFromLine(corner, diagonal, share * width, -1);
  const auto after = computePntOnRunLineByDistFromLine(corner, diagonal, (1 - share) * width, 1);
  if (!before || !after) return GenericError;
  ends = {*before, *after};
  return Success;
}

// The point of the interior boundary at that distance before (-1) or after (+1) the diagonal.
std::optional<XYZ> StairsBRLinesGenerator::computePntOnRunLineByDistFromLine(int corner, const GLine& diagonal,
                                                                             double distance, int side) const {
  const Corner& at = m_interior.corners[corner];
  const GLine parallel = offsetInwards(diagonal, -side * distance, m_zAxis);
  const auto meet = [&](int index) -> std::optional<XYZ> {
    const CurveMeetings meetings = intersectCurves(*m_interior.curves[index], parallel, true, false);
    return meetings.count() > 0 ? std::optional(meetings.points[0]) : std::nullopt;
  };
  const auto onLine = meet(side < 0 ? at.firstCurveIndex : at.secondCurveIndex);
  return onLine || !at.hasArc ? onLine : meet(at.arcIndex);
}

GLine StairsBRLinesGenerator::lineAcross(int curveIndex, const XYZ& point) const {
  return {point, point + vecCross(m_zAxis, m_base.curves[curveIndex]->unitTangent(0, true))};
}

WinderInternalResult StairsBRLinesGenerator::checkTread(const GLine& first, const GLine& second) const {
  using Code = WinderInternalResult;
  const CurveMeetings crossing = intersectCurves(first, second, false, false);
  if (crossing.relation == CurveRelation::Disjoint) return Code::Ok;
  if (crossing.count() != 1 || crossing.paramsA[0] < first.getEndParam(0)) return Code::RisersMeetBehindStart;
  const auto a = intersectRiserWithChain(first, m_interior.curves),
             b = intersectRiserWithChain(second, m_interior.curves);
  if (!a || !b) return Code::InvalidInput;
  const bool isNarrow = m_winderData.minTreadWidthAtCorner > vecDist(a->point, b->point) + drawingTolerance;
  return isNarrow || a->param > crossing.paramsA[0] + almostZero ? Code::TreadTooNarrow : Code::Ok;
}

WinderAlgorithmResult StairsBRLinesGenerator::checkRisers(const GLine& first, const GLine& second, int corner) const {
  const WinderInternalResult code = checkTread(first, second);
  return code == WinderInternalResult::Ok ? Success
                                          : classifyWinderInternalResult(code, {getCornerNum(), corner}, m_winderData);
}

WinderAlgorithmResult StairsBRLinesGenerator::checkRisers(const Arr<GLine>& risers, int first, int last) const {
  if (first < 0 || first >= last || last >= risers.count()) return warnAnd("Invalid argument", Failed);
  for (int i = first + 1; i <= last; ++i)
    if (const Result result = checkRisers(risers[i - 1], risers[i], 0); failed(result)) return result;
  return Success;
}

// -- Counting

WinderAlgorithmResult StairsBRLinesGenerator::getLastPntOfBaseLinePnts(XYZ& point) const {
  if (m_baseLinePoints.empty()) return warnAnd("The division points set is empty", InvalidParameters);
  point = m_baseLinePoints.back();
  return Success;
}

WinderAlgorithmResult StairsBRLinesGenerator::findEqualLegLength(OwnerArr<GCurve> basePath, int numRisers,
                                                                 double& length) {
  GCurve &first = *basePath.front(), &last = *basePath.back();
  double low = 0, high = length = first.approxLength();
  bool highFits = false;
  for (int pass = 0; pass < 100 && !doublesAlmostEqual(low, high); ++pass) {
    setBasePath(basePath);
    Result result = generateBoundaries();
    if (!failed(result)) result = computeBaseLinePoints();
    // Legs that were cut down too far for their corners hold too few risers as well.
    if (failed(result) && pass == 0) return result;
    if (failed(result) || getRiserNum() < numRisers) {
      low = length;
    } else {
      high = length;
      highFits = getRiserNum() == numRisers;
    }
    length = (low + high) / 2;
    first.setEndParam(0, first.getEndParam(1) - length);
    last.setEndParam(1, last.getEndParam(0) + length);
  }
  length = high;
  return highFits ? Success : Failed;
}

void StairsBRLinesGenerator::outputBaseLine(OwnerArr<GCurve>& curves, bool withArcs) const {
  for (const auto& curve : m_base.curves)
    if (curve && (withArcs || !as<GArc>(curve.get()))) curves.append(curve->copy());
}

void StairsBRLinesGenerator::adjustBaseLineDirection() {
  if (m_base.curves.count() != 2 && m_base.curves.count() != 3) return warn("Wrong baseline numbers");
  if (!linesOf(m_base.curves)) return warn("Wrong curve type");
  reverseCurves(m_base.curves);
}
