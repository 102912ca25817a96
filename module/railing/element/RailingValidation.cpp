#include "railing/element/RailingValidation.h"

#include "Drumvel/Floor.h"
#include "Drumvel/SweepHost.h"
#include "Drumvel/VWall.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "frame/TypeKind.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingSwitches.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsMembership.h"

namespace {

constexpr ElementId siteCategory{-2001340};

bool isSurfaceRailingHost(const Element* element) {
  if (!element) return warnAnd("Invalid element.", false);
  return as<VWall>(element) || as<SweepHost>(element) || as<RoofBase>(element) || as<Toposolid>(element) ||
         as<FaceToposolid>(element) || RailingValidation::isSiteHost(element);
}

// Of the element itself: a railing does not stand for its host here.
Owner<RailingHostHelper> makeHelperOf(const Element* element) {
  return RailingHostHelper::create(as<BaseRailing>(element) ? nullptr : element);
}

}  // namespace

bool RailingValidation::isValidNewHost(const ControlledDocAccess& access, ElementId id) {
  const Element* element = access.getElement(id);
  if (!element) return false;
  if (as<StairsRunAndLanding>(element))
    return !DebugModes::ForceVer8Railings.isOn() && !MultistoryStairsMembership::isAMember(element);
  const auto host = makeHelperOf(element);
  if (isWholeStairsOrRampHost(*host) || as<Floor>(element)) return !host->isHostInEditMode();
  return isSurfaceRailingHost(element);
}

bool RailingValidation::isValidNewHost(const ControlledDocAccess& access, const Pick& pick) {
  const ElementId id = pick.first() ? pick.first()->getElementId() : invalidElementId;
  if (!DebugModes::ForceVer8Railings.isOn() && pick.getSubelement() != -1)
    return as<StairsElement>(access.getElement(id));
  return pick.getEntries().count() == 1 && !pick.isSubPick() && isValidNewHost(access, id);
}

bool RailingValidation::isValidNewHostAllowNone(const Element* railing, ElementId hostId) {
  checks(FUNCTION_ID).notNull(railing, "railing");
  return hostId == invalidElementId || isValidNewHost(railing->getDocAccess(), hostId);
}

bool RailingValidation::hostHasNoTreadStringer(const ControlledDocAccess& access, ElementId id) {
  const Element* element = access.getElement(id);
  return makeHelperOf(element)->getHostType().kind == HostKind::Ramp || isSurfaceRailingHost(element);
}

bool RailingValidation::isSiteHost(const Element* element) {
  checks(FUNCTION_ID).notNull(element, "element");
  return element->getCategoryId() == siteCategory;
}

bool RailingValidation::isANewOrLegacyStairs(const ADocument* document, ElementId id) {
  checks(FUNCTION_ID).notNull(document, "document");
  return isWholeStairsOrRampHost(*makeHelperOf(document->getElement(id)));
}

bool RailingValidation::canCreateRailingForStairsOrRamp(const ADocument* document, ElementId stairsId) {
  checks(FUNCTION_ID).notNull(document, "document");
  const Element* element = document->getElement(stairsId);
  if (as<MultistoryStairs>(element)) return !DebugModes::ForceVer8Railings.isOn();
  if (as<StairsElement>(element) && MultistoryStairsMembership::isAMember(element)) return true;
  auto host = makeHelperOf(element);
  return isWholeStairsOrRampHost(*host) && !StairsRailingHostHelper::from(host)->hasRegisteredRailings() &&
         !host->isHostInEditMode();
}

bool RailingValidation::canSplitOverlappingRailingPath(const StairsElement* stairsElement) {
  checks(FUNCTION_ID).notNull(stairsElement, "stairsElement");
  std::optional<bool> areVersion9;
  for (ElementId id : stairsElement->getRegisteredRailings()) {
    const auto* railing = stairsElement->getOther<BaseRailing>(id);
    if (!railing) return warnAnd("Is it a Railing element?", false);
    const bool isVersion9 = railing->getBaseRailingVersion() == 9;
    if (areVersion9.value_or(isVersion9) != isVersion9)
      return warnAnd("Different railing versions in one stairs element. It should not happen.", false);
    areVersion9 = isVersion9;
  }
  return !DebugModes::ForceVer8Railings.isOn() && areVersion9.value_or(true);
}

bool RailingValidation::isValidLevelOfMulitistoryStairsInstance(const ADocument* document, ElementId multistoryId,
                                                                ElementId levelId) {
  checks(FUNCTION_ID).notNull(document, "document");
  const auto* multistory = document->get<MultistoryStairs>(multistoryId);
  return multistory && multistory->getStairsOnLevel(levelId) && multistory->getAllConnectedLevels().contains(levelId);
}

bool RailingValidation::isARailSupportAllowNone(const Element* cdaElement, ElementId typeId) {
  checks(FUNCTION_ID).notNull(cdaElement, "cdaElement");
  if (typeId == invalidElementId) return true;
  const auto* symbol = cdaElement->getOther<FamilySymbol>(typeId);
  return symbol && symbol->getCategoryId() == TypeKinds::railSupport.category;
}
