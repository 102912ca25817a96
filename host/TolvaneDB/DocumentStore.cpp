// A document as bytes and as a file. Elements are stored and loaded one by one.
#include "Tarvek/ADDTable.h"
#include "Tarvek/Exceptions.h"
#include "Tarvek/StoredBytes.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/EditModeMgr.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/Islands.h"
#include "TolvaneDB/StyleSettings.h"
#include "TolvaneDB/UndoStack.h"
#include "TolvaneDB/UpgradeSequence.h"

// The stored value is [class name, [upgrades, next id, units, categories, elements, infos]]. The last two are lists of
// rows [key, object].

namespace {

constexpr const char* documentClass = "Document";
// Counts the values of the inner list. The writing and the reading side must agree on it, or a
// stored document is refused.
constexpr std::size_t numDocumentValues = 6;
constexpr std::int64_t largestNextId = std::int64_t(1) << 62;  // leaves room for new elements

void writeRow(StoredWriter& writer, std::int64_t key, const AObject& object) {
  writer.write(StoredValue::listOf(key, storeObject(object)));
}

// What the hooks and steps of one row refuse ends the load, which says which row it was.
void blameRowFor(std::vector<std::function<void()>>& upgrades, std::size_t first, std::int64_t key) {
  // Wraps just what this row added. If seven hooks were there before the row and nine after it,
  // those at 7 and 8 are wrapped, and the earlier ones keep the key of their own row.
  for (std::size_t i = first; i < upgrades.size(); ++i)
    upgrades[i] = [upgrade = std::move(upgrades[i]), key] {
      try {
        upgrade();
      } catch (const ApplicationException& refusal) {
        throw CorruptDataException(FUNCTION_ID,
                                   AString::format("The upgrade of element %I64d failed: %s", key, refusal.what()));
      }
    };
}

// Loads the objects of a list of rows as T and hands them over with their keys.
template <class T, class Take>
void readRows(StoredReader& reader, LoadContext& context, const Take& take) {
  for (std::size_t count = reader.beginList(); count > 0; --count) {
    const StoredValue row = reader.read();
    if (row.list().size() != 2) throwCorruptData("wrong length of a row");
    // Loading an object may append to both lists; the old lengths tell which entries belong to
    // this row.
    const std::size_t numHooks = context.retiredFields.size(), numSteps = context.classSteps.size();
    Owner<AObject> object = loadObject(row.list()[1].object(), context);
    blameRowFor(context.retiredFields, numHooks, row.list()[0].whole());
    blameRowFor(context.classSteps, numSteps, row.list()[0].whole());
    // Checked while the Owner still holds the object, so an unfit one is freed when this throws.
    if (!as<T>(object.get())) throwCorruptData("an object of an unfit class");
    take(row.list()[0].whole(), Owner<T>(static_cast<T*>(object.relinquish())));
  }
}

std::set<std::string> readAppliedUpgrades(StoredReader& reader) {
  std::set<std::string> names;
  for (std::size_t count = reader.beginList(); count > 0; --count) names.insert(reader.read().text());
  return names;
}

DisplayUnitSystem readUnits(StoredReader& reader) {
  // Compared with the known values instead of being cast, so an unknown number is refused.
  const std::int64_t stored = reader.read().whole();
  for (const DisplayUnitSystem units : {DisplayUnitSystem::Metric, DisplayUnitSystem::Imperial})
    if (stored == static_cast<std::int64_t>(units)) return units;
  throwCorruptData("unknown units");
}

}  // namespace

// -- Storing

void ADocument::write(StoredWriter writer) const {
  writer.beginList(2);
  writer.write({documentClass});
  writer.beginList(numDocumentValues);
  // All registered upgrades are named, not a list kept by the document, for fromBytes runs the
  // upgrade sequence before it hands a document out.
  const std::set<std::string> upgrades = UpgradeSequence::registered();
  writer.beginList(upgrades.size());
  for (const std::string& name : upgrades) writer.write({name});
  writer.write({m_nextId});
  writer.write({std::int64_t(getDisplayUnitSystem_())});
  writer.write(detail::FieldTraits<CategoryTable>::store(m_styles->getCategoryTable()));

  // Gathered first because the length of the list is written ahead of its rows, and transient
  // elements must not be counted.
  std::vector<const Element*> elements;
  for (const auto& [id, element] : m_elements)
    if (!element->isTransient()) elements.push_back(element.get());
  writer.beginList(elements.size());
  for (const Element* element : elements) writeRow(writer, element->getId().asInteger64(), *element);
  writer.beginList(m_appInfos.size());
  for (const auto& [type, info] : m_appInfos) writeRow(writer, type, *info);
  writer.finish();
}

std::string ADocument::toBytes() const {
  std::string bytes;
  write(StoredWriter([&](std::string_view more) { bytes += more; }));
  return bytes;
}

void ADocument::save(const std::string& path) const {
  // The bytes have no place for an open transaction or for waiting regeneration work, so a save in
  // between would store a half-finished state.
  if (m_undo->isTransactionOpen() || m_regeneration->hasPendingWork())
    throw InvalidOperationException(FUNCTION_ID, "A document cannot be saved in the middle of a change.");
  // The answer is an error, so true means that the writing failed.
  if (writeFile(path, [this](const ByteSink& sink) { write(StoredWriter(sink)); }))
    throw InvalidOperationException(FUNCTION_ID, ("The file " + path + " cannot be written.").c_str());
}

// -- Loading

void ADocument::readContent(StoredReader& reader, LoadContext& context) {
  // Values are read in the order in which write puts them, so the categories are in place before
  // the first element is loaded.
  detail::FieldTraits<CategoryTable>::load(m_styles->getCategoryTable(), reader.read(), context);
  readRows<Element>(reader, context, [&](std::int64_t id, Owner<Element> element) {
    // With 10 as the next id, 1 to 9 are allowed, each of them once. A higher id could later be
    // given to a new element as well.
    if (id < 1 || id >= m_nextId || getElement(ElementId(id))) throwCorruptData("a wrong id");
    element->m_id = ElementId(id);
    linkToDocument(*element);
    putBack(std::move(element));
  });
  std::set<std::int64_t> infoTypes;  // what every document has stays as it is when the bytes lack it
  readRows<AppInfo>(reader, context, [&](std::int64_t type, Owner<AppInfo> info) {
    if (info->getInfoType() != type || !infoTypes.insert(type).second) throwCorruptData("a wrong info type");
    // An info that the document was made with gives way to the stored one of the same type.
    m_appInfos.erase(info->getInfoType());
    addAppInfo(std::move(info));
  });
  reader.finish();
}

std::unique_ptr<ADocument> ADocument::fromBytes(std::string_view bytes) {
  for (const RegisterPreDocLoadCallback* registered : RegisterPreDocLoadCallback::all()) registered->callback();
  StoredReader reader(bytes);
  // The parts of this condition read one after another from the same reader, so their order is the
  // order of the bytes.
  if (reader.beginList() != 2 || reader.read().text() != documentClass || reader.beginList() != numDocumentValues)
    throwCorruptData("no document");
  UpgradeSequence upgrades(readAppliedUpgrades(reader));
  const std::int64_t nextId = reader.read().whole();
  if (nextId < 1 || nextId > largestNextId) throwCorruptData("a wrong next id");

  auto document = std::make_unique<ADocument>(readUnits(reader));
  // Stays set until upgrades and regeneration are done. If something throws in between, the
  // document is destroyed with its pointer, and no caller sees it half loaded.
  document->m_isLoading = true;
  document->m_nextId = nextId;
  LoadContext context;
  context.document = document.get();
  context.upgradeKey = &upgrades;
  document->readContent(reader, context);
  // Done only after the last row, because an element may refer to one that is stored behind it.
  for (const auto& [id, element] : document->m_elements)
    if (!element->fitsLoadedElements())
      throwCorruptData(AString::format("element %I64d refers to one of a wrong kind", id.asInteger64()).c_str());

  // The upgrades gathered row by row come first; those of the document as a whole follow below and
  // find the elements already converted.
  context.runUpgrades();
  // Neither the scope nor the transactions of a mode are stored, so nobody could end it.
  while (EditModeMgr* mode = document->getOpenEditMode()) mode->leaveAfterLoad();
  upgrades.run(*document);

  document->m_regeneration->startAfterLoad();
  // Regeneration runs only if the start left work to do, and the islands are built before it.
  if (document->m_regeneration->hasPendingWork()) {
    document->m_islands->buildAll();
    document->regenerate("load");
  }
  document->m_isLoading = false;
  // What upgrades made of older data is held against the rules too.
  for (const auto& [id, element] : document->m_elements)
    if (const ADDEntry* fault = findFault(*element))
      throwCorruptData(
          AString::format("the upgrade of element %I64d leaves an unsound %s", id.asInteger64(), fault->name.text())
              .c_str());
  return document;
}

std::unique_ptr<ADocument> ADocument::load(const std::string& path) {
  const std::optional<std::string> bytes = readFile(path);
  if (!bytes) throw InvalidOperationException(FUNCTION_ID, ("The file " + path + " cannot be read.").c_str());
  try {
    return fromBytes(*bytes);
  } catch (const CorruptDataException& damage) {
    // Adds the name of the file to the message; exceptions of other kinds pass through as they
    // are.
    throw CorruptDataException(FUNCTION_ID,
                               ("The file " + path + " is damaged or no document: ").c_str() + damage.getMessage());
  }
}
