#pragma once
#include "Orbisk/Surface.h"

// The axes of a level plane are those of the world; of any other, x = unit(Z x normal). y = normal x x.
class Plane : public Surface {
  RUNTIME_CLASS(Plane, Surface)
 public:
  Plane() = default;
  Plane(const XYZ& origin, const XYZ& normal);
  // With axes of its own: unit vectors at right angles, of which y follows from the others.
  Plane(const XYZ& x, const XYZ& /*y*/, const XYZ& normal, const XYZ& origin)
      : m_origin(origin), m_normal(normal), m_xAxis(x) {}
  int surfaceType() const override { return 1; }
  SurfacePoint evaluate(const UV& uv) const override;
  SurfaceProjection projectPntToSurf(const XYZ& point) const override;
  void transform(const Trf& trf) override;

  const XYZ& getOrigin() const { return m_origin; }
  const XYZ& getNorm() const { return m_normal; }
  void getVecs(XYZ& x, XYZ& y, XYZ& normal, XYZ& origin) const;
  XYZ projectPntToPlane(const XYZ& point) const;
  bool isParallelToVec(const XYZ& vector) const override;
  std::optional<XYZ> intersectWithLine(const GLine& line) const;  // none when parallel

 private:
  XYZ m_origin, m_normal{0, 0, 1}, m_xAxis{1, 0, 0};
};
