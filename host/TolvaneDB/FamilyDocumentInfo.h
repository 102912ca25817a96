#pragma once
#include "TolvaneDB/AppInfo.h"

// A document that has it is that of a family, not a project.
class FamilyDocumentInfo : public AppInfo {
  RUNTIME_CLASS(FamilyDocumentInfo, AppInfo)
 public:
  static constexpr int infoType = 9;
  int getInfoType() const override { return infoType; }
};
