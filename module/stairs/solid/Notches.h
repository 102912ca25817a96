#pragma once
#include "sweep/tread/SolidBuild.h"

class StairsRun;
class StairsRunAndLanding;
struct FillerRecord;

// Where a run of a precast stairs ends with a tread it may have a tab or a notch, and its landing the counterpart.

// Stores the lower edge of the block at each end of the run that may have one: entry 0 at the top, 1 at the bottom.
void updateNotchDrivenCurves(StairsRun& run, GeomGenerator& generator);

// Changes the body of the component, which was made from the fillers, as its stairs type asks, keeps the warnings about
// it, and hands a run the blocks by which its tabs cut floors. An error when nothing could be made at either end of a
// run; `isWhole` becomes false when a block or the room for one is missing.
Err createNotchGeom(StairsRunAndLanding& component, const Arr<FillerRecord>& fillers, const SolidBuild& build,
                    Geometry& body, bool& isWhole);
