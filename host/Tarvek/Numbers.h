#pragma once
#include <cmath>

// Tolerances of the whole system, in feet.
inline constexpr double almostZero = 1e-9;
inline constexpr double shortCurveTolerance = 0.0025602645572916664;
inline constexpr double vertexTolerance = 0.0005233832795;
inline constexpr double pi = 3.14159265358979323846;
inline constexpr double twoPi = 2 * pi;

inline bool doublesAlmostEqual(double a, double b) {
  const double size = std::abs(a) + std::abs(b);
  return size < almostZero || std::abs(a - b) <= almostZero * size;
}

// Adds or takes whole periods until the value lies within half a period of the centre.
double putInRange(double value, double centre, double period);
