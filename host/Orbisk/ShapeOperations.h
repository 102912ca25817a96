#pragma once
#include "Orbisk/Plane.h"
#include "Orbisk/SolidShape.h"

enum class BooleanKind { Union = 0, Difference = 1, Common = 2 };

// What an operation made of its operands. Their faces are counted in one row, body after body; every face of the result
// knows the first one that it is a part of, or -1. The same for edges, when they were asked for.
struct DerivedShape {
  SolidShapePtr shape;
  std::vector<int> faces, edges;
};

// All at once: each body of the first row with each of the second. None when the kernel fails. A result without faces
// is a success.
std::optional<DerivedShape> combineShapes(const std::vector<SolidShapePtr>& first,
                                          const std::vector<SolidShapePtr>& second, BooleanKind kind,
                                          bool withEdges = false);
// The same without any short cut.
std::optional<DerivedShape> combineByKernel(const std::vector<SolidShapePtr>& first,
                                            const std::vector<SolidShapePtr>& second, BooleanKind kind,
                                            bool withEdges = false);
// What lies on the side to which the normal points. The cut face comes from the number behind the body's last face.
std::optional<DerivedShape> cutShape(const SolidShapePtr& shape, const Plane& plane, bool withEdges = false);
// Ends a body on a surface that crosses it: the part with the given end face is dropped, and the new end comes from
// that face. Only the stretch of the surface around the points counts.
std::optional<DerivedShape> trimShapeEnd(const SolidShapePtr& shape, int endFace, const Surface& surface,
                                         const std::vector<XYZ>& around);
// Sews faces to one body; `faces` are numbered over all shapes in their order, as in the result.
std::optional<DerivedShape> sewShapes(const std::vector<SolidShapePtr>& shapes, const std::vector<int>& leftOut);

// The same for single faces, with their edges. A tool is an edge in the face or a sheet across it; each has one number,
// behind those of the face's edges.
std::optional<DerivedShape> splitFaceShape(const SolidShapePtr& face, const std::vector<SolidShapePtr>& tools);
std::optional<DerivedShape> combineFaceShapes(const SolidShapePtr& first, const SolidShapePtr& second,
                                              BooleanKind kind);

// What own code makes of all shapes; none when it cannot read one of them.
template <class Body>
std::optional<std::vector<Body>> readEach(const std::vector<SolidShapePtr>& shapes,
                                          std::optional<Body> (*read)(const SolidShape&)) {
  std::vector<Body> bodies;
  for (const SolidShapePtr& shape : shapes) {
    std::optional<Body> body = read(*shape);
    if (!body) return {};
    bodies.push_back(std::move(*body));
  }
  return bodies;
}

std::vector<DerivedShape> componentsOf(const SolidShapePtr& shape, bool withEdges = false);  // its solids
SolidShapePtr joinShapes(const std::vector<SolidShapePtr>& shapes);  // side by side; faces in their order
std::optional<double> volumeOf(const SolidShape& shape);
bool isValidShape(const SolidShape& shape);                                       // thorough and slow
std::optional<double> distanceBetween(const SolidShape& a, const SolidShape& b);  // 0 where they overlap; slow too

// The numbers below the count that the links join, each group and all of them in rising order.
std::vector<std::vector<std::size_t>> linkedGroups(std::size_t count,
                                                   const std::vector<std::pair<std::size_t, std::size_t>>& links);
