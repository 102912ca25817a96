#pragma once
#include "sweep/StairsElevationData.h"

class Geometry;

// Where a vertical ray first meets a body.
struct VerticalHit {
  double distance = 0, elevation = 0;
  XYZ normal;

  bool looksUp() const { return normal.z > almostZero; }
  // The slope is that of the direction on the face: none across it, and negative where it descends.
  SurfaceHeight along(const XYZ& direction) const;
};

// The direction is that of the path: an upper face that ends there tells the slope.
std::optional<VerticalHit> castVerticalRay(const Geometry& geometry, const XYZ& origin, bool upwards,
                                           const XYZ& direction = {});
