#pragma once
#include <functional>

#include "Tarvek/AString.h"
#include "Tarvek/Err.h"

class ADocument;
class AObject;
class Element;
class ElementId;

// Lets the earlier changes of the open transaction take effect. This is the first statement of each public operation
// that reads or replaces what regeneration derives, such as layouts, paths and elevations. When it fails, it has not
// happened: the work waits for a later change, which may mend it, and the commit judges the end. Within a command, a
// regeneration or a load it does nothing: what belongs together there takes effect together.
void catchUp(ADocument* document);  // null is left to the checks that follow
void catchUp(Element& element);     // throws when the earlier changes delete the element

// Does the work of one command of the user within the open transaction, whole or not at all. When it fails, the
// document's reported failures say why, and the transaction can go on.
Err runCommand(ADocument& document, const std::function<Err()>& work);

// Regenerates. When that fails and no element says why, a general error does.
Err regenerateOrExplain(ADocument& document, const char* name);
void postGeneralError(ADocument& document, ElementId element, const AString& reason);
// Tells who asked for something why it is not done, or, without a reason, that the selection does not allow it.
void reportRefusal(ADocument& document, const AString& reason = {});
// Why the object cannot be stored and loaded again; empty when it can.
AString findStoringFault(const AObject& object);
