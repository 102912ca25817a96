#pragma once
#include "Orbisk/Geometry.h"
#include "fixtures/Loops.h"
#include "sweep/StairsSweepPath.h"

// A geometry with a generator of its own.
struct SweptBody : Geometry {
  LocalGeomGenerator generator;
  SweptBody() { setGeomGenerator(&generator); }

  double volume() const {
    double result = -1;
    computeVolume(result);
    return result;
  }
  std::string box() const { return show(computeBBox()->getMin()) + show(computeBBox()->getMax()); }
};

// Straight segments through the points, whose z is the height of the path.
inline void appendSlopedLines(StairsSweepPath& path, const std::vector<XYZ>& points) {
  for (std::size_t i = 1; i < points.size(); ++i) {
    GLine line(atHeight(points[i - 1], 0), atHeight(points[i], 0));
    line.setId(static_cast<CurveId>(path.getSegments().size() + 1));
    path.appendSegmentWithHeights(line, {points[i - 1].z, points[i].z});
  }
}

// The path in space.
inline std::string show(const StairsSweepPath& path) {
  CurveLoop loop;
  for (const Owner<StairsSweepSegment>& segment : path.getSegments())
    loop.append(StairsRailingGRepConstructionUtils::makeSweepSegment3DCurve(*segment));
  return show(loop);
}
