#pragma once
#include "sweep/HeightLine.h"
#include "sweep/TreadWalk.h"

class StairsSweepPath;
class StairsSweepSegment;

// Gives the segments of a flat path the heights of the treads or the ramp under them. A path may start over several
// treads that lie above each other: the start from which it crosses most risers counts.
class StairsElevationEngine {
 public:
  // Keeps the data, which it does not own, and a copy of the flat curves.
  StairsElevationEngine(const StairsSweepPath& path, const StairsElevationData* data);

  // A segment beside the stairs is marked as having no heights.
  void computeSegmentHeights(StairsSweepSegment& segment, int index);
  // Some segment passes treads of such different depths that one slope does not fit them.
  bool isSplitNeeded() const { return m_splitNeeded; }
  // Of the segment with that flat curve: sloped from its first crossing to its last, level before and behind. Empty
  // beside the stairs.
  HeightLine computeHeightLine(const GCurve& flatCurve, int index) const;
  // Of the last tread under the point that lies within the bounds.
  std::optional<SurfaceHeight> getHeightAtPoint(const XYZ& point, const Interval& bounds) const;

  const std::vector<StairsPathProfile>& getCandidates() const { return m_candidates; }
  int getBestCandidate() const { return m_bestCandidate; }

 private:
  using Crossing = StairsSegmentProfile::Crossing;
  const StairsSegmentProfile* getProfile(int index) const;
  SurfaceHeight getHeightOnTread(int tread, const XYZ& point) const;
  std::optional<Crossing> findCrossingBeyond(int index, int end) const;
  std::optional<std::array<double, 2>> computeHeightsOnSteps(int index) const;
  std::optional<std::array<double, 2>> computeEndHeights(int index) const;

  const StairsElevationData* m_data;
  OwnerArr<GCurve> m_path;
  TreadWalk m_walk;
  std::vector<StairsPathProfile> m_candidates;
  int m_bestCandidate = -1;
  bool m_splitNeeded = false;
};
