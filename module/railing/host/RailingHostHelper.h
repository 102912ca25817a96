#pragma once
#include <optional>

#include "Tarvek/Err.h"
#include "Tarvek/Trf.h"
#include "TolvaneDB/Atom.h"
#include "TolvaneDB/HelperFactory.h"
#include "sweep/StairsElevationData.h"

class ADocument;
class BaseRailing;
class DBViewPlan;
class Face;
class Geometry;
class RailingSweepPath;
struct RailingCuttingParams;

enum class HostKind { None, OldStairs, Stairs, Ramp, Floor, Roof, Wall, Topography, Sweep, Run, Landing, Toposolid };

struct HostType {
  HostKind kind = HostKind::None;
  int version = 0;  // of an older stairs or ramp
};

// Answers what a railing asks of the element that it stands on. Made for one computation; keeps the id of the host, so
// a helper that outlives it finds none. Each class of hosts announces its helper in a factory slot.
class RailingHostHelper {
 public:
  using FactorySlot = HelperFactorySlot<RailingHostHelper>;
  // Never none. For a railing: the helper of its host.
  static Owner<RailingHostHelper> create(const Element* host);

  explicit RailingHostHelper(const Element* host);
  virtual ~RailingHostHelper() = default;
  Element* getHost() const;
  const BaseRailing* getRailing() const;  // that asks; null when the helper was made for the host alone

  virtual HostType getHostType() const = 0;
  virtual bool isRailingVisible() const { return true; }
  virtual bool isHostInEditMode() const;
  virtual bool isHostExpanded() const { return true; }  // false while it is yet to be fitted to its storey
  virtual bool hasTreads() const { return false; }
  virtual void addHostParents(Arr<Atom>& parents, const BaseRailing& railing) const;
  virtual void addHostMoveParents(Arr<Atom>&) const {}

  // -- Registration
  bool canRegisterRailing() const { return getNumRegisterLocations() > 0; }
  virtual int getNumRegisterLocations() const { return -1; }
  virtual void registerRailing(const BaseRailing&) {}
  virtual void unregisterRailing(const BaseRailing&) {}

  // -- Heights
  virtual ElementId getHostLevelId(const BaseRailing* railing) const;
  double getHostLevelElevation() const;
  virtual double getHostBaseElevation() const { return 0; }
  virtual double getHostTopElevation() const;
  virtual double getHostHeight() const { return getHostTopElevation() - getHostBaseElevation(); }

  // -- The path of a railing
  // Appends a segment for each curve of the sketch. ErrCode::noElevations: they lie at height 0, beside the host.
  virtual Err projectCurveLoopOnHost(const CurveLoop& sketch, RailingSweepPath& path) const;
  // The same on a run or landing. It lists the components under the path, and an invalid id for each curve on none.
  virtual Err projectCurveLoopOnComponent(const CurveLoop&, RailingSweepPath&, Arr<ElementId>* /*visited*/) const {
    return ErrCode::ok;
  }
  // For older railings: for each curve the line between its lifted ends, or none. A line whose id is 1 lies beside the
  // stairs. The flag, which may be null, says that one slope does not fit some curve.
  virtual Err getRailingBaseCurves(const Arr<const GCurve*>& curves, OwnerArr<GCurve>& baseCurves,
                                   bool* splitNeeded = nullptr) const;
  // The ends of a closed sketch that lie nearer in height close the railing.
  virtual double getClosureTolerance() const { return 1; }
  // By which the spacing of balusters per tread is scaled on an arc.
  virtual double getPerTreadCorrectionFactor(const BaseRailing*, const GCurve*) const { return 1; }

  // -- What lies under a baluster. The geometry is that of getHostGeometry, and may be null.
  // Of the treads that lie within the bounds.
  virtual std::optional<SurfaceHeight> getStairsHeightAtPoint(const XYZ&, const Interval& /*bounds*/) const {
    return {};
  }
  // Near the point, of a baluster from lowerLimit to upperLimit. The elevation is lowerLimit + the height of the host
  // above the point; the slope is that in the direction.
  virtual std::optional<SurfaceHeight> getHostElevationAtPoint(const XYZ& point, const XYZ& direction,
                                                               double lowerLimit, double upperLimit,
                                                               const Geometry* hostGeometry) const;
  // Where a baluster stands that would begin at the point with that slope. Its segment of the path spans the heights.
  virtual std::optional<SurfaceHeight> getBalusterElevationAtPoint(const XYZ& point, const XYZ& /*direction*/,
                                                                   double angle, const Interval& /*segmentHeights*/,
                                                                   const Geometry* /*hostGeometry*/) const {
    return SurfaceHeight{point.z, angle};
  }

  // -- Shape
  virtual Owner<Geometry> getHostGeometry() const;  // a copy, or none
  // Adds its faces that are not upright, without their holes. With a sketch, those far from it may be left out.
  virtual Err getHostTopFaces(Geometry& faces, const CurveLoop* sketch) const;
  // The outlines at height 0 of those that look upwards.
  static void collectTopFaceEdgeLoops(const Geometry& faces, OwnerArr<CurveLoop>& loops, Arr<const Face*>& sourceFaces);
  virtual std::optional<Trf> getHostCoordinateSystem() const { return {}; }

  // -- Plans
  virtual bool supportsCutMark() const { return false; }
  // Success without parameters: the railing is cut at the plane of the view.
  virtual Err getCuttingParams(const DBViewPlan&, const BaseRailing&, double /*maxRailOffset*/,
                               Owner<RailingCuttingParams>&) const {
    return ErrCode::ok;
  }

 private:
  ElementId m_hostId, m_railingId;
  ADocument* m_document;
};

// A stairs or a ramp as a whole.
inline bool isWholeStairsOrRampHost(const RailingHostHelper& helper) {
  const HostKind kind = helper.getHostType().kind;
  return kind == HostKind::OldStairs || kind == HostKind::Stairs || kind == HostKind::Ramp;
}
// The same, or a run or landing.
inline bool isStairsOrRampHost(const RailingHostHelper& helper) {
  const HostKind kind = helper.getHostType().kind;
  return isWholeStairsOrRampHost(helper) || kind == HostKind::Run || kind == HostKind::Landing;
}
// Sketched as a whole.
inline bool isOldStairsOrRampHost(const RailingHostHelper& helper) {
  const HostKind kind = helper.getHostType().kind;
  return kind == HostKind::OldStairs || kind == HostKind::Ramp;
}
// A stairs of runs and landings, or one of them.
inline bool isComponentStairsHost(const RailingHostHelper& helper) {
  return isStairsOrRampHost(helper) && !isOldStairsOrRampHost(helper);
}
