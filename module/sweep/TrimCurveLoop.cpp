/*
 * Cuts one loop along another by walking round the pieces. Each point where the two meet is
 * classed by whether the knife runs inside the loop just before and just after it, and only
 * changes of side are kept. These crossings are sorted along the loop and along the knife, and
 * each part then follows the loop to the next crossing and the knife to another, until it is back
 * at its start. The sorted orders point into the vector of crossings, which must stay unchanged
 * meanwhile.
 */
#include "sweep/TrimCurveLoop.h"

#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "curves/CurveLoopRange.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"

namespace StairsStringerRailUtil {
namespace {

// The directions in which a loop reaches and leaves a place. An open loop lacks one at each end.
struct LoopPassage {
  std::optional<XYZ> in, out;
};

// Within a curve both directions are its tangent there. At a joint one of them comes from the
// neighbour, at the end that touches: at the start of curve 0 in a closed loop of four, `in` is
// the tangent at the end of curve 3.
LoopPassage getPointTypeAndDir(const CurveLoopPosition& at) {
  const CurveLoop& loop = *at.loop;
  const GCurve& curve = *at.getCurve();
  const int count = loop.numCurves();
  const auto towards = [&](int end) -> std::optional<XYZ> {
    if (std::abs(at.param - curve.getEndParam(end)) > almostZero) return curve.unitTangent(at.param);
    const int index = at.curveIndex + (end ? 1 : -1);
    if (loop.isOpen() && (index < 0 || index == count)) return {};
    return loop.getCurve((index + count) % count)->unitTangent(1 - end, true);
  };
  return {towards(0), towards(1)};
}

// Whether a ray from the place runs strictly on the left of the loop.
bool leavesToTheLeft(const LoopPassage& passage, const XYZ& ray, const XYZ& normal) {
  // A direction missing at the end of an open loop is taken as straight on. At the corner (1, 0)
  // of a counter-clockwise unit square, ahead is up and back is 90 degrees further: a ray at 45 is
  // on the left, one at 270 is not.
  const XYZ ahead = passage.out.value_or(passage.in.value_or(XYZ())), back = -passage.in.value_or(ahead);
  const double angle = vecAngle(ahead, ray, normal);
  constexpr double sameDirection = 1e-7;  // radians
  return angle > sameDirection && angle < vecAngle(ahead, back, normal) - sameDirection;
}

// A place where the knife passes into the loop or out of it. Where it runs along the loop it counts as outside, and
// touches are no crossings.
struct KnifeCrossing {
  CurveLoopPosition onLoop, onKnife;
  bool knifeLeaves = false;  // the loop then goes on to the left of the knife
};

std::vector<KnifeCrossing> findKnifeCrossings(const CurveLoop& loop, const CurveLoop& knife, const XYZ& normal) {
  std::vector<KnifeCrossing> crossings;
  std::vector<XYZ> seen;  // where curves end, several pairs meet in one point
  for (int i = 0; i < loop.numCurves(); ++i)
    for (int j = 0; j < knife.numCurves(); ++j) {
      const CurveMeetings meetings = intersectCurves(*loop.getCurve(i), *knife.getCurve(j));
      for (std::size_t k = 0; k < meetings.points.size(); ++k) {
        constexpr double samePoint = 1e-7;
        const XYZ& point = meetings.points[k];
        // A knife through a corner of the loop meets both curves there. Counted twice, it would
        // give two crossings of one kind in a row, and orderAlong would reject the whole order.
        if (std::ranges::any_of(seen, [&](const XYZ& other) { return vecDist(point, other) < samePoint; })) continue;
        seen.push_back(point);
        const CurveLoopPosition onLoop(&loop, i, meetings.paramsA[k]), onKnife(&knife, j, meetings.paramsB[k]);
        const LoopPassage passage = getPointTypeAndDir(onLoop), cut = getPointTypeAndDir(onKnife);
        // `in` points along the knife, so it is reversed to look back at where the knife came
        // from. Beyond the free ends of an open knife counts as outside.
        const bool wasInside = cut.in && leavesToTheLeft(passage, -*cut.in, normal),
                   isInside = cut.out && leavesToTheLeft(passage, *cut.out, normal);
        if (wasInside != isInside) crossings.push_back({onLoop, onKnife, wasInside});
      }
    }
  return crossings;
}

using CrossingOrder = std::vector<const KnifeCrossing*>;

// Empty unless entries and exits take turns.
CrossingOrder orderAlong(const std::vector<KnifeCrossing>& crossings, CurveLoopPosition KnifeCrossing::*place) {
  CrossingOrder order;
  for (const KnifeCrossing& crossing : crossings) order.push_back(&crossing);
  std::ranges::sort(order, {},
                    [&](const KnifeCrossing* c) { return std::pair((c->*place).curveIndex, (c->*place).param); });
  // The last one is compared with the first as well, so an odd number fails: enter, leave, enter
  // breaks at the wrap, and a single crossing equals itself.
  for (std::size_t i = 0; i < order.size(); ++i)
    if (order[i]->knifeLeaves == order[(i + 1) % order.size()]->knifeLeaves) return {};
  return order;
}

const KnifeCrossing* neighbourIn(const CrossingOrder& order, const KnifeCrossing* crossing, bool forward) {
  const auto index = static_cast<std::size_t>(std::ranges::find(order, crossing) - order.begin());
  return order[(index + (forward ? 1 : order.size() - 1)) % order.size()];
}

// In the direction of the loop, past its end if need be.
CurveLoop copyStretch(const CurveLoopPosition& from, const CurveLoopPosition& to) {
  CurveLoop stretch;
  const auto add = [&](const CurveLoopPosition& a, const CurveLoopPosition& b) {
    if (a != b) StairsGRepUtils::appendCurveLoop(&stretch, StairsGRepUtils::extractCurveLoopBetween(a, b).get());
  };
  if (from.isBefore(to)) {
    add(from, to);
  } else {
    add(from, {*from.loop, 1});
    add({*from.loop, 0}, to);
  }
  std::erase_if(stretch.getCurveArray(), [](const Owner<GCurve>& curve) { return curve->isDegenerate(); });
  return stretch;
}

// The parts on the left run forward along the knife, those on the right backward.
OwnerArr<CurveLoop> walkParts(const CrossingOrder& alongLoop, const CrossingOrder& alongKnife, bool left) {
  // Take a square cut by a line going up: the knife enters at the bottom and leaves at the top.
  // The left part starts at the top, follows the loop down the left side and the knife back up.
  // The right one starts at the bottom, goes up the right side and back down the knife. As the
  // kinds alternate, each round ends on a crossing of the kind it began with.
  OwnerArr<CurveLoop> parts;
  CrossingOrder used;
  const auto isUsed = [&](const KnifeCrossing* crossing) { return std::ranges::find(used, crossing) != used.end(); };
  for (const KnifeCrossing* from : alongLoop) {
    if (from->knifeLeaves != left || isUsed(from)) continue;
    auto part = makeOwner<CurveLoop>();
    while (!isUsed(from)) {
      used.push_back(from);
      const KnifeCrossing* turn = neighbourIn(alongLoop, from, true);
      CurveLoop edge = copyStretch(from->onLoop, turn->onLoop);
      mergeCurveLoopsInPlace(edge, *part, false);
      from = neighbourIn(alongKnife, turn, left);
      CurveLoop cut = left ? copyStretch(turn->onKnife, from->onKnife) : copyStretch(from->onKnife, turn->onKnife);
      if (!left) cut.flip();
      mergeCurveLoopsInPlace(cut, *part, false);
    }
    part->updateOpenStatus();
    parts.append(std::move(part));
  }
  return parts;
}

bool hasLinesAndArcsOnly(const CurveLoop& loop) {
  return std::ranges::all_of(
      loop.getCurveArray(), [](const Owner<GCurve>& curve) { return as<GLine>(curve.get()) || as<GArc>(curve.get()); });
}

}  // namespace

Err trimCurveLoopByCurveLoop(const CurveLoop& loop, const CurveLoop& knife, const XYZ& normal,
                             OwnerArr<CurveLoop>* left, OwnerArr<CurveLoop>* right) {
  if (!hasLinesAndArcsOnly(loop) || !hasLinesAndArcsOnly(knife))
    return warnAnd("Bad loop passed to trimCurveLoopByCurveLoop", ErrCode::badArgument);
  const std::vector<KnifeCrossing> crossings = findKnifeCrossings(loop, knife, normal);
  if (loop.isOpen() && crossings.size() <= 1) {
    for (OwnerArr<CurveLoop>* parts : {left, right})
      if (parts) parts->append(loop.copy());
    return ErrCode::ok;
  }
  if (crossings.empty()) return ErrCode::ok;
  const CrossingOrder alongLoop = orderAlong(crossings, &KnifeCrossing::onLoop),
                      alongKnife = orderAlong(crossings, &KnifeCrossing::onKnife);
  if (alongLoop.empty() || alongKnife.empty()) return ErrCode::failed;
  // If an open knife enters first, it also leaves last. The steps along it in walkParts, forward
  // from an entry or back from an exit, then cannot wrap round its ends.
  if (knife.isOpen() && alongKnife.front()->knifeLeaves) return ErrCode::failed;  // it begins and ends inside

  for (const auto& [parts, isLeft] : {std::pair(left, true), std::pair(right, false)})
    if (parts) std::ranges::move(walkParts(alongLoop, alongKnife, isLeft), std::back_inserter(*parts));
  return ErrCode::ok;
}

}  // namespace StairsStringerRailUtil

bool isDirInOrCNC3D(const CurveLoopPosition& place, const XYZ& direction, const XYZ& normal) {
  using namespace StairsStringerRailUtil;
  const LoopPassage passage = getPointTypeAndDir(place);
  const auto reversed = [](const std::optional<XYZ>& way) { return way ? std::optional(-*way) : way; };
  // With both directions reversed, the outside of the loop is on the left. What is not strictly
  // there leads inside or along the outline.
  return !leavesToTheLeft({reversed(passage.out), reversed(passage.in)}, direction, normal);
}
