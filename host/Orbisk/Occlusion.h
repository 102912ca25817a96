#pragma once
#include <array>
#include <vector>

#include "Tarvek/Outline.h"
#include "Tarvek/XYZ.h"

// Triangles as seen by somebody who looks along +Z, and what they leave of a line. The kernel's own hider loses the
// outlines of long round bars, which every railing has.
class Occlusion {
 public:
  struct Triangle {
    std::array<XYZ, 3> corners;  // clockwise in X and Y: it faces the eye
    double slack = 0;            // what lies less far behind its plane is seen
  };
  explicit Occlusion(std::vector<Triangle> triangles);

  // In ascending order, as fractions of the line.
  std::vector<Interval> visibleParts(const XYZ& from, const XYZ& to) const;

 private:
  struct Box {
    XYZ low, high;
    void grow(const XYZ& point);
  };
  // A range of the triangles. Its first half is the next node; a leaf has no second one.
  struct Node {
    Box box;
    std::size_t begin, end, secondHalf = 0;
  };
  void divide(std::size_t begin, std::size_t end);
  void addHiddenParts(std::size_t node, const XYZ& from, const XYZ& to, std::vector<Interval>& hidden) const;

  std::vector<Triangle> m_triangles;
  std::vector<Node> m_nodes;
};
