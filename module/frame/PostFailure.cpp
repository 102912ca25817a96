#include "frame/PostFailure.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/FailureMessage.h"

void postFailure(const Element& failing, const FailureDefinitionId& id) {
  if (ADocument* document = failing.getDocument())
    document->postFailure(makeOwner<FailureMessage>(id, failing.getId()));
}
