#pragma once
#include "Tarvek/Err.h"

class BaseRailingSym;

// The generators of the oldest railings, which a higher layer holds. They make the symbol's graphics too.
Err generateRailingAndBalustersSym3X(BaseRailingSym& symbol, unsigned stepVersion);
Err generateRailingAndBalustersSym51(BaseRailingSym& symbol);
