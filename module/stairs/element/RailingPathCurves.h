#pragma once
#include <utility>

#include "Lumora/GCurve.h"

// Which curves of a stairs' outline its railings follow. Curves are given by their indexes in the loop.

// The curves of a riser that closes a run at a free end: the first and the last one.
using RiserRange = std::pair<int, int>;

// The stretches of a closed loop between the risers, one before each riser; a stretch between risers that touch is
// empty. Without risers the whole loop.
Arr<Arr<int>> findCurvesBetweenRisers(int numCurves, const Arr<RiserRange>& risers);

// Cuts a path into pieces none of which branches in plan, from its lower end on. Each piece runs as the path does.
Arr<Arr<int>> splitPathAtBranches(const Arr<const GCurve*>& path);
