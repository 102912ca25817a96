#include "legacy/drawing/PlanTreadFaces.h"

#include "curves/CurveLoopUtils.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "legacy/symbol/TreadLoops.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "sweep/TrimCurveLoop.h"

namespace {

// With a knife, the treads that reach over the cut line end there.
Owner<GGroup> generatePlanGrepGroup(const StairsSym_Legacy& symbol, int flight, const PlanCutLine& cut,
                                    const CurveLoop* knife) {
  constexpr double overRamp = 0.05, belowCutOfRamp = 0.1;
  const Stairs_Legacy& stairs = *symbol.getStairs();
  const bool isRamp = stairs.isARamp();
  const double limit = cut.cutElevation - stairs.getRiserHeight() / 2 - (isRamp ? belowCutOfRamp : 0);
  auto geometry = makeOwner<Geometry>();
  for (int i = 0; const IntStairInfo* next = symbol.getRiserByNum(i + 1); ++i) {
    const bool isTrimmed = next->m_leftInt < cut.left.index ||
                           (next->m_leftInt == cut.left.index && next->m_leftParam > cut.left.param + almostZero);
    double elevation = stairs.getHeightAtRiser(i) + stairs.getRiserHeight() + stairs.getHeight() * (flight - 1) +
                       (isRamp ? overRamp : 0);
    if (elevation > limit && !isRamp) break;
    if (elevation > limit) elevation = cut.cutElevation - belowCutOfRamp;
    Face* face = nullptr;
    generateOnePlanGRepFace(symbol, *geometry, i, elevation, isTrimmed ? knife : nullptr, nullptr, face);
    if (face) face->setTag(symbol.getPlanFaceTag(i));
  }
  Owner<GGroup> group = StairsGRepUtils::makeGroup(flight);
  group->attachSubNode(std::move(geometry));
  return group;
}

}  // namespace

void generatePlanGRepFaces(const Stairs_Legacy& stairs, const PlanCutLine& cut, GGroup& target) {
  const StairsSym_Legacy* symbol = stairs.getStairsSym_Legacy();
  if (stairs.getStairsVersion() < (stairs.isARamp() ? 6 : 3) || !symbol || !symbol->getRiserByNum(1)) return;
  const FlightAtHeight flight = getFlightNumForGivenHeight(stairs, cut.cutElevation);
  if (const int below = flight.number - !flight.isAboveTop; cut.isBelowCut && below > 0)
    target.attachSubNode(generatePlanGrepGroup(*symbol, below, cut, nullptr));
  if (cut.isCut)
    target.attachSubNode(
        generatePlanGrepGroup(*symbol, flight.number, cut, makeLoopFromCutlineGroup(cut.group.get()).get()));
}

Err generateOnePlanGRepFace(const StairsSym_Legacy& symbol, Geometry& geometry, int tread, double elevation,
                            const CurveLoop* knife, const FaceHist* key, Face*& face) {
  face = nullptr;
  const Stairs_Legacy* stairs = symbol.getStairs();
  const IntStairInfo *front = symbol.getRiserByNum(tread), *back = symbol.getRiserByNum(tread + 1);
  auto outline = makeOwner<CurveLoop>();
  if (!stairs || !front || !back ||
      StairsRailingGRepConstructionUtils::makeTreadLoop(symbol.getDocAccess(), *outline, symbol.getLeftBdry(),
                                                        symbol.getRightBdry(), *front, *back))
    return ErrCode::failed;
  if (!StairsGRepUtils::makeCounterClockwise(*outline))
    dbgWarn(__FILE__, __LINE__, "Invalid plan view face for stairs");
  OwnerArr<CurveLoop> loops;
  if (!knife || StairsStringerRailUtil::trimCurveLoopByCurveLoop(*outline, *knife, zAxis, &loops))
    loops.append(std::move(outline));

  const StairsAttributes* type = symbol.getStairsAttributes();
  const bool isBare = type && type->isMonolithicStairs() && stairs->getTreadThickness() < almostZero;
  const Plane plane({0, 0, elevation}, zAxis);
  for (Owner<CurveLoop>& loop : loops) {
    StairsGRepUtils::moveCurveLoopToElevation(loop.get(), elevation);
    Face* added = geometry.addFace(*loop, &plane, key);
    if (!added) continue;
    face = added;
    face->setGStyleId(getStyleOfCategory(*stairs, stairs->getCategoryId()));
    face->setMaterialId(isBare ? stairs->getFillerMaterialId() : stairs->getTreadMaterialId());
    face->setEdgesVisibleType(VisibleType::Hidden);
  }
  return ErrCode::ok;
}
