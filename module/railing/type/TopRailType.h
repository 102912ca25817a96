#pragma once
#include "railing/type/ContinuousRailType.h"

// The type of top rails. Their height is that of the railing type.
class TopRailType : public ContinuousRailType {
  RUNTIME_CLASS(TopRailType, ContinuousRailType)
 public:
  TopRailType() = default;  // for loading
  TopRailType(const ControlledDocAccess& access, const Values& values) : ContinuousRailType(access, values) {}

  // Extended to the wall at both ends, without transitions.
  static TopRailType* create(ADocument* pADoc);
  static TopRailType* create(ADocument* ADoc, const Values& values);
  // Centred on the path; when the project has no top rail type.
  static void addDefaultTopRailType(ADocument* pADoc);
  static bool symbolTest(const ARuntimeClass* record) { return record->isKindOf(s_GetARunTimeClass()); }

 protected:
  const TypeKind& getKind() const override { return TypeKinds::topRail; }
  std::optional<Family> getFamily() const override;
  void listParams(Arr<ElementId>& ids) const override;
};
