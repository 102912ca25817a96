/*
 * Defines a type element that belongs to one run or landing and carries a StairsTriserSymbolGStep.
 * createFor makes the symbol, adds it to the document and gives its id to the host, so that each
 * side knows the other by id. Its name, material parents, pattern placement and partition come
 * from the host, which getHostElem looks up.
 */
#include "stairs/solid/StairsTriserSymbol.h"

#include "Lumora/GRep.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/PartitionHelper.h"
#include "TolvaneDB/PatternHelper.h"
#include "TolvaneDB/PurgeUnusedTest.h"
#include "TolvaneDB/StyleSettings.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/solid/StairsTriserSymbolGStep.h"

class StairsTriserSymbolPatternHelper : public PatternHelper {
  RUNTIME_CLASS(StairsTriserSymbolPatternHelper, PatternHelper)
 public:
  Err getPatternPlacement(int, XYZ& origin, XYZ& x, XYZ& y) const override {
    return StairsRunAndLandingUtils::getPatternPlacement(host(), origin, x, y);
  }

  bool elementUsesDefaultsForMaterials(Arr<ElementId>* categories) const override {
    const StairsRunAndLanding* component = host();
    // A symbol without a host answers true and adds no category.
    if (!component) return true;
    const auto* runType = component->getOther<StairsRunType>(component->getTypeId());
    // One material set on the tread or the riser is enough for false. For a landing the lookup as
    // a run type gives null, so the tread material decides alone.
    if (component->getTreadMaterialId().isValid() || (runType && runType->getRiserMaterialId().isValid())) return false;
    if (categories) categories->append(component->getCategoryId());
    return true;
  }

 private:
  const StairsRunAndLanding* host() const {
    const auto* symbol = as<StairsTriserSymbol>(getElement_());
    return symbol ? symbol->getHostElem() : nullptr;
  }
};

// The symbol lies where its host does.
class StairsTriserSymbolPartitionHelper : public PartitionHelper {
 public:
  using PartitionHelper::PartitionHelper;
  bool goesToPartitionOfOtherElement(PartitionMembershipOwner* owner) const override {
    // The cast relies on this helper being made by StairsTriserSymbol::getPartitionHelper, for a
    // symbol.
    StairsRunAndLanding* host = static_cast<const StairsTriserSymbol*>(getElement())->getHostElem();
    return host ? host->getPartitionHelper()->goesToPartitionOfOtherElement(owner)
                : PartitionHelper::goesToPartitionOfOtherElement(owner);
  }
};

RUNTIME_CLASS_IMPL(StairsTriserSymbol, 2, makeADDEntry("m_hostId", &Self::m_hostId))
RUNTIME_CLASS_IMPL(StairsTriserSymbolPatternHelper, 0)
static const PurgeUnusedTestImpl<StairsTriserSymbol> triserSymbolPurgeTest;

StairsTriserSymbol::StairsTriserSymbol(const ControlledDocAccess& access, ElementId hostId)
    : ElementType(access), m_hostId(hostId) {
  getGeomStepsForWrite().addGStep(makeOwner<StairsTriserSymbolGStep>());
  // The qualified name spells out what holds in a constructor anyway: the version of this class
  // runs, not an override in a derived one.
  StairsTriserSymbol::getOrCreatePatternHelper();
}

StairsTriserSymbol* StairsTriserSymbol::create(ADocument* document, ElementId hostId, bool transient) {
  auto owned = makeOwner<StairsTriserSymbol>(document, hostId);
  // Taken before the move, after which owned is empty and the symbol is in the hands of the
  // document.
  StairsTriserSymbol* symbol = owned.get();
  if (transient) symbol->setTransientBeforeAddingToDocument();
  if (!document->addElement_impl(std::move(owned))) return nullptr;
  // Comes after the symbol has been added; one that the document refused is never registered for
  // regeneration.
  document->addDetermStepsToRegen(symbol);
  return symbol;
}

// If the symbol cannot be added, the host keeps the symbol id it had before.
void StairsTriserSymbol::createFor(StairsRunAndLanding& host, bool transient) {
  if (const StairsTriserSymbol* symbol = create(host.getDocument(), host.getId(), transient))
    host.setTriserSymId(symbol->getId());
  else
    warn("Failed to create triser symbol");
}

// Looked up by id on each call instead of being kept as a pointer, so a deleted host shows as null
// and not as a dangling pointer.
StairsRunAndLanding* StairsTriserSymbol::getHostElem() const {
  auto* host = getOther<StairsRunAndLanding>(m_hostId);
  if (!host) warn("Host element of this triser sybmol is gone");
  return host;
}

// Joins two resource strings: one that depends on whether the host is a run or a landing, and one
// shared by both.
AString StairsTriserSymbol::getName() const {
  const StairsRunAndLanding* host = getHostElem();
  if (!host) return warnAnd("Invalid host element.", AString());
  const ResourceId run{"String_Ascendra_Run", 6010}, landing{"String_Ascendra_Landing", 6322};
  return AString::formatRes(host->isRun() ? run : landing) + AString::formatRes({"String_Ascendra_InternalSym", 6323});
}

// Has two uses. With null it finishes the graphics, setting their object type and the projection
// style of the category; with an array it collects the materials of the host and leaves the
// graphics alone. The base class gets the same pointer and so works in the same mode.
Err StairsTriserSymbol::finishOrGetParents(Arr<Atom>* parents) {
  constexpr int elementObjectType = 3;
  if (!parents) {
    GRep& graphics = *getOrCreateAndAddBaseGRep();
    graphics.setObjectType(elementObjectType);
    graphics.setGStyleId(
        getDocument()->getStyleSettings().getCategoryTable().getGStyleId(getCategoryId(), GStyleKind::Projection));
  } else if (const StairsRunAndLanding* host = getHostElem()) {
    // A landing has no riser to ask about.
    const Arr<ElementId> materials =
        host->isRun() ? host->getTreadAndRiserMaterialIds() : Arr<ElementId>{host->getTreadMaterialId()};
    // An id of 0 or more becomes an element atom, so that a change to the material reaches the
    // symbol. Negative ids add no parent.
    for (ElementId material : materials)
      if (material.asInteger64() >= 0) parents->append(Atom(AtomKind::element, material));
  }
  return Element::finishOrGetParents(parents);
}

void StairsTriserSymbol::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                            ElementIdSet* weak) const {
  ElementType::addDeletionParents(args, strong, sets, weak);
  // The set is optional and may be null. With the host in it, the symbol is tied to the host when
  // that is deleted.
  if (strong) strong->insert(m_hostId);
}

// The constructor has called this once already; the test keeps a second cell from being added.
PatternHelper* StairsTriserSymbol::getOrCreatePatternHelper() {
  if (!getPatternHelper()) addCell(makeOwner<StairsTriserSymbolPatternHelper>());
  return getPatternHelperForWrite();
}

PartitionHelper* StairsTriserSymbol::getPartitionHelper() { return keepHelper<StairsTriserSymbolPartitionHelper>(); }
