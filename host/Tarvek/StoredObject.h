#pragma once
#include <cstdint>
#include <string>
#include <variant>
#include <vector>

class ADocument;
struct StoredPart;
class StoredValue;

// The tree between objects and bytes. An object has one part for each class of its base chain, root class first. The
// class name is empty for a value object, whose class the field fixes.
struct StoredObject {
  std::string className;
  std::vector<StoredPart> parts;
};

class StoredValue {
 public:
  using List = std::vector<StoredValue>;
  std::variant<std::monostate, std::int64_t, double, std::string, List, StoredObject> data;

  bool isNone() const { return std::holds_alternative<std::monostate>(data); }
  // Each throws CorruptDataException when the value is of another kind. A whole number serves as a real one.
  std::int64_t whole() const;
  double real() const;
  const std::string& text() const;
  const List& list() const;
  const StoredObject& object() const;
};

struct StoredField {
  std::string name;
  StoredValue value;
};

struct StoredPart {
  std::string className;
  int version = 0;
  std::vector<StoredField> fields;
};

struct LoadContext {
  ADocument* document = nullptr;
};

[[noreturn]] void throwCorruptData(const char* what);
