#include "designs/portraits/OpenCorners.h"

#include "Lumora/GCurve.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "curves/CurveArrays.h"
#include "layout/winder/StairsBRLinesGenerator.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/winder/StairsWinderPattern.h"
#include "stairs/run/winder/StairsWinderRunCell.h"

// The risers of the winder when it begins so much earlier, and its corner treads are so much wider.
static OwnerArr<GCurve> layOut(const StairsRun& winder, double earlier, double wider) {
  const StairsWinderRunCell& cell = *winder.getWinderRunCell();
  Owner<StairsBRLinesGenerator> generator = cell.getWinderPattern()->createWinderLayoutGenerator(&winder);
  OwnerArr<GCurve> legs = copyCurves(cell.getBasePath()), right, left, risers;
  legs.front()->setEndParam(0, legs.front()->getEndParam(0) - earlier);
  generator->setBasePath(legs);
  generator->getWinderDataFW().minTreadWidthAtCorner += wider;
  return failed(generator->Execute(&right, &left, &risers)) ? OwnerArr<GCurve>() : std::move(risers);
}

bool hasOpenCorner(const ADocument& document, double moved) {
  constexpr double reach = 5;  // of the ends of risers, when points on the walking line move by 1
  const auto isFar = [&](const Owner<GCurve>& riser, const Owner<GCurve>& other) {
    return std::max(vecDist(riser->getEnd(0), other->getEnd(0)), vecDist(riser->getEnd(1), other->getEnd(1))) >
           reach * moved;
  };
  return std::ranges::any_of(document.all<StairsRun>(), [&](const StairsRun* run) {
    if (!run->getWinderRunCell()) return false;
    const OwnerArr<GCurve> risers = layOut(*run, 0, 0);
    return std::ranges::any_of(std::array{-moved, moved}, [&](double by) {
      return std::ranges::any_of(std::array{layOut(*run, by, 0), layOut(*run, 0, by)}, [&](const auto& others) {
        return others.count() == risers.count() &&
               !std::ranges::equal(risers, others, [&](const auto& a, const auto& b) { return !isFar(a, b); });
      });
    });
  });
}
