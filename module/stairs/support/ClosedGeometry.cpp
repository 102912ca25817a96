#include "stairs/support/ClosedGeometry.h"

#include "Orbisk/Geometry.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupportType.h"

Owner<Geometry> getAllClosedSupportGeometry(const StairsElement& stairs) {
  auto all = makeOwner<Geometry>();
  for (ElementId id : stairs.getStairsSupports()) {
    const Element* support = stairs.getOtherElement(id);
    const auto* type = support ? stairs.getOther<StairsSupportType>(support->getTypeId()) : nullptr;
    if (type && type->getTopsideSurfaceType() == StairsSupportTopsideSurfaceType::Closed && support->getGeometry())
      all->addCopyOfGeometry(*support->getGeometry());
  }
  return all;
}

Owner<Geometry> getAllClosedGeometry(const StairsElement& stairs) {
  Owner<Geometry> all = getAllClosedSupportGeometry(stairs);
  for (ElementId id : stairs.getStairsRunsAndLandings()) {
    if (const auto* run = stairs.getOther<StairsRun>(id); run && run->getRefFacesGeom())
      all->addCopyOfGeometry(*run->getRefFacesGeom());
    if (const auto* landing = stairs.getOther<StairsLanding>(id); landing && landing->getTopFace())
      all->acquireFace(landing->getTopFace()->copy())->setTag(landing->getTopFace()->getTag());
  }
  return all;
}
