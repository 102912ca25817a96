// Which face of which element the user paints when he picks one.
#include "railing/editing/PaintTarget.h"

#include "Corvast/MaterialElem.h"
#include "Drumvel/VWall.h"
#include "Lumora/InstanceQueries.h"
#include "Lumora/Pick.h"
#include "Orbisk/Face.h"
#include "Orbisk/Geometry.h"
#include "Sorvik/FamilyInstance.h"
#include "TolvaneDB/ADocument.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"
#include "stairs/element/StairsElement.h"

namespace {

template <class Repeated>
ElementId getSymbolOfAllStories(const Repeated& element, const Pick& pick) {
  ElementId symbolId;
  element.getEquivalentPicksForAllStories(pick, nullptr, &symbolId);
  return symbolId;
}

// The element that holds the picked geometry; invalid for what cannot be painted.
ElementId findPaintedElement(const Element& picked, const Pick& pick) {
  if (const auto* railing = as<BaseRailing>(&picked)) return getSymbolOfAllStories(*railing, pick);
  if (const auto* rail = as<ContinuousRail>(&picked)) return getSymbolOfAllStories(*rail, pick);
  if (const auto symbol = findPaintedSymbolOfSketchedStairs(picked, pick)) return *symbol;
  if (as<StairsElement>(&picked) || (as<VWall>(&picked) && isSymbolPick(pick))) return pick.last()->getElementId();
  return picked.getId();
}

bool isShown(const GNode* node) { return node && node->getVisibleType() == VisibleType::Shown; }

}  // namespace

bool DLLAccess_AscendraDBImpl::getElemAndTagForPaint(ADocument* document, const Pick& pick, Element** element, int* tag,
                                                     bool skipMaterialCheck) const {
  const Element* picked = document && pick.first() ? document->getElement(pick.first()->getElementId()) : nullptr;
  Element* painted = picked ? document->getElement(findPaintedElement(*picked, pick)) : nullptr;
  if (const auto* host = as<HostObj>(painted); host && host->has3DLayers()) return false;
  if (const auto* instance = as<FamilyInstance>(painted); instance && !instance->getGeometry()) {
    const ElementId category = instance->getCategoryId();
    if (category != ElementId(-2000100) && category != ElementId(-2001330)) return false;
    painted = document->getElement(instance->getComputedSymbolId());
  }
  if (!painted) return false;
  const int faceTag = pick.last()->getTags().empty() ? -1 : pick.last()->getTags().back();
  if (!skipMaterialCheck && !getPaintMaterial(*painted, faceTag).isValid()) return false;
  if (element) *element = painted;
  if (!isShown(painted->getGeometry())) return false;
  if (tag) *tag = faceTag;
  return isShown(as<Face>(painted->getGeometryFromId(faceTag)));
}
