#include "Velkin/PlaneRef.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/DocAccess.h"
#include "Velkin/DatumPlane.h"

RUNTIME_CLASS_IMPL(PlaneRef, 1, makeADDEntry("m_elementId", &Self::m_elementId),
                   makeADDEntry("m_plane", &Self::m_plane), makeADDEntry("m_geomRefs", &Self::m_geomRefs))

Plane PlaneRef::getPlane(const ControlledDocAccess& access) const {
  const auto* datum = as<DatumPlane>(access.getElement(m_elementId));
  return datum ? datum->getPlane() : m_plane;
}

PlaneRef newOnDatumPlaneRef(const DatumPlane& datum) { return {datum.getId(), datum.getPlane()}; }

PlaneRef newGeomOnPlaneRef(const GeomRef& face) {
  PlaneRef reference(face.getElementId(), {});
  reference.m_geomRefs = {face};
  return reference;
}
