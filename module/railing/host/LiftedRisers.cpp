#include "railing/host/LiftedRisers.h"

#include "frame/Warn.h"
#include "sweep/SweepCurves.h"

Owner<CurveLoop> makeSlopedRiserCurveLoop(const CurveLoop* riserCurves, double startHeight, double endHeight) {
  if (!riserCurves) return warnAnd("Invalid argument : oRiserCurveLoop", nullptr);
  const auto heightAt = [&](int joint) {
    return std::lerp(startHeight, endHeight, 1. * joint / riserCurves->numCurves());
  };
  auto lifted = makeOwner<CurveLoop>();
  for (int i = 0; i < riserCurves->numCurves(); ++i)
    lifted->append(StairsStringerRailUtil::makeSlopedCurve(riserCurves->getCurve(i), heightAt(i), heightAt(i + 1)));
  return lifted;
}

Owner<CurveLoop> makeRiserCurveLoopAtElevation(const CurveLoop* riserCurves, double height) {
  return makeSlopedRiserCurveLoop(riserCurves, height, height);
}
