#include "railing/editing/RailEditsInPlace.h"

#include "Sorvik/FamilyInstance.h"
#include "TolvaneDB/ADocument.h"
#include "frame/AtomKinds.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/support/RailSupportLayout.h"
#include "railing/rail/support/RailSupportPath.h"
#include "railing/type/HandRailType.h"

namespace {

struct NamedJoint {
  int before, after;  // curve ids
  XYZ point;
};

std::vector<NamedJoint> findRailJoints(const ContinuousRail& rail) {
  const OwnerArr<GCurve> path = rail.getPath();
  std::vector<NamedJoint> joints;
  for (int i = 0; i < path.count(); ++i)
    if (const GCurve& next = *path[(i + 1) % path.count()];
        vecDist(path[i]->getEnd(1), next.getEnd(0)) < vertexTolerance)
      joints.push_back({static_cast<int>(path[i]->getId()), static_cast<int>(next.getId()), next.getEnd(0)});
  return joints;
}

// Of those that got nothing yet; -1 for none.
int findNearestLaidOutSupport(const ContinuousRail& rail, const XYZ& point, const crs::Set<int>& taken) {
  int nearest = -1;
  double least = HUGE_VAL;
  for (int i = 0; i < rail.getSupportIds().count(); ++i) {
    const FamilyInstance* support = rail.getSupportAtSubelementKey(i);
    if (!support || taken.contains(i) || vecDist(support->getInstanceOrigin(), point) >= least) continue;
    least = vecDist(support->getInstanceOrigin(), point);
    nearest = i;
  }
  return nearest;
}

void forgetSupportEdits(ContinuousRail& rail) {
  rail.clearRailSupportOverrides();
  if (rail.getCell<PartSettingsCell>()) rail.removeCell(PartSettingsCell::s_GetARunTimeClass());
  for (int i = 0; i < rail.getSupportIds().count(); ++i)
    if (FamilyInstance* support = rail.getSupportAtSubelementKey(i))
      for (const ElementId id : collectEnteredValues(*support).getIds()) support->removeParam(id);
}

}  // namespace

RailEditsInPlace::RailEditsInPlace(const BaseRailing& railing) {
  for (const ContinuousRail* rail : railing.getContinuousRails()) {
    readJoins(*rail);
    readSupports(*rail);
  }
}

void RailEditsInPlace::readJoins(const ContinuousRail& rail) {
  for (const ContinuousRailJoinInfo& info : ContinuousRailJoinInfoCell::getJoinInfosOf(rail))
    for (const NamedJoint& joint : findRailJoints(rail))
      if (info.joins(joint.before, joint.after)) m_joins.push_back({rail.getRailPos(), joint.point, info});
}

void RailEditsInPlace::readSupports(const ContinuousRail& rail) {
  const auto* type = as<HandRailType>(rail.getType());
  const std::optional<RailSupportPath> path = type ? RailSupportPath::of(rail) : std::nullopt;
  if (!path) return;
  const RailSupportTransforms layout = computeRailSupportTransforms(rail, *type, false);
  for (int position = 0; position < layout.count(); ++position) {
    if (!layout[position]) continue;
    Support edited{
        .rail = rail.getRailPos(), .laidOutAt = layout[position]->origin, .own = rail.getSupportSettings(position)};
    if (const std::optional<ContinuousRailSupportOverride> own = rail.getRailSupportOverride(position)) {
      const std::optional<PolycurveParam> at = path->findPositionAt(own->m_dOffset);
      edited.place = at ? path->computeRailSupportTrf(*at) : std::nullopt;
      edited.isDeleted = own->m_bDeleted;
    }
    if (edited.place || !edited.own.isEmpty()) m_supports.push_back(std::move(edited));
  }
  // Those with a place of their own choose first.
  std::ranges::stable_partition(m_supports, [](const Support& edited) { return edited.place.has_value(); });
}

Err RailEditsInPlace::giveTo(ADocument& document, const ElementIdSet& railingIds) const {
  if (m_joins.empty() && m_supports.empty()) return ErrCode::ok;
  const auto changeRails = [&](const auto& change) {
    for (ElementId id : railingIds)
      if (const auto* railing = document.get<BaseRailing>(id))
        for (ContinuousRail* rail : railing->getContinuousRails()) change(*rail);
    return document.regenerate("splitRailingElem");
  };
  // Supports stand along the rounded path.
  if (const Err err = changeRails(forgetSupportEdits)) return err;
  if (const Err err = changeRails([&](ContinuousRail& rail) { giveJoinsTo(rail); })) return err;
  return changeRails([&](ContinuousRail& rail) { giveSupportsTo(rail); });
}

void RailEditsInPlace::giveJoinsTo(ContinuousRail& rail) const {
  ContinuousRailJoinInfoCell* cell = ContinuousRailJoinInfoCell::getCellFW(&rail);
  if (!cell) return;
  cell->clearAll();
  for (const NamedJoint& joint : findRailJoints(rail))
    for (const auto& [index, corner, info] : m_joins)
      if (index == rail.getRailPos() && vecDist(corner, joint.point) < vertexTolerance)
        cell->updateJoinInfo(joint.before, joint.after, info.m_connectionType, info.m_filletRadius);
}

void RailEditsInPlace::giveSupportsTo(ContinuousRail& rail) const {
  const std::optional<RailSupportPath> path = RailSupportPath::of(rail);
  crs::Set<int> taken;
  for (const Support& edited : m_supports) {
    const Trf standsAt = edited.place.value_or(Trf{.origin = edited.laidOutAt});
    if (edited.rail != rail.getRailPos() || !path || !path->findShareOfSupport(standsAt)) continue;
    const int position = findNearestLaidOutSupport(rail, edited.laidOutAt, taken);
    if (position < 0) continue;
    taken.insert(position);
    FamilyInstance& support = *rail.getSupportAtSubelementKey(position);
    edited.own.giveTo(support);
    if (!edited.place) continue;
    placeRailSupport(support, *edited.place);
    rail.unlockSupportWhereItStands(position);
    if (edited.isDeleted) rail.removeSupportAtSubelementKey(position);
    rail.markAtomTouched(RailAtom::supportOverrides);
  }
}
