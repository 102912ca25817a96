#include "frame/PostFailure.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/FailureMessage.h"

void postFailure(const Element& failing, const FailureDefinitionId& id) {
  if (ADocument* document = failing.getDocument())
    document->postFailure(makeOwner<FailureMessage>(id, failing.getId()));
}

bool refuseValue(const Element& element, const FailureDefinitionId& id, Owner<FailureMessage>* failure) {
  if (failure) *failure = makeOwner<FailureMessage>(id, element.getId());
  return false;
}
