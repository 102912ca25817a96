#include "stairs/component/FacePatternHelper.h"

#include "Orbisk/Face.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/Element.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/component/StairsRunAndLandingUtils.h"

RUNTIME_CLASS_IMPL(StairsRunAndLandingPatternHelper, 0)

PatternHelper::FaceMaterial FacePatternHelper::getFaceMaterial(int faceTag) const {
  FaceMaterial material = PatternHelper::getFaceMaterial(faceTag);
  if (material.found || !getElement_()) return material;
  const auto* face = as<Face>(getElement_()->getGeometryFromId(faceTag));
  if (face && face->getMaterialId().isValid()) {
    material.id = face->getMaterialId();
    material.isOfFace = true;
  }
  return material;
}

bool StairsRunAndLandingPatternHelper::elementUsesDefaultsForMaterials(Arr<ElementId>*) const {
  const auto* component = as<StairsRunAndLanding>(getElement());
  return component && !component->getFillerMaterialId().isValid();
}

Err StairsRunAndLandingPatternHelper::getPatternPlacement(int, XYZ& origin, XYZ& x, XYZ& y) const {
  return StairsRunAndLandingUtils::getPatternPlacement(as<StairsRunAndLanding>(getElement()), origin, x, y);
}
