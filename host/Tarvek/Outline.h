#pragma once
#include <optional>

#include "Tarvek/XYZ.h"

// A box along the axes; empty until it is grown.
class Outline {
 public:
  static constexpr bool storedAsNumbers = true;

  Outline() = default;
  Outline(const XYZ& minimum, const XYZ& maximum) : m_min(minimum), m_max(maximum) {}

  bool isEmpty() const { return m_min.x > m_max.x; }
  const XYZ& getMin() const { return m_min; }
  const XYZ& getMax() const { return m_max; }
  void grow(const XYZ& point);
  void grow(const Outline& other);
  bool intersects(const Outline& other, double tolerance) const;
  // i = 0..3: (min,min), (max,min), (max,max), (min,max), at the lowest z.
  XYZ getCorner(int i) const;

 private:
  XYZ m_min{1e300, 1e300, 1e300}, m_max{-1e300, -1e300, -1e300};
};

// The same in two coordinates. Spiral runs keep (radius, angle) in it, so it is no plan box.
class Envelope {
 public:
  static constexpr bool storedAsNumbers = true;

  bool isEmpty() const { return m_min.u > m_max.u; }
  const UV& getMin() const { return m_min; }
  const UV& getMax() const { return m_max; }
  void grow(const UV& point);
  void grow(const Envelope& other);

 private:
  UV m_min{1e300, 1e300}, m_max{-1e300, -1e300};
};

struct Interval {
  double start = 0, end = 0;
  double length() const { return end - start; }
};
// The common part when it is longer than the tolerance.
std::optional<Interval> intersectTwoIntervals(const Interval& a, const Interval& b, double tolerance);
