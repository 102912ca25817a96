#pragma once
#include "railing/path/RailingGeometryUtils.h"
#include "railing/path/RailingSweepSegmentProjectionData.h"
#include "sweep/TrimParams.h"

// One flat line or arc of a railing's sketch, and the pieces that it becomes on the host, in its own direction. The
// pieces need not touch. End 0 is the start. What reads the shape in space answers 0 for a segment without pieces.
class RailingSweepSegment : public AObject {
  RUNTIME_CLASS(RailingSweepSegment, AObject)
 public:
  using Piece = RailingSweepSegmentProjectionData;
  // How a new curve lies to the pieces that are there.
  enum ContinuityType { Continuity_Higher_Level = -1, Continuity_Present = 0, Continuity_Lower_Level = 1 };

  RailingSweepSegment() = default;  // for loading
  explicit RailingSweepSegment(const GCurve* flatCurve);
  Owner<RailingSweepSegment> copy() const;

  const GCurve* getFlatCurve() const { return m_oFlatCurve.get(); }
  CurveId getFlatCurveId() const { return m_oFlatCurve->getId(); }
  FlatCurveWithHeights getFlatCurveWithHeights() const { return {m_oFlatCurve.get()}; }  // joints are cut in plan
  const XYZ& getNormal() const { return zAxis; }
  // From under one point to under the other; an end without a point stays.
  Owner<GCurve> getBoundedFlatCurve(const XYZ* const cutPoints[2]) const;

  // -- Pieces
  const OwnerArr<Piece>& getPieces() const { return m_segmentProjectionData; }
  int getSegmentProjectionDataCount() const { return m_segmentProjectionData.count(); }
  bool isValidSegmentProjectionDataIndex(int index) const { return m_segmentProjectionData.isValidIndex(index); }
  const Piece* getSegmentProjectionData(int index) const;
  Piece* getSegmentProjectionData(int index);
  void acquireOneSegmentProjectionData(Owner<Piece> data, int index = -1);  // negative: appends
  void removeSegmentProjectionData(int index);
  void clearSegmentProjectionData() { m_segmentProjectionData.clear(); }
  void updateSegmentProjectionDataCurves(int index, Owner<GCurve> projected3dCurve, Owner<GCurve> boundedFlatCurve);
  void acquireProjectedCurveLoop(const CurveLoop* projectedCurveLoop);  // copies of its curves replace the pieces

  // -- The shape in space
  Owner<CurveLoop> getProjectedCurve() const;
  double getLength() const;
  XYZ getCurveEndPoint(int curveIndex, int end) const;  // of the first (0) or last (1) piece
  XYZ getEndPoint(int end) const { return getCurveEndPoint(end, end); }
  double getEndElevation(int end) const { return getEndPoint(end).z; }
  double getEndSlope(int end) const;
  bool isLevelAt(int end) const;                      // or but for a hair, as a drawn path across a narrow well
  static double getSlopeFactor(const GCurve* curve);  // the rise per foot of its chord in plan
  Outline computeProjectionData() const;              // the box round the projected pieces
  bool isFullyProjected() const;
  // Takes the point to the height at which the plane cuts the path, or its prolongation.
  bool getCutPointEvaluatedParams(const Plane* balusterPlane, XYZ& point, XYZ& direction) const;

  // -- The joint with the next one
  static bool areCurveLoopsConnected(const CurveLoop* thisLoop, const CurveLoop* nextLoop);
  static bool areCurveLoopsOnTheSameLevel(const CurveLoop* thisLoop, const CurveLoop* nextLoop);
  bool isCurveLoopConnectedTo(const RailingSweepSegment* next) const;
  bool isCurveLoopOnTheSameLevelAs(const RailingSweepSegment* next) const;
  bool isCurveLoopParallelTo(const RailingSweepSegment* next) const;

  // -- Plan shape. Raw parameters of the flat curve; the pieces are cut or go on along their slopes.
  Err offset(double distance);  // to the right
  Err setEndParam(int end, double param);
  Err boundSegment(double t0, double t1);

  // -- Heights
  void elevateSegmentProjectionData(int index, double height) { getSegmentProjectionData(index)->elevate(height); }
  void elevateAllSegmentProjectionData(double height);
  void rebuildProjectionData();  // pieces that were lifted differently meet again
  // Carries the slope at that end on into the neighbour there, until it meets that one's.
  bool tryTrimSegment(RailingSweepSegment* seg, int end, bool force) const;
  static bool makeSweepConnectionSegment(RailingSweepSegment* seg, RailingSweepSegment* nextSeg);
  // Levels the outermost piece from where it passes the height; false when it does not.
  bool levelEnd(int end, double height);

  // -- Projection
  ContinuityType checkDiscontinuity(const GCurve* curve) const;
  // Appends a stretch of the flat curve on a surface; one that lies too low, or on none, stays unprojected.
  void appendProjection(const GCurve& stretch, const Surface* surface, CurveId id);
  // Unprojected pieces bridge the projected ones beside them, or continue the only one.
  void fillProjectionGaps();
  bool fillProjectionGap(int before, int after);
  // One piece on the ramp between these heights replaces all.
  enum class Reprojection { Done, NoPlane, Failed };
  Reprojection projectBetweenHeights(double startHeight, double endHeight, CurveId id);
  // Holds both points and is level across; none when one lies over the other.
  static Owner<Plane> getProjectionPlane(const XYZ& first, const XYZ& second);

 private:
  std::size_t outerIndex(int end) const { return end ? m_segmentProjectionData.size() - 1 : 0; }
  const GCurve* getOuterCurve(int end) const;
  bool reboundProjectedCurves(int end);
  bool moveEndOntoPlane(int end, const Plane& plane);
  void dropSupersededSurfaces();

  Owner<GCurve> m_oFlatCurve;
  OwnerArr<Piece> m_segmentProjectionData;
};
