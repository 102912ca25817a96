#pragma once
#include "Orbisk/Geometry.h"

// What a cutter leaves of a body. Without a body: all is kept, or all is removed.
struct CutGeometry {
  Owner<Geometry> geometry;
  std::vector<Face*> newFaces;  // made by the cut
  bool allKept = false;
};

// Takes away what a view does not show.
class GenericCutterBase {
 public:
  virtual ~GenericCutterBase() = default;
  virtual Owner<GenericCutterBase> clone() const = 0;
  virtual void transform(const Trf& trf) = 0;
  // Each takes away the side to which its normal points.
  virtual std::vector<Plane> getCuttingPlanes() const = 0;

  // -1 all removed, 0 crossed, 1 all kept.
  int bboxPositionWithRespectToCutter(const Outline& box) const;
  std::optional<CutGeometry> cutGeometry(const Geometry& part) const;  // none when the cut fails
  // The kept pieces, with the curve's id. A curve wholly inside is one piece.
  OwnerArr<GCurve> cutGCurve(const GCurve& curve) const;
};

// Keeps the side opposite to the plane's normal, other than Geometry::cutWithPlaneInPlace.
class GenericPlaneCutter : public GenericCutterBase {
 public:
  explicit GenericPlaneCutter(const Plane& plane, bool = true, bool = false, bool = false) : m_plane(plane) {}
  Owner<GenericCutterBase> clone() const override { return makeOwner<GenericPlaneCutter>(*this); }
  void transform(const Trf& trf) override { m_plane.transform(trf); }
  std::vector<Plane> getCuttingPlanes() const override { return {m_plane}; }

 private:
  Plane m_plane;
};

// Keeps what lies in a box, which may be turned.
class GenericBoxCutter : public GenericCutterBase {
 public:
  explicit GenericBoxCutter(const Outline& box);
  Owner<GenericCutterBase> clone() const override { return makeOwner<GenericBoxCutter>(*this); }
  void transform(const Trf& trf) override;
  std::vector<Plane> getCuttingPlanes() const override { return m_planes; }

 private:
  std::vector<Plane> m_planes;
};
