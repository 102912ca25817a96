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

// Of those that the user left alone; -1 for none.
int findNearestLaidOutSupport(const ContinuousRail& rail, const XYZ& point) {
  int nearest = -1;
  double least = HUGE_VAL;
  for (int i = 0; i < rail.getSupportIds().count(); ++i) {
    const FamilyInstance* support = rail.getSupportAtSubelementKey(i);
    if (!support || rail.isSupportEditedByUser(i) || vecDist(support->getInstanceOrigin(), point) >= least) continue;
    least = vecDist(support->getInstanceOrigin(), point);
    nearest = i;
  }
  return nearest;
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
  if (!type || rail.getSupportOverrides().empty()) return;
  const std::optional<RailSupportPath> path = RailSupportPath::of(rail);
  const RailSupportTransforms layout = computeRailSupportTransforms(rail, *type, false);
  for (const auto& [position, own] : rail.getSupportOverrides()) {
    if (!path || !rail.isSupportEditedByUser(position) || !layout.isValidIndex(position) || !layout[position]) continue;
    const std::optional<PolycurveParam> at = path->findPositionAt(own.m_dOffset);
    if (const std::optional<Trf> place = at ? path->computeRailSupportTrf(*at) : std::nullopt)
      m_supports.push_back({rail.getRailPos(), layout[position]->origin, *place, own.m_bDeleted});
  }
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
  if (const Err err = changeRails([](ContinuousRail& rail) { rail.clearRailSupportOverrides(); })) return err;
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
  for (const Support& edited : m_supports) {
    const int position = edited.rail == rail.getRailPos() ? findNearestLaidOutSupport(rail, edited.laidOutAt) : -1;
    if (position < 0) continue;
    FamilyInstance& support = *rail.getSupportAtSubelementKey(position);
    placeRailSupport(support, edited.place);
    const bool isOnRail = rail.unlockSupportWhereItStands(position);  // else the layout fetches it back
    if (edited.isDeleted && isOnRail) rail.removeSupportAtSubelementKey(position);
    rail.markAtomTouched(RailAtom::supportOverrides);
  }
}
