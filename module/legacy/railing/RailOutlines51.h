#pragma once
#include "Tarvek/Err.h"

class GGroup;
struct OldestRailing;

// The oldest railings show each rail in a plan as a flat strip. Outside a plan view the strips are hidden. Fails for a
// rail that cannot be offset.
Err addRailOutlines51(const OldestRailing& railing, GGroup& group, bool isPlanView, double baseHeight);

int getRailPlanTag51(int rail, int segment, bool isFirst, bool isEndLine);
