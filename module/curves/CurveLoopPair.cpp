/*
 * Keeps the plan and 3D forms of a boundary in step and derives new pairs from old ones: copies,
 * parts, offsets and stepped versions. Validity rests on the ends of matching curves agreeing in
 * plan, and copying depends on it. The stepped version gathers the crossings of the boundary with
 * the nosings that lie on its own turn, adds its two ends, and rebuilds both loops from the level
 * pieces between neighbouring cuts.
 */
#include "curves/CurveLoopPair.h"

#include "curves/CurveLoopUtils.h"
#include "curves/CutLineCrossings.h"
#include "curves/RunBoundaryElevation.h"
#include "curves/cut/PlaceAtCutLine.h"
#include "frame/Warn.h"

CurveLoopPair::CurveLoopPair(const CurveLoopPair& other) {
  // Copying an invalid pair loses even the loop that is there, so callers test the copy or use
  // clone.
  if (!other.isValid()) return;
  first = other.first->copy();
  second = other.second->copy();
}

bool CurveLoopPair::isValid() const {
  if (!first || !second || first->numCurves() != second->numCurves()) return false;
  // Shapes between the ends are not compared. Two loops without curves are valid, which is why
  // hasLength also asks for a curve.
  for (int i = 0; i < first->numCurves(); ++i) {
    const GCurve* plan = std::as_const(*first).getCurve(i);
    const GCurve* spatial = std::as_const(*second).getCurve(i);
    if (!plan || !spatial || !StairsGRepUtils::curveHasEndsInPlan(*plan, *spatial)) return false;
  }
  return true;
}

bool CurveLoopPair::hasLength() const { return isValid() && !first->isEmpty() && !first->first()->isDegenerate(); }

Owner<CurveLoopPair> CurveLoopPair::clone() const { return isValid() ? makeOwner<CurveLoopPair>(*this) : nullptr; }

// Vectors that differ only in z keep a valid pair valid; a difference in x or y parts the two
// forms.
void CurveLoopPair::move(const XYZ& vectorOfFirst, const XYZ& vectorOfSecond) {
  if (first) first->move(vectorOfFirst);
  if (second) second->move(vectorOfSecond);
}

bool isAlmostEqualInPlan(const XYZ& p, const XYZ& q) {
  return doublesAlmostEqual(p.x, q.x) && doublesAlmostEqual(p.y, q.y);
}

namespace StairsGRepUtils {
bool curveHasEndsInPlan(const GCurve& curve, const GCurve& other) {
  return isAlmostEqualInPlan(curve.getEnd(0), other.getEnd(0)) && isAlmostEqualInPlan(curve.getEnd(1), other.getEnd(1));
}

Owner<CurveLoopPair> makeCurveLoopPair(const CurveLoopRange& range, const CurveLoopPair& pair) {
  const CurveLoopRange lifted = liftRangeTo3DLoop(range, pair);
  // Both forms must give a piece, else the new pair would have curves without a counterpart.
  if (!lifted.isForward()) return nullptr;
  return makeOwner<CurveLoopPair>(extractRangeCurveLoop(range), extractRangeCurveLoop(lifted));
}

Owner<CurveLoopPair> offsetCurveLoopPair(const CurveLoopPair& pair, double distance, const XYZ& referenceDirection,
                                         double bottomElevation, double topElevation) {
  // Without an offset the 3D form is copied with its own heights, and the two elevations are not
  // used. Otherwise the old 3D form plays no part, and the new one is made from the offset plan.
  if (std::abs(distance) <= almostZero) return pair.clone();
  Owner<CurveLoop> plan = pair.first ? offsetCurveLoop(*pair.first, distance, referenceDirection) : nullptr;
  Owner<CurveLoop> lifted =
      StairsRunAndLandingUtils::elevateRunBoundaryCurves(plan.get(), bottomElevation, topElevation);
  return makeOwner<CurveLoopPair>(std::move(plan), std::move(lifted));
}

// One that lies further above or below a boundary belongs to another turn of it. Infinite for nosings that do not turn.
static double findRiseOfHalfTurn(const std::vector<const CurveLoop*>& nosings) {
  double turn = 0;
  for (std::size_t i = 1; i < nosings.size(); ++i) {
    const auto headingOf = [](const CurveLoop& nosing) {
      const auto [start, end] = getCurveLoopEndXYZs(nosing);
      return std::atan2(end.y - start.y, end.x - start.x);
    };
    // The remainder by pi ignores which way a nosing is drawn: headings of 10 and 200 degrees
    // differ by 10, not by 190.
    turn += std::remainder(headingOf(*nosings[i]) - headingOf(*nosings[i - 1]), pi);
  }
  // Also the result for fewer than two nosings, where no turn can be summed.
  if (std::abs(turn) < almostZero) return HUGE_VAL;
  // Scales the rise between the first and last nosing to half a turn: a quarter turn that rises
  // 1.5 gives 3.
  return pi / std::abs(turn) * std::abs(getCurveLoopHeight(*nosings.back()) - getCurveLoopHeight(*nosings.front()));
}

void flattenBoundaryBetweenNosings(CurveLoopPair& boundary, const std::vector<const CurveLoop*>& nosings,
                                   bool keepStartElevation) {
  if (!boundary.isValid() || boundary.first->isEmpty()) return;
  struct Cut {
    CurveLoopPosition onNosing, onPlanLoop, on3DLoop;
  };
  // Must come before findRiseOfHalfTurn, which reads each nosing.
  if (std::ranges::count(nosings, nullptr)) return warn("invalid nosing");
  const double halfTurn = findRiseOfHalfTurn(nosings);
  const auto isOnSameTurn = [&](double z, double other) { return std::abs(z - other) <= halfTurn; };
  std::vector<Cut> cuts;
  for (const CurveLoop* nosing : nosings) {
    const auto crossing = intersectLoopWithLoopPair(*nosing, boundary, true, true);
    if (!crossing || !isOnSameTurn(crossing->onLoop.getPoint().z, crossing->on3DLoop.getPoint().z)) continue;
    // Crossings at 1, 3 and 2 along the boundary leave only the one at 2, since the pieces below
    // need cuts in rising order.
    if (!cuts.empty() && crossing->onPlanLoop.isBefore(cuts.back().onPlanLoop)) cuts.clear();
    cuts.push_back({crossing->onLoop, crossing->onPlanLoop, crossing->on3DLoop});
  }
  if (cuts.empty()) {
    // A short one lies between two nosings.
    const XYZ middle = (boundary.second->first()->getEnd(0) + boundary.second->last()->getEnd(1)) / 2;
    const auto distance = [&](const CurveLoop* nosing) {
      const bool isNear = !nosing->isEmpty() && isOnSameTurn(getCurveLoopHeight(*nosing), middle.z);
      return isNear ? measureToCutLine(middle, *nosing) : HUGE_VAL;
    };
    const auto nearest = std::ranges::min_element(nosings, {}, distance);
    // No nosing on this turn, or none at all: the boundary stays as it is.
    if (nearest == nosings.end() || distance(*nearest) == HUGE_VAL) return;
    // Set at the start of the boundary, so that with the end added below it yields one level
    // piece.
    cuts.push_back({{**nearest, 0}, {*boundary.first, 0}, {*boundary.second, 0}});
  }

  // The stretch before the first crossing has no nosing at its beginning and takes the height of
  // the first one crossed.
  const Cut start{cuts.front().onNosing, {*boundary.first, 0}, {*boundary.second, 0}};
  const Cut end{cuts.back().onNosing, {*boundary.first, 1}, {*boundary.second, 1}};
  if (cuts.front().onPlanLoop != start.onPlanLoop) cuts.insert(cuts.begin(), start);
  if (cuts.back().onPlanLoop != end.onPlanLoop) cuts.push_back(end);

  CurveLoopPair stepped(makeOwner<CurveLoop>(), makeOwner<CurveLoop>());
  for (std::size_t k = 1; k < cuts.size(); ++k) {
    double elevation = cuts[k - 1].onNosing.getPoint().z;
    const double farElevation = cuts[k].on3DLoop.getPoint().z;
    // With the nosing at 1.0 and the boundary at 1.2 at the far end, the piece lies at 1.2, or at
    // 1.0 when the flag is on.
    if (!keepStartElevation && farElevation > elevation + almostZero) elevation = farElevation;
    const Owner<CurveLoop> piece = extractCurveLoopBetween(cuts[k - 1].onPlanLoop, cuts[k].onPlanLoop);
    appendCurveLoop(stepped.first.get(), piece.get());
    appendCurveLoop(stepped.second.get(), copyCurveLoopAtElevation(*piece, elevation).get());
  }
  // The cuts point into the old loops, so the boundary is replaced only after the last piece has
  // been extracted.
  if (!stepped.second->isEmpty()) boundary = std::move(stepped);
}
}  // namespace StairsGRepUtils
