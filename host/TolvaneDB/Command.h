#pragma once
#include <functional>

#include "Tarvek/Arr.h"
#include "Tarvek/Err.h"

class ADocument;
class AObject;
class AString;
class Element;
class ElementId;

// Lets the earlier changes of the open transaction take effect. With this begins every public operation that reads or
// replaces what regeneration derives, such as layouts, paths and elevations. Within a command, a regeneration or a load
// it does nothing: what belongs together there takes effect together. When it fails, it has not happened: the work
// waits for a later change, which may mend it, and the commit judges the end.
Err catchUp(ADocument& document);
Err catchUp(const Element& element);  // fails also when the element is gone afterwards
// For levels and types, on which much rests: those of one class that change one after another take effect together.
Err catchUpWithOthers(const Element& element);
// For parameters of the element that are set together, such as the two levels of a stairs.
Err catchUpExceptFor(const Element& element, const Arr<std::int64_t>& parameters);

// Does the work of one command of the user within the open transaction, whole or not at all. When it fails, the errors
// that it posted go to the document's reported failures, and the transaction can go on.
Err runCommand(ADocument& document, const std::function<Err()>& work);

// Regenerates. When that fails and no element says why, a general error does.
Err regenerateOrExplain(ADocument& document, const char* name);
void postGeneralError(ADocument& document, ElementId element, const AString& reason);
// Why the object cannot be stored and loaded again; empty when it can.
AString findStoringFault(const AObject& object);
