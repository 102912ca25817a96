#pragma once
#include "TolvaneDB/Cell.h"

class CurveLoop;
class Face;
class StairsRunAndLanding;
class StairsSupport;

// What a support does differently by the shape of its host. A support has one such cell, and none has data.
class StairsSupportCell : public Cell {
  RUNTIME_CLASS(StairsSupportCell, Cell)
 public:
  static Owner<StairsSupportCell> createFor(const StairsRunAndLanding& host);  // none for an unknown shape
  ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
  const StairsSupport* getSupport() const;  // null, after a debug warning, for a loose cell

  // From the curve of the host up to the top of the support, in feet.
  virtual double getHeightShiftForSupportPathLoop() const { return 0; }
  // A section that stands upright on a helix is stretched by this.
  virtual double getProfileLoopScaleFactor() const { return 1; }
  virtual bool suppressJoinAtEnd(int /*end*/) const { return false; }
  // Of an end of the support's solid, where the next support goes straight on in plan.
  Err hideOverlapEdges(Face* endFace) const;
  // Follows the slope and height that the user gave the support along a line of the sketch.
  virtual Err applySupportPathCrvSlopedOverride(CurveLoop& /*path*/) const { return ErrCode::ok; }

 protected:
  virtual Err hideOverlapEdges_(Face& /*endFace*/) const { return ErrCode::ok; }
};

class StairsLandingSupportCell : public StairsSupportCell {
  RUNTIME_CLASS(StairsLandingSupportCell, StairsSupportCell)
 public:
  double getHeightShiftForSupportPathLoop() const override;
  Err applySupportPathCrvSlopedOverride(CurveLoop& path) const override;
};

class StairsStraightRunSupportCell : public StairsSupportCell {
  RUNTIME_CLASS(StairsStraightRunSupportCell, StairsSupportCell)
 public:
  double getHeightShiftForSupportPathLoop() const override;
  Err applySupportPathCrvSlopedOverride(CurveLoop& path) const override;
};

class StairsSpiralRunSupportCell : public StairsSupportCell {
  RUNTIME_CLASS(StairsSpiralRunSupportCell, StairsSupportCell)
 public:
  double getHeightShiftForSupportPathLoop() const override;
  double getProfileLoopScaleFactor() const override;
  Err applySupportPathCrvSlopedOverride(CurveLoop& path) const override;
};

class StairsSketchedRunSupportCell : public StairsSupportCell {
  RUNTIME_CLASS(StairsSketchedRunSupportCell, StairsSupportCell)
 public:
  double getHeightShiftForSupportPathLoop() const override;
  double getProfileLoopScaleFactor() const override;
  // Joined curves that are all "Sloped" climb evenly from the support before them to the one behind them.
  Err applySupportPathCrvSlopedOverride(CurveLoop& path) const override;
};
