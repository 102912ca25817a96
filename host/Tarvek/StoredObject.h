#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

class ADocument;
class AObject;
struct StoredPart;

// The name of a class or a field. Equal names share one text for the life of the process, so that the many copies in a
// tree cost nothing.
class StoredName {
 public:
  StoredName();  // the empty one
  StoredName(const char* text) : StoredName(std::string_view(text)) {}
  explicit StoredName(std::string_view text);
  const std::string& text() const { return *m_text; }
  bool isEmpty() const { return m_text->empty(); }
  bool operator==(const StoredName&) const = default;

 private:
  const std::string* m_text;
};
class StoredValue;

// The tree between objects and bytes. An object has one part for each class of its base chain, root class first. The
// class name is empty for a value object, whose class the field fixes.
struct StoredObject {
  StoredName className;
  std::vector<StoredPart> parts;
};

class StoredValue {
 public:
  using List = std::vector<StoredValue>;
  std::variant<std::monostate, std::int64_t, double, std::string, List, StoredObject> data;

  // A list of values, which are moved; braces would copy them.
  template <class... T>
  static StoredValue listOf(T&&... values);

  bool isNone() const { return std::holds_alternative<std::monostate>(data); }
  // Each throws CorruptDataException when the value is of another kind. A whole number serves as a real one.
  std::int64_t whole() const;
  double real() const;
  const std::string& text() const;
  const List& list() const;
  const StoredObject& object() const;
};

struct StoredField {
  StoredName name;
  StoredValue value;
};

struct StoredPart {
  StoredName className;
  int version = 0;
  std::vector<StoredField> fields;
};

template <class... T>
StoredValue StoredValue::listOf(T&&... values) {
  List list;
  list.reserve(sizeof...(T));
  (list.push_back(StoredValue{std::forward<T>(values)}), ...);
  return {std::move(list)};
}

// Names the running load of a document to those who ask for its upgraders; null outside one.
using UpgradeKey = class UpgradeSequence*;

// What the objects of one load share.
struct LoadContext {
  ADocument* document = nullptr;
  AObject* outermost = nullptr;  // the object that is being read, with all that it owns
  UpgradeKey upgradeKey = nullptr;
  // Hooks of retired fields and steps of older class versions wait here until all objects are read.
  std::vector<std::function<void()>> retiredFields, classSteps;

  void runUpgrades();
};

[[noreturn]] void throwCorruptData(const char* what);
