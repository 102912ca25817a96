#pragma once
#include <optional>

#include "Lumora/GRep.h"
#include "Orbisk/Geometry.h"
#include "layout/IntStairInfo.h"

class DBViewPlan;
class Stairs_Legacy;

// The one line at which a plan breaks a sketched stairs, its stringers and its railings. It lies in the plane of the
// sketch. Feet.

struct PlanCutLine {
  bool isFloorPlan = false;
  bool isBelowCut = false, isCut = false;  // both: a flight lies below the one that is cut
  double cutElevation = 0;                 // of the line, else of the view
  double topClip = 0;
  BoundaryPlace left, right;
  // From left to right over the stringers. Null where the view has no cut line; the line also for a ramp.
  Owner<GCurve> line;
  Owner<GGroup> group;  // the pieces over the stringers have their style, those over the treads none
};

struct CutLineOptions {
  bool withNormals = false;  // marks at the ends, in the style of railings
  bool cutsRamp = false;     // at one of its risers: it shows whole, but its balusters only up to there
};
// None when the view does not show the stairs.
std::optional<PlanCutLine> computeSharedCutline(const Stairs_Legacy& stairs, const DBViewPlan& view,
                                                const CutLineOptions& options = {});
// From right to left; null without a group, or when its curves do not hang together.
Owner<CurveLoop> makeLoopFromCutlineGroup(const GGroup* group, bool withNormals = true);

// -- Heights
struct FlightAtHeight {
  int number = 1;
  bool isAboveTop = false;
};
FlightAtHeight getFlightNumForGivenHeight(const Stairs_Legacy& stairs, double elevation);
// From the base of the stairs to that of the flight at the elevation.
double getAdjustedElevationOffset(const Stairs_Legacy& stairs, double elevation, int* flight = nullptr);
double getAdjustedElevation(const Stairs_Legacy& stairs, double elevation);
// The top of the first riser from that place on, in the flight at the elevation; else the elevation.
double updateCutlineHeight(const Stairs_Legacy& stairs, double elevation, const BoundaryPlace& place, bool rightSide);
// Between which the line passes over the treads, above the base of its flight.
Interval getCutLineHeights(const Stairs_Legacy& stairs, const PlanCutLine& cut);

// -- What lies before the line
// Of a solid of the flight that starts at the elevation. It may reach that far beyond the boundaries.
Err cutGeometryByStairsCutline(const Stairs_Legacy& stairs, Geometry& geometry, double baseElevation,
                               const PlanCutLine& cut, double margin, const Geometry* alsoKept = nullptr);
// The same by the line alone, made straight, between two elevations. Solids that it does not touch stay.
Err splitGeometryByStairsCutline(Geometry& geometry, const GGroup* cutGroup, const Interval& heights);
