#include "frame/CopiesInViews.h"

#include "TolvaneDB/ADocument.h"
#include "Velkin/DBView.h"

void showAsOriginals(ADocument& document, const crs::Map<ElementId, ElementId>& copiedIds) {
  for (DBView* view : document.all<DBView>())
    for (const auto& [original, copied] : copiedIds) {
      view->setElementHidden(copied, view->isElementHidden(original));
      view->setStyleOverride(copied, view->getStyleOverride(original));
    }
}
