#pragma once
#include "Tarvek/HostOrLinkElementId.h"
#include "Tarvek/Trf.h"
#include "TolvaneDB/ElementType.h"

// Another document that this one refers to. That document is not stored with it: the application finds and loads it.
class LinkType : public ElementType {
  RUNTIME_CLASS(LinkType, ElementType)
 public:
  LinkType();
  explicit LinkType(const ControlledDocAccess& access);
  ~LinkType() override;

  // From now on it is read-only; none unloads. Undo does not take this back.
  void load(std::unique_ptr<ADocument> document);
  ADocument* getLinkedDocument() const { return m_linked.get(); }  // null while it is not loaded

 private:
  std::unique_ptr<ADocument> m_linked;
};

// A linked document at one place of the building. Its elements can be annotated; views do not draw them.
class LinkInstance : public Element {
  RUNTIME_CLASS(LinkInstance, Element)
 public:
  LinkInstance() = default;
  // The transform shifts, and turns about the vertical; any other throws.
  LinkInstance(const ControlledDocAccess& access, ElementId typeId, const Trf& trf);

  ADocument* getLinkedDocument() const;
  const Trf& getTrf() const { return m_trf; }  // from the linked document into this one
  Err transform(const Trf& trf);
  MoveHelper* getMoveHelper() override;
  Err finishOrGetParents(Arr<Atom>* parents) override;

 protected:
  ElementId getTypeId_() const override { return m_typeId; }

 private:
  ElementId m_typeId;
  Trf m_trf;
};

// Null also for an element of a document that is not loaded.
const Element* getElementFromCorrectDocument(const ControlledConstDocAccess& access, const HostOrLinkElementId& id);
// The identity for an element of this document.
Trf getLinkTransform(const ControlledConstDocAccess& access, const HostOrLinkElementId& id);
// The view itself for an element of its document. For a linked one, a view that belongs to no document and sees the
// linked one from where this view sees it; null when that is not loaded.
std::shared_ptr<const DBView> getDBViewForElement(const HostOrLinkElementId& id, const DBView& view);
