/*
 * Keeps one shared copy of each name, runs the upgrades that a load has collected, and gives
 * checked access to the kinds a stored value can hold.
 */
#include "Tarvek/StoredObject.h"

#include <unordered_set>

StoredName::StoredName() {
  static const StoredName empty("");  // looked up once: trees make many
  *this = empty;
}

StoredName::StoredName(std::string_view text) {
  // A set of nodes: growing it does not move the texts, so the addresses held by names stay valid.
  static std::unordered_set<std::string> names;
  m_text = &*names.emplace(text).first;
}

void LoadContext::runUpgrades() {
  // Hooks of retired fields run before class steps. Each list is emptied first, so an upgrade may
  // add to it without disturbing the loop.
  for (auto* waiting : {&retiredFields, &classSteps})
    for (const auto& upgrade : std::exchange(*waiting, {})) upgrade();
}

namespace {
template <class T>
const T& expect(const StoredValue& value, const char* what) {
  const T* held = std::get_if<T>(&value.data);
  if (!held) throwCorruptData(what);
  return *held;
}
}  // namespace

std::int64_t StoredValue::whole() const { return expect<std::int64_t>(*this, "a whole number was expected"); }
double StoredValue::real() const {
  if (const auto* number = std::get_if<std::int64_t>(&data)) return static_cast<double>(*number);
  return expect<double>(*this, "a number was expected");
}
const std::string& StoredValue::text() const { return expect<std::string>(*this, "a text was expected"); }
const StoredValue::List& StoredValue::list() const { return expect<List>(*this, "a list was expected"); }
const StoredObject& StoredValue::object() const { return expect<StoredObject>(*this, "an object was expected"); }
