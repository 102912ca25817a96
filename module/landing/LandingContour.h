#pragma once
#include "landing/LandingEdges.h"

// A riser on a landing's boundary and the edges after it, up to the next riser.
struct LandingContourItem {
  Owner<CurveLoop> riser, boundary;  // either may be missing
  double height = 0;                 // of the riser
};
