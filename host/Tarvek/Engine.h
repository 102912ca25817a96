#pragma once
#include <functional>

#include "Tarvek/AObject.h"
#include "Tarvek/Set.h"
#include "Tarvek/StoredObject.h"

struct ADDEntry;

// The operations over the field tables. Undo, copying, saving, loading and the search for references all go
// through them; no class writes code of its own for any of these.

// A new object of the same class with deep copies of all stored fields. Other members stay at their defaults.
Owner<AObject> cloneObject(const AObject& object);
template <class T>
Owner<T> cloneAs(const T& object) {
  return Owner<T>(static_cast<T*>(cloneObject(object).relinquish()));
}

// The same into an object of the same class, which keeps its address and its other members.
void assignFields(AObject& to, const AObject& from);
void takeFields(AObject& to, AObject& from);  // the other one is given up, which saves the copies

StoredObject storeObject(const AObject& object);
// What older data needs waits in the context: call its runUpgrades() when all objects are read.
Owner<AObject> loadObject(const StoredObject& stored, LoadContext& context);

// The entry of the first field that breaks its rule, at any depth; null when the object can be stored and loaded again.
const ADDEntry* findFault(const AObject& object);

// Gets the address of one stored value; answers whether it changed it.
using ValueVisitor = std::function<bool(void*)>;
// Calls the visitor with every stored value of the class at any depth. Sets and maps are put in order again after a
// change; of equal keys the first one stays. Answers whether anything changed.
bool visitValues(AObject& object, const ARuntimeClass* valueClass, const ValueVisitor& visitor);
// The same for reading.
void readValues(const AObject& object, const ARuntimeClass* valueClass, const std::function<void(const void*)>& reader);

// Replaces the ids that the map knows; all others stay.
bool remapElementIds(AObject& object, const crs::Map<ElementId, ElementId>& newIds);

// The class under which visitValues finds fields of type ADocument*. They are not stored; whoever adds an object to a
// document sets them.
ARuntimeClass* documentLinkClass();

// The same operations by record, for value objects and other classes outside the AObject tree. `object` is the address
// of the most derived object.
namespace engine {
void assignParts(const ARuntimeClass* record, void* to, const void* from);
void takeParts(const ARuntimeClass* record, void* to, void* from);
void storeParts(const ARuntimeClass* record, const void* object, StoredObject& out);
void loadParts(const ARuntimeClass* record, void* object, const StoredObject& stored, LoadContext& context);
bool visitParts(const ARuntimeClass* record, void* object, const ARuntimeClass* valueClass,
                const ValueVisitor& visitor);
const ADDEntry* findFault(const ARuntimeClass* record, const void* object);
// An object of the stored class, which must be a kind of `declared`.
Owner<AObject> loadNew(const ARuntimeClass* declared, const StoredObject& stored, LoadContext& context);
void warnEqualKeys();
}  // namespace engine
