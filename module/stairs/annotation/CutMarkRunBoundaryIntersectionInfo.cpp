#include "stairs/annotation/CutMarkRunBoundaryIntersectionInfo.h"

#include "Orbisk/Plane.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopUtils.h"
#include "curves/CutLineCrossings.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "stairs/drawing/geometry/RunGeomInfo.h"
#include "stairs/drawing/geometry/SupportGeomInfo.h"

using namespace StairsGRepUtils;

namespace {

using RunAtMark = CutMarkRunBoundaryIntersectionInfo;

const CurveLoop& outlineOf(const CurveLoop& loop) { return loop; }
const CurveLoop& outlineOf(const Face& face) { return *face.getFirstLoop(); }
std::optional<CutPieces<CurveLoop>> cutAt(const CurveLoop& line, const CurveLoop& loop) {
  return splitLoopAtCutLine(line, loop);
}
std::optional<CutPieces<Face>> cutAt(const CurveLoop& line, const Face& face) { return cutFaceByCutLine(line, face); }

std::optional<CurveLoopPosition> findOnBoundary(const CurveLoop* loop, const CurveLoopPair& boundary) {
  const auto crossing = loop ? intersectLoopWithLoopPair(*loop, boundary, true, true) : std::nullopt;
  return crossing ? std::optional(crossing->on3DLoop) : std::nullopt;
}

CurveLoopPosition beyondEnd(const CurveLoop& loop, int end) {
  CurveLoopPosition at(loop, end);
  at.param += end ? 1 : -1;
  return at;
}

}  // namespace

RunAtMark::CutMarkRunBoundaryIntersectionInfo(const RunGeomInfo& run, const CutMark& mark,
                                              const Arr<const SupportGeomInfo*>& ofLandings)
    : m_run(run), m_mark(mark) {
  if (!run.getLeftBoundary().isValid() || !run.getRightBoundary().isValid()) return;
  m_nosingEnds = findEnds(Lines::Nosings);
  m_riserEnds = findEnds(Lines::Risers);
  for (const CutLine::Enum line : {CutLine::Primary, CutLine::Secondary})
    if (mark.getStraightCutLine(line)) m_cutLines[line] = findCrossings(line);
  for (const int side : {0, 1}) {
    for (const SupportGeomInfo* support : run.getSupportGeomInfos(side))
      m_supports[support->getElementId()] = {support, side};
    for (const SupportGeomInfo* support : ofLandings)
      if (runsAlongAtCut(*support, side)) m_supports[support->getElementId()] = {support, side};
  }
}

std::optional<RunAtMark::CutLineCrossings> RunAtMark::findCrossings(CutLine::Enum line) const {
  CutLineCrossings found{extendCutLine(*m_mark.getStraightCutLine(line), shortCurveTolerance), {}, {}, {}};
  for (const int side : {0, 1}) {
    const CurveLoopPair& boundary = m_run.getBoundary(side);
    auto crossing = intersectLoopWithLoopPair(*found.straight, boundary, true, !boundary.first->isOpen());
    if (!crossing) return warnAnd("create CutMarkRunBoundaryIntersectionInfo fails", std::nullopt);
    found.atCut[side] = crossing->on3DLoop;
    found.sides[side] = cutCurveLoopPair(crossing->onPlanLoop, crossing->on3DLoop);
    found.onAllTurns[side] = std::move(crossing->allOn3DLoop);
  }
  return found;
}

// A line that misses a boundary lies before its start or beyond its end, as the last riser does under a nosing.
std::vector<RunAtMark::OnBothSides> RunAtMark::findEnds(Lines family) const {
  const Arr<const CurveLoop*> lines = getLines(family);
  std::vector<OnBothSides> ends(lines.size());
  for (std::size_t k = 0; k < lines.size(); ++k) {
    if (!lines[k]) return {};
    constexpr double reach = 0.02;  // feet; a riser behind a bent nosing may end just short of a curved side
    const Owner<CurveLoop> line = extendCutLine(*lines[k], reach);
    for (const int side : {0, 1}) {
      const CurveLoopPair& boundary = m_run.getBoundary(side);
      ends[k][side] = findOnBoundary(line.get(), boundary).value_or(beyondEnd(*boundary.second, k >= lines.size() / 2));
    }
  }
  return ends;
}

double RunAtMark::getTopTreadElevation() const {
  const Arr<const CurveLoop*> nosings = m_run.getOrderedNosingCurves();
  return !nosings.empty() && nosings.back() ? getCurveLoopHeight(*nosings.back()) : m_run.getTopElevation();
}

// -- Nosings, risers and treads

Arr<const CurveLoop*> RunAtMark::getLines(Lines family) const {
  return family == Lines::Risers ? m_run.getOrderedRiserCurves() : m_run.getOrderedNosingCurves();
}

const RunAtMark::OnBothSides* RunAtMark::endsOf(Lines family, int index) const {
  const std::vector<OnBothSides>& ends = family == Lines::Risers ? m_riserEnds : m_nosingEnds;
  return index >= 0 && index < std::ssize(ends) ? &ends[static_cast<std::size_t>(index)] : nullptr;
}

RunAtMark::Zone RunAtMark::classifyLine(Lines family, int index, CutLine::Enum line) const {
  const OnBothSides* ends = endsOf(family, index);
  if (!ends || !m_cutLines[line]) return {};
  const OnBothSides& cut = m_cutLines[line]->atCut;
  const bool leftIsBefore = (*ends)[0].isAtOrBefore(cut[0]), rightIsBefore = (*ends)[1].isAtOrBefore(cut[1]);
  if (leftIsBefore != rightIsBefore) return CutMarkZone::CrossesCut;
  return leftIsBefore ? CutMarkZone::BeforeCut : CutMarkZone::AfterCut;
}

RunAtMark::Zone RunAtMark::classifyLineInPlan(Lines family, int index, CutLine::Enum line) const {
  const Zone zone = classifyLine(family, index, line);
  if (!zone || zone == CutMarkZone::CrossesCut) return zone;
  // A symbol reaches the next two lines at most; one that it seems to meet further on lies on another turn.
  if (classifyLine(family, index + (zone == CutMarkZone::BeforeCut ? 2 : -2), line) == zone) return zone;
  const CurveLoop& itself = *getLines(family)[static_cast<std::size_t>(index)];
  const bool isMet = !intersectCurveLoopsInPlan(itself, *m_mark.getCutLine(line), true, true, true).empty();
  return isMet ? CutMarkZone::CrossesCut : zone;
}

bool RunAtMark::isNosingAtCutLine(int index, CutLine::Enum line) const {
  const OnBothSides* ends = endsOf(Lines::Nosings, index);
  return ends && m_cutLines[line] && *ends == m_cutLines[line]->atCut;
}

std::optional<CutPieces<CurveLoop>> RunAtMark::cutCurveLoopIntoArr(Lines family, int index,
                                                                   const CurveLoop& loop) const {
  return m_mark.cutAtBothLines([&](CutLine::Enum line) {
    return divide(classifyLineInPlan(family, index, line), loop, *m_mark.getCutLine(line), line);
  });
}

std::optional<CutPieces<Face>> RunAtMark::splitComponentGeometryByCutLines(int tread) const {
  const Arr<const Face*> faces = m_run.getTreadTopFaces();
  if (!faces.isValidIndex(tread)) return warnAnd("invalid parameter", std::nullopt);
  const Face* face = faces[static_cast<std::size_t>(tread)];
  if (!face) return {};
  return m_mark.cutAtBothLines([&](CutLine::Enum line) { return splitTreadFaceAtCutLine(tread, *face, line); });
}

std::optional<CutPieces<Face>> RunAtMark::splitTreadFaceAtCutLine(int tread, const Face& face,
                                                                  CutLine::Enum line) const {
  const Zone front = classifyLineInPlan(Lines::Nosings, tread, line);
  const Zone back = classifyLineInPlan(Lines::Nosings, tread + 1, line);
  if (!front || !back) return {};
  CutMarkZone zone = front == back ? *front : CutMarkZone::CrossesCut;
  if (front != back && front != CutMarkZone::CrossesCut && back != CutMarkZone::CrossesCut) {
    if (isNosingAtCutLine(tread + 1, line))
      zone = CutMarkZone::BeforeCut;
    else if (isNosingAtCutLine(tread, line))
      zone = CutMarkZone::AfterCut;
  }
  return divide(zone, face, *m_mark.getCutLine(line), line);
}

std::optional<CutPieces<Face>> RunAtMark::cutGeometry(const Face& face) const {
  return m_mark.cutAtBothLines(
      [&](CutLine::Enum line) { return divide(CutMarkZone::CrossesCut, face, *m_mark.getCutLine(line), line); });
}

// -- What the lines cross, and what they only touch

RunAtMark::Zone RunAtMark::placeBeside(const CurveLoop& curves, const CurveLoop& cutLine, CutLine::Enum line) const {
  if (!m_cutLines[line]) return {};
  double farthest = vertexTolerance;
  std::optional<XYZ> spot;
  for (const Owner<GCurve>& curve : curves.getCurveArray())
    for (const double along : {0., 0.5, 1.}) {
      const XYZ point = curve->evaluate(along, true);
      if (const double distance = measureToCutLine(point, cutLine); distance > farthest) {
        farthest = distance;
        spot = point;
      }
    }
  if (!spot) return {};
  return findPlaceAtCutLine(*spot, m_cutLines[line]->sides, cutLine).isBehind ? CutMarkZone::AfterCut
                                                                              : CutMarkZone::BeforeCut;
}

template <class T>
std::optional<CutPieces<T>> RunAtMark::divide(Zone zone, const T& whole, const CurveLoop& cutLine,
                                              CutLine::Enum line) const {
  if (zone == CutMarkZone::CrossesCut) {
    if (auto pieces = cutAt(cutLine, whole)) return pieces;
    zone = placeBeside(outlineOf(whole), cutLine, line);
  }
  if (!zone) return {};
  CutPieces<T> pieces;
  if (zone == CutMarkZone::BeforeCut) pieces.before.append(whole.copy());
  if (zone == CutMarkZone::AfterCut) pieces.after.append(whole.copy());
  return pieces;
}

// -- Supports

const RunAtMark::SupportAtSide* RunAtMark::findSupport(ElementId supportId) const {
  if (!supportId.isValid()) return warnAnd("invalid parameter.", nullptr);
  const auto found = m_supports.find(supportId);
  return found == m_supports.end() ? nullptr : &found->second;
}

bool RunAtMark::liesOnCutTurn(const XYZ& point, int side, CutLine::Enum line) const {
  const Arr<CurveLoopPosition>& turns = m_cutLines[line]->onAllTurns[side];
  const CurveLoopPosition& turn = turns[static_cast<std::size_t>(findPositionNearestElevation(turns, point.z))];
  return doublesAlmostEqual(turn.getPoint().z, m_cutLines[line]->atCut[side].getPoint().z);
}

bool RunAtMark::crossesAtCut(const Arr<XYZ>& points, int side, CutLine::Enum line) const {
  const XYZ* first = nullptr;
  for (const XYZ& point : points) {
    if (!liesOnCutTurn(point, side, line)) continue;
    if (first && !vecAlmostEqual(*first, point)) return true;
    first = &point;
  }
  return false;
}

RunAtMark::Zone RunAtMark::classifySupportAtCutLine(ElementId supportId, CutLine::Enum line) const {
  const SupportAtSide* known = findSupport(supportId);
  if (!known || !m_cutLines[line]) return {};
  const CurveLoop& straight = *m_cutLines[line]->straight;
  Arr<XYZ> points;
  CurveLoop edges;
  for (const CurveLoopPair& edge : known->support->getAllSideCurves()) {
    if (const auto at = findOnBoundary(&straight, edge)) points.append(at->getPoint());
    appendCurveLoop(&edges, edge.second.get());
  }
  return crossesAtCut(points, known->side, line) ? CutMarkZone::CrossesCut : placeBeside(edges, straight, line);
}

RunAtMark::Zone RunAtMark::classifySupport(ElementId supportId) const {
  const Zone first = classifySupportAtCutLine(supportId, CutLine::Primary);
  if (first != CutMarkZone::AfterCut || !m_mark.getCutLine(CutLine::Secondary)) return first;
  const Zone second = classifySupportAtCutLine(supportId, CutLine::Secondary);
  return second == CutMarkZone::BeforeCut ? CutMarkZone::BetweenCuts : second;
}

RunAtMark::Zone RunAtMark::classifySupportBoundary(ElementId supportId, SupportBoundary::Enum boundary,
                                                   CutLine::Enum line) const {
  if (const Zone zone = classifySupportAtCutLine(supportId, line); zone != CutMarkZone::CrossesCut) return zone;
  const auto& [support, side] = *findSupport(supportId);
  const CurveLoopPair& edge = support->getSideCurves(boundary);
  if (!edge.isValid()) return {};
  const CurveLoop& straight = *m_cutLines[line]->straight;
  const auto at = findOnBoundary(&straight, edge);
  return at && liesOnCutTurn(at->getPoint(), side, line) ? CutMarkZone::CrossesCut
                                                         : placeBeside(*edge.second, straight, line);
}

RunAtMark::Zone RunAtMark::classifySupportFace(ElementId supportId, CutLine::Enum line, const Face& face) const {
  if (const Zone zone = classifySupport(supportId); zone != CutMarkZone::CrossesCut) return zone;
  if (!m_cutLines[line] || !face.getFirstLoop()) return {};
  const CurveLoop& straight = *m_cutLines[line]->straight;
  const CurveLoopPair outline(projectCurveLoopOntoSurface(*face.getFirstLoop(), zAxis, Plane()),
                              face.getFirstLoop()->copy());
  Arr<XYZ> points;
  if (const auto crossing = intersectLoopWithLoopPair(straight, outline, true, true))
    for (const CurveLoopPosition& at : crossing->allOn3DLoop) points.append(at.getPoint());
  return crossesAtCut(points, findSupport(supportId)->side, line) ? CutMarkZone::CrossesCut
                                                                  : placeBeside(*outline.second, straight, line);
}

std::optional<CutLinePair> RunAtMark::cutSupportLoops(ElementId supportId, SupportBoundary::Enum boundary) const {
  return m_mark.cutAtBothLines(
      [&](CutLine::Enum line) { return cutSupportBoundaryAtCutLine(supportId, boundary, line); });
}

std::optional<CutLinePair> RunAtMark::cutSupportBoundaryAtCutLine(ElementId supportId, SupportBoundary::Enum boundary,
                                                                  CutLine::Enum line) const {
  const Zone zone = classifySupportBoundary(supportId, boundary, line);
  if (!zone) return {};
  const CurveLoopPair& edge = findSupport(supportId)->support->getSideCurves(boundary);
  if (!edge.isValid()) return {};
  if (zone == CutMarkZone::BeforeCut) return CutLinePair{edge.clone(), nullptr};
  if (zone == CutMarkZone::AfterCut) return CutLinePair{nullptr, edge.clone()};

  // It may run either way, and rise where it is mitred.
  const CurveLoop& straight = *m_cutLines[line]->straight;
  std::optional<CutLinePair> parts = cutCurveLoopByCutLine(straight, edge);
  if (!parts || !parts->before->hasLength() || !parts->after->hasLength()) parts = {edge.clone(), nullptr};
  if (placeBeside(*parts->before->second, straight, line) == CutMarkZone::AfterCut)
    std::swap(parts->before, parts->after);
  return parts;
}

// The top of a helical support is one wound face, which a cut in plan would divide on every turn.
std::optional<CutPieces<Face>> RunAtMark::splitWoundTop(ElementId supportId, const Face& face) const {
  const std::optional<CutLinePair> left = cutSupportLoops(supportId, SupportBoundary::Left);
  const std::optional<CutLinePair> right = cutSupportLoops(supportId, SupportBoundary::Right);
  if (!left || !right) return {};
  const auto addBetween = [&](const CurveLoopPair* a, const CurveLoopPair* b, OwnerArr<Face>& parts) {
    if (!a || !b || !a->isValid() || !b->isValid()) return;
    OwnerArr<CurveLoop> outline;
    outline.append(makeOutlineBetweenSides(a->second.get(), b->second.get(), nullptr, nullptr));
    parts.append(makeOwner<Face>(face.getSurface()->copy(), std::move(outline)));
    parts.back()->assignNodeData(face);
  };
  CutPieces<Face> pieces;
  addBetween(left->before.get(), right->before.get(), pieces.before);
  addBetween(left->after.get(), right->after.get(), pieces.after);
  return pieces;
}

std::optional<CutPieces<Face>> RunAtMark::splitGeometryByCutLines(ElementId supportId, const Face& face) const {
  if (!face.isPlanar() && classifySupport(supportId) == CutMarkZone::CrossesCut) {
    const Arr<const Face*> tops = findSupport(supportId)->support->getUpwardFaces();
    if (std::ranges::count(tops, false, &Face::isPlanar) == 1) return splitWoundTop(supportId, face);
  }
  return m_mark.cutAtBothLines([&](CutLine::Enum line) {
    return divide(classifySupportFace(supportId, line, face), face, *m_mark.getStraightCutLine(line), line);
  });
}

bool RunAtMark::runsAlongAtCut(const SupportGeomInfo& support, int side) const {
  const auto runsAlong = [](const CurveLoopPair& edge, const CurveLoopPosition& boundary) {
    const XYZ crossing = boundary.getPoint();
    const GCurve* nearest = edge.first ? findNearestCurveByPoint(*edge.first, crossing) : nullptr;
    if (!nearest) return false;
    const CurveNearest foot = nearest->closestPoint(atHeight(crossing, nearest->getEnd(0).z), false);
    // A support that only begins there goes on along the landing.
    const auto isThere = [&](const XYZ& end) { return vecLength2d(end - crossing) < drawingTolerance; };
    if (isThere(edge.first->first()->getEnd(0)) || isThere(edge.first->last()->getEnd(1))) return false;
    return foot.distance < drawingTolerance &&
           findDrawnSense(nearest->unitTangent(foot.param), atHeight(boundary.getTangent(), 0),
                          nearest->approxLength()) != 0;
  };
  return std::ranges::any_of(m_cutLines, [&](const std::optional<CutLineCrossings>& line) {
    return line && (runsAlong(support.getLeftSideCurves(), line->atCut[side]) ||
                    runsAlong(support.getRightSideCurves(), line->atCut[side]));
  });
}
