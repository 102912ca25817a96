#pragma once
#include <optional>

#include "Orbisk/CurveLoop.h"

// Sections of treads and risers: X along the tread with 0 at its front edge's riser line, Y up with 0 at its top, feet.

// The slant of a riser.
struct RiserSlant {
  double tan = 0;     // 0: the riser is upright
  double offset = 0;  // X of its front at the top
  double depth = 0;   // Y of its top
  bool isSlanted() const { return tan > almostZero; }
};

struct RiserSlantSource {
  double treadThickness = 0, riserHeight = 0;
  double run = 0;  // how far the riser leans over its height
  const CurveLoop* nosingProfile = nullptr;
};
// The riser starts behind the nosing profile where that hangs below the tread. None when no room is left for it.
std::optional<RiserSlant> computeRiserSlant(const RiserSlantSource& source);

// A quadrilateral between two heights, as wide at the top as at the bottom; its lines have the ids 0 to 3.
Owner<CurveLoop> createRiserProfile(double x1, double x2, double width, double y1, double y2);

// Y at which a vertical line of that depth below the tread's top first meets the profile; 0 when it misses.
double findLowestOnVertical(const CurveLoop& profile, double x, double depth);
// The extremes of the loop's box; 0 without one.
double minXOf(const CurveLoop* profile);
double minYOf(const CurveLoop* profile);
