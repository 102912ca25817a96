#pragma once
#include "TolvaneDB/ElementHelper.h"

// What the selector of types may offer for an element.
class FamilyHelper : public ElementHelper {
 public:
  static constexpr HelperKind kind = HelperKind::Family;
  using ElementHelper::ElementHelper;

  virtual bool allowFamilyChange() const { return false; }
  virtual bool allowsTypeChange() const { return false; }
};
