#pragma once
#include <gtest/gtest.h>

#include "Tarvek/DebugLog.h"
#include "Tarvek/StoredBytes.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DocumentUpgrade.h"
#include "fixtures/House.h"
#include "fixtures/OlderDocument.h"

// The stored form of a document, turned into what an older release wrote:
//   EditedDocument(document).with(id, "m_version", 7).before("UpgradeOldRailingInstanceAndType").load()
class EditedDocument {
 public:
  explicit EditedDocument(const ADocument& document) : m_root(fromBytes(document.toBytes())) {}

  // By its name, or like "608.0".
  EditedDocument& before(std::string upgrade) {
    for (const RegisterDagDocumentUpgrade* named : RegisterDagDocumentUpgrade::all())
      if (upgrade == named->handle.name) upgrade = named->guid.text();
    EXPECT_EQ(std::erase_if(section(0), [&](const StoredValue& name) { return name.text() == upgrade; }), 1u)
        << upgrade;
    return *this;
  }
  EditedDocument& beforeAllUpgrades() {
    section(0).clear();
    return *this;
  }

  // The first field of that name, at any depth, gets the value, and with `as` the name of a retired field.
  EditedDocument& with(ElementId id, const char* field, StoredValue value, const char* as = nullptr) {
    *find(element(id), field) = {as ? as : field, std::move(value)};
    return *this;
  }
  EditedDocument& with(ElementId id, const char* field, std::int64_t value, const char* as = nullptr) {
    return with(id, field, StoredValue{value}, as);
  }
  // Beside the named field.
  EditedDocument& withRetired(ElementId id, const char* beside, const char* field, StoredValue value) {
    StoredPart* part = nullptr;
    find(element(id), beside, &part);
    part->fields.push_back({field, std::move(value)});
    return *this;
  }
  EditedDocument& withClassVersion(ElementId id, const char* className, int version) {
    for (StoredPart& part : std::get<StoredObject>(element(id).data).parts)
      if (part.className == className) part.version = version;
    return *this;
  }
  EditedDocument& asClass(ElementId id, const char* className) {
    std::get<StoredObject>(element(id).data).className = className;
    return *this;
  }
  EditedDocument& without(ElementId id) {
    std::erase_if(section(4), [&](const StoredValue& row) { return row.list()[0].whole() == id.asInteger64(); });
    return *this;
  }
  StoredValue valueOf(ElementId id, const char* field) { return find(element(id), field)->value; }

  // The result is at rest, and loads again as it is.
  std::unique_ptr<ADocument> load() const {
    debugWarnings().clear();
    auto document = ADocument::fromBytes(toBytes(m_root));
    EXPECT_FALSE(document->regeneration().hasPendingWork());
    EXPECT_TRUE(storedForm(*ADocument::fromBytes(document->toBytes())) == storedForm(*document));
    return document;
  }

 private:
  static StoredValue::List& listOf(StoredValue& value) { return std::get<StoredValue::List>(value.data); }
  StoredValue::List& section(std::size_t index) { return listOf(listOf(listOf(m_root)[1])[index]); }
  StoredValue& element(ElementId id) {
    return listOf(*std::ranges::find(section(4), id.asInteger64(), [](auto& row) { return row.list()[0].whole(); }))[1];
  }
  static StoredField* find(StoredValue& value, const char* name, StoredPart** holder = nullptr) {
    if (auto* list = std::get_if<StoredValue::List>(&value.data))
      for (StoredValue& item : *list)
        if (StoredField* found = find(item, name, holder)) return found;
    if (auto* object = std::get_if<StoredObject>(&value.data))
      for (StoredPart& part : object->parts)
        for (StoredField& field : part.fields) {
          if (holder) *holder = &part;
          if (StoredField* found = field.name == name ? &field : find(field.value, name, holder)) return found;
        }
    return nullptr;
  }

  StoredValue m_root;
};
