#pragma once
#include "railing/host/StairsRailingHostHelper.h"

class StairsRailingElevationEngine;

// The helper of a component stairs as a whole. It knows the treads as they were when it was first asked for a height.
class KBZ_StairsRailingHostHelper : public StairsRailingHostHelper {
 public:
  explicit KBZ_StairsRailingHostHelper(const Element& host);
  ~KBZ_StairsRailingHostHelper() override;

  HostType getHostType() const override { return {HostKind::Stairs}; }
  StairsElement* getStairsElement() const override;  // null after a debug warning
  bool isRailingVisible() const override { return !isHostInEditMode(); }
  bool isHostInEditMode() const override;
  bool isHostExpanded() const override;
  bool hasTreads() const override { return true; }
  void addHostParents(Arr<Atom>& parents, const BaseRailing& railing) const override;
  void registerRailing(const BaseRailing& railing) override;
  void unregisterRailing(const BaseRailing& railing) override;

  double getHostBaseElevation() const override;
  double getHostTopElevation() const override;
  double getHostHeight() const override;

  int getRailingPaths(Arr<bool>* flags, bool version8) const override;
  OwnerArr<GCurve> getBoundaryCurveInfos(int location, OwnerArr<BdryCurveInfo>* infos, bool version8) const override;
  // The railing path that the flat curves follow, or -1. Its curves come as getBoundaryCurveInfos gives them. After a
  // mirror the edges have other ids and directions. Two flights without a well have sides on one line: of these it is
  // the one as high as the path that the curves followed before.
  int findRailingPathIndex(const Arr<const GCurve*>& curves, OwnerArr<GCurve>* pathCurves,
                           std::optional<int> beforeMirror = {}) const;

  Err projectCurveLoopOnHost(const CurveLoop& sketch, RailingSweepPath& path) const override;
  Err projectCurveLoopOnComponent(const CurveLoop& sketch, RailingSweepPath& path,
                                  Arr<ElementId>* visited) const override;
  Err layOnStairs(const CurveLoop& sketch, const RailingHostHelper& host, RailingSweepPath& path,
                  Arr<ElementId>* visited) const;
  Err getRailingBaseCurves(const Arr<const GCurve*>& curves, OwnerArr<GCurve>& baseCurves,
                           bool* splitNeeded = nullptr) const override;

  OwnerArr<StairsContourLoop> getStairsTreadContourLoops() const override;
  OwnerArr<StairsContourLoop> getStairsBoundaryContourLoops() const override;
  std::optional<SurfaceHeight> getStairsHeightAtPoint(const XYZ& point, const Interval& bounds) const override;
  Owner<Geometry> getHostGeometry() const override;  // of the closed supports
  Err getHostTopFaces(Geometry&, const CurveLoop*) const override { return ErrCode::noGeometry; }

  // It fails for a plan that does not show the stairs.
  Err getCuttingParams(const DBViewPlan& view, const BaseRailing& railing, double maxRailOffset,
                       Owner<RailingCuttingParams>& params) const override;

  Err getNumFlights(int& count) const override;
  Err getNumInstances(int& count) const override;
  Trf getFlightTransform(int flightIndex) const override;
  crs::Map<int, Trf> getInstanceTransforms() const override;

 private:
  StairsRailingElevationEngine* ensureElevationEngine() const;  // null without a stairs

  mutable Owner<StairsRailingElevationEngine> m_engine;
};
