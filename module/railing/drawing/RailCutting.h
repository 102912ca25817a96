#pragma once
#include <array>
#include <vector>

#include "Tarvek/ElementId.h"
#include "Tarvek/Err.h"

class ADocument;
class GGroup;
class GeomGenerator;
class RailingSweepPath;
class StairsRailingHostHelper;
struct RailingCurveLoopData;
struct RailingCuttingParams;

// One rail as a plan shows it: the areas between its two edges.
struct PlanRail {
  using Edges = std::array<const RailingCurveLoopData*, 2>;

  std::vector<Edges> pieces;  // along the rail
  double height = 0;          // above the path; edges that store heights are lifted by it
  ElementId belowStyle, aboveStyle, material;
  const GeomGenerator* generator = nullptr;  // names the faces that fill it; without it there are none
  const RailingSweepPath* path = nullptr;    // of its railing; an older one has none
  double offset = 0;                         // to the right of it
};

// Draws the rail broken at the cut mark of its stairs into the groups of the two sides; either may be null. Without a
// side above, what lies above the mark goes into the lower group, in its own style.
Err cutRailCurvesWithCuttingParams(const StairsRailingHostHelper& host, GGroup* below, GGroup* above,
                                   const RailingCuttingParams& params, const PlanRail& rail);

// Gives those curves of the group that have the style of railings this length of parameter.
void boundGroupCurvesOfCategory(const ADocument& document, GGroup& group, double length);
