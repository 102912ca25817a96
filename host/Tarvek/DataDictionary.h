#pragma once
#include <functional>

#include "Tarvek/AString.h"
#include "Tarvek/Registered.h"

class AObject;
class ARuntimeClass;
struct ClassUpgradeContext;

// Made from its text, with or without braces and in either case; throws InternalException for anything else.
class GUIDvalue {
 public:
  GUIDvalue(const char* text);
  const std::string& text() const { return m_text; }  // in capitals, without braces
  bool operator==(const GUIDvalue&) const = default;

 private:
  std::string m_text;
};

// What modules add to the field tables late: upgrades of single classes, and upgrades that no longer exist.
class DD {
 public:
  using Upgrade = std::function<void(AObject&, const ClassUpgradeContext&)>;
  struct ClassUpgrade {
    const ARuntimeClass* record;
    GUIDvalue guid;
    Upgrade run;
  };

  // As the callbacks of the loaded modules fill it.
  static DD current();

  // Documents may name it; nothing runs.
  void addObsoleteUpgrade(const GUIDvalue& guid);
  // False, and a debug warning, for one that is taken.
  bool checkIncomingGuid(const GUIDvalue& guid) const;
  // Runs for each element of the class in a document that lacks the GUID.
  void addUpgradeImpl(const ARuntimeClass* record, const GUIDvalue& guid, Upgrade upgrade);

  const std::vector<GUIDvalue>& getObsoleteUpgrades() const { return m_obsolete; }
  const std::vector<ClassUpgrade>& getClassUpgrades() const { return m_classUpgrades; }

 private:
  std::vector<GUIDvalue> m_obsolete;
  std::vector<ClassUpgrade> m_classUpgrades;
};

// A static object of a module enters its callback: const DDInit obsolete([](DD& dd) { dd.addObsoleteUpgrade("..."); });
class DDInit : public Registered<DDInit> {
 public:
  explicit DDInit(std::function<void(DD&)> callback) : m_callback(std::move(callback)) {}
  static const std::vector<DDInit*>& s_initCallbacks() { return all(); }
  void operator()(DD& dictionary) const { m_callback(dictionary); }

 private:
  std::function<void(DD&)> m_callback;
};
