#pragma once
#include <optional>

#include "Tarvek/BlockTimer.h"
#include "Tarvek/DebugModes.h"
#include "Tarvek/ElementId.h"

class Geometry;

namespace DebugModes {
extern DebugMode Stairs_DebugDrawStairsComponentGeom, Stairs_DebugDraw_HelixSolid;
}

// Times a long operation on solids until the end of the scope.
class SolidTimer {
 public:
  explicit SolidTimer(const char* operation);

 private:
  BlockTimerToJournal m_toJournal;
  std::optional<BlockTimerToXml> m_toXml;
};

// Shows an intermediate solid while the switch is on. The name is a format for the element's id and, if given, an
// index.
void showIntermediateSolid(const DebugModes::DebugMode& mode, const Geometry& solid, const char* group,
                           const char* name, ElementId element, std::optional<int> index = {});
inline void showIntermediateSolid(const Geometry& solid, const char* group, const char* name, ElementId element,
                                  std::optional<int> index = {}) {
  showIntermediateSolid(DebugModes::Stairs_DebugDrawStairsComponentGeom, solid, group, name, element, index);
}
