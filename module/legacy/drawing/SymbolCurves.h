#pragma once
#include "legacy/drawing/PlanCutLine.h"
#include "stairs/drawing/StairsCategories.h"

class StairsSym_Legacy;

// How the curves that a symbol keeps are drawn. Elevations in feet.
struct SymbolCurveDrawing {
  bool isInView = true;  // else they stay in the plane of the sketch, only to be picked
  bool isFull = true;    // else flat, and of the risers only those at the ends of runs
  double baseElevation = 0;
  Interval limits;
  CategoryPair lines, stringers;     // their styles
  const PlanCutLine* cut = nullptr;  // without a line of its own the flight is whole
};

void addCurvesToGRep(const StairsSym_Legacy& symbol, GGroup& target, const SymbolCurveDrawing& drawing);
// The tops of the closed stringers of the flight that starts at the elevation; with a cut, up to its line.
void generateStringerGRep(const StairsSym_Legacy& symbol, GGroup& target, double baseElevation, const PlanCutLine* cut,
                          ElementId style);
// The run lines of the sketch, upstairs.
Arr<ElementId> getWalkingLineIds(const Stairs_Legacy& stairs, bool withLandings);
