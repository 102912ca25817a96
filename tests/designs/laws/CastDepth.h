#pragma once
#include <string>
#include <vector>

#include "Orbisk/SolidShape.h"

class StairsRun;

// Under the middle of each tread a cast flight is as thick as its type says, to a tenth of it: at right angles to its
// slope, or straight down when its bottom is stepped. Answers the first place where it is not, or "". The bodies are
// those of the whole stairs, with the boards that are set in them; so near to its front a tread has nothing under it.
std::string findFaultInDepth(const StairsRun& run, const std::vector<SolidShapePtr>& bodies, double overhang);
