#pragma once
#include <map>
#include <set>

#include "Tarvek/AObject.h"
#include "Tarvek/ElementId.h"
#include "Tarvek/Err.h"
#include "TolvaneDB/AUnits.h"
#include "TolvaneDB/Cell.h"
#include "TolvaneDB/Regeneration.h"

class AppInfo;
class Dependents;
class EditModeMgr;
class Element;
class ElementType;
class FailureMessage;
class Islands;
class PostedWarning;
class StoredReader;
class StoredWriter;
class StyleSettings;
class TypesByCategory;
class UndoStack;
struct LoadContext;

// The name is a label for the journal.
struct RegenerateOptions {
  const char* name = "";
  RegenerateOptions(const char* name = "") : name(name) {}
};

// A table of elements. Ids start at 1, rise and are never used again, so "first" and "oldest" mean the smallest id.
// Elements refer to each other by id and look each other up at every use; a missing element is normal.
class ADocument {
 public:
  explicit ADocument(DisplayUnitSystem units = DisplayUnitSystem::Imperial);
  ~ADocument();
  ADocument(const ADocument&) = delete;

  // -- Elements
  // Null for negative, unknown and deleted ids. A moribund element is still answered.
  Element* getElement(ElementId id) const;
  template <class T>
  T* get(ElementId id) const {
    return as<T>(getElement(id));
  }
  // All elements in ascending order of their ids.
  const std::map<ElementId, Owner<Element>>& elements() const;
  // Those of a class, derived ones included, in the same order; without a walk over the document.
  std::vector<ElementId> idsOf(const ARuntimeClass* elementClass) const;
  template <class T>
  Arr<T*> all() const;
  std::vector<ElementId> typeIdsOf(ElementId category) const;  // the same for the element types of a category
  Dependents& dependents() const { return *m_dependents; }
  Islands& islands() const { return *m_islands; }

  // Refused, and the object destroyed, when it is null or the document cannot be written.
  bool addElement_impl(Owner<Element> element, ElementId = invalidElementId);
  ElementId addElement(Owner<Element> element);
  ElementId addSymbol(Owner<ElementType> type, ElementId = invalidElementId);
  ElementId getNextElementId() const { return ElementId(m_nextId); }  // of the next element that is added

  // At once. Unknown ids and an empty set are fine; a read-only document throws InvalidOperationException.
  void deleteElementAndChildren(ElementId id);
  void deleteElementsAndChildren(const ElementIdSet& ids);
  void deleteElementsAndChildren_(const ElementIdSet& ids) { deleteElementsAndChildren(ids); }
  // At the end of the round, or of the next one.
  void deleteElementDeferred(ElementId id);
  void deleteElementsDeferred(const ElementIdSet& ids);
  // For an element that finds, when it is finished, that it has lost its place. What stands within a command or a
  // catch-up is no end yet: there it stays, and is finished once more before the commit.
  void deleteUnlessMended(ElementId id);

  // -- Regeneration
  void markAtomTouched(int kind, ElementId id, std::int64_t third = -1);
  void markAtomTouched(int kind, ElementId id, ElementId third) { markAtomTouched(kind, id, third.asInteger64()); }
  Err addDetermStepsToRegen(const Element* element, AtomPredicate filter = nullptr);
  void postAfterExecutionCallback(Owner<AfterExecutionCallback> callback);
  Err regenerate(const RegenerateOptions& options = {});  // the commit of a transaction does it, too
  void clearRegenSteps() {}  // only work of the open transaction is pending there, and it must still run
  RegenStepRepository& getRegenStepRepository() { return m_regeneration->repository(); }
  Regeneration& regeneration() const { return *m_regeneration; }

  // -- Undo
  UndoStack& undoStack() const { return *m_undo; }
  bool undo();                // false when there is nothing to undo, a transaction is open or the document is read-only
  bool isModifiable() const;  // writable, and a transaction is open or the document is loading
  bool isReadOnly() const { return m_isReadOnly; }
  void setReadOnly(bool on) { m_isReadOnly = on; }
  bool isLoading() const { return m_isLoading; }

  // -- Failures and warnings
  void postFailure(Owner<FailureMessage> message);
  void postError(Owner<FailureMessage> message);
  // Failures posted without a transaction, warnings of committed ones, and the errors for which a commit was refused.
  const std::vector<std::shared_ptr<FailureMessage>>& reportedFailures() const { return m_reportedFailures; }
  std::vector<std::shared_ptr<FailureMessage>>& reportedFailures() { return m_reportedFailures; }

  // -- Application information: one object a type
  AppInfo* getAppInfo(int type) const;
  void addAppInfo(Owner<AppInfo> info);
  EditModeMgr* getOpenEditMode() const;
  Arr<const EditModeMgr*> getEditModes() const;  // open or not
  bool isElementModifiable(ElementId id) const;  // by the user, as the open edit mode sees it
  bool inStairsEditMode() const;

  // -- Settings (FamilyDocumentInfo.cpp)
  DisplayUnitSystem getDisplayUnitSystem_() const { return m_units.getDisplayUnitSystem_(); }
  const AUnits& getAUnits_() const { return m_units; }
  StyleSettings& getStyleSettings() const { return *m_styles; }
  bool isFamilyOwned() const;                   // see FamilyDocumentInfo
  bool isLinked() const { return m_isLinked; }  // loaded into another document, which only reads it
  // The view in which the user works, or none; it is neither stored nor undone.
  ElementId getCurrentViewId() const { return m_currentViewId; }
  void setCurrentViewId(ElementId id) { m_currentViewId = id; }

  // -- Storing (DocumentStore.cpp): one file a document, replaced in one go
  void save(const std::string& path) const;  // throws InvalidOperationException; the old file is then as it was
  // Throws InvalidOperationException without a readable file, and CorruptDataException for a damaged one.
  static std::unique_ptr<ADocument> load(const std::string& path);
  std::string toBytes() const;
  static std::unique_ptr<ADocument> fromBytes(std::string_view bytes);

 private:
  friend class Dependents;
  friend class Element;
  friend class LinkType;
  friend class UndoStack;
  friend class Regeneration;

  // Undo takes elements out and puts them back under their id.
  Owner<Element> takeOut(ElementId id);
  void putBack(Owner<Element> element);
  void onElementChanged(ElementId id);                   // with each announcement, addition and rollback
  void restoreAppInfo(int type, const AObject* fields);  // null: it was added and goes
  void notifyEditMode(const Element& element, bool isAddition);
  void linkToDocument(AObject& object);
  void write(StoredWriter writer) const;
  void readContent(StoredReader& reader, LoadContext& context);

  std::map<ElementId, Owner<Element>> m_elements;
  std::map<const ARuntimeClass*, std::set<ElementId>> m_idsByClass;
  Arr<ElementId>* m_lookups = nullptr;  // while an element is asked: receives the ids that it looks up
  std::map<int, Owner<AppInfo>> m_appInfos;
  std::int64_t m_nextId = 1;
  AUnits m_units;
  ElementId m_currentViewId;
  bool m_isReadOnly = false, m_isLoading = false, m_isLinked = false;
  std::vector<std::shared_ptr<FailureMessage>> m_reportedFailures;
  std::unique_ptr<StyleSettings> m_styles;
  std::unique_ptr<Dependents> m_dependents;
  std::unique_ptr<TypesByCategory> m_typesByCategory;
  std::unique_ptr<Islands> m_islands;
  std::unique_ptr<Regeneration> m_regeneration;
  std::unique_ptr<UndoStack> m_undo;
};

template <class T>
Arr<T*> ADocument::all() const {
  Arr<T*> found;
  for (ElementId id : idsOf(T::s_GetARunTimeClass())) found.append(static_cast<T*>(getElement(id)));
  return found;
}
