#pragma once

class Element;
class FailureDefinitionId;

// Posts a failure of one element; an element without a document has nobody to tell.
void postFailure(const Element& failing, const FailureDefinitionId& id);
