#pragma once
#include "Orbisk/Edge.h"
#include "Orbisk/Face.h"
#include "Orbisk/ShapeOperations.h"

// The solids of a `Geometry`: a shape, and node data for each of its faces in the order of the shape. Edges have data
// from the moment when somebody asks for them.
class SolidBody {
  RUNTIME_RECORD(SolidBody, NoBase)
 public:
  SolidBody() = default;
  explicit SolidBody(SolidShapePtr shape);  // faces without ids
  SolidBody(SolidBody&&) = default;
  SolidBody& operator=(SolidBody&&) = default;
  SolidBody copy() const;

  bool isEmpty() const { return m_faces.empty(); }
  const SolidShapePtr& getShape() const { return m_shape; }
  // Whether anything else may need the shape or a part of it.
  bool isShared() const;
  OwnerArr<Face>& getFaces() { return m_faces; }
  const OwnerArr<Face>& getFaces() const { return m_faces; }
  bool hasEdgeData() const { return !m_edges.empty(); }
  OwnerArr<Edge>& getEdges();
  const OwnerArr<Edge>& getEdges() const { return const_cast<SolidBody*>(this)->getEdges(); }

  // The same data on another shape with the same faces, a moved one for instance.
  void replaceShape(SolidShapePtr shape);
  // Side by side, without a union.
  void append(SolidBody other);
  // Whether there are data for just the faces and edges of the shape; stored ones may differ.
  bool isConsistent() const;
  // Lets faces and edges know their shape; after the stored fields were replaced.
  void link();

  // A derived shape with the data of the faces and edges that it comes from.
  static SolidBody derive(DerivedShape derived, const std::vector<const SolidBody*>& operands);

 private:
  SolidShapePtr m_shape;
  OwnerArr<Face> m_faces;
  OwnerArr<Edge> m_edges;
};
