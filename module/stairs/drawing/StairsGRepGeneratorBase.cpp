/*
 * Decides by the kind of view how a stairs or a component is drawn. Floor and ceiling plans go to
 * the plan functions of the derived class, other views to its model function together with the
 * cutter of the view. A null result means that there are no graphics made for that view. Model
 * functions can use cutGeometryForView to cut a geometry, style it and wrap it in a group.
 */
#include "stairs/drawing/StairsGRepGeneratorBase.h"

#include "Lumora/GRep.h"
#include "Orbisk/ViewCutters.h"
#include "Velkin/DBViewSection.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/element/StairsEditModeMgr.h"

namespace DebugModes {
DebugMode Stairs_SuppressDocumentation("Stairs_SuppressDocumentation", 3,
                                       "Suppress all documentation related code, which is called from generateGRep.");
DebugMode Stairs_StairsUseModelIn3D("Stairs_StairsUseModelIn3D", 1, "Use model geometry in 3D view.");
}  // namespace DebugModes

bool StairsGRepGeneratorBase::isPlanView() const { return m_view.getKind() == DBViewKind::FloorPlan; }
bool StairsGRepGeneratorBase::isStairsBeingEdited() const {
  return isStairsInEditing(m_view.getDocAccess().getDocument(), m_stairsId);
}
Owner<GRep> StairsGRepGeneratorBase::generateViewKind2GRep() const { return generatePlanGRep(); }

ElementId StairsGRepGeneratorBase::getCategoryGraphicsStyle(ElementId category) const {
  return getStyleOfCategory(m_view, category);
}

Owner<GRep> StairsGRepGeneratorBase::generateGRep() const {
  constexpr int detailSection = 1;
  switch (m_view.getKind()) {
    case DBViewKind::FloorPlan:
      return generatePlanGRep();
    case DBViewKind::CeilingPlan:
      return generateViewKind2GRep();
    case DBViewKind::Section:
      // A section view of another class, or one of the detail type, gets no graphics and does not
      // reach the cutter.
      if (const auto* section = as<DBViewSection>(&m_view); !section || section->getSectionViewType_() == detailSection)
        return nullptr;
      break;
    case DBViewKind::ThreeD:
      if (DebugModes::Stairs_StairsUseModelIn3D.isOn()) return nullptr;
      break;
  }
  // Without a cutter there is nothing to generate, and during editing the view is not even asked
  // for one.
  const Owner<GenericCutterBase> cutter = isStairsBeingEdited() ? nullptr : m_view.getCutter();
  return cutter ? generateModelGRep(*cutter) : nullptr;
}

Owner<GGroup> StairsGRepGeneratorBase::cutGeometryForView(ElementId tagFrom, const Geometry* geometry,
                                                          const GenericCutterBase& cutter, ElementId category,
                                                          Geometry** cut) const {
  // `cut` is not written in this case, so a caller must set it beforehand.
  if (!geometry) return nullptr;
  Owner<Geometry> left = StairsGRepUtils::cutGeometryWithCutter(
      cutter, *geometry, m_view, category,
      {.splitComponents = true, .splitDisjoint = true, .addRegions = m_view.getKind() == DBViewKind::Section});
  left->setGStyleId(getCategoryGraphicsStyle(category));
  // The pointer is taken before ownership passes to the group, and it stays valid as long as the
  // group keeps the geometry.
  if (cut) *cut = left.get();
  Owner<GGroup> group = StairsGRepUtils::makeGroup(tagFrom.isValid() ? GNode::uniqueTagFromElementId(tagFrom) : -1);
  group->attachSubNode(std::move(left));
  return group;
}
