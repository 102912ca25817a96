// A document as bytes and as a file.
#include "Tarvek/ADDTable.h"
#include "Tarvek/Exceptions.h"
#include "Tarvek/Files.h"
#include "Tarvek/StoredBytes.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/AppInfo.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/StyleSettings.h"

namespace {

constexpr const char* documentClass = "Document";
constexpr int formatVersion = 1;
constexpr std::int64_t largestNextId = std::int64_t(1) << 62;  // leaves room for new elements

// The document's own values, by position in its stored list.
enum DocumentValue { Version, NextId, Units, Categories, Elements, Infos, Count };

StoredValue::List storeTable(const std::vector<std::pair<std::int64_t, const AObject*>>& objects) {
  StoredValue::List list;
  list.reserve(objects.size());
  for (const auto& [key, object] : objects) list.push_back(StoredValue::listOf(key, storeObject(*object)));
  return list;
}

// Loads the objects of such a table as T and hands them over with their keys.
template <class T, class Take>
void loadTable(const StoredValue& table, LoadContext& context, const Take& take) {
  for (const StoredValue& row : table.list()) {
    if (row.list().size() != 2) throwCorruptData("wrong length of a row");
    Owner<AObject> object = loadObject(row.list()[1].object(), context);
    if (!as<T>(object.get())) throwCorruptData("an object of an unfit class");
    take(row.list()[0].whole(), Owner<T>(static_cast<T*>(object.relinquish())));
  }
}

}  // namespace

std::string ADocument::toBytes() const {
  std::vector<std::pair<std::int64_t, const AObject*>> elements, infos;
  for (const auto& [id, element] : m_elements)
    if (!element->isTransient()) elements.emplace_back(id.asInteger64(), element.get());
  for (const auto& [type, info] : m_appInfos) infos.emplace_back(type, info.get());

  StoredValue::List values(DocumentValue::Count);
  values[Version] = {std::int64_t(formatVersion)};
  values[NextId] = {m_nextId};
  values[Units] = {std::int64_t(getDisplayUnitSystem_())};
  values[Categories] = detail::FieldTraits<CategoryTable>::store(m_styles->getCategoryTable());
  values[Elements] = {storeTable(elements)};
  values[Infos] = {storeTable(infos)};
  return ::toBytes(StoredValue::listOf(std::string(documentClass), std::move(values)));
}

std::unique_ptr<ADocument> ADocument::fromBytes(std::string_view bytes) {
  const StoredValue root = ::fromBytes(bytes);
  if (root.list().size() != 2 || root.list()[0].text() != documentClass) throwCorruptData("no document");
  const StoredValue::List& values = root.list()[1].list();
  if (values.size() != DocumentValue::Count || values[Version].whole() != formatVersion)
    throwCorruptData("a document of another version");

  const auto units = static_cast<DisplayUnitSystem>(values[Units].whole());
  if (units != DisplayUnitSystem::Metric && units != DisplayUnitSystem::Imperial) throwCorruptData("unknown units");
  auto document = std::make_unique<ADocument>(units);
  document->m_isLoading = true;
  document->m_nextId = values[NextId].whole();
  if (document->m_nextId < 1 || document->m_nextId > largestNextId) throwCorruptData("a wrong next id");
  LoadContext context;
  context.document = document.get();
  detail::FieldTraits<CategoryTable>::load(document->m_styles->getCategoryTable(), values[Categories], context);
  loadTable<Element>(values[Elements], context, [&](std::int64_t id, Owner<Element> element) {
    if (id < 1 || id >= document->m_nextId || document->getElement(ElementId(id))) throwCorruptData("a wrong id");
    element->m_id = ElementId(id);
    document->putBack(std::move(element));
  });
  std::set<std::int64_t> infoTypes;  // what every document has stays as it is when the bytes lack it
  loadTable<AppInfo>(values[Infos], context, [&](std::int64_t type, Owner<AppInfo> info) {
    if (info->getInfoType() != type || !infoTypes.insert(type).second) throwCorruptData("a wrong info type");
    document->m_appInfos.erase(info->getInfoType());
    document->addAppInfo(std::move(info));
  });

  context.runUpgrades();

  document->m_regeneration->runQuietPass();
  if (document->m_regeneration->hasPendingWork()) document->regenerate("load");
  document->m_isLoading = false;
  return document;
}

void ADocument::save(const std::string& path) const {
  if (writeFile(path, toBytes())) throw InvalidOperationException(FUNCTION_ID, "The document cannot be written.");
}

std::unique_ptr<ADocument> ADocument::load(const std::string& path) {
  const std::optional<std::string> bytes = readFile(path);
  if (!bytes) throw InvalidOperationException(FUNCTION_ID, "The document cannot be read.");
  return fromBytes(*bytes);
}
