#pragma once
#include "Orbisk/CurveLoop.h"
#include "Orbisk/Surface.h"
#include "Tarvek/StoredObject.h"

class TopoDS_Edge;
class TopoDS_Face;
class TopoDS_Shape;

struct FaceSurface {
  Owner<Surface> surface;
  bool reversed = false;  // the normal of the surface points into the solid
};

// A shape of the solid kernel, with its faces and edges numbered. It never changes, so that copies of a body share it.
// Kernel types are complete in the source files of this folder only.
class SolidShape {
 public:
  explicit SolidShape(const TopoDS_Shape& shape);
  ~SolidShape();

  const TopoDS_Shape& shape() const;
  int numFaces() const;
  const TopoDS_Face& face(int i) const;
  int findFace(const TopoDS_Shape& face) const;  // or -1
  int numEdges() const;
  const TopoDS_Edge& edge(int i) const;
  int findEdge(const TopoDS_Shape& edge) const;  // or -1
  std::array<XYZ, 2> endsOfEdge(int edge) const;
  std::vector<int> facesOfEdge(int edge) const;
  // The outward normal of a face at a normalised parameter of one of its edges.
  XYZ normalAt(int face, int edge, double along = 0.5) const;
  // Whether the edge has two faces, and they meet flatter than the angle all along it.
  bool isSmoothAcross(int edge, double angle) const;
  const Outline& box() const;
  Outline boxAt(const Trf& placement) const;
  const Outline& roughBox() const;  // far cheaper for wound and free faces, where it may be too wide
  // A face that a ray meets, and the distance to it. The nearest comes first; one face may be found twice in one place.
  using Hit = std::pair<int, double>;
  std::vector<Hit> findHits(const XYZ& origin, const XYZ& direction, double tolerance) const;
  std::optional<Hit> firstHit(const XYZ& origin, const XYZ& direction, double tolerance) const;

  // Whether another shape may hold the same faces, as results of operations do. Operations note it on both.
  bool sharesParts() const { return m_sharesParts; }
  void noteSharedParts() const { m_sharesParts = true; }

  // Planes have the outward normal, whatever the kernel's.
  FaceSurface readSurface(int face) const;
  // The outer loop first, each counter-clockwise about the outward normal for an observer on the face.
  // `edges` gets the number of each curve's edge.
  OwnerArr<CurveLoop> readLoops(int face, std::vector<std::vector<int>>* edges = nullptr) const;
  // Lines, arcs, ellipses and upright helices as such, everything else as a spline.
  Owner<GCurve> readEdge(int edge) const;

  // Faces and edges keep their numbers. None for a transform that scales.
  std::shared_ptr<const SolidShape> transformed(const Trf& trf) const;

  StoredValue store() const;
  // Throws CorruptDataException for damaged bytes and for a shape with parts missing.
  static std::shared_ptr<const SolidShape> load(const StoredValue& stored);

 private:
  struct Parts;
  std::unique_ptr<Parts> m_parts;
  std::string m_storedBytes;  // of a loaded one, which is stored again as it was: the kernel's reader rounds
  mutable bool m_sharesParts = false;
};
using SolidShapePtr = std::shared_ptr<const SolidShape>;

// The surface under a face of a shape, where no simpler class serves.
class FaceCarrier : public Surface {
  RUNTIME_CLASS(FaceCarrier, Surface)
 public:
  FaceCarrier() = default;
  FaceCarrier(SolidShapePtr shape, int face) : m_shape(std::move(shape)), m_face(face) {}
  SurfacePoint evaluate(const UV& uv) const override;
  SurfaceProjection projectPntToSurf(const XYZ& point) const override;
  bool isParallelToVec(const XYZ& vector) const override;
  void transform(const Trf& trf) override;
  void fieldsReplaced() override;
  const TopoDS_Face& getFace() const { return m_shape->face(m_face); }

 private:
  const std::vector<std::pair<UV, XYZ>>& samples() const;

  SolidShapePtr m_shape;
  int m_face = 0;
  mutable std::vector<std::pair<UV, XYZ>> m_samples;  // a grid over the face, made when first asked for
};
