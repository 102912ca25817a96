/*
 * Copies, stores, loads, visits and checks objects by walking the field tables of their classes.
 * PartChain splits an object into one part for each class, from the most derived to the root, and
 * a field is reached at its part's address plus the entry's offset, through the entry's
 * `operations`. The functions in `engine` work on a record and a most derived address; the free
 * functions at the end get both from an AObject and call `fieldsReplaced()` after overwriting
 * fields. Loading has two stages: fields and after-load checks come at once, while class steps are
 * only queued in the LoadContext.
 */
#include "Tarvek/Engine.h"

#include <cmath>
#include <optional>

#include "Tarvek/ADDTable.h"
#include "Tarvek/DebugLog.h"
#include "Tarvek/Exceptions.h"

namespace {

// A class with the address of its part of the object.
struct Part {
  const ARuntimeClass* record;
  char* object;
};

// The parts of an object, most derived first.
class PartChain {
 public:
  static constexpr std::size_t maxCount = 16;

  // `record` must be the class of the complete object, or the addresses are wrong from the first
  // part on. The const_cast lets reading and writing operations share the chain; those that only
  // read must keep to that themselves.
  PartChain(const ARuntimeClass* record, const void* object) {
    char* at = static_cast<char*>(const_cast<void*>(object));
    while (record) {
      m_parts[m_count++] = {record, at};
      // Fires on entering the sixteenth part, so a chain holds at most 15 classes.
      if (m_count == m_parts.size()) fatalAssert(__LINE__, "Engine");
      // A base need not lie at the start of the derived object, so the address is converted at
      // every step. This must come before `record` moves on, as the cast belongs to the derived
      // class.
      if (record->getBase()) at = static_cast<char*>(record->casts().toBase(at));
      record = record->getBase();
    }
  }
  std::size_t count() const { return m_count; }
  const Part& operator[](std::size_t i) const { return m_parts[i]; }

 private:
  std::array<Part, maxCount> m_parts;
  std::size_t m_count = 0;
};

// A class without a table gets an empty one, so loops over entries need no null check. Storing
// must tell the two apart and asks the record itself.
const ADDTable& tableOf(const ARuntimeClass* record) {
  static const ADDTable none(1, 0, {});
  const ADDTable* table = record->getFieldTable();
  return table ? *table : none;
}

// The record describes the complete object, while an AObject reference may point into its middle;
// the dynamic_cast to void gives the start.
void* mostDerived(const AObject& object) { return const_cast<void*>(dynamic_cast<const void*>(&object)); }

// Looks only at items, at any depth: a value that is itself none does not count here, and
// `fitsSlots` judges that case.
bool hasEmptySlot(const StoredValue& value) {
  const auto* list = std::get_if<StoredValue::List>(&value.data);
  return list &&
         std::ranges::any_of(*list, [](const StoredValue& item) { return item.isNone() || hasEmptySlot(item); });
}

// Under `Slots::Usual` a field may be none as a whole, but a list holding one none item fails. Any
// other kind except `MayBeEmpty` refuses both.
bool fitsSlots(const ADDEntry& entry, const StoredValue& value) {
  return entry.slots == Slots::MayBeEmpty || (value.isNone() ? entry.slots == Slots::Usual : !hasEmptySlot(value));
}

bool hasNumberOutOfRange(Measure measure, const StoredValue& value) {
  if (const auto* real = std::get_if<double>(&value.data)) return !isInRange(measure, *real);
  if (const auto* whole = std::get_if<std::int64_t>(&value.data)) return !isInRange(measure, *whole);
  const auto* list = std::get_if<StoredValue::List>(&value.data);
  return list &&
         std::ranges::any_of(*list, [&](const StoredValue& item) { return hasNumberOutOfRange(measure, item); });
}

AString emptySlotText(const StoredPart& part, const ADDEntry& entry) {
  return AString::format("an empty slot in %s::%s", part.className.text(), entry.name.text());
}

// What is wrong with the value of a field, if anything: it is neither stored nor loaded.
std::optional<AString> describeFault(const StoredPart& part, const ADDEntry& entry, const StoredValue& value,
                                     bool checksNumbers = true) {
  if (!fitsSlots(entry, value)) return emptySlotText(part, entry);
  if (checksNumbers && hasNumberOutOfRange(entry.measure, value))
    return AString::format("a number out of range in %s::%s", part.className.text(), entry.name.text());
  return {};
}

// `expected` is where the search starts, and it wraps around. With entries A, B, C and stored
// fields A, C: A is found at once and `expected` becomes 1; C is found on the second try, at index
// 2, and `expected` becomes 3, which wraps to 0. With no entries the loop is skipped, so the
// modulo never divides by zero.
void loadField(const ADDTable& table, char* object, const StoredPart& part, const StoredField& field,
               std::size_t& expected, LoadContext& context) {
  const auto& entries = table.getEntries();
  for (std::size_t tried = 0; tried < entries.size(); ++tried) {
    const ADDEntry& entry = entries[(expected + tried) % entries.size()];
    if (field.name != entry.name) continue;
    // Older versions held numbers that a step of the class mends.
    const bool isMendedLater = !table.getSteps().empty() && table.getSteps().back().version > part.version;
    // Only the last step is compared, so steps must be listed by rising version. With steps 2 and
    // 5, a part of version 3 may bring numbers out of range, because step 5 is still to run. Empty
    // slots are refused at any version.
    if (const auto fault = describeFault(part, entry, field.value, !isMendedLater)) throwCorruptData(fault->c_str());
    entry.operations->load(object + entry.offset, field.value, context);
    expected += tried + 1;
    return;
  }
  for (const RetiredField& retired : table.getRetiredFields())
    if (field.name == retired.name) return retired.load(object, field.value, context);
  dbgWarn(__FILE__, __LINE__, AString("Unknown field dropped: ") + AString(field.name.text()));
}

void loadPart(const ADDTable& table, char* object, const StoredPart& part, LoadContext& context) {
  std::size_t expected = 0;  // fields mostly come in the order of the table
  for (const StoredField& field : part.fields) loadField(table, object, part, field, expected, context);
  const auto& entries = table.getEntries();
  // When the names match the table one for one, nothing can be lacking, and the search of the part
  // for each entry is saved.
  if (!std::ranges::equal(part.fields, entries, {}, &StoredField::name, &ADDEntry::name))
    for (const ADDEntry& entry : entries)  // what the part lacks keeps its first value, which may be no sound one
      if (std::ranges::count(part.fields, entry.name, &StoredField::name) == 0 &&
          entry.operations->findFault(object + entry.offset, entry))
        throwCorruptData(emptySlotText(part, entry).c_str());
  // These run before any queued step, so a check sees the fields of an old part as they were
  // stored.
  for (const AfterLoadCheck& check : table.getAfterLoadChecks()) check.run(object);
  // The queue keeps a reference to the step and the bare address of the object: table and object
  // must both stay in place until the steps have run.
  for (const ClassStep& step : table.getSteps())
    if (step.version > part.version) context.classSteps.push_back([&step, object] { step.run(object); });
}

}  // namespace

// Sorts the mixed items into one list for each kind and flattens groups of entries. Order within a
// kind is kept, and it matters: entries are stored in it, and steps are queued in it.
ADDTable::ADDTable(std::size_t alignment, int version, std::initializer_list<Item> items)
    : m_alignment(alignment), m_version(version) {
  struct Sorter {
    ADDTable& table;
    void operator()(const ADDEntry& entry) const { table.m_entries.push_back(entry); }
    void operator()(const std::vector<ADDEntry>& entries) const {
      for (const ADDEntry& entry : entries) (*this)(entry);
    }
    void operator()(const RetiredField& field) const { table.m_retiredFields.push_back(field); }
    void operator()(const ClassStep& step) const { table.m_steps.push_back(step); }
    void operator()(const AfterLoadCheck& check) const { table.m_afterLoadChecks.push_back(check); }
  };
  for (const Item& item : items) std::visit(Sorter{*this}, item);
}

// NaN fails every measure, since its comparisons are false. A `Limit` has a gap: 1e7 and 1e30
// pass, 2e7 does not.
bool isInRange(Measure measure, double number) {
  constexpr double farthestPlace = 1e7, leastMark = 1e30;
  const double size = std::abs(number);
  switch (measure) {
    case Measure::Length:
      return size <= largestLength;
    case Measure::Place:
      return size <= farthestPlace;
    case Measure::Limit:
      return size <= farthestPlace || (size >= leastMark && std::isfinite(number));
    default:
      return std::isfinite(number);
  }
}

bool isInRange(Measure measure, std::int64_t number) {
  constexpr std::int64_t mostThings = 100000;
  return measure != Measure::Count || (-mostThings <= number && number <= mostThings);
}

namespace engine {

// Both chains come from the same record, so index `i` means the same class in each. The count runs
// down to treat the root class first.
void assignParts(const ARuntimeClass* record, void* to, const void* from) {
  const PartChain target(record, to), source(record, from);
  for (std::size_t i = target.count(); i-- > 0;)
    for (const ADDEntry& entry : tableOf(target[i].record).getEntries())
      entry.operations->assign(target[i].object + entry.offset, source[i].object + entry.offset);
}

void takeParts(const ARuntimeClass* record, void* to, void* from) {
  const PartChain target(record, to), source(record, from);
  for (std::size_t i = target.count(); i-- > 0;)
    for (const ADDEntry& entry : tableOf(target[i].record).getEntries())
      entry.operations->take(target[i].object + entry.offset, source[i].object + entry.offset);
}

void storeParts(const ARuntimeClass* record, const void* object, StoredObject& out) {
  const PartChain chain(record, object);
  out.parts.reserve(chain.count());
  for (std::size_t i = chain.count(); i-- > 0;) {
    const ADDTable* table = chain[i].record->getFieldTable();
    // A class without a table leaves no part, not even an empty one.
    if (!table) continue;
    StoredPart& part = out.parts.emplace_back();
    part.className = chain[i].record->getClassPersistentName();
    part.version = table->getVersion();
    part.fields.reserve(table->getEntries().size());
    for (const ADDEntry& entry : table->getEntries()) {
      // Ranges are checked here whatever the version was, so a number that `loadField` let through
      // for an old part must be mended before the object can be stored.
      part.fields.push_back({entry.name, entry.operations->store(chain[i].object + entry.offset)});
      // Better no new file than one that cannot be read again.
      if (const auto fault = describeFault(part, entry, part.fields.back().value))
        throw InternalException(FUNCTION_ID, *fault);
    }
  }
}

// Stored parts are matched by class name and may come in any order.
void loadParts(const ARuntimeClass* record, void* object, const StoredObject& stored, LoadContext& context) {
  const PartChain chain(record, object);
  std::array<bool, PartChain::maxCount> isStored{};
  for (const StoredPart& part : stored.parts) {
    std::size_t i = 0;
    while (i < chain.count() && part.className.text() != chain[i].record->getClassPersistentName()) ++i;
    if (i == chain.count()) throwCorruptData("a part of a class that is no base of the object's class");
    isStored[i] = true;
    loadPart(tableOf(chain[i].record), chain[i].object, part, context);
  }
  // A class with a table but no stored part is loaded from an empty part of the current version.
  // That queues no steps for older versions, but still finds first values that are unsound and
  // runs the after-load checks.
  for (std::size_t i = chain.count(); i-- > 0;)
    if (const ADDTable* table = chain[i].record->getFieldTable(); table && !isStored[i])
      loadPart(*table, chain[i].object, {chain[i].record->getClassPersistentName(), table->getVersion(), {}}, context);
}

// The results are joined with `|=`, which does not short-circuit, so fields after the first change
// are visited too.
bool visitParts(const ARuntimeClass* record, void* object, const ARuntimeClass* valueClass,
                const ValueVisitor& visitor) {
  bool changed = false;
  const PartChain chain(record, object);
  for (std::size_t i = chain.count(); i-- > 0;)
    for (const ADDEntry& entry : tableOf(chain[i].record).getEntries())
      changed |= entry.operations->visit(chain[i].object + entry.offset, valueClass, visitor);
  return changed;
}

const ADDEntry* findFault(const ARuntimeClass* record, const void* object) {
  const PartChain chain(record, object);
  for (std::size_t i = chain.count(); i-- > 0;)
    for (const ADDEntry& entry : tableOf(chain[i].record).getEntries())
      if (const ADDEntry* fault = entry.operations->findFault(chain[i].object + entry.offset, entry)) return fault;
  return nullptr;
}

Owner<AObject> loadNew(const ARuntimeClass* declared, const StoredObject& stored, LoadContext& context) {
  const ARuntimeClass* record = ARuntimeClass::findByStoredName(stored.className.text());
  if (!record || !record->isCreatable() || !record->isKindOf(declared) || !record->casts().toAObject)
    throwCorruptData("unknown or unfit class");
  void* object = record->create();
  // Owned before any field is read, so that an exception from loading does not leak the object.
  Owner<AObject> owner(record->casts().toAObject(object));
  // Only the first object of a load is entered; objects nested in it find the place taken.
  if (!context.outermost) context.outermost = owner.get();
  loadParts(record, object, stored, context);
  // Queued class steps have not run yet, so the fields may still hold values of an older version.
  owner->fieldsReplaced();
  return owner;
}

void warnEqualKeys() { dbgWarn(__FILE__, __LINE__, "Equal keys after a change of ids; the first one stays."); }

}  // namespace engine

Owner<AObject> cloneObject(const AObject& object) {
  const ARuntimeClass* record = object.getRuntimeClass_();
  if (!record->isCreatable()) fatalAssert(__LINE__, "Engine");
  Owner<AObject> copy(record->casts().toAObject(record->create()));
  assignFields(*copy, object);
  return copy;
}

void assignFields(AObject& to, const AObject& from) {
  // The classes must be identical, not merely related, because one record serves for both objects.
  if (to.getRuntimeClass_() != from.getRuntimeClass_()) fatalAssert(__LINE__, "Engine");
  engine::assignParts(to.getRuntimeClass_(), mostDerived(to), mostDerived(from));
  to.fieldsReplaced();
}

void takeFields(AObject& to, AObject& from) {
  if (to.getRuntimeClass_() != from.getRuntimeClass_()) fatalAssert(__LINE__, "Engine");
  engine::takeParts(to.getRuntimeClass_(), mostDerived(to), mostDerived(from));
  to.fieldsReplaced();
}

StoredObject storeObject(const AObject& object) {
  StoredObject stored{object.getRuntimeClass_()->getClassPersistentName(), {}};
  engine::storeParts(object.getRuntimeClass_(), mostDerived(object), stored);
  return stored;
}

Owner<AObject> loadObject(const StoredObject& stored, LoadContext& context) {
  // Lets one context serve several loads in turn; steps queued by earlier ones stay.
  context.outermost = nullptr;
  return engine::loadNew(AObject::s_GetARunTimeClass(), stored, context);
}

const ADDEntry* findFault(const AObject& object) {
  return engine::findFault(object.getRuntimeClass_(), mostDerived(object));
}

bool visitValues(AObject& object, const ARuntimeClass* valueClass, const ValueVisitor& visitor) {
  return engine::visitParts(object.getRuntimeClass_(), mostDerived(object), valueClass, visitor);
}

void readValues(const AObject& object, const ARuntimeClass* valueClass,
                const std::function<void(const void*)>& reader) {
  visitValues(const_cast<AObject&>(object), valueClass, [&](void* value) {
    reader(value);
    // Reporting no change keeps containers from being put in order again, and the reader gets only
    // a const pointer, which justifies the const_cast above.
    return false;
  });
}

bool remapElementIds(AObject& object, const crs::Map<ElementId, ElementId>& newIds) {
  return visitValues(object, ElementId::s_GetARunTimeClass(), [&](void* value) {
    auto& id = *static_cast<ElementId*>(value);
    const ElementId* newId = newIds.lookup(id);
    // An id mapped to itself counts as no change. The new id is not looked up in turn: with 5 to 7
    // and 7 to 9, a 5 ends as 7.
    if (!newId || *newId == id) return false;
    id = *newId;
    return true;
  });
}
