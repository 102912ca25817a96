#pragma once
#include "TolvaneDB/PatternHelper.h"

class StairsSym_Legacy;

// The materials of a sketched stairs. A part without one has that of the stairs' category.
class StairsSym_LegacyPatternHelper : public PatternHelper {
  RUNTIME_CLASS(StairsSym_LegacyPatternHelper, PatternHelper)
 public:
  FaceMaterial getFaceMaterial(int faceTag) const override;
  bool elementUsesDefaultsForMaterials(Arr<ElementId>* categories) const override;
  Err getPatternPlacement(int faceTag, XYZ& origin, XYZ& x, XYZ& y) const override;
  void getMaterials(ElementIdSet& materials, bool painted) const override;
  double calculateMaterialVolume(ElementId material) const override;

 protected:
  const StairsSym_Legacy* getSymbol() const;

 private:
  crs::Map<ElementId, double> getVolumesByMaterial() const;
};
