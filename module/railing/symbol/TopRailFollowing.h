#pragma once
#include "Tarvek/Err.h"

class RailingSweepPath;
struct TopRailShape;

// Gives each segment, in place of its pieces, the curves of the top rail that run over it or beside it; they are in no
// order. Without a top line the segments are left empty: ErrCode::noLoops.
Err updateTopSweetPathAccordingToTopRail(const TopRailShape& topRail, RailingSweepPath& upperPath);
