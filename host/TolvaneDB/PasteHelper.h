#pragma once
#include "Tarvek/Err.h"
#include "TolvaneDB/CopyArgs.h"
#include "TolvaneDB/ElementHelper.h"
#include "TolvaneDB/PickPredicate.h"

struct ResourceId;
class ADocument;

// Says more about a refused copy: whether the element may be copied at all.
struct CanCopyArgs {
  bool isCopyable = true;
};

// Where the copies went: old ids and their new ones.
struct FindNewHostArgs {
  crs::Map<ElementId, ElementId> newIds;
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
  // On the element that takes the place of an old one.
  virtual void preserveDataOnReplace(const Element* /*old*/, const crs::Map<ElementId, ElementId>& /*newIds*/) {}
};
