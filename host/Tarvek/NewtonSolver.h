#pragma once
#include <optional>

// Finds the zero of a function of one unknown.
class NewtonSolver {
 public:
  virtual ~NewtonSolver() = default;
  // None after 50 rounds, at a slope of 0, and where the function has no finite value.
  std::optional<double> solve(double start) const;

 protected:
  struct Sample {
    double residual, slope;
    double scale = 1;  // of the values whose difference the residual is
  };
  virtual std::optional<Sample> evaluate(double t) const = 0;
};
