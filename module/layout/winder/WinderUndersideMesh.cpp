#include "layout/winder/WinderUndersideMesh.h"

#include "Lumora/GHermiteSpline.h"
#include "Tarvek/Vectors.h"
#include "frame/Warn.h"
#include "layout/winder/WinderLineGroups.h"

namespace {

using Slopes = std::array<double, 2>;  // left, right

// Of the first or the last tread of the group.
const Slopes& getGroupEndSlopes(const WinderLineInfoGroup& group, int end) {
  return group.lines[end == 0 ? 0 : group.lines.count() - 2].slopes;
}

// At a line that two groups share, each pulls by its number of lines.
Slopes blendGroupEndSlopes(const WinderLineInfoGroup& group, int end, const WinderLineInfoGroup* neighbour) {
  Slopes slopes = getGroupEndSlopes(group, end);
  if (!neighbour) return slopes;
  const double weight =
      static_cast<double>(neighbour->lines.count()) / (neighbour->lines.count() + group.lines.count());
  for (int side : {0, 1}) slopes[side] = std::lerp(slopes[side], getGroupEndSlopes(*neighbour, 1 - end)[side], weight);
  return slopes;
}

// Of the edge on that side: in plan along the other edge, and as steep as its place on the line says.
std::optional<XYZ> computeGroupEndTangent(const WinderLineInfoGroup& group, int side, int end, const Slopes& slopes) {
  constexpr double steepest = 1.5;  // radians; far outside the run the angle would pass the upright
  const std::vector<XYZ>& other = group.points[1 - side];
  XYZ direction;
  if (!vecUnit(atHeight(end == 0 ? other[1] - other[0] : other.back() - other.end()[-2], 0), direction))
    return std::nullopt;
  const WinderLineInfo& info = end == 0 ? group.lines.front() : group.lines.back();
  const double param = info.line.invertPoint(end == 0 ? group.points[side].front() : group.points[side].back(), false);
  const double share =
      (param - info.getWinderLineEndParam(0)) / (info.getWinderLineEndParam(1) - info.getWinderLineEndParam(0));
  return atHeight(direction,
                  std::tan(std::clamp(std::lerp(std::atan(slopes[0]), std::atan(slopes[1]), share), 0., steepest)));
}

// The surface of one group. From line to line it is ruled by equal shares of both edges, so that the lines lie on it,
// however much longer one edge is.
struct RuledPiece {
  struct Ruling {
    double height;
    std::array<double, 2> params{};  // of the edges
  };
  std::array<GHermiteSpline, 2> edges;
  std::vector<Ruling> lines;

  // Over a point that lies as high as an even way from line to line leads there.
  double heightAt(const XYZ& point) const {
    const auto to = std::ranges::lower_bound(lines, point.z, {}, &Ruling::height);
    if (to->height == point.z) return point.z;
    const auto rulingAt = [&](double share) {
      const auto endOn = [&](std::size_t side) {
        return edges[side].evaluate(std::lerp(to[-1].params[side], to->params[side], share));
      };
      return std::pair(endOn(0), endOn(1));
    };
    const auto ahead = [&](double share) {
      const auto [left, right] = rulingAt(share);
      return vecCross2d(right - left, point - left);
    };
    const auto [left, right] = rulingAt(findRoot(ahead, 0, 1));
    const XYZ across = atHeight(right - left, 0);
    return std::lerp(left.z, right.z, vecDot(point - left, across) / vecLengthSqr(across));
  }
};

std::optional<RuledPiece> makeRuledPiece(const Arr<WinderLineInfoGroup>& groups, int number, bool isStraight) {
  const WinderLineInfoGroup& group = groups[number];
  RuledPiece piece;
  for (const WinderLineInfo& line : group.lines) piece.lines.push_back({.height = line.height});
  for (int side : {0, 1}) {
    std::vector<XYZ> points = group.points[side];
    for (int i = 0; i < group.lines.count(); ++i) points[i].z = group.lines[i].height;
    std::optional<XYZ> tangents[2];
    for (int end : {0, 1}) {
      const int other = number + (end == 0 ? -1 : 1);
      tangents[end] = computeGroupEndTangent(
          group, side, end, blendGroupEndSlopes(group, end, groups.isValidIndex(other) ? &groups[other] : nullptr));
      if (!tangents[end]) return std::nullopt;
    }
    piece.edges[side] = isStraight ? GHermiteSpline(points) : GHermiteSpline(points, tangents[0], tangents[1]);
    for (std::size_t i = 1; i < points.size(); ++i)
      piece.lines[i].params[side] = piece.lines[i - 1].params[side] + vecDist(points[i - 1], points[i]);
  }
  return piece;
}

class RowMaker {
 public:
  RowMaker(const Arr<WinderLineInfo>& lines, const WinderUndersideShape& shape) : m_lines(lines), m_shape(shape) {
    constexpr double almostOne = 0.999;
    for (int side : {0, 1}) {
      const auto tapers = [&](const WinderLineInfo& from, const WinderLineInfo& to) {
        const auto distanceOn = [&](int end) {
          return vecDist(from.evaluateWinderLineEnd(end), to.evaluateWinderLineEnd(end));
        };
        return distanceOn(side) < distanceOn(1 - side) / 2;
      };
      m_isTapering[side] = std::ranges::adjacent_find(lines, tapers) != lines.end();
      m_isNarrow[side] = std::ranges::any_of(lines, [&](const WinderLineInfo& from) {
        const auto to =
            std::ranges::lower_bound(lines, from.height + almostOne * shape.riserHeight, {}, &WinderLineInfo::height);
        return to != lines.end() &&
               vecDist(from.evaluateWinderLineEnd(side), to->evaluateWinderLineEnd(side)) < shape.stepOffset;
      });
    }
  }

  // The row at that share of the way from one line to the next.
  UndersideRow makeRowBetween(const WinderLineInfo& from, const WinderLineInfo& to, double share, int piece) const {
    return makeRow(
        [&](double across) {
          return vecLinCom(1 - share, from.evaluateAcross(across), share, to.evaluateAcross(across));
        },
        std::lerp(from.height, to.height, share), piece);
  }

  // Each side goes on at its own slope.
  std::optional<UndersideRow> makeEndExtensionRow(const WinderLineInfo& line, double height, int piece) const {
    if (std::min(line.slopes[0], line.slopes[1]) <= almostZero)
      return warnAnd("Can not make extension line.", std::nullopt);
    const auto endOn = [&](int side) {
      return line.evaluateWinderLineEnd(side) + line.tangents[side] * ((height - line.height) / line.slopes[side]);
    };
    const XYZ left = endOn(0), right = endOn(1);
    return makeRow([&](double across) { return vecLinCom(1 - across, left, across, right); }, height, piece);
  }

  // Where treads are narrower than the offset of their steps, several lines may lie before the first of these steps.
  void lowerUnderSteps(UndersideRow& row, int lastLine) const {
    const std::vector<XYZ> points = row.points;
    const int last = static_cast<int>(points.size()) - 1;
    for (int side : {0, 1})
      for (int i = 0; m_isNarrow[side] && i <= last; ++i) {
        // As at the point before it, lest the straight way there lead above a step.
        const int place = side == 0 ? i : last - i,
                  before = side == 0 ? std::max(i - 1, 0) : std::min(last - i + 1, last);
        double& height = row.points[static_cast<std::size_t>(place)].z;
        height =
            std::min(height, findHeightBefore(points[static_cast<std::size_t>(before)], lastLine) + m_shape.leeway());
      }
  }

 private:
  template <class PointAt>
  UndersideRow makeRow(const PointAt& pointAt, double height, int piece) const {
    const double width = vecDist(pointAt(0), pointAt(1));
    std::vector<double> shares{0, 0.5, 1};
    for (int side : {0, 1}) {
      if (!m_shape.risersOnly || m_isNarrow[side] || m_isTapering[side]) shares.push_back(side == 0 ? 0.25 : 0.75);
      const double nearest = m_isNarrow[side] ? std::min(m_shape.stepOffset / width, 3. / 64) : 1. / 16;
      // What is lowered there under the steps ends before the middle.
      const int farthest = m_isNarrow[side] ? 8 : m_isTapering[side] ? 2 : 0;
      for (int i = 1; i <= farthest; i *= 2) shares.push_back(side == 0 ? i * nearest : 1 - i * nearest);
    }
    std::ranges::sort(shares);
    UndersideRow row{.piece = piece};
    for (const double share : shares) row.points.push_back(atHeight(pointAt(share), height));
    return row;
  }

  // The height of the lowest line, of those up to the last one, whose step begins beyond the point.
  double findHeightBefore(const XYZ& point, int lastLine) const {
    const auto isNear = [&](const GLine& line) {
      return vecLength2d(line.closestPoint(point, false).point - point) < m_shape.stepOffset;
    };
    double height = std::numeric_limits<double>::max();
    for (int i = lastLine; i >= 0 && isNear(m_lines[i].line); --i) height = m_lines[i].height;
    return height;
  }

  const Arr<WinderLineInfo>& m_lines;
  const WinderUndersideShape& m_shape;
  std::array<bool, 2> m_isNarrow{};
  std::array<bool, 2> m_isTapering{};  // triangles that are much longer there than wide would show as teeth
};

// One row on each line, and one beyond each end: the underside is level along the risers, and the deeper the steeper it
// is, where these do not lie square to the way up.
Arr<UndersideRow> followBentRisers(const Arr<WinderLineInfo>& lines, const WinderUndersideShape& shape) {
  int last = 0;
  for (const WinderLineInfo& line : lines) last = std::max(last, static_cast<int>(line.bend.size()) - 1);
  constexpr double steepest = 4, leastExtension = 0.5;  // times the mean slope; of a tread
  const auto pointOn = [&](const WinderLineInfo& line, int i) {
    if (!line.bend.empty() && i > 0 && i < last) return line.evaluateStep(i);
    const XYZ point = line.evaluateAcross(static_cast<double>(i) / last);
    if (line.bend.empty()) return point;
    // It passes the boundary the way it comes there.
    const XYZ along = line.line.getEnd(1) - line.line.getEnd(0);
    const XYZ turn = line.getDirectionAtEnd(i == 0 ? 0 : 1) * vecLength(along) - along;
    return point + turn * (i == 0 ? -WinderLineInfo::overshoot : WinderLineInfo::overshoot);
  };
  const auto steepnessAt = [&](const WinderLineInfo& from, const WinderLineInfo& to, int i) {
    const XYZ up = atHeight(pointOn(to, i) - pointOn(from, i), 0),
              along = atHeight(pointOn(from, std::min(i + 1, last)) - pointOn(from, std::max(i - 1, 0)), 0);
    // The points of the two may lie askew to each other, farther apart than a step is deep.
    const double depth = std::min(vecLength(up), (to.height - from.height) / shape.slope);
    const double length = depth * vecLength(along);
    return length > almostZero ? std::min(length / std::abs(vecCross2d(along, up)), steepest) : 1;
  };
  Arr<UndersideRow> rows;
  for (int line = 0; line < lines.count(); ++line) {
    UndersideRow& row = rows.emplace_back(UndersideRow{.piece = std::max(line - 1, 0)});
    for (int i = 0; i <= last; ++i) {
      double steepness = 1;
      for (const int from : {line - 1, line})
        if (lines.isValidIndex(from) && lines.isValidIndex(from + 1))
          steepness = std::max(steepness, steepnessAt(lines[from], lines[from + 1], i));
      row.points.push_back(
          atHeight(pointOn(lines[line], i), lines[line].height - shape.leeway(steepness) + shape.leeway()));
    }
  }
  // Never so far that a piece between two points would shrink to nothing and turn round, as in a corner.
  const auto extend = [&](const UndersideRow& end, const UndersideRow& before, double distance, int piece) {
    constexpr double mostShrinking = 0.9;
    for (std::size_t i = 1; i < end.points.size(); ++i) {
      const XYZ along = atHeight(end.points[i] - end.points[i - 1], 0);
      const XYZ change = before.points[i] - before.points[i - 1] - along;
      const double shrinking = (vecDot(change, along) + std::abs(vecCross2d(change, along))) / vecLengthSqr(along);
      if (shrinking * distance > mostShrinking) distance = mostShrinking / shrinking;
    }
    UndersideRow row{.piece = piece};
    for (std::size_t i = 0; i < end.points.size(); ++i)
      row.points.push_back(end.points[i] + (end.points[i] - before.points[i]) * distance);
    return row;
  };
  const double lowest = lines[1].height - lines[0].height, highest = lines.back().height - lines.end()[-2].height;
  const UndersideRow below = extend(
      rows[0], rows[1], std::max((lines[0].height - shape.below.value_or(1e9)) / lowest, leastExtension), rows.count());
  // Through the underside of a landing and not just up to it: an edge that nearly lies in a face cannot be cut.
  UndersideRow above = extend(
      rows.back(), rows.end()[-2],
      std::max((shape.above.value_or(-1e9) - lines.back().height) / highest, 0.) + leastExtension, rows.count() + 1);
  // Past the last riser a block follows it beyond the sides.
  const double beyond = 2 * vecDist(above.points.front(), rows.back().points.front());
  above.points.front() -= lines.back().getDirectionAtEnd(0) * beyond;
  above.points.back() += lines.back().getDirectionAtEnd(1) * beyond;
  rows.insertAt(0, below);
  rows.append(above);
  return rows;
}

}  // namespace

Err sampleWinderUnderside(const StairsRunLayoutInfo& layout, const WinderUndersideShape& shape,
                          Arr<UndersideRow>& rows) {
  Arr<WinderLineInfo> lines;
  Arr<WinderLineInfoGroup> groups;
  if (const Err err = findWinderLines(layout, shape.firstHeight, shape.riserHeight, false, lines)) return err;
  if (std::ranges::any_of(lines, [](const WinderLineInfo& line) { return !line.bend.empty(); }))
    return rows = followBentRisers(lines, shape), ErrCode::ok;
  if (const Err err = buildWinderLineGroups(layout, shape.firstHeight, shape.riserHeight, shape.risersOnly, groups))
    return err;

  const RowMaker maker(lines, shape);
  rows = {maker.makeRowBetween(lines[0], lines[0], 0, groups.count())};
  int next = 1;
  for (int number = 0; number < groups.count(); ++number) {
    const std::optional<RuledPiece> piece = makeRuledPiece(groups, number, shape.risersOnly);
    if (!piece) return ErrCode::failed;
    const double top = groups[number].lines.back().height;
    for (; next < lines.count() && lines[next].height <= top; ++next) {
      const WinderLineInfo &from = lines[next - 1], &to = lines[next];
      // Between riser lines alone it rises evenly. A corner may lie just in the middle of its tread.
      const bool isEven = shape.risersOnly || to.height - from.height <= shape.riserHeight / 2 + vertexTolerance;
      const int numStrips = isEven ? 1 : 2;
      for (int strip = 1; strip <= numStrips; ++strip) {
        rows.append(maker.makeRowBetween(from, to, static_cast<double>(strip) / numStrips, number));
        for (XYZ& point : rows.back().points) point.z = std::min(piece->heightAt(point), point.z + shape.leeway());
        maker.lowerUnderSteps(rows.back(), next - 1);
      }
    }
  }

  for (int end : {0, 1}) {
    const WinderLineInfo& line = end == 0 ? lines.front() : lines.back();
    const std::optional<double>& height = end == 0 ? shape.below : shape.above;
    if (!height || (end == 0 ? line.height - *height : *height - line.height) <= vertexTolerance) continue;
    const std::optional<UndersideRow> row = maker.makeEndExtensionRow(line, *height, groups.count() + end);
    if (!row) return ErrCode::failed;
    rows.insertAt(end == 0 ? 0 : rows.size(), *row);
  }
  return ErrCode::ok;
}
