#include "Velkin/SplitHelper.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/Transaction.h"

REGISTERED_LIST(HelperFactorySlot<SplitHelper>)

Err splitElement(Element& element, const SplitRequest& request, ElementId* newId) {
  ADocument* document = element.getDocument();
  if (const Err err = catchUp(element)) return err;
  Owner<SplitHelper> helper = SplitHelper::createHelper(&element);
  if (!document || !helper || !helper->canSplit() || !helper->checkSplit(request)) return ErrCode::badArgument;
  SubTransaction edit(document);
  if (edit.start() != TransactionStatus::Started) return ErrCode::failed;
  if (const Err err = helper->splitWithCurves(request, newId)) return err;
  if (const Err err = document->regenerate("splitElement")) return err;
  edit.commit();
  return ErrCode::ok;
}
