#include "designs/changes/ChangeTools.h"
#include "fixtures/RailingFamilies.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/type/BalusterInfo.h"
#include "railing/type/BalusterPattern.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/HandRailType.h"
#include "railing/type/NonContinuousRailStructure.h"
#include "railing/type/PostPattern.h"

// What the type of a railing says of its rails, posts and balusters.

namespace {

const BaseRailingAttr* someRailingType(const Situation& situation) {
  const auto* railing = someRailing(situation);
  return railing ? railing->getBaseRailingAttr() : nullptr;
}

MaybeChange changeRailHeight(const Situation& situation) {
  return situation.design.railing.exists
             ? add(lastOf<BaseRailingAttr>(situation.document), &BaseRailingAttr::getTopRailHeight,
                   &BaseRailingAttr::setTopRailHeight, 0.2)
             : MaybeChange();
}

MaybeChange changeTopRail(const Situation& situation) {
  return toggle(someRailingType(situation), &BaseRailingAttr::getHasTopRail, &BaseRailingAttr::setHasTopRail);
}

constexpr auto itsPattern = [](auto& type) { return type.getBalusterPattern(); };
constexpr auto itsPosts = [](auto& type) { return type.getPostPattern(); };

const BalusterInfo* firstOf(const BalusterPattern& pattern) { return pattern.getBaluster(0); }
BalusterInfo* firstOf(BalusterPattern& pattern) { return pattern.getBalusterForWrite(0); }
constexpr auto itsBaluster = [](auto& type) { return firstOf(*type.getBalusterPattern()); };

// In a part of the type, of which the function answers the address.
template <class Place, class Part, class Value>
MaybeChange putIn(const BaseRailingAttr* type, Place place, Value (Part::*get)() const, void (Part::*set)(Value),
                  std::type_identity_t<Value> value) {
  const Part* part = type ? place(*type) : nullptr;
  if (!part) return {};
  const auto put = [=](Value to) { return [=](BaseRailingAttr& it) { (place(it)->*set)(to); }; };
  return change<BaseRailingAttr>(type, put(value), put((part->*get)()));
}

MaybeChange changePattern(const Situation& situation) {
  using Pattern = BalusterPattern;
  const auto put = [&](auto get, auto set, auto value) {
    return putIn(someRailingType(situation), itsPattern, get, set, value);
  };
  const auto justify = [&](PatternJustification::Enum way) {
    return put(&Pattern::getDistributionJustification, &Pattern::setDistributionJustification, way);
  };
  switch (situation.choice % 5) {
    case 0:
      return put(&Pattern::getEndSpace, &Pattern::setEndSpace, 0.2);
    case 1:
      return justify(PatternJustification::Beginning);
    case 2:
      return justify(PatternJustification::End);
    case 3:
      return justify(PatternJustification::SpreadPatternToFit);
    default:
      return put(&Pattern::getBreakPattern, &Pattern::setBreakPattern, BreakPatternCondition::Never);
  }
}

MaybeChange changeBaluster(const Situation& situation) {
  const auto put = [&](auto get, auto set, auto value) {
    return putIn(someRailingType(situation), itsBaluster, get, set, value);
  };
  switch (situation.choice % 4) {
    case 0:
      return put(&BalusterInfo::getOffset, &BalusterInfo::setOffset, 0.1);
    case 1:
      return put(&BalusterInfo::getBaseOffset, &BalusterInfo::setBaseOffset, 0.2);
    case 2:
      return put(&BalusterInfo::getTopOffset, &BalusterInfo::setTopOffset, -0.2);
    default:
      return put(&BalusterInfo::getDistanceFromPreviousOrSpace, &BalusterInfo::setDistanceFromPreviousOrSpace, 0.7);
  }
}

MaybeChange changeBalusterFamily(const Situation& situation) {
  const auto* type = someRailingType(situation);
  const BalusterInfo* baluster = type ? itsBaluster(*type) : nullptr;
  if (!baluster) return {};
  return change<BaseRailingAttr>(
      type,
      [](BaseRailingAttr& it) {
        const ElementId family = addBarSymbol(*it.getDocument(), FamilySymbol::balusterCategory, "plank", 0.2);
        itsBaluster(it)->setBalusterFamilyId(family);
      },
      [old = baluster->getBalusterFamilyId()](BaseRailingAttr& it) { itsBaluster(it)->setBalusterFamilyId(old); });
}

// At one place it gets a post like the balusters, or loses its own; or corners have none.
MaybeChange changePost(const Situation& situation) {
  const auto* type = someRailingType(situation);
  if (situation.choice % 4 == 3)
    return putIn(type, itsPosts, &PostPattern::getCornerPostCondition, &PostPattern::setCornerPostCondition,
                 BreakCornerCondition::Never);
  if (!type || !type->getBalusterPattern()->getBalusterCount()) return {};
  using Get = const BalusterInfo* (PostPattern::*)() const;
  using Set = void (PostPattern::*)(Owner<BalusterInfo>);
  const std::pair<Get, Set> places[] = {{&PostPattern::getStartPost, &PostPattern::acquireStartPost},
                                        {&PostPattern::getCornerPost, &PostPattern::acquireCornerPost},
                                        {&PostPattern::getEndPost, &PostPattern::acquireEndPost}};
  const auto [get, set] = places[situation.choice % 4];
  using Post = std::optional<BalusterInfo>;
  const auto put = [set](const Post& post) {
    return [=](BaseRailingAttr& it) { (it.getPostPattern()->*set)(post ? post->copy() : nullptr); };
  };
  const BalusterInfo* old = (type->getPostPattern()->*get)();
  Post other = *type->getBalusterPattern()->getBaluster(0);
  other->setIsPost(true);
  return change<BaseRailingAttr>(type, put(old ? Post() : other), put(old ? Post(*old) : Post()));
}

MaybeChange addRailToType(const Situation& situation) {
  const auto* type = someRailingType(situation);
  return type ? change<BaseRailingAttr>(
                    type,
                    [](BaseRailingAttr& it) {
                      it.getRailStructure()->addNonContinuousRail("another rail", it.getTopRailHeight() / 3, 0.1);
                    },
                    [](BaseRailingAttr& it) {
                      for (int i = it.getNumRails(); i-- > 0;)
                        if (it.getRailName(i) == AString("another rail"))
                          it.getRailStructure()->removeNonContinuousRail(i);
                    })
              : MaybeChange();
}

MaybeChange addSecondHandRail(const Situation& situation) {
  const auto* type = someRailingType(situation);
  if (!type || type->hasSecondaryHandRail()) return {};
  return change<BaseRailingAttr>(
      type,
      [](BaseRailingAttr& it) {
        const ContinuousRailType::Values values{.handClearance = 0.1};
        it.setSecondaryHandRailTypeId(
            HandRailType::create(it.getDocument(), values, it.getTopRailHeight() / 2, {})->getId());
        it.setSecondaryHandRailPosition(HandRailPosition::Left);
      },
      [](BaseRailingAttr& it) { it.setSecondaryHandRailTypeId(invalidElementId); });
}

}  // namespace

std::vector<ChangeKind> railingTypeChanges() {
  return {
      {"rail height", changeRailHeight},
      {"top rail", changeTopRail},
      {"value of the type of a railing", changeValueOfType<BaseRailing>},
      {"value of the type of a rail", changeValueOfType<ContinuousRail>},
      {"pattern of balusters", changePattern},
      {"baluster", changeBaluster},
      {"family of a baluster", changeBalusterFamily},
      {.name = "post", .prepare = changePost, .leavesGaps = true},
      {"number of plain rails", addRailToType},
      {"second hand rail", addSecondHandRail},
  };
}
