#include "frame/DocumentTypes.h"

#include "TolvaneDB/ElementTracking.h"
#include "frame/Warn.h"

bool addType(ADocument& document, Owner<ElementType> type, const ResourceId& name) {
  AString text;
  text.loadString(name);
  type->setName(text);
  const ElementId id = document.addSymbol(std::move(type));
  return id.isValid() && document.addDetermStepsToRegen(document.getElement(id)) == ErrCode::ok;
}

static ElementTracking* findTracking(const ADocument* document) {
  return document ? as<ElementTracking>(document->getAppInfo(AppInfoType::elementTracking)) : nullptr;
}

ElementTracking* getTracking(const ADocument* document) {
  ElementTracking* tracking = findTracking(document);
  return tracking ? tracking : warnAnd("Fail to get ElementTracking", nullptr);
}

bool areTypesTracked(const ADocument* document, const TypeKind& kind) {
  const ElementTracking* tracking = findTracking(document);
  return tracking && tracking->trackingElementType(kind.category);
}

ElementTracking* getOrCreateElementTracking(ADocument* document, int infoType) {
  if (!document->getAppInfo(infoType)) document->addAppInfo(makeOwner<ElementTracking>());
  return as<ElementTracking>(document->getAppInfo(infoType));
}

bool trackTypes(ADocument* document, const TypeKind& kind) {
  ElementTracking* tracking = getTracking(document);
  if (!tracking) return false;
  tracking->trackElementType(kind.category);
  tracking->updateTracking();
  return true;
}

ElementIdSet getTrackedTypes(const ADocument* document, ElementId category) {
  const ElementTracking* tracking = getTracking(document);
  return tracking ? tracking->getAllOpenedElemsOfType(category).value_or(ElementIdSet()) : ElementIdSet();
}
