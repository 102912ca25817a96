/*
 * Places a family symbol in the document and draws it there. An instance with a height parameter
 * owns a variant of its loaded symbol; a regeneration step brings that variant up to date from the
 * instance's parameters, and the graphics then refer to it. Other instances draw the loaded symbol
 * directly. Because the graphics name the shown symbol as their parent, a change of its body also
 * reaches the instance. Supports of rails are tied to the rail that owns them, for their looks,
 * their lock and the spread of their changes.
 */
#include "Sorvik/FamilyInstance.h"

#include "Lumora/GInstance.h"
#include "Lumora/GVisitor.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/RegenHelper.h"
#include "TolvaneDB/RegenStep.h"
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"

namespace {
constexpr int computedSymbolAtom = 24;

// Brings the variant of an instance up to date during regeneration. Called with an array, it only
// lists what the result rests on; called with null, it does the work.
class ComputeSymbolStep : public RegenStep {
  RUNTIME_CLASS(ComputeSymbolStep, RegenStep)
 public:
  using RegenStep::RegenStep;
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override {
    const ElementId id = getAtom().id;
    // These are the inputs that makeSymbolConsistent reads. The slope angle is not among them, so
    // a change of it alone does not call for this step. A new input there has to be added here as
    // well.
    if (parents) {
      parents->append(Atom(AtomKind::type, id));
      for (ElementId parameter :
           {FamilyInstance::heightParameter, FamilyInstance::topAngleParameter, FamilyInstance::bottomAngleParameter})
        parents->append(Atom(AtomKind::parameter, id, parameter));
      return ErrCode::ok;
    }
    // An instance that only drives a variant stays as its owner made it, also when that has no body.
    auto* instance = as<FamilyInstance>(access.getElement(id));
    if (!instance) return ErrCode::ok;
    const Err err = instance->makeSymbolConsistent(access.getDocument());
    return instance->isInvisible() ? ErrCode::ok : err;
  }
};

class InstanceMoveHelper : public WholeElementMoveHelper<FamilyInstance> {
 public:
  using WholeElementMoveHelper::WholeElementMoveHelper;
  void notifyOnLock(ADocument* document, bool locked) override {
    if (auto* module = DLLAccess_AscendraDB::getInstance(); module && FamilyUtil::isRailingSupport(getElement()))
      module->setRailSupportLockedByRail(document, getElement()->getId(), locked);
  }

 private:
  Atom getMovedAtom(const FamilyInstance& instance) const override {
    return Atom(FamilyInstance::placementAtom, instance.getId());
  }
  Err transformWhole(FamilyInstance& instance, const Trf& trf, const MovePickPredicate&) override {
    // The move is applied on top of the present placement. Only x, z and the origin are written
    // back, since getTrf derives y as the cross product of z and x.
    const Trf place = Trf::concatTrf(trf, instance.getTrf());
    instance.setRefDir(place.x);
    instance.setZAxis(place.z);
    instance.setInstanceOrigin(place.origin);
    // The setters touch only the placement atom; this mark tells a move by the user from one by
    // the owner.
    instance.markAtomTouched(AtomKind::instanceMovedByUser);
    return ErrCode::ok;
  }
};

ElementId getRailIdOfSupport(const Element* instance) {
  return FamilyUtil::isRailingSupport(instance) ? instance->getOwnerElemId() : invalidElementId;
}

class InstanceRegenHelper : public RegenHelper {
 public:
  using RegenHelper::RegenHelper;
  // Makes the look of a support follow that of its rail. For any other instance the rail id is
  // invalid and nothing is added.
  void addAppearanceParents(Arr<Atom>& parents) const override {
    if (const ElementId rail = getRailIdOfSupport(getElement()); rail.isValid())
      parents.append(Atom(AtomKind::appearance, rail));
  }
};
}  // namespace

RUNTIME_CLASS_TEST_ONLY(ComputeSymbolStep)
RUNTIME_CLASS_IMPL(FamilyInstance, 1, makeADDEntry("m_symbolId", &Self::m_symbolId),
                   makeADDEntry("m_computedSymbolId", &Self::m_computedSymbolId),
                   makeADDEntry("m_origin", &Self::m_origin), makeADDEntry("m_refDir", &Self::m_refDir),
                   makeADDEntry("m_zAxis", &Self::m_zAxis))

Owner<FamilyInstance> FamilyInstance::create(ADocument* document, const XYZ& origin, ElementId symbolId,
                                             const XYZ& refDir) {
  const auto* symbol = document->get<FamilySymbol>(symbolId);
  if (!symbol) return {};
  auto instance = makeOwner<FamilyInstance>();
  instance->setDocAccess(document);
  // The type is always a primary symbol, which changeTypeIdImpl demands as well.
  instance->m_symbolId = symbol->getPrimarySymbolId();
  instance->m_origin = origin;
  instance->setRefDir(refDir);
  // The choice made here lasts: the presence of the height parameter is what hasComputedShape
  // tests later. A symbol with ends at 0.5 and 3.5 gives a starting height of 3.
  if (symbol->getCategoryId() == FamilySymbol::balusterCategory) {
    instance->addParamDouble(heightParameter, symbol->getEnds().top - symbol->getEnds().bottom);
    for (ElementId angle : {topAngleParameter, bottomAngleParameter, slopeAngleParameter})
      instance->addParamDouble(angle, 0);
  } else {
    for (ElementId parameter : railParameters) instance->addParamDouble(parameter, 0);
  }
  return instance;
}

void FamilyInstance::setRefDir(const XYZ& direction) {
  if (XYZ unit; vecUnit(direction, unit)) setField(m_refDir, unit, placementAtom);
}

void FamilyInstance::setZAxis(const XYZ& direction) {
  if (XYZ unit; vecUnit(direction, unit)) setField(m_zAxis, unit, placementAtom);
}

// -- Symbols

FamilySymbol* FamilyInstance::getAnyFamilySymbol() const { return getOther<FamilySymbol>(m_symbolId); }
FamilySymbol* FamilyInstance::getComputedSymbol() const { return getOther<FamilySymbol>(getComputedSymbolId()); }

ElementId FamilyInstance::getComputedSymbolId() const {
  // The stored id counts only while its element exists; otherwise the loaded symbol is shown.
  return getOther<FamilySymbol>(m_computedSymbolId) ? m_computedSymbolId : m_symbolId;
}

// Makes the variant on the first call, or again if it is gone, and then lets it compute itself
// from the loaded symbol. With unchanged values computeFrom returns early, so repeated calls cost
// little.
Err FamilyInstance::makeSymbolConsistent(ADocument* document) {
  const FamilySymbol* primary = getAnyFamilySymbol();
  if (!primary || !getDocument()) return ErrCode::failed;
  if (!hasComputedShape()) return ErrCode::ok;
  if (!getOther<FamilySymbol>(m_computedSymbolId)) {
    auto variant = makeOwner<FamilySymbol>(document, primary->getCategoryId());
    variant->setOwnerElemId(getId());
    // Has to come before addElement, which takes the variant over. A transient instance thus gets
    // a transient variant.
    if (isTransient()) variant->setTransientBeforeAddingToDocument();
    setField(m_computedSymbolId, document->addElement(std::move(variant)), computedSymbolAtom);
  }
  auto* variant = getOther<FamilySymbol>(m_computedSymbolId);
  if (!variant) return ErrCode::failed;
  const ParamSet& values = getParamStore();
  // The bottom is not given and stays at the default of UprightEnds, so the height serves as the
  // top end.
  return variant->computeFrom(*primary, {.top = values.getDouble(heightParameter),
                                         .bottomAngle = values.getDouble(bottomAngleParameter),
                                         .topAngle = values.getDouble(topAngleParameter)});
}

ElementId FamilyInstance::getCategoryId() const {
  const FamilySymbol* symbol = getAnyFamilySymbol();
  return symbol ? symbol->getCategoryId() : invalidElementId;
}

bool FamilyInstance::isValidTypeImpl(const ARuntimeClass* type) const {
  return type == FamilySymbol::s_GetARunTimeClass();
}

Err FamilyInstance::changeTypeIdImpl(ElementId id, ElementId*, bool) {
  const auto* symbol = getOther<FamilySymbol>(id);
  // Within one category the parameters that were added at creation still fit. A variant is refused
  // as a type because its primary symbol is another one.
  if (symbol->getCategoryId() != getCategoryId() || symbol->getPrimarySymbolId() != id) return ErrCode::failed;
  changeField(m_symbolId, id);
  return ErrCode::ok;
}

// -- Regeneration

void FamilyInstance::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  // The step has an atom of its own, the same one that is touched when the variant's id is set.
  if (hasComputedShape()) steps.append(makeOwner<ComputeSymbolStep>(Atom(computedSymbolAtom, getId())));
  Element::getDetermRegenSteps(steps);
}

Err FamilyInstance::finishOrGetParents(Arr<Atom>* parents) {
  if (parents) {
    parents->append(Atom(AtomKind::element, getComputedSymbolId()));
  } else {
    GRep& graphics = *getOrCreateAndAddBaseGRep();
    // The node carries the symbol's id and the placement. It has to be attached before the box is
    // computed, or the box would not cover it.
    graphics.attachSubNode(makeOwner<GInstance>(InstanceInfo{getDocument(), getTrf(), getComputedSymbolId(), getId()}));
    GOutliner::computeAndSetBBox(graphics);
  }
  return Element::finishOrGetParents(parents);
}

MoveHelper* FamilyInstance::getMoveHelper() { return keepHelper<InstanceMoveHelper>(); }
RegenHelper* FamilyInstance::getRegenHelper() { return keepHelper<InstanceRegenHelper>(); }

void FamilyInstance::getNonDetermPropChildren(ElementIdSet& children) const {
  if (const ElementId rail = getRailIdOfSupport(this); rail.isValid()) children.insert(rail);
}

bool FamilyUtil::isRailingSupport(const Element* element) {
  // The class is tested too, since an element of another class could have the same category.
  return as<FamilyInstance>(element) && element->getCategoryId() == FamilySymbol::railSupportCategory;
}

void FamilyUtil::getStairsRailingSelectionFilterPath(ElementId systemCategory, ElementId partCategory,
                                                     Arr<AString>& path) {
  // The order counts: the system's category comes first, then the part's. Categories -12 and -34
  // give "-12" and "-34".
  for (ElementId category : {systemCategory, partCategory}) path.append(AString::format("%I64d", category));
}
