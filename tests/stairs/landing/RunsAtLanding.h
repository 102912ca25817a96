#pragma once
#include "fixtures/Loops.h"
#include "stairs/landing/LandingCurves.h"
#include "stairs/landing/LandingCurvesCreationParams.h"

// Runs as they meet at a landing, without a document.

using JoinEnd = StairsComponentLogicJoinEndType;

inline RunAtLanding straightRun(const XYZ& from, const XYZ& to, double width) {
  RunAtLanding run;
  run.centerLine = makeOwner<GLine>(from, to);
  run.width = width;
  return run;
}

// About the origin, from and to in degrees.
inline RunAtLanding curvedRun(double radius, double from, double to, double width) {
  RunAtLanding run;
  run.centerLine = levelArc({}, radius, from * pi / 180, to * pi / 180);
  run.width = width;
  return run;
}

// What lies at one landing.
struct LandingCase {
  const char* name;
  RunAtLanding previous, current;
  LandingOffsets offsets = {};
  CopyingOwner<GLine> innerLine = {}, outerLine = {};

  LandingCurvesCreationParams params(bool mirrored = false) const {
    LandingCurvesCreationParams params;
    params.setOffsets(offsets);
    params.setIsLandingMirrored(mirrored);
    params.acquireUShapeInnerMiddleLine(CopyingOwner<GLine>(innerLine).relinquish());
    params.acquireUShapeOuterMiddleLine(CopyingOwner<GLine>(outerLine).relinquish());
    if (!params.initializeLandingRunData(previous, JoinEnd::ET_RunEnd, current, JoinEnd::ET_RunStart))
      throw std::runtime_error("no run data");
    return params;
  }
  Owner<LandingCurves> landing() const { return LandingCurves::create(params()); }
};

inline std::string show(const OwnerArr<GCurve>& curves) {
  CurveLoop loop;
  for (const auto& curve : curves) loop.appendCopy(*curve);
  return show(loop);
}
