/*
 * Looks after runs and landings when they are copied, pasted, regenerated or displaced. Without
 * its stairs, a component may be copied only while that stairs is edited. After a paste,
 * updateAfterPasteInto renames the sketch lines in the layout, hands a copy whose stairs stayed
 * behind to the edited stairs through replaceDummyParents, and last drops the joins to neighbours
 * that were not copied. The helpers here keep no data of their own and read the component that
 * they are attached to.
 */
#include "stairs/component/ComponentCopying.h"

#include "Tarvek/Engine.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/PasteHelper.h"
#include "frame/PartitionOfOwner.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"

namespace {

// A run or landing is copied with its stairs. While a stairs is edited one may be copied alone, and the copy joins that
// stairs.
class StairsRunAndLandingPasteHelper : public PasteHelper {
 public:
  using PasteHelper::PasteHelper;

  // Outside an edit of the stairs, a component picked without its stairs is refused. One that is
  // not picked, or is picked along with its stairs, raises no objection.
  bool canCopyInternal(const PickPredicate& copied, ResourceId* reason, CanCopyArgs* args) const override {
    const ElementId stairsId = component().getStairsId();
    if (isStairsInEditing(component().getDocument(), stairsId))
      return PasteHelper::canCopyInternal(copied, reason, args);
    if (copied.isPicked(stairsId) || !copied.isPicked(component().getId())) return true;
    if (args) args->isCopyable = false;
    return false;
  }

  Err updateAfterPasteInto(ADocument* document, const ElementIdSet& copies, const ElementIdSet&,
                           const UpdateAfterPasteArgs& args) override {
    // The layout names the lines of a sketch by their numbers, which are no ids to the one who copied it.
    visitValues(component(), CurveData::s_GetARunTimeClass(),
                [&](void* curve) { return static_cast<CurveData*>(curve)->followCopiedLine(args.newIds); });
    // The neighbours that stayed behind are joined with the original. For the copy they are as good as deleted.
    ElementIdSet neighbours;
    // Joins between two components that were pasted together are kept, since both are in copies.
    for (const StairsLogicJoin& join : component().getConnections())
      if (!copies.contains(join.getPeerElementId())) neighbours.insert(join.getPeerElementId());
    const auto staysBehind = [&](ElementId id) { return neighbours.contains(id); };

    if (const ElementId stairsId = component().getStairsId(); !copies.contains(stairsId)) {
      if (const Err err = replaceDummyParents(document, {stairsId}, nullptr)) return err;
      // At once, for a paste moves what it pasted before anything is regenerated.
      auto* landing = as<StairsLanding>(&component());
      // Asked while the joins to the neighbours still stand, because updateForDeletion below takes
      // them away.
      if (landing && landing->shouldConvertAutoToSketch(staysBehind))
        if (const Err err = landing->convertToSketched_(document)) return err;
    }
    // The null args mark the call as one for a copy, so updateForDeletion does not warn of joins
    // that still name another component as their own.
    if (!neighbours.empty()) component().updateForDeletion(nullptr, staysBehind, document);
    return ErrCode::ok;
  }

  void addDummyParents(ElementIdSet* parents) const override {
    const ADocument* document = component().getDocument();
    if (parents && document && document->inStairsEditMode() && component().getStairsId().isValid())
      parents->insert(component().getStairsId());
  }

  // Does nothing, and reports success, outside the edit mode or when the component's stairs is not
  // among the dummies.
  Err replaceDummyParents(ADocument* document, const ElementIdSet& dummies, const FindNewHostArgs*) override {
    if (!document || !document->inStairsEditMode() || !dummies.contains(component().getStairsId())) return ErrCode::ok;
    // The supports change groups together with the component that lists them.
    ElementIdSet ids{component().getId()};
    for (ElementId support : component().getStringerArr()) ids.insert(support);
    const auto groupOf = [&](ElementId stairs) {
      Element* element = document->getElement(stairs);
      return element ? element->getGroupHelperForWrite() : nullptr;
    };
    // Must come before setStairsId, for the old group is found through the old stairs id. A stairs
    // that is gone or has no group is passed over.
    if (GroupHelper* old = groupOf(component().getStairsId())) {
      old->removeMembers(document, ids);
      old->makeConsistent(document);
    }
    component().setStairsId(getStairsEditModeMgr(document)->getEditedElemId());
    // The same call now yields the edited stairs.
    if (GroupHelper* edited = groupOf(component().getStairsId())) {
      edited->addMembers(document, ids);
      edited->makeConsistent(document);
    }
    if (const StairsElement* stairs = component().getStairs())
      component().addToMultistoryStairsMembersIfNeeded(stairs->getMultistoryStairsId());
    document->addDetermStepsToRegen(&component());
    return ErrCode::ok;
  }

 private:
  // The cast is unchecked and relies on getPasteHelper of StairsRunAndLanding being what creates
  // this helper.
  StairsRunAndLanding& component() const { return static_cast<StairsRunAndLanding&>(*getElement()); }
};

using StairsRunAndLandingPartitionHelper = PartitionOfOwner<StairsRunAndLanding, &StairsRunAndLanding::getStairsId>;

}  // namespace

PasteHelper* StairsRunAndLanding::getPasteHelper() { return keepHelper<StairsRunAndLandingPasteHelper>(); }
PartitionHelper* StairsRunAndLanding::getPartitionHelper() { return keepHelper<StairsRunAndLandingPartitionHelper>(); }
RegenHelper* StairsRunAndLanding::getRegenHelper() { return keepHelper<StairsRunAndLandingRegenHelper>(); }

// The displacement helper is registered for the class during static initialisation, while the
// three helpers above come from getters.
static const HelperImpl::HelperFactory<StairsRunAndLandingDisplacementHelper, DisplacementHelper::FactorySlot>
    componentDisplacement(StairsRunAndLanding::s_GetARunTimeClass());

// One deleted neighbour is enough for a yes. While the data are not ready the answer is no,
// whichever element goes.
bool StairsRunAndLandingRegenHelper::keepsShapeWithout(const ElementIdPredicate& isDeleted) const {
  const auto* component = static_cast<const StairsRunAndLanding*>(getElement());
  return component->dataAreReady() && std::ranges::any_of(component->getLogicJoinInfo().getAllJoins(), isDeleted,
                                                          &StairsLogicJoin::getPeerElementId);
}

void StairsRunAndLandingRegenHelper::addAppearanceParents(Arr<Atom>& atoms) const {
  const ElementId stairsId = static_cast<const StairsRunAndLanding*>(getElement())->getStairsId();
  if (stairsId.isValid()) atoms.append(Atom(AtomKind::appearance, stairsId));
}

ElementId StairsRunAndLandingDisplacementHelper::getStairsId() const {
  return static_cast<const StairsRunAndLanding*>(getElement())->getStairsId();
}

bool StairsRunAndLandingDisplacementHelper::isDisplacementBlocked() const {
  return isStairsInEditing(getElement()->getDocument(), getStairsId());
}
