#pragma once
#include <algorithm>

#include "Tarvek/ElementId.h"
#include "stairs/landing/LandingCurveOrder.h"
#include "stairs/landing/LandingOffsets.h"
#include "stairs/landing/LandingRunData.h"
#include "stairs/landing/RunEndInfo.h"

class StairsLanding;
class StairsRun;
struct DrivingRuns;

// The input of an automatic landing's curves: the two runs that it joins, the offsets of its edges and, for a landing
// around three sides, its two middle lines. Lives for one computation.
class LandingCurvesCreationParams {
 public:
  using EndType = StairsComponentLogicJoinEndType::Enum;

  static std::optional<DrivingRuns> calculateDrivingRuns(const StairsLanding& landing);  // of its first two joins

  // -- From the elements (AutomaticLandingLayout.cpp); none when a run gives no data, or the landing is not automatic
  // Of a landing that tries other middle lines and offsets.
  static Owner<LandingCurvesCreationParams> create(const StairsLanding& landing, const GLine* innerMiddleLine,
                                                   const GLine* outerMiddleLine, const LandingOffsets& offsets);
  // Of a landing one of whose runs is thought moved.
  static Owner<LandingCurvesCreationParams> create(const StairsLanding& landing, ElementId runId, const Trf& trf);
  // Of a landing one of whose runs is being drawn along a path that starts at the landing. That one counts as the
  // current run: towards its lower run the landing is walked backwards.
  static Owner<LandingCurvesCreationParams> create(const StairsLanding& landing, const StairsRun* previousRun,
                                                   EndType previousJoinType, const GCurve* currentPathCurve,
                                                   double currentWidth, EndType currentJoinType);
  // Of a landing that does not exist yet.
  static Owner<LandingCurvesCreationParams> create(const StairsRun* previousRun, EndType previousJoinType,
                                                   const StairsRun* currentRun, EndType currentJoinType);
  static Owner<LandingCurvesCreationParams> create(const StairsRun* previousRun, EndType previousJoinType,
                                                   const GCurve* currentPathCurve, double currentWidth,
                                                   EndType currentJoinType);

  const LandingOffsets& getOffsets() const { return m_offsets; }
  void setOffsets(const LandingOffsets& offsets);

  // Null when the landing has none.
  const GLine* getUShapeInnerMiddleLine() const { return m_oUShapeInnerMiddleLine.get(); }
  const GLine* getUShapeOuterMiddleLine() const { return m_oUShapeOuterMiddleLine.get(); }
  void acquireUShapeInnerMiddleLine(GLine* line) { m_oUShapeInnerMiddleLine.acquire(line); }
  void acquireUShapeOuterMiddleLine(GLine* line) { m_oUShapeOuterMiddleLine.acquire(line); }

  // Boundary curves of a mirrored landing are numbered from the other side.
  bool isLandingMirrored() const { return m_isLandingMirrored; }
  void setIsLandingMirrored(bool mirrored) { m_isLandingMirrored = mirrored; }

  // Where the runs are to be thought. Set these before the runs.
  const Trf& getPreviousRunTrf() const { return m_previousRunTrf; }
  void setPreviousRunTrf(const Trf& trf) { m_previousRunTrf = trf; }
  const Trf& getCurrentRunTrf() const { return m_currentRunTrf; }
  void setCurrentRunTrf(const Trf& trf) { m_currentRunTrf = trf; }

  // False, and unchanged, when a run gives no data.
  bool initializeLandingRunData(RunAtLanding previousRun, EndType previousJoinType, RunAtLanding currentRun,
                                EndType currentJoinType);
  // The current run is still being drawn: its path starts at the landing.
  bool initializeLandingRunData(RunAtLanding previousRun, EndType previousJoinType, const GCurve& currentPathCurve,
                                double currentWidth, EndType currentJoinType);
  const LandingRunData& getPreviousRunData() const { return m_previousRunData; }
  const LandingRunData& getCurrentRunData() const { return m_currentRunData; }
  EndType getPreviousRunJoinType() const { return m_previousRunData.joinType; }
  EndType getCurrentRunJoinType() const { return m_currentRunData.joinType; }

  double getDefaultLandingTreadWidth() const { return std::min(m_previousRunData.width, m_currentRunData.width); }
  // Previous left and right, current left and right; empty when a run has none.
  OwnerArr<GCurve> getOffsetBoundaryCurves() const;

  // Of a landing with so many curves on its sides; none when a run has no end.
  std::optional<LandingCurveOrder> getCurveOrder(int numLeftCurves, int numRightCurves) const;

  // An offset must not move the walking line: the landing path is then computed again without the offsets at the runs.
  bool needRecalculatingLandingPath() const;
  LandingCurvesCreationParams createCreationParamsForRecalculatingLandingPath() const;

  std::optional<RunEndInfo> prepareRunEndInfo() const;
  // None unless both runs are curved, equally wide and lie on one circle.
  std::optional<ArcRunEndInfo> prepareArcRunEndInfo() const;

 private:
  bool takeRuns(std::optional<LandingRunData> previous, std::optional<LandingRunData> current);

  LandingOffsets m_offsets;
  CopyingOwner<GLine> m_oUShapeInnerMiddleLine, m_oUShapeOuterMiddleLine;
  bool m_isLandingMirrored = false;
  Trf m_previousRunTrf, m_currentRunTrf;
  LandingRunData m_previousRunData, m_currentRunData;
};
