#pragma once
#include "Orbisk/CurveLoop.h"
#include "curves/CurveLoopRange.h"

// Two forms of one boundary, path or line: the plan form and the 3D form, curve for curve. Either may be missing.
struct CurveLoopPair {
  Owner<CurveLoop> first, second;

  CurveLoopPair() = default;
  CurveLoopPair(Owner<CurveLoop> plan, Owner<CurveLoop> spatial) : first(std::move(plan)), second(std::move(spatial)) {}
  // Deep; both loops are missing when the source is not valid.
  CurveLoopPair(const CurveLoopPair& other);
  CurveLoopPair(CurveLoopPair&&) = default;
  CurveLoopPair& operator=(CurveLoopPair&&) = default;

  // Both loops are there, and each curve has the same ends in plan as its counterpart.
  bool isValid() const;
  // Valid, and more than one spot.
  bool hasLength() const;
  // None when the pair is not valid.
  Owner<CurveLoopPair> clone() const;
  void move(const XYZ& vector) { move(vector, vector); }
  void move(const XYZ& vectorOfFirst, const XYZ& vectorOfSecond);
};

bool isAlmostEqualInPlan(const XYZ& p, const XYZ& q);

namespace StairsGRepUtils {
// The same start and the same end in plan.
bool curveHasEndsInPlan(const GCurve& curve, const GCurve& other);

// The part of both loops over a range of the first one; none when the second one has no matching part.
Owner<CurveLoopPair> makeCurveLoopPair(const CurveLoopRange& range, const CurveLoopPair& pair);

// Offsets the first loop (side and sign as of GCurve::offset) and lifts the result between the two elevations for the
// second one.
Owner<CurveLoopPair> offsetCurveLoopPair(const CurveLoopPair& pair, double distance, const XYZ& referenceDirection,
                                         double bottomElevation, double topElevation);

// Gives a run boundary steps: each stretch between two nosing lines becomes level, at the height of the nosing where
// it begins, or at the height of the boundary at its far end where that is higher and the flag is off. A boundary that
// crosses none takes the height of the nearest. The nosings are listed along the boundary; one that lies before its
// predecessor starts anew.
void flattenBoundaryBetweenNosings(CurveLoopPair& boundary, const std::vector<const CurveLoop*>& nosings,
                                   bool keepStartElevation);
}  // namespace StairsGRepUtils
