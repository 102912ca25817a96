#pragma once
#include "stairs/drawing/geometry/StairsCompGeomInfo.h"

class Face;
class StairsLanding;

// The view of a landing.
class LandingGeomInfo : public RunAndLandingGeomInfo {
 public:
  explicit LandingGeomInfo(const StairsLanding& landing);
  ~LandingGeomInfo() override;
  static Owner<LandingGeomInfo> create(const StairsLanding& landing) { return makeOwner<LandingGeomInfo>(landing); }

  // Each may be null.
  const CurveLoop* getBoundaryCurves() const;
  const CurveLoop* getLandingPath() const;
  const Face* getTopFace() const;
  // Less what the joined runs cover; none without a boundary that can be closed.
  Owner<CurveLoop> getOutlineLoops() const override;
  const Face* getOutlineFace() const;  // the top face when the outline gives none

  double getBaseElevation() const;
  bool isAutomaticLanding() const;
  bool hasAtMostTwoJoins() const { return getLogicJoinedElemIds().size() < 3; }
  Arr<const SupportGeomInfo*> getSupportGeomInfos() const { return borrowViews(m_supports); }  // the closed ones

 private:
  const StairsLanding& m_landing;
  OwnerArr<SupportGeomInfo> m_supports;
  mutable Owner<Face> m_outlineFace;
};
using ILandingGeomInfo = LandingGeomInfo;
