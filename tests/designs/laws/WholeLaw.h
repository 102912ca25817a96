#pragma once
#include <string>

class ADocument;
struct Design;

// What of the stairs of components is missing or in pieces, a line for each; empty when all is well. Solids are closed.
// Every tread and riser is there. A cast run or landing is one body, lies under all its treads and touches its
// neighbours. Each support is one body; those of a side meet, and no two share volume.
std::string findGaps(const ADocument& document);

// The same of older stairs and ramps, whose sketch follows the design: one walks over them at its heights.
std::string findGapsInOlder(const Design& design, const ADocument& document);
