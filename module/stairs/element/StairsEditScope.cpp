#include "stairs/element/StairsEditScope.h"

#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DocumentValidation.h"
#include "TolvaneDB/ElementGroup.h"
#include "Velkin/Level.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsValidation.h"
#include "stairs/run/StairsRun.h"

RUNTIME_CLASS_TEST_ONLY(StairsEditScope)

static const char* const notPermittedToStart =
    "This StairsEditScope is not permitted to start at this moment for one of the following possible reasons: The "
    "document is in read-only state, or the document is currently modifiable, or there already is another edit mode "
    "active in the document.";

static ADocument* checkedDocument(const FunctionId& operation, ADocument* document, const AString& transactionName) {
  checks(operation)
      .notNull(document, "document")
      .that(document && DocumentValidation::isAPrimaryDocument(*document), "document",
            "document is not a primary document, it is a linked document.")
      .that(document && DocumentValidation::isAProjectDocument(*document), "document",
            "document is not a project document.")
      .nonEmpty(transactionName, "transactionName");
  return document;
}

StairsEditScope::StairsEditScope(ADocument* document, const AString& transactionName)
    : EditScope(checkedDocument(FUNCTION_ID, document, transactionName), transactionName, AppInfoType::stairsEditMode) {
}

ElementId StairsEditScope::start(ElementId baseLevelId, ElementId topLevelId) {
  checks(FUNCTION_ID)
      .that(isALevelId(baseLevelId), "baseLevelId", "It is not a Level's id.")
      .that(isALevelId(topLevelId), "topLevelId", "It is not a Level's id.")
      .that(isTopLevelHigherThanBaseLevel(baseLevelId, topLevelId), "topLevelId",
            "Top level should be higher than base level.")
      .that<InvalidOperationException>(isPermittedToStart(), notPermittedToStart);
  return guarded(FUNCTION_ID, [&] { return start_(baseLevelId, topLevelId); });
}

ElementId StairsEditScope::start(ElementId stairsId) {
  checks(FUNCTION_ID)
      .that(isAStairsId(stairsId), "stairsId", "It is not a Stair's id.")
      .that<InvalidOperationException>(isPermittedToStart(), notPermittedToStart)
      .that(isPermittedToEdit(stairsId), "stairsId",
            "Stairs is not permitted to edit at this moment for the following reason: The Stairs is in an ElementGroup "
            "and it is not in Edit Group Mode.");
  return guarded(FUNCTION_ID, [&] { return start_(stairsId); });
}

ElementId StairsEditScope::start_(ElementId baseLevelId, ElementId topLevelId) {
  const ElementId stairsId = getStairsEditModeMgrForWrite(getADoc_())
                                 ->startEditing(getADoc_(), baseLevelId, topLevelId, getTransactionName(), true, true);
  if (!stairsId.isValid()) throw InvalidOperationException(FUNCTION_ID, "Failed to start the stairs edit mode.");
  startInternal_(stairsId);
  return stairsId;
}

ElementId StairsEditScope::start_(ElementId stairsId) {
  if (!getStairsEditModeMgrForWrite(getADoc_())
           ->startEditing(getADoc_(), stairsId, getTransactionName(), true, true)
           .isValid())
    throw InvalidOperationException(FUNCTION_ID, "Failed to start the stairs edit mode.");
  startInternal_(stairsId);
  return stairsId;
}

// -- Queries

bool StairsEditScope::isALevelId(ElementId id) const { return getADoc_()->get<Level>(id) != nullptr; }
bool StairsEditScope::isAStairsId(ElementId id) const { return getADoc_()->get<StairsElement>(id) != nullptr; }

bool StairsEditScope::isPermittedToEdit(ElementId stairsId) const {
  const auto* stairs = getADoc_()->get<StairsElement>(stairsId);
  return stairs && !DLLAccess_ElementGroupDB::getInstance().isHeldByGroup(*stairs, true);
}

bool StairsEditScope::isTopLevelHigherThanBaseLevel(ElementId baseLevelId, ElementId topLevelId) const {
  checks(FUNCTION_ID)
      .that(isALevelId(baseLevelId), "baseLevelId", "It is not a Level's id.")
      .that(isALevelId(topLevelId), "topLevelId", "It is not a Level's id.");
  return getADoc_()->get<Level>(topLevelId)->getElevation() >
         getADoc_()->get<Level>(baseLevelId)->getElevation() + almostZero;
}

bool StairsEditScope::isInStairsEditMode(const ADocument* document, ElementId stairsId) {
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .ofKind(StairsValidation::isAStairs(document, stairsId), "stairsId", "stairs element");
  return isStairsInEditing(document, stairsId);
}

bool StairsEditScope::isRunInStairsEditMode(const StairsRun* stairsRun) {
  checks(FUNCTION_ID).notNull(stairsRun, "stairsRun");
  const StairsElement* stairs = stairsRun->getStairs();
  return stairs && stairs->isInEditMode();
}

bool StairsEditScope::isStairsHostInEditMode(const ADocument* document, ElementId stairsCompId) {
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .ofKind(StairsValidation::isAStairsRun(document, stairsCompId), "stairsCompId", "stairs run");
  return isInStairsEditMode(document, document->get<StairsRunAndLanding>(stairsCompId)->getStairsId());
}
