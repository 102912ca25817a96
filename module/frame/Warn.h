#pragma once
#include <source_location>

#include "Tarvek/DebugLog.h"
#include "Tarvek/Err.h"

// Leaves a debug warning that names the caller's line, and hands the answer back.
template <class T = Err>
T warnAnd(const char* text, T answer = ErrCode::failed, std::source_location at = std::source_location::current()) {
  return dbgWarnAnd(std::move(answer), at.file_name(), static_cast<int>(at.line()), text);
}
