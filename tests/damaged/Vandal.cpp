#include "damaged/Vandal.h"

#include "Tarvek/AString.h"
#include "Tarvek/StoredBytes.h"

namespace {

enum Section : std::size_t { Upgrades = 0, NextId = 1, Elements = 4 };

StoredValue::List& itemsOf(StoredValue& value) { return std::get<StoredValue::List>(value.data); }
StoredValue& sectionOf(StoredValue& document, Section section) { return itemsOf(itemsOf(document)[1])[section]; }

}  // namespace

Vandal::Vandal(std::vector<StoredValue> documents) : m_documents(std::move(documents)) {
  for (std::size_t i = 0; i < m_documents.size(); ++i) findPlaces(i, m_documents[i]);
  findSingles();
}

void Vandal::findPlaces(std::size_t document, StoredValue& value) {
  if (auto* list = std::get_if<StoredValue::List>(&value.data))
    for (StoredValue& item : *list) findPlaces(document, item);
  auto* object = std::get_if<StoredObject>(&value.data);
  if (!object) return;
  m_classes.insert(object->className.text());
  for (std::size_t i = 0; i < object->parts.size(); ++i) {
    StoredPart& part = object->parts[i];
    m_classes.insert(part.className.text());
    if (part.fields.empty()) continue;
    m_places[object->className.text() + " " + part.className.text()].push_back({document, &value, i});
    for (StoredField& field : part.fields) findPlaces(document, field.value);
  }
}

// Of each field the first value that there is, in a list the first item.
void Vandal::findSingles() {
  std::set<std::string> found;
  for (const auto& [name, places] : m_places)
    for (const Place& place : places)
      for (StoredField& field : std::get<StoredObject>(place.object->data).parts[place.part].fields) {
        StoredValue* value = &field.value;
        while (auto* list = std::get_if<StoredValue::List>(&value->data)) {
          if (list->empty()) break;
          value = &list->front();
        }
        const auto add = [&](StoredValue spoilt, const char* how) {
          m_singles.push_back({place.document, value, std::move(spoilt), name + "." + field.name.text() + how});
        };
        const bool isWhole = std::holds_alternative<std::int64_t>(value->data);
        const bool isReal = std::holds_alternative<double>(value->data);
        const bool isObject = std::holds_alternative<StoredObject>(value->data);
        if (!(isWhole || isReal || isObject) || !found.insert(name + "." + field.name.text()).second) continue;
        if (isObject) add({}, " = none");
        if (isReal) add({NAN}, " = nan");
        if (isReal) add({1e9}, " = 1e9");
        if (isReal) add({-1e9}, " = -1e9");
        if (isWhole) add({std::int64_t{1000000000}}, " = 1000000000");
        if (isWhole) add({std::int64_t{-1000000000}}, " = -1000000000");
      }
}

Vandal::Damaged Vandal::damageSingly(std::size_t number) {
  Single& single = m_singles[number];
  std::swap(single.spoilt, *single.value);
  const std::string bytes = toBytes(m_documents[single.document]);
  std::swap(single.spoilt, *single.value);
  return {bytes, single.report};
}

Vandal::Damaged Vandal::damage(unsigned seed) {
  m_random.seed(seed);
  const std::vector<Place>& places = oneOf(m_places).second;
  const Place& place = places[pick(1 + pick(1 + pick(places.size())))];
  m_nextId = sectionOf(m_documents[place.document], NextId).whole();
  std::string report = "document " + std::to_string(place.document) + ":";

  // A copy is spoilt, and stands in for the object while the document is copied.
  StoredValue spoilt = *place.object;
  auto& object = std::get<StoredObject>(spoilt.data);
  report += " " + object.className.text();
  for (std::size_t count = 1 + pick(3) / 2; count > 0; --count) spoilPart(object, object.parts[place.part], report);
  std::swap(spoilt, *place.object);
  StoredValue document = m_documents[place.document];
  std::swap(spoilt, *place.object);

  for (const Section section : {Upgrades, Elements})
    if (StoredValue::List& rows = itemsOf(sectionOf(document, section)); !rows.empty() && pick(6) == 0) {
      const auto row = rows.begin() + static_cast<std::ptrdiff_t>(pick(rows.size()));
      report += " without " + (section == Upgrades ? row->text() : row->list()[1].object().className.text());
      rows.erase(row);
    }
  return {toBytes(document), report};
}

void Vandal::spoilPart(StoredObject& object, StoredPart& part, std::string& report) {
  report += " " + part.className.text();
  if (part.fields.empty() || pick(20) == 0) {
    if (pick(2)) {
      part.version = static_cast<int>(pick(static_cast<std::size_t>(part.version) + 1));
      report += " of version " + std::to_string(part.version);
    } else {
      object.className = StoredName(oneOf(m_classes));
      report += " as " + object.className.text();
    }
    return;
  }
  StoredField& field = oneOf(part.fields);
  report += "." + field.name.text();
  if (pick(20)) return spoil(field.value, report);
  report += " is dropped";
  part.fields.erase(part.fields.begin() + (&field - part.fields.data()));
}

void Vandal::spoil(StoredValue& value, std::string& report) {
  static constexpr std::int64_t wholes[] = {-2, -1, 0, 1, 2, 3, 5, 9, 1000, INT32_MAX, INT32_MIN};
  static constexpr double reals[] = {NAN, INFINITY, 0, -1, 1e-12, 1e-4, 0.1, 3, 1e5, 1e300, -1e300};
  if (auto* whole = std::get_if<std::int64_t>(&value.data)) {
    const auto someId = static_cast<std::int64_t>(pick(static_cast<std::size_t>(m_nextId)));
    *whole = pick(2) ? oneOf(wholes) : pick(2) ? *whole ^ 1 : someId;
    report += " = " + std::to_string(*whole);
  } else if (auto* real = std::get_if<double>(&value.data)) {
    *real = oneOf(reals);
    report += AString::format(" = %g", *real).utf8();
  } else if (auto* object = std::get_if<StoredObject>(&value.data); object && !object->parts.empty() && pick(3)) {
    spoilPart(*object, oneOf(object->parts), report);
  } else if (auto* list = std::get_if<StoredValue::List>(&value.data); list && !list->empty()) {
    const std::size_t at = pick(list->size()), how = pick(6);
    report += "[" + std::to_string(at) + "]";
    if (how > 2) return spoil((*list)[at], report);
    report += std::array{" is lost", " is doubled", " and all after it are lost"}[how];
    if (how == 0) list->erase(list->begin() + static_cast<std::ptrdiff_t>(at));
    if (how == 1) list->push_back((*list)[at]);
    if (how == 2) list->resize(at);
  } else if (auto* text = std::get_if<std::string>(&value.data)) {
    text->resize(text->size() / 2);
    report += " is cut short";
  } else {
    value = {};
    report += " = none";
  }
}
