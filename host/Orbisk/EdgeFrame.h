#pragma once
#include "Orbisk/KernelCurves.h"
#include "Tarvek/Trf.h"

// A circle that turns about an axis. The vector along the axis is as long as its radius.
struct RoundBend {
  Conic middle;
  XYZ axis;
  Interval girth;
};

// The edges of a shape whose faces are planes, cylinders, round or not, and bends of a round profile, between lines and
// conics. They give the exact box of the shape, wherever it is put: only a bend reaches farther than its edges, and
// where its two circles turn back is known.
class EdgeFrame {
 public:
  static std::optional<EdgeFrame> of(const TopoDS_Shape& shape);  // none for any other shape
  Outline box(const Trf& placement = {}) const;

 private:
  bool add(const TopoDS_Face& face);
  bool add(const TopoDS_Edge& edge);

  std::vector<XYZ> m_corners;
  std::vector<Conic> m_arcs;
  std::vector<RoundBend> m_bends;
};
