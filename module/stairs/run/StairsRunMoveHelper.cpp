/*
 * Makes a run use StairsRunMoveHelper as its move helper.
 */
#include "stairs/run/StairsRunMoveHelper.h"

#include "stairs/run/StairsRun.h"

MoveHelper* StairsRun::getMoveHelper() { return keepHelper<StairsRunMoveHelper>(); }
