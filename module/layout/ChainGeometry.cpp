/*
 * Measures the distance from a point to a chain by asking each segment's curve for its nearest
 * place, and shifts riser lines along the run. The on-chain tests only compare that distance with
 * the drawing tolerance.
 */
#include "layout/ChainGeometry.h"

#include "Tarvek/DebugLog.h"
#include "curves/DrawnCurves.h"

std::optional<NearestOnChain> distanceToChain(const ControlledDocAccess* doc, const CurveChain& chain,
                                              const XYZ& point) {
  std::optional<NearestOnChain> nearest;
  for (int segment = 0; segment < chain.numSegments(); ++segment) {
    const GCurve* curve = chain.findCurve(doc, segment, "Missing curves.");
    // One missing curve voids the whole answer, even if a nearer segment was found before;
    // isOnChain then says false.
    if (!curve) return {};
    const CurveNearest found = curve->closestPoint(point, false);
    // On a tie the earlier segment wins, as at a corner shared by two segments.
    if (!nearest || found.distance < nearest->distance)
      nearest = NearestOnChain{{segment, found.param}, found.point, found.distance};
  }
  return nearest;
}

bool isOnChain(const ControlledDocAccess* doc, const CurveChain& chain, const XYZ& point) {
  const auto nearest = distanceToChain(doc, chain, point);
  return nearest && nearest->distance <= drawingTolerance;
}

bool isOnAnyBoundary(const ControlledDocAccess* doc, const Arr<BoundaryChain>& boundaries, const XYZ& point) {
  return std::ranges::any_of(boundaries,
                             [&](const BoundaryChain& boundary) { return isOnChain(doc, boundary, point); });
}

Owner<GCurve> moveUpRun(const GCurve& riser, double distance) {
  Owner<GCurve> moved = riser.offset(-distance);
  if (moved) moved->setId(riser.getId());
  return moved;
}
