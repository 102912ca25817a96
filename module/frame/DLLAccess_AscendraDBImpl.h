#pragma once
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"

// The module's side of the service; it holds no data. An operation is declared here, as an override, and defined in the
// source file of the class that does its work. What is not declared here answers as a host without the module does.
class DLLAccess_AscendraDBImpl : public DLLAccess_AscendraDB {
 public:
  bool isStairsComponentForTempDimCache(const Element* element) const override;
  bool isStairsType(const Element* element) const override;
  void correctDefaultStairsRunType(ADocument* document) override;
};
