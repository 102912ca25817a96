// What happens when the user drags one of the reference faces of a straight run.
#include "Lumora/Pick.h"
#include "Orbisk/Face.h"
#include "Tarvek/TrfInfo.h"
#include "Tarvek/Vectors.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/editing/Handles.h"
#include "stairs/element/RiserCount.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsStraightRunCell.h"

// Gives the warning text and the error code to return in one expression, so each refusal below
// stays a single statement.
static Err failDrag(const char* text) { return warnAnd(text); }

// The tag of the picked face chooses the handler. A tag that belongs to none of the six reference
// faces, or to a side that is not planar, counts as success without a change.
Err StairsStraightRunCell::genericTrfImpl(const Pick* pick, const MovePickPredicate&, const TrfInfo& info, Arr<Atom>*) {
  const StairsRun* run = getStairsRun();
  if (!run) return failDrag("where is the run?");
  const int tag = getPickedTag(pick);
  if (tag == -1 || !info.getTrf()) return failDrag("GeomRef has no tag!");
  if (!as<Face>(run->getGeometryFromId(tag)) || !getBaseLine()) return ErrCode::failed;

  const auto isDragged = [&](const Face* face) { return face && face->getTag() == tag; };
  for (const Face* side : {run->getLeftRefFace(0), run->getRightRefFace(0)})
    if (isDragged(side)) return side->isPlanar() ? dragSide(*side, *info.getTrf()) : ErrCode::ok;
  if (isDragged(run->getFrontRefFace())) return dragEnd(0, *info.getTrf());
  if (isDragged(run->getBackRefFace())) return dragEnd(1, *info.getTrf());
  if (isDragged(run->getFronterRefFace())) return dragOuterFace(0, *info.getTrf());
  if (isDragged(run->getBackerRefFace())) return dragOuterFace(1, *info.getTrf());
  return ErrCode::ok;
}

// The run gets wider or narrower; its other side stays.
Err StairsStraightRunCell::dragSide(const Face& side, const Trf& trf) {
  StairsRun& run = *getStairsRunFW();
  const GLine& line = *getBaseLine();
  // The foot on the side gives the outward direction, so the same code serves left and right. A
  // drag along the run has no part in that direction and yields a growth of 0.
  const XYZ middle = line.evaluate(0.5, true), foot = side.projectPntToSurf(middle).point;
  XYZ outwards;
  if (!vecUnit(foot - middle, outwards)) return failDrag("The side lies on the base line.");
  const double growth = vecDot(trf.transformPoint(foot) - foot, outwards);
  // At a width of 4, a drag of 4 inwards would leave nothing, so it is refused before anything is
  // set.
  if (-growth > run.getActualRunWidth() - vertexTolerance) return ErrCode::failed;
  GLine moved(line);
  // Half the growth goes to the centre line. From width 3 with growth 1 the line moves 0.5 and the
  // half width becomes 2, so the far side stays 1.5 from the old line.
  moved.move(outwards * (growth / 2));
  setBasePath(&moved);
  setDraggedWidth(run, run.getActualRunWidth() + growth);
  return ErrCode::ok;
}

// The run gets longer or shorter at that end, and higher or lower; what is joined there goes with it.
Err StairsStraightRunCell::dragEnd(int end, const Trf& trf) {
  StairsRun& run = *getStairsRunFW();
  const double treadDepth = run.getActualTreadDepth(), riserHeight = run.getActualRiserHeight();
  const StairsLogicJoin* join = getJoinAt(end);
  Owner<GLine> location = getLocationLine();
  if (!location) return failDrag("Location line should not be null");

  const XYZ from = location->getEnd(end);
  // The drag counts in plan only; the elevations follow from the tread count below.
  XYZ to = atHeight(trf.transformPoint(from), from.z);
  // A joined end may only slide along the location line, which keeps the direction of the run.
  if (join) {
    const auto onLine = location->projectPoint(to);
    if (!onLine) return failDrag("Project point to location line failed.");
    to = onLine->point;
  }
  if (vecDist(to, location->getEnd(1 - end)) < shortCurveTolerance) return ErrCode::failed;  // no direction
  location->setEnd(end, to);
  const Owner<GCurve> centre = StairsRunAndLandingUtils::computeRunBaseLine(location.get(), &run);
  if (!centre) return failDrag("Base line should not be null.");
  GLine line(*getBaseLine());
  // The neighbours must follow the end after its rounding to whole treads, not the raw drag, so
  // the old position is kept.
  const XYZ before = line.getEnd(end);
  line.setEnds(centre->getEnd(0), centre->getEnd(1));
  const int numTreads = std::max(1, RiserCount::nearest(line.approxLength(), treadDepth));
  // With a tread depth of 1, a length of 4.3 and 4 treads, the dragged end is pulled back by 0.3.
  line.extendEnd(end, numTreads * treadDepth - line.approxLength());

  // Four treads with a riser at both ends make 5 risers, and with none at either end 3. A single
  // tread without risers has no height and is refused.
  const double height = (numTreads - !run.getBeginWithRiser() + run.getEndWithRiser()) * riserHeight;
  if (height < almostZero) return ErrCode::failed;
  setBasePath(&line);
  // Both elevations are read before one is set, because the neighbours need the difference.
  const double bottom = run.getBottomElevation(), top = run.getTopElevation();
  end == 0 ? run.setBottomElevation(top - height) : run.setTopElevation(bottom + height);
  if (!join) return ErrCode::ok;
  Trf shift;
  shift.setToTranslation(line.getEnd(end) - before);
  moveNeighbours(*join, shift, end == 0 ? run.getBottomElevation() - bottom : run.getTopElevation() - top);
  return ErrCode::ok;
}

// A run that is free at its other end slides along itself. Else it grows there, towards the landing that it joins.
Err StairsStraightRunCell::dragOuterFace(int end, const Trf& trf) {
  GLine line(*getBaseLine());
  const XYZ from = line.getEnd(end);
  // Only the part of the drag along the run counts, positive from its start to its end.
  const double upstairs = vecDot(trf.transformPoint(from) - from, line.getDirVec());
  if (const StairsLogicJoin* join = getJoinAt(1 - end))
    return pullAgainstLanding(*join, end, upstairs, line.approxLength());
  line.move(line.getDirVec() * upstairs);
  setBasePath(&line);
  return ErrCode::ok;
}
