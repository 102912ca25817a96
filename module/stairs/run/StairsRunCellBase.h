#pragma once
#include "TolvaneDB/Cell.h"
#include "frame/StairsEnumerations.h"

class CurveLoop;
class DBView;
class Dimension;
class GCurve;
class GLine;
class GeomGenerator;
class Pick;
class StairsRun;
struct TempDimData;

// The shape of a run. A run has exactly one such cell, of whatever kind, and finds it under this class. The cell knows
// its run only through the element that it is attached to.
class StairsRunCellBase : public Cell {
  RUNTIME_CLASS(StairsRunCellBase, Cell)
 public:
  using EndType = StairsComponentLogicJoinEndType::Enum;

  static ARuntimeClass* getUniqueCellClassStatic() { return s_GetARunTimeClass(); }
  ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
  virtual InternalRunType::Enum getRunType() const { return InternalRunType::Invalid; }
  // Null while the cell is not attached to a run.
  const StairsRun* getStairsRun() const;
  StairsRun* getStairsRunFW();

  // With an array: only appends the atoms that the layout depends on. Without one: rebuilds the run's layout.
  virtual Err generateLayoutOrGetParents(Arr<Atom>* parents);

  // The sketch of a sketched or winder run. The others have none, and refuse one.
  virtual ElementId getSketchId() const { return invalidElementId; }
  virtual bool setSketchId(ElementId) { return false; }
  // Slope and height that the user gave the support along a line of the sketch; 11 without any.
  virtual Err getStringerCurveOverride(ElementId /*line*/, int* /*slopeType*/, double* /*height*/) const {
    return ErrCode::missing;
  }
  // Tells a winder how wide its narrowest tread is on the walk line.
  virtual void updateMinWidthOnWalkLine() {}

  // The cell's own dimensions in a view, and what temporary dimensions may measure from.
  virtual Err createSelfDims(ADocument* document, const Pick& pick, ElementId elementId, int viewType,
                             const DBView* view, OwnerArr<Dimension>* dimensions, Arr<ElementId>* ids) const;
  virtual Err getRefsToDimensionFrom(bool flag, const Pick& pick, Arr<TempDimData>& references) const;
  // The id of the curve that a run-width dimension attaches to, the two ends that it measures between, and its line.
  Err getDataForRunWidthDimCreation(int* pGeomTag, int* subTags, Owner<GLine>* line) const;
  virtual Err getDataForRunWidthDimCreation_(int& curveId, int* endIndexes, Owner<GLine>* line) const;

  // Side 0 left, 1 right. Success without a loop: no support path on that side.
  virtual Err generateRunSupportPathCurveLoopOneSide(int side, Owner<CurveLoop>& loop) const;
  virtual Err generateRunSupportPathCurveLoops(Owner<CurveLoop>& left, Owner<CurveLoop>& right) const;
  // The path of intermediate support `index` of `count`; the generator names its curves.
  virtual Err generateMiddleSupportPathLoop(GeomGenerator& generator, int count, int index,
                                            Owner<CurveLoop>& loop) const;

  // The curves of the walking path in walking order; the cell keeps owning them.
  virtual Arr<const GCurve*> getStairsPath() const;
  // Lets the run climb the other way.
  virtual void flip();
  // At one end of the run: a curve of the walking path, and copies of the boundary curves.
  virtual void getCurvesForAutomaticLanding(EndType end, Owner<GCurve>& path, Owner<GCurve>& left,
                                            Owner<GCurve>& right) const;

 protected:
  // Names the curve as the next one of the path of that intermediate support, and appends it.
  static Err appendMiddleSupportCurve(GeomGenerator& generator, int index, Owner<GCurve> curve, CurveLoop& path,
                                      int firstNumber = 0);
};
