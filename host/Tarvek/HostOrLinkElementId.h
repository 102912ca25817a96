#pragma once
#include "Tarvek/ElementId.h"
#include "Tarvek/RuntimeClass.h"

// An element of this document or of one that is linked to it by a foreign reference.
struct HostOrLinkElementId {
  RUNTIME_CLASS(HostOrLinkElementId, NoBase)
 public:
  ElementId id;
  ElementId foreignReference;  // invalid: this document

  HostOrLinkElementId() = default;
  explicit HostOrLinkElementId(ElementId id, ElementId foreignReference = invalidElementId)
      : id(id), foreignReference(foreignReference) {}
  bool operator==(const HostOrLinkElementId&) const = default;
};
