#include "railing/rail/RailRayHits.h"

#include "Lumora/GRep.h"
#include "Orbisk/RayHit.h"
#include "Tarvek/Vectors.h"
#include "stairs/element/StairsElement.h"

namespace StairsRailingGeometryUtils {

std::optional<XYZ> findNearestRayHit(const XYZ& origin, const XYZ& direction, const std::vector<PlacedGeometry>& solids) {
  std::optional<XYZ> nearest;
  for (const auto& [solid, placement] : solids) {
    Trf back = placement;
    if (!back.invert()) continue;
    const auto hit = rayHitsTarget(back.transformPoint(origin), back.transformVector(direction), *solid, solid->getVertexTol());
    if (!hit) continue;
    const XYZ point = placement.transformPoint(hit->face->evaluate({hit->u, hit->v}).point);
    if (!nearest || vecDist(origin, point) < vecDist(origin, *nearest)) nearest = point;
  }
  return nearest;
}

std::optional<XYZ> hitHostGeometryByRay(const XYZ& origin, const XYZ& direction, const Element& host) {
  const auto* stairs = as<StairsElement>(&host);
  std::vector<PlacedGeometry> solids;
  for (ElementId id : stairs ? stairs->getStairsRunsAndLandings() : ElementIdSet{host.getId()})
    if (const Element* part = host.getOtherElement(id); part && part->getGRep())
      std::ranges::copy(collectGeometries(*part->getGRep()), std::back_inserter(solids));
  return findNearestRayHit(origin, direction, solids);
}

}  // namespace StairsRailingGeometryUtils
