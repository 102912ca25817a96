#pragma once
#include <optional>
#include <vector>

#include "Tarvek/BlockTimer.h"
#include "Tarvek/DebugModes.h"
#include "Tarvek/ElementId.h"

class Element;
class Geometry;
class StairsRailsWarningsTable;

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

// The risers, nosings and wedges that the last build of a step had to leave out, or parts of a monolithic body. That is
// no error, but the user hears of it. The other flags of the table also stand for sound stairs, and are not shown.
class LostParts {
 public:
  // Around a build that sets flags of the table.
  static void beginBuild(StairsRailsWarningsTable& warnings);
  void endBuild(const StairsRailsWarningsTable& warnings);
  // As warnings of the step's element, so that no step withdraws those of another.
  void post(const Element& element, bool isBodyWhole = true) const;

 private:
  std::vector<int> m_flags;
};

// Shows an intermediate solid while the switch is on. The name is a format for the element's id and, if given, an
// index.
void showIntermediateSolid(const DebugModes::DebugMode& mode, const Geometry& solid, const char* group,
                           const char* name, ElementId element, std::optional<int> index = {});
inline void showIntermediateSolid(const Geometry& solid, const char* group, const char* name, ElementId element,
                                  std::optional<int> index = {}) {
  showIntermediateSolid(DebugModes::Stairs_DebugDrawStairsComponentGeom, solid, group, name, element, index);
}
