#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/DataDictionary.h"
#include "Tarvek/DebugModes.h"
#include "Tarvek/Owner.h"
#include "Tarvek/StoredObject.h"

class ADocument;
class Element;

// How a module brings the documents of older releases up to date. It registers its upgrades by static objects; a stored
// document names those that it has behind it, and gets the others while it loads (see UpgradeSequence).

namespace DebugModes {
extern DebugMode LoadCorruptFiles;
}

class DocumentUpgradeContext {
 public:
  explicit DocumentUpgradeContext(ADocument* document) : m_document(document) {}
  ADocument* getDocument() const { return m_document; }

 private:
  ADocument* m_document;
};

// What the operations of an upgrader answer. All values but one go on: an upgrade fails by throwing, which ends the
// load.
namespace UpgradeControl {
inline constexpr int goOn = 0;
inline constexpr int skipStage = 2;  // from documentUpgrade: neither the elements nor the end follow
}  // namespace UpgradeControl

// The document is modifiable and records no undo. Solids and graphics are made after the last upgrade, and then what
// the upgraders touched regenerates.
class DocumentUpgrader {
 public:
  virtual ~DocumentUpgrader() = default;
  virtual int documentUpgrade(DocumentUpgradeContext&) { return UpgradeControl::goOn; }
  // For the elements that were there after documentUpgrade and still are, in ascending order of their ids.
  virtual int singleElementUpgrade(DocumentUpgradeContext&, Element*) { return UpgradeControl::goOn; }
  virtual int documentUpgradeEnd(DocumentUpgradeContext&) { return UpgradeControl::goOn; }
};

// Makes the upgrader of a named upgrade, one for each load.
class DocumentUpgradeKeeper {
 public:
  using Factory = std::function<Owner<DocumentUpgrader>()>;
  explicit DocumentUpgradeKeeper(Factory factory) : m_factory(std::move(factory)) {}
  DocumentUpgradeKeeper(const DocumentUpgradeKeeper&) = delete;

  // The upgrader that will run in this load, in which hooks of retired fields collect their data; the key is that of
  // their context. Null outside a load and when the document has the upgrade behind it.
  DocumentUpgrader* getOrCreateMethodsForCurrentUpgrade(UpgradeKey key) const;
  Owner<DocumentUpgrader> create() const { return m_factory(); }

 private:
  Factory m_factory;
};

// Which elements a stage is given: those of a class, derived ones included.
struct ElemIterTest {
  const ARuntimeClass* elementClass = nullptr;  // none: all
};
template <class Class, int = 1, int = 1>
struct RestrictedElemIterTest : ElemIterTest {
  RestrictedElemIterTest() : ElemIterTest{Class::s_GetARunTimeClass()} {}
};

// An upgrader with its elements. Upgrader and keeper are static objects of the module; the kind decides nothing.
struct DocumentUpgradeStage {
  DocumentUpgradeStage(DocumentUpgrader& upgrader, int kind = 1, ElemIterTest test = {})
      : upgrader(&upgrader), kind(kind), test(test) {}
  DocumentUpgradeStage(const DocumentUpgradeKeeper& keeper, int kind = 1, ElemIterTest test = {})
      : keeper(&keeper), kind(kind), test(test) {}

  DocumentUpgrader* upgrader = nullptr;
  const DocumentUpgradeKeeper* keeper = nullptr;
  int kind;
  ElemIterTest test;
};

// A numbered upgrade. These run first, in ascending order.
class RegisterDocumentUpgrade : public Registered<RegisterDocumentUpgrade> {
 public:
  RegisterDocumentUpgrade(int number, int subNumber, std::vector<DocumentUpgradeStage> stages)
      : number(number, subNumber), stages(std::move(stages)) {}

  const std::pair<int, int> number;
  const std::vector<DocumentUpgradeStage> stages;
};

// Other upgrades know a named one by its name, documents by its GUID. `runOn` decides nothing.
struct DocumentUpgradeHandle {
  const char* name;
  int release;
  const char* guid;
  int runOn = 0;
};

// A named upgrade. It runs after its prerequisites; of those that are free, the lower release and then the earlier
// registration goes first.
class RegisterDagDocumentUpgrade : public Registered<RegisterDagDocumentUpgrade> {
 public:
  using Prerequisites = std::function<void(Arr<AString>& names)>;  // may be null
  RegisterDagDocumentUpgrade(const DocumentUpgradeHandle& handle, Prerequisites prerequisites,
                             const DocumentUpgradeStage& stage)
      : handle(handle), guid(handle.guid), prerequisites(std::move(prerequisites)), stage(stage) {}

  const DocumentUpgradeHandle handle;
  const GUIDvalue guid;
  const Prerequisites prerequisites;
  const DocumentUpgradeStage stage;
};

// A named upgrade in one static object, for the usual case:
//   const NamedUpgrade<MyUpgrader> myUpgrade({"MyUpgrade", 5, "3CD38653-..."}, {DocUpgrades::Other.name});
template <class Upgrader>
class NamedUpgrade {
 public:
  explicit NamedUpgrade(const DocumentUpgradeHandle& handle, std::vector<const char*> after = {})
      : m_registration(
            handle, [after](Arr<AString>& names) { names.insert(names.end(), after.begin(), after.end()); }, m_keeper) {
  }
  // See DocumentUpgradeKeeper::getOrCreateMethodsForCurrentUpgrade.
  Upgrader* getUpgrader(UpgradeKey key) const {
    return static_cast<Upgrader*>(m_keeper.getOrCreateMethodsForCurrentUpgrade(key));
  }

 private:
  DocumentUpgradeKeeper m_keeper{[] { return makeOwner<Upgrader>(); }};
  RegisterDagDocumentUpgrade m_registration;
};

// Called before each load reads anything, in order of registration.
class RegisterPreDocLoadCallback : public Registered<RegisterPreDocLoadCallback> {
 public:
  explicit RegisterPreDocLoadCallback(std::function<void()> callback) : callback(std::move(callback)) {}
  const std::function<void()> callback;
};

// The host's own upgrades. They have no work here, where every category exists from the start.
namespace DocUpgrades {
inline constexpr DocumentUpgradeHandle Add2013StairsSubCategories{"Add2013StairsSubCategories", 5,
                                                                  "6D0B7A52-3E0F-4C47-9A61-0B1C5E7D2A01"};
inline constexpr DocumentUpgradeHandle Add2013RailingSubCategories{"Add2013RailingSubCategories", 5,
                                                                   "6D0B7A52-3E0F-4C47-9A61-0B1C5E7D2A02"};
inline constexpr DocumentUpgradeHandle Add2013RailingCutSubCategories{"Add2013RailingCutSubCategories", 5,
                                                                      "6D0B7A52-3E0F-4C47-9A61-0B1C5E7D2A03"};
}  // namespace DocUpgrades

// A new category takes over what the document keeps for an older one. The two numbers decide nothing.
struct CategoryCopy {
  ElementId target, source;
  int styles = 3, visibility = 0;
};
void copyCategory(DocumentUpgradeContext& context, const std::vector<CategoryCopy>& copies);
