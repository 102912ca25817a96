#include "stairs/component/FacePatternHelper.h"

#include "Orbisk/Face.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/Element.h"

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
