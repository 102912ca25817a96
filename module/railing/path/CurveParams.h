#pragma once
#include <vector>

#include "Tarvek/Outline.h"

// The parameters at which a curve is split, in rising order. Those closer than a short curve count as one, and none
// lies inside a stretch that is to stay whole.
class CurveParams {
 public:
  // Both answer whether it was added; what was there first stays.
  bool insert(double param);
  bool insertInterval(const Interval& stretch);  // with its ends

  const std::vector<double>& values() const { return m_params; }

 private:
  std::vector<double> m_params;
  std::vector<Interval> m_intervals;
};
