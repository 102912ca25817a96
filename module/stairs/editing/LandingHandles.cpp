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

// From the side of a landing; negative into it.
double getDistanceOutwards(const Face& side, const XYZ& point) {
  const SurfaceProjection foot = side.projectPntToSurf(point);
  return vecDot(point - foot.point, side.evaluate(foot.uv).normal);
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
  if (!moved || landing->calculateLandingBoundary(lines[0], lines[1], getOffsets(), nullptr, nullptr, nullptr, nullptr,
                                                  &fitted[0], &fitted[1]))
    return ErrCode::failed;
  // The inner line comes no nearer than the runs end.
  const GLine* old = which == 0 ? getUShapeInnerMiddleLine() : getUShapeOuterMiddleLine();
  if (areMiddleLinesEqual(old, fitted[which].get())) return ErrCode::failed;
  setMiddleLine(which == 0 ? m_oUShapeInnerMiddleLine : m_oUShapeOuterMiddleLine, fitted[which].get());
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

  // A single edge moves at both runs, and one between two others with a middle line only.
  const int numOnSide = order->numOnSide[static_cast<std::size_t>(edge->side)];
  const std::array movesAtRun{edge->position == 0, edge->position == numOnSide - 1};
  LandingOffsets offsets = getOffsets();
  const LandingOffsets::Side old = offsets.of(edge->side);
  const double wanted = getDistanceOutwards(side, trf.transformPoint(centre->point));
  const auto getChange = [&] {
    const LandingOffsets::Side& now = offsets.of(edge->side);
    const std::array changes{now[0] - old[0], now[1] - old[1]};
    return std::abs(changes[0]) > std::abs(changes[1]) ? changes[0] : changes[1];
  };
  // How far the side comes out. None when that leaves no landing, or when a side that is dragged outwards could not be
  // dragged back: an end of it runs along it or inwards, or it passes the end of the other run, where its corner is
  // lost. Back to the runs it may go in any case.
  const auto moveBy = [&](double distance) -> std::optional<double> {
    for (const std::size_t run : {0, 1})
      if (movesAtRun[run]) offsets.of(edge->side)[run] = std::max(0., old[run] + distance);
    const auto params =
        LandingCurvesCreationParams::create(*landing, getUShapeInnerMiddleLine(), getUShapeOuterMiddleLine(), offsets);
    Owner<GLine> ignored;
    const auto curves = params ? LandingCurves::create(*params, &ignored) : nullptr;
    if (!curves) return {};
    const auto& moved = edge->side == 0 ? curves->getLeftBoundaryCurves() : curves->getRightBoundaryCurves();
    const auto getEndsOutwards = [&](const GCurve& curve) {
      return std::array{getDistanceOutwards(side, curve.getEnd(0)), getDistanceOutwards(side, curve.getEnd(1))};
    };
    if (moved.count() != numOnSide) {
      // A side that comes to lie in line with its neighbours is one edge with them.
      const bool isInLine = std::ranges::any_of(moved, [&](const auto& curve) {
        return std::ranges::all_of(getEndsOutwards(*curve),
                                   [&](double end) { return std::abs(end - getChange()) < drawingTolerance; });
      });
      return wanted < 0 || isInLine ? std::optional(getChange()) : std::nullopt;
    }
    const GCurve& curve = *moved[edge->position];
    const XYZ middle = curve.evaluate(0.5, true),
              outwards = vecCross(zAxis, curve.unitTangent(0.5, true)) * (edge->side == 0 ? 1 : -1);
    const double comesOut = getDistanceOutwards(side, middle);
    const double least =
        std::min(std::ranges::min(getEndsOutwards(curve)), vecDot(atHeight(middle - centre->point, 0), outwards));
    return wanted < 0 || least > drawingTolerance ? std::optional(comesOut) : std::nullopt;
  };
  const std::optional<double> moved = moveBy(wanted);
  const double change = getChange();
  if (!moved || std::abs(change) <= almostZero) return ErrCode::failed;
  // A slanting side comes out less than its ends do.
  if (*moved * change > 0 && !doublesAlmostEqual(*moved, change) && !moveBy(wanted * change / *moved))
    return ErrCode::failed;
  storeOffsets(offsets, order->numOnSide);
  return ErrCode::ok;
}
