#pragma once
#include "TolvaneDB/Cell.h"

class CurveElem;
class GCurve;
class Sketch;

// What the user of a sketch, such as a run, keeps with a curve. It is the cell of a curve element of which there is one
// at most, so that the element asks it for steps, parents and parameters.
class UserElemCurveData : public Cell {
  RUNTIME_CLASS(UserElemCurveData, Cell)
 public:
  ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }

  virtual bool isAuxDataValidForUser(const Element* /*user*/, const Sketch*) const { return false; }
  // For a copy of the curve.
  virtual Owner<UserElemCurveData> copy() const;
  // Before the user moves the curve.
  virtual void preMoveNotify(CurveElem&, const GCurve& /*oldCurve*/, Element* /*user*/) {}
  // The category of the curve element; invalid without one.
  virtual ElementId getDefaultCategoryId(const CurveElem&) const { return invalidElementId; }
};
