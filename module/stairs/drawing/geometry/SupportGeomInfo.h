#pragma once
#include <array>

#include "curves/CurveLoopPair.h"
#include "frame/StairsEnumerations.h"
#include "stairs/drawing/geometry/StairsCompGeomInfo.h"

class Face;
class StairsSupport;

// The view of a stringer or carriage.
class SupportGeomInfo : public StairsCompGeomInfo {
 public:
  explicit SupportGeomInfo(const StairsSupport& support);
  static Owner<SupportGeomInfo> create(const StairsSupport& support) { return makeOwner<SupportGeomInfo>(support); }

  ElementId getStairsId() const override;
  const StairsRunAndLanding* getHostComponent() const;
  int getSideIndex() const;  // 0 left, 1 right, 2 and above: intermediate
  const StairsSupport* getJoinedSupportAtEnd(int end) const;
  bool isJoinedTo(ElementId supportId) const;
  bool climbsBackFrom(const SupportGeomInfo& joined) const;  // over or beside it
  bool isShort() const;

  // Without a type it is closed and has no width.
  bool hasType() const;
  StairsSupportTopsideSurfaceType::Enum getTopsideSurfaceType() const;
  bool isClosed() const { return getTopsideSurfaceType() == StairsSupportTopsideSurfaceType::Closed; }
  double getSupportTypeWidth() const;
  // How far a stringer stands off its run or landing; negative where it reaches over that.
  double getGapToHost() const;

  // The edges of its top, by SupportBoundary. Their plan forms lie at one height.
  const std::array<CurveLoopPair, SupportBoundary::Total>& getAllSideCurves() const { return m_sides; }
  const CurveLoopPair& getSideCurves(int index) const { return m_sides.at(static_cast<std::size_t>(index)); }
  const CurveLoopPair& getLeftSideCurves() const { return m_sides[SupportBoundary::Left]; }
  const CurveLoopPair& getRightSideCurves() const { return m_sides[SupportBoundary::Right]; }
  SupportBoundary::Enum getSideFacingRun() const {
    return getSideIndex() == 0 ? SupportBoundary::Right : SupportBoundary::Left;
  }
  const CurveLoop* getSupportPathCurveLoop() const;
  Owner<CurveLoop> getOutlineLoops() const override;
  Arr<const Face*> getUpwardFaces() const;  // without those of the cuts at its ends

  // Of the stretch of its run or landing along which it lies.
  double getBottomElevation() const { return getElevations().start; }
  double getTopElevation() const { return getElevations().end; }

 private:
  Interval getElevations() const;

  const StairsSupport& m_support;
  std::array<CurveLoopPair, SupportBoundary::Total> m_sides;
};
using ISupportGeomInfo = SupportGeomInfo;

// The boundary with each curve that supports lie along moved to the outermost of their outer edges: to its right for
// the sign 1, to its left for -1.
Owner<CurveLoop> widenBySupports(const CurveLoop& boundary, const Arr<const SupportGeomInfo*>& supports, int sign);
