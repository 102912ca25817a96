#pragma once
#include "Tarvek/ElementId.h"
#include "Tarvek/RuntimeClass.h"

// An element of this document, or of one that is linked to it.
struct HostOrLinkElementId {
  RUNTIME_RECORD(HostOrLinkElementId, NoBase)
 public:
  ElementId id;  // in this document: the element, or the link instance

  HostOrLinkElementId() = default;
  explicit HostOrLinkElementId(ElementId id, ElementId foreignId = invalidElementId)
      : id(id), m_foreignReference(foreignId.asInteger64()) {}
  bool operator==(const HostOrLinkElementId&) const = default;

  ElementId getForeignId() const { return ElementId(m_foreignReference); }  // invalid when it is not linked
  bool isLinked() const { return getForeignId().isValid(); }
  ElementId getOwnId() const { return isLinked() ? getForeignId() : id; }  // in the document that holds the element
  // Another element of that document, through the same link.
  HostOrLinkElementId withOwnId(ElementId other) const {
    return isLinked() ? HostOrLinkElementId(id, other) : HostOrLinkElementId(other);
  }

 private:
  std::int64_t m_foreignReference = invalidElementId.asInteger64();  // a number, so that no copy takes it for an id
};
