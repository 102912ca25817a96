#pragma once
#include "Tarvek/Err.h"
#include "Tarvek/Owner.h"

class Element;
class ElementId;
class FailureMessage;
class ParameterValue;

// What the property editor does when the user enters a value: asks the definition and the element whether it may be
// changed and whether the value is good, then sets it. For a value that is refused there is a message to show.
Err editParameter(Element& element, ElementId id, const ParameterValue& value,
                  Owner<FailureMessage>* failure = nullptr);
