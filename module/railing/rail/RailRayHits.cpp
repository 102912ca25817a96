#include "railing/rail/RailRayHits.h"

#include "Lumora/GInstance.h"
#include "Lumora/GRep.h"
#include "Orbisk/RayHit.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/Vectors.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/symbol/BaseRailingSym.h"
#include "stairs/element/StairsElement.h"

namespace StairsRailingGeometryUtils {

std::optional<XYZ> findNearestRayHit(const XYZ& origin, const XYZ& direction,
                                     const std::vector<PlacedGeometry>& solids) {
  std::optional<XYZ> nearest;
  for (const auto& [solid, placement] : solids) {
    Trf back = placement;
    if (!back.invert()) continue;
    const auto hit =
        rayHitsTarget(back.transformPoint(origin), back.transformVector(direction), *solid, solid->getVertexTol());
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

std::optional<XYZ> computeSupportAttachPoint(const XYZ& point, const XYZ& direction, const XYZ& axis, double size,
                                             const BaseRailing& railing) {
  if (!railing.hasValidRailingSym()) return warnAnd("Invalid symbol", std::nullopt);
  for (const Owner<GInstance>& instance : railing.getBaseRailingSym()->getBalusterInsts()) {
    const auto* symbol = railing.getOther<FamilySymbol>(instance->getGSymbolGRepId().getSymbolId());
    std::array<XYZ, 2> corners;
    if (!symbol || !symbol->getGRep() || !symbol->getBBox(corners[0], corners[1])) continue;
    // The ray starts between those corners of the box that lie beside the support.
    double sum = 0;
    int count = 0;
    for (const XYZ& corner : corners)
      if (const double along = vecDot(instance->getTrf().transformPoint(corner) - point, axis);
          std::abs(along) <= size / 2) {
        sum += along;
        ++count;
      }
    std::vector<PlacedGeometry> solids = collectGeometries(*symbol->getGRep());
    for (PlacedGeometry& solid : solids) solid.placement = Trf::concatTrf(instance->getTrf(), solid.placement);
    if (const std::optional<XYZ> hit = findNearestRayHit(point + axis * (count ? sum / count : 0), direction, solids))
      return hit;
  }
  return {};
}

}  // namespace StairsRailingGeometryUtils
