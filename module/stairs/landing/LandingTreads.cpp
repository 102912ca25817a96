// The risers on a landing's boundary, and the outlines that its treads and the railings are made from.
#include <tuple>

#include "Orbisk/GeomGenerator.h"
#include "Orbisk/Relations.h"
#include "Tarvek/Checks.h"
#include "curves/CurveHistTypes.h"
#include "curves/CurveLoopUtils.h"
#include "curves/MovedOutline.h"
#include "curves/RedrawnCurves.h"
#include "frame/AscendraFailures.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "layout/StairsContourLoop.h"
#include "stairs/landing/LandingRiserRecognition.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

using RunEnd = StairsComponentLogicJoinEndType;

// -- Risers on the boundary

static Arr<JoinedRiser> getJoinedRisers(const StairsLanding& landing) {
  Arr<JoinedRiser> risers;
  for (const StairsLogicJoin& join : landing.getLogicJoinInfo().getAllJoins()) {
    const auto* run = landing.getOther<StairsRun>(join.getPeerElementId());
    if (!run) {
      warn("Landing connected to landing?");
      continue;
    }
    Owner<CurveLoop> first, last;
    run->getFirstAndLastRiserCuves(&first, &last);
    const Owner<CurveLoop>& riser = join.getPeerJoinEndType() == RunEnd::ET_RunStart ? first : last;
    if (riser && !riser->isEmpty()) risers.append({run->getId(), StairsGRepUtils::copyCurveLoopAtElevation(*riser, 0)});
  }
  return risers;
}

namespace {
// A piece of a landing's edge: the riser of a run, or a gap beside or between risers.
struct EdgePiece {
  CurveHist key;                       // names the edge, and its number there
  ElementId riser;                     // the run whose riser it is; invalid for a gap
  ElementId before = {}, behind = {};  // of a gap: the runs whose risers lie next to it
  // Gaps have even numbers along the edge and risers odd ones, also where risers touch and a gap is missing. So the
  // others keep theirs when it closes or opens.
  int place = 0;

  bool isSameAs(const EdgePiece& other) const {
    return std::tie(key.first, riser, before, behind) ==
           std::tie(other.key.first, other.riser, other.before, other.behind);
  }
  // Under which its id waits while it is gone.
  CurveHist keyWhileGone() const { return {key.type, key.first, -2 - place}; }
};

// In the order of their numbers, to which a mirrored boundary runs counter.
std::vector<EdgePiece> findPieces(const LandingEdges& edges, const std::function<CurveHist(int tag)>& keyOf) {
  std::vector<EdgePiece> pieces;
  for (int i = 0; i < edges.numCurves(); ++i) {
    const LandingRiser* riser = edges.riserAt(i);
    const CurveHist key = keyOf(edges.tagAt(i));
    if (key.second >= 0) pieces.push_back({key, riser ? riser->run : invalidElementId});
  }
  std::ranges::sort(pieces, {}, [](const EdgePiece& piece) { return std::pair(piece.key.first, piece.key.second); });
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    EdgePiece& piece = pieces[i];
    const bool isRiser = piece.riser.isValid();
    if (i > 0 && pieces[i - 1].key.first == piece.key.first) {
      EdgePiece& last = pieces[i - 1];
      piece.place = last.place + 1;
      if (!isRiser) piece.before = last.riser;
      if (!last.riser.isValid()) last.behind = piece.riser;
    }
    if (piece.place % 2 != isRiser) ++piece.place;
  }
  return pieces;
}

// The number of a piece changes when one before it comes or goes. Its id does not, and it has it again when it returns.
void keepIdsOfPieces(const std::vector<EdgePiece>& before, const std::vector<EdgePiece>& after,
                     GeomGenerator& generator) {
  std::vector<std::pair<CurveHist, CurveHist>> changes;
  for (const EdgePiece& piece : before) {
    const auto same = std::ranges::find_if(after, [&](const EdgePiece& other) { return other.isSameAs(piece); });
    changes.emplace_back(piece.key, same == after.end() ? piece.keyWhileGone() : same->key);
  }
  generator.replaceCurveHists(changes);
  for (const EdgePiece& piece : after) generator.replaceCurveHist(piece.keyWhileGone(), piece.key);
}

// The lines of the sketch along the boundary, whole, by their tags.
std::vector<RedrawnCurve> findSketchedEdges(const CurveLoop* boundary, const std::function<CurveHist(int tag)>& keyOf) {
  std::vector<RedrawnCurve> edges;
  for (int i = 0; boundary && i < boundary->numCurves(); ++i) {
    RedrawnCurve edge(*boundary->getCurve(i));
    edge.id = keyOf(edge.id).first;
    if (edges.empty() || edges.back().id != edge.id)
      edges.push_back(edge);
    else
      edges.back().end = edge.end;
  }
  return edges;
}

std::vector<RedrawnCurve> leaveOut(const std::vector<RedrawnCurve>& known, std::vector<RedrawnCurve> edges) {
  std::erase_if(edges, [&](const RedrawnCurve& edge) { return std::ranges::count(known, edge.id, &RedrawnCurve::id); });
  return edges;
}

// An edge keeps its id when another line is drawn in the place of its own.
void keepIdsOfRedrawnLines(const std::vector<RedrawnCurve>& before, const std::vector<RedrawnCurve>& after,
                           GeomGenerator& generator) {
  std::vector<std::pair<CurveHist, CurveHist>> changes;
  for (const auto& [old, now] : matchRedrawnCurves(leaveOut(after, before), leaveOut(before, after)))
    for (const auto& [id, key] : MatchingCurveHistTableIter(generator, {CurveHistType::splitLandingEdge, old}))
      changes.push_back({key, {key.type, now, key.second}});
  generator.replaceCurveHists(changes);
}
}  // namespace

Err StairsLanding::recognizeRiser(GeomGenerator* pGen) {
  checks(FUNCTION_ID).notNull(pGen, "pGen");
  if (auto* cell = getAutomaticLandingCellForWrite()) cell->nameNumberedCurves();
  Owner<CurveLoop> raw = getBoundaryCurvesRaw();
  if (!raw) return ErrCode::ok;
  if (!raw->isValid() || raw->isOpen()) {
    postFailure(*this, AscendraFailures::CannotMakeLanding);
    return ErrCode::ok;
  }
  // The raw boundary of a mirrored landing is walked clockwise, so that its curves are cut as those of its original.
  if (getIsMirrored() && raw->isCCW()) raw->flip();
  if (raw->isCCW() == getIsMirrored()) return warnAnd("The original boundary curveloop is NOT ccw");
  StairsGRepUtils::moveCurveLoopToElevation(raw.get(), 0);

  std::vector<CurveHist> keys;
  const auto numberOf = [&](const GCurve& curve, int piece) {
    keys.push_back({CurveHistType::splitLandingEdge, static_cast<int>(curve.getId()), piece});
    return static_cast<CurveId>(keys.size() - 1);
  };
  SplitLandingBoundary split = splitLandingBoundary(*raw, getJoinedRisers(*this), getIsMirrored(), numberOf);
  Arr<LandingRiser> risers;
  for (const auto& [run, range] : split.risers)
    risers.append({run, BoundaryRange::fromTo(range.first, range.second, split.boundary->numCurves())});
  const auto storedKeyOf = [&](int tag) {
    CurveHist key;
    pGen->getCurveHistForIdAndType(tag, CurveHistType::splitLandingEdge, key);
    return key;
  };
  const auto newKeyOf = [&](int tag) { return keys[static_cast<std::size_t>(tag)]; };
  if (!getIsAutomatic())
    keepIdsOfRedrawnLines(findSketchedEdges(m_oSplitBdryCurve.get(), storedKeyOf),
                          findSketchedEdges(split.boundary.get(), newKeyOf), *pGen);
  keepIdsOfPieces(findPieces(getEdges(), storedKeyOf), findPieces({split.boundary.get(), std::move(risers)}, newKeyOf),
                  *pGen);
  std::vector<CurveId> ids;
  for (const CurveHist& key : keys) ids.push_back(static_cast<CurveId>(pGen->updateForCurve(nullptr, key)));
  for (Owner<GCurve>& curve : split.boundary->getCurveArray()) curve->setId(ids[curve->getId()]);
  getSplitBdryCurveFW() = std::move(split.boundary);
  getLandingRisersMapFW() = std::move(split.risers);
  return ErrCode::ok;
}

// -- Outline of the tread

// An offset that is more than a rounding error is at least as long as the shortest curve.
static double widenOffset(double offset) {
  const double size = std::abs(offset);
  return size > almostZero ? std::copysign(std::max(size, shortCurveTolerance), offset) : offset;
}

static void moveCurves(CurveLoop& from, CurveLoop& to) {
  for (Owner<GCurve>& curve : from.relinquishCurves()) to.append(std::move(curve));
}

// Whether a run whose right side leads up from that riser climbs back over the landing.
static bool isOverLanding(const LandingEdges& edges, const LandingRiser& riser, const CurveLoop* rightSide) {
  if (!rightSide || rightSide->isEmpty()) return false;
  const XYZ across = edges.getCurve(riser.curves.last())->getEnd(1) - edges.getCurve(riser.curves.first)->getEnd(0);
  return vecCross2d(across, rightSide->first()->unitTangent(0, true)) > almostZero;
}

// The curves that stand for the riser of one run in the outline of the tread.
static void appendMovedRiser(const StairsLanding& landing, const LandingEdges& edges, const LandingRiser& riser,
                             double offset, double elevation, CurveLoop& outline, std::vector<bool>& isMoved) {
  // Towards a run above, the sides of the run close the gap.
  Owner<CurveLoop> left, right;
  if (riser.isRunStart() && offset > almostZero) landing.getBdryExtCrvByRiser(0, offset, left, right, true, riser.run);
  if (isOverLanding(edges, riser, right.get())) {
    offset = 0;
    left = nullptr;
    right = nullptr;
  }
  for (CurveLoop* side : {left.get(), right.get()})
    if (side) StairsGRepUtils::moveCurveLoopToElevation(side, elevation);

  if (right) moveCurves(*right, outline);
  isMoved.resize(static_cast<std::size_t>(outline.numCurves()), false);
  for (int i = 0; i < riser.curves.length; ++i) {
    const GCurve& curve = *edges.getCurve(riser.curves.at(i));
    Owner<GCurve> moved = std::abs(offset) > almostZero ? curve.offset(offset) : curve.copy();
    if (!moved) continue;
    moved->setId(curve.getId());
    outline.append(std::move(moved));
  }
  isMoved.resize(static_cast<std::size_t>(outline.numCurves()), std::abs(offset) > almostZero);
  if (left) moveCurves(*left, outline);
}

Owner<CurveLoop> StairsLanding::makeTreadLoopWithOffset(const ControlledDocAccess& access, ElementId landingId,
                                                        GeomGenerator* pGen, int curveHistType,
                                                        const crs::Map<ElementId, double>& offsets,
                                                        const GapTagHelper* pTagHelper) {
  checks(FUNCTION_ID).notNull(pGen, "pGen").notNull(pTagHelper, "pTagHelper");
  const auto* landing = as<StairsLanding>(access.getElement(landingId));
  if (!landing) return warnAnd("landing is gone", nullptr);
  if (!landing->m_oSplitBdryCurve) return nullptr;

  const LandingEdges edges = landing->getEdges();
  const Arr<const LandingRiser*> risers = edges.getOrderedRisers();
  Owner<CurveLoop> outline = risers.empty() ? landing->getBoundaryCurves() : makeOwner<CurveLoop>();
  std::vector<bool> isMoved;
  const double elevation = edges.numCurves() > 0 ? edges.getCurve(0)->getEnd(0).z : 0;
  for (std::size_t i = 0; i < risers.size(); ++i) {
    const double* offset = offsets.lookup(risers[i]->run);
    if (!offset) warn("offset map does not contain this run?", 5);
    appendMovedRiser(*landing, edges, *risers[i], offset ? widenOffset(*offset) : 0, elevation, *outline, isMoved);
    moveCurves(*edges.copy(risers[i]->curves.upTo(risers[(i + 1) % risers.size()]->curves)), *outline);
  }
  outline->setIsOpen(false);

  for (int i = 0; i < outline->numCurves(); ++i) {
    GCurve& curve = *outline->getCurve(i);
    const int tag = curve.getId() == noCurveId ? -(curveHistType + 100 * i) : static_cast<int>(curve.getId());
    curve.setId(static_cast<CurveId>(pGen->updateForCurve(&curve, {curveHistType, tag, 0})));
  }
  isMoved.resize(static_cast<std::size_t>(outline->numCurves()), false);
  return closeMovedOutline(*outline, isMoved, pTagHelper) ? nullptr : std::move(outline);
}

// -- Outlines for railings and for parts of the tread

Arr<LandingContourItem> StairsLanding::getStairsTreadContourItems() const {
  return makeLandingContour(getEdges(), m_baseElevation, [&](ElementId runId) {
    const auto* run = getOther<StairsRunAndLanding>(runId);
    return run ? run->getHeightAtRiserNew(0) : m_baseElevation;
  });
}

OwnerArr<StairsContourLoop> StairsLanding::getStairsTreadContourLoops() const {
  OwnerArr<StairsContourLoop> loops;
  Arr<LandingContourItem> contour = getStairsTreadContourItems();
  if (contour.count() == 1) {
    LandingContourItem& only = contour.front();
    loops.append(makeOwner<StairsContourLoop>(only.riser, only.height, only.boundary, m_baseElevation));
  } else if (!contour.empty()) {
    OwnerArr<StairsContourItem> items;
    for (LandingContourItem& item : contour)
      items.append(makeOwner<StairsContourItem>(item.riser, item.height, item.boundary));
    loops.append(makeOwner<StairsContourLoop>(items, true, true));
  }
  return loops;
}

Err StairsLanding::computePartOfStairsLoop(const CurveLoop* loop, const GeomGenerator* generator, bool takeLeft,
                                           const crs::Map<ElementId, bool>& takeFront, bool takeRight, bool takeBack,
                                           int, Arr<bool>& wanted, Arr<ElementId>* components) const {
  if (!loop || !generator) return warnAnd("Invalid input.");
  const LandingPart part{takeLeft, takeRight, takeBack, takeFront};
  wanted = findLandingPart(getEdges(), part, *loop, *generator, components);
  return ErrCode::ok;
}
