#pragma once
#include "Tarvek/Numbers.h"

enum class DisplayUnitSystem { Metric = 0, Imperial = 1 };

inline constexpr double metresPerFoot = 0.3048;

// Which of two round numbers a document takes as a default length.
class AUnits {
 public:
  explicit AUnits(DisplayUnitSystem system) : m_system(system) {}
  DisplayUnitSystem getDisplayUnitSystem_() const { return m_system; }
  // Feet of an imperial document, metres of a metric one; the result is in feet. Two equal values are plain numbers.
  double getUniversalUnits_(double feet, double metres) const {
    return m_system == DisplayUnitSystem::Imperial || feet == metres ? feet : metres / metresPerFoot;
  }

 private:
  DisplayUnitSystem m_system;
};
