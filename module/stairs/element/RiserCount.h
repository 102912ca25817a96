#pragma once
#include "Tarvek/Numbers.h"

// Counts of equal risers. Without a height to divide by (1e-9 feet and less) there are none.
namespace RiserCount {

// No riser is lower than that, in feet.
inline constexpr double leastRiserHeight = vertexTolerance;

// Levels are as exact as they were typed: what a storey is higher by this part of one riser takes no further one.
inline constexpr double unseenShare = 1e-4;

// The fewest risers over a height of which none is higher than the greatest one.
int needed(double height, double greatestRiserHeight);
bool isHigher(double riserHeight, double greatestRiserHeight);
// Whole risers in a length, after the share is added: 0.5 rounds, 1e-9 forgives a rounding error.
int whole(double length, double riserHeight, double share = 0.5);
// The nearest count; halves go away from zero.
int nearest(double length, double riserHeight);

}  // namespace RiserCount
