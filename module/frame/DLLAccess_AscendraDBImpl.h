#pragma once
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"

// The module's side of the service; it holds no data. An operation is declared here, as an override, and defined in the
// source file of the class that does its work. What is not declared here answers as a host without the module does.
class DLLAccess_AscendraDBImpl : public DLLAccess_AscendraDB {
 public:
  bool isStairsType(const Element* element) const override;
  bool isStairsRun(const Element* element) const override;
  bool isStairsLanding(const Element* element) const override;
  bool isStairsElement(const Element* element) const override;
  ElementId getStairsIdOfComponent(const Element* element) const override;
  bool isStairsComponentOrSupport(const ElemRecAccess& record) const override;
  bool isStairsComponentForTempDimCache(const Element* element) const override;
  ElementId getStairsIdForEdit(const ControlledDocAccess& access, ElementId groupMember, ElementId id) const override;
  bool isAMemberOfMultistoryStairs(const Element* element, ElementId* multistoryStairs) const override;
  void correctDefaultStairsRunType(ADocument* document) override;
};
