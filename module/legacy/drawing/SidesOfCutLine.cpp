/*
 * Tells which parts of risers, boundaries, stringer edges and treads lie before the cut line and
 * which beyond. The constructor compares the places of the risers with the ends of the line and
 * notes the range of risers near it. Only in that range are risers and treads split geometrically;
 * elsewhere the order along the boundaries decides, which is cheaper and keeps stacked turns
 * apart. Chains along a side are cut at the single point where the line ends on them.
 */
#include "legacy/drawing/SidesOfCutLine.h"

#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "curves/cut/SplitAtCutLine.h"
#include "frame/Warn.h"
#include "legacy/symbol/StairsSym_Legacy.h"

namespace {

// Grows upstairs by 1 with each boundary curve; a corner is one place.
double measureAlong(const Arr<BdryCurveInfo>& boundary, const BoundaryPlace& place) {
  // Index 0 is the top curve. Of 4 curves, the middle of index 1 gives 4 - 1 - 1 + 0.5 = 2.5; the
  // end of index 2 and the start of index 1 both give 2.
  return boundary.count() - 1 - place.index +
         std::clamp(boundary[place.index].m_pCurve->normalisedParam(place.param), 0., 1.);
}

// Empty when the line does not split the curve. The loop holds just this curve, so the first curve
// of a part is the whole part.
SidedPieces splitWhereCrossed(const CurveLoop& line, const GCurve& curve) {
  CurveLoop alone;
  alone.appendCopy(curve);
  const std::optional<CutPieces<CurveLoop>> sides = splitLoopAtCutLine(line, alone);
  SidedPieces pieces;
  if (!sides) return pieces;
  for (const bool isBeyond : {false, true})
    for (const Owner<CurveLoop>& part : isBeyond ? sides->after : sides->before)
      pieces.push_back({part->first()->getEndParams(), isBeyond});
  std::ranges::sort(pieces, {}, [](const SidedPiece& piece) { return piece.params.start; });
  // Where the line ends on the curve it may cross it by a hair.
  const double hair = getParamTolerance(curve);
  // With a hair of 0.001, pieces 0 to 0.0001 and 0.0001 to 10 leave only the second, which is then
  // stretched back to start at 0. The curve counts as uncut.
  std::erase_if(pieces, [&](const SidedPiece& piece) { return piece.params.length() < hair; });
  if (!pieces.empty()) {
    pieces.front().params.start = curve.getEndParam(0);
    pieces.back().params.end = curve.getEndParam(1);
  }
  return pieces;
}

}  // namespace

// Adds the part of its own curve to the full lengths of the curves below it, which have higher
// indices. With lengths 4, 6 and 5, a place 2 along the middle curve is 2 + 5 = 7 from the foot.
double measureWayTo(const Arr<BdryCurveInfo>& boundary, const BoundaryPlace& place) {
  const GCurve& last = *boundary[place.index].m_pCurve;
  double way = last.exactLengthSlowlyComputed(last.getEndParam(0), place.param);
  for (int i = place.index + 1; i < boundary.count(); ++i) way += boundary[i].m_pCurve->approxLength();
  return way;
}

SidesOfCutLine::SidesOfCutLine(const StairsSym_Legacy& symbol, const PlanCutLine& cut)
    : m_symbol(symbol), m_cut(cut), m_line(makeLoopFromCutlineGroup(cut.group.get())) {
  constexpr int reachOfZigzag = 2;  // treads
  const int count = symbol.getOrderedStairs().count();
  int first = 0;
  while (first < count && getSideOf(first) < 0) ++first;
  int last = first;
  while (last < count && getSideOf(last) == 0) ++last;
  // With sides -1, -1, -1, 0, 0, 1, 1 first is 3 and last is 5, so risers 1 to 7 count as near.
  // The range may pass the ends of the stairs, since it is only compared with.
  m_firstNear = first - reachOfZigzag;
  m_lastNear = last + reachOfZigzag;
}

int SidesOfCutLine::getSideOf(int riser) const {
  const auto sideAt = [&](bool ofLeft) {
    const Arr<BdryCurveInfo>& boundary = m_symbol.getBoundary(ofLeft);
    const BoundaryPlace place = m_symbol.getOrderedStairs()[riser].getPlace(ofLeft);
    const double beyond = measureAlong(boundary, place) - measureAlong(boundary, ofLeft ? m_cut.left : m_cut.right);
    // Places are counted in curves, so the tolerance becomes a fraction of the curve: 0.01 on a
    // length of 5 is 0.002.
    const double atLine = drawingTolerance / boundary[place.index].m_pCurve->approxLength();
    return (beyond > atLine) - (beyond < -atLine);
  };
  const int left = sideAt(true), right = sideAt(false);
  // An end on the line leaves the choice to the other one: 0 and 1 give 1. Ends on opposite sides
  // give 0.
  return left * right < 0 ? 0 : std::clamp(left + right, -1, 1);
}

// In an inner corner the risers of the next flight may begin where the line ends.
bool SidesOfCutLine::startsWhereLineEnds(const GCurve& riser) const {
  const std::array places{std::pair(&m_symbol.getLeftBdry(), m_cut.left),
                          std::pair(&m_symbol.getRightBdry(), m_cut.right)};
  return std::ranges::any_of(places, [&](const auto& side) {
    const auto& [boundary, place] = side;
    const XYZ lineEnd = (*boundary)[place.index].m_pCurve->evaluate(place.param);
    return std::ranges::any_of(riser.getEnds(), [&](const XYZ& end) { return coincideInPlan(end, lineEnd); });
  });
}

std::vector<SidedPieces> SidesOfCutLine::splitRiser(int position, const CurveLoop& riser) const {
  std::vector<SidedPieces> curves;
  for (const Owner<GCurve>& curve : riser.getCurveArray()) {
    curves.push_back(isNear(position) ? splitWhereCrossed(*m_line, *curve) : SidedPieces());
    // A single piece means that the curve only touches the line there, so its side is better taken
    // from its neighbours.
    if (curves.back().size() == 1 && startsWhereLineEnds(*curve)) curves.back().clear();
  }
  // A curve that the line misses goes with the one beside it, a riser that it misses with its ends.
  const auto crossed = std::ranges::find_if_not(curves, &SidedPieces::empty);
  // Curves ahead of the first crossed one take the side on which that one starts, and later ones
  // the side on which their predecessor ends. If the middle one of three goes from before to
  // beyond, the first is before and the third beyond.
  bool isBeyond = crossed != curves.end() ? crossed->front().isBeyond : getSideOf(position) > 0;
  for (std::size_t i = 0; i < curves.size(); ++i) {
    if (curves[i].empty()) curves[i] = {{riser.getCurveArray()[i]->getEndParams(), isBeyond}};
    isBeyond = curves[i].back().isBeyond;
  }
  return curves;
}

std::vector<SidedPieces> SidesOfCutLine::splitSide(bool left, bool isFarEdge, const OwnerArr<GCurve>& chain) const {
  const Arr<BdryCurveInfo>& boundary = m_symbol.getBoundary(left);
  const BoundaryPlace& place = left ? m_cut.left : m_cut.right;
  const GCurve& crossed = *boundary[place.index].m_pCurve;
  // The line runs from right to left, so its last end is on the left. At the far edge its own end
  // is used, because the boundary is not where it stops.
  const XYZ end = isFarEdge && m_line ? m_line->getCurve(left ? m_line->numCurves() - 1 : 0)->getEnd(left)
                                      : crossed.evaluate(place.param);
  const double walked = measureWayTo(boundary, place);

  // Turns that lie over each other are told apart by the length of the way.
  constexpr double weightOfWay = 0.01;
  std::size_t cutCurve = 0;
  double cutParam = 0, least = 1e30, length = 0;
  for (std::size_t i = 0; i < chain.size(); ++i) {
    const GCurve& curve = *chain[i];
    const CurveNearest nearest = curve.closestPoint(atHeight(end, curve.getEnd(0).z), false);
    const double way = length + curve.exactLengthSlowlyComputed(curve.getEndParam(0), nearest.param);
    // Where two turns pass through the same point, both distances are 0. If the cut was 5 up the
    // boundary, ways of 5 and 35 cost 0 and 0.3, so the lower turn is cut.
    const double cost = nearest.distance + weightOfWay * std::abs(way - walked);
    if (cost < least) least = cost, cutCurve = i, cutParam = nearest.param;
    length += curve.approxLength();
  }

  std::vector<SidedPieces> curves;
  for (std::size_t i = 0; i < chain.size(); ++i) {
    const Interval whole = chain[i]->getEndParams();
    // A cut at an end of the curve makes no empty piece: at its start the whole curve is beyond,
    // at its end the whole curve is before.
    if (i != cutCurve || cutParam - whole.start < almostZero || whole.end - cutParam < almostZero)
      curves.push_back({{whole, i > cutCurve || (i == cutCurve && cutParam - whole.start < almostZero)}});
    else
      curves.push_back({{{whole.start, cutParam}, false}, {{cutParam, whole.end}, true}});
  }
  return curves;
}

OwnerArr<CurveLoop> SidesOfCutLine::keepBefore(int tread, Owner<CurveLoop> outline) const {
  OwnerArr<CurveLoop> kept;
  if (isNear(tread) || isNear(tread + 1)) {
    const Owner<Face> face = createFaceByCurveLoop(*outline);
    if (const auto parts = face ? cutFaceByCutLine(*m_line, *face) : std::nullopt) {
      for (const Owner<Face>& part : parts->before) kept.append(part->getFirstLoop()->copy());
      return kept;
    }
  }
  // Reached far from the line, or when it does not cut the face. Risers at -1 and 0 keep the
  // tread; 0 and 0, or -1 and 1, drop it.
  if (getSideOf(tread) + getSideOf(tread + 1) < 0) kept.append(std::move(outline));
  return kept;
}
