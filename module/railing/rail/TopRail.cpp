/*
 * Makes the top rail elements of a railing, of a given type or of the document's default top rail
 * type, and lets TopRailType alone decide which types fit them.
 */
#include "railing/rail/TopRail.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "railing/type/TopRailType.h"

RUNTIME_CLASS_IMPL(TopRail, 1)

TopRail* TopRail::create(ADocument* pADoc, ElementId railingId, ElementId typeId, bool dummy, bool transient) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  return static_cast<TopRail*>(addToDocument(makeOwner<TopRail>(pADoc, railingId, typeId), dummy, transient));
}

TopRail* TopRail::create(ADocument* pADoc, ElementId railingId, bool dummy) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  const ElementId typeId = getOrAddDefaultType(*pADoc, TypeKinds::topRail, TopRailType::addDefaultTopRailType);
  // When no valid default type can be found or added, no rail is made and the caller gets null.
  return typeId.isValid() ? create(pADoc, railingId, typeId, dummy) : nullptr;
}

bool TopRail::isValidTypeImpl(const ARuntimeClass* type) const { return TopRailType::symbolTest(type); }

void TopRail::dumpElem(ADumpContext& context) const {
  dumpSeparator(context);
  ContinuousRail::dumpElem(context);
}
