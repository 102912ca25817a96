#pragma once
#include <functional>
#include <optional>

#include "Tarvek/AString.h"
#include "Tarvek/Err.h"
#include "Tarvek/ScopedValue.h"

class ADocument;
class AObject;
class ARuntimeClass;
class Element;
class ElementId;
class FailureMessage;

// Lets the earlier changes of the open transaction take effect. This is the first statement of each public operation
// that reads or replaces what regeneration derives, such as layouts, paths and elevations. When it fails, it has not
// happened: the work waits for a later change, which may mend it, and the commit judges the end. Within a command, a
// regeneration or a load it does nothing: what belongs together there takes effect together.
void catchUp(ADocument* document);  // null is left to the checks that follow
void catchUp(Element& element);     // throws when the earlier changes delete the element

// Stands first in an operation that gives an element a value on which others rest and that itself rests on none, such
// as the elevation of a level, the property of a type or the top level of a stairs. Values that are given one after
// another to elements of one class take effect together, whatever their order: in between they may say what nobody
// wants. Other changes take effect first.
class GivenValue {
 public:
  explicit GivenValue(Element& element);

 private:
  std::optional<ScopedValue<const ARuntimeClass*>> m_givingTo;
};

// Does the work of one command of the user within the open transaction, whole or not at all. When it fails, the
// document's reported failures say why, and the transaction can go on.
Err runCommand(ADocument& document, const std::function<Err()>& work);

// The last step of such work: regenerates, and lets the preprocessor of the transaction choose ways out of the errors.
Err finishCommand(ADocument& document, const char* name);

// Regenerates. When that fails and no element says why, a general error does.
Err regenerateOrExplain(ADocument& document, const char* name);
void postGeneralError(ADocument& document, ElementId element, const AString& reason);
// What was begun is about to be rolled back: its errors go to the reported failures, or a general one when nothing was
// reported since there were so many.
void explainRefusal(ADocument& document, std::size_t numReportedBefore);
// Tells who asked for something why it is not done, or, without a reason, that the selection does not allow it.
void reportRefusal(ADocument& document, const AString& reason = {});
// An operation that refused a value and takes a new one has no more to say about the first.
void withdrawFailure(ADocument& document, const FailureMessage& message);
// Why the object cannot be stored and loaded again; empty when it can.
AString findStoringFault(const AObject& object);
