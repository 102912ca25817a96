#include "Tarvek/DataDictionary.h"

#include <cctype>

#include "Tarvek/DebugLog.h"
#include "Tarvek/Exceptions.h"

REGISTERED_LIST(DDInit)

GUIDvalue::GUIDvalue(const char* text) {
  std::string pattern;
  for (const unsigned char c : std::string_view(text)) {
    if (c == '{' || c == '}') continue;
    m_text += static_cast<char>(std::toupper(c));
    pattern += std::isxdigit(c) ? '0' : static_cast<char>(c);
  }
  if (pattern != "00000000-0000-0000-0000-000000000000")
    throw InternalException(FUNCTION_ID, AString::format("%s is no GUID.", text));
}

DD DD::current() {
  DD dictionary;
  for (const DDInit* callback : DDInit::s_initCallbacks()) (*callback)(dictionary);
  return dictionary;
}

void DD::addObsoleteUpgrade(const GUIDvalue& guid) { m_obsolete.push_back(guid); }

bool DD::checkIncomingGuid(const GUIDvalue& guid) const {
  const bool isTaken =
      std::ranges::count(m_obsolete, guid) || std::ranges::count(m_classUpgrades, guid, &ClassUpgrade::guid);
  if (isTaken) dbgWarn(__FILE__, __LINE__, AString::format("The GUID %s of an upgrade is taken.", guid.text()));
  return !isTaken;
}

void DD::addUpgradeImpl(const ARuntimeClass* record, const GUIDvalue& guid, Upgrade upgrade) {
  m_classUpgrades.push_back({record, guid, std::move(upgrade)});
}
