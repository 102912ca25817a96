/*
 * Saves what a user changed on a rail, its supports and its tags, and puts it back on a rail
 * later. The constructors read the live elements, cells hold the keepsakes by position, and the
 * giveTo methods write them back. Extension curves travel in the coordinates of the plane at their
 * end, with a fake tag in place of the curve id, so they can be set on a path that has other
 * geometry. On a closed path they wait in a cell of the rail until giveWaitingRailExtensions turns
 * them into curve elements.
 */
#include "railing/rail/RailKeepsakes.h"

#include "Sorvik/FamilyInstance.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/CurveElem.h"
#include "Velkin/IndependentTag.h"
#include "Velkin/Path3d.h"
#include "Velkin/SketchPlane.h"
#include "curves/CurveArrays.h"
#include "frame/AtomKinds.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/RailPathBuilding.h"
#include "railing/rail/RailPathCurveData.h"
#include "railing/type/HandRailType.h"

// The joins are stored under m_givenJoins. A stored value named m_joins goes to a handler that
// does nothing, so it must not be expected in the member m_joins.
RUNTIME_CLASS_IMPL(RailKeepsake, 3, makeADDEntry("m_typeId", &Self::m_typeId),
                   makeADDEntry("m_edited", &Self::m_edited),
                   makeADDEntry("m_profileSymbolId", &Self::m_profileSymbolId),
                   makeADDEntry("m_extensions", &Self::m_extensions), makeADDEntry("m_givenJoins", &Self::m_joins),
                   makeADDEntry("m_supports", &Self::m_supports), makeADDEntry("m_ownSupports", &Self::m_ownSupports),
                   makeADDEntry("m_pathIndexes", &Self::m_pathIndexes), makeADDEntry("m_values", &Self::m_values),
                   RetiredField{"m_joins", [](void*, const StoredValue&, LoadContext&) {}})
RUNTIME_CLASS_IMPL(RailKeepsakesCell, 1, makeADDEntry("m_keepsakes", &Self::m_keepsakes))
RUNTIME_CLASS_IMPL(RailTagsKeepsake, 1, makeADDEntry("m_tags", &Self::m_tags))
RUNTIME_CLASS_IMPL(RailTagsCell, 1, makeADDEntry("m_keepsakes", &Self::m_keepsakes))
RUNTIME_CLASS_IMPL(RailSupportKeepsake, 1, makeADDEntry("m_typeId", &Self::m_typeId),
                   makeADDEntry("m_values", &Self::m_values))
RUNTIME_CLASS_IMPL(RailSupportKeepsakesCell, 1, makeADDEntry("m_keepsakes", &Self::m_keepsakes))

namespace {

class WaitingRailExtensionsCell : public Cell {
  RUNTIME_CLASS(WaitingRailExtensionsCell, Cell)
 public:
  OwnerArr<GCurve> m_extensions;
};

int getFakeTag(const RailPathCurveData& data) {
  return RailPathCurveData::getFakeTagForType(data.getType(), data.getTag());
}

// An element without an identification cell gives -1 too.
int findFakeTag(const Path3d& path, int tag) {  // -1 for a curve that is gone
  const CurveElem* element = path.getCurveElem(path.curveTagToElemId(tag));
  const auto* data = element ? element->getCell<RailPathCurveData>() : nullptr;
  return data ? getFakeTag(*data) : -1;
}

// Every type except EndExtension gets the plane of end 0, so the constructor of RailKeepsake asks
// isExtension before it calls this.
const SketchPlane* getEndPlane(const ContinuousRail& rail, RailPathCurveData::IdentificationType extension) {
  return rail.getOther<SketchPlane>(
      rail.getExtensionSketchPlaneId(extension == RailPathCurveData::EndExtension ? 1 : 0));
}

// Removes all extensions of the path before it adds the given ones, so an empty array just clears
// them.
void replaceExtensions(const ContinuousRail& rail, Path3d& path, const OwnerArr<GCurve>& extensions) {
  ElementIdSet old;
  for (ElementId id : path.getCurveElemIdsInPathOrder())
    if (const auto* data = path.getCurveElem(id)->getCell<RailPathCurveData>(); data && data->isExtension())
      old.insert(id);
  path.getDocument()->deleteElementsAndChildren(old);
  for (const auto& extension : extensions) {
    const int fakeTag = static_cast<int>(extension->getId());
    const auto type = RailPathCurveData::getTypeByFakeTag(fakeTag);
    const SketchPlane* plane = getEndPlane(rail, type);
    Owner<GCurve> curve = extension->copy();
    // The copy goes from plane coordinates to those of the model, and the waiting curve stays as
    // it was. A missing plane or a failed transform skips this curve alone.
    if (!plane || curve->transform(plane->getTrf())) continue;
    CurveElem& element = Path3dRailPathProviderUtil::addRailCurveElem(path, *curve, invalidElementId);
    Path3dRailPathProviderUtil::addRailPathProvderNeededCells(&element, type,
                                                              RailPathCurveData::getTagByFakeTag(fakeTag), true);
  }
}

}  // namespace

RUNTIME_CLASS_IMPL(WaitingRailExtensionsCell, 1, makeADDEntry("m_extensions", &Self::m_extensions))

void keepRailExtensions(ContinuousRail& rail, OwnerArr<GCurve> extensions) {
  // The old cell goes first, so that a rail holds one set of waiting extensions and the newest
  // wins.
  forgetWaitingRailExtensions(rail);
  auto cell = makeOwner<WaitingRailExtensionsCell>();
  cell->m_extensions = std::move(extensions);
  rail.addCell(std::move(cell));
}

void giveWaitingRailExtensions(ContinuousRail& rail) {
  const auto* cell = rail.getCell<WaitingRailExtensionsCell>();
  if (!cell) return;
  // The rail must have its Path3d by now.
  replaceExtensions(rail, *rail.getPath3d(), cell->m_extensions);
  // The cell goes last because it owns the curves that were just read.
  forgetWaitingRailExtensions(rail);
}

void forgetWaitingRailExtensions(ContinuousRail& rail) {
  if (rail.getCell<WaitingRailExtensionsCell>()) rail.removeCell(WaitingRailExtensionsCell::s_GetARunTimeClass());
}

// The type is kept only for a support that the rail does not lock and whose type differs from the
// one in the rail type. Otherwise m_typeId stays invalid and giveTo leaves the type alone.
RailSupportKeepsake::RailSupportKeepsake(const ContinuousRail& rail, const FamilyInstance& support, int position)
    : m_values(collectEnteredValues(support)) {
  const auto* type = as<HandRailType>(rail.getType());
  if (type && !rail.getSupportLockedByRail(position) && support.getTypeId() != type->getSupportTypeId())
    m_typeId = support.getTypeId();
}

void RailSupportKeepsake::giveTo(FamilyInstance& support) const {
  // The type changes first, so that the values are entered on the support in its final type.
  if (m_typeId.isValid()) support.changeTypeId(m_typeId);
  enterValues(m_values, support);
}

void RailSupportKeepsakesCell::keep(ContinuousRail& rail, int position) {
  if (const FamilyInstance* support = rail.getSupportAtSubelementKey(position))
    keep(rail, position, RailSupportKeepsake(rail, *support, position));
}

crs::Map<int, RailSupportKeepsake> RailSupportKeepsakesCell::collect(const ContinuousRail& rail) {
  const auto* cell = rail.getCell<RailSupportKeepsakesCell>();
  // Starts with a copy of the stored keepsakes. A support that stands at a position replaces the
  // stored entry only if it has something to keep, so an entry at 2 survives an unchanged support
  // at 2.
  auto all = cell ? cell->m_keepsakes : crs::Map<int, RailSupportKeepsake>();
  for (int i = 0; i < rail.getSupportIds().count(); ++i)
    if (const FamilyInstance* support = rail.getSupportAtSubelementKey(i))
      if (RailSupportKeepsake keepsake(rail, *support, i); !keepsake.isEmpty()) all[i] = std::move(keepsake);
  return all;
}

RailKeepsake::RailKeepsake(const ContinuousRail& rail)
    : m_edited(!rail.getSystemGenerated()),
      m_ownSupports(RailSupportKeepsakesCell::collect(rail)),
      m_pathIndexes(rail.getRailPathIdxesMap()),
      m_values(collectEnteredValues(rail)) {
  // For a locked rail the id stays invalid. giveTo does not apply this id, nor m_pathIndexes.
  if (!rail.getRailing()->getLockedByRailing(rail.getRailPos())) m_typeId = rail.getTypeId();
  for (const auto& [position, own] : rail.getSupportOverrides())
    if (rail.isSupportEditedByUser(position)) m_supports[position] = own;

  const Path3d* path = rail.getPath3d();
  if (!path) return;
  m_joins = collectGivenJoins(rail);
  // Profile and extensions are read from an edited rail only, and giveTo uses them under the same
  // condition.
  if (!m_edited) return;
  m_profileSymbolId = rail.getProfileData().profileFamSymId;
  // These curves are owned here, so they can be transformed, renumbered and moved away without
  // touching the path.
  for (Owner<GCurve>& curve : rail.getPath()) {
    const int fakeTag = findFakeTag(*path, static_cast<int>(curve->getId()));
    const auto type = RailPathCurveData::getTypeByFakeTag(fakeTag);
    const SketchPlane* plane = RailPathCurveData::isExtension(type) ? getEndPlane(rail, type) : nullptr;
    // Brings the curve into the coordinates of its plane, the reverse of the step in
    // replaceExtensions. Curves that are no extensions have no plane here and are skipped.
    if (!plane || curve->transform(findTrf(plane->getTrf(), {}))) continue;
    curve->setId(static_cast<CurveId>(fakeTag));
    m_extensions.append(std::move(curve));
  }
  // Waiting extensions take the place of whatever was gathered from the path.
  if (const auto* waiting = rail.getCell<WaitingRailExtensionsCell>()) m_extensions = copyCurves(waiting->m_extensions);
}

// Profile and extensions need no test, as they are filled only when m_edited is set. Path indexes
// alone are nothing that the user gave.
bool RailKeepsake::isEmpty() const {
  return !m_typeId.isValid() && !m_edited && m_joins.empty() && m_supports.empty() && m_ownSupports.empty() &&
         m_values.isEmpty();
}

void RailKeepsake::giveTo(ContinuousRail& rail) const {
  enterValues(m_values, rail);
  for (const auto& [position, own] : m_ownSupports) RailSupportKeepsakesCell::keep(rail, position, own);
  Path3d* path = rail.getPath3d();
  if (!path) return;
  if (m_edited) {
    rail.setSystemGenerated(false);
    rail.getProfileDataFW().profileFamSymId = m_profileSymbolId;
    // The extensions always go into the cell first. An open path takes them at once, while on a
    // closed one they stay there.
    keepRailExtensions(rail, copyCurves(m_extensions));
    const OwnerArr<GCurve> curves = rail.getPath();
    if (!isClosedRailPath(*rail.getRailing(), *curves.front(), *curves.back())) giveWaitingRailExtensions(rail);
  }
  placeGivenJoins(rail, m_joins);
  if (m_supports.empty()) return;
  // This replaces the whole map, so a keepsake without overrides has to return before it.
  rail.getSupportOverridesFW() = m_supports;
  rail.markAtomTouched(RailAtom::supportOverrides);
}

// Needs the lost element while its tags still point to it. The ids are noted because the host may
// have tags of its own.
RailTagsKeepsake::RailTagsKeepsake(Element& lost, Element& host) {
  takeFrom(lost);
  for (IndependentTag* tag : findTags(lost)) {
    m_tags.append(tag->getId());
    moveTag(*tag, host, false);
  }
}

void RailTagsKeepsake::giveTo(Element& element, const Element& host) const {
  NamedByKeepsake::giveTo(element);
  moveTags(host, element, true);
}

// In a copy of the host they may be those of the original.
Arr<IndependentTag*> RailTagsKeepsake::findWaitingTags(const Element& host) const {
  Arr<IndependentTag*> tags;
  // Tags that were deleted or now tag something else are passed over, so the result can be shorter
  // than m_tags.
  for (const ElementId id : m_tags)
    if (auto* tag = host.getOther<IndependentTag>(id); tag && tag->getTaggedElementId() == host.getId())
      tags.append(tag);
  return tags;
}

void RailTagsKeepsake::moveTags(const Element& from, Element& to, bool areSeen) const {
  for (IndependentTag* tag : findWaitingTags(from)) moveTag(*tag, to, areSeen);
}

void RailTagsCell::keepTags(BaseRailing& railing, ContinuousRail& rail) {
  keep(railing, rail.getRailPos(), RailTagsKeepsake(rail, railing));
}

// The key is the position, so a new rail at the same place gets the tags of the old one. The
// railing is the host in both directions.
void RailTagsCell::giveTags(BaseRailing& railing, ContinuousRail& rail) {
  if (const auto keepsake = take(railing, rail.getRailPos())) keepsake->giveTo(rail, railing);
}
