#pragma once
#include "Tarvek/Trf.h"

#include <optional>
#include <vector>

class Geometry;

// A straight bit of an edge, or of the outline of a curved face.
struct VisibleLine {
  XYZ from, to;
  std::size_t body = 0;
  int edge = -1;  // of the body's solids; -1 on an outline
};

// What one sees of the solids who looks along +Z, from meshes of about that fineness in feet. Edges that are not shown
// count only where they are outlines. None when the kernel fails.
std::optional<std::vector<VisibleLine>> findVisibleLines(const std::vector<const Geometry*>& bodies, double fineness);
