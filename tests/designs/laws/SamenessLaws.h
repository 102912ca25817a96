#pragma once
#include <string>

class ADocument;
struct Design;

// The document holds the design. They build it again in another way and answer which solids and which lines of plans
// are then others, a line for each; empty when all is well.

// Place and sense do not matter: it is the same when it is moved and turned, and built as its mirror image.
std::string findLopsidedness(const Design& design, const ADocument& document);

// Drawings are as exact as drawings are: it is the same when its drawn points are rounded, on any axis, within what
// that can explain.
std::string findTracesOfRounding(const Design& design, const ADocument& document);

// It is the same when it is saved and loaded.
std::string findTracesOfStoring(const Design& design, const ADocument& document);
