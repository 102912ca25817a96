#pragma once
#include "Lumora/GCurve.h"

class FailureDefinitionId;

enum class StairsSketchCurvesJoinResult {
  Invalid = 0,         // a curve is unbounded or too short, or the intersection failed
  Identical = 1,       // the same stretch of one carrier
  MultiplePoints = 2,  // two or more single points
  Disjoint = 3,
  Overlapping = 4,  // a shared stretch
  Crossing = 5,     // one point, inside both
  EndToEnd = 6,
  FirstEndOnSecond = 7,
  SecondEndOnFirst = 8,
};

// How two sketch curves meet, and the raw parameters of their common points in rising order on the first one.
struct SketchCurvesJoin {
  StairsSketchCurvesJoinResult result = StairsSketchCurvesJoinResult::Disjoint;
  std::vector<double> paramsOnFirst, paramsOnSecond;
};

// A curve whose flag is false counts with its extension beyond both ends. A null curve meets nothing.
SketchCurvesJoin stairsSketchCurvesJoin(const GCurve* first, const GCurve* second, bool boundedFirst = true,
                                        bool boundedSecond = true);

// Refuses a segment of a riser that meets its boundary in no permitted way. Only a single boundary may hold both ends.
Err checkRiserJoin(const SketchCurvesJoin& join, bool isSingleBoundary, FailureDefinitionId* failureId);

bool paramsAlmostEqual(double a, double b);
// 0 or 1 when the parameter is that of an end, else -1.
int endAtParam(const GCurve& curve, double param);
