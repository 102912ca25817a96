/*
 * Sorts and divides the curves, faces and supports of a run into what lies before its cut mark and
 * what lies behind. The constructor prepares, for each line of the mark, a slightly longer
 * straight line and the places where it meets the sides of the run; all later answers rest on
 * these. Loops and faces go through the lines with symbols, supports through the straight ones.
 * Both ways judge a thing by its farthest place from the line, and accept a real cut only where it
 * happens on the right turn of a spiral. Run and mark must outlive the object, since it keeps
 * references to them.
 */
#include "stairs/annotation/CutMarkRunBoundaryIntersectionInfo.h"

#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "stairs/drawing/geometry/RunGeomInfo.h"
#include "stairs/drawing/geometry/SupportGeomInfo.h"

using namespace StairsGRepUtils;

namespace {

using RunAtMark = CutMarkRunBoundaryIntersectionInfo;

// These overloads let one template divide loops and faces alike. A face is judged by its first
// loop alone.
const CurveLoop& outlineOf(const CurveLoop& loop) { return loop; }
const CurveLoop& outlineOf(const Face& face) { return *face.getFirstLoop(); }
std::optional<CutPieces<CurveLoop>> cutAt(const CurveLoop& line, const CurveLoop& loop) {
  return splitLoopAtCutLine(line, loop);
}
std::optional<CutPieces<Face>> cutAt(const CurveLoop& line, const Face& face) { return cutFaceByCutLine(line, face); }

}  // namespace

RunAtMark::CutMarkRunBoundaryIntersectionInfo(const RunGeomInfo& run, const CutMark& mark,
                                              const Arr<const SupportGeomInfo*>& ofLandings)
    : m_run(run), m_mark(mark) {
  for (const CutLine::Enum line : {CutLine::Primary, CutLine::Secondary})
    if (const CurveLoop* straight = mark.getStraightCutLine(line)) {
      // A trifle longer, it surely reaches the outer edges of the supports.
      m_straight[line] = extendCutLine(*straight, shortCurveTolerance);
      // A side that the line does not meet adds nothing. If neither side is met, the list stays
      // empty and findPlace has no answer for this line.
      for (const int side : {0, 1})
        if (auto atLine = SideAtCutLine::create(*m_straight[line], run.getBoundary(side)))
          m_sides[line].push_back(std::move(*atLine));
    }
  // This has to come last, as the test reads the straight lines and sides filled in above.
  for (const SupportGeomInfo* support : ofLandings)
    if (leadsAlongRunAtCut(*support)) m_supportsOfLandings.insert(support->getElementId());
}

double RunAtMark::getTopTreadElevation() const {
  const Arr<const CurveLoop*> nosings = m_run.getOrderedNosingCurves();
  // The last nosing gives the height of the top tread; the top of the run serves when there is
  // none.
  return !nosings.empty() && nosings.back() ? getCurveLoopHeight(*nosings.back()) : m_run.getTopElevation();
}

// Of the point that lies farthest from the line, and beside the run rather than past its end: a line about a platform
// goes on before the top of the sides.
std::optional<PlaceAtCutLine> RunAtMark::findPlace(const CurveLoop& curves, const CurveLoop& cutLine,
                                                   CutLine::Enum line) const {
  std::optional<PlaceAtCutLine> found;
  if (m_sides[line].empty()) return found;
  double farthest = 0;
  for (const Owner<GCurve>& curve : curves.getCurveArray())
    for (const double along : {0., 0.5, 1.}) {
      // Each curve is sampled at its start, middle and end, so a bulge between these points is not
      // seen.
      const XYZ point = curve->evaluate(along, true);
      const double distance = measureToCutLine(point, cutLine);
      // Points on the line tell no side. Once a place beside the run is known, a point that is no
      // farther cannot win, which spares the search below.
      if (distance <= vertexTolerance || (found && !found->pastEnd && distance <= farthest)) continue;
      const PlaceAtCutLine place = findPlaceAtCutLine(point, m_sides[line], cutLine);
      // The pair puts being beside the run before distance. A place beside it at 2 replaces one
      // past the end at 9, and a later one past the end at 12 does not win it back.
      if (found && std::pair(!place.pastEnd, distance) <= std::pair(!found->pastEnd, farthest)) continue;
      farthest = distance;
      found = place;
    }
  return found;
}

// One sampled point on the turn of the line is enough, even if the farthest place lies on another
// turn.
bool RunAtMark::reachesTurnOfLine(const CurveLoop& curves, const CurveLoop& cutLine, CutLine::Enum line) const {
  return std::ranges::any_of(curves.getCurveArray(), [&](const Owner<GCurve>& curve) {
    return std::ranges::any_of(std::array{0., 0.5, 1.}, [&](double along) {
      return findPlaceAtCutLine(curve->evaluate(along, true), m_sides[line], cutLine).isOnTurnOfLine;
    });
  });
}

template <class T>
std::optional<CutPieces<T>> RunAtMark::divide(const T& whole, const CurveLoop& cutLine, CutLine::Enum line) const {
  const std::optional<PlaceAtCutLine> place = findPlace(outlineOf(whole), cutLine, line);
  if (!place) return {};
  // The outline of a run may wind on from there by more than half a turn.
  if (place->isOnTurnOfLine || reachesTurnOfLine(outlineOf(whole), cutLine, line))
    if (auto pieces = cutAt(cutLine, whole)) return pieces;
  // Reached when the whole is on another turn or the cut gave nothing. A copy of the whole then
  // goes to one side, and the other array stays empty.
  CutPieces<T> pieces;
  (place->isBehind ? pieces.after : pieces.before).append(whole.copy());
  return pieces;
}

// The jags of two lines may reach over each other, so only what lies on one side of both is in a part.
template <class T>
std::optional<CutPieces<T>> RunAtMark::divideAtSymbols(const T& whole) const {
  const CurveLoop *first = m_mark.getCutLine(CutLine::Primary), *second = m_mark.getCutLine(CutLine::Secondary);
  std::optional<CutPieces<T>> parts = first ? divide(whole, *first, CutLine::Primary) : std::nullopt;
  if (!parts || !second) return parts;
  // The pieces of a side are taken out, divided at the second line, and only what falls on the
  // same side again is put back. A piece between the lines is after the first but before the
  // second, so it is dropped. So is a piece that the second line cannot place.
  for (OwnerArr<T> CutPieces<T>::*const side : {&CutPieces<T>::before, &CutPieces<T>::after})
    for (const OwnerArr<T> pieces = std::exchange((*parts).*side, {}); const Owner<T>& piece : pieces)
      if (std::optional<CutPieces<T>> divided = divide(*piece, *second, CutLine::Secondary))
        std::ranges::move((*divided).*side, std::back_inserter((*parts).*side));
  return parts;
}

std::optional<CutPieces<CurveLoop>> RunAtMark::cutCurveLoopIntoArr(const CurveLoop& loop) const {
  return divideAtSymbols(loop);
}

std::optional<CutPieces<Face>> RunAtMark::cutGeometry(const Face& face) const { return divideAtSymbols(face); }

// -- Supports

// It may run either way, and rise where it is mitred.
std::optional<CutLinePair> RunAtMark::divideEdge(const CurveLoopPair& edge, CutLine::Enum line) const {
  if (!edge.isValid() || !m_straight[line]) return {};
  const CurveLoop& straight = *m_straight[line];
  std::optional<CutLinePair> parts = cutCurveLoopByCutLine(straight, edge);
  // A cut counts only if both parts have length and their farthest places lie on opposite sides of
  // the line. Otherwise the edge is treated as undivided below.
  if (parts && parts->before->hasLength() && parts->after->hasLength()) {
    const auto first = findPlace(*parts->before->second, straight, line),
               last = findPlace(*parts->after->second, straight, line);
    if (first && last && first->isBehind != last->isBehind) {
      // The cut orders its parts along the edge. For an edge that runs down the stairs they are
      // exchanged, so that before and after refer to the mark.
      if (first->isBehind) std::swap(parts->before, parts->after);
      return parts;
    }
  }
  const std::optional<PlaceAtCutLine> place = findPlace(*edge.second, straight, line);
  if (!place) return {};
  // An undivided edge is cloned whole into one part, and the null in the other tells callers that
  // nothing was cut.
  return place->isBehind ? CutLinePair{nullptr, edge.clone()} : CutLinePair{edge.clone(), nullptr};
}

std::optional<CutMarkZone> RunAtMark::classifySupport(const SupportGeomInfo& support) const {
  std::optional<CutMarkZone> zone;
  for (const CutLine::Enum line : {CutLine::Primary, CutLine::Secondary}) {
    // Both flags gather over all edges, so a support with one edge wholly before the line and
    // another wholly behind it also counts as crossing.
    bool isBefore = false, isBehind = false;
    for (const CurveLoopPair& edge : support.getAllSideCurves())
      if (const std::optional<CutLinePair> parts = divideEdge(edge, line)) {
        isBefore |= parts->before != nullptr;
        isBehind |= parts->after != nullptr;
      }
    if (isBefore && isBehind) return CutMarkZone::CrossesCut;
    if (isBefore) return line == CutLine::Primary ? CutMarkZone::BeforeCut : CutMarkZone::BetweenCuts;
    // Being behind the primary line is not final: if the support is before the secondary one, it
    // lies between the cuts. With a single line the second pass finds nothing and AfterCut stands.
    if (isBehind) zone = CutMarkZone::AfterCut;
  }
  return zone;
}

std::optional<CutLinePair> RunAtMark::cutSupportLoops(const CurveLoopPair& edge) const {
  return m_mark.cutAtBothLines([&](CutLine::Enum line) { return divideEdge(edge, line); });
}

static bool isDivided(const CutLinePair& parts) { return parts.before && parts.after; }

// With the ends of the top between them.
static CurveLoopPair carryToOtherEdge(const CurveLoopPair& edge, const CurveLoopPair& other) {
  // The copy gains a line from the start of the other edge to its own start, and one from its own
  // end to the end of the other. Both edges must therefore run the same way.
  CurveLoopPair carried(edge);
  const auto carry = [](CurveLoop& loop, const CurveLoop& to) {
    loop.prepend(makeOwner<GLine>(to.first()->getEnd(0), loop.first()->getEnd(0)));
    loop.append(makeOwner<GLine>(loop.last()->getEnd(1), to.last()->getEnd(1)));
  };
  carry(*carried.first, *other.first);
  carry(*carried.second, *other.second);
  return carried;
}

// The top of a helical support is one wound face, which a cut in plan would divide on every turn. Where the line meets
// one edge only, it leaves the face through an end.
std::optional<CutPieces<Face>> RunAtMark::splitWoundTop(const SupportGeomInfo& support, const Face& face,
                                                        CutLine::Enum line) const {
  const CurveLoopPair &leftEdge = support.getLeftSideCurves(), &rightEdge = support.getRightSideCurves();
  std::optional<CutLinePair> left = divideEdge(leftEdge, line), right = divideEdge(rightEdge, line);
  // Only the edge that was missed is extended and divided again, so that both edges have a part on
  // each side where possible.
  if (left && right && isDivided(*left) && !isDivided(*right))
    right = divideEdge(carryToOtherEdge(rightEdge, leftEdge), line);
  else if (left && right && isDivided(*right) && !isDivided(*left))
    left = divideEdge(carryToOtherEdge(leftEdge, rightEdge), line);
  if (!left || !right) return {};
  const auto addBetween = [&](const CurveLoopPair* a, const CurveLoopPair* b, OwnerArr<Face>& parts) {
    // A side that lacks a part of either edge gets no face.
    if (!a || !b || !a->isValid() || !b->isValid()) return;
    OwnerArr<CurveLoop> outline;
    outline.append(makeOutlineBetweenSides(a->second.get(), b->second.get(), nullptr, nullptr));
    // Each part keeps a copy of the whole curved surface and differs only in its outline; the node
    // data is taken from the original face.
    parts.append(makeOwner<Face>(face.getSurface()->copy(), std::move(outline)));
    parts.back()->assignNodeData(face);
  };
  CutPieces<Face> pieces;
  addBetween(left->before.get(), right->before.get(), pieces.before);
  addBetween(left->after.get(), right->after.get(), pieces.after);
  return pieces;
}

std::optional<CutPieces<Face>> RunAtMark::splitGeometryByCutLines(const SupportGeomInfo& support,
                                                                  const Face& face) const {
  // The special way is for a curved face whose support has exactly one curved upward face. With
  // two of them, each is divided like any other face.
  const bool isWound = !face.isPlanar() && std::ranges::count(support.getUpwardFaces(), false, &Face::isPlanar) == 1;
  return m_mark.cutAtBothLines([&](CutLine::Enum line) {
    return isWound ? splitWoundTop(support, face, line) : divide(face, *m_straight[line], line);
  });
}

// Where it turns off along the landing, or lies beside the run across a narrow well, it belongs to the landing alone.
bool RunAtMark::leadsAlongRunAtCut(const SupportGeomInfo& ofLanding) const {
  const CurveLoopPair& inner = ofLanding.getSideCurves(ofLanding.getSideFacingRun());
  if (!inner.isValid()) return false;
  for (const CutLine::Enum line : {CutLine::Primary, CutLine::Secondary})
    for (const CurveLoopPair* edge : {&ofLanding.getLeftSideCurves(), &ofLanding.getRightSideCurves()}) {
      if (!m_straight[line] || !edge->isValid()) continue;
      const std::optional<CutLinePair> parts = cutCurveLoopByCutLine(*m_straight[line], *edge);
      // A support that merely touches the line, or ends at it, does not lead past the mark.
      if (!parts || !parts->before->hasLength() || !parts->after->hasLength()) continue;
      const GCurve& crossed = *parts->before->first->last();
      // The crossing is the end of the part before the line, and it is compared with the nearest
      // point on the edge that faces the run.
      const XYZ crossing = parts->before->second->last()->getEnd(1),
                inside = findNearestCurveByPoint(*inner.second, crossing)->closestPoint(crossing, false).point;
      const PlaceAtCutLine place = findPlaceAtCutLine(crossing, m_sides[line], *m_straight[line]);
      // Two things must hold: the crossed curve follows the upward direction of the run there, and
      // the inner edge lies within the drawing tolerance of a side of the run. One edge at one
      // line is enough.
      if (findDrawnSense(crossed.unitTangent(1, true), place.upwards, crossed.approxLength()) &&
          findPlaceAtCutLine(inside, m_sides[line], *m_straight[line]).distance < drawingTolerance)
        return true;
    }
  return false;
}
