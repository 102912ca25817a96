#include "stairs/drawing/geometry/RunGeomInfo.h"

#include "Orbisk/Face.h"
#include "curves/CurveLoopCutting.h"
#include "curves/CurveLoopUtils.h"
#include "curves/RunBoundaryElevation.h"
#include "frame/Warn.h"
#include "stairs/drawing/geometry/SupportGeomInfo.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

using namespace StairsGRepUtils;
using JoinEnds = StairsComponentLogicJoinEndType;

static Owner<CurveLoop> copyIfThere(const CurveLoop* loop) { return loop ? loop->copy() : nullptr; }

RunGeomInfo::RunGeomInfo(const StairsRun& run)
    : RunAndLandingGeomInfo(run), m_run(run), m_path(copyIfThere(run.getRunPath2D()), copyIfThere(run.getRunPath3D())) {
  copyNosings();
  m_sides[0].boundary = copyBetweenNosings(run.getLeftBoundary2D(), run.getLeftBoundary3D());
  m_sides[1].boundary = copyBetweenNosings(run.getRightBoundary2D(), run.getRightBoundary3D());
  m_sides[0].quarter = copyBetweenNosings(run.getLeftQuarter2D(), run.getLeftQuarter3D());
  m_sides[1].quarter = copyBetweenNosings(run.getRightQuarter2D(), run.getRightQuarter3D());
  for (const int side : {0, 1}) viewSupports(side);
}

RunGeomInfo::~RunGeomInfo() = default;

// Where the run ends with a tread, the last line is the back of that tread.
void RunGeomInfo::copyNosings() {
  for (const CurveLoop* nosing : m_run.getOrderedNosingCurvesRef()) m_nosings.append(copyIfThere(nosing));
  if (endsWithRiser() || m_nosings.size() < 2) return;
  if (const CurveLoop* before = m_nosings[m_nosings.size() - 2].get(); before && m_nosings.back())
    moveCurveLoopToElevation(m_nosings.back().get(), getCurveLoopHeight(*before));
}

CurveLoopPair RunGeomInfo::copyBetweenNosings(const CurveLoop* plan, const CurveLoop* spatial) const {
  CurveLoopPair pair(copyIfThere(plan), copyIfThere(spatial));
  if (pair.first) pair.first->flipCurvesToMakeContinuous();
  if (pair.second) pair.second->flipCurvesToMakeContinuous();
  if (!pair.isValid() || m_nosings.size() < 2) return pair;
  const auto keep = [&](const CurveLoop* nosing, Owner<CurveLoopPair> CutLinePair::*which) {
    std::optional<CutLinePair> parts = nosing ? cutCurveLoopByCutLine(*nosing, pair) : std::nullopt;
    CurveLoopPair* part = parts ? ((*parts).*which).get() : nullptr;
    if (part && part->hasLength()) pair = std::move(*part);
  };
  keep(m_nosings.front().get(), &CutLinePair::after);
  keep(m_nosings.back().get(), &CutLinePair::before);
  return pair;
}

void RunGeomInfo::viewSupports(int index) {
  Side& side = m_sides[static_cast<std::size_t>(index)];
  const OwnerArr<CurveLoop>& paths = m_run.getAllSupportPathCurveLoops();
  if (paths.isValidIndex(index)) side.supports = viewClosedSupports(paths[static_cast<std::size_t>(index)].get());
  std::erase_if(side.supports, [](const auto& support) { return !support->hasType() || support->isShort(); });
  if (side.supports.empty() || !side.boundary.isValid() || side.boundary.first->isEmpty()) return;

  Owner<CurveLoop> plan = widenBySupports(*side.boundary.first, borrowViews(side.supports), index ? 1 : -1);
  const auto [bottom, top] = getCurveLoopEndXYZs(*side.boundary.second);
  Owner<CurveLoop> spatial = StairsRunAndLandingUtils::elevateRunBoundaryCurves(plan.get(), bottom.z, top.z);
  if (spatial->isEmpty()) spatial = copyCurveLoopAtElevation(*plan, bottom.z);  // a side without a rise
  side.outer = makeOwner<CurveLoopPair>(std::move(plan), std::move(spatial));
}

// -- Lines

const CurveLoopPair& RunGeomInfo::getOuterBoundary(int index) const {
  const Side& side = m_sides[index != 0];
  return side.outer ? *side.outer : side.boundary;
}

bool RunGeomInfo::hasValidBoundaries() const {
  const auto isSound = [](const CurveLoopPair& pair) { return pair.isValid() && !pair.first->isEmpty(); };
  return isSound(getLeftOuterBoundary()) && isSound(getRightOuterBoundary());
}

const CurveLoop* RunGeomInfo::getLeftSupportExterior2D() const { return m_run.getLeftSupportExterior2D(); }
const CurveLoop* RunGeomInfo::getRightSupportExterior2D() const { return m_run.getRightSupportExterior2D(); }
Arr<const CurveLoop*> RunGeomInfo::getOrderedRiserCurves() const { return m_run.getOrderedRiserCurvesRef(); }

static ElementId getSurfaceMaterialId(const StairsRunAndLanding& component) {
  return component.hasTread() ? component.getTreadMaterialId() : component.getFillerMaterialId();
}

bool RunGeomInfo::isNosingVisible(bool atEnd) const {
  const CurveLoop* nosing = m_nosings.empty() ? nullptr : (atEnd ? m_nosings.back() : m_nosings.front()).get();
  if (!nosing) return false;
  const StairsLanding* landing = m_run.getLogicJoinedLanding(atEnd ? JoinEnds::ET_RunEnd : JoinEnds::ET_RunStart);
  if (!landing || !doublesAlmostEqual(getCurveLoopHeight(*nosing), landing->getBaseElevation())) return true;
  if (atEnd ? endsWithRiser() : beginsWithRiser()) return true;
  const StairsType* type = landing->getStairsType();
  return hasTread() != landing->hasTread() ||
         !doublesAlmostEqual(m_run.getTreadThickness(), landing->getTreadThickness()) ||
         (type && type->getConstructionMethod() != StairsConstructionMethod::CastInPlace) ||
         getSurfaceMaterialId(m_run) != getSurfaceMaterialId(*landing);
}

// -- Areas

Arr<const Face*> RunGeomInfo::getTreadTopFaces() const { return m_run.getTreadTopFaces(); }

Owner<CurveLoop> RunGeomInfo::getOutlineLoops() const {
  const auto atBottom = [&](const CurveLoop* loop) {
    return loop && !loop->isEmpty() ? copyCurveLoopAtElevation(*loop, getBottomElevation()) : nullptr;
  };
  const bool hasEnds = !m_nosings.empty();
  return makeOutlineBetweenSides(atBottom(getLeftOuterBoundary().first.get()).get(),
                                 atBottom(getRightOuterBoundary().first.get()).get(),
                                 atBottom(hasEnds ? m_nosings.front().get() : nullptr).get(),
                                 atBottom(hasEnds ? m_nosings.back().get() : nullptr).get());
}

const Face* RunGeomInfo::getOutlineFace() const {
  if (m_outlineFace) return m_outlineFace.get();
  Owner<CurveLoop> outline = getOutlineLoops();
  numberCurves(*outline);
  m_outlineFace = createFaceByCurveLoop(*outline);
  if (const Arr<const Face*> treads = getTreadTopFaces(); m_outlineFace && !treads.empty() && treads[0])
    m_outlineFace->setRenderStyleId(treads[0]->getRenderStyleId());
  return m_outlineFace.get();
}

double RunGeomInfo::getActualRunWidth() const { return m_run.getActualRunWidth(); }
double RunGeomInfo::getBottomElevation() const { return m_run.getBottomElevation(); }
double RunGeomInfo::getTopElevation() const { return m_run.getBottomElevation() + m_run.getActualHeight(); }
bool RunGeomInfo::beginsWithRiser() const { return m_run.getBeginWithRiser(); }
bool RunGeomInfo::endsWithRiser() const { return m_run.getEndWithRiser(); }

// -- Neighbours

Arr<ElementId> RunGeomInfo::getLogicJoinedElemAtEnd(EndType end) const {
  StairsLogicJoinArray joins;
  m_run.getLogicJoinedElemsAtEnd(&joins, end);
  Arr<ElementId> peers;
  for (const StairsLogicJoin& join : joins) peers.append(join.getPeerElementId());
  return peers;
}

bool RunGeomInfo::isFirstRun() const { return hasNoRunBeyond(JoinEnds::ET_RunStart, JoinEnds::ET_RunEnd); }
bool RunGeomInfo::isLastRun() const { return hasNoRunBeyond(JoinEnds::ET_RunEnd, JoinEnds::ET_RunStart); }

bool RunGeomInfo::hasNoRunBeyond(EndType end, EndType endOfOtherRun) const {
  StairsLogicJoinArray joins;
  m_run.getLogicJoinedElemsAtEnd(&joins, end);
  for (const StairsLogicJoin& join : joins) {
    if (join.getPeerJoinEndType() != JoinEnds::ET_Landing) return false;
    const auto* landing = m_run.getOther<StairsLanding>(join.getPeerElementId());
    if (!landing) return warnAnd("landing expected", false);
    for (const StairsLogicJoin& further : landing->getLogicJoinInfo().getAllJoins())
      if (further.getPeerJoinEndType() == endOfOtherRun) return false;
  }
  return true;
}

Arr<const SupportGeomInfo*> RunGeomInfo::getSupportGeomInfos(int side) const {
  return borrowViews(m_sides[side & 1].supports);
}

const SupportGeomInfo* RunGeomInfo::findSupportGeomInfo(ElementId id, int* side) const {
  for (const int index : {0, 1})
    if (const SupportGeomInfo* support = findViewOf(m_sides[index].supports, id)) {
      if (side) *side = index;
      return support;
    }
  return nullptr;
}
