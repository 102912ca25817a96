#pragma once
#include <optional>

#include "TolvaneDB/AppInfo.h"
#include "TolvaneDB/Cell.h"

// Which types of a category exist. A category that is not tracked answers none; a tracked one a set, perhaps empty,
// that follows added, deleted and undone types at once.
class ElementTracking : public AppInfo {
  RUNTIME_CLASS(ElementTracking, AppInfo)
 public:
  int getInfoType() const override { return AppInfoType::elementTracking; }

  bool trackingElementType(ElementId category, int = 2) const { return m_categories.contains(category); }
  void trackElementType(ElementId category, int = 2);
  void updateTracking() {}  // nothing waits here
  std::optional<ElementIdSet> getAllOpenedElemsOfType(ElementId category, int = 2) const;

 private:
  ElementIdSet m_categories;
};
