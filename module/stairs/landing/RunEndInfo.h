#pragma once
#include <array>
#include <optional>

#include "Tarvek/Vectors.h"

class GCurve;
struct LandingRunData;

// A run's end at a landing, in plan. Sides: 0 left, 1 right in the walking direction.
struct RunEndRecord {
  std::array<XYZ, 2> points;
  std::array<XYZ, 2> directions;  // of the two boundaries there, unit vectors in the walking direction

  // The previous run (0) ends there, the current one (1) starts there.
  static std::optional<RunEndRecord> create(const GCurve& left, const GCurve& right, int runIndex);
  static std::optional<RunEndRecord> create(const LandingRunData& run);
  bool isValid() const;

  double width() const { return vecDist(points[0], points[1]); }
  XYZ middle() const { return (points[0] + points[1]) / 2; }
  XYZ riserDirection() const { return asUnitOrZero(points[1] - points[0]); }
  XYZ runDirection() const { return vecCross(zAxis, riserDirection()); }
};

// The two run ends between which a landing lies.
struct RunEndInfo {
  RunEndRecord previousRunEnd, currentRunEnd;
  double width = 0;  // of the landing

  static std::optional<RunEndInfo> create(const RunEndRecord& previous, const RunEndRecord& current, double width);
  static std::optional<RunEndInfo> create(const GCurve* previousLeft, const GCurve* previousRight,
                                          const GCurve* currentLeft, const GCurve* currentRight, double width);
};

// The circle on which two curved runs and the landing between them lie. Angles run from the x to the y axis.
struct ArcRunEndInfo {
  XYZ center, xAxis, yAxis;
  double radius = 0;                       // of the centre line
  double startAngle = 0, endAngle = 0;     // of the landing
  double width = 0;                        // of the runs
  double leftOffset = 0, rightOffset = 0;  // of the landing's edges, outwards
};
