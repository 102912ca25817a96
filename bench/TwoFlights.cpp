#include "TwoFlights.h"

#include "Sorvik/FamilySymbol.h"
#include "Tarvek/Trf.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/ParamDef.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "Velkin/Level.h"
#include "frame/TypeKind.h"
#include "railing/type/BalusterPattern.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/ContinuousRailType.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

namespace {

constexpr double raise = 0.02 * metre;

XYZ originOf(int place) { return XYZ(place % 40 * 5, place / 40 * 4, 0) * metre; }

Owner<CurveLoop> makeCircle(const XYZ& centre, double radius) {
  auto circle = makeOwner<CurveLoop>();
  for (double start : {0.0, pi})
    circle->append(makeOwner<GArc>(centre, radius, XYZ(1, 0, 0), XYZ(0, 1, 0), start, start + pi));
  circle->setIsOpen(false);
  return circle;
}

}  // namespace

void addDefaultRailingType(ADocument& document) {
  auto profile = makeOwner<FamilySymbol>(&document, FamilySymbol::profileCategory, ParamDefProfileFamily::Rail);
  profile->addProfileLoop(makeCircle({0, -railRadius, 0}, railRadius));
  auto bar = makeOwner<FamilySymbol>(&document, FamilySymbol::balusterCategory);
  bar->setBody(makeCircle({}, balusterRadius), 0, 3);

  RailingUtils::addDefaultNewRailingSystemType(&document);
  auto& type =
      *document.get<BaseRailingAttr>(getSymbolIdMgr(&document)->getDefaultElementTypeId(TypeKinds::railing.group));
  document.get<ContinuousRailType>(type.getTopRailTypeId())->setProfileId(document.addSymbol(std::move(profile)));
  type.getBalusterPattern()->removeAllBalusters();
  type.getBalusterPattern()->appendBaluster(
      makeOwner<BalusterInfo>(document.addSymbol(std::move(bar)), "", BalusterInfo::getReferenceIdForHost(),
                              BalusterInfo::getReferenceIdForTopRail(), Arr<double>{0.35}, 0, 0, 0, false));
  type.getBalusterPattern()->setEndSpace(0);
}

void deepenTreads(ADocument& document, ElementId stairs) {
  edit(document, "Deeper treads", [&] { document.get<StairsElement>(stairs)->setActualTreadDepth(0.3 * metre); });
}

TwoFlights::TwoFlights(int numStairs) {
  edit(document, "Levels and types", [&] {
    ground = document.addElement(makeOwner<Level>(&document, 0.));
    upper = document.addElement(makeOwner<Level>(&document, 3 * metre));
    addDefaultRailingType(document);
  });
  firstStairs = addStairs(0);
  for (int place = 1; place < numStairs; ++place) addStairs(place);
}

ElementId TwoFlights::addStairs(int place) {
  StairsEditScope scope(&document, "Stairs");
  const ElementId id = scope.start(ground, upper);
  edit(document, "Flights", [&] {
    const auto* stairs = document.get<StairsElement>(id);
    const double tread = stairs->getActualTreadDepth(), half = 8 * stairs->getActualRiserHeight();
    const XYZ origin = originOf(place);
    const GLine up(origin, origin + XYZ(7 * tread, 0, 0));
    const GLine back(origin + XYZ(7 * tread, 1.2 * metre, half), origin + XYZ(-tread, 1.2 * metre, half));
    const auto centred = StairsRunLocationPathJustification::Center;
    const StairsRun* first = StairsRun::createStraightRun(&document, id, &up, centred);
    const StairsRun* second = StairsRun::createStraightRun(&document, id, &back, centred);
    StairsLanding::createAutomaticLanding(&document, first->getId(), second->getId());
  });
  scope.commit();
  return id;
}

void TwoFlights::copyFirstStairs(int place) {
  edit(document, "Copy", [&] {
    crs::Map<ElementId, ElementId> newIds;
    copyElementsInPlace(&document, {firstStairs}, newIds);
    Trf trf;
    trf.setToTranslation(originOf(place));
    const auto* copy = document.get<StairsElement>(newIds[firstStairs]);
    for (ElementId run : copy->getStairsRuns()) document.get<StairsRun>(run)->transform_(&trf, {}, nullptr);
    for (ElementId landing : copy->getStairsLandings())
      document.get<StairsLanding>(landing)->transform_(&trf, {}, nullptr);
  });
}

void TwoFlights::deleteFirstStairs() {
  edit(document, "Delete", [&] { document.deleteElementAndChildren(firstStairs); });
}

void TwoFlights::raiseUpperLevel() {
  edit(document, "Level", [&] { document.get<Level>(upper)->setElevation(3 * metre + raise); });
}

void TwoFlights::raiseTopOf(ElementId stairs) {
  edit(document, "Top", [&] { document.get<StairsElement>(stairs)->setTopLevelOffset(raise); });
}
