/*
 * Turns loose sketched curves into the chains of a run. Boundaries come first: the curves are
 * grouped into loops, and exactly two open ones must result. Risers are built from pairwise join
 * tests, and the finished boundaries decide where curve ends may crowd together and where a closed
 * riser starts. Both ways work on copies whose id is the input position until appendSegment
 * replaces it by the id of the source.
 */
#include "layout/SketchChains.h"

#include "Orbisk/CurveLoop.h"
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "layout/AutoJoin.h"
#include "layout/ChainGeometry.h"
#include "layout/SketchCurves.h"
#include "layout/SketchCurvesJoin.h"
#include "layout/SketchFailure.h"

namespace {

// Copies without the null curves. The id of a copy is the position of its curve in the input.
OwnerArr<GCurve> makeWorkingCopies(const Arr<SketchCurve>& curves, bool autoJoin) {
  OwnerArr<GCurve> copies;
  for (std::size_t i = 0; i < curves.size(); ++i) {
    // With a null at position 1 of three curves, the copies get the ids 0 and 2, so the id leads
    // back to the source and the place among the copies does not.
    if (!curves[i].curve) continue;
    copies.append(curves[i].curve->copy());
    copies.back()->setId(static_cast<CurveId>(i));
  }
  if (autoJoin && !autoJoinCurveEnds(copies, drawingTolerance)) warn("Auto join fails.");
  return copies;
}

// Appends a working copy under the id and the sketch line of its source. The caller knows that it fits: the ends of
// joined curves may lie apart by the vertex tolerance.
void appendSegment(CurveChain& chain, Owner<GCurve> copy, const Arr<SketchCurve>& curves, int auxIdx, bool flip) {
  const SketchCurve& source = curves[copy->getId()];
  copy->setId(source.curve->getId());
  chain.acquireToBack(std::move(copy), source.elementId, auxIdx, flip, false);
}

// One end of one curve of an array.
struct CurveEnd {
  // -1 marks an end without a partner.
  int curve = -1;
  int end = 0;
};

// Which ends of risers continue each other.
class RiserJoints {
 public:
  explicit RiserJoints(std::size_t count) : m_joints(count) {}

  bool isTaken(CurveEnd at) const { return get(at).isTaken; }
  const CurveEnd& partner(CurveEnd at) const { return get(at).partner; }
  void join(CurveEnd a, CurveEnd b) {
    get(a) = {true, b};
    get(b) = {true, a};
  }
  // No further curve joins the ends of this one.
  void close(int curve) {
    // Partners are kept, so an end that was joined earlier stays joined.
    for (int end : {0, 1}) get({curve, end}).isTaken = true;
  }

 private:
  struct Joint {
    bool isTaken = false;
    CurveEnd partner;
  };
  const Joint& get(CurveEnd at) const { return m_joints[static_cast<std::size_t>(at.curve)][at.end]; }
  Joint& get(CurveEnd at) { return m_joints[static_cast<std::size_t>(at.curve)][at.end]; }

  std::vector<std::array<Joint, 2>> m_joints;
};

}  // namespace

Err connectBoundaryCurves(const Arr<SketchCurve>& curves, bool autoJoin, bool flip, Arr<BoundaryChain>& boundaries,
                          FailureDefinitionId* failureId) {
  if (failureId) *failureId = {};
  if (curves.empty())
    return sketchFailure(failureId, SketchFailures::StairNotEnoughBoundaryCurvesError, "No boundary curve.");

  const OwnerArr<GCurve> copies = makeWorkingCopies(curves, autoJoin);
  OwnerArr<CurveLoop> loops;
  if (const Err err = getCurveLoopsFromCurves(copies, loops)) {
    sketchFailure(failureId, CurveFailures::TooShort, "A boundary curve is too short.");
    return err;
  }
  if (loops.size() < 2)
    return sketchFailure(failureId, SketchFailures::StairOnlyOneConnectedBoundaryError, "One boundary.");
  if (loops.size() > 2)
    return sketchFailure(failureId, SketchFailures::StairTooManyConnectedBoundariesError, "Too many boundaries.");
  if (std::ranges::any_of(loops, [](const Owner<CurveLoop>& loop) { return !loop->isOpen(); }))
    return sketchFailure(failureId, SketchFailures::StairClosedBoundariesError, "A boundary is closed.");

  // The output is cleared after all the checks, so a failure leaves it as it was.
  boundaries.clear();
  boundaries.resize(loops.size());
  for (std::size_t k = 0; k < loops.size(); ++k) {
    const GCurve& first = *loops[k]->first();
    const auto sketched =
        std::ranges::find_if(copies, [&](const Owner<GCurve>& copy) { return copy->getId() == first.getId(); });
    // The loop may hold the curve against its sketched direction. If the copy starts at (0, 0) and
    // the loop's first curve at (3, 0), the whole loop is flipped.
    if (!vecAlmostEqual(first.getEnd(0), (*sketched)->getEnd(0))) loops[k]->flip();
    for (Owner<GCurve>& curve : loops[k]->getCurveArray())
      appendSegment(boundaries[k], std::move(curve), curves, -1, false);
    if (flip) boundaries[k].flipWithGCurves();
  }
  return ErrCode::ok;
}

namespace {

// Tests each pair once. Curves that are apart, or of which one ends on the inner part of the
// other, get neither a joint nor a failure.
Err findRiserJoints(const OwnerArr<GCurve>& copies, const Arr<BoundaryChain>& boundaries, RiserJoints& joints,
                    FailureDefinitionId* failureId) {
  using Result = StairsSketchCurvesJoinResult;
  const auto endsOnBoundary = [&](const GCurve& curve, int end) {
    return isOnAnyBoundary(nullptr, boundaries, curve.getEnd(end));
  };
  for (int i = 0; i < copies.count(); ++i)
    for (int j = i + 1; j < copies.count(); ++j) {
      const GCurve &a = *copies[static_cast<std::size_t>(i)], &b = *copies[static_cast<std::size_t>(j)];
      const SketchCurvesJoin join = stairsSketchCurvesJoin(&a, &b);
      if (join.result == Result::EndToEnd) {
        const CurveEnd endOfA{i, endAtParam(a, join.paramsOnFirst[0])},
            endOfB{j, endAtParam(b, join.paramsOnSecond[0])};
        // Joints go to the first pair found. If curves 0, 1 and 2 meet at one point, 0 and 1 are
        // joined, and the pair 0 and 2 then finds an end taken. That is a failure unless the point
        // lies on a boundary, where curve 2 just stays unjoined.
        if (!joints.isTaken(endOfA) && !joints.isTaken(endOfB))
          joints.join(endOfA, endOfB);
        else if (!endsOnBoundary(a, endOfA.end))
          return sketchFailure(failureId, SketchFailures::StairNotEnoughRiserCurvesError,
                               "Three riser curves meet at one point.");
        continue;
      }
      // Two risers may share both ends on the boundaries.
      const auto areEnds = [](const GCurve& curve, const std::vector<double>& params) {
        // The sum is 1 for the ends 0 and 1 alone: the same end twice gives 0 or 2, and an inner
        // point counts as -1.
        return params.size() == 2 && endAtParam(curve, params[0]) + endAtParam(curve, params[1]) == 1;
      };
      const bool shareBothEnds = join.result == Result::MultiplePoints && areEnds(a, join.paramsOnFirst) &&
                                 areEnds(b, join.paramsOnSecond) && endsOnBoundary(a, 0) && endsOnBoundary(a, 1);
      if (shareBothEnds) {
        // Taken ends keep a later curve from being joined here, and since they lie on boundaries,
        // its touch is no failure.
        joints.close(i);
        joints.close(j);
      } else if (join.result == Result::MultiplePoints || join.result == Result::Invalid ||
                 join.result == Result::Crossing) {
        return sketchFailure(failureId, AscendraFailures::StairsCrossingRisersDisallowedFailure,
                             "Crossing risers are not allowed.");
      }
    }
  return ErrCode::ok;
}

// The curves of the riser that holds the given one, each with the end at which it is entered.
std::vector<CurveEnd> collectRiser(const RiserJoints& joints, int curve, bool& isLoop) {
  // Walks back from end 0 of the given curve. If that end touches end 1 of curve 2, the head
  // becomes {2, 0}. Joints are mutual, so the walk stops at a free end or comes back to the given
  // curve, which makes a loop.
  CurveEnd head{curve, 0};
  isLoop = false;
  for (CurveEnd before = joints.partner(head); before.curve >= 0 && !isLoop; before = joints.partner(head)) {
    head = {before.curve, 1 - before.end};
    isLoop = head.curve == curve;
  }
  std::vector<CurveEnd> riser;
  // Going forward, each curve is left at the end opposite to its entry. The stop at the head's
  // curve keeps a loop from going round again.
  for (CurveEnd at = head; at.curve >= 0 && (riser.empty() || at.curve != head.curve);
       at = joints.partner({at.curve, 1 - at.end}))
    riser.push_back(at);
  return riser;
}

}  // namespace

Err connectRiserCurves(const Arr<SketchCurve>& curves, bool autoJoin, const Arr<BoundaryChain>& boundaries,
                       Arr<RiserChain>& risers, FailureDefinitionId* failureId) {
  // Cleared at once, so a failure leaves no risers.
  risers.clear();
  if (failureId) *failureId = {};
  if (curves.size() < 2)
    return sketchFailure(failureId, SketchFailures::StairNotEnoughRiserCurvesError, "Fewer than two riser curves.");

  OwnerArr<GCurve> copies = makeWorkingCopies(curves, autoJoin);
  RiserJoints joints(copies.size());
  if (const Err err = findRiserJoints(copies, boundaries, joints, failureId)) return err;

  const auto copyOf = [&](CurveEnd at) -> Owner<GCurve>& { return copies[static_cast<std::size_t>(at.curve)]; };
  for (int i = 0; i < copies.count(); ++i) {
    // Moving a copy out below leaves a null that marks the curve as used. Each riser is thus found
    // from its lowest curve, which is entered at end 0 and so sets the direction.
    if (!copyOf({i})) continue;  // part of a riser that is made
    bool isLoop = false;
    std::vector<CurveEnd> segments = collectRiser(joints, i, isLoop);
    if (isLoop) {
      // A closed riser starts on a boundary when it can.
      const auto start = std::ranges::find_if(
          segments, [&](CurveEnd at) { return isOnAnyBoundary(nullptr, boundaries, copyOf(at)->getEnd(at.end)); });
      // Rotation keeps the cyclic order and the entry ends: with a, b, c and b entered on a
      // boundary, the riser becomes b, c, a.
      if (start != segments.end()) std::rotate(segments.begin(), start, segments.end());
    }
    RiserChain riser;
    riser.setIsLoop(isLoop);
    for (CurveEnd at : segments) {
      // The input position is read now because appendSegment replaces the id. A curve entered at
      // end 1 is flipped.
      const int source = static_cast<int>(copyOf(at)->getId());
      appendSegment(riser, std::move(copyOf(at)), curves, source, at.end == 1);
    }
    risers.append(std::move(riser));
  }
  return ErrCode::ok;
}

// Other elements are dropped, so positions count the curves found: if the second of three ids is
// no sketch line, the third gets position 1.
Arr<SketchCurve> getSketchCurves(const ControlledDocAccess* doc, const Arr<ElementId>& ids) {
  Arr<SketchCurve> curves;
  for (ElementId id : ids)
    if (const GCurve* curve = getSketchGeomCurve(doc, id)) curves.append({curve, id.asInteger64()});
  return curves;
}

void getElemCurves(const ControlledDocAccess* doc, const Arr<ElementId>& ids, Arr<const GCurve*>& curves) {
  curves.clear();
  for (const SketchCurve& found : getSketchCurves(doc, ids)) curves.append(found.curve);
}

Err connectBoundaryCurvesPublic(const ControlledDocAccess* doc, FailureDefinitionId* failureId,
                                const Arr<ElementId>& ids, Arr<BoundaryChain>& boundaries, bool flip) {
  return connectBoundaryCurves(getSketchCurves(doc, ids), false, flip, boundaries, failureId);
}

Err connectRiserCurvesPublic(const ControlledDocAccess* doc, FailureDefinitionId* failureId, const Arr<ElementId>& ids,
                             const Arr<BoundaryChain>& boundaries, Arr<RiserChain>& risers) {
  return connectRiserCurves(getSketchCurves(doc, ids), false, boundaries, risers, failureId);
}
