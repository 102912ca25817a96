/*
 * Raises the errors of the program and matches a raising place to a public operation. Signatures
 * are compared as text: `cutSignature` reduces both to a qualified name and a bare parameter list,
 * which removes differences in spelling.
 */
#include "Tarvek/Exceptions.h"

#include <cstdio>

#include "Tarvek/Arr.h"
#include "Tarvek/StoredObject.h"

namespace {

struct CutSignature {
  std::string name, parameters;
};

// Cuts the rendered declaration to qualified name and parameter list.
CutSignature cutSignature(std::string_view text) {
  // A lambda belongs to the function that holds it; compilers spell it differently.
  for (const char* rest : {" [", "::<lambda", "::(anonymous class)", "::(lambda"})
    text = text.substr(0, text.find(rest));
  // The parameter list is the last group in brackets that stands outside of template arguments.
  const auto close = text.rfind(')');
  if (close == std::string_view::npos) return {std::string(text), {}};
  std::size_t open = close;
  // Walks back from the last bracket to its partner, so brackets nested in the parameters, as in a
  // function type, stay inside the list.
  for (int depth = 0;; --open) {
    depth += text[open] == ')' ? 1 : text[open] == '(' ? -1 : 0;
    if (depth == 0 || open == 0) break;
  }
  const auto nameStart = text.substr(0, open).find_last_of(" *&");
  CutSignature cut{std::string(text.substr(nameStart == std::string_view::npos ? 0 : nameStart + 1,
                                           open - (nameStart == std::string_view::npos ? 0 : nameStart + 1))),
                   {}};
  std::string word;
  const auto endWord = [&] {
    if (word != "const" && word != "class" && word != "struct") cut.parameters += word;
    word.clear();
  };
  // Drops whole words only. `void A::f_(const AString &)` gives the name `A::f_` and the
  // parameters `(AString)`.
  for (char c : text.substr(open, close - open + 1)) {
    if (std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == ':') {
      word += c;
      continue;
    }
    endWord();
    if (c != ' ' && c != '&') cut.parameters += c;
  }
  endWord();
  return cut;
}

}  // namespace

bool FunctionId::isImplementationOf(const char* publicSignature) const {
  const CutSignature own = cutSignature(m_signature), other = cutSignature(publicSignature);
  return own.name == other.name + "_" && own.parameters == other.parameters;
}

// Prints and then throws, so the stack unwinds and a caller can catch it. The exception copies the
// text, which may therefore be local; longer texts are cut to 255 characters.
void fatalAssert(int line, const char* file) {
  char text[256];
  std::snprintf(text, sizeof text, "Assertion failed: line %d of %s\n", line, file);
  std::fputs(text, stderr);
  throw AssertionFailure(text);
}

void throwDualOwnership() { throw DualOwnership(FUNCTION_ID, "The object is owned already."); }

void throwCorruptData(const char* what) { throw CorruptDataException(FUNCTION_ID, what); }
