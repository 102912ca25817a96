#include "Velkin/PlaneRef.h"

#include "Lumora/Pick.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/DocAccess.h"
#include "Velkin/DatumPlane.h"

RUNTIME_CLASS_IMPL(PlaneRef, 1, makeADDEntry("m_elementId", &Self::m_elementId),
                   makeADDEntry("m_plane", &Self::m_plane))

Plane PlaneRef::getPlane(const ControlledDocAccess& access) const {
  const auto* datum = as<DatumPlane>(access.getElement(m_elementId));
  return datum ? datum->getPlane() : m_plane;
}

PlaneRef newOnDatumPlaneRef(const DatumPlane& datum) { return {datum.getId(), datum.getPlane()}; }

PlaneRef newGeomOnPlaneRef(const GeomRef& face) { return {face.getElementId(), {}}; }
