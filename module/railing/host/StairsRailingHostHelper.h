#pragma once
#include "Tarvek/Set.h"
#include "layout/BdryCurveInfo.h"
#include "railing/host/RailingHostHelper.h"

class RailingSweepPath;
class SketchPlane;
class StairsElement;

// The helper of all hosts that have railing paths: stairs, their runs and landings, older stairs and ramps.
class StairsRailingHostHelper : public RailingHostHelper {
 public:
  using RailingHostHelper::RailingHostHelper;
  // Null for a helper of another kind.
  static StairsRailingHostHelper* from(Owner<RailingHostHelper>& helper) {
    return dynamic_cast<StairsRailingHostHelper*>(helper.get());
  }

  virtual StairsElement* getStairsElement() const = 0;  // null for older stairs and ramps
  virtual const SketchPlane* getHostSketchPlane() const { return nullptr; }

  // -- Railing paths
  int getNumRegisterLocations() const override { return getRailingPaths(nullptr, false); }
  // Their number. The flags say for each whether its railing is flipped.
  virtual int getRailingPaths(Arr<bool>* flags, bool version8) const = 0;
  // The curves against the railing's path, the infos along it.
  virtual OwnerArr<GCurve> getBoundaryCurveInfos(int location, OwnerArr<BdryCurveInfo>* infos, bool version8) const = 0;

  // -- What new railings ask and tell; as here for all that have a stairs element
  virtual bool hasRegisteredRailings() const;
  virtual void setRailingsCreated();
  virtual std::optional<double> getStringerWidth(bool left) const;  // none without a stringer on that side

  // -- Repetitions. Instances are known by their tags; 1 is the stairs as modelled and has no transform.
  virtual Err getNumFlights(int& count) const = 0;
  virtual Err getNumInstances(int& count) const = 0;
  virtual Trf getFlightTransform(int flightIndex) const = 0;
  virtual crs::Map<int, Trf> getInstanceTransforms() const;
};
