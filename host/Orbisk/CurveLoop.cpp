/*
 * Measures, checks and rearranges chains of curves. Areas and centroids come from integrals along
 * the curves, with gaps closed by straight lines, so they also work on an open chain. The checks
 * build on each other: continuity comes first because it also proves that no entry is null, which
 * the searches for degenerate curves and for contacts rely on. The open flag is stored, not
 * derived, so editing the chain leaves it as it was until it is set or updated.
 */
#include "Orbisk/CurveLoop.h"

#include <algorithm>

#include "Orbisk/Plane.h"
#include "Orbisk/Relations.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"

RUNTIME_CLASS_IMPL(CurveLoop, 1, makeADDEntry("m_curves", &Self::m_curves), makeADDEntry("m_isOpen", &Self::m_isOpen))

namespace {
bool meet(const XYZ& p, const XYZ& q) { return vecDist(p, q) < vertexTolerance; }

// Twice the area vector that the curve sweeps over, seen from a point: for the formula of curves the integral of
// (P - from) x dP has this closed form. The rise of a helix adds nothing about its own axis.
XYZ sweptArea(const GCurve& curve, const XYZ& from) {
  // A spline is summed as a fan of triangles from `from` over its tessellation; a first point
  // equal to the start adds a zero product.
  if (curve.curveType() == CurveType::HermiteSpline) {
    XYZ sum;
    XYZ before = curve.getEnd(0) - from;
    for (const double t : curve.tessellate(vertexTolerance)) {
      const XYZ next = curve.evaluate(t) - from;
      sum += vecCross(before, next);
      before = next;
    }
    return sum;
  }
  const auto [start, end] = curve.getEnds();
  const XYZ chord = vecCross(curve.formulaOrigin() - from, end - start);
  if (curve.curveType() == CurveType::Line) return chord;
  // For a full unit circle the chord is zero and the second term is 1 * 2 pi, twice the area pi. A
  // line needs only the first term, since its direction crossed with itself vanishes.
  return chord + vecCross(curve.formulaCosine(), curve.formulaSine()) * curve.getEndParams().length();
}

// Of the area between the curves and, where there are gaps, the lines over them.
XYZ enclosedArea(const CurveLoop& loop) {
  XYZ sum, from, before;
  bool started = false;
  for (const auto& curve : loop.getCurveArray()) {
    if (!curve) continue;
    if (!started) from = before = curve->getEnd(0);
    started = true;
    // The first product is the triangle over the gap before this curve, and zero without a gap.
    // The closing gap needs no term, because a line that ends in `from` sweeps no area seen from
    // there.
    sum += vecCross(before - from, curve->getEnd(0) - from) + sweptArea(*curve, from);
    before = curve->getEnd(1);
  }
  return sum / 2;
}

// Adds the curve's part of the integrals of x^2/2 dy and -y^2/2 dx, measured from a point.
void addPlanMoments(const GCurve& curve, const XYZ& from, double& momentX, double& momentY) {
  constexpr struct {
    double place, weight;
  } gauss[] = {{0, 0.5688888888888889},
               {-0.5384693101056831, 0.4786286704993665},
               {0.5384693101056831, 0.4786286704993665},
               {-0.9061798459386640, 0.2369268850561891},
               {0.9061798459386640, 0.2369268850561891}};
  const auto [start, end] = curve.getEndParams();
  // The five-point rule is exact for the quadratic integrand of a line, so one piece is enough.
  // Other curves are cut into pieces of at most pi / 8 in parameter: a full circle gets 1 + 16 =
  // 17.
  const int pieces = curve.curveType() == CurveType::Line ? 1 : 1 + static_cast<int>((end - start) / (pi / 8));
  const double half = (end - start) / pieces / 2;
  for (int piece = 0; piece < pieces; ++piece) {
    for (const auto& g : gauss) {
      // Piece 0 with place 0 gives start + half, the middle of the first piece. The weights add up
      // to 2, so times `half` they cover the width of one piece.
      const double t = start + half * (2 * piece + 1 + g.place);
      const XYZ p = curve.evaluate(t) - from, d = curve.firstDerivative(t) * (half * g.weight);
      momentX += p.x * p.x / 2 * d.y;
      momentY -= p.y * p.y / 2 * d.x;
    }
  }
}

std::vector<XYZ> pointsOf(const CurveLoop& loop) {
  std::vector<XYZ> points;
  for (const auto& curve : loop.getCurveArray()) {
    if (!curve) continue;
    if (curve->curveType() == CurveType::Line) {
      for (const XYZ& end : curve->getEnds()) points.push_back(end);
    } else {
      constexpr int samples = 8;
      for (int i = 0; i <= samples; ++i) points.push_back(curve->evaluate(static_cast<double>(i) / samples, true));
    }
  }
  return points;
}

// The point for which the measure is greatest.
template <class Measure>
XYZ farthest(const std::vector<XYZ>& points, const Measure& measure) {
  return *std::max_element(points.begin(), points.end(),
                           [&](const XYZ& p, const XYZ& q) { return measure(p) < measure(q); });
}

bool hasDegenerateCurve(const CurveLoop& loop) {
  const auto& curves = loop.getCurveArray();
  return std::any_of(curves.begin(), curves.end(), [](const auto& curve) { return curve->isDegenerate(); });
}

// Expects i < j; the second case is the joint between the last curve and the first.
bool isNeighbour(int i, int j, int count) { return j == i + 1 || (i == 0 && j == count - 1); }

enum class SelfContact { None, Crossing, Overlap };

// Whether curves of a closed loop meet elsewhere than at their joints.
SelfContact findSelfContact(const CurveLoop& loop) {
  const int count = loop.numCurves();
  std::vector<Outline> boxes;
  for (const auto& curve : loop.getCurveArray()) boxes.push_back(curve->computeBBox());
  // An overlap ends the search at once, while a crossing is only noted, because a later pair may
  // still overlap and that outranks it.
  SelfContact worst = SelfContact::None;
  for (int i = 0; i < count; ++i) {
    for (int j = i + 1; j < count; ++j) {
      if (!boxes[static_cast<std::size_t>(i)].intersects(boxes[static_cast<std::size_t>(j)], vertexTolerance)) continue;
      const GCurve &a = *loop.getCurve(i), &b = *loop.getCurve(j);
      const CurveMeetings meetings = intersectCurves(a, b);
      if (meetings.relation == CurveRelation::Overlap) {
        if (curvesOverlap(a, b, vertexTolerance)) return SelfContact::Overlap;
        continue;  // a joint that is not exact
      }
      const auto isJoint = [&](const XYZ& point) {
        // In a loop of two curves both conditions apply to the same pair, so two half circles may
        // meet at both ends. A neighbour that meets the other curve anywhere else as well still
        // counts as crossing.
        return (j == i + 1 && meet(point, a.getEnd(1))) || (i == 0 && j == count - 1 && meet(point, a.getEnd(0)));
      };
      const bool joined =
          isNeighbour(i, j, count) && std::all_of(meetings.points.begin(), meetings.points.end(), isJoint);
      if (meetings.count() && !joined) worst = SelfContact::Crossing;
    }
  }
  return worst;
}

// Needs loops that have curves and no null entries. The first pair in contact decides the code,
// and touching in a single point counts as crossing. Success means apart or one inside the other.
Err findContact(const CurveLoop& first, const CurveLoop& second) {
  if (!first.computeBBox()->intersects(*second.computeBBox(), vertexTolerance)) return ErrCode::ok;
  for (const auto& a : first.getCurveArray()) {
    for (const auto& b : second.getCurveArray()) {
      const CurveRelation relation = intersectCurves(*a, *b).relation;
      if (relation == CurveRelation::Overlap) return ErrCode::loopsOverlap;
      if (relation == CurveRelation::Points) return ErrCode::loopsCross;
    }
  }
  return ErrCode::ok;
}
}  // namespace

Owner<CurveLoop> CurveLoop::copy() const {
  Owner<CurveLoop> result = makeOwner<CurveLoop>();
  result->m_isOpen = m_isOpen;
  result->m_curves.reserve(m_curves.size());
  for (const auto& curve : m_curves) result->append(curve ? curve->copy() : nullptr);
  return result;
}

OwnerArr<GCurve> CurveLoop::relinquishCurves() { return std::exchange(m_curves, {}); }

Owner<GCurve> CurveLoop::remove(int position) {
  Owner<GCurve> curve = std::move(m_curves[static_cast<std::size_t>(position)]);
  m_curves.removeAt(static_cast<std::size_t>(position));
  return curve;
}

// Both steps belong together: reversing only the order, or only the curves, would tear the joints
// apart.
void CurveLoop::flip() {
  std::reverse(m_curves.begin(), m_curves.end());
  for (auto& curve : m_curves)
    if (curve) curve->flip();
}

void CurveLoop::move(const XYZ& vector) {
  for (auto& curve : m_curves)
    if (curve) curve->move(vector);
}

Err CurveLoop::transformLoop(const Trf& trf, bool) {
  // Works on a copy, so that a curve that fails halfway leaves the loop unchanged. On success the
  // old curves are replaced, and pointers to them taken earlier are no longer valid.
  Owner<CurveLoop> moved = copy();
  for (auto& curve : moved->m_curves)
    if (const Err err = curve ? curve->transform(trf) : ErrCode::ok) return err;
  m_curves = std::move(moved->m_curves);
  return ErrCode::ok;
}

void CurveLoop::shiftCurves(int k) {
  if (isEmpty()) return;
  // With 4 curves, k = 1 gives 3, so the last curve moves to the front; k = -1 gives 5 % 4 = 1,
  // which undoes it. The outer modulo turns 4 into 0 when k is a multiple of the count.
  const int toBack = (numCurves() - k % numCurves()) % numCurves();
  std::rotate(m_curves.begin(), m_curves.begin() + toBack, m_curves.end());
}

void CurveLoop::updateOpenStatus() {
  // Looks at the outer ends only; a gap inside the chain does not show here.
  m_isOpen = isEmpty() || !first() || !last() || !meet(last()->getEnd(1), first()->getEnd(0));
}

void CurveLoop::computeContinuityAndClosure(bool& continuous, bool& closed) const {
  continuous = !isEmpty();
  for (int i = 0; i < numCurves() && continuous; ++i)
    continuous = getCurve(i) && (i == 0 || meet(getCurve(i - 1)->getEnd(1), getCurve(i)->getEnd(0)));
  closed = continuous && meet(last()->getEnd(1), first()->getEnd(0));
}

bool CurveLoop::isContinuousWithinTolerance() const {
  bool continuous = false, closed = false;
  computeContinuityAndClosure(continuous, closed);
  return continuous;
}

bool CurveLoop::isValid() const {
  bool continuous = false, closed = false;
  computeContinuityAndClosure(continuous, closed);
  if (!continuous || hasDegenerateCurve(*this)) return false;
  Owner<Plane> plane;
  // A closed loop that lies in no plane passes without the search for self-contact.
  return !closed || getPlane(plane) != ErrCode::ok || findSelfContact(*this) == SelfContact::None;
}

bool CurveLoop::isCCW(const XYZ& axis, bool* undecided) const {
  // The axis is brought to unit length so that the limit applies to a true area. Lobes of opposite
  // sense cancel, so an evenly balanced figure eight is undecided.
  const double area = vecDot(enclosedArea(*this), asUnitOrZero(axis));
  const bool isTooSmall = std::abs(area) < almostZero;
  if (undecided) *undecided = isTooSmall;
  return !isTooSmall && area > 0;
}

XYZ CurveLoop::getCentroid() const {
  XYZ ends, from, before;
  int numEnds = 0;
  double momentX = 0, momentY = 0;
  for (const auto& curve : m_curves) {
    if (!curve) continue;
    const auto [start, end] = curve->getEnds();
    if (!numEnds) from = before = start;
    if (!meet(before, start)) addPlanMoments(GLine(before, start), from, momentX, momentY);
    addPlanMoments(*curve, from, momentX, momentY);
    ends += start + end;
    numEnds += 2;
    before = end;
  }
  if (!numEnds) return {};
  if (!meet(before, from)) addPlanMoments(GLine(before, from), from, momentX, momentY);
  const XYZ mean = ends / numEnds;
  const double area = enclosedArea(*this).z;
  // Clockwise loops turn the sign of moments and area alike, so the quotient holds for both
  // senses. A unit square from (0, 0) has momentX 0.5 and area 1, hence x = 0.5. Without an area
  // in plan the mean of the curve ends stands in, and the height is that mean in either case.
  return std::abs(area) < almostZero ? mean : XYZ(from.x + momentX / area, from.y + momentY / area, mean.z);
}

std::optional<Outline> CurveLoop::computeBBox() const {
  Outline box;
  for (const auto& curve : m_curves)
    if (curve) box.grow(curve->computeBBox());
  return box.isEmpty() ? std::nullopt : std::optional(box);
}

Err CurveLoop::getPlane(Owner<Plane>& plane, bool* straight) const {
  const std::vector<XYZ> points = pointsOf(*this);
  if (points.empty()) return ErrCode::failed;
  const XYZ& origin = points.front();
  // The farthest point from the first gives the longest base, and the point farthest off that line
  // then fixes the plane; this keeps the normal steady against small deviations.
  const XYZ along = asUnitOrZero(farthest(points, [&](const XYZ& p) { return vecDistSqr(p, origin); }) - origin);
  const auto sideways = [&](const XYZ& p) { return vecDecompose(p - origin, along).across; };
  const XYZ side = sideways(farthest(points, [&](const XYZ& p) { return vecLengthSqr(sideways(p)); }));
  const bool isStraight = vecLength(side) < vertexTolerance;
  if (straight) *straight = isStraight;
  // Through a straight loop the plane that is level across it.
  XYZ across = side;
  // For a line along x, z cross x is y and the normal becomes z. A vertical line has no level
  // direction of its own from the cross product, so x is taken.
  if (isStraight && !vecCrossUnit(zAxis, along, across)) across = {1, 0, 0};
  XYZ normal = asUnitOrZero(vecCross(along, asUnitOrZero(across)));
  // When the points coincide there is no direction at all, and the plane is level.
  if (vecLength(along) == 0) normal = zAxis;
  if (normal.z < 0) normal = -normal;
  const auto isOff = [&](const XYZ& p) { return std::abs(vecDot(p - origin, normal)) >= vertexTolerance; };
  if (std::any_of(points.begin(), points.end(), isOff)) return ErrCode::failed;
  plane = makeOwner<Plane>(origin, normal);
  return ErrCode::ok;
}

Err checkAndFlipCurveLoops(OwnerArr<CurveLoop>& loops, const XYZ& normal) {
  if (loops.empty()) return ErrCode::noLoops;
  // The loops are changed only after every check has passed, so an error returns them as they
  // came. Until then the wanted reversals are kept here by index.
  std::vector<bool> flips;
  for (const auto& loop : loops) {
    if (!loop || loop->isEmpty()) return ErrCode::noLoops;
    bool continuous = false, closed = false;
    loop->computeContinuityAndClosure(continuous, closed);
    if (!continuous) return ErrCode::notOneLoop;
    if (hasDegenerateCurve(*loop)) return ErrCode::failed;
    if (!closed) return ErrCode::openLoop;
    const SelfContact contact = findSelfContact(*loop);
    if (contact != SelfContact::None)
      return contact == SelfContact::Overlap ? ErrCode::loopsOverlap : ErrCode::loopsCross;
    bool undecided = false;
    flips.push_back(!loop->isCCW(normal, &undecided));
    if (undecided) return ErrCode::loopsOverlap;  // it encloses nothing
  }
  for (std::size_t i = 0; i < loops.size(); ++i)
    for (std::size_t j = i + 1; j < loops.size(); ++j)
      if (const Err err = findContact(*loops[i], *loops[j])) return err;
  for (std::size_t i = 0; i < loops.size(); ++i) {
    if (flips[i]) loops[i]->flip();
    loops[i]->setIsOpen(false);
  }
  return ErrCode::ok;
}

void mergeCurveLoopsInPlace(CurveLoop& piece, CurveLoop& main, bool atStart) {
  // The position advances with each insertion, which keeps the order of the piece: p, q put before
  // m gives p, q, m. Neither open flag is updated.
  int position = atStart ? 0 : main.numCurves();
  for (auto& curve : piece.relinquishCurves()) main.insertBefore(position++, std::move(curve));
}

std::optional<Outline> computeCurveLoopBBox(const CurveLoop& loop) { return loop.computeBBox(); }

Owner<CurveLoop> createClosedLoopFromOutlineCorners(const Outline& outline, const std::array<int, 4>& corners) {
  Owner<CurveLoop> loop = makeOwner<CurveLoop>();
  // The modulo leads the last line back to the first corner.
  for (std::size_t i = 0; i < corners.size(); ++i)
    loop->append(makeOwner<GLine>(outline.getCorner(corners[i]), outline.getCorner(corners[(i + 1) % corners.size()])));
  loop->setIsOpen(false);
  return loop;
}
