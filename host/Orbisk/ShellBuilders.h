#pragma once
#include "Orbisk/ShapeOperations.h"
#include "Orbisk/SolidBuilders.h"

// Shells that are put together face by face, which is a hundred times faster than cutting them to shape.

// The solid inside faces that share their edges, each with its key.
using NamedFaces = std::vector<std::pair<TopoDS_Face, FaceHist>>;
BuiltSolid closeShell(const NamedFaces& faces);
// What an operation made of faces with these keys. Other faces get the key of the cap.
std::optional<BuiltSolid> renamed(std::optional<DerivedShape> shape, const std::vector<FaceHist>& keys,
                                  const FaceHist& cap = {});
struct Stretch {
  XYZ direction;  // a unit vector
  Plane end;
  SolidKeys keys;
};
// A loop of lines, arcs and ellipses along one straight stretch after the other, without calls of the kernel's
// algorithms. None where planes cross within the body, those between stretches by more than a hair. A closed row has no
// ends.
std::optional<BuiltSolid> buildRings(const CurveLoop& profile, const Plane& start,
                                     const std::vector<Stretch>& stretches, bool isClosed = false);
double distanceAlong(const XYZ& point, const XYZ& direction, const Plane& plane);

// A rigid motion that starts at time 0, and is known beyond its range too.
struct Motion {
  struct Axis {
    XYZ point, direction;
  };
  std::function<Trf(double time)> at;
  Interval range;
  double step = 0;           // a time over which a polynomial of degree 5 follows it
  std::optional<Axis> axis;  // of a screw, whose time is the angle

  XYZ travel(const XYZ& point, double time) const;  // its velocity
  // When the point meets the surface, nearest to that time.
  std::optional<double> meeting(const XYZ& point, const Surface& surface, double near) const;
};
// The body that the profile, whose arcs span a quarter turn at most, passes through. With a cap its end lies on that
// plane.
std::optional<BuiltSolid> buildCarried(const CurveLoop& profile, const Motion& motion,
                                       const std::array<const Plane*, 2>& caps, const SolidKeys& keys);
