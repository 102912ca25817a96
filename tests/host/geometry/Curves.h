/*
 * Compares points within a tolerance, printing the actual one on failure, and builds bounded arcs
 * whose angles are measured from the x axis.
 */
#pragma once
#include <gtest/gtest.h>

#include "Lumora/GCurve.h"
#include "Tarvek/Vectors.h"

inline void expectAt(const XYZ& actual, const XYZ& expected, double tolerance = 1e-9) {
  EXPECT_LE(vecDist(actual, expected), tolerance) << actual.x << ", " << actual.y << ", " << actual.z;
}

inline Owner<GCurve> arc(const XYZ& centre, double radius, double from, double to, const XYZ& normal = zAxis) {
  Owner<GArc> result = makeOwner<GArc>(centre, normal, XYZ(1, 0, 0), radius);
  result->boundCurve(from, to);
  return result;
}
