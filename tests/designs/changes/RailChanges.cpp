#include "Sorvik/FamilyInstance.h"
#include "Tarvek/Vectors.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Path3d.h"
#include "designs/changes/ChangeTools.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/ContinuousRailJoinInfo.h"
#include "railing/rail/RailPathEditModeMgr.h"
#include "railing/type/ContinuousRailType.h"

// Top rails and hand rails, and what holds them. The user unlocks one and changes it, and later gives it back to its
// railing.

namespace {

bool hasEditedSupports(const ContinuousRail& rail) {
  for (int position = 0; position < rail.getSupportIds().count(); ++position)
    if (!rail.getSupportLockedByRail(position)) return true;
  return false;
}

// Who gives a rail back to its railing also gives up what was done to its supports.
const ContinuousRail* someRail(const Situation& situation) {
  const Arr<ContinuousRail*> all = situation.document.all<ContinuousRail>();
  const ContinuousRail* rail = all.count() ? all[situation.choice % all.count()] : nullptr;
  return rail && rail->isLocked() && !hasEditedSupports(*rail) ? rail : nullptr;
}

// By its place, for the type of its railing may have none for a while.
struct RailPlace {
  ElementId railing;
  RailIndex::Enum index;

  explicit RailPlace(const ContinuousRail& rail) : railing(rail.getRailSystemId()), index(rail.getRailPos()) {}
  ContinuousRail& findIn(const ADocument& document) const {
    const auto* found = document.get<BaseRailing>(railing);
    auto* rail = found ? document.get<ContinuousRail>(found->getContinuousRailId(index)) : nullptr;
    if (!rail) throw RefusedDesign("it is gone");
    return *rail;
  }
};

MaybeChange changeRail(const ContinuousRail* rail, const WorkOn<ContinuousRail>& make) {
  if (!rail) return {};
  const auto work = [place = RailPlace(*rail)](bool isLocked, const WorkOn<ContinuousRail>& then) {
    return [=](ADocument& document) {
      ContinuousRail& it = place.findIn(document);
      if (!setPositionLocked(it, isLocked)) throw RefusedDesign("it cannot be locked");
      then(it);
    };
  };
  return Change{work(false, make), work(true, [](ContinuousRail&) {})};
}

// Outwards, but not from one side of a narrow well over the flight on the other.
MaybeChange giveRailItsType(const Situation& situation) {
  const double outwards = std::copysign(0.2, findWidening(situation.design));
  return changeRail(someRail(situation), [=](ContinuousRail& rail) {
    giveOwnType<ContinuousRailType>(rail, [=](ContinuousRailType& type) {
      type.setOffset(type.getOffset() + outwards);
      type.setStartExtensionLength(type.getStartExtensionLength() + 0.5);
    });
  });
}

MaybeChange roundCorner(const Situation& situation) {
  const auto* rail = someRail(situation);
  if (!rail) return {};
  const OwnerArr<GCurve> path = rail->getPath();
  for (int i = 1; i < path.count(); ++i) {
    const XYZ before = path[i - 1]->unitTangent(1, true), after = path[i]->unitTangent(0, true);
    const int first = static_cast<int>(path[i - 1]->getId()), second = static_cast<int>(path[i]->getId());
    if (std::abs(vecCross2d(before, after)) > 0.7)
      return changeRail(rail, [=](ContinuousRail& it) {
        ContinuousRailJoinInfoCell::createCellIfNecessary(&it)->updateJoinInfo(first, second, RailJoinOption::Fillet,
                                                                               0.2);
      });
  }
  return {};
}

MaybeChange deleteRail(const Situation& situation) {
  const auto* rail = someRail(situation);
  if (!rail) return {};
  return change<BaseRailing>(rail->getRailing(), [index = rail->getRailPos()](BaseRailing& it) {
    it.setLockedByRailing(index, false);
    if (!deletePicks(*it.getDocument(), {Pick(it.getContinuousRailId(index))})) throw RefusedDesign("it stays");
  });
}

// In its own edit mode: the end is dragged. A reset gives it back.
MaybeChange dragExtension(const Situation& situation) {
  const auto* some = someRail(situation);
  if (!some) return {};
  const RailPlace place(*some);
  const auto drag = [=](ADocument& document) {
    edit(document, "extension", [&] {
      setPositionLocked(place.findIn(document), false);
      giveOwnType<ContinuousRailType>(place.findIn(document), [](ContinuousRailType& type) {
        type.setBeginningAttachment(RailExtensionStyle::None);
        type.setStartExtensionLength(1);
      });
    });
    const ContinuousRail& rail = place.findIn(document);
    const OwnerArr<GCurve> extension = rail.getStartExtensionPath();
    if (extension.empty()) throw RefusedDesign("it has none");
    refuseOn(RailPathEditModeMgr::startEditing(&document, rail.getPath3d()->getId()));
    edit(document, "end of the extension", [&] {
      const int tag = static_cast<int>(extension[0]->getId());
      auto& line = *document.get<CurveElem>(rail.getPath3d()->curveTagToElemId(tag));
      const auto [from, to] = line.getGeomCurve()->getEnds();
      CDUtil::setLineEnds(line, from + (from - to) * 0.4 - zAxis * 0.1, to);
    });
    refuseOn(RailPathEditModeMgr::endEditing(&document));
  };
  return Change{drag, [=](ADocument& document) {
                  edit(document, "reset", [&] {
                    ContinuousRail& rail = place.findIn(document);
                    rail.reset();
                    setPositionLocked(rail, true);
                  });
                }};
}

// -- Supports

template <void (*make)(FamilyInstance& support)>
MaybeChange changeSupport(const Situation& situation) {
  Arr<ContinuousRail*> rails = situation.document.all<ContinuousRail>();
  std::erase_if(rails, [](const ContinuousRail* each) { return each->getSupportIds().empty(); });
  if (rails.empty()) return {};
  const ContinuousRail& some = *rails[situation.choice % rails.count()];
  const int position = situation.choice % some.getSupportIds().count();
  if (!some.getSupportAtSubelementKey(position) || !some.getSupportLockedByRail(position)) return {};
  return Change{[=, place = RailPlace(some)](ADocument& document) {
                  FamilyInstance* support = place.findIn(document).getSupportAtSubelementKey(position);
                  if (!support) throw RefusedDesign("it is gone");
                  setPositionLocked(*support, false);
                  refuseOn(document.regenerate());
                  make(*support);
                },
                [=, place = RailPlace(some)](ADocument& document) {
                  place.findIn(document).setSupportLockedByRail(position, true);
                }};
}

void moveSupport(FamilyInstance& support) {
  refuseOn(transformElements(*support.getDocument(), {support.getId()}, {.origin = support.getTrf().x * 0.3}));
}

void deleteSupport(FamilyInstance& support) {
  if (!deletePicks(*support.getDocument(), {Pick(support.getId())})) throw RefusedDesign("it stays");
}

MaybeChange deleteSomeSupport(const Situation& situation) {
  return onlyUndone(changeSupport<deleteSupport>(situation));
}

}  // namespace

std::vector<ChangeKind> railChanges() {
  using enum ChangeKind::Company;
  return {
      {"type of one rail", giveRailItsType, LastBackFirst},
      {.name = "corner of one rail", .prepare = roundCorner, .company = LastBackFirst, .leavesGaps = true},
      {"number of rails", deleteRail, Alone},
      {.name = "extension of one rail", .prepare = dragExtension, .company = LastBackFirst, .hasOwnTransactions = true},
      {"place of a support of a rail", changeSupport<moveSupport>, LastBackFirst},
      {"number of supports of a rail", deleteSomeSupport, Alone},
  };
}
