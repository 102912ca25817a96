/*
 * Finds the nearest face on a ray. The solid is asked once for its first hit, while faces outside
 * it are each met with the unbounded line. Both ways offer their hits to one shared result, which
 * keeps the nearest.
 */
#include "Orbisk/RayHit.h"

#include "Tarvek/Vectors.h"

std::optional<TargetHitStruct> rayHitsTarget(const XYZ& origin, const XYZ& direction, const Geometry& geometry,
                                             double tolerance) {
  XYZ unit;
  if (!vecUnit(direction, unit)) return {};
  std::optional<TargetHitStruct> nearest;
  const auto offer = [&](const Face& face, double t, const XYZ& point) {
    // The line also runs backwards, so hits behind the origin are dropped here. With tolerance
    // 0.01, t = -0.005 still counts and is stored as 0.
    if (t < -tolerance || (nearest && nearest->t <= t)) return;
    const UV uv = face.projectPntToSurf(point).uv;
    nearest = TargetHitStruct{std::max(0., t), &face, uv.u, uv.v};
  };
  const SolidBody& solid = geometry.getSolidBody();
  if (!solid.isEmpty())
    if (const auto hit = solid.getShape()->firstHit(origin, unit, tolerance))
      offer(*solid.getFaces()[static_cast<std::size_t>(hit->first)], hit->second, origin + unit * hit->second);

  const GLine ray = GLine::unbounded(origin, unit);
  for (const Face* face : geometry.getFaces()) {
    if (face->isOfSolid() || !face->getSurface()) continue;
    for (const SurfaceHit& hit : intersectSurfWithCurve(*face->getSurface(), ray)) {
      int state = WithinState::outside;
      if (face->pntxyzWithinFace(hit.point, tolerance, state) == ErrCode::ok && state != WithinState::outside)
        offer(*face, hit.param, hit.point);
    }
  }
  return nearest;
}
