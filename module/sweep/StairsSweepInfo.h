#pragma once
#include <map>

#include "Orbisk/Surface.h"
#include "Orbisk/TessEpsCntrl.h"
#include "frame/RailingEnumerations.h"
#include "sweep/StairsSweepSegment.h"

class Geometry;
class RailingSweepSegment;
class StairsElevationData;
class StairsSweepPath;

// One end of an open loop of a sweep. The loops count as a ring: at the ends of the path the neighbour is the loop at
// its other end, or the loop itself. A loop is plain unless it is swept as a helical solid.
struct SweepLoopEnd {
  int end;  // 0 is the start
  CurveLoop& loop;
  bool isPlain;
  const CurveLoop* neighbour;
  bool neighbourIsPlain;
  int loopCount, loopIndex;

  bool isEndOfPath() const { return loopIndex == (end ? loopCount - 1 : 0); }
};

// Where the path asks for a curve at a joint, in the numbers of the railings.
enum class CornerJoinPosition { InsideLoop = -1, StartOfLoop = 0, EndOfLoop = 1 };
struct CornerJoin {
  Owner<GCurve> curve;
  bool startNewLoop = false;
};

// The profile of one swept part and every decision about its path. This class gives the neutral answers. A part that
// shall become a solid needs its own profile, bounds, target and clone.
//
// Several questions stand in pairs: the one called "Start" is asked by the path of a railing, the one called "End" by
// a StairsSweepPath. Of two segments the first comes first in the path.
class StairsSweepInfo {
 public:
  using Segment = StairsSweepSegment;
  using RailingSegment = RailingSweepSegment;

  StairsSweepInfo() = default;
  virtual ~StairsSweepInfo() = default;
  virtual Owner<StairsSweepInfo> clone() const { return makeOwner<StairsSweepInfo>(); }

  // -- The element from which each curve of the path came
  void setTagValue(CurveId curveId, ElementId elementId) { m_tagValues[curveId] = elementId; }
  // Present entries stay.
  void assignTagValues(const std::map<CurveId, ElementId>& values) { m_tagValues.insert(values.begin(), values.end()); }
  std::optional<ElementId> getTagValue(CurveId curveId) const;

  // -- Profile and solid
  virtual ProfileBounds getProfileBnds() const;
  // Its curves get their ids from the generator of the target, if one is given.
  virtual Owner<CurveLoop> getProfileLoop(int loopIndex, Geometry* target) const;
  virtual Trf getProfileCoordinateSystem(const CurveLoop& /*path*/) const { return {}; }
  virtual bool flagSlot56() const { return true; }  // the x of the profile points to the right of the path
  virtual double getMaxExtensionFactor() const { return 10000; }
  // By which an upright profile on a sloped arc is stretched.
  virtual double getSlopeFactor(double /*rise*/, double /*length*/) const { return 1; }
  virtual ElementId getGraphicsStyleId() const { return invalidElementId; }
  virtual ElementId getMaterialId() const { return invalidElementId; }
  virtual Geometry* getTargetGeometry() const { return nullptr; }
  virtual bool flagSlot53() const { return false; }  // each solid is united with the target
  TessEpsCntrl& getOptions() { return m_options; }
  // Of heights at joints, of trims, and of the gap in a closed loop.
  double getTessellationTolerance() const;

  // -- The ends of loops. The first is the surface on which the solid ends, and may move that end of the loop. It sees
  // the neighbour as it was before any cut, so both sides of a corner decide alike which of them runs through. The
  // second cuts the solid afterwards, and its normal points to what stays.
  virtual Owner<Surface> getProperStartEndTrimPlane(const SweepLoopEnd&) { return nullptr; }
  virtual Owner<Surface> getHorizontalTrimPlane(const SweepLoopEnd&) { return nullptr; }

  // -- What the sweep reports
  virtual void onSweepCreated(int /*warningType*/, int /*loopIndex*/, bool /*on*/) {}
  // Answers whether the other loops are still swept; the sweep then counts as a success.
  virtual bool reportSweepFailure(int /*kind*/, int /*loopIndex*/, Err) { return true; }
  virtual void onSweepFinished() {}

  // -- Ids of path curves, and of profile curves by the key (a, b, c)
  virtual CurveId getSegmentTag(const RailingSegment&, int /*index*/) const { return noCurveId; }
  virtual CurveId getSegmentStartTag(const Segment& segment, int index) const;
  virtual CurveId getSegmentEndTag(const Segment& segment, int index) const;  // of the chord of a sloped curve
  virtual CurveId getTagForCurve(int a, CurveId b, int c, Geometry* target) const;
  virtual CurveId getStartFaceTag(int a, CurveId b, int c, Geometry* to) const { return getTagForCurve(a, b, c, to); }
  virtual CurveId getEndFaceTag(int a, CurveId b, int c, Geometry* to) const { return getTagForCurve(a, b, c, to); }
  virtual CurveId getSideFaceTag(int a, CurveId b, int c, Geometry* to) const { return getTagForCurve(a, b, c, to); }

  // -- Heights. Segments that get none are marked as unset.
  virtual void initSegmentHeights(StairsSweepPath&, const StairsElevationData* /*source*/, const double* /*baseOffset*/,
                                  bool /*useBaseOffset*/) {}
  virtual double getBaseOffset() const { return 0; }
  virtual bool flagSlot55() const { return false; }  // a curve should have been split to follow the heights
  virtual RailingSlopeOption::Enum getSegmentSlopeOption(const Segment&) const { return RailingSlopeOption::ByHost; }
  virtual RailingSlopeOption::Enum getRailingSegmentSlopeOption(const RailingSegment&) const {
    return RailingSlopeOption::ByHost;
  }
  virtual double getSegmentHeightShift(const Segment&, int /*index*/) const { return 0; }
  virtual double getHeightCorrection(const RailingSegment&, int /*piece*/) const { return 0; }
  virtual bool isNegligible(const Segment&) const { return false; }

  // -- Merging and trimming
  virtual bool isClosed() const { return false; }
  virtual bool canConnectSegments(const Segment& /*stays*/, const Segment& /*vanishes*/) const { return true; }
  // May a consumed segment go? It comes alone or, when a neighbour takes its place, as one of that pair.
  virtual bool canBoundStart(const RailingSegment&, const RailingSegment*, bool /*joined*/) const { return true; }
  virtual bool canBoundEnd(const Segment&, const Segment*, bool /*joined*/) const { return true; }
  virtual void onBoundSegment(const RailingSegment&) {}
  virtual void onRemoveSegment(const Segment&) {}
  virtual bool flagSlot54() const { return false; }  // the path keeps its ends when an outer segment is consumed
  virtual bool flagSlot57() const { return false; }  // TrimSettings::negateOwnSlope
  virtual bool keepsBothEdges() const { return false; }
  // May a joint move along the path?
  virtual bool canTrimStart(const RailingSegment&, const RailingSegment&) const { return true; }
  virtual bool canTrimEnd(const Segment&, const Segment&) const { return true; }
  // Is the segment itself lengthened? Else a clone of it fills the gap.
  virtual bool shouldTrimStart(const RailingSegment&, int /*end*/, bool byDefault) const { return byDefault; }
  virtual bool shouldTrimEnd(const Segment&, int /*end*/, bool byDefault) const { return byDefault; }
  virtual Owner<RailingSegment> cloneRailingSegment(const RailingSegment& segment) const;  // in RailingSweepPath.cpp
  virtual Owner<Segment> cloneSegment(const Segment& segment) const;

  // -- Jumps in height
  virtual bool allowTrim(const Segment&, const Segment&) const { return true; }
  // True lets one loop go on across a jump that may not be trimmed.
  virtual bool shouldBreakAtCorner(const Segment&, const Segment&) const { return false; }
  virtual CornerJoin getCornerJoinType(CornerJoinPosition, const Segment*, const Segment*, bool /*useCurveIds*/) const {
    return {};
  }
  virtual bool needsConnection(const Segment&, const Segment&) const { return false; }
  virtual Owner<Segment> makeConnectionSegment(Segment&, Segment&) const { return nullptr; }
  virtual bool needsSmoothingAtJoint(const Segment&, const Segment&) const { return false; }
  virtual std::array<Owner<Segment>, 2> makeSmoothingSegments(Segment&, Segment&) const { return {}; }
  virtual bool needsRailingConnection(const RailingSegment&, const RailingSegment&) const { return false; }
  virtual bool shouldSmoothTangentConnection(const RailingSegment&, const RailingSegment&) const { return false; }
  virtual void connectRailingSegments(RailingSegment&, RailingSegment&) const {}
  virtual bool fixProjectionGaps(RailingSegment&, RailingSegment&) const { return false; }

 protected:
  // A clone starts without tag values.
  StairsSweepInfo(const StairsSweepInfo&) {}

 private:
  std::map<CurveId, ElementId> m_tagValues;
  TessEpsCntrl m_options;
};
