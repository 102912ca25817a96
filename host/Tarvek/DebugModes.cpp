#include "Tarvek/DebugModes.h"

#include "Tarvek/Arr.h"

REGISTERED_LIST(DebugModes::DebugMode)

namespace DebugModes {

DebugMode EnableAttachWallToStairsComponents("EnableAttachWallToStairsComponents", 3, "");
DebugMode BlockTimer_ForceXML("BlockTimer_ForceXML", 2, "Write the times of long operations as XML, too.");

DebugMode* DebugMode::find(const AString& name) {
  for (DebugMode* mode : all())
    if (mode->m_name == name) return mode;
  return nullptr;
}

namespace {
DebugMode& known(const AString& name) {
  DebugMode* mode = DebugMode::find(name);
  if (!mode) fatalAssert(__LINE__, "DebugModes");
  return *mode;
}
}  // namespace

DebugModeScope::DebugModeScope(const AString& name, bool on) : m_mode(known(name)), m_wasOn(m_mode.isOn()) {
  m_mode.setOn(on);
}

}  // namespace DebugModes
