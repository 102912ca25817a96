#pragma once
#include "Tarvek/Outline.h"
#include "Tarvek/Trf.h"

#include <optional>
#include <vector>

class Face;
class GCurve;
class Geometry;

// A straight bit of an edge, or of the outline of a curved face.
struct VisibleLine {
  XYZ from, to;
  std::size_t body = 0;
  int edge = -1;  // of the body's solids; -1 on an outline
};

// What lies before somebody who looks along +Z. Solids and loose faces hide what is behind them.
struct Scene {
  std::vector<const Geometry*> bodies;
  std::vector<const Face*> faces = {};
  std::vector<const GCurve*> curves = {};
};
struct VisibleParts {
  std::vector<VisibleLine> edges;             // of the bodies
  std::vector<std::vector<Interval>> curves;  // of each the stretches of its parameter
};
// From meshes of about that fineness in feet. Edges that are not shown count only where they are outlines. None when
// the kernel fails.
std::optional<VisibleParts> findVisibleParts(const Scene& scene, double fineness);
