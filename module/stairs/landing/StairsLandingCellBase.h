#pragma once
#include "Orbisk/CurveLoop.h"
#include "TolvaneDB/Cell.h"

class DBView;
class Dimension;
class GeomRef;
class Pick;
class ShapeHandleControlData;
class SnapMoveFilter;
class StairsLanding;
struct SegInPlaneRef;

// The shape of a landing, which has exactly one such cell, of whatever kind, and finds it under this class.
class StairsLandingCellBase : public Cell {
  RUNTIME_CLASS(StairsLandingCellBase, Cell)
 public:
  ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
  StairsLanding* getStairsLanding() const;  // null while the cell is not attached to a landing

  // The walking line across the landing, from the run below to the run above.
  const CurveLoop* getLandingPath() const { return m_oLandingPath.get(); }
  Owner<CurveLoop>& getLandingPathFW();  // announces the change

  // The outline, counter-clockwise unless the landing is mirrored; a copy, none when there is no shape.
  virtual Owner<CurveLoop> getLandingBoundaries() const { return nullptr; }
  // Slope and height of the support along an edge of the landing, when the user has set them: 0, else 7 or 11.
  virtual Err getLandingPathCrvOverride(int /*tag*/, int* /*slopeType*/, double* /*height*/) const {
    return ErrCode::notApplicable;
  }

  // -- Handles and temporary dimensions, which only an automatic landing has; see stairs/editing
  virtual void getPicks4KnownShapeHandleCtrls(crs::Set<Pick>&) const {}
  virtual bool getShapeHandleControlDataImpl(const ADocument*, const DBView*, const Pick&,
                                             ShapeHandleControlData*) const {
    return false;
  }
  // A handle at a straight run moves along a direction, one at a curved run on a circle.
  virtual Err getActualMoveDir(const Pick*, XYZ& /*direction*/) const { return ErrCode::notApplicable; }
  virtual bool getConstrainingGeom(const Pick&, Owner<AObject>& /*geometry*/, XYZ* /*point*/) const { return false; }
  virtual void getSnapRefsAndFilter(const GeomRef&, const XYZ&, Arr<SegInPlaneRef>&, Owner<SnapMoveFilter>*) const {}
  virtual Err createSelfDims(ADocument*, const Pick&, ElementId /*viewId*/, int /*viewType*/, const DBView*,
                             OwnerArr<Dimension>*, Arr<ElementId>*) const {
    return ErrCode::failed;
  }

 private:
  Owner<CurveLoop> m_oLandingPath;
};
