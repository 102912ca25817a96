/*
 * Supplies the elevation engine with the heights and outlines of the treads of an older stairs or
 * ramp. The constructor copies the riser heights and flags into the base class, while outlines and
 * the test for steps are worked out from the symbol on demand. The stairs are held by reference
 * and must outlive this object.
 */
#include "legacy/stairs/OldStairsElevationData.h"

#include "Tarvek/DebugModes.h"
#include "Tarvek/DebugOut.h"
#include "curves/DrawnCurves.h"
#include "curves/MovedOutline.h"
#include "frame/Warn.h"
#include "layout/RiserCurves.h"
#include "legacy/stairs/SketchDump.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_Legacy.h"

namespace DebugModes {
static DebugMode Stairs_DumpStairsContourLoop("Stairs_DumpStairsContourLoop", 2, "Dump stairs contour loop");
}

OldStairsElevationData::OldStairsElevationData(const Stairs_Legacy& stairs) : m_stairs(stairs) {
  const StairsSym_Legacy* symbol = stairs.getStairsSym_Legacy();
  if (!symbol) {
    warn("Invalid StairsSym.");
    return;
  }
  m_riserHeight = stairs.getRiserHeight();
  m_minHeight = stairs.getMinHeight();
  if (symbol->getOrderedStairs().empty()) warn("No risers.");
  // Both arrays are filled in step, so one riser index serves for height and flag.
  for (int i = 0; i < symbol->getOrderedStairs().count(); ++i) {
    m_riserElevations.append(stairs.getHeightAtRiserNew(i));
    m_realRiserFlags.append(stairs.isRealRiser(i));
  }
  if (!stairs.isARamp()) return;
  // Only ramps get this callback, which finds height and slope angle at a point. It captures the
  // stairs by reference, as the class itself does.
  m_ramp = RampData{stairs.getStairsVersion(), [&stairs](const XYZ& point, int tread) {
                      SurfaceHeight height;
                      height.elevation = stairs.getProjectedPointHeight(point, tread, &height.angle);
                      return height;
                    }};
}

Err OldStairsElevationData::computeTreadOutlines(std::vector<TreadOutline>& treads) const {
  const StairsSym_Legacy* symbol = m_stairs.getStairsSym_Legacy();
  if (!symbol) return warnAnd("No StairsSym.");
  const auto dumpAndFail = [&](const AString& message) {
    dumpSketchedStairsDXF(dbgOut(), m_stairs, message);
    return ErrCode::failed;
  };
  const ControlledDocAccess access = m_stairs.getDocAccess();
  const IntStairInfo::RiserSet& risers = symbol->getOrderedStairs();
  // One outline lies between each two neighbouring risers: five risers give four treads, and fewer
  // than two give none.
  if (risers.count() < 2) return dumpAndFail("Error get ordered risers.");
  for (int i = 0; i + 1 < risers.count(); ++i) {
    auto loop = makeOwner<CurveLoop>();
    if (StairsRailingGRepConstructionUtils::makeTreadLoop(access, *loop, symbol->getLeftBdry(), symbol->getRightBdry(),
                                                          risers[i], risers[i + 1]))
      return dumpAndFail(AString::format("Error add riser contour loop, counter = %d.", i));
    // The entry is added before the outline is tested. A tread whose outline cannot be closed
    // keeps its place with an empty loop, so the treads after it keep their numbers.
    TreadOutline& tread = treads.emplace_back();
    // Sketch lines that meet to the accuracy of a drawing leave a hair between the sides, or a gap of one.
    std::erase_if(loop->getCurveArray(), [](const Owner<GCurve>& curve) { return curve->isTooShort(); });
    // Where flights reach into a landing past each other's sides, its outline leads back or crosses itself.
    if (closeMovedOutline(*loop, std::vector<bool>(loop->getCurveArray().size()), nullptr)) {
      warn("Invalid tread loop.", 5);
      continue;
    }
    for (const Owner<GCurve>& curve : loop->getCurveArray()) {
      // The middle of the curve decides, since the ends of a side line also touch the risers.
      const auto liesOn = [&](int riser) {
        return isPointOnRiserCurve(access, curve->evaluate(0.5, true), risers[riser]);
      };
      // One entry per curve of the loop: for tread 3 it is 3 or 4 on its risers and -1 on a side.
      // Curves must therefore not be removed after this point.
      tread.risers.push_back(liesOn(i) ? i : liesOn(i + 1) ? i + 1 : -1);
    }
    tread.loop = std::move(loop);
  }
  if (DebugModes::Stairs_DumpStairsContourLoop.isOn())
    dumpSketchedStairsDXF(dbgOut(), m_stairs, "Dump stairs contour loop.");
  return ErrCode::ok;
}

// Single treads that fan out are recorded as flat, as landings are.
bool OldStairsElevationData::isStep(int tread) const {
  const StairsSym_Legacy* symbol = m_stairs.getStairsSym_Legacy();
  if (!symbol || !symbol->getStairsTreadInfos().isValidIndex(tread)) return false;
  const StairsTreadInfo& record = *symbol->getStairsTreadInfos()[tread];
  if (record.m_runType != StairsRunInfoType::Flat) return true;
  // A flat record still counts as a step if its start and end lines exist and the distance between
  // their middles passes as a step for the tread depth of the stairs.
  return record.m_startLine && record.m_endLine &&
         isDepthOfStep(vecDist(record.m_startLine->evaluate(0.5, true), record.m_endLine->evaluate(0.5, true)),
                       m_stairs.getTreadDepth());
}
