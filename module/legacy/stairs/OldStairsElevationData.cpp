#include "legacy/stairs/OldStairsElevationData.h"

#include "Tarvek/DebugLog.h"
#include "Tarvek/DebugModes.h"
#include "Tarvek/DebugOut.h"
#include "curves/DrawnCurves.h"
#include "legacy/stairs/SketchDump.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "legacy/symbol/TreadLoops.h"

namespace DebugModes {
static DebugMode Stairs_DumpStairsContourLoop("Stairs_DumpStairsContourLoop", 2, "Dump stairs contour loop");
}

OldStairsElevationData::OldStairsElevationData(const Stairs_Legacy& stairs) : m_stairs(stairs) {
  const StairsSym_Legacy* symbol = stairs.getStairsSym_Legacy();
  if (!symbol) {
    dbgWarn(__FILE__, __LINE__, "Invalid StairsSym.");
    return;
  }
  m_riserHeight = stairs.getRiserHeight();
  m_minHeight = stairs.getMinHeight();
  if (symbol->getOrderedStairs().empty()) dbgWarn(__FILE__, __LINE__, "No risers.");
  for (int i = 0; i < symbol->getOrderedStairs().count(); ++i) {
    m_riserElevations.append(stairs.getHeightAtRiserNew(i));
    m_realRiserFlags.append(stairs.isRealRiser(i));
  }
  if (!stairs.isARamp()) return;
  m_ramp = RampData{stairs.getStairsVersion(), [&stairs](const XYZ& point, int tread) {
                      SurfaceHeight height;
                      height.elevation = stairs.getProjectedPointHeight(point, tread, &height.angle);
                      return height;
                    }};
}

namespace {

// The solids have a straightened plan, but railings follow the lines as they were drawn.
class DrawnPlan {
 public:
  explicit DrawnPlan(const StairsSym_Legacy& symbol)
      : left(takeFromSketch(symbol, symbol.getLeftBdry())), right(takeFromSketch(symbol, symbol.getRightBdry())) {
    for (IntStairInfo riser : symbol.getOrderedStairs()) {
      riser.m_leftParam = findParam(symbol.getLeftBdry(), left, riser.m_leftInt, riser.m_leftParam);
      riser.m_rightParam = findParam(symbol.getRightBdry(), right, riser.m_rightInt, riser.m_rightParam);
      if (findSketchCurve(symbol, riser.m_curveId)) riser.m_pRiserCurve = nullptr;
      risers.push_back(std::move(riser));
    }
  }

  const Arr<BdryCurveInfo> left, right;
  std::vector<IntStairInfo> risers;

 private:
  static Arr<BdryCurveInfo> takeFromSketch(const StairsSym_Legacy& symbol, Arr<BdryCurveInfo> boundary) {
    for (BdryCurveInfo& record : boundary)
      if (const GCurve* line = findSketchCurve(symbol, record.m_id)) record.setCurve(*line);
    return boundary;
  }
  static double findParam(const Arr<BdryCurveInfo>& straight, const Arr<BdryCurveInfo>& drawn, int index,
                          double param) {
    const GCurve& curve = *drawn[index].m_pCurve;
    return takeParamOfEndBeside(curve, curve.closestPoint(straight[index].m_pCurve->evaluate(param), false).param);
  }
};

}  // namespace

Err OldStairsElevationData::computeTreadOutlines(std::vector<TreadOutline>& treads) const {
  const StairsSym_Legacy* symbol = m_stairs.getStairsSym_Legacy();
  if (!symbol) return dbgWarnAnd(ErrCode::failed, __FILE__, __LINE__, "No StairsSym.");
  const auto dumpAndFail = [&](const AString& message) {
    dumpSketchedStairsDXF(dbgOut(), m_stairs, message);
    return ErrCode::failed;
  };
  const ControlledDocAccess access = m_stairs.getDocAccess();
  if (symbol->getOrderedStairs().count() < 2) return dumpAndFail("Error get ordered risers.");
  const DrawnPlan plan(*symbol);
  const std::vector<IntStairInfo>& risers = plan.risers;
  for (int i = 0; i + 1 < std::ssize(risers); ++i) {
    auto loop = makeOwner<CurveLoop>();
    if (StairsRailingGRepConstructionUtils::makeTreadLoop(access, *loop, plan.left, plan.right, risers[i],
                                                          risers[i + 1]))
      return dumpAndFail(AString::format("Error add riser contour loop, counter = %d.", i));
    TreadOutline& tread = treads.emplace_back();
    loop->updateOpenStatus();
    if (!loop->isValid()) {
      dbgWarn(__FILE__, __LINE__, "Invalid tread loop.", 5);
      continue;
    }
    for (const Owner<GCurve>& curve : loop->getCurveArray()) {
      const auto isOf = [&](int riser) {
        return std::ranges::any_of(getRiserLineIds(risers[riser]), [&](ElementId line) {
          return curve->getId() == static_cast<CurveId>(GNode::uniqueTagFromElementId(line));
        });
      };
      tread.risers.push_back(isOf(i) ? i : isOf(i + 1) ? i + 1 : -1);
    }
    tread.loop = std::move(loop);
  }
  if (DebugModes::Stairs_DumpStairsContourLoop.isOn())
    dumpSketchedStairsDXF(dbgOut(), m_stairs, "Dump stairs contour loop.");
  return ErrCode::ok;
}

// Single treads that fan out are recorded as flat, but only a landing is much deeper than they are.
bool OldStairsElevationData::isStep(int tread) const {
  constexpr double leastLanding = 1.5;  // in tread depths
  const StairsSym_Legacy* symbol = m_stairs.getStairsSym_Legacy();
  if (!symbol || !symbol->getStairsTreadInfos().isValidIndex(tread)) return false;
  const StairsTreadInfo& record = *symbol->getStairsTreadInfos()[tread];
  if (record.m_runType != StairsRunInfoType::Flat) return true;
  return record.m_startLine && record.m_endLine &&
         vecDist(record.m_startLine->evaluate(0.5, true), record.m_endLine->evaluate(0.5, true)) <
             leastLanding * m_stairs.getTreadDepth();
}
