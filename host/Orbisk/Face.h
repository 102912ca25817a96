#pragma once
#include "Orbisk/CurveLoop.h"
#include "Orbisk/Surface.h"

class SolidShape;
using SolidShapePtr = std::shared_ptr<const SolidShape>;

// Where a point lies as seen along the normal of a face.
namespace WithinState {
inline constexpr int outside = 0, inside = 1, onBoundary = 2;
}

// What a face covers: the surface, and the loops in it. Without loops the envelope is the limit.
struct FaceShape {
  RUNTIME_RECORD(FaceShape, NoBase)
 public:
  Owner<Surface> surface;
  OwnerArr<CurveLoop> loops;
  Envelope envelope;
  bool reversed = false;  // the face's normal is the opposite of the surface's

  void growEnvelopeToLoops();
};

// A piece of a surface within loops of curves, the outer loop first, each counter-clockwise about the normal. A loose
// face owns both; a face without loops is limited by its envelope. A face of a solid reads them from the solid when
// they are first asked for. The tag is the face's id.
class Face : public GNode {
  RUNTIME_CLASS(Face, GNode)
 public:
  static constexpr std::uint32_t ofSolidFlag = 0x80000;

  Face() = default;
  explicit Face(Owner<Surface> surface);  // a sheet without loops, as wide as the window of the surface
  Face(Owner<Surface> surface, OwnerArr<CurveLoop> loops);
  Face(SolidShapePtr solid, int index);
  int kindNumber() const override { return 15; }
  void fieldsReplaced() override;
  // A loose face, also of a face of a solid.
  Owner<Face> copy() const;
  Owner<Face> standAloneCopyWithoutOwnership() const { return copy(); }

  bool isOfSolid() const { return m_solid != nullptr; }
  const Surface* getSurface() const { return carrier().surface.get(); }
  bool isPlanar() const;
  ElementId getMaterialId() const { return m_materialId; }
  void setMaterialId(ElementId id) { m_materialId = id; }
  ElementId getRenderStyleId() const { return m_materialId; }
  void setRenderStyleId(ElementId id) { m_materialId = id; }
  // The pattern that a drawing fills it with: that of this style or material.
  ElementId getFillPatternId() const { return m_fillPatternId; }
  Err applyFillPattern(ElementId source) {
    m_fillPatternId = source;
    return ErrCode::ok;
  }
  // Parts of the face with a look of their own. They move with it, and do not outlast a change of its shape.
  void acquireOneFaceRegion(Owner<Face> region) { m_regions.append(std::move(region)); }
  const OwnerArr<Face>& getFaceRegions() const { return m_regions; }
  bool isFaceVisible() const { return getVisibleType() == VisibleType::Shown; }
  bool isActive() const { return m_active; }
  void setInactive() { m_active = false; }
  void setEdgesVisibleType(VisibleType type);

  const OwnerArr<CurveLoop>& getEdgeLoops() const { return shape().loops; }
  OwnerArr<CurveLoop> getEdgeLoopsAsCurveLoops() const;  // copies
  const CurveLoop* getFirstLoop() const { return getEdgeLoops().empty() ? nullptr : getEdgeLoops()[0].get(); }
  // Bounds a loose face by the loop, brought onto its surface along Z. On other surfaces than planes it must lie there.
  Err projectCurveLoopOnto(const CurveLoop& loop);
  // Its curves carry the tags of the edges.
  CurveLoop* getFirstLoopForWrite() { return m_own.loops.empty() ? nullptr : m_own.loops[0].get(); }
  // Copies of the loops that run counter-clockwise about the normal, and of the holes.
  void getOuterLoops(OwnerArr<CurveLoop>* outer, OwnerArr<CurveLoop>* inner) const;
  // Turns the normal and the loops around.
  void flipDir();
  bool isReversed() const { return carrier().reversed; }
  bool loopsOrientOk() const;
  bool runsCounterClockwise(const CurveLoop& loop) const;  // a loop in its surface, about its normal

  // The normal points out of the solid.
  SurfacePoint evaluate(const UV& uv) const;
  const Envelope& getEnvelope() const { return shape().envelope; }
  void updateEnvelopeForPnt(const UV& uv) { m_own.envelope.grow(uv); }
  bool isPntWithinEnvelope(const UV& uv, double tolerance) const;
  std::optional<SurfacePoint> evaluateAtCenterOfEnvelope() const;
  SurfaceProjection projectPntToSurf(const XYZ& point) const { return getSurface()->projectPntToSurf(point); }
  // The point is first projected along the normal.
  Err pntxyzWithinFace(const XYZ& point, double tolerance, int& state) const;
  Err isPntWithinFace(const XYZ& point, double tolerance, int& state) const {
    return pntxyzWithinFace(point, tolerance, state);
  }

  // A loose face moves; one of a solid moves with it.
  Err transform(const Trf& trf) override;
  Outline computeOwnOutline(const Trf& placement) const override;
  Outline computeBBox() const;
  // Tag, style, flags, material.
  void assignNodeData(const Face& other);
  // For the owner of a solid.
  void linkTo(SolidShapePtr solid, int index);

 private:
  const FaceShape& shape() const;
  // The same, perhaps still without the loops and the envelope, which take far longer to read.
  const FaceShape& carrier() const;

  ElementId m_materialId, m_fillPatternId;
  OwnerArr<Face> m_regions;
  bool m_active = true;
  FaceShape m_own;
  // Of a face of a solid.
  SolidShapePtr m_solid;
  int m_index = 0;
  mutable Owner<FaceShape> m_read;
};
using GFace = Face;

// A planar face from one closed loop, or from an outer loop and its holes. None when a loop is open, crosses itself or
// leaves the plane. Without a plane the normal is the side from which the outer loop runs counter-clockwise.
Owner<Face> createPlanarFace(const OwnerArr<CurveLoop>& loops, const Plane* plane = nullptr);
Owner<Face> createFaceByCurveLoop(const CurveLoop& loop, const Plane* plane = nullptr);

// The raw parameter of a vertical line inside the trimmed face; the highest one when there are several.
std::optional<double> intersectFaceWithLine(const Face& face, const GLine& line);
