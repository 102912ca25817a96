#include "TolvaneDB/DocumentValidation.h"

#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"

namespace DocumentValidation {

bool isAPrimaryDocument(const ADocument& document) { return !document.isLinked(); }
bool isAProjectDocument(const ADocument& document) { return !document.isFamilyOwned(); }

void validate_isDocumentModifiable_(const FunctionId& operation, const ADocument* document, const char* argument) {
  checks(operation)
      .notNull(document, argument)
      .that(document && document->isModifiable(), argument, "The document is read-only, or no transaction is open.");
}

void validate_isElementValid_(const FunctionId& operation, const ADocument* document, const char* argument,
                              ElementId id, const char* idArgument) {
  checks(operation).notNull(document, argument).ofKind(document && document->getElement(id), idArgument, "element");
}

}  // namespace DocumentValidation
