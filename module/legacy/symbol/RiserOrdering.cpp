// The sketch becomes the symbol's two boundaries and its ordered risers.
#include "Tarvek/Vectors.h"
#include "Velkin/Sketch.h"
#include "curves/CurveHistTypes.h"
#include "curves/DrawnCurves.h"
#include "curves/GeneratedIds.h"
#include "frame/AscendraFailures.h"
#include "frame/Warn.h"
#include "layout/TreadRunRecords.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/SketchBoundaries.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "stairs/component/RiserMeetings.h"
#include "stairs/component/StairsCurveData.h"

namespace {

struct RiserEnd {
  int index = -1;
  double onRiser = 0, onBoundary = 0;
};

int findBoundaryRecord(const Arr<BdryCurveInfo>& boundary, ElementId line) {
  const auto found = std::ranges::find(boundary, line, &BdryCurveInfo::m_id);
  return found == boundary.end() ? -1 : static_cast<int>(found - boundary.begin());
}

// Tells risers apart that leave one point of a boundary. The sign is 1 on the left and -1 on the right.
double computeRiserBoundaryAngle(const Arr<BdryCurveInfo>& boundary, const RiserEnd& at, const GCurve& riser,
                                 double sign) {
  const auto curveOf = [&](int i) -> const GCurve& { return *boundary[static_cast<std::size_t>(i)].m_pCurve; };
  const GCurve& curve = curveOf(at.index);
  const double tolerance = getParamTolerance(curve, at.onBoundary);
  const auto isAt = [&](int end) { return std::abs(at.onBoundary - curve.getEndParam(end)) < tolerance; };
  XYZ along = curve.unitTangent(at.onBoundary);
  if (at.index == boundary.count() - 1 && isAt(0))
    along = -along;
  else if (at.index > 0 && isAt(1))
    along = asUnitOrZero(along + curveOf(at.index - 1).unitTangent(0, true)) * sign;
  else if (isAt(0))
    along = asUnitOrZero(along + curveOf(at.index + 1).unitTangent(1, true)) * sign;
  const XYZ across = riser.unitTangent(at.onRiser);
  return sign * std::atan2(sign * vecDot(vecCross(zAxis, along), across), sign * vecDot(along, across));
}

// The lines that are joined to it stay where they are: those of another flight would be dragged off their own sides and
// drag it back, without an end.
void trimRiserLine(CurveElem& line, double start, double end) {
  const auto [low, high] = line.getGeomCurve()->getEndParams();
  const double tolerance = getParamTolerance(*line.getGeomCurve());
  if (std::abs(start - low) <= tolerance && std::abs(end - high) <= tolerance) return;
  Owner<GCurve> trimmed = line.getGeomCurve()->copy();
  if (trimmed->boundCurve_(start, end) != ErrCode::ok) return;
  ElementIdSet joined;
  for (const int at : {0, 1})
    for (const EndInfo& other : line.getCurveDriver()->getElemsAtControlJoin(at)) joined.insert(other.id);
  line.getCurveDriverForWrite()->setCurve(std::move(trimmed), MovePickPredicate(joined));
}

// Finds the place of each riser between the boundaries.
class RiserPlacer {
 public:
  RiserPlacer(StairsSym_Legacy& symbol, FailureDefinitionId& failure, ElementIdSet& failing)
      : m_symbol(symbol), m_stairs(*symbol.getStairs()), m_failure(failure), m_failing(failing) {}

  Err add(CurveElem& line) {
    std::optional<RiserEnds> ends = findEnds(line);
    if (ends && !runsToTheRight(*ends)) {
      line.flipCurveWithJoins();
      ends = findEnds(line);
    }
    if (!ends) return refuseMiss(line);
    if (!runsToTheRight(*ends)) return ErrCode::failed;
    if (!waitsForSide(line, *ends)) trimRiserLine(line, (*ends)[0].onRiser, (*ends)[1].onRiser);
    return insert(*ends, line, line, nullptr);
  }

  Err add(const MultiSegmentCurve& chain) {
    CurveElem& first = *m_stairs.getOther<CurveElem>(chain.m_segmentCurve.front().m_segId);
    CurveElem& last = *m_stairs.getOther<CurveElem>(chain.m_segmentCurve.back().m_segId);
    const auto left = meet(first, m_symbol.getLeftBdry()), right = meet(last, m_symbol.getRightBdry());
    if (!left || !right) return refuseMiss(left ? last : first);
    trimRiserLine(first, left->onRiser, first.getGeomCurve()->getEndParam(1));
    trimRiserLine(last, last.getGeomCurve()->getEndParam(0), right->onRiser);
    return insert({*left, *right}, first, last, &chain);
  }

 private:
  using RiserEnds = std::array<RiserEnd, 2>;  // left and right

  // While the user replaces a side of its run, a riser stays where it is: the sides of another run are no substitute.
  bool waitsForSide(const CurveElem& line, const RiserEnds& ends) const {
    const ElementId runLine = getStairsCurveData(&line)->getRunId(0);
    const auto belongsToOther = [&](const BdryCurveInfo& side) {
      const StairsCurveData* data = getStairsCurveData(m_stairs.getOther<CurveElem>(side.m_id));
      return data && data->getRunId(0).isValid() && !data->belongsToRun(runLine);
    };
    return m_stairs.isSketchBeingEdited() && runLine.isValid() &&
           (belongsToOther(m_symbol.getLeftBdry()[ends[0].index]) ||
            belongsToOther(m_symbol.getRightBdry()[ends[1].index]));
  }

  static bool runsToTheRight(const RiserEnds& ends) { return ends[0].onRiser <= ends[1].onRiser - almostZero; }

  // With an index, only that curve of the boundary counts.
  std::optional<RiserEnd> meet(const CurveElem& line, const Arr<BdryCurveInfo>& boundary, int only = -1) const {
    Arr<BdryCurveInfo> one;
    if (only >= 0) one.append(boundary[static_cast<std::size_t>(only)]);
    RiserEnd end;
    if (StairsRailingGRepConstructionUtils::intersectRiserWithBoundaries(
            line.getGeomCurve(), only >= 0 ? one : boundary, {}, &end.index, nullptr, &end.onRiser, nullptr,
            &end.onBoundary, nullptr, false, m_stairs.getStairsVersion() > 2))
      return {};
    if (only >= 0) end.index = only;
    const BdryCurveInfo& met = boundary[static_cast<std::size_t>(end.index)];
    BdryCurveInfo::normalizeParam(end.onBoundary, met);
    end.onBoundary = takeParamOfEndBeside(*met.m_pCurve, end.onBoundary);
    return end;
  }

  // The riser of a run is first tried on the sides of that run, as long as it lies between them. One that the user drew
  // belongs to the flight that it spans best. The sides nearest to its ends may be those of two flights.
  std::optional<RiserEnds> findEnds(const CurveElem& line) const {
    const Arr<BdryCurveInfo>&leftSide = m_symbol.getLeftBdry(), &rightSide = m_symbol.getRightBdry();
    const auto between = [&](int leftIndex, int rightIndex) {
      const auto left = meet(line, leftSide, leftIndex), right = meet(line, rightSide, rightIndex);
      return left && right ? std::optional(RiserEnds{*left, *right}) : std::nullopt;
    };
    const auto betweenSidesOf = [&](const RunBoundaryInfo& run) {
      const std::array drawnEnds = line.getGeomCurve()->getEnds();
      return between(findSideBesideRiser(leftSide, m_stairs, run, drawnEnds),
                     findSideBesideRiser(rightSide, m_stairs, run, drawnEnds));
    };
    const auto stretchOf = [](const RiserEnds& ends) {
      const auto [low, high] = std::minmax(ends[0].onRiser, ends[1].onRiser);
      return Interval{low, high};
    };
    const Interval drawn = line.getGeomCurve()->getEndParams();
    const double middle = (drawn.start + drawn.end) / 2;
    // Both sides pass it the same way up. Where a piece of a round side is not known to be the run's, another piece may
    // lie across the circle, and passes it downwards.
    const auto passesUp = [&](const RiserEnd& end, const Arr<BdryCurveInfo>& side) {
      return vecCross2d(line.getGeomCurve()->unitTangent(end.onRiser),
                        side[end.index].m_pCurve->unitTangent(end.onBoundary)) > 0;
    };
    if (const RunBoundaryInfo* run = m_stairs.findRunOfRiser(line.getId()))
      if (const auto ends = betweenSidesOf(*run); ends && stretchOf(*ends).start < middle &&
                                                  stretchOf(*ends).end > middle &&
                                                  passesUp((*ends)[0], leftSide) == passesUp((*ends)[1], rightSide))
        return ends;

    std::optional<RiserEnds> best = between(-1, -1);
    if (!best) return {};
    const auto missOf = [&](const RiserEnds& ends) {
      return std::abs(stretchOf(ends).start - drawn.start) + std::abs(stretchOf(ends).end - drawn.end);
    };
    double least = missOf(*best) + drawingTolerance;
    for (const RunBoundaryInfo& run : m_stairs.getRunArr())
      if (const auto ends = betweenSidesOf(run); ends && missOf(*ends) < least) {
        least = missOf(*ends);
        best = ends;
      }
    return best;
  }

  Err refuseMiss(const CurveElem& line) {
    m_failure = SketchFailures::StairRiserDoesntIntersectBoundaryError;
    m_failing.insert(line.getId());
    return ErrCode::failed;
  }

  Err insert(const RiserEnds& ends, const CurveElem& first, const CurveElem& last, const MultiSegmentCurve* chain) {
    const auto& [left, right] = ends;
    const IntStairInfo riser(left.index, right.index, left.onBoundary, right.onBoundary,
                             computeRiserBoundaryAngle(m_symbol.getLeftBdry(), left, *first.getGeomCurve(), 1),
                             computeRiserBoundaryAngle(m_symbol.getRightBdry(), right, *last.getGeomCurve(), -1),
                             chain ? chain->m_pChordCurve.get() : first.getGeomCurve(), first.getId(), chain, -1);
    const auto [position, isNew] = IntStairInfo::insertIntoSet(m_symbol.getOrderedStairsForWrite(), riser);
    if (isNew) return ErrCode::ok;
    m_failure = AscendraFailures::RisersAtSameLocation;
    for (const IntStairInfo* twin : {&riser, &m_symbol.getOrderedStairs()[position]})
      for (ElementId id : getRiserLineIds(*twin)) m_failing.insert(id);
    return ErrCode::failed;
  }

  StairsSym_Legacy& m_symbol;
  const Stairs_Legacy& m_stairs;
  FailureDefinitionId& m_failure;
  ElementIdSet& m_failing;
};

}  // namespace

Err StairsSym_Legacy::createStairsIntAndBdryInfo(FailureDefinitionId* failure, ElementIdSet* failing) {
  const Stairs_Legacy* stairs = getStairs();
  if (!stairs) return warnAnd("no stairs?");
  if (!stairs->getSketch()) return warnAnd("no sketch?");
  const SketchFailureSet failures = SketchFailureSet::whileRegenerating();
  SketchChains sketch = findSketchChains(*stairs, failures);
  if (sketch.failed || (stairs->getStairsVersion() >= 5 && sketch.hasClosedChain())) {
    *failure = sketch.failed ? sketch.failure : failures.closedBoundary;
    for (ElementId id : sketch.failing) failing->insert(id);
    return ErrCode::failed;
  }
  preTouchElement();
  m_leftBdry = std::move(sketch.chains[!stairs->isLeadBoundaryLeft()]);
  m_rightBdry = std::move(sketch.chains[stairs->isLeadBoundaryLeft()]);
  putInLine(m_leftBdry);
  putInLine(m_rightBdry);

  Arr<MultiSegmentCurve> chains;
  buildMultiSegmentRisers(getDocAccess(), sketch.risers, chains);
  m_orderedRisers.clear();
  RiserPlacer placer(*this, *failure, *failing);
  for (CurveElem* line : sketch.risers)
    if (const Err err = placer.add(*line)) return err;
  for (const MultiSegmentCurve& chain : chains)
    if (const Err err = placer.add(chain)) return err;
  tagSketchLines();
  m_botRiserSegIds = getRiserLineIds(m_orderedRisers[0]);
  m_topRiserSegIds = getRiserLineIds(m_orderedRisers[m_orderedRisers.count() - 1]);
  return ErrCode::ok;
}

void StairsSym_Legacy::tagSketchLines() {
  for (int i = 0; i < m_orderedRisers.count(); ++i) {
    int segment = m_orderedRisers[i].m_pMultiSegRiser ? 0 : -1;
    for (CurveElem* line : findSketchLines(*this, getRiserLineIds(m_orderedRisers[i]))) {
      setCurveElemIsRiser(*line, true);
      setCurveElemRunIndex(*line, i);
      setCurveElemRiserNumber(*line, segment++);
    }
  }
  for (const bool left : {true, false})
    for (int i = 0; const BdryCurveInfo& record : left ? m_leftBdry : m_rightBdry) {
      CurveElem& line = *getOther<CurveElem>(record.m_id);
      setCurveElemIsRiser(line, false);
      setCurveElemRunAndSide(line, i++, left);
    }
}

Err StairsSym_Legacy::createStairsTreadRunInfo() {
  const StairsAttributes* type = getStairsAttributes();
  if (!type) return warnAnd("StairsTreadRunInfo is only for stair but not ramp");
  const Stairs_Legacy& stairs = *getStairs();
  const TreadRunSource source{.risers = m_orderedRisers,
                              .leftBdry = m_leftBdry,
                              .rightBdry = m_rightBdry,
                              .heightAtRiser = [&](int riser) { return stairs.getHeightAtRiserNew(riser); },
                              .treadDepth = stairs.getTreadDepth(),
                              .riserHeight = stairs.getRiserHeight(),
                              .spiral = type->allowHelicalBottom(),
                              .stairsVersion = getStairsVersion(),
                              .straightenSurveys = true};
  return computeTreadRunInfo(getDocAccess(), source, forWrite(m_stairsTreadInfoArr), m_stairsRunInfoArr);
}

const IntStairInfo* StairsSym_Legacy::getRiserByNum(int position) const {
  return position >= 0 && position < m_orderedRisers.count() ? &m_orderedRisers[position] : nullptr;
}

StairsLoopCurveType StairsSym_Legacy::getTreadLoopCurveType(CurveId curveId, int tread) const {
  using enum StairsLoopCurveType;
  const GeomGenerator* generator = getCurGeomGenerator();
  if (!generator) return warnAnd("No GeomGenerator.", None);
  CurveHist key;
  if (generator->getCurveHistForId(static_cast<int>(curveId), key) ||
      (key.type != CurveHistType::treadOutline && key.type != CurveHistType::fillerOutline))
    return None;
  const Sketch* sketch = getStairs() ? getStairs()->getSketch() : nullptr;
  const ElementId line = sketch ? sketch->getCurveElementIdFromTag(key.first) : invalidElementId;
  if (findBoundaryRecord(m_leftBdry, line) >= 0) return Left;
  if (findBoundaryRecord(m_rightBdry, line) >= 0) return Right;
  const auto isPartOf = [&](const IntStairInfo* riser) {
    return riser && std::ranges::count(getRiserLineIds(*riser), line) > 0;
  };
  return isPartOf(getRiserByNum(tread)) ? FrontRiser : isPartOf(getRiserByNum(tread + 1)) ? BackRiser : None;
}
