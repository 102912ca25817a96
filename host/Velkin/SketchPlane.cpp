/*
 * Keeps a sketch plane where its reference puts it, which either follows another element or holds
 * a fixed plane. Both setters pre-touch the element, write the reference, then touch the
 * sketchPlane atom. The regeneration step and the deletion parent tie a following plane to its
 * element.
 */
#include "Velkin/SketchPlane.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/RegenStep.h"
#include "TolvaneDB/TransformMoveHelper.h"

RUNTIME_CLASS_IMPL(SketchPlane, 1, makeADDEntry("m_reference", &Self::m_reference))

SketchPlane::SketchPlane(const ControlledDocAccess& access, const PlaneRef& reference, ElementId sketchId)
    : Element(access), m_reference(reference) {
  setOwnerElemId(sketchId);
}

Trf SketchPlane::getTrf() const {
  Trf trf;
  getPlane().getVecs(trf.x, trf.y, trf.z, trf.origin);
  return trf;
}

void SketchPlane::setPlaneRef(const PlaneRef& reference) {
  const Trf before = getTrf();
  // The same element with a different origin still counts as a change; only a full match leaves
  // the atom untouched.
  if (reference.getRefElemId_() == getRefElemId_() && reference.getPlane(getDocAccess()).getOrigin() == before.origin &&
      reference.getPlane(getDocAccess()).getNorm() == before.z)
    return;
  preTouchElement();
  m_reference = reference;
  markAtomTouched(AtomKind::sketchPlane);
}

void SketchPlane::transformFixedPlane(const Trf& trf) {
  // An identity transform stops here too, so dependants are not touched for a move of nothing.
  if (getRefElemId_().isValid() || trf.isIdentity()) return;
  Plane plane = getPlane();
  plane.transform(trf);
  preTouchElement();
  m_reference.setPlane(plane);
  markAtomTouched(AtomKind::sketchPlane);
}

void SketchPlane::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  // Computes nothing itself; it makes this plane's atom depend on the height of the referenced
  // level.
  if (getRefElemId_().isValid())
    steps.append(makeOwner<DoNothingStep>(Atom(AtomKind::sketchPlane, getId()),
                                          Arr<Atom>{Atom(AtomKind::levelHeight, getRefElemId_())}));
  Element::getDetermRegenSteps(steps);
}

void SketchPlane::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                     ElementIdSet* weak) const {
  if (strong) strong->insert(getRefElemId_());
  Element::addDeletionParents(args, strong, sets, weak);
}

MoveHelper* SketchPlane::getMoveHelper() {
  return keepHelper<TransformMoveHelper<SketchPlane, AtomKind::sketchPlane, &SketchPlane::transformFixedPlane>>();
}
