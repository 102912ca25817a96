/*
 * Makes slabs from outlines that are kept as sketches. Creation draws the curves and joins them;
 * from then on the sketch is the source of the shape, and getProfileLoops reads it back for
 * validation, for the check at creation and for the body. buildBody extrudes those loops between
 * two planes that may slope and cuts out the ones at odd depth. Level, offset, layers and the step
 * that starts buildBody come from HostObj.
 */
#include "Drumvel/Floor.h"

#include "Orbisk/Geometry.h"
#include "Orbisk/Plane.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/TrfInfo.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/SketchHelper.h"
#include "TolvaneDBCore/HostFailures.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Level.h"
#include "Velkin/PlaneRef.h"
#include "Velkin/Sketch.h"
#include "Velkin/SketchPlane.h"

RUNTIME_CLASS_IMPL(CeilingAndFloor, 1, makeADDEntry("m_sketchId", &Self::m_sketchId),
                   makeADDEntry("m_rise", &Self::m_rise), makeADDEntry("m_slopePoint", &Self::m_slopePoint))
RUNTIME_CLASS_IMPL(Floor, 1)
RUNTIME_CLASS_IMPL(RoofBase, 1)
RUNTIME_CLASS_IMPL(Toposolid, 1)
RUNTIME_CLASS_IMPL(FaceToposolid, 1)

static FailureDefinitionId failureOfOutline(Err err) {
  // A missing sketch and one without loops end up as InvalidSketch too.
  return err == ErrCode::openLoop ? SketchFailures::OpenLoop : SketchFailures::InvalidSketch;
}

class SlabSketchHelper : public SketchHelper {
 public:
  using SketchHelper::SketchHelper;
  ElementId getSketchId(int) const override { return slab().m_sketchId; }
  bool hasLevelBasedSketch() const override { return true; }
  bool allowSketchPlane(const Sketch&, PlaneValidator*) const override { return false; }
  Err validateSketch(const Sketch&, Arr<GeomRef>*, FailureDefinitionId* failure) const override {
    OwnerArr<CurveLoop> loops;
    const Err err = slab().getProfileLoops(loops);
    if (err && failure) *failure = failureOfOutline(err);
    return err;
  }

 private:
  const CeilingAndFloor& slab() const { return static_cast<const CeilingAndFloor&>(*getElement()); }
};

namespace {
// How many of the other loops lie round it.
int depthOf(const CurveLoop& loop, const OwnerArr<CurveLoop>& all) {
  // Tests a single point, the start of the loop's first curve, and so relies on loops that do not
  // cross. An outline has depth 0, a hole in it 1 and an island in that hole 2.
  return static_cast<int>(std::ranges::count_if(all, [&](const Owner<CurveLoop>& other) {
    const Owner<Face> area = other.get() == &loop ? nullptr : createFaceByCurveLoop(*other);
    int state = WithinState::outside;
    return area && !area->pntxyzWithinFace(loop.first()->getEnd(0), almostZero, state) && state == WithinState::inside;
  }));
}
}  // namespace

CeilingAndFloor* CeilingAndFloor::add(Owner<CeilingAndFloor> loose, const OwnerArr<CurveLoop>& outline,
                                      double thickness) {
  ADocument* document = loose->getDocAccess().getDocument();
  const auto* level = loose->getOther<Level>(loose->getAssocLevelId());
  // The negated comparison refuses NaN as well. Nothing is in the document yet, so there is
  // nothing to take back.
  if (!level || !(thickness > vertexTolerance) || !std::isfinite(thickness)) return nullptr;
  loose->setCompoundStructure({thickness, invalidElementId});
  auto* slab = document->get<CeilingAndFloor>(document->addElement(std::move(loose)));
  Sketch* sketch = slab ? createSketch(document, newOnDatumPlaneRef(*level)) : nullptr;
  if (!sketch) return nullptr;
  sketch->setUserId(slab->getId());
  slab->changeField(slab->m_sketchId, sketch->getId());
  for (const Owner<CurveLoop>& loop : outline)
    for (const Owner<GCurve>& curve : loop->getCurveArray())
      if (curve) sketch->drawCurve(curve->copy());
  // The curves must be joined before they can be read back as loops. If either step fails, the new
  // slab is deleted again.
  if (OwnerArr<CurveLoop> loops; !autoJoin(document, true, sketch->getAllElements()) && !slab->getProfileLoops(loops))
    return slab;
  document->deleteElementAndChildren(slab->getId());
  return nullptr;
}

Sketch* CeilingAndFloor::getSketch() const { return getOther<Sketch>(m_sketchId); }
SketchHelper* CeilingAndFloor::getSketchHelper() { return keepHelper<SlabSketchHelper>(); }

void CeilingAndFloor::setLevel(const Level& level) {
  HostObj::setLevel(level);
  SketchPlane* plane = getSketch() ? getSketch()->getSketchPlane() : nullptr;
  // The base class has moved the slab to the new level; its sketch would otherwise stay tied to
  // the old one.
  if (plane) plane->setPlaneRef(newOnDatumPlaneRef(level));
}

void CeilingAndFloor::setSlope(const XYZ& rise, const XYZ& point) {
  // With a rise of (0.1, 0, 0) the top climbs 1 foot over 10 feet in x. Both vectors lose their z,
  // as the height comes from the reference elevation.
  setField(m_rise, atHeight(rise, 0), AtomKind::redoGeometry);
  setField(m_slopePoint, atHeight(point, 0), AtomKind::redoGeometry);
}

Err CeilingAndFloor::getProfileLoops(OwnerArr<CurveLoop>& loops) const {
  const Sketch* sketch = getSketch();
  if (!sketch) return ErrCode::failed;
  if (const Err err = sketch->getCurveLoops(loops)) return err;
  if (const Err err = checkAndFlipCurveLoops(loops)) return err;
  // All loops come to one height first, because depthOf tests a point of one against the faces of
  // the others.
  for (Owner<CurveLoop>& loop : loops) loop->move({0, 0, getReferenceElevation() - loop->first()->getEnd(0).z});
  for (Owner<CurveLoop>& loop : loops)
    if (depthOf(*loop, loops) % 2) loop->flip();
  // Success therefore means at least one loop.
  return loops.empty() ? ErrCode::noLoops : ErrCode::ok;
}

void CeilingAndFloor::addBodyParents(Arr<Atom>& parents) const { parents.append(Atom(AtomKind::sketch, m_sketchId)); }

Err CeilingAndFloor::buildBody(Geometry& body) const {
  OwnerArr<CurveLoop> loops;
  if (const Err err = getProfileLoops(loops)) {
    // Without an outline it would keep a body that no document could bring back.
    if (const Sketch* sketch = getSketch(); !sketch || !sketch->isBeingEdited())
      getDocument()->postFailure(makeOwner<FailureMessage>(failureOfOutline(err), getId()));
    return err;
  }
  std::vector<std::pair<int, CurveLoop*>> byDepth;
  for (Owner<CurveLoop>& loop : loops) byDepth.emplace_back(depthOf(*loop, loops), loop.get());
  // Outer loops come before their holes and holes before the islands in them; an island added
  // before its hole would be cut away with it. Loops of equal depth keep the order of the sketch.
  std::ranges::stable_sort(byDepth, {}, &std::pair<int, CurveLoop*>::first);

  // Openings reach beyond both faces.
  const auto capAt = [&](double height, int kind) {
    // The normal (-0.1, 0, 1) for a rise of 0.1 in x gives a plane that climbs 0.1 foot per foot.
    // Both caps have the same slope, so the thickness is measured vertically and not square to the
    // slab.
    Face face(makeOwner<Plane>(atHeight(m_slopePoint, getReferenceElevation() + height), zAxis - m_rise));
    face.setTag(body.getGeomGenerator()->updateForFace(&face, {kind}));
    face.setMaterialId(getStructure().getStructuralMaterialId());
    return face;
  };
  for (const auto& [depth, loop] : byDepth) {
    const bool isOpening = depth % 2;
    // Undoes the flip made by getProfileLoops, so that an opening is extruded as a solid like any
    // outer loop.
    if (isOpening) loop->flip();
    Geometry opening;
    // Faces of the opening become faces of the body, so their ids have to come from the same
    // generator.
    opening.setGeomGenerator(body.getGeomGenerator());
    // A slab 0.5 feet thick spans -0.5 to 0 and its opening -1.5 to 1, so the caps of the two do
    // not coincide in the subtraction.
    const double beyond = isOpening ? 1 : 0;
    Err err = (isOpening ? opening : body)
                  .extrudeCurveLoopsBetweenFaces(*loop, zAxis, capAt(-getThickness() - beyond, FaceHistType::startCap),
                                                 capAt(beyond, FaceHistType::endCap), -1, -1);
    if (!err && isOpening) err = booleanSolidsAbsorbSecondOperand(body, opening, BooleanKind::Difference);
    if (err) return err;
  }
  return ErrCode::ok;
}

Err CeilingAndFloor::getTopOrBottomFaces(bool top, Arr<GeomRef>* faces) const {
  const Geometry* body = getGeometry();
  if (!body || body->geomIsEmpty()) return ErrCode::noGeometry;
  const GeomStep* step = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
  // The cap kind is the key under which buildBody registered the face: the end cap is the top.
  if (faces) faces->append(GeomRef(getId(), step->getFaceId({top ? FaceHistType::endCap : FaceHistType::startCap})));
  return ErrCode::ok;
}

Err CeilingAndFloor::transformInPlan(const Trf& trf, const MovePickPredicate& moved) {
  // The rise is a direction and only turns, while the point also shifts. After a quarter turn a
  // rise along x runs along y, in step with the sketch.
  m_rise = trf.transformVector(m_rise);
  m_slopePoint = trf.transformPoint(m_slopePoint);
  return genericTrfSketchBasedElem(*this, moved, TrfInfo(trf), nullptr);
}
