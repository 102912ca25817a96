/*
 * Newton's method: each round moves t to where the tangent there crosses zero.
 */
#include "Tarvek/NewtonSolver.h"

#include <algorithm>
#include <cmath>

std::optional<double> NewtonSolver::solve(double t) const {
  constexpr int mostRounds = 50;
  constexpr double relativeError = 1e-10;
  for (int round = 0; round < mostRounds && std::isfinite(t); ++round) {
    const std::optional<Sample> sample = evaluate(t);
    if (!sample || !std::isfinite(sample->residual)) break;
    // The bound is absolute up to a scale of 1 and relative above it: a scale of 1000 accepts a
    // residual of 1e-7.
    if (std::abs(sample->residual) <= relativeError * std::max(1., sample->scale)) return t;
    if (sample->slope == 0) break;
    t -= sample->residual / sample->slope;
  }
  return {};
}
