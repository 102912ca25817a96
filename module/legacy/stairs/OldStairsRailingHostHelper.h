#pragma once

#include "railing/host/StairsRailingHostHelper.h"

class OldStairsElevationData;
class StairsElevationEngine;
class StairsRailingElevationEngine;
class StairsSweepPath;
class Stairs_Legacy;

// What a railing asks of an older stairs or ramp. Railing path 0 is the left boundary, 1 the right one.
class OldStairsRailingHostHelper : public StairsRailingHostHelper {
 public:
  explicit OldStairsRailingHostHelper(const Element& host);
  ~OldStairsRailingHostHelper() override;

  HostType getHostType() const override;
  StairsElement* getStairsElement() const override { return nullptr; }
  const SketchPlane* getHostSketchPlane() const override;
  bool isRailingVisible() const override;
  bool isHostInEditMode() const override;
  bool hasTreads() const override { return getHostType().kind == HostKind::OldStairs; }
  void addHostParents(Arr<Atom>& parents, const BaseRailing& railing) const override;

  void registerRailing(const BaseRailing& railing) override;
  void unregisterRailing(const BaseRailing& railing) override;
  bool hasRegisteredRailings() const override;
  void setRailingsCreated() override;
  int getRailingPaths(Arr<bool>* flags, bool version8) const override;
  // Only the infos, in the order of the symbol.
  OwnerArr<GCurve> getBoundaryCurveInfos(int location, OwnerArr<BdryCurveInfo>* infos, bool version8) const override;

  ElementId getHostLevelId(const BaseRailing* railing) const override;
  double getHostBaseElevation() const override;
  double getHostTopElevation() const override;
  double getTreadDepth() const override;
  double getRiserHeight() const override;
  std::optional<double> getStringerWidth(bool left) const override;
  double getPerTreadCorrectionFactor(const BaseRailing* railing, const GCurve* curve) const override;

  Err projectCurveLoopOnHost(const CurveLoop& sketch, RailingSweepPath& path) const override;
  Err getRailingBaseCurves(const Arr<const GCurve*>& curves, OwnerArr<GCurve>& baseCurves,
                           bool* splitNeeded) const override;
  std::optional<SurfaceHeight> getStairsHeightAtPoint(const XYZ& point, const Interval& bounds) const override;
  OwnerArr<StairsContourLoop> getStairsTreadContourLoops() const override;
  OwnerArr<StairsContourLoop> getStairsBoundaryContourLoops() const override;
  Owner<Geometry> getHostGeometry() const override;

  Err getNumFlights(int& count) const override;
  Err getNumInstances(int& count) const override { return count = 0, ErrCode::ok; }
  Trf getFlightTransform(int flightIndex) const override;

  bool supportsCutMark() const override;
  Err getCuttingParams(const DBViewPlan& view, const BaseRailing& railing, double maxRailOffset,
                       Owner<RailingCuttingParams>& params) const override;

 private:
  Stairs_Legacy* getLegacyStairs() const;  // null, after a debug warning, when it is gone
  CurveLoop makeSideLine(int location) const;
  std::optional<StairsSweepPath> startOnWholePath(const CurveLoop& sketch) const;
  bool startElevationEngines(const StairsSweepPath& path) const;
  Err checkAgainstNewEngine(StairsSweepPath& path, bool* splitNeeded) const;
  OwnerArr<StairsContourLoop> makeContours(bool ofEachTread) const;

  mutable Owner<OldStairsElevationData> m_treads;
  mutable Owner<StairsElevationEngine> m_engine;
  mutable Owner<StairsRailingElevationEngine> m_comparisonEngine;  // in the check mode
};
