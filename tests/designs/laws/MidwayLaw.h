#pragma once
#include <string>

class ADocument;
struct Design;

// A design is whole, carries its railings and is drawn as it should be also after a few ordinary changes. The document
// holds the design; they are made in a copy. Answers the changes that it takes, and what is wrong then; empty when all
// is well.
std::string findFaultsMidway(const Design& design, const ADocument& document);
