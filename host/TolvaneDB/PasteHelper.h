#pragma once
#include "Tarvek/Err.h"
#include "TolvaneDB/CopyArgs.h"
#include "TolvaneDB/ElementHelper.h"
#include "TolvaneDB/PickPredicate.h"

struct ResourceId;
class ADocument;

// How the elements are taken, and more about a refusal: whether the element may be copied at all.
struct CanCopyArgs {
  bool isCopyable = true;
  ElementCuttingOptions cutting;
};

// Where the copies went, and where they may look for the parents that stayed behind.
struct FindNewHostArgs {
  crs::Map<ElementId, ElementId> newIds;  // old ids and their new ones
  ElementIdSet parents;                   // those that stayed behind
  bool canKeepDummyHost = true;

  ElementId getSameDocOriginalParentId(ElementId parent) const {
    return parents.contains(parent) ? parent : invalidElementId;
  }
};

// How an element is copied and pasted.
class PasteHelper : public ElementHelper {
 public:
  static constexpr HelperKind kind = HelperKind::Paste;
  using ElementHelper::ElementHelper;

  // False refuses the whole copy.
  virtual bool canCopyInternal(const PickPredicate& /*copied*/, ResourceId* /*reason*/, CanCopyArgs*) const {
    return true;
  }
  // On the copy, once all copies stand in the document.
  virtual Err updateAfterPasteInto(ADocument*, const ElementIdSet& /*copies*/, const ElementIdSet& /*originals*/,
                                   const UpdateAfterPasteArgs&) {
    return ErrCode::ok;
  }

  // -- A paste into another place: parents that the copy names but does not take along, and their replacement
  virtual void addDummyParents(ElementIdSet*) const {}
  virtual Err replaceDummyParents(ADocument*, const ElementIdSet& /*dummies*/, const FindNewHostArgs*) {
    return ErrCode::ok;
  }
  virtual bool retainAsParentInCuttingImpl() const { return true; }
  // What stands for the element in another document, and for what it owns in the other element; invalid for nothing.
  virtual ElementId getMatchingElementInOtherDocument(const ADocument&) const { return invalidElementId; }
  virtual ElementId getMatchingOwnedElement(ElementId /*owned*/, const Element& /*other*/) const {
    return invalidElementId;
  }
  // On the element that takes the place of an old one.
  virtual void preserveDataOnReplace(const Element* /*old*/, const crs::Map<ElementId, ElementId>& /*newIds*/) {}
};
