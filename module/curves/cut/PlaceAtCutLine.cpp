#include "curves/cut/PlaceAtCutLine.h"

#include "Tarvek/Vectors.h"
#include "curves/CurveLoopUtils.h"
#include "curves/CutLineCrossings.h"
#include "curves/DrawnCurves.h"

using namespace StairsGRepUtils;

namespace {

struct Foot : PlaceAtCutLine {
  XYZ point;
  int sign = 1;  // of the side, to whose right or left the run lies
  const SideAtCutLine* side = nullptr;
  double way = 0;
  bool isOutside = false;  // of the run: beside it or past an end
};

XYZ getUpwardsAt(const GCurve& curve, double share) {
  return asUnitOrZero(atHeight(curve.unitTangent(share, true), 0));
}

// At a corner midway, for a place beyond a sharp one may lie before one of its curves and behind the other.
XYZ getMeanUpwardsAt(const CurveLoop& side, int curve, double share) {
  const int count = side.numCurves(), beside = share <= 0 ? curve - 1 : share >= 1 ? curve + 1 : curve;
  const XYZ upwards = getUpwardsAt(*side.getCurve(curve), share);
  if (beside == curve || (side.isOpen() && (beside < 0 || beside == count))) return upwards;
  return upwards + getUpwardsAt(*side.getCurve((beside + count) % count), 1 - share);
}

// The way into the run at its bottom or out of it at its top is square to the line between its corners: past a riser
// that bends, or lies aslant, its sides lead elsewhere.
XYZ findWayThroughEnd(std::span<const SideAtCutLine> sides, std::size_t end) {
  const auto cornerOf = [&](const SideAtCutLine& side) { return getCurveLoopEndXYZs(*side.getSide().second)[end]; };
  const XYZ across = atHeight(cornerOf(sides.back()) - cornerOf(sides.front()), 0);
  if (vecLength(across) > drawingTolerance) return asUnitOrZero(vecCross(zAxis, across));
  const CurveLoop& side = *sides.front().getSide().second;
  return getUpwardsAt(end == 0 ? *side.first() : *side.last(), static_cast<double>(end));
}

void findFootOnSide(const XYZ& point, const SideAtCutLine& side, int sign, const std::array<XYZ, 2>& waysThroughEnds,
                    Foot& nearest) {
  const CurveLoop& spatial = *side.getSide().second;
  const int last = spatial.numCurves() - 1;
  const bool hasEnds = spatial.isOpen();
  for (int i = 0; i <= last; ++i) {
    const GCurve& curve = *spatial.getCurve(i);
    // About a post the side climbs several steps at one place.
    const double riseBehind = i < last ? std::max(spatial.getCurve(i + 1)->getEnd(0).z - curve.getEnd(1).z, 0.) : 0;
    for (const double share : findFeetInPlan(*side.getSide().first->getCurve(i), curve, point)) {
      Foot foot;
      foot.point = curve.evaluate(share, true);
      foot.point.z += std::clamp(point.z - foot.point.z, 0., share < 1 ? 0 : riseBehind);
      foot.point.z = std::min(foot.point.z, side.getTop());
      foot.sign = sign;
      foot.side = &side;
      foot.way = side.getWayTo(i, share);
      foot.upwards = getUpwardsAt(curve, share);
      const XYZ away = point - foot.point, inwards = vecCross(getMeanUpwardsAt(spatial, i, share), zAxis) * sign;
      const bool isAtBottom = hasEnds && i == 0 && share <= 0, isAtTop = hasEnds && i == last && share >= 1;
      const double ahead = vecDot(isAtBottom || isAtTop ? waysThroughEnds[isAtTop] : foot.upwards, away);
      foot.distance = vecLength2d(away);
      foot.climb = std::abs(away.z);
      if (isAtBottom && ahead < vertexTolerance) foot.pastEnd = -1;
      if (isAtTop && ahead > -vertexTolerance) foot.pastEnd = 1;
      foot.isOutside = vecDot(inwards, away) < 0 || (foot.pastEnd && std::abs(ahead) > vertexTolerance);
      if (foot.isNearerThan(nearest)) nearest = foot;
    }
  }
}

// A way that leads past a corner crosses either both of its curves or none, and one that leads through it crosses one.
bool crossesOddly(const XYZ& from, const XYZ& to, const CurveLoop& line) {
  const auto isToLeft = [](const XYZ& a, const XYZ& b, const XYZ& point) { return vecCross2d(b - a, point - a) > 0; };
  bool isOdd = false;
  for (const Owner<GCurve>& curve : line.getCurveArray()) {
    const std::vector<double> params = curve->tessellate(shortCurveTolerance);
    for (std::size_t i = 1; i < params.size(); ++i) {
      const XYZ a = curve->evaluate(params[i - 1]), b = curve->evaluate(params[i]);
      isOdd ^= isToLeft(from, to, a) != isToLeft(from, to, b) && isToLeft(a, b, from) != isToLeft(a, b, to);
    }
  }
  return isOdd;
}

}  // namespace

std::optional<SideAtCutLine> SideAtCutLine::create(const CurveLoop& cutLine, const CurveLoopPair& side, double top) {
  const auto crossing = intersectLoopWithLoopPair(cutLine, side, true, !side.isValid() || !side.first->isOpen());
  if (!crossing) return {};
  const CurveLoopPosition& at = crossing->on3DLoop;
  return SideAtCutLine(CurveLoopPair(side), at.curveIndex, at.getCurve()->normalisedParam(at.param), top);
}

SideAtCutLine::SideAtCutLine(CurveLoopPair side, int markedCurve, double markedShare, double top)
    : m_side(std::move(side)), m_top(top) {
  m_mark = m_side.second->getCurve(markedCurve)->evaluate(markedShare, true);
  m_upwards = asUnitOrZero(getMeanUpwardsAt(*m_side.second, markedCurve, markedShare));
  for (double way = 0; const Owner<GCurve>& curve : m_side.first->getCurveArray())
    m_ways.push_back(std::exchange(way, way + curve->approxLength()));
  m_wayToMark = getWayTo(markedCurve, markedShare);
}

double SideAtCutLine::getWayTo(int curve, double share) const {
  return m_ways[static_cast<std::size_t>(curve)] + share * m_side.first->getCurve(curve)->approxLength();
}

double PlaceAtCutLine::measure() const {
  // Feet. A rail may climb so high above its own side about a post; flights above each other lie twice as far apart.
  constexpr double halfHeadroom = 3.25;
  return distance + std::max(0., climb - halfHeadroom);
}

bool PlaceAtCutLine::isNearerThan(const PlaceAtCutLine& other) const {
  const double farther = measure() - other.measure(), higher = climb - other.climb;
  const bool lieOverEachOther = std::abs(farther) < drawingTolerance && std::abs(higher) > 2 * drawingTolerance;
  // Of equally far ones the first stays, however their last digits fall.
  return lieOverEachOther ? higher < 0 : farther < -almostZero;
}

// One goes along the side to the foot, and from there straight to the place. Where that way crosses the line, it comes
// back to the other part of the run.
PlaceAtCutLine findPlaceAtCutLine(const XYZ& point, std::span<const SideAtCutLine> sides, const CurveLoop& line) {
  Foot foot;
  if (sides.empty()) return foot;
  const std::array waysThroughEnds{findWayThroughEnd(sides, 0), findWayThroughEnd(sides, 1)};
  for (int sign = 1; const SideAtCutLine& side : sides)
    findFootOnSide(point, side, std::exchange(sign, -1), waysThroughEnds, foot);

  const double fromMark = foot.way - foot.side->getWayToMark(),
               besideMark = vecLength2d(foot.point - foot.side->getMark());
  foot.isBehind = foot.pastEnd ? foot.pastEnd > 0 : fromMark > 0;
  // More than half a turn away it lies on another one.
  foot.isOnTurnOfLine = std::abs(fromMark) <= pi / 2 * besideMark + vertexTolerance;
  const double distance = foot.distance;
  if (!foot.isOutside) foot.distance = 0;
  if (foot.pastEnd || !foot.isOnTurnOfLine || distance < almostZero) return foot;
  // At the mark itself the way would begin on the line, and that may go on beside the run.
  constexpr double lean = 0.1, aside = almostZero / 10;
  const XYZ upwards = foot.side->getUpwardsAtMark(), inwards = vecCross(upwards, zAxis) * foot.sign;
  const XYZ start =
      foot.point + (upwards * (foot.isBehind ? 1 : -1) + inwards * lean) * std::max(aside - besideMark, 0.);
  if (crossesOddly(start, point, line)) foot.isBehind = !foot.isBehind;
  return foot;
}

std::vector<double> findFeetInPlan(const GCurve& plan, const GCurve& spatial, const XYZ& point) {
  if (!as<GCylindricalHelix>(&spatial))
    return {std::clamp(plan.invertPoint(atHeight(point, plan.getEnd(0).z)), 0., 1.)};
  std::vector<double> shares{0, 1};
  const XYZ away = point - spatial.formulaOrigin();
  const double angle = std::atan2(vecDot(away, spatial.formulaSine()), vecDot(away, spatial.formulaCosine()));
  const auto [start, end] = spatial.getEndParams();
  for (double param = angle + twoPi * std::ceil((start - angle) / twoPi); param < end; param += twoPi)
    shares.push_back(spatial.normalisedParam(param));
  return shares;
}

double measureToCutLine(const XYZ& point, const CurveLoop& line) {
  const XYZ place = atHeight(point, getCurveLoopHeight(line));
  return findNearestCurveByPoint(line, place)->closestPoint(place, false).distance;
}
