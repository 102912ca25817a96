#pragma once
#include "Tarvek/AString.h"
#include "Tarvek/Registered.h"

class ARuntimeClass;

// One group of types for which documents keep a default type: its table name, its name for the user and the class of
// its types. A static object beside the type's class.
class SymbolIdMgrTableInit : public Registered<SymbolIdMgrTableInit> {
 public:
  SymbolIdMgrTableInit(int group, const char* tableName, const ResourceId& displayName,
                       const ARuntimeClass* typeClass = nullptr)
      : m_group(group), m_tableName(tableName), m_displayName(displayName), m_typeClass(typeClass) {}

  // The first registration of a group counts; null for an unknown one.
  static const SymbolIdMgrTableInit* find(int group);

  int getGroup() const { return m_group; }
  const char* getTableName() const { return m_tableName; }
  const ResourceId& getDisplayName() const { return m_displayName; }
  const ARuntimeClass* getTypeClass() const { return m_typeClass; }

 private:
  int m_group;
  const char* m_tableName;
  ResourceId m_displayName;
  const ARuntimeClass* m_typeClass;
};
