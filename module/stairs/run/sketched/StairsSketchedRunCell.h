#pragma once
#include "layout/RunBoundaryInfo.h"
#include "stairs/run/StairsRunCellBase.h"

// The cell of a run whose boundaries, risers and walking path the user draws in a sketch.
class StairsSketchedRunCell : public StairsRunCellBase {
  RUNTIME_CLASS(StairsSketchedRunCell, StairsRunCellBase)
 public:
  InternalRunType::Enum getRunType() const override { return InternalRunType::Sketched; }
  void getAllAtoms(Arr<Atom>& atoms) const override;
  ElementId getSketchId() const override { return m_sketchId; }
  bool setSketchId(ElementId id) override { return changeField(m_sketchId, id), true; }
  // Whether the run climbs against the direction in which its boundaries were drawn.
  bool getFlipped() const { return m_flipped; }
  void setFlipped(bool flipped);
  void flip() override { setFlipped(!m_flipped); }

  // The walking path from the bottom to the top, as the last layout found it.
  const OwnerArr<GCurve>& getPathSegments() const { return m_oPathSegments; }
  OwnerArr<GCurve>& getPathSegmentsFW();
  void getStairsPathCurveIds(Arr<ElementId>* ids) const;  // appends its lines in the sketch
  Arr<const GCurve*> getStairsPath() const override;

  const Arr<StringerCurveOverrides>& getStringerCurveOverrides() const { return m_stringerCurveOverrides; }
  Err getStringerCurveOverride(ElementId line, int* slopeType, double* height) const override;
  void setStringerCurveOverride(ElementId line, int slopeType, double height);

  Err generateLayoutOrGetParents(Arr<Atom>* parents) override;
  Err generateRunSupportPathCurveLoopOneSide(int side, Owner<CurveLoop>& loop) const override;
  Err generateMiddleSupportPathLoop(GeomGenerator& generator, int count, int index,
                                    Owner<CurveLoop>& loop) const override;
  void getCurvesForAutomaticLanding(EndType end, Owner<GCurve>& path, Owner<GCurve>& left,
                                    Owner<GCurve>& right) const override;
  void addDeletionParents(const DeletionParentsArgs&, ElementIdSet*, DependencySets*,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs*, const ElementIdPredicate& isDeleted, ADocument*) override;

 private:
  void findPathSegments(const StairsRun& run);

  ElementId m_sketchId;
  bool m_flipped = false;
  Arr<StringerCurveOverrides> m_stringerCurveOverrides;  // at most one for each boundary line
  OwnerArr<GCurve> m_oPathSegments;
};
