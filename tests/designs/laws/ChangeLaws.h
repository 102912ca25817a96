#pragma once
#include <string>

class ADocument;
struct Design;

// Ordinary work leaves nothing behind. The document holds the design; they change a copy and answer what is other than
// before, and after which changes; empty when all is well.

// It is the same when a change is made and taken back, and when two are, in either order.
std::string findTracesOfChanges(const Design& design, const ADocument& document);

// The same for a working day of many changes on which some are tried out only, some undone and made again, and the
// drawing is saved and loaded in between. DESIGN_CHANGES is their number. Once they are made, copies look like what was
// copied.
std::string findTracesOfWorkingDay(const Design& design, const ADocument& document);
