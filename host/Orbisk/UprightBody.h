#pragma once
#include <Geom_Surface.hxx>

#include "Orbisk/PlanCurve.h"
#include "Orbisk/SolidShape.h"
#include "Tarvek/Vectors.h"

// The heights of a plane, or of a level line that is screwed about an upright axis, over the points of the plan.
struct HeightField {
  XYZ slope;        // of a plane: the rise along x and y
  double base = 0;  // over the origin; of a screw at its middle angle
  bool isScrew = false;
  XYZ axis = {};
  double rise = 0, middle = 0;  // per radian; the angle from which no point is further than half a turn

  static HeightField ofPlane(const XYZ& point, const XYZ& normal);
  double angleOf(const XYZ& point) const;
  double at(const XYZ& point) const;
  bool isLevel() const { return !isScrew && slope == XYZ(); }
  bool isSameAs(const HeightField& other) const;
  // Where both have the same height, as a line through the box around that part of the plan; none when they never do,
  // or along another curve.
  std::optional<PlanCurve> findCrossing(const HeightField& other, const XYZ& low, const XYZ& high) const;
};

// A surface of the kernel: a level line that points at an upright axis and ends before it, screwed about it by any
// angle.
struct Helicoid {
  Handle(Geom_Surface) surface;
  HeightField heights;  // of the turn about the middle of the surface
  double span;          // radians
  UV origin, scale;     // its parameters at the middle angle on the axis; per radian and foot

  static std::optional<Helicoid> read(const Handle(Geom_Surface) & surface);  // none for any other surface
  UV uvAt(const XYZ& point) const;                                            // on that turn
};

// A solid of which each face either stands upright on a line or arc, or has one height over each point of the plan.
struct UprightBody {
  // A face of the second kind.
  struct Cover {
    int face;
    HeightField heights;
    std::vector<PlanCurve> bounds;
    Outline box;
    std::optional<Helicoid> helicoid;  // of a screw

    bool holds(const XYZ& point) const {
      return box.intersects({atHeight(point, box.getMin().z), atHeight(point, box.getMax().z)}, 0) &&
             encloses(bounds, point);
    }
  };
  struct Rim {
    PlanCurve curve;
    HeightField heights;
  };
  struct Wall {
    int face;
    std::vector<Rim> rims;  // the bounds that are not upright
  };
  struct Seam {
    int edge;
    std::vector<Rim> rims;  // none for an upright one
    std::array<XYZ, 2> ends;
    bool holds(const XYZ& point) const;
  };
  std::vector<Cover> covers;
  std::vector<Wall> walls;
  std::vector<Seam> seams;  // all edges

  bool isRound() const;  // somewhere
  struct WallAlong {
    int face;
    PlanCurve curve;  // of the wall, the same way
  };
  // The wall that stands on a curve, at that height over its middle.
  std::optional<WallAlong> findWall(const PlanCurve& curve, double z) const;
};

// None for any other solid.
std::optional<UprightBody> readUprightBody(const SolidShape& solid);
