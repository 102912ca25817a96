#pragma once
#include "sweep/StairsElevationData.h"

class Geometry;

// Where a vertical ray first meets a body.
struct VerticalHit {
  double distance = 0, elevation = 0;
  XYZ normal;

  bool looksUp() const { return normal.z > almostZero; }
  double getTilt() const;  // of the normal against the vertical, 0..pi
  // The slope is negative where the face descends in the direction.
  SurfaceHeight along(const XYZ& direction) const;
};

// The direction is that of the path: an upper face that ends there tells the slope.
std::optional<VerticalHit> castVerticalRay(const Geometry& geometry, const XYZ& origin, bool upwards,
                                           const XYZ& direction = {});
