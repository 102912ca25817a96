/*
 * Builds the solid of each ramp piece between two riser lines and answers how high a run is at a
 * point. makeRampRun chooses a straight or a turning run from the way the risers are drawn, and
 * RampPieces::climb then shares the rise among the runs and gives each piece its starting height.
 * That height must be set before heights or solids are asked for. Landings and straight runs are
 * extruded directly, while a turning run is swept as a helix and cut to its outline.
 */
#include "legacy/ramp/RampRunGeometryParams.h"

#include "Orbisk/Plane.h"
#include "Orbisk/Relations.h"
#include "Orbisk/SweptSolid.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/DebugModes.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/TempGeometry.h"
#include "curves/CurveLoopUtils.h"
#include "curves/CurveMeasures.h"
#include "curves/DrawnCurves.h"
#include "curves/GeneratedIds.h"
#include "frame/Warn.h"
#include "sweep/ProfileLoops.h"

RUNTIME_CLASS_IMPL(RampRunGeometryParams, 1, makeADDEntry("m_origHeight", &Self::m_origHeight))
RUNTIME_CLASS_IMPL(RampPlanarRunGeometryParams, 1, makeADDEntry("m_origin", &Self::m_origin),
                   makeADDEntry("m_runDir", &Self::m_runDir), makeADDEntry("m_runLength", &Self::m_runLength))
RUNTIME_CLASS_IMPL(RampHelicalRunGeometryParams, 2, makeADDEntry("m_center", &Self::m_center),
                   makeADDEntry("m_startAngle", &Self::m_startAngle), makeADDEntry("m_endAngle", &Self::m_endAngle),
                   makeADDEntry("m_runRad", &Self::m_runRad, Measure::Place),
                   makeADDEntry("m_maxAngle", &Self::m_maxAngle), makeADDEntry("m_minAngle", &Self::m_minAngle),
                   step(2, &Self::upgrade_2_))
RUNTIME_CLASS_IMPL(RampLandingRunGeometryParams, 2, makeADDEntry("m_skip", &Self::m_skip))

namespace {

const DebugModes::DebugMode drawTempRampGeometry(
    "Ramp_DrawTmpGeom", 2, "Add intermediate geomerty created during Ramp generation to Grep for debugging purpose");

bool canCarryPiece(const CurveLoop& outline) { return outline.isValid() && outline.isCCW(); }

// A solid ramp that stays at its base has nothing to fill.
bool isWithoutVolume(const RampBody& body, double topElevation) {
  return body.isSolid && topElevation - body.baseElevation < almostZero;
}

// The extrusion goes upwards, so its first cap is the bottom face and its second the top.
Err extrudeRampOutline(Geometry& target, const CurveLoop& outline, double bottom, double height, ElementId material,
                       int index) {
  return target.extrudeCurveLoop(*StairsGRepUtils::copyCurveLoopAtElevation(outline, bottom), zAxis, height,
                                 RampHist::bottomFace, RampHist::topFace, index, index, invalidElementId, material);
}

// The answer lies between -pi and pi, so a turn across that seam needs its angles brought into
// range by the caller.
double planAngleOf(const XYZ& vector) { return std::atan2(vector.y, vector.x); }

// Where the lines of the two risers meet. After about half a turn they nearly lie on one line, and a hair in their
// drawing moves that point far. So of what lies on both the point counts that is as far from the one as from the other.
XYZ findCentreOfTurn(const GLine& lower, const GLine& upper) {
  const XYZ start = lower.evaluate(0.5, true), end = upper.evaluate(0.5, true), middle = (start + end) / 2;
  // This line halves the distance between the two midpoints at a right angle in plan, so its
  // meeting with the lower riser is as far from one midpoint as from the other.
  const auto halfway = lineXline(GLine(middle, middle + vecCross(zAxis, end - start)), lower);
  if (halfway && vecDot(lower.getDirVec(), upper.getDirVec()) < 0) {
    // An error in the drawing of a riser grows with the distance over which its line is prolonged.
    // For a riser of 4 feet and a point 10 feet from its middle this is 2 * 10 / 4 = 5, so the
    // point may miss the line by five tolerances.
    const double prolonged = 2 * vecDist(halfway->point, end) / upper.approxLength();
    if (upper.closestPoint(halfway->point, true).distance <= vertexTolerance * std::max(prolonged, 1.))
      return halfway->point;
  }
  // Every other case takes the plain meeting of the two lines. Parallel lines have none; then it
  // warns and answers a default point.
  const std::optional<CurveMeeting> meeting = lineXline(lower, upper);
  return meeting ? meeting->point : warnAnd("Unexpectedly no intersection found", XYZ());
}

// Of parallel ones. Their lines are one but for a hair, which grows with the distance to the other riser.
bool lieHalfATurnApart(const GLine& lower, const GLine& upper) {
  // The cross product below measures how far the upper midpoint lies beside the lower line. With
  // midpoints 20 feet apart and a shorter riser of 4 feet, five drawing tolerances are allowed.
  const XYZ across = upper.evaluate(0.5, true) - lower.evaluate(0.5, true);
  const double prolonged = vecLength2d(across) / std::min(lower.approxLength(), upper.approxLength());
  return std::abs(vecCross2d(lower.getDirVec(), across)) < drawingTolerance * std::max(prolonged, 1.);
}

}  // namespace

// A kind of piece that does not override this cannot be built.
Err RampRunGeometryParams::addRunGeometry(const CurveLoop&, Geometry&, const RampBody&, int) { return ErrCode::failed; }

// Risers that point the same way give a straight run, and those at an angle a turning one.
// Opposite ones turn only if they lie on nearly one line; otherwise the answer is null, which the
// caller must check.
Owner<RampRunGeometryParams> makeRampRun(const GLine& lower, const GLine& upper, bool* isDoubtful) {
  if (isDoubtful) *isDoubtful = false;
  const int sense = findDrawnSense(lower, upper);
  if (sense > 0) return makeOwner<RampPlanarRunGeometryParams>(lower, upper);
  if (sense < 0 && !lieHalfATurnApart(lower, upper)) return nullptr;
  return makeOwner<RampHelicalRunGeometryParams>(lower, upper, isDoubtful);
}

// Every entry of runs must be set, since the lengths are read unchecked. Runs of 20 and 16 feet
// from 0 to 3 need 3 / 36 = 1 / 12; the first ends at about 1.67, where its landing lies, and the
// second at 3. With a top of 4 and a steepest slope of 1 / 12 the ramp still ends at 3, and
// reachesTop becomes false.
bool RampPieces::climb(double bottom, double top, double steepest) {
  double length = 0;
  for (const auto& run : runs) length += run->getRunLength();
  slope = steepest;
  // Without any length only the slope is set; heights and reachesTop keep their former values.
  if (length < almostZero) return false;

  // A top below the bottom counts as no rise, so the ramp is level and does not descend.
  slope = std::min(steepest, std::max(top - bottom, 0.) / length);
  reachesTop = std::abs(slope * length - (top - bottom)) < vertexTolerance;
  double height = bottom;
  for (std::size_t i = 0; i < runs.size(); ++i) {
    runs[i]->setOrigHeight(height);
    height += runs[i]->getRunLength() * slope;
    // Landing i follows run i and lies at its upper end; the last run may have none.
    if (i < landings.size()) landings[i]->setOrigHeight(height);
  }
  return true;
}

// -- Landings

RampLandingRunGeometryParams::RampLandingRunGeometryParams(const GLine& lower, const GLine& upper)
    : m_skip(findDrawnSense(lower, upper) > 0 && lieOnOneDrawnCarrier(lower, upper)) {}

Err RampLandingRunGeometryParams::addRunGeometry(const CurveLoop& outline, Geometry& target, const RampBody& body,
                                                 int index) {
  // A landing between risers on one line has no area, and leaving it out counts as success.
  if (m_skip) return ErrCode::ok;
  if (!canCarryPiece(outline)) return ErrCode::failed;
  if (isWithoutVolume(body, m_origHeight)) return ErrCode::ok;
  // At height 2 a slab of 0.25 reaches from 1.75 to 2, while a solid landing over base 0 reaches
  // from 0 to 2.
  const double bottom = body.isSolid ? body.baseElevation : m_origHeight - body.thickness;
  return extrudeRampOutline(target, outline, bottom, m_origHeight - bottom, body.materialId, index);
}

// -- Straight runs

RampPlanarRunGeometryParams::RampPlanarRunGeometryParams(const GLine& lower, const GLine& upper)
    : m_origin(atHeight(lower.evaluate(0.5, true), 0)),
      m_runDir(vecCross(zAxis, lower.getDirVec())),
      m_runLength(vecDot(upper.getEnd(0) - m_origin, m_runDir)) {}

// Only the distance along the run counts, not the height of the point itself. Six feet beyond the
// lower riser at slope 1 / 12 add 0.5. Points before or past the run are not clamped but continue
// the same slope.
double RampPlanarRunGeometryParams::getHeightAtPoint(const XYZ& point, double slope, double* angle) const {
  if (angle) *angle = std::atan(slope);
  return m_origHeight + slope * vecDot(point - m_origin, m_runDir);
}

// The normal is square to the climbing direction m_runDir + zAxis * slope: the product of the two
// is slope - slope = 0.
Plane RampPlanarRunGeometryParams::getTopPlane(double slope) const {
  return {atHeight(m_origin, m_origHeight), asUnitOrZero(zAxis - m_runDir * slope)};
}

Err RampPlanarRunGeometryParams::addRunGeometry(const CurveLoop& outline, Geometry& target, const RampBody& body,
                                                int index) {
  if (!canCarryPiece(outline)) return ErrCode::failed;
  if (isWithoutVolume(body, m_origHeight + m_runLength * body.slope)) return ErrCode::ok;
  const auto faceOn = [&](const Plane& plane, int kind) {
    auto face = makeOwner<Face>(plane.copy());
    // Without a generator the faces are still made but carry no tag.
    if (GeomGenerator* generator = target.getGeomGenerator())
      face->setTag(generator->updateForFace(face.get(), {kind, index}));
    face->setMaterialId(body.materialId);
    return face;
  };
  const Plane top = getTopPlane(body.slope);
  // A solid run ends in a level face at the base. A slab gets a plane parallel to the top, lowered
  // along z and therefore by the vertical thickness.
  const Plane bottom = body.isSolid ? Plane(atHeight(m_origin, body.baseElevation), -zAxis)
                                    : Plane(top.getOrigin() - zAxis * body.getVerticalThickness(), -top.getNorm());
  const Owner<Face> upper = faceOn(top, RampHist::topFace), lower = faceOn(bottom, RampHist::bottomFace);
  // The outline is carried along z, so the sides stand upright even on a slope.
  return target.extrudeCurveLoopsBetweenFaces(outline, zAxis, *lower, *upper, index, index);
}

// -- Turning runs

RampHelicalRunGeometryParams::RampHelicalRunGeometryParams(const GLine& lower, const GLine& upper, bool* isDoubtful) {
  const XYZ start = lower.evaluate(0.5, true), end = upper.evaluate(0.5, true);
  const XYZ &startRiser = lower.getDirVec(), &endRiser = upper.getDirVec();
  // Risers on one carrier line have no single meeting point, so the centre of such a half turn is
  // the middle between them.
  const bool isHalfTurn = findDrawnSense(lower, upper) != 0 && lieOnOneDrawnCarrier(lower, upper);
  m_center = isHalfTurn ? (start + end) * 0.5 : findCentreOfTurn(lower, upper);
  const XYZ toStart = start - m_center, toEnd = end - m_center;
  // In doubt when the midpoints, seen from the centre, are less than 60 degrees apart although the
  // risers point more than 90 degrees apart.
  if (isDoubtful)
    *isDoubtful =
        vecDot(asUnitOrZero(toStart), asUnitOrZero(toEnd)) > 0.5 && vecDot(startRiser, endRiser) < -almostZero;

  // A riser points to the right, and so to the centre of a clockwise turn.
  bool isClockwise = vecDot(toStart, startRiser) < 0;
  const bool risersDisagree = vecDot(toEnd, endRiser) * vecDot(toStart, startRiser) <= 0;
  // When one riser points to the centre and the other away from it, the start riser alone does not
  // settle the sense. The cross product points backwards, so an end that lies behind the start
  // reverses the turn.
  if (!isHalfTurn && risersDisagree && vecDot(vecCross(startRiser, zAxis), end - start) > 0) isClockwise = !isClockwise;

  m_runRad = (vecLength(toStart) + vecLength(toEnd)) / 2;
  m_minAngle = m_startAngle = planAngleOf(toStart);
  const double sense = isClockwise ? -1 : 1;
  // The turn is measured in the sense of the run and stays positive. Counterclockwise from 170 to
  // -170 degrees the difference of -340 becomes 20, so the end angle is 190 and not -170.
  const double turn = isHalfTurn ? pi : modDoubles(sense * (planAngleOf(toEnd) - m_startAngle), twoPi);
  m_maxAngle = m_endAngle = m_startAngle + sense * turn;
}

// Older records know only the angles of the run itself; coverOutline widens them when the solid is
// made.
void RampHelicalRunGeometryParams::upgrade_2_() {
  m_minAngle = m_startAngle;
  m_maxAngle = m_endAngle;
}

double RampHelicalRunGeometryParams::getHeightAtPoint(const XYZ& point, double slope, double* angle) const {
  constexpr double levelCore = 0.05;  // share of the radius
  const XYZ radial = point - m_center;
  if (angle) {
    // A turn gains the same height at every radius, so the path is steeper further in: slope 1 /
    // 12 at radius 10 is 1 / 6 at radius 5. Near the centre the quotient would grow without bound,
    // and the angle is given as 0.
    const double radius = vecLength2d(radial);
    *angle = radius >= levelCore * m_runRad ? std::atan(m_runRad / radius * slope) : 0;
  }
  // After nearly a full turn the start lies at the edge of the range used below, where rounding
  // could shift it by a whole turn.
  if (std::abs(planAngleOf(radial) - m_startAngle) < almostZero) return m_origHeight;
  // Takes the equivalent angle nearest the middle of the run. Between 170 and 190 degrees a point
  // at -175 counts as 185, which is 15 degrees past the start.
  const double around = putInRange(planAngleOf(radial), (m_minAngle + m_maxAngle) / 2, twoPi);
  return m_origHeight + slope * m_runRad * getSense() * (around - m_startAngle);
}

// A wound body that is larger than the run, cut to the outline.
Err RampHelicalRunGeometryParams::addRunGeometry(const CurveLoop& outline, Geometry& target, const RampBody& body,
                                                 int index) {
  constexpr double margin = 5;  // feet by which the cutter stands out
  if (!canCarryPiece(outline)) return ErrCode::failed;
  if (!target.getGeomGenerator()) return warnAnd("No GeomGenerator.");
  // Must precede the rise, which is computed from the widened angles.
  const double reach = coverOutline(outline);
  const double rise = std::abs(m_maxAngle - m_minAngle) * body.slope * m_runRad;
  if (isWithoutVolume(body, m_origHeight + rise)) return ErrCode::ok;

  Geometry swept(target.getTessEpsCntrl()), cutter(target.getTessEpsCntrl());
  swept.setGeomGenerator(target.getGeomGenerator());
  cutter.setGeomGenerator(target.getGeomGenerator());
  if (const Err err = sweepRamp(swept, body, reach, rise, index)) return err;
  // A slab of 0.25 that starts at 2 and rises by 1 gets a cutter from -3.25 to 8, clear of its
  // lower and upper faces. For a solid ramp the cutter starts exactly at the base, and this cut
  // forms the level underside.
  const double bottom = body.isSolid ? body.baseElevation : m_origHeight - body.thickness - margin;
  const double height = (body.isSolid ? m_origHeight - bottom : body.thickness) + rise + 2 * margin;
  if (const Err err = extrudeRampOutline(cutter, outline, bottom, height, body.materialId, index)) return err;

  // Both bodies are shown before the cut, which changes them.
  if (drawTempRampGeometry.isOn()) {
    addTempGeomToGlobalGeomList(swept, "Ramp Run Geom", "RampGeom");
    addTempGeomToGlobalGeomList(cutter, "Ramp Cutter Geom", "RampGeom");
  }
  if (const Err err = booleanSolidsAbsorbSecondOperand(swept, cutter, BooleanKind::Common)) return err;
  // A cut that leaves nothing means that body and outline missed each other, and counts as a
  // failure.
  if (swept.geomIsEmpty()) return ErrCode::failed;
  target.transferContent(swept);
  return ErrCode::ok;
}

// Widens the angles to the outline, and answers how far that reaches from the centre.
double RampHelicalRunGeometryParams::coverOutline(const CurveLoop& outline) {
  // Starting from the angles of the run itself, the range can only grow.
  double low = std::min(m_startAngle, m_endAngle), high = std::max(m_startAngle, m_endAngle), reach = 0;
  for (const Owner<GCurve>& curve : outline.getCurveArray()) {
    // Raising the centre to the height of the curve keeps a difference in height out of the
    // distance.
    const XYZ centre = atHeight(m_center, curve->getEnd(0).z);
    StairsStringerRailUtil::extendAngleRangeByCurve(*curve, low, high, centre);
    reach = std::max(reach, StairsStringerRailUtil::getFarthestDistanceFromPoint(*curve, centre));
  }
  // The first angle belongs to the start of the run, so in a clockwise turn m_minAngle is the
  // larger number.
  m_minAngle = getSense() < 0 ? high : low;
  m_maxAngle = getSense() < 0 ? low : high;
  return reach;
}

// The profile stands at angle 0, as high as the run would be there.
Err RampHelicalRunGeometryParams::sweepRamp(Geometry& swept, const RampBody& body, double reach, double rise,
                                            int index) const {
  using namespace StairsRailingGRepConstructionUtils;
  constexpr double inch = 1. / 12, belowBase = 10;
  constexpr unsigned capCurve = 5;
  const double sense = getSense();
  // The underside of the swept body climbs along with its top, so the depth includes the rise.
  // With base 0, start 2 and rise 3 it is 15: at the upper end the body reaches from 5 down to
  // -10, still below the base.
  const double depth =
      body.isSolid ? rise + m_origHeight + belowBase - body.baseElevation : body.getVerticalThickness();
  // Chosen so that the sweep passes the start angle at m_origHeight. Counterclockwise with start
  // angle 1, radius 10 and slope 0.1, the profile stands one foot lower; clockwise, one foot
  // higher.
  const XYZ origin = atHeight(m_center, m_origHeight - sense * m_startAngle * m_runRad * body.slope);

  OwnerArr<CurveLoop> profiles;
  // The profile keeps an inch away from the axis, about which it turns, and reaches an inch beyond
  // the farthest point of the outline.
  profiles.append(makePolygonProfile({{inch, 0}, {reach + inch, 0}, {reach + inch, -depth}, {inch, -depth}}));
  CurveLoop& profile = *profiles[0];
  if (const Err err = profile.transformLoop({{1, 0, 0}, zAxis, {0, -1, 0}, origin})) return err;
  // The profile is swept to opposite sides in the two senses, so its own direction has to change
  // with them.
  if (sense > 0) profile.flip();
  const auto piece = static_cast<unsigned>(index);
  assignGeomGeneratorCurveIds(swept.getGeomGenerator(), &profile, RampHist::profileCurve, piece);
  const CurveId caps = getGeomGeneratorCurveId(swept.getGeomGenerator(), RampHist::profileCurve, capCurve, piece);
  // A clockwise run winds about the downward axis. Angles and rise are counted along that axis and
  // change sign with it, so the body still climbs.
  return createHelixSolid(origin, {1, 0, 0}, zAxis * sense, profiles, sense * m_minAngle, sense * m_maxAngle,
                          sense * rise, swept, caps, caps, invalidElementId, body.materialId);
}
