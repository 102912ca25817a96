#pragma once
#include <optional>

#include "Tarvek/AString.h"
#include "Tarvek/Registered.h"

// A yes-or-no that a journal carries under a name. A static object of the module that reads it; it has a value only
// while a journal that holds one is played.
class JournalDataBool : public Registered<JournalDataBool> {
 public:
  explicit JournalDataBool(AString name) : m_name(std::move(name)) {}
  const std::optional<bool>& getValue() const { return m_value; }

  // What a playing journal does; nothing ends it. False for a name that no module knows.
  static bool play(const AString& name, std::optional<bool> value);

 private:
  AString m_name;
  std::optional<bool> m_value;
};
