// Default types of stairs and of what belongs to them.
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ElementTracking.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "TolvaneDB/SymbolIdMgrTable.h"
#include "frame/DocumentTypes.h"
#include "frame/Warn.h"
#include "stairs/annotation/CutMarkType.h"
#include "stairs/annotation/StairsPathType.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/multistory/MultistoryStairsType.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/support/StairsSupportType.h"

namespace {

ElementId warnAndFindNone(const AString& text) { return warnAnd(text, invalidElementId); }

}  // namespace

ElementId StairsUtils::getDefaultTypeId_(const ADocument* document, const TypeKind& kind) {
  if (!document) return warnAndFindNone("Invalid arguments!");
  if (const ElementId id = getSymbolIdMgr(document)->getDefaultElementTypeId(kind.group); id.isValid()) return id;
  const ElementTracking* tracking = getTracking(document);
  if (!tracking) return invalidElementId;
  const auto types = tracking->getAllOpenedElemsOfType(kind.category);
  if (!types) return warnAndFindNone(AString::format("ElementTracking is not tracking %s type.", kind.word));
  if (types->empty()) return warnAndFindNone(AString::format("Fail to get %s type.", kind.categoryName));
  return (*types)[0];
}

// The category also holds the types of older stairs.
ElementId StairsUtils::getDefaultStairsTypeId(const ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  const ElementId registered = getSymbolIdMgr(pADoc)->getDefaultElementTypeId(TypeKinds::stairs.group);
  if (pADoc->get<StairsType>(registered)) return registered;
  const ElementTracking* tracking = getTracking(pADoc);
  if (!tracking) return invalidElementId;
  if (!tracking->trackingElementType(TypeKinds::stairs.category))
    return warnAndFindNone("ElementTracking is not tracking stairs type.");
  const ElementId oldest = findFirstType<StairsType>(pADoc, TypeKinds::stairs, [](const auto&) { return true; });
  return oldest.isValid() ? oldest : warnAndFindNone("Fail to get stairs type.");
}

ElementId StairsUtils::getDefaultStairsLandingTypeId(const ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  return getDefaultTypeId_(pADoc, TypeKinds::landing);
}

ElementId StairsUtils::getDefaultStairsSupportTypeId(const ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  return getDefaultTypeId_(pADoc, TypeKinds::support);
}

ElementId StairsUtils::getDefaultStairsRunTypeId(const ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  return getDefaultTypeId_(pADoc, TypeKinds::run);
}

ElementId StairsUtils::getDefaultStairsCutMarkTypeId(const ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  return getDefaultTypeId_(pADoc, TypeKinds::cutMark);
}

ElementId StairsUtils::getDefaultStairsPathTypeId(const ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  return getDefaultTypeId_(pADoc, TypeKinds::stairsPath);
}

ElementId StairsUtils::getDefaultMultistoryStairsTypeId(const ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  const int group = TypeKinds::multistoryStairs.group;
  const ElementId id = getSymbolIdMgr(pADoc)->getDefaultElementTypeId(group);
  const Element* type = pADoc->getElement(id);
  const SymbolIdMgrTableInit* table = SymbolIdMgrTableInit::find(group);
  return type && table && type->isKindOf(table->getTypeClass()) ? id : invalidElementId;
}

void StairsUtils::ensureMultistoryStairsTypeExist(ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  if (!getDefaultMultistoryStairsTypeId(pADoc).isValid()) MultistoryStairsType::addDefaultMultistoryStairsType(pADoc);
}

bool StairsUtils::doesStairsRelatedTypesExist(const ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  return !getTrackedTypes(pADoc, TypeKinds::run).empty();
}

void StairsUtils::ensureStairsRelatedTypesExist(ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  if (!doesStairsRelatedTypesExist(pADoc)) populateStairsRelatedTypes(pADoc);
}

// Stairs types name the others, so they come last.
void StairsUtils::populateStairsRelatedTypes(ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  CutMarkType::addDefaultCutMarkType(pADoc);
  StairsPathType::addDefaultStairsPathTypes(pADoc);
  StairsSupportType::addDefaultStairsSupportTypes(pADoc);
  StairsRunType::addDefaultStairsRunTypes(pADoc);
  StairsLandingType::addDefaultStairsLandingTypes(pADoc);
  StairsType::addDefaultStairsTypes(pADoc);
}

bool StairsUtils::isValidProfile(const ControlledConstDocAccess& access, ElementId id, bool singleLoop, int usage,
                                 bool allowNone) {
  if (id == invalidElementId) return allowNone;
  const auto* symbol = as<FamilySymbol>(access.getElement(id));
  if (!symbol || symbol->getCategoryId() != FamilySymbol::profileCategory) return false;
  if (singleLoop && symbol->numProfileLoops() > 1) return false;
  return usage == 0 || symbol->getProfileUsage() == 0 || symbol->getProfileUsage() == usage;
}
