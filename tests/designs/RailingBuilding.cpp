#include "designs/Building.h"
#include "fixtures/RailingFamilies.h"
#include "fixtures/Railings.h"
#include "railing/type/BalusterInfo.h"
#include "railing/type/BalusterPattern.h"
#include "railing/type/BalusterPlacement.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/HandRailType.h"
#include "railing/type/PostPattern.h"
#include "railing/type/TopRailType.h"

void addRailingTypes(ADocument& document, const Design& design) {
  const Railing& railing = design.railing;
  if (!railing.exists) {
    for (const bool ofRamps : {false, true}) setRailingsTypeForStairs(&document, RailingsTypeChoice::none, ofRamps);
    return;
  }
  addRailProfile(document, "rail", 0.15);
  const ElementId bar = addBarSymbol(document, FamilySymbol::balusterCategory, "bar", 0.06);
  auto& type = *document.get<BaseRailingAttr>(defaultRailingType(document));
  type.setTopRailHeight(railing.height);

  const auto upright = [&](double space, bool isPost) {
    return makeOwner<BalusterInfo>(bar, "", BalusterInfo::getReferenceIdForHost(),
                                   BalusterInfo::getReferenceIdForTopRail(), Arr<double>{space}, 0, 0, 0, isPost);
  };
  type.getBalusterPattern()->removeAllBalusters();
  type.getBalusterPattern()->appendBaluster(upright(railing.balusterSpacing, false));
  PostPattern& posts = *type.getPostPattern();
  posts.acquireStartPost(railing.hasPosts ? upright(0, true) : nullptr);
  posts.acquireCornerPost(railing.hasPosts ? upright(0, true) : nullptr);
  posts.acquireEndPost(railing.hasPosts ? upright(0, true) : nullptr);
  if (railing.balustersPerTread > 0) {
    BalusterPlacement& placement = *type.getBalusterPlacement();
    placement.setUseBalusterPerTreadOnStairs(true);
    placement.setBalusterPerTreadNumber(railing.balustersPerTread);
    placement.setBalusterPerTreadFamilyId(bar);
  }

  if (railing.hasHandRail) {
    const ContinuousRailType::Values values{.transitionType = RailTransitionOption::None, .handClearance = 0.15};
    type.setPrimaryHandRailTypeId(HandRailType::create(&document, values, railing.height * 0.8, {})->getId());
    type.setPrimaryHandRailPosition(HandRailPosition::LeftAndRight);
  }
  if (railing.cornerRadius > 0) {
    auto& topRail = *document.get<TopRailType>(type.getTopRailTypeId());
    topRail.setDefaultContinuousRailJoinType(RailTypeDefaultJoinOption::Fillet);
    topRail.setFilletRadius(railing.cornerRadius);
  }
}
