#include "legacy/stairs/SketchLines.h"

#include "Tarvek/Vectors.h"
#include "curves/CurvePlacement.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "layout/SketchCurves.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "stairs/component/RiserMeetings.h"
#include "stairs/component/StairsCurveData.h"

Arr<CurveElem*> findSketchLines(const Element& user, const Arr<ElementId>& ids) {
  Arr<CurveElem*> lines;
  for (ElementId id : ids)
    if (auto* line = user.getOther<CurveElem>(id); line && line->getGeomCurve()) lines.append(line);
  return lines;
}

const GCurve* findSketchCurve(const Element& user, ElementId line) {
  const ControlledDocAccess access = user.getDocAccess();
  return getSketchGeomCurve(&access, line);
}

CurveMeetings StairsStringerRailUtil::intersectWithCurveElems(const ControlledDocAccess& access,
                                                              const Arr<ElementId>& lines, const GCurve& curve) {
  Owner<GCurve> moved = curve.copy();
  for (ElementId id : lines)
    if (const GCurve* line = getSketchGeomCurve(&access, id)) {
      moveCurveToElevation(*moved, line->getEnd(0).z);
      if (CurveMeetings meetings = findDrawnMeetings(*moved, *line); meetings.count()) return meetings;
    }
  return {};
}

// -- Marks

const StairsCurveData* getStairsCurveData(const CurveElem* line) {
  return line ? as<StairsCurveData>(line->getUserData()) : nullptr;
}

StairsCurveData* getStairsCurveDataForWrite(CurveElem* line) {
  return const_cast<StairsCurveData*>(getStairsCurveData(line));  // its setters announce what they change
}

const CurveElem* findLineOfRun(const Element& user, ElementId line, ElementId runLine) {
  const auto* found = user.getOther<CurveElem>(line);
  const StairsCurveData* data = getStairsCurveData(found);
  return data && data->belongsToRun(runLine) ? found : nullptr;
}

void setCurveElemRunAndSide(CurveElem& line, int runIndex, bool isLeft) {
  setCurveElemRunIndex(line, runIndex);
  if (StairsCurveData* data = getStairsCurveDataForWrite(&line)) data->setBoundarySide(!isLeft);
}

void setCurveElemIsRiser(CurveElem& line, bool isRiser) {
  if (StairsCurveData* data = getStairsCurveDataForWrite(&line)) data->setCurveOrientation(isRiser);
}

void setCurveElemRunIndex(CurveElem& line, int runIndex) {
  if (StairsCurveData* data = getStairsCurveDataForWrite(&line)) data->setRiserNum(runIndex);
}

void setCurveElemRiserNumber(CurveElem& line, int number) {
  if (StairsCurveData* data = getStairsCurveDataForWrite(&line)) data->setRiserSegmentNum(number);
}

int getCurveElemRunAndSide(const CurveElem& line, bool* isLeft) {
  const StairsCurveData* data = getStairsCurveData(&line);
  if (isLeft) *isLeft = !data || data->getBoundarySide() == 0;
  return getCurveElemRunIndex(line);
}

bool isCurveElemRiser(const CurveElem& line) {
  return getStairsCurveData(&line) && getStairsCurveData(&line)->getCurveOrientation();
}

int getCurveElemRunIndex(const CurveElem& line) {
  return getStairsCurveData(&line) ? getStairsCurveData(&line)->getRiserNum() : 0;
}

// -- Chains of risers

RiserJoins countRiserJoinsAtEnd(const CurveElem& riser, int end) {
  RiserJoins joins;
  for (const EndInfo& joined : riser.getCurveDriver()->getElemsAtControlJoin(end)) {
    const auto* other = riser.getOther<CurveElem>(joined.id);
    if (!other || other == &riser) continue;
    const int type = StairsCurveData::getStairsCurveType(*other);
    if (type == StairsCurveData::Boundary) return {};
    if (type == StairsCurveData::Riser)
      joins = {joins.count + 1, joined};
    else if (type != StairsCurveData::Run && type != StairsCurveData::Unseen)
      warn("Invalid Curve Type in stairs");
  }
  return joins;
}

namespace {

using RiserLines = Arr<CurveElem*>;  // of one riser, head to tail

// The lines that follow the first one, which all leave the list. With `turn` they are made to run one way.
RiserLines takeRiserChain(CurveElem* line, Arr<CurveElem*>& remaining, bool turn) {
  RiserLines chain;
  for (;;) {
    chain.append(line);
    std::erase(remaining, line);
    const RiserJoins joins = countRiserJoinsAtEnd(*line, 1);
    line = joins.count == 1 ? line->getOther<CurveElem>(joins.last.id) : nullptr;
    if (!std::ranges::count(remaining, line)) return chain;
    if (turn && joins.last.end != 0) line->flipCurveWithJoins();
  }
}

// Single lines and chains; lines at a branching are left out.
Arr<RiserLines> collectTurnedRisers(const Arr<CurveElem*>& lines) {
  Arr<RiserLines> risers;
  Arr<CurveElem*> remaining = lines;
  for (CurveElem* line : lines) {
    const int before = countRiserJoinsAtEnd(*line, 0).count, behind = countRiserJoinsAtEnd(*line, 1).count;
    if (before + behind > 1 || !std::ranges::count(remaining, line)) continue;
    if (before) line->flipCurveWithJoins();
    risers.append(takeRiserChain(line, remaining, true));
  }
  return risers;
}

struct RiserFoot {
  int index = 0;
  double param = 0, riserParam = 0;
  // The records of a boundary stand from its end to its start.
  bool liesBefore(const RiserFoot& other) const {
    return index != other.index ? index > other.index : param < other.param;
  }
};

std::optional<RiserFoot> findPlaceOnBoundary(const CurveElem& riser, const Arr<BdryCurveInfo>& boundary, bool bounded,
                                             bool extend) {
  RiserFoot place;
  if (StairsRailingGRepConstructionUtils::intersectRiserWithBoundaries(riser.getGeomCurve(), boundary, {}, &place.index,
                                                                       nullptr, &place.riserParam, nullptr,
                                                                       &place.param, nullptr, bounded, extend))
    return {};
  BdryCurveInfo::normalizeParam(place.param, boundary[place.index]);
  return place;
}

// Where a riser meets the two boundaries.
struct RiserSpan {
  RiserFoot from, to;
  bool isReversed = false;
};

std::optional<RiserSpan> findRiserSpan(const RiserLines& riser, const Arr<BdryCurveInfo>& from,
                                       const Arr<BdryCurveInfo>& to, bool bounded, bool extend) {
  const auto span = [&](bool reversed, bool isBounded) -> std::optional<RiserSpan> {
    const auto start = findPlaceOnBoundary(reversed ? *riser.back() : *riser.front(), from, isBounded, extend);
    const auto end = findPlaceOnBoundary(reversed ? *riser.front() : *riser.back(), to, isBounded, extend);
    if (!start || !end) return {};
    return RiserSpan{*start, *end, riser.count() == 1 ? start->riserParam > end->riserParam : reversed};
  };
  // The carrier of an end segment meets both boundaries, so the segments as drawn are asked first.
  for (bool isBounded : {true, bounded})
    for (bool reversed : {false, true})
      if (const auto found = span(reversed, isBounded)) return found;
  return {};
}

// Between the sides of its own run, where it has one: those of other flights may pass the ends of a riser, too.
std::optional<RiserSpan> findSpanInOwnRun(const RiserLines& riser, const Stairs_Legacy& stairs,
                                          const Arr<BdryCurveInfo>& from, const Arr<BdryCurveInfo>& to, bool extend) {
  const RunBoundaryInfo* run = stairs.findRunOfRiser(riser.front()->getId());
  if (!run) return {};
  const std::array ends{riser.front()->getGeomCurve()->getEnd(0), riser.back()->getGeomCurve()->getEnd(1)};
  const int side = findSideBesideRiser(from, stairs, *run, ends),
            otherSide = findSideBesideRiser(to, stairs, *run, ends);
  if (side < 0 || otherSide < 0) return {};
  std::optional<RiserSpan> span = findRiserSpan(riser, {from[side]}, {to[otherSide]}, true, extend);
  if (span) span->from.index = side, span->to.index = otherSide;
  return span;
}

// Flights without a well between them have these sides on one line, which runs both ways: a riser there tells nothing,
// unless no other one does.
std::optional<bool> findWhetherFirstIsLeft(const Arr<RiserLines>& risers, const Arr<BdryCurveInfo>& first,
                                           const Arr<BdryCurveInfo>& second, bool bounded) {
  std::optional<bool> doubtful;
  for (const RiserLines& riser : risers) {
    const auto span = findRiserSpan(riser, first, second, bounded, false);
    if (!span) continue;
    const XYZ from = first[span->from.index].m_pCurve->evaluate(span->from.param);
    const XYZ across = asUnitOrZero(second[span->to.index].m_pCurve->evaluate(span->to.param) - from);
    bool isLeft = false, isRight = false;
    for (const BdryCurveInfo& piece : first)
      if (const CurveNearest at = piece.m_pCurve->closestPoint(from, false); at.distance <= drawingTolerance) {
        const double toTheRight = vecDot(vecCross(piece.m_pCurve->unitTangent(at.param), zAxis), across);
        isLeft |= toTheRight > drawingTolerance;
        isRight |= toTheRight < -drawingTolerance;
      }
    if (isLeft != isRight) return isLeft;
    if (isLeft && !doubtful)
      doubtful = vecDot(vecCross(first[span->from.index].m_pCurve->unitTangent(span->from.param), zAxis), across) > 0;
  }
  return doubtful;
}

}  // namespace

void buildMultiSegmentRisers(const ControlledDocAccess& access, Arr<CurveElem*>& lines,
                             Arr<MultiSegmentCurve>& risers) {
  std::erase(lines, nullptr);
  for (CurveElem* line : Arr<CurveElem*>(lines)) {
    if (countRiserJoinsAtEnd(*line, 0).count != 0 || countRiserJoinsAtEnd(*line, 1).count != 1 ||
        !std::ranges::count(lines, line))
      continue;
    const RiserLines chain = takeRiserChain(line, lines, false);
    MultiSegmentCurve& riser = risers.emplace_back(access);
    for (const CurveElem* member : chain) {
      SegmentCurve& segment = riser.m_segmentCurve.emplace_back();
      segment.m_segId = member->getId();
      segment.m_segNumber = riser.m_segmentCurve.count() - 1;
    }
    riser.m_pChordCurve =
        makeOwner<GLine>(chain.front()->getGeomCurve()->getEnd(0), chain.back()->getGeomCurve()->getEnd(1));
  }
}

std::optional<bool> determineIfLeadBoundaryIsLeftComplex(const Arr<CurveElem*>& risers, const Arr<BdryCurveInfo>& first,
                                                         const Arr<BdryCurveInfo>& second, bool unbounded) {
  return findWhetherFirstIsLeft(collectTurnedRisers(risers), first, second, !unbounded);
}

std::optional<bool> isLeadBoundaryLeftSimple(const Arr<CurveElem*>& risers, const Arr<BdryCurveInfo>& first,
                                             const Arr<BdryCurveInfo>& second) {
  Arr<RiserLines> singles;
  for (CurveElem* line : risers) singles.append({line});
  return findWhetherFirstIsLeft(singles, first, second, true);
}

int findSideBesideRiser(const Arr<BdryCurveInfo>& boundary, const Stairs_Legacy& stairs, const RunBoundaryInfo& run,
                        const std::array<XYZ, 2>& riserEnds) {
  int nearest = -1;
  double least = std::numeric_limits<double>::max();
  for (int i = 0; i < boundary.count(); ++i)
    for (const XYZ& end : riserEnds)
      if (const double distance = boundary[i].m_pCurve->closestPoint(end, false).distance;
          distance < least && stairs.isSideOfRun(run, boundary[i].m_id)) {
        least = distance;
        nearest = i;
      }
  return nearest;
}

RiserOrientation orientRiserCurves(const Arr<CurveElem*>& risers, const Stairs_Legacy& stairs,
                                   const Arr<BdryCurveInfo>& from, const Arr<BdryCurveInfo>& to, bool extend) {
  std::optional<RiserSpan> lowest, highest;
  for (const RiserLines& riser : collectTurnedRisers(risers)) {
    auto span = findSpanInOwnRun(riser, stairs, from, to, extend);
    if (!span) span = findRiserSpan(riser, from, to, riser.count() == 1, extend);
    if (!span) return {.failingRiser = riser.front()->getId()};
    if (span->isReversed)
      for (CurveElem* line : riser) line->flipCurveWithJoins();
    if (!lowest || span->from.liesBefore(lowest->from)) lowest = span;
    if (!highest || highest->from.liesBefore(span->from)) highest = span;
  }
  return {.boundariesAreOpposed = lowest && highest->to.liesBefore(lowest->to)};
}
