#include "stairs/landing/StairsAutomaticLandingCell.h"

#include "Orbisk/Relations.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/landing/DrivingRuns.h"
#include "stairs/landing/LandingCurves.h"
#include "stairs/landing/LandingCurvesCreationParams.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingRegenSteps.h"
#include "stairs/run/StairsRun.h"

RUNTIME_CLASS_IMPL(StairsAutomaticLandingCell, 8, makeADDEntry("m_autoLandingBdry", &Self::m_autoLandingBdry),
                   makeADDEntry("m_prevDragHandleLine", &Self::m_prevDragHandleLine),
                   makeADDEntry("m_nextDragHandleLine", &Self::m_nextDragHandleLine),
                   makeADDEntry("m_oUShapeInnerMiddleLine", &Self::m_oUShapeInnerMiddleLine),
                   makeADDEntry("m_oUShapeOuterMiddleLine", &Self::m_oUShapeOuterMiddleLine),
                   makeADDEntry("m_oUShapeInnerMiddleDragLine", &Self::m_oUShapeInnerMiddleDragLine),
                   makeADDEntry("m_oUShapeOuterMiddleDragLine", &Self::m_oUShapeOuterMiddleDragLine),
                   makeADDEntry("m_leftOffsets", &Self::m_leftOffsets),
                   makeADDEntry("m_rightOffsets", &Self::m_rightOffsets),
                   makeADDEntry("m_beingCovertedToSketchedLanding", &Self::m_beingCovertedToSketchedLanding))

// -- Outline and offsets

void StairsAutomaticLandingCell::announceLayout() {
  preTouchElement();
  markAtomTouched(StairsComponentAtom::automaticLanding);
}

Owner<CurveLoop> StairsAutomaticLandingCell::getLandingBoundaries() const {
  return m_autoLandingBdry ? m_autoLandingBdry->copy() : nullptr;
}

void StairsAutomaticLandingCell::setLandingBoundaries(Owner<CurveLoop> boundary) {
  if (!boundary) return warn("bad argument");
  announceLayout();
  m_autoLandingBdry = std::move(boundary);
}

Arr<double>& StairsAutomaticLandingCell::getLeftOffsetsFW() {
  announceLayout();
  return m_leftOffsets;
}

Arr<double>& StairsAutomaticLandingCell::getRightOffsetsFW() {
  announceLayout();
  return m_rightOffsets;
}

void StairsAutomaticLandingCell::resetShape() {
  announceLayout();
  for (Arr<double>* offsets : {&m_leftOffsets, &m_rightOffsets}) std::ranges::fill(*offsets, 0.);
  m_oUShapeInnerMiddleLine = nullptr;
  m_oUShapeOuterMiddleLine = nullptr;
  m_fittedInnerMiddleLine = nullptr;
}

// -- U-shape

const GLine* StairsAutomaticLandingCell::getUShapeInnerMiddleLine() const {
  const StairsLanding* landing = getStairsLanding();
  if (!m_fittedInnerMiddleLine && m_oUShapeInnerMiddleLine && m_oUShapeOuterMiddleLine && landing)
    landing->calculateLandingBoundary(m_oUShapeInnerMiddleLine.get(), m_oUShapeOuterMiddleLine.get(), getOffsets(),
                                      nullptr, nullptr, nullptr, nullptr, &m_fittedInnerMiddleLine, nullptr);
  return m_fittedInnerMiddleLine ? m_fittedInnerMiddleLine.get() : m_oUShapeInnerMiddleLine.get();
}

void StairsAutomaticLandingCell::setMiddleLine(Owner<GLine>& held, const GLine* line) {
  if (areMiddleLinesEqual(line, held.get())) return;
  announceLayout();
  m_fittedInnerMiddleLine = nullptr;
  held = line ? makeOwner<GLine>(*line) : nullptr;
}

void StairsAutomaticLandingCell::acquireUShapeInnerMiddleLineViaCopy(const GLine* line) {
  setMiddleLine(m_oUShapeInnerMiddleLine, line);
}
void StairsAutomaticLandingCell::acquireUShapeOuterMiddleLineViaCopy(const GLine* line) {
  setMiddleLine(m_oUShapeOuterMiddleLine, line);
}

void StairsAutomaticLandingCell::transformUShapeMiddleLines(const Trf& trf) {
  for (Owner<GLine>* line : {&m_oUShapeInnerMiddleLine, &m_oUShapeOuterMiddleLine})
    if (*line) setMiddleLine(*line, copyTransformedLine(line->get(), trf).get());
}

std::optional<LandingCurveOrder> StairsAutomaticLandingCell::getCurveOrder() const {
  const StairsLanding* landing = getStairsLanding();
  if (!landing || !m_autoLandingBdry) return {};
  // One of them alone, as in a damaged landing, does not count.
  const bool hasMiddleLines = m_oUShapeInnerMiddleLine && m_oUShapeOuterMiddleLine;
  const auto params =
      LandingCurvesCreationParams::create(*landing, hasMiddleLines ? getUShapeInnerMiddleLine() : nullptr,
                                          hasMiddleLines ? getUShapeOuterMiddleLine() : nullptr, getOffsets());
  Owner<GLine> ignored;
  const Owner<LandingCurves> curves = params ? LandingCurves::create(*params, &ignored) : nullptr;
  if (!curves) return {};
  const auto order = params->getCurveOrder(curves->getLeftBoundaryCurveNumber(), curves->getRightBoundaryCurveNumber());
  return order && order->numCurves() == m_autoLandingBdry->numCurves() ? order : std::nullopt;
}

bool StairsAutomaticLandingCell::isLeftSideInner(const LandingCurveOrder& order) const {
  const OwnerArr<GCurve>& curves = m_autoLandingBdry->getCurveArray();
  if (m_oUShapeInnerMiddleLine && m_oUShapeOuterMiddleLine)
    return areMiddleLinesEqual(as<GLine>(m_autoLandingBdry->getCurve(order.indexOf({0, 1}))),
                               getUShapeInnerMiddleLine());
  // The inner side is the shorter one.
  return sumCurveLengths(curves, order.indexOf({1, 0}), order.indexOf({1, 2})) + almostZero >
         sumCurveLengths(curves, order.indexOf({0, 2}), order.indexOf({0, 0}));
}

// A side of three curves lies on a middle line with the middle one.
bool StairsAutomaticLandingCell::getUShapeMiddleLineCorresponingBoundaryIndex(int& inner, int& outer) const {
  const auto order = isUShape() ? getCurveOrder() : std::nullopt;
  if (!order) return false;
  const auto [numLeft, numRight] = order->numOnSide;
  const bool haveBothThree = numLeft == 3 && numRight == 3;
  const int outerSide = (haveBothThree ? isLeftSideInner(*order) : numRight == 3) ? 1 : 0, innerSide = 1 - outerSide;
  const auto lineAt = [&](int index) { return as<GLine>(m_autoLandingBdry->getCurve(index)); };
  outer = order->indexOf({outerSide, 1});
  inner = haveBothThree ? order->indexOf({innerSide, 1}) : -1;
  const GLine* outerLine = lineAt(outer);
  if (!outerLine || (haveBothThree && !lineAt(inner)))
    return warnAnd("auto landing's boundary is not line?, don't continue;", false);

  // A shorter side does so with the curve that runs against the outer one or, when the runs touch, with a riser.
  const int first = order->startOfSide(innerSide), end = order->startOfSide(outerSide);
  for (int i = first; inner < 0 && i != end; i = (i + 1) % order->numCurves())
    if (const GLine* line = lineAt(i); line && vecDot(line->getDirVec(), outerLine->getDirVec()) < almostZero - 1)
      inner = i;
  return true;
}

bool StairsAutomaticLandingCell::getUShapeMiddleLineCorresponingBoundaryCurves(Owner<GLine>& inner,
                                                                               Owner<GLine>& outer) const {
  int innerIndex = -1, outerIndex = -1;
  if (!getUShapeMiddleLineCorresponingBoundaryIndex(innerIndex, outerIndex)) return false;
  const auto copyOf = [&](int index) {
    return makeOwner<GLine>(static_cast<const GLine&>(*m_autoLandingBdry->getCurve(index)));
  };
  outer = copyOf(outerIndex);
  // Between runs that were drawn a hair apart the edge is a hair askew to its line, by another angle at each depth.
  if (const GLine* middle = getUShapeOuterMiddleLine())
    for (const int end : {0, 1}) {
      const XYZ corner = outer->getEnd(end);
      outer->setEnd(end, atHeight(middle->closestPoint(corner, true).point, corner.z));
    }
  if (innerIndex >= 0) return inner = copyOf(innerIndex), true;
  const GLine* middle = getUShapeInnerMiddleLine();
  if (!middle) return false;
  inner = makeOwner<GLine>(middle->closestPoint(outer->getEnd(1), true).point,
                           middle->closestPoint(outer->getEnd(0), true).point);
  return true;
}

double StairsAutomaticLandingCell::getLandingDepth() const {
  if (!isUShape()) return warnAnd("ushape landing expected here", 0.);
  if (!m_oUShapeInnerMiddleDragLine || !m_oUShapeOuterMiddleDragLine)
    return warnAnd("middle reference lines are not ready", 0.);
  return pntLineDist(m_oUShapeInnerMiddleDragLine->getEnd(0), *m_oUShapeOuterMiddleDragLine);
}

// -- Drag lines

void StairsAutomaticLandingCell::acquireLine(Owner<GLine>& held, GLine* line) {
  preTouchElement();
  held.acquire(line);
}

void StairsAutomaticLandingCell::acquirePrevDragHandleLine(GLine* line) {
  if (line) acquireLine(m_prevDragHandleLine, line);
}
void StairsAutomaticLandingCell::acquireNextDragHandleLine(GLine* line) {
  if (line) acquireLine(m_nextDragHandleLine, line);
}
void StairsAutomaticLandingCell::acquireUShapeInnerMiddleDragLine(GLine* line) {
  acquireLine(m_oUShapeInnerMiddleDragLine, line);
}
void StairsAutomaticLandingCell::acquireUShapeOuterMiddleDragLine(GLine* line) {
  acquireLine(m_oUShapeOuterMiddleDragLine, line);
}

static bool hasId(const Owner<GLine>& line, int curveId) {
  return line && curveId >= 0 && line->getId() == static_cast<CurveId>(curveId);
}
bool StairsAutomaticLandingCell::isPrevOrNextDragHandleLine(int curveId, bool* isPrevious) const {
  const bool atPrevious = hasId(m_prevDragHandleLine, curveId);
  if (isPrevious) *isPrevious = atPrevious;
  return atPrevious || hasId(m_nextDragHandleLine, curveId);
}
bool StairsAutomaticLandingCell::isInnerMiddleDragLine(int curveId) const {
  return hasId(m_oUShapeInnerMiddleDragLine, curveId);
}
bool StairsAutomaticLandingCell::isOuterMiddleDragLine(int curveId) const {
  return hasId(m_oUShapeOuterMiddleDragLine, curveId);
}

bool StairsAutomaticLandingCell::isMiddleFaceRef(int faceId) const {
  const int index = StairsRunAndLandingUtils::findCurveIndexInCurveLoopFromFaceTag(getStairsLanding(), faceId);
  int inner = -1, outer = -1;
  return index >= 0 && isUShape() && getUShapeMiddleLineCorresponingBoundaryIndex(inner, outer) &&
         (index == inner || index == outer);
}

Err StairsAutomaticLandingCell::computePrevNextDragCtrlPosAndDir(bool previous, XYZ* position, XYZ* direction) const {
  const auto fail = [](const char* text) { return warnAnd(text); };
  if (!position || !direction) return warnAnd("bad arguments", ErrCode::badArgument);
  const StairsLanding* landing = getStairsLanding();
  if (!landing) return warnAnd("invalid landing", ErrCode::failed, 5);
  auto end = StairsComponentLogicJoinEndType::ET_Invalid;
  const auto* run = StairsRunAndLandingUtils::getPrevOrNextRunFromAutomaticLanding(landing, previous, &end);
  const CurveLoop* path = run ? run->getRunPath3D() : nullptr;
  if (!path || path->isEmpty()) return fail("invalid run");

  const bool atEnd = end == StairsComponentLogicJoinEndType::ET_RunEnd;
  const GCurve* curve = atEnd ? path->last() : path->first();
  if (!curve) return fail("invalid joined run path");
  const XYZ walking = asUnitOrZero(curve->unitTangent(atEnd, true));
  if (walking == XYZ()) return fail("invalid arrow direction");
  *position = curve->getEnd(atEnd);
  *direction = atEnd ? -walking : walking;
  return ErrCode::ok;
}

// -- Conversion, steps and deletion

void StairsAutomaticLandingCell::setBeingCovertedToSketchedLanding(bool converting) {
  if (changeField(m_beingCovertedToSketchedLanding, converting)) markAtomTouched(LandingAtom::beingConverted);
}

void StairsAutomaticLandingCell::getDetermRegenSteps(const Element& element, OwnerArr<RegenStep>& steps) const {
  steps.append(makeOwner<AutomaticLandingLayoutStep>(element.getId()));
}

void StairsAutomaticLandingCell::addDeletionParents(const DeletionParentsArgs&, ElementIdSet*, DependencySets* sets,
                                                    ElementIdSet*) const {
  const StairsLanding* landing = getStairsLanding();
  if (!landing) return warn("pLanding should not be NULL!");
  if (!sets) return;
  Arr<ElementId> reached;
  landing->getAllLogicJoinedComponents(&reached);
  DependencySet joined;
  for (ElementId id : reached)
    if (id != landing->getId()) joined.ids.insert(id);
  joined.count = joined.ids.count();
  if (joined.count > 0) sets->append(std::move(joined));
}
