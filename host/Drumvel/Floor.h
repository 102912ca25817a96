#pragma once
#include "Drumvel/HostObj.h"
#include "Lumora/Pick.h"

class CurveLoop;
class Sketch;

// A slab that hangs from its reference elevation, as thick as its layers. Its outline is a sketch on the level; loops
// inside others are openings.
class CeilingAndFloor : public HostObj {
  RUNTIME_CLASS(CeilingAndFloor, HostObj)
 public:
  using HostObj::HostObj;
  CeilingAndFloor() = default;

  // In the document, with its sketch. Null without such a level, or when the loops outline no slab of that thickness.
  template <class Slab>
  static Slab* create(ADocument* document, ElementId levelId, const OwnerArr<CurveLoop>& outline, double thickness) {
    return static_cast<Slab*>(add(makeOwner<Slab>(document, levelId), outline, thickness));
  }

  Sketch* getSketch() const;
  double getThickness() const { return getStructure().getWidth(); }
  double getTopElevation() const { return getReferenceElevation(); }
  // The top rises by so many feet for each foot in x and y, from the reference elevation at the point.
  void setSlope(const XYZ& rise, const XYZ& point);
  // At the reference elevation, outer loops counter-clockwise.
  Err getProfileLoops(OwnerArr<CurveLoop>& loops) const;
  // Fails without a body.
  Err getTopOrBottomFaces(bool top, Arr<GeomRef>* faces = nullptr) const;

  void setLevel(const Level& level) override;
  SketchHelper* getSketchHelper() override;

 protected:
  Err buildBody(Geometry& body) const override;
  void addBodyParents(Arr<Atom>& parents) const override;
  Err transformInPlan(const Trf& trf, const MovePickPredicate& moved) override;

 private:
  friend class SlabSketchHelper;
  static CeilingAndFloor* add(Owner<CeilingAndFloor> slab, const OwnerArr<CurveLoop>& outline, double thickness);

  ElementId m_sketchId;
  XYZ m_rise, m_slopePoint;
};

template <std::int64_t category>
class SlabOfCategory : public CeilingAndFloor {
 public:
  using CeilingAndFloor::CeilingAndFloor;
  ElementId getCategoryId() const override { return ElementId(category); }
};

class Floor : public SlabOfCategory<-2000032> {
  RUNTIME_CLASS(Floor, CeilingAndFloor)
 public:
  using SlabOfCategory::SlabOfCategory;
};

class RoofBase : public SlabOfCategory<-2000035> {
  RUNTIME_CLASS(RoofBase, CeilingAndFloor)
 public:
  using SlabOfCategory::SlabOfCategory;
};

// The ground as a slab.
class Toposolid : public SlabOfCategory<-2001079> {
  RUNTIME_CLASS(Toposolid, CeilingAndFloor)
 public:
  using SlabOfCategory::SlabOfCategory;
};

// The same, made from a face.
class FaceToposolid : public SlabOfCategory<-2001079> {
  RUNTIME_CLASS(FaceToposolid, CeilingAndFloor)
 public:
  using SlabOfCategory::SlabOfCategory;
  double getOriginalFaceHeight() const { return getTopElevation(); }
};
