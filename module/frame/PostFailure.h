#pragma once
#include "Tarvek/Owner.h"

class Element;
class FailureMessage;
class FailureDefinitionId;

// Posts a failure of one element; an element without a document has nobody to tell.
void postFailure(const Element& failing, const FailureDefinitionId& id);
// Says why the element takes no such value for a parameter, to whoever wants to know. Answers false.
bool refuseValue(const Element& element, const FailureDefinitionId& id, Owner<FailureMessage>* failure);
