/*
 * Each table sorts its entries by name when built, which the binary search in find relies on as it
 * goes through the tables.
 */
#include "Tarvek/TextTable.h"

REGISTERED_LIST(TextTable)

TextTable::TextTable(std::initializer_list<Entry> entries) : m_entries(entries) {
  std::ranges::sort(m_entries, {}, &Entry::name);
}

const TextTable::Entry* TextTable::find(std::string_view name) {
  for (const TextTable* table : all()) {
    const auto at = std::ranges::lower_bound(table->m_entries, name, {}, &Entry::name);
    if (at != table->m_entries.end() && at->name == name) return &*at;
  }
  return nullptr;
}
