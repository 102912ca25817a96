/*
 * Builds what is left of the first outline from pieces of both and joins them into one closed
 * loop. Each outline becomes a face; each loop is divided where it meets the edge of the other
 * face, and a test at the middle of each piece decides whether it stays. One point can speak for
 * the whole piece, since it meets the other edge only at its ends.
 */
#include "curves/cut/SubtractOutline.h"

#include "Orbisk/Face.h"
#include "Tarvek/Vectors.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopUtils.h"

using namespace StairsGRepUtils;

static int locateIn(const Face& area, const XYZ& point) {
  int state = WithinState::outside;
  area.pntxyzWithinFace(point, vertexTolerance / 2, state);
  return state;
}

// Of the loop, divided wherever it meets the edge of the area, the pieces whose middle and direction are wanted.
template <class IsWanted>
static void appendWantedPieces(const CurveLoop& loop, const Face& other, const IsWanted& isWanted,
                               OwnerArr<GCurve>& pieces) {
  const CurveLoop& edge = *other.getFirstLoop();
  const Arr<CurveLoopPositionPair> meetings = intersectCurveLoops(loop, edge, true, true, true);
  for (int i = 0; i < loop.numCurves(); ++i) {
    const GCurve& curve = *loop.getCurve(i);
    std::vector<double> params{curve.getEndParam(0), curve.getEndParam(1)};
    for (const CurveLoopPosition& at : collectIntersectionsOnCurve(meetings, loop, i).onLoop)
      params.push_back(at.param);
    std::ranges::sort(params);
    for (std::size_t k = 1; k < params.size(); ++k) {
      // A meeting at an end of the curve repeats that end among the parameters and leaves a piece
      // of no length.
      if (curve.exactLengthSlowlyComputed(params[k - 1], params[k]) < vertexTolerance / 2) continue;
      const double middle = (params[k - 1] + params[k]) / 2;
      if (!isWanted(curve.evaluate(middle), curve.unitTangent(middle))) continue;
      pieces.append(curve.copy());
      pieces.back()->boundCurve(params[k - 1], params[k]);
    }
  }
}

Owner<CurveLoop> subtractOutline(const CurveLoop& outline, const CurveLoop& covered) {
  const Owner<Face> whole = createFaceByCurveLoop(outline), part = createFaceByCurveLoop(covered);
  if (!whole || !part) return nullptr;
  OwnerArr<GCurve> edges;
  // Where the two share a stretch, it stays only when the other lies outside.
  const auto staysFree = [&](const XYZ& middle, const XYZ& along) {
    // The outline runs counter-clockwise, so its inside lies to the left: a piece heading along +x
    // is probed toward +y. The step is twice the tolerance that locateIn is given, so the probe
    // clears the edge.
    return locateIn(*part, middle + vecCross(zAxis, along) * vertexTolerance) != WithinState::inside;
  };
  // A stretch on the edge of the whole is not inside it, so a shared one is not added a second
  // time from here.
  const auto cutsIn = [&](const XYZ& middle, const XYZ&) { return locateIn(*whole, middle) == WithinState::inside; };
  appendWantedPieces(outline, *part, staysFree, edges);
  appendWantedPieces(covered, *whole, cutsIn, edges);
  OwnerArr<CurveLoop> loops;
  if (getCurveLoopsFromCurves(edges, loops) != ErrCode::ok || loops.empty() || loops[0]->isOpen()) return nullptr;
  loops[0]->aggregateAdjacentCurves();
  return std::move(loops[0]);
}
