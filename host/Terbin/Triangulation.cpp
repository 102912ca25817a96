#include "Terbin/Triangulation.h"

#include <map>

#include "Tarvek/Vectors.h"

namespace {

// Sweeps over the points from left to right, joins each to the sides of the hull that it sees, and flips diagonals
// until every circle round a triangle is empty.
class PlanSweep {
 public:
  explicit PlanSweep(const std::vector<XYZ>& points) : m_points(points) {}

  void add(int point) {
    for (const bool isLower : {true, false}) {
      std::vector<int>& hull = isLower ? m_lower : m_upper;
      while (hull.size() >= 2) {
        const int last = hull.back(), before = hull[hull.size() - 2];
        const auto [from, to] = isLower ? std::pair(last, before) : std::pair(before, last);
        if (!liesLeft(from, to, point)) break;
        addTriangle(from, to, point);
        hull.pop_back();
      }
      hull.push_back(point);
    }
  }

  std::vector<std::array<int, 3>> triangles() const {
    std::vector<std::array<int, 3>> all;
    for (const auto& [side, apex] : m_apexes)
      if (side.first < side.second && side.first < apex) all.push_back({side.first, side.second, apex});
    return all;
  }

 private:
  XYZ planVector(int from, int to) const {
    return atHeight(m_points[static_cast<std::size_t>(to)] - m_points[static_cast<std::size_t>(from)], 0);
  }
  bool liesLeft(int from, int to, int point) const {
    return vecCross2d(planVector(from, to), planVector(from, point)) > almostZero;
  }
  bool liesInCircle(int a, int b, int c, int point) const {
    const auto lifted = [&](int corner) {
      const XYZ v = planVector(point, corner);
      return atHeight(v, vecLengthSqr(v));
    };
    const double size = std::max({lifted(a).z, lifted(b).z, lifted(c).z});
    return tripleProduct(lifted(a), lifted(b), lifted(c)) > almostZero * size * size;
  }

  // The point is the newest one.
  void addTriangle(int from, int to, int point) {
    const auto across = m_apexes.find({to, from});
    if (across == m_apexes.end() || !liesInCircle(from, to, point, across->second)) {
      m_apexes[{from, to}] = point;
      m_apexes[{to, point}] = from;
      m_apexes[{point, from}] = to;
      return;
    }
    const int far = across->second;
    for (const auto& side : {std::pair(to, from), std::pair(from, far), std::pair(far, to)}) m_apexes.erase(side);
    addTriangle(from, far, point);
    addTriangle(far, to, point);
  }

  const std::vector<XYZ>& m_points;
  std::vector<int> m_lower, m_upper;            // the hull, from left to right
  std::map<std::pair<int, int>, int> m_apexes;  // the third corner of the triangle to the left of each side
};

}  // namespace

std::vector<std::array<int, 3>> triangulateInPlan(const std::vector<XYZ>& points) {
  // Rounded, so that the noise of a turned grid does not upset the order.
  std::map<std::pair<double, double>, int> byPlace;
  for (std::size_t i = 0; i < points.size(); ++i)
    if (const XYZ& point = points[i]; std::isfinite(vecLength(point)))
      byPlace.try_emplace({std::round(point.x * 1e9), std::round(point.y * 1e9)}, static_cast<int>(i));
  PlanSweep sweep(points);
  for (const auto& [place, point] : byPlace) sweep.add(point);
  return sweep.triangles();
}
