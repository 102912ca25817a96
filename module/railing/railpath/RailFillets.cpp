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

// Each corner is rounded by itself, and stays sharp where the fillet would take what the next corner needs.
//
// It would be simpler to round one after the other as far as the curves reach. But of a short level piece between two
// flights the first fillet would then leave no room for the mitre at its other end.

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
  if (meeting->paramA < first->getEndParam(0) - almostZero || meeting->paramB > second->getEndParam(1) + almostZero)
    return warnAnd("Intersection point is out of bounds when computing fillet between two coplanar curves?",
                   std::nullopt);
  return CurveMeeting{meeting->point, first->normalisedParam(meeting->paramA),
                      second->normalisedParam(meeting->paramB)};
}

std::optional<CurveMeeting> findFilletCentreInPlan(const GCurve& before, const GCurve& after, double radius,
                                                   const XYZ& normal) {
  const Owner<GCurve> first = projectCurveOnToPlane(before, Plane()), second = projectCurveOnToPlane(after, Plane());
  if (!first || !second) return warnAnd("Cannot project slope curves for fillet creation", std::nullopt);
  return findFilletCentre(*first, *second, radius, normal);
}

Owner<GCurve> computeFilletCurve(GCurve& before, GCurve& after, double radius) {
  const RailJoint joint(before, after);
  const bool isPlanar =
      joint.turn == RailJoint::InPlan || (joint.turn == RailJoint::InHeight && isPlanarLineArcPair(before, after));
  if (!isPlanar && !joint.turnsInPlan()) return nullptr;  // where a tangent meets its arc in plan is chance
  // Exactly upright or level, so that no fillet leaves its plane.
  const XYZ axis = -joint.axis(), normal = joint.turn == RailJoint::InHeight && isPlanar
                                               ? asUnitOrZero(atHeight(axis, 0))
                                           : axis.z > 0 ? zAxis
                                                        : -zAxis;
  const auto centre = (isPlanar ? findFilletCentre : findFilletCentreInPlan)(before, after, radius, normal);
  if (!centre) return nullptr;

  const XYZ from = before.evaluate(centre->paramA, true), to = after.evaluate(centre->paramB, true);
  const XYZ middle = isPlanar ? centre->point : atHeight(centre->point, from.z),
            x = asUnitOrZero(vecDecompose(from - middle, normal).across);
  const double angle = vecAngle(x, (isPlanar ? to : atHeight(to, from.z)) - middle, -normal);
  if (angle <= almostZero || angle >= twoPi - almostZero) return nullptr;
  before.setEndParam(1, before.rawParam(centre->paramA));
  after.setEndParam(0, after.rawParam(centre->paramB));
  if (isPlanar || std::abs(to.z - from.z) <= almostZero)
    return makeOwner<GArc>(middle, radius, x, vecCross(x, normal), 0, angle);
  const double sweep = angle * -normal.z;
  return GCylindricalHelix::create(middle, x, zAxis, radius, (to.z - from.z) / sweep, 0, sweep);
}

// -- The corner of an upright line that is a loop of its own

// A copy that lies half a profile nearer to the start of the path; it and the other line end where they meet. `end` is
// that of the upright line.
Owner<GCurve> offsetVerticalLineForFillet(const GCurve& upright, GCurve& other, double profileSize, int end) {
  Owner<GCurve> shifted = upright.copy();
  shifted->move(asUnitOrZero(atHeight(other.unitTangent(0, true), 0)) * (-profileSize / 2));
  const auto meeting = intersectCurvesNearPnt(*shifted, other, upright.getEnd(end));
  if (!meeting) return nullptr;
  shifted->setEndParam(end, meeting->paramA);
  other.setEndParam(1 - end, meeting->paramB);
  return shifted;
}

Err makeFilletAtUprightLine(GCurve& upright, GCurve& other, int end, double radius, double profileSize,
                            Owner<GCurve>& fillet) {
  const auto round = [&](GCurve& line, GCurve& neighbour) {
    return end ? makeFilletBetweenCurves(line, neighbour, radius, fillet)
               : makeFilletBetweenCurves(neighbour, line, radius, fillet);
  };
  Owner<GCurve> trimmed = other.copy(), shifted = offsetVerticalLineForFillet(upright, *trimmed, profileSize, end);
  if (!shifted) return round(upright, other);
  if (round(*shifted, *trimmed) || shifted->getEndParams().length() <= almostZero) return ErrCode::failed;
  upright.setEndParam(end, shifted->getEndParam(end));
  other.setEndParam(1 - end, trimmed->getEndParam(1 - end));
  return ErrCode::ok;
}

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
  double mitreLength = 0;  // none once it is rounded
};

std::vector<RailCorner> findRailCorners(OwnerArr<CurveLoop>& loops) {
  const bool isClosed = isRing(*loops.front()->first(), *loops.back()->last());
  std::vector<RailCorner> corners;
  for (int i = 0; i < loops.count(); ++i) {
    CurveLoop& loop = *loops[i];
    for (int k = 1; k < loop.numCurves(); ++k) corners.push_back({*loop.getCurve(k - 1), *loop.getCurve(k), i, i, {}});
    const int next = (i + 1) % loops.count();
    if ((next == 0 && !isClosed) || loop.isEmpty() || loops[next]->isEmpty()) continue;
    RailCorner& corner = corners.emplace_back(RailCorner{*loop.last(), *loops[next]->first(), i, next, {}});
    if (!as<GLine>(&corner.before) || !as<GLine>(&corner.after) || !curvesShareEndPoint(corner.before, corner.after))
      continue;
    if (next > 0 && loops[next]->numCurves() == 1 && isUprightLine(corner.after))
      corner.uprightEnd = 0;
    else if (loop.numCurves() == 1 && isUprightLine(corner.before))
      corner.uprightEnd = 1;
  }
  return corners;
}

// Whether both curves keep what the corners at their other ends need.
bool leavesRoom(const RailCorner& corner, const std::vector<RailCorner>& corners) {
  const auto hasRoom = [](const GCurve& curve, double mitreLength) {
    return (mitreLength <= 0 && curve.isDegenerate()) || curve.approxLength() > mitreLength + vertexTolerance;
  };
  return std::ranges::all_of(corners, [&](const RailCorner& other) {
    return (&other.after != &corner.before || hasRoom(corner.before, other.mitreLength)) &&
           (&other.before != &corner.after || hasRoom(corner.after, other.mitreLength));
  });
}

// The curves stay as they were when it fails.
Err makeFilletAtCorner(const RailCorner& corner, const std::vector<RailCorner>& corners, double radius,
                       double profileSize, Owner<GCurve>& fillet) {
  GCurve &before = corner.before, &after = corner.after;
  const double end = before.getEndParam(1), start = after.getEndParam(0);
  const Err err = !corner.uprightEnd   ? makeFilletBetweenCurves(before, after, radius, fillet)
                  : *corner.uprightEnd ? makeFilletAtUprightLine(before, after, 1, radius, profileSize, fillet)
                                       : makeFilletAtUprightLine(after, before, 0, radius, profileSize, fillet);
  if (err || !fillet || leavesRoom(corner, corners)) return err;
  before.setEndParam(1, end);
  after.setEndParam(0, start);
  return ErrCode::failed;
}

void insertFillet(OwnerArr<CurveLoop>& loops, const RailCorner& corner, Owner<GCurve> fillet) {
  if (corner.uprightEnd == 1) return loops[corner.nextLoop]->prepend(std::move(fillet));
  OwnerArr<GCurve>& curves = loops[corner.loop]->getCurveArray();
  const auto before =
      std::ranges::find_if(curves, [&](const Owner<GCurve>& curve) { return curve.get() == &corner.before; });
  curves.insert(before + 1, std::move(fillet));
}

}  // namespace

Err StairsRailingGeometryUtils::makeFilletBetweenCurves(GCurve& before, GCurve& after, double radius,
                                                        Owner<GCurve>& fillet) {
  fillet = nullptr;
  if (const RailJoint joint(before, after); !joint.meets() || joint.isStraight()) return ErrCode::ok;
  fillet = computeFilletCurve(before, after, radius);
  return fillet ? ErrCode::ok : ErrCode::failed;
}

RailFilletReport StairsRailingGeometryUtils::addFilletsToRailPath(OwnerArr<CurveLoop>& loops,
                                                                  const Arr<ContinuousRailJoinInfo>& joinInfos,
                                                                  double defaultRadius, const ProfileBounds& profile,
                                                                  GeomGenerator* generator) {
  if (loops.empty()) return warnAnd("Empty curve loop aray!", RailFilletReport());
  if (loops.front()->isEmpty()) return warnAnd("Empty curve loop!", RailFilletReport());
  RailFilletReport report;
  std::vector<RailCorner> corners = findRailCorners(loops);
  for (RailCorner& corner : corners) corner.mitreLength = corner.joint.findMitreLength(profile);
  for (RailCorner& corner : corners) {
    const int first = static_cast<int>(corner.before.getId()), second = static_cast<int>(corner.after.getId());
    const double radius = findFilletRadius(joinInfos, first, second, defaultRadius);
    if (radius <= almostZero) continue;
    if (corner.mitreLength > 0 && radius <= corner.joint.findReachIntoBend(profile) + almostZero) {
      report.failures.append({first, second});
      report.hasBendTighterThanProfile = true;
      continue;
    }
    Owner<GCurve> fillet;
    if (makeFilletAtCorner(corner, corners, radius, profile.size(), fillet)) {
      report.failures.append({first, second});
    } else if (fillet) {
      corner.mitreLength = 0;
      if (generator)
        fillet->setId(
            static_cast<CurveId>(-generator->updateForCurve(fillet.get(), {CurveHistType::railFillet, first, second})));
      if (fillet->curveType() == CurveType::CylindricalHelix) report.loopsWithHelix.insert(corner.loop);
      insertFillet(loops, corner, std::move(fillet));
    }
  }
  // Fillets may use up a curve whole.
  for (Owner<CurveLoop>& loop : loops)
    if (loop->numCurves() > 1)
      std::erase_if(loop->getCurveArray(), [](const Owner<GCurve>& curve) { return curve->isDegenerate(); });
  return report;
}
