#pragma once
#include <optional>

#include "Tarvek/XYZ.h"
#include "TolvaneDB/Cell.h"

class Geometry;
class Pick;
class TrfInfo;

// The cell of an element that knows the materials of its faces, for surface patterns.
class PatternHelper : public Cell {
  RUNTIME_CLASS(PatternHelper, Cell)
 public:
  ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }

  struct FaceMaterial {
    bool found = false;
    ElementId id;
    bool isOfFace = false;  // the face itself names it
  };
  virtual FaceMaterial getFaceMaterial(int /*faceTag*/) const { return {}; }
  virtual int getChoice() const { return 1; }
  // Whether a part has no material of its own; appends the categories whose material it shows then.
  virtual bool elementUsesDefaultsForMaterials(Arr<ElementId>* /*categories*/) const { return false; }
  // Where the pattern of a face starts and how it runs; 7: anywhere.
  virtual Err getPatternPlacement(int /*faceTag*/, XYZ& /*origin*/, XYZ& /*x*/, XYZ& /*y*/) const {
    return ErrCode::notApplicable;
  }
  void generateSurfacePattern(Geometry& geometry) const;  // fills each face with the pattern of its material
  virtual void addGStyleParentAtoms(Arr<Atom>&) const {}
  // What Element::getMaterials_ and getMaterialVolume_ answer.
  virtual void getMaterials(ElementIdSet& materials, bool painted) const;
  virtual double calculateMaterialVolume(ElementId material) const;

  // A pick of a pattern's line. None: the pick is not one, and the caller goes on.
  virtual std::optional<Err> genericTrfPatternHelperImpl(const Pick&, const TrfInfo&, Arr<Atom>*) { return {}; }
  virtual std::optional<bool> canRotatePick(const Pick&) const { return {}; }
};
