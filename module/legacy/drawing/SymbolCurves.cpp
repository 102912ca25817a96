/*
 * Draws the curves that a stairs symbol keeps (boundaries, run lines, stringers and risers) into a
 * graphics group, and separately the solid of the closed stringers. One painter serves a whole
 * call of addCurvesToGRep; if there is a cut line, it has the curves split there, and its add
 * method gives the pieces their styles and heights. Heights read from the stairs are shifted by
 * the base elevation less the stairs' minimum height, so one symbol can be drawn for a flight that
 * starts elsewhere. In a full view the stringer curves beyond the cut complement the solid, which
 * generateStringerGRep trims at the line.
 */
#include "legacy/drawing/SymbolCurves.h"

#include "Velkin/CurveElem.h"
#include "legacy/drawing/SidesOfCutLine.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "legacy/symbol/SymbolKeys.h"
#include "railing/drawing/PlanCurves.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/reference/ReferenceGeometry.h"
#include "sweep/TrimPlanes.h"

namespace {

void addPickableRunLines(const StairsSym_Legacy& symbol, GGroup& target, bool isInView) {
  constexpr double overRamp = 0.2;
  const Stairs_Legacy& stairs = *symbol.getStairs();
  // A ramp goes without its landing lines, and its copies are raised a little below.
  for (ElementId id : getWalkingLineIds(stairs, !stairs.isARamp())) {
    const auto* line = symbol.getOther<CurveElem>(id);
    if (!line || !line->getGeomCurve()) continue;
    Owner<GCurve> copy = line->getGeomCurve()->copy();
    if (stairs.isARamp()) copy->move(zAxis * overRamp);
    // The tag is recalled by the element id of the line. The curve id is read back from it, so the
    // tag has to be set first.
    copy->setTag(symbol.recallCurveTag(SymbolKey::runLine, id, -1));
    copy->setId(static_cast<CurveId>(copy->getTag()));
    copy->setFlag(ReferenceFlag::reference | GNodeFlag::viewSpecific, true);
    copy->setVisibleType(isInView ? VisibleType::WhileHighlighted : VisibleType::Hidden);
    target.attachSubNode(std::move(copy));
  }
}

// A riser can consist of several sketch lines; it is enough that one of them is the first or last
// riser of some run. Runs without risers are passed over, as front and back need an element.
bool endsARun(const Stairs_Legacy& stairs, const IntStairInfo& riser) {
  return std::ranges::any_of(stairs.getRunArr(), [lines = getRiserLineIds(riser)](const RunBoundaryInfo& run) {
    const Arr<ElementId>& ids = run.m_orderedRiserIds;
    return !ids.empty() && (std::ranges::count(lines, ids.front()) > 0 || std::ranges::count(lines, ids.back()) > 0);
  });
}

class SymbolCurvePainter {
 public:
  // Keeps references to the symbol, the target and the drawing, which must outlive the painter.
  // The symbol must have its stairs.
  SymbolCurvePainter(const StairsSym_Legacy& symbol, GGroup& target, const SymbolCurveDrawing& drawing)
      : m_symbol(symbol), m_stairs(*symbol.getStairs()), m_target(target), m_drawing(drawing) {
    // An empty m_sides stands for a whole flight in the methods below. A filled one implies that
    // the drawing has a cut, which is why they use the cut without testing it again.
    if (drawing.cut && drawing.cut->group) m_sides.emplace(symbol, *drawing.cut);
  }

  void addBoundaries() const {
    const double lift = m_drawing.baseElevation - m_stairs.getMinHeight();
    for (const bool left : {true, false}) {
      const auto side = m_symbol.getPlanSide(left);
      // Curve i takes its start and end heights from entries 2i and 2i + 1. A side whose counts
      // disagree is left out, since those indices would not fit.
      if (side.heights.size() != 2 * side.curves.size()) continue;
      const std::vector<SidedPieces> pieces = m_sides ? m_sides->splitSide(left, false, side.curves) : noPieces;
      for (std::size_t i = 0; i < side.curves.size(); ++i) {
        Heights heights{side.heights[2 * i], side.heights[2 * i + 1]};
        // The heights must still be in the stairs' own elevations here, for they are compared with
        // riser heights. Both ends then rise by the same amount, which keeps the slope.
        const double overTreads = lift + findLiftOverTreads(left, static_cast<int>(i), heights);
        for (double& height : heights) height += overTreads;
        add(*side.curves[i], m_drawing.isFull ? heights : levelAtLimit(0), pieces, i, m_drawing.lines);
      }
    }
  }

  // A floor plan draws only what lies above the cut; below it the solid is seen.
  void addStringers() const {
    // Flat drawings take the closed, open and middle loops whole at the start of the limits,
    // whatever the cut.
    if (!m_drawing.isInView || !m_drawing.isFull) {
      const ElementId style = m_drawing.stringers.of(!m_drawing.isInView);
      for (const auto* loops : {&m_symbol.getClosedStringerGRepLoops(), &m_symbol.getOpenStringerGRepLoops(),
                                &m_symbol.getMiddleStringerGRepLoops()})
        for (const Owner<CurveLoop>& loop : *loops) addWhole(*loop, m_drawing.limits.start, style);
      return;
    }
    if (!m_sides || m_drawing.cut->isBelowCut) return;
    // Two for each side: the far edge with its caps, and the edge on the boundary.
    const OwnerArr<CurveLoop>& loops = m_symbol.getClosedStringerGRepLoops();
    for (std::size_t i = 0; i < loops.size(); ++i) {
      // Both loops of a pair are judged by the odd one, on the boundary: i | 1 gives 3 for 2 as
      // well as for 3. If its foot meets the start of the left side in plan, the pair belongs to
      // the left.
      const XYZ foot = loops[i | 1]->first()->getEnd(0);
      const auto& left = m_symbol.getPlanSide(true).curves;
      const bool isLeft = !left.empty() && vecLength2d(left[0]->getEnd(0) - foot) < vertexTolerance;
      const OwnerArr<GCurve>& chain = loops[i]->getCurveArray();
      const std::vector<SidedPieces> pieces = m_sides->splitSide(isLeft, i % 2 == 0, chain);
      // The invalid first style makes add leave out the pieces before the line, where the solid
      // already shows.
      for (std::size_t k = 0; k < chain.size(); ++k)
        add(*chain[k], levelAtLimit(1), pieces, k, {invalidElementId, m_drawing.stringers.above});
    }
  }

  void addRisers() const {
    const StairsAttributes* type = m_symbol.getStairsAttributes();
    // Loops and ordered stairs are read with the same index, so the shorter list sets the end.
    const int count = std::min(m_symbol.getRiserGRepLoops().count(), m_symbol.getOrderedStairs().count());
    for (int i = 0; i < count; ++i) {
      const CurveLoop* loop = m_symbol.getRiserGRepLoops()[static_cast<std::size_t>(i)].get();
      const bool isLast = i == count - 1;
      if (!loop || (!m_drawing.isFull && i > 0 && !isLast && !endsARun(m_stairs, m_symbol.getOrderedStairs()[i])))
        continue;
      // With a riser at 13, a minimum height of 10 and a base of 20, the curve lies at 23. If the
      // stairs do not end with a tread, the last one lies lower by the tread thickness.
      const double height = m_stairs.getHeightAtRiserNew(i) + m_drawing.baseElevation - m_stairs.getMinHeight() -
                            (isLast && type && !type->endWithTread() ? m_stairs.getTreadThickness() : 0);
      if (!m_sides) {
        addWhole(*loop, height, m_drawing.lines.below);
        continue;
      }
      // Entry k of the pieces belongs to curve k of the loop; if there are no entries, nothing of
      // this riser is drawn.
      const std::vector<SidedPieces> pieces = m_sides->splitRiser(i, *loop);
      for (std::size_t k = 0; k < pieces.size(); ++k)
        add(*loop->getCurveArray()[k], {height, height}, pieces, k, m_drawing.lines);
    }
  }

 private:
  using Heights = std::array<double, 2>;
  // Tells add that nothing was split, so that it draws the curve whole in the style for what lies
  // below.
  static inline const std::vector<SidedPieces> noPieces;

  Heights levelAtLimit(int end) const {
    const double height = end ? m_drawing.limits.end : m_drawing.limits.start;
    return {height, height};
  }

  void addWhole(const CurveLoop& loop, double height, ElementId style) const {
    StairsRailingGRepConstructionUtils::addCurveLoopToGGroup(m_target, loop,
                                                             m_drawing.isInView ? std::optional(height) : std::nullopt,
                                                             {style, m_drawing.limits, m_drawing.isInView});
  }

  // A side climbs evenly between the heights of its ends. Beside unequal steps, as before winders about a post, it
  // would run under the treads, which cover it then.
  double findLiftOverTreads(bool left, int index, const Heights& heights) const {
    // Risers this close to an end of the curve do not count; only those between the ends can raise
    // the side.
    constexpr double nearEnd = 1e-6;  // of the curve
    const Arr<BdryCurveInfo>& boundary = m_symbol.getBoundary(left);
    double lift = 0;
    for (int i = 0; !m_stairs.isARamp() && i < m_symbol.getOrderedStairs().count(); ++i) {
      const auto [curve, param] = m_symbol.getOrderedStairs()[i].getPlace(left);
      // The boundary is numbered against the order of the plan side: of three curves, boundary
      // curve 0 is side curve 2.
      if (boundary.count() - 1 - curve != index) continue;
      const double share = boundary[curve].m_pCurve->normalisedParam(param);
      // The largest excess wins. On a side from 0 to 4, a riser of height 2.5 at the middle, where
      // the side has 2, lifts it by 0.5. A riser under the side changes nothing, as the lift
      // starts at 0.
      if (share > nearEnd && share < 1 - nearEnd)
        lift = std::max(lift, m_stairs.getHeightAtRiserNew(i) - std::lerp(heights[0], heights[1], share));
    }
    return lift;
  }

  // What lies beyond the line is level, and hidden by a flight below. Pieces of one curve are numbered in a group.
  void add(const GCurve& curve, const Heights& heights, const std::vector<SidedPieces>& pieces, std::size_t index,
           const CategoryPair& styles) const {
    // Returns whether the piece was drawn, which the numbering below relies on.
    const auto draw = [&](GGroup& group, const GCurve& piece, bool isBeyond) {
      const ElementId style = isBeyond ? styles.above : styles.below;
      if (!style.isValid() || (isBeyond && m_drawing.cut->isBelowCut)) return false;
      // The share is taken along the whole curve, so a piece keeps to its slope: between heights 2
      // and 6, a piece from one quarter to three quarters runs from 3 to 5. Beyond the line both
      // ends take the height of end 1, here 5.
      const auto heightAt = [&](int end) {
        return std::lerp(heights[0], heights[1], curve.normalisedParam(piece.getEndParam(end)));
      };
      StairsRailingGRepConstructionUtils::addPlanCurveToGGroup(
          group, piece, m_drawing.isInView ? std::optional(Heights{heightAt(isBeyond), heightAt(1)}) : std::nullopt,
          {style, m_drawing.limits, m_drawing.isInView});
      return true;
    };
    if (pieces.empty()) {
      draw(m_target, curve, false);
    } else if (const SidedPieces& parts = pieces[index]; parts.size() == 1) {
      draw(m_target, curve, parts[0].isBeyond);
    } else {
      StairsRailingGRepConstructionUtils::addPlainCopyToGGroup(m_target, curve, true);
      Owner<GGroup> group = StairsRailingGRepConstructionUtils::makeGroupForPiecesOf(curve);
      CurveId number = 1;
      for (const SidedPiece& part : parts) {
        // The bounds are set on a copy, as the curve itself belongs to the symbol and is measured
        // against by heightAt.
        Owner<GCurve> piece = curve.copy();
        piece->boundCurve(part.params.start, part.params.end);
        piece->setId(number);
        // Advances only for a piece that was drawn, so the numbers have no gaps: if the second of
        // three is left out, the others get 1 and 2.
        number += draw(*group, *piece, part.isBeyond);
      }
      m_target.attachSubNode(std::move(group));
    }
  }

  const StairsSym_Legacy& m_symbol;
  const Stairs_Legacy& m_stairs;
  GGroup& m_target;
  const SymbolCurveDrawing& m_drawing;
  std::optional<SidesOfCutLine> m_sides;
};

}  // namespace

Arr<ElementId> getWalkingLineIds(const Stairs_Legacy& stairs, bool withLandings) {
  Arr<ElementId> ids;
  for (const RunBoundaryInfo& run : stairs.getRunArr()) {
    ids.append(run.m_runId);
    // The last run is recognised by its address, so the loop variable has to stay a reference.
    // Landing lines stored with that run are not returned.
    if (withLandings && &run != &stairs.getRunArr().back())
      ids.insert(ids.end(), run.m_landingCenterLineIds.begin(), run.m_landingCenterLineIds.end());
  }
  return ids;
}

void addCurvesToGRep(const StairsSym_Legacy& symbol, GGroup& target, const SymbolCurveDrawing& drawing) {
  const SymbolCurvePainter painter(symbol, target, drawing);
  painter.addBoundaries();
  // In view, the run lines of stairs other than ramps are not added here; addWalkingArrow can draw
  // them under the same tags.
  if (!drawing.isInView || symbol.getStairs()->isARamp()) addPickableRunLines(symbol, target, drawing.isInView);
  painter.addStringers();
  painter.addRisers();
}

void generateStringerGRep(const StairsSym_Legacy& symbol, GGroup& target, double baseElevation, const PlanCutLine* cut,
                          ElementId style) {
  constexpr double clearance = 0.01;  // lest the cutter's sides fall on those of the stringers
  const StairsAttributes* type = symbol.getStairsAttributes();
  if (!type || !symbol.getClosedStringerGeom() || symbol.getClosedStringerGeom()->geomIsEmpty()) return;
  const Stairs_Legacy& stairs = *symbol.getStairs();
  // Moving, cutting and styling change the geometry, so they are done to a copy and the symbol
  // keeps its own.
  Owner<Geometry> solid = symbol.getClosedStringerGeom()->copy();
  solid->setGeomGenerator(nullptr);
  solid->move(zAxis * (baseElevation - stairs.getMinHeight()));
  const bool isCut = cut && cut->group;
  // The cutter works on the solid after its move, in the elevations of the drawn flight. If it
  // reports failure, no stringer is attached.
  if (isCut &&
      cutGeometryByStairsCutline(stairs, *solid, baseElevation, *cut, type->getStringerThickness() + clearance))
    return;
  StairsStringerRailUtil::setStringerEdgeVisibility(*solid, true, style, true);
  if (!isCut) return target.attachSubNode(std::move(solid));
  // Parts that start above the end of the cut line are dropped: with a base of 10 and a line that
  // ends 4 higher, one whose lowest point is at 15 goes, one at 12 stays. A part without a box
  // goes too.
  const double top = baseElevation + getCutLineHeights(stairs, *cut).end + almostZero;
  for (Owner<Geometry>& part : splitGeometryComponents(*solid))
    if (const std::optional<Outline> box = part->computeBBox(); box && box->getMin().z <= top) {
      StairsStringerRailUtil::deactivateNonUpwardFaces(*part);
      target.attachSubNode(std::move(part));
    }
}
