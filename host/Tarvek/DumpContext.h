#pragma once
#include "Tarvek/AString.h"

// Collects the text of a diagnostic dump.
class ADumpContext {
 public:
  // Codes as in AString::format.
  template <class... Values>
  void print(const AString& format, const Values&... values) {
    m_text += AString::format(format, values...);
  }
  const AString& text() const { return m_text; }

 private:
  AString m_text;
};
