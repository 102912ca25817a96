/*
 * Hands a played value to the first object registered under its name, no further.
 */
#include "Tarvek/JournalData.h"

REGISTERED_LIST(JournalDataBool)

bool JournalDataBool::play(const AString& name, std::optional<bool> value) {
  for (JournalDataBool* data : all())
    if (data->m_name == name) {
      data->m_value = value;
      return true;
    }
  return false;
}
