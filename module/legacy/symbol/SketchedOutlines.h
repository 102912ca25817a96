#pragma once
#include "Orbisk/CurveLoop.h"
#include "layout/BdryCurveInfo.h"
#include "layout/IntStairInfo.h"

class GeomGenerator;

// Outlines between the risers and boundaries of a sketched stairs or ramp. A curve gets the value of the counter as its
// id, which then goes down; without a counter, the graphics tag of its sketch line. Offsets go to the right.
namespace StairsRailingGRepConstructionUtils {

// `forward` walks through rising indexes, which is downstairs.
Err addBndryToLoop(CurveLoop& loop, const Arr<BdryCurveInfo>& boundary, int startIndex, double startParam, int endIndex,
                   double endParam, bool forward, int* tagCounter = nullptr, double offset = 0);
Err addRiserToLoop(const ControlledDocAccess& access, CurveLoop& loop, const IntStairInfo& riser, bool reversed,
                   int* tagCounter = nullptr, double offset = 0);
Err makeTreadLoop(const ControlledDocAccess& access, CurveLoop& loop, const Arr<BdryCurveInfo>& left,
                  const Arr<BdryCurveInfo>& right, const IntStairInfo& first, const IntStairInfo& second,
                  int* tagCounter = nullptr);

// Positive ones make the outline larger.
struct TreadLoopOffsets {
  double front = 0, back = 0, left = 0, right = 0;
};
// Left side, front, right side, back. The curves get the ids of (curveType, sketch line, curveIndex).
Err makeTrimmedTreadLoop(const ControlledDocAccess& access, GeomGenerator& generator, CurveLoop& loop,
                         const IntStairInfo& first, const IntStairInfo& second, const TreadLoopOffsets& offsets,
                         int curveType, int curveIndex, const Arr<BdryCurveInfo>& left,
                         const Arr<BdryCurveInfo>& right);

// The position of the riser that the sketch line is, or is part of; else -1.
int getRiserIndexByCurveId(const IntStairInfo::RiserSet& risers, ElementId line);

}  // namespace StairsRailingGRepConstructionUtils

// The sketch lines of a riser, from left to right.
Arr<ElementId> getRiserLineIds(const IntStairInfo& riser);

// Two lines that double back become one, or none. False when nothing is left.
bool removeBacktrackingLines(CurveLoop& loop);
