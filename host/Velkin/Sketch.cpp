#include "Velkin/Sketch.h"

#include "Lumora/CurveTools.h"
#include "Lumora/GRep.h"
#include "Lumora/Pick.h"
#include "Orbisk/CurveLoop.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Exceptions.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/RegenStep.h"
#include "TolvaneDB/SketchHelper.h"
#include "TolvaneDB/UndoStack.h"
#include "TolvaneDBCore/HostFailures.h"
#include "Velkin/CurveElem.h"
#include "Velkin/SketchPlane.h"
#include "Velkin/UserElemCurveData.h"

namespace {
// The members of a sketch, with their tags as indexes.
class SketchMembers : public GroupHelper {
  RUNTIME_CLASS(SketchMembers, GroupHelper)
 public:
  Owner<GroupMembership> createMembership(ElementId sketchId) const override {
    return makeOwner<SketchMembership>(sketchId);
  }
};

// Lets the sketch's user make its curves anew, and tells all who read the sketch. Curves that the user dictates have
// changed only when he changes them.
class SketchStep : public RegenStep {
  RUNTIME_CLASS(SketchStep, RegenStep)
 public:
  using RegenStep::RegenStep;
  bool usePretouchAsStepDidNothingCriterion() const override { return m_isDictated; }
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override {
    const auto* sketch = as<Sketch>(access.getElement(getAtom().id));
    Element* user = sketch ? sketch->getUser() : nullptr;
    SketchHelper* helper = user ? user->getSketchHelper() : nullptr;
    if (parents) {
      if (sketch) appendParents(*sketch, helper, *parents);
      return ErrCode::ok;
    }
    if (sketch) sketch->requireExtent();
    m_isDictated = helper && helper->forceSketchRegen() && helper->userWantsConstraintsOff();
    const Err err = helper ? helper->railingRegenHack() : ErrCode::ok;
    return err == ErrCode::notApplicable ? ErrCode::ok : err;
  }

 private:
  static void appendParents(const Sketch& sketch, const SketchHelper* helper, Arr<Atom>& parents) {
    for (ElementId id : sketch.getAllElements()) parents.append(Atom(AtomKind::curve, id));
    parents.append(Atom(AtomKind::groupMembers, sketch.getId()));  // curves were deleted
    parents.append(Atom(AtomKind::sketchPlane, sketch.getSketchPlaneId()));
    Arr<Atom> ofUser;
    if (helper && helper->getUserParents(ofUser) == ErrCode::ok)
      parents.insert(parents.end(), ofUser.begin(), ofUser.end());
  }

  bool m_isDictated = false;
};

class SketchMoveHelper : public WholeElementMoveHelper<SketchBase> {
 public:
  using WholeElementMoveHelper::WholeElementMoveHelper;

 private:
  Atom getMovedAtom(const SketchBase& sketch) const override { return sketch.getAtom(); }
  Err transformWhole(SketchBase& sketch, const Trf& trf, const MovePickPredicate& moved) override {
    return sketch.transform(trf, moved);
  }
};

Sketch* addSketch(ADocument* document, ElementId sketchPlaneId) {
  auto* sketch = document->get<Sketch>(document->addElement(makeOwner<Sketch>(document)));
  if (sketch) sketch->setSketchPlaneId(sketchPlaneId);
  return sketch;
}
}  // namespace

RUNTIME_CLASS_IMPL(SketchMembership, 1)
RUNTIME_CLASS_IMPL(SketchMembers, 1)
RUNTIME_CLASS_TEST_ONLY(SketchStep)
RUNTIME_CLASS_IMPL(SketchBase, 1)
RUNTIME_CLASS_IMPL(Sketch, 1, makeADDEntry("m_sketchPlaneId", &Self::m_sketchPlaneId))

Sketch* createSketch(ADocument* document, const PlaneRef& reference, const DBView*, bool) {
  Sketch* sketch = addSketch(document, invalidElementId);
  if (sketch)
    sketch->setSketchPlaneId(document->addElement(makeOwner<SketchPlane>(document, reference, sketch->getId())));
  return sketch;
}

Sketch* createSketch(ADocument* document, ElementId sketchPlaneId, const DBView*, bool) {
  return document->get<SketchPlane>(sketchPlaneId) ? addSketch(document, sketchPlaneId) : nullptr;
}

// -- Members

bool SketchBase::addCurveElem(ElementId id) {
  if (!getOther<CurveElem>(id) || !getDocument()) return false;
  if (!getGroupHelper()) addCell(makeOwner<SketchMembers>());
  if (getGroupHelper()->isAMember(id)) return true;
  getGroupHelperForWrite()->addMembers(getDocument(), {id});
  getDocument()->markAtomTouched(getAtom().kind, getId());
  return true;
}

bool SketchBase::removeCurveElem(ElementId id) {
  if (!getGroupHelper() || !getGroupHelper()->isAMember(id)) return false;
  getGroupHelperForWrite()->removeMembers(getDocument(), {id});
  if (auto* curve = getOther<CurveElem>(id); curve && curve->getOwnerElemId() == getId())
    curve->setOwnerElemId(invalidElementId);
  getDocument()->markAtomTouched(getAtom().kind, getId());
  return true;
}

Arr<ElementId> SketchBase::getAllElements() const {
  Arr<ElementId> ids;
  if (const GroupHelper* members = getGroupHelper()) members->appendMemberIds(ids);
  return ids;
}

void SketchBase::appendCurveElemIds(Arr<ElementId>& ids, Arr<int>* tags) const {
  for (ElementId id : getAllElements()) {
    if (!getCurveElem(id)) continue;
    ids.append(id);
    if (tags) tags->append(getGroupHelper()->getMemberIndex(id));
  }
}

ElementId SketchBase::getCurveElementIdFromTag(int tag) const {
  const GroupHelper* members = getGroupHelper();
  return members ? members->getMemberIdFromIndex(tag) : invalidElementId;
}

CurveElem* SketchBase::getCurveElem(ElementId id) const { return getOther<CurveElem>(id); }

Err SketchBase::checkExtent() const {
  std::vector<const GCurve*> curves;
  for (ElementId id : getAllElements())
    if (const CurveElem* element = getCurveElem(id)) curves.push_back(element->getGeomCurve());
  if (GNodeInputValidation::haveValidExtent_(curves)) return ErrCode::ok;
  getDocument()->postFailure(makeOwner<FailureMessage>(SketchFailures::TooLarge, getUserId()));
  return ErrCode::failed;
}

void SketchBase::requireExtent() const {
  if (checkExtent()) throw InvalidOperationException(FUNCTION_ID, "The sketch is too large.");
}

// -- The plane

SketchPlane* Sketch::getSketchPlane() const { return getOther<SketchPlane>(m_sketchPlaneId); }

Trf Sketch::getTrf() const {
  const SketchPlane* plane = getSketchPlane();
  return plane ? plane->getTrf() : Trf();
}

void Sketch::setSketchPlaneId(ElementId id) {
  const SketchPlane* old = getSketchPlane();
  if (!setField(m_sketchPlaneId, id, AtomKind::sketch)) return;
  for (ElementId curve : getAllElements())
    if (CurveElem* element = getCurveElem(curve)) element->setSketchPlaneId(id);
  if (SketchHelper* helper = getUserHelper()) helper->updateForNewSketchPlane(getDocument(), this, id);
  if (old && old->getSketchId_() == getId()) getDocument()->deleteElementAndChildren(old->getId());
}

Err Sketch::transform(const Trf& trf, const MovePickPredicate& moved) {
  return transformCurves(trf, moved, [&] {
    SketchPlane* plane = getSketchPlane();
    if (plane && plane->getSketchId_() == getId()) plane->transformFixedPlane(trf);
  });
}

Err Sketch::getPreferredMoveNormVector(const Pick&, XYZ& normal, bool* isBinding) const {
  normal = getTrf().z;
  if (isBinding) *isBinding = true;
  return ErrCode::ok;
}

// The places of the curves are worked out first, for a plane that moves takes its curves along.
Err SketchBase::transformCurves(const Trf& trf, const MovePickPredicate& moved,
                                const std::function<void()>& transformPlanes) {
  ElementIdSet together;
  std::vector<std::pair<CurveElem*, Owner<GCurve>>> targets;
  for (ElementId id : getAllElements()) {
    CurveElem* element = getCurveElem(id);
    if (!element || !element->getGeomCurve()) continue;
    together.insert(id);
    if (moved.isPicked(id)) continue;
    Owner<GCurve> target = element->getGeomCurve()->copy();
    if (const Err err = target->transform(trf)) return err;
    targets.emplace_back(element, std::move(target));
  }
  transformPlanes();
  for (auto& [element, target] : targets)
    element->getCurveDriverForWrite()->setCurve(std::move(target), MovePickPredicate(together),
                                                CurveChange::WithSketch);
  return ErrCode::ok;
}

Err genericTrfSketchBasedElem(Element& element, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms) {
  const SketchHelper* helper = element.getSketchHelper();
  Sketch* sketch = helper ? helper->getSketch() : nullptr;
  if (!sketch) return ErrCode::failed;
  if (helper->hasLevelBasedSketch() && info.getTrf() && !vecsAreParallel(info.getTrf()->z, zAxis)) {
    element.getDocument()->postFailure(makeOwner<FailureMessage>(SketchFailures::CannotTilt, element.getId()));
    return ErrCode::failed;
  }
  if (moved.isPicked(sketch->getId())) return ErrCode::ok;
  return MoveHelper::genericTrf(*sketch, nullptr, moved, info, atoms);
}

Err rotateSketchBasedElem(Element& element, const GLine& axis, double angle, Arr<Atom>* atoms) {
  return genericTrfSketchBasedElem(element, {}, TrfInfo(rotationAbout(axis, angle)), atoms);
}

Err mirrorSketchBasedElem(Element& element, const Plane& plane, const MovePickPredicate& moved, Arr<Atom>* atoms) {
  Trf trf;
  trf.setToMirror(plane.getOrigin(), plane.getNorm());
  return genericTrfSketchBasedElem(element, moved, TrfInfo(trf), atoms);
}

// -- Curves

CurveElem* Sketch::addCurve(Owner<GCurve> curve) {
  const ElementId id =
      getDocument()->addElement(makeOwner<CurveElem>(getDocument(), std::move(curve), getId(), m_sketchPlaneId));
  return addCurveElem(id) ? getCurveElem(id) : nullptr;
}

Err Sketch::getCurveLoops(OwnerArr<CurveLoop>& loops, bool) const {
  return getCurveLoopsFromCurves(copyTaggedCurves(getAllElements()), loops);
}

OwnerArr<GCurve> SketchBase::copyTaggedCurves(const Arr<ElementId>& members) const {
  OwnerArr<GCurve> curves;
  for (ElementId id : members) {
    const CurveElem* element = getCurveElem(id);
    if (!element || !element->getGeomCurve()) continue;
    curves.append(element->getGeomCurve()->copy());
    curves.back()->setId(static_cast<CurveId>(getGroupHelper()->getMemberIndex(id)));
  }
  return curves;
}

// -- Edit by the user

SketchHelper* Sketch::getUserHelper() const {
  Element* user = getUser();
  return user ? user->getSketchHelper() : nullptr;
}

// While it is edited, its user does not follow what was changed before.
void Sketch::startEditing() {
  catchUp(*this);
  if (SketchHelper* helper = getUserHelper()) helper->startEditingUpdate();
  setEdited(true);
}

bool Sketch::changeSketchPlane(ElementId id) {
  const auto* plane = getOther<SketchPlane>(id);
  const SketchHelper* helper = getUserHelper();
  PlaneValidator accepts;
  if (!plane || (helper && !helper->allowSketchPlane(*this, &accepts))) return false;
  if (accepts && !accepts(plane->getPlane())) return false;
  setSketchPlaneId(id);
  return true;
}

Owner<GRep> Sketch::generateGRep(const DBView& view, bool*) const {
  const SketchHelper* helper = isBeingEdited() ? getUserHelper() : nullptr;
  if (!helper || !helper->shouldCreateEditingViewSpecificGRep(getId())) return {};
  return helper->getEditingSketchGraphics(view);
}

CurveElem* Sketch::drawCurve(Owner<GCurve> curve) {
  if (!curve || !getDocument()) return nullptr;
  const SketchHelper* helper = getUserHelper();
  if (helper && helper->allowCurveType_SH_impl(invalidElementId, curve->curveType(), curve->isBound(), nullptr) ==
                    TrueFalseMaybe::False)
    return nullptr;
  CurveElem* element = addCurve(std::move(curve));
  if (element && helper) helper->updateCurveAuxData(UserElemCurveDataAccess(*element, *this));
  return element;
}

Err Sketch::finishEditing() {
  FailureList& failures = getDocument()->undoStack().failures();
  for (const auto& refusal : std::exchange(m_refusal, {})) std::erase(failures, refusal.lock());
  const FailureList before = failures;
  const Err err = finishEditing_();
  if (isBeingEdited())
    for (const auto& failure : failures)
      if (!std::ranges::count(before, failure)) m_refusal.push_back(failure);
  return err;
}

Err Sketch::finishEditing_() {
  ADocument* document = getDocument();
  if (const Err err = checkExtent()) return err;
  if (SketchHelper* helper = getUserHelper()) {
    if (!helper->canFinishSketch()) return ErrCode::failed;
    Arr<GeomRef> references;
    FailureDefinitionId failure = SketchFailures::InvalidSketch;  // the user may name a better one
    if (const Err err = helper->updateForChangedSketch(document, this, &references, &failure)) {
      document->postFailure(makeOwner<FailureMessage>(failure, getUserId()));
      return err;
    }
    helper->endEditingUpdate(document, true);
  }
  setEdited(false);
  if (Element* user = getUser()) user->markAtomTouched(AtomKind::editedByUser);
  markAtomTouched(AtomKind::sketch);
  return document->regenerate("Sketch::finishEditing");
}

// -- Regeneration, deletion, moving

void Sketch::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  steps.append(makeOwner<SketchStep>(getAtom()));
  SketchBase::getDetermRegenSteps(steps);
}

void Sketch::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                ElementIdSet* weak) const {
  if (strong) strong->insert(m_sketchPlaneId);
  SketchBase::addDeletionParents(args, strong, sets, weak);
}

MoveHelper* SketchBase::getMoveHelper() { return keepHelper<SketchMoveHelper>(); }
