#include "Velkin/DBViewPlan.h"

#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Cutter.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/CommandHelpers.h"
#include "Velkin/Level.h"

RUNTIME_CLASS_IMPL(PlanViewRange, 1, makeADDEntry("topClip", &Self::topClip), makeADDEntry("cutPlane", &Self::cutPlane),
                   makeADDEntry("bottom", &Self::bottom), makeADDEntry("depth", &Self::depth))
RUNTIME_CLASS_IMPL(DBViewPlan, 1, makeADDEntry("m_range", &Self::m_range))

namespace {
std::optional<Outline> boxOf(const Element& element) {
  return element.getGRep() ? GOutliner::computeOutline(*element.getGRep()) : std::nullopt;
}
}  // namespace

DBViewPlan::DBViewPlan(const ControlledDocAccess& access, ElementId levelId, DBViewKind kind) : DBView(access, kind) {
  setAssocLevelId_Internal(levelId);
}

DBViewPlan* DBViewPlan::createDeprecated(ADocument* document, ElementId typeId, ElementId levelId) {
  if (!Level::isValidLevelId(document, levelId)) return nullptr;
  auto plan = makeOwner<DBViewPlan>(document, levelId);
  if (typeId.isValid() && plan->changeTypeId(typeId)) return nullptr;
  return document->get<DBViewPlan>(document->addElement(std::move(plan)));
}

double DBViewPlan::getLevelElevation_() const {
  const auto* level = getOther<Level>(getAssocLevelId());
  return level ? level->getElevation() : 0;
}

Plane DBViewPlan::getCutPlane() const { return Plane({0, 0, getCutPlaneElev_()}, zAxis); }

Owner<GenericCutterBase> DBViewPlan::getCutter() const {
  const bool looksUp = getKind() == DBViewKind::CeilingPlan;
  return makeOwner<GenericPlaneCutter>(Plane(getCutPlane().getOrigin(), looksUp ? -zAxis : zAxis));
}

ViewCondition DBViewPlan::getViewCondition(const Element& element) const {
  const std::optional<Outline> box = boxOf(element);
  if (!box) return ViewCondition::NotShown;
  const double low = box->getMin().z - getLevelElevation_(), high = box->getMax().z - getLevelElevation_();
  if (low < m_range.cutPlane - almostZero && high > m_range.cutPlane + almostZero) return ViewCondition::Cut;
  const bool isAbove = high > m_range.cutPlane + almostZero;
  if (getKind() == DBViewKind::CeilingPlan)
    return isAbove && low < m_range.topClip + almostZero ? ViewCondition::Above : ViewCondition::NotShown;
  if (isAbove || high < m_range.depth - almostZero) return ViewCondition::NotShown;
  return high > m_range.bottom - almostZero ? ViewCondition::BelowCutPlane : ViewCondition::BelowPrimaryRange;
}

// What has no extent in the model decides for itself.
bool DBViewPlan::isInRange(const Element& element) const {
  if (getViewCondition(element) != ViewCondition::NotShown || !boxOf(element)) return true;
  const Owner<ViewUpdateHelper> helper = ViewUpdateHelper::createHelper(&element);
  return helper && helper->alwaysUseViewSpecificPlanGRep();
}

void DBViewPlan::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                    ElementIdSet* weak) const {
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
  auto* level = document->get<Level>(view.getAssocLevelId());
  return level ? level->getOrCreateSketchPlaneId() : invalidElementId;
}
