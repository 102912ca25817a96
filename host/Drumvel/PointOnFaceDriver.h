#pragma once
#include "Lumora/Pick.h"
#include "Tarvek/Err.h"
#include "Tarvek/Trf.h"
#include "TolvaneDB/Atom.h"

class ADocument;

// A frame that is fixed to a face of a floor, wall, roof or sweep: it goes through all moves of the host, and its
// origin stays on the plane of the face. A stored value of the element that stands there, which announces its changes.
class PointOnFaceDriver : public AObject {
  RUNTIME_CLASS(PointOnFaceDriver, AObject)
 public:
  // The frame gets the axes of the model. Fails when the pick names no face of a host.
  Err setData(const ADocument* document, const Pick& face, const XYZ& point);
  // Another frame on the same face.
  Err setData(const ADocument* document, const Trf& frame);
  // False when the face is gone.
  bool getData(const ADocument* document, Trf& frame) const;
  void addParentAtoms(Arr<Atom>& atoms) const;
  const GeomRef& getFace() const { return m_face; }

 private:
  GeomRef m_face;
  Trf m_local;  // in the placement of the host
};
