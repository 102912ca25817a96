#pragma once
#include "Orbisk/CurveLoop.h"
#include "Tarvek/CopyingOwner.h"
#include "curves/DrawnCurves.h"
#include "stairs/landing/RunEndInfo.h"

class LandingCurvesCreationParams;

enum class LandingType {
  Simple,  // straight on
  LShape,  // around a corner
  UShape,  // back, the runs side by side
  Arc,     // both runs on one circle
};

// Where a landing leads around a corner, that of a side lies at least half an inch from both run ends, also where that
// is drawn in rounded points.
inline constexpr double minCornerDistance = 0.5 / 12 - 1e-3;

// What an edge of a side is, whatever other edges the side has.
enum class EdgePlace { atPreviousRun, between, atCurrentRun };

// The curves of an outline have names from this one on. In older documents they are numbered from 0.
inline constexpr CurveId firstCurveName = 100;

// A run that turns gives the sides of its landing other edges. These are the names that were on the sides, each with
// the one that is now where it was; none without a turn. When the run turns back, they change places again.
std::vector<std::pair<CurveId, CurveId>> findNamesOfTurnedSides(const CurveLoop& before, const CurveLoop& after);

// The names of an outline, each with the one that its curve gets when the lower run becomes the upper one.
std::vector<std::pair<CurveId, CurveId>> findNamesOfExchangedRuns(const CurveLoop& outline);

// Runs whose corners lie nearer to each other than the edge touch there. A side does not step aside by less.
struct SmallestOfLanding {
  double edge = drawingTolerance, step = drawingTolerance;
};

// The plan of an automatic landing between the end of a previous and the start of a current run, at elevation 0. Sides:
// 0 left, 1 right in the walking direction; all curves run from the previous to the current run.
class LandingCurves {
 public:
  // Empty when there can be no such landing. The output gets the inner middle line that a landing around three sides
  // needs when the given one cuts into a run; without an output there is no landing then.
  static Owner<LandingCurves> create(const LandingCurvesCreationParams& params,
                                     Owner<GLine>* correctedInnerMiddleLine = nullptr);
  // Edges and centre lines only. Either both middle lines are given or none.
  static Owner<LandingCurves> create(const RunEndInfo& runEndInfo, const ArcRunEndInfo* arcRunEndInfo,
                                     const GLine* innerMiddleLine, const GLine* outerMiddleLine,
                                     Owner<GLine>* correctedInnerMiddleLine, const SmallestOfLanding& smallest = {});

  LandingType getLandingType() const { return m_type; }
  const RunEndInfo& getRunEndInfo() const { return m_runEndInfo; }
  const ArcRunEndInfo* getArcRunEndInfo() const { return m_arcRunEndInfo ? &*m_arcRunEndInfo : nullptr; }

  const OwnerArr<GCurve>& getLeftBoundaryCurves() const { return m_boundaryCurves[0]; }
  const OwnerArr<GCurve>& getRightBoundaryCurves() const { return m_boundaryCurves[1]; }
  int getLeftBoundaryCurveNumber() const { return m_boundaryCurves[0].count(); }
  int getRightBoundaryCurveNumber() const { return m_boundaryCurves[1].count(); }
  const OwnerArr<GCurve>& getLandingPathCurves() const { return m_centerLines; }
  // Null when not computed. The boundary is closed, counter-clockwise, and its curves are numbered.
  const CurveLoop* getLandingPath() const { return m_oLandingPathLoop.get(); }
  const CurveLoop* getLandingBoundary() const { return m_oLandingBoundaryLoop.get(); }
  // Its curves have names in place of their numbers.
  Owner<CurveLoop> copyBoundaryWithNames() const;
  // Null unless the runs turn back.
  const GLine* getInnerMiddleLine() const { return m_oInnerMiddleLine.get(); }
  const GLine* getOuterMiddleLine() const { return m_oOuterMiddleLine.get(); }
  // An inner middle line from which the same landing results, and which goes back with the run that holds it; null
  // where none does.
  Owner<GLine> releaseInnerMiddleLine() const;

  // Hand the curves over. All boundary curves: the left ones, then the right ones.
  OwnerArr<GCurve> relinquishLeftBoundary() { return std::exchange(m_boundaryCurves[0], {}); }
  OwnerArr<GCurve> relinquishRightBoundary() { return std::exchange(m_boundaryCurves[1], {}); }
  OwnerArr<GCurve> relinquishAllBoundary();
  OwnerArr<GCurve> relinquishCenterLines() { return std::exchange(m_centerLines, {}); }

 private:
  LandingCurves(const RunEndInfo& runEndInfo, const ArcRunEndInfo* arcRunEndInfo, const GLine* innerMiddleLine,
                const GLine* outerMiddleLine, const SmallestOfLanding& smallest);

  LandingType computeLandingType() const;
  bool createOrCalcLanding(Owner<GLine>* correctedInnerMiddleLine);
  bool createOrCalcSimpleLanding();
  bool createOrCalcLShapeLanding();
  bool createOrCalcUShapeLanding(Owner<GLine>* correctedInnerMiddleLine);
  bool createUShapeLanding(Owner<GLine>* correctedInnerMiddleLine);  // between its middle lines
  bool createOrCalcArcLanding();
  // One line for each place between the corners, without those that are shorter.
  void makeSide(std::size_t side, const std::vector<XYZ>& corners, const std::vector<EdgePlace>& places,
                double shortest = shortCurveTolerance);

  bool computeLandingPath();
  bool tooBigAngleBetweenRunAndLandingPath() const;
  bool computeLandingBoundary(const LandingCurvesCreationParams& params);
  bool doesBoundaryIntersectWithCenterLine(const GCurve& centerLine) const;
  bool doesBoundaryOverlapWithRunBoundary(const OwnerArr<GCurve>& runBoundary) const;

  LandingType m_type = LandingType::Simple;
  SmallestOfLanding m_smallest;
  std::array<OwnerArr<GCurve>, 2> m_boundaryCurves;
  std::array<std::vector<EdgePlace>, 2> m_edgePlaces;  // of each of these
  std::vector<CurveId> m_curveNames;                   // by their numbers
  OwnerArr<GCurve> m_centerLines;
  Owner<CurveLoop> m_oLandingPathLoop, m_oLandingBoundaryLoop;
  CopyingOwner<GLine> m_oInnerMiddleLine, m_oOuterMiddleLine;
  RunEndInfo m_runEndInfo;
  std::optional<ArcRunEndInfo> m_arcRunEndInfo;
};

// Moves the curve vertically so that it starts at the elevation.
void flattenCurve(GCurve& curve, double elevation);
// Empty without a line.
Owner<GLine> copyTransformedLine(const GLine* line, const Trf& trf);
// The same unbounded line in plan. Two missing lines are equal.
bool areMiddleLinesEqual(const GLine* a, const GLine* b);
// Of the curves first to last, both included; 0 when last comes before first.
double sumCurveLengths(const OwnerArr<GCurve>& curves, int first, int last);
