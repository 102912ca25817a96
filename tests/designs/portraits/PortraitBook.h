#pragma once
#include <functional>
#include <span>
#include <string>

struct Design;
struct Shape;

// What designs show, written into a file, so that two revisions of the module can be compared (scripts/compare).
using DrawDesign = std::function<Design(int seed, const Shape& shape)>;
void writePortraits(const std::string& path, std::span<const std::pair<int, const Shape*>> jobs,
                    const DrawDesign& drawDesign);

// Prints each design that shows something else in the second file. Both hold the same designs.
void comparePortraits(const std::string& pathBefore, const std::string& pathNow);
