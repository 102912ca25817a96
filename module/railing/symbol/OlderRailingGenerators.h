#pragma once
#include "Tarvek/Err.h"
#include "Tarvek/Owner.h"

class BaseRailingSym;
class DBViewPlan;
class GRep;

// The generators of the oldest railings, which a higher layer holds. They make the symbol's graphics too.
Err generateRailingAndBalustersSym3X(BaseRailingSym& symbol, unsigned stepVersion);
Err generateRailingAndBalustersSym51(BaseRailingSym& symbol);
// Each rail as a flat strip. Null, with `shown` as it was, when the plan shows nothing.
Owner<GRep> generatePlanGRep51(const BaseRailingSym& symbol, const DBViewPlan& view, bool& shown);
