#pragma once
#include "Orbisk/CurveLoop.h"
#include "Tarvek/ElementId.h"
#include "Tarvek/Set.h"
#include "frame/StairsEnumerations.h"

// Consecutive curves of a closed boundary. They may run past its last curve and on from the first.
struct BoundaryRange {
  int first = 0, length = 0;
  int count = 0;  // curves of the boundary

  // Both ends included. Empty for indexes that the boundary does not have.
  static BoundaryRange fromTo(int from, int to, int count);
  bool isEmpty() const { return length == 0; }
  int at(int i) const { return (first + i) % count; }
  int last() const { return at(length - 1); }
  int before() const { return (first + count - 1) % count; }
  int after() const { return at(length); }
  bool contains(int index) const { return !isEmpty() && (index - first + count) % count < length; }
  // What lies between the end of this one and the start of the other; nothing when they touch.
  BoundaryRange upTo(const BoundaryRange& other) const;
};

// The curves that a landing's boundary shares with the first or the last riser of a run.
struct LandingRiser {
  using RunEnd = StairsComponentLogicJoinEndType;

  ElementId run;
  BoundaryRange curves;
  RunEnd::Enum runEnd = RunEnd::ET_Invalid;  // the end of the run that lies here; invalid when the two are not joined
  bool isOfOtherStorey = false;              // not joined itself, but on another level of a multistory stairs

  bool isRunStart() const { return runEnd == RunEnd::ET_RunStart; }
  bool isJoined() const { return isRunStart() || runEnd == RunEnd::ET_RunEnd; }
  ElementId getJoinedRun() const { return isJoined() ? run : invalidElementId; }
};

// A curve of the boundary, and the end of it (0 or 1) that is meant.
struct BoundaryCurveEnd {
  int index, end;
};

// The split boundary of a landing, counter-clockwise, with the risers on it. Sides are 0 left and 1 right, looking
// upwards: from a run that ends at the landing towards one that starts there.
class LandingEdges {
 public:
  // The boundary must outlive it; null means none.
  LandingEdges(const CurveLoop* boundary, Arr<LandingRiser> risers)
      : m_boundary(boundary), m_risers(std::move(risers)) {}

  int numCurves() const { return m_boundary ? m_boundary->numCurves() : 0; }
  const Arr<LandingRiser>& getRisers() const { return m_risers; }
  const LandingRiser* findRiser(ElementId run) const;  // null without one on the boundary
  const LandingRiser* riserAt(int index) const;        // null for a plain edge
  // The same, but the riser of a run that is joined nowhere counts as an edge.
  const LandingRiser* joinedRiserAt(int index) const;
  int findIndex(int tag) const;  // -1
  const GCurve* getCurve(int index) const { return m_boundary->getCurve(index); }
  int tagAt(int index) const { return static_cast<int>(getCurve(index)->getId()); }
  // Copies that keep their tags.
  Owner<CurveLoop> copy(const BoundaryRange& range) const;

  // The side on which the nearest risers before and after the curve put it: left when they disagree, right without any.
  int getSide(int index) const;
  // In the order in which they begin along the boundary.
  Arr<const LandingRiser*> getOrderedRisers() const;

  // Of a joined riser: the edges on that side, up to the next riser.
  BoundaryRange edgesBeside(const LandingRiser& riser, int side) const;
  // The first of them, and the outermost curve of the riser itself; each with its end at the corner between the two.
  BoundaryCurveEnd edgeBeside(const LandingRiser& riser, int side) const;
  BoundaryCurveEnd outermostRiserCurve(const LandingRiser& riser, int side) const;

 private:
  const CurveLoop* m_boundary;
  Arr<LandingRiser> m_risers;
};
