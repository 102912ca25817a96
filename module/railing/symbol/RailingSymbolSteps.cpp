/*
 * Names what a railing symbol depends on and runs the steps that bring it up to date.
 * getDetermRegenSteps makes a step that brings back left-out balusters and, if is9XRailing holds,
 * one that makes the sweep path; each is known by an atom with the symbol's id. The geometry step
 * lists those atoms among its parents, so it comes after them, and then picks one of three
 * generators by type version and railing. Its parents and its choice of generator must agree: a
 * generator that reads something not named as a parent would not run again when that changes.
 */
#include "railing/symbol/RailingSymbolSteps.h"

#include "Sorvik/FamilySymbol.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/PatternHelper.h"
#include "TolvaneDB/RegenStep.h"
#include "Velkin/Sketch.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingSwitches.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/symbol/OlderRailingGenerators.h"
#include "railing/symbol/TopRailShape.h"
#include "railing/type/BalusterPattern.h"
#include "railing/type/PostPattern.h"
#include "railing/type/StairsRailingAttr.h"
#include "stairs/element/StairsElement.h"

// -- Parents

namespace {

// An invalid id is left out, so callers can pass ids that may be unset, such as that of a rail
// without a profile.
void appendElementParent(ElementId id, Arr<Atom>& parents) {
  if (id.isValid()) parents.append(Atom(AtomKind::element, id));
}

void appendBalusterFamilyParents(const BaseRailingAttr& type, Arr<Atom>& parents) {
  appendElementParent(type.getBalusterFamilySymbolId(), parents);
  type.getBalusterPattern()->addPatternParents(&parents);
  type.getPostPattern()->addPatternParents(&parents);
}

// What the generators of all versions read of the type, and of the railing beside its path.
void appendRailingTypeParents(const BaseRailingSym& symbol, Arr<Atom>& parents) {
  // The symbol must have its type by now; both callers test that before they come here.
  const BaseRailingAttr& type = *symbol.getBaseRailingAttr();
  using namespace RailingTypeParameter;
  for (std::int64_t parameter : {railingHeight, balusterFamily, balusterSpacing, balusterOffset, heightAdjustmentType,
                                 heightShift, tangentSmoothing, angledSmoothing, railsConnection, railingThickness,
                                 railingWidth, balusterSpacingType, balustersPerTread})
    parents.append(Atom(AtomKind::parameter, type.getId(), parameter));
  for (int kind : {RailingTypeAtom::rails, RailingTypeAtom::balusters, RailingTypeAtom::posts})
    parents.append(Atom(kind, type.getId()));
  appendBalusterFamilyParents(type, parents);
  // The version test is part of the loop condition. For a type of version 0 it fails at i = 0 and
  // no rail is listed, while a version 1 type with 3 rails adds up to 6 atoms, a profile and a
  // material for each.
  for (int i = 0; type.getAttrVersion() >= 1 && i < type.getNumRails(); ++i) {
    appendElementParent(type.getRailProfileId(i), parents);
    appendElementParent(type.getRailMaterialId(i), parents);
  }
  for (int kind : {AtomKind::type, RailingAtom::curveOverrides}) parents.append(Atom(kind, symbol.getBaseRailingId()));
  // This is the atom of ResetBalusterDeletedFlagStep, so balusters that it brings back are
  // generated again.
  parents.append(Atom(RailingSymbolAtom::balustersRestored, symbol.getId()));
}

// Where the railing stands, apart from the shape of its host.
void appendRailingPlaceParents(const BaseRailing& railing, Arr<Atom>& parents) {
  parents.append(Atom(RailingAtom::host, railing.getId()));
  if (const Sketch* sketch = railing.getSketch()) {
    parents.append(sketch->getAtom());
    const Arr<ElementId> curves = sketch->getAllElements();
    if (!curves.empty() && !railing.isOnUnloadedLink()) parents.append(Atom(RailingAtom::transform, railing.getId()));
    if (RailingCreationOptions::displayRailingSystemOnCreation())
      for (ElementId curve : curves) appendElementParent(curve, parents);
  }
  if (railing.getAssocLevelId().isValid()) parents.append(Atom(AtomKind::levelHeight, railing.getAssocLevelId()));
  for (std::int64_t parameter :
       {RailingParameter::baseLevel, RailingParameter::baseOffset, RailingParameter::placementOffset})
    parents.append(Atom(AtomKind::parameter, railing.getId(), parameter));
}

}  // namespace

void BaseRailingSym::getRailingSymbolBaseParents(const BaseRailingSym* sym, Arr<Atom>* parents) {
  const BaseRailingAttr* type = sym ? sym->getBaseRailingAttr() : nullptr;
  // A null symbol, a symbol without its type or a null list adds nothing and gives no warning.
  if (!type || !parents) return;
  appendRailingTypeParents(*sym, *parents);
  for (const Atom& atom : {type->getBalusterLengthAtom(), type->getBalusterShapeAtom(), type->getBalusterWidthAtom(),
                           type->getOneRailOffsetAtom(), type->getRailShapeAtom()})
    parents->append(atom);
  const BaseRailing& railing = *sym->getBaseRailing();
  appendRailingPlaceParents(railing, *parents);
  // The symbol of an older stairs. Of one in edit mode, the paths: they rest until the edit ends.
  if (const auto host = RailingHostHelper::create(&railing);
      isOldStairsOrRampHost(*host) || (isComponentStairsHost(*host) && host->isHostInEditMode()))
    host->addHostParents(*parents, railing);
  else
    appendElementParent(railing.getHostId(), *parents);
  if (const PatternHelper* patterns = sym->getPatternHelper()) patterns->addGStyleParentAtoms(*parents);
}

// -- The steps before the geometry

class CreateRailingSystemPathRegenStep : public RegenStep {
  RUNTIME_CLASS(CreateRailingSystemPathRegenStep, RegenStep)
 public:
  using RegenStep::RegenStep;

  // Serves two kinds of call. With a parent list it only names what the path depends on; with null
  // it makes the path. Whatever createRailingSweepPathFromSketch reads has to be named in the
  // first branch, or a change to it would leave the path stale.
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override {
    BaseRailingSym* symbol = findSymbol(access);
    if (!symbol) return ErrCode::ok;
    const BaseRailing& railing = *symbol->getBaseRailing();
    if (parents) {
      appendRailingPlaceParents(railing, *parents);
      RailingHostHelper::create(&railing)->addHostParents(*parents, railing);
      parents->append(Atom(RailingAtom::curveOverrides, railing.getId()));
      parents->append(Atom(RailingSymbolAtom::flipped, symbol->getId()));
      // With the path goes how far beside it the railing reaches.
      parents->append(Atom(AtomKind::type, railing.getId()));
      parents->append(symbol->getBaseRailingAttr()->getRailingWidthAtom());
    } else if (railing.is9XRailing()) {
      // A path that fails stays as it is, and so does the top rail that would wake the balusters. What they stand on
      // may be another.
      if (symbol->createRailingSweepPathFromSketch()) symbol->markAtomTouched(AtomKind::redoGeometry);
    } else {
      // getDetermRegenSteps tests is9XRailing before it makes this step, so this branch is for a
      // step that meets another kind of railing all the same.
      return warnAnd("The RegenStep can be used only in the latest version of Railing.");
    }
    return ErrCode::ok;
  }

  // A stairs whose runs are yet to be fitted to its storey says so first.
  void getOrderOnlyParents(const ControlledDocAccess& access, Arr<Atom>& parents) const override {
    const BaseRailingSym* symbol = findSymbol(access);
    const StairsElement* stairs = symbol ? symbol->getBaseRailing()->getHostingStairsElement() : nullptr;
    if (stairs) parents.append(Atom(StairsAtom::memberElevations, stairs->getId()));
  }

  // While the host is not expanded, the path is left as it is. A missing symbol answers false and
  // is left to execute, which returns ok for it.
  bool isAboutToDoNothing(const ControlledDocAccess& access) const override {
    const BaseRailingSym* symbol = findSymbol(access);
    return symbol && !RailingHostHelper::create(symbol->getBaseRailing())->isHostExpanded();
  }

 private:
  BaseRailingSym* findSymbol(const ControlledDocAccess& access) const {
    // The step's atom carries the symbol's id, as given in getDetermRegenSteps. The type is tested
    // here because execute dereferences it for the width atom.
    auto* symbol = as<BaseRailingSym>(access.getElement(getAtom().id));
    return symbol && symbol->getBaseRailingAttr() ? symbol : warnAnd("Lack of Railing Symbol element.", nullptr);
  }
};

// Balusters that were left out come back once their family is there.
class ResetBalusterDeletedFlagStep : public RegenStep {
  RUNTIME_CLASS(ResetBalusterDeletedFlagStep, RegenStep)
 public:
  using RegenStep::RegenStep;

  // Called in the same two ways as the path step. The parents are the families that the type and
  // its patterns name, so a change to one of them wakes the step.
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override {
    auto* symbol = as<BaseRailingSym>(access.getElement(getAtom().id));
    if (!symbol) return ErrCode::ok;
    if (parents) {
      if (const BaseRailingAttr* type = symbol->getBaseRailingAttr()) appendBalusterFamilyParents(*type, *parents);
      return ErrCode::ok;
    }
    // Both conditions count: a marked record whose family symbol is not found stays left out, and
    // an unmarked one needs no change.
    const auto comesBack = [&](const paramsAndId& record) {
      return record.m_deleted && symbol->getOther<FamilySymbol>(record.m_famSymId);
    };
    // Searches the read-only list first and asks for the writable one only if a record will
    // change. With three records, one of them marked and with its family present, none_of is
    // false, so the step goes on and the loop clears that single mark.
    setDidNothing(std::ranges::none_of(symbol->getBalusterParamsAndIds(), comesBack));
    if (didNothing()) return ErrCode::ok;
    for (paramsAndId& record : symbol->getBalusterParamsAndIdsForWrite())
      if (comesBack(record)) record.m_deleted = false;
    return ErrCode::ok;
  }
};

RUNTIME_CLASS_TEST_ONLY(CreateRailingSystemPathRegenStep)
RUNTIME_CLASS_TEST_ONLY(ResetBalusterDeletedFlagStep)

void BaseRailingSym::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  // These atoms must stay the same as those the geometry step names as parents, or it would no
  // longer be ordered after these steps.
  steps.append(makeOwner<ResetBalusterDeletedFlagStep>(Atom(RailingSymbolAtom::balustersRestored, getId())));
  if (const BaseRailing* railing = getBaseRailing(); railing && railing->is9XRailing())
    steps.append(makeOwner<CreateRailingSystemPathRegenStep>(Atom(RailingSymbolAtom::sweepPath, getId())));
  Element::getDetermRegenSteps(steps);
}

// -- The geometry step

RUNTIME_CLASS_IMPL(BaseRailingSymBaseGStep, 1)

namespace {
// Null unless it has its railing and that its type.
BaseRailingSym* findWholeSymbol(Element* element) {
  auto* symbol = as<BaseRailingSym>(element);
  if (!symbol) return warnAnd("Where is the element of railing symbol?", nullptr);
  const BaseRailing* railing = symbol->getBaseRailing();
  // The link must hold both ways: a symbol whose railing points to another symbol is refused, just
  // as one without a railing is.
  if (!railing || railing->getBaseRailingSym() != symbol) return warnAnd("Lack of BaseRailing element.", nullptr);
  return symbol->getBaseRailingAttr() ? symbol : warnAnd("Cannot retrieve BaseRailingAttr from the Railing.", nullptr);
}

// The same bound below which appendRailingTypeParents lists no rail profiles or materials.
bool isOfOldestType(const BaseRailingSym& symbol) { return symbol.getBaseRailingAttr()->getAttrVersion() < 1; }

// The older generators read the sketch and the host themselves; that of the oldest types serves any railing.
bool followsSweepPath(const BaseRailingSym& symbol) {
  // Both must hold. A version 0 type gives false even where is9XRailing is true, and the sketch
  // and host then become direct parents of the geometry step.
  return symbol.getBaseRailing()->is9XRailing() && !isOfOldestType(symbol);
}
}  // namespace

// Null if the symbol has no such step, so callers test the result. The cast lets const methods
// such as getCurveTag update the step's table.
GeomStep* BaseRailingSym::getBaseGStep() const {
  return const_cast<BaseRailingSymBaseGStep*>(getGeomSteps().find<BaseRailingSymBaseGStep>());
}

Atom BaseRailingSym::getBaseGStepAtom() const {
  const auto* step = getGeomSteps().find<BaseRailingSymBaseGStep>();
  return step ? Atom(AtomKind::geomStep, getId(), step->getNumber()) : Atom();
}

// A change to one of these runs the step again. Where the sweep path is followed, sketch and host
// are not named, because CreateRailingSystemPathRegenStep depends on them and their changes arrive
// through the path or through the top rail that follows it. The older generators need them here
// directly.
void BaseRailingSymBaseGStep::getParents(Arr<Atom>& parents) const {
  const BaseRailingSym* symbol = findWholeSymbol(getElement());
  if (!symbol) return;
  const BaseRailing& railing = *symbol->getBaseRailing();
  if (followsSweepPath(*symbol)) {
    appendRailingTypeParents(*symbol, parents);
    // A top rail follows the path in the next round and wakes this step; until then it belongs to the old path.
    if (!railing.getTopRail().isValid()) parents.append(Atom(RailingSymbolAtom::sweepPath, symbol->getId()));
    parents.append(Atom(AtomKind::editedByUser, railing.getId()));
  } else {
    BaseRailingSym::getRailingSymbolBaseParents(symbol, &parents);
    TopRailShape::appendPathParents(railing, parents);
  }
  parents.append(Atom(RailingAtom::continuousRailIds, railing.getId()));
  TopRailShape::appendParents(railing, parents);
}

// These parents settle the order but do not wake the step. With a valid top rail, getParents
// leaves out the sweep path atom, so it is named here to make the step wait for the new path.
void BaseRailingSymBaseGStep::getOrderOnlyParents(Arr<Atom>& parents) const {
  const BaseRailingSym* symbol = findWholeSymbol(getElement());
  if (!symbol) return;
  parents.append(Atom(RailingSymbolAtom::sweepPath, symbol->getId()));
  TopRailShape::appendPathParents(*symbol->getBaseRailing(), parents);
  // Balusters stand on the supports as they are once they are cut and trimmed.
  const StairsElement* stairs = symbol->getBaseRailing()->getHostingStairsElement();
  // A railing that is not on such a stairs has no supports to wait for.
  if (!stairs) return;
  parents.append(Atom(AtomKind::groupMembers, stairs->getId()));
  for (ElementId support : stairs->getStairsSupports()) parents.append(Atom(AtomKind::solidsDone2, support));
}

Err BaseRailingSymBaseGStep::regen(Element* element) {
  BaseRailingSym* symbol = findWholeSymbol(element);
  // Still ok, since findWholeSymbol has already warned of what is lacking.
  if (!symbol) return ErrCode::ok;
  // The oldest types must be taken out first: followsSweepPath is false for them too, so they
  // would otherwise reach the V8X generator. Version 0 thus gives Sym3X on any railing, while
  // version 1 gives the sweep path generator if is9XRailing is true and the V8X one if it is
  // false.
  if (isOfOldestType(*symbol)) return generateRailingAndBalustersSym3X(*symbol, getReuseLevel());
  return followsSweepPath(*symbol) ? symbol->generateRailingAndBalustersSym()
                                   : symbol->generateRailingAndBalustersSymV8X();
}

// Only the generator that follows the sweep path needs it to exist, so only there does a missing
// path skip the step, with a warning. For the other generators, and for an incomplete symbol, the
// answer is false and regen decides.
bool BaseRailingSymBaseGStep::isAboutToDoNothing() const {
  const BaseRailingSym* symbol = findWholeSymbol(getElement());
  return symbol && followsSweepPath(*symbol) && !symbol->getRailingSweepPath() &&
         warnAnd("Railing sweep path should be calculated first.", true);
}

// True in just the case where regenBaseRailingSymGrep attaches no baluster copies and sets no
// style.
bool BaseRailingSymBaseGStep::isNecessaryParentOfFinish(const Element*) const {
  const auto* symbol = as<BaseRailingSym>(getElement());
  return symbol && symbol->shouldUse51code();
}
