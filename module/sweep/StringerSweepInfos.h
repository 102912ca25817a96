#pragma once
#include "sweep/StairsSweepInfo.h"
#include "sweep/SweepInfoData.h"
#include "sweep/TrimPlanes.h"

class StairsRailsWarningsTable;

// A path along a boundary of a stairs: its heights come from the treads. This class has no profile; the three kinds of
// stringers below have. Their profiles hang below the path.
class StairsBoundarySweepInfo : public StairsSweepInfo {
 public:
  // The target is not owned; a path that is not swept needs none.
  StairsBoundarySweepInfo(Geometry* target, SweepInfoData data) : m_data(std::move(data)), m_target(target) {}
  // Has no profile loop of its own.
  StairsBoundarySweepInfo(const StairsBoundarySweepInfo& other);
  Owner<StairsSweepInfo> clone() const override { return makeOwner<StairsBoundarySweepInfo>(*this); }

  void setWarningsTable(StairsRailsWarningsTable* warnings) { m_warnings = warnings; }
  // The section of a closed stringer, in place of the rectangle.
  void setProfileLoop(Owner<CurveLoop> loop);
  void setProfileBounds(const ProfileBounds& bounds) { m_bounds = bounds; }
  // The types of the keys that name path and profile curves.
  virtual int getSegmentTagKind() const { return 32; }
  virtual int getProfileTagKind() const { return 0; }

  ProfileBounds getProfileBnds() const override { return m_bounds.value_or(ProfileBounds()); }
  Owner<CurveLoop> getProfileLoop(int loopIndex, Geometry* target) const override;
  double getMaxExtensionFactor() const override;
  double getSlopeFactor(double rise, double length) const override;
  ElementId getGraphicsStyleId() const override { return m_data.subcategoryId; }
  ElementId getMaterialId() const override { return m_data.materialId; }
  Geometry* getTargetGeometry() const override { return m_target; }
  Owner<Surface> getProperStartEndTrimPlane(const SweepLoopEnd& at) override;
  Owner<Surface> getHorizontalTrimPlane(const SweepLoopEnd& at) override;
  bool reportSweepFailure(int, int, Err) override;
  CurveId getSegmentStartTag(const Segment& segment, int index) const override;
  CurveId getSegmentEndTag(const Segment& segment, int i) const override { return getSegmentStartTag(segment, i); }

  void initSegmentHeights(StairsSweepPath& path, const StairsElevationData* source, const double*, bool) override;
  double getBaseOffset() const override { return m_baseOffset; }
  bool flagSlot55() const override { return m_splitNeeded; }
  RailingSlopeOption::Enum getSegmentSlopeOption(const Segment& segment) const override;
  double getSegmentHeightShift(const Segment& segment, int index) const override;
  bool flagSlot54() const override { return true; }
  bool flagSlot57() const override { return true; }
  bool keepsBothEdges() const override { return true; }
  bool allowTrim(const Segment&, const Segment&) const override { return false; }
  bool needsConnection(const Segment& a, const Segment& b) const override;
  Owner<Segment> makeConnectionSegment(Segment& a, Segment& b) const override {
    return a.makeConnection(b, getProfileBnds());
  }

 protected:
  StairsBoundarySweepInfo(Geometry* target, SweepInfoData data, int side, bool isCarriage);
  const CurveLoop* getOwnProfileLoop() const { return m_profileLoop.get(); }
  // The id of the curve that the segment came from.
  virtual CurveId getSourceCurveTag(CurveId curveId) const;

 private:
  StringerCurveOverride getOverride(const Segment& segment) const;

  SweepInfoData m_data;
  Geometry* m_target;
  StairsRailsWarningsTable* m_warnings = nullptr;
  Owner<CurveLoop> m_profileLoop;
  std::optional<ProfileBounds> m_bounds;  // none without a profile
  double m_baseOffset = 0;
  bool m_splitNeeded = false;
};

// Stands beside the treads.
class ClosedStringerSweepInfo : public StairsBoundarySweepInfo {
 public:
  ClosedStringerSweepInfo(Geometry* target, bool isLeft, bool flipProfile, SweepInfoData data)
      : StairsBoundarySweepInfo(target, std::move(data), !isLeft, false), m_isLeft(isLeft), m_flip(flipProfile) {}
  Owner<StairsSweepInfo> clone() const override { return makeOwner<ClosedStringerSweepInfo>(*this); }
  int getSegmentTagKind() const override { return 33; }
  int getProfileTagKind() const override { return 34; }
  Owner<CurveLoop> getProfileLoop(int loopIndex, Geometry* target) const override;

 private:
  bool m_isLeft, m_flip;
};

// Lies under the ends of the treads.
class OpenStringerSweepInfo : public StairsBoundarySweepInfo {
 public:
  OpenStringerSweepInfo(Geometry* target, bool isLeft, SweepInfoData data)
      : StairsBoundarySweepInfo(target, std::move(data), !isLeft, true) {}
  Owner<StairsSweepInfo> clone() const override { return makeOwner<OpenStringerSweepInfo>(*this); }
  int getSegmentTagKind() const override { return 35; }
  int getProfileTagKind() const override { return 36; }
  bool flagSlot53() const override { return true; }
};

// Lies under the treads, between the sides. Its segments are never lengthened, and where a landing lies between two of
// them neither changes the other.
class MiddleStringerSweepInfo : public StairsBoundarySweepInfo {
 public:
  MiddleStringerSweepInfo(Geometry* target, int middleIndex, SweepInfoData data)
      : StairsBoundarySweepInfo(target, std::move(data), 2 + middleIndex, true), m_middleIndex(middleIndex) {}
  Owner<StairsSweepInfo> clone() const override { return makeOwner<MiddleStringerSweepInfo>(*this); }
  int getSegmentTagKind() const override { return 37; }
  int getProfileTagKind() const override { return 38; }
  bool flagSlot53() const override { return true; }
  Owner<Surface> getProperStartEndTrimPlane(const SweepLoopEnd& at) override;
  Owner<Surface> getHorizontalTrimPlane(const SweepLoopEnd&) override { return nullptr; }
  bool canBoundEnd(const Segment& a, const Segment* b, bool joined) const override { return !joined || touch(a, *b); }
  bool canTrimEnd(const Segment&, const Segment&) const override { return false; }
  bool shouldTrimEnd(const Segment&, int, bool) const override { return false; }
  Owner<Segment> cloneSegment(const Segment&) const override { return nullptr; }
  bool needsConnection(const Segment& a, const Segment& b) const override {
    return touch(a, b) && StairsBoundarySweepInfo::needsConnection(a, b);
  }

 private:
  static bool touch(const Segment& a, const Segment& b);  // in plan
  CurveId getSourceCurveTag(CurveId curveId) const override;
  int m_middleIndex;
};

// Of the older generator of stringers. It reads thickness, height, carriage height, material and subcategory.
class StringerSweepInfo : public StairsSweepInfo {
 public:
  StringerSweepInfo(SweepInfoData data, bool isClosed, int baseCurveId, Geometry* target,
                    StairsRailsWarningsTable* warnings)
      : m_data(std::move(data)),
        m_isClosed(isClosed),
        m_baseCurveId(baseCurveId),
        m_target(target),
        m_warnings(warnings) {}
  Owner<StairsSweepInfo> clone() const override { return makeOwner<StringerSweepInfo>(*this); }

  int getCurveIdsPerSegment() const { return 4; }
  ProfileBounds getProfileBnds() const override;
  Owner<CurveLoop> getProfileLoop(int loopIndex, Geometry*) const override;
  Owner<Surface> getProperStartEndTrimPlane(const SweepLoopEnd& at) override;
  ElementId getGraphicsStyleId() const override { return m_data.subcategoryId; }
  ElementId getMaterialId() const override { return m_data.materialId; }
  Geometry* getTargetGeometry() const override { return m_target; }
  void onRemoveSegment(const Segment&) override;
  bool isClosed() const override { return m_isClosed; }

 private:
  SweepInfoData m_data;
  bool m_isClosed;
  int m_baseCurveId;
  Geometry* m_target;
  StairsRailsWarningsTable* m_warnings;
};
