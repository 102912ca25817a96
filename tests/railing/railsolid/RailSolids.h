#pragma once
#include "Orbisk/Geometry.h"
#include "fixtures/RailingFamilies.h"
#include "fixtures/Railings.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/symbol/ContinuousRailGSteps.h"
#include "railing/rail/symbol/ContinuousRailSymbol.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/TopRailType.h"

// Profiles hang below the path. All are 0.15 high.
enum class RailSection { Round, Square, Flat };
inline double areaOf(RailSection section) {
  return section == RailSection::Round ? pi * 0.075 * 0.075 : section == RailSection::Square ? 0.15 * 0.15 : 0.2 * 0.15;
}

inline ElementId addSection(ADocument& document, RailSection section) {
  if (section != RailSection::Round) return addRailProfile(document, "bar", areaOf(section) / 0.15);
  auto symbol = makeOwner<FamilySymbol>(&document, FamilySymbol::profileCategory, ParamDefProfileFamily::Rail);
  auto circle = makeOwner<CurveLoop>();
  for (double start : {0.0, pi})
    circle->append(makeOwner<GArc>(XYZ(0, -0.075, 0), 0.075, XYZ(1, 0, 0), XYZ(0, 1, 0), start, start + pi));
  circle->setIsOpen(false);
  symbol->addProfileLoop(std::move(circle));
  return document.addSymbol(std::move(symbol));
}

// For all railings of the default type, 3 feet above their paths.
inline TopRailType& useTopRail(ADocument& document, RailSection section, TopRailType::Values values = {}) {
  values.profileId = addSection(document, section);
  TopRailType& type = *TopRailType::create(&document, values);
  type.setOffset(0);
  auto& railingType = *document.get<BaseRailingAttr>(defaultRailingType(document));
  railingType.setTopRailTypeId(type.getId());
  railingType.setTopRailHeight(3);
  return type;
}

inline const ContinuousRail& topRailOf(const BaseRailing& railing) {
  return *railing.getOther<ContinuousRail>(railing.getTopRail());
}
inline const ContinuousRailSymbol& symbolOf(const ContinuousRail& rail) {
  return *rail.getOther<ContinuousRailSymbol>(rail.getSymbolId());
}
inline const Geometry& solidOf(const ContinuousRail& rail) { return *symbolOf(rail).getGeometry(); }
inline double volumeOf(const ContinuousRail& rail) {
  double volume = 0;
  solidOf(rail).computeVolume(volume);
  return volume;
}

// The middles of the faces on which a piece of the rail ends without another one there: two for an unbroken rail.
inline std::vector<XYZ> freeEndsOf(const ContinuousRail& rail, double tolerance = 1e-4) {
  std::vector<XYZ> ends;
  for (const Face* face : solidOf(rail).getFaces()) {
    FaceHist history;
    symbolOf(rail).getBaseGStep()->getFaceHistForId(face->getTag(), history);
    if (history.type != FaceHistType::startCap && history.type != FaceHistType::endCap) continue;
    const Outline box = face->computeBBox();
    const XYZ middle = (box.getMin() + box.getMax()) * 0.5;
    const auto partner =
        std::ranges::find_if(ends, [&](const XYZ& other) { return vecDist(other, middle) < tolerance; });
    if (partner == ends.end())
      ends.push_back(middle);
    else
      ends.erase(partner);
  }
  return ends;
}
