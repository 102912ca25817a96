#pragma once
#include "Tarvek/AString.h"

// Collects the text that objects write about themselves.
class ADumpContext {
 public:
  template <class... Values>
  void print(const AString& format, const Values&... values) {
    m_text += AString::format(format, values...);
  }
  const AString& getText() const { return m_text; }

 private:
  AString m_text;
};
