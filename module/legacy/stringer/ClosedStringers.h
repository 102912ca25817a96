#pragma once
#include "legacy/stringer/StairsStringer.h"

// The oldest closed stringers: bands outside the boundaries, cut at the base of the stairs.

// Pieces of one slope are swept in one go. What fails is left out, with a warning.
void createClosedStringerGeometry(StringerBuild& build);
// Older still: each stretch of one slope is a solid of its own, whose height is measured upright.
Err createOldClosedStringerGeometry(StringerBuild& build);
