#pragma once
#include "layout/StairsContourLoop.h"

class StairsElement;
class StairsRunAndLanding;

// The contours from which railings on a stairs take their elevations: one for each tread of a run, one for a landing;
// those of a stairs from the bottom up.
OwnerArr<StairsContourLoop> getStairsTreadContourLoops(const StairsRunAndLanding& component);
OwnerArr<StairsContourLoop> getStairsTreadContourLoops(const StairsElement& stairs);
