#include "Tarvek/DebugLog.h"

#include "Tarvek/BoundedLog.h"

std::vector<DebugWarning>& debugWarnings() {
  static std::vector<DebugWarning> list;
  return list;
}

void dbgWarn(const char* file, int line, const AString& message, int severity, const AString& key) {
  appendToLog(debugWarnings(), {file, line, message, severity, key});
}

int& mathProblemCount() {
  static int count = 0;
  return count;
}

void reportMathProblem() { ++mathProblemCount(); }

namespace FYI {
std::vector<AString>& journal() {
  static std::vector<AString> lines;
  return lines;
}
void fyiComment(const AString& text, bool, bool, int) { appendToLog(journal(), text); }
}  // namespace FYI
