// Documents with stairs of two flights and a landing between them.
#pragma once
#include "Tarvek/Trf.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/Level.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

inline constexpr double metre = 1 / metresPerFoot;

inline ElementId addStairs(ADocument& document, ElementId ground, ElementId upper) {
  StairsEditScope scope(&document, "Stairs");
  const ElementId id = scope.start(ground, upper);
  const auto* stairs = document.get<StairsElement>(id);
  Transaction transaction(&document, "Flights");
  const double tread = stairs->getActualTreadDepth(), half = 8 * stairs->getActualRiserHeight();
  const GLine up({0, 0, 0}, {7 * tread, 0, 0});
  const GLine back({7 * tread, 1.2 * metre, half}, {-tread, 1.2 * metre, half});
  const auto centred = StairsRunLocationPathJustification::Center;
  const StairsRun* first = StairsRun::createStraightRun(&document, id, &up, centred);
  const StairsRun* second = StairsRun::createStraightRun(&document, id, &back, centred);
  StairsLanding::createAutomaticLanding(&document, first->getId(), second->getId());
  transaction.commit();
  scope.commit();
  return id;
}

inline void copyStairs(ADocument& document, ElementId id, const XYZ& shift) {
  Transaction transaction(&document, "Copy");
  crs::Map<ElementId, ElementId> newIds;
  copyElementsInPlace(&document, {id}, newIds);
  Trf trf;
  trf.setToTranslation(shift);
  const auto* copy = document.get<StairsElement>(newIds[id]);
  for (ElementId run : copy->getStairsRuns()) document.get<StairsRun>(run)->transform_(&trf, {}, nullptr);
  for (ElementId landing : copy->getStairsLandings())
    document.get<StairsLanding>(landing)->transform_(&trf, {}, nullptr);
  transaction.commit();
}

struct TwoFlights {
  ADocument document{DisplayUnitSystem::Metric};
  ElementId ground, upper, firstStairs;

  explicit TwoFlights(int numStairs) {
    Transaction transaction(&document, "Levels");
    ground = document.addElement(makeOwner<Level>(&document, 0.));
    upper = document.addElement(makeOwner<Level>(&document, 3 * metre));
    transaction.commit();
    firstStairs = addStairs(document, ground, upper);
    for (int i = 1; i < numStairs; ++i) copyStairs(document, firstStairs, XYZ(i % 40 * 5, i / 40 * 4, 0) * metre);
  }

  void changeTreadDepth() {
    Transaction transaction(&document, "Deeper treads");
    document.get<StairsElement>(firstStairs)->setActualTreadDepth(0.3 * metre);
    transaction.commit();
  }
};
