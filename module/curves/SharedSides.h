#pragma once
#include <span>
#include <vector>

#include "Orbisk/CurveLoop.h"
#include "Tarvek/Numbers.h"

// The sides of the solids that are combined with each other, in plan. Heights do not count.
//
// Booleans fail or lose parts where two faces are meant to be one and lie a hair apart. So before anything is extruded
// its outline takes over the sides that it runs along, and the corners next to its own, but for the rounding of a
// drawing. A side that vanishes drops out. Trimmed curves may end next to each other; they get one corner, also where
// nothing is shared.
class SharedSides {
 public:
  void add(const GCurve& side);
  void add(const CurveLoop& outline);

  // Its sides and corners go to shared ones that are as near as that.
  void giveTo(CurveLoop& outline, double nearness = vertexTolerance) const;
  // For what is cut out of the others: its lines also bend where those have a corner beside them. The outlines that
  // come after it share its sides as well.
  void join(CurveLoop& outline, double nearness = vertexTolerance);
  // For corners that are no outline's, in a row across a body: where it runs along a side it keeps in line with that,
  // also beyond its ends.
  void giveTo(std::span<XYZ> row) const;

 private:
  struct Side {
    Owner<GCurve> curve;
    Outline box;  // in plan
  };
  // Those that the outline may touch, at its height.
  std::vector<Owner<GCurve>> copyBeside(const CurveLoop& outline) const;
  // The nearest shared corner.
  std::optional<XYZ> findEndAt(const XYZ& point, double nearness = vertexTolerance) const;
  // That corner, else the nearest place on a side beside the point.
  XYZ findPlaceFor(const XYZ& point) const;

  std::vector<Side> m_sides;
};
