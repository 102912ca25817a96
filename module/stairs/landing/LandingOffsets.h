#pragma once
#include <array>

// How far the sides of a landing stand out from its runs, feet: each at the previous and at the current one. What lies
// between follows from them.
struct LandingOffsets {
  using Side = std::array<double, 2>;
  Side left{}, right{};

  Side& of(int side) { return side == 0 ? left : right; }
  LandingOffsets operator+(const LandingOffsets& more) const {
    return {{left[0] + more.left[0], left[1] + more.left[1]}, {right[0] + more.right[0], right[1] + more.right[1]}};
  }
  // As one walks over the landing the other way.
  LandingOffsets reversed() const { return {{right[1], right[0]}, {left[1], left[0]}}; }
};
