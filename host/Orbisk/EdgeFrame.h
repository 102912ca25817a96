#pragma once
#include "Orbisk/KernelCurves.h"
#include "Tarvek/Trf.h"

// The edges of a shape whose faces are planes and cylinders, round or not, between lines and conics. Such a face
// reaches no farther than its edges, so that they give the exact box of the shape, wherever it is put.
class EdgeFrame {
 public:
  static std::optional<EdgeFrame> of(const TopoDS_Shape& shape);  // none for any other shape
  Outline box(const Trf& placement = {}) const;

 private:
  bool add(const TopoDS_Edge& edge);

  std::vector<XYZ> m_corners;
  std::vector<Conic> m_arcs;
};
