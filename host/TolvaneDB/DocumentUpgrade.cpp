#include "TolvaneDB/DocumentUpgrade.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/StyleSettings.h"
#include "TolvaneDB/UpgradeSequence.h"

REGISTERED_LIST(RegisterDocumentUpgrade)
REGISTERED_LIST(RegisterDagDocumentUpgrade)
REGISTERED_LIST(RegisterPreDocLoadCallback)

static const NamedUpgrade<DocumentUpgrader> stairsSubCategoriesUpgrade(DocUpgrades::Add2013StairsSubCategories),
    railingSubCategoriesUpgrade(DocUpgrades::Add2013RailingSubCategories),
    railingCutSubCategoriesUpgrade(DocUpgrades::Add2013RailingCutSubCategories);

DocumentUpgrader* DocumentUpgradeKeeper::getOrCreateMethodsForCurrentUpgrade(UpgradeKey key) const {
  return key ? key->upgraderOf(*this) : nullptr;
}

void copyCategory(DocumentUpgradeContext& context, const std::vector<CategoryCopy>& copies) {
  if (!context.getDocument()) return;
  CategoryTable& categories = context.getDocument()->getStyleSettings().getCategoryTable();
  for (const CategoryCopy& copy : copies) categories.setMaterialId(copy.target, categories.getMaterialId(copy.source));
}
