#pragma once
#include "railing/rail/ContinuousRailJoinInfo.h"
#include "railing/rail/ContinuousRailPathHis.h"

class ContinuousRail;

// The joins that the user gave to a rail, by the origins of the two curves. In these the edges of the stairs, or else
// the lines, that the railing follows stand for their numbers in its path, which change. A join waits while a curve is
// gone.
using GivenRailJoins = crs::Map<std::pair<ContinuousRailPathHis, ContinuousRailPathHis>, ContinuousRailJoinInfo>;
GivenRailJoins collectGivenJoins(const ContinuousRail& rail);
void placeGivenJoins(ContinuousRail& rail, GivenRailJoins joins);
void forgetGivenJoins(ContinuousRail& rail);
