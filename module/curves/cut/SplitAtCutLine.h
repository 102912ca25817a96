#pragma once
#include <optional>

#include "Orbisk/Face.h"

// Divides what lies across a run at a cut line. Seen from above, what is before the cut lies to the left of the line.

template <class T>
struct CutPieces {
  OwnerArr<T> before, after;
};

// The level loop in pieces, each as long as it stays on one side. None when it misses the cut line, runs along it, or
// changes sides around its end.
std::optional<CutPieces<CurveLoop>> splitLoopAtCutLine(const CurveLoop& cutLine, const CurveLoop& loop);

// The parts keep the look and the tag of the face. None when the line does not divide it, or the kernel fails.
std::optional<CutPieces<Face>> cutFaceByCutLine(const CurveLoop& cutLine, const Face& face);

// With its first and last curve, where those are lines, longer by that much.
Owner<CurveLoop> extendCutLine(const CurveLoop& cutLine, double length);
