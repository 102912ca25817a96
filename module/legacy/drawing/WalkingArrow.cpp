/*
 * Draws the line along which a stairs is walked, run by run with the landings between, and sets an
 * arrowhead at its end. ArrowWalk goes from the first run up or from the last one down until a
 * line meets the cut line; that line is shortened by whole treads, and nothing after it is
 * visited. The walk carries its state in members: the current tread length, whether the cut was
 * met, and the last usable piece, on which the head is placed once the lines are done.
 */
#include "legacy/drawing/WalkingArrow.h"

#include "Orbisk/Relations.h"
#include "Velkin/CurveElem.h"
#include "curves/DrawnCurves.h"
#include "frame/Categories.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "legacy/symbol/SymbolKeys.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/reference/ReferenceGeometry.h"
#include "sweep/SweepCurves.h"

namespace {

class ArrowWalk {
 public:
  ArrowWalk(const Stairs_Legacy& stairs, GGroup& target, const WalkingArrow& arrow)
      : m_stairs(stairs),
        m_target(target),
        m_arrow(arrow),
        m_style(stairs.getStyleIdByCategoryId(arrow.isDown ? StairsCategory::pathsGoingDown
                                                           : StairsCategory::pathsGoingUp)) {}

  void draw() {
    const int count = m_stairs.getNumRuns();
    for (int k = 0; k < count && !m_isCutFound; ++k) {
      const int index = m_arrow.isDown ? count - 1 - k : k;
      const RunBoundaryInfo& run = *m_stairs.getRunInfo(index);
      // Set before the landing is added, since shortening a landing line and sizing the head use
      // it as well.
      m_step = run.m_actualTreadLength;
      // A landing is stored with the run below it. Going down from run 2 to run 1 it is found at
      // run 1, going up from 1 to 2 likewise.
      if (k > 0) addLanding(*m_stairs.getRunInfo(m_arrow.isDown ? index : index - 1));
      if (!m_isCutFound) createCutCenterline(run.m_runId, {heightAtEnd(run, 0), heightAtEnd(run, 1)});
    }
    if (m_isLineDrawn) addArrowhead();
  }

 private:
  // Over the nosing, so that no tread covers the line.
  double heightAtEnd(const RunBoundaryInfo& run, int end) const {
    // Flat lines need no height and get 0; a run without risers lies at the base elevation.
    if (!m_arrow.baseElevation || run.m_orderedRiserIds.empty()) return m_arrow.baseElevation.value_or(0);
    const int riser = StairsRailingGRepConstructionUtils::getRiserIndexByCurveId(
        m_stairs.getStairsSym_Legacy()->getOrderedStairs(),
        end ? run.m_orderedRiserIds.back() : run.m_orderedRiserIds.front());
    return m_stairs.getHeightAtRiserNew(riser) - m_stairs.getMinHeight() + *m_arrow.baseElevation;
  }

  void addLanding(const RunBoundaryInfo& runBefore) {
    const double height = heightAtEnd(runBefore, 1);
    for (ElementId line : runBefore.m_landingCenterLineIds)
      if (!m_isCutFound) createCutCenterline(line, {height, height});
  }

  void createCutCenterline(ElementId id, const std::array<double, 2>& heights) {
    const auto* line = m_stairs.getOther<CurveElem>(id);
    const GCurve* whole = line ? line->getGeomCurve() : nullptr;
    if (!whole) return;
    Owner<GCurve> piece = whole->copy();
    if (const auto met = m_arrow.cutLine ? intersectCurves(*whole, *m_arrow.cutLine).paramsA : std::vector<double>();
        !met.empty()) {
      m_isCutFound = true;
      const auto* arc = as<GArc>(whole);
      // Arcs are measured by angle, so the step is divided by the radius: a tread of 1 on a radius
      // of 4 is 0.25.
      const double end =
          findArrowEndParam(whole->getEndParam(0), met.front(), m_step / (arc ? arc->getRadius() : 1), m_arrow.isDown);
      // Here m_isCutFound is already set, so the walk ends, while m_last still holds the earlier
      // piece.
      if (const Interval params = whole->getEndParams();
          end < params.start - almostZero || end > params.end + almostZero)
        return;  // the head goes on the line before
      // Going up the far end moves, going down the near one; the other end stays where the walk
      // enters the line.
      piece->setEndParam(!m_arrow.isDown, end);
    }
    // The head alone stands on the first riser of its way.
    const bool isHeadOnly = piece->getEndParams().length() <= almostZero;
    // A piece without length has no direction for the head. The end away from the tip is therefore
    // moved by 1, and the tip keeps its place; this piece is never attached.
    if (isHeadOnly) piece->setEndParam(m_arrow.isDown, piece->getEndParam(m_arrow.isDown) + (m_arrow.isDown ? 1 : -1));
    const auto heightAt = [&](int end) {
      return std::lerp(heights[0], heights[1], whole->normalisedParam(piece->getEndParam(end)));
    };
    if (m_arrow.baseElevation) {
      piece = StairsStringerRailUtil::makeSlopedCurve(piece.get(), heightAt(0), heightAt(1));
      if (!piece) return;
      // The same key as for the pickable run lines, so a line has one tag in either drawing.
      piece->setTag(m_stairs.getStairsSym_Legacy()->recallCurveTag(SymbolKey::runLine, id, -1));
      piece->setFlag(ReferenceFlag::reference | GNodeFlag::viewSpecific, true);
    } else {
      piece->move(m_arrow.lift);
    }
    m_last = piece->copy();
    if (isHeadOnly) return;
    m_isLineDrawn = true;
    attach(std::move(piece));
  }

  void addArrowhead() {
    const int end = !m_arrow.isDown;
    const XYZ tip = m_last->getEnd(end);
    // Points from the tip back along the way, level and half a tread long. Turned by 45 degrees to
    // both sides, it gives the two strokes of the head.
    const XYZ back = asUnitOrZero(atHeight(m_last->unitTangent(end, true), 0)) * (end ? -m_step / 2 : m_step / 2);
    for (const double angle : {pi / 4, -pi / 4})
      attach(makeOwner<GLine>(rotatePtAboutAxis(tip + back, tip, zAxis, angle), tip));
  }

  void attach(Owner<GCurve> curve) {
    curve->setGStyleId(m_style);
    m_target.attachSubNode(std::move(curve));
  }

  const Stairs_Legacy& m_stairs;
  GGroup& m_target;
  const WalkingArrow& m_arrow;
  ElementId m_style;
  // Tread length of the run visited last.
  double m_step = 0;
  bool m_isCutFound = false;
  Owner<GCurve> m_last;  // the head goes on its end
  bool m_isLineDrawn = false;
};

}  // namespace

double findArrowEndParam(double start, double atCut, double step, bool isDown) {
  // With start 0 and step 1, a cut at 3.7 gives 3 going up, and one at 3.2 gives 2, as 3 would be
  // too near. Going down, 3.2 gives 4 and 3.7 gives 5.
  const double before = start + truncQuotient(atCut - start, step) * step;
  // Often the middle of the mark lies half a tread behind a riser, but for a hair.
  const double half = step * (0.5 - drawingTolerance);
  if (isDown) return before + (before + step - atCut < half ? 2 : 1) * step;
  return atCut - before < half ? before - step : before;
}

void addWalkingArrow(const Stairs_Legacy& stairs, GGroup& target, const WalkingArrow& arrow) {
  ArrowWalk(stairs, target, arrow).draw();
}
