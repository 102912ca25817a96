// The runs and landings of an older stairs, and its stringers.
#include "Velkin/Sketch.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "legacy/stairs/RunPlan.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/StairsGSteps.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/landing/LandingCurves.h"

namespace {

double getParamSpan(const GCurve* curve) { return curve ? curve->getEndParam(1) - curve->getEndParam(0) : 0; }

// None unless both run lines have one circle, on which the landing is drawn: that their points lie on one is not
// enough.
std::optional<ArcRunEndInfo> findCommonCircle(const GArc* previous, const GArc* next, double width) {
  if (!previous || !next || !arcsAreCoincidentUnbounded(*previous, *next, drawingTolerance)) return {};
  // Both angles in the frame of the next arc, which need not be that of the previous one.
  const double start = putInRange(next->invertPoint(previous->getEnd(1), false), pi, twoPi);
  const double end = putInRange(next->getEndParam(0), start + pi, twoPi);
  return ArcRunEndInfo{next->getCenter(),
                       next->getXVec(),
                       next->getYVec(),
                       next->getRadius(),
                       start,
                       (start + twoPi - end) * next->getRadius() <= drawingTolerance ? start : end,
                       width};
}

// Not valid without both sides. A landing goes on in the direction of the run, from which a side may be drawn askew.
RunEndRecord findRunEnd(const Stairs_Legacy& stairs, const RunBoundaryInfo& run, int end) {
  RunEndRecord record;
  const GCurve* runCurve = findSketchCurve(stairs, run.m_runId);
  for (const std::size_t side : {0, 1})
    if (const CurveElem* line = stairs.findSideOfRun(run, side == 0, end); line && runCurve) {
      record.points[side] = atHeight(line->getGeomCurve()->getEnd(end), 0);
      record.directions[side] = runCurve->unitTangent(end, true);
    }
  return record;
}

Owner<LandingCurves> makeLanding(const Stairs_Legacy& stairs, ElementId runLine, ElementId nextRunLine,
                                 const RunEndRecord& lower, const RunEndRecord& upper) {
  if (!lower.isValid() || !upper.isValid()) return nullptr;
  const double width = stairs.getWidth();
  const auto ends = RunEndInfo::create(lower, upper, width);
  if (!ends) return warnAnd("error in Stairs_Legacy::createLanding.", nullptr);
  const auto circle = findCommonCircle(as<GArc>(findSketchCurve(stairs, runLine)),
                                       as<GArc>(findSketchCurve(stairs, nextRunLine)), width);
  if (circle && (circle->endAngle - circle->startAngle) * circle->radius <= vertexTolerance) return nullptr;
  // Ends of the sketch that lie farther apart need a line between them. But where points are rounded, runs in line lie
  // up to three millimetres aside.
  return LandingCurves::create(*ends, circle ? &*circle : nullptr, nullptr, nullptr, nullptr,
                               {.edge = shortCurveTolerance, .step = 2 * drawingTolerance});
}

// The whole side, which may be bent between its ends, or a piece of it.
bool liesOnSide(const GCurve& curve, const GCurve& side) {
  if (vecDist(curve.getEnd(0), side.getEnd(0)) <= drawingTolerance &&
      vecDist(curve.getEnd(1), side.getEnd(1)) <= drawingTolerance)
    return true;
  const CurveNearest foot = side.closestPoint(curve.evaluate(0.5, true), true);
  return !foot.outside && foot.distance <= drawingTolerance &&
         vecDot(curve.unitTangent(0.5, true), side.unitTangent(foot.param)) > 0 &&
         std::ranges::all_of(curve.getEnds(),
                             [&](const XYZ& end) { return side.closestPoint(end, true).distance <= drawingTolerance; });
}

Atom getAtomOfRunStep(const GeomStep* step) {
  return step ? Atom(AtomKind::geomStep, step->getElement()->getId(), step->getNumber()) : Atom();
}

}  // namespace

// -- Records

int Stairs_Legacy::countTotalNumberOfRisersInRuns() const {
  int count = 0;
  for (const RunBoundaryInfo& run : m_runBdryMap) count += run.m_orderedRiserIds.count();
  return count;
}

const RunBoundaryInfo* Stairs_Legacy::getRunInfo(int index) const {
  return m_runBdryMap.isValidIndex(index) ? &m_runBdryMap[index] : nullptr;
}

RunBoundaryInfo& Stairs_Legacy::getRunInfoForWrite(int index) { return getRunArrForWrite()[index]; }

const StairsRunInfo* Stairs_Legacy::getStairsRunInfo(int index) const {
  const StairsSym_Legacy* symbol = getStairsSym_Legacy();
  return symbol && symbol->getStairsRunInfos().isValidIndex(index) ? symbol->getStairsRunInfos()[index].get() : nullptr;
}

int Stairs_Legacy::findRunIdx(ElementId runLine) const {
  const auto at = std::ranges::find(m_runBdryMap, runLine, &RunBoundaryInfo::m_runId);
  return at == m_runBdryMap.end() ? -1 : static_cast<int>(at - m_runBdryMap.begin());
}

const RunBoundaryInfo* Stairs_Legacy::findRunOfRiser(ElementId riser) const {
  const auto at = std::ranges::find_if(
      m_runBdryMap, [&](const RunBoundaryInfo& run) { return std::ranges::count(run.m_orderedRiserIds, riser) > 0; });
  return at == m_runBdryMap.end() ? nullptr : &*at;
}

bool Stairs_Legacy::isSideOfRun(const RunBoundaryInfo& run, ElementId line) const {
  const StairsCurveData* data = getStairsCurveData(getOther<CurveElem>(line));
  return data && data->getCurveType() == StairsCurveData::Boundary &&
         (line == run.m_leftBdryId || line == run.m_rightBdryId || data->belongsToRun(run.m_runId));
}

CurveElem* Stairs_Legacy::findSideOfRun(const RunBoundaryInfo& run, bool isLeft, int end) const {
  auto* line = getOther<CurveElem>(isLeft ? run.m_leftBdryId : run.m_rightBdryId);
  for (int i = getSketchLines().count(); line && i > 0; --i) {
    const Arr<EndInfo>& joint = line->getCurveDriver()->getElemsAtControlJoin(end);
    const auto next = std::ranges::find_if(
        joint, [&](const EndInfo& joined) { return joined.end == 1 - end && isSideOfRun(run, joined.id); });
    if (next == joint.end()) break;
    line = getOther<CurveElem>(next->id);
  }
  return line;
}

ElementId Stairs_Legacy::getOneRunId(int index) const {
  return getRunInfo(index) ? getRunInfo(index)->m_runId : invalidElementId;
}

bool Stairs_Legacy::runHasABoundary(const Arr<CurveElem*>& lines, int* index) const {
  const auto at = std::ranges::find_if(lines, [&](const CurveElem* line) {
    return std::ranges::any_of(m_runBdryMap, [&](const RunBoundaryInfo& run) {
      return run.m_leftBdryId == line->getId() || run.m_rightBdryId == line->getId();
    });
  });
  if (index) *index = at == lines.end() ? -1 : static_cast<int>(at - lines.begin());
  return at != lines.end();
}

void Stairs_Legacy::setCurveRunIds(CurveElem& line, ElementId first, ElementId second) {
  if (StairsCurveData* data = getStairsCurveDataForWrite(&line)) data->setRunId(0, first), data->setRunId(1, second);
}

int Stairs_Legacy::getStairsCurveTag(const CurveElem& line) {
  return getStairsCurveData(&line) ? getStairsCurveData(&line)->getStairsCurveTag() : 0;
}

void Stairs_Legacy::setStairsCurveTag(CurveElem& line, int tag) {
  if (StairsCurveData* data = getStairsCurveDataForWrite(&line)) data->setStairsCurveTag(tag);
}

// -- Sketching runs

void Stairs_Legacy::addRun(ElementId runLine, ElementId left, ElementId right, const Arr<ElementId>& risers,
                           bool continuesPrevious) {
  addRunBase(runLine, left, right, risers, continuesPrevious, getTreadDepth());
  getGeomStepsForWrite().addGStep(makeOwner<StairsRunGStep>(runLine));
  getGeomStepsForWrite().addGStep(makeOwner<StairsRunLengthGStep>(runLine));
}

void Stairs_Legacy::addRunBase(ElementId runLine, ElementId left, ElementId right, const Arr<ElementId>& risers,
                               bool continuesPrevious, double treadLength) {
  Arr<RunBoundaryInfo>& runs = getRunArrForWrite();
  if (continuesPrevious && !runs.empty() && !risers.empty()) runs.back().m_orderedRiserIds.append(risers.front());
  RunBoundaryInfo& run = runs.emplace_back();
  run.m_actualTreadLength = treadLength;
  if (const GCurve* curve = findSketchCurve(*this, runLine)) run.m_runLength = curve->approxLength();
  run.m_runId = runLine;
  run.m_leftBdryId = left;
  run.m_rightBdryId = right;
  run.m_orderedRiserIds = risers;
  noteLinesBeside(run);
}

ElementId Stairs_Legacy::extendRun(ElementId runLine, ElementId left, ElementId right, const Arr<ElementId>& risers) {
  if (m_runBdryMap.empty()) return invalidElementId;
  RunBoundaryInfo& run = getRunArrForWrite().back();
  for (CurveElem* line : findSketchLines(*this, risers)) setCurveRunIds(*line, run.m_runId, invalidElementId);
  run.m_orderedRiserIds.insert(run.m_orderedRiserIds.end(), risers.begin(), risers.end());
  for (const auto& [old, piece] :
       {std::pair{run.m_leftBdryId, left}, std::pair{run.m_rightBdryId, right}, std::pair{run.m_runId, runLine}})
    if (const GCurve* curve = findSketchCurve(*this, old))
      CDUtil::setCurveEndParam(*getOther<CurveElem>(old), 1,
                               curve->getEndParam(1) + getParamSpan(findSketchCurve(*this, piece)));
  if (const GCurve* curve = findSketchCurve(*this, run.m_runId)) run.m_runLength = curve->approxLength();
  noteLinesBeside(run);
  return run.m_runId;
}

std::array<XYZ, 2> Stairs_Legacy::computeRiserEnds(int position, const RunBoundaryInfo& run,
                                                   const GCurve& runCurve) const {
  // All but the first are laid back from the end.
  const double step = run.m_actualTreadLength / vecLength(runCurve.firstDerivative(runCurve.getEndParam(0)));
  const double param = position == 0 ? runCurve.getEndParam(0)
                                     : runCurve.getEndParam(1) - (run.m_orderedRiserIds.count() - 1 - position) * step;
  const XYZ middle = runCurve.evaluate(param), toLeft = vecCross(zAxis, runCurve.unitTangent(param)) * (getWidth() / 2);
  return {middle + toLeft, middle - toLeft};
}

Err Stairs_Legacy::constrainedPoint(const CurveElem* runLine, XYZ& point, double, int end) const {
  const GCurve* curve = runLine ? runLine->getGeomCurve() : nullptr;
  if (!curve || end == -1) return ErrCode::ok;
  const std::optional<CurveProjection> foot = curve->projectPoint(point);
  if (!foot) return ErrCode::notApplicable;
  if (getNumRuns() < 2) return ErrCode::ok;
  point = foot->point;
  const double depth = getTreadDepth(), length = curve->approxLength(), at = curve->normalisedParam(foot->param);
  if (depth < almostZero || length < almostZero) return ErrCode::ok;
  const double share = std::max(1, truncQuotient((end == 1 ? at : 1 - at) * length, depth, 0.5)) * depth / length;
  point = curve->evaluate(end == 1 ? share : 1 - share, true);
  return ErrCode::ok;
}

// -- Runs and lines that are drawn anew

void Stairs_Legacy::bringBackRuns() {
  for (const CurveElem* runLine : getSketchLines(StairsCurveData::Run)) {
    const GCurve* curve = runLine->getGeomCurve();
    if (findRunIdx(runLine->getId()) >= 0 || !curve || curve->isTooShort()) continue;
    const auto findMiddle = [](const CurveElem* line) { return line->getGeomCurve()->evaluate(0.5, true); };
    const RunPlan plan{*curve, 1, getTreadWidth()};
    const std::array places{curve->offset(-getTreadWidth() / 2), curve->offset(getTreadWidth() / 2)};
    const auto isSide = [&](const CurveElem* line) {  // one that was drawn anew is still loose
      const StairsCurveData& data = *getStairsCurveData(line);
      return data.belongsToRun(runLine->getId()) ||
             (!data.getRunId(0).isValid() && std::ranges::any_of(places, [&](const Owner<GCurve>& place) {
               return place && liesOnSide(*line->getGeomCurve(), *place);
             }));
    };
    Arr<CurveElem*> sides = getSketchLines(StairsCurveData::Boundary);
    std::erase_if(sides, std::not_fn(isSide));
    const auto findOn = [&](int side) {  // 1 for the left, -1 for the right
      return std::ranges::find_if(sides,
                                  [&](const CurveElem* line) { return plan.findAside(findMiddle(line)) * side > 0; });
    };
    const auto left = findOn(1), right = findOn(-1);
    if (left == sides.end() || right == sides.end()) continue;

    std::map<double, ElementId> risers;  // by their places
    for (const CurveElem* riser : getSketchLines(StairsCurveData::Riser))
      if (!findRunOfRiser(riser->getId()) && std::ranges::all_of(riser->getGeomCurve()->getEnds(), [&](const XYZ& end) {
            return std::ranges::any_of(sides, [&](const CurveElem* side) {
              return side->getGeomCurve()->closestPoint(end, false).distance <= drawingTolerance;
            });
          }))
        risers.emplace(plan.findTread(findMiddle(riser)), riser->getId());
    if (risers.size() < 2) continue;
    Arr<ElementId> ids;
    for (const auto& [place, riser] : risers) ids.append(riser);
    addRun(runLine->getId(), (*left)->getId(), (*right)->getId(), ids, false);

    // The boundaries of a finished sketch are numbered from the top. Those that were drawn anew have no number.
    const auto added = m_runBdryMap.end() - 1;
    const auto isAbove = [&](const RunBoundaryInfo& run) {
      for (const auto side : {&RunBoundaryInfo::m_leftBdryId, &RunBoundaryInfo::m_rightBdryId})
        if (const Arr<CurveElem*> both = findSketchLines(*this, {run.*side, (*added).*side}); both.count() == 2)
          if (const int number = getCurveElemRunIndex(*both[0]), own = getCurveElemRunIndex(*both[1]);
              std::min(number, own) >= 0)
            return number < own;
      return run.m_runId > added->m_runId;
    };
    const auto next = std::ranges::find_if(m_runBdryMap.begin(), added, isAbove);
    std::rotate(next, added, m_runBdryMap.end());
  }
}

void Stairs_Legacy::tieLinesInPlace() {
  for (RunBoundaryInfo& run : m_runBdryMap) {
    const GCurve* runCurve = findSketchCurve(*this, run.m_runId);
    if (!runCurve || runCurve->isTooShort()) continue;
    const auto tie = [&](int type, const auto& isInPlace) {
      Arr<ElementId> tied;
      for (CurveElem* line : getSketchLines(type)) {
        if (getStairsCurveData(line)->getRunId(0).isValid() || !isInPlace(*line->getGeomCurve())) continue;
        preTouchElement();
        setCurveRunIds(*line, run.m_runId, invalidElementId);
        tied.append(line->getId());
      }
      return tied;
    };
    const double half = getTreadWidth() / 2;
    for (const bool isLeft : {true, false}) {
      ElementId &own = isLeft ? run.m_leftBdryId : run.m_rightBdryId,
                &other = isLeft ? run.m_rightBdryId : run.m_leftBdryId;
      const Owner<GCurve> place = runCurve->offset(isLeft ? -half : half);
      if (!place || findLineOfRun(*this, own, run.m_runId)) continue;
      const Arr<ElementId> sides =
          tie(StairsCurveData::Boundary, [&](const GCurve& curve) { return liesOnSide(curve, *place); });
      if (sides.empty() || std::ranges::count(sides, own)) continue;
      if (other == sides.front()) other = own;  // the sketch was mirrored
      own = sides.front();
    }
    const RunPlan plan = planRun(*this, run, *runCurve);
    for (int tread = 0; tread <= plan.treads; ++tread) {
      const GLine place(plan.evaluate({.treads = double(tread), .side = 1}),
                        plan.evaluate({.treads = double(tread), .side = -1}));
      for (ElementId riser :
           tie(StairsCurveData::Riser, [&](const GCurve& curve) { return isRiserAt(curve, place); })) {
        if (findRunOfRiser(riser)) continue;
        const auto next = std::ranges::find_if(run.m_orderedRiserIds, [&](ElementId id) {
          const GCurve* other = findSketchCurve(*this, id);
          return other && plan.findTread(other->evaluate(0.5, true)) > tread;
        });
        run.m_orderedRiserIds.insert(next, riser);
      }
    }
  }
}

// -- Landings

int Stairs_Legacy::createLanding(ElementId nextLeft, ElementId nextRight, ElementId nextRunLine,
                                 OwnerArr<GCurve>* boundaries, OwnerArr<GCurve>* centerLines, int runIndex) const {
  const RunBoundaryInfo* run = getRunInfo(runIndex);
  if (!run) return 0;
  RunBoundaryInfo next;
  next.m_runId = nextRunLine;
  next.m_leftBdryId = nextLeft;
  next.m_rightBdryId = nextRight;
  Owner<LandingCurves> landing =
      makeLanding(*this, run->m_runId, nextRunLine, findRunEnd(*this, *run, 1), findRunEnd(*this, next, 0));
  if (!landing) return 0;
  const int onTheLeft = landing->getLeftBoundaryCurveNumber();
  if (boundaries) *boundaries = landing->relinquishAllBoundary();
  if (centerLines) *centerLines = landing->relinquishCenterLines();
  return onTheLeft;
}

Owner<LandingCurves> Stairs_Legacy::layOutLanding(const LandingSide& side) const {
  const int index = findRunIdx(side.runLine);
  const RunBoundaryInfo *run = getRunInfo(index), *next = getRunInfo(index + 1);
  if (!run || !next) return nullptr;
  const auto findEnd = [&](const RunBoundaryInfo& of, int end) {
    RunEndRecord record = findRunEnd(*this, of, end);
    const std::size_t own = !side.isLeft;
    record.points[1 - own] =
        record.points[own] + vecCross(zAxis, record.directions[own]) * (side.isLeft ? -getWidth() : getWidth());
    record.directions[1 - own] = record.directions[own];
    return record;
  };
  return makeLanding(*this, side.runLine, next->m_runId, findEnd(*run, 1), findEnd(*next, 0));
}

bool Stairs_Legacy::hasLandingsToLayOut() const {
  return getSketch() && std::ranges::any_of(m_atRest.landings, [&](const auto& landing) {
           return landing.second.isDriven && !areLaidOut(*this, landing.first, landing.second);
         });
}

void Stairs_Legacy::convertStairsGLinesToCurveElems(ADocument*) {
  Sketch* sketch = getSketch();
  if (!sketch) return;
  for (RunBoundaryInfo& run : getRunArrForWrite())
    for (const auto& curve : std::exchange(run.m_landingCenterLine, {}))
      if (curve) sketch->addCurve(curve->copy());
}

// -- Steps

const StairsRunGStep* Stairs_Legacy::getRunGStep(ElementId runLine) const {
  return findRunLineGStep<StairsRunGStep>(getGeomSteps(), runLine);
}

const StairsRunLengthGStep* Stairs_Legacy::getRunLengthGStep(ElementId runLine) const {
  return findRunLineGStep<StairsRunLengthGStep>(getGeomSteps(), runLine);
}

Atom Stairs_Legacy::getRunGStepAtom(ElementId runLine) const { return getAtomOfRunStep(getRunGStep(runLine)); }

Atom Stairs_Legacy::getRunLengthGStepAtom(ElementId runLine) const {
  return getAtomOfRunStep(getRunLengthGStep(runLine));
}

void Stairs_Legacy::removeRunGeomSteps(ElementId runLine) {
  if (const GeomStep* step = getRunGStep(runLine)) getGeomStepsForWrite().removeGStep(step->getNumber());
  if (const GeomStep* step = getRunLengthGStep(runLine)) getGeomStepsForWrite().removeGStep(step->getNumber());
}

// -- Stringers

bool Stairs_Legacy::hasAnyStringers() const {
  const StairsAttributes* type = findType();
  return type && std::abs(type->getStringerThickness()) > almostZero &&
         std::abs(type->getStringerHeight()) > almostZero && type->getStringerPosition() != 0;
}

bool Stairs_Legacy::hasStringer(StairsStringerPosition position) const {
  if (!hasAnyStringers()) return false;
  using enum StairsStringerPosition;
  const auto sides = StairsAttributes::getStringerSides(findType()->getStringerPosition());
  return position == Left ? sides.left : position == Middle ? sides.middle : position == Right && sides.right;
}

int Stairs_Legacy::findStringerCurveOverride(ElementId line) const {
  return StairsStringerCurveUtils::findStringerCurveOverride(m_stringerCurveOverrides, line);
}

Err Stairs_Legacy::getStringerCurveOverride(ElementId line, int* slopeType, double* height) const {
  return StairsStringerCurveUtils::getStringerCurveOverride(m_stringerCurveOverrides, line, slopeType, height);
}

void Stairs_Legacy::setStringerCurveOverride(ElementId line, int slopeType, double height) {
  preTouchElement();
  StairsStringerCurveUtils::setStringerCurveOverride(m_stringerCurveOverrides, line, slopeType, height);
  markAtomTouched(LegacyStairsAtom::stringerOverrides);
}

const Geometry* Stairs_Legacy::getClosedStringerGeom() const {
  return getStairsSym_Legacy() ? getStairsSym_Legacy()->getClosedStringerGeom() : nullptr;
}

const crs::Set<int>* Stairs_Legacy::getFaceTagsOfInterestToRebar() const {
  return getStairsSym_Legacy() ? getStairsSym_Legacy()->getFaceTagsOfInterestToRebar() : nullptr;
}
