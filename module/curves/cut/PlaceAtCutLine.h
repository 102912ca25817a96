#pragma once
#include <span>

#include "curves/CurveLoopCutting.h"

// Where a place beside a run lies against a cut line across it.
struct PlaceAtCutLine {
  static constexpr double riseBeforeCorner = 2;  // feet, by which a rail may lie above the side to which it belongs

  XYZ mark;                // where the line crosses the nearest side of the run
  double distance = 1e30;  // from that side, in plan
  double climb = 1e30;     // from the place to that side, up or down
  bool isBehind = false;   // on the way up the run
  bool isOutside = false;  // of the run: beside it or past its top

  // In plan; of sides that lie over each other the one at its height is nearer.
  bool isNearerThan(const PlaceAtCutLine& other) const;
};

// Each side of the run is given as its parts before and behind the line; either may be missing. The line may lie aslant
// or bend, and the turns of a spiral may pass over it.
PlaceAtCutLine findPlaceAtCutLine(const XYZ& point, std::span<const CutLinePair> sides, const CurveLoop& line);

double measureToCutLine(const XYZ& point, const CurveLoop& line);  // in plan
