#pragma once
#include <array>

#include "layout/StairsTreadInfo.h"

// Consecutive treads that share one pitch. Feet and radians.
class StairsRunInfo {
  RUNTIME_RECORD(StairsRunInfo, NoBase)
 public:
  StairsRunInfo() = default;
  // `riser` is the index of the tread's start riser, here and below.
  StairsRunInfo(const StairsTreadInfo& tread, int riser);

  // With `deviation` it only measures how far a spiral run would leave its heights, and the run stays as it is.
  Err addTreadInfo(const StairsTreadInfo& tread, int riser, double riserHeight, int stairsVersion,
                   double* deviation = nullptr);
  // Whether the tread continues the run; the run stays as it is.
  bool tryAddTreadInfo(const StairsTreadInfo* tread, int riser, double treadDepth, double riserHeight,
                       int stairsVersion, double tolerance) const;

  Envelope m_bndBox;   // spiral: (radius, angle) around the origin
  XYZ m_origin;        // z: the lowest tread
  double m_slope = 0;  // rise per foot; spiral: per radian
  double m_cutElev = 0;
  XYZ m_norm, m_runDirProj, m_riserDir;
  double m_zeroHeight = 0;                            // spiral: height at angle 0
  std::array<XYZ, 2> m_startLineEnds, m_endLineEnds;  // of the tread that the run was made from
  StairsRunInfoType m_runType = StairsRunInfoType::Straight;
  int m_firstRiser = 0, m_lastRiser = 0;
  bool m_flipped = false;  // spiral: turns clockwise

 private:
  using LineEnds = std::array<XYZ, 2>;
  struct Spiral;

  void growStraightBox(const StairsTreadInfo& tread);
  void alignStraight(const LineEnds& start, const LineEnds& end, double lowest, double riserHeight);
  std::optional<Spiral> joinSpiral(const StairsTreadInfo& tread, int riser, double riserHeight) const;
  bool continuesSpiral(const StairsTreadInfo& tread, int riser, double treadDepth, double riserHeight,
                       int stairsVersion) const;
  bool continuesStraight(const StairsTreadInfo& tread, double riserHeight, int stairsVersion, double tolerance) const;
};

// Makes the run flat at a height.
void setRunInfoElevationAndType(StairsRunInfo& run, double height);

// Where a radius meets the carrier of a riser line, in plan; the point stays when they are parallel. Fails when the
// radius crosses the line itself.
Err intersectRadialLineWithRiser(const XYZ& centre, double angle, const GLine& line, XYZ& point);

namespace StairsRailingGRepConstructionUtils {
// The steepest rise per foot along the middle of a spiral run; -1 without one, and for stairs up to version 6.
double getMaxEnvelopeRatio(const OwnerArr<StairsRunInfo>& runs, int stairsVersion);
}  // namespace StairsRailingGRepConstructionUtils
