/*
 * Keeps the parameter ids bound to each category in one AppInfo object of the document. Reading
 * does not create that object; adding the first binding does.
 */
#include "TolvaneDB/ParamBindings.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/AppInfo.h"

namespace {
class ParamBindings : public AppInfo {
  RUNTIME_CLASS(ParamBindings, AppInfo)
 public:
  int getInfoType() const override { return AppInfoType::paramBindings; }

  crs::Map<ElementId, ElementIdSet> byCategory;
};
}  // namespace

RUNTIME_CLASS_IMPL(ParamBindings, 1, makeADDEntry("byCategory", &Self::byCategory))

Arr<ElementId> getParamBindings(const ADocument& document, ElementId category) {
  Arr<ElementId> ids;
  const auto* bindings = as<ParamBindings>(document.getAppInfo(AppInfoType::paramBindings));
  // Without the object, or without an entry for the category, the list stays empty.
  if (const ElementIdSet* bound = bindings ? bindings->byCategory.lookup(category) : nullptr)
    for (ElementId id : *bound) ids.append(id);
  return ids;
}

void addParamBinding(ADocument& document, ElementId category, ElementId parameter) {
  if (!document.getAppInfo(AppInfoType::paramBindings)) document.addAppInfo(makeOwner<ParamBindings>());
  auto* bindings = as<ParamBindings>(document.getAppInfo(AppInfoType::paramBindings));
  if (!bindings) return;
  // Must stay ahead of the change to the map.
  bindings->preTouchAppInfo();
  // A category's first binding creates its set; a repeated one leaves the set as it was.
  bindings->byCategory[category].insert(parameter);
}
