/*
 * Keeps split parameters sorted and apart. A single one is refused near a known one or within a
 * whole stretch; a stretch is refused if it overlaps a known one, and otherwise clears what lies
 * inside it.
 */
#include "railing/path/CurveParams.h"

#include <algorithm>

#include "Tarvek/Numbers.h"

namespace {
bool liesStrictlyInside(double param, const Interval& stretch) {
  return param > stretch.start + shortCurveTolerance && param < stretch.end - shortCurveTolerance;
}
}  // namespace

bool CurveParams::insert(double param) {
  const auto isNear = [&](double known) { return std::abs(known - param) < shortCurveTolerance; };
  const auto covers = [&](const Interval& stretch) { return liesStrictlyInside(param, stretch); };
  if (std::ranges::any_of(m_params, isNear) || std::ranges::any_of(m_intervals, covers)) return false;
  m_params.insert(std::ranges::upper_bound(m_params, param), param);
  return true;
}

bool CurveParams::insertInterval(const Interval& stretch) {
  for (const Interval& known : m_intervals)
    if (intersectTwoIntervals(known, stretch, shortCurveTolerance) ||
        std::abs(known.start - stretch.start) < shortCurveTolerance)
      return false;
  m_intervals.push_back(stretch);
  std::erase_if(m_params, [&](double param) { return liesStrictlyInside(param, stretch); });
  // The ends do not lie strictly inside, so the stretch just stored lets them in; one near a known
  // parameter is dropped in its favour.
  insert(stretch.start);
  insert(stretch.end);
  return true;
}
