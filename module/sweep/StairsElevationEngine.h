#pragma once
#include "Orbisk/Face.h"
#include "sweep/StairsElevationData.h"

class StairsSweepPath;
class StairsSweepSegment;

// Where one flat curve crosses riser lines. Tread -1 is off the stairs.
struct StairsSegmentProfile {
  struct Crossing {
    double param, height;
    int riser;
  };
  std::vector<Crossing> crossings;  // in walking order
  int startTread = -1, endTread = -1;
};

// Gives the segments of a flat path the heights of the treads under them. A path may start over several treads that
// lie above each other: the start from which it crosses most risers counts.
class StairsElevationEngine {
 public:
  // Keeps the data, which it does not own, but not the path.
  StairsElevationEngine(const StairsSweepPath& path, const StairsElevationData* data);

  // A segment beside the stairs is marked as having no heights.
  void computeSegmentHeights(StairsSweepSegment& segment, int index);
  // Some segment passes treads of such different depths that one slope does not fit them.
  bool isSplitNeeded() const { return m_splitNeeded; }

 private:
  struct Step;
  bool holds(int tread, const XYZ& point, const XYZ& direction) const;
  std::vector<Step> findMeetings(int tread, const GCurve& curve, double from) const;
  std::optional<Step> findExit(int tread, const GCurve& curve, double from) const;
  std::optional<Step> findEntry(const GCurve& curve, double from) const;
  StairsSegmentProfile computeSegmentProfile(const GCurve& curve, int tread) const;
  std::vector<StairsSegmentProfile> walk(const StairsSweepPath& path, int tread) const;

  const StairsElevationData* m_data;
  std::vector<TreadOutline> m_treads;  // at height 0, counter-clockwise
  OwnerArr<Face> m_faces;
  std::vector<StairsSegmentProfile> m_profiles;  // of the best start
  bool m_splitNeeded = false;
};

// Whether the gaps between the crossings of a curve, and from them to its ends, differ so much that it should be split.
bool isSplitNeededForCrossings(const std::vector<double>& params, const Interval& range);
