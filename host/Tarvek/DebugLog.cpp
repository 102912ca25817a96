#include "Tarvek/DebugLog.h"

std::vector<DebugWarning>& debugWarnings() {
  static std::vector<DebugWarning> list;
  return list;
}

void dbgWarn(const char* file, int line, const AString& message, int severity, const AString& key) {
  debugWarnings().push_back({file, line, message, severity, key});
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
void fyiComment(const AString& text, bool, bool, int) { journal().push_back(text); }
}  // namespace FYI
