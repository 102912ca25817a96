#pragma once
#include <gtest/gtest.h>

#include "Orbisk/Plane.h"
#include "fixtures/Loops.h"
#include "railing/host/KBZ_StairsRailingHostHelper.h"
#include "railing/path/RailingSweepPath.h"

// All pieces of the sketch as it lies on the host.
inline CurveLoop layOn(const Element& host, const CurveLoop& sketch, Err expected = ErrCode::ok) {
  RailingSweepPath path;
  EXPECT_EQ(RailingHostHelper::create(&host)->projectCurveLoopOnHost(sketch, path), expected);
  EXPECT_EQ(path.getSegmentCount(), sketch.numCurves());
  CurveLoop pieces;
  for (const auto& segment : path.getSegments())
    for (const auto& piece : segment->getPieces()) pieces.appendCopy(*piece->getProjected3dCurve());
  return pieces;
}

inline CurveLoop inPlan(const CurveLoop& loop) { return std::move(*projectCurveLoopOntoSurface(loop, zAxis, Plane())); }
