#pragma once
#include "curves/HeightProfile.h"
#include "legacy/drawing/SidesOfCutLine.h"
#include "stairs/drawing/StairsCategories.h"

// By which what lies before and behind the cut line is moved from the plane of the sketch.
struct PlanLifts {
  XYZ below, above;
};

// Draws the curves of one plan of the oldest sketched stairs, broken at its cut line. Curves lie in the plane of the
// sketch and carry their tags.
class PlanCurveCutter {
 public:
  PlanCurveCutter(const Stairs_Legacy& stairs, GGroup& target, const PlanCutLine& cut, const PlanLifts& lifts,
                  bool tagsPieces);

  // The chains run upstairs.
  void cutStairCurvesWithCutline(bool left, const OwnerArr<GCurve>& boundary);
  void cutStringerCurvesWithCutline(bool left, bool isFarEdge, const OwnerArr<GCurve>& chain);
  void cutRisersWithCutline();
  // One side of a rail, with a curve for each of the path and, with `hasEndLines`, one more at either end. All run
  // upstairs. Answers where it crosses the line.
  std::optional<XYZ> cutRailCurvesWithCutline(const CurveLoop& side, const CurveLoop& path,
                                              const Arr<HeightProfile>& heights, bool hasEndLines);

 private:
  void addPieces(const GCurve& curve, const SidedPieces& pieces, const CategoryPair& categories);
  void addOnItsSide(Owner<GCurve> curve, bool isBeyond, const CategoryPair& categories);
  void add(Owner<GCurve> curve, bool isBeyond, const CategoryPair& categories);
  // The parameters of the ends and of the crossings, in order.
  std::vector<double> findCrossings(const GCurve& curve) const;

  const Stairs_Legacy& m_stairs;
  GGroup& m_target;
  const PlanCutLine& m_cut;
  const PlanLifts m_lifts;
  std::optional<SidesOfCutLine> m_sides;  // none: all is whole
  std::optional<int> m_nextPieceTag;      // none: pieces bear the tag of their curve
};
