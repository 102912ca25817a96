#pragma once
#include "Orbisk/Surface.h"

// One piece of a railing's path in space. It always has that curve, whose id is the piece's; the stretch of the flat
// curve under it and the surface that it lies on are kept only while it may have to be projected again.
class RailingSweepSegmentProjectionData : public AObject {
  RUNTIME_CLASS(RailingSweepSegmentProjectionData, AObject)
 public:
  RailingSweepSegmentProjectionData() = default;  // for loading
  explicit RailingSweepSegmentProjectionData(Owner<GCurve> projected3dCurve, Owner<Surface> surface = nullptr,
                                             Owner<GCurve> boundedFlatCurve = nullptr);
  Owner<RailingSweepSegmentProjectionData> copy() const;
  // The flat curve brought upright onto the plane; none when that fails.
  static Owner<RailingSweepSegmentProjectionData> project(const GCurve& flatCurve, const Plane& plane, CurveId id);

  const GCurve* getProjected3dCurve() const { return m_oProjected3dCurve.get(); }
  GCurve* getProjected3dCurve() { return m_oProjected3dCurve.get(); }
  const GCurve* getBoundedFlatCurve() const { return m_oBoundedFlatCurve.get(); }
  const Surface* getProjectionSurface() const { return m_oProjectionSurface.get(); }
  CurveId getProjectionId() const { return m_oProjected3dCurve->getId(); }
  bool isUnprojected() const { return getProjectionId() == noCurveId; }  // it still waits for its heights
  bool isFlat() const;

  void setProjectionId(CurveId id);
  void acquireProjected3dCurve(Owner<GCurve> projected3dCurve);
  void acquireBoundedFlatCurve(Owner<GCurve> curve) { m_oBoundedFlatCurve = std::move(curve); }
  void acquireProjectionSurface(Owner<Surface> surface) { m_oProjectionSurface = std::move(surface); }
  void destroyBoundedFlatCurve() { m_oBoundedFlatCurve = nullptr; }
  void destroyProjectionSurface() { m_oProjectionSurface = nullptr; }

  void elevate(double height);
  Err offset(double distance);  // to the right; unchanged when it fails
  // Keeps what lies beyond a raw parameter, seen from that end, and answers the rest.
  Owner<RailingSweepSegmentProjectionData> splitOff(int end, double param);
  // The same stretch on another plane.
  Owner<RailingSweepSegmentProjectionData> projectedOn(const Plane& plane, CurveId id) const;

 private:
  Owner<GCurve> m_oBoundedFlatCurve, m_oProjected3dCurve;
  Owner<Surface> m_oProjectionSurface;
};
