#pragma once
#include "layout/RunBoundaryInfo.h"
#include "stairs/landing/StairsLandingCellBase.h"

class CurveElem;

// A landing that the user draws: one closed boundary and, when he likes, a walking path across it.
class StairsSketchedLandingCell : public StairsLandingCellBase {
  RUNTIME_CLASS(StairsSketchedLandingCell, StairsLandingCellBase)
 public:
  ElementId getSketchId() const { return m_sketchId; }
  void setSketchId(ElementId id) { changeField(m_sketchId, id); }

  void getAllAtoms(Arr<Atom>& atoms) const override;
  Owner<CurveLoop> getLandingBoundaries() const override;
  // From the run below to the run above; none when none is drawn.
  Owner<CurveLoop> getLandingSkechedPath() const;
  bool hasSketchedLandingPath() const;

  // -- Supports along the lines of the sketch, by curve element: 11 when the user has set nothing
  const Arr<StringerCurveOverrides>& getStringerCurveOverrides() const { return m_stringerCurveOverrides; }
  Err getStringerCurveOverride(ElementId curveElemId, int* slopeType, double* height) const;
  void setStringerCurveOverride(ElementId curveElemId, int slopeType, double height);
  void removeStringerCurveOverride(ElementId curveElemId);
  Err getLandingPathCrvOverride(int curveId, int* slopeType, double* height) const override;

 private:
  // The curve elements of the boundary, or of the path, in sketch order.
  struct SketchedLine {
    const CurveElem* element;
    int tag;
  };
  Arr<SketchedLine> getSketchCurves(bool path) const;
  Err getLoops(bool path, OwnerArr<CurveLoop>& loops) const;

  ElementId m_sketchId;
  Arr<StringerCurveOverrides> m_stringerCurveOverrides;
};
