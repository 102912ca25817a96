// What a landing shows while its stairs is edited. At other times it is drawn as part of the stairs.
#include "Lumora/GRep.h"
#include "Orbisk/Geometry.h"
#include "Tarvek/Checks.h"
#include "Velkin/DBView.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/drawing/StairsGRepGeneratorBase.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/drawing/geometry/LandingGeomInfo.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/landing/StairsLanding.h"

using namespace StairsGRepUtils;

Owner<GRep> StairsLanding::generateGRep(const DBView& view, bool* shown) const {
  if (!shown) return warnAnd("invalid parameter", nullptr);
  // This is answered before the kinds of view are told apart, so a hidden stairs or an open
  // landing sketch wins over editing.
  if (!view.isElementVisible(getStairsId()) || isEditingLandingSketch()) {
    *shown = false;
    return nullptr;
  }
  if (DebugModes::Stairs_SuppressDocumentation.isOn()) return nullptr;
  // A view that is neither like a plan nor 3D falls through even while the stairs is edited, and
  // gets what the component generator makes.
  if (isStairsInEditing(getDocument(), getStairsId())) {
    if (isPlanLike(view)) return generatePlanViewGRepInStairsEditMode(&view, shown);
    if (view.getKind() == DBViewKind::ThreeD) return generate3DViewGRepInStairsEditMode(&view, shown);
  }
  return generateComponentGRep(LandingGeomInfo(*this), view, *shown);
}

Owner<GRep> StairsLanding::generate3DViewGRepInStairsEditMode(const DBView* pDBView, bool* pIsVisible) const {
  checks(FUNCTION_ID).notNull(pDBView, "pDBView").notNull(pIsVisible, "pIsVisible");
  if (pDBView->getKind() != DBViewKind::ThreeD || !getGRep()) return nullptr;
  // A clone, because the walking path is added to it and the stored graphics must stay without it.
  auto graphics = cloneAs<GRep>(*getGRep());
  addWalkingPath(*this, getLandingPath(), *graphics);
  return graphics;
}

Owner<GRep> StairsLanding::generatePlanViewGRepInStairsEditMode(const DBView* pDBView, bool* pIsVisible) const {
  checks(FUNCTION_ID).notNull(pDBView, "pDBView").notNull(pIsVisible, "pIsVisible");
  if (!isPlanLike(*pDBView)) return nullptr;
  Owner<GRep> graphics = makeElementGraphics(getStyleOfCategory(*this, getCategoryId()));
  // Boundary and walking path are drawn from copies made by copyAboveComponent, so the landing's
  // own curves stay where they are. The 3D view takes the path as it is.
  addCurveLoopToGRep(copyAboveComponent(m_oBoundary.get(), *this).get(), *graphics, VisibleType::Shown);
  // Supports are picked along these curves.
  addCurveLoopsToGRep(getAllSupportPathCurveLoops(), *graphics, VisibleType::ReferenceOnly, invalidElementId);
  // The surface is attached only when the top face could be copied, so no empty geometry node is
  // left behind.
  if (auto surface = makeOwner<Geometry>(); copyFaceToGeometry(getTopFace(), *surface))
    graphics->attachSubNode(std::move(surface));
  addWalkingPath(*this, copyAboveComponent(getLandingPath(), *this).get(), *graphics);
  return graphics;
}
