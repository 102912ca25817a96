#include "TolvaneDB/FailureResolution.h"

RUNTIME_CLASS_TEST_ONLY(FailureResolution)
RUNTIME_CLASS_TEST_ONLY(DeleteElements)
RUNTIME_CLASS_TEST_ONLY(QuitSketchMode)

// The document does not delete elements yet.
Err DeleteElements::execute(ADocument*) { return ErrCode::failed; }
