// The handles of an automatic landing: one at each run, one on each side face, and the middle lines of a U-shape.
#include "Orbisk/Face.h"
#include "Orbisk/Relations.h"
#include "Tarvek/DebugModes.h"
#include "Tarvek/Vectors.h"
#include "Velkin/Controls.h"
#include "Velkin/Dimension.h"
#include "curves/DrawnCurves.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/editing/Handles.h"
#include "stairs/landing/LandingCurves.h"
#include "stairs/landing/LandingCurvesCreationParams.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

namespace DebugModes {
DebugMode EnalbeListeningDimOnLanding("EnalbeListeningDimOnLanding", 1,
                                      "Enable the listening dimension when dragging the landing shape handle control");
}

namespace {

class LandingDragControlSnapFilter : public SnapMoveFilter {
  bool accepts(const Pick&) const override { return true; }
};

// The run that a handle at its end moves.
struct RunAtHandle {
  const StairsRun* run = nullptr;  // null after a debug warning
  bool isPrevious = false, joinsWithEnd = false;

  // None for any other handle.
  static std::optional<RunAtHandle> find(const StairsAutomaticLandingCell& cell, int curveId) {
    RunAtHandle found;
    if (!cell.isPrevOrNextDragHandleLine(curveId, &found.isPrevious)) return {};
    auto end = StairsComponentLogicJoinEndType::ET_Invalid;
    found.run =
        StairsRunAndLandingUtils::getPrevOrNextRunFromAutomaticLanding(cell.getStairsLanding(), found.isPrevious, &end);
    found.joinsWithEnd = end == StairsComponentLogicJoinEndType::ET_RunEnd;
    if (!found.run) warn("invalid run");
    return found;
  }
  bool isCurved() const { return StairsAutomaticLandingCell::shouldRotateRun(run, false); }
};

bool areParallelLines(const GCurve* curve, const XYZ& direction) {
  const auto* line = as<GLine>(curve);
  return line && findDrawnSense(line->getDirVec(), direction, line->approxLength());
}

// An edge that lies in line with another one, or with the end of a run, however its riser is bent.
bool goesOnStraight(const CurveLoop& outline, const LandingCurveOrder& order, int index) {
  const auto* line = as<GLine>(outline.getCurve(index));
  if (!line) return false;
  const int count = outline.numCurves();
  return std::ranges::any_of(std::array{(index + count - 1) % count, (index + 1) % count}, [&](int neighbour) {
    if (order.findEdge(neighbour)) return areParallelLines(outline.getCurve(neighbour), line->getDirVec());
    const auto [first, last] = order.findRiser(neighbour);
    return areParallelLines(line, outline.getCurve(last)->getEnd(1) - outline.getCurve(first)->getEnd(0));
  });
}

// The edge that a straight run can use up when it is dragged into the landing.
Owner<GCurve> findEdgeAlongRun(const StairsAutomaticLandingCell& cell, bool isPrevious, const XYZ& arrow) {
  const auto params = LandingCurvesCreationParams::create(*cell.getStairsLanding(), cell.getUShapeInnerMiddleLine(),
                                                          cell.getUShapeOuterMiddleLine(), cell.getOffsets());
  const Owner<LandingCurves> curves = params ? LandingCurves::create(*params) : nullptr;
  if (!curves) return nullptr;
  const OwnerArr<GCurve>&left = curves->getLeftBoundaryCurves(), &right = curves->getRightBoundaryCurves();
  if (curves->getLandingType() == LandingType::Arc) return warnAnd("invalid type", nullptr);
  if (curves->getLandingType() == LandingType::Simple) {
    for (const auto& curve : left)
      if (areParallelLines(curve.get(), arrow)) return curve->copy();
    return nullptr;
  }
  if (left.empty() || right.empty()) return nullptr;
  const GCurve &onLeft = isPrevious ? *left.front() : *left.back(),
               &onRight = isPrevious ? *right.front() : *right.back();
  if (!areParallelLines(&onLeft, arrow) || !areParallelLines(&onRight, arrow)) return nullptr;
  return (onRight.approxLength() > onLeft.approxLength() + almostZero ? onLeft : onRight).copy();
}

// Over the landing: on from the end of the run's arc, or back from its start.
Owner<GCurve> makeWayOnCircle(Owner<GArc> arc, bool isAtEnd, const XYZ& from, const XYZ& to) {
  arc->move({0, 0, from.z - arc->getCenter().z});
  const double start = arc->getEndParam(isAtEnd);
  const auto end = arc->projectPoint(atHeight(to, from.z));
  if (!end || doublesAlmostEqual(start, end->param)) return warnAnd("projection error", nullptr);
  arc->boundCurve(start, putInRange(end->param, isAtEnd ? start + pi : start - pi, twoPi));
  return arc;
}

// From the opposite edge of the landing to the handle.
Owner<GCurve> makeWayAcross(const CurveLoop& boundary, const ShapeHandleControlData& handle) {
  const XYZ from = atHeight(handle.position, boundary.first()->getEnd(0).z);
  const GLine across = GLine::unbounded(from, -handle.arrow);
  for (const auto& edge : boundary.getCurveArray())
    for (const XYZ& point : intersectCurves(across, *edge, false, true).points)
      if (vecDist(point, from) > vertexTolerance)
        return makeOwner<GLine>(atHeight(point, handle.position.z), handle.position);
  return nullptr;
}

// An edge of a landing that is dragged out or back, in plan. It moves with the offset at its run or, when it is the
// only one of its side, at both; one between two others moves with a middle line only.
class DraggedEdge {
 public:
  DraggedEdge(const StairsAutomaticLandingCell& cell, const Face& face, const LandingCurveOrder::Edge& edge,
              int numOnSide)
      : m_cell(cell), m_face(face), m_edge(edge), m_numOnSide(numOnSide), m_before(layOut(cell.getOffsets())) {}

  // None when it cannot go there.
  std::optional<LandingOffsets> findOffsets(const XYZ& way) const;

 private:
  using AtRuns = std::array<bool, 2>;

  Owner<LandingCurves> layOut(const LandingOffsets& offsets) const;
  const OwnerArr<GCurve>& getSide(const LandingCurves& curves) const {
    return m_edge.side == 0 ? curves.getLeftBoundaryCurves() : curves.getRightBoundaryCurves();
  }
  // Of an edge that leads this way from the lower to the upper run.
  XYZ findOutwards(const XYZ& along) const {
    return vecCross(zAxis, asUnitOrZero(atHeight(along, 0))) * (m_edge.side == 0 ? 1 : -1);
  }
  const GCurve& getEdge(const LandingCurves& curves) const {
    return *getSide(curves)[static_cast<std::size_t>(m_edge.position)];
  }
  std::array<double, 2> findHowFarEndsComeOut(const GCurve& moved) const;
  std::optional<LandingOffsets> moveAt(const AtRuns& runs, const XYZ& way, const XYZ& outwards) const;
  std::optional<double> findHowFarItComesOut(const LandingOffsets& offsets, const AtRuns& runs, double change,
                                             const XYZ& outwards) const;

  const StairsAutomaticLandingCell& m_cell;
  const Face& m_face;
  const LandingCurveOrder::Edge m_edge;
  const int m_numOnSide;
  const Owner<LandingCurves> m_before;  // null when there is none
};

Owner<LandingCurves> DraggedEdge::layOut(const LandingOffsets& offsets) const {
  const auto params = LandingCurvesCreationParams::create(*m_cell.getStairsLanding(), m_cell.getUShapeInnerMiddleLine(),
                                                          m_cell.getUShapeOuterMiddleLine(), offsets);
  Owner<GLine> ignored;
  return params ? LandingCurves::create(*params, &ignored) : nullptr;
}

std::optional<LandingOffsets> DraggedEdge::findOffsets(const XYZ& way) const {
  if (!m_before || getSide(*m_before).count() != m_numOnSide) return {};
  const RunEndRecord ends[] = {m_before->getRunEndInfo().previousRunEnd, m_before->getRunEndInfo().currentRunEnd};
  const auto side = static_cast<std::size_t>(m_edge.side);
  const std::array outwards{findOutwards(ends[0].directions[side]), findOutwards(ends[1].directions[side])};
  const LandingOffsets::Side old = m_cell.getOffsets().of(m_edge.side);
  if (m_numOnSide > 1) {
    AtRuns atRuns{m_edge.position == 0, m_edge.position == m_numOnSide - 1};
    // Between flights that got other widths since, what came out at both lies within the step at the narrower one.
    if (m_before->getLandingType() == LandingType::Simple && old[0] > almostZero && doublesAlmostEqual(old[0], old[1]))
      atRuns = {true, true};
    return atRuns[0] || atRuns[1] ? moveAt(atRuns, way, outwards[atRuns[0] ? 0 : 1]) : std::nullopt;
  }

  // At a corner an edge in line with the side of one run comes out beside that one, and gets a neighbour at the other.
  // What stands out at one run alone goes back there, and so does one that has reached the end of the other run, beside
  // which the landing stands out too.
  const GCurve& edge = getEdge(*m_before);
  const bool isAtCorner = m_before->getLandingType() == LandingType::LShape;
  const XYZ along = edge.getEnd(1) - edge.getEnd(0);
  const auto isNearerTo = [&](std::size_t run) {
    return isAtCorner && vecDot(along, ends[run].directions[side] - ends[1 - run].directions[side]) > 0;
  };
  const auto reachesOther = [&](std::size_t run) {
    const XYZ between = ends[1 - run].points[side] - ends[run].points[side];
    return isAtCorner && old[0] != old[1] && std::abs(vecDot(between, outwards[run])) < minCornerDistance;
  };
  const auto standsOutAt = [&](std::size_t run) {
    return old[run] > almostZero && (old[1 - run] <= almostZero || !reachesOther(1 - run));
  };
  const AtRuns followsRun{isNearerTo(0), isNearerTo(1)}, standsOut{standsOutAt(0), standsOutAt(1)};
  for (const std::size_t run : {0, 1})
    if (const AtRuns& runs = vecDot(way, outwards[run]) > 0 ? followsRun : standsOut; runs[run] && !runs[1 - run])
      if (const auto moved = moveAt(runs, way, outwards[run])) return moved;
  // It came out beside one run, and does not pass the end of the other.
  if (isAtCorner && old[0] != old[1] && vecDot(way, findOutwards(along)) > 0) return {};

  // A slanting one turns as it goes, for each end moves across its own run. It goes back by as much when its way is
  // measured as it would lie between the runs themselves.
  const auto findCorner = [&](std::size_t run) { return ends[run].points[side] - outwards[run] * old[run]; };
  const XYZ between = findCorner(1) - findCorner(0);
  return moveAt({true, true}, way, findOutwards(vecLength(between) > drawingTolerance ? between : along));
}

std::array<double, 2> DraggedEdge::findHowFarEndsComeOut(const GCurve& moved) const {
  const auto findDistance = [&](const XYZ& point) {
    const SurfaceProjection foot = m_face.projectPntToSurf(point);
    return vecDot(point - foot.point, m_face.evaluate(foot.uv).normal);
  };
  return {findDistance(moved.getEnd(0)), findDistance(moved.getEnd(1))};
}

std::optional<LandingOffsets> DraggedEdge::moveAt(const AtRuns& runs, const XYZ& way, const XYZ& outwards) const {
  const double wanted = vecDot(way, outwards);
  LandingOffsets offsets = m_cell.getOffsets();
  const LandingOffsets::Side old = offsets.of(m_edge.side);
  double change = 0;  // the greater one
  const auto moveBy = [&](double distance) {
    change = 0;
    for (const std::size_t run : {0, 1}) {
      double& offset = offsets.of(m_edge.side)[run];
      if (runs[run]) offset = std::max(0., old[run] + distance);
      if (std::abs(offset - old[run]) > std::abs(change)) change = offset - old[run];
    }
    return findHowFarItComesOut(offsets, runs, change, outwards);
  };
  const std::optional<double> moved = moveBy(wanted);
  if (!moved || std::abs(change) <= almostZero) return {};
  // A slanting edge comes out less than its ends do.
  if (*moved * change > 0 && !doublesAlmostEqual(*moved, change) && !moveBy(wanted * change / *moved)) return {};
  return offsets;
}

// None when that leaves no landing, or when an edge that is dragged outwards could not be dragged back: an end of it
// runs along it or inwards, or it passes the end of the other run, where its corner is lost. Back to the runs it may go
// in any case.
std::optional<double> DraggedEdge::findHowFarItComesOut(const LandingOffsets& offsets, const AtRuns& runs,
                                                        double change, const XYZ& outwards) const {
  const Owner<LandingCurves> curves = layOut(offsets);
  if (!curves) return {};
  const OwnerArr<GCurve>& side = getSide(*curves);
  if (side.count() != m_numOnSide) {
    // An edge that comes to lie in line with its neighbours is one with them, but one that moves at both runs stays
    // one.
    const auto comesOutWhole = [&](const auto& curve) {
      const auto [first, last] = findHowFarEndsComeOut(*curve);
      return std::max(std::abs(first - change), std::abs(last - change)) < drawingTolerance;
    };
    const bool isInLine = runs[0] != runs[1] && std::ranges::any_of(side, comesOutWhole);
    return change < 0 || isInLine ? std::optional(change) : std::nullopt;
  }
  // One that moves at both runs turns on its way. So that it goes out again by as much as it came in, its ends are
  // measured along that way, and by their angle to it.
  const GCurve &moved = getEdge(*curves), &before = getEdge(*m_before);
  const bool turns = runs[0] && runs[1] && as<GLine>(&moved);
  const auto findWayOut = [&](int end) { return vecDot(moved.getEnd(end) - before.getEnd(end), outwards); };
  const std::array ends = turns ? std::array{findWayOut(0), findWayOut(1)} : findHowFarEndsComeOut(moved);
  const XYZ way = moved.evaluate(0.5, true) - before.evaluate(0.5, true);
  const double least = std::min(std::ranges::min(ends), vecDot(way, findOutwards(moved.unitTangent(0.5, true)))),
               hair = turns ? change * greatestDrawnAngle : drawingTolerance;
  return change < 0 || least > hair ? std::optional(vecDot(way, outwards)) : std::nullopt;
}

}  // namespace

bool StairsAutomaticLandingCell::shouldRotateRun(const StairsRun* run, bool atEnd, Owner<GArc>* arc) {
  const CurveLoop* path = run ? run->getRunPath2D() : nullptr;
  const auto* found = path ? as<GArc>(atEnd ? path->last() : path->first()) : nullptr;
  if (found && arc) *arc = makeOwner<GArc>(*found);
  return found;
}

// -- Where the handles stand

void StairsAutomaticLandingCell::getPicks4KnownShapeHandleCtrls(crs::Set<Pick>& picks) const {
  const StairsLanding* landing = getStairsLanding();
  if (!landing) return;
  for (const GLine* line : {getPrevDragHandleLine(), getNextDragHandleLine(), getUShapeInnerMiddleDragLine(),
                            getUShapeOuterMiddleDragLine()})
    if (line) addHandlePick(*landing, static_cast<int>(line->getId()), picks);
  for (const Owner<Face>& face : landing->getSideFaceArr())
    if (!face || !isMiddleFaceRef(face->getTag())) addHandlePick(*landing, face.get(), picks);
}

bool StairsAutomaticLandingCell::getShapeHandleData(const Pick& pick, ShapeHandleControlData* data) const {
  const StairsLanding* landing = getStairsLanding();
  if (!landing) return warnAnd("invalid landing", false);
  const int tag = getPickedTag(&pick);
  if (bool isPrevious = false; isPrevOrNextDragHandleLine(tag, &isPrevious)) {
    XYZ position, direction;
    return !computePrevNextDragCtrlPosAndDir(isPrevious, &position, &direction) &&
           offerHandle(data, HandleKind::SideArrows, position, direction);
  }
  if (isUShape() && (isInnerMiddleDragLine(tag) || isOuterMiddleDragLine(tag))) {
    const GLine& line = isInnerMiddleDragLine(tag) ? *m_oUShapeInnerMiddleDragLine : *m_oUShapeOuterMiddleDragLine;
    return offerHandle(data, HandleKind::SideArrows, line.evaluate(0.5, true), vecCross(line.getDirVec(), zAxis));
  }

  const OwnerArr<Face>& sides = landing->getSideFaceArr();
  const auto side = std::ranges::find_if(sides, [&](const Owner<Face>& face) { return face && face->getTag() == tag; });
  if (side == sides.end()) return false;
  if (!m_autoLandingBdry) return warnAnd("Fatal error, landing's don't have boundary curve loop", false);
  const int index = StairsRunAndLandingUtils::findCurveIndexInCurveLoopFromFaceTag(landing, tag);
  if (index < 0 || index >= m_autoLandingBdry->numCurves()) return false;
  const auto order = getCurveOrder();
  if (!order || !order->findEdge(index)) return false;
  int inner = -1, outer = -1;
  getUShapeMiddleLineCorresponingBoundaryIndex(inner, outer);
  if (index != inner && goesOnStraight(*m_autoLandingBdry, *order, index)) return false;
  const auto centre = (*side)->evaluateAtCenterOfEnvelope();
  return centre && offerHandle(data, HandleKind::SideArrows, centre->point, centre->normal);
}

bool StairsAutomaticLandingCell::getShapeHandleControlDataImpl(const ADocument*, const DBView* view, const Pick& pick,
                                                               ShapeHandleControlData* data) const {
  if (!view || !looksVertically(*view) || !getShapeHandleData(pick, data)) return false;
  if (const auto atRun = RunAtHandle::find(*this, getPickedTag(&pick))) return atRun->isCurved();
  return !DebugModes::EnalbeListeningDimOnLanding.isOn();
}

// -- Where they may go

Err StairsAutomaticLandingCell::getActualMoveDir(const Pick* pick, XYZ& direction) const {
  if (!pick) return warnAnd("bad arguments");
  const auto atRun = RunAtHandle::find(*this, getPickedTag(pick));
  if (!atRun || atRun->isCurved()) return ErrCode::notApplicable;
  XYZ position;
  return computePrevNextDragCtrlPosAndDir(atRun->isPrevious, &position, &direction);
}

bool StairsAutomaticLandingCell::getConstrainingGeom(const Pick& pick, Owner<AObject>& geometry, XYZ* point) const {
  const auto atRun = RunAtHandle::find(*this, getPickedTag(&pick));
  if (!atRun || !atRun->isCurved()) return false;
  Owner<GArc> arc;
  if (!shouldRotateRun(atRun->run, atRun->joinsWithEnd, &arc)) return warnAnd("invalid run path", false);
  const XYZ normal = arc->getPlaneNormal();
  geometry =
      makeOwner<GArc>(arc->getCenter(), normal.z < -almostZero ? -normal : normal, arc->getXVec(), arc->getRadius());
  if (point) *point = arc->getEnd(atRun->joinsWithEnd);
  return true;
}

void StairsAutomaticLandingCell::getSnapRefsAndFilter(const GeomRef& reference, const XYZ&,
                                                      Arr<SegInPlaneRef>& references,
                                                      Owner<SnapMoveFilter>* filter) const {
  const int id = reference.getReferenceId();
  const bool isAtRun = isPrevOrNextDragHandleLine(id);
  if (isAtRun || isInnerMiddleDragLine(id) || isOuterMiddleDragLine(id)) references.append(SegInPlaneRef(reference));
  if (isAtRun && filter) *filter = makeOwner<LandingDragControlSnapFilter>();
}

Owner<GCurve> StairsAutomaticLandingCell::getDragCurveForShapeHandle(const DBView* view, int curveId) const {
  if (!view) return nullptr;
  if (!getStairsLanding()) return warnAnd("invalid landing", nullptr);
  Pick pick(getElement()->getId());
  pick.pushTag(curveId);
  ShapeHandleControlData handle;
  if (!getShapeHandleData(pick, &handle)) return nullptr;

  const auto atRun = RunAtHandle::find(*this, curveId);
  if (!atRun) {
    if (!m_autoLandingBdry || m_autoLandingBdry->isEmpty()) return warnAnd("invalid landing boundaries", nullptr);
    return makeWayAcross(*m_autoLandingBdry, handle);
  }
  if (Owner<GArc> arc; shouldRotateRun(atRun->run, atRun->joinsWithEnd, &arc)) {
    const GLine* other = atRun->isPrevious ? getNextDragHandleLine() : getPrevDragHandleLine();
    if (!other) return warnAnd("invalid landing shape handle line", nullptr);
    return makeWayOnCircle(std::move(arc), atRun->joinsWithEnd, handle.position, other->evaluate(0.5, true));
  }
  const XYZ arrow = asUnitOrZero(atHeight(handle.arrow, 0));  // the path of the run slopes, its way does not
  const Owner<GCurve> edge = findEdgeAlongRun(*this, atRun->isPrevious, arrow);
  if (!edge) return makeOwner<GLine>(GLine::unbounded(handle.position, arrow));
  return makeOwner<GLine>(handle.position - arrow * edge->approxLength(), handle.position);
}

// -- Drags. One that leaves no landing changes nothing.

Err StairsAutomaticLandingCell::transformMiddleLine(int which, const Trf& trf, Arr<Atom>* atoms) {
  if (which != 0 && which != 1) return warnAnd("invalid parameter.");
  const StairsLanding* landing = getStairsLanding();
  if (!landing) return warnAnd("no landing?");
  if (atoms) return atoms->append(Atom(StairsComponentAtom::automaticLanding, landing->getId())), ErrCode::ok;

  const GLine* lines[] = {getUShapeInnerMiddleLine(), getUShapeOuterMiddleLine()};
  const Owner<GLine> moved = copyTransformedLine(lines[which], trf);
  lines[which] = moved.get();
  Owner<GLine> fitted[2];
  int numLeft = 0, numRight = 0;
  if (!moved || landing->calculateLandingBoundary(lines[0], lines[1], getOffsets(), nullptr, nullptr, &numLeft,
                                                  &numRight, &fitted[0], &fitted[1]))
    return ErrCode::failed;
  // Past the end of a run no edge is left on the line by which it could be dragged back.
  if (std::max(numLeft, numRight) < 3) return ErrCode::failed;
  // The inner line comes no nearer than the runs end. One that lies there but for a hair stays.
  const GLine* old = which == 0 ? getUShapeInnerMiddleLine() : getUShapeOuterMiddleLine();
  const auto staysButForAHair = [&](const GLine& line) {
    return pntLineDist(line.getEnd(0), *old) <= drawingTolerance;
  };
  if (areMiddleLinesEqual(old, fitted[which].get()) ||
      (fitted[which] && staysButForAHair(*fitted[which]) && !staysButForAHair(*moved)))
    return ErrCode::failed;
  if (which == 1) {
    setMiddleLine(m_oUShapeOuterMiddleLine, fitted[1].get());
    return ErrCode::ok;
  }
  // The run against which it was dragged may go back.
  const auto params = LandingCurvesCreationParams::create(*landing, fitted[0].get(), fitted[1].get(), getOffsets());
  const Owner<LandingCurves> curves = params ? LandingCurves::create(*params, &fitted[0]) : nullptr;
  const Owner<GLine> released = curves ? curves->releaseInnerMiddleLine() : nullptr;
  setMiddleLine(m_oUShapeInnerMiddleLine, released ? released.get() : fitted[0].get());
  return ErrCode::ok;
}

Err StairsAutomaticLandingCell::moveAutomaticLandingEdge(const Face& side, const Trf& trf, Arr<Atom>* atoms) {
  const StairsLanding* landing = getStairsLanding();
  if (!landing) return warnAnd("invalid parameter");
  if (atoms) return atoms->append(Atom(StairsComponentAtom::automaticLanding, landing->getId())), ErrCode::ok;
  if (isMiddleFaceRef(side.getTag())) return ErrCode::failed;  // the handle on its line moves it
  const auto centre = side.evaluateAtCenterOfEnvelope();
  const auto order = getCurveOrder();
  const auto edge =
      order ? order->findEdge(StairsRunAndLandingUtils::findCurveIndexInCurveLoopFromFaceTag(landing, side.getTag()))
            : std::nullopt;
  if (!centre || !edge || !trf.isTranslation()) return ErrCode::failed;

  const DraggedEdge dragged(*this, side, *edge, order->numOnSide[static_cast<std::size_t>(edge->side)]);
  const auto offsets = dragged.findOffsets(trf.transformPoint(centre->point) - centre->point);
  if (!offsets) return ErrCode::failed;
  storeOffsets(*offsets, order->numOnSide);
  return ErrCode::ok;
}
