#pragma once
#include "stairs/run/StairsCommonRunCell.h"

class Face;

// The cell of a straight run. Its base path is one line, the centre line of the run, a whole number of treads long.
class StairsStraightRunCell : public StairsCommonRunCell {
  RUNTIME_CLASS(StairsStraightRunCell, StairsCommonRunCell)
 public:
  InternalRunType::Enum getRunType() const override { return InternalRunType::Straight; }
  const GLine* getBaseLine() const;      // null after a debug warning
  Owner<GLine> getLocationLine() const;  // the same

  Err generateLayoutOrGetParents(Arr<Atom>* parents) override;
  Err generateRunSupportPathCurveLoopOneSide(int side, Owner<CurveLoop>& loop) const override;
  Err generateMiddleSupportPathLoop(GeomGenerator& generator, int count, int index,
                                    Owner<CurveLoop>& loop) const override;
  // With `keepEnd` the start moves.
  Err adjustBasePathForElevationChanged(bool keepEnd) override;
  std::optional<Trf> fitBasePathToTreads(OwnerArr<GCurve> path, int movingEnd, int numTreads,
                                         double treadDepth) override;

  Err createSelfDims(ADocument* document, const Pick& pick, ElementId viewId, int viewType, const DBView* view,
                     OwnerArr<Dimension>* dimensions, Arr<ElementId>* ids) const override;
  Err getRefsToDimensionFrom(bool flag, const Pick& pick, Arr<TempDimData>& references) const override;
  void getPicks4KnownShapeHandleCtrls(crs::Set<Pick>& picks) const override;
  bool getShapeHandleControlDataImpl(const ADocument* document, const DBView* view, const Pick& pick,
                                     ShapeHandleControlData* data) const override;
  Err genericTrfImpl(const Pick* pick, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms) override;

 private:
  // The end is 0 at the start of the run. A refused drag changes nothing.
  Err dragSide(const Face& side, const Trf& trf);
  Err dragEnd(int end, const Trf& trf);
  Err dragOuterFace(int end, const Trf& trf);
};
