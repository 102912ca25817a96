#include "layout/winder/WinderLineGroups.h"

#include <deque>
#include <numeric>
#include <span>

#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "layout/StairsRunLayoutInfo.h"

namespace {
using RiserIterator = StairsRunLayoutInfo::RiserIterator;
using Group = WinderLineInfoGroup;

const BoundaryChain* boundaryOf(const StairsRunLayoutInfo& layout, int side) {
  return side == 0 ? layout.getLeftBdryPtr() : layout.getRightBdryPtr();
}

// Along that side; 0 when it cannot be measured.
double lengthBetweenRisers(const StairsRunLayoutInfo& layout, int side, const RiserIterator& first,
                           const RiserIterator& last) {
  const RiserIntersectionInfo *from = layout.getRiserIntInfoPtr(first, side == 0),
                              *to = layout.getRiserIntInfoPtr(last, side == 0);
  double length = 0;
  if (from && to && boundaryOf(layout, side))
    boundaryOf(layout, side)
        ->approxLength(nullptr, from->boundarySegId, from->boundaryParam, to->boundarySegId, to->boundaryParam,
                       &length);
  return length;
}

double lengthOf(const StairsRunLayoutInfo& layout, int side) {
  return lengthBetweenRisers(layout, side, layout.begin(), layout.last());
}

// The side on which the run turns. Lines and groups are found by inner and outer side, so that a mirrored run has the
// mirrored underside.
int innerSideOf(const StairsRunLayoutInfo& layout) { return lengthOf(layout, 0) < lengthOf(layout, 1) ? 0 : 1; }

// -- Lines

// The lines and arcs of a riser. A line that was drawn in pieces is one. None when a curve is missing.
OwnerArr<GCurve> findLegs(const RiserChain& riser) {
  OwnerArr<GCurve> legs;
  for (int segment = 0; segment < riser.numSegments(); ++segment) {
    const GCurve* curve = riser.getCurve(segment);
    if (!curve) return {};
    auto* line = legs.empty() ? nullptr : as<GLine>(legs.back().get());
    if (line && as<GLine>(curve) && findDrawnSenseAtJoint(*line, *curve) == 1)
      line->setEnds(line->getEnd(0), curve->getEnd(1));
    else
      legs.push_back(curve->copy());
  }
  return legs;
}

// An arc takes twice as many steps as a line.
int partsOf(const Owner<GCurve>& leg) { return as<GLine>(leg.get()) ? 1 : 2; }

int countParts(const OwnerArr<GCurve>& legs) {
  int count = 0;
  for (const Owner<GCurve>& leg : legs) count += partsOf(leg);
  return count;
}

// Whether each corner between two lines has an arc. None where arcs stand elsewhere.
std::optional<std::vector<bool>> findRoundCorners(const OwnerArr<GCurve>& legs) {
  std::vector<bool> isRound;
  for (int i = 0; i < legs.count(); ++i)
    if (as<GLine>(legs[i].get()))
      isRound.push_back(false);
    else if (isRound.empty() || isRound.back() || i + 1 == legs.count())
      return {};
    else
      isRound.back() = true;
  if (!isRound.empty()) isRound.pop_back();
  return isRound;
}

// Where one riser has an arc at a corner, those that are sharp there get as many parts about it.
void matchCorners(std::vector<OwnerArr<GCurve>>& risers) {
  constexpr double share = 0.25;  // of the shorter line beside the corner, on either side of it
  std::vector<bool> areRound;
  for (const OwnerArr<GCurve>& legs : risers) {
    const std::optional<std::vector<bool>> isRound = findRoundCorners(legs);
    if (!isRound || (!areRound.empty() && areRound.size() != isRound->size())) return;
    areRound.resize(isRound->size());
    for (std::size_t i = 0; i < isRound->size(); ++i) areRound[i] = areRound[i] || (*isRound)[i];
  }
  for (OwnerArr<GCurve>& riser : risers) {
    const OwnerArr<GCurve> legs = std::exchange(riser, {});
    const auto reachBefore = [&](int leg, std::size_t corner) {
      const bool isSharp =
          leg > 0 && leg < legs.count() && as<GLine>(legs[leg - 1].get()) && as<GLine>(legs[leg].get());
      return isSharp && areRound[corner] ? share * std::min(legs[leg - 1]->approxLength(), legs[leg]->approxLength())
                                         : 0;
    };
    std::size_t corner = 0;  // after the next line
    for (int i = 0; i < legs.count(); ++i) {
      const auto* line = as<GLine>(legs[i].get());
      if (!line) {
        riser.append(legs[i]->copy());
        continue;
      }
      const double length = line->approxLength();
      double from = 0;
      for (const double to : {reachBefore(i, corner - 1) / length, 1 - reachBefore(i + 1, corner) / length, 1.})
        if (to > from)
          riser.append(makeOwner<GLine>(line->evaluate(std::exchange(from, to), true), line->evaluate(to, true)));
      ++corner;
    }
  }
}

// See WinderLineInfo::bend. Each leg has steps of its own, so that one lies on each corner, and on the same one of the
// next riser, however long the legs of the two are.
std::vector<XYZ> sampleBend(const OwnerArr<GCurve>& legs, int numSteps) {
  if (legs.empty()) return {};
  const int numParts = countParts(legs);
  int passed = 0;
  const auto stepAt = [&](int part) { return (part * numSteps + numParts / 2) / numParts; };
  std::vector<XYZ> bend;
  for (const Owner<GCurve>& leg : legs) {
    const int first = stepAt(passed), next = stepAt(passed += partsOf(leg));
    for (int i = first; i < next; ++i)
      bend.push_back(leg->evaluate(static_cast<double>(i - first) / (next - first), true));
  }
  bend.push_back(legs.back()->getEnd(1));

  const GLine chord(bend.front(), bend.back());
  double deepest = 0;
  for (int i = 0; i <= numSteps; ++i) {
    XYZ& way = bend[static_cast<std::size_t>(i)];
    way = atHeight(way - chord.evaluate(static_cast<double>(i) / numSteps, true), 0);
    deepest = std::max(deepest, std::abs(vecCross2d(way, chord.getDirVec())));
  }
  return deepest > drawingTolerance ? bend : std::vector<XYZ>();
}

std::vector<XYZ> mixBends(const std::vector<XYZ>& from, const std::vector<XYZ>& to, double share) {
  std::vector<XYZ> bend(std::max(from.size(), to.size()));
  for (std::size_t i = 0; i < bend.size(); ++i)
    bend[i] = (from.empty() ? XYZ() : from[i] * (1 - share)) + (to.empty() ? XYZ() : to[i] * share);
  return bend;
}

class WinderLineFinder {
 public:
  WinderLineFinder(const StairsRunLayoutInfo& layout, double firstHeight, double riserHeight)
      : m_layout(layout), m_firstHeight(firstHeight), m_riserHeight(riserHeight) {
    constexpr int leastSteps = 8, mostSteps = 16;
    std::vector<OwnerArr<GCurve>> risers;
    int numSteps = leastSteps;
    for (RiserIterator riser = layout.begin(); !riser.isDone(); ++riser)
      risers.push_back(riser.get() ? findLegs(*riser.get()) : OwnerArr<GCurve>());
    matchCorners(risers);
    for (const OwnerArr<GCurve>& legs : risers) numSteps = std::clamp(2 * countParts(legs), numSteps, mostSteps);
    for (const OwnerArr<GCurve>& legs : risers) m_bends.push_back(sampleBend(legs, numSteps));
  }

  Err generateInfoByWinder() {
    for (RiserIterator riser = m_layout.begin(); !riser.isDone(); ++riser) {
      if (!riser.get() || !riser.get()->getCurve(0)) return ErrCode::missing;
      const RiserIntersectionInfo *left = m_layout.getRiserIntInfoPtr(riser, true),
                                  *right = m_layout.getRiserIntInfoPtr(riser, false);
      if (!left || !right) return warnAnd("Missing riser int info.");
      // The last line has the slopes of the tread before it.
      const int tread = std::min(riser.position(), m_layout.numRisers() - 2);
      if (const Err err = addLine({left->position(), right->position()}, tread, riser.position() - tread)) return err;
    }
    return ErrCode::ok;
  }

  // Each divides its tread in the same ratio on both sides. Where treads taper to a point at the corner, the ratio
  // would say nothing, and the riser lines reach it.
  Err generateInfoByCorner(int side) {
    const BoundaryChain& boundary = *boundaryOf(m_layout, side);
    const int numCorners = boundary.numSegments() - 1;
    for (int i = 0; i < numCorners; ++i) {
      const int segment = m_layout.doesBoundaryGoUpstairs(side == 0) ? i : numCorners - 1 - i;
      std::array<ChainPosition, 2> places;
      places[side] = {segment, boundary.getEndParam(nullptr, segment, false)};
      RiserIterator before = m_layout.begin(), after = before;
      double ratio = 0;
      if (const Err err = m_layout.findAdjacentRisers(side == 0, segment, places[side].param, &before, &after, &ratio))
        return warnAnd("findAdjacentRisers fails in WinderLineInfoGroup::generateInfoByCorner.", err);
      if (const double depth = lengthBetweenRisers(m_layout, side, before, after);
          depth > 0 && depth < drawingTolerance)
        continue;
      if (const Err err = m_layout.getPositionBetweenRisers(side != 0, before, after, ratio, places[1 - side].segId,
                                                            places[1 - side].param))
        return warnAnd("getPositionBetweenRisers fails in WinderLineInfoGroup::generateInfoByCorner.", err);
      if (const Err err = addLine(places, before.position(), ratio, side)) return err;
    }
    return ErrCode::ok;
  }

  Arr<WinderLineInfo> lines;  // by height, which is their order on both boundaries

 private:
  // A riser that ends at a corner of the boundary ends the curve below it, whichever way the boundary is drawn.
  ChainPosition findLowerPlace(const ChainPosition& place, int side) const {
    const BoundaryChain& boundary = *boundaryOf(m_layout, side);
    const bool isAtJoint = place.segId + 1 < boundary.numSegments() &&
                           std::abs(place.param - boundary.getEndParam(nullptr, place.segId, false)) < almostZero;
    if (!isAtJoint || m_layout.doesBoundaryGoUpstairs(side == 0)) return place;
    return {place.segId + 1, boundary.getEndParam(nullptr, place.segId + 1, true)};
  }

  // Lengthens a line that passes beside the corner after that segment, until the way round its end clears the corner.
  void reachCorner(WinderLineInfo& info, int side, int segment) const {
    const BoundaryChain& boundary = *boundaryOf(m_layout, side);
    const GCurve &before = *boundary.getCurve(segment), &after = *boundary.getCurve(segment + 1);
    const bool turnsLeft = vecCross2d(before.unitTangent(1, true), after.unitTangent(0, true)) > 0;
    const bool bulges = turnsLeft == ((side == 1) == m_layout.doesBoundaryGoUpstairs(side == 0));
    if (!bulges || findDrawnSenseAtJoint(before, after) != 0) return;
    for (const GCurve* leg : {&before, &after})
      if (const auto meeting = findDrawnCorner(info.line, *leg, before.getEnd(1));
          meeting && (meeting->paramA > info.line.getEndParam(side)) == (side == 1))
        info.line.setEndParam(side, meeting->paramA);
    info.drawn = info.line;
  }

  // A line that nearly falls on one that is there would leave a sliver between them.
  Err addLine(const std::array<ChainPosition, 2>& places, int tread, double ratio, int corner = -1) {
    constexpr double leastShare = 1e-2, leastDepth = 1e-3;
    WinderLineInfo info{.height = m_firstHeight + (tread + ratio) * m_riserHeight, .corner = corner};
    const auto next =
        std::ranges::lower_bound(lines, info.height - leastShare * m_riserHeight, {}, &WinderLineInfo::height);
    if (next != lines.end() && next->height < info.height + leastShare * m_riserHeight) {
      if (corner >= 0) reachCorner(*next, corner, places[static_cast<std::size_t>(corner)].segId);
      return ErrCode::ok;
    }
    XYZ ends[2];
    for (int side : {0, 1}) {
      const ChainPosition place = findLowerPlace(places[side], side);
      const GCurve* curve = boundaryOf(m_layout, side)->getCurve(place.segId);
      if (!curve) return warnAnd("Missing curve.");
      const double depth =
          lengthBetweenRisers(m_layout, side, m_layout.getRiserItorAtIdx(tread), m_layout.getRiserItorAtIdx(tread + 1));
      ends[side] = curve->evaluate(place.param);
      info.slopes[side] = m_riserHeight / std::max(depth, leastDepth);
      info.tangents[side] = curve->unitTangent(place.param) * (m_layout.doesBoundaryGoUpstairs(side == 0) ? 1 : -1);
      info.segments[side] = place.segId;
    }
    info.line.setEnds(ends[0], ends[1]);
    info.drawn = info.line;
    info.bend = mixBends(m_bends[static_cast<std::size_t>(tread)], m_bends[static_cast<std::size_t>(tread) + 1], ratio);
    lines.insert(next, info);
    return ErrCode::ok;
  }

  const StairsRunLayoutInfo& m_layout;
  double m_firstHeight, m_riserHeight;
  std::vector<std::vector<XYZ>> m_bends;  // of the risers
};

// The underside goes straight from line to line. Where a boundary bulges outwards, the lines reach as far beyond it as
// that takes.
void clearBulges(Arr<WinderLineInfo>& lines, const BoundaryChain& boundary, int side) {
  const Arr<WinderLineInfo> original = lines;
  for (int segment = 0; segment < boundary.numSegments(); ++segment) {
    const auto* arc = as<GArc>(boundary.getCurve(segment));
    const auto isOnArc = [&](int i) {
      return original.isValidIndex(i) &&
             arc->closestPoint(original[i].line.getEnd(side), false).distance < drawingTolerance;
    };
    for (int i = 0; arc && i < lines.count(); ++i) {
      const XYZ end = original[i].line.getEnd(side), outwards = asUnitOrZero(end - original[i].line.getEnd(1 - side));
      const double bulge = vecDot(outwards, asUnitOrZero(atHeight(end - arc->getCenter(), 0)));
      if (!isOnArc(i) || bulge < almostZero) continue;
      double excess = 0;
      for (const int other : {i - 1, i + 1})
        if (isOnArc(other)) {
          const double half = std::min(vecDist(original[other].line.getEnd(side), end) / 2 / arc->getRadius(), 0.9);
          excess = std::max(excess, arc->getRadius() * (1 / std::sqrt(1 - half * half) - 1));
        }
      lines[i].moveWinderLineEnd(side, original[i].evaluateWinderLineEnd(side) + outwards * (excess / bulge));
    }
  }
}

// -- Ends that fall together

// How far the end of the second of two lines on that side has passed the first line, and how far that of the first one
// falls short of the second line.
std::array<double, 2> measureOrder(const WinderLineInfo& from, const WinderLineInfo& to, int side) {
  const XYZ step = to.evaluateWinderLineEnd(side) - from.evaluateWinderLineEnd(side);
  return {vecCross2d(from.getDirectionAtEnd(side), step), vecCross2d(to.getDirectionAtEnd(side), step)};
}

// Turns a line about its corner until it leads that far past the point, which lies round the corner.
void turnAtCorner(WinderLineInfo& line, const XYZ& point, double distance) {
  const int other = 1 - line.corner;
  const XYZ corner = line.evaluateWinderLineEnd(line.corner), far = line.evaluateWinderLineEnd(other);
  const XYZ arm = (corner - far) * (other == 0 ? 1 : -1), step = point - corner;
  const double change = vecCross2d(line.tangents[other], step) * (other == 0 ? -1 : 1);
  const double missing = distance * vecLength(arm) - vecCross2d(arm, step);
  if (std::abs(change) > almostZero) line.moveWinderLineEnd(other, far + line.tangents[other] * (missing / change));
}

// Where one of two lines ends before it would cross the other, its end makes room for that of the other.
void makeRoom(WinderLineInfo& from, WinderLineInfo& to, int side, double gap) {
  const auto [passed, left] = measureOrder(from, to, side);
  const auto moveEnd = [&](WinderLineInfo& line, double distance) {
    const XYZ forwards = vecCross(zAxis, line.getDirectionAtEnd(side));
    line.moveWinderLineEnd(side, line.evaluateWinderLineEnd(side) + forwards * distance);
  };
  if (passed < gap / 4 && from.corner == side)
    turnAtCorner(from, to.evaluateWinderLineEnd(side), gap);
  else if (passed < gap / 4)
    moveEnd(from, passed - gap);
  if (left < gap / 4 && to.corner == side)
    turnAtCorner(to, from.evaluateWinderLineEnd(side), -gap);
  else if (left < gap / 4)
    moveEnd(to, gap - left);
}

// Lines that meet at the boundary, or nearly so, would cross beyond it. They are set side by side there.
void spreadEnds(Arr<WinderLineInfo>& lines, int side) {
  constexpr double gap = 1.0 / 1536;  // little, but more than vertexTolerance
  const Arr<WinderLineInfo> original = lines;
  std::vector<int> firsts(lines.size());  // of the bundle to which each line belongs
  std::iota(firsts.begin(), firsts.end(), 0);
  const auto spread = [&](int first, int last) {
    XYZ middle, across;
    for (int i = first; i <= last; ++i) {
      middle += original[i].evaluateWinderLineEnd(side) / (last - first + 1);
      across += original[i].getDirectionAtEnd(side);
    }
    // Outwards, so that none of them comes to lie in the run.
    middle += asUnitOrZero(across) * ((side == 0 ? -gap : gap) * (last - first));
    const XYZ forwards = vecCross(zAxis, asUnitOrZero(across));
    for (int i = first; i <= last; ++i) {
      firsts[static_cast<std::size_t>(i)] = first;
      lines[i].moveWinderLineEnd(side, middle + forwards * (2 * gap * (i - (first + last) / 2.)));
    }
  };
  for (int i = 1; i < lines.count(); ++i)
    for (int first = i; first > 0 && std::ranges::max(measureOrder(lines[first - 1], lines[first], side)) < gap / 4;) {
      first = firsts[static_cast<std::size_t>(first - 1)];
      spread(first, i);
    }
  for (int i = 1; i < lines.count(); ++i) makeRoom(lines[i - 1], lines[i], side, gap);
}

// -- One group a tread

// Lengthens the two lines on that side until the chord between their ends clears the corner.
void reachAroundCorner(Group& tread, int side, const XYZ& corner) {
  const GLine edge =
      GLine::unbounded(corner, tread.lines[1].evaluateWinderLineEnd(side) - tread.lines[0].evaluateWinderLineEnd(side));
  for (WinderLineInfo& info : tread.lines)
    if (const auto meeting = lineXline(info.line, edge);
        meeting && (meeting->paramA > info.line.getEndParam(side)) == (side == 1))
      info.line.setEndParam(side, meeting->paramA);
}

Arr<Group> pairWinderLines(const StairsRunLayoutInfo& layout, const Arr<WinderLineInfo>& lines) {
  Arr<Group> groups;
  for (int i = 1; i < lines.count(); ++i) {
    Group& tread = groups.emplace_back(Group{{lines[i - 1], lines[i]}});
    for (int side : {1, 0}) {
      const auto [first, last] = std::minmax(lines[i - 1].segments[side], lines[i].segments[side]);
      for (int segment = first; segment < last; ++segment)
        reachAroundCorner(tread, side, boundaryOf(layout, side)->getCurve(segment)->getEnd(1));
      for (const WinderLineInfo& info : tread.lines) tread.points[side].push_back(info.evaluateWinderLineEnd(side));
    }
  }
  return groups;
}

// -- Groups with smooth edges

// Whether an edge that goes from the end of one line squarely to the next stays outside the run.
bool isConvexStep(const WinderLineInfo& from, const WinderLineInfo& to, int side) {
  const double rightwards =
      vecDot(to.line.getDirVec(), to.evaluateWinderLineEnd(side) - from.evaluateWinderLineEnd(side));
  return (side == 0 ? rightwards : -rightwards) > -almostZero;
}

bool extendsPolyline(const XYZ& beforeEnd, const XYZ& end, const XYZ& point) {
  return vecDot(point - end, beforeEnd - end) + almostZero < 0;
}

// Follows an edge of that side over the lines in the given order, both ways from where it touches the run, until it
// would enter the run or fold back. Answers the index of the first line that it reaches.
int traceTessellatingPoints(std::span<const WinderLineInfo> lines, int side, std::deque<XYZ>& points) {
  const auto footOn = [&](std::size_t i, const XYZ& point) { return lines[i].line.closestPoint(point, true).point; };
  std::size_t first = 0;
  while (first + 1 < lines.size() && !isConvexStep(lines[first], lines[first + 1], side)) ++first;
  points = {lines[first].evaluateWinderLineEnd(side)};
  for (std::size_t i = first + 1; i < lines.size() && isConvexStep(lines[i - 1], lines[i], side); ++i) {
    const XYZ next = footOn(i, points.back());
    if (points.size() > 1 && !extendsPolyline(points.end()[-2], points.back(), next)) break;
    points.push_back(next);
  }
  for (; first > 0; --first) {
    const XYZ next = footOn(first - 1, points.front());
    if (points.size() > 1 && !extendsPolyline(points[1], points[0], next)) break;
    points.push_front(next);
  }
  return static_cast<int>(first);
}

// Appends the groups into which the edge of that side splits the lines.
void tessellate(Group group, int side, bool downstairs, Arr<Group>& groups) {
  const Arr<WinderLineInfo> lines = group.lines;
  if (downstairs) std::ranges::reverse(group.lines);
  std::deque<XYZ> points;
  int first = traceTessellatingPoints(group.lines, side, points);
  const int count = static_cast<int>(points.size());
  if (downstairs) {
    std::ranges::reverse(points);
    first = lines.count() - first - count;
  }
  const auto linesFrom = [&](int from, int to) {
    return Arr<WinderLineInfo>(lines.begin() + from, lines.begin() + to);
  };
  if (first > 0) tessellate({linesFrom(0, first + 1)}, side, downstairs, groups);
  group.lines = linesFrom(first, first + count);
  group.points[side].assign(points.begin(), points.end());
  groups.append(std::move(group));
  if (first + count < lines.count())
    tessellate({linesFrom(first + count - 1, lines.count())}, side, downstairs, groups);
}

// The sides take turns until one leaves the groups of the other as they are. The outer one begins, and is traced
// downstairs: the other order would lift the underside into the run.
Arr<Group> groupWinderLines(Arr<WinderLineInfo> lines, int innerSide) {
  Arr<Group> groups{{std::move(lines)}};
  for (int pass = 0;; ++pass) {
    Arr<Group> before = std::exchange(groups, {});
    const bool isOuter = pass % 2 == 0;
    for (Group& group : before) tessellate(std::move(group), isOuter ? 1 - innerSide : innerSide, isOuter, groups);
    if (pass > 0 && groups.count() == before.count()) return groups;
  }
}
}  // namespace

const GLine& WinderLineInfo::getLineBetweenEnds() const {
  constexpr double hair = 1. / 64;
  const bool isDrawn =
      vecDist(line.getEnd(0), drawn.getEnd(0)) < hair && vecDist(line.getEnd(1), drawn.getEnd(1)) < hair;
  return isDrawn ? drawn : line;
}

XYZ WinderLineInfo::evaluateAcross(double share) const {
  if (share <= 0 || share >= 1) return evaluateWinderLineEnd(share <= 0 ? 0 : 1);
  const GLine& along = getLineBetweenEnds();
  return along.evaluate(along.rawParam(std::lerp(-overshoot, 1 + overshoot, share)));
}

XYZ WinderLineInfo::evaluateStep(int i) const {
  return getLineBetweenEnds().evaluate(i / (static_cast<double>(bend.size()) - 1), true) +
         bend[static_cast<std::size_t>(i)];
}

XYZ WinderLineInfo::getDirectionAtEnd(int side) const {
  const XYZ along = line.getEnd(1) - line.getEnd(0);
  if (bend.empty()) return asUnitOrZero(along);
  const std::size_t numSteps = bend.size() - 1, to = side == 0 ? 1 : numSteps;
  return asUnitOrZero(along / static_cast<double>(numSteps) + bend[to] - bend[to - 1]);
}

void WinderLineInfo::moveWinderLineEnd(int side, const XYZ& point) {
  std::array ends{evaluateWinderLineEnd(0), evaluateWinderLineEnd(1)};
  ends[side] = point;
  const XYZ beyond = (ends[1] - ends[0]) * (overshoot / (1 + 2 * overshoot));
  line.setEnds(ends[0] + beyond, ends[1] - beyond);
}

Err findWinderLines(const StairsRunLayoutInfo& layout, double firstHeight, double riserHeight, bool risersOnly,
                    Arr<WinderLineInfo>& lines) {
  if (layout.empty()) return warnAnd("Missing boundary.");
  if (layout.numRisers() < 2 || riserHeight <= almostZero)
    return warnAnd("The group with less than 2 risers encountered.");
  WinderLineFinder finder(layout, firstHeight, riserHeight);
  if (const Err err = finder.generateInfoByWinder()) return err;
  const int inner = innerSideOf(layout);
  if (!risersOnly)
    for (int side : {inner, 1 - inner})
      if (const Err err = finder.generateInfoByCorner(side)) return err;
  lines = std::move(finder.lines);
  for (int side : {inner, 1 - inner}) clearBulges(lines, *boundaryOf(layout, side), side);
  for (int side : {inner, 1 - inner}) spreadEnds(lines, side);
  return ErrCode::ok;
}

Err buildWinderLineGroups(const StairsRunLayoutInfo& layout, double firstHeight, double riserHeight, bool risersOnly,
                          Arr<WinderLineInfoGroup>& groups) {
  Arr<WinderLineInfo> lines;
  if (const Err err = findWinderLines(layout, firstHeight, riserHeight, risersOnly, lines)) return err;
  groups = risersOnly ? pairWinderLines(layout, lines) : groupWinderLines(std::move(lines), innerSideOf(layout));
  return ErrCode::ok;
}

double computeMeanSlope(const StairsRunLayoutInfo& layout, double riserHeight) {
  const double length = (lengthOf(layout, 0) + lengthOf(layout, 1)) / 2;
  return length > almostZero ? (layout.numRisers() - 1) * riserHeight / length : 0;
}
