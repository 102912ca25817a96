#pragma once
#include "Lumora/GCurve.h"

class StairsRunLayoutInfo;

// Points of a winder's underside across the run, from left to right and a little beyond both boundaries.
struct UndersideRow {
  std::vector<XYZ> points;  // as many in all rows
  int piece = 0;  // of the strip that leads to it: a group of lines, or after these the lower and the upper extension
};

struct WinderUndersideShape {
  double firstHeight = 0;  // of the underside below the first riser line
  double riserHeight = 0;
  double slope = 0;                    // of the whole run
  double waist = 0;                    // at right angles to the slope
  double stepOffset = 0;               // by which the steps of the body begin behind their riser lines
  bool risersOnly = false;             // see buildWinderLineGroups
  std::optional<double> below, above;  // heights down and up to which it goes on beyond the run

  // By which it lies deeper than the waist below a level line between two risers or on one, where the run is so many
  // times as steep as the whole.
  double leeway(double steepness = 1) const {
    return steepness * slope * stepOffset + waist * (std::hypot(1, steepness * slope) - 1);
  }
};

// The underside is ruled between the two edges of each group of winder lines. The rows lie on it, in walking order: one
// on every riser, one through every corner, and one between those that are far apart.
Err sampleWinderUnderside(const StairsRunLayoutInfo& layout, const WinderUndersideShape& shape,
                          Arr<UndersideRow>& rows);
