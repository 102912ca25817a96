#include "stairs/drawing/geometry/StairsCompGeomInfo.h"

#include "Orbisk/Geometry.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/drawing/geometry/SupportGeomInfo.h"

ElementId StairsCompGeomInfo::getElementId() const { return m_element.getId(); }
ControlledDocAccess StairsCompGeomInfo::getDocAccess() const { return m_element.getDocAccess(); }
const GRep* StairsCompGeomInfo::getGRep() const { return m_element.getGRep(); }
Owner<Geometry> StairsCompGeomInfo::getTriserGeometry() const { return nullptr; }
Owner<Geometry> StairsCompGeomInfo::copyGeometry() const { return getSupportGeometry(); }

Owner<Geometry> StairsCompGeomInfo::getSupportGeometry() const {
  const Geometry* geometry = m_element.getGeometry();
  return geometry ? geometry->copy() : nullptr;
}

RunAndLandingGeomInfo::RunAndLandingGeomInfo(const StairsRunAndLanding& component)
    : StairsCompGeomInfo(component), m_component(component) {}

ElementId RunAndLandingGeomInfo::getStairsId() const { return m_component.getStairsId(); }
ElementId RunAndLandingGeomInfo::getTriserSymbolId() const { return m_component.getTriserSymId(); }
Owner<Geometry> RunAndLandingGeomInfo::getTriserGeometry() const { return m_component.getTriserGeom(); }
bool RunAndLandingGeomInfo::hasTread() const { return m_component.hasTread(); }
bool RunAndLandingGeomInfo::hasMonolithicSupport() const { return m_component.hasMonolithicSupport(); }
ElementId RunAndLandingGeomInfo::getTreadMaterialId() const { return m_component.getTreadMaterialId(); }
ElementId RunAndLandingGeomInfo::getFillerMaterialId() const { return m_component.getFillerMaterialId(); }

Owner<Geometry> RunAndLandingGeomInfo::copyGeometry() const {
  auto both = makeOwner<Geometry>();
  if (Owner<Geometry> treads = getTriserGeometry()) both->transferContent(*treads);
  if (Owner<Geometry> body = getSupportGeometry()) both->transferContent(*body);
  return both;
}

Arr<ElementId> RunAndLandingGeomInfo::getLogicJoinedElemIds() const {
  Arr<ElementId> peers;
  for (const StairsLogicJoin& join : m_component.getLogicJoinInfo().getAllJoins())
    peers.append(join.getPeerElementId());
  return peers;
}

OwnerArr<SupportGeomInfo> RunAndLandingGeomInfo::viewClosedSupports(const CurveLoop* path) const {
  OwnerArr<SupportGeomInfo> views;
  if (!path) return views;
  for (const Owner<GCurve>& curve : path->getCurveArray()) {
    const StairsSupport* support = curve ? m_component.getSupportFromTag(static_cast<int>(curve->getId())) : nullptr;
    if (!support) continue;
    if (Owner<SupportGeomInfo> view = SupportGeomInfo::create(*support); view->isClosed())
      views.append(std::move(view));
  }
  return views;
}
