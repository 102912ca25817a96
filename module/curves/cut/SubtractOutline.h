#pragma once
#include "Tarvek/Owner.h"

class CurveLoop;

// What the second outline leaves of the first; of several parts the one with the first's start. Both are closed, level
// at one height and counter-clockwise. Curves keep their ids. None when nothing is left or either encloses no area.
Owner<CurveLoop> subtractOutline(const CurveLoop& outline, const CurveLoop& covered);
