#pragma once
#include <string>

class ADocument;

// The plans of all levels, cut at several heights, show what stands there. Of a rail or baluster nothing is drawn where
// none is. Lines change from below the cut to overhead on the cut mark only, the lower ones being below, and both
// together are as long as those of a plan that is not cut. Treads and supports are filled up to the mark, and on upper
// storeys, from which one looks down on the flight beneath, wholly. The steps of a single flight cover none of its
// lines. A line for each fault; empty when all is well.
std::string findPlanFaults(const ADocument& document, bool showsSupports = true);
// With a cut mark that is turned against the nosings by that angle, of one line or of two with a gap between them. Its
// symbol is so many times as large as it was.
std::string findPlanFaultsAtMark(const ADocument& document, double angle, bool isDouble, double enlargement = 1);

// The same of older stairs and ramps.
std::string findOlderPlanFaults(const ADocument& document);
