#pragma once
#include "TolvaneDB/ElementType.h"

// The one type of the multistory stairs of a document. It has no data.
class MultistoryStairsType : public ElementType {
  RUNTIME_CLASS(MultistoryStairsType, ElementType)
 public:
  using ElementType::ElementType;
  static void addDefaultMultistoryStairsType(ADocument* document);

  AString getFamilyName() const;
  void getFamilyNameAndPartitionType(AString& name, int* partitionType = nullptr,
                                     TransferStandardsOptions* options = nullptr) const override;
};
