/*
 * Fills the treads of a sketched stairs or ramp in a floor plan with level faces. The flight at
 * the cut height decides which groups are built: one for the flight seen whole below the cut, one
 * for the flight that is cut. Each group walks the risers from the foot and asks for a face
 * between a riser and the next. With a cut line, the outline of the tread is first trimmed to what
 * lies before it.
 */
#include "legacy/drawing/PlanTreadFaces.h"

#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"
#include "legacy/drawing/SidesOfCutLine.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/drawing/StairsGRepUtils.h"

namespace {

Owner<GGroup> generatePlanGrepGroup(const StairsSym_Legacy& symbol, int flight, const PlanCutLine& cut,
                                    const SidesOfCutLine* sides) {
  constexpr double overRamp = 0.05, belowCutOfRamp = 0.1;
  const Stairs_Legacy& stairs = *symbol.getStairs();
  auto geometry = makeOwner<Geometry>();
  for (int i = 0; symbol.getRiserByNum(i + 1); ++i) {
    // The tread lies one riser above the height at riser i, and each lower flight adds the full
    // height: 1 at the riser, a riser height of 0.5, a height of 10 and flight 2 give 11.5.
    double elevation = stairs.getHeightAtRiser(i) + stairs.getRiserHeight() + stairs.getHeight() * (flight - 1);
    // A ramp's face is lifted slightly but stays 0.1 below the cut plane: with the cut at 4, an
    // elevation of 3.95 would become 4 and is held at 3.9.
    if (stairs.isARamp()) elevation = std::min(elevation + overRamp, cut.cutElevation - belowCutOfRamp);
    Face* face = nullptr;
    generateOnePlanGRepFace(symbol, *geometry, i, elevation, sides, nullptr, face);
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
  // Unless the height is above the top, the flight seen whole is the one under the flight found: 3
  // gives 2, while 1 gives 0 and draws nothing.
  if (const int below = flight.number - !flight.isAboveTop; cut.isBelowCut && below > 0)
    target.attachSubNode(generatePlanGrepGroup(*symbol, below, cut, nullptr));
  if (!cut.isCut) return;
  // The sides keep references to the symbol and the cut, so both must outlive them.
  const auto sides = cut.group ? std::optional<SidesOfCutLine>(std::in_place, *symbol, cut) : std::nullopt;
  target.attachSubNode(generatePlanGrepGroup(*symbol, flight.number, cut, sides ? &*sides : nullptr));
}

Err generateOnePlanGRepFace(const StairsSym_Legacy& symbol, Geometry& geometry, int tread, double elevation,
                            const SidesOfCutLine* sides, const FaceHist* key, Face*& face) {
  face = nullptr;
  const Stairs_Legacy* stairs = symbol.getStairs();
  const IntStairInfo *front = symbol.getRiserByNum(tread), *back = symbol.getRiserByNum(tread + 1);
  auto outline = makeOwner<CurveLoop>();
  if (!stairs || !front || !back ||
      StairsRailingGRepConstructionUtils::makeTreadLoop(symbol.getDocAccess(), *outline, symbol.getLeftBdry(),
                                                        symbol.getRightBdry(), *front, *back))
    return ErrCode::failed;
  if (!StairsGRepUtils::makeCounterClockwise(*outline)) {
    // Two flights of a ramp that meet without a landing have their riser lines in one place.
    if (stairs->isARamp() && !removeBacktrackingLines(*outline)) return ErrCode::ok;
    // The warning does not stop the drawing; the outline goes on as it is.
    warn("Invalid plan view face for stairs");
  }
  // Trimming may leave no loop or several. With none, face stays null; with several, it ends as
  // the last one added.
  OwnerArr<CurveLoop> loops;
  if (sides)
    loops = sides->keepBefore(tread, std::move(outline));
  else
    loops.append(std::move(outline));

  const StairsAttributes* type = symbol.getStairsAttributes();
  const bool isBare = type && type->isMonolithicStairs() && stairs->getTreadThickness() < almostZero;
  // Each loop is moved to this elevation first, so that it lies in the plane of its face.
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
