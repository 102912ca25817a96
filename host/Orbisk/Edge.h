#pragma once
#include "Lumora/GCurve.h"

class Face;
class SolidShape;
using SolidShapePtr = std::shared_ptr<const SolidShape>;

// An edge of a solid: node data of its own, the curve is read from the solid when asked for. Its geometry owns it.
class Edge : public GNode {
  RUNTIME_CLASS(Edge, GNode)
 public:
  int kindNumber() const override { return 27; }

  // Runs counter-clockwise about the normal of the first face.
  Owner<GCurve> convertToCrv() const;
  XYZ getEnd(int end) const;
  int numFaces() const { return static_cast<int>(m_faces.size()); }
  const Face* getFace(int i) const { return i < numFaces() ? m_faces[static_cast<std::size_t>(i)] : nullptr; }
  // At the middle of the edge, out of the solid.
  XYZ getFaceNormal(int i) const;
  bool isSingleSided() const { return numFaces() < 2; }
  bool isActive() const { return m_active; }
  void setInactive() { m_active = false; }
  // Stretches of a shown edge that are not drawn, in normalised parameters. They do not outlast a change of the solid.
  void hideStretch(const Interval& stretch) {
    m_hiddenStretches.insert(m_hiddenStretches.end(), {stretch.start, stretch.end});
  }
  bool hasHiddenStretches() const { return !m_hiddenStretches.empty(); }
  std::vector<Interval> getShownStretches() const;  // rising

 private:
  friend class SolidBody;
  bool m_active = true;
  Arr<double> m_hiddenStretches;  // start and end by turns
  SolidShapePtr m_solid;
  int m_index = 0;
  std::vector<const Face*> m_faces;
};
using GEdge = Edge;
