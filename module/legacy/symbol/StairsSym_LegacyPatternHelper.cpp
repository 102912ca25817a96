#include "legacy/symbol/StairsSym_LegacyPatternHelper.h"

#include "Orbisk/Face.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "stairs/drawing/StairsCategories.h"

RUNTIME_CLASS_IMPL_AS(StairsSym_LegacyPatternHelper, "StairsSymPatternHelper", 0)

const StairsSym_Legacy* StairsSym_LegacyPatternHelper::getSymbol() const { return as<StairsSym_Legacy>(getElement_()); }

crs::Map<ElementId, double> StairsSym_LegacyPatternHelper::getVolumesByMaterial() const {
  const StairsSym_Legacy* symbol = getSymbol();
  const StairsAttributes* type = symbol ? symbol->getStairsAttributes() : nullptr;
  if (!type) return {};
  const ElementId ofCategory =
      type->getDocument()->getStyleSettings().getCategoryTable().getMaterialId(symbol->getStairs()->getCategoryId());
  crs::Map<ElementId, double> volumes;
  for (const auto& [own, volume] : {std::pair(type->getTreadMaterialId(), symbol->getTreadVolume()),
                                    {type->getRiserMaterialId(), symbol->getRiserVolume()},
                                    {type->getStringerMaterialId(), symbol->getStringerVolume()},
                                    {type->getBodyMaterialId(), symbol->getMonolithicVolume()}})
    if (const ElementId material = own.isValid() ? own : ofCategory;
        material.isValid() && std::abs(volume) > almostZero)
      volumes[material] += volume;
  return volumes;
}

void StairsSym_LegacyPatternHelper::getMaterials(ElementIdSet& materials, bool painted) const {
  for (const auto& [material, volume] : getVolumesByMaterial()) materials.insert(material);
  PatternHelper::getMaterials(materials, painted);
}

double StairsSym_LegacyPatternHelper::calculateMaterialVolume(ElementId material) const {
  return getVolumesByMaterial()[material];
}

PatternHelper::FaceMaterial StairsSym_LegacyPatternHelper::getFaceMaterial(int faceTag) const {
  const auto* face = getSymbol() ? as<Face>(getSymbol()->getGeometryFromId(faceTag)) : nullptr;
  return face && face->getMaterialId().isValid() ? FaceMaterial{true, face->getMaterialId(), true} : FaceMaterial();
}

bool StairsSym_LegacyPatternHelper::elementUsesDefaultsForMaterials(Arr<ElementId>* categories) const {
  const StairsAttributes* type = getSymbol() ? getSymbol()->getStairsAttributes() : nullptr;
  if (!type) return false;
  const bool ofStringers = !type->getStringerMaterialId().isValid();
  if (!ofStringers && type->getTreadMaterialId().isValid() && type->getRiserMaterialId().isValid()) return false;
  if (categories && ofStringers) categories->append(StairsCategory::supports.below);
  if (categories) categories->append(StairsCategory::stairs);
  return true;
}

Err StairsSym_LegacyPatternHelper::getPatternPlacement(int, XYZ& origin, XYZ& x, XYZ& y) const {
  if (!getSymbol() || getSymbol()->getLeftBdry().empty()) return ErrCode::failed;
  const GCurve& side = *getSymbol()->getLeftBdry().front().m_pCurve;
  origin = side.getEnd(0);
  y = side.unitTangent(0, true);
  x = vecCross(zAxis, y);
  return ErrCode::ok;
}
