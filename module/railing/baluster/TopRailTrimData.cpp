#include "railing/baluster/TopRailTrimData.h"

#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Orbisk/Relations.h"
#include "Sorvik/FamilySymbol.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"

std::optional<Outline> getBalusterBox(const FamilySymbol& family) {
  XYZ minimum, maximum;
  if (!family.getBBox(minimum, maximum)) return warnAnd("Baluster has no bounding box", std::nullopt);
  return Outline(minimum, maximum);
}

std::optional<TopRailTrimData> TopRailTrimData::create(const TopRailShape& rail) {
  if (!rail.profile) return {};
  TopRailTrimData data(rail);
  for (const Owner<GCurve>& curve : rail.curvesInOrder) {
    if (!curve || !curve->isBound()) return warnAnd("Invalid transition curve in rail path!", std::nullopt);
    data.m_boxes.push_back(curve->computeBBox());
  }
  return data;
}

double TopRailTrimData::getBalusterReach(const FamilySymbol& family) const {
  const std::optional<Outline> box = getBalusterBox(family);
  const double share = m_bounds.minY > -almostZero ? 0 : m_bounds.maxY < almostZero ? 1 : 0.5;
  return (box ? vecLength2d(box->getMax() - box->getMin()) / 2 : 0) + share * m_bounds.height();
}

// Those whose prolongation is tried when the rail itself does not pass over the baluster.
std::vector<const GCurve*> TopRailTrimData::collectCurvesForSegment(const StairsSweepSegment& segment) const {
  const int tag = static_cast<int>(segment.getFlatCurve()->getId());
  std::vector<const GCurve*> curves;
  if (const auto own = m_rail->curvesByTag.find(tag); own == m_rail->curvesByTag.end()) {
    for (const auto& [key, curve] : m_rail->curvesByTag) curves.push_back(curve.get());
  } else if (const XYZ tangent = own->second->firstDerivative(0, true);
             tag >= 0 && !doublesAlmostEqual(tangent.z, segment.getSlope() * vecLength2d(tangent))) {
    curves.push_back(own->second.get());
  }
  return curves;
}

namespace {
// The upright line through a baluster in the plane of the top rail, and the place at which the rail stops it.
struct BalusterAxis {
  GLine line;
  XYZ along;         // the baluster's own segment
  double ownLength;  // of that
  double railingHeight, reach, slopeAngle;
  std::optional<SurfaceHeight> stop = {};
  double besideCurve = HUGE_VAL;  // in plan, from the curve that gave the stop
  bool isOfOtherFlight = false;   // which comes back over the baluster's own

  // A drawn rail passes over the baluster but for a hair.
  GLine bringUnder(const GCurve& curve) const {
    GLine axis = line;
    const Owner<GCurve> plan = projectCurveOnToPlane(curve, Plane());
    const CurveNearest foot = plan ? plan->closestPoint(atHeight(line.getEnd(0), 0), true) : CurveNearest();
    if (plan && foot.distance < drawingTolerance) axis.move(foot.point - atHeight(line.getEnd(0), 0));
    return axis;
  }

  // The nearest curve above the foot counts. Where flights without a well come back beside each other, it is that of
  // the baluster's own flight. Else it is the lowest, and of those at one height the steepest, whose underside is the
  // lowest. Of equals, as over the turn between such flights, it is the first.
  void meetCurve(const GCurve& curve, double farthest) {
    const GLine axis = bringUnder(curve);
    const std::optional<CurveMeeting> meeting = intersectCurvesNearPnt(curve, axis, axis.getEnd(0));
    if (!meeting) return;
    const double beside = vecLength2d(curve.closestPoint(meeting->point, false).point - meeting->point);
    const double height = meeting->point.z - axis.getEnd(0).z;
    if (height < -vertexTolerance || beside > farthest || beside >= besideCurve + vertexTolerance) return;
    const XYZ tangent = curve.firstDerivative(meeting->paramA);
    // Square to the baluster's own segment it runs neither way, as exactly as the shorter one shows.
    const double shorter = std::min(ownLength, curve.approxLength());
    const bool runsBack =
        vecDot(tangent, along) < -almostZero && !findDrawnSense(vecCross(zAxis, tangent), along, shorter);
    const bool comesBack = findDrawnSense(atHeight(tangent, 0), atHeight(along, 0), shorter) < 0;
    const double angle = std::atan2(runsBack ? -tangent.z : tangent.z, vecLength2d(tangent));
    if (beside > besideCurve - vertexTolerance) {
      const double above = height - stop->elevation, steepness = std::abs(angle), before = std::abs(stop->angle);
      const bool isSteeper =
          steepness > before && !areEquallySteep(std::tan(steepness), std::tan(before), curve.approxLength());
      const bool isAtOneHeight = std::abs(above) <= vertexTolerance, isOfSameFlight = comesBack == isOfOtherFlight;
      const bool isNearer = isAtOneHeight ? isSteeper : isOfSameFlight ? above < 0 : !comesBack;
      if (!isNearer) return;
    }
    besideCurve = beside;
    isOfOtherFlight = comesBack;
    stop = {height, angle};
  }

  void passUprightPiece(const XYZ& lowerEnd) {
    const XYZ toEnd = lowerEnd - line.getEnd(0);
    const double beside = vecLength2d(toEnd), slope = std::abs(std::tan(slopeAngle));
    if (beside >= reach + almostZero ||
        toEnd.z > std::min(railingHeight, stop ? stop->elevation : railingHeight) + vertexTolerance)
      return;
    stop = slope * reach + almostZero > railingHeight - toEnd.z ? SurfaceHeight{beside * slope + toEnd.z, slopeAngle}
                                                                : SurfaceHeight{toEnd.z, 0};
  }
};

// 1 when it leads up, -1 when it leads down, else 0.
int getUprightSense(const GCurve& curve) {
  return !isUprightLine(curve) ? 0 : curve.getEnd(1).z > curve.getEnd(0).z ? 1 : -1;
}
}  // namespace

std::optional<SurfaceHeight> TopRailTrimData::getRailHeightAtBaluster(const StairsSweepSegment& segment,
                                                                      const FamilySymbol& family, double param,
                                                                      double railingHeight) const {
  if (railingHeight < almostZero) return {};
  XYZ base, along;
  segment.evaluate(param, &base, &along, true);
  base = base - asUnitOrZero(vecCross(zAxis, along)) * m_rail->offset;
  BalusterAxis axis{GLine(base, base + zAxis * (2 * railingHeight)),
                    along,
                    segment.getFlatCurve()->approxLength(),
                    railingHeight,
                    getBalusterReach(family),
                    segment.getSlopeAngle()};
  const Outline box = axis.line.computeBBox();
  std::vector<const GCurve*> upright;
  for (std::size_t i = 0; i < m_boxes.size(); ++i) {
    const GCurve& curve = *m_rail->curvesInOrder[i];
    if (!m_boxes[i].intersects(box, axis.reach)) continue;
    getUprightSense(curve) ? upright.push_back(&curve) : axis.meetCurve(curve, axis.reach);
  }
  for (const GCurve* curve : upright) axis.passUprightPiece(curve->getEnd(getUprightSense(*curve) < 0));
  if (!axis.stop)
    for (const GCurve* curve : collectCurvesForSegment(segment)) axis.meetCurve(*curve, HUGE_VAL);
  return axis.stop;
}
