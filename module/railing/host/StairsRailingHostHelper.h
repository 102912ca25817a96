#pragma once
#include "Tarvek/Set.h"
#include "layout/BdryCurveInfo.h"
#include "railing/host/RailingHostHelper.h"

class SketchPlane;
class StairsContourLoop;
class StairsElement;

// The helper of all hosts that have railing paths: stairs, their runs and landings, older stairs and ramps.
class StairsRailingHostHelper : public RailingHostHelper {
 public:
  using RailingHostHelper::RailingHostHelper;
  // Null for a helper of another kind.
  static StairsRailingHostHelper* from(Owner<RailingHostHelper>& helper) {
    return dynamic_cast<StairsRailingHostHelper*>(helper.get());
  }
  static const StairsRailingHostHelper* from(const RailingHostHelper& helper) {
    return dynamic_cast<const StairsRailingHostHelper*>(&helper);
  }

  virtual StairsElement* getStairsElement() const = 0;  // null for older stairs and ramps
  virtual const SketchPlane* getHostSketchPlane() const { return nullptr; }
  bool supportsCutMark() const override { return true; }
  virtual bool queryStairsFlag() const { return false; }  // for the application; nothing here reads it
  // Of the lowest instance on which the railing stands.
  ElementId getHostLevelId(const BaseRailing* railing) const override;

  // -- Railing paths
  int getNumRegisterLocations() const override { return getRailingPaths(nullptr, false); }
  // Their number. The flags say for each whether its railing is flipped.
  virtual int getRailingPaths(Arr<bool>* flags, bool version8) const = 0;
  // The curves against the railing's path, the infos along it.
  virtual OwnerArr<GCurve> getBoundaryCurveInfos(int location, OwnerArr<BdryCurveInfo>* infos, bool version8) const = 0;

  // -- What new railings ask and tell, and the measures of a step; as here for all that have a stairs element
  virtual bool hasRegisteredRailings() const;
  virtual void setRailingsCreated();
  virtual std::optional<double> getStringerWidth(bool left) const;  // none without a stringer on that side
  virtual double getTreadDepth() const;
  virtual double getRiserHeight() const;

  // -- Treads
  virtual OwnerArr<StairsContourLoop> getStairsTreadContourLoops() const;
  virtual OwnerArr<StairsContourLoop> getStairsBoundaryContourLoops() const;
  // Whether a stretch of the curve lies on the run or landing that is the host, in plan.
  virtual bool isCurveWithinComponent(const GCurve& curve) const;
  // Both ask the treads first, then the upper faces of the geometry.
  std::optional<SurfaceHeight> getHostElevationAtPoint(const XYZ& point, const XYZ& direction, double lowerLimit,
                                                       double upperLimit, const Geometry* hostGeometry) const override;
  std::optional<SurfaceHeight> getBalusterElevationAtPoint(const XYZ& point, const XYZ& direction, double angle,
                                                           const Interval& segmentHeights,
                                                           const Geometry* hostGeometry) const override;

  // -- Repetitions. Instances are known by their tags; 1 is the stairs as modelled and has no transform.
  virtual Err getNumFlights(int& count) const = 0;
  virtual Err getNumInstances(int& count) const = 0;
  virtual Trf getFlightTransform(int flightIndex) const = 0;
  virtual crs::Map<int, Trf> getInstanceTransforms() const;

 private:
  double getSlopeAngleAlong(const XYZ& direction, const XYZ& point, const SurfaceHeight& ground) const;
};

bool isCurveOnStairsComponent(const Element* component, const GCurve* curve);
