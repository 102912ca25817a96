#pragma once
#include "Drumvel/HostObj.h"
#include "Lumora/GCurve.h"

// The bars in a wall of the oldest documents.
struct CurtainWallGrid {
  RUNTIME_RECORD(CurtainWallGrid, NoBase)
 public:
  Arr<ElementId> mullionIds;
};

// An upright wall on its reference elevation, as wide as its layers, round a line or arc.
class VWall : public HostObj {
  RUNTIME_CLASS(VWall, HostObj)
 public:
  VWall() = default;
  VWall(const ControlledDocAccess& access, ElementId levelId, const GCurve& curve, double height, double width);

  const GCurve* getCurve() const { return m_curve.get(); }  // at height 0
  // What stands on the wall goes along, unless the wall only gets longer or shorter.
  void setCurve(const GCurve& curve);
  double getHeight() const { return m_height; }
  void setHeight(double height) { setField(m_height, height, AtomKind::redoGeometry); }
  ElementId getCategoryId() const override { return ElementId(-2000011); }
  virtual double getLength_() const { return m_curve ? m_curve->approxLength() : 0; }

  // These are kept, and do not shape it.
  void setWallTypeId(ElementId id) { setField(m_typeId, id, AtomKind::type); }
  bool isFlipped_() const { return m_flipped; }
  void setFlipped(bool flipped) { changeField(m_flipped, flipped); }
  const CurtainWallGrid& getCurtainWallGrid() const { return m_grid; }
  void setCurtainWallGrid_Old_(CurtainWallGrid grid);

 protected:
  ElementId getTypeId_() const override { return m_typeId; }
  Err buildBody(Geometry& body) const override;
  Arr<Atom> getShapeAtoms() const override { return {Atom(AtomKind::curve, getId())}; }
  Err transformInPlan(const Trf& trf, const MovePickPredicate&) override;

 private:
  Owner<GCurve> m_curve;
  double m_height = 0;
  ElementId m_typeId;
  bool m_flipped = false;
  CurtainWallGrid m_grid;
};
