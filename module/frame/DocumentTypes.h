#pragma once
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ElementType.h"
#include "frame/TypeKind.h"
#include "frame/Warn.h"

class ElementTracking;

// Making and finding the types of a document.

// Puts a new type into the document under the name of the resource and queues its first steps; false when the document
// does not take it.
bool addType(ADocument& document, Owner<ElementType> type, const ResourceId& name);

// Null, after a debug warning, without a document or when it takes nothing.
template <class T, class... Arguments>
T* createType(ADocument* document, const ResourceId& name, const Arguments&... arguments) {
  if (!document) return warnAnd<T*>("Should not happen.", nullptr);
  auto type = makeOwner<T>(ControlledDocAccess(document), arguments...);
  T* const created = type.get();
  return addType(*document, std::move(type), name) ? created : warnAnd<T*>("Should not happen", nullptr);
}

// Documents of older releases may lack their element tracking.
ElementTracking* getTracking(const ADocument* document);  // null after a debug warning
ElementTracking* getOrCreateElementTracking(ADocument* document, int infoType);
// From now on the document knows which types of the kind it holds; false, after a debug warning, when it cannot.
bool trackTypes(ADocument* document, const TypeKind& kind);
bool areTypesTracked(const ADocument* document, const TypeKind& kind);  // false without a document
// In ascending order; none while the kind is not tracked.
ElementIdSet getTrackedTypes(const ADocument* document, ElementId category);
inline ElementIdSet getTrackedTypes(const ADocument* document, const TypeKind& kind) {
  return getTrackedTypes(document, kind.category);
}

// The oldest type of the kind that is a T and passes the test; invalid when there is none.
template <class T, class Test>
ElementId findFirstType(const ADocument* document, const TypeKind& kind, const Test& test) {
  for (ElementId id : getTrackedTypes(document, kind))
    if (const T* type = document->get<T>(id); type && test(*type)) return id;
  return invalidElementId;
}
