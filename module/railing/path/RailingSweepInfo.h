#pragma once
#include "railing/host/RailingHostHelper.h"
#include "sweep/StairsSweepInfo.h"
#include "sweep/TrimPlanes.h"

class BaseRailingAttr;
class BaseRailingSym;

// What the paths of a railing ask, in both generations: the railing's type and overrides decide about joints and
// heights, and one non-continuous rail gives the profile. It is stored with a path, so it keeps only the id of the
// symbol; the symbol, its railing and their type must exist while it is asked.
class RailingSweepInfo : public StairsSweepInfo {
 public:
  // A continuous rail gets no upright pieces at jumps in height: it has its own transitions.
  RailingSweepInfo(const BaseRailingSym& symbol, bool closed, bool forContinuousRail = false);
  Owner<StairsSweepInfo> clone() const override { return makeOwner<RailingSweepInfo>(*this); }
  // Of a path that was made with one.
  template <class Path>
  static RailingSweepInfo& of(Path& path) {
    if constexpr (std::is_pointer_v<decltype(path.getSweepInfo())>)
      return dynamic_cast<RailingSweepInfo&>(*path.getSweepInfo());
    else
      return dynamic_cast<RailingSweepInfo&>(path.getSweepInfo());
  }

  void setRailIndex(int railIndex);  // takes the bounds of its profile; -1: no rail
  void setProfileBnds(const ProfileBounds& bounds) { m_bounds = bounds; }
  void setClosed(bool closed) { m_isClosed = closed; }
  // For the path as the host gives it: without height shifts, and no joint moves along it.
  void keepToHost() { m_keepsToHost = true; }
  bool hasSweepFailed() const { return m_sweepFailed; }
  bool hostHasHeightHelper() const { return m_hostHasHeightHelper; }
  // The warning for a curve that should have been split to follow its host.
  int getRailCurveTypeForHost() const;

  // -- Profile and solid
  ProfileBounds getProfileBnds() const override { return m_bounds; }
  Owner<CurveLoop> getProfileLoop(int loopIndex, Geometry* target) const override;
  ElementId getGraphicsStyleId() const override;
  ElementId getMaterialId() const override;
  Geometry* getTargetGeometry() const override;
  Owner<Surface> getProperStartEndTrimPlane(const SweepLoopEnd& at) override;
  bool reportSweepFailure(int kind, int loopIndex, Err err) override;

  // -- Ids
  CurveId getSegmentTag(const RailingSegment& segment, int index) const override;
  CurveId getSegmentStartTag(const Segment& segment, int index) const override;
  CurveId getSegmentEndTag(const Segment& segment, int index) const override {
    return getSegmentStartTag(segment, index);
  }

  // -- Heights
  void initSegmentHeights(StairsSweepPath& path, const StairsElevationData*, const double* baseOffset,
                          bool useBaseOffset) override;
  double getBaseOffset() const override { return m_baseHeight; }
  bool flagSlot55() const override { return m_splitNeeded; }
  RailingSlopeOption::Enum getSegmentSlopeOption(const Segment& segment) const override;
  RailingSlopeOption::Enum getRailingSegmentSlopeOption(const RailingSegment& segment) const override;
  double getSegmentHeightShift(const Segment& segment, int index) const override;
  double getHeightCorrection(const RailingSegment& segment, int piece) const override;
  bool isNegligible(const Segment& segment) const override { return segment.isLevel(); }

  // -- Merging and trimming
  bool isClosed() const override { return m_isClosed; }
  bool canBoundStart(const RailingSegment& a, const RailingSegment* b, bool joined) const override {
    return !joined || (b && canTrimStart(a, *b));
  }
  bool canBoundEnd(const Segment& a, const Segment* b, bool joined) const override {
    return !joined || (b && canTrimEnd(a, *b));
  }
  bool flagSlot54() const override { return true; }
  bool flagSlot57() const override { return true; }
  bool keepsBothEdges() const override { return true; }
  bool canTrimStart(const RailingSegment& a, const RailingSegment& b) const override;
  bool canTrimEnd(const Segment& a, const Segment& b) const override;
  bool shouldTrimStart(const RailingSegment&, int, bool) const override { return true; }
  bool shouldTrimEnd(const Segment&, int, bool) const override { return true; }

  // -- Jumps in height
  bool allowTrim(const Segment&, const Segment&) const override { return false; }
  bool shouldBreakAtCorner(const Segment& a, const Segment& b) const override;
  CornerJoin getCornerJoinType(CornerJoinPosition position, const Segment* a, const Segment* b,
                               bool useCurveIds) const override;
  bool needsConnection(const Segment& a, const Segment& b) const override;
  Owner<Segment> makeConnectionSegment(Segment& a, Segment& b) const override { return a.makeConnection(b, m_bounds); }
  bool needsSmoothingAtJoint(const Segment& a, const Segment& b) const override;
  std::array<Owner<Segment>, 2> makeSmoothingSegments(Segment& a, Segment& b) const override;
  bool needsRailingConnection(const RailingSegment& a, const RailingSegment& b) const override;
  bool shouldSmoothTangentConnection(const RailingSegment& a, const RailingSegment& b) const override;
  void connectRailingSegments(RailingSegment& a, RailingSegment& b) const override;
  bool fixProjectionGaps(RailingSegment& a, RailingSegment& b) const override;

 private:
  BaseRailingSym& symbol() const;
  const BaseRailing& railing() const;
  const BaseRailingAttr& type() const;

  CurveId getRailCurveId(const GCurve& flatCurve, int index) const;
  double getHeightShift(const GCurve& flatCurve, bool isLevel) const;
  // Of the joint of two flat curves: the override, and the same with the type's smoothing in place of ByType.
  RailingPathCurveJoinOption::Enum getJoinOverride(const GCurve& a, const GCurve& b) const;
  RailingPathCurveJoinOption::Enum getJoinOption(const GCurve& a, const GCurve& b) const;
  bool mayShiftJoint(const GCurve& a, const GCurve& b) const;
  bool hasCornerPost(const GCurve& a, const GCurve& b) const;

  ADocument* m_document;
  ElementId m_symbolId;
  HostKind m_hostKind = HostKind::None;
  bool m_isClosed, m_forContinuousRail;
  bool m_hostHasHeightHelper = false, m_keepsToHost = false, m_splitNeeded = false, m_sweepFailed = false;
  int m_railIndex = -1;
  ProfileBounds m_bounds;
  double m_baseHeight = 0;
};

// Smooths the jumps of an older railing's path as its host needs it.
void insertSmoothingSegmentsForRailing(StairsSweepPath& path, const BaseRailing& railing);
