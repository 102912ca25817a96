#include "railing/railpath/RailFillets.h"

#include "Lumora/CurveTools.h"
#include "Orbisk/GeomGenerator.h"
#include "Orbisk/Plane.h"
#include "Orbisk/Relations.h"
#include "curves/CurveHistTypes.h"
#include "frame/Warn.h"
#include "railing/rail/ContinuousRailJoinInfo.h"
#include "railing/railpath/RailJoint.h"
#include "railing/railpath/RailPathLoops.h"

// Which corners are rounded is settled before anything is cut: each curve has to hold what the corners at both of its
// ends take.
//
// It would be simpler to round one after the other as far as the curves reach. But of a short level piece between two
// flights the first fillet would then leave no room for the mitre at its other end, and whether two fillets just share
// a piece would depend on how its points were rounded.

using namespace StairsRailingGeometryUtils;

namespace {

// -- One corner

bool isPlanarLineArcPair(const GCurve& a, const GCurve& b) {
  const auto liesBeside = [](const GCurve& first, const GCurve& second) {
    const auto* line = as<GLine>(&first);
    const auto* arc = as<GArc>(&second);
    return line && (as<GLine>(&second) || (arc && vecsAreOrthogonal(line->getDirVec(), arc->getPlaneNormal())));
  };
  return liesBeside(a, b) || liesBeside(b, a);
}

// An arc that turns out of its own plane is moved as its tangent would be.
Owner<GCurve> offsetOrMove(const GCurve& curve, double distance, const XYZ& normal, const XYZ& tangent) {
  const auto* arc = as<GArc>(&curve);
  if (!arc || vecsAreParallel(normal, arc->getPlaneNormal())) return curve.offset(distance, normal);
  if (!vecsAreOrthogonal(normal, arc->getPlaneNormal())) return warnAnd("Case not handled in offsetOrMove()", nullptr);
  Owner<GCurve> moved = curve.copy();
  moved->move(vecCross(tangent, normal) * distance);
  return moved;
}

// The point is the centre, and the parameters are normalised. The curves turn clockwise about the normal.
std::optional<CurveMeeting> findFilletCentre(const GCurve& before, const GCurve& after, double radius,
                                             const XYZ& normal) {
  // Drawn lines turn in one plane but for a hair, by which their offsets would pass each other.
  const auto moveInwards = [&, plane = Plane(before.getEnd(1), normal)](const GCurve& curve, int end) {
    const Owner<GCurve> flat = as<GLine>(&curve) ? projectCurveOnToPlane(curve, plane) : curve.copy();
    return flat ? offsetOrMove(*flat, radius, normal, flat->unitTangent(end, true)) : nullptr;
  };
  const Owner<GCurve> first = moveInwards(before, 1), second = moveInwards(after, 0);
  const auto meeting = first && second ? intersectCurvesNearPnt(*first, *second, before.getEnd(1)) : std::nullopt;
  if (!meeting) return {};
  return CurveMeeting{meeting->point, first->normalisedParam(meeting->paramA),
                      second->normalisedParam(meeting->paramB)};
}

std::optional<CurveMeeting> findFilletCentreInPlan(const GCurve& before, const GCurve& after, double radius,
                                                   const XYZ& normal) {
  const Owner<GCurve> first = projectCurveOnToPlane(before, Plane()), second = projectCurveOnToPlane(after, Plane());
  if (!first || !second) return warnAnd("Cannot project slope curves for fillet creation", std::nullopt);
  return findFilletCentre(*first, *second, radius, normal);
}

struct RailFillet {
  Owner<GCurve> curve;
  double endOfBefore, startOfAfter;  // raw parameters of the two curves, which may lie beyond their bounds
};

std::optional<RailFillet> computeFilletCurve(const GCurve& before, const GCurve& after, const RailJoint& joint,
                                             double radius) {
  const bool isPlanar =
      joint.turn == RailJoint::InPlan || (joint.turn == RailJoint::InHeight && isPlanarLineArcPair(before, after));
  if (!isPlanar && !joint.turnsInPlan()) return {};  // where a tangent meets its arc in plan is chance
  // Exactly upright or level, so that no fillet leaves its plane. Curves that turn in height may turn a hair in plan
  // too, so the way tells which plane that is.
  const XYZ way = atHeight(joint.ends[0].tangent + joint.ends[1].tangent, 0);
  const XYZ axis = joint.turn == RailJoint::InHeight && isPlanar ? asUnitOrZero(vecCross(zAxis, way)) : zAxis;
  const XYZ normal = vecDot(axis, joint.axis()) < 0 ? axis : -axis;
  const auto centre = (isPlanar ? findFilletCentre : findFilletCentreInPlan)(before, after, radius, normal);
  if (!centre) return {};

  const XYZ from = before.evaluate(centre->paramA, true), to = after.evaluate(centre->paramB, true);
  const XYZ middle = isPlanar ? centre->point : atHeight(centre->point, from.z),
            x = asUnitOrZero(vecDecompose(from - middle, normal).across);
  const double angle = vecAngle(x, (isPlanar ? to : atHeight(to, from.z)) - middle, -normal);
  if (angle <= almostZero || angle >= twoPi - almostZero) return {};
  RailFillet fillet{nullptr, before.rawParam(centre->paramA), after.rawParam(centre->paramB)};
  if (isPlanar || std::abs(to.z - from.z) <= almostZero) {
    fillet.curve = makeOwner<GArc>(middle, radius, x, vecCross(x, normal), 0, angle);
  } else {
    const double sweep = angle * -normal.z;
    fillet.curve = GCylindricalHelix::create(middle, x, zAxis, radius, (to.z - from.z) / sweep, 0, sweep);
  }
  return fillet;
}

// -- All corners

double findFilletRadius(const Arr<ContinuousRailJoinInfo>& joinInfos, int before, int after, double defaultRadius) {
  for (const ContinuousRailJoinInfo& info : joinInfos)
    if (info.joins(before, after)) return info.m_connectionType == RailJoinOption::Fillet ? info.m_filletRadius : 0;
  return defaultRadius;
}

// Two curves that follow each other.
struct RailCorner {
  GCurve &before, &after;
  int loop, nextLoop;
  std::optional<int> uprightEnd;  // of the one that is an upright line and a loop of its own
  RailJoint joint{before, after};
  std::array<double, 2> lengths = {};  // that it takes off the two
  std::optional<RailFillet> fillet = {};
};

// The profile of such a line is centred on it, so the bend lies half a profile nearer to the start of the path.
Owner<GCurve> offsetVerticalLineForFillet(const GCurve& upright, const GCurve& other, double profileSize) {
  Owner<GCurve> shifted = upright.copy();
  shifted->move(asUnitOrZero(atHeight(other.unitTangent(0, true), 0)) * (-profileSize / 2));
  return shifted;
}

std::optional<RailFillet> makeFilletBetweenCurves(const RailCorner& corner, double radius, double profileSize) {
  const GCurve &before = corner.before, &after = corner.after;
  if (corner.uprightEnd == 1)
    return computeFilletCurve(*offsetVerticalLineForFillet(before, after, profileSize), after, corner.joint, radius);
  if (corner.uprightEnd == 0)
    return computeFilletCurve(before, *offsetVerticalLineForFillet(after, before, profileSize), corner.joint, radius);
  return computeFilletCurve(before, after, corner.joint, radius);
}

std::vector<RailCorner> findRailCorners(OwnerArr<CurveLoop>& loops) {
  const bool isClosed = isRing(*loops.front()->first(), *loops.back()->last());
  std::vector<RailCorner> corners;
  for (int i = 0; i < loops.count(); ++i) {
    CurveLoop& loop = *loops[i];
    for (int k = 1; k < loop.numCurves(); ++k) corners.push_back({*loop.getCurve(k - 1), *loop.getCurve(k), i, i, {}});
    const int next = (i + 1) % loops.count();
    if ((next == 0 && !isClosed) || loop.isEmpty() || loops[next]->isEmpty()) continue;
    RailCorner& corner = corners.emplace_back(RailCorner{*loop.last(), *loops[next]->first(), i, next, {}});
    if (!as<GLine>(&corner.before) || !as<GLine>(&corner.after)) continue;
    if (next > 0 && loops[next]->numCurves() == 1 && isUprightLine(corner.after))
      corner.uprightEnd = 0;
    else if (loop.numCurves() == 1 && isUprightLine(corner.before))
      corner.uprightEnd = 1;
  }
  return corners;
}

// For what the corners take, to the accuracy of a drawing.
bool isLongEnough(const GCurve& curve, const std::vector<RailCorner>& corners) {
  double left = curve.approxLength();
  for (const RailCorner& corner : corners)
    for (const std::size_t i : {0, 1})
      if (&curve == (i ? &corner.after : &corner.before)) left -= corner.lengths[i];
  return left > -vertexTolerance;
}

// In place of the mitre, if both curves are long enough.
bool takeFillet(RailCorner& corner, std::optional<RailFillet> fillet, const std::vector<RailCorner>& corners) {
  if (!fillet) return false;
  const auto& [curve, endOfBefore, startOfAfter] = *fillet;
  const auto mitre = std::exchange(corner.lengths,
                                   {corner.before.exactLengthSlowlyComputed(endOfBefore, corner.before.getEndParam(1)),
                                    corner.after.exactLengthSlowlyComputed(corner.after.getEndParam(0), startOfAfter)});
  if (isLongEnough(corner.before, corners) && isLongEnough(corner.after, corners)) {
    corner.fillet = std::move(fillet);
    return true;
  }
  corner.lengths = mitre;
  return false;
}

void insertFillet(OwnerArr<CurveLoop>& loops, RailCorner& corner) {
  corner.before.setEndParam(1, corner.fillet->endOfBefore);
  corner.after.setEndParam(0, corner.fillet->startOfAfter);
  if (corner.uprightEnd == 1) return loops[corner.nextLoop]->prepend(std::move(corner.fillet->curve));
  OwnerArr<GCurve>& curves = loops[corner.loop]->getCurveArray();
  const auto before =
      std::ranges::find_if(curves, [&](const Owner<GCurve>& curve) { return curve.get() == &corner.before; });
  curves.insert(before + 1, std::move(corner.fillet->curve));
}

}  // namespace

RailFilletReport StairsRailingGeometryUtils::addFilletsToRailPath(OwnerArr<CurveLoop>& loops,
                                                                  const Arr<ContinuousRailJoinInfo>& joinInfos,
                                                                  double defaultRadius, const ProfileBounds& profile,
                                                                  GeomGenerator* generator) {
  if (loops.empty()) return warnAnd("Empty curve loop aray!", RailFilletReport());
  if (loops.front()->isEmpty()) return warnAnd("Empty curve loop!", RailFilletReport());
  RailFilletReport report;
  std::vector<RailCorner> corners = findRailCorners(loops);
  // Fillets may use up a curve whole, beside a mitre some of it has to stay.
  for (RailCorner& corner : corners)
    if (const double mitre = corner.joint.findMitreLength(profile); mitre > 0)
      corner.lengths.fill(mitre + 2 * vertexTolerance);
  for (RailCorner& corner : corners) {
    const int first = static_cast<int>(corner.before.getId()), second = static_cast<int>(corner.after.getId());
    const double radius = findFilletRadius(joinInfos, first, second, defaultRadius);
    if (radius <= almostZero || !corner.joint.meets() || corner.joint.isStraight()) continue;
    const bool isTighterThanProfile = radius <= corner.joint.findReachIntoBend(profile) + almostZero;
    report.hasBendTighterThanProfile |= isTighterThanProfile;
    if (isTighterThanProfile || !takeFillet(corner, makeFilletBetweenCurves(corner, radius, profile.size()), corners)) {
      report.failures.append({first, second});
      continue;
    }
    GCurve& fillet = *corner.fillet->curve;
    if (generator)
      fillet.setId(
          static_cast<CurveId>(-generator->updateForCurve(&fillet, {CurveHistType::railFillet, first, second})));
    if (fillet.curveType() == CurveType::CylindricalHelix) report.loopsWithHelix.insert(corner.loop);
  }
  for (RailCorner& corner : corners)
    if (corner.fillet) insertFillet(loops, corner);
  for (Owner<CurveLoop>& loop : loops)
    std::erase_if(loop->getCurveArray(),
                  [](const Owner<GCurve>& curve) { return curve->isDegenerate(vertexTolerance); });
  return report;
}
