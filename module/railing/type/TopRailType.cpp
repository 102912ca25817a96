/*
 * Supplies the top rail type with its creation, its default and its place in the symbol tables.
 * The short factory and the default one only choose values and hand them to the longer factory,
 * which checks them before createType makes the element. Names and parameter listing serve the
 * base classes, which reach them through overrides.
 */
#include "railing/type/TopRailType.h"

#include "TolvaneDB/SymbolIdMgrTable.h"
#include "frame/DocumentTypes.h"

RUNTIME_CLASS_IMPL(TopRailType, 2)

namespace {

constexpr ResourceId topRailTypeName{"String_Ascendra_TopRailType", 6135};
const SymbolIdMgrTableInit topRailTypes(TypeKinds::topRail.group, "KBZ_TopRailType",
                                        {"String_Tolvane_TopRailTypes", 7106}, TopRailType::s_GetARunTimeClass());

}  // namespace

TopRailType* TopRailType::create(ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  return create(pADoc, {.beginningAttachment = RailExtensionStyle::Wall,
                        .endAttachment = RailExtensionStyle::Wall,
                        .transitionType = RailTransitionOption::None});
}

TopRailType* TopRailType::create(ADocument* ADoc, const Values& values) {
  checks(FUNCTION_ID).notNull(ADoc, "ADoc").by(checkValues, values);
  return createType<TopRailType>(ADoc, topRailTypeName, values);
}

void TopRailType::addDefaultTopRailType(ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  addDefaultType(*pADoc, TypeKinds::topRail, [=](ElementId profileId) {
    // Minus half the profile width makes up the clearance: a profile 0.2 wide gives -0.1. Values
    // not named here keep their defaults.
    return create(pADoc, {.profileId = profileId, .handClearance = -getWidthOfProfileSymbol(pADoc, profileId) / 2});
  });
}

std::optional<TypeWithProperties::Family> TopRailType::getFamily() const { return Family{topRailTypeName, 143}; }

void TopRailType::listParams(Arr<ElementId>& ids) const {
  ContinuousRailType::listParams(ids);
  listProperties(ids);
}
