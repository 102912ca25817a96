#include "legacy/drawing/SymbolCurves.h"

#include "Velkin/CurveElem.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "legacy/symbol/SymbolKeys.h"
#include "legacy/symbol/TreadLoops.h"
#include "railing/drawing/CurvesAtCutLines.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/reference/ReferenceGeometry.h"
#include "sweep/TrimPlanes.h"

namespace {

void addPickableRunLines(const StairsSym_Legacy& symbol, GGroup& target, bool isInView) {
  constexpr double overRamp = 0.2;
  const Stairs_Legacy& stairs = *symbol.getStairs();
  for (ElementId id : getWalkingLineIds(stairs, !stairs.isARamp())) {
    const auto* line = symbol.getOther<CurveElem>(id);
    if (!line || !line->getGeomCurve()) continue;
    Owner<GCurve> copy = line->getGeomCurve()->copy();
    if (stairs.isARamp()) copy->move(zAxis * overRamp);
    copy->setTag(symbol.recallCurveTag(SymbolKey::runLine, id, -1));
    copy->setId(static_cast<CurveId>(copy->getTag()));
    copy->setFlag(ReferenceFlag::reference | GNodeFlag::viewSpecific, true);
    copy->setVisibleType(isInView ? VisibleType::WhileHighlighted : VisibleType::Hidden);
    target.attachSubNode(std::move(copy));
  }
}

// A floor plan draws only what lies above the cut; below it the solid is seen.
void addStringerLines(const StairsSym_Legacy& symbol, GGroup& target, const SymbolCurveDrawing& drawing,
                      CutLineDrawing how) {
  using namespace StairsRailingGRepConstructionUtils;
  if (!drawing.isInView || !drawing.isFull) {
    how.below.style = drawing.stringers.of(!drawing.isInView);
    for (const auto* loops : {&symbol.getClosedStringerGRepLoops(), &symbol.getOpenStringerGRepLoops(),
                              &symbol.getMiddleStringerGRepLoops()})
      for (const Owner<CurveLoop>& loop : *loops)
        addCurveLoopToGGroup(target, *loop, drawing.isInView ? std::optional(drawing.limits.start) : std::nullopt,
                             how.below);
  } else if (drawing.drawsAbove && drawing.cutGroup) {
    how.wantCutStyle = true;
    how.drawBelow = false;
    how.aboveStyle = drawing.stringers.above;
    for (const Owner<CurveLoop>& loop : symbol.getClosedStringerGRepLoops())
      addCurveLoopsToGGroupWithCutline(target, *loop, drawing.limits.end, how, false, true);
  }
}

bool endsARun(const Stairs_Legacy& stairs, const IntStairInfo& riser) {
  return std::ranges::any_of(stairs.getRunArr(), [lines = getRiserLineIds(riser)](const RunBoundaryInfo& run) {
    const Arr<ElementId>& ids = run.m_orderedRiserIds;
    return !ids.empty() && (std::ranges::count(lines, ids.front()) > 0 || std::ranges::count(lines, ids.back()) > 0);
  });
}

// The cut line rises to the right: a riser that it crosses starts above it.
void addRiserLines(const StairsSym_Legacy& symbol, GGroup& target, const SymbolCurveDrawing& drawing,
                   const CutLineDrawing& how) {
  using namespace StairsRailingGRepConstructionUtils;
  const Stairs_Legacy& stairs = *symbol.getStairs();
  const StairsAttributes* type = symbol.getStairsAttributes();
  const int count = std::min(symbol.getRiserGRepLoops().count(), symbol.getOrderedStairs().count());
  bool isCutReached = false;
  for (int i = 0; i < count; ++i) {
    const CurveLoop* loop = symbol.getRiserGRepLoops()[static_cast<std::size_t>(i)].get();
    const bool isLast = i == count - 1;
    if (!loop || (!drawing.isFull && i > 0 && !isLast && !endsARun(stairs, symbol.getOrderedStairs()[i]))) continue;
    const double height = stairs.getHeightAtRiserNew(i) + drawing.baseElevation - stairs.getMinHeight() -
                          (isLast && type && !type->endWithTread() ? stairs.getTreadThickness() : 0);
    if (!how.cutGroup) {
      addCurveLoopToGGroup(target, *loop, drawing.isInView ? std::optional(height) : std::nullopt, how.below);
      continue;
    }
    isCutReached |=
        height > how.band.start - almostZero &&
        std::ranges::any_of(loop->getCurveArray(), [&](const Owner<GCurve>& curve) {
          return getCutlineSplitParams(how.cutGroup, *curve, false, {how.cutStyle, how.cutStyle}).size() > 2;
        });
    addCurveLoopsToGGroupWithCutline(target, *loop, height, how, isCutReached, false);
  }
}

}  // namespace

Arr<ElementId> getWalkingLineIds(const Stairs_Legacy& stairs, bool withLandings) {
  Arr<ElementId> ids;
  for (const RunBoundaryInfo& run : stairs.getRunArr()) {
    ids.append(run.m_runId);
    if (withLandings && &run != &stairs.getRunArr().back())
      ids.insert(ids.end(), run.m_landingCenterLineIds.begin(), run.m_landingCenterLineIds.end());
  }
  return ids;
}

void addCurvesToGRep(const StairsSym_Legacy& symbol, GGroup& target, const SymbolCurveDrawing& drawing) {
  const Stairs_Legacy& stairs = *symbol.getStairs();
  const CutLineDrawing how{.document = stairs.getDocument(),
                           .cutGroup = drawing.cutGroup,
                           .cutStyle = stairs.getStyleIdByCategoryId(StairsCategory::supports.below),
                           .band = drawing.band,
                           .below = {drawing.lines.below, drawing.limits, drawing.isInView},
                           .aboveStyle = drawing.lines.above,
                           .applyHeights = drawing.isInView,
                           .drawAbove = drawing.drawsAbove};
  for (const bool left : {true, false})
    if (const auto side = symbol.getPlanSide(left); side.heights.size() == 2 * side.curves.size())
      StairsRailingGRepConstructionUtils::addCurveCopyToGGroup(
          target, side.curves, drawing.isFull ? &side.heights : nullptr, drawing.baseElevation - stairs.getMinHeight(),
          how, false);
  if (!drawing.isInView || stairs.isARamp()) addPickableRunLines(symbol, target, drawing.isInView);
  addStringerLines(symbol, target, drawing, how);
  addRiserLines(symbol, target, drawing, how);
}

void generateStringerGRep(const StairsSym_Legacy& symbol, GGroup& target, double baseElevation, const PlanCutLine* cut,
                          ElementId style) {
  constexpr double clearance = 0.01;  // lest the cutter's sides fall on those of the stringers
  const StairsAttributes* type = symbol.getStairsAttributes();
  if (!type || !symbol.getClosedStringerGeom() || symbol.getClosedStringerGeom()->geomIsEmpty()) return;
  const Stairs_Legacy& stairs = *symbol.getStairs();
  Owner<Geometry> solid = symbol.getClosedStringerGeom()->copy();
  solid->setGeomGenerator(nullptr);
  solid->move(zAxis * (baseElevation - stairs.getMinHeight()));
  const bool isCut = cut && cut->group;
  if (isCut &&
      cutGeometryByStairsCutline(stairs, *solid, baseElevation, *cut, type->getStringerThickness() + clearance))
    return;
  StairsStringerRailUtil::setStringerEdgeVisibility(*solid, true, style, true);
  if (!isCut) return target.attachSubNode(std::move(solid));
  const double top = baseElevation + getCutLineHeights(stairs, *cut).end + almostZero;
  for (Owner<Geometry>& part : splitGeometryComponents(*solid))
    if (const std::optional<Outline> box = part->computeBBox(); box && box->getMin().z <= top) {
      StairsStringerRailUtil::deactivateNonUpwardFaces(*part);
      target.attachSubNode(std::move(part));
    }
}
