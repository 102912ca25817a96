/*
 * Builds the outline of a tread from four sides taken out of a run's layout. findBoundary looks up
 * where the two risers meet a boundary, and followBackRiser moves the upper meeting when the back
 * riser is shifted. Then appendBoundaryPart and appendRiser add the sides in turn, each through a
 * SideOfLoop that offsets and names the curves. Meanwhile a list of flags records which curves
 * were moved, for closeMovedOutline to use.
 */
#include "stairs/component/TreadLoops.h"

#include "Orbisk/CurveLoop.h"
#include "Orbisk/GeomGenerator.h"
#include "Tarvek/Vectors.h"
#include "curves/CurveComparison.h"
#include "curves/DrawnCurves.h"
#include "curves/MovedOutline.h"
#include "frame/AscendraFailures.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "stairs/component/RiserMeetings.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "sweep/tread/StairsLoopParts.h"

namespace {

using Side = StairsLoopCurveType;

// How the curves of one side of a tread are named and moved.
struct SideOfLoop {
  GeomGenerator* generator;
  int curveType;
  Side side;
  int subIndex;
  double offset;

  // Takes over the curve and offsets it before it is named, so the id lands on the curve that
  // enters the loop. Without a generator, kind 1 at index 2 gets the id 21, and ids stay apart as
  // long as the kinds are below 10.
  Err append(Owner<GCurve> curve, int index, CurveLoop& loop) const {
    if (std::abs(offset) > almostZero) curve = curve->offset(offset);
    if (!curve) return warnAnd("A side of the tread cannot be offset.");
    const int kind = static_cast<int>(side);
    const int id =
        generator ? generator->updateForCurve(nullptr, {curveType, kind, index, subIndex}) : kind + 10 * index;
    curve->setId(static_cast<CurveId>(id));
    loop.append(std::move(curve));
    return ErrCode::ok;
  }
};

Err appendRiser(const CurveChain& chain, bool reversed, const SideOfLoop& side, CurveLoop& loop) {
  const int count = chain.numSegments();
  for (int i = 0; i < count; ++i) {
    // The index is that of the segment in the chain, not its turn in the loop: three segments
    // walked in reverse come as 2, 1, 0, and a segment keeps its index in either direction.
    const int index = reversed ? count - 1 - i : i;
    const GCurve* curve = chain.getCurve(index);
    if (!curve) {
      warn("Missing curve.");
      continue;
    }
    Owner<GCurve> copy = curve->copy();
    if (reversed) copy->flip();
    // A round corner vanishes when the loop goes on farther than its radius, and the lines beside it meet.
    if (count > 1 && as<GArc>(copy.get()) && std::abs(side.offset) > almostZero && !copy->offset(side.offset)) continue;
    if (const Err err = side.append(std::move(copy), index, loop)) return err;
  }
  return ErrCode::ok;
}

Err appendBoundaryPart(const CurveChain& chain, const ChainPosition& from, const ChainPosition& to,
                       const CurveLoop* extension, bool extensionFirst, const SideOfLoop& side, CurveLoop& loop) {
  OwnerArr<GCurve> curves;
  if (chain.approxLength(nullptr, from.segId, from.param, to.segId, to.param, nullptr, &curves) != ErrCode::ok)
    return ErrCode::failed;
  if (extension) {
    // The loop gives up its curves below, so a copy is used and the caller's extension stays
    // whole. Without a boundary piece there is no height to take over, and the copy keeps its own.
    Owner<CurveLoop> added = extension->copy();
    if (!curves.empty()) StairsRailingGeometryUtils::moveCurveLoopToElevation(added.get(), curves.front()->getEnd(0).z);
    OwnerArr<GCurve> more = added->relinquishCurves();
    // With an extension E and boundary pieces A and B, the swap leaves E in `curves` and A, B in
    // `more`, so the order becomes E, A, B; without it, A, B, E.
    if (extensionFirst) curves.swap(more);
    for (Owner<GCurve>& curve : more) curves.append(std::move(curve));
  }
  int index = 0;
  for (Owner<GCurve>& curve : curves) {
    if (!curve)
      warn("Missing curve.");
    else if (const Err err = side.append(std::move(curve), index, loop))
      return err;
    ++index;
  }
  return ErrCode::ok;
}

// One boundary of a tread, between the two places where its risers end.
struct BoundaryOfTread {
  const BoundaryChain* chain = nullptr;
  ChainPosition atFront, atBack;
  Owner<CurveLoop> extension;  // past the moved back riser's end of the boundary
  bool isJoined = false;       // the extension is a line to a back riser that does not meet the boundary
};

Err findBoundary(const StairsRunLayoutInfo& layout, const StairsRailingGRepConstructionUtils::RiserIterator& front,
                 const StairsRailingGRepConstructionUtils::RiserIterator& back, bool left, BoundaryOfTread& boundary) {
  boundary.chain = left ? layout.getLeftBdryPtr() : layout.getRightBdryPtr();
  if (!boundary.chain) return warnAnd("Can not find boundary.");
  // An iterator that is done has no riser to look up, so it ends in the same warning as a riser
  // without a recorded meeting.
  const RiserIntersectionInfo* atFront = front.isDone() ? nullptr : layout.getRiserIntInfoPtr(front, left);
  const RiserIntersectionInfo* atBack = back.isDone() ? nullptr : layout.getRiserIntInfoPtr(back, left);
  if (!atFront || !atBack) return warnAnd("Can not find intersection information.");
  boundary.atFront = atFront->position();
  boundary.atBack = atBack->position();
  return ErrCode::ok;
}

// A moved riser that does not meet the boundary is joined to its nearest point. Past the last riser a straight side
// goes straight on to it.
void joinToRiser(const RiserChain& riser, double shift, bool isLeft, bool isLast, BoundaryOfTread& side) {
  // Risers run from the left boundary to the right one, so the end in question is the start of the
  // first segment or the end of the last.
  const GCurve* curve = riser.getCurve(isLeft ? 0 : riser.numSegments() - 1);
  const GCurve* boundary = side.chain->getCurve(side.atBack.segId);
  // The riser still has its own direction here, while appendRiser flips it before it offsets by
  // the positive shift; hence the minus sign for the same moved line.
  const Owner<GCurve> moved = curve ? curve->offset(-shift) : nullptr;
  if (!moved || !boundary) return;
  XYZ end = moved->getEnd(isLeft ? 0 : 1);
  const XYZ place = atHeight(boundary->evaluate(side.atBack.param), end.z);
  // The corner replaces the riser's own end, so the joining line follows the straight boundary
  // instead of cutting across to the riser.
  if (const auto corner = isLast && as<GLine>(boundary) ? findDrawnCorner(*moved, *boundary, place) : std::nullopt)
    end = atHeight(corner->point, end.z);
  if (vecDist(end, place) < vertexTolerance) return;
  side.isJoined = true;
  side.extension = makeOwner<CurveLoop>();
  // The left side is walked down to the boundary and the right side up from it, so the two lines
  // run opposite ways.
  side.extension->append(isLeft ? makeOwner<GLine>(end, place) : makeOwner<GLine>(place, end));
}

// The component above may be narrower than the run, or wider.
bool continues(const BoundaryOfTread& side, bool isLeft) {
  const GCurve* boundary = side.chain->getCurve(side.atBack.segId);
  if (!boundary || !side.extension || side.extension->isEmpty()) return false;
  // The end that touches the boundary is the last one on the left and the first one on the right.
  // It is compared at the extension's own height, so only the distance in plan counts.
  const XYZ start = isLeft ? side.extension->last()->getEnd(1) : side.extension->first()->getEnd(0);
  return vecDist(atHeight(boundary->evaluate(side.atBack.param), start.z), start) < drawingTolerance;
}

// Lets the boundaries end where the back riser ends once it has moved up the run.
Err followBackRiser(const StairsRunLayoutInfo& layout, const StairsRailingGRepConstructionUtils::RiserIterator& back,
                    double shift, const StairsRunAndLanding* run, BoundaryOfTread& left, BoundaryOfTread& right) {
  // Indexed by isLeft: 0 is the right side, 1 the left.
  std::array<bool, 2> found{};
  for (const bool isLeft : {true, false}) {
    BoundaryOfTread& side = isLeft ? left : right;
    if (const Err err = StairsRailingGRepConstructionUtils::findBackShiftedRiserIntersection(
            back.get(), &side.atBack.segId, &side.atBack.param, -shift, isLeft, side.chain,
            layout.doesBoundaryGoUpstairs(isLeft), run, found[isLeft]))
      return err;
  }
  // The line of an earlier riser of a spiral crosses the sides of the component above by chance.
  if (run && back == layout.last())
    run->getBdryExtCrvByRiser(back.position(), shift, left.extension, right.extension, true, invalidElementId);
  for (const bool isLeft : {true, false}) {
    BoundaryOfTread& side = isLeft ? left : right;
    // An extension is kept just where the boundary itself does not reach the moved riser and the
    // extension starts at the boundary's end. A side left with neither is joined by a line.
    if (found[isLeft] || !continues(side, isLeft)) side.extension = nullptr;
    if (!found[isLeft] && !side.extension) joinToRiser(*back.get(), shift, isLeft, back == layout.last(), side);
  }
  return ErrCode::ok;
}

void warnOfShortCurves(const CurveLoop& loop, const StairsRunAndLanding& run) {
  const auto isShort = [](const Owner<GCurve>& curve) { return curve && curve->isTooShort(); };
  if (std::ranges::any_of(loop.getCurveArray(), isShort))
    postFailure(run, AscendraFailures::TooShortCurveDowngradeGeometry);
}

}  // namespace

namespace StairsRailingGRepConstructionUtils {

Err addBoundaryChainToLoop(const CurveChain* chain, CurveLoop* loop, GeomGenerator* generator, int curveType,
                           bool frontRiser, bool reversed, double offset, int subIndex) {
  if (!chain || !loop) return ErrCode::badArgument;
  const Side side = frontRiser ? Side::FrontRiser : Side::BackRiser;
  return appendRiser(*chain, reversed, {generator, curveType, side, subIndex, offset}, *loop);
}

Err addBoundaryChainPartToLoop(const CurveChain* chain, CurveLoop* loop, GeomGenerator* generator, int curveType,
                               bool extensionFirst, int startIndex, double startParam, int endIndex, double endParam,
                               double offset, int subIndex, const CurveLoop* extension) {
  if (!chain || !loop) return ErrCode::badArgument;
  const Side side = extensionFirst ? Side::Left : Side::Right;
  return appendBoundaryPart(*chain, {startIndex, startParam}, {endIndex, endParam}, extension, extensionFirst,
                            {generator, curveType, side, subIndex, offset}, *loop);
}

Err makeComponentTreadLoopFromLayout(GeomGenerator* generator, int curveType, CurveLoop* loop,
                                     const StairsRunLayoutInfo& layout, const RiserIterator& frontRiser,
                                     const RiserIterator& backRiser, double frontRiserOffset, double backShift,
                                     const GapTagHelper* gapTags, const StairsRunAndLanding* run,
                                     double firstBoundaryOffset, double secondBoundaryOffset, bool trim) {
  if (!loop) return ErrCode::badArgument;
  BoundaryOfTread left, right;
  // These checks turn away iterators that are done, so they come before get() is called on the
  // risers.
  if (const Err err = findBoundary(layout, frontRiser, backRiser, true, left)) return err;
  if (const Err err = findBoundary(layout, frontRiser, backRiser, false, right)) return err;
  const RiserChain *front = frontRiser.get(), *back = backRiser.get();
  if (!front || !back) return ErrCode::badArgument;
  if (backShift > almostZero)
    if (const Err err = followBackRiser(layout, backRiser, backShift, run, left, right)) return err;

  const bool isMirrored = run && run->getIsMirrored();
  // Mirroring changes just the names; the curves are still taken from the left chain first.
  const auto named = [&](Side side, double offset) {
    return SideOfLoop{generator, curveType, side, frontRiser.position(), offset};
  };
  std::vector<bool> isMoved;
  // Growing the list fills the new places and leaves the old ones, so a call flags exactly the
  // curves added since the call before. With a joined left side of two curves and one curve on
  // each other side, the right one not joined, the flags end as true, false, true, false, true.
  const auto mark = [&](bool asMoved) { isMoved.resize(static_cast<std::size_t>(loop->numCurves()), asMoved); };
  mark(false);
  if (const Err err = appendBoundaryPart(*left.chain, left.atBack, left.atFront, left.extension.get(), true,
                                         named(isMirrored ? Side::Right : Side::Left, firstBoundaryOffset), *loop))
    return err;
  mark(false);
  // The joining line comes first in the left side and last in the right one, and it counts as
  // moved like the riser it leads to. front() finds it only in a loop that was empty at the start.
  if (left.isJoined) isMoved.front() = true;
  if (const Err err = appendRiser(*front, false, named(Side::FrontRiser, frontRiserOffset), *loop)) return err;
  mark(true);
  if (const Err err = appendBoundaryPart(*right.chain, right.atFront, right.atBack, right.extension.get(), false,
                                         named(isMirrored ? Side::Left : Side::Right, secondBoundaryOffset), *loop))
    return err;
  mark(false);
  if (right.isJoined) isMoved.back() = true;
  if (const Err err = appendRiser(*back, true, named(Side::BackRiser, backShift), *loop)) return err;
  mark(true);

  if (trim)
    if (const Err err = closeMovedOutline(*loop, isMoved, gapTags)) return err;
  // The status has to follow the trimming, since that makes the curves meet.
  loop->updateOpenStatus();
  if (run) warnOfShortCurves(*loop, *run);
  return ErrCode::ok;
}

// Without generator, shift, run or trimming, the sides are taken straight from the layout and the
// ids follow from side and index alone.
Err makeComponentTreadLoop(CurveLoop* loop, const StairsRunLayoutInfo& layout, const RiserIterator& frontRiser,
                           const RiserIterator& backRiser) {
  return makeComponentTreadLoopFromLayout(nullptr, 0, loop, layout, frontRiser, backRiser, 0, 0, nullptr, nullptr, 0, 0,
                                          false);
}

}  // namespace StairsRailingGRepConstructionUtils
