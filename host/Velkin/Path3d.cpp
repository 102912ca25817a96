#include "Velkin/Path3d.h"

#include "Orbisk/CurveLoop.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/RegenStep.h"
#include "Velkin/CurveElem.h"
#include "Velkin/RefPlane.h"
#include "Velkin/SketchPlane.h"

namespace {
class Path3dMembers : public GroupHelper {
  RUNTIME_CLASS(Path3dMembers, GroupHelper)
 public:
  Owner<GroupMembership> createMembership(ElementId pathId) const override {
    return makeOwner<Path3dMembership>(pathId);
  }
};

// Tells all who read the path that a curve changed.
class Path3dStep : public RegenStep {
  RUNTIME_CLASS(Path3dStep, RegenStep)
 public:
  using RegenStep::RegenStep;
  bool usePretouchAsStepDidNothingCriterion() const override { return false; }
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override {
    const auto* path = as<Path3d>(access.getElement(getAtom().id));
    if (!path) return ErrCode::ok;
    if (!parents) {
      path->requireExtent();
      return ErrCode::ok;
    }
    Arr<ElementId> curves;
    path->appendCurveElemIds(curves);
    parents->append(Atom(AtomKind::groupMembers, path->getId()));
    for (ElementId id : curves) parents->append(Atom(AtomKind::curve, id));
    return ErrCode::ok;
  }
};
}  // namespace

RUNTIME_CLASS_TEST_ONLY(Path3dStep)
RUNTIME_CLASS_IMPL(Path3dMembership, 1)
RUNTIME_CLASS_IMPL(Path3dMembers, 1)
RUNTIME_CLASS_IMPL(Path3d, 1, makeADDEntry("m_pathOrder", &Self::m_pathOrder))

Path3d::Path3d(const ControlledDocAccess& access, ElementId userId) : SketchBase(access) {
  setUserId(userId);
  addCell(makeOwner<Path3dMembers>());
}

bool Path3d::addPath3dMember(const Element& element) {
  if (!getDocument() || element.getDocument() != getDocument() || !getGroupHelper()) return false;
  if (const auto* membership = element.getCell<Path3dMembership>()) return membership->getGroupId() == getId();
  getGroupHelperForWrite()->addMembers(getDocument(), {element.getId()});
  markAtomTouched(AtomKind::path3d);
  return true;
}

Arr<ElementId> Path3d::getCurveElemIdsInPathOrder() const {
  Arr<ElementId> ids;
  appendCurveElemIds(ids);
  std::ranges::stable_sort(ids, {}, [&](ElementId id) { return std::ranges::find(m_pathOrder, id); });
  return ids;
}

Err Path3d::joinCurveEnds() { return autoJoin(getDocument(), true, getCurveElemIdsInPathOrder()); }

OwnerArr<CurveLoop> Path3d::getCurveLoops() const {
  OwnerArr<CurveLoop> loops;
  if (getCurveLoopsFromCurves(copyTaggedCurves(getCurveElemIdsInPathOrder()), loops)) loops.clear();
  return loops;
}

int Path3d::getNumCurveLoops() const { return getCurveLoops().count(); }

ElementId Path3d::curveTagToElemId(int tag) const {
  const ElementId id = getCurveElementIdFromTag(tag);
  return getCurveElem(id) ? id : invalidElementId;
}

Err Path3d::transform(const Trf& trf, const MovePickPredicate& moved) {
  return transformCurves(trf, moved, [&] {
    for (ElementId id : getAllElements()) {
      if (moved.isPicked(id)) continue;
      if (auto* plane = getOther<SketchPlane>(id)) plane->transformFixedPlane(trf);
      if (auto* plane = getOther<RefPlane>(id)) plane->transform(trf);
    }
  });
}

void Path3d::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  steps.append(makeOwner<Path3dStep>(getAtom()));
  SketchBase::getDetermRegenSteps(steps);
}

void Path3d::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                ElementIdSet* weak) const {
  if (weak)
    for (ElementId id : m_pathOrder) weak->insert(id);
  SketchBase::addDeletionParents(args, strong, sets, weak);
}

void Path3d::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted, ADocument* document) {
  Arr<ElementId> order = m_pathOrder;
  std::erase_if(order, isDeleted);
  changeField(m_pathOrder, order);
  SketchBase::updateForDeletion(args, isDeleted, document);
}
