#pragma once
#include "Lumora/GCurve.h"

// The helix over an arc, or over another stretch of its circle, that rises evenly from the start height to the end
// height. It starts at parameter 0. None for equal heights: a level arc stays an arc.
Owner<GCylindricalHelix> generateHelixFromArc(const GArc& arc, double startHeight, double endHeight,
                                              std::optional<Interval> arcParams = {});
