// What a landing shows while its stairs is edited. At other times it is drawn as part of the stairs.
#include "Lumora/GRep.h"
#include "Orbisk/Geometry.h"
#include "Tarvek/Engine.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/StyleSettings.h"
#include "Velkin/DBView.h"
#include "curves/CurveLoopUtils.h"
#include "frame/TypeKind.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLanding.h"

static ElementId getStyle(const StairsLanding& landing, ElementId category) {
  return landing.getDocument()->getStyleSettings().getCategoryTable().getGStyleId(category, GStyleKind::Projection);
}

static void attachPath(GRep& graphics, const StairsLanding& landing, const CurveLoop& path) {
  constexpr ElementId pathCategory(-2000945);
  StairsUtils::generateRunLandingModelPath(graphics, path, !landing.getJoinedStairsComponent(1),
                                           getStyle(landing, pathCategory));
}

Owner<GRep> StairsLanding::generateGRep(const DBView& view, bool* shown) const {
  if (isEditingLandingSketch()) {
    if (shown) *shown = false;
    return nullptr;
  }
  if (isStairsInEditing(getDocument(), getStairsId())) switch (view.getKind()) {
      case DBViewKind::FloorPlan:
      case DBViewKind::CeilingPlan:
        return generatePlanViewGRepInStairsEditMode();
      case DBViewKind::ThreeD:
        return generate3DViewGRepInStairsEditMode();
      case DBViewKind::Section:
        break;
    }
  return StairsRunAndLanding::generateGRep(view, shown);
}

Owner<GRep> StairsLanding::generate3DViewGRepInStairsEditMode() const {
  if (!getGRep()) return nullptr;
  auto graphics = cloneAs<GRep>(*getGRep());
  if (const CurveLoop* path = getLandingPath()) attachPath(*graphics, *this, *path);
  return graphics;
}

Owner<GRep> StairsLanding::generatePlanViewGRepInStairsEditMode() const {
  constexpr int plainGraphics = 3;
  const double aboveSurface = m_baseElevation + almostZero;  // so that the lines are not covered
  auto graphics = makeOwner<GRep>();
  graphics->setObjectType(plainGraphics);
  graphics->setGStyleId(getStyle(*this, TypeKinds::landing.category));
  const auto attach = [&](const CurveLoop& loop, VisibleType type) {
    for (const auto& curve : loop.getCurveArray()) {
      Owner<GCurve> copy = curve->copy();
      copy->setVisibleType(type);
      graphics->attachSubNode(std::move(copy));
    }
  };
  if (m_oBoundary) attach(*StairsGRepUtils::copyCurveLoopAtElevation(*m_oBoundary, aboveSurface), VisibleType::Shown);
  // Supports are picked along these curves.
  for (const auto& path : getAllSupportPathCurveLoops())
    if (path) attach(*path, VisibleType::ReferenceOnly);
  if (const Face* top = getTopFace()) {
    auto surface = makeOwner<Geometry>();
    Owner<Face> face = top->copy();
    face->setVisibleType(VisibleType::Shown);
    face->setEdgesVisibleType(VisibleType::ReferenceOnly);
    surface->acquireFace(std::move(face));
    graphics->attachSubNode(std::move(surface));
  }
  if (const CurveLoop* path = getLandingPath())
    attachPath(*graphics, *this, *StairsGRepUtils::copyCurveLoopAtElevation(*path, aboveSurface));
  return graphics;
}
