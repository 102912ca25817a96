#pragma once
#include <source_location>

#include "Tarvek/DebugLog.h"
#include "Tarvek/Err.h"
#include "frame/AscendraFailures.h"

// Answers the error after a debug warning.
inline Err refuse(const char* debugText, Err err = ErrCode::failed,
                  std::source_location place = std::source_location::current()) {
  return dbgWarnAnd(err, place.file_name(), static_cast<int>(place.line()), debugText);
}

// Answers 1 and names the failure to a caller who asks for it.
inline Err sketchFailure(FailureDefinitionId* failureId, const FailureDefinitionId& failure, const char* debugText,
                         std::source_location place = std::source_location::current()) {
  if (failureId) *failureId = failure;
  return refuse(debugText, ErrCode::failed, place);
}
