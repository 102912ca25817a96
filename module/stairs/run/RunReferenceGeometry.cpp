// The geometry of a run to which others dimension, snap and cut. The run's geometry steps make it.
#include "Lumora/Annotations.h"
#include "Orbisk/Geometry.h"
#include "Tarvek/Checks.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/winder/WinderLegs.h"
#include "sweep/tread/StairsLoopParts.h"

using EndTypes = StairsComponentLogicJoinEndType;

static constexpr auto numFaces = static_cast<std::size_t>(StairsRun::RefFaceType::Count);
static constexpr auto numLoops = static_cast<std::size_t>(StairsRun::RefCurveType::Count);

// -- Faces

const Face* StairsRun::getRefFace(RefFaceType type) const {
  const auto i = static_cast<std::size_t>(type);
  return m_oRefFaceArr.size() == numFaces && i < numFaces ? m_oRefFaceArr[i].get() : nullptr;
}

static const Face* faceAt(const OwnerArr<Face>& faces, int i) {
  return faces.isValidIndex(i) ? faces[static_cast<std::size_t>(i)].get() : nullptr;
}
const Face* StairsRun::getLeftRefFace(int i) const { return faceAt(m_leftRefFaces, i); }
const Face* StairsRun::getRightRefFace(int i) const { return faceAt(m_rightRefFaces, i); }

void StairsRun::acquireRefFace(const FunctionId& operation, const char* argument, Face* face, RefFaceType type) {
  checks(operation).notNull(face, argument);
  Owner<Face>& kept = m_oRefFaceArr[static_cast<std::size_t>(type)];
  preTouchElement();
  kept.acquire(face);
}
void StairsRun::acquireFrontRefFace(Face* face) {
  acquireRefFace(FUNCTION_ID, "frontRefFace", face, RefFaceType::Front);
}
void StairsRun::acquireFronterRefFace(Face* face) {
  acquireRefFace(FUNCTION_ID, "fronterRefFace", face, RefFaceType::Fronter);
}
void StairsRun::acquireBackRefFace(Face* face) { acquireRefFace(FUNCTION_ID, "backRefFace", face, RefFaceType::Back); }
void StairsRun::acquireBackerRefFace(Face* face) {
  acquireRefFace(FUNCTION_ID, "backerRefFace", face, RefFaceType::Backer);
}
void StairsRun::acquireCenterRefFace(Face* face) {
  acquireRefFace(FUNCTION_ID, "CenterRefFace", face, RefFaceType::Center);
}
void StairsRun::acquireTopRefFace(Face* face) { acquireRefFace(FUNCTION_ID, "topRefFace", face, RefFaceType::Top); }
void StairsRun::acquireBottomRefFace(Face* face) {
  acquireRefFace(FUNCTION_ID, "bottomRefFace", face, RefFaceType::Bottom);
}

void StairsRun::acquireOneLeftRefFace(Face* face) {
  checks(FUNCTION_ID).notNull(face, "leftRefFace");
  preTouchElement();
  m_leftRefFaces.append(Owner<Face>(face));
}
void StairsRun::acquireOneRightRefFace(Face* face) {
  checks(FUNCTION_ID).notNull(face, "rightRefFace");
  preTouchElement();
  m_rightRefFaces.append(Owner<Face>(face));
}

void StairsRun::removeAllRefFaces() {
  preTouchElement();
  m_leftRefFaces.clear();
  m_rightRefFaces.clear();
  m_oRefFaceArr.clear();
  m_oRefFaceArr.resize(numFaces);
}

// -- Curve loops

const CurveLoop* StairsRun::getRefCurveLoop(RefCurveType type) const {
  return m_oRefCurvesArr.isValidIndex(static_cast<int>(type)) ? m_oRefCurvesArr[static_cast<std::size_t>(type)].get()
                                                              : nullptr;
}

void StairsRun::acquireOneRefCurveLoop(CurveLoop* loop, RefCurveType type) {
  if (!loop) return;
  const auto index = static_cast<std::size_t>(type);
  if (index >= numLoops) return delete loop;
  preTouchElement();
  m_oRefCurvesArr.resize(numLoops);
  m_oRefCurvesArr[index].acquire(loop);
}

void StairsRun::acquireRefCurveLoop(const FunctionId& operation, const char* argument, CurveLoop* loop,
                                    RefCurveType type) {
  checks(operation).notNull(loop, argument);
  acquireOneRefCurveLoop(loop, type);
}
void StairsRun::acquireRunPath2D(CurveLoop* loop) {
  acquireRefCurveLoop(FUNCTION_ID, "Loop", loop, RefCurveType::RunPath2D);
}
void StairsRun::acquireRunPath3D(CurveLoop* loop) {
  acquireRefCurveLoop(FUNCTION_ID, "Loop", loop, RefCurveType::RunPath3D);
}
void StairsRun::acquireLeftBoundary2D(CurveLoop* loop) {
  acquireRefCurveLoop(FUNCTION_ID, "loop", loop, RefCurveType::LeftBoundary2D);
}
void StairsRun::acquireRightBoundary2D(CurveLoop* loop) {
  acquireRefCurveLoop(FUNCTION_ID, "loop", loop, RefCurveType::RightBoundary2D);
}
void StairsRun::acquireLeftBoundary3D(CurveLoop* loop) {
  acquireRefCurveLoop(FUNCTION_ID, "loop", loop, RefCurveType::LeftBoundary3D);
}
void StairsRun::acquireRightBoundary3D(CurveLoop* loop) {
  acquireRefCurveLoop(FUNCTION_ID, "loop", loop, RefCurveType::RightBoundary3D);
}

void StairsRun::acquireOneIntermediateSupportPathCurveLoop(CurveLoop* loop) {
  checks(FUNCTION_ID).notNull(loop, "intermediateSupportPathCurveLoop");
  preTouchElement();
  m_oIntermediateSupportPathCurveLoops.append(Owner<CurveLoop>(loop));
}
void StairsRun::deleteAllIntermediateSupportPathCurveLoops() {
  preTouchElement();
  m_oIntermediateSupportPathCurveLoops.clear();
}

// -- Risers, nosings, points and solids

static Arr<const CurveLoop*> borrow(const OwnerArr<CurveLoop>& loops) {
  Arr<const CurveLoop*> borrowed;
  for (const auto& loop : loops) borrowed.append(loop.get());
  return borrowed;
}
Arr<const CurveLoop*> StairsRun::getOrderedRiserCurvesRef() const { return borrow(m_orderedRisers); }
Arr<const CurveLoop*> StairsRun::getOrderedNosingCurvesRef() const { return borrow(m_orderedNosingFront); }

OwnerArr<CurveLoop>& StairsRun::getOrderedRiserCurvesRefFW() { return preTouchElement(), m_orderedRisers; }
OwnerArr<CurveLoop>& StairsRun::getOrderedNosingCurvesRefFW() { return preTouchElement(), m_orderedNosingFront; }
Owner<GCurve>& StairsRun::getStartRiser2DFW() { return preTouchElement(), m_oStartRiser; }
Owner<GCurve>& StairsRun::getEndRiser2DFW() { return preTouchElement(), m_oEndRiser; }
Owner<GCurve>& StairsRun::getCurveForSnappingFW() { return preTouchElement(), m_oCurveForSnapping; }
OwnerArr<GPoint>& StairsRun::getPointsFW() { return preTouchElement(), m_oPoints; }
Owner<Geometry>& StairsRun::getRefFacesGeomFW() { return preTouchElement(), m_oGeom4TreadFaces; }

static std::vector<const Face*> facesOf(const Owner<Geometry>& geometry) {
  return geometry ? geometry->getFaces() : std::vector<const Face*>();
}

// The outline follows the treads, which lie between the nosings. A run whose turns lie over each other has none.
Arr<const Face*> StairsRun::getTreadTopFaces() const {
  const std::vector<const Face*> faces = facesOf(m_oGeom4TreadFaces);
  return {faces.begin(), faces.end() - (getOutlineFaceInPlan() != nullptr)};
}

const Face* StairsRun::getOutlineFaceInPlan() const {
  const std::vector<const Face*> faces = facesOf(m_oGeom4TreadFaces);
  return !faces.empty() && faces.size() >= m_orderedNosingFront.size() ? faces.back() : nullptr;
}

void StairsRun::addGeoms2CutFloor(Owner<Geometry> geometry) {
  preTouchElement();
  m_oGeoms2CutFloor.append(std::move(geometry));
}
void StairsRun::clearGeoms2CutFloor() {
  if (m_oGeoms2CutFloor.empty()) return;
  preTouchElement();
  m_oGeoms2CutFloor.clear();
}

// -- Outlines

Err StairsRun::getCompleteBdryCurves(Owner<CurveLoop>* pCompleteBoundary) const {
  checks(FUNCTION_ID).notNull(pCompleteBoundary, "pCompleteBoundary");
  *pCompleteBoundary = nullptr;
  Owner<CurveLoop> left, right, first, last;
  getLeftAndRightBndryCurves(left, right);
  getFirstAndLastRiserCuves(&first, &last);
  if (!left || !right || !first || !last) return warnAnd("Failed to get run boundary curves");
  left->flip();
  last->flip();
  auto outline = makeOwner<CurveLoop>();
  for (CurveLoop* part : {left.get(), first.get(), right.get(), last.get()})
    for (Owner<GCurve>& curve : part->relinquishCurves()) outline->append(std::move(curve));
  outline->updateOpenStatus();
  *pCompleteBoundary = std::move(outline);
  return ErrCode::ok;
}

Owner<CurveLoop> StairsRun::getFootprintBoundary() const {
  Owner<CurveLoop> outline;
  getCompleteBdryCurves(&outline);
  return outline ? copyAtStairsBottom(*outline) : nullptr;
}

Owner<CurveLoop> StairsRun::getStairsPath2D() const {
  checks(FUNCTION_ID)
      .that<InvalidOperationException>(
          hasStairsPath2D(), "The stairs run has no stairs path it probably because the run was not generated yet.");
  return copyAtStairsBottom(*getRunPath2D());
}

Owner<CurveLoop> StairsRun::getStairsPath() const {
  auto path = makeOwner<CurveLoop>();
  if (const StairsRunCellBase* cell = getStairsRunCell())
    for (const GCurve* curve : cell->getStairsPath())
      if (curve) path->appendCopy(*curve);
  // The legs of a winder may reach beyond its risers; a landing begins at these.
  if (isWinderRun() && !path->isEmpty())
    for (const int end : {0, 1})
      if (auto* leg = as<GLine>((end ? path->getCurveArray().back() : path->getCurveArray().front()).get()))
        leg->extendEnd(end, -getNosingAtEndsOfLegs(*this));
  return path;
}

Arr<const GCurve*> StairsRun::getCommonRun2DBoundaryCurveRefs(bool left) const {
  const auto fail = [](const AString& text) { return warnAnd(text, Arr<const GCurve*>()); };
  if (!isCommonRun()) return fail("The method should be called against common run only.");
  const CurveLoop* boundary = left ? getLeftBoundary2D() : getRightBoundary2D();
  if (!boundary) return fail("Run has no left/right boundary curve, it's unexpected!");
  const CurveType wanted = isSpiralRun() ? CurveType::Arc : CurveType::Line;
  Arr<const GCurve*> curves;
  for (const auto& curve : boundary->getCurveArray())
    if (!curve)
      warn("The run has empty boundary curve.");
    else if (curve->curveType() == wanted)
      curves.append(curve.get());
  bool isLShaped = false;
  const int expected = isWinderRun(&isLShaped) ? (isLShaped ? 2 : 3) : 1;
  if (!isSpiralRun() && curves.count() != expected)
    return fail(AString::format("The run has wrong reference curves: %d curves expected, %d curves found.", expected,
                                curves.count()));
  return curves;
}

Err StairsRun::computePartOfStairsLoop(const CurveLoop* loop, const GeomGenerator* generator, bool takeLeft,
                                       const crs::Map<ElementId, bool>& takeFront, bool takeRight, bool takeBack, int,
                                       Arr<bool>& wanted, Arr<ElementId>* components) const {
  const auto fail = [](const char* text) { return warnAnd(text); };
  if (!loop || !generator) return fail("Invalid input.");
  const bool* front = takeFront.lookup(getId());
  if (!front) return fail("where is the run?");
  const auto count = static_cast<std::size_t>(loop->numCurves());
  wanted.assign(count, false);
  Arr<ElementId> found(count);
  for (std::size_t i = 0; i < count; ++i) {
    const GCurve* curve = loop->getCurve(static_cast<int>(i));
    if (!curve) return fail("No loop curve.");
    const int tag = static_cast<int>(curve->getId());
    if (tag < 0) return fail("Invalid loop curve tag.");
    using Side = StairsLoopCurveType;
    const Side side = ::getStairsLoopCurveType(generator, curve->getId());
    wanted[i] = (side == Side::Left && takeLeft) || (side == Side::FrontRiser && *front) ||
                (side == Side::Right && takeRight) || (side == Side::BackRiser && takeBack);
    if (wanted[i] && (side == Side::FrontRiser || side == Side::BackRiser)) found[i] = getId();
  }
  if (components) *components = std::move(found);
  return ErrCode::ok;
}

// -- Neighbours

const StairsLanding* StairsRun::getLogicJoinedLanding(EndType end) const {
  checks(FUNCTION_ID).inEnum<EndTypes>(end, "end");
  if (end != EndTypes::ET_RunStart && end != EndTypes::ET_RunEnd) return nullptr;
  StairsLogicJoinArray joins;
  getLogicJoinedElemsAtEnd(&joins, end);
  return joins.count() == 1 ? getOther<StairsLanding>(joins[0].getPeerElementId()) : nullptr;
}
