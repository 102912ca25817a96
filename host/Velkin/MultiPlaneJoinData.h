#pragma once
#include "Velkin/CurveElem.h"

class AfterExecutionCallback;

// Two ends that are joined.
struct CDJoin {
  EndInfo first, second;
};

// The cell of a curve element whose partners lie in other planes. When its curve changes they are not dragged along:
// the cell is asked for a callback that makes the ends meet again.
class MultiPlaneJoinData : public Cell {
  RUNTIME_CLASS(MultiPlaneJoinData, Cell)
 public:
  ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }

  virtual Owner<AfterExecutionCallback> makeJoinsCallback(const Arr<CDJoin>& joins) const = 0;
  virtual ElementId getJoinsPath3dId() const = 0;

  // Posts the callback when joined ends of the own curve lie apart.
  void postJoinsThatCameApart() const;
  static bool areTwoEndsIntersect(const ADocument& document, const EndInfo& first, const EndInfo& second);
  static void postInvalidJoinsError(ADocument* document, const Arr<CDJoin>& joins);
};
