#include "stairs/solid/SolidDiagnosis.h"

#include "TolvaneDB/Element.h"
#include "TolvaneDB/TempGeometry.h"
#include "frame/StairsRailsWarningsTable.h"
#include "sweep/tread/SolidBuild.h"

namespace DebugModes {
DebugMode Stairs_DebugDrawStairsComponentGeom("Stairs_DebugDrawStairsComponentGeom", 2,
                                              "Debug draw stairs component temp geometries.");
DebugMode Stairs_DebugDraw_HelixSolid("Stairs_DebugDraw_HelixSolid", 2, "Stairs: Draw Helix Solid");
}  // namespace DebugModes

static constexpr double secondsWorthNoting = 0.1;

SolidTimer::SolidTimer(const char* operation) : m_toJournal(operation, secondsWorthNoting) {
  if (DebugModes::BlockTimer_ForceXML.isOn()) m_toXml.emplace(operation, secondsWorthNoting);
}

static constexpr int flagsOfLostParts[] = {SolidWarning::monolithicFiller, SolidWarning::nosing, SolidWarning::riser};

void LostParts::beginBuild(StairsRailsWarningsTable& warnings) {
  for (const int flag : flagsOfLostParts) warnings.setWarning(flag, false);
}

void LostParts::endBuild(const StairsRailsWarningsTable& warnings) {
  m_flags.clear();
  for (const int flag : flagsOfLostParts)
    if (warnings.getWarning(flag)) m_flags.push_back(flag);
}

void LostParts::post(const Element& element, bool isBodyWhole) const {
  StairsRailsWarningsTable shown(element.getDocAccess(), element.getId());
  shown.setWarning(SolidWarning::monolithicFiller, !isBodyWhole);
  for (const int flag : m_flags) shown.setWarning(flag, true);
  shown.postWarnings();
}

void showIntermediateSolid(const DebugModes::DebugMode& mode, const Geometry& solid, const char* group,
                           const char* name, ElementId element, std::optional<int> index) {
  if (!mode.isOn()) return;
  addTempGeomToGlobalGeomList(solid, index ? AString::format(name, element, *index) : AString::format(name, element),
                              group);
}
