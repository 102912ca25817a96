#include "frame/StairsRailsWarningsTable.h"

#include "Tarvek/DebugLog.h"
#include "TolvaneDB/PostedWarning.h"

void StairsRailsWarningsTable::setWarning(int index, bool on) {
  if (index < 0 || index >= numWarnings)
    return dbgWarn(__FILE__, __LINE__, "Incorrect warning in StairsRailsWarningsTable::setWarning");
  m_flags[static_cast<std::size_t>(index)] = on;
}

void StairsRailsWarningsTable::postWarnings() const {
  // The host's number of the warning behind each flag.
  constexpr std::array<int, numWarnings> types = {1,  13, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29,
                                                  30, 31, 32, 36, 37, 38, 39, 40, 41, 42, 43, 44, 45, 46, 47, 48, 49};
  for (std::size_t i = 0; i < types.size(); ++i)
    BasicWarning(m_elementId, types[i]).updateWarning(m_access, m_flags[i]);
}
