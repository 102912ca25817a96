#pragma once
#include <array>

#include "Tarvek/ElementId.h"
#include "TolvaneDB/DocAccess.h"

// What went wrong while the geometry of a stairs or railing was made: flags that are collected on the way and posted as
// warnings of the element afterwards. SolidWarning, SymbolWarning, OlderStringerWarning and RailingWarning number the
// flags.
class StairsRailsWarningsTable {
 public:
  static constexpr int numWarnings = 34;

  StairsRailsWarningsTable(const ControlledDocAccess& access, ElementId elementId)
      : m_elementId(elementId), m_access(access) {}

  ElementId getElementId() const { return m_elementId; }
  bool getWarning(int index) const { return m_flags.at(static_cast<std::size_t>(index)); }
  void setWarning(int index, bool on);
  void clearWarnings() { m_flags = {}; }
  // Keeps the warning of each flag that is set and withdraws those of the others. The flags stay.
  void postWarnings() const;

 private:
  ElementId m_elementId;
  ControlledDocAccess m_access;
  std::array<bool, numWarnings> m_flags{};
};
