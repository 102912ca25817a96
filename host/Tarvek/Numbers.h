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
  return size < almostZero || (std::isfinite(size) ? std::abs(a - b) <= almostZero * size : a == b);
}

// The root of f between a and b, where f has opposite signs.
template <class Function>
double findRoot(const Function& f, double a, double b) {
  double atA = f(a), atB = f(b);
  // False position; halving the value of the end that stays makes both ends close in.
  for (int i = 0; i < 200 && atB != 0 && atA != atB; ++i) {
    const double next = (a * atB - b * atA) / (atB - atA), atNext = f(next);
    if ((atNext < 0) != (atB < 0)) {
      a = b;
      atA = atB;
    } else {
      atA /= 2;
    }
    const bool settled = std::abs(next - b) <= 1e-15 * (1 + std::abs(b));
    b = next;
    atB = atNext;
    if (settled) break;
  }
  return b;
}

// Adds or takes whole periods until the value lies within half a period of the centre.
double putInRange(double value, double centre, double period);
