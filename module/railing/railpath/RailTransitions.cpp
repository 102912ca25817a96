#include "railing/railpath/RailTransitions.h"

#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Orbisk/Relations.h"
#include "frame/Warn.h"
#include "railing/railpath/RailJoint.h"
#include "sweep/TrimParams.h"

// Where a rail turns and the next piece lies at another height, a gooseneck leads it round the corner at the upper one,
// and upright beside the corner.
//
// It would be simpler to join the two ends by one line, as where the rail goes straight on. But between a flight and
// the landing of an L that line stands in the corner, and the profile would have to turn about it.

namespace {

// Raw parameters on the plan of one of the two curves.
struct GooseneckArm {
  double corner, tip;
};

// The tip lies at the radius from the corner, on the side of the curve itself. None when the rest of the curve
// would be too short, also for the mitre at its far end.
std::optional<GooseneckArm> findGooseneckArm(const GCurve& flat, int end, double corner, double radius,
                                             double farMitre) {
  const XYZ centre = flat.evaluate(corner), inwards = flat.unitTangent(corner) * (end ? -radius : radius);
  const auto tip = intersectCurvesNearPnt(flat, GArc(centre, zAxis, {1, 0, 0}, radius), centre + inwards);
  if (!tip || (end ? tip->paramA <= flat.getEndParam(0) : tip->paramA >= flat.getEndParam(1))) return {};
  const double left = std::abs(flat.exactLengthSlowlyComputed(flat.getEndParam(1 - end), tip->paramA));
  if (left <= farMitre + vertexTolerance) return {};
  return GooseneckArm{corner, tip->paramA};
}

Owner<GCurve> makeLevelArm(const GCurve& flat, const GooseneckArm& arm, double height) {
  Owner<GCurve> piece = flat.copy();
  piece->boundCurve(arm.corner, arm.tip);
  piece->move({0, 0, height});
  return piece->findAffineSpan() == 1 ? makeOwner<GLine>(piece->getEnd(0), piece->getEnd(1)) : std::move(piece);
}

// Round the corner at the higher of the two heights; the upright piece stands at the lower tip.
OwnerArr<GCurve> makeGooseneck(GCurve& before, GCurve& after, const GCurve& flatBefore, const GCurve& flatAfter,
                               const RailTransitionSettings& settings, const std::array<double, 2>& farMitres) {
  constexpr double leastStraightPiece = 1.0 / 12;
  const RailJoint plan(flatBefore, flatAfter);
  const auto corner = StairsStringerRailUtil::findMitreCorner(flatBefore, 1, flatAfter, drawingTolerance);
  if (!corner) return {};
  // An arm holds the mitres or the fillets at both of its ends.
  const double atUpright = std::max(settings.profile.maxY, -settings.profile.minY),
               atCorner = plan.findReachIntoBend(settings.profile) * std::tan(plan.angle() / 2);
  const double radius = std::max({2 * settings.profile.size(), atUpright + atCorner + shortCurveTolerance,
                                  (std::tan(plan.angle() / 2) + 1) * settings.filletRadius + leastStraightPiece});
  const auto first = findGooseneckArm(flatBefore, 1, corner->paramA, radius, farMitres[0]),
             second = findGooseneckArm(flatAfter, 0, corner->paramB, radius, farMitres[1]);
  if (!first || !second) return {};

  before.setEndParam(1, before.rawParam(flatBefore.normalisedParam(first->tip)));
  after.setEndParam(0, after.rawParam(flatAfter.normalisedParam(second->tip)));
  const XYZ from = before.getEnd(1), to = after.getEnd(0);
  const bool descends = to.z <= from.z - almostZero;
  const double height = descends ? from.z : to.z;
  OwnerArr<GCurve> pieces;
  pieces.append(makeLevelArm(flatBefore, *first, height));
  pieces.append(makeLevelArm(flatAfter, *second, height));
  Owner<GCurve> upright =
      descends ? makeOwner<GLine>(atHeight(to, height), to) : makeOwner<GLine>(from, atHeight(from, height));
  pieces.insertAt(descends ? 2 : 0, upright->isDegenerate() ? nullptr : std::move(upright));
  return pieces;
}

}  // namespace

Err StairsRailingGeometryUtils::computeTransitionCurves(GCurve& before, GCurve& after,
                                                        const RailTransitionSettings& settings,
                                                        const std::array<double, 2>& farMitres,
                                                        OwnerArr<GCurve>& pieces) {
  pieces.clear();
  if (settings.type == RailTransitionOption::None) return ErrCode::ok;
  const XYZ from = before.getEnd(1), to = after.getEnd(0);
  const RailJoint joint(before, after);
  const bool isAxisAligned = joint.turn != RailJoint::OnSlope;
  const double gap = vecLength(joint.gap());
  if (settings.is9XRailing ? gap < shortCurveTolerance : joint.meets() && isAxisAligned) return ErrCode::ok;

  // In newer railings a level piece that the mitres use up leaves a gap without a jump.
  const bool jumps = joint.jumps() || (!settings.is9XRailing && !isAxisAligned);
  if (settings.type == RailTransitionOption::Gooseneck && jumps && joint.turnsInPlan() &&
      curvesAreCoplanar(before, after)) {
    const Owner<GCurve> flatBefore = projectCurveOnToPlane(before, Plane()),
                        flatAfter = projectCurveOnToPlane(after, Plane());
    if (!flatBefore || !flatAfter) return warnAnd("cannot project curves for transition computation");
    pieces = makeGooseneck(before, after, *flatBefore, *flatAfter, settings, farMitres);
  }
  // An upright piece does not lean by a hair.
  if (pieces.empty() && gap >= settings.profile.size())
    pieces.append(makeOwner<GLine>(from, coincideInPlan(from, to) ? atHeight(from, to.z) : to));
  return ErrCode::ok;
}

void StairsRailingGeometryUtils::addTransitionsToRailPath(OwnerArr<CurveLoop>& loops, const Arr<bool>& onlyAtEnd,
                                                          const RailTransitionSettings& settings,
                                                          const TransitionIdGiver& idOf) {
  Arr<GCurve*> path;
  for (Owner<CurveLoop>& loop : loops)
    for (Owner<GCurve>& curve : loop->getCurveArray()) path.append(curve.get());
  const auto mitreLength = [&](const GCurve* before, const GCurve* after) {
    return before && after ? RailJoint(*before, *after).findMitreLength(settings.profile) : 0;
  };
  const GCurve* previous = nullptr;  // which may belong to the last transition
  int next = 1;
  for (int i = 0; i < loops.count(); ++i) {
    OwnerArr<GCurve> curves = loops[i]->relinquishCurves();
    for (int k = 0; k < curves.count(); ++k, ++next) {
      const bool isLast = k + 1 == curves.count();
      GCurve &before = *curves[k], *after = path.isValidIndex(next) ? path[next] : nullptr;
      const std::array<double, 2> farMitres{mitreLength(std::exchange(previous, &before), &before),
                                            mitreLength(after, path.isValidIndex(next + 1) ? path[next + 1] : nullptr)};
      loops[i]->append(std::move(curves[k]));
      if (!after || (!isLast && onlyAtEnd.isValidIndex(i) && onlyAtEnd[i])) continue;
      OwnerArr<GCurve> pieces;
      if (computeTransitionCurves(before, *after, settings, farMitres, pieces))
        warn("cannot create transition between curves, curves might be too short for the transition creation");
      for (int number = 0; number < pieces.count(); ++number) {
        if (!pieces[number]) continue;
        pieces[number]->setId(idOf(before.getId(), after->getId(), number));
        previous = pieces[number].get();
        loops[i]->append(std::move(pieces[number]));
      }
    }
  }
}
