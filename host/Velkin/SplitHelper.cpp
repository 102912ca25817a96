/*
 * Cuts an element in two within one command: the element's helper must first accept the request,
 * then it splits, and the command is finished only after success.
 */
#include "Velkin/SplitHelper.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"

REGISTERED_LIST(HelperFactorySlot<SplitHelper>)

Err splitElement(Element& element, const SplitRequest& request, ElementId* newId) {
  ADocument* document = element.getDocument();
  if (!document) return ErrCode::badArgument;
  const ElementId id = element.getId();
  return runCommand(*document, [&]() -> Err {
    // Fetched afresh by id, not through the reference passed in.
    Owner<SplitHelper> helper = SplitHelper::createHelper(document->getElement(id));
    if (!helper || !helper->canSplit() || !helper->checkSplit(request)) return ErrCode::badArgument;
    if (const Err err = helper->splitWithCurves(request, newId)) return err;
    return finishCommand(*document, "splitElement");
  });
}
