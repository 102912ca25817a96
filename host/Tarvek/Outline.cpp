/*
 * Grows boxes and tests boxes and intervals for a common part, axis by axis. A default box has its
 * minimum far above its maximum, so the first point replaces both ends without a special case.
 */
#include "Tarvek/Outline.h"

void Outline::grow(const XYZ& p) {
  m_min = {std::min(m_min.x, p.x), std::min(m_min.y, p.y), std::min(m_min.z, p.z)};
  m_max = {std::max(m_max.x, p.x), std::max(m_max.y, p.y), std::max(m_max.z, p.z)};
}

void Outline::grow(const Outline& other) {
  // The corners of an empty box are huge sentinels; growing by them would stretch this box over
  // everything.
  if (other.isEmpty()) return;
  grow(other.m_min);
  grow(other.m_max);
}

bool Outline::intersects(const Outline& other, double tolerance) const {
  const auto overlap = [tolerance](double min0, double max0, double min1, double max1) {
    // At tolerance 0 boxes that touch still count; a negative tolerance demands a real overlap.
    return min0 <= max1 + tolerance && min1 <= max0 + tolerance;
  };
  return !isEmpty() && !other.isEmpty() && overlap(m_min.x, m_max.x, other.m_min.x, other.m_max.x) &&
         overlap(m_min.y, m_max.y, other.m_min.y, other.m_max.y) &&
         overlap(m_min.z, m_max.z, other.m_min.z, other.m_max.z);
}

XYZ Outline::getCorner(int i) const {
  return {i == 1 || i == 2 ? m_max.x : m_min.x, i >= 2 ? m_max.y : m_min.y, m_min.z};
}

void Envelope::grow(const UV& p) {
  m_min = {std::min(m_min.u, p.u), std::min(m_min.v, p.v)};
  m_max = {std::max(m_max.u, p.u), std::max(m_max.v, p.v)};
}

void Envelope::grow(const Envelope& other) {
  if (other.isEmpty()) return;
  grow(other.m_min);
  grow(other.m_max);
}

std::optional<Interval> intersectTwoIntervals(const Interval& a, const Interval& b, double tolerance) {
  // Disjoint inputs give a negative length: 0..1 and 3..4 become 3..1, length -2.
  const Interval common{std::max(a.start, b.start), std::min(a.end, b.end)};
  if (common.length() > tolerance) return common;
  return {};
}
