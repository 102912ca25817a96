// What the host's commands ask of a stairs as a whole: its levels, whether and how it is copied, and where it belongs.
#include "Lumora/GRep.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/CommandHelpers.h"
#include "TolvaneDB/FamilyHelper.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/PasteHelper.h"
#include "TolvaneDB/PostedWarning.h"
#include "TolvaneDB/RegenHelper.h"
#include "TolvaneDBCore/HostFailures.h"
#include "Velkin/DBView.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "frame/PartitionOfOwner.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsElementExtraDataWrapper.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/multistory/AllowStairToBeCopiedWithinMultistoryStairs.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsDataCell.h"

namespace {

// Gives the helpers below typed access to their stairs. The constructors of the base helper are
// inherited, so each helper is made just as its base is.
template <class Helper>
class HelperOfStairs : public Helper {
 public:
  using Helper::Helper;

 protected:
  // The cast isn't checked, so these helpers may be made for a StairsElement and nothing else.
  StairsElement& stairs() const { return static_cast<StairsElement&>(*this->getElement()); }
  // Null for a stairs that belongs to no multistory stairs. Callers test it and treat null as an
  // ordinary stairs.
  MultistoryStairs* multistory() const {
    return stairs().template getOther<MultistoryStairs>(stairs().getMultistoryStairsId());
  }
};

// Posts an error whose resolution deletes the failing elements. It doesn't stop the caller, which
// goes on after it.
void postErrorOfferingDeletion(ADocument& document, const FailureDefinitionId& id, const ElementIdSet& failing) {
  auto error = makeOwner<FailureMessage>(id, failing);
  error->addResolution(FailureResolutionType::DeleteElements, makeOwner<DeleteElements>(failing));
  document.postError(std::move(error));
}

// Presents the levels of a stairs as one numbered list: slots 0 to 3 are the base, top, multistory
// and instance limits, and from 4 on come the levels of the instances. The count, the getter and
// the setter must agree on this numbering.
class StairsElementHeightHelper : public HelperOfStairs<HeightHelper> {
 public:
  using HelperOfStairs::HelperOfStairs;

  HeightParamInfo getHeightParamInfo() const override {
    using namespace StairsParameter;
    return {ElementId(baseLevel), ElementId(baseLevelOffset), ElementId(topLevel), ElementId(topLevelOffset)};
  }

  int getInstanceLevelCount() const override {
    // Without a level that limits the instances the count is 3, and that slot is left out. With
    // one and two instances it is 4 + 2 = 6, so the slots run from 0 to 5.
    return stairs().getInstancesUpToLevelId().isValid() ? FirstInstance + stairs().getNumberOfInstances()
                                                        : InstancesUpTo;
  }

  ElementId getInstanceLevelId(int index) const override {
    // Also covers slot 3 of a stairs without a limit, since the count is 3 then.
    if (index < 0 || index >= getInstanceLevelCount()) return invalidElementId;
    // Slot 5 is the second level in the sorted order.
    if (index >= FirstInstance) return stairs().getSortedLevelsOfInstances(false)[index - FirstInstance];
    // The order must follow the enumerators of Slot, because the index goes straight into the
    // array.
    const ElementId levels[] = {stairs().getBaseLevelId(), stairs().getTopLevelId(),
                                stairs().getMultistoryUpToLevelId(), stairs().getInstancesUpToLevelId()};
    return levels[index];
  }

  void setInstanceLevelId(ADocument* document, int index, ElementId level) override {
    switch (index) {
      case Base:
        // Another stairs of the same multistory stairs already stands on that level. The error
        // offers to delete this stairs, but the level is set all the same.
        if (const StairsElement* there = multistory() ? multistory()->getStairsOnLevel(level) : nullptr;
            there && there != &stairs())
          postErrorOfferingDeletion(*document, AscendraFailures::StairsAlreadyAttachedToCurrentLevel,
                                    {stairs().getId()});
        return stairs().setBaseLevelId_(level);
      case Top:
        return stairs().setTopLevelId_(level);
      case MultistoryUpTo:
        return stairs().setMultistoryUpToLevelId_(level);
      case InstancesUpTo:
        return stairs().setInstancesUpToLevelId(level);
    }
    // Reached for the slots of instances. An index out of range gives an invalid old level and
    // changes nothing, as does the level that is already there.
    if (const ElementId old = getInstanceLevelId(index); old.isValid() && old != level)
      stairs().getCellForWrite<MultistoryStairsDataCell>()->remapALevelOfInstance(old, level, true);
  }

  // A member stands on its levels, not beside them.
  bool allowLevelForPasteAndPossiblyWarn(ADocument* document, int, ElementId, double offset) override {
    // Passes a stairs outside a multistory stairs and an offset that is zero within the tolerance.
    if (!multistory() || std::abs(offset) <= almostZero) return true;
    ElementIdSet failing{stairs().getId()};
    // If this is the standard stairs, the multistory stairs is named as failing too, and the
    // offered deletion covers both.
    if (multistory()->getStandardStairsId() == stairs().getId()) failing.insert(multistory()->getId());
    postErrorOfferingDeletion(*document, CopyPasteFailures::CantCopyStairsLevelHeightNotMatchInMS, failing);
    // The result is true even after the error; the objection lies in the posted error, not in the
    // returned value.
    return true;
  }

  bool isSameHostForRailings(const Element* element) const override {
    // Accepts a stairs or one of its runs and landings, which stands for the stairs it belongs to.
    // Anything else gives null and thus false.
    const auto* component = as<StairsRunAndLanding>(element);
    const StairsElement* other = component ? component->getStairs() : as<StairsElement>(element);
    // Railings fit if both stairs span the same elevations within the tolerance, have the same
    // number of risers and equal railing paths. The paths are compared only once the rest matches.
    return other && std::abs(other->getStairsTopElevation() - stairs().getStairsTopElevation()) <= almostZero &&
           std::abs(other->getStairsBottomElevation() - stairs().getStairsBottomElevation()) <= almostZero &&
           other->getTotalNumberOfRisers() == stairs().getTotalNumberOfRisers() &&
           RailingUtils::haveEqualRailingPaths(stairs(), *other);
  }

 private:
  // The values serve as indexes and also as counts: InstancesUpTo is the number of slots before
  // it, FirstInstance that of the fixed slots.
  enum Slot { Base, Top, MultistoryUpTo, InstancesUpTo, FirstInstance };
};

class StairsElementPasteHelper : public HelperOfStairs<PasteHelper> {
 public:
  using HelperOfStairs::HelperOfStairs;

  // A member with instances goes with its multistory stairs, or instance by instance.
  bool canCopyInternal(const PickPredicate& copied, ResourceId* reason, CanCopyArgs* args) const override {
    // One of these conditions is enough to leave the answer to the base helper: no multistory
    // stairs, one that is copied along, a stairs enabled for copying on its own, no limit level
    // for instances, edit mode, or a cut that takes subelements of the stairs. The copy is refused
    // when none of them holds.
    const ElementId id = stairs().getId(), multistoryId = stairs().getMultistoryStairsId();
    if (!multistoryId.isValid() || copied.isPicked(multistoryId) ||
        AllowStairToBeCopiedWithinMultistoryStairs::isStairEnableToBeCopied(id) ||
        !stairs().getInstancesUpToLevelId().isValid() || stairs().isInEditMode() ||
        (args && args->cutting.hasSubelementsOf(id)))
      return PasteHelper::canCopyInternal(copied, reason, args);
    // The caller may pass null if it doesn't need the reason.
    if (reason) *reason = {"IDS_CANTCOPY_PINED_STAIRS_IN_MS", 57278};
    return false;
  }

  // The copy of a member joins the same multistory stairs.
  Err updateAfterPasteInto(ADocument* document, const ElementIdSet&, const ElementIdSet&,
                           const UpdateAfterPasteArgs& args) override {
    // The extra data carries the id of the multistory stairs that the original belonged to.
    // Without it, or when the copy is transient or already a member, there is nothing to join and
    // the paste is complete.
    const auto* origin = as<StairsElementExtraDataWrapper>(args.getExtraData(stairs().getId()));
    if (!origin || stairs().isTransient() || stairs().getMultistoryStairsId().isValid()) return ErrCode::ok;
    auto* joined = document->get<MultistoryStairs>(origin->multistoryStairsId);
    if (!joined) return warnAnd("Where is the Multistory Stairs?");
    if (const Err err = joined->attachStairs(document, stairs().getId()))
      return warnAnd("Failed to copy stairs which belongs to a multistory stairs.", err);
    // Comes after the attachment, so it sees the levels that the copy has as a member. A copy
    // without instances isn't left pinned.
    if (stairs().getLevelsOfInstances().empty()) stairs().setIsPinned(false);
    return ErrCode::ok;
  }

  void addDummyParents(ElementIdSet* parents) const override {
    if (parents)
      for (ElementId id : stairs().getStairsRunsAndLandings()) parents->insert(id);
  }

  Err replaceDummyParents(ADocument* document, const ElementIdSet&, const FindNewHostArgs*) override {
    if (!document) return ErrCode::ok;
    // A multistory limit equal to the top level leaves no storey above the stairs, so it is
    // cleared and the user is warned.
    if (const ElementId upTo = stairs().getMultistoryUpToLevelId();
        upTo.isValid() && upTo == stairs().getTopLevelId()) {
      stairs().setMultistoryUpToLevelId(invalidElementId);
      BasicWarning(stairs().getId(), BasicWarningType::FlightsMissMultistoryTop).updateWarning(document, true);
    }
    // A member also enters its base level among the excluded ones of its multistory stairs.
    if (multistory()) multistory()->getExcludedBaseLevelIdsForWrite().insert(stairs().getBaseLevelId());
    return ErrCode::ok;
  }

  void preserveDataOnReplace(const Element* element, const crs::Map<ElementId, ElementId>&) override {
    // The replacement takes over the railings registered with the old stairs, which would
    // otherwise be unknown to it. An element that isn't a stairs gets a warning and changes
    // nothing.
    const auto* old = as<StairsElement>(element);
    if (!old) return warn("StairsElementPasteHelper::preserveDataOnReplace got goofy input");
    for (ElementId railing : old->getRegisteredRailings()) stairs().registerRailing(railing);
  }
};

struct StairsElementRegenHelper : HelperOfStairs<RegenHelper> {
  using HelperOfStairs::HelperOfStairs;
  // Makes the look of the stairs depend on its type. The type is tested first, so an id that leads
  // to none isn't added.
  void addAppearanceParents(Arr<Atom>& atoms) const override {
    if (stairs().getStairsType()) atoms.append(Atom(AtomKind::element, stairs().getTypeId()));
  }
  // Adds to what the base helper allows and never takes anything away. The two further kinds of
  // atoms pass only while the stairs is a member of a group.
  bool allowAtomToBeTouched(const Atom& atom) const override {
    constexpr int alsoInGroups[] = {AtomKind::groupMembers, 931};
    return RegenHelper::allowAtomToBeTouched(atom) ||
           (stairs().isElementGroupMember() && std::ranges::count(alsoInGroups, atom.kind));
  }
};

using StairsElementPartitionHelper = PartitionOfOwner<StairsElement, &StairsElement::getMultistoryStairsId>;

struct StairsElementFamilyHelper : FamilyHelper {
  using FamilyHelper::FamilyHelper;
  bool allowsTypeChange() const override { return true; }
};

struct StairsElementAssemblyHelper : AssemblyHelper {
  using AssemblyHelper::AssemblyHelper;
  bool canBeComponentOfAssembly_(ElementId) const override { return false; }
};

struct StairsElementDisplacementHelper : HelperOfStairs<DisplacementHelper> {
  using HelperOfStairs::HelperOfStairs;
  // While the stairs is being edited it can't be displaced.
  bool isDisplacementBlocked() const override { return stairs().isInEditMode(); }
  // The runs, landings and other content are elements of their own, so they have to be named to
  // move along with the stairs.
  ElementIdSet getAdditonalElementsToDisplace(const ADocument* document, const DBView* view) const override {
    return getSubComponentIds(document, view);
  }
  // The document and the view are ignored: the content is the same whichever view asks.
  ElementIdSet getSubComponentIds(const ADocument*, const DBView*) const override {
    ElementIdSet ids;
    stairs().getStairsContentIds(&ids);
    return ids;
  }
};

struct StairsElementDimRefRecoveryHelper : HelperOfStairs<DimRefRecoveryHelper> {
  using HelperOfStairs::HelperOfStairs;
  // Plan views of floors and ceilings are supported. A null view isn't.
  bool supportsView(const DBView* view) const override {
    return view && (view->getKind() == DBViewKind::FloorPlan || view->getKind() == DBViewKind::CeilingPlan);
  }
  // The reference curves and faces of each component, under the tag of the component.
  Owner<GRep> generateReferenceGRep() const override {
    // Builds a tree with the id of the stairs at the top and a group for each component below it.
    // A component without references still gets its group, which is then empty.
    auto graphics = makeOwner<GRep>();
    graphics->setElementId(stairs().getId());
    for (const Element* component : stairs().getContent()) {
      auto group = makeOwner<GGroup>();
      for (const GeomStep* step : component->getGeomSteps().getGList(GeomStepType::CurvesAndReferences)) {
        Arr<const GNode*> nodes;
        step->getNonBRepGeomPtrs(nodes);
        // The nodes belong to the geometry step, while a group owns what is attached to it, so
        // copies are attached. Null nodes are passed over.
        for (const GNode* node : nodes)
          if (node) group->attachSubNode(node->copyObject());
      }
      group->setTag(stairs().getComponentGInstanceTag(0, component->getId()));
      graphics->attachSubNode(std::move(group));
    }
    return graphics;
  }
};

template <class Helper>
using SlotOfStairs = HelperImpl::HelperFactory<Helper, typename Helper::FactorySlot>;
// Nothing refers to these four constants by name. Constructing them with the runtime class of the
// stairs is what ties the helpers to it, so they mustn't be removed as unused.
const SlotOfStairs<StairsElementHeightHelper> stairsHeights(StairsElement::s_GetARunTimeClass());
const SlotOfStairs<StairsElementAssemblyHelper> stairsInAssemblies(StairsElement::s_GetARunTimeClass());
const SlotOfStairs<StairsElementDisplacementHelper> stairsDisplacement(StairsElement::s_GetARunTimeClass());
const SlotOfStairs<StairsElementDimRefRecoveryHelper> stairsDimRefRecovery(StairsElement::s_GetARunTimeClass());

}  // namespace

// These four helpers are handed out by the stairs itself, unlike those tied to its class by the
// constants above.
PasteHelper* StairsElement::getPasteHelper() { return keepHelper<StairsElementPasteHelper>(); }
RegenHelper* StairsElement::getRegenHelper() { return keepHelper<StairsElementRegenHelper>(); }
PartitionHelper* StairsElement::getPartitionHelper() { return keepHelper<StairsElementPartitionHelper>(); }
FamilyHelper* StairsElement::getFamilyHelper() { return keepHelper<StairsElementFamilyHelper>(); }

// -- Quantities: those of its content, on each storey

Arr<const Element*> StairsElement::getContent() const {
  // Ids that lead to no element are dropped, so the result holds no null and the callers below use
  // its entries untested. It can therefore be shorter than the set of ids.
  ElementIdSet ids;
  getStairsContentIds(&ids);
  Arr<const Element*> content;
  for (ElementId id : ids)
    if (const Element* element = getOtherElement(id)) content.append(element);
  return content;
}

void StairsElement::getMaterials_(ElementIdSet& materials, bool painted) const {
  // The materials form a set, so one used by several components counts once and the number of
  // storeys doesn't matter, unlike for areas and volumes.
  for (const Element* element : getContent()) element->getMaterials_(materials, painted);
}

double StairsElement::getMaterialArea_(ElementId material, bool painted) const {
  double area = 0;
  for (const Element* element : getContent()) area += element->getMaterialArea_(material, painted);
  // The content exists once, so its area is multiplied by the storeys: 12 on 3 storeys gives 36. A
  // negative number of storeys counts as 0 and can't turn the area negative.
  return area * std::max(0, getNumOfStoriesInternal(false));
}

double StairsElement::getMaterialVolume_(ElementId material) const {
  double volume = 0;
  for (const Element* element : getContent()) volume += element->getMaterialVolume_(material);
  // Follows the rule for areas: the sum over the content, times the storeys, and 0 if their number
  // is negative.
  return volume * std::max(0, getNumOfStoriesInternal(false));
}
