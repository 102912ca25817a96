/*
 * Cuts a line down to the stretches that no triangle hides. The constructor halves the triangles
 * again and again into a tree of boxes. A query walks down it, skips boxes that the line misses or
 * stays in front of, clips the line against the triangles left, and returns the gaps between the
 * hidden stretches. Nodes refer to triangles by index, so their order must not change once the
 * tree stands.
 */
#include "Orbisk/Occlusion.h"

#include <algorithm>

#include "Tarvek/Vectors.h"

namespace {

constexpr double overlap = 1e-7;       // feet by which triangles reach over their sides, so that two leave no crack
constexpr double shortestPart = 1e-5;  // feet
constexpr std::size_t leafSize = 4;

// Keeps where a value that is linear along the line is positive. False when nothing is left.
bool keepPositive(Interval& part, double atFrom, double atTo) {
  // From -1 to 3 the value crosses zero at -1 / (-1 - 3), a quarter of the way.
  if (atFrom <= 0 && atTo <= 0) return false;
  if (atFrom < 0) part.start = std::max(part.start, atFrom / (atFrom - atTo));
  if (atTo < 0) part.end = std::min(part.end, atFrom / (atFrom - atTo));
  return part.start < part.end;
}

bool keepBehind(Interval& part, const Occlusion::Triangle& triangle, const XYZ& from, const XYZ& to) {
  const auto& [a, b, c] = triangle.corners;
  const auto keepBeyond = [&](const XYZ& point, const XYZ& direction, double distance) {
    // Scaling the distance spares a division, and a side without length gives 0 at both ends and
    // so hides nothing.
    const double least = distance * vecLength(direction);
    return keepPositive(part, vecDot(from - point, direction) - least, vecDot(to - point, direction) - least);
  };
  const auto keepInside = [&](const XYZ& p, const XYZ& q) {
    return keepBeyond(p, {q.y - p.y, p.x - q.x, 0}, -overlap);
  };
  // The corners run clockwise, so the inside is to the right of each side, and this product points
  // away from the eye.
  return keepInside(a, b) && keepInside(b, c) && keepInside(c, a) &&
         keepBeyond(a, vecCross(c - a, b - a), triangle.slack);
}

}  // namespace

void Occlusion::Box::grow(const XYZ& point) {
  low = {std::min(low.x, point.x), std::min(low.y, point.y), std::min(low.z, point.z)};
  high = {std::max(high.x, point.x), std::max(high.y, point.y), std::max(high.z, point.z)};
}

Occlusion::Occlusion(std::vector<Triangle> triangles) : m_triangles(std::move(triangles)) {
  if (!m_triangles.empty()) divide(0, m_triangles.size());
}

void Occlusion::divide(std::size_t begin, std::size_t end) {
  Box box{m_triangles[begin].corners[0], m_triangles[begin].corners[0]};
  for (std::size_t i = begin; i < end; ++i)
    for (const XYZ& corner : m_triangles[i].corners) box.grow(corner);
  // Kept as an index, since the calls below may move the nodes. The first half has to be divided
  // before the second, for the search expects it right after its parent.
  const std::size_t node = m_nodes.size(), middle = (begin + end) / 2;
  m_nodes.push_back({box, begin, end});
  if (end - begin <= leafSize) return;

  const auto axis = box.high.x - box.low.x > box.high.y - box.low.y ? &XYZ::x : &XYZ::y;
  const auto at = [&](std::size_t i) { return m_triangles.begin() + static_cast<std::ptrdiff_t>(i); };
  std::ranges::nth_element(at(begin), at(middle), at(end), {}, [axis](const Triangle& triangle) {
    return triangle.corners[0].*axis + triangle.corners[1].*axis + triangle.corners[2].*axis;
  });
  divide(begin, middle);
  m_nodes[node].secondHalf = m_nodes.size();
  divide(middle, end);
}

void Occlusion::addHiddenParts(std::size_t index, const XYZ& from, const XYZ& to, std::vector<Interval>& hidden) const {
  const auto& [box, begin, end, secondHalf] = m_nodes[index];
  Interval inBox{0, 1};
  for (const auto axis : {&XYZ::x, &XYZ::y})
    if (!keepPositive(inBox, from.*axis - box.low.*axis + overlap, to.*axis - box.low.*axis + overlap) ||
        !keepPositive(inBox, box.high.*axis - from.*axis + overlap, box.high.*axis - to.*axis + overlap))
      return;
  // Where the line passes the box it has to get deeper than the box's nearest point, or nothing in
  // there can hide it.
  if (!keepPositive(inBox, from.z - box.low.z, to.z - box.low.z)) return;
  if (secondHalf) {
    addHiddenParts(index + 1, from, to, hidden);
    return addHiddenParts(secondHalf, from, to, hidden);
  }
  for (std::size_t i = begin; i < end; ++i)
    if (Interval part{0, 1}; keepBehind(part, m_triangles[i], from, to)) hidden.push_back(part);
}

std::vector<Interval> Occlusion::visibleParts(const XYZ& from, const XYZ& to) const {
  std::vector<Interval> hidden, visible;
  if (!m_nodes.empty()) addHiddenParts(0, from, to, hidden);
  std::ranges::sort(hidden, {}, &Interval::start);
  // Closes the last gap. Hidden parts may overlap: 0.2 to 0.5 and 0.4 to 0.7 leave 0 to 0.2 and
  // 0.7 to 1.
  hidden.push_back({1, 1});
  // As seen: a line along Z has no length here and shows nothing.
  const double length = std::hypot(to.x - from.x, to.y - from.y);
  double reached = 0;
  for (const Interval& part : hidden) {
    if ((part.start - reached) * length > shortestPart) visible.push_back({reached, part.start});
    reached = std::max(reached, part.end);
  }
  return visible;
}
