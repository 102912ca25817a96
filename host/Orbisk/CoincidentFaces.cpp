/*
 * Tests whether two faces share one surface, and hides edge stretches that such faces have in
 * common. The test probes one point of the first face against the surface of the second. The
 * hiding runs once in each direction, so both geometries are changed; it does not test for
 * coincidence itself.
 */
#include "Orbisk/CoincidentFaces.h"

#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"

bool facesAreCoincident(const Face& a, const Face& b, bool* sameSense) {
  const Surface *first = a.getSurface(), *second = b.getSurface();
  const std::optional<SurfacePoint> middle = first && second ? a.evaluateAtCenterOfEnvelope() : std::nullopt;
  if (!middle || first->surfaceType() != second->surfaceType() || first->surfaceType() == 0) return false;
  const auto* cylinder = as<CylSurf>(first);
  if (cylinder && std::abs(cylinder->getRadius() - as<CylSurf>(second)->getRadius()) > vertexTolerance) return false;
  const SurfaceProjection foot = b.projectPntToSurf(middle->point);
  const XYZ normal = b.evaluate(foot.uv).normal;
  if (foot.distance > vertexTolerance || !vecsAreParallel(middle->normal, normal)) return false;
  // Equal radii and a parallel normal at one point also fit two cylinders that merely touch: with
  // radius 1 about x = 0 and x = 2 they meet at x = 1. The base points tell them apart, in plan,
  // so their heights may differ.
  if (cylinder && vecLength2d(cylinder->getBasePnt() - as<CylSurf>(second)->getBasePnt()) > vertexTolerance)
    return false;
  if (sameSense) *sameSense = vecDot(middle->normal, normal) > 0;
  return true;
}

static void hideEdgesOnOutlineOf(const Face& other, Geometry& geometry, const Face& face) {
  for (Edge* edge : geometry.getEdgesOfFace(face)) {
    const Owner<GCurve> curve = edge->convertToCrv();
    if (!curve) continue;
    for (const Owner<CurveLoop>& loop : other.getEdgeLoops())
      for (const Owner<GCurve>& side : loop->getCurveArray())
        for (const CurveOverlap& overlap : findCurveOverlaps(*curve, *side, vertexTolerance, true))
          edge->hideStretch(overlap.onA);
    double shown = 0;
    for (const Interval& stretch : edge->getShownStretches()) shown += stretch.length();
    // Stretches are fractions of the curve, so their sum times its length is the length still
    // shown.
    if (edge->hasHiddenStretches() && shown * curve->approxLength() < vertexTolerance)
      edge->setVisibleType(VisibleType::Hidden);
  }
}

Err convertOverlappingSegmentsToEdges(Geometry& a, const Face& ofA, Geometry& b, const Face& ofB, bool areOpposed) {
  if (areOpposed) return ErrCode::ok;
  hideEdgesOnOutlineOf(ofB, a, ofA);
  hideEdgesOnOutlineOf(ofA, b, ofB);
  return ErrCode::ok;
}
