#pragma once
#include <source_location>

#include "frame/AscendraFailures.h"
#include "frame/Warn.h"

// Answers 1 and names the failure to a caller who asks for it.
inline Err sketchFailure(FailureDefinitionId* failureId, const FailureDefinitionId& failure, const char* debugText,
                         std::source_location place = std::source_location::current()) {
  if (failureId) *failureId = failure;
  return warnAnd(debugText, ErrCode::failed, 8, place);
}
