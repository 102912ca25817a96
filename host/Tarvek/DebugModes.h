#pragma once
#include "Tarvek/AString.h"
#include "Tarvek/Registered.h"

// Named switches for diagnosis and for older behaviour. They are off until somebody turns them on, and are read at
// every use. Modules add theirs to this namespace.
namespace DebugModes {

class DebugMode : public Registered<DebugMode> {
 public:
  DebugMode(AString name, int category, AString description)
      : m_name(std::move(name)), m_description(std::move(description)), m_category(category) {}

  bool isOn() const { return m_isOn; }
  void setOn(bool on) { m_isOn = on; }
  const AString& getName() const { return m_name; }
  const AString& getDescription() const { return m_description; }
  int getCategory() const { return m_category; }

  static DebugMode* find(const AString& name);

 private:
  AString m_name, m_description;
  int m_category;
  bool m_isOn = false;
};

// Turns a switch on or off and puts it back at the end of the scope. An unknown name is a fault of the caller.
class DebugModeScope {
 public:
  explicit DebugModeScope(const AString& name, bool on = true);
  ~DebugModeScope() { m_mode.setOn(m_wasOn); }
  DebugModeScope(const DebugModeScope&) = delete;

 private:
  DebugMode& m_mode;
  bool m_wasOn;
};

extern DebugMode EnableAttachWallToStairsComponents, BlockTimer_ForceXML;

}  // namespace DebugModes
