#include "TolvaneDB/Element.h"

#include "Lumora/GRep.h"
#include "Lumora/Pick.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/ADumpContext.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/FamilyHelper.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/ParamBindings.h"
#include "TolvaneDB/PartitionHelper.h"
#include "TolvaneDB/PasteHelper.h"
#include "TolvaneDB/UndoStack.h"

namespace {
constexpr ElementId phaseCreatedParameter(-1012100);
constexpr ElementId phaseDemolishedParameter(-1012101);
constexpr ElementId designOptionParameter(-1012200);

ElementId idOrInvalid(const ParameterValue* value) {
  return value && value->isElementId() ? value->asElementId() : invalidElementId;
}
}  // namespace

RUNTIME_CLASS_IMPL(Element, 1, makeADDEntry("m_flags", &Self::m_flags),
                   makeADDEntry("m_ownerElemId", &Self::m_ownerElemId),
                   makeADDEntry("m_ownerViewId", &Self::m_ownerViewId),
                   makeADDEntry("m_assocLevelId", &Self::m_assocLevelId), makeADDEntry("m_params", &Self::m_params),
                   makeADDEntry("m_cells", &Self::m_cells), makeADDEntry("m_geomSteps", &Self::m_geomSteps),
                   afterLoad(+[](Self& element) {  // what is stored is there to stay
                     element.setFlag(ElementFlag::Transient, false);
                     element.setFlag(ElementFlag::Moribund, false);
                   }))

Element::Element() = default;
Element::Element(const ControlledDocAccess& access) : m_document(access.getDocument()) {}
Element::~Element() = default;

void Element::fieldsReplaced() { adoptParts(); }

void Element::adoptParts() {
  for (auto& cell : m_cells) cell->m_element = this;
  if (!m_geomSteps) return;
  for (auto& step : m_geomSteps->m_steps) {
    step->m_element = this;
    step->setIdCounter(&m_geomSteps->m_idCounter);
  }
}

// -- Services

void Element::preTouchElement() {
  ADocument* document = getDocument();
  if (!document) return;
  document->undoStack().recordChange(*this);
  document->onElementChanged(m_id);
}

void Element::markAtomTouched(int kind, std::int64_t third) {
  if (ADocument* document = getDocument()) document->markAtomTouched(kind, m_id, third);
}

void Element::setFlag(ElementFlag flag, bool on) {
  const unsigned bit = 1u << static_cast<int>(flag);
  changeField(m_flags, on ? m_flags | bit : m_flags & ~bit);
}

void Element::makePermanent(ADocument* document) {
  if (!isTransient()) return;
  setFlag(ElementFlag::Transient, false);
  if (document) document->notifyEditMode(*this, false);
}

Err Element::changeTypeId(ElementId typeId, ElementId* newElementId) {
  if (typeId.isValid() && typeId == getTypeId()) return ErrCode::ok;
  const Element* type = getOtherElement(typeId);
  const Err err = type && isValidTypeImpl(type->getRuntimeClass_()) ? changeTypeIdImpl(typeId, newElementId, false)
                                                                    : ErrCode::failed;
  if (err == ErrCode::ok)
    markAtomTouched(AtomKind::type);
  else if (ADocument* document = getDocument())
    reportRefusal(*document);
  return err;
}

Err Element::makeConsistent(ADocument* document) { return document->regeneration().makeConsistent(m_id); }

void Element::dumpElem(ADumpContext& context) const {
  context.print("%s %I64d\n", getRuntimeClass_()->getClassName(), getId());
}

bool Element::isElemPick(const Pick& pick) const {
  return pick.getEntries().count() == 1 && !pick.isSubPick() && pick.first()->getElementId() == m_id;
}

// -- Parameters

ElementId Element::getPhaseCreated_() const { return idOrInvalid(m_params.get(phaseCreatedParameter)); }
ElementId Element::getPhaseDemolished_() const { return idOrInvalid(m_params.get(phaseDemolishedParameter)); }
void Element::setPhaseCreated_(ElementId phase) { addParamElementId(phaseCreatedParameter, phase); }
void Element::setPhaseDemolished_(ElementId phase) { addParamElementId(phaseDemolishedParameter, phase); }

PhaseStatus Element::getElementPhaseStatus(ElementId phase) const {
  const ElementId created = getPhaseCreated_(), demolished = getPhaseDemolished_();
  if (!phase.isValid() || !created.isValid()) return PhaseStatus::None;
  if (phase < created) return PhaseStatus::Future;
  if (phase == created) return phase == demolished ? PhaseStatus::Temporary : PhaseStatus::New;
  if (!demolished.isValid() || phase < demolished) return PhaseStatus::Existing;
  return phase == demolished ? PhaseStatus::Demolished : PhaseStatus::Past;
}

ElementId Element::getDesignOptionId() const { return idOrInvalid(m_params.get(designOptionParameter)); }

void Element::setDesignOptionId(ElementId id) {
  if (id.isValid())
    addParamElementId(designOptionParameter, id);
  else
    removeParam(designOptionParameter);
}

bool Element::canReferenceOneWayGivenDesignOptionRules(const Element& referenced) const {
  const ElementId option = referenced.getDesignOptionId();
  return !option.isValid() || option == getDesignOptionId() || canRefViolateDesignOptionRules(&referenced);
}

Arr<ElementId> Element::listAllParams() const {
  Arr<ElementId> ids;
  listParams(ids);
  return ids;
}

Err Element::getParameterValueAtoms_(ElementId id, Arr<Atom>& atoms) const {
  atoms.append(Atom(AtomKind::parameter, m_id, id));
  return ErrCode::ok;
}

void Element::enterParam(ElementId id, const ParameterValue& value) {
  if (const ParameterValue* old = m_params.get(id); old && old->isEqual(value)) return;
  preTouchElement();
  m_params.add(id, value);
  markAtomTouched(AtomKind::parameter, id);
}
void Element::addParamInt(ElementId id, int value) { enterParam(id, IntegerParameterValue(value)); }
void Element::addParamDouble(ElementId id, double value) { enterParam(id, DoubleParameterValue(value)); }
void Element::addParamElementId(ElementId id, ElementId value) { enterParam(id, ElementIdParameterValue(value)); }
void Element::addParamAString(ElementId id, const AString& value) { enterParam(id, StringParameterValue(value)); }

void Element::removeParam(ElementId id) {
  if (!m_params.get(id)) return;
  preTouchElement();
  m_params.remove(id);
  markAtomTouched(AtomKind::parameter, id);
}

void Element::listParams(Arr<ElementId>& ids) const {
  for (ElementId id : m_params.getIds()) ids.append(id);
  for (const auto& cell : m_cells) cell->listParams_(ids);
}

Owner<ParameterValue> Element::getParameterValueImpl(ElementId id) const {
  for (const auto& cell : m_cells)
    if (Owner<ParameterValue> value = cell->getParameterValue_(id)) return value;
  const ParameterValue* value = m_params.get(id);
  return value ? makeOwner<ParameterValue>(*value) : Owner<ParameterValue>();
}

Err Element::setParameterValueImpl(ElementId id, const ParameterValue& value) {
  for (auto& cell : m_cells)
    if (const Err err = cell->setParameterValue_(id, value); err != ErrCode::missing) return err;
  const auto isBound = [&] {
    return getDocument() && std::ranges::count(getParamBindings(*getDocument(), getCategoryId()), id);
  };
  if (!m_params.get(id) && !isBound()) return ErrCode::missing;
  enterParam(id, value);
  return ErrCode::ok;
}

bool Element::isParameterModifiableImpl(ElementId id) const {
  for (const auto& cell : m_cells)
    if (const int opinion = cell->isParameterModifiable_(id); opinion >= 0) return opinion;
  return true;
}

bool Element::isValidParameterValueImpl(ElementId id, const ParameterValue& value,
                                        Owner<FailureMessage>* failure) const {
  for (const auto& cell : m_cells)
    if (const int opinion = cell->isValidParameterValue_(id, value, failure); opinion >= 0) return opinion;
  return true;
}

// -- Cells and groups

Cell* Element::addCell_impl(Owner<Cell> cell) {
  if (!cell || getUniqueCell(cell->getUniqueCellClassVirtual())) return nullptr;
  preTouchElement();
  cell->m_element = this;
  m_cells.append(std::move(cell));
  return m_cells.back().get();
}

Owner<Cell> Element::removeCell(const ARuntimeClass* uniqueClass) {
  for (std::size_t i = 0; i < m_cells.size(); ++i) {
    if (m_cells[i]->getUniqueCellClassVirtual() != uniqueClass) continue;
    preTouchElement();
    Owner<Cell> cell = std::move(m_cells[i]);
    m_cells.removeAt(i);
    cell->m_element = nullptr;
    return cell;
  }
  return {};
}

const Cell* Element::getUniqueCell(const ARuntimeClass* uniqueClass) const {
  for (const auto& cell : m_cells)
    if (cell->getUniqueCellClassVirtual() == uniqueClass || cell->isKindOf(uniqueClass)) return cell.get();
  return nullptr;
}

Cell* Element::getUniqueCellFW(const ARuntimeClass* uniqueClass) {
  auto* cell = const_cast<Cell*>(getUniqueCell(uniqueClass));
  if (cell) preTouchElement();
  return cell;
}

const GroupHelper* Element::getGroupHelper() const { return getCell<GroupHelper>(); }
GroupHelper* Element::getGroupHelperForWrite() { return getCellForWrite<GroupHelper>(); }

// -- Geometry

const GeomStepList& Element::getGeomSteps() const {
  static const GeomStepList none;
  return m_geomSteps ? *m_geomSteps : none;
}

GeomStepList& Element::getGeomStepsForWrite() {
  preTouchElement();
  if (!m_geomSteps) m_geomSteps = makeOwner<GeomStepList>();
  m_geomSteps->m_owner = this;
  return *m_geomSteps;
}

// -- Helpers

MoveHelper* Element::getMoveHelper() { return keepHelper<MoveHelper>(); }
PasteHelper* Element::getPasteHelper() { return keepHelper<PasteHelper>(); }
PartitionHelper* Element::getPartitionHelper() { return keepHelper<PartitionHelper>(); }
FamilyHelper* Element::getFamilyHelper() { return keepHelper<FamilyHelper>(); }

Err Element::move(const XYZ& vector, Arr<Atom>* atoms) {
  Trf trf;
  trf.setToTranslation(vector);
  return getMoveHelper()->genericTrfImpl(nullptr, {}, TrfInfo(trf), atoms);
}

Err Element::movePick(const XYZ& vector, const Pick& pick, Arr<Atom>* atoms) {
  if (!pick.isSubPick()) return move(vector, atoms);
  Trf trf;
  trf.setToTranslation(vector);
  return getMoveHelper()->genericTrfImpl(&pick, {}, TrfInfo(trf), atoms);
}

// -- Regeneration, deletion, copying

void Element::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  for (const auto& cell : m_cells) cell->getDetermRegenSteps(*this, steps);
}

void Element::propagateStep(const Atom& fired, RegenStepRepository& repository, bool flag, int level) {
  for (std::size_t i = 0; i < m_cells.size(); ++i) m_cells[i]->propagateStep(*this, fired, repository, flag, level);
}

Err Element::finishOrGetParents(Arr<Atom>* parents) {
  if (parents)
    for (const auto& cell : m_cells) cell->addFinishParents(*parents);
  return ErrCode::ok;
}

void Element::getAllAtoms(Arr<Atom>& atoms) const {
  for (const auto& cell : m_cells) cell->getAllAtoms(atoms);
}

void Element::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                 ElementIdSet* weak) const {
  if (strong)
    for (ElementId id : {m_ownerElemId, m_ownerViewId, getTypeId()})
      if (id.isValid()) strong->insert(id);
  for (const auto& cell : m_cells) cell->addDeletionParents(args, strong, sets, weak);
  for (const auto& step : getGeomSteps().all()) step->addDeletionParentsGStep(args, strong, weak);
}

void Element::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted, ADocument* document) {
  for (std::size_t i = 0; i < m_cells.size(); ++i) m_cells[i]->updateForDeletion(args, isDeleted, document);
  Arr<int> obsolete;
  for (const auto& step : getGeomSteps().all())
    if (step->goesWith(isDeleted)) obsolete.append(step->getNumber());
  for (int number : obsolete) getGeomStepsForWrite().removeGStep(number);
}

void Element::addCopyChildren(const CopyArgs& args, ElementIdSet& children) const {
  for (const auto& cell : m_cells) cell->addCopyChildren(args, children);
}

Owner<GRep> Element::generateGRep(const DBView&, bool*) const { return {}; }
