// The outlines of a landing, and which run meets which edge.
#include "Lumora/Pick.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/Sketch.h"
#include "curves/CurveHistTypes.h"
#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "stairs/component/AscendraBasicWarning.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingGeomSteps.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunCellBase.h"
#include "stairs/support/StairsSupportGeomRef.h"

namespace {
using RunEnd = StairsComponentLogicJoinEndType;

// What the step knows of an id; every index is -1 when it knows nothing.
CurveHist getHist(const GeomStep* step, int id, int type) {
  CurveHist hist;
  if (!step || step->getCurveHistForIdAndType(id, type, hist) != ErrCode::ok) return {};
  return hist;
}
}  // namespace

// -- Outlines

Owner<CurveLoop> StairsLanding::getBoundaryCurvesRaw() const {
  const StairsLandingCellBase* cell = getLandingCell();
  if (!cell) return warnAnd("Cell of the landing is gone.", nullptr);
  return cell->getLandingBoundaries();
}

Owner<CurveLoop> StairsLanding::getBoundaryCurves() const {
  return m_oSplitBdryCurve ? m_oSplitBdryCurve->copy() : nullptr;
}

Err StairsLanding::getBoundaryCurveExceptRiser(Owner<CurveLoop>& boundary) const {
  if (!m_oSplitBdryCurve) return ErrCode::failed;
  const LandingEdges edges = getEdges();
  boundary = makeOwner<CurveLoop>();
  for (int i = 0; i < edges.numCurves(); ++i)
    if (!edges.riserAt(i)) boundary->appendCopy(*edges.getCurve(i));
  return ErrCode::ok;
}

Owner<CurveLoop> StairsLanding::getBoundaryCurvesExceptRisers() const {
  Owner<CurveLoop> boundary;
  getBoundaryCurveExceptRiser(boundary);
  return boundary;
}

Owner<CurveLoop> StairsLanding::getFootprintBoundary() const {
  return m_oBoundary ? copyAtStairsBottom(*m_oBoundary) : nullptr;
}

const CurveLoop* StairsLanding::getLandingPath() const {
  const StairsLandingCellBase* cell = getLandingCell();
  return cell ? cell->getLandingPath() : warnAnd("No landing cell?", nullptr);
}

Owner<CurveLoop> StairsLanding::getStairsPath() const {
  const CurveLoop* path = getLandingPath();
  return path ? copyAtStairsBottom(*path) : makeOwner<CurveLoop>();
}

Owner<CurveLoop> StairsLanding::getBndryCurvesWithIndices(const Arr<int>& indexes) const {
  auto loop = makeOwner<CurveLoop>();
  if (!m_oSplitBdryCurve) return loop;
  for (int index : indexes)
    if (m_oSplitBdryCurve->getCurveArray().isValidIndex(index))
      loop->appendCopy(*m_oSplitBdryCurve->getCurve(index));
    else
      warn("out of range in StairsLanding::getBndryCurvesWithIndices");
  return loop;
}

int StairsLanding::getOriginCurveIdxInLoop(int tag) const {
  const int rawId = getHist(getLandingRiserRecognitionGStep(), tag, CurveHistType::splitLandingEdge).first;
  const Owner<CurveLoop> raw = rawId < 0 ? nullptr : getBoundaryCurvesRaw();
  return LandingEdges(raw.get(), {}).findIndex(rawId);
}

Owner<GCurve> StairsLanding::getOriginCurveInLoop(int tag) const {
  const int index = getOriginCurveIdxInLoop(tag);
  return index < 0 ? nullptr : getBoundaryCurvesRaw()->getCurve(index)->copy();
}

bool StairsLanding::areBoundLineArcCurves(const CurveLoop* curveLoop) {
  return !curveLoop || std::ranges::all_of(curveLoop->getCurveArray(), [](const auto& curve) {
    return curve && curve->isBound() && (curve->curveType() == CurveType::Line || curve->curveType() == CurveType::Arc);
  });
}

// -- Edges and runs

LandingEdges StairsLanding::getEdges() const {
  const bool isMember = MultistoryStairsMembership::isAMember(this);
  Arr<LandingRiser> risers;
  for (const auto& [run, range] : m_landingRisersMap) {
    const EndType end = getLogicJoinInfo().getPeerJoinEndType(run);
    risers.append({run, BoundaryRange::fromTo(range.first, range.second, getNumOfBndryCurves()), end,
                   isMember && end == RunEnd::ET_Invalid});
  }
  return {m_oSplitBdryCurve.get(), std::move(risers)};
}

bool StairsLanding::isGeomJoinCompatibleWithLogicJoin() const {
  return static_cast<int>(m_landingRisersMap.size()) == getLogicJoinInfo().getNumOfJoins();
}

int StairsLanding::getConnectedCurveTag(int tag, int direction) const {
  if (tag < 0 || (direction != 0 && direction != 1)) return warnAnd("Invalid input.", -1);
  const LandingEdges edges(m_oSplitBdryCurve.get(), {});
  const int index = edges.findIndex(tag), n = edges.numCurves();
  return index < 0 ? -1 : edges.tagAt((index + (direction == 1 ? 1 : n - 1)) % n);
}

bool StairsLanding::isRiserCrv(int tag, ElementId* runId, bool* atRunStart, bool* isUnjoinedMultistory) const {
  checks(FUNCTION_ID).reset(runId, atRunStart, isUnjoinedMultistory);
  const LandingEdges edges = getEdges();
  const int index = edges.findIndex(tag);
  const LandingRiser* riser = index < 0 ? nullptr : edges.riserAt(index);
  if (!riser) return false;
  // Who does not ask for the end gets the run in any case.
  if (!atRunStart) return assignOutput(runId, riser->run), true;
  if (riser->isOfOtherStorey) return assignOutput(isUnjoinedMultistory, true), true;
  if (!riser->isJoined()) return warnAnd("Passed run is not connected to current landing", false);
  assignOutput(runId, riser->run);
  *atRunStart = riser->isRunStart();
  return true;
}

ElementId StairsLanding::getConnectedRun(int tag, bool* pRunStart) const {
  checks(FUNCTION_ID).notNull(pRunStart, "pRunStart");
  ElementId run;
  isRiserCrv(tag, &run, pRunStart);
  return run;
}

ElementId StairsLanding::getConnectedRun(int boundaryTag) const {
  ElementId run;
  isRiserCrv(boundaryTag, &run);
  return run;
}

int StairsLanding::getSideIdxFromBdryCrvTag(int tag) const {
  if (tag < 0) return warnAnd("Invalid input.", -1);
  const LandingEdges edges = getEdges();
  const int index = edges.findIndex(tag);
  return index < 0 ? warnAnd("Some curve has no connected curve, it's unexpected, this should be investigated!", 0, 5)
                   : edges.getSide(index);
}

void StairsLanding::getFromToIdxForRun(ElementId run, int* pFrom, int* pTo) const {
  checks(FUNCTION_ID).notNull(pFrom, "pFrom").notNull(pTo, "pTo");
  const std::pair<int, int>* range = m_landingRisersMap.lookup(run);
  std::tie(*pFrom, *pTo) = range ? *range : std::pair(-1, -1);
}

void StairsLanding::correctFromToIdx(int& from, int& to) const {
  if (from > to) to += getNumOfBndryCurves();
}

void StairsLanding::getOrderedRun(Arr<ElementId>* pRunIdArr) const {
  checks(FUNCTION_ID).notNull(pRunIdArr, "pRunIdArr");
  pRunIdArr->clear();
  const LandingEdges edges = getEdges();
  for (const LandingRiser* riser : edges.getOrderedRisers()) pRunIdArr->append(riser->run);
}

void StairsLanding::getBdryCrvIdxBetweenRuns(ElementId a, ElementId b, int& from, int& to) const {
  from = to = -1;
  const LandingEdges edges = getEdges();
  const LandingRiser *riserA = edges.findRiser(a), *riserB = edges.findRiser(b);
  if (!riserA || !riserB) return;
  const BoundaryRange between = riserA->curves.upTo(riserB->curves);
  if (between.isEmpty()) return;
  from = between.first;
  to = between.last();
}

void StairsLanding::getAdjacentBoundaryCurves(ElementId run, Owner<CurveLoop>& left, Owner<CurveLoop>& right) const {
  const LandingEdges edges = getEdges();
  const LandingRiser* riser = edges.findRiser(run);
  if (!riser) return;
  left = edges.copy(edges.edgesBeside(*riser, 0));
  right = edges.copy(edges.edgesBeside(*riser, 1));
}

// The riser of a run that is joined to the landing, else null.
static const LandingRiser* findJoinedRiser(const LandingEdges& edges, const StairsLogicJoinInfo& joins, ElementId run) {
  const RunEnd::Enum end = joins.getPeerJoinEndType(run);
  if (end != RunEnd::ET_RunStart && end != RunEnd::ET_RunEnd)
    return warnAnd("Passed run is not connected to current landing", nullptr);
  return edges.findRiser(run);
}

int StairsLanding::getConnectedBdryCurveTag(ElementId run, bool left) const {
  if (!run.isValid()) return warnAnd("bad argument", -1);
  return getLandingSplitCrvTagAdjacentToJoinedRun(run, left ? 0 : 1, nullptr);
}

int StairsLanding::getLandingSplitCrvTagAdjacentToJoinedRun(ElementId run, int side, int* end) const {
  return getTagAtRun(run, side, end, &LandingEdges::edgeBeside);
}

int StairsLanding::getRiserCrvTagJoinedToRunAtEnd(ElementId run, int side, int* end) const {
  return getTagAtRun(run, side, end, &LandingEdges::outermostRiserCurve);
}

int StairsLanding::getTagAtRun(ElementId run, int side, int* end,
                               BoundaryCurveEnd (LandingEdges::*find)(const LandingRiser&, int) const) const {
  if (end) *end = 0;
  if (!run.isValid() || (side != 0 && side != 1)) return warnAnd("Invalid input.", -1);
  if (!dataAreReady()) return -1;
  const LandingEdges edges = getEdges();
  const LandingRiser* riser = findJoinedRiser(edges, getLogicJoinInfo(), run);
  if (!riser) return -1;
  const BoundaryCurveEnd found = (edges.*find)(*riser, side);
  if (end) *end = found.end;
  return edges.tagAt(found.index);
}

Err StairsLanding::getRiserCrvTagsJoinedToRun(ElementId run, crs::Set<int>& tags) const {
  tags.clear();
  if (!run.isValid()) return warnAnd("Invalid run id.");
  if (!dataAreReady()) return ErrCode::failed;
  const LandingEdges edges = getEdges();
  if (const LandingRiser* riser = edges.findRiser(run))
    for (int i = 0; i < riser->curves.length; ++i) tags.insert(edges.tagAt(riser->curves.at(i)));
  return ErrCode::ok;
}

Owner<CurveLoop> StairsLanding::getRiserCurves(ElementId run) const {
  const LandingEdges edges = getEdges();
  const LandingRiser* riser = edges.findRiser(run);
  return riser ? edges.copy(riser->curves) : nullptr;
}

OwnerArr<CurveLoop> StairsLanding::getRiserCurves(Arr<ElementId>* runIds) const {
  OwnerArr<CurveLoop> loops;
  for (const StairsLogicJoin& join : getLogicJoinInfo().getAllJoins()) {
    const ElementId run = join.getPeerElementId();
    if (!run.isValid()) continue;
    if (Owner<CurveLoop> riser = getRiserCurves(run)) loops.append(std::move(riser));
    if (runIds) runIds->append(run);
  }
  return loops;
}

// -- Widths and slants of the joined runs

// A sketched run may be of another width at each end.
static std::optional<double> getWidthAtLanding(const StairsRun& run, RunEnd::Enum end) {
  if (!run.isSketchedRun()) return run.getActualRunWidth();
  const auto* cell = run.getStairsRunCell();
  if (!cell) return warnAnd("no cell for run?", std::nullopt);
  Owner<GCurve> path, left, right;
  cell->getCurvesForAutomaticLanding(end, path, left, right);
  if (!left || !right) return warnAnd("boundary curve needed.", std::nullopt);
  const int curveEnd = end == RunEnd::ET_RunStart ? 0 : 1;
  return vecDist(left->getEnd(curveEnd), right->getEnd(curveEnd));
}

double StairsLanding::getMinimalJoinedRunWidthForUShape() const {
  double least = 1e30;
  for (const StairsLogicJoin& join : getLogicJoinInfo().getAllJoins()) {
    const auto* run = getOther<StairsRun>(join.getPeerElementId());
    if (run)
      least = std::min(least, getWidthAtLanding(*run, join.getPeerJoinEndType()).value_or(least));
    else
      warn("run expected.");
  }
  return least;
}

void StairsLanding::checkUShapeLandingDepth(const StairsLanding* landing) {
  if (!landing) return warn("invalid parameters");
  const StairsAutomaticLandingCell* cell = landing->getAutomaticLandingCell();
  if (!cell || !cell->isUShape()) return;
  // Without the lines that mark its depth nothing is known of it.
  if (!cell->getUShapeInnerMiddleDragLine() || !cell->getUShapeOuterMiddleDragLine()) return;
  const bool isTooShallow = landing->getMinimalJoinedRunWidthForUShape() - drawingTolerance > cell->getLandingDepth();
  AscendraBasicWarning(landing->getId(), AscendraBasicWarning::LandingDepthIsLessThanRunWidth)
      .updateWarning(landing->getDocAccess(), isTooShallow);
}

void StairsLanding::getAdjRunRiserTanAngle(const ControlledConstDocAccess& access, ElementId landingId, bool previous,
                                           Arr<double>* angles, Arr<bool>* slanted, Arr<ElementId>* runIds) {
  if (runIds) runIds->clear();
  if (!angles) return;
  const auto* landing = as<StairsLanding>(access.getElement(landingId));
  if (!landing) return warn("landing is gone");
  Arr<ElementId> neighbours;
  landing->getPrevAndNextComponentIds(previous ? &neighbours : nullptr, previous ? nullptr : &neighbours);
  for (const auto& [runId, range] : landing->m_landingRisersMap) {
    if (std::ranges::find(neighbours, runId) == neighbours.end()) continue;
    const auto* run = landing->getOther<StairsRun>(runId);
    if (!run) {
      warn("adjacent component is gone.");
      continue;
    }
    const StairsRunAndLanding& measured = previous ? *landing : static_cast<const StairsRunAndLanding&>(*run);
    double tangent = 0;
    bool isSlanted = false;
    measured.computeRiserTanAngle(measured.getNosingProfileLoop().get(),
                                  previous ? measured.getNumberOfTreads() - 1 : 0, &tangent, &isSlanted, nullptr,
                                  nullptr);
    angles->append(tangent);
    // Where the run has a tread there is no riser between the two.
    const bool hasRiser = previous ? run->getEndWithRiser() : run->getBeginWithRiser();
    if (slanted) slanted->append(isSlanted && hasRiser);
    if (runIds) runIds->append(runId);
  }
}

// -- Supports

int StairsLanding::getSupportPathTagOfEdge(int splitTag) const {
  const GeomStep* step = getSupportPathGStep();
  const LandingEdges edges = getEdges();
  const int index = edges.findIndex(splitTag);
  // The step still knows the path of a piece that has become a riser.
  return !step || (index >= 0 && edges.riserAt(index))
             ? -1
             : step->getCurveId({CurveHistType::landingSupportPath, splitTag});
}

int StairsLanding::getLandingSupportRefCrvTagJoinedToRun(ElementId run, int side, int* end) const {
  int curveEnd = 0;
  if (end) *end = 0;
  const int splitTag = getLandingSplitCrvTagAdjacentToJoinedRun(run, side, &curveEnd);
  if (splitTag < 0) return warnAnd("Invalid splittedCrvTag.", -1);
  const int tag = getSupportPathTagOfEdge(splitTag);
  if (end && tag >= 0) *end = curveEnd;
  return tag;
}

int StairsLanding::getAdjacentSupportGeomRefTag(int tag, int end) const {
  if (tag <= 0) return warnAnd("Invalid input.", -1);
  const GeomStep* step = getSupportPathGStep();
  if (!step) return warnAnd("No support path gstep.", -1);
  const int splitTag = getHist(step, tag, CurveHistType::landingSupportPath).first;
  if (splitTag < 0) return -1;
  const int adjacent = getConnectedCurveTag(splitTag, end);
  if (adjacent < 0) return warnAnd("Invalid connected curve tag.", -1);
  return getSupportPathTagOfEdge(adjacent);
}

// None for a support whose edge is gone.
std::optional<int> StairsLanding::getSupportSideIndex(int tag) const {
  const int splitTag = getHist(getSupportPathGStep(), tag, CurveHistType::landingSupportPath).first;
  const LandingEdges edges = getEdges();
  const int index = splitTag < 0 ? -1 : edges.findIndex(splitTag);
  return index < 0 ? std::nullopt : std::optional(edges.getSide(index));
}

ElementId StairsLanding::findSketchLine(int tag) const {
  const auto* sketch = getOther<Sketch>(getSketchId());
  const int edge = getHist(getSupportPathGStep(), tag, CurveHistType::landingSupportPath).first,
            line = getHist(getLandingRiserRecognitionGStep(), edge, CurveHistType::splitLandingEdge).first;
  return sketch && line >= 0 ? sketch->getCurveElementIdFromTag(line) : invalidElementId;
}

Err StairsLanding::getSupportPathCrvOverride_(int tag, int* slopeType, double* shift) const {
  checks(FUNCTION_ID).reset(slopeType, shift);
  if (tag < 0) return warnAnd("Invalid input.", ErrCode::badArgument);
  const StairsLandingCellBase* cell = getLandingCell();
  if (!cell) return warnAnd("No landing cell.");
  const GeomStep* step = getSupportPathGStep();
  if (!step) return ErrCode::failed;
  const int splitTag = getHist(step, tag, CurveHistType::landingSupportPath).first;
  if (splitTag < 0) return warnAnd("Cannot find history for curve tag.");
  const Err err = cell->getLandingPathCrvOverride(splitTag, slopeType, shift);
  return err == ErrCode::notApplicable || err == ErrCode::missing ? ErrCode::ok : err ? ErrCode::failed : ErrCode::ok;
}

std::optional<StairsSupportGeomRef> StairsLanding::getUndersideSupportPathCurveGeomRef() const {
  const GCurve* curve = m_oUndersideSupportPathCurve.get();
  if (!curve || curve->getId() == noCurveId) return {};
  return StairsSupportGeomRef(getId(), static_cast<int>(curve->getId()));
}

int StairsLanding::getBndryCrvTagRelatedToUndersideSupportPathCurve() const {
  constexpr int ofUnderside = 2;
  if (!m_oUndersideSupportPathCurve) return -1;
  const CurveHist hist =
      getHist(getLandingRiserRecognitionGStep(), static_cast<int>(m_oUndersideSupportPathCurve->getId()),
              CurveHistType::landingSupportPath);
  return hist.first == ofUnderside ? hist.second : -1;
}
