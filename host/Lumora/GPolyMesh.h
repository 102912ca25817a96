#pragma once
#include <array>
#include <optional>
#include <vector>

#include "Tarvek/Trf.h"

// Triangles over shared points.
struct FacetedTopology {
  std::vector<XYZ> vertices;
  std::vector<std::array<int, 3>> triangles;  // counter-clockwise about their normals

  std::array<XYZ, 3> getCorners(std::size_t triangle) const;
  XYZ getNormal(std::size_t triangle) const;  // zero for one without area
};

class GPolyMesh {
 public:
  explicit GPolyMesh(FacetedTopology topology) : m_topology(std::move(topology)) {}
  const FacetedTopology& getFacetedTopology() const { return m_topology; }

 private:
  FacetedTopology m_topology;
};

// The least flat that holds points: 0 a point, 1 a line along x, 2 a plane of x and y, 3 all space.
struct AffineSpan {
  int dimension = 0;
  Trf frame;             // at the first point
  double deviation = 0;  // of the point that lies farthest from the flat
};
std::optional<AffineSpan> findAffineSpanOfPoints(const std::vector<XYZ>& points, double tolerance);  // none without any
