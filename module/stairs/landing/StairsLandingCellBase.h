#pragma once
#include "Orbisk/CurveLoop.h"
#include "TolvaneDB/Cell.h"

class StairsLanding;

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

 private:
  Owner<CurveLoop> m_oLandingPath;
};
