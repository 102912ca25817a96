/*
 * Finds places at a given length along curves. The one-curve search solves for the parameter by
 * iteration; the chain search spends the distance on whole curves until the rest fits in one, then
 * hands that rest to the one-curve search. The partitions repeat the chain search from the last
 * found point and fill a local array, which reaches the caller on success alone.
 */
#include "curves/ArcLength.h"

#include <numeric>

#include "Lumora/CurveTools.h"
#include "Tarvek/Vectors.h"
#include "frame/Warn.h"

namespace {

// Newton's method; its first step is exact on lines, arcs and helices.
std::optional<double> solveForArcLength(const GCurve& curve, double start, double signedDistance) {
  constexpr int mostSteps = 30;
  double t = start;
  for (int step = 0; step < mostSteps; ++step) {
    // The bounds must be ordered, so the sign is put back for a t behind `start`. On a line with
    // speed 2, start 1 and signed distance -4, the first length is 0, t becomes 1 - 4 / 2 = -1,
    // the next length is -4 and -1 is returned.
    const double length =
        std::copysign(curve.exactLengthSlowlyComputed(std::min(start, t), std::max(start, t)), t - start);
    // At least one step is taken, so a very short distance does not just return `start`. The
    // allowed error is absolute up to a length of 1 and relative above it.
    if (step > 0 && std::abs(length - signedDistance) <= almostZero * std::max(1.0, std::abs(signedDistance))) return t;
    const double speed = vecLength(curve.firstDerivative(t));
    // The division below needs a speed; without one the search ends empty, as it does when the
    // steps run out.
    if (speed <= almostZero) break;
    t -= (length - signedDistance) / speed;
  }
  return {};
}

// Callers pass their direction flag as `end`, so true gives the last curve's end. The chain must
// not be empty.
PolycurveParam getEndOfChain(const Polycurve& chain, int end) {
  return end ? PolycurveParam{static_cast<int>(chain.size()) - 1, chain.back()->getEndParam(1)}
             : PolycurveParam{0, chain.front()->getEndParam(0)};
}

bool isWholeChain(const Polycurve& chain) { return !chain.empty() && !std::ranges::count(chain, nullptr); }

// Appends `at` and the points after it.
Err partitionFromPositionWithFixedStep(const Polycurve& chain, PolycurveParam at, bool forward, double step,
                                       Arr<PolycurveParam>& points, double tolerance) {
  const PolycurveParam farEnd = getEndOfChain(chain, forward);
  // The start is a point even if no step fits. Overrunning the chain is a normal finish: length 10
  // and step 3 give 0, 3, 6, 9. Step 5 gives 0, 5, since the loop stops on reaching the far end,
  // before appending it.
  do {
    points.append(at);
    const Err err = findNextParamGivenDistAlongCurves(chain, at, step, forward, true, at, tolerance);
    if (err == ErrCode::beyondCurveBounds) break;
    if (err) return warnAnd("findNextParamGivenDistAlongCurves fail.");
  } while (at.curveIndex != farEnd.curveIndex || std::abs(at.param - farEnd.param) > tolerance);
  return ErrCode::ok;
}

}  // namespace

Err findNextParamGivenArcLengthDist(const GCurve& curve, double start, double distance, bool forward, bool withinBounds,
                                    double& found, double tolerance) {
  found = 0;
  if (distance <= tolerance || (withinBounds && !curve.isBound()) || curve.isDegenerate())
    return warnAnd("Invalid input for findNextParamGivenArcLengthDist.", ErrCode::badArgument);
  if (!curve.isBound()) return warnAnd("findNextParamGivenDist needs curve bounds.");
  const auto [first, last] = curve.getEndParams();
  const auto isOutside = [&](double t) { return t <= first - almostZero || t >= last + almostZero; };
  if (isOutside(start)) return warnAnd("Input parameter lies outside curve's range.");
  const std::optional<double> t = solveForArcLength(curve, start, forward ? distance : -distance);
  if (!t) return warnAnd("NextParamGivenArcLengthDistSolver fail.");
  if (withinBounds && isOutside(*t)) return ErrCode::beyondCurveBounds;
  found = *t;
  return ErrCode::ok;
}

Err findNextParamGivenDistAlongCurves(const Polycurve& chain, PolycurveParam at, double distance, bool forward,
                                      bool withinBounds, PolycurveParam& found, double tolerance) {
  if (!isWholeChain(chain) || distance <= tolerance) return warnAnd("Invalid input argument", ErrCode::badArgument);
  if (at.curveIndex < 0 || at.curveIndex >= std::ssize(chain))
    return warnAnd("Invalid curve index", ErrCode::badArgument);
  const auto curve = [&] { return chain[static_cast<std::size_t>(at.curveIndex)]; };
  if (!curve()->isBound() || !curve()->isParamWithin(at.param)) return warnAnd("Invalid curve parameter/ range");
  // The last curve in the direction of travel is not skipped, so the one-curve search judges an
  // overrun. With lengths 4 and 6, distance 7 from the start leaves 3 on the second curve, while
  // distance 4 stays at the end of the first. Gaps use up no distance.
  while (at.curveIndex != getEndOfChain(chain, forward).curveIndex) {
    const double end = curve()->getEndParam(forward);
    const double rest = curve()->exactLengthSlowlyComputed(std::min(at.param, end), std::max(at.param, end));
    if (distance <= rest + almostZero) break;
    distance -= rest;
    at.curveIndex += forward ? 1 : -1;
    if (!curve()->isBound()) return warnAnd("Unbound curve");
    at.param = curve()->getEndParam(!forward);
  }
  found.curveIndex = at.curveIndex;
  return findNextParamGivenArcLengthDist(*curve(), at.param, distance, forward, withinBounds, found.param, tolerance);
}

Err partitionCurveByArcLengthWithFixedDistance(const Polycurve& chain, RailSupportJustification::Enum justification,
                                               double distance, Arr<PolycurveParam>& partition, double tolerance) {
  partition.clear();
  if (!isWholeChain(chain))
    return warnAnd("Invalid input for partitionCurveByArcLengthWithFixedDistance.", ErrCode::badArgument);
  if (distance <= tolerance) return warnAnd("fixedDistance must be positive.", ErrCode::badArgument);
  const bool forward = justification != RailSupportJustification::End;
  PolycurveParam start = getEndOfChain(chain, !forward);
  Arr<PolycurveParam> points;
  // The walk back from the middle is reversed to run in path order, and its middle is dropped
  // because the forward walk below adds it again. Length 10 and distance 3 give 5, 2, then 2
  // alone, then 2, 5, 8.
  if (justification == RailSupportJustification::Center) {
    if (findNextParamGivenDistAlongCurves(chain, start, polycurveExactLengthSlowlyComputed(chain) / 2, true, true,
                                          start, tolerance) ||
        partitionFromPositionWithFixedStep(chain, start, false, distance, points, tolerance))
      return ErrCode::failed;
    std::ranges::reverse(points);
    points.pop_back();
  }
  if (const Err err = partitionFromPositionWithFixedStep(chain, start, forward, distance, points, tolerance))
    return err;
  partition = std::move(points);
  return ErrCode::ok;
}

Err partitionCurveByArcLengthWithDistances(const Polycurve& chain, RailSupportJustification::Enum justification,
                                           const Arr<double>& distances, Arr<PolycurveParam>& partition,
                                           double tolerance) {
  partition.clear();
  if (!isWholeChain(chain) || distances.empty())
    return warnAnd("Invalid input for partitionCurveByArcLengthWithDistances.", ErrCode::badArgument);
  if (std::ranges::min(distances) <= tolerance) return warnAnd("dists must be positive.", ErrCode::badArgument);
  if (justification == RailSupportJustification::Center)
    return warnAnd("Not applicable to RailSupportJustification::Center.", ErrCode::notApplicable);
  const bool forward = justification == RailSupportJustification::Begin;
  // Distances 1, 2, 1 on a chain of length 8 are scaled by 2 and give points at 0, 2, 6 and 8.
  const double scale =
      polycurveExactLengthSlowlyComputed(chain) / std::accumulate(distances.begin(), distances.end(), 0.0);
  Arr<PolycurveParam> points{getEndOfChain(chain, !forward)};
  // The last distance is not walked; the exact end is appended instead, so rounding cannot shift
  // it.
  for (int i = 0; i + 1 < distances.count(); ++i) {
    PolycurveParam next;
    if (const Err err = findNextParamGivenDistAlongCurves(chain, points.back(), distances[i] * scale, forward, true,
                                                          next, tolerance))
      return warnAnd("findNextParamGivenDistAlongCurves fail.", err);
    points.append(next);
  }
  points.append(getEndOfChain(chain, forward));
  partition = std::move(points);
  return ErrCode::ok;
}

double StairsRailingGeometryUtils::lengthToParamDelta(const GCurve& curve, double param, double length) {
  // This speed is per unit of the normalised parameter: speed 8 and length 2 give 0.25.
  const double speed = vecLength(curve.firstDerivative(param, true));
  return speed < almostZero ? warnAnd("Singular curves are not allowed", 0.) : length / speed;
}
