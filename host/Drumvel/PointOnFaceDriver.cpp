/*
 * Keeps a frame relative to the placement of a host, with a reference to one face of it, and works
 * out the model frame on demand. Setting multiplies by the inverse of the placement; getData
 * multiplies by the placement of that moment and then corrects the height.
 */
#include "Drumvel/PointOnFaceDriver.h"

#include "Drumvel/HostObj.h"
#include "Orbisk/Face.h"
#include "Orbisk/Plane.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"

RUNTIME_CLASS_IMPL(PointOnFaceDriver, 1, makeADDEntry("m_face", &Self::m_face), makeADDEntry("m_local", &Self::m_local))

namespace {
// Null when the element is no host or the id names no face. The callers depend on this test, as
// they then use the host without one of their own.
const Face* findFaceOfHost(const ADocument* document, const GeomRef& face) {
  const auto* host = document->get<HostObj>(face.getElementId());
  return host ? as<Face>(host->getGeometryFromId(face.getReferenceId())) : nullptr;
}
}  // namespace

Err PointOnFaceDriver::setData(const ADocument* document, const Pick& pick, const XYZ& point) {
  const ElemPick* entry = pick.last();
  if (!entry || entry->getTags().empty()) return ErrCode::badArgument;
  const GeomRef face(entry->getElementId(), entry->getTags().back());
  if (!findFaceOfHost(document, face)) return ErrCode::badArgument;
  // Stored before the call below, which reads the face from the member.
  m_face = face;
  Trf frame;
  frame.origin = point;
  return setData(document, frame);
}

Err PointOnFaceDriver::setData(const ADocument* document, const Trf& frame) {
  if (!findFaceOfHost(document, m_face)) return ErrCode::failed;
  // With a host shifted by 10 in x, a frame at x = 12 is kept as 2; once the host stands at 15,
  // getData gives 17.
  Trf back = document->get<HostObj>(m_face.getElementId())->getPlacement();
  if (!back.invert()) return ErrCode::failed;
  m_local = Trf::concatTrf(back, frame);
  return ErrCode::ok;
}

bool PointOnFaceDriver::getData(const ADocument* document, Trf& frame) const {
  const Face* face = findFaceOfHost(document, m_face);
  if (!face) return false;
  frame = Trf::concatTrf(document->get<HostObj>(m_face.getElementId())->getPlacement(), m_local);
  // Straight up or down, so that a host that only grows shifts nothing in the plan.
  if (const auto* plane = as<Plane>(face->getSurface()))
    frame.origin = plane->intersectWithLine(GLine::unbounded(frame.origin, zAxis))
                       .value_or(plane->projectPntToPlane(frame.origin));
  return true;
}

void PointOnFaceDriver::addParentAtoms(Arr<Atom>& atoms) const {
  if (m_face.getElementId().isValid()) atoms.append(Atom(AtomKind::element, m_face.getElementId()));
}
