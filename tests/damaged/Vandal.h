#pragma once
#include <map>
#include <random>
#include <set>

#include "Tarvek/StoredObject.h"

// Does damage that no checksum shows, as a foreign writer may leave it. The rare classes are hit as often as the common
// ones, and the first documents more often than the last.
class Vandal {
 public:
  explicit Vandal(std::vector<StoredValue> documents);

  bool holds(const std::string& className) const { return m_classes.contains(className); }

  struct Damaged {
    std::string bytes, report;
  };
  Damaged damage(unsigned seed);

  // Every field of every class in turn: each number becomes none, 1e9 and its negative, each slot empty.
  std::size_t numSingleDamages() const { return m_singles.size(); }
  Damaged damageSingly(std::size_t number);

 private:
  // The fields that one class has in one object.
  struct Place {
    std::size_t document;
    StoredValue* object;
    std::size_t part;
  };
  struct Single {
    std::size_t document;
    StoredValue* value;
    StoredValue spoilt;
    std::string report;
  };
  void findPlaces(std::size_t document, StoredValue& value);
  void findSingles();
  std::size_t pick(std::size_t count) { return m_random() % count; }
  template <class Range>
  auto& oneOf(Range& range) {
    return *std::next(std::begin(range), static_cast<std::ptrdiff_t>(pick(std::size(range))));
  }
  void spoilPart(StoredObject& object, StoredPart& part, std::string& report);
  void spoil(StoredValue& value, std::string& report);

  std::vector<StoredValue> m_documents;
  std::set<std::string> m_classes;
  std::map<std::string, std::vector<Place>> m_places;  // by the class of the object and that of the part
  std::vector<Single> m_singles;
  std::mt19937 m_random;
  std::int64_t m_nextId = 1;  // of the document that is damaged
};
