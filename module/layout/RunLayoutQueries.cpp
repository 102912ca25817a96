/*
 * Reads the risers, the boundaries and the stored places where they meet, and derives positions,
 * directions and outlines without changing the layout. A ChainPosition, a segment index with a
 * parameter on that segment, links the steps: a query looks it up for a riser and a side, and
 * appendPieces turns two of them into curves. The queries between two risers pass through
 * findRiserPair, which settles every pointer before a curve is built. A boundary may run up or
 * down the stairs, so the queries that measure along it settle its direction first.
 */
#include "Orbisk/CurveLoop.h"
#include "Tarvek/Vectors.h"
#include "frame/Warn.h"
#include "layout/ChainGeometry.h"
#include "layout/RiserIntersection.h"
#include "layout/RiserTrimming.h"
#include "layout/StairsRunLayoutInfo.h"

// Questions to a finished run layout. Positions are walking positions.

namespace {

// Copies of the pieces of a chain from one place to another are added.
Err appendPieces(const ControlledDocAccess* doc, const CurveChain& chain, const ChainPosition& from,
                 const ChainPosition& to, OwnerArr<GCurve>& curves) {
  OwnerArr<GCurve> pieces;
  if (const Err err = chain.approxLength(doc, from.segId, from.param, to.segId, to.param, nullptr, &pieces)) return err;
  for (Owner<GCurve>& piece : pieces) curves.append(std::move(piece));
  return ErrCode::ok;
}

// Backwards serves an outline that passes the riser from tail to head. Both outer segments are
// looked up first because their end parameters are read next.
Err appendRiser(const RiserChain& riser, bool backwards, OwnerArr<GCurve>& curves) {
  const int last = riser.numSegments() - 1;
  if (!riser.findCurve(nullptr, 0, "Missing curves.") || !riser.findCurve(nullptr, last, "Missing curves."))
    return ErrCode::failed;
  const ChainPosition head{0, riser.getEndParam(nullptr, 0, true)}, tail{last, riser.getEndParam(nullptr, last, false)};
  return backwards ? appendPieces(nullptr, riser, tail, head, curves)
                   : appendPieces(nullptr, riser, head, tail, curves);
}

// A loop that is there is extended.
void appendToLoop(Owner<CurveLoop>& loop, OwnerArr<GCurve> curves) {
  if (!loop) loop = makeOwner<CurveLoop>();
  for (Owner<GCurve>& curve : curves) loop->append(std::move(curve));
}

// A positive distance moves the riser down the run.
Err offsetRiserChain(RiserChain& riser, double distance) {
  // The moved chain is built aside and swapped in at the end, so a failure leaves the riser
  // untouched.
  CurveLoop loop;
  for (int segment = 0; segment < riser.numSegments(); ++segment) {
    const GCurve* curve = riser.getCurve(segment);
    if (!curve) return warnAnd("Missing segment curve.");
    Owner<GCurve> moved = moveUpRun(*curve, -distance);
    if (!moved) return warnAnd("A segment vanishes when the riser is moved.");
    loop.append(std::move(moved));
  }
  // Each segment was moved by itself, so neighbours are fitted to each other again before they
  // become one chain.
  if (const Err err = loop.trimCurvesToNbrs({}, nullptr, false)) return err;
  RiserChain result;
  for (Owner<GCurve>& curve : loop.getCurveArray()) result.acquireToBack(std::move(curve), -1, -1, false, false);
  riser.swap(result);
  return ErrCode::ok;
}

}  // namespace

// What the queries between two risers read: both risers and where they meet both boundaries.
struct StairsRunLayoutInfo::RiserPair {
  const RiserChain *first = nullptr, *second = nullptr;
  struct Side {
    const BoundaryChain* boundary = nullptr;
    ChainPosition first, second;
  } left, right;
};

// The same position twice is refused, since nothing lies between. The order of the two is not
// checked: the pieces run from the first to the second either way.
Err StairsRunLayoutInfo::findRiserPair(const RiserIterator& first, const RiserIterator& second, RiserPair& pair) const {
  if (first.isDone() || second.isDone() || first.position() == second.position()) return ErrCode::badArgument;
  pair.first = first.get();
  pair.second = second.get();
  if (!pair.first || !pair.second)
    return warnAnd("The specified riser is not found to search the boundary curves between them.", ErrCode::missing);
  if (m_riserIntInfosArr.size() != 2)
    return warnAnd("This function is only for two boundaries stairs.", ErrCode::notApplicable);
  for (bool left : {true, false}) {
    RiserPair::Side& side = left ? pair.left : pair.right;
    side.boundary = left ? getLeftBdryPtr() : getRightBdryPtr();
    const RiserIntersectionInfo *atFirst = getRiserIntInfoPtr(first, left),
                                *atSecond = getRiserIntInfoPtr(second, left);
    if (!side.boundary || !atFirst || !atSecond) return warnAnd("Riser intersection info corrupt.");
    side.first = atFirst->position();
    side.second = atSecond->position();
  }
  return ErrCode::ok;
}

// With five risers the positions 0 to 5 pass, and -1 or 6 becomes 5 after a warning. Without
// risers the bound is 1.
StairsRunLayoutInfo::RiserIterator StairsRunLayoutInfo::getRiserItorAtIdx(int position) const {
  const int end = std::max(numRisers(), 1);
  if (position < 0 || position > end) position = warnAnd("out of range", end);
  return {&m_risers, &m_sortedRiserIdxes, position};
}

Err StairsRunLayoutInfo::getRiserCurvesAt(const RiserIterator& riser, bool flip, Owner<CurveLoop>& loop) const {
  const RiserChain* chain = riser.isDone() ? nullptr : riser.get();
  if (!chain) return ErrCode::failed;
  chain->convertToCurveLoop(loop);
  if (flip && loop) loop->flip();
  return ErrCode::ok;
}

// The boundary goes up when the first riser meets it on an earlier segment than the last, or on
// the same one at a smaller parameter. Without meetings the answer is true after a warning.
bool StairsRunLayoutInfo::doesBoundaryGoUpstairs(bool left) const {
  const RiserIntersectionInfo *first = getRiserIntInfoPtr(begin(), left),
                              *last = getRiserIntInfoPtr(this->last(), left);
  if (!first || !last) return warnAnd("No intersection info found.", true);
  return lessByIndexThenParam(first->position(), last->position());
}

// Walks up the risers until one no longer lies before the place, so a riser exactly at the place
// counts as the one after. If that is already riser 0, before and after are both riser 0. Beyond
// the last riser, after is done.
Err StairsRunLayoutInfo::findAdjacentRisers(bool left, int segId, double param, RiserIterator* before,
                                            RiserIterator* after, double* ratio) const {
  const BoundaryChain* boundary = left ? getLeftBdryPtr() : getRightBdryPtr();
  if (!boundary) return warnAnd("No boundary found.");

  const ChainPosition place{segId, param};
  // A single riser shows no direction, so the boundary is then taken to go up.
  const bool goesUp = numRisers() < 2 || doesBoundaryGoUpstairs(left);
  const auto liesBefore = [&](const ChainPosition& a, const ChainPosition& b) {
    return goesUp ? lessByIndexThenParam(a, b) : lessByIndexThenParam(b, a);
  };
  RiserIterator next = begin();
  const RiserIntersectionInfo *infoBefore = nullptr, *infoAfter = nullptr;
  for (; !next.isDone(); ++next) {
    infoAfter = getRiserIntInfoPtr(next, left);
    if (!infoAfter) return warnAnd("No intersection info found.");
    if (!liesBefore(infoAfter->position(), place)) break;
    infoBefore = infoAfter;
  }
  // After a full walk infoAfter still points to the last riser. Cleared, it lets the end of the
  // boundary take its place in the ratio.
  if (next.isDone()) infoAfter = nullptr;
  if (after) *after = next;
  if (before) *before = getRiserItorAtIdx(std::max(next.position() - 1, 0));
  if (!ratio) return ErrCode::ok;

  // Beyond the outer risers up to the ends of the boundary.
  const auto endOfBoundary = [&](bool atHead) {
    const int segment = atHead ? 0 : boundary->numSegments() - 1;
    return ChainPosition{segment, boundary->getEndParam(nullptr, segment, atHead)};
  };
  // The stretch leads from the lower side to the upper. On a boundary that goes down the lower end
  // is the tail, so the tail stands in for a missing riser before.
  const ChainPosition from = infoBefore ? infoBefore->position() : endOfBoundary(goesUp),
                      to = infoAfter ? infoAfter->position() : endOfBoundary(!goesUp);
  const auto lengthTo = [&](const ChainPosition& end) {
    double length = 0;
    bool reversed = false;
    boundary->approxLength(nullptr, from.segId, from.param, end.segId, end.param, &length, nullptr, &reversed);
    // Measured from the lower side, the way is reversed just when the boundary goes down. A length
    // of almost zero has no direction to check.
    if (reversed == goesUp && length > almostZero) warn("Inner error.");
    return length;
  };
  // Risers 4 apart with the place 1 above the lower one give 1 / 4 = 0.25. With no length between
  // them the ratio is 0.
  const double total = lengthTo(to);
  *ratio = std::abs(total) > almostZero ? lengthTo(place) / total : 0;
  return ErrCode::ok;
}

// Measures the stretch between the two meetings, then walks its segments and uses up the wanted
// length until the rest falls within one.
Err StairsRunLayoutInfo::getPositionBetweenRisers(bool left, const RiserIterator& first, const RiserIterator& second,
                                                  double proportion, int& segId, double& param) const {
  const BoundaryChain* boundary = left ? getLeftBdryPtr() : getRightBdryPtr();
  if (!boundary) return warnAnd("No boundary found.");
  const RiserIntersectionInfo *from = getRiserIntInfoPtr(first, left), *to = getRiserIntInfoPtr(second, left);
  if (!from || !to) return warnAnd("No intersection info found.");
  // The swap puts from ahead of to in the chain, which the segment walk needs. With a length of 4,
  // proportion 0.25 becomes 0.75: 3 from the swapped start, which is still 1 from the first riser.
  if (lessByIndexThenParam(to->position(), from->position())) {  // the boundary goes downstairs
    std::swap(from, to);
    proportion = 1 - proportion;
  }

  double total = 0;
  if (const Err err = boundary->approxLength(nullptr, from->boundarySegId, from->boundaryParam, to->boundarySegId,
                                             to->boundaryParam, &total))
    return err;
  double rest = total * proportion;
  // Written as a negated range, the test also refuses a proportion that is not a number.
  if (!(rest > -almostZero && rest < total + almostZero)) return warnAnd("False proportion value given.");

  for (int segment = from->boundarySegId; segment <= to->boundarySegId; ++segment) {
    const GCurve* curve = boundary->getCurve(segment);
    if (!curve) return warnAnd("Missing riser curve.");
    const double start = segment == from->boundarySegId ? from->boundaryParam : curve->getEndParam(0);
    const double end = segment == to->boundarySegId ? to->boundaryParam : curve->getEndParam(1);
    const double length = curve->exactLengthSlowlyComputed(start, end);
    // The tolerance gives a place at a joint to the earlier segment. With segments of 2.5 and 1.5,
    // a rest of 3 leaves 0.5 for the second, a third of its parameter range.
    if (rest <= length + almostZero) {
      segId = segment;
      // Risers that meet in one point have no length between them.
      param = length > almostZero && std::abs(rest) > almostZero ? start + (end - start) * rest / length : start;
      return ErrCode::ok;
    }
    rest -= length;
  }
  // The total is approximate and the segment lengths are exact, so a rest can be left over here.
  return ErrCode::missing;
}

Err StairsRunLayoutInfo::getBdryCrvsBetweenRisers(const ControlledDocAccess* doc, const RiserIterator& first,
                                                  const RiserIterator& second, Owner<CurveLoop>& leftCurves,
                                                  Owner<CurveLoop>& rightCurves) const {
  RiserPair pair;
  if (const Err err = findRiserPair(first, second, pair)) return err;
  // Both sides are gathered before either loop is extended, so a failure changes neither.
  OwnerArr<GCurve> left, right;
  if (const Err err = appendPieces(doc, *pair.left.boundary, pair.left.first, pair.left.second, left)) return err;
  if (const Err err = appendPieces(doc, *pair.right.boundary, pair.right.first, pair.right.second, right)) return err;
  appendToLoop(leftCurves, std::move(left));
  appendToLoop(rightCurves, std::move(right));
  return ErrCode::ok;
}

Err StairsRunLayoutInfo::getCurveLoopBetweenRisers(const ControlledDocAccess* doc, const RiserIterator& first,
                                                   const RiserIterator& second, Owner<CurveLoop>& loop) const {
  loop = nullptr;
  RiserPair pair;
  if (const Err err = findRiserPair(first, second, pair)) return err;
  // The order makes one ring: the left boundary from the second riser back to the first, the first
  // riser from head to tail, the right boundary on to the second riser, and that riser from tail
  // to head.
  OwnerArr<GCurve> outline;
  if (const Err err = appendPieces(doc, *pair.left.boundary, pair.left.second, pair.left.first, outline)) return err;
  if (const Err err = appendRiser(*pair.first, false, outline)) return err;
  if (const Err err = appendPieces(doc, *pair.right.boundary, pair.right.first, pair.right.second, outline)) return err;
  if (const Err err = appendRiser(*pair.second, true, outline)) return err;
  loop = makeCurveLoopFromCurves(std::move(outline));
  if (loop) loop->setIsOpen(false);
  return ErrCode::ok;
}

// Moves a copy of the riser and takes the boundary pieces between the copy and the riser itself.
// The layout holds no meetings for the copy, so they are computed here.
Err StairsRunLayoutInfo::getBdryCrvsBetweenRiserAndAOffset(const ControlledDocAccess* doc, const RiserIterator& riser,
                                                           double offset, Owner<CurveLoop>& leftCurves,
                                                           Owner<CurveLoop>& rightCurves) const {
  const RiserChain* chain = riser.isDone() ? nullptr : riser.get();
  if (!chain) return ErrCode::badArgument;
  const BoundaryChain *left = getLeftBdryPtr(), *right = getRightBdryPtr();
  if (!left || !right) return warnAnd("Riser intersection info corrupt.");

  Arr<RiserChain> risers{*chain};
  if (const Err err = offsetRiserChain(risers[0], offset)) return err;
  const Arr<BoundaryChain> boundaries{*left, *right};
  if (const Err err = trimRisersWithBoundaries(doc, boundaries, risers, nullptr)) return err;
  // The riser itself joins the list after the trimming, which is thus confined to the moved copy.
  risers.append(*chain);
  Arr<Arr<RiserMeeting>> meetings;
  if (const Err err = intersectRiserCurvesOnBoundaries(doc, risers, boundaries, &meetings, nullptr)) return err;

  OwnerArr<GCurve> curves[2];
  for (std::size_t side : {0, 1}) {
    const Arr<RiserMeeting>& ends = meetings[side];
    if (const Err err =
            appendPieces(doc, boundaries[side], ends.front().position(), ends.back().position(), curves[side]))
      return err;
  }
  appendToLoop(leftCurves, std::move(curves[0]));
  appendToLoop(rightCurves, std::move(curves[1]));
  return ErrCode::ok;
}
