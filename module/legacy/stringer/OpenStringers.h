#pragma once
#include "legacy/stringer/StairsStringer.h"

// The oldest open and middle stringers: saw-toothed plates under the steps, and frames under the landings.

struct StringerStepShape {
  double nosing = 0, slant = 0;  // the slant is a tangent
  bool isSlanted = false, hasRisers = false;
};

// A profile that could not be closed is open. Its first two curves turn about the direction of its thickness.
struct OpenStringerProfiles {
  std::vector<CurveLoop> left, right, middle, landings;
  std::vector<CurveId> hiddenRiserIds;  // of the curves whose faces lie against risers
};

// Nothing of a kind for which a riser misses its boundary.
OpenStringerProfiles computeOpenStringerProfiles(const StringerBuild& build, const StringerStepShape& shape,
                                                 bool buildSides, bool buildMiddle);

// The sides and the landings. A plate that fails is left out, with a warning.
Err createOpenStringerGeometry(StringerBuild& build, const OpenStringerProfiles& profiles);
void createMiddleStringerGeometry(StringerBuild& build, const OpenStringerProfiles& profiles);
