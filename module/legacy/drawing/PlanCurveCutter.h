#pragma once
#include "curves/HeightProfile.h"
#include "legacy/drawing/PlanCutLine.h"
#include "stairs/drawing/StairsCategories.h"

class IntStairInfo;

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

  // The chains run upstairs: what follows a crossed curve lies beyond the line.
  void cutStairCurvesWithCutline(const OwnerArr<GCurve>& boundary);
  void cutStringerCurvesWithCutline(const OwnerArr<GCurve>& chain);
  void cutRisersWithCutline();
  // One side of a rail, with a curve for each of the path and, with `hasEndLines`, one more at either end. All run
  // upstairs. Answers where it crosses the line.
  std::optional<XYZ> cutRailCurvesWithCutline(const CurveLoop& side, const CurveLoop& path,
                                              const Arr<HeightProfile>& heights, bool hasEndLines);

 private:
  struct Pass {
    bool isStringer = false, isRail = false;
    bool isCrossed = false, isBeyond = false;
  };
  // The curves count as one. With `startsBeyond`, so does the first piece if they are crossed.
  void cutCurvesWithCutline(const std::vector<const GCurve*>& curves, bool startsBeyond, Pass& pass);
  void cutChain(const OwnerArr<GCurve>& chain, Pass pass);
  std::vector<double> findSplits(const GCurve& curve, const Pass& pass) const;
  bool isCrossed(const GCurve& curve, const Pass& pass) const { return findSplits(curve, pass).size() > 2; }
  bool startsBeforeCutline(const IntStairInfo& riser) const;
  void addOnItsSide(Owner<GCurve> curve, bool isBeyond, const Pass& pass);
  void add(Owner<GCurve> curve, bool isBeyond, const Pass& pass);

  const Stairs_Legacy& m_stairs;
  GGroup& m_target;
  const PlanCutLine& m_cut;
  const PlanLifts m_lifts;
  std::optional<int> m_nextPieceTag;  // none: pieces bear the tag of their curve
};
