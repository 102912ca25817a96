#include "TolvaneDB/DocumentValidation.h"

#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"

namespace DocumentValidation {

bool isAPrimaryDocument(const ADocument& document) { return !document.isLinked(); }
bool isAProjectDocument(const ADocument& document) { return !document.isFamilyOwned(); }

void validate_isDocumentModifiable_(const FunctionId& operation, const ADocument* document, const char* argument) {
  checks(operation)
      .notNull(document, argument)
      .that(document && document->isModifiable(), argument, "The document is not modifiable.");
}

void validate_isElementValid_(const FunctionId& operation, const ADocument* document, const char* argument,
                              ElementId id, const char* idArgument) {
  checks(operation).notNull(document, argument).ofKind(document && document->getElement(id), idArgument, "element");
}

static void checkIsCaughtUp(const FunctionId& operation, Err result) {
  checks(operation).that<RegenerationFailedException>(result == ErrCode::ok,
                                                      "The earlier changes of the transaction cannot take effect.");
}
void validate_isCaughtUp_(const FunctionId& operation, ADocument* document) {
  checkIsCaughtUp(operation, catchUp(*document));
}
void validate_isElementCaughtUp_(const FunctionId& operation, const Element* element) {
  checkIsCaughtUp(operation, catchUp(*element));
}
void validate_areOthersCaughtUp_(const FunctionId& operation, const Element* levelOrType) {
  checkIsCaughtUp(operation, catchUpWithOthers(*levelOrType));
}
void validate_isCaughtUpExceptFor_(const FunctionId& operation, const Element* element,
                                   const Arr<std::int64_t>& parameters) {
  checkIsCaughtUp(operation, catchUpExceptFor(*element, parameters));
}

}  // namespace DocumentValidation
