/*
 * Keeps the list of class records and finds them by stored name. The registration objects fill a
 * record in place and enter it in the list. The next lookup builds an index from that list, and a
 * later change empties it again. Objects are made and destroyed through function pointers held in
 * the record.
 */
#include "Tarvek/RuntimeClass.h"

#include <cstring>
#include <unordered_map>

#include "Tarvek/ADDTable.h"
#include "Tarvek/AObject.h"
#include "Tarvek/Exceptions.h"
#include "Tarvek/Trf.h"

namespace {

// Records enter while libraries load, before any global object of this file exists.
std::vector<ARuntimeClass*>& classList() {
  static std::vector<ARuntimeClass*> list;
  return list;
}

// Classes by stored name; made at the first question after a change of the list.
std::unordered_map<std::string_view, ARuntimeClass*>& classIndex() {
  static std::unordered_map<std::string_view, ARuntimeClass*> index;
  return index;
}

void enter(ARuntimeClass* record) {
  // Emptied even when the record is already listed, because a second registration may have just
  // given it a persistent name.
  classIndex().clear();
  auto& list = classList();
  if (std::find(list.begin(), list.end(), record) == list.end()) list.push_back(record);
}

ARuntimeClass* fillPlainRecord(ARuntimeClass& record, const char* name, std::size_t size) {
  ARuntimeClassMemberInit(record, name, size, 0, nullptr, nullptr, nullptr, nullptr, false, false);
  ARuntimeClassInit(record, false, name, nullptr, nullptr);
  return &record;
}

// The record of a value that the field tables treat by its C++ type.
template <class T>
ARuntimeClass* plainRecord(const char* name) {
  static constinit ARuntimeClass record;
  // The initialiser of this static runs once, so later calls return the filled record without
  // registering it again.
  static ARuntimeClass* const filled = fillPlainRecord(record, name, sizeof(T));
  return filled;
}

}  // namespace

static AString virtualCallText(const ARuntimeClass& record) {
  return AString::format("Virtual call: there are no objects of the class %s.", record.getClassName());
}

void* ARuntimeClass::create() const {
  // fillRecord sets no create function for an abstract class, one without a default constructor or
  // one without a field table, so those end here.
  if (!m_create) throw InternalException(FUNCTION_ID, virtualCallText(*this));
  return m_create();
}

void ARuntimeClass::destroy(void* object) const {
  if (!m_destroy) throw InternalException(FUNCTION_ID, virtualCallText(*this));
  m_destroy(object);
}

const std::vector<ARuntimeClass*>& ARuntimeClass::all() { return classList(); }

ARuntimeClass* ARuntimeClass::findByStoredName(std::string_view name) {
  auto& index = classIndex();
  if (index.empty()) {
    for (ARuntimeClass* record : classList())
      if (record->m_persistentName) index.emplace(record->m_persistentName, record);
    // emplace keeps an existing key, so a class name cannot displace an equal persistent name, and
    // among equal class names the record entered first wins.
    for (ARuntimeClass* record : classList()) index.emplace(record->m_name, record);
  }
  const auto at = index.find(name);
  return at == index.end() ? nullptr : at->second;
}

ARuntimeClassInit::ARuntimeClassInit(ARuntimeClass& record, bool flag, const char* name, const char* persistentName,
                                     const void*) {
  record.m_name = name;
  record.m_persistentName = persistentName;
  record.m_classInitFlag = flag;
  enter(&record);
}

ARuntimeClassMemberInit::ARuntimeClassMemberInit(ARuntimeClass& record, const char* name, std::size_t size, int,
                                                 void* (*create)(), ARuntimeClass* (*base)(), void (*destroy)(void*),
                                                 const ADDTable& (*table)(), bool, bool, ClassCasts casts) {
  // The persistent name and the flag are left alone, since the other registration sets them; that
  // lets the two run in any order.
  record.m_name = name;
  record.m_size = size;
  record.m_create = create;
  record.m_destroy = destroy;
  record.m_base = base;
  record.m_table = table;
  record.m_casts = casts;
  enter(&record);
}

RuntimeClassRegistration::~RuntimeClassRegistration() {
  // The index keys are views of the names in the records, so they must not stay once the library
  // that holds those names is gone.
  classIndex().clear();
  std::erase(classList(), m_record);
}

namespace detail {

void* allocateObject(std::size_t size) {
  // The fill makes members that a constructor forgot show themselves.
  return std::memset(::operator new(size), 0xCD, size);
}

// Releases the memory only; destroyInstance runs the destructor first.
void freeObject(void* object) { ::operator delete(object); }

}  // namespace detail

// These records carry just a name and a size: create() throws for them and getFieldTable() gives
// null.
ARuntimeClass* AObject::s_GetARunTimeClass() { return plainRecord<AObject>("AObject"); }
ARuntimeClass* ElementId::s_GetARunTimeClass() { return plainRecord<ElementId>("ElementId"); }
ARuntimeClass* XYZ::s_GetARunTimeClass() { return plainRecord<XYZ>("XYZ"); }
ARuntimeClass* Trf::s_GetARunTimeClass() { return plainRecord<Trf>("Trf"); }
// The size recorded here is that of a pointer, not of a document.
ARuntimeClass* documentLinkClass() { return plainRecord<ADocument*>("DocumentLink"); }
