#pragma once
#include "Orbisk/CurveLoop.h"

// The plan curves of a stairs at their heights, for the contours and the railings of older stairs. A missing loop gives
// none, after a debug warning.

// Each curve rises by the same amount.
Owner<CurveLoop> makeSlopedRiserCurveLoop(const CurveLoop* riserCurves, double startHeight, double endHeight);
Owner<CurveLoop> makeRiserCurveLoopAtElevation(const CurveLoop* riserCurves, double height);
