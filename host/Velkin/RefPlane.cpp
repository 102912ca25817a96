#include "Velkin/RefPlane.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/RegenStep.h"
#include "TolvaneDB/TransformMoveHelper.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Path3d.h"

RUNTIME_CLASS_IMPL(RefPlane, 1, makeADDEntry("m_plane", &Self::m_plane), makeADDEntry("m_text", &Self::m_text),
                   makeADDEntry("m_isDeletionByUserAllowed", &Self::m_isDeletionByUserAllowed))
RUNTIME_CLASS_IMPL(ProfileRefPlane, 1, makeADDEntry("m_curveElemId", &Self::m_curveElemId))

namespace {
Trf frameOf(const Plane& plane) {
  Trf frame;
  plane.getVecs(frame.x, frame.y, frame.z, frame.origin);
  return frame;
}
}  // namespace

void RefPlane::acquireSurface(const Plane& plane) {
  if (frameOf(plane) == frameOf(m_plane)) return;
  preTouchElement();
  m_plane = plane;
  markAtomTouched(AtomKind::levelHeight);
}

void RefPlane::transform(const Trf& trf) {
  Plane plane = m_plane;
  plane.transform(trf);
  acquireSurface(plane);
}

bool RefPlane::canDeletePick(const Pick&, const PickPredicate&, const PickPredicate& picked, AString*) const {
  return m_isDeletionByUserAllowed || !picked.isPicked(getId());
}

MoveHelper* RefPlane::getMoveHelper() { return keepHelper<TransformMoveHelper<RefPlane, AtomKind::levelHeight>>(); }

Plane ProfileRefPlane::getPlane() const {
  const auto* element = getOther<CurveElem>(m_curveElemId);
  const GCurve* curve = element ? element->getGeomCurve() : nullptr;
  return curve ? Plane(curve->getEnd(0), curve->unitTangent(0, true)) : RefPlane::getPlane();
}

void ProfileRefPlane::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  if (m_curveElemId.isValid())
    steps.append(makeOwner<DoNothingStep>(Atom(AtomKind::levelHeight, getId()),
                                          Arr<Atom>{Atom(AtomKind::curve, m_curveElemId)}));
  RefPlane::getDetermRegenSteps(steps);
}

void ProfileRefPlane::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                         ElementIdSet* weak) const {
  if (weak && m_curveElemId.isValid()) weak->insert(m_curveElemId);
  RefPlane::addDeletionParents(args, strong, sets, weak);
}

void ProfileRefPlane::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                        ADocument* document) {
  if (isDeleted(m_curveElemId)) {
    Arr<ElementId> curves;
    const auto* membership = getCell<Path3dMembership>();
    if (const Element* path = membership ? getOtherElement(membership->getGroupId()) : nullptr)
      path->appendCurveElemIds(curves, nullptr);
    std::erase_if(curves, isDeleted);
    setCurveElemId(curves.empty() ? invalidElementId : curves.front());
  }
  RefPlane::updateForDeletion(args, isDeleted, document);
}
