#pragma once
#include "TolvaneDB/Element.h"
#include "Velkin/PlaneRef.h"

// The plane of one or more sketches. It lies where its reference lies; a move of a level takes its sketches along.
// It touches AtomKind::sketchPlane when it moves.
class SketchPlane : public Element {
  RUNTIME_CLASS(SketchPlane, Element)
 public:
  SketchPlane() = default;
  SketchPlane(const ControlledDocAccess& access, const PlaneRef& reference, ElementId sketchId = invalidElementId);

  Plane getPlane() const { return m_reference.getPlane(getDocAccess()); }
  Trf getTrf() const;  // from the plane, whose normal is z, to the model
  void getSketchPlaneVectors_(XYZ& x, XYZ& y, XYZ& normal, XYZ& origin) const {
    getPlane().getVecs(x, y, normal, origin);
  }
  XYZ getOrigin_() const { return getPlane().getOrigin(); }
  XYZ getZVector_() const { return getPlane().getNorm(); }
  XYZ getNormFromPlaneRef() const { return getPlane().getNorm(); }

  ElementId getRefElemId_() const { return m_reference.getRefElemId_(); }  // invalid: a fixed plane
  Element* getRefElem_() const { return getOtherElement(getRefElemId_()); }
  ElementId getSketchId_() const { return getOwnerElemId(); }  // invalid when the plane lives by itself
  const PlaneRef& getPlaneRef() const { return m_reference; }
  void setPlaneRef(const PlaneRef& reference);
  void synchronizeToStairsSketchPlane(const SketchPlane& other) { setPlaneRef(other.m_reference); }
  // Moves a fixed plane; one that follows an element stays.
  void transformFixedPlane(const Trf& trf);

  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  MoveHelper* getMoveHelper() override;

 private:
  PlaneRef m_reference;
};
