#pragma once
#include "Orbisk/SolidShape.h"

// A solid with plane faces and straight edges, as plain numbers.
struct Polyhedron {
  struct Segment {
    XYZ from, to;
    int edge = -1;  // of the shape

    bool holds(const XYZ& point, double nearness) const;
  };
  struct Facet {
    XYZ normal;                   // outward
    std::vector<Segment> bounds;  // in any order, the face on their left
    Outline box = {};

    double heightOf(const XYZ& point) const;
    // For a point of its plane. Of two facets in one plane just one holds a point of their common edge.
    bool holds(const XYZ& point) const;
  };
  // An edge at which a face goes on but for a hair. The planes of the two alone do not tell where they meet.
  struct Crease {
    XYZ point, across;  // the direction lies in the faces, square to the edge
    Outline box;
  };
  std::vector<Facet> facets;  // in the order of the shape's faces
  std::vector<Crease> creases;
  Outline box;
  // Points that are nearer to a plane or line than this lie on it: a fifth of the kernel's tolerance, or twice as much
  // as corners lie beside their own faces. These do so where faces fell together that lay a hair apart.
  double tolerance = 2e-8;

  bool encloses(const XYZ& point) const;  // for a point that is not on a facet
};

// None when a face or an edge is bent.
std::optional<Polyhedron> readPolyhedron(const SolidShape& solid);

// A part of a face, by its corners, counter-clockwise about the outward normal.
struct Patch {
  std::vector<XYZ> corners;
  XYZ normal;
  int face = -1;
};
// The solids that the patches enclose. Patches of one face, which follow each other, are joined; every face of the
// result names that number. Corners that are nearer to each other than twice the tolerance are one. None unless each
// edge has just two faces and each shell is the outside of a solid.
struct DerivedShape;
std::optional<DerivedShape> joinPatches(const std::vector<Patch>& patches, double tolerance = Polyhedron().tolerance);
