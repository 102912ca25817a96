#pragma once
#include "railing/path/RailingSweepSegment.h"
#include "sweep/PathPasses.h"

class BaseRailingSym;
class Face;

// The path of a railing from version 9 on its host. The symbol stores its segments; each rail works on a copy, in the
// order in which the operations stand. Every segment that is appended has pieces. A path that was loaded has no sweep
// information: it can only be read, or copied for a symbol.
class RailingSweepPath : public AObject {
  RUNTIME_CLASS(RailingSweepPath, AObject)
 public:
  static constexpr Err emptyPath = 93;

  RailingSweepPath() = default;  // for loading
  explicit RailingSweepPath(Owner<StairsSweepInfo> sweepInfo);
  Owner<RailingSweepPath> copy() const;
  static Owner<RailingSweepPath> createAsCopyForBaseRailing(const BaseRailingSym* baseRailingSym,
                                                            const RailingSweepPath& path);
  static Owner<RailingSweepPath> createAsCopyForContinuousRail(const BaseRailingSym* baseRailingSym,
                                                               const RailingSweepPath& path, bool closed);
  // None when a segment cannot be offset; a failed trim shows in `err` alone.
  static Owner<RailingSweepPath> createViaOffsetAndTrimToNeighbors(const RailingSweepPath* railingSweepPath,
                                                                   double offset, Err* err);

  const StairsSweepInfo* getSweepInfo() const { return m_sweepInfo.get(); }
  StairsSweepInfo* getSweepInfo() { return m_sweepInfo.get(); }
  const OwnerArr<RailingSweepSegment>& getSegments() const { return m_segments; }
  int getSegmentCount() const { return m_segments.count(); }
  const RailingSweepSegment* getSegment(int index) const;  // null when out of range
  RailingSweepSegment* getSegment(int index);
  double getLength() const;  // in space
  bool isOpenPath() const;   // in plan

  // -- Building
  void appendSweepSegment(Owner<RailingSweepSegment> segment);
  // Appends the flat curve on the highest faces, split where it meets their flat outlines.
  Err projectCurveOnHostFaces(const OwnerArr<CurveLoop>& loops, const Arr<const Face*>* faces, const GCurve* curve);
  const Face* findBestFace(const Arr<const Face*>* faces, const GCurve* curve) const;
  // Segments that met no face bridge those that did. False when none did: all then stay at the height of the sketch.
  bool fillMissingProjections();
  bool interpolateProjections(int before, int after);

  // -- Heights
  void applyFlatSlopeOption();
  void applyHeightCorrections();
  void applySlopedSlopeOption();
  void elevate(double height);

  // -- Plan shape
  Err offsetSegments(double distance);  // to the right, and trims
  Err trimSegmentsToNeighbors(bool extendInPlace);
  void removeShortSegments();

  // -- Jumps in height; then all is lifted
  void connectSegments(double height);
  void insertConnectionSegments();

  // -- Geometry. One loop a segment is appended; its curves are numbered from 1 under the segment's index or tag.
  void collectProjectedCurveLoops(OwnerArr<CurveLoop>* loops, bool useSegmentIndexIds) const;
  Err makeSweep();

 private:
  Owner<RailingSweepPath> copyWith(Owner<StairsSweepInfo> sweepInfo) const;
  PathJoints<RailingSweepSegment> joints();
  void applySlopeOption(std::vector<NewSegmentHeights> (*compute)(const std::vector<SegmentSlope>&));

  OwnerArr<RailingSweepSegment> m_segments;
  Owner<StairsSweepInfo> m_sweepInfo;
};
