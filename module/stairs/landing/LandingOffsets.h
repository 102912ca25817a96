#pragma once
#include <array>

// How far the sides of a landing stand out from its runs, feet: each at the previous and at the current one. What lies
// between follows from them.
struct LandingOffsets {
  using Side = std::array<double, 2>;
  Side left{}, right{};

  Side& of(int side) { return side == 0 ? left : right; }
  // As one walks over the landing the other way.
  LandingOffsets reversed() const { return {{right[1], right[0]}, {left[1], left[0]}}; }
};
