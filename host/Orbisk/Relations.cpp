/*
 * Relates two curves: where they meet, which stretches they share, and how they lie to a vertical
 * line or a plane. The central question is whether both run on one carrier. If so, a map between
 * their parameters turns the task into comparing intervals; if not, the unbounded carriers are met
 * first, and intersectCurves then drops what lies outside the ranges that count. The functions
 * that look near a point skip this last step and choose among the meetings by distance.
 */
#include "Orbisk/Relations.h"

#include <algorithm>

#include "Orbisk/Carrier.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Vectors.h"

namespace {
constexpr double endless = HUGE_VAL;

struct Meeting {
  double a, b;
  int ends;  // how many of the two parameters are those of ends
};

// The part of the carrier that counts. Without bounds a closed carrier counts once round.
Interval countedRange(const GCurve& curve, bool bounded) {
  if (bounded && curve.isBound()) return curve.getEndParams();
  if (!curve.isParamCyclic()) return {-endless, endless};
  // One turn centred on the curve keeps the seam away from it: ends at 0 and pi/2 give -3pi/4 to
  // 5pi/4.
  const double middle = (curve.getEndParam(0) + curve.getEndParam(1)) / 2;
  return {middle - pi, middle + pi};
}

bool isVerticalLine(const GCurve& curve) {
  return curve.curveType() == CurveType::Line && vecLength2d(curve.formulaLinear()) <= almostZero;
}

bool isSpline(const GCurve& curve) { return curve.curveType() == CurveType::HermiteSpline; }

// Yields at most one pair, at the spline's nearest point in plan. No meeting is an empty vector
// and not nullopt, which intersectCurves would report as a failure.
std::optional<std::vector<ParamPair>> meetVerticalLineAndSpline(const GCurve& line, const GCurve& spline) {
  const std::optional<NearestToVertical> nearest = closestPointsOnCurves(spline, static_cast<const GLine&>(line));
  if (!nearest || nearest->distance > meetingTolerance) return std::vector<ParamPair>();
  return std::vector<ParamPair>{{line.invertPoint(spline.evaluate(nearest->param), false), nearest->param}};
}

std::optional<std::vector<ParamPair>> meetUnbounded(const GCurve& a, const GCurve& b) {
  if (isVerticalLine(a) && isSpline(b)) return meetVerticalLineAndSpline(a, b);
  if (isSpline(a) && isVerticalLine(b)) {
    std::optional<std::vector<ParamPair>> pairs = meetVerticalLineAndSpline(b, a);
    // The helper puts the line first, but callers expect the parameter of a first. It returns a
    // vector on every path, so it can be dereferenced unchecked.
    for (ParamPair& pair : *pairs) std::swap(pair.a, pair.b);
    return pairs;
  }
  return meetCarriers(Carrier(a), Carrier(b));
}

// Ends that lie on the other curve. Where curves touch at a tiny angle, this is more exact than their crossing.
void addEndsOnOther(const GCurve& curve, const GCurve& other, bool swapped, std::vector<ParamPair>& pairs) {
  // The pairs added here may repeat crossings that are already in the list; withoutRepetitions
  // merges them where neither curve is a spline.
  if (isSpline(other)) return;
  const Carrier carrier(other);
  for (const int end : {0, 1}) {
    const XYZ point = curve.getEnd(end);
    const double onCurve = curve.getEndParam(end), onOther = carrier.paramOf(point);
    if (vecDist(carrier.at(onOther), point) > meetingTolerance) continue;
    pairs.push_back(swapped ? ParamPair{onOther, onCurve} : ParamPair{onCurve, onOther});
  }
}

bool isWithin(double t, const Interval& range) { return t >= range.start && t <= range.end; }

// The curves do not part between the two meetings.
bool isOneMeeting(const Carrier& a, const Carrier& b, const Meeting& first, const Meeting& second) {
  // Needs the meetings in sorted order, so that second.a is not below first.a. With equal a there
  // is no stretch to test, and b decides.
  if (second.a - first.a <= almostZero) return std::abs(second.b - first.b) <= meetingTolerance;
  // The line y = 0.6 meets the unit circle at x = -0.8 and 0.8. The middle (0, 0.6) is 0.4 from
  // the circle, so the two stay apart at any smaller tolerance.
  const XYZ middle = a.at((first.a + second.a) / 2);
  return vecDist(b.at(b.paramOf(middle)), middle) <= meetingTolerance;
}

std::vector<Meeting> withoutRepetitions(std::vector<Meeting> meetings, const GCurve& a, const GCurve& b) {
  // Sorting brings repetitions next to each other, so comparing with the last kept meeting is
  // enough. It also puts the results in order along a.
  std::sort(meetings.begin(), meetings.end(),
            [](const Meeting& x, const Meeting& y) { return x.a != y.a ? x.a < y.a : x.b < y.b; });
  if (meetings.size() < 2 || isSpline(a) || isSpline(b)) return meetings;
  const Carrier carrierA(a), carrierB(b);
  std::vector<Meeting> result;
  for (const Meeting& next : meetings) {
    if (result.empty() || !isOneMeeting(carrierA, carrierB, result.back(), next)) {
      result.push_back(next);
    } else if (next.ends > result.back().ends) {
      // A meeting at more ends wins, being the more exact. One with fewer ends, or with equally
      // many but not none, falls through all branches and is dropped.
      result.back() = next;
    } else if (next.ends == 0 && result.back().ends == 0) {
      const double middle = (result.back().a + next.a) / 2;
      // Neither of two plain crossings is better, so their middle stands for both, and b's
      // parameter is found anew from that point.
      result.back() = {middle, b.settleParam(carrierB.paramOf(carrierA.at(middle))), 0};
    }
  }
  return result;
}

struct SharedPart {
  Interval onA;
  double toPeriod;  // what to add to a parameter of the mapped b to come to this part
  double length;    // in space; slightly negative when the curves only touch
};

std::vector<SharedPart> sharedParts(const GCurve& a, const Interval& rangeA, const Interval& rangeB,
                                    const CarrierMap& map) {
  // One derivative stands for the whole curve, so the speed has to be constant along it, as on a
  // line or a circle.
  const double speed = vecLength(a.firstDerivative(a.getEndParam(0)));
  const double t0 = map.toA(rangeB.start), t1 = map.toA(rangeB.end);
  // The map may run against a, so the ends are put in order.
  const Interval mapped{std::min(t0, t1), std::max(t0, t1)};
  // The tolerance as a step of the parameter: on a circle of radius 5 it is a fifth of the length.
  const double reach = meetingTolerance / speed;
  // Endless ranges would give endless turns, and the casts to int below cannot hold those.
  if (map.period && !std::isfinite(mapped.start + mapped.end + reach + map.period)) return {};
  // The turns of b that can reach a. With a on 0 to 4.7, b on 3 to 7 and the period 6.283, they
  // run from -1 to 0 and give two parts, 0 to 0.717 and 3 to 4.7. Without a period only turn 0 is
  // tried.
  const int first = map.period ? static_cast<int>(std::ceil((rangeA.start - mapped.end - reach) / map.period)) : 0;
  const int last = map.period ? static_cast<int>(std::floor((rangeA.end - mapped.start + reach) / map.period)) : 0;
  std::vector<SharedPart> result;
  for (int turn = first; turn <= last; ++turn) {
    const double shift = turn * map.period;
    const Interval part{std::max(rangeA.start, mapped.start + shift), std::min(rangeA.end, mapped.end + shift)};
    // A gap no wider than the tolerance gives a part with negative length, which is kept so that
    // curves meeting end to end count as touching.
    if (part.length() >= -reach) result.push_back({part, shift, part.length() * speed});
  }
  return result;
}

CurveMeetings relateOnOneCarrier(const GCurve& a, const GCurve& b, const Interval& rangeA, const Interval& rangeB,
                                 const CarrierMap& map) {
  CurveMeetings result;
  const std::vector<SharedPart> parts = sharedParts(a, rangeA, rangeB, map);
  if (parts.empty()) return result;
  const auto hasLength = [](const SharedPart& part) { return part.length > meetingTolerance; };
  // A single part with real length makes the whole relation an overlap, and no points are listed
  // then.
  if (std::any_of(parts.begin(), parts.end(), hasLength)) {
    result.relation = CurveRelation::Overlap;
    return result;
  }
  result.relation = CurveRelation::TouchingCarriers;
  for (const SharedPart& part : parts) {
    // The part is shorter than the tolerance or even a small gap, so its middle serves as the one
    // point.
    const double onA = (part.onA.start + part.onA.end) / 2;
    result.paramsA.push_back(a.settleParam(onA));
    // The map knows only b's own turn, so the shift is taken off before going back.
    result.paramsB.push_back(b.settleParam(map.toB(onA - part.toPeriod)));
    result.points.push_back(a.evaluate(result.paramsA.back()));
  }
  return result;
}

std::optional<CurveMeeting> nearestMeeting(const GCurve& a, const GCurve& b, const std::vector<ParamPair>& pairs,
                                           const XYZ& point, bool inPlan) {
  std::optional<CurveMeeting> best;
  double bestSqr = 0;
  for (const ParamPair& pair : pairs) {
    const XYZ at = a.evaluate(pair.a);
    // In plan the point is lifted to the height of the candidate, so that only the horizontal
    // distance counts.
    const double sqr = vecDistSqr(at, inPlan ? atHeight(point, at.z) : point);
    if (best && sqr >= bestSqr) continue;
    best = CurveMeeting{at, a.settleParam(pair.a), b.settleParam(pair.b)};
    bestSqr = sqr;
  }
  return best;
}

double planDistance(const XYZ& p, const XYZ& q) { return std::hypot(p.x - q.x, p.y - q.y); }

// The parameter within [start, end] where the curve comes nearest to the point in plan.
double searchNearestInPlan(const GCurve& curve, const XYZ& point, const Interval& range) {
  constexpr int samples = 64;
  const auto slope = [&](double t) {
    const XYZ away = curve.evaluate(t) - point, along = curve.firstDerivative(t);
    // Half the derivative of the squared plan distance: negative while the curve approaches the
    // point, positive while it departs.
    return away.x * along.x + away.y * along.y;
  };
  double best = range.start;
  const auto offer = [&](double t) {
    if (planDistance(curve.evaluate(t), point) < planDistance(curve.evaluate(best), point)) best = t;
  };
  // The nearest point may be an end of the range, where the slope need not be zero, so both ends
  // are candidates besides the roots.
  offer(range.end);
  double before = slope(range.start);
  for (int i = 1; i <= samples; ++i) {
    const double t0 = range.start + range.length() * (i - 1) / samples;
    const double t1 = range.start + range.length() * i / samples, now = slope(t1);
    // Only a change from approaching to departing is a minimum; the opposite change is a farthest
    // point and is passed over.
    if (before <= 0 && now >= 0) offer(findRoot(slope, t0, t1));
    before = now;
  }
  return best;
}
}  // namespace

CurveMeetings intersectCurves(const GCurve& a, const GCurve& b, bool boundedA, bool boundedB) {
  CurveMeetings result;
  // Stands until a relation is found, so invalid curves and carriers that cannot be met return it.
  result.relation = CurveRelation::Failure;
  if (!a.isValid() || !b.isValid()) return result;
  const Interval rangeA = countedRange(a, boundedA), rangeB = countedRange(b, boundedB);
  // Must come before the search for crossings, since curves on one carrier can share whole
  // stretches instead of single points.
  if (const std::optional<CarrierMap> map = mapSameCarrier(Carrier(a), Carrier(b)))
    return relateOnOneCarrier(a, b, rangeA, rangeB, *map);

  std::optional<std::vector<ParamPair>> pairs = meetUnbounded(a, b);
  if (!pairs) return result;
  // Ends matter only where the bounds count. The flag keeps the parameter of a first in each pair.
  if (boundedA && a.isBound()) addEndsOnOther(a, b, false, *pairs);
  if (boundedB && b.isBound()) addEndsOnOther(b, a, true, *pairs);

  std::vector<Meeting> meetings;
  for (const ParamPair& pair : *pairs) {
    // Settled before the range test and the exact comparison in isEnd, which knows an end only
    // when its parameter is equal to the last bit.
    const double onA = a.settleParam(pair.a), onB = b.settleParam(pair.b);
    if (!isWithin(onA, rangeA) || !isWithin(onB, rangeB)) continue;
    const auto isEnd = [](const GCurve& curve, double t) {
      return curve.isBound() && (t == curve.getEndParam(0) || t == curve.getEndParam(1));
    };
    meetings.push_back({onA, onB, isEnd(a, onA) + isEnd(b, onB)});
  }
  for (const Meeting& meeting : withoutRepetitions(std::move(meetings), a, b)) {
    result.paramsA.push_back(meeting.a);
    result.paramsB.push_back(meeting.b);
    result.points.push_back(a.evaluate(meeting.a));
  }
  result.relation = result.count() ? CurveRelation::Points : CurveRelation::Disjoint;
  return result;
}

// The ranges are not applied to the pairs, so the meeting may lie beyond the ends of a curve. None
// on a common carrier, where no single point stands out.
std::optional<CurveMeeting> intersectCurvesNearPnt(const GCurve& a, const GCurve& b, const XYZ& point) {
  if (mapSameCarrier(Carrier(a), Carrier(b))) return {};
  const std::optional<std::vector<ParamPair>> pairs = meetUnbounded(a, b);
  return pairs ? nearestMeeting(a, b, *pairs, point, false) : std::nullopt;
}

std::optional<CurveMeeting> intersectCurvesInPlanNearPnt(const GCurve& a, const GCurve& b, const XYZ& point) {
  const Carrier planA = Carrier(a).inPlan(), planB = Carrier(b).inPlan();
  if (mapSameCarrier(planA, planB)) return {};
  std::optional<std::vector<ParamPair>> pairs = meetCarriers(planA, planB);
  if (!pairs) return {};
  // In plan all turns of a helix are one: take the one at the height of the point.
  const auto findTurn = [&](const GCurve& curve, const Carrier& plan, double& param) {
    // A flattened helix has lost its height, so the parameter is found again on the real curve, at
    // the plan position and the height of the point.
    if (curve.curveType() == CurveType::CylindricalHelix)
      param = Carrier(curve).paramOf(atHeight(plan.at(param), point.z));
  };
  for (ParamPair& pair : *pairs) {
    findTurn(a, planA, pair.a);
    findTurn(b, planB, pair.b);
  }
  return nearestMeeting(a, b, *pairs, point, true);
}

// The lines may pass at different heights, as they only have to cross in plan. The point returned
// is the one on a.
std::optional<CurveMeeting> lineXline(const GLine& a, const GLine& b) {
  return intersectCurvesInPlanNearPnt(a, b, a.formulaOrigin());
}

// Bounds play no part: two separate pieces of one line are coincident.
bool curvesAreCoincident(const GCurve& a, const GCurve& b) {
  return mapSameCarrier(Carrier(a), Carrier(b)).has_value();
}

bool linesAreCoincidentUnbounded(const GLine& a, const GLine& b) { return curvesAreCoincident(a, b); }

bool arcsAreCoincidentUnbounded(const GArc& a, const GArc& b, double tolerance) {
  return mapSameCarrier(Carrier(a), Carrier(b), tolerance).has_value();
}

bool arcsOrLinesAreTheSame(const GCurve& a, const GCurve& b, double tolerance) {
  if (a.curveType() != b.curveType()) return false;
  const auto [a0, a1] = a.getEnds();
  const auto [b0, b1] = b.getEnds();
  const auto meet = [&](const XYZ& p, const XYZ& q) { return vecDist(p, q) <= tolerance; };
  // The direction does not matter, so both pairings of the ends are tried.
  const bool forward = meet(a0, b0) && meet(a1, b1), backward = meet(a0, b1) && meet(a1, b0);
  if (!forward && !backward) return false;
  if (a.curveType() == CurveType::Line) return true;
  // Two arcs between the same ends may take the two ways round.
  const XYZ middle = a.evaluate(0.5, true);
  // Half circles above and below the ends (-1, 0) and (1, 0) have middles 2 apart. The halfway
  // point is the same from either end, so this also holds for reversed arcs.
  return meet(middle, b.evaluate(0.5, true)) && mapSameCarrier(Carrier(a), Carrier(b), tolerance);
}

std::vector<CurveOverlap> findCurveOverlaps(const GCurve& a, const GCurve& b, double tolerance, bool normalised) {
  const std::optional<CarrierMap> map = mapSameCarrier(Carrier(a), Carrier(b), std::max(tolerance, meetingTolerance));
  if (!map) return {};
  std::vector<CurveOverlap> result;
  for (const SharedPart& part : sharedParts(a, countedRange(a, true), countedRange(b, true), *map)) {
    // Drops parts that merely touch, whose length is about zero or negative.
    if (part.length <= tolerance) continue;
    // Where b's own range is 3 to 7 and the shift -6.283, a part from 0 to 0.717 goes back to
    // 6.283 to 7, if the map is the identity.
    const double b0 = map->toB(part.onA.start - part.toPeriod), b1 = map->toB(part.onA.end - part.toPeriod);
    CurveOverlap overlap{part.onA, {std::min(b0, b1), std::max(b0, b1)}};
    const auto finish = [&](const GCurve& curve, double& t) {
      // Rounding in the map can miss an end by a hair, so near values become the exact end. This
      // must precede normalising, because the ends are compared as raw parameters.
      for (const int end : {0, 1})
        if (std::abs(t - curve.getEndParam(end)) <= meetingTolerance) t = curve.getEndParam(end);
      if (normalised) t = curve.normalisedParam(t);
    };
    for (double* t : {&overlap.onA.start, &overlap.onA.end}) finish(a, *t);
    for (double* t : {&overlap.onB.start, &overlap.onB.end}) finish(b, *t);
    result.push_back(overlap);
  }
  return result;
}

bool curvesOverlap(const GCurve& a, const GCurve& b, double tolerance) {
  return !findCurveOverlaps(a, b, tolerance).empty();
}

std::optional<NearestToVertical> closestPointsOnCurves(const GCurve& curve, const GLine& verticalLine) {
  if (!isVerticalLine(verticalLine)) return {};
  const XYZ& point = verticalLine.formulaOrigin();
  const Interval range = countedRange(curve, true);
  const Carrier plan = Carrier(curve).inPlan();
  double param = range.start;
  if (plan.isStraight()) {
    param = std::clamp(plan.paramOf(atHeight(point, 0)), range.start, range.end);
    // In plan a vertical line is one point, so any parameter is equally near and the first end is
    // taken.
    if (isVerticalLine(curve)) param = curve.getEndParam(0);
  } else if (plan.isCircle()) {
    // Brings the angle to the first turn from the start of the range. On a unit arc from 0 to
    // pi/2, the point (0, -2) gives 3pi/2, which is past the end; the start is 2.24 away and the
    // end 3, so the start wins.
    param = range.start + modDoubles(plan.paramOf(atHeight(point, 0)) - range.start, twoPi);
    const auto distanceAt = [&](double t) { return planDistance(curve.evaluate(t), point); };
    if (param > range.end) param = distanceAt(range.start) <= distanceAt(range.end) ? range.start : range.end;
  } else {
    param = searchNearestInPlan(curve, point, range);
  }
  param = curve.settleParam(param);
  const XYZ nearest = curve.evaluate(param);
  // The height is that of the curve, and the distance leaves heights out.
  return NearestToVertical{param, nearest.z, planDistance(nearest, point)};
}

bool curveLiesInPlane(const GCurve& curve, const Plane& plane) {
  const XYZ& normal = plane.getNorm();
  const auto isIn = [&](const XYZ& point) {
    return std::abs(vecDot(point - plane.getOrigin(), normal)) <= meetingTolerance;
  };
  const auto isAlong = [&](const XYZ& vector) { return std::abs(vecDot(vector, normal)) <= meetingTolerance; };
  if (isSpline(curve)) {
    // A spline is judged by its sampled points alone.
    const std::vector<double> params = curve.tessellate(vertexTolerance);
    return std::all_of(params.begin(), params.end(), [&](double t) { return isIn(curve.evaluate(t)); });
  }
  // A bounded line is judged by its ends, as a slight tilt may add up over its length; an
  // unbounded one has only its origin and direction.
  if (curve.curveType() == CurveType::Line)
    return curve.isBound() ? isIn(curve.getEnd(0)) && isIn(curve.getEnd(1))
                           : isIn(curve.formulaOrigin()) && isAlong(curve.formulaLinear());
  // With the origin in the plane and each vector of the formula along it, no parameter can lead
  // out of the plane.
  return isIn(curve.formulaOrigin()) && isAlong(curve.formulaLinear()) && isAlong(curve.formulaCosine()) &&
         isAlong(curve.formulaSine());
}

bool curvesAreCoplanar(const GCurve& a, const GCurve& b) { return a.findAffineSpan() <= 2 && b.findAffineSpan() <= 2; }
