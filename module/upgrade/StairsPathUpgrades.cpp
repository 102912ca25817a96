// The path types of older documents get a text type.
#include "TolvaneDB/DocumentUpgrade.h"
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"

namespace {

struct InitializeTextTypeForStairsPathTypeUpgrader : DocumentUpgrader {
  int documentUpgrade(DocumentUpgradeContext& context) override {
    DLLAccess_AscendraDB::getInstance()->resetStairsPathTypeTextTypes(context.getDocument());
    return UpgradeControl::goOn;
  }
};

const NamedUpgrade<InitializeTextTypeForStairsPathTypeUpgrader> pathTextTypeUpgrade(
    {"InitializeTextTypeForStairsPathType", 5, "47B733C0-782E-4CA8-999C-35F6AE11AABA"});

}  // namespace
