#include "stairs/solid/SolidDiagnosis.h"

#include "TolvaneDB/TempGeometry.h"

namespace DebugModes {
DebugMode Stairs_DebugDrawStairsComponentGeom("Stairs_DebugDrawStairsComponentGeom", 2,
                                              "Debug draw stairs component temp geometries.");
DebugMode Stairs_DebugDraw_HelixSolid("Stairs_DebugDraw_HelixSolid", 2, "Stairs: Draw Helix Solid");
}  // namespace DebugModes

static constexpr double secondsWorthNoting = 0.1;

SolidTimer::SolidTimer(const char* operation) : m_toJournal(operation, secondsWorthNoting) {
  if (DebugModes::BlockTimer_ForceXML.isOn()) m_toXml.emplace(operation, secondsWorthNoting);
}

void showIntermediateSolid(const DebugModes::DebugMode& mode, const Geometry& solid, const char* group,
                           const char* name, ElementId element, std::optional<int> index) {
  if (!mode.isOn()) return;
  addTempGeomToGlobalGeomList(solid, index ? AString::format(name, element, *index) : AString::format(name, element),
                              group);
}
