#pragma once
#include "frame/TypeKind.h"
#include "railing/rail/ContinuousRail.h"

class TopRail : public ContinuousRail {
  RUNTIME_CLASS(TopRail, ContinuousRail)
 public:
  TopRail() = default;  // for loading
  TopRail(const ControlledDocAccess& access, ElementId railingId, ElementId typeId)
      : ContinuousRail(access, railingId, typeId, RailIndex::Top, true) {}

  // Without a path, and unknown to the railing. Null when the id names no railing.
  static TopRail* create(ADocument* pADoc, ElementId railingId, ElementId typeId, bool dummy = false,
                         bool transient = false);
  static TopRail* create(ADocument* pADoc, ElementId railingId, bool dummy);  // of the default type

  ElementId getCategoryId() const override { return TypeKinds::topRail.category; }
  void dumpElem(ADumpContext& context) const override;

 protected:
  bool isValidTypeImpl(const ARuntimeClass* type) const override;
};
