#pragma once
#include "Lumora/Pick.h"
#include "Orbisk/Plane.h"
#include "Tarvek/ElementId.h"

class DatumPlane;
class ControlledDocAccess;

// Where a sketch plane lies: on a level or a reference plane, which it follows, or on a fixed plane.
class PlaneRef {
  RUNTIME_RECORD(PlaneRef, NoBase)
 public:
  PlaneRef() = default;
  ElementId getRefElemId_() const { return m_elementId; }  // invalid: fixed
  // The plane of the element as it is now; without the element the plane that was given last.
  Plane getPlane(const ControlledDocAccess& access) const;
  const Arr<GeomRef>& getGeomRefs() const { return m_geomRefs; }  // the face, where it lies on one
  void setPlane(const Plane& plane) { m_plane = plane; }

 protected:
  PlaneRef(ElementId elementId, const Plane& plane) : m_elementId(elementId), m_plane(plane) {}

 private:
  friend PlaneRef newOnDatumPlaneRef(const DatumPlane& datum);
  friend PlaneRef newGeomOnPlaneRef(const GeomRef& face);
  ElementId m_elementId;
  Plane m_plane;
  Arr<GeomRef> m_geomRefs;
};

PlaneRef newOnDatumPlaneRef(const DatumPlane& datum);
// The face of a reference plane.
PlaneRef newGeomOnPlaneRef(const GeomRef& face);

// A fixed plane; has no data of its own.
struct DummyPlaneRef : PlaneRef {
  explicit DummyPlaneRef(const Plane& plane) : PlaneRef(invalidElementId, plane) {}
};
