#pragma once
#include "Tarvek/DebugLog.h"
#include "fixtures/Inspector.h"

void requireAtRest(ADocument& document);  // after a regeneration: another one runs nothing
// None of them tells of a cycle of steps, an exception in one, or rounds without an end.
void requireOrderlyRegeneration(const std::vector<DebugWarning>& warnings);

// Deletes all stairs, ramps and railings, and what they stand on; only types, levels and views may remain.
void requireNothingLeftBehind(ADocument& document);
