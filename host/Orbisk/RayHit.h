#pragma once
#include "Orbisk/Geometry.h"

// Where a ray meets a geometry: the distance, the face, and its parameters there.
struct TargetHitStruct {
  double t = 0;
  const Face* face = nullptr;
  double u = 0, v = 0;
};

// The nearest hit with t >= 0; faces count from either side, and an origin on a face gives 0.
std::optional<TargetHitStruct> rayHitsTarget(const XYZ& origin, const XYZ& direction, const Geometry& geometry,
                                             double tolerance);
