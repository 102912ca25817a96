/*
 * Shoots a vertical ray at a body and reports distance, height and normal of the first face met.
 * An upper face may lend its normal from the face just behind on the path, so that along() reads a
 * steady slope.
 */
#include "railing/host/VerticalRay.h"

#include "Orbisk/RayHit.h"
#include "Tarvek/Vectors.h"

SurfaceHeight VerticalHit::along(const XYZ& direction) const {
  // A normal of (0.6, 0, 0.8) and a path along x give atan(-0.75), about 37 degrees downwards.
  const double descent = vecDot(normal, asUnitOrZero(atHeight(direction, 0)));
  return {elevation, std::abs(descent) < almostZero ? 0 : std::atan(-descent / normal.z)};
}

// Where two faces meet, rounding would tell which of them is met: the one behind counts.
static const Face& findFaceBehind(const Geometry& geometry, const Face& met, const XYZ& point, const XYZ& direction) {
  // The second ray starts 0.01 above the point and counts to 0.01 below it, enough for a slope of
  // 10 over the step.
  constexpr double step = 1e-3, steepest = 10, reach = steepest * step;
  const XYZ behind = point - asUnitOrZero(atHeight(direction, 0)) * step;
  const auto hit = rayHitsTarget(behind + zAxis * reach, -zAxis, geometry, geometry.getVertexTol());
  return hit && hit->face && hit->t < 2 * reach ? *hit->face : met;
}

std::optional<VerticalHit> castVerticalRay(const Geometry& geometry, const XYZ& origin, bool upwards,
                                           const XYZ& direction) {
  const auto hit = rayHitsTarget(origin, upwards ? zAxis : -zAxis, geometry, geometry.getVertexTol());
  if (!hit || !hit->face) return {};
  const SurfacePoint at = hit->face->evaluate({hit->u, hit->v});
  VerticalHit found{hit->t, at.point.z, at.normal};
  if (!found.looksUp()) return found;
  const Face& behind = findFaceBehind(geometry, *hit->face, at.point, direction);
  const XYZ normal = behind.evaluate(behind.projectPntToSurf(at.point).uv).normal;
  // Only the normal changes; distance and height stay those of the face met.
  if (&behind != hit->face && normal.z > almostZero) found.normal = normal;
  return found;
}
