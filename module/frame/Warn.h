#pragma once
#include <source_location>

#include "Tarvek/DebugLog.h"
#include "Tarvek/Err.h"

// Leaves a debug warning that names the caller's line.
inline void warn(const AString& text, int severity = 8, std::source_location at = std::source_location::current()) {
  dbgWarn(at.file_name(), static_cast<int>(at.line()), text, severity);
}

// The same, and hands the answer back.
template <class T = Err>
T warnAnd(const AString& text, T answer = ErrCode::failed, int severity = 8,
          std::source_location at = std::source_location::current()) {
  warn(text, severity, at);
  return answer;
}
