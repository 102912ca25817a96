#include "stairs/reference/StairsLandingRefGStep.h"

#include "Orbisk/Geometry.h"
#include "Tarvek/ADDTable.h"
#include "curves/CurveLoopUtils.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingGeomSteps.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/landing/StairsSketchedLandingCell.h"
#include "stairs/reference/ReferenceGeometry.h"
#include "stairs/reference/StairsRunLayoutGStep.h"
#include "stairs/run/StairsRun.h"

RUNTIME_CLASS_IMPL(StairsLandingRefGStep, 0)

namespace {

// Kinds of reference curves, then of faces.
namespace LandingKey {
constexpr int boundary = 0, path = 1, dragHandle = 4, innerMiddle = 5, outerMiddle = 6;
constexpr int side = 2, top = 3;
}  // namespace LandingKey

// The cell to which the drag lines go; null for a landing without such lines.
StairsAutomaticLandingCell* getCellForDragLines(StairsLanding& landing) {
  if (!landing.getIsAutomatic() || landing.isBeingConvertedToSketched()) return nullptr;
  return landing.getAutomaticLandingCellForWrite();
}

// From the paths of the runs a sketched landing without a path of its own takes that, an automatic one its handles.
void appendPathAtoms(const StairsLanding& landing, Arr<Atom>& parents) {
  const StairsSketchedLandingCell* cell = landing.getSketchedLandingCell();
  if (cell && cell->hasSketchedLandingPath()) return;
  Arr<ElementId> previous, next;
  landing.getPrevAndNextComponentIds(&previous, &next);
  for (const Arr<ElementId>* neighbours : {&previous, &next})
    for (const ElementId id : *neighbours)
      if (const auto* run = landing.getOther<StairsRun>(id))
        if (const auto* step = run->getGeomSteps().find<StairsRunLayoutGStep>())
          parents.append(Atom(AtomKind::geomStep, id, step->getNumber()));
}

void appendTypeAtoms(const StairsLanding& landing, Arr<Atom>& parents) {
  namespace Own = LandingTypeParameter;
  const auto* type = landing.getOther<StairsLandingType>(landing.getTypeId());
  if (!type) return;
  const ElementId treadType = type->getUseSameTriserAsRun() ? landing.getRunTypeIdFromStairsType() : type->getId();
  if (treadType.isValid()) parents.append(Atom(AtomKind::parameter, treadType, TreadParameter::treadMaterial));
  for (const std::int64_t parameter : {Own::sameTreadAsRun, Own::landingMaterial, TreadParameter::treadThickness,
                                       Own::hasMonolithicSupport, Own::thickness})
    parents.append(Atom(AtomKind::parameter, type->getId(), parameter));
}

}  // namespace

void StairsLandingRefGStep::getParents(Arr<Atom>& parents) const {
  const auto* landing = as<StairsLanding>(getElement());
  if (!landing) return warn("missing landing elem");
  const ElementId id = landing->getId();
  appendLayoutAtoms(parents, id);
  parents.append(Atom(AtomKind::parameter, id, LandingParameter::baseElevation));
  if (landing->getIsAutomatic()) parents.append(Atom(StairsComponentAtom::automaticLanding, id));
  parents.append(Atom(AtomKind::solidsDone2, id));
  parents.append(Atom(AtomKind::geomStep, id, landing->getGeomSteps().firstBRepGStep()));
  appendPathAtoms(*landing, parents);
  appendTypeAtoms(*landing, parents);
  parents.append(Atom(StairsAtom::editingFinished, landing->getStairsId()));
}

Err StairsLandingRefGStep::regen(Element* element) {
  auto* landing = as<StairsLanding>(element);
  if (!landing) return warnAnd("missing landing elem", ErrCode::ok);
  landing->preTouchElement();
  updateBoundary(*landing);
  if (!updateSideFaces(*landing) || !updatePath(*landing)) return ErrCode::ok;
  if (addPrevNextDragHandleLines(landing, this) != ErrCode::ok) warn("Failed to add start/end drag handler line refs.");
  for (const int outer : {0, 1})
    if (addUShapeMiddleDragLine(landing, outer, this) != ErrCode::ok) warn("Failed to add inner middle drag line ref.");
  return ErrCode::ok;
}

// -- Edges and faces

void StairsLandingRefGStep::updateBoundary(StairsLanding& landing) {
  Owner<CurveLoop> boundary = landing.getBoundaryCurves();
  if (!boundary) return;
  StairsGRepUtils::moveCurveLoopToElevation(boundary.get(), landing.getBaseElevation());
  auto geometry = makeOwner<Geometry>(TessEpsCntrl(0, 1));
  addWalkingSurface(*geometry, *boundary, *this, {referenceFace, LandingKey::top});
  landing.getTopFaceGeomFW() = std::move(geometry);
  assignCurveHistKeys(boundary.get(), this, {CurveHistType::reference, LandingKey::boundary}, CurveKey::OwnId);
  landing.getBoundaryCurvesRefFW() = std::move(boundary);
}

// Bands one foot high under the top face, over the edges that no riser cuts.
bool StairsLandingRefGStep::updateSideFaces(StairsLanding& landing) {
  if (!landing.getIsAutomatic()) {
    landing.getSideFaceArrFW().clear();  // of the automatic landing that it was
    return true;
  }
  Owner<CurveLoop> edges;
  if (landing.getBoundaryCurveExceptRiser(edges) != ErrCode::ok || !edges) return true;
  OwnerArr<Face>& faces = landing.getSideFaceArrFW();
  faces.clear();
  const auto* recognition = landing.getLandingRiserRecognitionGStep();
  if (!recognition) return warnAnd("Fail to get StairsLandingRefGStep", false);

  const double top = landing.getBaseElevation(), bottom = top - 1;
  StairsGRepUtils::moveCurveLoopToElevation(edges.get(), bottom);
  for (const Owner<GCurve>& edge : edges->getCurveArray()) {
    const int tag = static_cast<int>(edge->getId());
    CurveHist hist;
    if (recognition->getCurveHistForId(tag, hist) != ErrCode::ok || hist.second != -1) continue;
    Owner<Face> face = makeReferenceFace(createSurfaceFromCurves(*edge, GLine({0, 0, bottom}, {0, 0, top}), true, true),
                                         *this, {referenceFace, LandingKey::side, tag});
    if (!face) {
      warn("Failed to createSurfaceFromCurves");
      continue;
    }
    // Out of the landing, which lies to the left of its edges. A cylinder faces away from its axis.
    const auto centre = face->evaluateAtCenterOfEnvelope();
    if (centre && vecCross2d(centre->normal, edge->unitTangent(0.5, true)) < 0) face->flipDir();
    face->setFlag(ReferenceFlag::reference, true);
    face->setVisibleType(VisibleType::Hidden);
    faces.append(std::move(face));
  }
  return true;
}

bool StairsLandingRefGStep::updatePath(StairsLanding& landing) {
  if (!landing.getLandingCell()) return warnAnd("No landing cell?", false);
  if (!landing.getIsAutomatic()) landing.createOrUpdatePathForSkechedLanding();
  if (!landing.getLandingCell()->getLandingPath()) return true;
  CurveLoop* path = landing.getCellForWrite<StairsLandingCellBase>()->getLandingPathFW().get();
  assignCurveHistKeys(path, this, {CurveHistType::reference, LandingKey::path}, CurveKey::Position, false);
  StairsGRepUtils::moveCurveLoopToElevation(path, landing.getBaseElevation());
  return true;
}

// -- Lines to drag

Err StairsLandingRefGStep::addPrevNextDragHandleLines(StairsLanding* landing, GeomStep* step) {
  if (!landing || !step) return warnAnd("bad arguments", ErrCode::badArgument);
  StairsAutomaticLandingCell* cell = getCellForDragLines(*landing);
  if (!cell) return ErrCode::ok;
  constexpr double halfLength = 0.1;
  for (const bool isNext : {false, true}) {
    XYZ position, direction;
    if (cell->computePrevNextDragCtrlPosAndDir(!isNext, &position, &direction) != ErrCode::ok) {
      warn("invalid drag control pos");
      continue;
    }
    const XYZ across = asUnitOrZero(vecCross(zAxis, direction)) * halfLength;
    auto line = makeOwner<GLine>(position - across, position + across);
    line->setVisibleType(VisibleType::Hidden);
    line->setFlag(ReferenceFlag::reference, true);
    assignCurveHist(*line, *step, {CurveHistType::reference, LandingKey::dragHandle, isNext});
    isNext ? cell->acquireNextDragHandleLine(line.relinquish()) : cell->acquirePrevDragHandleLine(line.relinquish());
  }
  return ErrCode::ok;
}

Err StairsLandingRefGStep::addUShapeMiddleDragLine(StairsLanding* landing, int outer, GeomStep* step) {
  if (!landing || !step) return warnAnd("bad arguments", ErrCode::badArgument);
  StairsAutomaticLandingCell* cell = getCellForDragLines(*landing);
  if (!cell) return ErrCode::ok;
  if (!cell->isUShape()) {
    outer ? cell->acquireUShapeOuterMiddleDragLine(nullptr) : cell->acquireUShapeInnerMiddleDragLine(nullptr);
    return ErrCode::ok;
  }
  std::array<Owner<GLine>, 2> lines;
  if (!cell->getUShapeMiddleLineCorresponingBoundaryCurves(lines[0], lines[1]) || !lines[0] || !lines[1])
    return warnAnd("Failed to get U-shape landing middle line!");
  Owner<GLine>& line = lines[outer ? 1 : 0];
  line->setVisibleType(VisibleType::ReferenceOnly);
  line->setFlag(ReferenceFlag::reference, true);
  assignCurveHist(*line, *step, {CurveHistType::reference, outer ? LandingKey::outerMiddle : LandingKey::innerMiddle});
  outer ? cell->acquireUShapeOuterMiddleDragLine(line.relinquish())
        : cell->acquireUShapeInnerMiddleDragLine(line.relinquish());
  return ErrCode::ok;
}

// -- For the host

void StairsLandingRefGStep::getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const {
  nodes.clear();
  const auto* landing = as<StairsLanding>(getElement());
  if (!landing) return;
  for (const Owner<Face>& face : landing->getSideFaceArr()) appendNode(nodes, face.get());
  appendFaceWithEdges(nodes, landing->getTopFace());
  appendCurves(nodes, landing->getBoundaryCurvesRef());
  const StairsAutomaticLandingCell* cell = landing->getAutomaticLandingCell();
  if (!cell) return;
  appendNode(nodes, cell->getPrevDragHandleLine());
  appendNode(nodes, cell->getNextDragHandleLine());
  appendNode(nodes, cell->getUShapeInnerMiddleDragLine());
  appendNode(nodes, cell->getUShapeOuterMiddleDragLine());
}
