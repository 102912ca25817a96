#pragma once
#include <array>

#include "curves/CurveLoopPair.h"
#include "frame/StairsEnumerations.h"
#include "stairs/drawing/geometry/StairsCompGeomInfo.h"

class Face;
class StairsRun;

// The view of a run. Side 0 is the left one, looking upwards. Boundaries and quarter lines reach from the first to the
// last nosing; a pair whose source is missing is empty.
class RunGeomInfo : public RunAndLandingGeomInfo {
 public:
  using EndType = StairsComponentLogicJoinEndType::Enum;

  explicit RunGeomInfo(const StairsRun& run);
  ~RunGeomInfo() override;
  static Owner<RunGeomInfo> create(const StairsRun& run) { return makeOwner<RunGeomInfo>(run); }
  const StairsRun& getRun() const { return m_run; }

  // -- Lines along the run
  const CurveLoopPair& getRunPath() const { return m_path; }
  const CurveLoopPair& getBoundary(int side) const { return m_sides[side != 0].boundary; }
  const CurveLoopPair& getLeftBoundary() const { return getBoundary(0); }
  const CurveLoopPair& getRightBoundary() const { return getBoundary(1); }
  const CurveLoopPair& getLeftQuarter() const { return m_sides[0].quarter; }
  const CurveLoopPair& getRightQuarter() const { return m_sides[1].quarter; }
  // Around the closed supports of the side.
  const CurveLoopPair& getOuterBoundary(int side) const;
  const CurveLoopPair& getLeftOuterBoundary() const { return getOuterBoundary(0); }
  const CurveLoopPair& getRightOuterBoundary() const { return getOuterBoundary(1); }
  const CurveLoop* getLeftSupportExterior2D() const;
  const CurveLoop* getRightSupportExterior2D() const;
  bool hasValidBoundaries() const;

  // -- Lines across it, from the bottom up; an entry may be null
  Arr<const CurveLoop*> getOrderedRiserCurves() const;
  Arr<const CurveLoop*> getOrderedNosingCurves() const { return borrowViews(m_nosings); }
  // Not where the tread goes on flush in a landing of the same make.
  bool isStartNosingVisible() const { return isNosingVisible(false); }
  bool isEndNosingVisible() const { return isNosingVisible(true); }

  // -- Areas
  Arr<const Face*> getTreadTopFaces() const;
  Owner<CurveLoop> getOutlineLoops() const override;  // at its bottom
  const Face* getOutlineFace() const;                 // null when the outline encloses none

  double getActualRunWidth() const;
  double getBottomElevation() const;
  double getTopElevation() const;
  bool beginsWithRiser() const;
  bool endsWithRiser() const;

  // -- Neighbours
  Arr<ElementId> getLogicJoinedElemAtEnd(EndType end) const;
  // No other run comes before or after it, directly or over a landing.
  bool isFirstRun() const;
  bool isLastRun() const;
  // Those that are closed on top and not short. The lowest bit gives the side.
  Arr<const SupportGeomInfo*> getSupportGeomInfos(int side) const;
  const SupportGeomInfo* findSupportGeomInfo(ElementId id, int* side = nullptr) const;

 private:
  struct Side {
    CurveLoopPair boundary, quarter;
    Owner<CurveLoopPair> outer;  // none without supports
    OwnerArr<SupportGeomInfo> supports;
  };

  void copyNosings();
  CurveLoopPair copyBetweenNosings(const CurveLoop* plan, const CurveLoop* spatial) const;
  void viewSupports(int side);
  bool isNosingVisible(bool atEnd) const;
  bool hasNoRunBeyond(EndType end, EndType endOfOtherRun) const;

  const StairsRun& m_run;
  OwnerArr<CurveLoop> m_nosings;
  CurveLoopPair m_path;
  std::array<Side, 2> m_sides;
  mutable Owner<Face> m_outlineFace;
};
using IRunGeomInfo = RunGeomInfo;
