#include "stairs/component/ComponentStep.h"

#include "Tarvek/DebugModes.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRun.h"

namespace DebugModes {
static DebugMode Stairs_DebugChangePropagation("Stairs_DebugChangePropagation", 2,
                                               "Output more information in journal.");
}

static void dumpPath(const char* title, const OwnerArr<GCurve>& path) {
  AString text = title;
  for (const auto& curve : path) {
    if (!curve) continue;
    const XYZ start = curve->getEnd(0), end = curve->getEnd(1);
    text += AString::format(" (%lf, %lf, %lf) to (%lf, %lf, %lf)", start.x, start.y, start.z, end.x, end.y, end.z);
  }
  FYI::fyiComment(text);
}

void traceChange(const StairsRunAndLanding& component, const char* step, const char* phase) {
  if (!DebugModes::Stairs_DebugChangePropagation.isOn()) return;
  FYI::fyiComment(AString::format("   [SCPD] [%I64d] [%s] [%s]", component.getId().asInteger64(), step, phase));
  if (component.isLanding()) FYI::fyiComment(AString::format("   -- Landing Elevation: %lf", component.getMinHeight()));
  const auto* run = as<StairsRun>(&component);
  if (!run) return;
  FYI::fyiComment(AString::format("   -- Run Bottom Elevation: %lf, Top Elevation: %lf", run->getBottomElevation(),
                                  run->getTopElevation()));
  FYI::fyiComment(AString::format("   -- Run Base Tread Index: %d", run->getBaseRiserIndex()));
  if (const StairsCommonRunCell* cell = run->getCommonRunCell()) {
    dumpPath("   -- Run base path: ", cell->getBasePath());
    dumpPath("   -- Run location path: ", cell->getLocationPath());
  }
}
