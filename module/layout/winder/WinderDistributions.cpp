// The three ways to spread the risers of a winder.
#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "layout/winder/StairsBRLinesGenerator.h"

using enum WinderAlgorithmResult;

// -- Balanced

GLine BalancedBRGenerator::guideAtEnd(int end) const {
  return end == 0 ? lineAcross(0, m_baseLinePoints.front())
                  : lineAcross(m_base.curves.count() - 1, m_baseLinePoints.back());
}

WinderAlgorithmResult BalancedBRGenerator::generateRisers(Arr<GLine>& risers) {
  if (failed(computeCornerTurnPoints())) return Failed;
  const int last = getRiserNum() - 1;
  if (getCornerNum() == 1) {
    const Result result = generateCornerRisers(0, 0, last, {guideAtEnd(0), guideAtEnd(1)}, risers);
    return failed(result) ? result : checkRisers(risers, 0, risers.count() - 1);
  }

  const int middleLeg = m_base.curves.count() / 2;
  const GLine middle = lineAcross(middleLeg, m_base.curves[middleLeg]->evaluate(0.5, true));
  const auto after = findFirstPointAcross(middle, m_baseLinePoints, 0);
  if (!after) return Failed;
  Result result = generateCornerRisers(0, 0, *after - 1, {guideAtEnd(0), middle}, risers);
  if (!failed(result)) result = generateCornerRisers(1, *after, last, {middle, guideAtEnd(1)}, risers);
  if (failed(result)) return result;
  if (risers.count() != getRiserNum()) return Failed;
  return failed(checkRisers(risers, 0, risers.count() - 1)) ? generateRisersWithMiddleTread(middle, *after - 1, risers)
                                                            : Success;
}

WinderAlgorithmResult BalancedBRGenerator::generateCornerRisers(int corner, int first, int last,
                                                                const std::array<GLine, 2>& guides,
                                                                Arr<GLine>& risers) const {
  if (first >= last) return warnAnd("Wrong Argument", Failed);
  std::array<XYZ, 2> ends;
  if (const Result result = computeCornerTreadPoints(corner, guides, ends); failed(result)) return result;
  const int before = m_base.corners[corner].turnBefore, after = m_base.corners[corner].turnAfter;
  const std::array tread{GLine(m_baseLinePoints[before], ends[0]), GLine(m_baseLinePoints[after], ends[1])};
  return fanOut(tread, 0, first, before, guides[0], true, risers) &&
                 fanOut(tread, 1, after, last, guides[1], true, risers)
             ? Success
             : LegsAngleTooGreatOrRunWidthTooSmall;
}

// A tread that came out too wide is narrowed at the end that has less room up to its guide.
WinderAlgorithmResult BalancedBRGenerator::computeCornerTreadPoints(int corner, const std::array<GLine, 2>& guides,
                                                                    std::array<XYZ, 2>& ends) const {
  if (const Result result = findCornerTreadEnds(corner, ends); failed(result)) return result;
  const double width = m_winderData.minTreadWidthAtCorner;
  if (vecDist(ends[0], ends[1]) <= width + almostZero) return Success;
  const int kept = pntLineDist(ends[1], guides[1]) > pntLineDist(ends[0], guides[0]) + almostZero;
  Arr<XYZ> points;
  if (failed(divideChainByChord(m_interior.curves, width, ends[kept], ends[1 - kept], points))) return Failed;
  if (points.count() > 1) ends[1 - kept] = points[1];
  return Success;
}

bool BalancedBRGenerator::fanOut(const std::array<GLine, 2>& tread, int side, int first, int last, const GLine& guide,
                                 bool mustLieAhead, Arr<GLine>& risers) const {
  double aims[2];
  for (int i : {0, 1}) {
    const auto meeting = lineXline(tread[i], guide);
    if (!meeting || (mustLieAhead && meeting->paramA <= tread[i].getEndParam(0) + almostZero)) return false;
    aims[i] = meeting->paramB;
  }
  const double spacing = std::abs(aims[0] - aims[1]);
  for (int k = first; k <= last; ++k)
    risers.append(
        GLine(m_baseLinePoints[k], guide.evaluate(aims[side] + (side == 0 ? last - k : k - first) * spacing)));
  return true;
}

// Where the middle leg is too short for two fans, its middle tread gets the least width, and one fan lies on each side.
WinderAlgorithmResult BalancedBRGenerator::generateRisersWithMiddleTread(const GLine& middle, int before,
                                                                         Arr<GLine>& risers) const {
  risers.clear();
  const GCurve& inner = *m_interior.curves[m_interior.curves.count() / 2];
  const CurveMeetings meeting = intersectCurves(inner, middle, true, false);
  if (meeting.count() == 0)
    return warnAnd("Middle line doesn't intersect with the middle leg of interior boundary", Failed);
  const XYZ &from = m_baseLinePoints[before], &to = m_baseLinePoints[before + 1];
  const double share = pntLineDist(from, middle) / (pntLineDist(from, middle) + pntLineDist(to, middle));
  const double width = m_winderData.minTreadWidthAtCorner, start = meeting.paramsA[0] - share * width;
  const std::array tread{GLine(from, inner.evaluate(start)), GLine(to, inner.evaluate(start + width))};
  if (!fanOut(tread, 0, 0, before, guideAtEnd(0), false, risers) ||
      !fanOut(tread, 1, before + 1, getRiserNum() - 1, guideAtEnd(1), false, risers))
    return warnAnd("should not happen", Failed);
  return checkRisers(risers, 0, risers.count() - 1);
}

// -- Mathematical

WinderAlgorithmResult MathematicBRLinesGenerator::generateRisers(Arr<GLine>& risers) {
  if (!computeInteriorPoints()) return warnAnd("Failed to insert points into interior points array", Failed);
  if (failed(computeCornerTurnPoints())) return Failed;
  for (int corner = 0; corner < getCornerNum(); ++corner) {
    std::array<XYZ, 2> ends;
    Result result = findCornerTreadEnds(corner, ends);
    if (!failed(result)) result = fillCornerInteriorPoints(corner, -1, ends[0], m_base.corners[corner].turnBefore);
    if (!failed(result)) result = fillCornerInteriorPoints(corner, 1, ends[1], m_base.corners[corner].turnAfter);
    if (failed(result)) return result;
  }
  for (int k = 0; k < getRiserNum(); ++k) {
    if (!m_interiorPoints[k]) return Failed;
    risers.append(GLine(m_baseLinePoints[k], *m_interiorPoints[k]));
  }
  return Success;
}

// The feet of the riser points that lie beside a line of the interior boundary.
bool MathematicBRLinesGenerator::computeInteriorPoints() {
  m_interiorPoints.clear();
  for (const auto& curve : m_interior.curves) {
    if (!as<GLine>(curve.get())) continue;
    while (m_interiorPoints.count() < getRiserNum()) {
      const auto foot = curve->projectPoint(m_baseLinePoints[m_interiorPoints.size()]);
      if (!foot || !foot->within) {
        m_interiorPoints.append(std::nullopt);
        continue;
      }
      const double room = (curve->getEndParam(1) - foot->param) / m_winderData.treadDepth;
      const int numTreads = static_cast<int>(std::floor(room + almostZero));
      for (int i = 0; i <= numTreads; ++i)
        m_interiorPoints.append(curve->evaluate(foot->param + i * m_winderData.treadDepth));
      break;
    }
  }
  if (m_interiorPoints.count() == getRiserNum()) return true;
  return warnAnd("The sizes of baseline points array and interior points arry are different", false);
}

// The riser before (-1) or after (+1) the corner that stays square to its leg; -1 without one.
int MathematicBRLinesGenerator::getAnchorInteriorIndex(int corner, int side) const {
  if (corner == 0 && side < 0) return 0;
  if (corner == getCornerNum() - 1 && side > 0) return getRiserNum() - 1;
  const int first = m_base.corners[0].turnAfter, last = m_base.corners[1].turnBefore;
  return first < last ? (first + last) / 2 + corner : -1;
}

WinderAlgorithmResult MathematicBRLinesGenerator::fillCornerInteriorPoints(int corner, int side, const XYZ& treadEnd,
                                                                           int turn) {
  const int anchor = getAnchorInteriorIndex(corner, side);
  if (anchor < 0 || !m_interiorPoints[anchor]) return warnAnd("Failed to get step index", Failed);
  const Corner& at = m_interior.corners[corner];
  const GCurve& line = *m_interior.curves[side < 0 ? at.firstCurveIndex : at.secondCurveIndex];
  const XYZ start = *m_interiorPoints[anchor];
  const XYZ leavesLine = line.closestPoint(treadEnd, false).distance < almostZero ? treadEnd : line.getEnd(side < 0);
  const int numTreads = side * (anchor - turn);
  const double depth = m_winderData.treadDepth;
  const double shortfall = numTreads * depth - vecDist(start, leavesLine) - vecDist(leavesLine, treadEnd);
  if (shortfall <= almostZero) return warnAnd("Length of interior boundary is greater than that of baseLine", Failed);

  const double narrowing = shortfall / (numTreads * (numTreads + 1) / 2);
  const auto riserAt = [&](int k) { return GLine(m_baseLinePoints[k], *m_interiorPoints[k]); };
  double param = line.invertPoint(start, false);
  for (int i = 1; i < numTreads; ++i) {
    const int k = anchor - side * i;
    param -= side * (depth - i * narrowing);
    m_interiorPoints[k] = line.evaluate(param);
    if (const Result result = checkRisers(riserAt(k + side), riserAt(k), corner); failed(result)) return result;
  }
  m_interiorPoints[turn] = treadEnd;
  return Success;
}

// -- Single point

WinderAlgorithmResult SinglePtBRGenerator::generateRisers(Arr<GLine>& risers) {
  if (getCornerNum() == 2 && failed(computeCornerTurnPoints())) return Failed;
  for (int corner = 0; corner < getCornerNum(); ++corner) {
    const int first = risers.count();
    const int last = corner + 1 == getCornerNum() ? getRiserNum() - 1
                                                  : (m_base.corners[0].turnAfter + m_base.corners[1].turnAfter) / 2 - 1;
    const std::array ends{corner == 0 ? lineAcross(0, m_baseLinePoints[first]) : lineAcrossMiddle(first),
                          corner + 1 == getCornerNum() ? lineAcross(m_base.curves.count() - 1, m_baseLinePoints[last])
                                                       : lineAcrossMiddle(last)};
    const auto aim = findSinglePoint(corner, ends);
    if (!aim) return Failed;
    risers.append(ends[0]);
    for (int k = first + 1; k < last; ++k) risers.append(GLine(m_baseLinePoints[k], *aim));
    if (last > first) risers.append(ends[1]);
  }
  return Success;
}

// Square to the middle leg of a U-shaped run. Where that is short, a riser may begin in a turn, from which it would
// miss the inner boundary: it leads to where the inner side of the outer leg ends there, at the corner or its fillet.
// One in line with such a side lies on that very line, else it might pass the end of the side by a hair.
GLine SinglePtBRGenerator::lineAcrossMiddle(int riser) const {
  const XYZ& point = m_baseLinePoints[riser];
  const int middle = m_base.corners[0].secondCurveIndex;
  const XYZ along = m_base.curves[middle]->unitTangent(0, true), first = m_interior.curves.front()->getEnd(1),
            last = m_interior.curves.back()->getEnd(0);
  const GLine across = vecDot(point - first, along) < 0  ? GLine(point, first)
                       : vecDot(point - last, along) > 0 ? GLine(point, last)
                                                         : lineAcross(middle, point);
  for (const int end : {0, 1})
    if (const GCurve& side = *(end == 0 ? m_interior.curves.front() : m_interior.curves.back());
        lieOnOneDrawnCarrier(across, side, vertexTolerance))
      return {side.closestPoint(point, true).point, side.getEnd(1 - end)};
  return across;
}

// Where the first and the last riser cross. When that is a hair beside the inner boundary, it is meant to be on it, and
// all treads end in one point. In a sharp turn with uneven legs the two may cross within the run, where all others
// would cross too: these lead to the middle between the places where the two pass the inner boundary there.
std::optional<XYZ> SinglePtBRGenerator::findSinglePoint(int corner, const std::array<GLine, 2>& ends) const {
  const auto crossing = lineXline(ends[0], ends[1]);
  if (!crossing) return std::nullopt;
  const Corner& at = m_interior.corners[corner];
  for (const int leg : {0, 1}) {
    const auto& boundary =
        static_cast<const GLine&>(*m_interior.curves[leg == 0 ? at.firstCurveIndex : at.secondCurveIndex]);
    const auto own = lineXline(ends[leg], boundary), other = lineXline(ends[1 - leg], boundary);
    if (!own) continue;
    if (vecDist(own->point, crossing->point) < vertexTolerance) return own->point;
    if (other && own->paramA > (leg == 0 ? crossing->paramA : crossing->paramB)) return (own->point + other->point) / 2;
  }
  return crossing->point;
}
