#pragma once
#include "frame/TypeKind.h"
#include "railing/rail/ContinuousRail.h"

// A rail beside the railing's path, held by supports.
class HandRail : public ContinuousRail {
  RUNTIME_CLASS(HandRail, ContinuousRail)
 public:
  HandRail() = default;  // for loading
  HandRail(const ControlledDocAccess& access, ElementId railingId, ElementId typeId, RailIndex::Enum railNum)
      : ContinuousRail(access, railingId, typeId, railNum, true) {}

  // Without a path, and unknown to the railing. Null when the id names no railing.
  static HandRail* create(ADocument* pADoc, ElementId railingId, ElementId typeId, RailIndex::Enum railNum) {
    return create(pADoc, railingId, typeId, false, false, railNum);
  }
  static HandRail* create(ADocument* pADoc, ElementId railingId, ElementId typeId, bool dummy, bool transient,
                          RailIndex::Enum railNum);
  static HandRail* create(ADocument* pADoc, ElementId railingId, RailIndex::Enum railNum, bool dummy);  // default type

  ElementId getCategoryId() const override { return TypeKinds::handRail.category; }
  void dumpElem(ADumpContext& context) const override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;

 protected:
  bool isValidTypeImpl(const ARuntimeClass* type) const override;
};
