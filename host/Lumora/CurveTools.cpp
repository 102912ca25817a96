/*
 * Projects curves on to planes, builds arcs tangent to two lines or curves, and answers small
 * questions about sides, spans, lengths and valid input. Projection works on the vectors of the
 * curve formula and keeps the range, so that each parameter still names the image of the same
 * point, up to a scale for lines. The tangent arc between curves comes from intersecting parallels
 * of both at the radius: each intersection is a possible centre, from which the touching points
 * and the sweep follow. Failure is reported as a null or empty result.
 */
#include "Lumora/CurveTools.h"

#include "Orbisk/Plane.h"
#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"

namespace {

bool isLineOrArc(const GCurve& curve) {
  return curve.curveType() == CurveType::Line || curve.curveType() == CurveType::Arc;
}

// An arc or ellipse whose plane is seen from the edge: the line over its extent, in the sense from start to end.
Owner<GCurve> lineOverExtent(const GCurve& flat) {
  const XYZ &cosine = flat.formulaCosine(), &sine = flat.formulaSine();
  XYZ direction;
  if (!vecUnit(vecLengthSqr(cosine) >= vecLengthSqr(sine) ? cosine : sine, direction)) return nullptr;
  // On a closed curve the ends coincide and the direction stays as it was.
  if (vecDot(flat.getEnd(1) - flat.getEnd(0), direction) < 0) direction = -direction;
  const double c = vecDot(cosine, direction), s = vecDot(sine, direction);
  const double start = flat.getEndParam(0), end = flat.getEndParam(1), turn = std::atan2(s, c);
  std::vector<double> reached{start, end};
  // The position along the line is a cosine that peaks at turn and has an extreme every half turn,
  // so the range can reach beyond both ends. With c = 1, s = 0 over -pi/2..pi/2 both ends lie at
  // 0, but t = 0 reaches 1, and the line runs from 0 to 1.
  for (double t = turn + pi * std::ceil((start - turn) / pi); t < end; t += pi) reached.push_back(t);
  for (double& t : reached) t = c * std::cos(t) + s * std::sin(t);
  const auto [from, to] = std::minmax_element(reached.begin(), reached.end());
  const XYZ& centre = flat.formulaOrigin();
  auto line = makeOwner<GLine>(centre + direction * *from, centre + direction * *to);
  line->assignGInfo(flat);
  line->setElementId(flat.getElementId());
  line->setId(flat.getId());
  return line;
}

}  // namespace

Owner<GCurve> projectCurveAlong(const GCurve& curve, const XYZ& direction, const Plane& plane) {
  if (plane.isParallelToVec(direction)) return nullptr;
  // One step changes the height over the plane by 1, so flat() takes a vector's whole height away
  // along the direction. For direction (1,0,-1) and normal +Z the step is (-1,0,1), and (0,0,2)
  // becomes (2,0,0). The parallel test above keeps the divisor from zero.
  const XYZ step = direction / vecDot(direction, plane.getNorm());
  const auto flat = [&](const XYZ& v) { return v - step * vecDot(v, plane.getNorm()); };
  if (curve.curveType() == CurveType::HermiteSpline) {
    Trf onto{flat(vecBasis(0)), flat(vecBasis(1)), flat(vecBasis(2)), {}};
    // This origin makes the plane's own origin a fixed point of the map.
    onto.origin = plane.getOrigin() - onto.transformVector(plane.getOrigin());
    Owner<GCurve> image = curve.copy();
    return image->transform(onto) ? nullptr : std::move(image);
  }

  const XYZ origin = plane.getOrigin() + flat(curve.formulaOrigin() - plane.getOrigin());
  const XYZ linear = flat(curve.formulaLinear());
  const double start = curve.getEndParam(0), end = curve.getEndParam(1);
  if (curve.curveType() == CurveType::Line) {
    const double scale = vecLength(linear);
    if (scale < almostZero) return nullptr;
    // The direction must stay a unit vector, so the shortening moves into the range: at a scale of
    // 0.5 the range 0..10 becomes 0..5.
    return GCurve::fromFormula(CurveType::Line, origin, linear / scale, {}, {}, start * scale, end * scale,
                               curve.isBound(), &curve);
  }
  // A helix passes only when its rise projects to nothing, that is when it is seen along its axis.
  if (vecLength(linear) > almostZero) return nullptr;
  const XYZ cosine = flat(curve.formulaCosine()), sine = flat(curve.formulaSine());
  const bool round = vecsAreOrthogonal(cosine, sine) && doublesAlmostEqual(vecLength(cosine), vecLength(sine));
  // Measured against the original vectors, so that the size of the curve does not matter.
  const bool fromEdge = vecLength(vecCross(cosine, sine)) <=
                        almostZero * vecLength(curve.formulaCosine()) * vecLength(curve.formulaSine());
  Owner<GCurve> image = GCurve::fromFormula(round && !fromEdge ? CurveType::Arc : CurveType::EllipticalArc, origin, {},
                                            cosine, sine, start, end, curve.isBound(), &curve);
  return fromEdge ? lineOverExtent(*image) : std::move(image);
}

Owner<GCurve> projectCurveOnToPlane(const GCurve& curve, const Plane& plane) {
  return projectCurveAlong(curve, plane.getNorm(), plane);
}

std::optional<TangentArc> createArcTangent2Lines(const XYZ& p0, const XYZ& p1, const XYZ& p2, double radius) {
  const XYZ to0 = asUnitOrZero(p0 - p1), to2 = asUnitOrZero(p2 - p1);
  radius = std::abs(radius);
  XYZ normal;
  if (radius < almostZero || vecsAreParallelApprox(to0, to2) || !vecCrossUnit(to2, to0, normal)) return {};
  // For a right-angled corner and radius 1 the half corner is pi/4: the tangent points lie 1 from
  // p1, the centre sqrt(2), and the arc sweeps pi/2. A reach longer than a side is not refused,
  // only reported in onFirst and onSecond.
  const double halfCorner = vecAngle(to0, to2) / 2, reach = radius / std::tan(halfCorner);
  TangentArc result;
  result.tangent0 = p1 + to0 * reach;
  result.tangent1 = p1 + to2 * reach;
  result.onFirst = reach <= vecDist(p0, p1) + almostZero;
  result.onSecond = reach <= vecDist(p2, p1) + almostZero;
  const XYZ centre = p1 + asUnitOrZero(to0 + to2) * (radius / std::sin(halfCorner));
  result.arc = makeOwner<GArc>(centre, normal, result.tangent0 - centre, radius);
  result.arc->boundCurve(0, pi - 2 * halfCorner);
  return result;
}

bool isPntToLeftOfCurve(const XYZ& point, const GCurve& curve, const XYZ& up) {
  const CurveNearest foot = curve.closestPoint(point, true);
  // With up +Z and the tangent +X the cross product is +Y, the left. A point on the curve counts
  // as not left.
  return vecDot(vecCross(up, curve.unitTangent(foot.param)), point - foot.point) > 0;
}

std::optional<int> findSpanForParameter(const std::vector<double>& params, double t) {
  if (params.size() < 2 || !(t >= params.front() && t <= params.back())) return {};
  // The search leaves out the first and last values, so the last one still falls into the last
  // span: for 0, 1, 2 both t = 1 and t = 2 give 1. The negated test above also turns away NaN.
  const auto after = std::upper_bound(params.begin() + 1, params.end() - 1, t);
  return static_cast<int>(after - params.begin()) - 1;
}

double polycurveExactLengthSlowlyComputed(const std::vector<const GCurve*>& curves) {
  double length = 0;
  for (const GCurve* curve : curves)
    if (curve) length += curve->exactLengthSlowlyComputed();
  return length;
}

bool GNodeInputValidation::isNonEmptyGCurveArr_(const OwnerArr<GCurve>& curves) { return !curves.empty(); }

// An empty array passes; isNonEmptyGCurveArr_ covers that case.
bool GNodeInputValidation::areBoundLineArcCurves_(const OwnerArr<GCurve>& curves) {
  return std::ranges::all_of(
      curves, [](const Owner<GCurve>& curve) { return curve && curve->isBound() && isLineOrArc(*curve); });
}

bool GNodeInputValidation::haveValidExtent_(const std::vector<const GCurve*>& curves) {
  Outline box;
  for (const GCurve* curve : curves) {
    if (!curve || (curve->curveType() == CurveType::Line && !curve->isBound())) continue;
    // Ends are tested on their own because std::max can pass over a NaN.
    for (int end : {0, 1})
      if (!std::isfinite(vecLength(curve->getEnd(end)))) return false;
    box.grow(curve->computeBBox());
  }
  const XYZ size = box.isEmpty() ? XYZ() : box.getMax() - box.getMin();
  return std::max({size.x, size.y, size.z}) <= largestLength;
}

bool GNodeInputValidation::canBeSketched_(const std::vector<const GCurve*>& curves) {
  return haveValidExtent_(curves) &&
         std::ranges::all_of(curves, [](const GCurve* curve) { return curve && !curve->isTooShort(); });
}

namespace {

// The line or full circle at that distance to the right, about the normal. A circle may turn inside out.
Owner<GCurve> parallelCarrier(const GCurve& curve, double distance, const XYZ& normal) {
  if (curve.curveType() == CurveType::Line) return curve.offset(distance, normal);
  GArc circle = static_cast<const GArc&>(curve);
  // To the right of a circle that turns counter-clockwise about the normal is outwards. Radius 5
  // with distance -8 gives -3, kept as a circle of radius 3.
  const double radius = circle.getRadius() + (vecDot(circle.getPlaneNormal(), normal) > 0 ? distance : -distance);
  if (std::abs(radius) < almostZero) return nullptr;
  circle.setRadius(std::abs(radius));
  return circle.copy();
}

// Where a circle of the radius about the centre touches the curve.
double touchingParam(const GCurve& curve, const XYZ& centre, double radius) {
  const double nearest = curve.invertPoint(centre, false);
  // On a circle turned inside out the touching point is the far one. With radii 5 and 8 the centre
  // lies 3 from the circle's centre: the nearest point is 2 away, the opposite one 8.
  const bool touches = std::abs(vecDist(curve.evaluate(nearest), centre) - radius) < vertexTolerance;
  return touches ? nearest : curve.settleParam(nearest + pi);
}

}  // namespace

// The arc goes on in the direction of the first curve and runs into that of the second: its centre lies on the same
// side of both, where their parallels meet.
Owner<GArc> computeArcGivenRadius(const GCurve& first, const GCurve& second, double radius, double paramOnFirst,
                                  double paramOnSecond) {
  if (!isLineOrArc(first) || !isLineOrArc(second) || radius < almostZero) return nullptr;
  XYZ normal;
  if (const auto* arc = as<GArc>(first.curveType() == CurveType::Arc ? &first : &second))
    normal = arc->getPlaneNormal();
  else if (!vecCrossUnit(first.formulaLinear(), second.formulaLinear(), normal))
    return nullptr;

  Owner<GArc> best;
  double shortestWay = 0;
  // Both signs are tried, so it does not matter which way the normal points. With the centre to
  // the right the arc turns clockwise about the normal, hence the reversed axis below.
  for (const double toRight : {radius, -radius}) {
    const Owner<GCurve> a = parallelCarrier(first, toRight, normal), b = parallelCarrier(second, toRight, normal);
    if (!a || !b) continue;
    for (const XYZ& centre : intersectCurves(*a, *b, false, false).points) {
      const double t0 = touchingParam(first, centre, radius), t1 = touchingParam(second, centre, radius);
      const double way =
          first.exactLengthSlowlyComputed(t0, paramOnFirst) + second.exactLengthSlowlyComputed(t1, paramOnSecond);
      if (best && way >= shortestWay) continue;
      const XYZ from = first.evaluate(t0) - centre, to = second.evaluate(t1) - centre;
      const XYZ axis = toRight > 0 ? -normal : normal;
      const double span = vecAngle(from, to, axis);
      // This must come before best is replaced, or an arc without sweep could displace a real one.
      if (span == 0) continue;
      best = makeOwner<GArc>(centre, axis, from, radius);
      best->boundCurve(0, span);
      shortestWay = way;
    }
  }
  return best;
}
