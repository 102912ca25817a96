#include "designs/building/Building.h"
#include "designs/building/FlightLines.h"
#include "fixtures/RailingFamilies.h"
#include "fixtures/Railings.h"
#include "railing/type/BalusterInfo.h"
#include "railing/type/BalusterPattern.h"
#include "railing/type/BalusterPlacement.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/HandRailType.h"
#include "railing/type/NonContinuousRailInfo.h"
#include "railing/type/NonContinuousRailStructure.h"
#include "railing/type/PostPattern.h"
#include "railing/type/StairsRailingAttr.h"
#include "railing/type/TopRailType.h"

void addRailingTypes(ADocument& document, const Design& design) {
  const Railing& railing = design.railing;
  if (!railing.exists || !design.drawnRailings.empty())
    for (const bool ofRamps : {false, true}) setRailingsTypeForStairs(&document, RailingsTypeChoice::none, ofRamps);
  RailingPlacement::setDefaultPlacementPos(railing.isOnStringers ? RailingPlacementPosition::Stringer
                                                                 : RailingPlacementPosition::Treads);
  if (!railing.exists) return;
  const ElementId profile = addRailProfile(document, "rail", 0.15);
  const ElementId bar = addBarSymbol(document, FamilySymbol::balusterCategory, "bar", 0.06);
  auto& type = *document.get<BaseRailingAttr>(defaultRailingType(document));
  type.setTopRailHeight(railing.height);
  for (int i = 1; i <= railing.numPlainRails; ++i)
    type.getRailStructure()
        ->addNonContinuousRail(AString("rail " + std::to_string(i)), railing.height * i / (railing.numPlainRails + 1),
                               0)
        ->setProfileId(profile);

  const auto upright = [&](double space, bool isPost, ElementId family = {}) {
    return makeOwner<BalusterInfo>(family.isValid() ? family : bar, "", BalusterInfo::getReferenceIdForHost(),
                                   BalusterInfo::getReferenceIdForTopRail(), Arr<double>{space}, 0, 0, 0, isPost);
  };
  type.getBalusterPattern()->removeAllBalusters();
  type.getBalusterPattern()->appendBaluster(upright(railing.balusterSpacing, false));
  if (railing.secondSpacing > 0)
    type.getBalusterPattern()->appendBaluster(upright(
        railing.secondSpacing, false, addBarSymbol(document, FamilySymbol::balusterCategory, "thin bar", 0.03)));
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

void addRailing(ADocument& document, const DrawnRailing& railing, const Place& place, const Storey& storey) {
  edit(document, "railing", [&] {
    const CurveLoop path = drawPath(railing.path, place);
    BaseRailing* made = BaseRailing::create(&document, &path, defaultRailingType(document), storey.ground);
    if (!made) throw RefusedDesign("no railing");
    if (railing.host == DrawnRailing::WholeStairs) made->setHostId(document.all<StairsElement>()[0]->getId());
    if (railing.host == DrawnRailing::FlightOrLanding)
      made->setHostId(railing.isOnLanding ? document.all<StairsLanding>()[railing.flight - 1]->getId()
                                          : document.all<StairsRun>()[railing.flight]->getId());
  });
}
