#pragma once
#include <string>

class ADocument;
struct Design;

// The document holds the design. Rails stay where they are when their railings are split, and when the paths are drawn
// from the other end; then they still stand as findRailingFaults demands. A line for each fault; empty when all is
// well.
std::string findRailsThatMove(const Design& design, const ADocument& document);
