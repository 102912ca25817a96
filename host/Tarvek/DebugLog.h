#pragma once
#include <vector>

#include "Tarvek/AString.h"

// Diagnostics are logs of their newest entries, which tests read and clear. They never change a result.
struct DebugWarning {
  std::string file;
  int line = 0;
  AString message;
  int severity = 0;
  AString key;
};

void dbgWarn(const char* file, int line, const AString& message, int severity = 8, const AString& key = {});
std::vector<DebugWarning>& debugWarnings();

// A calculation left its domain and goes on with a clamped value.
void reportMathProblem();
int& mathProblemCount();

// For "warn and answer so".
template <class T>
T dbgWarnAnd(T result, const char* file, int line, const AString& message, int severity = 8) {
  dbgWarn(file, line, message, severity);
  return result;
}

namespace FYI {
// A line of the journal, kept in order.
void fyiComment(const AString& text, bool = false, bool = false, int = 2);
std::vector<AString>& journal();
}  // namespace FYI
