// What happens when the user drags a leg, a side or an end of a winder run.
#include "Orbisk/Face.h"
#include "Orbisk/Relations.h"
#include "Tarvek/TrfInfo.h"
#include "Tarvek/Vectors.h"
#include "curves/CurveArrays.h"
#include "frame/Warn.h"
#include "layout/winder/WinderChains.h"
#include "stairs/editing/Handles.h"
#include "stairs/element/RiserCount.h"
#include "stairs/run/RunPath.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/winder/StairsWinderRunCell.h"
#include "stairs/run/winder/WinderLegs.h"

namespace {

constexpr const char* changesShapeText = "You're changing the shape of winder run, it's not allowed!";
constexpr const char* losesLegText = "You're trying to change the numbers of Run legs, it's not allowed!!";
constexpr const char* notRoundedText = "Failed to round base lines by given parameters!";

// The paths here have been found to consist of lines.
GLine& legOf(OwnerArr<GCurve>& legs, int index) { return static_cast<GLine&>(*legs[index]); }
// End 0 means the first leg and end 1 the last, the same numbers as the ends of a single line. So
// endLegOf(legs, end).getEnd(end) is the outer tip of the run at that end.
GLine& endLegOf(OwnerArr<GCurve>& legs, int end) { return legOf(legs, end == 0 ? 0 : legs.count() - 1); }

// The first corner slides along the first leg; the last leg gives what the first one gains. None: nothing moves.
std::optional<Err> slideSecondLeg(OwnerArr<GCurve>& legs, const GLine& moved, double treadDepth) {
  GLine &first = legOf(legs, 0), &last = endLegOf(legs, 1);
  const auto corner = lineXline(first, moved);
  if (!corner) return warnAnd("Invalid dragging for 2nd leg of winder run!");
  // Say the first leg ends at parameter 10 and the moved line crosses it at 12: growth is 2. The
  // first leg becomes 2 longer and the last 2 shorter, so their sum stays the same.
  const double growth = corner->paramA - first.getEndParam(1);
  if (std::abs(growth) <= almostZero) return {};
  // Both limits are tested before anything is changed, so a refusal leaves the legs as they were.
  // Each of the two legs must stay longer than one tread depth.
  if (first.approxLength() + growth <= treadDepth) return warnAnd(changesShapeText);
  if (last.approxLength() - growth <= treadDepth) return warnAnd(losesLegText);
  first.extendEnd(1, growth);
  // All legs after the first follow the corner, the last one included; only then is its far end
  // drawn in. Without the shift the legs would come apart at the corner.
  for (int i = 1; i < legs.count(); ++i) legs[i]->move(first.getDirVec() * growth);
  last.extendEnd(1, -growth);
  return ErrCode::ok;
}

// Its corner slides along the second leg, and it gains what that one loses. None: nothing moves.
std::optional<Err> slideOuterLeg(OwnerArr<GCurve>& legs, int end, const GLine& moved, double treadDepth) {
  GLine &second = legOf(legs, 1), &outer = endLegOf(legs, end);
  const auto corner = lineXline(second, moved);
  if (!corner) return warnAnd("Invalid dragging for leg of winder run!");
  // Along is measured in the direction of the second leg, growth is what the outer leg gains. With
  // the second leg from 0 to 10, a crossing at 2 for end 0 gives along 2 and growth 2; a crossing
  // at 12 for end 1 gives along 2 but growth -2, as the second leg gets longer.
  const double along = corner->paramA - second.getEndParam(end), growth = end == 0 ? along : -along;
  if (std::abs(growth) <= almostZero) return {};
  if (second.approxLength() <= growth + treadDepth) return warnAnd(changesShapeText);
  if (outer.approxLength() + growth <= treadDepth) return warnAnd(losesLegText);
  second.extendEnd(end, -growth);
  outer.move(second.getDirVec() * along);
  outer.extendEnd(end, growth);
  return ErrCode::ok;
}

}  // namespace

// Finds out what was picked and hands over: a left boundary line means a leg, a shape control face
// a side, the front and back faces an end, and the two faces beyond them the push and pull of the
// run. A pick that matches none of these, or a face that isn't planar, changes nothing and is no
// error.
Err StairsWinderRunCell::genericTrfImpl(const Pick* pick, const MovePickPredicate&, const TrfInfo& info, Arr<Atom>*) {
  const StairsRun* run = getStairsRun();
  if (!run || !info.getTrf()) return warnAnd("should not happen");
  const int tag = getPickedTag(pick);
  if (tag == -1) return warnAnd("GeomRef has no tag!");
  if (!hasLegs()) return warnAnd("Unexpected location line number.");
  if (!linesOf(getBasePath())) return warnAnd("Unexpected location line type!");
  // Only the horizontal part of the drag counts; heights change through the number of treads.
  const XYZ drag = atHeight(info.getTrf()->origin, 0);

  const Arr<const GCurve*> leftLines = run->getCommonRun2DBoundaryCurveRefs(true);
  // The position of the line among the left boundary curves is used as the index of the leg.
  for (int leg = 0; leg < leftLines.count(); ++leg)
    if (static_cast<int>(leftLines[leg]->getId()) == tag) return dragLeg(leg, drag);

  const Face* face = getPickedFace(pick);
  if (!face || !face->isPlanar()) return ErrCode::ok;
  if (int leg = 0; isShapeControlSideFaceRef(tag, &leg, nullptr)) return dragSide(*face, leg, drag);
  OwnerArr<GCurve> location = getLocationPath();
  if (location.empty() || !linesOf(location)) return warnAnd("Unexpected location line type");
  for (int end : {0, 1}) {
    if (face == (end ? run->getBackRefFace() : run->getFrontRefFace())) return dragEnd(location, end, drag);
    if (face == (end ? run->getBackerRefFace() : run->getFronterRefFace())) return dragOuterFace(location, end, drag);
  }
  return ErrCode::ok;
}

// The leg moves sideways; the run keeps its treads, and what is joined at the end that moves goes with it.
Err StairsWinderRunCell::dragLeg(int leg, const XYZ& drag) {
  const StairsRun& run = *getStairsRun();
  const double treadDepth = run.getActualTreadDepth();
  OwnerArr<GCurve> legs = copyCurves(getBasePath());
  // Dragging the first leg alters the start of the run. Any other leg alters its far end, the
  // second one too, because the last leg makes up for the change there.
  const int end = leg == 0 ? 0 : 1;
  const XYZ before = endLegOf(legs, end).getEnd(end);
  GLine moved(legOf(legs, leg));
  moved.move(drag);
  const auto slid = leg == 1 ? slideSecondLeg(legs, moved, treadDepth) : slideOuterLeg(legs, end, moved, treadDepth);
  // An empty optional also differs from ok, so a drag that moves nothing leaves here and value_or
  // turns it into success. Only a real ok goes on to rounding.
  if (slid != ErrCode::ok) return slid.value_or(ErrCode::ok);
  if (!roundLegs(legs, run.getActualNumberOfTreads(), end == 1)) return warnAnd(notRoundedText);

  setBasePath(legs);
  // The shift is measured after rounding, since rounding can move the tip further than the slide
  // did. The neighbours then follow the tip as it really ended up.
  if (const StairsLogicJoin* join = getJoinAt(end)) {
    Trf shift;
    shift.setToTranslation(endLegOf(legs, end).getEnd(end) - before);
    moveNeighbours(*join, shift, 0);
  }
  return ErrCode::ok;
}

// The run gets wider or narrower; its other side stays.
Err StairsWinderRunCell::dragSide(const Face& side, int leg, const XYZ& drag) {
  StairsRun& run = *getStairsRunFW();
  if (!getBasePath().isValidIndex(leg)) return warnAnd("Base line doesn't match Shape control reference!");
  OwnerArr<GCurve> legs = copyCurves(getBasePath());
  const XYZ start = legs[leg]->getEnd(0), right = vecCross(legOf(legs, leg).getDirVec(), zAxis);
  const bool isRightSide = vecDot(side.projectPntToSurf(start).point - start, right) > 0;
  // The drag is counted to the right of the leg for both sides. With a width of 4, a drag of 1 to
  // the right gives 5 on the right side and 3 on the left side.
  const double toRight = vecDot(drag, right), width = run.getActualRunWidth() + (isRightSide ? toRight : -toRight);
  if (std::abs(toRight) <= almostZero) return ErrCode::ok;
  if (width < almostZero) return ErrCode::failed;

  // The base lines move by half the drag, whichever side was picked. In the example above they
  // move by 0.5: a right edge going from 2 to 3 leaves the left edge at -2, since 0.5 - 5 / 2 =
  // -2.
  if (const Err err = offsetRunPath(legs, toRight / 2)) return warnAnd("Failed to calculate new base lines!", err);
  if (failed(roundLegsToTreads(run, legs, run.getActualNumberOfTreads(), width, leg != 0)))
    return warnAnd(notRoundedText);
  setDraggedWidth(run, width);
  setBasePath(legs);
  return ErrCode::ok;
}

// The run gets more or fewer treads at that end, and rises or sinks there with what is joined. A free end also turns.
Err StairsWinderRunCell::dragEnd(OwnerArr<GCurve>& location, int end, const XYZ& drag) {
  StairsRun& run = *getStairsRunFW();
  GLine& leg = endLegOf(location, end);
  const StairsLogicJoin* join = getJoinAt(end);
  const int oldTreads = run.getActualNumberOfTreads(), upstairs = end == 0 ? -1 : 1;
  // The leg points upstairs, so at the start a drag against it adds treads: 10 treads and a drag
  // of two tread depths backwards give 10 + (-1) * (-2) = 12.
  int numTreads = oldTreads + upstairs * RiserCount::nearest(vecDot(drag, leg.getDirVec()), run.getActualTreadDepth());
  // A free end goes exactly where it was dragged, which can turn the leg, so the count is taken
  // from the new path instead. There is one riser line more than treads, hence the minus one.
  if (!join) {
    const XYZ to = leg.getEnd(end) + drag;
    if (vecDist(to, leg.getEnd(1 - end)) < shortCurveTolerance) return warnAnd(losesLegText);
    leg.setEnd(end, to);
    numTreads = computeRiserLineNumber(&run, location, true) - 1;
    if (numTreads <= 0) return warnAnd("tread number should be positive");
  }

  if (numTreads != oldTreads) {
    if (const Err err = roundAndResetLocationPaths(location, end == 1, numTreads))
      return warnAnd("Stair End control: Failed to round location paths!", err);
    // Gaining 2 treads with risers of 0.5 gives a rise of -1 at the start, which sinks, and of 1
    // at the other end. Losing treads reverses the signs.
    const double rise = upstairs * (numTreads - oldTreads) * run.getActualRiserHeight();
    join ? shiftJoinedEnd(*join, end, rise) : shiftEnd(end, rise);
  }
  // Done even if the number of treads is unchanged, as a free end may have turned its leg.
  if (const Err err = setBasePathBySettingLocationPath(location)) return err;
  return adjustBasePath(true, end == 0, end == 1);
}

// A run that is free at its other end slides along its legs. Else it grows, and lifts or lowers the landing there.
Err StairsWinderRunCell::dragOuterFace(OwnerArr<GCurve>& location, int end, const XYZ& drag) {
  const double upstairs = vecDot(drag, endLegOf(location, end).getDirVec());
  // The join looked for is at the opposite end from the dragged face, and there the landing takes
  // part in the change.
  if (const StairsLogicJoin* join = getJoinAt(1 - end))
    return pullAgainstLanding(*join, end, upstairs, endLegOf(location, end).approxLength());
  if (std::abs(upstairs) <= almostZero) return ErrCode::ok;

  GLine &first = endLegOf(location, 0), &last = endLegOf(location, 1);
  // What one end leg loses the other gains: legs of 5 and 6 pulled upstairs by 2 become 3 and 8.
  // The total and the number of treads stay, and a pull that would use up either leg is refused
  // before anything is changed.
  if (std::min(first.approxLength() - upstairs, last.approxLength() + upstairs) < almostZero) return ErrCode::failed;
  first.extendEnd(0, -upstairs);
  last.extendEnd(1, upstairs);
  const Err err = roundAndResetLocationPaths(location, end == 0, getStairsRun()->getActualNumberOfTreads());
  return err ? warnAnd("Push/pull control: Failed to round location paths!", err) : err;
}
