#include "curves/RunBoundaryElevation.h"

#include "Orbisk/CurveLoop.h"
#include "Tarvek/Vectors.h"
#include "curves/HelixFromArc.h"
#include "frame/Warn.h"

namespace {
Owner<GCurve> liftCurve(const GCurve& curve, double startHeight, double endHeight) {
  if (curve.curveType() == CurveType::Line)
    return makeOwner<GLine>(atHeight(curve.getEnd(0), startHeight), atHeight(curve.getEnd(1), endHeight));
  const GArc* arc = as<GArc>(&curve);
  if (!arc) return nullptr;
  Owner<GCurve> helix = generateHelixFromArc(*arc, startHeight, endHeight);
  if (!helix) warn("failed to create helix curve from arc");
  return helix;
}
}  // namespace

Owner<CurveLoop> StairsRunAndLandingUtils::elevateRunBoundaryCurves(const CurveLoop* loop, double bottomElevation,
                                                                    double topElevation) {
  auto lifted = makeOwner<CurveLoop>();
  const double rise = topElevation - bottomElevation;
  if (!loop || rise < almostZero) return lifted;

  double total = 0;
  for (const auto& curve : loop->getCurveArray()) total += curve ? curve->approxLength() : 0;
  if (total < almostZero) return lifted;

  double height = bottomElevation;
  for (const auto& curve : loop->getCurveArray()) {
    if (!curve) {
      warn("curve is gone");
      continue;
    }
    const double endHeight = height + curve->approxLength() / total * rise;
    if (Owner<GCurve> raised = liftCurve(*curve, height, endHeight)) {
      raised->setId(curve->getId());
      lifted->append(std::move(raised));
    }
    height = endHeight;
  }
  return lifted;
}
