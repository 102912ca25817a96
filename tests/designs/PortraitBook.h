#pragma once
#include <functional>
#include <span>

struct Design;
struct Shape;

// Writes what the designs show into the file DESIGN_PORTRAITS, so that two revisions can be compared (scripts/compare).
// With DESIGN_PORTRAITS_BEFORE, a file that another revision wrote for the same designs, it prints each design that
// shows something else, and fails when there is one.
using DrawDesign = std::function<Design(int seed, const Shape& shape)>;
void drawPortraits(std::span<const std::pair<int, const Shape*>> jobs, const DrawDesign& drawDesign);
