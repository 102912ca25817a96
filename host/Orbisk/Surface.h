#pragma once
#include "Lumora/GCurve.h"

class CurveLoop;
class Plane;

struct SurfacePoint {
  XYZ point, normal;  // the normal is a unit vector
};

struct SurfaceProjection {
  UV uv;
  XYZ point;  // the foot
  double distance = 0;
};

// A surface with two parameters, without an edge unless it is limited to a window of them. The type number answers what
// stands behind the base class: 1 plane, 5 cylinder.
class Surface : public AObject {
  RUNTIME_CLASS(Surface, AObject)
 public:
  virtual int surfaceType() const { return 0; }
  virtual SurfacePoint evaluate(const UV&) const { return {}; }
  virtual SurfaceProjection projectPntToSurf(const XYZ&) const { return {}; }
  // Vertical planes and cylinders are parallel to the Z axis.
  virtual bool isParallelToVec(const XYZ&) const { return false; }
  virtual void transform(const Trf&) {}
  Owner<Surface> copy() const;

  // Empty when the surface is not limited.
  const Envelope& getWindow() const { return m_window; }
  void limitTo(const Envelope& window) { m_window = window; }

 private:
  Envelope m_window;
};

// An upright cylinder: u is the angle from the x axis, counter-clockwise from above, v the height above the base point.
// The normal points away from the axis.
class CylSurf : public Surface {
  RUNTIME_CLASS(CylSurf, Surface)
 public:
  CylSurf() = default;
  CylSurf(const XYZ& base, double radius, const XYZ& xAxis = {1, 0, 0});
  int surfaceType() const override { return 5; }
  SurfacePoint evaluate(const UV& uv) const override;
  // The angle lies within half a turn of the window's middle, without a window in 0..2pi.
  SurfaceProjection projectPntToSurf(const XYZ& point) const override;
  bool isParallelToVec(const XYZ& vector) const override;
  void transform(const Trf& trf) override;  // upright again, or unchanged

  const XYZ& getBasePnt() const { return m_base; }
  double getRadius() const { return m_radius; }
  const XYZ& getXVec() const { return m_xAxis; }

 private:
  XYZ m_base, m_xAxis{1, 0, 0};
  double m_radius = 1;
};

// S(u, v) = (1-v)*A(u) + v*B(u), u normalised on both curves.
class RuledSurf : public Surface {
  RUNTIME_CLASS(RuledSurf, Surface)
 public:
  RuledSurf() = default;
  RuledSurf(Owner<GCurve> a, Owner<GCurve> b) : m_a(std::move(a)), m_b(std::move(b)) {}
  SurfacePoint evaluate(const UV& uv) const override;
  SurfaceProjection projectPntToSurf(const XYZ& point) const override;
  bool isParallelToVec(const XYZ& vector) const override;
  void transform(const Trf& trf) override;

  const GCurve& getCurve(int side) const { return side ? *m_b : *m_a; }

 private:
  Owner<GCurve> m_a, m_b;
};

inline Owner<RuledSurf> createRuledSurf(const GCurve& a, const GCurve& b) {
  return makeOwner<RuledSurf>(a.copy(), b.copy());
}
// The upright surface over the curve: a plane over a line, a cylinder over an arc or helix. Limited to the range of the
// curve, and to that of the vertical line, when asked to. None over a vertical line.
Owner<Surface> createSurfaceFromCurves(const GCurve& curve, const GLine& vertical, bool limitToCurve,
                                       bool limitToVertical);
// The mitre plane where the first curve ends and the second starts; none when they run back on each other.
Owner<Surface> getMiterSurface(const GCurve& ending, const GCurve& starting);
Owner<GLine> intersectSurfaces(const Plane& a, const Plane& b);  // unbounded; none when parallel

struct SurfaceHit {
  double param = 0;  // raw, on the curve
  XYZ point;
};
// Within the bounds of the curve, in rising order.
std::vector<SurfaceHit> intersectSurfWithCurve(const Surface& surface, const GCurve& curve);
// On the curve's carrier, nearest to that end and possibly beyond it; none when they do not meet.
std::optional<double> intersectSurfWithCurveNearEnd(const Surface& surface, const GCurve& curve, int end);

// Along the direction onto a plane, keeping id and normalised parameters. None on any other surface, and on a plane
// that contains the direction.
Owner<GCurve> projectCurve(const Surface& surface, const GCurve& curve, const XYZ& direction = {0, 0, 1});
Owner<CurveLoop> projectCurveLoopOntoSurface(const CurveLoop& loop, const XYZ& direction, const Surface& surface);
