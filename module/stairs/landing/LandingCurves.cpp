#include "stairs/landing/LandingCurves.h"

#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Orbisk/Relations.h"
#include "curves/RedrawnCurves.h"
#include "frame/Warn.h"
#include "stairs/landing/LandingCurvesCreationParams.h"
#include "stairs/landing/PlanRay.h"

namespace {
// Turns of the walking direction, radians.
constexpr double maxSimpleTurn = 0.0017453292519943279;  // 0.1 degree
constexpr double maxLShapeTurn = 1.5725416560468892;     // 90.1 degrees
constexpr double maxFullTurn = 3.1433379828417842;       // 180.1 degrees; beyond, the turn is one to the other side
constexpr double maxPathTurn = 1.570796326794895;        // between a run and the landing path

Owner<LandingCurves> createEdges(const LandingCurvesCreationParams& params, Owner<GLine>* correctedInnerMiddleLine) {
  const auto runEnds = params.prepareRunEndInfo();
  if (!runEnds) return {};
  const auto arc = params.prepareArcRunEndInfo();
  return LandingCurves::create(*runEnds, arc ? &*arc : nullptr, params.getUShapeInnerMiddleLine(),
                               params.getUShapeOuterMiddleLine(), correctedInnerMiddleLine);
}

constexpr CurveId numPlaces = 3, firstOfProlonging = firstCurveName + 2 * numPlaces,
                  firstOfRisers = firstOfProlonging + 4;

// Each curve of the outline has a name of its own, which it keeps whatever curves the other sides get. In a mirrored
// landing the sides change places.
struct CurveNames {
  bool mirrored;

  std::vector<CurveId> ofSide(std::size_t side, const std::vector<EdgePlace>& places) const {
    std::vector<CurveId> names;
    for (const EdgePlace place : places)
      names.push_back(firstCurveName + numPlaces * (CurveId(side) ^ CurveId(mirrored)) + static_cast<CurveId>(place));
    return names;
  }
  // The lines that prolong a riser bring the number of their end, the curves between them none.
  std::vector<CurveId> ofEndLine(const OwnerArr<GCurve>& line, int runIndex) const {
    const auto isOfRiser = [](const auto& curve) { return curve->getId() == noCurveId; };
    const auto count = static_cast<CurveId>(std::ranges::count_if(line, isOfRiser));
    std::vector<CurveId> names;
    CurveId number = 0;
    for (const auto& curve : line)
      if (isOfRiser(curve)) {
        names.push_back(firstOfRisers + 2 * (mirrored ? count - 1 - number : number) + CurveId(runIndex));
        ++number;
      } else {
        names.push_back(firstOfProlonging + (curve->getId() ^ CurveId(mirrored)));
      }
    return names;
  }
};

// The walking direction of the riser is from left to right; backwards, from the last curve to the first. The names are
// given in the order of the curves.
void appendFlat(CurveLoop& loop, const OwnerArr<GCurve>& curves, const std::vector<CurveId>& names, bool backwards) {
  for (int i = 0; i < curves.count(); ++i) {
    const auto at = static_cast<std::size_t>(backwards ? curves.count() - 1 - i : i);
    Owner<GCurve> curve = curves[at]->copy();
    flattenCurve(*curve, 0);
    if (backwards) curve->flip();
    curve->setId(names[at]);
    loop.append(std::move(curve));
  }
}

// Numbers the curves from 0 in their order; of a mirrored landing backwards from the last right boundary curve.
void numberBoundaryCurves(CurveLoop& loop, int lastRightCurve, bool mirrored) {
  const int count = loop.numCurves();
  for (int i = 0; i < count; ++i)
    loop.getCurve(i)->setId(static_cast<CurveId>(mirrored ? (lastRightCurve - i + count) % count : i));
}

// Two runs without an edge between them meet there. When they were drawn a hair apart, their end lines are prolonged or
// shortened to their corner, unless that lies further off than the hair, as at a slight turn: then they meet in the
// middle.
void closeHair(RunEndRecord& previous, RunEndRecord& current, std::size_t side) {
  const PlanRay previousEnd{previous.points[side], previous.riserDirection()};
  const PlanRay currentEnd{current.points[side], current.riserDirection()};
  const auto corner = meet(previousEnd, currentEnd);
  const bool isNear = corner && std::max(std::abs(corner->onFirst), std::abs(corner->onSecond)) <=
                                    vecDist(previousEnd.point, currentEnd.point);
  previous.points[side] = current.points[side] =
      isNear ? previousEnd.at(corner->onFirst) : (previousEnd.point + currentEnd.point) / 2;
}

// Between the risers of the two runs, whichever way round.
double turnOf(const CurveLoop& outline) {
  XYZ risers[2];
  for (const auto& curve : outline.getCurveArray())
    if (curve->getId() >= firstOfRisers)
      risers[(curve->getId() - firstOfRisers) % 2] += curve->getEnd(1) - curve->getEnd(0);
  return vecAngle(risers[0], risers[1]);
}

std::vector<RedrawnCurve> edgesOfSide(const CurveLoop& outline, CurveId side) {
  std::vector<RedrawnCurve> edges;
  for (const auto& curve : outline.getCurveArray())
    if ((curve->getId() - firstCurveName) / numPlaces == side) edges.emplace_back(*curve);
  return edges;
}

bool isSoundBoundary(const CurveLoop& loop) {
  for (int i = 0; i < loop.numCurves(); ++i) {
    if (loop.getCurve(i)->isTooShort()) return false;
    // Flights that lie on each other end on one line, though it may be drawn as two.
    for (int k = 0; k < i; ++k)
      if (!findDrawnOverlaps(*loop.getCurve(k), *loop.getCurve(i)).empty()) return false;
  }
  OwnerArr<CurveLoop> loops;
  loops.append(loop.copy());
  return !checkAndFlipCurveLoops(loops);
}
}  // namespace

std::vector<std::pair<CurveId, CurveId>> findNamesOfTurnedSides(const CurveLoop& before, const CurveLoop& after) {
  if (std::abs(turnOf(after) - turnOf(before)) < maxSimpleTurn) return {};
  std::vector<std::pair<CurveId, CurveId>> names;
  for (CurveId name = firstCurveName; name < firstOfProlonging; ++name) names.emplace_back(name, name);
  for (const CurveId side : {0, 1})
    for (const auto& [old, now] : matchRedrawnCurves(edgesOfSide(before, side), edgesOfSide(after, side)))
      std::swap(names[old - firstCurveName].second,
                std::ranges::find(names, now, &std::pair<CurveId, CurveId>::second)->second);
  return names;
}

std::vector<std::pair<CurveId, CurveId>> findNamesOfExchangedRuns(const CurveLoop& outline) {
  std::vector<std::pair<CurveId, CurveId>> names;
  for (const auto& [first, end] : {std::pair(firstCurveName, firstOfProlonging), {firstOfProlonging, firstOfRisers}})
    for (CurveId name = first; name < end; ++name) names.emplace_back(name, first + end - 1 - name);
  for (const CurveId run : {0, 1}) {
    const auto isOfRiser = [&](const auto& curve) {
      return curve->getId() >= firstOfRisers && (curve->getId() - firstOfRisers) % 2 == run;
    };
    const auto count = static_cast<CurveId>(std::ranges::count_if(outline.getCurveArray(), isOfRiser));
    for (CurveId i = 0; i < count; ++i)
      names.emplace_back(firstOfRisers + 2 * i + run, firstOfRisers + 2 * (count - 1 - i) + 1 - run);
  }
  return names;
}

Owner<LandingCurves> LandingCurves::create(const LandingCurvesCreationParams& params,
                                           Owner<GLine>* correctedInnerMiddleLine) {
  auto curves = createEdges(params, correctedInnerMiddleLine);
  if (!curves) return {};
  if (params.needRecalculatingLandingPath()) {
    Owner<GLine> ignored;
    auto withoutOffsets = createEdges(params.createCreationParamsForRecalculatingLandingPath(), &ignored);
    if (!withoutOffsets) return {};
    curves->m_centerLines = withoutOffsets->relinquishCenterLines();
  }
  if (!curves->computeLandingPath() || !curves->computeLandingBoundary(params)) return {};
  return curves;
}

Owner<LandingCurves> LandingCurves::create(const RunEndInfo& runEndInfo, const ArcRunEndInfo* arcRunEndInfo,
                                           const GLine* innerMiddleLine, const GLine* outerMiddleLine,
                                           Owner<GLine>* correctedInnerMiddleLine, const SmallestOfLanding& smallest) {
  if (!innerMiddleLine != !outerMiddleLine) return warnAnd("invalid parameter", Owner<LandingCurves>());
  Owner<LandingCurves> curves(new LandingCurves(runEndInfo, arcRunEndInfo, innerMiddleLine, outerMiddleLine, smallest));
  if (!curves->createOrCalcLanding(correctedInnerMiddleLine)) return {};
  return curves;
}

LandingCurves::LandingCurves(const RunEndInfo& runEndInfo, const ArcRunEndInfo* arcRunEndInfo,
                             const GLine* innerMiddleLine, const GLine* outerMiddleLine,
                             const SmallestOfLanding& smallest)
    : m_smallest(smallest),
      m_oInnerMiddleLine(CopyingOwner<GLine>::copyOf(innerMiddleLine)),
      m_oOuterMiddleLine(CopyingOwner<GLine>::copyOf(outerMiddleLine)),
      m_runEndInfo(runEndInfo) {
  if (arcRunEndInfo) m_arcRunEndInfo = *arcRunEndInfo;
  for (GLine* line : {m_oInnerMiddleLine.get(), m_oOuterMiddleLine.get()})
    if (line) flattenCurve(*line, 0);
  m_type = computeLandingType();
  if (m_type != LandingType::UShape) m_oInnerMiddleLine = m_oOuterMiddleLine = nullptr;
}

Owner<CurveLoop> LandingCurves::copyBoundaryWithNames() const {
  if (!m_oLandingBoundaryLoop) return nullptr;
  Owner<CurveLoop> named = m_oLandingBoundaryLoop->copy();
  for (auto& curve : named->getCurveArray()) curve->setId(m_curveNames[curve->getId()]);
  return named;
}

OwnerArr<GCurve> LandingCurves::relinquishAllBoundary() {
  OwnerArr<GCurve> curves = relinquishLeftBoundary();
  for (auto& curve : relinquishRightBoundary()) curves.append(std::move(curve));
  return curves;
}

LandingType LandingCurves::computeLandingType() const {
  if (m_arcRunEndInfo) return LandingType::Arc;
  double turn = vecAngle(m_runEndInfo.previousRunEnd.runDirection(), m_runEndInfo.currentRunEnd.runDirection(), zAxis);
  if (turn > maxFullTurn) turn = twoPi - turn;
  if (turn < maxSimpleTurn) return LandingType::Simple;
  return turn < maxLShapeTurn ? LandingType::LShape : LandingType::UShape;
}

bool LandingCurves::createOrCalcLanding(Owner<GLine>* correctedInnerMiddleLine) {
  switch (m_type) {
    case LandingType::Simple:
      return createOrCalcSimpleLanding();
    case LandingType::LShape:
      return createOrCalcLShapeLanding();
    case LandingType::UShape:
      return createOrCalcUShapeLanding(correctedInnerMiddleLine);
    case LandingType::Arc:
      return createOrCalcArcLanding();
  }
  return false;
}

// An edge that steps outwards does so at the previous run's end, one that steps inwards at the current run's start.
bool LandingCurves::createOrCalcSimpleLanding() {
  const RunEndRecord &previous = m_runEndInfo.previousRunEnd, &current = m_runEndInfo.currentRunEnd;
  const std::array<XYZ, 2> steps{current.points[0] - previous.points[0], current.points[1] - previous.points[1]};
  if (vecLength(steps[0]) < almostZero && vecLength(steps[1]) < almostZero) return true;

  const XYZ across = current.riserDirection(), along = current.runDirection();
  bool bothStep = true;
  for (const std::size_t side : {0, 1}) {
    const XYZ &from = previous.points[side], &to = current.points[side];
    const double outwards = vecDot(steps[side], across) * (side ? 1 : -1);
    if (std::abs(outwards) <= almostZero) {
      makeSide(side, {from, to}, {EdgePlace::between});
      bothStep = false;
    } else {
      const XYZ first = outwards > 0 ? across : along;
      makeSide(side, {from, from + first * vecDot(steps[side], first), to},
               outwards > 0 ? std::vector{EdgePlace::atPreviousRun, EdgePlace::between}
                            : std::vector{EdgePlace::between, EdgePlace::atCurrentRun},
               vecLength(steps[side]) < m_smallest.step ? m_smallest.edge : m_smallest.step);
    }
  }

  const XYZ from = previous.middle(), to = current.middle(), half = along * (vecDot(steps[0], along) / 2);
  const bool stepsAside = bothStep && std::abs(vecDot(to - from, across)) >= shortCurveTolerance;
  m_centerLines = stepsAside ? makePolyline({from, from + half, to - half, to}) : makePolyline({from, to});
  return true;
}

bool LandingCurves::createOrCalcLShapeLanding() {
  const RunEndRecord &previous = m_runEndInfo.previousRunEnd, &current = m_runEndInfo.currentRunEnd;
  bool hasCorner = false;
  for (const std::size_t side : {0, 1}) {
    const PlanRay arriving{previous.points[side], previous.directions[side]};
    const PlanRay leaving{current.points[side], current.directions[side]};
    const auto corner = meet(arriving, leaving);
    if (corner && corner->onFirst >= minCornerDistance && corner->onSecond <= -minCornerDistance) {
      makeSide(side, {arriving.point, arriving.at(corner->onFirst), leaving.point},
               {EdgePlace::atPreviousRun, EdgePlace::atCurrentRun});
      hasCorner = true;
    } else {
      // It goes on for the edge along the run with which it is more in line.
      const XYZ step = leaving.point - arriving.point;
      const bool followsCurrentRun = vecDot(step, leaving.direction - arriving.direction) > drawingTolerance;
      makeSide(side, {arriving.point, leaving.point},
               {followsCurrentRun ? EdgePlace::atCurrentRun : EdgePlace::atPreviousRun}, m_smallest.edge);
    }
  }

  const PlanRay arriving{previous.middle(), previous.runDirection()}, leaving{current.middle(), current.runDirection()};
  const auto turn = meet(arriving, leaving);
  const bool turns =
      hasCorner && turn && turn->onFirst >= shortCurveTolerance && turn->onSecond <= -shortCurveTolerance;
  m_centerLines = turns ? makePolyline({arriving.point, arriving.at(turn->onFirst), leaving.point})
                        : makePolyline({arriving.point, leaving.point});
  return true;
}

void LandingCurves::makeSide(std::size_t side, const std::vector<XYZ>& corners, const std::vector<EdgePlace>& places,
                             double shortest) {
  m_boundaryCurves[side] = makePolyline(corners, shortest);
  m_edgePlaces[side].clear();
  for (const auto& edge : m_boundaryCurves[side]) {
    const XYZ middle = edge->evaluate(0.5, true);
    const auto distanceTo = [&](EdgePlace place) {
      const auto i = static_cast<std::size_t>(std::ranges::find(places, place) - places.begin());
      return vecDist(middle, (corners[i] + corners[i + 1]) / 2);
    };
    m_edgePlaces[side].push_back(*std::ranges::min_element(places, {}, distanceTo));
  }
}

bool LandingCurves::createOrCalcArcLanding() {
  const ArcRunEndInfo& arc = *m_arcRunEndInfo;
  const double toTheRight = vecCross(arc.xAxis, arc.yAxis).z < 0 ? -1 : 1;  // left is inside a counter-clockwise arc
  const double leftRadius = arc.radius - toTheRight * (arc.width / 2 + arc.leftOffset);
  const double rightRadius = arc.radius + toTheRight * (arc.width / 2 + arc.rightOffset);
  if (leftRadius < almostZero || rightRadius < almostZero) return false;
  const auto concentric = [&](double radius) {
    return makeOwner<GArc>(arc.center, radius, arc.xAxis, arc.yAxis, arc.startAngle, arc.endAngle);
  };
  m_boundaryCurves[0].append(concentric(leftRadius));
  m_boundaryCurves[1].append(concentric(rightRadius));
  m_edgePlaces.fill({EdgePlace::between});
  m_centerLines.append(concentric(arc.radius));
  return true;
}

bool LandingCurves::computeLandingPath() {
  if (m_centerLines.empty()) return false;
  m_oLandingPathLoop = makeOwner<CurveLoop>();
  for (const auto& line : m_centerLines) m_oLandingPathLoop->appendCopy(*line);
  return !tooBigAngleBetweenRunAndLandingPath();
}

bool LandingCurves::tooBigAngleBetweenRunAndLandingPath() const {
  const XYZ start = m_oLandingPathLoop->first()->firstDerivative(0, true);
  const XYZ end = m_oLandingPathLoop->last()->firstDerivative(1, true);
  return vecAngle(start, m_runEndInfo.previousRunEnd.runDirection()) > maxPathTurn ||
         vecAngle(end, m_runEndInfo.currentRunEnd.runDirection()) > maxPathTurn;
}

// Down the left side, over the previous run's end, up the right side and back over the current run's start.
bool LandingCurves::computeLandingBoundary(const LandingCurvesCreationParams& params) {
  const OwnerArr<GCurve> runBoundary = params.getOffsetBoundaryCurves();
  if (runBoundary.empty() || doesBoundaryIntersectWithCenterLine(*params.getPreviousRunData().centerLine) ||
      doesBoundaryOverlapWithRunBoundary(runBoundary))
    return false;

  RunEndRecord previous = m_runEndInfo.previousRunEnd, current = m_runEndInfo.currentRunEnd;
  for (const std::size_t side : {0, 1})
    if (m_boundaryCurves[side].empty()) closeHair(previous, current, side);

  const CurveNames names{params.isLandingMirrored()};
  const OwnerArr<GCurve> previousEnd = params.getPreviousRunData().makeEndLine(previous),
                         currentEnd = params.getCurrentRunData().makeEndLine(current);
  auto loop = makeOwner<CurveLoop>();
  appendFlat(*loop, m_boundaryCurves[0], names.ofSide(0, m_edgePlaces[0]), true);
  appendFlat(*loop, previousEnd, names.ofEndLine(previousEnd, LandingRunData::previousRun), false);
  appendFlat(*loop, m_boundaryCurves[1], names.ofSide(1, m_edgePlaces[1]), false);
  const int lastRightCurve = loop->numCurves() - 1;
  appendFlat(*loop, currentEnd, names.ofEndLine(currentEnd, LandingRunData::currentRun), true);
  const Owner<CurveLoop> named = loop->copy();
  numberBoundaryCurves(*loop, lastRightCurve, params.isLandingMirrored());
  m_curveNames.resize(static_cast<std::size_t>(loop->numCurves()));
  for (int i = 0; i < loop->numCurves(); ++i) m_curveNames[loop->getCurve(i)->getId()] = named->getCurve(i)->getId();
  loop->updateOpenStatus();
  if (!loop->isCCW()) loop->flip();
  if (!loop->isCCW()) warn("The computed boundary curves of automatic landing is not CCW", 5);
  if (!isSoundBoundary(*loop)) return false;
  m_oLandingBoundaryLoop = std::move(loop);
  return true;
}

bool LandingCurves::doesBoundaryIntersectWithCenterLine(const GCurve& centerLine) const {
  // The run may climb along its centre line: they meet in plan.
  Owner<GCurve> path = projectCurveOnToPlane(centerLine, Plane(XYZ(), zAxis));
  if (!path) return true;
  // What a spiral has in front of its end lies most of a turn below the landing.
  if (centerLine.curveType() == CurveType::CylindricalHelix && path->getEndParams().length() > pi)
    path->setEndParam(0, path->getEndParam(1) - pi);
  for (const auto& side : m_boundaryCurves)
    for (const auto& curve : side)
      if (intersectCurves(*curve, *path).relation == CurveRelation::Points) return true;
  return false;
}

bool LandingCurves::doesBoundaryOverlapWithRunBoundary(const OwnerArr<GCurve>& runBoundary) const {
  for (const auto& side : m_boundaryCurves)
    for (const auto& curve : side)
      for (const auto& other : runBoundary)
        if (!findDrawnOverlaps(*curve, *other).empty()) return true;
  return false;
}

void flattenCurve(GCurve& curve, double elevation) {
  const double height = curve.getEnd(0).z;
  if (!doublesAlmostEqual(height, elevation)) curve.move({0, 0, elevation - height});
}

Owner<GLine> copyTransformedLine(const GLine* line, const Trf& trf) {
  auto copy = CopyingOwner<GLine>::copyOf(line);
  if (copy && copy->transform(trf)) return {};
  return copy;
}

bool areMiddleLinesEqual(const GLine* a, const GLine* b) {
  if (a == b) return true;
  if (!a || !b) return false;
  auto atSameHeight = CopyingOwner<GLine>::copyOf(b);
  flattenCurve(*atSameHeight, a->getEnd(0).z);
  return linesAreCoincidentUnbounded(*a, *atSameHeight);
}

double sumCurveLengths(const OwnerArr<GCurve>& curves, int first, int last) {
  if (last < first) return 0;
  if (!curves.isValidIndex(first) || !curves.isValidIndex(last)) return warnAnd("invalid parameters", 0.);
  double length = 0;
  for (int i = first; i <= last; ++i) {
    if (const auto& curve = curves[static_cast<std::size_t>(i)])
      length += curve->exactLengthSlowlyComputed();
    else
      warn("invalid curve.");
  }
  return length;
}
