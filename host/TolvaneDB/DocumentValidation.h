#pragma once
#include "Tarvek/ElementId.h"
#include "Tarvek/Exceptions.h"

class ADocument;

// Checks of documents that public operations run through Checks::by. They throw with the identity of the operation.
namespace DocumentValidation {

bool isAPrimaryDocument(const ADocument& document);  // not a linked one
bool isAProjectDocument(const ADocument& document);  // not that of a family

// Writable, and a transaction is open or the document is loading.
void validate_isDocumentModifiable_(const FunctionId& operation, const ADocument* document, const char* argument);

// The document is there and has the element.
void validate_isElementValid_(const FunctionId& operation, const ADocument* document, const char* argument,
                              ElementId id, const char* idArgument);

}  // namespace DocumentValidation
