// What happens when the user drags one of the reference faces of a spiral run.
#include "Lumora/Pick.h"
#include "Orbisk/Face.h"
#include "Tarvek/TrfInfo.h"
#include "frame/Warn.h"
#include "stairs/editing/Handles.h"
#include "stairs/element/RiserCount.h"
#include "stairs/run/RunPath.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/spiral/StairsSpiralRunCell.h"

using EndTypes = StairsComponentLogicJoinEndType;

Err StairsSpiralRunCell::genericTrfImpl(const Pick* pick, const MovePickPredicate&, const TrfInfo& info, Arr<Atom>*) {
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("Bad argument: The element is not Run!");
  const Face* face = getPickedFace(pick);
  if (!face || !info.getTrf()) return warnAnd("Where is the reference face for the spiral run DM?");
  if (!getLocationHelix()) return ErrCode::failed;
  const Trf& trf = *info.getTrf();

  const auto isIn = [&](const OwnerArr<Face>& faces) {
    return std::ranges::any_of(faces, [&](const Owner<Face>& side) { return side.get() == face; });
  };
  if (isIn(run->getAllLeftRefFaces()) || isIn(run->getAllRightRefFaces())) return dragSide(*face, trf);
  if (face == run->getCenterRefFace()) return dragCentre(trf);
  for (int end : {0, 1}) {
    if (face == (end ? run->getBackerRefFace() : run->getFronterRefFace()))
      return dragOuterFace(end, getDraggedAngle(end, trf));
    if (face == (end ? run->getBackRefFace() : run->getFrontRefFace()))
      return dragEnd(end, RiserCount::nearest(getDraggedAngle(end, trf), getAnglePerTread()));
    if (face == (end ? run->getTopRefFace() : run->getBottomRefFace())) {
      const XYZ onAxis = atHeight(getBasePoint(), end ? run->getTopElevation() : 0);
      return dragEnd(end, RiserCount::nearest(trf.transformPoint(onAxis).z - onAxis.z, run->getActualRiserHeight()));
    }
  }
  return ErrCode::ok;
}

// The run gets wider or narrower; its other side stays. A side that is dragged past the other one widens the run.
Err StairsSpiralRunCell::dragSide(const Face& side, const Trf& trf) {
  StairsRun& run = *getStairsRunFW();
  const XYZ middle = atHeight(getBaseHelix()->evaluate(0.5, true), 0), foot = side.projectPntToSurf(middle).point;
  const XYZ away = asUnitOrZero(foot - middle);
  double growth = vecDot(trf.transformPoint(foot) - foot, away);
  if (std::abs(growth) <= almostZero) return ErrCode::ok;
  if (-growth > run.getActualRunWidth()) growth = -growth;
  const bool isOuterSide = vecDot(away, middle - atHeight(getBasePoint(), 0)) > 0;
  const double width = run.getActualRunWidth() + growth;
  const double radius = getBasePathRadius() + (isOuterSide ? growth : -growth) / 2;
  if (width <= almostZero || width / 2 + almostZero > radius || !setRadius(radius)) return ErrCode::failed;
  setDraggedWidth(run, width);
  return ErrCode::ok;
}

// The run gets another radius; what is joined at its ends goes with them.
Err StairsSpiralRunCell::dragCentre(const Trf& trf) {
  const Owner<GCylindricalHelix> before = getLocationHelix();
  const XYZ centre = atHeight(getBasePoint(), 0), middle = atHeight(getBaseHelix()->evaluate(0.5, true), 0);
  if (!setRadius(std::abs(vecDot(trf.transformPoint(middle) - centre, asUnitOrZero(middle - centre)))))
    return ErrCode::failed;
  const Owner<GCylindricalHelix> after = getLocationHelix();
  if (!after) return ErrCode::failed;
  for (int end : {0, 1})
    if (const StairsLogicJoin* join = getJoinAt(end)) {
      const auto way = findWayOnRunPath(*before, *after, end);
      if (!way) return ErrCode::failed;
      moveNeighbours(*join, *way, 0);
    }
  return ErrCode::ok;
}

// Positive upstairs. A drag shortens the run by no more than it has, and than half a turn; all others lengthen it.
double StairsSpiralRunCell::getDraggedAngle(int end, const Trf& trf) const {
  const Owner<GCylindricalHelix> helix = getLocationHelix();
  const auto ray = [&](const XYZ& point) { return atHeight(point - helix->getBasePnt(), 0); };
  const double inwards = end == 0 ? 1 : -1;
  const double angle =
      vecAngle(ray(helix->getEnd(end)), ray(trf.transformPoint(helix->getEnd(end))), helix->getAxis() * inwards);
  return inwards * (angle > std::min(helix->getEndParams().length(), pi) ? angle - twoPi : angle);
}

// By so many treads upstairs; false when too little of the run would be left.
bool StairsSpiralRunCell::moveEndOfHelix(int end, int numTreads) {
  const StairsRun& run = *getStairsRun();
  const int growth = end == 0 ? -numTreads : numTreads;
  if (growth < 0 && run.getActualNumberOfRisers() + growth < run.getBeginWithRiser() + run.getEndWithRiser())
    return false;
  GCylindricalHelix helix(*getBaseHelix());
  helix.setEndParam(end, helix.getEndParam(end) + numTreads * getAnglePerTread());
  if (helix.getEndParam(0) > helix.getEndParam(1) - almostZero) return false;
  setBasePath(&helix);
  return true;
}

// The run gets longer or shorter at that end, and higher or lower; what is joined there goes with it.
Err StairsSpiralRunCell::dragEnd(int end, int numTreads) {
  if (numTreads == 0) return ErrCode::ok;
  StairsRun& run = *getStairsRunFW();
  const GCylindricalHelix before(*getBaseHelix());
  if (!moveEndOfHelix(end, numTreads)) return ErrCode::failed;
  const double rise = numTreads * run.getActualRiserHeight();
  shiftEnd(end, rise);
  const StairsLogicJoin* join = getJoinAt(end);
  if (!join) return ErrCode::ok;
  const auto way = findWayOnRunPath(before, *getBaseHelix(), end);
  if (!way) return ErrCode::failed;
  moveNeighbours(*join, *way, rise);
  return ErrCode::ok;
}

// A run that is free at its other end turns about its axis. Else it grows, and lifts or lowers the landing there.
Err StairsSpiralRunCell::dragOuterFace(int end, double angle) {
  StairsRun& run = *getStairsRunFW();
  const StairsLogicJoin* join = getJoinAt(1 - end);
  if (!join) {
    GCylindricalHelix helix(*getBaseHelix());
    helix.boundCurve(helix.getEndParam(0) + angle, helix.getEndParam(1) + angle);
    setBaseHelix(helix, getBasePoint().z);
    return ErrCode::ok;
  }
  const int numTreads = RiserCount::nearest(angle, getAnglePerTread());
  if (numTreads == 0) return ErrCode::ok;
  if (join->getPeerJoinEndType() != EndTypes::ET_Landing) return warnAnd("No run chain now.");
  if (!moveEndOfHelix(end, numTreads)) return ErrCode::failed;
  shiftJoinedEnd(*join, 1 - end, -numTreads * run.getActualRiserHeight());
  return ErrCode::ok;
}
