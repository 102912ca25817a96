#pragma once
#include "layout/BdryCurveInfo.h"
#include "legacy/drawing/PlanCutLine.h"

class CurveLoop;
class StairsSym_Legacy;

// A piece of a curve, as long as it stays on one side of the cut line.
struct SidedPiece {
  Interval params;
  bool isBeyond;
};
using SidedPieces = std::vector<SidedPiece>;  // of a whole curve, in order

// The way up the boundary to there, from its foot.
double measureWayTo(const Arr<BdryCurveInfo>& boundary, const BoundaryPlace& place);

// On which side of the cut line of a sketched stairs its own curves lie. Places along the boundaries decide, so that
// the turns of a spiral and the treads that meet in a corner stay apart.
class SidesOfCutLine {
 public:
  // The cut has a line. It keeps both.
  SidesOfCutLine(const StairsSym_Legacy& symbol, const PlanCutLine& cut);

  // For each curve of the riser, from left to right.
  std::vector<SidedPieces> splitRiser(int position, const CurveLoop& riser) const;
  // For each curve of a chain that runs upstairs along a boundary, or along the far edge of its stringer.
  std::vector<SidedPieces> splitSide(bool left, bool isFarEdge, const OwnerArr<GCurve>& chain) const;
  // What lies before the line of the outline of a tread.
  OwnerArr<CurveLoop> keepBefore(int tread, Owner<CurveLoop> outline) const;

 private:
  // Of both ends of a riser: -1 when they lie before the line, 1 when they lie beyond it, else 0.
  int getSideOf(int riser) const;
  bool startsWhereLineEnds(const GCurve& riser) const;
  bool isNear(int riser) const { return m_line && riser >= m_firstNear && riser <= m_lastNear; }

  const StairsSym_Legacy& m_symbol;
  const PlanCutLine& m_cut;
  Owner<CurveLoop> m_line;      // from right to left
  int m_firstNear, m_lastNear;  // the risers that the line may touch
};
