#pragma once
#include "sweep/TrimParams.h"

class StairsSweepInfo;

// One piece of a sweep path: a flat line or arc, and the heights of the path over its ends, between which the height
// changes evenly with the parameter. Heights are measured along the normal; they go on beyond the ends. End 0 is the
// start. The segment decides nothing: what may happen at a joint is for the sweep information to say.
class StairsSweepSegment {
 public:
  // Keeps a copy of the curve. The normal is Z unless one is given.
  StairsSweepSegment(const GCurve& curve, double startHeight, double endHeight, const XYZ* normal = nullptr);
  // At the height of the curve.
  explicit StairsSweepSegment(const GCurve& flatCurve, const XYZ* normal = nullptr);
  StairsSweepSegment(const StairsSweepSegment& other);
  Owner<StairsSweepSegment> clone() const { return makeOwner<StairsSweepSegment>(*this); }

  const GCurve* getFlatCurve() const { return m_flatCurve.get(); }
  FlatCurveWithHeights getFlatCurveWithHeights() const { return {m_flatCurve.get(), m_heights}; }
  const XYZ& getNormal() const { return m_normal; }
  double getHeight(int end) const;
  const std::array<double, 2>& getHeights() const { return m_heights; }
  double getHeightAtParam(double param, bool normalised = false) const;
  double getSlope() const { return getFlatCurveWithHeights().slope(); }  // per foot in plan
  bool isAsSteepAs(const StairsSweepSegment& other) const {
    return getFlatCurveWithHeights().isAsSteepAs(other.getFlatCurveWithHeights());
  }
  double getSlopeAngle() const { return std::atan(getSlope()); }
  bool isLevel() const { return std::abs(m_heights[1] - m_heights[0]) <= almostZero; }
  // Sweeps as a helical piece, in a loop of its own.
  bool isSlopedCurve() const { return m_flatCurve->curveType() != CurveType::Line && !isLevel(); }
  // The point of the path in space and its unit direction; either may be null.
  void evaluate(double param, XYZ* point, XYZ* direction, bool normalised = false) const;
  // 0, or the first difference: 3 normal, 4 start height, 5 end height, 6 loop index, 7 heights unset, 8 tag.
  int compare(const StairsSweepSegment& other) const;

  // The place in its path when the sweep loops were last collected, else -1.
  int getLoopIndex() const { return m_loopIndex; }
  void setLoopIndex(int index) { m_loopIndex = index; }
  // Tells the segments apart that were made from one curve.
  std::uint32_t getSegmentTag() const { return m_segmentTag; }
  void setSegmentTag(std::uint32_t tag) { m_segmentTag = tag; }
  // The path is to take the heights from the neighbours.
  bool areHeightsUnset() const { return m_heightsUnset; }
  void setHeightsUnset(bool unset) { m_heightsUnset = unset; }

  void setHeight(int end, double height);
  void setHeights(double start, double end) { m_heights = {start, end}; }
  Err offset(double distance);  // to the right
  // Both shorten and lengthen, along the slope.
  Err boundSegment(double startParam, double endParam);
  Err setEndParam(int end, double param);

  // -- Joints; the other segment lies beyond that end
  JointTrim shouldTrim(int end, const StairsSweepSegment& other, const ProfileBounds& bounds, double tolerance) const;
  // Between two neighbours, either of which may be missing.
  SegmentTrim computeTrim(const StairsSweepSegment* previous, const StairsSweepSegment* next,
                          const ProfileBounds& bounds, double tolerance, bool option) const;
  bool isConsumedByNeighbours(const StairsSweepSegment* previous, const StairsSweepSegment* next,
                              const ProfileBounds& bounds, double tolerance, bool option) const {
    return computeTrim(previous, next, bounds, tolerance, option).degenerate;
  }
  // The other one goes on along the same carrier and slope.
  bool canExtendTo(int end, const StairsSweepSegment& other) const;
  Err extendTo(int end, const StairsSweepSegment& other);
  // For neighbours of a segment that goes: of two in line that cannot be cut to meet, the shorter one bridges the gap.
  void closeGap(StairsSweepSegment& next, const ProfileBounds& bounds);
  // Whether the segment is swept in one go with the previous one.
  bool continuesLoop(const StairsSweepInfo& info, const StairsSweepSegment* previous, const StairsSweepSegment* next,
                     const ProfileBounds& bounds, double tolerance) const;
  // Answers whether the loop stays plain: a sloped curve adds its flat curve and its chord.
  bool appendSweepCurves(CurveLoop& loop, CurveId curveId, CurveId chordId) const;
  // Closes a jump in height to the next segment: a piece is cut from one of the two and takes the slope of the other.
  // The caller puts it between them. None also when that whole segment had to take the slope.
  Owner<StairsSweepSegment> makeConnection(StairsSweepSegment& next, const ProfileBounds& bounds);

 private:
  std::optional<double> findParamOfFarEnd(int end, const StairsSweepSegment& other) const;

  Owner<GCurve> m_flatCurve;
  XYZ m_normal;
  std::array<double, 2> m_heights;
  int m_loopIndex = -1;
  std::uint32_t m_segmentTag = 0;
  bool m_heightsUnset = false;
};

namespace StairsRailingGRepConstructionUtils {
// The path of a segment in space, with the id of its curve: a line, a level arc or a helix. None when that fails.
Owner<GCurve> makeSweepSegment3DCurve(const StairsSweepSegment& segment);
}  // namespace StairsRailingGRepConstructionUtils
