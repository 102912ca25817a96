#pragma once
#include "sweep/PathPasses.h"
#include "sweep/ProfileSweep.h"

// Flat curves with heights on their way to a swept solid. The operations are the steps of a pipeline, in the order in
// which they stand; callers leave out what they do not need. The path owns the sweep information that it asks.
class StairsSweepPath {
 public:
  explicit StairsSweepPath(Owner<StairsSweepInfo> info = nullptr, const XYZ* normal = nullptr);
  Owner<StairsSweepPath> clone() const;

  StairsSweepInfo& getSweepInfo() { return *m_info; }
  const XYZ& getNormal() const { return m_normal; }
  OwnerArr<StairsSweepSegment>& getSegments() { return m_segments; }
  const OwnerArr<StairsSweepSegment>& getSegments() const { return m_segments; }
  int getLoopCount() const { return m_loopCount; }  // of the last sweep
  // A curve should have been split to follow the heights under it.
  bool getHeightFlag() const { return m_heightFlag; }

  // -- Building; without a normal the path's own
  StairsSweepSegment& appendSegmentWithHeights(const GCurve& curve, const std::array<double, 2>& heights,
                                               const XYZ* normal = nullptr);
  void appendSegment(const GCurve& flatCurve, const XYZ* normal = nullptr);
  void appendCurveLoop(const CurveLoop& loop, const XYZ* normal = nullptr);

  // -- Heights. The information reads the base offset, if it is to use it, and leaves its own there.
  void initSegmentHeights(const StairsElevationData* source, double* baseOffset = nullptr, bool useBaseOffset = false);
  void applyFlatSlopeOption();
  void applyHeightShifts();
  void applySlopedSlopeOption();

  // -- Plan shape
  Err offsetSegments(double distance);
  // Without `extendInPlace` consumed segments are removed first.
  Err trimSegments(bool extendInPlace);

  // -- Jumps in height. On component stairs arcs that overshoot their neighbours are levelled first.
  void insertSmoothingSegments(bool levelOvershootingArcs);
  void insertConnectionSegments();
  void offsetHeights(double offset);

  // -- Geometry (StairsSweepPath.cpp, ProfilePlacement.cpp)
  Err connectSegments();  // merges segments that continue each other
  void boundSegments();   // removes consumed ones
  Err boundAndTrimSegments();
  SweepLoops collectSweepCurveLoops(bool useCurveIds);
  // All four, and the sweep into the target of the information (`mayFallApart` as in ProfileSweepContext).
  Err makeSweepGeometry(bool mayFallApart = false);

  // The profile at the start of a loop, across its path and clockwise about its direction. The tangents are those of
  // the curve before the loop.
  static Owner<CurveLoop> getTransformedProfile(const ProfileSweepContext& context, const CurveLoop* profile,
                                                const CurveLoop& loop, const PreviousTangents* previous = nullptr);
  // On a helix a profile that is not round stands upright, at angle 0.
  static Owner<CurveLoop> getTransformedProfileV8X(const ProfileSweepContext& context, const CurveLoop* profile,
                                                   const CurveLoop& loop, const PreviousTangents* previous = nullptr);

 private:
  PathJoints<StairsSweepSegment> joints();
  void fillUnsetHeights();
  void applySlopeOption(std::vector<NewSegmentHeights> (*compute)(const std::vector<SegmentSlope>&));
  bool jumpsInHeight(const StairsSweepSegment& a, const StairsSweepSegment* b) const;
  bool needsSmoothing(std::size_t joint);
  void levelArcsBetweenJumps();
  void closeHairsInHeight();

  OwnerArr<StairsSweepSegment> m_segments;
  Owner<StairsSweepInfo> m_info;
  XYZ m_normal;
  int m_loopCount = 0;
  bool m_heightFlag = false;
};
