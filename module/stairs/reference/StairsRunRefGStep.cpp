#include "stairs/reference/StairsRunRefGStep.h"

#include "Orbisk/Geometry.h"
#include "Orbisk/Plane.h"
#include "Tarvek/ADDTable.h"
#include "curves/CurveLoopUtils.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "stairs/component/TreadLoops.h"
#include "stairs/reference/ReferenceGeometry.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRun.h"
#include "sweep/tread/StairsLoopParts.h"

RUNTIME_CLASS_IMPL(StairsRunRefGStep, 0, makeADDEntry("m_oLineForSnapping", &Self::m_oLineForSnapping))

namespace {

// Kinds of reference faces.
namespace RunKey {
constexpr int front = 0, fronter = 1, back = 2, backer = 3, center = 6, bottom = 7, top = 8;
constexpr int treadTop = 10, outline = 11, side = 12;
}  // namespace RunKey

// Upright, through the middle of the curve; the normal points to the right of its direction.
Plane planeAlong(const GCurve& curve, bool turned = false) {
  const XYZ normal = asUnitOrZero(vecCross(curve.unitTangent(0.5, true), zAxis));
  return {curve.evaluate(0.5, true), turned ? -normal : normal};
}

Owner<Surface> makeSideSurface(const GCurve& curve, bool left) {
  if (curve.curveType() == CurveType::Line) return makeOwner<Plane>(planeAlong(curve, left));
  if (const auto* arc = as<GArc>(&curve)) return makeOwner<CylSurf>(arc->getCenter(), arc->getRadius(), arc->getXVec());
  warn("The projected curve should be a GLine or GArc!");
  return nullptr;
}

// The curves of a tread's loop are named 10 * index + side. Sides change places when a run is mirrored; their ids go
// with them.
void exchangeSides(CurveLoop& loop) {
  constexpr CurveId left = static_cast<CurveId>(StairsLoopCurveType::Left),
                    right = static_cast<CurveId>(StairsLoopCurveType::Right);
  for (Owner<GCurve>& curve : loop.getCurveArray()) {
    const CurveId side = curve->getId() % 10;
    if (side == left || side == right) curve->setId(curve->getId() - side + (left + right - side));
  }
}

}  // namespace

void StairsRunRefGStep::getParents(Arr<Atom>& parents) const {
  const auto* run = as<StairsRun>(getElement());
  if (!run) return warn("missing run elem");
  const ElementId id = run->getId();
  appendLayoutAtoms(parents, id);
  parents.append(Atom(AtomKind::parameter, id, RunParameter::runHeight));
  parents.append(Atom(StairsComponentAtom::runLayout, id));
  parents.append(Atom(StairsAtom::editingFinished, run->getStairsId()));
  parents.append(Atom(AtomKind::parameter, id, RunParameter::bottomElevation));
  parents.append(Atom(AtomKind::parameter, id, RunParameter::topElevation));
  for (const std::int64_t ofType : {TreadParameter::treadThickness, TreadParameter::treadMaterial,
                                    RunTypeParameter::riserMaterial, RunTypeParameter::runMaterial})
    parents.append(Atom(AtomKind::parameter, run->getTypeId(), ofType));
}

Err StairsRunRefGStep::regen(Element* element) {
  auto* run = as<StairsRun>(element);
  if (!run) return warnAnd("Host of this gstep should be kbz_stairsRun", ErrCode::ok);
  if (!run->dataAreReady() || run->isSketchBeingEdited()) return ErrCode::ok;
  run->preTouchElement();
  generateTreadTopFaces(*run);
  generateRefFaces(*run);
  return ErrCode::ok;
}

// -- Treads and outline

void StairsRunRefGStep::generateTreadTopFaces(StairsRun& run) {
  auto geometry = makeOwner<Geometry>(TessEpsCntrl(0, 1));
  // The edges of a tread are named by its position and their side, those of the outline by the curves of the layout.
  const auto addFace = [&](CurveLoop& loop, const Arr<int>& edgeKeys, double elevation, const FaceHist& hist) {
    assignCurveHistKeys(&loop, this, edgeKeys, CurveKey::OwnId, false);
    StairsGRepUtils::moveCurveLoopToElevation(&loop, elevation);
    addWalkingSurface(*geometry, loop, *this, hist);
  };

  const StairsRunLayoutInfo& layout = run.getCompatibleCrvInfo();
  StairsRunLayoutInfo::RiserIterator front = layout.begin(), back = front;
  for (++back; !back.isDone(); ++front, ++back) {
    const int tread = front.position();
    CurveLoop loop;
    if (StairsRailingGRepConstructionUtils::makeComponentTreadLoop(&loop, layout, front, back) != ErrCode::ok) continue;
    if (run.getIsMirrored()) exchangeSides(loop);
    addFace(loop, {CurveHistType::reference, tread}, run.getHeightAtRiserNew(tread),
            {referenceFace, RunKey::treadTop, tread});
  }
  Owner<CurveLoop> outline;
  run.getCompleteBdryCurves(&outline);
  if (outline)
    addFace(*outline, {CurveHistType::reference}, run.getBottomElevation(), {referenceFace, RunKey::outline});
  run.getRefFacesGeomFW() = std::move(geometry);
}

// -- Sheets

void StairsRunRefGStep::generateRefFaces(StairsRun& run) {
  run.removeAllRefFaces();
  if (!addEndFaces(run)) return;
  Owner<CurveLoop> left, right;
  run.getLeftAndRightBndryCurves(left, right);
  if (!left || !addSideFaces(run, *left, true)) return;
  if (!right || !addSideFaces(run, *right, false)) return;
  addCenterFaces(run);
}

// Two at each end, of which one also bounds the component. None at risers of several curves.
bool StairsRunRefGStep::addEndFaces(StairsRun& run) {
  Owner<CurveLoop> first, last;
  run.getFirstAndLastRiserCuves(&first, &last);
  if (!first || !last) return warnAnd("Null riser curve.", false);
  if (first->numCurves() != 1 || last->numCurves() != 1) return true;
  if (!first->first() || !last->first()) return warnAnd("Null riser curve.", false);

  const auto makeFace = [&](const CurveLoop& riser, int key) {
    return makeReferenceFace(makeOwner<Plane>(planeAlong(*riser.first())), *this, {referenceFace, key});
  };
  Owner<Face> front = makeFace(*first, RunKey::front), back = makeFace(*last, RunKey::back);
  front->setFlag(ReferenceFlag::componentSide, true);
  back->setFlag(ReferenceFlag::componentSide, true);
  run.acquireFrontRefFace(front.relinquish());
  run.acquireFronterRefFace(makeFace(*first, RunKey::fronter).relinquish());
  run.acquireBackRefFace(back.relinquish());
  run.acquireBackerRefFace(makeFace(*last, RunKey::backer).relinquish());
  return true;
}

bool StairsRunRefGStep::addSideFaces(StairsRun& run, const CurveLoop& boundary, bool left) {
  for (const Owner<GCurve>& curve : boundary.getCurveArray()) {
    if (!curve) return false;
    Owner<Surface> surface = makeSideSurface(*curve, left);
    if (!surface) continue;
    if (curve->getId() == noCurveId) {
      warn("invalid boundary curve tag.");
      continue;
    }
    Owner<Face> face =
        makeReferenceFace(std::move(surface), *this, {referenceFace, RunKey::side, static_cast<int>(curve->getId())});
    face->setFlag(ReferenceFlag::componentSide, true);
    left ? run.acquireOneLeftRefFace(face.relinquish()) : run.acquireOneRightRefFace(face.relinquish());
  }
  return true;
}

// Over the base line, or the first curve of the base path, and level at the bottom and the top of the run.
void StairsRunRefGStep::addCenterFaces(StairsRun& run) {
  const StairsCommonRunCell* cell = run.getCommonRunCell();
  if (!cell || cell->getBasePath().empty()) return;
  const GCurve* base = cell->getBasePath()[0].get();
  if (!base) return warn("where is the base line for this run?");

  XYZ middle = base->evaluate(0.5, true);
  Owner<GCurve> path;
  if (const auto* helix = as<GCylindricalHelix>(base)) {
    Owner<GArc> arc = projectCylindricalHelixOntoBasePlane(*helix);
    middle = arc->getCenter();
    path = std::move(arc);
  } else if (base->curveType() == CurveType::Line) {
    path = base->copy();
  } else {
    warn("Unsupported case encountered.");
  }
  const double bottom = run.getBottomElevation(), top = run.getTopElevation();
  const XYZ start = base->getEnd(0);
  if (path)
    if (Owner<Face> center = makeReferenceFace(
            createSurfaceFromCurves(*path, GLine(atHeight(start, bottom), atHeight(start, top)), true, true), *this,
            {referenceFace, RunKey::center})) {
      center->setVisibleType(VisibleType::ReferenceOnly);
      center->setFlag(ReferenceFlag::handle | ReferenceFlag::reference, true);
      run.acquireCenterRefFace(center.relinquish());
    }
  const auto makeLevelFace = [&](double elevation, const XYZ& normal, int key) {
    return makeReferenceFace(makeOwner<Plane>(atHeight(middle, elevation), normal), *this, {referenceFace, key});
  };
  run.acquireBottomRefFace(makeLevelFace(bottom, -zAxis, RunKey::bottom).relinquish());
  run.acquireTopRefFace(makeLevelFace(top, zAxis, RunKey::top).relinquish());
}

// -- For the host

void StairsRunRefGStep::getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const {
  nodes.clear();
  const auto* run = as<StairsRun>(getElement());
  if (!run) return;
  for (const Face* face : run->getTreadTopFaces()) appendFaceWithEdges(nodes, face);
  appendFaceWithEdges(nodes, run->getOutlineFaceInPlan());
  using Type = StairsRun::RefFaceType;
  for (const Type type : {Type::Front, Type::Back, Type::Fronter, Type::Backer, Type::Center, Type::Top, Type::Bottom})
    appendNode(nodes, run->getRefFace(type));
  for (const Owner<Face>& face : run->getAllLeftRefFaces()) appendNode(nodes, face.get());
  for (const Owner<Face>& face : run->getAllRightRefFaces()) appendNode(nodes, face.get());
}
