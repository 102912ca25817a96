#pragma once
#include <functional>

#include "stairs/landing/LandingEdges.h"

class GeomGenerator;

// A riser on a landing's boundary and the edges after it, up to the next riser.
struct LandingContourItem {
  Owner<CurveLoop> riser, boundary;  // either may be missing
  double height = 0;                 // of the riser
};

// Once around the boundary from the riser of the first run, with copies that keep their tags. A run that starts at the
// landing tells the height of its first riser; all others end at the landing's elevation.
Arr<LandingContourItem> makeLandingContour(const LandingEdges& edges, double elevation,
                                           const std::function<double(ElementId run)>& getFirstRiserHeight);

// What is wanted of an outline that was made from a landing's edges and those of its neighbours.
struct LandingPart {
  bool left = false, right = false;
  bool upperRisers = false;                      // of runs that start at the landing
  const crs::Map<ElementId, bool>& lowerRisers;  // of each run that ends there
};

// Finds these curves; the generator knows the edge behind each one. Curves that join two others belong to the side that
// they touch. `runs` gets the run of each riser that is wanted.
Arr<bool> findLandingPart(const LandingEdges& edges, const LandingPart& part, const CurveLoop& outline,
                          const GeomGenerator& generator, Arr<ElementId>* runs);
