#include "designs/OpenCorners.h"

#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "curves/DrawnCurves.h"
#include "layout/winder/WinderChains.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/winder/StairsWinderRunCell.h"

static bool hasOpenCorner(const StairsRun& run, const Arr<GLine>& legs, double moved) {
  OwnerArr<GCurve> walkingLine;
  if (failed(offsetWinderPath(run.getWinderRunCell()->getBasePath(), 0, false, walkingLine, run.getActualRunWidth() / 2,
                              true)))
    return false;
  for (int i = 1; i < legs.count(); ++i) {
    const XYZ diagonal = asUnitOrZero(legs[i].getDirVec() - legs[i - 1].getDirVec());
    for (const Owner<CurveLoop>& riser : run.getOrderedRisers())
      if (const auto place = intersectRiserWithChain(*riser->first(), walkingLine);
          place &&
          std::abs(std::abs(vecCross2d(diagonal, place->point - legs[i].getEnd(0))) - drawingTolerance) < moved)
        return true;
  }
  return false;
}

bool hasOpenCorner(const ADocument& document, double moved) {
  return std::ranges::any_of(document.all<StairsRun>(), [&](const StairsRun* run) {
    const auto legs = run->getWinderRunCell() ? linesOf(run->getWinderRunCell()->getBasePath()) : std::nullopt;
    return legs && hasOpenCorner(*run, *legs, moved);
  });
}
