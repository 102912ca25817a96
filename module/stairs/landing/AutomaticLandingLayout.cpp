// How an automatic landing gets its outline from the two runs that it joins.
#include "Tarvek/Vectors.h"
#include "curves/CurveHistTypes.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/landing/DrivingRuns.h"
#include "stairs/landing/LandingCurves.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingGeomSteps.h"
#include "stairs/reference/StairsLandingRefGStep.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunCellBase.h"

using RunEnd = StairsComponentLogicJoinEndType;

std::optional<RunAtLanding> DrivingRun::read() const {
  const auto* cell = run ? run->getCell<StairsRunCellBase>() : nullptr;
  if (!cell) return warnAnd("no cell for run?", std::nullopt);
  Owner<GCurve> path, left, right;
  cell->getCurvesForAutomaticLanding(end, path, left, right);
  if (!path) return warnAnd("Cannot get center line.", std::nullopt);
  RunAtLanding data;
  data.centerLine = std::move(path);
  data.width = run->getActualRunWidth();
  if (run->isSketchedRun()) {
    data.leftBoundary = std::move(left);
    data.rightBoundary = std::move(right);
    Owner<CurveLoop> first, last;
    run->getFirstAndLastRiserCuves(&first, &last);
    data.firstRiser = std::move(first);
    data.lastRiser = std::move(last);
  }
  return data;
}

DrivingRun DrivingRun::of(const StairsLanding& landing, const StairsLogicJoin& join) {
  return {landing.getOther<StairsRun>(join.getPeerElementId()), join.getPeerJoinEndType()};
}

std::optional<DrivingRuns> LandingCurvesCreationParams::calculateDrivingRuns(const StairsLanding& landing) {
  const StairsLogicJoinArray& joins = landing.getLogicJoinInfo().getAllJoins();
  if (joins.count() < numDrivingRuns) return warnAnd("joined run number is less than desired", std::nullopt);
  DrivingRuns runs{DrivingRun::of(landing, joins[0]), DrivingRun::of(landing, joins[1])};
  if (runs.previous.end == RunEnd::ET_RunStart && runs.current.end == RunEnd::ET_RunEnd)
    std::swap(runs.previous, runs.current);
  return runs;
}

const StairsRun* StairsRunAndLandingUtils::getPrevOrNextRunFromAutomaticLanding(const StairsLanding* landing,
                                                                                bool previous, EndType* end) {
  const auto runs = landing ? LandingCurvesCreationParams::calculateDrivingRuns(*landing) : std::nullopt;
  if (!runs) return nullptr;
  const DrivingRun& joined = previous ? runs->previous : runs->current;
  if (end && joined.run) *end = joined.end;
  return joined.run;
}

Err StairsRunAndLandingUtils::getConnectedRun(const StairsLanding* landing, int edgeCurveId, ElementId* runId,
                                              bool* previous, EndType* end) {
  const auto fail = [](const char* text) { return warnAnd(text); };
  const StairsAutomaticLandingCell* cell = landing ? landing->getAutomaticLandingCell() : nullptr;
  if (!cell) return fail("invalid parameter.");
  bool isPrevious = false;
  if (!cell->isPrevOrNextDragHandleLine(edgeCurveId, &isPrevious))
    return fail("current only edge control with connected run is supported");
  const StairsRun* run = getPrevOrNextRunFromAutomaticLanding(landing, isPrevious, end);
  if (!run) return fail("invalid run");
  if (runId) *runId = run->getId();
  if (previous) *previous = isPrevious;
  return ErrCode::ok;
}

int StairsRunAndLandingUtils::findCurveIndexInCurveLoopFromFaceTag(const StairsLanding* landing, int faceTag) {
  if (!landing || faceTag == -1) return -1;
  const auto* step = landing->getGeomSteps().find<StairsLandingRefGStep>();
  if (!step) return warnAnd("Fail to get StairsLandingRefGStep", -1);
  FaceHist hist;
  return step->getFaceHistForId(faceTag, hist) == ErrCode::ok ? landing->getOriginCurveIdxInLoop(hist.second) : -1;
}

// -- What the curves are made from

namespace {
using CreationParams = Owner<LandingCurvesCreationParams>;

CreationParams withShapeOf(const StairsLanding& landing, const GLine* inner, const GLine* outer,
                           const LandingOffsets& offsets) {
  auto params = makeOwner<LandingCurvesCreationParams>();
  params->setIsLandingMirrored(landing.getIsMirrored());
  params->setOffsets(offsets);
  if (inner) params->acquireUShapeInnerMiddleLine(new GLine(*inner));
  if (outer) params->acquireUShapeOuterMiddleLine(new GLine(*outer));
  return params;
}

const StairsAutomaticLandingCell* expectAutomaticCell(const StairsLanding& landing) {
  if (!landing.getIsAutomatic()) warn("Only automatic landing is supported");
  return landing.getAutomaticLandingCell();
}

CreationParams withShapeOf(const StairsLanding& landing) {
  const StairsAutomaticLandingCell* cell = expectAutomaticCell(landing);
  if (!cell) return nullptr;
  return withShapeOf(landing, cell->getUShapeInnerMiddleLine(), cell->getUShapeOuterMiddleLine(), cell->getOffsets());
}

CreationParams withRuns(CreationParams params, const DrivingRuns& runs) {
  auto previous = runs.previous.read(), current = runs.current.read();
  if (!previous || !current ||
      !params->initializeLandingRunData(std::move(*previous), runs.previous.end, std::move(*current), runs.current.end))
    return nullptr;
  return params;
}

CreationParams withRunAndPath(CreationParams params, const DrivingRun& run, const GCurve* path, double width,
                              RunEnd::Enum end) {
  auto previous = run.read();
  if (!params || !previous || !path ||
      !params->initializeLandingRunData(std::move(*previous), run.end, *path, width, end))
    return nullptr;
  return params;
}

// In plan, the ends of the riser by which it joins.
std::optional<std::array<XYZ, 2>> findRiserEnds(const DrivingRun& joined) {
  auto run = joined.read();
  const auto data =
      run ? LandingRunData::create({}, std::move(*run), LandingRunData::currentRun, joined.end) : std::nullopt;
  const auto end = data ? RunEndRecord::create(*data) : std::nullopt;
  return end ? std::optional(end->points) : std::nullopt;
}

// Where the landing turns, a further run at its outer side may reach past a corner there, for it is wider than the run
// beyond the corner. The edge in line with that one then stands out so far.
LandingOffsets findRoomFor(const std::array<XYZ, 2>& riser, const LandingCurves& betweenRuns) {
  LandingOffsets room;
  const auto distanceTo = [&](const Owner<GCurve>& edge) {
    return edge->closestPoint((riser[0] + riser[1]) / 2, true).distance;
  };
  for (const int side : {0, 1}) {
    const auto& edges = side == 0 ? betweenRuns.getLeftBoundaryCurves() : betweenRuns.getRightBoundaryCurves();
    if (edges.count() < 2) continue;
    const auto own = std::ranges::min_element(edges, {}, distanceTo);
    for (const std::size_t run : {0, 1}) {
      const auto beside = run == 0 ? edges.begin() : edges.end() - 1;
      if (std::abs(beside - own) != 1) continue;
      const GCurve& beyond = **beside;
      const auto findWayPast = [&](const XYZ& point) {
        return vecCross2d(beyond.unitTangent(0, true), point - beyond.getEnd(0)) * (side == 0 ? 1 : -1);
      };
      const auto [least, most] = std::minmax({findWayPast(riser[0]), findWayPast(riser[1])});
      const bool isOuterCorner = findWayPast((*own)->getEnd(run == 0)) < 0;
      if (isOuterCorner && least < 0 && most > drawingTolerance) room.of(side)[run] = most;
    }
  }
  return room;
}

CreationParams withRoomForThirdRun(const StairsLanding& landing, CreationParams params) {
  const StairsLogicJoinArray& joins = landing.getLogicJoinInfo().getAllJoins();
  if (!params || joins.count() < numRunsRead) return params;
  const auto riser = findRiserEnds(DrivingRun::of(landing, joins[numRunsRead - 1]));
  Owner<GLine> ignored;
  const auto betweenRuns = LandingCurves::create(params->createCreationParamsForRecalculatingLandingPath(), &ignored);
  if (riser && betweenRuns && betweenRuns->getLandingType() != LandingType::Simple)
    params->setOffsets(params->getOffsets() + findRoomFor(*riser, *betweenRuns));
  return params;
}
}  // namespace

CreationParams LandingCurvesCreationParams::create(const StairsLanding& landing, const GLine* innerMiddleLine,
                                                   const GLine* outerMiddleLine, const LandingOffsets& offsets) {
  const auto runs = expectAutomaticCell(landing) ? calculateDrivingRuns(landing) : std::nullopt;
  if (!runs) return nullptr;
  return withRoomForThirdRun(landing, withRuns(withShapeOf(landing, innerMiddleLine, outerMiddleLine, offsets), *runs));
}

CreationParams LandingCurvesCreationParams::create(const StairsLanding& landing, ElementId runId, const Trf& trf) {
  CreationParams params = withShapeOf(landing);
  const auto runs = params ? calculateDrivingRuns(landing) : std::nullopt;
  if (!runs) return nullptr;
  const auto* run = landing.getOther<StairsRun>(runId);
  if (!run || (run != runs->current.run && run != runs->previous.run))
    return warnAnd("given run is not a driving run", nullptr);
  run == runs->current.run ? params->setCurrentRunTrf(trf) : params->setPreviousRunTrf(trf);
  return withRoomForThirdRun(landing, withRuns(std::move(params), *runs));
}

CreationParams LandingCurvesCreationParams::create(const StairsLanding& landing, const StairsRun* previousRun,
                                                   EndType previousJoinType, const GCurve* currentPathCurve,
                                                   double currentWidth, EndType currentJoinType) {
  CreationParams params = withShapeOf(landing);
  const auto runs = params ? calculateDrivingRuns(landing) : std::nullopt;
  if (!runs) return nullptr;
  if (runs->current.run == previousRun) params->setOffsets(params->getOffsets().reversed());
  return withRoomForThirdRun(landing, withRunAndPath(std::move(params), {previousRun, previousJoinType},
                                                     currentPathCurve, currentWidth, currentJoinType));
}

CreationParams LandingCurvesCreationParams::create(const StairsRun* previousRun, EndType previousJoinType,
                                                   const StairsRun* currentRun, EndType currentJoinType) {
  return withRuns(makeOwner<LandingCurvesCreationParams>(),
                  {{previousRun, previousJoinType}, {currentRun, currentJoinType}});
}

CreationParams LandingCurvesCreationParams::create(const StairsRun* previousRun, EndType previousJoinType,
                                                   const GCurve* currentPathCurve, double currentWidth,
                                                   EndType currentJoinType) {
  return withRunAndPath(makeOwner<LandingCurvesCreationParams>(), {previousRun, previousJoinType}, currentPathCurve,
                        currentWidth, currentJoinType);
}

// -- Outline

Err StairsLanding::calculateLandingBoundary(const LandingCurvesCreationParams& params, Owner<CurveLoop>* boundary,
                                            Owner<CurveLoop>* path, int* numLeftCurves, int* numRightCurves,
                                            Owner<GLine>* innerMiddleLine, Owner<GLine>* outerMiddleLine) {
  Owner<GLine> correctedInnerLine;
  const Owner<LandingCurves> curves = LandingCurves::create(params, &correctedInnerLine);
  if (!curves) return ErrCode::failed;
  const auto copyOf = [](const auto* object) { return object ? object->copy() : nullptr; };
  const auto copyOfLine = [](const GLine* line) { return line ? makeOwner<GLine>(*line) : nullptr; };
  if (boundary) *boundary = curves->copyBoundaryWithNames();
  if (path) *path = copyOf(curves->getLandingPath());
  if (numLeftCurves) *numLeftCurves = curves->getLeftBoundaryCurveNumber();
  if (numRightCurves) *numRightCurves = curves->getRightBoundaryCurveNumber();
  if (innerMiddleLine)
    *innerMiddleLine = correctedInnerLine ? std::move(correctedInnerLine) : copyOfLine(curves->getInnerMiddleLine());
  if (outerMiddleLine) *outerMiddleLine = copyOfLine(curves->getOuterMiddleLine());
  return ErrCode::ok;
}

Err StairsLanding::calculateLandingBoundary(const GLine* innerMiddleLine, const GLine* outerMiddleLine,
                                            const LandingOffsets& offsets, Owner<CurveLoop>* boundary,
                                            Owner<CurveLoop>* path, int* numLeftCurves, int* numRightCurves,
                                            Owner<GLine>* newInnerMiddleLine, Owner<GLine>* newOuterMiddleLine) const {
  const auto params = LandingCurvesCreationParams::create(*this, innerMiddleLine, outerMiddleLine, offsets);
  if (!params) return ErrCode::failed;
  return calculateLandingBoundary(*params, boundary, path, numLeftCurves, numRightCurves, newInnerMiddleLine,
                                  newOuterMiddleLine);
}

LandingOffsets StairsAutomaticLandingCell::getOffsets() const {
  const auto atRuns = [](const Arr<double>& stored) {
    return stored.empty() ? LandingOffsets::Side() : LandingOffsets::Side{stored.front(), stored.back()};
  };
  return {atRuns(m_leftOffsets), atRuns(m_rightOffsets)};
}

// One for each curve of the side. Two runs that stand off differently from a single one need both.
static Arr<double> makeStoredOffsets(const LandingOffsets::Side& atRuns, int numCurves) {
  const bool needsBoth = atRuns[0] != atRuns[1] || (numCurves == 0 && atRuns[0] != 0);
  Arr<double> stored(static_cast<std::size_t>(std::max(numCurves, needsBoth ? 2 : 0)), 0.);
  if (!stored.empty()) stored.front() = atRuns[0], stored.back() = atRuns[1];
  return stored;
}

void StairsAutomaticLandingCell::storeOffsets(const LandingOffsets& offsets, const std::array<int, 2>& numOnSide) {
  getLeftOffsetsFW() = makeStoredOffsets(offsets.left, numOnSide[0]);
  getRightOffsetsFW() = makeStoredOffsets(offsets.right, numOnSide[1]);
}

// What lies on them keeps its id.
static void renameEdges(StairsLanding& landing, const std::vector<std::pair<CurveId, CurveId>>& names) {
  auto* step = landing.getGeomStepsForWrite().find<StairsLandingRiserRecognitionGStep>();
  std::vector<std::pair<CurveHist, CurveHist>> changes;
  for (const auto& [from, to] : names)
    for (const auto& [id, hist] :
         MatchingCurveHistTableIter(*step, {CurveHistType::splitLandingEdge, static_cast<int>(from)}))
      changes.push_back({hist, {hist.type, static_cast<int>(to), hist.second}});
  step->replaceCurveHists(changes);
}

void StairsAutomaticLandingCell::nameNumberedCurves() {
  StairsLanding* landing = m_autoLandingBdry ? getStairsLanding() : nullptr;
  if (!landing || std::ranges::all_of(m_autoLandingBdry->getCurveArray(),
                                      [](const auto& curve) { return curve->getId() >= firstCurveName; }))
    return;
  Owner<CurveLoop> named;
  if (landing->calculateLandingBoundary(m_oUShapeInnerMiddleLine.get(), getUShapeOuterMiddleLine(), getOffsets(),
                                        &named, nullptr, nullptr, nullptr, nullptr, nullptr))
    return;
  std::vector<std::pair<CurveId, CurveId>> names;
  for (Owner<GCurve>& curve : m_autoLandingBdry->getCurveArray()) {
    // An edge that was a hair may be gone by now.
    const auto isSame = [&](const Owner<GCurve>& other) {
      return vecDist(curve->evaluate(0.5, true), other->evaluate(0.5, true)) < drawingTolerance;
    };
    const auto same = std::ranges::find_if(named->getCurveArray(), isSame);
    if (curve->getId() >= firstCurveName || same == named->getCurveArray().end()) continue;
    names.emplace_back(curve->getId(), (*same)->getId());
    curve->setId((*same)->getId());
  }
  renameEdges(*landing, names);
}

void StairsAutomaticLandingCell::exchangeRuns() {
  Arr<double>&left = getLeftOffsetsFW(), &right = getRightOffsetsFW();
  std::swap(left, right);
  std::ranges::reverse(left);
  std::ranges::reverse(right);
  nameNumberedCurves();
  StairsLanding* landing = m_autoLandingBdry ? getStairsLanding() : nullptr;
  if (!landing) return;
  const auto names = findNamesOfExchangedRuns(*m_autoLandingBdry);
  renameEdges(*landing, names);
  for (Owner<GCurve>& curve : m_autoLandingBdry->getCurveArray())
    if (const auto name = std::ranges::find(names, curve->getId(), &std::pair<CurveId, CurveId>::first);
        name != names.end())
      curve->setId(name->second);
}

Err StairsAutomaticLandingCell::layOut() {
  const StairsLanding* landing = getStairsLanding();
  if (!landing) return warnAnd("failed to get the cell", ErrCode::ok);
  nameNumberedCurves();
  Owner<CurveLoop> boundary, path;
  Owner<GLine> inner, outer;
  int numLeft = 0, numRight = 0;
  const LandingOffsets offsets = getOffsets();
  if (const Err err = landing->calculateLandingBoundary(m_oUShapeInnerMiddleLine.get(), getUShapeOuterMiddleLine(),
                                                        offsets, &boundary, &path, &numLeft, &numRight, &inner, &outer))
    return err;
  storeOffsets(offsets, {numLeft, numRight});
  if (m_autoLandingBdry && boundary)
    if (const auto names = findNamesOfTurnedSides(*m_autoLandingBdry, *boundary); !names.empty())
      renameEdges(*getStairsLanding(), names);
  setLandingBoundaries(std::move(boundary));
  getLandingPathFW() = std::move(path);
  if (!inner || !m_oUShapeInnerMiddleLine || !m_oUShapeOuterMiddleLine)
    acquireUShapeInnerMiddleLineViaCopy(inner.get());
  acquireUShapeOuterMiddleLineViaCopy(outer.get());
  m_fittedInnerMiddleLine = std::move(inner);
  return ErrCode::ok;
}
