/*
 * Reads a generated railing back as plain values that a test can compare, and builds a simple
 * railing type whose results can be worked out by hand. balustersOf and railVolumeOf start from
 * the railing's symbol, so a change to the type shows in them only after the railing is
 * regenerated. BarRailingType puts its two family symbols and the type into the document and keeps
 * just their ids.
 */
#pragma once
#include "Lumora/GInstance.h"
#include "Orbisk/Geometry.h"
#include "fixtures/RailingFamilies.h"
#include "fixtures/Railings.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BalusterPlacement.h"
#include "railing/type/StairsRailingAttr.h"

// A baluster or post as the family's body stands.
struct Baluster {
  // Both foot.z and top are absolute heights, so a bar's length is top minus foot.z.
  XYZ foot;
  double top, topAngle, bottomAngle;
  ElementId family;
  XYZ along;  // the path, as its ends are cut
};

inline std::vector<Baluster> balustersOf(const BaseRailing& railing, ElementId onlyFamily = invalidElementId) {
  std::vector<Baluster> all;
  for (const Owner<GInstance>& instance : railing.getBaseRailingSym()->getBalusterInsts()) {
    const auto& variant = *railing.getOther<FamilySymbol>(instance->getGSymbolGRepId().getSymbolId());
    const XYZ& foot = instance->getTrf().origin;
    const UprightEnds& ends = variant.getEnds();
    // The instance's own symbol is a variant, so the family is told by its primary symbol, the id
    // that BarRailingType keeps. An invalid onlyFamily lets every instance through.
    if (!onlyFamily.isValid() || variant.getPrimarySymbolId() == onlyFamily)
      all.push_back({foot, foot.z + ends.top, ends.topAngle, ends.bottomAngle, variant.getPrimarySymbolId(),
                     -instance->getTrf().y});
  }
  return all;
}

inline double railVolumeOf(const BaseRailing& railing) {
  double volume = 0;
  railing.getBaseRailingSym()->getGeometry()->computeVolume(volume);
  return volume;
}

// A type with one rail at 3 feet, 0.2 wide and 0.15 deep, a bar every half foot, and posts with square ends.
struct BarRailingType {
  // The area is 0.2 times 0.15, so a rail's volume is 0.03 times its length.
  static constexpr double railHeight = 3, railDepth = 0.15, railArea = 0.03;
  ElementId bar, post, id;

  explicit BarRailingType(ADocument& document)
      : bar(addBarSymbol(document, FamilySymbol::balusterCategory, "bar")),
        post(addBarSymbol(document, FamilySymbol::balusterCategory, "post", 0.2)) {
    document.getElement(post)->setParameterValue(FamilySymbol::postParameter, IntegerParameterValue(1));
    id = document.addSymbol(makeOwner<StairsRailingAttr>(&document, railHeight, 0, 0.5, 1, 0.0, false));
    auto& type = *document.get<StairsRailingAttr>(id);
    type.setRailProfileId(0, addRailProfile(document, "rail", 0.2));
    const auto make = [&](ElementId family, double space) {
      return makeOwner<BalusterInfo>(family, "", BalusterInfo::getReferenceIdForHost(), type.getTopRailId(),
                                     Arr<double>{space}, 0, 0, 0, family == post);
    };
    type.setBalusterFamilySymbolId(bar);
    BalusterPattern& pattern = *type.getBalusterPattern();
    // Emptied first, so that the bar becomes baluster 0, which the tests reach by
    // getBalusterForWrite(0).
    pattern.removeAllBalusters();
    pattern.appendBaluster(make(bar, 0.5));
    pattern.setEndSpace(0);
    pattern.setDistributionJustification(PatternJustification::Beginning);
    type.getPostPattern()->acquireStartPost(make(post, 0));
    type.getPostPattern()->acquireCornerPost(make(post, 0));
    type.getPostPattern()->acquireEndPost(make(post, 0));
  }
};
