#pragma once
#include <initializer_list>
#include <string_view>
#include <vector>

#include "Tarvek/Registered.h"

// The texts of one topic by resource name; a static object in a file of host/Texts. All tables together are the one
// that AString::loadString reads, so a name stands in one of them only.
class TextTable : public Registered<TextTable> {
 public:
  struct Entry {
    std::string_view name, text;  // literals
  };
  TextTable(std::initializer_list<Entry> entries);

  const std::vector<Entry>& getEntries() const { return m_entries; }
  // Null for a name that no table has.
  static const Entry* find(std::string_view name);

 private:
  std::vector<Entry> m_entries;  // by name
};
