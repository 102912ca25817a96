/*
 * Implements the deletion of a failure's elements as a way out; a null document gives badArgument
 * and deletes nothing.
 */
#include "TolvaneDB/FailureResolution.h"

#include "TolvaneDB/ADocument.h"

RUNTIME_CLASS_TEST_ONLY(FailureResolution)
RUNTIME_CLASS_TEST_ONLY(DeleteElements)
RUNTIME_CLASS_TEST_ONLY(QuitSketchMode)

Err DeleteElements::execute(ADocument* document) {
  if (!document) return ErrCode::badArgument;
  document->deleteElementsAndChildren(m_ids);
  return ErrCode::ok;
}
