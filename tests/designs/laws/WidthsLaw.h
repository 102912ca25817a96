#pragma once
#include <string>

class ADocument;
struct Design;

// Older stairs and ramps take other widths, at which they are whole, carry their railings and are drawn as before, and
// then their own one again. A line for each fault; empty when all is well.
std::string findFaultsInOtherWidths(const Design& design, const ADocument& document);
