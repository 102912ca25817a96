#pragma once
#include <optional>

#include "curves/CurveLoopPair.h"

// Lays the lines of a cut mark across a run. Lengths are in feet of the model.

struct RunSides {
  const CurveLoopPair &leftOuter, &rightOuter;                    // valid; between which the lines lie
  const CurveLoop *firstNosing = nullptr, *lastNosing = nullptr;  // needed where nosings bend
};

struct CutLineLook {
  const CurveLoop* shape = nullptr;  // along +y through the origin, in units of half the symbol size
  double symbolSize = 0;
  double rotation = 0;        // against the nosing, counter-clockwise
  std::optional<double> gap;  // to a second line
};

// Each runs from the right to the left of the run.
struct PlacedCutLines {
  Owner<CurveLoop> primary, secondary;
  bool isPlain = false;  // there was no room for the look: one line along the nosing, bent only about a platform
};

// The lines at the cut height, about the middle of the nosing. They are shifted or turned as far as it takes to cross
// both sides between their ends.
PlacedCutLines placeCutLines(const CurveLoop& nosing, double cutHeight, const RunSides& sides, const CutLineLook& look);

// The nosing on which the mark of a cut at that height is drawn; null when there is none. They rise evenly.
const CurveLoop* findCutNosing(const Arr<const CurveLoop*>& nosings, double cutHeight, bool beginsWithRiser);

// The height of the first nosing that the cut line crosses, else of the last one that lies before it; from above, the
// other way round. None when there is no such nosing.
std::optional<double> findNosingElevationAtCut(const CurveLoop& cutLine, const Arr<const CurveLoop*>& nosings,
                                               const CurveLoopPair& boundary, bool fromAbove);
