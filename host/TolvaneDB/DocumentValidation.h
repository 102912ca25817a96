#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"
#include "Tarvek/Exceptions.h"

class ADocument;
class Element;

// Checks of documents that public operations run through Checks::by. They throw with the identity of the operation.
namespace DocumentValidation {

bool isAPrimaryDocument(const ADocument& document);  // not a linked one
bool isAProjectDocument(const ADocument& document);  // not that of a family

// Writable, and a transaction is open or the document is loading.
void validate_isDocumentModifiable_(const FunctionId& operation, const ADocument* document, const char* argument);

// The document is there and has the element.
void validate_isElementValid_(const FunctionId& operation, const ADocument* document, const char* argument,
                              ElementId id, const char* idArgument);

// What is checked next sees the earlier changes of the transaction; see catchUp in Command.h.
void validate_isCaughtUp_(const FunctionId& operation, ADocument* document);
void validate_isElementCaughtUp_(const FunctionId& operation, const Element* element);
void validate_areOthersCaughtUp_(const FunctionId& operation, const Element* levelOrType);
void validate_isCaughtUpExceptFor_(const FunctionId& operation, const Element* element,
                                   const Arr<std::int64_t>& parameters);

}  // namespace DocumentValidation
