/*
 * Sorts elements by height for a plan: the bounding box of an element is compared with a view
 * range after both are taken relative to the level. One comparison serves the plan's own range and
 * the ranges of its regions, so the reported condition and the visibility test follow the same
 * rules. The level's elevation is looked up when it is needed and not stored, so the cut moves
 * with the level.
 */
#include "Velkin/DBViewPlan.h"

#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/ViewCutters.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/CommandHelpers.h"
#include "Velkin/Level.h"

RUNTIME_CLASS_IMPL(PlanViewRange, 1, makeADDEntry("topClip", &Self::topClip), makeADDEntry("cutPlane", &Self::cutPlane),
                   makeADDEntry("bottom", &Self::bottom), makeADDEntry("depth", &Self::depth))
RUNTIME_CLASS_IMPL(PlanRegion, 1, makeADDEntry("m_area", &Self::m_area), makeADDEntry("m_range", &Self::m_range))
RUNTIME_CLASS_IMPL(DBViewPlan, 1, makeADDEntry("m_range", &Self::m_range))

namespace {
// Empty for an element without a base representation, so callers must decide what a missing box
// means: getViewCondition says not shown, isInRange says in range.
std::optional<Outline> boxOf(const Element& element) {
  return element.getGRep() ? GOutliner::computeOutline(*element.getGRep()) : std::nullopt;
}
}  // namespace

PlanRegion::PlanRegion(const Element& plan, const Outline& area, const PlanViewRange& range)
    : Element(plan.getDocAccess()), m_area(area), m_range(range) {
  // getRangesOfRegionsOver finds the regions of a plan by this id.
  setOwnerDBView(plan.getId());
}

bool PlanRegion::overlaps(const Outline& box) const {
  const XYZ &low = m_area.getMin(), &high = m_area.getMax();
  // The strict signs leave out mere contact: an area from x = 0 to 10 does not overlap a box from
  // 10 to 12, since 10 < 10 is false.
  return box.getMin().x < high.x && low.x < box.getMax().x && box.getMin().y < high.y && low.y < box.getMax().y;
}

DBViewPlan::DBViewPlan(const ControlledDocAccess& access, ElementId levelId, DBViewKind kind) : DBView(access, kind) {
  setAssocLevelId_Internal(levelId);
}

DBViewPlan* DBViewPlan::createDeprecated(ADocument* document, ElementId typeId, ElementId levelId) {
  if (!Level::isValidLevelId(document, levelId)) return nullptr;
  auto plan = makeOwner<DBViewPlan>(document, levelId);
  // A refused type ends the creation while the plan is still owned here, so nothing has been added
  // to the document.
  if (typeId.isValid() && plan->changeTypeId(typeId)) return nullptr;
  return document->get<DBViewPlan>(document->addElement(std::move(plan)));
}

XYZ DBViewPlan::getOrigin() const {
  const auto* level = getOther<Level>(getAssocLevelId());
  // Without a level the heights of the range count from elevation 0.
  return {0, 0, level ? level->getElevation() : 0};
}

Plane DBViewPlan::getCutPlane() const { return Plane({0, 0, getCutPlaneElev_()}, zAxis); }

Owner<GenericCutterBase> DBViewPlan::getCutter() const {
  const bool looksUp = getKind() == DBViewKind::CeilingPlan;
  // A ceiling plan cuts at the same height with the normal turned down, whereas getCutPlane points
  // up for both kinds.
  return makeOwner<GenericPlaneCutter>(Plane(getCutPlane().getOrigin(), looksUp ? -zAxis : zAxis));
}

PlanRegion* DBViewPlan::addPlanRegion(const Outline& area, const PlanViewRange& range) {
  ADocument* document = getDocument();
  return document ? getOther<PlanRegion>(document->addElement(makeOwner<PlanRegion>(*this, area, range))) : nullptr;
}

// Gives one range per overlapping region, so equal ranges can occur twice. Without a document the
// list is empty.
Arr<PlanViewRange> DBViewPlan::getRangesOfRegionsOver(const Outline& box) const {
  Arr<PlanViewRange> ranges;
  if (const ADocument* document = getDocument())
    for (const PlanRegion* region : document->all<PlanRegion>())
      if (region->getOwnerDBViewId() == getId() && region->overlaps(box)) ranges.append(region->getViewRange());
  return ranges;
}

// Entries are appended to the caller's list, which is not cleared first, and an element without a
// box adds none. For a level at 10 and the default range, an entry has its cut at 14 and its top
// clip at 17.5. The result itself comes from the plan's own range alone.
ViewCondition DBViewPlan::getViewCondition(const Element& element, Arr<PlanCut>* regions) const {
  const std::optional<Outline> box = boxOf(element);
  if (!box) return ViewCondition::NotShown;
  if (regions)
    for (const PlanViewRange& range : getRangesOfRegionsOver(*box))
      regions->append(
          {getConditionIn(range, *box), getLevelElevation_() + range.cutPlane, getLevelElevation_() + range.topClip});
  return getConditionIn(m_range, *box);
}

// With the default range and a level at 10, a box from 10 to 18 becomes 0 to 8 and is cut at 4. A
// box from 10 to 13 lies below the cut plane, and one from 7 to 9 becomes -3 to -1, below the
// primary range but above the depth.
ViewCondition DBViewPlan::getConditionIn(const PlanViewRange& range, const Outline& box) const {
  const double low = box.getMin().z - getLevelElevation_(), high = box.getMax().z - getLevelElevation_();
  // The box must pass the plane on both sides by more than the tolerance; one whose top just
  // reaches 4 counts as below.
  if (low < range.cutPlane - almostZero && high > range.cutPlane + almostZero) return ViewCondition::Cut;
  // Crossing boxes have returned already, so a top above the plane means that the whole box is
  // above it.
  const bool isAbove = high > range.cutPlane + almostZero;
  if (getKind() == DBViewKind::CeilingPlan)
    return isAbove && low < range.topClip + almostZero ? ViewCondition::Above : ViewCondition::NotShown;
  if (isAbove || high < range.depth - almostZero) return ViewCondition::NotShown;
  // The tolerance keeps a slab whose top lies exactly at the bottom of the range in the primary
  // range.
  return high > range.bottom - almostZero ? ViewCondition::BelowCutPlane : ViewCondition::BelowPrimaryRange;
}

// What has no extent in the model decides for itself.
bool DBViewPlan::isInRange(const Element& element) const {
  const std::optional<Outline> box = boxOf(element);
  if (!box || getConditionIn(m_range, *box) != ViewCondition::NotShown) return true;
  // A region can only add elements here: what the plan's own range shows has already returned
  // true.
  for (const PlanViewRange& range : getRangesOfRegionsOver(*box))
    if (getConditionIn(range, *box) != ViewCondition::NotShown) return true;
  const Owner<ViewUpdateHelper> helper = ViewUpdateHelper::createHelper(&element);
  return helper && helper->alwaysUseViewSpecificPlanGRep();
}

void DBViewPlan::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                    ElementIdSet* weak) const {
  // As a strong parent, the level takes the plan along when it is deleted.
  if (strong) strong->insert(getAssocLevelId());
  DBView::addDeletionParents(args, strong, sets, weak);
}

ElementIdSet getViewsForLevel(const ADocument& document, ElementId levelId) {
  ElementIdSet ids;
  for (const DBViewPlan* plan : document.all<DBViewPlan>())
    if (plan->getAssocLevelId() == levelId) ids.insert(plan->getId());
  return ids;
}

ElementId getCurSketchPlaneIdInEnv(ADocument* document, const DBView& view) {
  // The lookup by type also covers an invalid id, which then leads to the invalid result.
  auto* level = document->get<Level>(view.getAssocLevelId());
  return level ? level->getOrCreateSketchPlaneId() : invalidElementId;
}
