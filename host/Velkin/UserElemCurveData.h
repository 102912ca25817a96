#pragma once
#include "TolvaneDB/Cell.h"

class CurveElem;
class GCurve;
class Sketch;
class TrfInfo;
struct ResourceId;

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
  virtual bool allowRotate() const { return true; }
  // After the curve was transformed.
  virtual Err genericTrfUserDataImpl(CurveElem&, const TrfInfo&) { return ErrCode::ok; }
  // The controls that stand beside the curve while it is selected; they are not in the document yet.
  virtual void createUserDataControls(const CurveElem&, OwnerArr<Element>& /*controls*/) const {}
  // Of two curves that may lie on each other.
  virtual bool skipOverlapCheck(const UserElemCurveData* /*other*/) const { return false; }
  enum class AutojoinType { Never = 0, AtEnds = 1, AlsoInside = 2 };
  virtual AutojoinType autojoinType() const { return AutojoinType::AtEnds; }
  virtual ResourceId getErrorMessageName() const;  // what failures call the curve
  // The category of the curve element; invalid without one.
  virtual ElementId getDefaultCategoryId(const CurveElem&) const { return invalidElementId; }
};
