#pragma once
#include "railing/rail/RailPathBuilding.h"

class BaseRailing;
class ContinuousRailType;

// The loops of a rail of this type as its railing, of any generation, lays them. The side is false for a left rail.
// ErrCode::noLoops when an older railing has no path that could be followed.
Err generateRailPath(const BaseRailing& railing, const ContinuousRailType& type, bool side, RailPathLoops& path);
