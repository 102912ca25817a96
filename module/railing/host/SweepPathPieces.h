#pragma once
#include "sweep/HeightLine.h"

class RailingSweepPath;

// Appends the segment of that index: the flat curve with a piece for each slope of the line. With an empty line the
// segment waits for RailingSweepPath::fillMissingProjections.
Err appendLiftedSegment(RailingSweepPath& path, const GCurve& flatCurve, const HeightLine& line, int index);
