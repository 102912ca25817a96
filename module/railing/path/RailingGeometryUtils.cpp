/*
 * Works out where path curves are split, where a plane cuts a path, how a curve is shifted
 * sideways and which parameter lies over a point. collectCurveSplitParams puts in the ends of the
 * curve and then lets collectLoopIntersectionParams add what each loop contributes.
 * intersectPlaneWithCurveLoop takes the cuts that findPlaneCutParams proposes for each curve and
 * keeps the best. The other helpers stand on their own.
 */
#include "railing/path/RailingGeometryUtils.h"

#include "Lumora/GInstance.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/CurveElem.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"

Err RailingGeometryUtils::collectCurveSplitParams(CurveParams& params, const OwnerArr<CurveLoop>& loops,
                                                  const GCurve& curve) {
  // The ends go in first, so a crossing beside one yields to the exact end. A second end too near
  // the first is refused, and the count of one then tells that the curve is too short; this needs
  // a collection that arrives empty.
  params.insert(curve.getEndParam(0));
  params.insert(curve.getEndParam(1));
  if (params.values().size() < 2) return warnAnd("Not enough curve params. The curve is probably too short.");
  for (const Owner<CurveLoop>& loop : loops) collectLoopIntersectionParams(params, *loop, curve);
  return ErrCode::ok;
}

void RailingGeometryUtils::collectLoopIntersectionParams(CurveParams& params, const CurveLoop& loop,
                                                         const GCurve& curve) {
  const Outline box = curve.computeBBox();
  for (const Owner<GCurve>& edge : loop.getCurveArray()) {
    if (!edge || !box.intersects(edge->computeBBox(), shortCurveTolerance)) continue;
    // Shared stretches go in before single points, so that a point inside one is refused instead
    // of splitting it.
    for (const CurveOverlap& overlap : findDrawnOverlaps(curve, *edge, shortCurveTolerance))
      params.insertInterval(overlap.onA);
    if (const CurveMeetings meetings = intersectCurves(curve, *edge); meetings.relation == CurveRelation::Points)
      for (double param : meetings.paramsA) params.insert(param);
  }
}

namespace {
// One that leads rather along the plane than through it, as a rail past a short piece, would meet it far away, and the
// other side of a spiral comes back through it. A corner of 45 degrees is no hair beside the limit.
bool leadsThrough(const Plane& plane, const GCurve& curve, double param) {
  const XYZ along = asUnitOrZero(atHeight(curve.unitTangent(param), 0));
  // 0.6 is the cosine of about 53 degrees, so a 45 degree corner passes with 0.71. The sign
  // counts: a curve that runs against the normal fails.
  return vecDot(along, plane.getNorm()) > 0.6;
}

std::vector<double> findPlaneCutParams(const Plane& plane, const GCurve& curve, bool withinBounds) {
  std::vector<double> params;
  if (withinBounds)
    for (const SurfaceHit& hit : intersectSurfWithCurve(plane, curve))
      if (leadsThrough(plane, curve, hit.param)) params.push_back(hit.param);
  for (const int end : {0, 1}) {
    const double param = curve.getEndParam(end);
    if (withinBounds) {
      const double distance = std::abs(vecDot(curve.getEnd(end) - plane.getOrigin(), plane.getNorm()));
      // An end is a fallback for a cut that was missed by a hair; once one is found, neither end
      // adds another.
      if (params.empty() && leadsThrough(plane, curve, param) && distance < drawingTolerance) params.push_back(param);
    } else if (!leadsThrough(plane, curve, param)) {
      // An end that does not lead through offers itself instead of a far cut on its extension.
      params.push_back(param);
    } else if (const std::optional<double> cut = intersectSurfWithCurveNearEnd(plane, curve, end)) {
      params.push_back(*cut);
    }
  }
  return params;
}
}  // namespace

std::optional<PathCut> RailingGeometryUtils::intersectPlaneWithCurveLoop(const Plane& plane,
                                                                         const std::vector<const GCurve*>& loop,
                                                                         const XYZ& reference, bool wholeLoop) {
  // Beside a step of the path the side that comes first counts, but for a hair.
  const double hair = wholeLoop ? drawingTolerance : almostZero;
  std::optional<PathCut> best;
  double bestDistance = 0, bestGapToEnd = 0;
  for (const GCurve* curve : loop)
    for (double param : findPlaneCutParams(plane, *curve, wholeLoop)) {
      const XYZ point = curve->evaluate(param);
      const double distance = vecLength2d(point - reference);
      const double gapToEnd =
          std::min(std::abs(param - curve->getEndParam(0)), std::abs(param - curve->getEndParam(1)));
      const bool winsTie =
          !wholeLoop && doublesAlmostEqual(distance, bestDistance) && gapToEnd < bestGapToEnd - almostZero;
      if (best && distance >= bestDistance - hair && !winsTie) continue;
      best = {atHeight(reference, point.z), curve->firstDerivative(param), param};
      bestDistance = distance;
      bestGapToEnd = gapToEnd;
    }
  return best;
}

Owner<GCurve> RailingGeometryUtils::offsetCurveInPlan(const GCurve& curve, double distance) {
  if (curve.findAffineSpan() > 1) {
    const XYZ first = curve.evaluate(0.25, true), middle = curve.evaluate(0.5, true), last = curve.evaluate(0.75, true);
    // Three samples in line in plan mean that the curve stands in a vertical plane. It is then
    // shifted whole, along direction cross up, which for +x is -y, the right-hand side.
    if (XYZ right;
        std::abs(vecCross2d(middle - first, last - middle)) < almostZero && vecCrossUnit(last - first, zAxis, right)) {
      Owner<GCurve> moved = curve.copy();
      moved->move(right * distance);
      return moved;
    }
  }
  return curve.offset(distance);
}

std::optional<double> RailingGeometryUtils::findParamOverPoint(const GCurve& curve, const XYZ& point, int end) {
  const XYZ target = point - curve.formulaOrigin(), &cosine = curve.formulaCosine(), &sine = curve.formulaSine();
  if (curve.curveType() == CurveType::Line) {
    const XYZ along = atHeight(curve.formulaLinear(), 0);
    if (vecLength(along) < almostZero) return {};
    // The direction need not be of unit length, so its square is divided out: along (2, 0) a
    // target of (3, 5) gives 6 / 4 = 1.5.
    return vecDot(target, along) / vecLengthSqr(along);
  }
  const double turn = vecCross2d(cosine, sine);
  if (curve.curveType() == CurveType::HermiteSpline || std::abs(turn) < almostZero) {
    const auto nearest = closestPointsOnCurves(curve, GLine::unbounded(point, zAxis));
    return nearest ? std::optional(nearest->param) : std::nullopt;
  }
  // Solves target = c * cosine + s * sine in plan, with turn as the determinant. Cosine (2, 0),
  // sine (0, 2) and target (0, 2) give s = 1 and c = 0, hence 90 degrees.
  const double angle = std::atan2(vecCross2d(cosine, target) / turn, vecCross2d(target, sine) / turn);
  // Adds whole turns to the angle until it lies within half a turn of param: angle 0.1 beside
  // param 6 becomes about 6.38.
  const auto nearestTo = [&](double param) { return param + std::remainder(angle - param, 2 * pi); };
  // The two ends of a nearly closed curve are told apart by the one that moves.
  const double besideEnd = nearestTo(curve.getEndParam(end));
  return std::abs(besideEnd - curve.getEndParam(end)) < pi / 4 ? besideEnd : nearestTo(curve.rawParam(0.5));
}

void RailingGeometryUtils::attachGInstance(ADocument* document, ElementId symbolId, GGroup* group, ElementId recordId,
                                           const Trf& transform, int tag, bool flag) {
  if (!group) return warn("Cannot get valid grep");
  constexpr std::uint32_t displayBits = 0x1E0, flagBit = 0x40000;
  auto instance = makeOwner<GInstance>(InstanceInfo{document, transform, symbolId, recordId});
  instance->setTag(tag);
  instance->setFlag(displayBits, false);
  if (flag) instance->setFlag(flagBit, true);
  group->attachSubNode(std::move(instance));
}

// Without an element or a curve the answer is false as well, but ends keeps what it held.
bool RailingGUtil::getCurveEnds(const ADocument* doc, ElementId curveElemId, bool reversed, XYZ ends[2]) {
  const auto* element = doc->get<CurveElem>(curveElemId);
  if (!element) return warnAnd("Null CurveElem pointer", false);
  const GCurve* curve = element->getGeomCurve();
  if (!curve) return warnAnd("Null GCurve pointer", false);
  for (int end : {0, 1}) ends[end] = curve->isBound() ? curve->getEnd(reversed ? 1 - end : end) : XYZ();
  return curve->isBound();
}

bool RailingGUtil::pointsAlmostEqual(const XYZ& a, const XYZ& b, double tolerance) {
  const double size = vecLengthSqr(a) + vecLengthSqr(b), squared = tolerance * tolerance;
  // Two points 100 from the origin may lie 0.14 apart at a tolerance of 0.001, as the root of
  // 20000 is about 141. The first test takes pairs that are as good as at the origin, where a
  // relative measure shrinks to nothing.
  return size < squared || vecDistSqr(a, b) <= squared * size;
}
