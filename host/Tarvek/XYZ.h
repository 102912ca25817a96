/*
 * Defines plain coordinate values for space and for a parameter plane, usable in constant
 * expressions. Arithmetic works component by component and returns new values, and the compound
 * assignments are built on it.
 */
#pragma once
#include "Tarvek/Numbers.h"

class ARuntimeClass;

// A point or a vector in model space, in feet.
struct XYZ {
  double x = 0, y = 0, z = 0;

  static constexpr bool storedAsNumbers = true;
  static ARuntimeClass* s_GetARunTimeClass();

  constexpr XYZ() = default;
  constexpr XYZ(double x, double y, double z) : x(x), y(y), z(z) {}

  // Exact, component by component: a rounding error makes two points differ, and a NaN is unequal
  // even to itself. vecAlmostEqual has the tolerance.
  constexpr bool operator==(const XYZ&) const = default;
  constexpr XYZ operator+(const XYZ& o) const { return {x + o.x, y + o.y, z + o.z}; }
  constexpr XYZ operator-(const XYZ& o) const { return {x - o.x, y - o.y, z - o.z}; }
  constexpr XYZ operator-() const { return {-x, -y, -z}; }
  constexpr XYZ operator*(double f) const { return {x * f, y * f, z * f}; }
  // A zero divisor is not caught here; vecUnit checks the length before it divides.
  constexpr XYZ operator/(double f) const { return {x / f, y / f, z / f}; }
  constexpr XYZ& operator+=(const XYZ& o) { return *this = *this + o; }
  constexpr XYZ& operator-=(const XYZ& o) { return *this = *this - o; }
  constexpr XYZ& operator*=(double f) { return *this = *this * f; }
};

constexpr XYZ operator*(double f, const XYZ& v) { return v * f; }

struct UV {
  static constexpr bool storedAsNumbers = true;
  double u = 0, v = 0;
  constexpr bool operator==(const UV&) const = default;
};
