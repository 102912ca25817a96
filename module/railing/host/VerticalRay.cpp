#include "railing/host/VerticalRay.h"

#include "Orbisk/RayHit.h"
#include "Tarvek/Vectors.h"

double VerticalHit::getTilt() const { return normal.z >= 1 - almostZero ? 0 : vecAngle(normal, zAxis); }

SurfaceHeight VerticalHit::along(const XYZ& direction) const {
  return {elevation, vecDot(normal, atHeight(direction, 0)) > almostZero ? -getTilt() : getTilt()};
}

std::optional<VerticalHit> castVerticalRay(const Geometry& geometry, const XYZ& origin, bool upwards) {
  const auto hit = rayHitsTarget(origin, upwards ? zAxis : -zAxis, geometry, geometry.getVertexTol());
  if (!hit || !hit->face) return {};
  const SurfacePoint at = hit->face->evaluate({hit->u, hit->v});
  return VerticalHit{hit->t, at.point.z, at.normal};
}
