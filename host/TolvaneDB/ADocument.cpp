/*
 * Owns the elements and the application information of a document and passes each change on to the
 * services that follow it. Elements enter through putBack and leave through takeOut, which keep
 * the class index in step and tell islands, regeneration, dependents and the category index.
 * Additions and deletions are also recorded for undo, after a check that writing is allowed.
 * Lookups go through the islands first. Deletions asked for while a regeneration node runs are put
 * off.
 */
#include "TolvaneDB/ADocument.h"

#include "Lumora/GRep.h"
#include "Tarvek/Engine.h"
#include "TolvaneDB/Deletion.h"
#include "TolvaneDB/Dependents.h"
#include "TolvaneDB/EditModeMgr.h"
#include "TolvaneDB/ElemRecAccess.h"
#include "TolvaneDB/ElementTracking.h"
#include "TolvaneDB/ElementType.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/Islands.h"
#include "TolvaneDB/StyleSettings.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "TolvaneDB/TypesByCategory.h"
#include "TolvaneDB/UndoStack.h"

ADocument::ADocument(DisplayUnitSystem units)
    : m_units(units),
      m_styles(std::make_unique<StyleSettings>()),
      m_dependents(std::make_unique<Dependents>(*this)),
      m_typesByCategory(std::make_unique<TypesByCategory>(*this)),
      m_islands(std::make_unique<Islands>(*this)),
      m_regeneration(std::make_unique<Regeneration>(*this)),
      m_undo(std::make_unique<UndoStack>(*this)) {
  // addAppInfo asks the undo stack whether writing is allowed, and no transaction can be open yet.
  // The guard therefore has to stand before the two additions.
  const UnrecordedWrites ofConstruction(*this);
  addAppInfo(makeOwner<SymbolIdMgr>());
  addAppInfo(makeOwner<ElementTracking>());
}

// Elements may look at the document's services while they die.
ADocument::~ADocument() {
  const Islands::Pause pause(*this);
  m_elements.clear();
}

// -- Elements

Element* ADocument::getElement(ElementId id) const {
  // The id is noted even when no such element exists, so a listener also learns of lookups that
  // failed.
  if (m_lookups) m_lookups->append(id);
  // The islands come before the search, so no iterator is held while they work.
  m_islands->beforeUseOf(id);
  const auto found = m_elements.find(id);
  return found == m_elements.end() ? nullptr : const_cast<Element*>(found->second.get());
}

const std::map<ElementId, Owner<Element>>& ADocument::elements() const {
  // A caller that gets the whole map may read any element, so all islands are built first.
  m_islands->buildAll();
  return m_elements;
}

std::vector<ElementId> ADocument::idsOf(const ARuntimeClass* elementClass) const {
  std::vector<ElementId> found;
  for (const auto& [actualClass, ids] : m_idsByClass) {
    if (!actualClass->isKindOf(elementClass)) continue;
    const auto middle = static_cast<std::ptrdiff_t>(found.size());
    found.insert(found.end(), ids.begin(), ids.end());
    // Joins two ascending runs into one, so the result is in order of id across classes. With 2, 7
    // found so far and 3, 5 added, middle is 2 and the result is 2, 3, 5, 7. Derived classes are
    // included.
    std::inplace_merge(found.begin(), found.begin() + middle, found.end());
  }
  return found;
}

std::vector<ElementId> ADocument::typeIdsOf(ElementId category) const { return m_typesByCategory->find(category); }

bool ADocument::addElement_impl(Owner<Element> owned, ElementId) {
  // A refused element is destroyed when this returns, since the call has already taken ownership.
  if (!owned || m_isReadOnly) return false;
  m_undo->checkWritable();
  if (!m_regeneration->isRunning()) m_islands->buildAll();  // their steps might find it
  // The reference stays valid after the move below, because only the ownership passes to the map.
  Element& element = *owned;
  // The id has to be set before putBack, which files the element under it.
  element.m_id = ElementId(m_nextId++);
  linkToDocument(element);
  putBack(std::move(owned));
  m_undo->recordAddition(element.getId());
  m_regeneration->onElementAdded(element.getId());
  notifyEditMode(element, true);
  return true;
}

ElementId ADocument::addElement(Owner<Element> element) {
  // The pointer is taken before the move empties the owner. It is used only on success, when the
  // document keeps the element alive.
  const Element* added = element.get();
  return addElement_impl(std::move(element)) ? added->getId() : invalidElementId;
}

ElementId ADocument::addSymbol(Owner<ElementType> type, ElementId) { return addElement(std::move(type)); }

Owner<Element> ADocument::takeOut(ElementId id) {
  m_islands->beforeChangeOf(id);
  auto node = m_elements.extract(id);
  // The services are told even when the id was unknown; only the class index needs the element
  // itself.
  m_regeneration->onElementRemoved(id);
  m_dependents->onChanged(id);
  m_typesByCategory->onChanged(id);
  if (node.empty()) return {};
  m_idsByClass[node.mapped()->getRuntimeClass_()].erase(id);
  return std::move(node.mapped());
}

void ADocument::putBack(Owner<Element> element) {
  // Copied first, because the owner is empty once it has moved into the map. The services are told
  // last, when a lookup already finds the element.
  const ElementId id = element->getId();
  element->m_document = this;
  m_idsByClass[element->getRuntimeClass_()].insert(id);
  m_elements.insert_or_assign(id, std::move(element));
  onElementChanged(id);
}

void ADocument::onElementChanged(ElementId id) {
  m_islands->beforeChangeOf(id);
  m_regeneration->onElementChanged(id);
  m_dependents->onChanged(id);
  m_typesByCategory->onChanged(id);
}

void ADocument::linkToDocument(AObject& object) {
  // Finds the fields of the object that hold a document pointer and sets each to this document.
  // Elements and application information both pass through here when they are added.
  visitValues(object, documentLinkClass(), [this](void* value) {
    *static_cast<ADocument**>(value) = this;
    return false;
  });
}

static void checkDeletionIsAllowed(const ADocument& document, const ElementIdSet& ids) {
  // Deleting nothing is allowed even in a read-only document and does not throw.
  if (ids.empty()) return;
  if (document.isReadOnly())
    throw InvalidOperationException(FUNCTION_ID, "Elements of a read-only document cannot be deleted.");
  document.undoStack().checkWritable();
}

void ADocument::deleteElementAndChildren(ElementId id) { deleteElementsAndChildren({id}); }

void ADocument::deleteElementsAndChildren(const ElementIdSet& ids) {
  checkDeletionIsAllowed(*this, ids);
  // While a node runs, the ids are only handed to the regeneration. Otherwise each element is
  // taken out at once and its ownership goes to the undo stack.
  if (m_regeneration->isNodeRunning())
    deleteElementsDeferred(ids);
  else
    deleteElements(*this, ids, [this](ElementId id) { m_undo->recordDeletion(takeOut(id)); });
}

void ADocument::deleteElementDeferred(ElementId id) { deleteElementsDeferred({id}); }
void ADocument::deleteElementsDeferred(const ElementIdSet& ids) {
  checkDeletionIsAllowed(*this, ids);
  m_regeneration->deleteDeferred(ids);
}

void ADocument::deleteUnlessMended(ElementId id) {
  // Inside an open subtransaction the element is left in doubt with the regeneration; otherwise
  // its deletion is queued.
  m_undo->isSubTransactionOpen() ? m_regeneration->leaveInDoubt(id) : deleteElementDeferred(id);
}

// -- Regeneration

void ADocument::markAtomTouched(int kind, ElementId id, std::int64_t third) {
  m_regeneration->markAtomTouched(Atom(kind, id, third));
}

Err ADocument::addDetermStepsToRegen(const Element* element, AtomPredicate filter) {
  // The document must hold this very object under its id. Null, a copy or an element of another
  // document fails.
  if (!element || getElement(element->getId()) != element) return ErrCode::failed;
  m_regeneration->queue(element->getId(), std::move(filter));
  return ErrCode::ok;
}

void ADocument::postAfterExecutionCallback(Owner<AfterExecutionCallback> callback) {
  m_regeneration->post(std::move(callback));
}

Err ADocument::regenerate(const RegenerateOptions&) { return m_regeneration->regenerate(); }

// -- Undo, failures

bool ADocument::undo() { return !m_isReadOnly && m_undo->undo(); }

// Loading counts as modifiable without a transaction, but read-only overrides both.
bool ADocument::isModifiable() const { return !m_isReadOnly && (m_isLoading || m_undo->isTransactionOpen()); }

void ADocument::postFailure(Owner<FailureMessage> message) {
  if (!message) return;
  // Shared from here on, because the regeneration and the failure list both receive the message.
  const std::shared_ptr<FailureMessage> posted(message.relinquish());
  m_regeneration->onFailurePosted(posted);
  // Without an open transaction there is nothing to hold the failure, so the document lists it
  // itself.
  FailureList& failures = m_undo->isTransactionOpen() ? m_undo->failures() : m_reportedFailures;
  // Checks post again in every pass; an equal message that waits is replaced.
  for (auto& failure : failures) {
    if (!failure->isSameFailure(*posted)) continue;
    // The newer message takes the old one's place, so the order of the list stays as it was.
    failure = posted;
    return;
  }
  failures.push_back(posted);
}

void ADocument::postError(Owner<FailureMessage> message) { postFailure(std::move(message)); }

// -- Application information

AppInfo* ADocument::getAppInfo(int type) const {
  const auto found = m_appInfos.find(type);
  return found == m_appInfos.end() ? nullptr : const_cast<AppInfo*>(found->second.get());
}

void ADocument::addAppInfo(Owner<AppInfo> info) {
  // There is one object for each type. A second one is dropped without a word, before the undo
  // stack is asked.
  if (!info || getAppInfo(info->getInfoType())) return;
  m_undo->checkWritable();
  info->m_document = this;
  linkToDocument(*info);
  m_undo->recordAddition(info->getInfoType());
  // std::move is only a cast here; the object changes hands inside emplace, after getInfoType has
  // been read.
  m_appInfos.emplace(info->getInfoType(), std::move(info));
}

void ADocument::restoreAppInfo(int type, const AObject* fields) {
  // Null fields mean that the object did not exist in the state to be restored. Otherwise the
  // values are written into the existing object, so pointers to it stay valid.
  if (!fields)
    m_appInfos.erase(type);
  else if (AppInfo* info = getAppInfo(type))
    assignFields(*info, *fields);
}

EditModeMgr* ADocument::getOpenEditMode() const {
  for (const auto& [type, info] : m_appInfos)
    if (auto* mode = as<EditModeMgr>(getAppInfo(type)); mode && mode->inEditMode()) return mode;
  return nullptr;
}

bool ADocument::inStairsEditMode() const {
  const auto* mode = as<EditModeMgr>(getAppInfo(AppInfoType::stairsEditMode));
  return mode && mode->inEditMode();
}

Arr<const EditModeMgr*> ADocument::getEditModes() const {
  // Collects closed modes as well as open ones.
  Arr<const EditModeMgr*> modes;
  for (const auto& [type, info] : m_appInfos)
    if (const auto* mode = as<EditModeMgr>(info.get())) modes.append(mode);
  return modes;
}

bool ADocument::isElementModifiable(ElementId id) const {
  const EditModeMgr* mode = getOpenEditMode();
  // With no mode open, the answer is yes for any id, without a lookup.
  return !mode || mode->isElementModifiable(ElemRecAccess(this, id), true);
}

void ADocument::notifyEditMode(const Element& element, bool isAddition) {
  EditModeMgr* mode = getOpenEditMode();
  if (!mode) return;
  if (isAddition)
    mode->onElementAddition(element.getId(), this);
  else
    mode->onElementSetTransient(element.getId(), this);
}
